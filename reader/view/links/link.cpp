// Follows links of all types.
#include "reader/view/links/link.h"

#include <cstring>

#include "platform/desk/common_dialogs.h"
#include "reader/shell/extension_notifications.h"
#include "reader/shell/resources/frame.enu.h"
#include "reader/view/link_navigation.h"
#include "reader/view/links/strings.enu.h"
#include "uikit/base/locale_resources.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using common::LinkType;

// The maximum number of popups that open automatically on top of each other. An end note shows the records
// that match a query. If these include the record with the end note itself, popups would otherwise open
// endlessly.
constexpr int kMaxAutomaticPopups = 8;

// the name of each `LinkType` in the user's language
constexpr uint32_t kTypeNames[] = {
    msg::kJumpLinkType,       msg::kQueryLinkType,       msg::kObjectLinkType, msg::kInterJumpLinkType,
    msg::kInterQueryLinkType, msg::kInterObjectLinkType, msg::kPopupLinkType,  msg::kEndNoteLinkType,
    msg::kNamedPopupLinkType, msg::kDataLinkType,        msg::kWebLinkType,    msg::kProgramLinkType,
    msg::kCommandLinkType,    msg::kScriptLinkType,
};
static_assert(std::size(kTypeNames) == static_cast<size_t>(LinkType::kOther));

std::string_view GetTypeName(const tagTAVLINKA& link) {
  return {link.typeName, strnlen(link.typeName, sizeof link.typeName)};
}

bool OpensPopup(LinkType type) {
  return type == LinkType::kPopup || type == LinkType::kNamedPopup || type == LinkType::kEndNote;
}

bool TavView_DoPopupLink(ZWND view, const tagDOCUMENTLINKCLICK& click) {
  const ZWND popup = Popup_GetHwnd();
  const ZWND document = popup ? Popup_GetDocumentHwnd(popup) : GetDocumentWindow(view);
  const LinkType type = common::FindLinkType(GetTypeName(*click.link));
  const bool isNote = click.kind == DOCUMENT_CLICK_NOTE;
  // When a named popup is saved, only the object that contains its text changes, and not the link. So the
  // position of the link in the text isn't needed.
  const bool isInText = type != LinkType::kNamedPopup && click.kind != DOCUMENT_CLICK_PICTURE;
  const TextAnchor words = isInText ? CreateTextAnchor(document, click.kind, click.link) : nullptr;
  const uint32_t right = isNote && type == LinkType::kPopup ? TAV_RIGHT_NOTES : TAV_RIGHT_WRITE;
  const bool readOnly = !TavView_IsWriteable(view) || !(TavView_GetSecurity(view) & right) ||
                        (type == LinkType::kPopup && !words);
  const tagTAVID style{};
  return Popup_ExecuteLink(view, document, words, *click.link, isNote ? nullptr : &style, click.rect,
                           readOnly);
}

bool Follow(ZWND view, const tagDOCUMENTLINKCLICK& click) {
  const tagTAVLINKA& link = *click.link;
  const std::optional<common::LinkData> data = common::ReadLinkData(link);
  if (data && OpensPopup(data->type)) return TavView_DoPopupLink(view, click);
  std::shared_ptr<CLink> step = data ? MakeInfobaseLinkStep(view, *data) : nullptr;
  if (data && !step) step = MakeExternalLinkStep(view, *data);
  return step ? TavView_DoLink(step) : FailToFollowLink(GetTypeName(link));
}

}  // namespace

bool FailToFollowLink(std::string_view typeName) {
  const LinkType type = common::FindLinkType(typeName);
  // Extensions can define further types. Their names are shown as they are.
  return uikit::Brevio_Fail(
      msg::kCannotFollowLink,
      {type == LinkType::kOther ? typeName : uikit::FastString(kTypeNames[static_cast<size_t>(type)])});
}

bool TavView_ExecuteLink(ZWND view, const tagTAVLINKA* link, const ZRECT& place, bool isNote) {
  return TavView_FollowLink(view, {link, place, isNote ? DOCUMENT_CLICK_NOTE : DOCUMENT_CLICK_LINK});
}

bool TavView_FollowLink(ZWND view, const tagDOCUMENTLINKCLICK& click) {
  if (!click.link || !TavView_GetTav(view)) return false;
  // Copy the link, because the document that contains it may be closed while the link is followed.
  const LinkCopy link = TavView_CopyLink(*click.link);
  if (ExtMgr_FireLink(view, link.get())) return true;
  if (!TavView_GetTav(view)) return false;

  uikit::Brevio_SetError({});
  if (Follow(view, {link.get(), click.rect, click.kind})) {
    ExtMgr_FirePostLink(TavView_GetHwnd(), link.get());
    return true;
  }
  if (*uikit::Brevio_GetError()) uikit::Brevio_ErrorMessageBox(nullptr, desk::kIconWarning);
  return false;
}

void TavView_OpenHitPopup(ZWND view, const tagDOCUMENTLINKCLICK& click, bool forward) {
  if (RestoreScope::IsActive() || !click.link || !TavView_GetAutoOpenPopups(view)) return;
  // A query can run in several infobases at once. A popup from another infobase would look as if it belonged
  // to the text that the user sees.
  if (view != TavView_GetHwnd()) return;
  // This function is called without a click, when the user moves to a hit. It may therefore open popups, but
  // must not follow other types of links.
  if (!OpensPopup(common::FindLinkType(GetTypeName(*click.link)))) return;
  int open = 0;
  if (!Popup_EnumDocumentWindows([&](ZWND) { return ++open < kMaxAutomaticPopups; })) return;

  TavView_SetPopupHit(view, forward ? kFirstPopupHit : kLastPopupHit);
  if (!TavView_FollowLink(view, click)) TavView_SetPopupHit(view, kNoPopupHit);
}

bool TavView_DoObjectVerb(ZWND view, int32_t verb) {
  TavView_ConfirmEditing(view);
  return uikit::CheckControlResult(Document_ExecuteVerb(TavView_GetActiveDocumentCtl(view), verb));
}

ZWND GetDialogOwner(ZWND view) {
  const ZWND popup = Popup_GetHwnd();
  return popup ? popup : view;
}

bool ClosePopups() {
  const bool closed = Popup_CloseAll();
  uikit::Brevio_SetError({});
  return closed;
}

}  // namespace reader
