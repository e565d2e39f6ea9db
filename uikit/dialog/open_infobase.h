// Opening an infobase that may have a password. Whoever calls this links tavmgr4.
#pragma once

#include <string>

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace uikit {

// Asks for the password until it is right. The manager's code; TAV_PASS_PHRASE when the user has given up.
// The password stays in the options, when there are any, and nowhere else.
int32_t OpenAsking(ZWND owner, tagTAVSESSION* session, const std::string& locator, tagTAV** infobase,
                   tagTAVOPENOPTIONSA* options = nullptr);

}  // namespace uikit
