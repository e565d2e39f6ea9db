// One line a key, below the comment that opens the file:
//
//   Software/Brixa/4/Server/LanguageModules/Brixa_US_English = tavenu4.dll
//
// "\" stands before a "/", "=" or "\" that belongs to a name and makes "\n", "\r" and "\0" of names and
// texts.
#include "platform/settings.h"

#include <fcntl.h>
#include <pwd.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <map>
#include <mutex>
#include <string_view>

#include "platform/module.h"

namespace platform {
namespace {

// Must start with "#" and end with a line break, or ParseLine would take it, or the first setting
// with it, for something else.
constexpr char kHeading[] =
    "# Settings. Programs rewrite this file: what they don't know as a setting gets lost.\n";

// Folds only A to Z, independent of the locale. The bytes are compared as unsigned, so those of
// UTF-8 characters come after ASCII even where char is signed.
bool NameLess(const std::string& a, const std::string& b) {
  auto lower = [](char c) { return static_cast<uint8_t>(c >= 'A' && c <= 'Z' ? c + 32 : c); };
  return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(),
                                      [&](char x, char y) { return lower(x) < lower(y); });
}
// Derived from the order, so that it can't disagree with the map about which names are equal.
bool SameName(const std::string& a, const std::string& b) {
  return !NameLess(a, b) && !NameLess(b, a);
}

// Compares name by name, which puts a key directly before everything below it. Lists and deletions
// rely on such a subtree being one unbroken range. With names joined by "/", "A B" would fall
// between "A" and "A/x", because a space sorts before the slash.
struct KeyLess {
  bool operator()(const SettingsKey& a, const SettingsKey& b) const {
    return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(), NameLess);
  }
};
using Tree = std::map<SettingsKey, std::string, KeyLess>;

// True for the parent itself too. An empty parent contains every key.
bool IsBelow(const SettingsKey& key, const SettingsKey& parent) {
  return key.size() >= parent.size() && std::equal(parent.begin(), parent.end(), key.begin(), SameName);
}

std::string Home() {
  if (const char* home = getenv("HOME"); home && *home) return home;
  const passwd* user = getpwuid(geteuid());
  return user && user->pw_dir ? user->pw_dir : "";
}

std::string DirectoryOf(SettingsRoot root) {
  if (const char* both = getenv("BRIXA_SETTINGS"); both && *both) return both;
  if (root == SettingsRoot::kMachine) {
    // Keeps the slash after the library's folder. Without any slash, npos + 1 is 0 and the path is
    // just "settings".
    const std::string library = ModulePath();
    return library.substr(0, library.rfind('/') + 1) + "settings";
  }
  // A relative path in this variable is ignored.
  const char* configuration = getenv("XDG_CONFIG_HOME");
  return (configuration && *configuration == '/' ? std::string(configuration) : Home() + "/.config") +
         "/brixa";
}

std::string FileOf(SettingsRoot root) {
  return DirectoryOf(root) + (root == SettingsRoot::kUser ? "/user.txt" : "/machine.txt");
}

void AppendEscaped(std::string_view text, bool isName, std::string* out) {
  for (char c : text) {
    // A control character becomes a backslash and a letter. A backslash stays the same character,
    // so it needs its own test to be doubled.
    const char letter = c == '\n' ? 'n' : c == '\r' ? 'r' : c == '\0' ? '0' : c;
    if (letter != c || c == '\\' || (isName && (c == '/' || c == '='))) *out += '\\';
    *out += letter;
  }
}

char Unescaped(char c) {
  return c == 'n' ? '\n' : c == 'r' ? '\r' : c == '0' ? '\0' : c;
}

