// The dialogs that keep an infobase's styles, highlighters, bookmarks, fields and groups. They show their
// failures themselves. What is added, renamed, deleted or formatted in them stays so, also when they are
// cancelled. A `font`, in which names are shown, may be null; `unit` is that of lengths.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "manager/tav.h"
#include "platform/desk/font.h"

namespace reader {

// Offers these StyleKind bits. True when it has applied a style to the document's selection.
bool StyleDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, ZWND document, int32_t unit,
                 uint32_t kinds);

// These two only choose: the caller applies. `applied` are those at the caret, and may be null or empty.
bool HighlighterDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, tagTAVID* chosen,
                       const tagTAVID* applied, int32_t unit);
bool FieldDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, tagTAVID* chosen,
                 std::span<const tagTAVID> applied, int32_t unit);
// Those of the selection's fields that the caller is to remove. Empty when cancelled.
std::vector<tagTAVID> RemoveFieldDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, ZWND document);

// Sets and moves bookmarks at the document's caret itself, so that a refusal leaves no name without a place.
// Answers the bookmark to which the caller is to go, if any.
std::optional<tagTAVID> BookmarkDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, ZWND document);

struct GroupChoice {
  tagTAVID group{};
  bool selectionOnly = true;  // else the tagged records
};
// They open on the tagged records when there are any, and keep their sizes. The caller changes the records.
std::optional<GroupChoice> GroupDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, ZWND document);
std::optional<GroupChoice> UngroupDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, ZWND document);

// Runs `work` while the document, unseen, has just its tagged records and all of them selected; then view
// mode and position come back. Answers the controls library's code of the first failure, whose text is the
// current error. `work` does not run when there are no tagged records to select.
int32_t RunWithTaggedRecordsSelected(ZWND document, const std::function<int32_t()>& work);

}  // namespace reader
