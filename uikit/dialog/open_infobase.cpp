#include "uikit/dialog/open_infobase.h"

#include <cstring>

#include "uikit/dialog/small_dialogs.h"

namespace uikit {

int32_t OpenAsking(ZWND owner, tagTAVSESSION* session, const std::string& locator, tagTAV** infobase,
                   tagTAVOPENOPTIONSA* options) {
  tagTAVOPENOPTIONSA own;
  TAV_INIT(own);
  tagTAVOPENOPTIONSA& used = options ? *options : own;
  int32_t result;
  do {
    result = Tav_OpenInfobaseA(session, locator.c_str(), &used, infobase);
  } while (result == TAV_PASS_PHRASE &&
           PasswordDialog(nullptr, kPasswordDialog, owner, used.passPhrase, sizeof used.passPhrase, locator));
  explicit_bzero(own.passPhrase, sizeof own.passPhrase);
  return result;
}

}  // namespace uikit
