// The command: asks for an address and imports it behind the record at the caret.
#pragma once

#include "uikit/extension/kx.h"

namespace url_fetch {

bool CanImportUrl(KxMsgProc reader);
// False when it could not run; the reader then has the reason, or the user has been told.
bool ImportUrl(KxMsgProc reader);

}  // namespace url_fetch
