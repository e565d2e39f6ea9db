#include "reader/editing/commands/link_editing.h"

#include "controls/document_editing_api.h"
#include "dialogs/links/popup_size.h"
#include "reader/editing/commands/active_document_lookup.h"
#include "reader/editing/commands/commands.enu.h"
#include "reader/view/links/strings.enu.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using common::LinkData;
using common::LinkType;

LinkType GetLocalType(LinkType type) {
  return type == LinkType::kInterJump     ? LinkType::kJump
         : type == LinkType::kInterQuery  ? LinkType::kQuery
         : type == LinkType::kInterObject ? LinkType::kObject
                                          : type;
}

bool IsAtCaret(ZWND document, LinkType type) {
  char name[TAV_NAME_SIZE] = "";
  Document_GetLinkTypeA(document, name);
  return GetLocalType(common::FindLinkType(name)) == type;
}

std::optional<tagTAVID> FindOrAddDefaultStyle(tagTAV* infobase, LinkType type) {
  tagTAVID style{};
  if (TavView_FindLinkStyle(infobase, type, &style) == TAV_OK) return style;
  uikit::Brevio_Error(msg::kCannotAddLinkStyle, {common::GetLinkTypeName(type), Tav_GetErrorA()});
  return std::nullopt;
}

// Returns the position of the text that will get the link. This is the selected text or, if nothing is
// selected, the entire link of this type at the caret.
TextAnchor CreateLinkAnchor(ZWND document, LinkType type) {
  const LinkCopy old = Document_IsSelection(document) ? nullptr : GetLinkOfType(document, type);
  return CreateTextAnchor(document, DOCUMENT_CLICK_LINK, old.get());
}

}  // namespace

bool EditLink(LinkType type, const LinkDialog& dialog) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsEditing);
  if (!view) return true;
  const ZWND window = view->window, document = view->activeDocument;
  const LinkCopy old = GetLinkOfType(document, type);
  const std::optional<LinkData> oldData = old ? common::ReadLinkData(*old) : std::nullopt;
  LinkData data = oldData.value_or(LinkData{.type = type});
  const TextAnchor anchor = CreateLinkAnchor(document, type);
  const LinkDialogResult result = dialog(*view, &data);
  view = TavView_GetViewData(window);
  if (result != LinkDialogResult::kAccepted || !view) return result != LinkDialogResult::kFailed;

  const bool isUnchanged = data == oldData;
  if (isUnchanged && Document_GetLinkTypeA(document, nullptr) != DOCUMENT_MIXED) return true;
  const LinkCopy link = isUnchanged ? old : MakeLinkRecord(data);
  if (!link) return false;
  std::optional<CaretRestorer> caret;
  if (old && !Document_IsSelection(document)) caret.emplace(document);
  // Select the text for the link again, because it may have moved while the dialog was open.
  if (Document_SelectPlace(document, anchor.get()) != ZRCTRL_OK)
    return uikit::Brevio_Fail(msg::kCannotSetLink, {ZrCtrl_GetErrorA()});
  OnTextEdited(document);
  const std::optional<tagTAVID> style = FindOrAddLinkStyle(*view, type);
  if (style && type == LinkType::kNamedPopup && !Document_IsSelection(document)) {
    char name[TAV_NAME_SIZE] = "";
    Tav_GetObjectNameA(view->infobase.get(), &data.id, name);
    return ControlSucceeded(SetPopupLink(document, *link, *style, name));
  }
  return style && TavView_SetLink(window, document, link.get(), &*style);
}

bool DoLinkUI(tagCMDUI* ui, LinkType type) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsEditing);
  ui->SetRadio(ui, view && IsAtCaret(view->activeDocument, type));
  return view && !(view->penFlags & kPenOn);
}

LinkCopy GetLinkOfType(ZWND document, LinkType type) {
  return IsAtCaret(document, type) ? GetLinkAtCaret(document) : nullptr;
}

std::optional<tagTAVID> FindOrAddLinkStyle(const tagTAVVIEW& view, LinkType type) {
  if (!IsAtCaret(view.activeDocument, type)) return FindOrAddDefaultStyle(view.infobase.get(), type);
  tagTAVID style{};
  Document_GetLinkStyle(view.activeDocument, &style);
  return style;
}

LinkCopy MakeLinkRecord(const LinkData& data) {
  if (const auto bytes = common::WriteLinkData(data))
    return TavView_CopyLink(common::MakeLink(data.type, *bytes));
  uikit::Brevio_Error(msg::kLinkIsTooLong);
  return nullptr;
}

LinkCopy MakePopupLink() {
  constexpr dialogs::PopupSize kSize;
  return MakeLinkRecord({.type = LinkType::kPopup, .width = kSize.width, .height = kSize.height});
}

bool CanWritePopups(const tagTAVVIEW& view) {
  return view.editing != EditingState::kNever && (view.security & TAV_RIGHT_NOTES);
}

bool OpenPopupEditor(const tagTAVVIEW& view, const tagTAVLINKA& link, const tagTAVID* style) {
  const ZWND document = view.activeDocument;
  ZRECT rect;
  Document_GetRect(document, Document_GetCaretRecord(document), Document_GetCaretPos(document),
                   Document_GetAnchorRecord(document), Document_GetAnchorPos(document), &rect);
  TextAnchor anchor =
      CreateTextAnchor(document, style ? DOCUMENT_CLICK_LINK : DOCUMENT_CLICK_NOTE, style ? &link : nullptr);
  if (!anchor) anchor = CreateLinkAnchor(document, common::FindLinkType(link.typeName));
  return Popup_ExecuteLink(view.window, document, anchor, link, style, rect, !CanWritePopups(view));
}

}  // namespace reader
