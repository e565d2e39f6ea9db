// A user can cut text in the book, paste it into an end note and then discard the changes to the end note.
// The text would then be only on the clipboard. These functions insert it where it was cut.
#pragma once

#include "controls/document/window/document_window.h"

namespace document {

struct Cut;

// Describes where and what the user has cut. Call this after the cut, while the caret is still where the text
// was. `formattedText` is what was copied to the clipboard.
std::shared_ptr<const Cut> DescribeCut(DocumentWindow& window, const std::shared_ptr<CutText>& cutText,
                                       std::string formattedText);
// Call this after the text of this cut was pasted into a window.
void RememberPasteOfCutText(DocumentWindow& window, const std::shared_ptr<const Cut>& cut);
// Call this when a window has been closed. If text that was cut in another window was pasted into this one,
// but the paste was undone, inserts the text where it was cut.
void ReturnMovedTexts(ZWND closedWindow);

}  // namespace document
