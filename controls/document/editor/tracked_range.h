// A place for a link or a note, which finds its words again whatever others do to their record meanwhile.
#pragma once

#include "controls/document/editor/editor.h"
#include "controls/document/view/motions.h"

namespace document {

struct TrackedRange {
  bool isNote = false;
  uint32_t index = 0;  // of the first record, in the page
  // The records in which it begins and ends, as they were. Mostly they are the same one.
  Record first;
  Record last;
  uint32_t from = 0;
  uint32_t to = 0;
};

// Of the link or note `held` that the caret touches; nothing when it is not there. Without `held`, of what is
// selected, or of the caret's paragraph.
std::optional<TrackedRange> TrackRange(View& view, bool isNote, const LinkPtr& expectedLink);

// Selects and locks it; of a note's paragraph it selects nothing. Throws ZRCTRL_NO_DATA when the words are
// gone, or have got another link or note.
void SelectTrackedRange(Editor& editor, const TrackedRange& range);

}  // namespace document
