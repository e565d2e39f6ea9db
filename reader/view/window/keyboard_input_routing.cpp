#include "reader/view/keyboard_input_routing.h"

#include <map>
#include <utility>

#include "platform/desk/desktop.h"
#include "platform/desk/keys.h"
#include "platform/desk/loop.h"
#include "platform/desk/window.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/infobase_view.h"
#include "reader/view/link_navigation.h"
#include "reader/view/toolbar/query_boxes.h"

namespace reader {
namespace {

using namespace desk;

// Where typed letters go while the view has a query.
enum class Target {
  kQueryBox,
  kTextUntilAnnotated,  // after a click: into the text, but only until the user adds an annotation
  kText,
};

bool OnKey(ZWND window, Keystroke stroke);

// Where typed letters go, for each document window in which the user has clicked or typed since the last
// search.
std::map<ZWND, Target>& Targets() {
  struct Watched {
    std::map<ZWND, Target> targets;
    Subscription keys = Loop_FilterKeys(OnKey);
  };
  static auto* const watched = new Watched;
  return watched->targets;
}

Target GetTarget(ZWND document) {
  const auto found = Targets().find(document);
  return found == Targets().end() ? Target::kQueryBox : found->second;
}

void SetTarget(ZWND document, Target target) {
  std::erase_if(Targets(), [](const auto& entry) { return !Wnd_Exists(entry.first); });
  Targets()[document] = target;
}

bool TypesIntoQueryBox(ZWND view, ZWND document) {
  return GetTarget(document) == Target::kQueryBox &&
         !TavView_GetLastQuery(view).value_or(Query{}).text.empty();
}

enum class KeyUse { kReading, kMoving, kEditing };

// Returns what the user probably wants to do. Before users write, they move the caret by a short distance or
// select text. Other keys that move the caret, such as Page Down, are also used while reading.
KeyUse GetKeyUse(Keystroke stroke) {
  const bool withShift = stroke.modifiers & kShiftModifier;
  switch (stroke.key) {
    case VK_LEFT:
    case VK_RIGHT:
    case VK_UP:
    case VK_DOWN:
      return KeyUse::kMoving;
    case VK_HOME:
    case VK_END:
      return withShift || !(stroke.modifiers & kCtrlModifier) ? KeyUse::kMoving : KeyUse::kReading;
    case VK_PRIOR:
    case VK_NEXT:
      return withShift ? KeyUse::kMoving : KeyUse::kReading;
    case VK_BACK:
    case VK_DELETE:
      return KeyUse::kEditing;
    case VK_INSERT:
    case VK_RETURN:
      return withShift ? KeyUse::kEditing : KeyUse::kReading;
    default:
      return KeyUse::kReading;
  }
}

bool IsVisibleCharacter(uint32_t character) {
  constexpr uint32_t kDeleteCharacter = 127;
  return character > ' ' && character != kDeleteCharacter;
}

bool OnKey(ZWND window, Keystroke stroke) {
  const ZWND view = TavView_GetHwnd(), document = TavView_GetActiveDocumentCtl(view);
  if (!view || !Wnd_IsWithin(window, document) || Frame_GetCommandForKey(stroke)) return false;
  const KeyUse use = GetKeyUse(stroke);
  if (use == KeyUse::kEditing) OnTextEdited(document);
  if (use == KeyUse::kMoving && GetTarget(document) == Target::kQueryBox) OnTextClicked(document);
  if (stroke.modifiers & kCtrlModifier || (stroke.key != VK_RETURN && stroke.key != VK_TAB)) return false;
  // While letters go into the query box, Enter and Tab must not change the text either. Users easily press
  // Enter twice when they close a dialog.
  if (TypesIntoQueryBox(view, document)) return Desk_Beep(), true;
  if (stroke.key == VK_RETURN) OnTextEdited(document);
  return false;
}

}  // namespace

void OnSearched(ZWND view) {
  tagTAVVIEW* data = TavView_GetViewData(view);
  if (!data) return;
  data->isSearching = true;
  Targets().erase(data->document);
  Popup_EnumDocumentWindows([](ZWND document) { return Targets().erase(document), true; });
}

void OnTextClicked(ZWND document) {
  SetTarget(document, Target::kTextUntilAnnotated);
}

void OnTextAnnotated(ZWND document) {
  if (GetTarget(document) == Target::kTextUntilAnnotated) SetTarget(document, Target::kQueryBox);
}

void OnTextEdited(ZWND document) {
  SetTarget(document, Target::kText);
}

int32_t HandleTypedText(ZWND view, ZWND document, std::string_view text) {
  if (!TypesIntoQueryBox(view, document)) {
    OnTextEdited(document);
    return ZRCTRL_OK;
  }
  if (!QueryTool_TypeText(text)) Desk_Beep();
  return ZRCTRL_REFUSED;
}

void HandleKeyInContents(tagTAVVIEW* view, uint32_t key) {
  if (key == VK_UP || key == VK_DOWN || key == VK_LEFT || key == VK_RIGHT) view->isSearching = false;
}

void HandleCharacterInContents(const tagTAVVIEW* view, uint32_t* character) {
  constexpr std::string_view kBranchCommands = "+-*";
  const auto typed = static_cast<char>(*character);
  if (!view->isSearching || !IsVisibleCharacter(*character) ||
      kBranchCommands.find(typed) != kBranchCommands.npos)
    return;
  // If there is no query box, the table of contents still receives the character as a command.
  if (QueryTool_TypeText({&typed, 1})) *character = 0;
}

void HandleCharacterInHitList(uint32_t* character) {
  if (!IsVisibleCharacter(*character)) return;
  const auto typed = static_cast<char>(std::exchange(*character, 0));
  if (!QueryTool_TypeText({&typed, 1})) Desk_Beep();
}

}  // namespace reader
