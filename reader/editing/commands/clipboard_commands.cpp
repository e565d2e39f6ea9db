// `TavView_GetUndoName` and `TavView_GetObjectVerbs` provide text for the frame's menus: the name of the
// change that Undo would undo, and the actions (verbs) that the selected object supports.
#include "reader/editing/commands/clipboard_commands.h"

#include "controls/document_editing_api.h"
#include "platform/desk/common_dialogs.h"
#include "platform/path.h"
#include "reader/editing/commands/commands.enu.h"
#include "reader/editing/commands/paste_special_dialog.h"
#include "reader/shell/main_window_api.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/base/locale_resources.h"

namespace reader {
namespace {

constexpr uint32_t kBestFormat = 0;

const tagTAVVIEW* FindViewWithCopyRight(uint32_t needs) {
  const tagTAVVIEW* view = TavView_GetActive(needs);
  return view && (view->security & TAV_RIGHT_COPY) ? view : nullptr;
}

}  // namespace

EXECUTE_PROC(Doc_DoCut) {
  return !FindViewWithCopyRight(kNeedsEditing) || RunOnActiveDocument(kNeedsEditing, Document_Cut);
}

UPDATE_PROC(Doc_DoCutUI) {
  const tagTAVVIEW* view = FindViewWithCopyRight(kNeedsEditing);
  return view && IsSelectionOK(view);
}

EXECUTE_PROC(Doc_DoCopy) {
  const tagTAVVIEW* view = FindViewWithCopyRight(kNeedsDocumentFocus);
  return !view || ControlSucceeded(Document_Copy(view->activeDocument));
}

UPDATE_PROC(Doc_DoCopyUI) {
  const tagTAVVIEW* view = FindViewWithCopyRight(kNeedsDocumentFocus);
  return view && IsSelectionOK(view);
}

EXECUTE_PROC(Doc_DoPaste) {
  return RunOnActiveDocument(kNeedsEditing, Document_Paste, kBestFormat, true);
}

EXECUTE_PROC(Doc_DoPasteSpecial) {
  const ZWND document = FindActiveDocument(kNeedsEditing);
  const std::optional<uint32_t> format = document ? PasteSpecialDialog(Frame_GetWindow()) : std::nullopt;
  return !format || EditDocument(document, Document_Paste, *format, true);
}

UPDATE_PROC(Doc_DoPasteUI) {
  const ZWND document = FindActiveDocument(kNeedsEditing);
  return document && Document_CanPaste(document, kBestFormat, true);
}

EXECUTE_PROC(Doc_DoUndo) {
  // Don't call `EditDocument` here. Otherwise, the letters that the user types next would go into the text
  // and not into the query box. After a search, users may undo a change and then type the next query.
  const ZWND document = FindActiveDocument(kNeedsEditing);
  if (!document) return true;
  const bool isUndone = ControlSucceeded(Document_UndoCommand(document));
  // Store the record now, because headings change in the table of contents only when their record is stored.
  // If this fails, the error is reported when the user leaves the record.
  Document_Flush(document);
  return isUndone;
}

UPDATE_PROC(Doc_DoUndoUI) {
  const ZWND document = FindActiveDocument(kNeedsEditing);
  return document && Document_CanUndo(document);
}

EXECUTE_PROC(Doc_DoInsertObject) {
  const ZWND document = FindActiveDocument(kNeedsEditing);
  desk::FileDialog dialog{
      .title = uikit::FastString(msg::kInsertObject),
      .folder = Frame_GetCurrentDirectory(),
      .okText = uikit::FastString(msg::kInsert),
      .onHelp = [id = command->uCommandID](ZWND) { uikit::Help(uikit::kHelpForCommand, id); }};
  if (!document || !desk::Dlg_ChooseFileToOpen(Frame_GetWindow(), &dialog)) return 1;
  Frame_SetCurrentDirectory(platform::GetDir(dialog.path));
  const tagOLEREQUEST request{sizeof request, OLEREQUEST_FROM_FILE, dialog.path.c_str()};
  return EditDocument(document, Document_InsertObject, &request, nullptr);
}

// This command is always disabled, because there are no programs that provide linked objects.
UPDATE_PROC(Doc_DoEditLinksUI) {
  return 0;
}

std::string TavView_GetUndoName(ZWND view) {
  char name[DOCUMENT_UNDO_NAME_SIZE];
  const ZWND document = TavView_GetActiveDocumentCtl(view);
  return Document_CanUndo(document) && Document_GetUndoTypeA(document, name) == ZRCTRL_OK ? name : "";
}

ObjectVerbs TavView_GetObjectVerbs(ZWND view) {
  ObjectVerbs object;
  const ZWND document = TavView_GetActiveDocumentCtl(view);
  tagTAVID id;
  if (!Document_GetPicture(document, nullptr, &id, nullptr, nullptr)) return object;
  char name[TAV_NAME_SIZE];
  if (Tav_GetObjectNameA(TavView_GetTav(view), &id, name) == TAV_OK) object.objectName = name;
  Document_EnumVerbsA(
      document, [](void* user, const char* verb) { static_cast<ObjectVerbs*>(user)->verbs.push_back(verb); },
      &object);
  return object;
}

}  // namespace reader
