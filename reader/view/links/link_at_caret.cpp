// Copies of links, and functions for the link at the caret.
#include "controls/document_editing_api.h"
#include "platform/code_page.h"
#include "reader/view/link_navigation.h"
#include "reader/view/links/strings.enu.h"
#include "uikit/error/current_error.h"

namespace reader {

LinkCopy TavView_CopyLink(const tagTAVLINKA& link) {
  struct Copy : tagTAVLINKA {
    std::string dataBytes, contentBytes;
  };
  const auto bytes = [](const void* first, uint32_t count) {
    return first ? std::string(static_cast<const char*>(first), count) : std::string();
  };
  const auto copy = std::make_shared<Copy>(link, bytes(link.data, link.dataLength),
                                           bytes(link.content, link.contentLength));
  copy->typeName[sizeof copy->typeName - 1] = '\0';
  copy->data = copy->dataBytes.data();
  copy->dataLength = static_cast<uint32_t>(copy->dataBytes.size());
  copy->content = copy->contentBytes.data();
  copy->contentLength = static_cast<uint32_t>(copy->contentBytes.size());
  return copy;
}

LinkCopy GetLinkAtCaret(ZWND document) {
  const uint32_t size = Document_GetLinkSize(document);
  std::vector<tagTAVLINKA> buffer(size / sizeof(tagTAVLINKA) + 1);
  if (size == 0 || Document_GetLink(document, buffer.data(), size) == 0) return nullptr;
  return TavView_CopyLink(buffer[0]);
}

bool SelectLinkAtCaret(ZWND document) {
  return Document_StartOfLink(document, false) == ZRCTRL_OK &&
         Document_EndOfLink(document, true) == ZRCTRL_OK;
}

TextAnchor CreateTextAnchor(ZWND document, uint32_t kind, const tagTAVLINKA* link) {
  return {Document_KeepPlace(document, kind, link), Document_FreePlace};
}

void CollapseSelectionToCaret(ZWND document) {
  const uint32_t record = Document_GetCaretRecord(document), offset = Document_GetCaretPos(document);
  Document_SetSelection(document, record, offset, record, offset);
}

bool TavView_SetLink(ZWND, ZWND document, const tagTAVLINKA* link, const tagTAVID* style) {
  char type[TAV_NAME_SIZE] = "";
  const bool replaces = link && !Document_IsSelection(document) &&
                        Document_GetLinkTypeA(document, type) != 0 &&
                        platform::EqualNoCase(type, link->typeName);
  std::optional<CaretRestorer> caret;
  if (replaces) caret.emplace(document);
  if ((!replaces || SelectLinkAtCaret(document)) && Document_SetLink(document, link, style) == ZRCTRL_OK)
    return true;
  return uikit::Brevio_Fail(msg::kCannotSetLink, {ZrCtrl_GetErrorA()});
}

int32_t SetPopupLink(ZWND document, const tagTAVLINKA& link, const tagTAVID& style,
                     const std::string& title) {
  // If nothing is selected, the word at the caret becomes the text of the link. If there is no word, or if
  // the word already has a link, new text is inserted instead. Replacing the existing link could delete the
  // text of its popup.
  const bool needsText = !Document_IsSelection(document) &&
                         (!Document_SelectWord(document) || Document_GetLinkTypeA(document, nullptr) != 0);
  if (needsText) CollapseSelectionToCaret(document);
  int32_t code = Document_SetLink(document, &link, &style);
  if (code == ZRCTRL_OK && needsText) code = Document_InsertA(document, title.c_str(), 0);
  if (Document_IsSelection(document)) CollapseSelectionToCaret(document);
  // End the link after its text. Otherwise, everything that the user types next would become part of the
  // link.
  if (code == ZRCTRL_OK) code = Document_SetLink(document, nullptr, nullptr);
  return code;
}

CaretRestorer::CaretRestorer(ZWND document)
    : document_(document),
      record_(Document_GetCaretRecord(document)),
      offset_(Document_GetCaretPos(document)) {
  Document_SetShowSelection(document_, false);
}

CaretRestorer::~CaretRestorer() {
  Document_SetSelection(document_, record_, offset_, record_, offset_);
  Document_SetShowSelection(document_, true);
}

}  // namespace reader
