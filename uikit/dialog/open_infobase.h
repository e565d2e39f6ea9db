// Opening an infobase that may have a password. Whoever calls this links tavmgr4.
#pragma once

#include <string>

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace uikit {

// What has opened an infobase before.
struct PassPhrases {
  std::string infobase;
  std::string master;  // of a shadow, when that of its master is another
};

// Asks for the password until it is right, and for a shadow's and its master's by their names when they
// differ. The manager's code; TAV_PASS_PHRASE when the user has given up. The shadow's stays in the options,
// when there are any, both in `known`, and none anywhere else. Those in `known` are tried before anybody is
// asked.
int32_t OpenWithPassPhrasePrompt(ZWND owner, tagTAVSESSION* session, const std::string& locator,
                                 tagTAV** infobase, tagTAVOPENOPTIONSA* options = nullptr,
                                 PassPhrases* passPhrases = nullptr);

}  // namespace uikit
