// Reads and writes headers and footers. Each of them is stored as an object of the infobase, which contains
// the text of a single record.
#pragma once

#include <optional>
#include <string>

#include "manager/tav.h"
#include "reader/editing/header_footer/header_footer.h"

namespace reader {

// If one of these functions fails, it sets the current error.

// Loads the text into a document window, and also returns it as it is stored. If the infobase has no such
// text, the document and `storedText` don't change.
bool HeaderFooter_Read(tagTAV* infobase, PagePart part, ZWND document, std::string& storedText);
std::optional<std::string> HeaderFooter_GetText(ZWND document);
// Replaces the text. If another user has changed it since it was read as `storedText`, asks whether to
// replace it anyway. If the answer is No, returns false without setting an error. After an error, the
// infobase still contains the old text.
bool HeaderFooter_Write(ZWND owner, tagTAV* infobase, PagePart part, std::string& storedText,
                        const std::string& newText);

}  // namespace reader
