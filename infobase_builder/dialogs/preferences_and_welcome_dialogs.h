// Dialogs that don't belong to a project: preferences and the welcome screen
#pragma once

#include <string>
#include <vector>

class QWidget;

namespace infobase_builder {

// Returns true if the user clicked OK and the preferences were stored.
bool RunPreferences(QWidget* parent);

struct WelcomeChoice {
  enum Kind { kNothing, kNew = 1603, kRecent = 1605, kBrowse, kWizard };
  Kind kind = kNothing;
  std::string path;
};
// If the user clicks OK, this also stores whether the welcome screen appears at the next start.
WelcomeChoice RunWelcomeScreen(QWidget* parent, const std::vector<std::string>& recent);

}  // namespace infobase_builder
