/*
 * Opens the spelling and replace dialogs on the active document if its view can be edited, with a
 * callback that captures the window handle, so it doesn't rely on the view pointer staying valid.
 */
#include "reader/editing/commands/proofing_commands.h"

#include "platform/desk/window.h"
#include "reader/editing/proofing/find_and_replace_dialog.h"
#include "reader/editing/proofing/spelling_dialog.h"

namespace reader {

// Having no editable view counts as success. The result is only false if the dialog returns
// something other than 0.
EXECUTE_PROC(Doc_DoSpellCheck) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsEditing);
  return !view || SpellDialog(desk::Wnd_GetTopLevel(view->activeDocument), GetInfobaseFont(*view),
                              view->activeDocument,
                              [window = view->window] { TavView_UpdatePositionDisplay(window); }) == 0;
}

EXECUTE_PROC(Doc_DoReplace) {
  if (const tagTAVVIEW* view = TavView_GetActive(kNeedsEditing))
    ReplaceDialog(desk::Wnd_GetTopLevel(view->activeDocument), view->activeDocument,
                  [window = view->window] { TavView_UpdatePositionDisplay(window); });
  return 1;
}

}  // namespace reader
