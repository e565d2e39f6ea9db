// The dialogs for the styles, highlighters, bookmarks, fields and groups of an infobase. The dialogs display
// their own error messages. If the user adds, renames, deletes or formats items and then clicks Cancel, these
// changes are kept. Names are displayed in `font`, which can be null. `unit` is the unit for lengths.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "manager/tav.h"
#include "platform/desk/font.h"

namespace reader {

// `styleKinds` specifies which kinds of styles to offer (StyleKind). Returns true if the user has applied a
// style to the selection of the document.
bool StyleDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, ZWND document, int32_t lengthUnit,
                 uint32_t styleKinds);

// In these two dialogs, the user only chooses an item, and the caller applies it. `appliedHighlighter`
// contains the items at the caret, and can be null or empty.
bool HighlighterDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, tagTAVID* chosenHighlighter,
                       const tagTAVID* appliedHighlighter, int32_t lengthUnit);
bool FieldDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, tagTAVID* chosenField,
                 std::span<const tagTAVID> appliedFields, int32_t lengthUnit);
// Displays the fields of the selection. Returns those that the user has chosen, and the caller removes them.
// The result is empty if the user cancels.
std::vector<tagTAVID> RemoveFieldDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, ZWND document);

// Lets the user add a bookmark at the caret of the document, move an existing bookmark there, or choose one
// to go to. Returns the chosen bookmark, and the caller goes there. The dialog sets bookmarks itself, so that
// no name without a position remains if this fails.
std::optional<tagTAVID> BookmarkDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, ZWND document);

struct GroupChoice {
  tagTAVID group{};
  bool selectionOnly = true;  // false for the tagged records
};
// The user chooses a group, and the caller adds the records to this group or removes them from it. If records
// are tagged, the option for these records is already selected when the dialogs open. The dialogs remember
// their sizes.
std::optional<GroupChoice> GroupDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, ZWND document);
std::optional<GroupChoice> UngroupDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, ZWND document);

// Calls `work` while the document contains only its tagged records, and all of them are selected. The user
// doesn't see this. Afterwards, the document displays the same records and position as before. If something
// fails, sets the current error and returns the controls library's code of the first failure. If no records
// are tagged, `work` isn't called, and the result is ZRCTRL_NO_DATA.
int32_t RunWithTaggedRecordsSelected(ZWND document, const std::function<int32_t()>& work);

}  // namespace reader
