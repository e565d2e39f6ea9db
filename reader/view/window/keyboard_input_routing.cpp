#include "reader/view/keyboard_input_routing.h"

#include <algorithm>
#include <array>
#include <map>
#include <utility>

#include "platform/desk/desktop.h"
#include "platform/desk/keys.h"
#include "platform/desk/loop.h"
#include "platform/desk/window.h"
#include "reader/editing/commands/commands.enu.h"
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
  kQueryBoxWithoutQuery,  // like `kQueryBox`, but even if the view has no query yet
  kTextUntilAnnotated,    // after a click: into the text, but only until the user adds an annotation
  kText,
};

bool OnKey(ZWND window, Keystroke stroke);

struct Watched {
  // Where typed letters go, for each document window in which the user has clicked or typed since the last
  // search.
  std::map<ZWND, Target> targets;
  Subscription keys = Loop_FilterKeys(OnKey);
};
Watched& GetWatched() {
  static auto* const watched = new Watched;
  return *watched;
}
std::map<ZWND, Target>& Targets() {
  return GetWatched().targets;
}

Target GetTarget(ZWND document) {
  const auto found = Targets().find(document);
  return found == Targets().end() ? Target::kQueryBox : found->second;
}

void SetTarget(ZWND document, Target target) {
  std::erase_if(Targets(), [](const auto& entry) { return !Wnd_Exists(entry.first); });
  Targets()[document] = target;
}

// Returns whether letters that are typed in this document window or other control go into the query box.
bool TypesIntoQueryBox(ZWND view, ZWND control) {
  const tagTAVVIEW* data = TavView_GetViewData(view);
  if (!data) return false;
  if (control == data->hitList) return true;
  if (control == data->contents) return data->isSearching;
  const Target target = GetTarget(control);
  return target == Target::kQueryBoxWithoutQuery ||
         (target == Target::kQueryBox && !TavView_GetLastQuery(view).value_or(Query{}).text.empty());
}

// Returns whether the user has pressed Ctrl+A in this document, or selected all of its text in another way.
bool IsAllSelected(ZWND document) {
  return Document_IsSelection(document) && Document_GetAnchorRecord(document) == 0 &&
         Document_GetAnchorPos(document) == 0 &&
         Document_GetCaretRecord(document) + 1 >= Document_GetRecordCount(document);  // 0 in a popup
}

// After a search, users correct the query with the keys that they know from other search boxes. Returns false
// if this key isn't one of them, or if there is no visible query box.
bool EditQuery(const tagTAVVIEW& view, ZWND focus, Keystroke stroke) {
  if (stroke.key == VK_BACK)
    return IsAllSelected(focus) ? QueryTool_TypeText({}) : QueryTool_DeleteLastCharacter();
  if (stroke != Keystroke{'A', kCtrlModifier}) return false;
  // In a popup, Ctrl+A selects its text. If the text pane shows only some of the records, users select them
  // all in order to copy or tag them.
  const bool isPopup = focus == view.activeDocument && focus != view.document;
  const bool showsSome = focus == view.document && GetRecordViewMode(focus) != DOCUMENT_VIEW_ALL;
  return !isPopup && !showsSome && QueryTool_SelectQuery();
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
  const tagTAVVIEW* view = TavView_GetViewData(TavView_GetHwnd());
  if (!view) return false;
  const ZWND document = view->activeDocument;
  const std::array controls{document, view->hitList, view->contents};
  const auto focus =
      std::ranges::find_if(controls, [window](ZWND control) { return Wnd_IsWithin(window, control); });
  if (focus == controls.end()) return false;
  const uint32_t command = Frame_GetCommandForKey(stroke);
  const bool isForQuery = TypesIntoQueryBox(view->window, *focus);
  // Ctrl+A has only selected the text because not all of the records are shown. The command then pastes into
  // the query box, because it has the focus.
  if (command == msg::kCmdPaste && isForQuery && IsAllSelected(*focus)) QueryTool_SelectQuery();
  if (command) return false;
  if (isForQuery && EditQuery(*view, *focus, stroke)) return true;
  if (*focus != document) return false;
  const KeyUse use = GetKeyUse(stroke);
  if (use == KeyUse::kEditing) OnTextEdited(document);
  if (use == KeyUse::kMoving && GetTarget(document) != Target::kText) OnTextClicked(document);
  if (stroke.modifiers & kCtrlModifier || (stroke.key != VK_RETURN && stroke.key != VK_TAB)) return false;
  // While letters go into the query box, Enter and Tab must not change the text either. Users easily press
  // Enter twice when they close a dialog.
  if (TypesIntoQueryBox(view->window, document)) return Desk_Beep(), true;
  if (stroke.key == VK_RETURN) OnTextEdited(document);
  return false;
}

}  // namespace

void OnSearched(ZWND view) {
  tagTAVVIEW* data = TavView_GetViewData(view);
  if (!data) return;
  // Add the filter again, so that it is called before the one for keyboard shortcuts. See Paste in `OnKey`.
  GetWatched().keys = Loop_FilterKeys(OnKey);
  data->isSearching = true;
  Targets().erase(data->document);
  Popup_EnumDocumentWindows([](ZWND document) { return Targets().erase(document), true; });
}

void OnTextClicked(ZWND document) {
  SetTarget(document, Target::kTextUntilAnnotated);
}

void OnLinkClicked(ZWND document, bool isFollowed) {
  const Target target = GetTarget(document);
  if (target == Target::kText || (isFollowed && target == Target::kQueryBoxWithoutQuery)) return;
  SetTarget(document, isFollowed ? Target::kQueryBox : Target::kTextUntilAnnotated);
}

bool IsTypingQuery(ZWND view) {
  return TypesIntoQueryBox(view, TavView_GetActiveDocumentCtl(view));
}

void OnOtherInfobaseShown(ZWND view, bool isTypingQuery) {
  if (const tagTAVVIEW* data = TavView_GetViewData(view))
    SetTarget(data->document, isTypingQuery ? Target::kQueryBoxWithoutQuery : Target::kTextUntilAnnotated);
}

void OnQueryCleared(ZWND view, bool wasTypingQuery) {
  if (wasTypingQuery) OnOtherInfobaseShown(view, true);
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
