// Functions that return attributes of the selected text, such as its formats and links.
#pragma once

#include <functional>

#include "controls/document/view/selection.h"

namespace document {

// Says which attributes differ within the selection.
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
  // Mask bits of the format members that differ within the selection. Inherited formats, such as those of
  // styles, are taken into account.
  uint32_t characters = 0;
  uint32_t paragraphs = 0;
  uint32_t cells = 0;
};

// Finds the attributes that differ within the selection. Only its first 1,000 records are compared.
MixedAttributes FindMixedAttributes(LoadedRecords& records, Typesetter& typesetter,
                                    const Selection& selection);

// Returns the character whose attributes are reported for the selection, and applied to typed text. This is
// the first selected character. If nothing is selected, it is the character before the caret or, at the start
// of a paragraph, the character after the caret.
TextLocation GetReportedLocation(LoadedRecords& records, const Selection& selection);
// Returns attributes for typing letters next to symbols such as "→" and "☐": those of `run`, but with the
// font of the nearest text in the paragraph. Returns nothing if the run has no symbol font, if the caret is
// between two symbols, or if all text of this level or style consists of symbols.
std::optional<Run> ReplaceSymbolFont(LoadedRecords& records, Typesetter& typesetter, Position caret,
                                     const Run& run);
// Returns the character whose link is reported for the selection. This is the result of `GetReportedLocation`
// if that character is in a link. Otherwise, it is the first selected character or, if nothing is selected,
// the character after the caret.
TextLocation GetLinkLocation(LoadedRecords& records, const Selection& selection);
// Returns the last mark of this kind directly before the first selected character, or null if there is none.
const Mark* FindMark(LoadedRecords& records, const Selection& selection, Mark::Kind markKind);

// Returns the last record that contains selected text. If the selection ends at the start of a record, as it
// does after Shift+Down, commands for whole records must not change this record. An empty record at the end
// of the text counts if everything is selected.
uint32_t GetLastSelectedRecord(LoadedRecords& records, const Selection& selection);

// Calls `visit` for each selected record, with a copy of the record and its selected part. Only one record at
// a time is kept in memory. If `visit` returns false, the iteration stops, and this function returns false.
// `visit` may call functions that change the window. If it destroys the window, it must return false.
bool ForEachSelectedRecord(LoadedRecords& records, Selection selection,
                           const std::function<bool(const Record&, const SelectedPart&)>& visit);
// Calls `visit` for each field in the selection. If nothing is selected, calls it for each field that applies
// to the text on both sides of the caret. If a field occurs in several separate parts of the selection, it is
// reported several times. Stops when `visit` returns false.
void ForEachSelectedField(LoadedRecords& records, const Selection& selection,
                          const std::function<bool(const tagTAVID&)>& visit);

}  // namespace document
