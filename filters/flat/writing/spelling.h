// How names, measures and formats are written. Each function gives its piece of a code.
#pragma once

#include <string>

#include "filters/flat/syntax/words.h"

namespace flat {

// What stands around each member of a format: a code of its own, or a place in the list of another.
struct Frame {
  std::string_view before, after;
  bool hasNeutralValues = true;  // members that say "none" or "the usual" are written too
};
constexpr Frame kOwnCodes{"<", ">"};

// A name, in quotes unless it is letters that make no word.
std::string Spell(std::string_view name);

class Spelling {
 public:
  enum Unit { kInches, kTwips, kPoints, kCentimetres };
  Spelling(Unit unit, bool isOlder) : unit_(isOlder ? kInches : unit), isOlder_(isOlder) {}

  // The format of version 3.1.
  bool IsOlder() const { return isOlder_; }
  Frame List(bool hasNeutralValues = true) const { return {isOlder_ ? "," : "; ", "", hasNeutralValues}; }

  static std::string Quoted(std::string_view text);
  static std::string Id(const tagTAVID& id);
  std::string Mode(uintptr_t mode) const;
  std::string Measure(int32_t twips) const;
  // ",width,height"; 0 is the usual size of a popup.
  std::string WindowSize(uint32_t width, uint32_t height) const;

  // `removed`: the bits of members that are no longer given.
  std::string Character(const tagTAVCHARA& format, const Frame& frame, uint32_t removed = 0) const;
  std::string Paragraph(const tagTAVPARA& format, const Frame& frame) const;
  // Whole codes. `columns` serves the older format, which needs widths.
  std::string Table(const tagTAVTABLE* format, uint32_t columns) const;
  std::string Cell(const tagTAVCELL* format, flt::CellWord word) const;
  // What follows the name of an object in the text.
  std::string Placement(const tagTAVXPICTURE* placement) const;

 private:
  class Members;
  std::string Color(uint32_t color) const;
  std::string Font(const tagTAVCHARA& format) const;
  std::string Indents(const tagTAVPARA& format, bool hasNeutralValues) const;
  std::string BorderLines(const Borders& borders, bool hasNeutralValues) const;
  void AddBorders(Members& members, const Borders& borders) const;

  Unit unit_;
  bool isOlder_;
};

// The bits of the members in which `now` differs from `before`.
uint32_t FindChanges(const tagTAVCHARA& before, const tagTAVCHARA& now);

}  // namespace flat
