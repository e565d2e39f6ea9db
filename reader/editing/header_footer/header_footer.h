// The dialog in which the header or the footer of an infobase's printed pages is written.
#pragma once

#include "platform/desk/font.h"
#include "platform/desk/types.h"

namespace reader {

enum class PagePart { kHeader, kFooter };

// `document` gives the infobase, and whether codes and hidden text show. `font`, which may be null, is for
// the names of styles. OK stores a text that was changed; failures are shown.
void HeaderFooterDialog(ZWND owner, const desk::Font* font, ZWND document, PagePart part, int32_t unit,
                        bool editingAllowed);

}  // namespace reader
