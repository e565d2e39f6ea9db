// A header or footer is an object of the infobase that holds one record's text.
#pragma once

#include <optional>
#include <string>

#include "manager/tav.h"
#include "reader/editing/header_footer/header_footer.h"

namespace reader {

// All three leave the reason of a failure as the current error.

// Loads it into a document window, and gives it as it is stored. One that the infobase lacks leaves both as
// they are.
bool HeaderFooter_Read(tagTAV* infobase, PagePart part, ZWND document, std::string& stored);
std::optional<std::string> HeaderFooter_GetText(ZWND document);
// In the place of `stored`; the user is asked when another user has stored something else since, and a No
// leaves no error. After a failure the old text is still stored.
bool HeaderFooter_Write(ZWND owner, tagTAV* infobase, PagePart part, std::string& stored,
                        const std::string& text);

}  // namespace reader
