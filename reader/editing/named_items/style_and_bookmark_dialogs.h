// The dialogs for the styles, highlighters, bookmarks, fields and groups in an infobase. The dialogs display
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
// style to the selection in the document.
bool StyleDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, ZWND document, int32_t lengthUnit,
                 uint32_t styleKinds);

// In these two dialogs, the user only chooses an item, and the caller applies it. `appliedHighlighter` is the
// highlighter at the caret, and can be null or an empty ID. `appliedFields` contains the fields at the caret,
// and can be empty.
bool HighlighterDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, tagTAVID* chosenHighlighter,
                       const tagTAVID* appliedHighlighter, int32_t lengthUnit);
bool FieldDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, tagTAVID* chosenField,
                 std::span<const tagTAVID> appliedFields, int32_t lengthUnit);
// Displays the fields in the selection. Returns the fields that the user has chosen to remove, and the caller
// removes them. The result is empty if the user cancels.
std::vector<tagTAVID> RemoveFieldDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, ZWND document);

// Lets the user add a bookmark at the caret in the document, move an existing bookmark there, or choose one
// to go to. Adding and moving is done by the dialog itself. If the user wants to go to a bookmark, this
// function returns it, and the caller scrolls to it.
std::optional<tagTAVID> BookmarkDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, ZWND document);

struct GroupChoice {
  tagTAVID group{};
  bool selectionOnly = true;  // true for the selected records, false for the tagged ones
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
