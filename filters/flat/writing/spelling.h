// Converts names, lengths and formats to the text of a flat file. Each function returns a part of a code.
#pragma once

#include <string>

#include "filters/flat/syntax/words.h"

namespace flat {

// The text before and after each attribute of a format. An attribute can be a code of its own, or an item in
// the list of another code.
struct Delimiters {
  std::string_view before, after;
  bool includesDefaults = true;  // also writes attributes with default values
};
constexpr Delimiters kOwnCodes{"<", ">"};

// Returns the name, in quotation marks unless it consists of letters and can't be mistaken for a two-letter
// word.
std::string FormatName(std::string_view name);

class CodeFormatter {
 public:
  enum Unit { kInches, kTwips, kPoints, kCentimeters };
  CodeFormatter(Unit unit, bool isVersion31)
      : unit_(isVersion31 ? kInches : unit), isVersion31_(isVersion31) {}

  // Reports whether the file is written for version 3.1.
  bool IsVersion31() const { return isVersion31_; }
  Delimiters List(bool includesDefaults = true) const {
    return {isVersion31_ ? "," : "; ", "", includesDefaults};
  }

  static std::string Quote(std::string_view text);
  static std::string FormatId(const tagTAVID& id);
  std::string FormatMode(uintptr_t mode) const;
  std::string FormatMeasure(int32_t twips) const;
  // Returns ",width,height". 0 stands for the default size of popups.
  std::string FormatWindowSize(uint32_t width, uint32_t height) const;

  // `removedMask` contains the bits of attributes that are reset to those of the style.
  std::string FormatCharacterFormat(const tagTAVCHARA& format, const Delimiters& delimiters,
                                    uint32_t removedMask = 0) const;
  std::string FormatParagraphFormat(const tagTAVPARA& format, const Delimiters& delimiters) const;
  // These functions return complete codes. `columns` is needed only for version 3.1, which requires a width
  // for each column.
  std::string Table(const tagTAVTABLE* format, uint32_t columns) const;
  std::string Cell(const tagTAVCELL* format, flt::CellAttributes attributes) const;
  // Returns the size, the borders and the shading, which follow the name of an object in the text.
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

// Returns the bits of all attributes that are different in the two formats.
uint32_t FindChanges(const tagTAVCHARA& before, const tagTAVCHARA& after);

}  // namespace flat
