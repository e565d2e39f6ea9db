// The settings file begins with a comment. Each of the following lines contains a key and its text:
//
//   Software/Brixa/4/Server/LanguageModules/Brixa_US_English = tavenu4.dll
//
// In the names of a key, a backslash precedes "/" and "=". In names and texts, a backslash is written as
// "\\", and line breaks and null characters are written as "\n", "\r" and "\0".
#include "platform/user_and_machine_settings.h"

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <map>
#include <mutex>
#include <string_view>

#include "platform/atomic_text_file.h"
#include "platform/dynamic_library_loading.h"

namespace platform {
namespace {

constexpr char kHeading[] =
    "# Settings. Programs rewrite this file: what they don't know as a setting gets lost.\n";

bool NameLess(const std::string& a, const std::string& b) {
  auto lower = [](char c) { return static_cast<uint8_t>(c >= 'A' && c <= 'Z' ? c + 32 : c); };
  return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(),
                                      [&](char x, char y) { return lower(x) < lower(y); });
}
bool SameName(const std::string& a, const std::string& b) {
  return !NameLess(a, b) && !NameLess(b, a);
}

struct KeyLess {
  bool operator()(const SettingsKey& a, const SettingsKey& b) const {
    return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(), NameLess);
  }
};
using Tree = std::map<SettingsKey, std::string, KeyLess>;

bool IsBelow(const SettingsKey& key, const SettingsKey& parent) {
  return key.size() >= parent.size() && std::equal(parent.begin(), parent.end(), key.begin(), SameName);
}

std::string GetHomeFolder() {
  if (const char* home = getenv("HOME"); home && *home) return home;
  const passwd* user = getpwuid(geteuid());
  return user && user->pw_dir ? user->pw_dir : "";
}

}  // namespace

std::string GetSettingsFolder(SettingsRoot root) {
  if (const char* both = getenv("BRIXA_SETTINGS"); both && *both) return both;
  if (root == SettingsRoot::kMachine) {
    const std::string library = GetModulePathAt();
    return library.substr(0, library.rfind('/') + 1) + "settings";
  }
  const char* configuration = getenv("XDG_CONFIG_HOME");
  return (configuration && *configuration == '/' ? std::string(configuration)
                                                 : GetHomeFolder() + "/.config") +
         "/brixa";
}

namespace {

std::string GetFilePath(SettingsRoot root) {
  return GetSettingsFolder(root) + (root == SettingsRoot::kUser ? "/user.txt" : "/machine.txt");
}

void AppendEscaped(std::string_view text, bool isName, std::string* out) {
  for (char c : text) {
    const char letter = c == '\n' ? 'n' : c == '\r' ? 'r' : c == '\0' ? '0' : c;
    if (letter != c || c == '\\' || (isName && (c == '/' || c == '='))) *out += '\\';
    *out += letter;
  }
}

char Unescape(char c) {
  return c == 'n' ? '\n' : c == 'r' ? '\r' : c == '0' ? '\0' : c;
}

void ParseLine(std::string_view line, Tree* tree) {
  if (line.empty() || line[0] == '#') return;
  SettingsKey key(1);
  size_t i = 0;
  for (; i < line.size() && line[i] != '='; ++i) {
    if (line[i] == '\\' && i + 1 < line.size()) {
      key.back() += Unescape(line[++i]);
    } else if (line[i] == '/') {
      key.emplace_back();
    } else {
      key.back() += line[i];
    }
  }
  if (i < line.size() && key.back().ends_with(' ')) key.back().pop_back();
  std::string text;
  for (i += i + 1 < line.size() && line[i + 1] == ' ' ? 2 : 1; i < line.size(); ++i) {
    text += line[i] == '\\' && i + 1 < line.size() ? Unescape(line[++i]) : line[i];
  }
  (*tree)[key] = text;
}

std::string Write(const Tree& tree) {
  std::string out = kHeading;
  for (const auto& [key, text] : tree) {
    for (size_t i = 0; i < key.size(); ++i) {
      if (i > 0) out += '/';
      AppendEscaped(key[i], true, &out);
    }
    out += " = ";
    AppendEscaped(text, false, &out);
    out += '\n';
  }
  return out;
}

Tree Parse(std::string_view text) {
  Tree tree;
  while (!text.empty()) {
    const size_t end = text.find('\n');
    ParseLine(text.substr(0, end), &tree);
    text = end == std::string_view::npos ? std::string_view() : text.substr(end + 1);
  }
  return tree;
}

// Keeps the settings from a file in memory, and reads the file again only if it has changed.
class Store {
 public:
  const Tree& Get(const std::string& path) {
    if (path != file_.GetPath()) file_ = AtomicTextFile(path);
    if (file_.Refresh()) tree_ = Parse(file_.Get());
    return tree_;
  }

