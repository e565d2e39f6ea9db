// The requests by which extensions read and change settings.
#pragma once

#include "uikit/extension/kx.h"

namespace reader::shell {

void GetFrameSettings(tagKXFRAMESETTINGS& record);
// A path that was too long for the record and comes back unchanged stays whole.
void SetFrameSettings(const tagKXFRAMESETTINGS& record);

// These take a view and one word: a value, or the address of a record. False when that is null.
bool IsViewSettingsRequest(int32_t request);
bool DoViewSettingsRequest(int32_t request, ZWND view, intptr_t argument);

}  // namespace reader::shell
