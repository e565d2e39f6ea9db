// The infobase properties dialog. The user can change some of the properties: the title, the author and
// similar texts, the title page, the default query, the default partition and the password.
#pragma once

#include <string>

#include "manager/tav.h"
#include "platform/desk/font.h"

namespace reader {

// Stores what the user has changed, but doesn't save the infobase. `font` can be null.
bool InfobasePropertySheet(ZWND owner, tagTAV* infobase, const desk::Font* font,
                           const std::string& queryComponent);

}  // namespace reader
