// A header or footer is an object of the infobase that holds one record's text.
#pragma once

#include <optional>
#include <string>

#include "manager/tav.h"
#include "reader/editing/header_footer/header_footer.h"

namespace reader {

// All three leave the reason of a failure as the current error.

// Loads it into a document window. One that the infobase lacks leaves the window as it is.
bool HeaderFooter_Read(tagTAV* infobase, PagePart part, ZWND document);
std::optional<std::string> HeaderFooter_Collect(ZWND document);
// After a failure the old text is still stored.
bool HeaderFooter_Write(tagTAV* infobase, PagePart part, const std::string& text);

}  // namespace reader
