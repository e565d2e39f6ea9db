// The characters of a document by position, and the runs of characters that share the same modifiers (stored
// format changes). The file stores the text in pieces, which consist of either 8-bit or 16-bit characters.
// Property pages assign the modifiers to offsets in the file:
//
//   n + 1 offsets of 32 bits | n entries, each beginning with half the offset of its modifiers | ... | n
#pragma once

#include "filters/word/model/position_and_string_tables.h"

namespace word {

// Characters with a special meaning.
enum Mark : char16_t {
  kPageNumber = 0,
  kPicture = 1,
  kNoteMark = 2,
  kCommentMark = 5,
  kCellMark = 7,
  kDrawing = 8,
  kTab = 9,
  kLineFeed = 10,
  kLineBreak = 11,
  kPageBreak = 12,
  kParagraphMark = 13,
  kColumnBreak = 14,
  kFieldBegin = 19,
  kFieldSeparator = 20,
  kFieldEnd = 21,
  kHardHyphen = 30,
  kSymbol = 40,
};

class DocumentText {
 public:
  struct Piece {
    Range range;
    uint32_t offset = 0;
    uint32_t width = 1;  // bytes per character
  };

  DocumentText() = default;
  // The first piece must begin at position 0, and each other piece where the previous one ends. Throws
  // common::DamagedBytes if the pieces don't fit together or aren't completely in the stream.
  DocumentText(std::string_view stream, std::vector<Piece> pieces);

  uint32_t Size() const { return pieces_.empty() ? 0 : pieces_.back().range.end; }
  const std::vector<Piece>& Pieces() const { return pieces_; }
  // Throws common::DamagedBytes if the position is after the end of the text.
  char16_t operator[](uint32_t position) const {
    if (position < last_.range.begin || position >= last_.range.end) SelectPieceAt(position);
    const auto* bytes = reinterpret_cast<const uint8_t*>(stream_.data()) + last_.offset +
                        size_t{position - last_.range.begin} * last_.width;
    return static_cast<char16_t>(last_.width == 1 ? bytes[0] : bytes[0] | bytes[1] << 8);
  }

 private:
  void SelectPieceAt(uint32_t position) const;

  std::string_view stream_;
  std::vector<Piece> pieces_;
  mutable Piece last_;
};

struct PageLayout {
  // The unit of the length that precedes the modifiers. With `kWordsAfterZero`, there may be a zero byte
  // before the length.
  enum Count { kBytes, kWords, kWordsAfterZero };

  size_t entrySize = 1;
  Count count = kBytes;
};

class Runs {
 public:
  struct Run {
    uint32_t end = 0;
    std::string_view modifiers;
  };

  Runs() = default;
  // Throws common::DamagedBytes if the stream doesn't contain all pages.
  Runs(std::string_view stream, const std::vector<uint32_t>& pages, PageLayout layout,
       const DocumentText& text);

  // Joins neighboring runs that have the same modifiers. Such runs exist where the end of a piece has split a
  // run.
  void MergeEqualRuns();
  // Joins the runs of each paragraph. A paragraph has the modifiers of its last run, which ends with the
  // paragraph mark. If a paragraph extends over several pieces, it may have a run in each of them. Returns
  // false if so many runs end inside a paragraph that they can't belong to this text.
  bool MergeIntoParagraphs(const DocumentText& text, const PositionTable& sections);
  // Returns the run that contains this position. The text after the last run is treated as one run without
  // modifiers.
  Run GetRunAt(uint32_t position) const;

 private:
  std::vector<Run> runs_;
};

}  // namespace word
