// Exported functions for inserting and deleting text, undo, the clipboard, and searches.
#include <cstring>

#include "controls/document/api/exception_safe_api_wrappers.h"
#include "controls/document/clipboard/unicode_conversion.h"
#include "controls/document/editor/formatting_and_link_commands.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/document/editor/text_insertion_and_deletion.h"
#include "controls/document/search/search_commands.h"
#include "platform/desk/desktop.h"

using namespace document;

namespace {

// Runs a search. The window isn't repainted until the search ends, even if its callbacks process messages.
template <class Request>
int32_t Search(ZWND window, auto search, const Request& request, bool changesText, int32_t* found) {
  // Declared outside the callback, so it can be reported even if the search fails and UpdateView()
  // returns an error code.
  bool hasFound = false;
  const int32_t code = UpdateView(window, [&](DocumentWindow& document) {
    // Checked before repainting is paused, so a refused search leaves the window's state alone. A
    // plain search needs no right to write.
    if (changesText) document.CheckEditable(Right::kWrite);
    // Restores repainting in its destructor, so this also happens when the search throws. It
    // returns to the earlier state instead of switching repainting on, so a window that the host
    // paused with Document_SetUpdate() stays paused.
    struct Pause {
      DocumentWindow& document;
      bool wasUpdating;
      ~Pause() { document.SetRepaintingEnabled(wasUpdating), document.Repaint(); }
    } const pause{document, document.IsRepaintingEnabled()};
    // Must follow the construction of the guard, which has to record the state from before the
    // pause.
    document.SetRepaintingEnabled(false);
    try {
      // The search gets a function to ask whether the window still exists, because its callbacks
      // can run code that destroys it.
      search(
          document.GetEditor(), [window] { return desk::Wnd_Exists(window); }, request, hasFound);
    } catch (const SearchAborted&) {
      // An aborted search isn't passed on as an error. It counts as not found, even if a match had
      // been noted before.
      hasFound = false;
    }
  });
  // The host may pass null if it needs only the return code.
  if (found) *found = hasFound;
  return code;
}

}  // namespace

int32_t Document_Flush(ZWND window) {
  return CallDocument(window, [](DocumentWindow& document) { document.Flush(); });
}

// Returns whether a conflicting record exists. A size of 0 asks just that and leaves the excerpt
// untouched.
int32_t Document_GetConflictA(ZWND window, char* excerpt, uint32_t size) {
  return GetFromDocument(window, [&](DocumentWindow& document) {
    const LoadedRecord* const record = document.GetEditor().GetRecordWriter().FindConflictingRecord();
    if (record && size > 0) {
      std::string text = SearchableText(record->layout).Text();
      // Drops the last character of the record's text, so the text must not be empty here.
      text.pop_back();
      // Control characters become spaces, so the excerpt can be shown as running text.
      std::ranges::replace_if(text, IsControl, ' ');
      // Cuts the excerpt to the buffer: with a size of 20, at most 19 characters and the
      // terminating zero are written.
      excerpt[text.copy(excerpt, size - 1)] = 0;
    }
    return record != nullptr;
  });
}

int32_t Document_SettleConflict(ZWND window, int32_t keepOwnText) {
  return CallDocument(window, [&](DocumentWindow& document) { document.ResolveConflict(keepOwnText); });
}

uint32_t Document_SetUndoLevels(ZWND window, uint32_t levels) {
  return GetFromDocument(window, [&](DocumentWindow& document) {
    // Read before the new limit is set, since the host gets the old one back.
    const uint32_t previous = document.GetEditor().GetUndoSteps().MaxCommandCount();
    document.GetEditor().GetUndoSteps().SetMaxCommandCount(levels);
    return previous;
  });
}

uint32_t Document_GetUndoLevels(ZWND window) {
  return GetFromDocument(
      window, [](DocumentWindow& document) { return document.GetEditor().GetUndoSteps().MaxCommandCount(); });
}

