// One text that is being written: the records, or what lies inside of them or beside them.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "filters/framework/writer/table_writer.h"

namespace framework::infobase {

struct TextContext {
  enum class Kind { kRecords, kPopup, kNote, kNamedPopup, kCapture, kPageLayout, kInformation };

  TextContext(const Host& host, Kind kind, std::unique_ptr<TokenSink> given)
      : kind(kind), sink(std::move(given)), table(host, *sink) {}

  bool Excludes(uint32_t codeClass) const;
  bool IsPopupLike() const {
    return kind == Kind::kPopup || kind == Kind::kNote || kind == Kind::kNamedPopup || kind == Kind::kCapture;
  }

  void WriteContentToken(uint32_t token, uintptr_t a = 0, uintptr_t b = 0) {
    sink->WriteToken(token, a, b);
    paragraphHasText = true;
  }
  // Switches members of the running format on or off, and writes it.
  void ChangeAttributes(const tagTAVCHARA& changes);
  void EndHighlighter();
  void EndLink();
  void EndCharStyle();
  void EndSpans();

  const Kind kind;
  const std::unique_ptr<TokenSink> sink;
  // Takes what the sink holds to where it belongs, once the context is gone. Gives the end code's result.
  std::function<int32_t()> storeContent;
  size_t popupDepth = 0;  // of the contexts like popups up to and with this one

  TableWriter table;
  uint32_t recordCode = 0;  // what TF_RECORD_NEW stands for
  tagTAVCHARA attributes{sizeof attributes};
  std::optional<tagTAVID> highlighter;
  bool hasLink = false, hasCharStyle = false;
  bool paragraphHasText = false, paragraphHasNote = false;
  uint32_t pageBreaks = 0;
  // Their content and end codes come all the same.
  size_t rejectedPopups = 0, rejectedNotes = 0;
};

}  // namespace framework::infobase
