#include "reader/editing/commands/proofing_commands.h"

#include "platform/desk/window.h"
#include "reader/editing/proofing/replace_dialog.h"
#include "reader/editing/proofing/spell_dialog.h"

namespace reader {

EXECUTE_PROC(Doc_DoSpellCheck) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsEditing);
  return !view || SpellDialog(desk::Wnd_GetTopLevel(view->activeDocument), InfobaseFont(*view),
                              view->activeDocument) == 0;
}

EXECUTE_PROC(Doc_DoReplace) {
  if (const ZWND document = ActiveDocument(kNeedsEditing))
    ReplaceDialog(desk::Wnd_GetTopLevel(document), document);
  return 1;
}

}  // namespace reader
