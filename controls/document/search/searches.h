// Find, replace and the spelling check. Each sets `found` when it ends with something selected, which it may
// also do when it throws. The end of the text is thrown as ZRCTRL_NO_DATA.
#pragma once

#include "controls/document/search/scan.h"
#include "controls/document_editing.h"

namespace document {

void FindAndReplace(Editor& editor, const std::function<bool()>& exists, const tagDOCUMENTFINDA& request,
                    bool& found);
void CheckSpelling(Editor& editor, const std::function<bool()>& exists, const tagDOCUMENTSPELLA& request,
                   bool& found);

}  // namespace document
