// The wizard for new projects
#pragma once

#include <optional>
#include <string>

class QWidget;

namespace infobase_builder {

struct WizardChoices {
  std::string title, infobase;
  bool isProposedInfobase = false;  // the user kept the suggested name
  bool isInfobaseTitle = false;
  bool fromSources = true;
  bool hasFiles = true, hasUrls = false;
};
std::optional<WizardChoices> RunProjectWizard(QWidget* parent);

}  // namespace infobase_builder
