// What there is to know about an infobase, and what of it can be changed: title, author and their kin, title
// page, default query and partition, pass phrase.
#pragma once

#include <string>

#include "manager/tav.h"
#include "platform/desk/font.h"

namespace reader {

// It writes only what the user has changed, and does not save. `font` may be null.
bool InfobasePropertySheet(ZWND owner, tagTAV* infobase, const desk::Font* font,
                           const std::string& queryComponent);

}  // namespace reader
