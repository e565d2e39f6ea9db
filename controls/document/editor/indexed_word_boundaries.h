// Finds the words of a paragraph as the index of the infobase contains them. A highlighter or a field that
// begins or ends inside such a word divides it, so that queries no longer find the word.
#pragma once

#include "controls/document/changes/text_attribute_changes.h"
#include "uikit/base/linguistic_module_loader.h"

namespace document {

// If the extent begins or ends inside a word, adds the rest of the word. The number of a footnote isn't part
// of the word before it. Selected table cells always contain whole words.
void ExtendToWholeWords(const uikit::NLSINS& language, const Record& record, Extent& extent);

}  // namespace document
