#include "manager/engine_routing/infobase_filename.h"

#include <sys/stat.h>

#include <algorithm>
#include <filesystem>

#include "common/ascii_case.h"
#include "common/exception.h"
#include "common/infobase_locator.h"
#include "common/registry_options.h"
#include "engine/srv_records.h"
#include "language/enu/strings.h"
#include "manager/engine_routing/ini_file_parser.h"
#include "platform/path.h"

namespace engine_routing {
namespace {

constexpr char kTavPath[] = "Software\\Brixa\\4\\Server\\TavPath";
constexpr char kTavName[] = "Software\\Brixa\\4\\Server\\TavName";
constexpr char kDirectory[] = "Infobase Directory";

// Returns whether a path begins at the root of the file system or with a drive.
bool HasDrive(std::string_view path) {
  return path.starts_with('/') || path.starts_with('\\') || !platform::FindPathComponents(path).drive.empty();
}

std::string Join(std::string_view folder, std::string_view name) {
  std::string path = platform::ToNativePath(folder);
  if (!path.empty() && !path.ends_with('/')) path += '/';
  return path += platform::ToNativePath(name);
}

// Returns the path of the infobase that a link file refers to. The file contains this path after the line
// "[UIL]".
std::string ReadLink(const std::string& file) {
  constexpr size_t kMaxLinkFileSize = 4096;
  const auto text = ReadText(file, kMaxLinkFileSize);
  if (!text) common::CException::Throw(TAV_FAILED, msg::kCannotOpen, {file});
  const size_t mark = common::ToAsciiLower(*text).find("[uil]");
  const size_t lineEnd = mark == std::string::npos ? mark : text->find_first_of("\r\n", mark);
  std::string_view locator =
      lineEnd == std::string::npos ? "" : Trim(std::string_view(*text).substr(lineEnd));
  locator = Trim(locator.substr(0, locator.find_first_of("\r\n")));
  if (locator.empty()) common::CException::Throw(TAV_FAILED, msg::kInvalidLinkFile, {file});
  const common::InfobaseLocator parts = common::SplitUIL(locator);
  if (!parts.server.empty() && parts.server != ".") {
    common::CException::Throw(TAV_NOT_FOUND, msg::kServerNotFound, {std::string(parts.server)});
  }
  return std::string(parts.path);
}

}  // namespace

std::string_view GetLocatorPath(std::string_view locator) {
  if (!locator.starts_with('<')) return locator;
  const size_t end = locator.find('>');
  return end == std::string_view::npos ? std::string_view() : locator.substr(end + 1);
}

bool IsFile(const std::string& path) {
  struct stat status;
  return stat(platform::ToNativePath(path).c_str(), &status) == 0 && S_ISREG(status.st_mode);
}

bool CInfobaseFilename::Construct(std::string_view name, const std::vector<std::string>& folders,
                                  uint32_t skip) {
  name_ = GetLocatorPath(name);
  skip_ = skip;
  const bool isFound = Search(folders);
  if (!isFound) file_ = name_;
  if (common::EqualIgnoringAsciiCase(platform::FindPathComponents(file_).extension, ".tvl")) {
    file_ = ReadLink(file_);
  }
  return isFound;
}

bool CInfobaseFilename::Match(const std::string& file) {
  if (skipped_.size() == skip_ && !skipped_.contains(file)) {
    file_ = file;
    return true;
  }
  skipped_.insert(file);
  return false;
}

bool CInfobaseFilename::Search(const std::vector<std::string>& folders) {
  if (name_.empty()) return false;
  if (IsFile(name_) && Match(name_)) return true;
  if (HasDrive(name_) ? TestPath(platform::GetDir(name_)) : SearchFolders(folders)) return true;
  if (const auto known = common::ReadOption(common::kBothRoots, kTavName, name_)) {
    if (Match(*known)) return true;
  }
  // Finally, search the name databases, which are files that assign paths to infobase names. Those that were
  // found in the searched folders come first, followed by those that are specified in "brevio.ini". The
  // installation's "brevio.ini" is only used if the user has none.
  for (const auto root : {platform::SettingsRoot::kUser, platform::SettingsRoot::kMachine}) {
    const auto text = ReadText(platform::FindFileAnyCase(platform::GetSettingsFolder(root), "brevio.ini"));
    if (!text) continue;
    for (const char* key : {"Local Name Database", "Global Name Database"}) {
      if (const auto file = FindProfileValue(*text, kDirectory, key)) nameDatabases_.push_back(*file);
    }
    break;
  }
  return std::ranges::any_of(nameDatabases_, [this](const auto& file) { return TestDatabase(file); });
}

bool CInfobaseFilename::SearchFolders(const std::vector<std::string>& folders) {
  for (const std::string& folder : folders) {
    if (TestPath(folder)) return true;
  }
  std::string name, list;
  for (common::CRegistryIterator i(common::kBothRoots, kTavPath); i.GetName(&name, &list); ++i) {
    if (ParseAndTestPath("", list)) return true;
  }
  // A folder that is listed in a "tavpath.sup" file can contain another such file, so the vector may grow
  // during the loop.
  for (size_t i = 0; i < searchPathFiles_.size(); ++i) {
    if (OpenAndTestPath(std::string(searchPathFiles_[i]))) return true;
  }
  const std::string& candidate = linkCandidate_.empty() ? infobaseCandidate_ : linkCandidate_;
  return !candidate.empty() && Match(candidate);
}

// Searches one folder for the infobase. If the infobase's name contains a relative path, it is relative to
// this folder.
bool CInfobaseFilename::TestPath(const std::string& folder) {
  const platform::PathComponents parts = platform::FindPathComponents(name_);
  const std::string directory = HasDrive(name_) ? folder : Join(folder, parts.directory);
  const std::string stem = platform::GetFileName(name_);
  const std::string exact = FindFile(directory, stem);
  if (!exact.empty() && Match(exact)) return true;
  if (parts.extension.empty()) {
    const std::string shadow = FindFile(directory, stem + ".sdw");
    if (!shadow.empty() && Match(shadow)) return true;
    if (linkCandidate_.empty()) linkCandidate_ = FindFile(directory, stem + ".tvl");
    if (infobaseCandidate_.empty()) infobaseCandidate_ = FindFile(directory, stem + ".tav");
  }
  AddListFile(searchPathFiles_, folder, "tavpath.sup");
  AddListFile(nameDatabases_, folder, "tavname.sup");
  AddListFile(nameDatabases_, folder, "pname.ini");
  return false;
}

// Searches each folder in a list, whose entries are separated by commas, semicolons or line breaks. If there
// is a prefix, the folders are relative to it.
bool CInfobaseFilename::ParseAndTestPath(const std::string& prefix, std::string_view list) {
  const auto isSeparator = [](char c) { return c == ',' || c == ';' || static_cast<unsigned char>(c) < ' '; };
  while (!list.empty()) {
    const auto end = std::ranges::find_if(list, isSeparator);
    std::string_view entry = Trim({list.begin(), end});
    list = end == list.end() ? std::string_view() : std::string_view(end + 1, list.end());
    if (entry.empty()) continue;
    if (!prefix.empty() && (entry[0] == '\\' || entry[0] == '/' || entry[0] == ':')) entry.remove_prefix(1);
    if (TestPath(Join(prefix, entry))) return true;
  }
  return false;
}

// Searches the folders that are listed in a file. They are first interpreted relative to the file's own
// folder, and then exactly as they are listed.
bool CInfobaseFilename::OpenAndTestPath(const std::string& file) {
  const auto list = ReadText(file);
  return list && (ParseAndTestPath(platform::GetDir(file), *list) || ParseAndTestPath("", *list));
}

bool CInfobaseFilename::TestDatabase(const std::string& file) {
  const auto text = ReadText(file);
  if (!text) return false;
  for (const char* section : {kDirectory, "Master Infobase Directory"}) {
    const auto value = FindProfileValue(*text, section, name_);
    if (!value) continue;
    const std::string path(Trim(std::string_view(*value).substr(0, value->find(','))));
    if (path.empty()) continue;
    if (Match(HasDrive(path) ? path : Join(platform::GetDir(file), path))) return true;
  }
  return false;
}

void CInfobaseFilename::AddListFile(std::vector<std::string>& list, const std::string& folder,
                                    const char* name) {
  const std::string file = FindFile(folder, name);
  const auto isSame = [&](const auto& known) { return platform::ArePathsEquivalent(known, file); };
  if (!file.empty() && std::ranges::none_of(list, isSame)) list.push_back(file);
}

// Returns the file with this name in a folder, or an empty string if there is none. An exact match is
// preferred to a name in a different case. The names of the files in each folder are read only once.
std::string CInfobaseFilename::FindFile(const std::string& folder, const std::string& name) {
  if (const std::string exact = Join(folder, name); IsFile(exact)) return exact;
  const auto [listing, isNew] = listings_.try_emplace(Join(folder, ""));
  auto& files = listing->second;
  if (isNew) {
    std::error_code none;
    std::filesystem::directory_iterator entry(folder.empty() ? "." : folder, none), end;
    for (; !none && entry != end; entry.increment(none)) {
      const std::string found = entry->path().filename();
      files.emplace(common::ToAsciiLower(found), found);
    }
  }
  const std::string lower = common::ToAsciiLower(name);
  for (auto at = files.lower_bound({lower, ""}); at != files.end() && at->first == lower; ++at) {
    if (const std::string found = Join(folder, at->second); IsFile(found)) return found;
  }
  return {};
}

}  // namespace engine_routing
