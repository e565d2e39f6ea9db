// Remembers a range of text for a link or a note, for example while a dialog is open. The range can be found
// again even if other users have changed the record in the meantime.
#pragma once

#include "controls/document/editor/editor.h"
#include "controls/document/view/caret_movement.h"

namespace document {

struct TrackedRange {
  bool isNote = false;
  uint32_t index = 0;  // index of the range's first record in the page
  // Copies of the first and the last record as they were when the range was remembered. Usually, they are the
  // same record.
  Record first;
  Record last;
  uint32_t from = 0;
  uint32_t to = 0;
};

// Returns the range of the link or note `expectedLink`, or nothing if the caret doesn't touch it. If
// `expectedLink` is null, returns the selection, or for a note the caret's paragraph.
std::optional<TrackedRange> TrackRange(DocumentViewModel& view, bool isNote, const LinkPtr& expectedLink);

// Selects the range and locks its records. For a note, only puts the caret at the start of its paragraph.
// Throws ZRCTRL_NO_DATA if the text has been deleted, or if it has another link or note now.
void SelectTrackedRange(Editor& editor, const TrackedRange& range);

}  // namespace document
