// Finds and opens the infobase that a link leads to.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace dialogs {

struct InfobaseCloser {
  void operator()(tagTAV* infobase) const { Tav_CloseInfobase(infobase); }
};
using OtherInfobase = std::unique_ptr<tagTAV, InfobaseCloser>;

// Lets the user choose a file. Returns nullopt if the user cancels the dialog.
std::optional<std::string> ChooseOtherInfobase(ZWND owner);

// Returns the folders in which relative links start. This is the folder of `linkInfobase`, the infobase that
// contains the links. For a shadow, the folder of its master is searched first, because the master's links
// were created there.
std::vector<std::string> ListLinkFolders(tagTAV* linkInfobase);

// Returns the path of the infobase that `locator` refers to, or an empty string if the file doesn't exist.
// Relative paths start in the folders that `ListLinkFolders` returns. If there is no file with the full path
// in `locator`, the function looks for the infobase in other places, in this order:
//   1. in a neighboring folder that was moved together with these folders (see `FindInMovedTree`)
//   2. in these folders, by its file name
//   3. in any folder that may have been moved together with the infobase that contains the link
// A path with a drive letter comes from another system, so the function only looks for its file name in these
// folders. If the file there is the infobase that contains the link, the function prefers a file with the
// same name in a neighboring folder: for "D:\Books\2024\law.tav", this is "../2024/law.tav".
std::string FindLinkedInfobase(tagTAV* linkInfobase, const std::string& locator);

// Returns the locator to store in a link. If the file name is enough to find the other infobase, returns only
// the name. When the folder is copied or moved, the link then leads to the infobase in the new folder.
std::string GetLocatorForLink(tagTAV* linkInfobase, const std::string& locator);

// Opens the infobase that a link leads to. Like the reader, first tries the result of `FindLinkedInfobase`
// (or `locator` if the result is empty). If there is no such file, tries the file name without a folder.
// Returns the manager library's result code, which is TAV_PASS_PHRASE if the user hasn't entered the correct
// pass phrase. Sets `*other` to null if the link leads to `linkInfobase` itself.
int32_t OpenOtherInfobase(ZWND owner, tagTAV* linkInfobase, const std::string& locator, OtherInfobase* other);

}  // namespace dialogs
