// How names, measures and formats are written. Each function gives its piece of a code.
#pragma once

#include <string>

#include "filters/flat/syntax/words.h"

namespace flat {

// What stands around each member of a format: a code of its own, or a place in the list of another.
struct Delimiters {
  std::string_view before, after;
  bool includesDefaults = true;  // members that say "none" or "the usual" are written too
};
constexpr Delimiters kOwnCodes{"<", ">"};

// A name, in quotes unless it is letters that make no word.
std::string FormatName(std::string_view name);

class CodeFormatter {
 public:
  enum Unit { kInches, kTwips, kPoints, kCentimetres };
  CodeFormatter(Unit unit, bool isOlder) : unit_(isOlder ? kInches : unit), isVersion31_(isOlder) {}

  // The format of version 3.1.
  bool IsVersion31() const { return isVersion31_; }
  Delimiters List(bool includesDefaults = true) const {
    return {isVersion31_ ? "," : "; ", "", includesDefaults};
  }

  static std::string Quote(std::string_view text);
  static std::string FormatId(const tagTAVID& id);
  std::string FormatMode(uintptr_t mode) const;
  std::string FormatMeasure(int32_t twips) const;
  // ",width,height"; 0 is the usual size of a popup.
  std::string FormatWindowSize(uint32_t width, uint32_t height) const;

  // `removed`: the bits of members that are no longer given.
  std::string FormatCharacterFormat(const tagTAVCHARA& format, const Delimiters& frame,
                                    uint32_t removedMask = 0) const;
  std::string FormatParagraphFormat(const tagTAVPARA& format, const Delimiters& frame) const;
  // Whole codes. `columns` serves the older format, which needs widths.
  std::string Table(const tagTAVTABLE* format, uint32_t columns) const;
  std::string Cell(const tagTAVCELL* format, flt::CellAttributes attributes) const;
  // What follows the name of an object in the text.
  std::string FormatPlacement(const tagTAVXPICTURE* placement) const;

 private:
  class Members;
  std::string FormatColor(uint32_t color) const;
  std::string Font(const tagTAVCHARA& format) const;
  std::string FormatIndents(const tagTAVPARA& format, bool includesDefaults) const;
  std::string FormatBorders(const Borders& borders, bool includesDefaults) const;
  void AddBorders(Members& members, const Borders& borders) const;

  Unit unit_;
  bool isVersion31_;
};

// The bits of the members in which `now` differs from `before`.
uint32_t FindChanges(const tagTAVCHARA& before, const tagTAVCHARA& after);

}  // namespace flat
