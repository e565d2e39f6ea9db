// Commands with which users annotate the text: notes, bookmarks, highlighters, fields and groups.
#pragma once

#include "reader/editing/commands/active_document_lookup.h"

namespace reader {

EXECUTE_PROC(Doc_DoNote);
UPDATE_PROC(Doc_DoNoteUI);
EXECUTE_PROC(Doc_DoRemoveNote);
UPDATE_PROC(Doc_DoRemoveNoteUI);

EXECUTE_PROC(Doc_DoBookmark);
UPDATE_PROC(Doc_DoBookmarkUI);

// Lets the user choose or add a highlighter. Returns nullopt if the user cancels the dialog.
std::optional<tagTAVID> AskForHighlighter(const tagTAVVIEW& view);
EXECUTE_PROC(Doc_DoHighlighter);
UPDATE_PROC(Doc_DoHighlighterUI);
EXECUTE_PROC(Doc_DoRemoveHighlighter);
UPDATE_PROC(Doc_DoRemoveHighlighterUI);

EXECUTE_PROC(Doc_DoField);
EXECUTE_PROC(Doc_DoRemoveField);
UPDATE_PROC(Doc_DoRemoveFieldUI);

EXECUTE_PROC(Doc_DoGroup);
constexpr CmdUpdateProc Doc_DoGroupUI = ViewUI<kNeedsEditingRecords>;
EXECUTE_PROC(Doc_DoRemoveGroup);
UPDATE_PROC(Doc_DoRemoveGroupUI);

}  // namespace reader
