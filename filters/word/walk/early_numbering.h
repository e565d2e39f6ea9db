// Numbering without lists: by a descriptor in the paragraph, its style or its section, and by the AUTONUM
// fields.
//
//   descriptor   format, lengths of the texts before and after the number, three bytes of flags, font, size,
//                start, indent, space (16 bytes) | 4 bytes | the texts
//   a section's  nine of the first 16 bytes | 4 bytes | the texts of all levels
#pragma once

#include "filters/word/model/document.h"

namespace word {

// The text of a number in one of the formats of lists.
std::string FormatListNumber(int32_t number, uint8_t format);

class EarlyNumbering {
 public:
  enum Level : uint8_t { kNumbered = 10, kBulleted = 11, kPaused = 12 };
  enum Automatic { kOutline, kLegal, kPlain };

  struct Number {
    std::u16string text;
    Chp chp;
    std::optional<int16_t> tab;  // a tab follows, to this stop
  };

  explicit EarlyNumbering(const Document& document) : document_(document) {}

  void SetSectionOutline(std::string_view outline) { outline_ = outline; }
  // Counts a paragraph. None when it has no number.
  std::optional<Number> Count(const Paragraph& paragraph, uint8_t level, const Chp& run);
  // A paragraph without a number: the next list begins anew.
  void EndList() { isListRunning_ = false; }
  // The text of an AUTONUM field. Only the first of a paragraph counts.
  std::u16string GetNextFieldNumber(Automatic kind, uint32_t heading, bool isFirst);

 private:
  struct Descriptor;
  using Counters = std::array<int32_t, kNumbered>;

  Descriptor GetOwnDescriptor(const Pap& pap) const;
  Descriptor GetSectionDescriptor(size_t level) const;
  // All levels up to this one, each between the texts of its heading or of the section, else before a dot.
  std::u16string GetLegalNumber(Counters& counters, size_t level, bool usesSection) const;

  const Document& document_;
  std::string_view outline_;
  Counters list_{}, headings_{};
  bool isListRunning_ = false, isOutlineRunning_ = false;
  uint8_t lastFormat_ = 0;
  uint32_t lastHeading_ = 0;
};

}  // namespace word
