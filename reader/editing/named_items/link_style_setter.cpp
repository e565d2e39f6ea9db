#include "reader/editing/named_items/link_style_setter.h"

#include <algorithm>
#include <vector>

#include "controls/document_editing_api.h"

namespace reader {
namespace {

using Position = std::pair<uint32_t, uint32_t>;  // the record, and the offset in it

Position GetCaret(ZWND document) {
  return {Document_GetCaretRecord(document), Document_GetCaretPos(document)};
}

bool Select(ZWND document, Position caret, Position anchor) {
  return Document_SetSelection(document, caret.first, caret.second, anchor.first, anchor.second) == ZRCTRL_OK;
}

// Selects the link at `end`. Returns false if there is none, or if it doesn't contain everything from `start`
// to `end`. A caret between two links belongs to the first one.
bool SelectLinkAround(ZWND document, Position start, Position end) {
  if (!Select(document, end, end) || Document_StartOfLink(document, false) != ZRCTRL_OK) return false;
  return GetCaret(document) <= start && Document_EndOfLink(document, true) == ZRCTRL_OK &&
         end <= GetCaret(document);
}

int32_t SetStyleOfSelectedLink(ZWND document, const tagTAVID& style) {
  const uint32_t size = Document_GetLinkSize(document);
  std::vector<tagTAVLINKA> link(size / sizeof(tagTAVLINKA) + 1);
  if (Document_GetLink(document, link.data(), size) != 1) return ZRCTRL_NO_DATA;
  return Document_SetLink(document, link.data(), &style);
}

}  // namespace

int32_t ApplyLinkStyle(ZWND document, const tagTAVID& style) {
  const Position caret = GetCaret(document),
                 anchor{Document_GetAnchorRecord(document), Document_GetAnchorPos(document)};
  const auto [start, end] = std::minmax(caret, anchor);
  const int32_t result =
      SelectLinkAround(document, start, end) ? SetStyleOfSelectedLink(document, style) : ZRCTRL_NO_DATA;
  Select(document, caret, anchor);
  return result;
}

}  // namespace reader
