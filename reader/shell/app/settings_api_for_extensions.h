// Handles requests from extensions to read or change settings.
#pragma once

#include "uikit/extension/kx.h"

namespace reader::shell {

void GetFrameSettings(tagKXFRAMESETTINGS& record);
// Applies the settings that an extension has changed. If a path was too long for the struct, the extension
// has received only the beginning of the path. If the extension hasn't changed this text, the setting keeps
// the complete path.
void SetFrameSettings(const tagKXFRAMESETTINGS& record);

// `IsViewSettingsRequest` reports whether a request reads or changes the settings of a view, and
// `DoViewSettingsRequest` executes such a request. `argument` is a value or the address of a struct,
// depending on the request. If this address is null, `DoViewSettingsRequest` returns false.
bool IsViewSettingsRequest(int32_t request);
bool DoViewSettingsRequest(int32_t request, ZWND view, intptr_t argument);

}  // namespace reader::shell
