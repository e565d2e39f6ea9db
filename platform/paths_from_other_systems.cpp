#include "platform/paths_from_other_systems.h"

#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <utility>

#include "platform/code_page.h"
#include "platform/path.h"

namespace platform {
namespace {

bool Exists(const std::string& path) {
  return access(path.c_str(), F_OK) == 0;
}

// Links in flat files contain transliterated paths, such as "Lódz" for "Łódź".
std::string ToCodePage(std::string_view name) {
  return IsUtf8(name) ? Transliterate(Decode(name, kUtf8)) : std::string(name);
}

// Finds the name in `folder` that matches one part of a path. `folder` is empty or ends with a separator.
std::string FindName(const std::string& folder, const std::string& step) {
  for (const std::string& name : {step, ToUtf8(step)})
    if (Exists(folder + name)) return name;
  const std::string wanted = ToCodePage(step);
  // Characters without a replacement become question marks, so such names can't be compared.
  if (wanted.find('?') != std::string::npos) return "";
  std::string found;
  std::error_code error;
  for (std::filesystem::directory_iterator entry(folder.empty() ? "." : folder, error), end;
       !error && entry != end; entry.increment(error)) {
    const std::string name = entry->path().filename();
    if (EqualNoCase(ToCodePage(name), wanted) && (found.empty() || name < found)) found = name;
  }
  return found;
}

// Returns the path in a URL that begins with "file://", or an empty string if the file is on another
// computer. `address` is the rest of the URL.
std::string GetPathFromUrl(std::string_view address) {
  constexpr std::string_view kLocalHost = "localhost";
  if (address.starts_with(kLocalHost)) address.remove_prefix(kLocalHost.size());
  return address.starts_with('/') ? DecodePercents(address) : "";
}

}  // namespace

std::string DecodePercents(std::string_view text) {
  std::string decoded;
  for (size_t i = 0; i < text.size(); ++i) {
    uint8_t byte = 0;
    const char* digits = text.data() + i + 1;
    const bool isEscape = text[i] == '%' && i + 2 < text.size() &&
                          std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2 && byte != 0;
    decoded += isEscape ? static_cast<char>(byte) : text[i];
    if (isEscape) i += 2;
  }
  return decoded;
}

std::string FindForeignPath(const std::string& folder, std::string_view foreignPath) {
  constexpr std::string_view kFileUrl = "file://";
  if (foreignPath.starts_with(kFileUrl))
    return FindForeignPath("", GetPathFromUrl(foreignPath.substr(kFileUrl.size())));
  if (foreignPath.empty() || foreignPath.find('\0') != std::string_view::npos) return "";
  const std::string native = ToNativePath(foreignPath);
  std::string found = native.starts_with('/')                   ? "/"
                      : folder.empty() || folder.ends_with('/') ? folder
                                                                : folder + '/';
  for (size_t at = 0; at < native.size();) {
    const size_t end = std::min(native.find('/', at), native.size());
    if (end > at) {
      const std::string step = FindName(found, native.substr(at, end - at));
      if (step.empty()) return "";
      found += end < native.size() ? step + '/' : step;
    }
    at = end + 1;
  }
  return found;
}

std::string FindInMovedTree(const std::string& folder, std::string_view oldPath, size_t minFolders) {
  const std::string old = IsUtf8(oldPath) ? std::string(oldPath) : ToUtf8(oldPath);
  for (std::filesystem::path common = folder; common.has_relative_path(); common = common.parent_path()) {
    const std::string name = '/' + common.filename().string() + '/';
    const size_t at = old.find(name);
    if (at == old.npos) continue;
    const std::string rest = old.substr(at + name.size());
    if (std::cmp_less(std::ranges::count(rest, '/'), minFolders)) continue;
    if (std::string found = FindForeignPath(common, rest); !found.empty()) return found;
  }
  return "";
}

bool IsFileHiddenFromDocument(const std::string& document, const std::string& file) {
  namespace fs = std::filesystem;
  std::error_code error, missing;
  const fs::path native = fs::absolute(ToNativePath(document), error), place = fs::canonical(file, missing);
  if (missing || place == fs::canonical(native, error)) return false;
  // If the document is a link, this is the folder that contains the link, not the folder of the file that it
  // leads to.
  const fs::path home = fs::canonical(native.parent_path(), error);
  const auto [own, rest] = std::mismatch(place.begin(), place.end(), home.begin(), home.end());
  if (own == place.end()) return false;  // the document's folder or one of its parent folders
  const auto name = std::prev(place.end());
  const auto isHidden = [](const fs::path& step) { return step.native().starts_with('.'); };
  // git-annex moves the files in a folder to ".git/annex/objects" and puts links in their place, so these
  // files are not considered hidden. Other files in ".git" may contain passwords.
  const fs::path annex[] = {".git", "annex", "objects"};
  const auto kept = std::search(own, name, std::begin(annex), std::end(annex));
  if (kept != name) return std::any_of(own, kept, isHidden);
  // Files that are attached to a document are stored in subfolders of the document's folder. They keep their
  // original names, which may begin with a dot.
  const bool isAttached = rest == home.end() && own != name;
  return std::any_of(own, name, isHidden) || (isHidden(*name) && !isAttached);
}

}  // namespace platform
