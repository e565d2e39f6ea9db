// The dialog with the settings of a project
#pragma once

#include "infobase_builder/document/atelier_doc.h"

class QWidget;

namespace infobase_builder {

enum class SettingsPage { kTitle, kInfobase, kDirectories, kDefaultBuild, kMaster };
// Returns whether any changes were applied.
bool RunProjectSettings(QWidget* parent, CAtelierDoc& document, const BuildList& builds,
                        SettingsPage firstPage);

}  // namespace infobase_builder
