// The user's own settings, and the settings for the whole installation. Both are trees of keys, and each key
// can have a text. Keys are sorted, and compared without regard to the case of the letters A to Z.
//
// Each tree is stored in a text file, "user.txt" or "machine.txt". If the environment variable BRIXA_SETTINGS
// is set, it contains the path of the folder for both files. Otherwise, "user.txt" is in the user's
// configuration folder, and "machine.txt" is in the folder "settings" next to the libraries.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace platform {

enum class SettingsRoot { kUser, kMachine };

// Returns the folder of the settings file. Programs also store other files with settings in this folder.
std::string GetSettingsFolder(SettingsRoot root);

// The names from the root of the tree to the key. A name may contain any byte, even a separator.
using SettingsKey = std::vector<std::string>;

std::optional<std::string> ReadSetting(SettingsRoot root, const SettingsKey& key);

// The names directly below a key, each with its text if it has one.
using SettingsList = std::vector<std::pair<std::string, std::optional<std::string>>>;
SettingsList ListSettings(SettingsRoot root, const SettingsKey& key);

// A new text for a key. If there is no text, the key is deleted together with everything below it.
struct SettingsChange {
  SettingsKey key;
  std::optional<std::string> text;
};
// Makes several changes in one step, so that other programs see either all of them or none. Returns false if
// the file can't be written. The settings then remain unchanged.
bool ChangeSettings(SettingsRoot root, const std::vector<SettingsChange>& changes);

// A copy of the settings that can be changed. Nobody else sees the changes until they are passed to
// `ChangeSettings`.
class SettingsDraft {
 public:
  explicit SettingsDraft(SettingsRoot root);
  ~SettingsDraft();

  std::optional<std::string> Read(const SettingsKey& key) const;
  SettingsList List(const SettingsKey& key) const;
  void Change(const SettingsChange& change);
  const std::vector<SettingsChange>& Changes() const { return changes_; }

 private:
  struct Entries;
  std::unique_ptr<Entries> entries_;
  std::vector<SettingsChange> changes_;
};

}  // namespace platform
