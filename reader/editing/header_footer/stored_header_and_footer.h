// Reads and writes headers and footers. The infobase stores each of them as an object that contains the text
// of a single record.
#pragma once

#include <optional>
#include <string>

#include "manager/tav.h"
#include "reader/editing/header_footer/header_and_footer_dialog.h"

namespace reader {

// If one of these functions fails, it sets the current error.

// Loads the header or footer into a document window, and copies its stored form to `storedText`. If the
// infobase has no header or footer, the document and `storedText` don't change.
bool HeaderFooter_Read(tagTAV* infobase, PagePart part, ZWND document, std::string& storedText);
std::optional<std::string> HeaderFooter_GetText(ZWND document);
// Replaces the header or footer. `storedText` must contain the text that `HeaderFooter_Read` has stored
// there. If another user has changed the header or footer since then, asks whether to replace it anyway. If
// the answer is No, returns false without setting an error. After an error, the infobase still contains the
// old text.
bool HeaderFooter_Write(ZWND owner, tagTAV* infobase, PagePart part, std::string& storedText,
                        const std::string& newText);

}  // namespace reader
