// Formats as control words, and the tables of the fonts and colours that those name by number.
#pragma once

#include <map>
#include <vector>

#include "filters/kit/formats.h"
#include "filters/rtf/writing/section.h"

namespace rtf {

// The line that widths and tabs are fitted to, in twips.
constexpr int32_t kLineWidth = 8640;

class FormatWriter {
 public:
  // Each writes the members that the mask names.
  void WriteCharacterFormat(Section& out, const tagTAVCHARA& format);
  void WriteStyleCharacterFormat(Section& out, const tagTAVCHARA& format);
  void WriteParagraphFormat(Section& out, const tagTAVPARA& format);
  // Nothing for a border without width, or for shading that is not solid.
  void Border(Section& out, std::string_view side, const tagTAVBORDER& border);
  void WriteShading(Section& out, std::string_view word, const tagTAVSHADE& shading);

  // The font of text that names none: that of this format, if it has one.
  size_t GetDefaultFont(const tagTAVCHARA& normal);
  // Of all that has been written.
  void WriteTables(Section& out) const;

 private:
  size_t Font(const tagTAVCHARA& format);
  // 0 is the automatic colour.
  size_t FindOrAddColor(uint32_t color);
  size_t FindOrAddBackColor(const tagTAVCHARA& format);

  std::vector<tagTAVCHARA> fonts_;
  std::map<std::pair<std::string, uint8_t>, size_t> fontNumbers_;  // by face and foreign character set
  std::vector<uint32_t> colors_;
  std::map<uint32_t, size_t> colorNumbers_;
};

}  // namespace rtf
