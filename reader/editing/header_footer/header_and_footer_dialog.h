// The dialog in which the user edits the header or footer of the printed pages.
#pragma once

#include "platform/desk/font.h"
#include "platform/desk/types.h"

namespace reader {

enum class PagePart { kHeader, kFooter };

// The dialog edits the header or footer of the infobase in `document`. It displays hidden text and the
// symbols for breaks if `document` displays them. Names of styles are displayed in `font`, which can be null.
// If the user clicks OK, the text is stored, but only if it has changed. The dialog displays its own error
// messages.
void HeaderFooterDialog(ZWND owner, const desk::Font* font, ZWND document, PagePart part, int32_t unit,
                        bool editingAllowed);

}  // namespace reader
