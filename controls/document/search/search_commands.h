// Find and replace, and the spelling check. These functions set `found` to true if a match is selected when
// they end. This is also possible if they throw, for example because the match could not be replaced. At the
// end of the text, they throw ZRCTRL_NO_DATA.
#pragma once

#include "controls/document/search/text_search.h"
#include "controls/document_editing_api.h"

namespace document {

void FindAndReplace(Editor& editor, const std::function<bool()>& windowExists,
                    const tagDOCUMENTFINDA& request, bool& found);
void CheckSpelling(Editor& editor, const std::function<bool()>& windowExists,
                   const tagDOCUMENTSPELLA& request, bool& found);

}  // namespace document
