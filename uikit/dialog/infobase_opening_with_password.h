// Opens infobases that may be protected with a password. Components that call this function must also link
// tavmgr4.
#pragma once

#include <string>

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace uikit {

// Passwords with which an infobase was opened before.
struct PassPhrases {
  std::string infobase;
  // The password of a shadow's master. Empty if it is the same as the shadow's.
  std::string master;
};

// Opens an infobase, and asks for its password until the right one is entered or the user cancels. A shadow
// (a file with a reader's notes and changes) and its master can have different passwords; the dialog then
// shows which of the two files it asks for. The passwords in `passPhrases` are tried before the user is
// asked. If the infobase has been opened, its password is stored in `options`, and all passwords in
// `passPhrases`, unless these are null. This function keeps no other copy of them. Returns the manager's
// result code, which is TAV_PASS_PHRASE if the user canceled.
int32_t OpenWithPassPhrasePrompt(ZWND owner, tagTAVSESSION* session, const std::string& locator,
                                 tagTAV** infobase, tagTAVOPENOPTIONSA* options = nullptr,
                                 PassPhrases* passPhrases = nullptr);

}  // namespace uikit
