// The dialogs that belong to no project.
#pragma once

#include <string>
#include <vector>

class QWidget;

namespace production {

// True after OK, when they have been stored.
bool RunPreferences(QWidget* parent);

struct WelcomeChoice {
  enum Kind { kNothing, kNew = 1603, kRecent = 1605, kBrowse, kWizard };
  Kind kind = kNothing;
  std::string path;
};
// OK also stores whether it is to come again.
WelcomeChoice RunWelcomeScreen(QWidget* parent, const std::vector<std::string>& recent);

}  // namespace production
