// Overrides that are the same throughout are taken to come from a former definition, and give way to the new
// one. Those that vary are the user's and stay.
#pragma once

#include "controls/document/text/record.h"

namespace document {

// Whether the last end mark must be like the text before it.
enum class LastMark { kCompared, kIgnored };

// For a new paragraph style: without the character style and the character members that all runs share.
ParagraphPtr WithoutUniformOverrides(const ParagraphPtr& paragraph, LastMark last = LastMark::kCompared);
// For a new level: the same over the whole record, and without what all its paragraphs share.
Record WithoutUniformOverrides(const Record& record, LastMark last = LastMark::kCompared);

// The paragraph with the attributes of each run passed through `change`; the same one when none changes.
ParagraphPtr WithCharAttributes(const ParagraphPtr& paragraph,
                                const std::function<void(CharAttributes&)>& change);
// The same for its own attributes.
ParagraphPtr WithParaAttributes(const ParagraphPtr& paragraph,
                                const std::function<void(ParaAttributes&)>& change);

}  // namespace document