// Turns "A/B = x" into the key {"A", "B"} with the text "x". A line without "=" gives a key with
// an empty text. If a key occurs twice, the later text wins.
void ParseLine(std::string_view line, Tree* tree) {
  if (line.empty() || line[0] == '#') return;
  SettingsKey key(1);
  size_t i = 0;
  for (; i < line.size() && line[i] != '='; ++i) {
    if (line[i] == '\\' && i + 1 < line.size()) {
      key.back() += Unescaped(line[++i]);
    } else if (line[i] == '/') {
      key.emplace_back();
    } else {
      key.back() += line[i];
    }
  }
  // Removes just the one space that Write puts before "=", so a name that ends in a space
  // survives.
  if (i < line.size() && key.back().ends_with(' ')) key.back().pop_back();
  std::string text;
  // Skips "=" and at most one space; further spaces belong to the text.
  for (i += i + 1 < line.size() && line[i + 1] == ' ' ? 2 : 1; i < line.size(); ++i) {
    text += line[i] == '\\' && i + 1 < line.size() ? Unescaped(line[++i]) : line[i];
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

// Closes the file at the end of the scope; a negative number stands for a failed open. It must not
// be copied, since each copy would close the same number.
struct Descriptor {
  int number;
  ~Descriptor() {
    if (number >= 0) close(number);
  }
};

// A file that isn't there is an empty tree; false when there is one that can't be read.
bool Load(const std::string& path, Tree* tree, struct stat* status) {
  tree->clear();
  *status = {};
  Descriptor file{open(path.c_str(), O_RDONLY | O_CLOEXEC)};
  if (file.number < 0) return errno == ENOENT || errno == ENOTDIR;
  std::string all;
  char buffer[1 << 14];
  for (;;) {
    const ssize_t got = read(file.number, buffer, sizeof buffer);
    if (got < 0 && errno == EINTR) continue;
    // Asks the open file rather than the path, which may lead to a new file by now. The last call
    // comes after the read that finds the end.
    if (got < 0 || fstat(file.number, status) != 0) return false;
    if (got == 0) break;
    all.append(buffer, static_cast<size_t>(got));
  }
  for (std::string_view rest = all; !rest.empty();) {
    const size_t end = rest.find('\n');
    ParseLine(rest.substr(0, end), tree);
    rest = end == std::string_view::npos ? std::string_view() : rest.substr(end + 1);
  }
  return true;
}

// Replace puts a new file in place, so a change shows in the inode or the times even if the size
// is the same. Two zeroed states are equal, so a missing file isn't looked up again by Load each
// time.
bool SameFile(const struct stat& a, const struct stat& b) {
  auto same = [](const timespec& x, const timespec& y) {
    return x.tv_sec == y.tv_sec && x.tv_nsec == y.tv_nsec;
  };
  return a.st_dev == b.st_dev && a.st_ino == b.st_ino && a.st_size == b.st_size &&
         same(a.st_mtim, b.st_mtim) && same(a.st_ctim, b.st_ctim);
}

// The tree as it was last read, read again when the file has changed.
class Store {
 public:
  const Tree& Get(const std::string& path) {
    struct stat now = {};
    if (stat(path.c_str(), &now) != 0) now = {};
    // The path is compared too, as it depends on environment variables that may change between
    // calls.
    if (!read_ || path != path_ || !SameFile(now, status_)) {
      Load(path, &tree_, &status_);
      path_ = path;
      read_ = true;
    }
    return tree_;
  }

 private:
  bool read_ = false;
  std::string path_;
  struct stat status_ = {};
  Tree tree_;
};

// Calls `use` with the current tree of a root.
template <typename Use>
auto WithTree(SettingsRoot root, const Use& use) {
  // Neither object is ever destroyed, so settings can still be read while the process exits. The
  // lock is held during `use`, which therefore must not call WithTree again, and must return
  // copies instead of references into the tree.
  static std::mutex* mutex = new std::mutex;
  static Store* stores = new Store[2];
  std::lock_guard lock(*mutex);
  return use(stores[static_cast<int>(root)].Get(FileOf(root)));
}

// Tries the whole path first and creates the parents only if they are missing. EEXIST counts as
// success, since another process may create the same directory in the meantime.
bool MakeDirectories(const std::string& path) {
  if (mkdir(path.c_str(), 0755) == 0 || errno == EEXIST) return true;
  const size_t slash = path.rfind('/');
  return errno == ENOENT && slash != std::string::npos && slash > 0 &&
         MakeDirectories(path.substr(0, slash)) && (mkdir(path.c_str(), 0755) == 0 || errno == EEXIST);
}

// Writes a new file beside the old one and renames it over that, so readers see either the old or
// the new text. The fixed name ".new" requires that the caller holds the lock.
bool Replace(const std::string& path, const std::string& text, mode_t mode) {
  const std::string fresh = path + ".new";
  // A file left by an interrupted run would make O_EXCL fail.
  unlink(fresh.c_str());
  Descriptor file{open(fresh.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode)};
  if (file.number < 0) return false;
  size_t done = 0;
  while (done < text.size()) {
    const ssize_t put = write(file.number, text.data() + done, text.size() - done);
    if (put < 0 && errno == EINTR) continue;
    if (put < 0) break;
    done += static_cast<size_t>(put);
  }
  // The data must be on the disk before the rename, or a crash could leave the final name with
  // incomplete contents.
  if (done == text.size() && fdatasync(file.number) == 0 && rename(fresh.c_str(), path.c_str()) == 0)
    return true;
  unlink(fresh.c_str());
  return false;
}

}  // namespace

std::optional<std::string> ReadSetting(SettingsRoot root, const SettingsKey& key) {
  return WithTree(root, [&](const Tree& tree) -> std::optional<std::string> {
    auto found = tree.find(key);
    if (found == tree.end()) return std::nullopt;
    return found->second;
  });
}

SettingsList ListSettings(SettingsRoot root, const SettingsKey& key) {
  return WithTree(root, [&](const Tree& tree) {
    SettingsList list;
    // Entries of one child are adjacent, so comparing with the last name is enough. For the key
    // "S", the entries "S/A = 1", "S/A/x = 2" and "S/B/y = 3" give A with "1" and B without a
    // text.
    for (auto i = tree.lower_bound(key); i != tree.end() && IsBelow(i->first, key); ++i) {
      if (i->first.size() == key.size()) continue;
      const std::string& name = i->first[key.size()];
      if (list.empty() || !SameName(list.back().first, name)) list.emplace_back(name, std::nullopt);
      if (i->first.size() == key.size() + 1) list.back().second = i->second;
    }
    return list;
  });
}

bool ChangeSettings(SettingsRoot root, const std::vector<SettingsChange>& changes) {
  const std::string path = FileOf(root);
  if (!MakeDirectories(DirectoryOf(root))) return false;
  // Whoever holds this file's lock is the only one to write. It is never replaced itself.
  Descriptor guard{open((path + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644)};
  if (guard.number < 0) return false;
  while (flock(guard.number, LOCK_EX) != 0) {
    if (errno != EINTR) return false;
  }
  Tree tree;
  struct stat status;
  // Reads the file itself under the lock, so that changes of other processes are kept. A file that
  // can't be read must not be overwritten with an empty tree.
  if (!Load(path, &tree, &status)) return false;
  for (const SettingsChange& change : changes) {
    if (change.text) {
      // An existing key keeps its spelling if the new one differs only in case.
      tree[change.key] = *change.text;
      continue;
    }
    auto first = tree.lower_bound(change.key), last = first;
    while (last != tree.end() && IsBelow(last->first, change.key)) ++last;
    tree.erase(first, last);
  }
  return Replace(path, Write(tree), root == SettingsRoot::kUser ? 0600 : 0644);
}

}  // namespace platform
