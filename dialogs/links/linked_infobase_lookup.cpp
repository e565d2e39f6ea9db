#include "dialogs/links/linked_infobase_lookup.h"

#include <filesystem>

#include "common/infobase_locator.h"
#include "dialogs/file_types.enu.h"
#include "platform/desk/common_dialogs.h"
#include "platform/path.h"
#include "platform/paths_from_other_systems.h"
#include "uikit/base/file_filters_and_extensions.h"
#include "uikit/base/infobase_title_and_path.h"
#include "uikit/base/locale_resources.h"
#include "uikit/dialog/infobase_opening_with_password.h"

namespace dialogs {
namespace {

std::string GetInfobasePath(tagTAV* infobase, decltype(&Tav_GetUILA) getLocator = Tav_GetUILA) {
  char locator[TAV_PATH_SIZE] = "";
  getLocator(infobase, locator);
  return std::string(common::SplitUIL(locator).path);
}

// Returns the files in whose folders relative links start. See `ListLinkFolders`.
std::vector<std::string> ListLinkOrigins(tagTAV* linkInfobase) {
  std::vector<std::string> paths{GetInfobasePath(linkInfobase)};
  if (std::string master = GetInfobasePath(linkInfobase, Tav_GetMasterUILA); !master.empty())
    paths.insert(paths.begin(), std::move(master));
  return paths;
}

// If `folder` were empty, `FindForeignPath` would search the working folder, which must not happen. The root
// folder is used instead.
std::string FindInFolder(const std::string& folder, const std::string& path) {
  return platform::FindForeignPath(folder.empty() ? "/" : folder, path);
}

// Finds an infobase that was moved or copied together with the file `ownPath`, for example to a computer on
// which the home folder has a different name. If `ownPath` is now "/home/new/laws/tax.tav" and the old path
// of the other infobase was "/home/old/guides/tax.tav", the result is "/home/new/guides/tax.tav". If there
// are several candidates, returns the one whose path has the most in common with the old path.
std::string FindMovedInfobase(const std::string& ownPath, const std::string& oldPath) {
  // Compare at least one folder in addition to the file name. Otherwise, the file could be a different book.
  for (size_t start = 1, end; (end = oldPath.find('/', start)) != oldPath.npos; start = end + 1) {
    for (std::filesystem::path folder = platform::GetDir(ownPath); folder.has_relative_path();
         folder = folder.parent_path())
      if (std::string found = FindInFolder(folder, oldPath.substr(start)); !found.empty()) return found;
  }
  return "";
}

// Finds the infobase that a link in the file `ownPath` leads to.
std::string FindFromOrigin(const std::string& ownPath, const std::string& path) {
  const platform::PathComponents components = platform::FindPathComponents(path);
  const std::string folder = platform::GetDir(ownPath);
  if (components.drive.empty()) {
    std::string found = FindInFolder(folder, path);
    if (!found.empty() || !path.starts_with('/')) return found;
    // Each year's folder often contains a book with the same name. However, a file directly in the common
    // folder, such as "Documents", may be an older edition.
    if (found = platform::FindInMovedTree(folder, path, 1); !found.empty()) return found;
  }

  // Infobases that were published together are usually in the same folder. Look there first, because the user
  // may still have an older edition in another folder.
  const std::string name = platform::GetFileName(path), found = FindInFolder(folder, name);
  const bool isOwnFile = platform::ArePathsEquivalent(found, ownPath);
  if (!found.empty() && !isOwnFile) return found;
  if (components.drive.empty()) {
    if (std::string moved = FindMovedInfobase(ownPath, path); !moved.empty()) return moved;
  }
  const std::string originalFolder = platform::GetFileName(components.directory);
  if (originalFolder.empty() || !isOwnFile) return found;
  const std::string edition = FindInFolder(folder, "../" + originalFolder + '/' + name);
  return edition.empty() ? found : edition;
}

}  // namespace

std::vector<std::string> ListLinkFolders(tagTAV* linkInfobase) {
  std::vector<std::string> folders;
  for (const std::string& path : ListLinkOrigins(linkInfobase)) folders.push_back(platform::GetDir(path));
  return folders;
}

std::string FindLinkedInfobase(tagTAV* linkInfobase, const std::string& locator) {
  const common::InfobaseLocator parts = common::SplitUIL(locator);
  if (parts.path.empty() || (!parts.server.empty() && parts.server != ".")) return "";
  const bool hasExtension = !platform::FindPathComponents(parts.path).extension.empty();
  const std::string path = std::string(parts.path) + (hasExtension ? "" : ".tav");
  for (const std::string& origin : ListLinkOrigins(linkInfobase))
    if (std::string found = FindFromOrigin(origin, path); !found.empty()) return found;
  return "";
}

std::string GetLocatorForLink(tagTAV* linkInfobase, const std::string& locator) {
  const std::string path = FindLinkedInfobase(linkInfobase, locator), name = platform::GetFileName(path);
  const bool isNameEnough =
      !path.empty() && platform::ArePathsEquivalent(FindLinkedInfobase(linkInfobase, name), path);
  return isNameEnough ? name : locator;
}

std::optional<std::string> ChooseOtherInfobase(ZWND owner) {
  desk::FileDialog request{.filters = uikit::ParseFileFilters(uikit::FastString(msg::kFilesToOpen))};
  return desk::Dlg_ChooseFileToOpen(owner, &request) ? std::optional(request.path) : std::nullopt;
}

int32_t OpenOtherInfobase(ZWND owner, tagTAV* linkInfobase, const std::string& locator,
                          OtherInfobase* other) {
  const std::string found = FindLinkedInfobase(linkInfobase, locator);
  tagTAVSESSION* session = Tav_GetInfobaseSession(linkInfobase);
  tagTAV* opened = nullptr;
  int32_t result = uikit::OpenWithPassPhrasePrompt(owner, session, found.empty() ? locator : found, &opened);
  if (result == TAV_NOT_FOUND)
    result = uikit::OpenWithPassPhrasePrompt(owner, session, std::string(uikit::Tav_SplitUIL(locator).name),
                                             &opened);
  if (result != TAV_OK) return result;
  other->reset(opened);
  // Compare the paths instead of the IDs, because a copy of the infobase has the same ID.
  if (platform::ArePathsEquivalent(GetInfobasePath(linkInfobase), GetInfobasePath(opened))) other->reset();
  return TAV_OK;
}

}  // namespace dialogs
