// The commands Properties and Picture.
#include "controls/document_editing_api.h"
#include "dialogs/objects/object_manager_dialog.h"
#include "platform/desk/window.h"
#include "reader/editing/properties/infobase_property_sheet.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/commands/query_and_pane_command_handlers.h"
#include "reader/view/keyboard_input_routing.h"

namespace reader {

EXECUTE_PROC(TavView_DoProperties) {
  TavView_ConfirmEditing(TavView_GetHwnd());
  tagTAVVIEW* view = TavView_GetActive();
  if (!view) return 1;
  const ZWND window = view->window;
  // In this dialog, the user can edit the infobase's default query. The query runs while the user is typing
  // it, so the index must be up to date.
  if (TavView_UpdateIndex(view) != TAV_OK) return 0;
  InfobasePropertySheet(Frame_GetWindow(), view->infobase.get(),
                        view->infobaseFont ? &*view->infobaseFont : nullptr, view->advancedComponent);
  if ((view = TavView_GetViewData(window))) TavView_SetWindowCaption(view);
  return 1;
}

EXECUTE_PROC(TavView_DoObjectManager) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsDocumentFocus | kNeedsWriteable);
  if (!view) return 1;
  const ZWND document = view->activeDocument;
  tagTAVID object{};
  if (!dialogs::ObjectManagerDialog(desk::Wnd_GetTopLevel(document), view->infobase.get(), &object)) return 1;
  OnTextEdited(document);
  return ControlSucceeded(Document_InsertPicture(document, &object, nullptr));
}

}  // namespace reader
