// A record as the one string that a reader sees, to search in.
#pragma once

#include <algorithm>
#include <string>

#include "controls/document/layout/record_layout.h"

namespace document {

class VisibleText {
 public:
  // The characters from `from` up to `to` of the string, and what is to stand in their place.
  struct Correction {
    size_t from;
    size_t to;
    std::string text;
  };

  // Hidden characters are left out, and a hard space is a blank.
  explicit VisibleText(const RecordLayout& layout);

  const std::string& Text() const { return text_; }
  uint32_t OffsetOf(size_t index) const;
  // Of the first character from the offset on that shows.
  size_t IndexOf(uint32_t offset) const;
  // A word ends there: what follows may be the mark of a note.
  bool BeginsLink(size_t index) const { return std::ranges::binary_search(links_, index); }

  // Each character takes the format of the one that it replaces, and further ones that of the last. Hidden
  // characters and all marks stay. The corrections are in order, none is empty, and none has an end mark.
  Record ApplyCorrections(const Record& record, const std::vector<Correction>& corrections) const;

 private:
  // Where characters begin that follow each other in the record too.
  struct Piece {
    size_t index;
    uint32_t offset;
  };

  std::string text_;
  std::vector<Piece> pieces_;
  std::vector<size_t> links_;  // where each begins
};

// In capitals when the model has two or more letters and all are; else with a first capital when it has one.
std::string MatchCase(std::string_view model, std::string text);

}  // namespace document
