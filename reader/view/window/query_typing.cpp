#include "reader/view/query_typing.h"

#include <set>

#include "platform/desk/desktop.h"
#include "platform/desk/keys.h"
#include "platform/desk/loop.h"
#include "platform/desk/window.h"
#include "reader/shell/frame.h"
#include "reader/view/toolbar/query_tool.h"
#include "reader/view/view.h"

namespace reader {
namespace {

using namespace desk;

bool OnKey(ZWND target, Keystroke stroke);

// The views in which typed letters go into the text and not into the query box.
std::set<ZWND>& ViewsBeingEdited() {
  struct Watched {
    std::set<ZWND> views;
    Subscription keys = Loop_FilterKeys(OnKey);
  };
  static auto* const watched = new Watched;
  return watched->views;
}

bool TypesIntoQueryBox(ZWND view) {
  return !ViewsBeingEdited().contains(view) && !TavView_GetLastQuery(view).value_or(Query{}).text.empty();
}

// Returns whether the key is normally used for writing: it moves the caret by a short distance, selects text
// or changes it. Other keys, such as Page Down, are used for reading.
bool IsForWriting(Keystroke stroke) {
  const bool withShift = stroke.modifiers & kShiftModifier;
  switch (stroke.key) {
    case VK_LEFT:
    case VK_RIGHT:
    case VK_UP:
    case VK_DOWN:
    case VK_BACK:
    case VK_DELETE:
      return true;
    case VK_HOME:
    case VK_END:
      return withShift || !(stroke.modifiers & kCtrlModifier);
    case VK_PRIOR:
    case VK_NEXT:
    case VK_INSERT:
    case VK_RETURN:
      return withShift;
    default:
      return false;
  }
}

bool OnKey(ZWND target, Keystroke stroke) {
  const ZWND view = TavView_GetHwnd();
  if (!view || !Wnd_IsWithin(target, TavView_GetActiveDocumentCtl(view)) || Frame_GetCommandForKey(stroke))
    return false;
  if (IsForWriting(stroke)) StopTypingIntoQueryBox(view);
  // While letters go into the query box, Enter and Tab must not change the text either. Users easily press
  // Enter twice when they close a dialog.
  const bool endsField = stroke.key == VK_RETURN || stroke.key == VK_TAB;
  if (!endsField || stroke.modifiers & kCtrlModifier || !TypesIntoQueryBox(view)) return false;
  Desk_Beep();
  return true;
}

}  // namespace

void StartTypingIntoQueryBox(ZWND view) {
  ViewsBeingEdited().erase(view);
}

void StopTypingIntoQueryBox(ZWND view) {
  std::erase_if(ViewsBeingEdited(), [](ZWND other) { return !Wnd_Exists(other); });
  ViewsBeingEdited().insert(view);
}

int32_t HandleTypedText(ZWND view, std::string_view text) {
  if (!TypesIntoQueryBox(view)) return ZRCTRL_OK;
  if (!QueryTool_TypeText(text)) Desk_Beep();
  return ZRCTRL_REFUSED;
}

}  // namespace reader
