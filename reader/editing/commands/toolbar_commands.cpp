#include "reader/editing/commands/toolbar_commands.h"

#include "controls/document_editing_api.h"
#include "platform/code_page.h"
#include "platform/desk/dialog.h"
#include "platform/desk/window.h"
#include "reader/editing/commands/annotation_commands.h"
#include "reader/editing/formats/font_name_and_size_formats.h"
#include "reader/editing/highlighter_pen/highlighter_pen.h"
#include "reader/editing/style_list/style_list.h"
#include "reader/view/toolbar/toolbar_controls.h"

namespace reader {
namespace {

using namespace desk;

static_assert(kPenLatched == kPenOn);

// Reports whether the user is typing into the control or looking through its list. While this is the case,
// the control's text must not be changed.
bool IsInUse(ZWND control) {
  return Wnd_IsWithin(Wnd_GetFocus(), control);
}

void ReturnFocusToText() {
  const ZWND window = Popup_GetHwnd() ? Popup_GetHwnd() : TavView_GetHwnd();
  Wnd_Activate(window);
  Wnd_SetFocus(window);
}

// Handles notifications from a toolbar control. If the user has chosen a value, calls `apply`, which returns
// the document window's error code.
bool HandleNotification(ZWND box, uint32_t code, int32_t (*apply)(ZWND box, ZWND document)) {
  if (code == kBoxCancelled && IsInUse(box)) ReturnFocusToText();
  if (code != kBoxAccepted) return true;
  if (const tagTAVVIEW* view = TavView_GetActive(); view && !TavView_ConfirmEditing(view->window)) {
    ReturnFocusToText();
    return true;
  }
  const bool applied =
      RunOnActiveDocument(kNeedsWriteable, [&](ZWND document) { return apply(box, document); });
  ReturnFocusToText();
  return applied;
}

// --- Styles ---

int32_t ApplyStyle(ZWND box, ZWND document) {
  tagTAVID id;
  StyleKind kind;
  if (!StyleList_GetCurSel(Wnd_GetParent(box), &id, &kind)) return ZRCTRL_OK;
  if (kind == kCharStyleKind) return Document_SetCharStyle(document, &id);
  if (kind == kParaStyleKind) return Document_SetParaStyle(document, &id);
  const int32_t result = Document_SetLevel(document, &id);
  return result != ZRCTRL_OK ? result : Document_Flush(document);
}

void ShowStyles(ZWND list, ZWND document) {
  const bool hasLevels = !Popup_GetHwnd();
  StyleList_SetFilter(list, kCharStyleKind | kParaStyleKind | (hasLevels ? kLevelKind : kAnyStyleKind), true);
  tagTAVID charStyle{}, paraStyle{}, level{};
  Document_GetCharStyle(document, &charStyle);
  Document_GetParaStyle(document, &paraStyle);
  Document_GetLevel(document, &level);
  StyleList_SetApplied(list, charStyle, kCharStyleKind);
  StyleList_SetApplied(list, paraStyle, kParaStyleKind);
  StyleList_SetApplied(list, level, kLevelKind);
  if (!IsNone(charStyle) || !hasLevels) {
    StyleList_SetCurSel(list, &charStyle, kCharStyleKind);
  } else if (!IsNone(paraStyle)) {
    StyleList_SetCurSel(list, &paraStyle, kParaStyleKind);
  } else {
    StyleList_SetCurSel(list, &level, kLevelKind);
  }
}

// --- Font and size ---
//
// The boxes display rounded values. So a value is only applied to the document if the user has entered it.

tagTAVCHARA GetCharacterFormat(ZWND document) {
  tagTAVCHARA format{.size = sizeof format};
  if (document) Document_GetCharFormat(document, &format);
  return format;
}

std::string GetEnteredText(ZWND box) {
  const std::string text = Dlg_IsTextModified(box, kSelf) ? Dlg_Text(box, kSelf) : "";
  const size_t first = text.find_first_not_of(' ');
  return first == text.npos ? "" : text.substr(first, text.find_last_not_of(' ') + 1 - first);
}

int32_t ApplyFace(ZWND box, ZWND document) {
  const std::string face = GetEnteredText(box);
  if (face.empty()) return ZRCTRL_OK;
  tagTAVCHARA format{.size = sizeof format, .mask = TAVCHAR_FONT};
  SetFontFace(face, GetCharacterFormat(document), &format);
  return Document_SetCharFormat(document, &format);
}

int32_t ApplySize(ZWND box, ZWND document) {
  const std::optional<int32_t> twips = ParseFontSize(GetEnteredText(box));
  if (!twips) return ZRCTRL_OK;
  const tagTAVCHARA format{.size = sizeof format, .mask = TAVCHAR_SIZE, .fontSize = *twips};
  return Document_SetCharFormat(document, &format);
}

bool UpdateBox(ZWND box, std::string (*getText)(const tagTAVCHARA& format)) {
  if (IsInUse(box)) return true;
  const std::string text = getText(GetCharacterFormat(FindActiveDocument(kAnyView)));
  if (Dlg_IsTextModified(box, kSelf) || !platform::EqualNoCase(text, Dlg_Text(box, kSelf))) {
    List_Select(box, kSelf, List_Find(box, kSelf, text));
    Dlg_SetText(box, kSelf, text);
    Dlg_SelectText(box, kSelf, 0, 0);
  }
  return TavView_GetActive(kNeedsWriteable) != nullptr;
}

// --- The highlighter pen ---

// Lets the user add a highlighter to an infobase that has none, and then selects this highlighter in the pen.
void AddFirstHighlighter(ZWND window, ZWND pen) {
  if (!TavView_ConfirmEditing(window)) return;
  const tagTAVVIEW* view = TavView_GetViewData(window);
  const std::optional<tagTAVID> added = view ? AskForHighlighter(*view) : std::nullopt;
  if (added) Highlighter_Choose(pen, *added);
}

}  // namespace

EXECUTE_PROC(Doc_DoStyleList) {
  return HandleNotification(control, code, ApplyStyle);
}

UPDATE_PROC(Doc_DoStyleListUI) {
  if (IsInUse(control)) return 1;
  if (const ZWND document = FindActiveDocument(kAnyView)) ShowStyles(control, document);
  return TavView_GetActive(kNeedsWriteable) != nullptr;
}

// The highlighter pen never receives the focus. Unlike the other controls, it therefore doesn't have to
// return the focus to the text.
EXECUTE_PROC(Doc_DoHighlighterList) {
  tagTAVVIEW* view = TavView_GetActive();
  if (!view || !control) return 1;
  if (code == kPenNeedsHighlighter) {
    AddFirstHighlighter(view->window, control);
    return 1;
  }
  if (code == kPenAboutToMark) {
    if (Document_IsSelection(view->activeDocument)) OnTextAnnotated(view->activeDocument);
    const ZWND window = view->window;
    TavView_ConfirmEditing(window);
    Highlighter_SetReadOnly(control, !TavView_IsWriteable(window));
    return 1;
  }
  if (code == kPenClicked || code == kPenHighlighterChanged) view->penFlags = Highlighter_GetFlags(control);
  if (code == kPenHighlighterChanged) view->highlighter = Highlighter_GetSel(control);
  return 1;
}

UPDATE_PROC(Doc_DoHighlighterListUI) {
  tagTAVVIEW* view = TavView_GetActive();
  if (control && !Highlighter_IsTracking(control)) {
    Highlighter_SetDocument(control, view ? view->activeDocument : nullptr);
    Highlighter_SetFlags(control, view ? view->penFlags : 0);
    if (view) {
      Highlighter_SetReadOnly(control, !TavView_IsWriteable(view->window));
      Highlighter_SetSel(control, view->highlighter);
      // If the highlighter was deleted in another window, the pen has just switched to "no highlighter" and
      // is no longer latched. So update the view's data.
      view->highlighter = Highlighter_GetSel(control);
      view->penFlags = Highlighter_GetFlags(control);
    }
  }
  return TavView_GetActive(kNeedsHighlighterRight) != nullptr;
}

EXECUTE_PROC(Doc_DoFont) {
  return HandleNotification(control, code, ApplyFace);
}

UPDATE_PROC(Doc_DoFontUI) {
  return UpdateBox(control, [](const tagTAVCHARA& format) {
    return std::string(format.mask & TAVCHAR_FONT ? GetFontFaceName(format) : "");
  });
}

EXECUTE_PROC(Doc_DoFontSize) {
  return HandleNotification(control, code, ApplySize);
}

UPDATE_PROC(Doc_DoFontSizeUI) {
  return UpdateBox(control, [](const tagTAVCHARA& format) {
    return format.mask & TAVCHAR_SIZE ? std::to_string(format.fontSize / kTwipsPerPoint) : "";
  });
}

}  // namespace reader
