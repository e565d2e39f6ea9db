// Writes formats as control words, and collects the fonts and colors to which these words refer by number.
#pragma once

#include <map>
#include <vector>

#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/rtf/writing/rtf_text_buffer.h"

namespace rtf {

// The width of a line of text in twips. Column widths, tabs and the margins of the page are adjusted to it.
constexpr int32_t kLineWidth = 8640;

struct PageSize {
  // Returns the usual paper size in the user's country.
  static PageSize OfPaper();
  int32_t GetSideMargin() const { return (width - kLineWidth) / 2; }
  int32_t GetTextHeight() const { return height - 2 * kTopMargin; }

  static constexpr int32_t kTopMargin = 1440;
  int32_t width, height;
};

class FormattingWriter {
 public:
  // These functions write only the attributes that are set in the mask.
  void WriteCharacterFormat(RtfTextBuffer& out, const tagTAVCHARA& format);
  void WriteStyleCharacterFormat(RtfTextBuffer& out, const tagTAVCHARA& format);
  void WriteParagraphFormat(RtfTextBuffer& out, const tagTAVPARA& format);
  // Writes nothing if a border has no width, or if shading isn't solid.
  void Border(RtfTextBuffer& out, std::string_view side, const tagTAVBORDER& border);
  void WriteShading(RtfTextBuffer& out, std::string_view word, const tagTAVSHADE& shading);

  // Returns the font for text that doesn't specify one. This is the font of `normalFormat`, or else a
  // standard font.
  size_t GetDefaultFont(const tagTAVCHARA& normalFormat);
  // Writes the tables of all fonts and colors that have been used.
  void WriteFontAndColorTables(RtfTextBuffer& out) const;

 private:
  size_t Font(const tagTAVCHARA& format);
  // Returns 0 for the automatic color.
  size_t FindOrAddColor(uint32_t color);
  size_t FindOrAddBackColor(const tagTAVCHARA& format);

  std::vector<tagTAVCHARA> fonts_;
  // The position of each font in the font table, by the font's name and character set. The character set is
  // 0, except for foreign scripts such as Greek.
  std::map<std::pair<std::string, uint8_t>, size_t> fontNumbers_;
  std::vector<uint32_t> colors_;
  std::map<uint32_t, size_t> colorNumbers_;
};

}  // namespace rtf