 private:
  AtomicTextFile file_;
  Tree tree_;
};

// Calls `use` with the current settings of the user or of the installation.
template <typename Use>
auto WithTree(SettingsRoot root, const Use& use) {
  static std::mutex* mutex = new std::mutex;
  static Store* stores = new Store[2];
  std::lock_guard lock(*mutex);
  return use(stores[static_cast<int>(root)].Get(GetFilePath(root)));
}

bool MakeDirectories(const std::string& path) {
  if (mkdir(path.c_str(), 0755) == 0 || errno == EEXIST) return true;
  const size_t slash = path.rfind('/');
  return errno == ENOENT && slash != std::string::npos && slash > 0 &&
         MakeDirectories(path.substr(0, slash)) && (mkdir(path.c_str(), 0755) == 0 || errno == EEXIST);
}

std::optional<std::string> ReadTree(const Tree& tree, const SettingsKey& key) {
  auto found = tree.find(key);
  if (found == tree.end()) return std::nullopt;
  return found->second;
}

SettingsList ListTree(const Tree& tree, const SettingsKey& key) {
  SettingsList list;
  for (auto i = tree.lower_bound(key); i != tree.end() && IsBelow(i->first, key); ++i) {
    if (i->first.size() == key.size()) continue;
    const std::string& name = i->first[key.size()];
    if (list.empty() || !SameName(list.back().first, name)) list.emplace_back(name, std::nullopt);
    if (i->first.size() == key.size() + 1) list.back().second = i->second;
  }
  return list;
}

void ChangeTree(const SettingsChange& change, Tree* tree) {
  if (change.text) {
    (*tree)[change.key] = *change.text;
    return;
  }
  auto first = tree->lower_bound(change.key), last = first;
  while (last != tree->end() && IsBelow(last->first, change.key)) ++last;
  tree->erase(first, last);
}

}  // namespace

std::optional<std::string> ReadSetting(SettingsRoot root, const SettingsKey& key) {
  return WithTree(root, [&](const Tree& tree) { return ReadTree(tree, key); });
}

SettingsList ListSettings(SettingsRoot root, const SettingsKey& key) {
  return WithTree(root, [&](const Tree& tree) { return ListTree(tree, key); });
}

bool ChangeSettings(SettingsRoot root, const std::vector<SettingsChange>& changes) {
  if (!MakeDirectories(GetSettingsFolder(root))) return false;
  const mode_t mode = root == SettingsRoot::kUser ? 0600 : 0644;
  return AtomicTextFile(GetFilePath(root)).ChangeText(mode, [&](const std::string& text) {
    Tree tree = Parse(text);
    for (const SettingsChange& change : changes) ChangeTree(change, &tree);
    return Write(tree);
  });
}

struct SettingsDraft::Entries {
  Tree tree;
};

SettingsDraft::SettingsDraft(SettingsRoot root)
    : entries_(WithTree(root, [](const Tree& tree) { return std::make_unique<Entries>(tree); })) {}

SettingsDraft::~SettingsDraft() = default;

std::optional<std::string> SettingsDraft::Read(const SettingsKey& key) const {
  return ReadTree(entries_->tree, key);
}

SettingsList SettingsDraft::List(const SettingsKey& key) const {
  return ListTree(entries_->tree, key);
}

void SettingsDraft::Change(const SettingsChange& change) {
  ChangeTree(change, &entries_->tree);
  changes_.push_back(change);
}

}  // namespace platform
