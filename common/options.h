// Settings and lists of plug-ins, each a text under a name below a key path such as
// "Software\Brixa\4\Server\LanguageModules". Names may hold any character.
//
// The user's entries come before the installation's of the same name. What lies below "Software\Brixa" may
// live under another name, which the file "Brixa4.PRX" beside the running program gives.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/settings.h"

namespace common {

enum OptionRoots : uint32_t {
  kUserRoot = 1,
  kMachineRoot = 2,
  kBothRoots = 3,
};

std::optional<std::string> ReadOption(uint32_t roots, std::string_view path, std::string_view name);

// With both roots the text goes where the key path exists already, the user's first; else to the
// installation's, and to the user's when that can't be written. False when neither can.
bool WriteOption(uint32_t roots, std::string_view path, std::string_view name, std::string_view text);

// Several options written together: all or none.
struct Option {
  std::string path, name, text;
};
bool WriteOptions(uint32_t roots, const std::vector<Option>& options);

// Deletes an entry with everything below it, under every root asked for. True when there was one and it is
// gone; an empty name deletes nothing.
bool DeleteOption(uint32_t roots, std::string_view path, std::string_view name);

// The entries below a key path as they are when it is made, in the order of their names: first the user's,
// then the installation's that no entry of the user hides.
//
//   std::string name, value;
//   for (CRegistryIterator i(kBothRoots, path); i.GetName(&name, &value); ++i) ...
class CRegistryIterator {
 public:
  CRegistryIterator(uint32_t roots, std::string_view path);

  // False at the end. An entry without a text of its own has an empty one.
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

// The path with this program's own name in place of "Brixa", when it lies below "Software\Brixa".
std::string ReplaceOptionRoot(std::string_view path);
// The store's key for a path: replaced, cut at its backslashes and escaped.
platform::SettingsKey MakeOptionKey(std::string_view path);

// No escaped name begins with one of these. Such entries are no options: they are the named values of a key,
// and the marks that hide an entry of the installation (uikit/base/key.h).
constexpr char kNamedValuePrefix = '*';
constexpr char kDeletedPrefix = '?';

// A name as the store keeps it, and back.
std::string EscapeOptionName(std::string_view name);
std::string UnescapeOptionName(std::string_view escaped);

}  // namespace common
