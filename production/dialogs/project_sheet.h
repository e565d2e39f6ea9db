// The settings of a project, and the wizard that asks for those of a new one.
#pragma once

#include <optional>
#include <string>

#include "production/document/atelier_doc.h"

class QWidget;

namespace production {

enum class SettingsPage { kTitle, kInfobase, kDirectories, kDefaultBuild, kMaster };
// Whether anything was applied.
bool RunProjectSettings(QWidget* parent, CAtelierDoc& document, const BuildList& builds,
                        SettingsPage firstPage);

struct WizardChoices {
  std::string title, infobase;
  bool isProposedInfobase = false;  // the user has named no other
  bool isInfobaseTitle = false;
  bool fromSources = true;
  bool hasFiles = true, hasUrls = false;
};
std::optional<WizardChoices> RunProjectWizard(QWidget* parent);

}  // namespace production
