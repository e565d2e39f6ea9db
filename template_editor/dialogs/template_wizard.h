#pragma once

#include "template_editor/editing/template_control_insertion.h"

class QWidget;

namespace template_editor {

constexpr int kWizardDialog = 182;

// Returns nullopt if the user closes the wizard without clicking Finish.
std::optional<WizardChoices> RunTemplateWizard(QWidget* parent);

}  // namespace template_editor
