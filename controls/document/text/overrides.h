// Who chooses another level or style wants its formats: overrides that are the same throughout give way to
// them. Those that vary stay.
#pragma once

#include "controls/document/text/record.h"

namespace document {

// For a new paragraph style: without the character style and the character members that all runs share. The
// end mark need not be like the text before it.
ParagraphPtr RemoveUniformOverrides(const ParagraphPtr& paragraph);
// For a new level: the same over the whole record, and without what all its paragraphs share.
Record RemoveUniformOverrides(const Record& record);

// The paragraph with the attributes of each run passed through `change`; the same one when none changes.
ParagraphPtr ChangeCharAttributes(const ParagraphPtr& paragraph,
                                  const std::function<void(CharAttributes&)>& change);
// The same for its own attributes.
ParagraphPtr ChangeParaAttributes(const ParagraphPtr& paragraph,
                                  const std::function<void(ParaAttributes&)>& change);

}  // namespace document
