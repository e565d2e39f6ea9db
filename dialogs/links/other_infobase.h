// Finds and opens the infobase that a link leads to.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace dialogs {

struct InfobaseCloser {
  void operator()(tagTAV* infobase) const { Tav_CloseInfobase(infobase); }
};
using OtherInfobase = std::unique_ptr<tagTAV, InfobaseCloser>;

// Lets the user choose a file. Returns nullopt if the user cancels the dialog.
std::optional<std::string> ChooseOtherInfobase(ZWND owner);

// Returns the file that `locator` refers to, or an empty string if there is none. `linkInfobase` contains the
// link, and relative paths start in its folder. If the path has a drive letter, it comes from another system,
// and only the file name is searched for in this folder. If that is `linkInfobase` itself, a folder next to
// this one is tried, which must have the same name as the original folder.
std::string FindLinkedInfobase(tagTAV* linkInfobase, const std::string& locator);

// Opens the infobase that a link leads to. Tries the same files as the reader: the result of
// `FindLinkedInfobase`, then `locator` as it is, and then only the file name. Returns the manager's code,
// which is TAV_PASS_PHRASE if the user hasn't entered the right pass phrase. `*other` is null if the link
// leads to `linkInfobase` itself.
int32_t OpenOtherInfobase(ZWND owner, tagTAV* linkInfobase, const std::string& locator, OtherInfobase* other);

}  // namespace dialogs
