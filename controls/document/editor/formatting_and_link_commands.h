// Functions that set attributes of the selected text. If nothing is selected, character attributes apply to
// the text that is typed next.
#pragma once

#include "controls/document/editor/editor.h"

namespace document {

// Throws if another user has deleted a style, highlighter or field that the user has chosen for the text to
// type next. The choice is then reset, so that the user can type without the deleted item. Call this after
// locking the record, because locking loads other users' changes.
void CheckTypingItemsExist(Editor& editor);
void SetCharStyle(Editor& editor, const tagTAVID& style);
void SetCharFormat(Editor& editor, const tagTAVCHARA& request);
void SetHighlighter(Editor& editor, const tagTAVID& highlighter);
void MarkSelectionAsHeading(Editor& editor);
void AddFieldsToSelection(Editor& editor, std::span<const tagTAVID> fields);
void RemoveFieldsFromSelection(Editor& editor, std::span<const tagTAVID> fields);
void RemoveAllFieldsFromSelection(Editor& editor);
void SetLink(Editor& editor, const LinkPtr& link, const tagTAVID& style);
// Sets a destination or a bookmark at the start of the selection. An empty ID removes it.
void SetMark(Editor& editor, Mark::Kind markKind, const tagTAVID& id);
// Sets the bookmark `id` at the start of the selection. It replaces the bookmark `oldId`, which the caller
// must delete afterward. Also removes all undo steps that could restore the old text of a record with one of
// these bookmarks.
void MoveBookmark(Editor& editor, const tagTAVID& id, const tagTAVID& oldId);
// Changes the format of the selected object, if there is one.
void SetPictureFormat(Editor& editor, const tagTAVXPICTURE& picture);

void SetParaStyle(Editor& editor, const tagTAVID& style);
void SetParaFormat(Editor& editor, const tagTAVPARA& request);
// Calls `change` for each selected paragraph, and passes it the format in which the paragraph is displayed.
// `change` modifies members of this format, and sets the mask to the members that it has modified.
void ChangeParaFormat(Editor& editor, const std::function<void(tagTAVPARA&)>& change);
void SetNote(Editor& editor, const LinkPtr& note);

void SetLevel(Editor& editor, const tagTAVID& level);
void AddSelectionToGroups(Editor& editor, std::span<const tagTAVID> groups);
void RemoveSelectionFromGroups(Editor& editor, std::span<const tagTAVID> groups);

}  // namespace document
