// Giving attributes to the selection. Without one, those of characters go to the text that is typed next.
#pragma once

#include "controls/document/editor/editor.h"

namespace document {

void SetCharStyle(Editor& editor, const tagTAVID& style);
void SetCharFormat(Editor& editor, const tagTAVCHARA& request);
void SetHighlighter(Editor& editor, const tagTAVID& highlighter);
void SetHeading(Editor& editor);
void AddFields(Editor& editor, std::span<const tagTAVID> fields);
void RemoveFields(Editor& editor, std::span<const tagTAVID> fields);
void RemoveAllFields(Editor& editor);
void SetLink(Editor& editor, const LinkPtr& link, const tagTAVID& style);
// A destination or a bookmark.
void SetMark(Editor& editor, Mark::Kind kind, const tagTAVID& id);
// The bookmark `former` is going away, and no step may bring back the text of either as it was.
void MoveBookmark(Editor& editor, const tagTAVID& id, const tagTAVID& oldId);
// Of the selected object, if there is one.
void SetPicture(Editor& editor, const tagTAVXPICTURE& picture);

void SetParaStyle(Editor& editor, const tagTAVID& style);
void SetParaFormat(Editor& editor, const tagTAVPARA& request);
// `change` turns the format that a paragraph shows into a request.
void ChangeParaFormat(Editor& editor, const std::function<void(tagTAVPARA&)>& change);
void SetNote(Editor& editor, const LinkPtr& note);

void SetLevel(Editor& editor, const tagTAVID& level);
void AddGroups(Editor& editor, std::span<const tagTAVID> groups);
void RemoveGroups(Editor& editor, std::span<const tagTAVID> groups);

}  // namespace document
