#include "reader/view/typed_questions.h"

#include <optional>
#include <set>

#include "platform/desk/desktop.h"
#include "platform/desk/keys.h"
#include "platform/desk/loop.h"
#include "platform/desk/window.h"
#include "reader/shell/frame.h"
#include "reader/view/commands/commands.enu.h"
#include "reader/view/toolbar/query_tool.h"
#include "reader/view/view.h"

namespace reader {
namespace {

using namespace desk;

struct TypedQuestions {
  std::set<ZWND> views;
  std::optional<Subscription> keys;  // while there are any
};
TypedQuestions& Questions() {
  static auto* const questions = new TypedQuestions;
  return *questions;
}

// It may be a part of typing a letter.
bool IsForLetters(Keystroke stroke) {
  for (const uint32_t held : {VK_SHIFT, VK_CONTROL, VK_MENU, VK_CAPITAL, VK_NUMLOCK})
    if (stroke.key == held) return true;
  const uint32_t key = stroke.key;
  const bool isSign = key == 0 || key == VK_SPACE || (key >= '0' && key <= 'Z') ||
                      (key >= VK_NUMPAD0 && key <= VK_DIVIDE) || key >= VK_OEM_1;
  return isSign && !(stroke.modifiers & (kWithCtrl | kWithAlt));
}

bool WalksHits(Keystroke stroke) {
  const uint32_t command = Frame_GetKeyCommand(stroke);
  return command == msg::kCmdNextHit || command == msg::kCmdPreviousHit;
}

// The view in whose text the key arrives, while that takes questions.
ZWND FindAsked(ZWND target) {
  for (const ZWND view : Questions().views)
    if (TavView_GetRecord(view) && Wnd_IsWithin(target, TavView_GetActiveDocumentCtl(view))) return view;
  return nullptr;
}

bool OnKey(ZWND target, Keystroke stroke) {
  const ZWND view = FindAsked(target);
  if (!view || IsForLetters(stroke) || WalksHits(stroke)) return false;
  if (stroke == Keystroke{VK_RETURN}) return Desk_Beep(), true;  // in a dialog it is easily pressed twice
  const bool closesPopup = stroke == Keystroke{VK_ESCAPE} && Popup_GetHwnd();
  if (!closesPopup) EndTypedQuestions(view);
  return false;
}

}  // namespace

void BeginTypedQuestions(ZWND view) {
  Questions().views.insert(view);
  if (!Questions().keys) Questions().keys = Loop_FilterKeys(OnKey);
}

void EndTypedQuestions(ZWND view) {
  Questions().views.erase(view);
  std::erase_if(Questions().views, [](ZWND other) { return !Wnd_Exists(other); });
  if (Questions().views.empty()) Questions().keys.reset();
}

int32_t OfferTyped(ZWND view, std::string_view letters) {
  // After a command that has written there, such as Paste, one goes on in the text.
  if (Document_IsRecordDirty(TavView_GetActiveDocumentCtl(view))) EndTypedQuestions(view);
  if (!Questions().views.contains(view)) return ZRCTRL_OK;
  if (!QueryTool_Type(letters)) Desk_Beep();
  return ZRCTRL_REFUSED;
}

}  // namespace reader
