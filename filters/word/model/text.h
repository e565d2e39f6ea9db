// A document's characters by their positions, and the runs of them that share their modifiers. The file holds
// the text in pieces, each of 8-bit or of 16-bit characters, and ties modifiers to offsets in property pages:
//
//   n + 1 offsets of 32 bits | n entries, each beginning with half the place of its modifiers | ... | n
#pragma once

#include "filters/word/model/tables.h"

namespace word {

// Characters that are marks.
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

class Text {
 public:
  struct Piece {
    Range range;
    uint32_t offset = 0;
    uint32_t width = 1;  // of a character, in bytes
  };

  Text() = default;
  // The pieces follow each other from position 0. Throws common::DamagedBytes when the stream lacks them.
  Text(std::string_view stream, std::vector<Piece> pieces);

  uint32_t Size() const { return pieces_.empty() ? 0 : pieces_.back().range.end; }
  const std::vector<Piece>& Pieces() const { return pieces_; }
  // Throws common::DamagedBytes beyond the end.
  char16_t operator[](uint32_t position) const {
    if (position < last_.range.begin || position >= last_.range.end) FindPiece(position);
    const auto* bytes = reinterpret_cast<const uint8_t*>(stream_.data()) + last_.offset +
                        size_t{position - last_.range.begin} * last_.width;
    return static_cast<char16_t>(last_.width == 1 ? bytes[0] : bytes[0] | bytes[1] << 8);
  }

 private:
  void FindPiece(uint32_t position) const;

  std::string_view stream_;
  std::vector<Piece> pieces_;
  mutable Piece last_;
};

struct PageLayout {
  enum Count { kBytes, kWords, kWordsAfterZero };  // what the byte before the modifiers counts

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
  // Throws common::DamagedBytes when the stream lacks a page.
  Runs(std::string_view stream, const std::vector<uint32_t>& pages, PageLayout layout, const Text& text);

  // For runs of characters, which the end of a piece may have cut.
  void MergeEqualRuns();
  // A paragraph ends only with a mark, whose modifiers it has. One that goes on in another piece may have a
  // run of its own in each. False when so many runs end elsewhere that they can't be this text's.
  bool MergeIntoParagraphs(const Text& text, const PositionTable& sections);
  // The run that holds a position; what lies behind the last is one run without modifiers.
  Run GetRunAt(uint32_t position) const;

 private:
  std::vector<Run> runs_;
};

}  // namespace word
