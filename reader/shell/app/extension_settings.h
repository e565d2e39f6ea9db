// Handles the requests with which extensions read and change settings.
#pragma once

#include "uikit/extension/kx.h"

namespace reader::shell {

void GetFrameSettings(tagKXFRAMESETTINGS& record);
// A path can be too long for the record, which then contains only its beginning. If the extension hasn't
// changed this beginning, the setting keeps the complete path.
void SetFrameSettings(const tagKXFRAMESETTINGS& record);

// Requests for the settings of a view. `argument` is a value or the address of a record, depending on the
// request. `DoViewSettingsRequest` returns false if this address is null.
bool IsViewSettingsRequest(int32_t request);
bool DoViewSettingsRequest(int32_t request, ZWND view, intptr_t argument);

}  // namespace reader::shell
