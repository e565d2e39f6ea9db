// Following a link of any type.
#include "reader/view/links/link.h"

#include <cstring>

#include "platform/desk/common_dialogs.h"
#include "reader/shell/notifications.h"
#include "reader/view/navigation.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using common::LinkType;

// An end note may find the record that holds it.
constexpr int kMostAutomaticPopups = 8;

std::string_view TypeNameOf(const tagTAVLINKA& link) {
  return {link.typeName, strnlen(link.typeName, sizeof link.typeName)};
}

bool OpensPopup(LinkType type) {
  return type == LinkType::kPopup || type == LinkType::kNamedPopup || type == LinkType::kEndNote;
}

bool TavView_DoPopupLink(ZWND view, const tagTAVLINKA& link, const ZRECT& place, bool isNote) {
  const ZWND popup = Popup_GetHwnd();
  const ZWND document = popup ? Popup_GetDocumentHwnd(popup) : DocumentOf(view);
  tagTAVID style{};
  if (!isNote && Document_GetLinkStyle(document, &style) != 1) style = {};
  const bool editsNote = isNote && common::FindLinkType(TypeNameOf(link)) == LinkType::kPopup;
  const uint32_t right = editsNote ? TAV_RIGHT_NOTES : TAV_RIGHT_WRITE;
  const bool readOnly = !TavView_IsWriteable(view) || !(TavView_GetSecurity(view) & right);
  return Popup_ExecuteLink(view, document, link, isNote ? nullptr : &style, place, readOnly);
}

bool Follow(ZWND view, const tagTAVLINKA& link, const ZRECT& place, bool isNote) {
  const std::optional<common::LinkData> data = common::ReadLinkData(link);
  if (data && OpensPopup(data->type)) return TavView_DoPopupLink(view, link, place, isNote);
  std::shared_ptr<CLink> step = data ? MakeInterLink(view, *data) : nullptr;
  if (data && !step) step = MakeOutsideLink(view, *data);
  return step ? TavView_DoLink(step) : uikit::Brevio_Fail(10447, {TypeNameOf(link)});
}

}  // namespace

bool TavView_ExecuteLink(ZWND view, const tagTAVLINKA* given, const ZRECT& place, bool isNote) {
  if (!given || !TavView_GetTav(view)) return false;
  // The text that holds it may be gone before the link has been followed.
  const LinkCopy link = TavView_CopyLink(*given);
  if (ExtMgr_FireLink(view, link.get())) return true;
  if (!TavView_GetTav(view)) return false;

  uikit::Brevio_SetError({});
  if (Follow(view, *link, ZRECT(place), isNote)) {
    ExtMgr_FirePostLink(TavView_GetHwnd(), link.get());
    return true;
  }
  if (*uikit::Brevio_GetError()) uikit::Brevio_ErrorMessageBox(nullptr, desk::kIconWarning);
  return false;
}

void TavView_OpenHitPopup(ZWND view, const tagDOCUMENTLINKCLICK& click, bool forward) {
  if (Restoring::IsUnderWay() || !click.link || !TavView_GetAutoOpenPopups(view)) return;
  // Nobody has clicked: whatever else a link could do stays undone.
  if (!OpensPopup(common::FindLinkType(TypeNameOf(*click.link)))) return;
  int open = 0;
  if (!Popup_EnumDocumentWindows([&](ZWND) { return ++open < kMostAutomaticPopups; })) return;

  TavView_SetPopupHit(view, forward ? kFirstPopupHit : kLastPopupHit);
  if (!TavView_ExecuteLink(view, click.link, click.rect, click.kind == DOCUMENT_CLICK_NOTE))
    TavView_SetPopupHit(view, kNoPopupHit);
}

bool TavView_DoObjectVerb(ZWND view, int32_t verb) {
  return uikit::ControlDid(Document_ExecuteVerb(TavView_GetActiveDocumentCtl(view), verb));
}

ZWND OwnerOfQuestions(ZWND view) {
  const ZWND popup = Popup_GetHwnd();
  return popup ? popup : view;
}

bool ClosePopups() {
  const bool closed = Popup_CloseAll();
  uikit::Brevio_SetError({});
  return closed;
}

}  // namespace reader
