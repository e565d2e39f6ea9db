// The infobase into which a link is to lead.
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

// Asks for its file. None when cancelled.
std::optional<std::string> ChooseOtherInfobase(ZWND owner);

// The file that the path in a link of `own` means, which may begin at the folder of that. The drives of other
// systems are not here: such a file lies beside `own`, or when it is called the same, in a folder of its
// former name beside that folder. Empty when there is none.
std::string FindLinkedInfobase(tagTAV* linkInfobase, const std::string& locator);

// Looks where a reader would: for that file, then as the locator stands, then by its bare name. Answers the
// manager's code, TAV_PASS_PHRASE when the user has given up on that. `*other` is null when it is `own`.
int32_t OpenOtherInfobase(ZWND owner, tagTAV* linkInfobase, const std::string& locator, OtherInfobase* other);

}  // namespace dialogs
