// Options: settings and lists of plug-ins. Each option consists of a key path, a name and a text. An example
// of a key path is "Software\Brixa\4\Server\LanguageModules". The name can contain any characters.
//
// Both the user and the installation have options. If the same option exists in both, the user's takes
// precedence. If the folder of the running program contains a file "Brixa4.PRX", the name in this file
// replaces "Brixa" in all paths that begin with "Software\Brixa\".
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/user_and_machine_settings.h"

namespace common {

enum OptionRoots : uint32_t {
  kUserRoot = 1,
  kMachineRoot = 2,
  kBothRoots = 3,
};

std::optional<std::string> ReadOption(uint32_t roots, std::string_view path, std::string_view name);

// Writes an option. If `roots` is kBothRoots, this function changes the user's options if they already
// contain this path. If they don't, it changes the installation's options or, if these can't be written, the
// user's. Returns false if the option couldn't be written.
bool WriteOption(uint32_t roots, std::string_view path, std::string_view name, std::string_view text);

// An option for `WriteOptions`, which writes either all of the given options or none of them.
struct Option {
  std::string path, name, text;
};
bool WriteOptions(uint32_t roots, const std::vector<Option>& options);

// Deletes an option, and all options stored under it, from the given roots (the options of the user, the
// installation, or both). Returns true if the option existed and was deleted. An empty name deletes nothing.
bool DeleteOption(uint32_t roots, std::string_view path, std::string_view name);

// Lists the options under a key path. The user's options come first, followed by those of the installation
// that the user's options don't override. Both groups are sorted by name. Later changes to the options don't
// affect the list.
//
//   std::string name, value;
//   for (CRegistryIterator i(kBothRoots, path); i.GetName(&name, &value); ++i) ...
class CRegistryIterator {
 public:
  CRegistryIterator(uint32_t roots, std::string_view path);

  // Copies the name and the text of the current option to the parameters. Returns false at the end of the
  // list. If the option has no text, `value` is empty.
  bool GetName(std::string* name, std::string* value = nullptr) const;
  CRegistryIterator& operator++() {
    ++index_;
    return *this;
  }
  void Reset() { index_ = 0; }
  bool IsEmpty() const { return entries_.empty(); }

 private:
  platform::SettingsList entries_;
  size_t index_ = 0;
};

// If the path is under "Software\Brixa", returns it with the name from "Brixa4.PRX" instead of "Brixa".
// Returns other paths unchanged.
std::string ReplaceProductName(std::string_view optionPath);
// Converts a path to a key for platform/user_and_machine_settings.h. This includes replacing "Brixa",
// splitting the path at its backslashes and escaping the names.
platform::SettingsKey MakeOptionKey(std::string_view path);

// Entries in the settings files that begin with these characters aren't options. Escaped option names never
// begin with them. The entries are used by uikit/base/key.h: "*" marks a named value (an option is stored as
// the unnamed value of its key), and "?" marks an installation setting that the user has deleted.
constexpr char kNamedValuePrefix = '*';
constexpr char kDeletedPrefix = '?';

// Convert a name to the form in which it is stored in the settings, and back.
std::string EscapeOptionName(std::string_view name);
std::string UnescapeOptionName(std::string_view escaped);

}  // namespace common
