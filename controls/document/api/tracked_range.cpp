// Exported functions that remember a range of text for a link or a note.
#include "controls/document/editor/tracked_range.h"

#include "controls/document/api/exception_safe_api_wrappers.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/document/view/record_reader.h"

struct tagDOCUMENTPLACE : document::TrackedRange {};

using namespace document;

tagDOCUMENTPLACE* Document_KeepPlace(ZWND window, uint32_t kind, const tagTAVLINKA* expectedLink) {
  return GetFromDocument(window, [&](DocumentViewModel& view) -> tagDOCUMENTPLACE* {
    const LinkPtr link =
        expectedLink ? std::make_shared<const Link>(Link::FromApiStruct(*expectedLink)) : nullptr;
    std::optional<TrackedRange> place = TrackRange(view, kind == DOCUMENT_CLICK_NOTE, link);
    return place ? new tagDOCUMENTPLACE{std::move(*place)} : nullptr;
  });
}

void Document_FreePlace(tagDOCUMENTPLACE* place) {
  delete place;
}

int32_t Document_SelectPlace(ZWND window, const tagDOCUMENTPLACE* place) {
  if (!place) return controls::Ctl_SetError(ZRCTRL_NO_DATA, msg::kPlaceIsGone);
  const auto select = [&] {
    return EditDocument(window, place->isNote ? Right::kNotes : Right::kText,
                        [&](Editor& editor) { SelectTrackedRange(editor, *place); });
  };
  // If another user has changed the record, the first attempt fails and the record is read again. The second
  // attempt can then succeed.
  const int32_t code = select();
  return code == ZRCTRL_REFUSED ? select() : code;
}

int32_t Document_AddRecordBeside(ZWND window, const tagDOCUMENTPLACE* place, tagTAVREAD* text) {
  return UpdateView(window, [&](DocumentWindow& document) {
    GetRequiredPage(document);
    document.CheckEditable(Right::kWrite);
    document.GetEditor().GetRecordWriter().AddRecordAfter(ReadStoredText(text), place->first.id,
                                                          place->index);
  });
}
