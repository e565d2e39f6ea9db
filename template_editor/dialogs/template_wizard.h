#pragma once

#include "template_editor/editing/template_control_insertion.h"

class QWidget;

namespace stencil {

constexpr int kWizardDialog = 182;

// Returns nullopt if the user closes the wizard without clicking Finish.
std::optional<WizardChoices> RunTemplateWizard(QWidget* parent);

}  // namespace stencil
