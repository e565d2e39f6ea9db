// The state of one text while it is written. The records of the infobase are one such text. Popups, notes,
// page headers and the like are separate texts, and can be nested.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "filters/framework/infobase_writer/table_writer.h"

namespace framework::infobase {

struct TextWriterState {
  enum class Kind { kRecords, kPopup, kNote, kNamedPopup, kCapture, kPageLayout, kInformation };

  TextWriterState(const FilterErrorLogger& host, Kind kind, std::unique_ptr<TokenSink> tokenSink)
      : kind(kind), sink(std::move(tokenSink)), table(host, *sink) {}

  bool ExcludesCodeClass(uint32_t codeClass) const;
  bool IsPopupLike() const {
    return kind == Kind::kPopup || kind == Kind::kNote || kind == Kind::kNamedPopup || kind == Kind::kCapture;
  }

  void WriteContentToken(uint32_t token, uintptr_t firstArgument = 0, uintptr_t secondArgument = 0) {
    sink->WriteToken(token, firstArgument, secondArgument);
    paragraphHasText = true;
  }
  // Changes the current character format and writes it. The attributes in `changes.mask` get new values. If
  // any other attribute in `changes` isn't 0, it is removed from the format, so that the style determines its
  // value again.
  void ChangeAttributes(const tagTAVCHARA& changes);
  void EndHighlighter();
  void EndLink();
  void EndCharStyle();
  void EndSpans();

  const Kind kind;
  const std::unique_ptr<TokenSink> sink;
  // Stores the content of `sink`. This function is called when the text is complete and the surrounding text
  // is current again. It returns 0 or an error code, which the writer returns to the filter.
  std::function<int32_t()> storeContent;
  // The nesting depth of popups and similar texts at this position, including the current text.
  size_t popupDepth = 0;

  TableWriter table;
  uint32_t recordCode = 0;  // code that is processed instead of TF_RECORD_NEW; 0 for none
  tagTAVCHARA attributes{sizeof attributes};
  std::optional<tagTAVID> highlighter;
  bool hasLink = false, hasCharStyle = false;
  bool paragraphHasText = false, paragraphHasNote = false;
  uint32_t pageBreaks = 0;
  // The number of popups and notes that were rejected, but whose text and end codes will still follow.
  size_t rejectedPopups = 0, rejectedNotes = 0;
};

}  // namespace framework::infobase
