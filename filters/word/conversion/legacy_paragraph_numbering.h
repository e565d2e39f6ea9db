// Numbering without lists, as in early versions of Word. The format of the numbers is in a descriptor that
// belongs to the paragraph, its style or its section. AUTONUM fields are numbered here, too.
//
//   descriptor           16 bytes: format, lengths of the texts before and after the number, three bytes
//                        of flags, font, size, start, indent, space | 4 bytes | the two texts
//   section descriptor   the first 16 bytes of nine descriptors, one for each level | 4 bytes |
//                        the texts of all levels
#pragma once

#include "filters/word/model/document.h"

namespace word {

// Returns the number as text, in one of the formats that lists can have.
std::string FormatListNumber(int32_t number, uint8_t format);

class LegacyParagraphNumbering {
 public:
  enum Level : uint8_t { kNumbered = 10, kBulleted = 11, kPaused = 12 };
  enum Automatic { kOutline, kLegal, kPlain };

  struct Number {
    std::u16string text;
    Chp chp;
    // If a tab follows the number, the position of its tab stop.
    std::optional<int16_t> tab;
  };

  explicit LegacyParagraphNumbering(const Document& document) : document_(document) {}

  void SetSectionOutline(std::string_view outline) { outline_ = outline; }
  // Continues the numbering with this paragraph, and returns the paragraph's number. Returns std::nullopt if
  // the paragraph has no number.
  std::optional<Number> Count(const Paragraph& paragraph, uint8_t level, const Chp& characterFormat);
  // Call this for a paragraph without a number, so that the next list starts from the beginning.
  void EndList() { isListRunning_ = false; }
  // Returns the number that an AUTONUM field displays. Only the first such field in a paragraph increases the
  // number.
  std::u16string GetNextFieldNumber(Automatic kind, uint32_t heading, bool isFirst);

 private:
  struct Descriptor;
  using Counters = std::array<int32_t, kNumbered>;

  Descriptor GetOwnDescriptor(const Pap& pap) const;
  Descriptor GetSectionDescriptor(size_t level) const;
  // Returns the numbers of all levels up to this one, such as "1.2.3.". The heading styles or the section can
  // define texts before and after each number. If they don't, a period follows each number.
  std::u16string GetLegalNumber(Counters& counters, size_t level, bool usesSection) const;

  const Document& document_;
  std::string_view outline_;
  Counters list_{}, headings_{};
  bool isListRunning_ = false, isOutlineRunning_ = false;
  uint8_t lastFormat_ = 0;
  uint32_t lastHeading_ = 0;
};

}  // namespace word
