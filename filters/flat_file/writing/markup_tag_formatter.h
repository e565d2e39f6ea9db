// Converts names, lengths and formats to the codes and parameters of a flat file.
#pragma once

#include <string>

#include "filters/flat_file/syntax/keywords.h"

namespace flat {

// The text that is written before and after each attribute of a format. If an attribute is a code of its own,
// this is "<" and ">". If it is an item in the list of another code, such as a definition, only a separator
// is needed.
struct Delimiters {
  std::string_view before, after;
  bool includesDefaults = true;  // whether attributes with default values are written, too
};
constexpr Delimiters kOwnCodes{"<", ">"};

// Returns a name as it must be written in a code. Adds quotation marks, unless the name consists only of
// letters and can't be mistaken for a two-letter word.
std::string FormatName(std::string_view name);

class MarkupTagFormatter {
 public:
  enum Unit { kInches, kTwips, kPoints, kCentimeters };
  MarkupTagFormatter(Unit unit, bool isVersion31)
      : unit_(isVersion31 ? kInches : unit), isVersion31_(isVersion31) {}

  // Reports whether the file must be readable by version 3.1.
  bool IsVersion31() const { return isVersion31_; }
  Delimiters List(bool includesDefaults = true) const {
    return {isVersion31_ ? "," : "; ", "", includesDefaults};
  }

  static std::string Quote(std::string_view text);
  static std::string FormatId(const tagTAVID& id);
  std::string FormatMode(uintptr_t mode) const;
  std::string FormatMeasure(int32_t twips) const;
  // Returns the size of a popup window as ",width,height". If a value is 0, the default size is written.
  std::string FormatWindowSize(uint32_t width, uint32_t height) const;

  // `removedMask` contains the bits of attributes that the text no longer specifies, so that the style
  // determines them again.
  std::string FormatCharacterFormat(const tagTAVCHARA& format, const Delimiters& delimiters,
                                    uint32_t removedMask = 0) const;
  std::string FormatParagraphFormat(const tagTAVPARA& format, const Delimiters& delimiters) const;
  // These functions return the complete code for a table or cell. `columnCount` is the number of columns. It
  // is needed only for version 3.1, which requires a width for each of them.
  std::string Table(const tagTAVTABLE* format, uint32_t columnCount) const;
  std::string Cell(const tagTAVCELL* format, flt::CellAttributes attributes) const;
  // Returns the size, borders and shading of an object in the text. They follow its name in the same code.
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

// Compares two formats. Returns the mask bits of all attributes that are different.
uint32_t FindChangedAttributes(const tagTAVCHARA& before, const tagTAVCHARA& after);

}  // namespace flat
