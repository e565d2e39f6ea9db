// Also what the frame's menus ask about undoing and about the selected object.
#include "reader/editing/commands/clipboard_commands.h"

#include "controls/document_editing.h"
#include "reader/view/view.h"

namespace reader {
namespace {

const tagTAVVIEW* ViewThatMayCopy() {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsDocumentFocus);
  return view && (view->security & TAV_RIGHT_COPY) ? view : nullptr;
}

}  // namespace

EXECUTE_PROC(Doc_DoCopy) {
  const tagTAVVIEW* view = ViewThatMayCopy();
  return !view || ControlSucceeded(Document_Copy(view->activeDocument));
}

UPDATE_PROC(Doc_DoCopyUI) {
  const tagTAVVIEW* view = ViewThatMayCopy();
  return view && IsSelectionOK(view);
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
