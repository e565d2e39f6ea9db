// The dialog with the settings of a project, and the wizard for new projects
#pragma once

#include <optional>
#include <string>

#include "production/document/atelier_doc.h"

class QWidget;

namespace production {

enum class SettingsPage { kTitle, kInfobase, kDirectories, kDefaultBuild, kMaster };
// Returns whether any changes were applied.
bool RunProjectSettings(QWidget* parent, CAtelierDoc& document, const BuildList& builds,
                        SettingsPage firstPage);

struct WizardChoices {
  std::string title, infobase;
  bool isProposedInfobase = false;  // the user kept the suggested name
  bool isInfobaseTitle = false;
  bool fromSources = true;
  bool hasFiles = true, hasUrls = false;
};
std::optional<WizardChoices> RunProjectWizard(QWidget* parent);

}  // namespace production
