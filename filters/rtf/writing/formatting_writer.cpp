#include "filters/rtf/writing/formatting_writer.h"

#include <algorithm>
#include <cstring>

#include "platform/default_paper_size.h"

namespace rtf {
namespace {

constexpr int32_t kTwipsPerHalfPoint = 10, kSingleLine = 240, kSolid = 1;
constexpr int32_t kTabInMiddle = 32766, kTabAtRightEdge = 32767;
constexpr uint32_t kRgb = 0xFFFFFF;

struct Switch {
  uint32_t bit;
  uint8_t tagTAVCHARA::*member;
  std::string_view word;
};
constexpr Switch kSwitches[] = {
    {TAVCHAR_BOLD, &tagTAVCHARA::bold, "b"},
    {TAVCHAR_ITALIC, &tagTAVCHARA::italic, "i"},
    {TAVCHAR_UNDERLINE, &tagTAVCHARA::underline, "ul"},
    {TAVCHAR_STRIKEOUT, &tagTAVCHARA::strikeout, "strike"},
    {TAVCHAR_HIDDEN, &tagTAVCHARA::hidden, "v"},
    {TAVCHAR_OUTLINE, &tagTAVCHARA::outline, "outl"},
    {TAVCHAR_SHADOW, &tagTAVCHARA::shadow, "shad"},
};

template <typename T>
struct Member {
  uint32_t bit;
  T tagTAVPARA::*member;
  std::string_view word;
};
constexpr Member<int32_t> kMeasures[] = {
    {TAVPARA_SPACEBEFORE, &tagTAVPARA::spaceBefore, "sb"},
    {TAVPARA_SPACEAFTER, &tagTAVPARA::spaceAfter, "sa"},
    {TAVPARA_LEFTINDENT, &tagTAVPARA::leftIndent, "li"},
    {TAVPARA_RIGHTINDENT, &tagTAVPARA::rightIndent, "ri"},
    {TAVPARA_FIRSTINDENT, &tagTAVPARA::firstIndent, "fi"},
};
constexpr Member<tagTAVBORDER> kBorders[] = {
    {TAVPARA_LEFTBORDER, &tagTAVPARA::leftBorder, "brdrl"},
    {TAVPARA_TOPBORDER, &tagTAVPARA::topBorder, "brdrt"},
    {TAVPARA_RIGHTBORDER, &tagTAVPARA::rightBorder, "brdrr"},
    {TAVPARA_BOTTOMBORDER, &tagTAVPARA::bottomBorder, "brdrb"},
};

std::string_view GetFace(const tagTAVCHARA& format) {
  return {format.fontName, strnlen(format.fontName, sizeof format.fontName)};
}

void WriteOffset(RtfTextBuffer& out, int64_t twips) {
  if (twips == 0) {
    out.Word("nosupersub");
  } else {
    out.Word(twips < 0 ? "up" : "dn", std::abs(twips) / kTwipsPerHalfPoint);
  }
}

void WriteLineSpacing(RtfTextBuffer& out, const tagTAVPARA& format) {
  const bool hasHeight = format.mask & TAVPARA_LINEHEIGHT && format.lineHeight != 0;
  int64_t height = hasHeight ? format.lineHeight : kSingleLine;
  if (format.mask & TAVPARA_LINESPACING)
    height = height * (format.lineSpacing & 0xFF) + height * (format.lineSpacing >> 8 & 0xFF) / 256;
  out.Word("sl", height).Word("slmult", !hasHeight);
}

void WriteTab(RtfTextBuffer& out, const tagTAVTAB& tab) {
  constexpr const char* kKinds[] = {nullptr, "tqc", "tqr", "tqdec"};
  constexpr const char* kLeaders[] = {nullptr, "tldot", "tldot", "tlhyph", "tlul", "tlul", "tlul", "tlul"};
  for (const char* word : {kKinds[tab.kind & 3], kLeaders[tab.kind >> 4 & 7]})
    if (word) out.Word(word);
  out.Word("tx", tab.position == kTabInMiddle      ? kLineWidth / 2
                 : tab.position == kTabAtRightEdge ? kLineWidth
                                                   : tab.position);
}

void WriteFont(RtfTextBuffer& out, size_t number, const tagTAVCHARA& font) {
  constexpr std::string_view kFamilies[] = {"fnil", "froman", "fswiss", "fmodern", "fscript", "fdecor"};
  // The numbers of the character sets ANSI, OEM and symbols: first in an infobase, then in RTF. All other
  // character sets have the same number in both.
  constexpr std::pair<uint8_t, uint8_t> kCharacterSets[] = {{1, 0}, {2, 255}, {3, 2}};
  out.Open().Word("f", number).Word(kFamilies[font.fontFamily < std::size(kFamilies) ? font.fontFamily : 0]);
  for (const auto& [ours, theirs] : kCharacterSets)
    if (font.charSet == ours) out.Word("fcharset", theirs);
  if (font.charSet > kCharacterSets[2].first) out.Word("fcharset", font.charSet);
  out.Name(GetFace(font)).EndEntry().Close();
}

}  // namespace

PageSize PageSize::OfPaper() {
  return platform::IsLetterUsual() ? PageSize{12240, 15840} : PageSize{11906, 16838};
}

void FormattingWriter::WriteCharacterFormat(RtfTextBuffer& out, const tagTAVCHARA& format) {
  for (const auto& [bit, member, word] : kSwitches)
    if (format.mask & bit) {
      if (format.*member)
        out.Word(word);
      else
        out.Word(word, 0);
    }
  if (format.mask & TAVCHAR_ATTRIBUTE6) out.Word("expnd", 0).Word("expndtw", 0);
  if (format.mask & TAVCHAR_FONT) out.Word("f", Font(format));
  if (format.mask & TAVCHAR_SIZE) out.Word("fs", format.fontSize / kTwipsPerHalfPoint);
  if (format.mask & TAVCHAR_TEXTCOLOR) out.Word("cf", FindOrAddColor(format.textColor));
  if (const size_t color = FindOrAddBackColor(format)) out.Word("cb", color).Word("chcbpat", color);
  if (format.mask & TAVCHAR_OFFSET) WriteOffset(out, format.offset);
}

// If characters and their style both have shading, LibreOffice doesn't display it. Therefore, the shading of
// styles is written only as "cb", but not as "chcbpat".
void FormattingWriter::WriteStyleCharacterFormat(RtfTextBuffer& out, const tagTAVCHARA& format) {
  tagTAVCHARA unshaded = format;
  unshaded.mask &= ~TAVCHAR_BACKCOLOR;
  WriteCharacterFormat(out, unshaded);
  if (const size_t color = FindOrAddBackColor(format)) out.Word("cb", color);
}

void FormattingWriter::WriteParagraphFormat(RtfTextBuffer& out, const tagTAVPARA& format) {
  constexpr std::string_view kAlignments[] = {"ql", "qc", "qr", "qj"};
  if (format.mask & TAVPARA_ALIGNMENT && format.alignment < std::size(kAlignments))
    out.Word(kAlignments[format.alignment]);
  if (format.mask & (TAVPARA_LINEHEIGHT | TAVPARA_LINESPACING)) WriteLineSpacing(out, format);
  // A border without a line can still have a distance to the text, as between paragraphs in the same box. In
  // RTF, this must be written as space before or after the paragraph.
  const auto getSpace = [&](uint32_t bit, const tagTAVBORDER& border) {
    return format.mask & bit && border.width <= 0 ? int64_t{border.space} : 0;
  };
  for (const auto& [bit, member, word] : kMeasures) {
    const int64_t more = bit == TAVPARA_SPACEBEFORE  ? getSpace(TAVPARA_TOPBORDER, format.topBorder)
                         : bit == TAVPARA_SPACEAFTER ? getSpace(TAVPARA_BOTTOMBORDER, format.bottomBorder)
                                                     : 0;
    if (format.mask & bit || more) out.Word(word, more + (format.mask & bit ? format.*member : 0));
  }
  if (format.mask & TAVPARA_TABS) {
    for (size_t i = 0; i < std::min<size_t>(format.tabCount, TAVPARA_MAX_TABS); ++i)
      WriteTab(out, format.tabs[i]);
  }
  for (const auto& [bit, member, word] : kBorders)
    if (format.mask & bit) Border(out, word, format.*member);
  // The border between paragraphs. Without it, a single box would surround consecutive paragraphs with the
  // same borders.
  if (format.mask & TAVPARA_TOPBORDER && format.topBorder.width > 0)
    Border(out, "brdrbtw", format.topBorder);
  else if (format.mask & TAVPARA_BOTTOMBORDER)
    Border(out, "brdrbtw", format.bottomBorder);
  if (format.mask & TAVPARA_SHADE) WriteShading(out, "cbpat", format.shade);
  if (format.mask & TAVPARA_FLAG1 && format.flag1) out.Word("keep");
  if (format.mask & TAVPARA_FLAG2 && format.flag2) out.Word("keepn");
}

void FormattingWriter::Border(RtfTextBuffer& out, std::string_view side, const tagTAVBORDER& border) {
  if (border.width <= 0) return;
  out.Word(side).Word("brdrs").Word("brdrw", border.width).Word("brsp", border.space);
  out.Word("brdrcf", FindOrAddColor(border.color));
}

void FormattingWriter::WriteShading(RtfTextBuffer& out, std::string_view word, const tagTAVSHADE& shading) {
  if (shading.pattern == kSolid) out.Word(word, FindOrAddColor(shading.color));
}

size_t FormattingWriter::GetDefaultFont(const tagTAVCHARA& normalFormat) {
  if (normalFormat.mask & TAVCHAR_FONT) return Font(normalFormat);
  if (fonts_.empty()) return 0;
  // Adds a standard font. Otherwise, all text without a font would use the first font in the table, which may
  // be a symbol font.
  flt::CFltChar standard;
  standard.setDefault();
  return Font(standard);
}

void FormattingWriter::WriteFontAndColorTables(RtfTextBuffer& out) const {
  out.EndLine().Open().Word("fonttbl");
  for (size_t i = 0; i < fonts_.size(); ++i) WriteFont(out, i, fonts_[i]);
  out.Close().EndLine().Open().Word("colortbl").EndEntry();
  for (const uint32_t color : colors_)
    out.Word("red", color & 0xFF).Word("green", color >> 8 & 0xFF).Word("blue", color >> 16).EndEntry();
  out.Close();
}

size_t FormattingWriter::Font(const tagTAVCHARA& format) {
  const uint8_t foreignSet = flt::FltForeignCodePage(format.charSet) ? format.charSet : 0;
  const auto [entry, isNew] =
      fontNumbers_.try_emplace({std::string(GetFace(format)), foreignSet}, fonts_.size());
  if (isNew) fonts_.push_back(format);
  return entry->second;
}

size_t FormattingWriter::FindOrAddBackColor(const tagTAVCHARA& format) {
  return format.mask & TAVCHAR_BACKCOLOR ? FindOrAddColor(format.backColor) : 0;
}

size_t FormattingWriter::FindOrAddColor(uint32_t color) {
  if (color & TAVCOLOR_SPECIAL) return 0;
  const auto [entry, isNew] = colorNumbers_.try_emplace(color & kRgb, colors_.size() + 1);
  if (isNew) colors_.push_back(color & kRgb);
  return entry->second;
}

}  // namespace rtf
