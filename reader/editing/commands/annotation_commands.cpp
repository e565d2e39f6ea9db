#include "reader/editing/commands/annotation_commands.h"

#include "controls/document_editing.h"
#include "reader/editing/commands/link_editing.h"

namespace reader {
namespace {

constexpr uint32_t kNoteNeeds = kNeedsDocumentFocus | kNeedsNoPopup;
constexpr uint32_t kHighlighterNeeds = kNeedsDocumentFocus | kNeedsHighlighterRight;

// Null when it can't be read.
LinkCopy NoteAtCaret(ZWND document) {
  const uint32_t size = Document_GetNoteSize(document);
  if (size == 0) return NewPopupLink();
  std::vector<tagTAVLINKA> buffer(size / sizeof(tagTAVLINKA) + 1);
  return ControlSucceeded(Document_GetNote(document, buffer.data(), size)) ? TavView_CopyLink(buffer[0])
                                                                           : nullptr;
}

}  // namespace

EXECUTE_PROC(Doc_DoNote) {
  const tagTAVVIEW* view = TavView_GetActive(kNoteNeeds);
  if (!view) return 1;
  CollapseToCaret(view->document);
  const LinkCopy note = NoteAtCaret(view->document);
  return note && OpenPopupEditor(*view, *note, nullptr);
}

UPDATE_PROC(Doc_DoNoteUI) {
  const tagTAVVIEW* view = TavView_GetActive(kNoteNeeds);
  return view && (MayWritePopups(*view) || Document_GetNoteSize(view->document) != 0);
}

EXECUTE_PROC(Doc_DoRemoveNote) {
  return OnDocument(kNoteNeeds | kNeedsNoteRight, Document_SetNote, nullptr);
}

UPDATE_PROC(Doc_DoRemoveNoteUI) {
  const ZWND document = ActiveDocument(kNoteNeeds | kNeedsNoteRight);
  return document && Document_GetNoteSize(document) != 0;
}

EXECUTE_PROC(Doc_DoRemoveHighlighter) {
  return OnDocument(kHighlighterNeeds, Document_SetHighlighter, nullptr);
}

UPDATE_PROC(Doc_DoRemoveHighlighterUI) {
  const tagTAVVIEW* view = TavView_GetActive(kHighlighterNeeds);
  tagTAVID highlighter;
  return view && IsSelectionOK(view) && Document_GetHighlighter(view->activeDocument, &highlighter) != 0;
}

}  // namespace reader
