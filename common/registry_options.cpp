#include "common/registry_options.h"

#include <algorithm>
#include <fstream>

#include "common/ascii_case.h"
#include "platform/dynamic_library_loading.h"
#include "platform/path.h"

namespace common {
namespace {

using platform::SettingsKey;
using platform::SettingsRoot;

bool IsAlphanumeric(char c) {
  return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

// Returns the name that replaces "Brixa" in the paths of this program's settings (see registry_options.h), or
// an empty string if there is no such name.
const std::string& GetReplacementRoot() {
  static const std::string* root = [] {
    constexpr size_t kMaxLength = 63;
    auto* name = new std::string;
    std::ifstream file(platform::FindFileAnyCase(platform::GetDir(platform::GetProgramPath()), "Brixa4.PRX"),
                       std::ios::binary);
    for (char c; file.get(c) && name->size() < kMaxLength;) {
      if (IsAlphanumeric(c) || (c == ' ' && !name->empty())) {
        *name += c;
      } else if (!name->empty()) {
        break;
      }
    }
    return name;
  }();
  return *root;
}

// Splits a path at its backslashes, and appends the escaped names to `key`. The path must be split before the
// names are escaped, because an escaped name can contain backslashes that aren't separators.
void AppendNames(std::string_view path, SettingsKey* key) {
  while (!path.empty()) {
    const size_t end = path.find('\\');
    if (end != 0) key->push_back(EscapeOptionName(path.substr(0, end)));
    path = end == std::string_view::npos ? std::string_view() : path.substr(end + 1);
  }
}

SettingsKey MakeKey(std::string_view path, std::string_view name = {}) {
  SettingsKey key;
  AppendNames(path, &key);
  AppendNames(name, &key);
  const bool isBelowSecondName = key.size() > 2 || (key.size() == 2 && path.ends_with('\\'));
  if (!isBelowSecondName || !EqualIgnoringAsciiCase(key[0], "software") || GetReplacementRoot().empty())
    return key;
  // Unlike all other names, the name that replaces "Brixa" is stored without escapes. This also applies if
  // the path already contained this name instead of "Brixa".
  if (EqualIgnoringAsciiCase(key[1], "brixa") ||
      EqualIgnoringAsciiCase(key[1], EscapeOptionName(GetReplacementRoot()))) {
    key[1] = GetReplacementRoot();
  }
  return key;
}

constexpr struct {
  OptionRoots flag;
  SettingsRoot root;
} kRoots[] = {{kUserRoot, SettingsRoot::kUser}, {kMachineRoot, SettingsRoot::kMachine}};

}  // namespace

std::optional<std::string> ReadOption(uint32_t roots, std::string_view path, std::string_view name) {
  const SettingsKey key = MakeKey(path, name);
  for (const auto& [flag, root] : kRoots) {
    if (!(roots & flag)) continue;
    if (auto text = platform::ReadSetting(root, key)) return text;
  }
  return std::nullopt;
}

bool WriteOption(uint32_t roots, std::string_view path, std::string_view name, std::string_view text) {
  return WriteOptions(roots, {{std::string(path), std::string(name), std::string(text)}});
}

bool WriteOptions(uint32_t roots, const std::vector<Option>& options) {
  std::vector<platform::SettingsChange> changes;
  bool userHasPath = false;
  for (const Option& option : options) {
    const SettingsKey parentKey = MakeKey(option.path);
    changes.push_back({MakeKey(option.path, option.name), option.text});
    if ((roots & kBothRoots) != kBothRoots) continue;
    userHasPath |= !platform::ListSettings(SettingsRoot::kUser, parentKey).empty();
  }
  if ((roots & kBothRoots) == kUserRoot) return platform::ChangeSettings(SettingsRoot::kUser, changes);
  if ((roots & kBothRoots) != kBothRoots) return platform::ChangeSettings(SettingsRoot::kMachine, changes);
  if (userHasPath) return platform::ChangeSettings(SettingsRoot::kUser, changes);
  return platform::ChangeSettings(SettingsRoot::kMachine, changes) ||
         platform::ChangeSettings(SettingsRoot::kUser, changes);
}

bool DeleteOption(uint32_t roots, std::string_view path, std::string_view name) {
  const SettingsKey parentKey = MakeKey(path), key = MakeKey(path, name);
  if (key.size() == parentKey.size()) return false;
  bool deleted = false;
  for (const auto& [flag, root] : kRoots) {
    if (!(roots & flag)) continue;
    const bool exists = platform::ReadSetting(root, key) || !platform::ListSettings(root, key).empty();
    if (!exists) continue;
    if (!platform::ChangeSettings(root, {{key, std::nullopt}})) return false;
    deleted = true;
  }
  return deleted;
}

CRegistryIterator::CRegistryIterator(uint32_t roots, std::string_view path) {
  const SettingsKey key = MakeKey(path);
  for (const auto& [flag, root] : kRoots) {
    if (!(roots & flag)) continue;
    const size_t previousCount = entries_.size();
    for (auto& entry : platform::ListSettings(root, key)) {
      if (entry.first.starts_with(kNamedValuePrefix) || entry.first.starts_with(kDeletedPrefix)) continue;
      const bool isHidden =
          std::any_of(entries_.begin(), entries_.begin() + static_cast<ptrdiff_t>(previousCount),
                      [&](const auto& other) { return EqualIgnoringAsciiCase(other.first, entry.first); });
      if (!isHidden) entries_.push_back(std::move(entry));
    }
  }
}

bool CRegistryIterator::GetName(std::string* name, std::string* value) const {
  if (index_ >= entries_.size()) return false;
  *name = UnescapeOptionName(entries_[index_].first);
  if (value) *value = entries_[index_].second.value_or("");
  return true;
}

std::string ReplaceProductName(std::string_view optionPath) {
  constexpr std::string_view kRoot = "Software\\Brixa\\";
  if (!EqualIgnoringAsciiCase(optionPath.substr(0, kRoot.size()), kRoot) || GetReplacementRoot().empty()) {
    return std::string(optionPath);
  }
  return "Software\\" + GetReplacementRoot() + "\\" + std::string(optionPath.substr(kRoot.size()));
}

SettingsKey MakeOptionKey(std::string_view path) {
  return MakeKey(std::string(path) + '\\');
}

std::string EscapeOptionName(std::string_view name) {
  std::string out;
  auto add = [&out](char kind, int code) {
    out += '#';
    out += kind;
    if (code >= 0) out += static_cast<char>(code);
  };
  for (char c : name) {
    const auto code = static_cast<uint8_t>(c);
    if (code < 32) {
      add('2', code + 32);
    } else if (code >= 160) {
      add('3', code - 127);
    } else if (code >= 128) {
      add('4', code - 94);
    } else if (c == ' ') {
      out += '_';
    } else if (c == '#' || c == '_') {
      add(c, -1);
    } else if (c == '*' || c == '?') {
      add(c == '*' ? '0' : '1', -1);
    } else {
      out += c;
    }
  }
  return out;
}

std::string UnescapeOptionName(std::string_view escaped) {
  std::string out;
  for (size_t i = 0; i < escaped.size(); ++i) {
    const char c = escaped[i];
    if (c != '#') {
      out += c == '_' ? ' ' : c;
      continue;
    }
    const char kind = ++i < escaped.size() ? escaped[i] : '#';
    if (kind >= '2' && kind <= '4') {
      const int code = ++i < escaped.size() ? static_cast<uint8_t>(escaped[i]) : 0;
      out += static_cast<char>(kind == '2' ? code - 32 : kind == '3' ? code + 127 : code + 94);
    } else {
      out += kind == '0' ? '*' : kind == '1' ? '?' : kind == '_' ? '_' : '#';
    }
  }
  return out;
}

}  // namespace common
