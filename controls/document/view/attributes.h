// Returns attributes of the selected text, such as formats and links.
#pragma once

#include <functional>

#include "controls/document/view/selection.h"

namespace document {

// The attributes that aren't the same in the whole selection.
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
  // Mask bits of the format members that aren't the same.
  uint32_t characters = 0;
  uint32_t paragraphs = 0;
  uint32_t cells = 0;
};

// Only the first 1,000 records of the selection are compared.
MixedAttributes FindMixedAttributes(LoadedRecords& records, Typesetter& typesetter,
                                    const Selection& selection);

// Returns the character whose attributes are reported for the selection, and applied to typed text. This is
// the first selected character. If nothing is selected, it is the character before the caret, or the one
// after it at the start of a paragraph.
TextLocation GetReportedLocation(LoadedRecords& records, const Selection& selection);
// Returns the character whose link is reported for the selection: that of `GetReportedLocation` if it is in a
// link, or else the first character after the start of the selection.
TextLocation GetLinkLocation(LoadedRecords& records, const Selection& selection);
// Returns the last mark of this kind directly before the first selected character, or null if there is none.
const Mark* FindMark(LoadedRecords& records, const Selection& selection, Mark::Kind kind);

// Calls `visit` for each selected record, with the selected part, until it returns false. Returns false if
// `visit` has stopped the iteration. `visit` gets a copy of the record, and may therefore call functions that
// change the window. If it destroys the window, it must return false. Only one record at a time is kept in
// memory.
bool ForEachSelectedRecord(LoadedRecords& records, Selection selection,
                           const std::function<bool(const Record&, const SelectedPart&)>& visit);
// Calls `visit` for each range of text with a field that overlaps the selection or contains the caret. A
// field with several such ranges is therefore reported several times. Stops when `visit` returns false.
void ForEachSelectedField(LoadedRecords& records, const Selection& selection,
                          const std::function<bool(const tagTAVID&)>& visit);

}  // namespace document