int32_t Document_CanUndo(ZWND window) {
  return GetFromDocument(window, [](DocumentWindow& document) {
    return document.GetEditor().GetUndoSteps().GetUndoKind() != UndoKind::kNone;
  });
}

// Passes the editor's method itself as the callback, so the right to change text is checked in the
// same way as for the edits below.
int32_t Document_Undo(ZWND window) {
  return EditDocument(window, Right::kText, &Editor::Undo);
}

int32_t Document_UndoCommand(ZWND window) {
  return EditDocument(window, Right::kText, &Editor::UndoCommand);
}

int32_t Document_JoinCommands(ZWND window, int32_t on) {
  return CallDocument(window, [on](DocumentWindow& document) {
    document.GetEditor().GetUndoSteps().SetUndoesCommandsTogether(on);
  });
}

int32_t Document_GetUndoTypeA(ZWND window, char* name) {
  return CallDocument(window, [&](DocumentWindow& document) {
    const UndoKind kind = document.GetEditor().GetUndoSteps().GetUndoKind();
    // The lines after this rely on Fail() leaving the callback, because there is no name to copy
    // for this kind.
    if (kind == UndoKind::kNone) controls::Fail(ZRCTRL_FAILED, msg::kNothingToUndo);
    // The number of the undo kind also serves as the number of its text, so the two sets of values
    // must stay in step. The buffer must have room for DOCUMENT_UNDO_NAME_SIZE characters; longer
    // names are cut to leave space for the zero.
    name[controls::Ctl_Text(static_cast<uint32_t>(kind)).copy(name, DOCUMENT_UNDO_NAME_SIZE - 1)] = 0;
  });
}

int32_t Document_InsertA(ZWND window, const char* text, uint32_t length) {
  return EditDocument(window, Right::kText, [&](Editor& editor) {
    // A length of 0 means that the text ends at its zero, so it can't be used to insert nothing. A
    // null text gives an empty string.
    std::string typed = text ? std::string(text, length ? length : std::strlen(text)) : "";
    // The window uses this control character for hard spaces, so it must not come from the host.
    std::erase(typed, kHardSpace);
    // Marking comes after the erasing above, which would otherwise remove the marks again.
    InsertText(editor, MarkHardSpaces(editor.GetView(), std::move(typed)));
  });
}

int32_t Document_InsertBreak(ZWND window, uint32_t kind) {
  return EditDocument(window, Right::kText, [&](Editor& editor) {
    // The order must match the DOCUMENT_BREAK_ values, which are used as an index counted from
    // DOCUMENT_BREAK_LINE.
    constexpr char kBreaks[] = {kLineBreak, kEndMark, kRecordBreak, kPageBreak};
    if (kind < DOCUMENT_BREAK_LINE || kind > DOCUMENT_BREAK_PAGE)
      controls::Fail(ZRCTRL_FAILED, msg::kUnknownBreak, {kind});
    // The range check above keeps the index within the array. DOCUMENT_BREAK_LINE gives index 0
    // and so inserts kLineBreak, as a text of one character.
    InsertText(editor, {&kBreaks[kind - DOCUMENT_BREAK_LINE], 1});
  });
}

int32_t Document_InsertPicture(ZWND window, const tagTAVID* object, const tagTAVXPICTURE* picture) {
  return CallDocument(window, [&](DocumentWindow& document) { document.InsertPicture(*object, picture); });
}

int32_t Document_InsertObject(ZWND window, const tagOLEREQUEST* request, const tagTAVXPICTURE* picture) {
  return CallDocument(window, [&](DocumentWindow& document) {
    // The document calls back to have the OLE object created, and supplies the client and the
    // places for the new ID and object. The callback adds the window, its infobase and the host's
    // request.
    document.InsertNewObject(
        UndoKind::kInsertObject, picture, [&](tagCLIENT* client, tagTAVID* id, auto* object) {
          return controls::ObjMgr_CreateOleObject(window, client, document.GetInfobaseConnection().Infobase(),
                                                  *request, id, object);
        });
  });
}

