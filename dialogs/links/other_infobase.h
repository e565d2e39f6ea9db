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

// Returns the file that `locator` refers to, or an empty string if there is none. Relative paths start in the
// folder of `linkInfobase`, which contains the link. A path with a drive letter comes from another system, so
// only its file name is searched for in this folder. If this finds `linkInfobase` itself, a file in a
// neighboring folder with the original folder's name takes precedence.
std::string FindLinkedInfobase(tagTAV* linkInfobase, const std::string& locator);

// Opens the infobase that a link leads to. Like the reader, tries the result of `FindLinkedInfobase` (or
// `locator` as it is if there is no result), and then only the file name. Returns the manager's code, which
// is TAV_PASS_PHRASE if the user hasn't entered the right pass phrase. `*other` is null if the link leads to
// `linkInfobase` itself.
int32_t OpenOtherInfobase(ZWND owner, tagTAV* linkInfobase, const std::string& locator, OtherInfobase* other);

}  // namespace dialogs
