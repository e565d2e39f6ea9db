// The visible text of a record as one string, for searching.
#pragma once

#include <algorithm>
#include <string>

#include "controls/document/layout/record_layout.h"

namespace document {

// These characters stand for letters and symbols that aren't in Windows-1252. Search patterns can't contain
// them.
constexpr char kForeignLetter = 26, kForeignSymbol = 28;

class SearchableText {
 public:
  // A replacement for the characters [from, to) of `Text()`.
  struct Correction {
    size_t from;
    size_t to;
    std::string text;
  };

  // Leaves out hidden characters, and converts hard spaces to normal ones. Greek letters, symbols and other
  // characters that aren't in Windows-1252 become `kForeignLetter` or `kForeignSymbol`. Otherwise, replacing
  // "ß" would change Greek words, too, because the same byte stands for a Greek letter there.
  explicit SearchableText(const RecordLayout& layout);

  const std::string& Text() const { return text_; }
  uint32_t GetOffsetInRecord(size_t textIndex) const;
  // Returns the index of the first visible character at or after this offset in the record.
  size_t GetTextIndex(uint32_t recordOffset) const;
  // Returns whether a link starts at this index. A link isn't part of the word directly before it, because it
  // may be a footnote mark.
  bool IsLinkStart(size_t index) const { return std::ranges::binary_search(links_, index); }

  // Returns the record with the corrected text. Words that are in both the old and the new text keep their
  // fields, links and formats, and each other new word takes them over from an old word (`word_alignment.h`).
  // Hidden characters and all marks remain.
  //
  // There must be at least one correction. The corrections must be in order, and each must replace at least
  // one character. Neither the old nor the new text may contain an end mark.
  Record ApplyCorrections(const Record& record, const std::vector<Correction>& corrections) const;

 private:
  // Start of a sequence of characters that are also consecutive in the record.
  struct Piece {
    size_t index;
    uint32_t offset;
  };

  std::string text_;
  std::vector<Piece> pieces_;
  std::vector<size_t> links_;  // index where each link starts
};

// Converts `text` to uppercase if `original` has at least two letters and no lowercase ones. Otherwise,
// capitalizes the first letter if the first letter of `original` is a capital.
std::string MatchCase(std::string_view original, std::string text);

}  // namespace document
