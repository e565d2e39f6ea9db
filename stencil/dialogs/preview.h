// A template as the reader will show it, without an infobase behind it.
#pragma once

#include "controls/templates/template_file.h"
#include "stencil/editing/metrics.h"

class QWidget;

namespace stencil {

// Those of the reader's dialog, under a caption bar of ours.
Metrics GetCanvasMetrics();

// A mere picture of the item in its parent: it takes neither mouse, focus nor keys.
QWidget* MakeInertControl(const templates::CDlgItem& item, QWidget* parent);

// The whole form, to be tried out until the user closes it.
void RunTestDialog(QWidget* parent, const templates::TemplateFile& file);

}  // namespace stencil
