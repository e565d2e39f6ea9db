// The settings store: two trees of keys, one of the user and one of the installation. Every key may hold one
// text. Keys are compared without regard to the case of a to z and listed in order.
//
// Each tree is one readable file, "user.txt" and "machine.txt" in the directory that BRIXA_SETTINGS names.
// Without it the user's lies in the user's configuration folder and the installation's beside the libraries.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace platform {

enum class SettingsRoot { kUser, kMachine };

// The directory of a tree's file. Programs keep other files of their settings there too.
std::string GetSettingsFolder(SettingsRoot root);

// The names from the root down. A name may hold any byte, separators too.
using SettingsKey = std::vector<std::string>;

std::optional<std::string> ReadSetting(SettingsRoot root, const SettingsKey& key);

// The names directly below a key, each with its text if it has one.
using SettingsList = std::vector<std::pair<std::string, std::optional<std::string>>>;
SettingsList ListSettings(SettingsRoot root, const SettingsKey& key);

// Several changes made as one: others see all of them or none. A key without a text is deleted with
// everything below it. False when the store can't be written; it is then as before.
struct SettingsChange {
  SettingsKey key;
  std::optional<std::string> text;
};
bool ChangeSettings(SettingsRoot root, const std::vector<SettingsChange>& changes);

// A tree as it was when the draft was made, with changes that nobody else sees until they are handed to
// ChangeSettings.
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
