// What the selected text is like.
#pragma once

#include <functional>

#include "controls/document/view/selection.h"

namespace document {

// What is not the same throughout a selection.
struct MixedAttributes {
  bool tagged = false;
  bool heading = false;
  bool highlighter = false;
  bool charStyle = false;
  bool paraStyle = false;
  bool linkStyle = false;
  bool link = false;
  bool headerColumn = false;
  bool headerRow = false;
  // Mask bits of the effective formats.
  uint32_t characters = 0;
  uint32_t paragraphs = 0;
  uint32_t cells = 0;
};

// Of very many records everything counts as differing, unread.
MixedAttributes FindMixedAttributes(LoadedRecords& records, Typesetter& typesetter,
                                    const Selection& selection);

// The character whose attributes the selection reports, and typing takes on: its first one, or the one before
// a caret that is not at its paragraph's start.
TextLocation GetReportedLocation(LoadedRecords& records, const Selection& selection);
// The reported character when it is in a link, else the first one.
TextLocation GetLinkLocation(LoadedRecords& records, const Selection& selection);
// The last of its kind before the first character; null when there is none.
const Mark* FindMark(LoadedRecords& records, const Selection& selection, Mark::Kind kind);

// Visits the selected records with their selected parts, until the visitor returns false. It holds only the
// one at hand, and that as a copy: the visitor may do anything to the window. Returns whether it came to the
// end.
bool ForEachSelectedRecord(LoadedRecords& records, Selection selection,
                           const std::function<bool(const Record&, const SelectedPart&)>& visit);
// Once for each stretch of a field that reaches into the selection, or that lies around a caret.
void ForEachSelectedField(LoadedRecords& records, const Selection& selection,
                          const std::function<bool(const tagTAVID&)>& visit);

}  // namespace document