// Only stores the value; pictures already in the text aren't changed by this call.
void Document_SetMaxNewPictureHeight(ZWND window, int32_t twips) {
  CallDocument(window, [&](DocumentWindow& document) { document.GetOptions().maxNewPictureHeight = twips; });
}

// Requires Right::kWrite, whereas inserting text or a break requires Right::kText. The kind is
// passed on as a single byte, so it has to lie between 0 and 255.
int32_t Document_InsertGenerate(ZWND window, uint32_t kind) {
  return EditDocument(window, Right::kWrite,
                      [&](Editor& editor) { InsertGeneratedField(editor, static_cast<uint8_t>(kind)); });
}

int32_t Document_Delete(ZWND window, uint32_t count, int32_t forward) {
  return CallDocument(window, [&](DocumentWindow& document) { document.Delete(count, forward); });
}

// The level is written only if the result is true; otherwise the caller's value stays as it was.
int32_t Document_FollowsDeletedRecords(ZWND window, tagTAVID* level) {
  return GetFromDocument(window, [&](DocumentWindow& document) {
    const std::optional<tagTAVID> deleted = FindLevelOfDeletedRecords(document.GetEditor());
    if (deleted) *level = *deleted;
    return deleted.has_value();
  });
}

int32_t Document_SetPicture(ZWND window, const tagTAVXPICTURE* picture) {
  return EditDocument(window, Right::kText, [&](Editor& editor) { SetPictureFormat(editor, *picture); });
}

int32_t Document_UpdateLinks(ZWND window) {
  return GetFromDocument(window, [&](DocumentWindow& document) {
    // Held in a local variable so that the pointer to its ID stays valid during the call. If no
    // object is selected, null is passed instead of an ID.
    const ObjectPtr object = document.SelectedObject();
    return controls::ObjMgr_UpdateLinks(window, document.GetInfobaseConnection().Infobase(),
                                        object ? &object->id : nullptr);
  });
}

int32_t Document_Copy(ZWND window) {
  return CallDocument(window, [](DocumentWindow& document) { document.Copy(); });
}

int32_t Document_Cut(ZWND window) {
  return CallDocument(window, [](DocumentWindow& document) { document.CutToClipboard(); });
}

int32_t Document_CanPaste(ZWND window, uint32_t format, int32_t isEmbedded) {
  return GetFromDocument(window,
                         [&](DocumentWindow& document) { return document.CanPaste(format, isEmbedded); });
}

int32_t Document_Paste(ZWND window, uint32_t format, int32_t isEmbedded) {
  return CallDocument(window,
                      [&](DocumentWindow& document) { document.PasteFromClipboard(format, isEmbedded); });
}

int32_t Document_FindReplaceA(ZWND window, const tagDOCUMENTFINDA* find, int32_t* found) {
  // Only the two replace modes count as changing text, so a plain search also works in a document
  // that can't be edited.
  return Search(window, FindAndReplace, *find,
                find->mode == DOCUMENT_REPLACE || find->mode == DOCUMENT_REPLACE_ALL, found);
}

// The search functions return only when the search is over, so a host that wants to follow the
// progress has to ask from code that runs meanwhile, such as a callback.
uint32_t Document_GetSearchProgress(ZWND window) {
  return GetFromDocument(window,
                         [](DocumentWindow& document) { return document.GetEditor().SearchProgress(); });
}

uint32_t Document_GetReplacements(ZWND window) {
  return GetFromDocument(window,
                         [](DocumentWindow& document) { return document.GetEditor().ReplacementCount(); });
}

// Counts as changing text in every case, so it needs the right to write even if no word is
// corrected in the end.
int32_t Document_SpellCheckA(ZWND window, const tagDOCUMENTSPELLA* spell, int32_t* found) {
  return Search(window, CheckSpelling, *spell, true, found);
}

void Document_TrackPosition(ZWND window, tagDOCUMENTVIEWPOS* position) {
  // Keeps the pointer itself and not a copy of the position, so the host's structure must stay
  // valid until another call replaces it.
  CallDocument(window, [&](DocumentWindow& document) { document.GetEditor().TrackedPosition() = position; });
}
