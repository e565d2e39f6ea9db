// Find, replace and the spelling check. Each sets `found` when it ends with something selected, which it may
// also do when it throws. The end of the text is thrown as ZRCTRL_NO_DATA.
#pragma once

#include "controls/document/search/text_search.h"
#include "controls/document_editing.h"

namespace document {

void FindAndReplace(Editor& editor, const std::function<bool()>& windowExists,
                    const tagDOCUMENTFINDA& request, bool& found);
void CheckSpelling(Editor& editor, const std::function<bool()>& windowExists,
                   const tagDOCUMENTSPELLA& request, bool& found);

}  // namespace document
