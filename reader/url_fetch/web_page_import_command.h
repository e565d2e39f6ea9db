// The command "Import URL": asks for a URL and inserts the web page after the record that contains the
// cursor.
#pragma once

#include "uikit/extension/kx.h"

namespace url_fetch {

bool CanImportUrl(KxMsgProc reader);
// Returns false if the command could not run. Then either the reader's current error is set, or the user has
// already seen a message.
bool ImportUrl(KxMsgProc reader);

}  // namespace url_fetch
