// Generated fields, such as the page number or the date, which are replaced with their values when the text
// is printed.
#pragma once

#include <string>

#include "manager/tav.h"

namespace document {

// Returns the text that the window displays for the field: its name in angle brackets.
std::string GetFieldPlaceholder(uint8_t fieldKind);
// Returns the value that is printed for the field, or an empty string if the value isn't available.
// `infobase` and `page` can be null.
std::string GetPrintedFieldText(uint8_t fieldKind, tagTAV* infobase, tagTAVPAGE* page, uint32_t pageNumber);

}  // namespace document
