/*
 * Splits, joins, completes and compares paths, mostly as plain text, and asks the file system only
 * where text can't give the answer. FindPathComponents returns views into the caller's string, and
 * CreatePath joins such views into a new string, so whatever the views refer to must live until
 * the path is joined. Functions that change a path split it, replace some of the parts and join it
 * again. Files that don't exist yet are judged by their folder.
 */
#include "platform/path.h"

#include <dirent.h>
#include <sys/stat.h>
#include <unistd.h>

#include <climits>
#include <cstdlib>
#include <memory>
#include <vector>

namespace platform {
namespace {

bool IsSeparator(char c) {
  return c == '/' || c == '\\';
}

size_t LastSeparator(std::string_view path) {
  return path.find_last_of("/\\");
}

}  // namespace

std::string ToNativePath(std::string_view path) {
  std::string native(path);
  for (char& c : native) {
    if (c == '\\') c = '/';
  }
  return native;
}

bool GetFullPath(const std::string& path, std::string* fullPath) {
  // realpath would stop at a zero byte and resolve a shorter path than the caller passed.
  if (path.empty() || path.find('\0') != std::string::npos) return false;
  const std::string native = ToNativePath(path);
  // With a null buffer, realpath allocates the result with malloc, so it must be released with
  // free.
  std::unique_ptr<char, decltype(&free)> absolutePath(realpath(native.c_str(), nullptr), &free);
  if (absolutePath) {
    *fullPath = absolutePath.get();
    return true;
  }
  // The file doesn't exist yet, but its folder must.
  size_t slash = native.rfind('/');
  // The slash stays with the folder, so that "/new.tav" leads to "/" and not to an empty string.
  std::string directory = slash == std::string::npos ? "." : native.substr(0, slash + 1);
  std::string name = slash == std::string::npos ? native : native.substr(slash + 1);
  // realpath checks only the folder below, so the name must be checked here. A path that ends with
  // a slash has no name, and "." or ".." can't name a new file.
  if (name.empty() || name == "." || name == ".." || name.size() > NAME_MAX) return false;
  std::unique_ptr<char, decltype(&free)> folder(realpath(directory.c_str(), nullptr), &free);
  if (!folder) return false;
  *fullPath = folder.get();
  // Only the root folder already ends with a slash. Without this check, "/new.tav" would become
  // "//new.tav".
  if (!fullPath->ends_with('/')) *fullPath += '/';
  *fullPath += name;
  return true;
}

std::string GetTempPath() {
  for (const char* variable : {"TEMP", "TMP", "TMPDIR"}) {
    const char* value = getenv(variable);
    // A variable that is set but empty counts as missing, and the next one is tried.
    if (!value || !*value) continue;
    std::string path = ToNativePath(value);
    while (path.size() > 1 && path.ends_with('/')) path.pop_back();
    return path;
  }
  return P_tmpdir;
}

std::string GetLargeTempPath() {
  const std::string usual = GetTempPath();
  // Any folder other than exactly "/tmp" is kept, such as one chosen through TEMP.
  return usual == "/tmp" ? "/var/tmp" : usual;
}

PathComponents FindPathComponents(std::string_view path) {
  PathComponents parts;
  size_t drive = 0;
  if (path.size() >= 2 && path[1] == ':') {
    drive = 2;
  } else if (path.starts_with("\\\\")) {
    // In "\\server\share\x", the first search finds the separator after the server and the second
    // the one after the share. If either is missing, the whole path is the drive. Two forward
    // slashes don't begin a drive, so ToNativePath must not run before the split if the server
    // matters.
    drive = path.find_first_of("/\\", 2);
    if (drive != std::string_view::npos) drive = path.find_first_of("/\\", drive + 1);
    if (drive == std::string_view::npos) drive = path.size();
  }
  parts.drive = path.substr(0, drive);
  std::string_view rest = path.substr(drive);

  size_t slash = LastSeparator(rest);
  std::string_view file = rest;
  if (slash != std::string_view::npos) {
    // "/x" has the directory "/", whereas "/a/b/" has "/a/b" and an empty name.
    parts.directory = rest.substr(0, slash == 0 ? 1 : slash);
    file = rest.substr(slash + 1);
  }
  // Only the last dot counts: "civil.code.tav" has the name "civil.code". A name such as
  // ".profile" consists of an extension alone.
  size_t dot = file.rfind('.');
  parts.name = file.substr(0, dot);
  if (dot != std::string_view::npos) parts.extension = file.substr(dot);
  return parts;
}

std::string CreatePath(const PathComponents& parts, std::string_view subdirectory) {
  std::string path(parts.drive);
  auto addDirectory = [&path](std::string_view directory) {
    path += directory;
    // Nothing is added after an empty directory, because "name" would otherwise become "/name".
    // The drive gets no separator either, so "C:x" stays relative.
    if (!directory.empty() && !IsSeparator(directory.back())) path += '/';
  };
  // A subdirectory that begins with a separator replaces the directory instead of extending it.
  if (subdirectory.empty() || !IsSeparator(subdirectory.front())) addDirectory(parts.directory);
  addDirectory(subdirectory);
  path += parts.name;
  path += parts.extension;
  return path;
}

std::string GetDir(std::string_view path) {
  PathComponents parts = FindPathComponents(path);
  return std::string(parts.drive) + std::string(parts.directory);
}

std::string GetRootDir(std::string_view path) {
  return std::string(FindPathComponents(path).drive) + '/';
}

std::string GetFileName(std::string_view path) {
  PathComponents parts = FindPathComponents(path);
  return std::string(parts.name) + std::string(parts.extension);
}

std::string MergePaths(const MergeInput& input) {
  PathComponents path = FindPathComponents(input.path);
  PathComponents base = FindPathComponents(input.base);
  std::string directory(path.directory);
  const bool fromRoot = !directory.empty() && IsSeparator(directory.front());
  // A directory that begins at the root is used as it is. Otherwise, its leading steps are applied
  // to the directory of the base.
  if (!fromRoot && !base.directory.empty()) {
    std::string start(base.directory);
    std::string_view steps = path.directory;
    // Each leading "." is skipped. Each leading ".." goes up one folder from the base, but never above its
    // beginning.
    while (steps.starts_with('.')) {
      size_t end = steps.find_first_of("/\\");
      std::string_view step = steps.substr(0, end);
      if (step == "..") {
        size_t slash = LastSeparator(start);
        // From "/books/law", ".." leads to "/books", then to "/", where it stays. From "books", it
        // leads to an empty string, so the result remains relative.
        start.resize(slash == std::string::npos ? 0 : slash == 0 ? 1 : slash);
      } else if (step != ".") {
        break;  // a folder whose name begins with a dot
      }
      steps = end == std::string_view::npos ? std::string_view() : steps.substr(end + 1);
    }
    if (!steps.empty() && !start.empty() && !IsSeparator(start.back())) start += '/';
    directory = start + std::string(steps);
  }
  PathComponents merged;
  merged.drive = path.drive.empty() ? base.drive : path.drive;
  merged.directory = directory;
  // Name and extension are completed separately: with the base "law.tav", "master" becomes
  // "master.tav" and ".bak" becomes "law.bak".
  merged.name = path.name.empty() ? base.name : path.name;
  merged.extension = path.extension.empty() ? base.extension : path.extension;
  return CreatePath(merged);
}

// Works on the text alone: ".." removes the step before it, even if that step is a link to a
// folder elsewhere. The steps are views into `native`, which must not change while they are in
// use.
std::string CondensePath(std::string_view path) {
  const std::string native = ToNativePath(path);
  std::vector<std::string_view> steps;
  const bool fromRoot = native.starts_with('/');
  std::string_view rest = native;
  while (!rest.empty()) {
    size_t slash = rest.find('/');
    std::string_view step = rest.substr(0, slash);
    rest = slash == std::string_view::npos ? std::string_view() : rest.substr(slash + 1);
    // Empty steps come from the leading slash and from doubled or final ones, so "a//b/" becomes
    // "a/b".
    if (step.empty() || step == ".") continue;
    if (step == "..") {
      if (steps.empty()) return {};
      steps.pop_back();
    } else {
      steps.push_back(step);
    }
  }
  std::string condensed = fromRoot ? "/" : "";
  for (std::string_view step : steps) {
    if (!condensed.empty() && condensed.back() != '/') condensed += '/';
    condensed += step;
  }
  // The result is also empty for "." and "a/..", where nothing is left of a relative path.
  return condensed;
}

bool ArePathsEquivalent(const std::string& a, const std::string& b) {
  struct stat first, second;
  const bool firstThere = stat(ToNativePath(a).c_str(), &first) == 0;
  const bool secondThere = stat(ToNativePath(b).c_str(), &second) == 0;
  // stat follows links, and device and inode together identify a file, so hard links to one file
  // are equivalent too.
  if (firstThere && secondThere) return first.st_dev == second.st_dev && first.st_ino == second.st_ino;
  if (firstThere != secondThere) return false;
  std::string fullA, fullB;
  if (GetFullPath(a, &fullA) && GetFullPath(b, &fullB)) return fullA == fullB;
  // Reached if neither file exists and at least one full path can't be determined, for example
  // because the folder is missing. Only the text is left to compare.
  return CondensePath(a) == CondensePath(b);
}

bool IsOnSameVolume(const std::string& a, const std::string& b) {
  // If a file doesn't exist yet, its folder determines the volume.
  auto device = [](const std::string& path, dev_t* out) {
    struct stat status;
    std::string native = ToNativePath(path);
    if (native.empty()) return false;
    if (stat(native.c_str(), &status) != 0) {
      std::string directory = GetDir(native);
      // A bare file name has no directory, so the working folder is used.
      if (stat(directory.empty() ? "." : directory.c_str(), &status) != 0) return false;
    }
    *out = status.st_dev;
    return true;
  };
  dev_t first, second;
  // The devices are compared only after both calls have succeeded, because a failed call leaves
  // its variable unset.
  return device(a, &first) && device(b, &second) && first == second;
}

std::string TruncateTo8Dot3(std::string_view path) {
  PathComponents parts = FindPathComponents(path);
  auto shorten = [](std::string_view text, size_t maxSize) {
    const auto isContinuation = [](char c) { return (c & 0xC0) == 0x80; };  // continues a UTF-8 character
    std::string shortened;
    // In "Gesetzbücher", the eighth byte is the first half of "ü". The next byte continues that
    // character, so the loop takes bytes back until it has removed the first one, which leaves
    // "Gesetzb". If no byte follows the last one that fits, nothing is taken back.
    for (char c : text) {
      // FAT, exFAT and NTFS reject names that end in the middle of a character.
      if (shortened.size() == maxSize) {
        while (isContinuation(c) && !shortened.empty()) c = shortened.back(), shortened.pop_back();
        break;
      }
      const bool isForbidden = std::string_view(";=+/\\*?[<|>]\",.").find(c) != std::string_view::npos;
      // Without the cast, bytes of UTF-8 characters could be negative and would be dropped like
      // control characters. Dots are dropped as well, so the extension gets its dot back below.
      if (static_cast<unsigned char>(c) > ' ' && !isForbidden) shortened += c;
    }
    return shortened;
  };
  std::string name = shorten(parts.name, 8);
  std::string extension = shorten(parts.extension, 3);
  if (!extension.empty()) extension.insert(0, ".");
  // The parts refer to these two local strings, which must outlive the call of CreatePath.
  parts.name = name;
  parts.extension = extension;
  return CreatePath(parts);
}

std::string FindFileAnyCase(const std::string& directory, std::string_view name) {
  const std::string folder = directory.empty()          ? "./"
                             : directory.ends_with('/') ? directory
                                                        : directory + '/';
  std::string exact = folder + std::string(name);
  if (access(exact.c_str(), F_OK) == 0) return exact;
  DIR* listing = opendir(folder.c_str());
  if (!listing) return {};
  // Holds a copy, because the name in an entry may be overwritten by the next readdir.
  std::string found;
  while (const dirent* entry = readdir(listing)) {
    std::string_view candidate = entry->d_name;
    bool same = candidate.size() == name.size();
    for (size_t i = 0; same && i < name.size(); ++i) {
      // Only ASCII letters are converted, so "Ü" and "ü" remain different.
      auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; };
      same = lower(candidate[i]) == lower(name[i]);
    }
    // If several names match, the first one in byte order is used, so that the result is always the same.
    if (same && (found.empty() || candidate < found)) found = candidate;
  }
  closedir(listing);
  return found.empty() ? found : folder + found;
}

}  // namespace platform
