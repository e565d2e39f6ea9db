/*
 * Writes samples into a document window that is read-only between updates. Callers enclose their
 * changes in Preview_BeginUpdate and Preview_EndUpdate, and in between the Write functions insert
 * text at the caret, one piece after the other. Preview_ShowLine runs this whole sequence itself,
 * after measuring the text to find a zoom and a vertical position that suit the window. Nothing is
 * stored here between calls, because the document holds all the state.
 */
#include "reader/editing/format_preview/format_sample_window.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "controls/document_editing_api.h"
#include "platform/desk/font.h"
#include "platform/desk/window.h"
#include "reader/editing/format_preview/samples.enu.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

constexpr uint32_t kGray = 0x808080;
// An inch has 1440 twips, and 96 pixels at the standard resolution.
constexpr int32_t kTwipsPerPixel = 15;
constexpr uint32_t kCentered = 1;
// Also keeps the zoom above zero, since Preview_ShowLine divides by it.
constexpr int32_t kMinZoom = 10;

void ApplyInfobaseFont(tagTAV* infobase, tagTAVCHARA* format) {
  const tagTAVID normalLevel{};
  tagTAVSTYLE style{.size = sizeof style};
  tagTAVPARA paragraph{.size = sizeof paragraph};
  tagTAVCHARA normal{.size = sizeof normal};
  // If the level can't be read, the format stays as it is, and the line is displayed without a
  // specified font.
  if (Tav_ReadLevelA(infobase, &normalLevel, &style, &paragraph, &normal) != TAV_OK) return;
  std::memcpy(format->fontName, normal.fontName, sizeof normal.fontName);
  format->fontFamily = normal.fontFamily;
  format->charSet = normal.charSet;
  // The font bit is only set if the level specifies a font. Without it, GetLineSize ignores the
  // copied name.
  format->mask |= normal.mask & TAVCHAR_FONT;
}

// Returns the width and height in twips that are necessary to display the text on one line, including a
// little empty space.
ZSIZE GetLineSize(std::string_view text, const tagTAVCHARA& format) {
  // In twips, which is 12 points.
  constexpr int32_t kDefaultSize = 240;
  const auto isSpecified = [&](uint32_t member) { return (format.mask & member) != 0; };
  // At least 1, so that the height returned below can't be zero. Preview_ShowLine divides by it.
  const int32_t size = isSpecified(TAVCHAR_SIZE) ? std::max(format.fontSize, 1) : kDefaultSize;
  // The size is given in twips, so the measured width is in twips too.
  const desk::Font font({.face = isSpecified(TAVCHAR_FONT) ? format.fontName : "",
                         .size = static_cast<double>(size),
                         .bold = isSpecified(TAVCHAR_BOLD) && format.bold,
                         .italic = isSpecified(TAVCHAR_ITALIC) && format.italic});
  // Raised and lowered text both need additional height, so the sign doesn't matter.
  const int32_t offset = isSpecified(TAVCHAR_OFFSET) ? std::abs(format.offset) : 0;
  // At size 240, this adds 49 to the width and 48 to the height. The 1 makes up for the fraction
  // that the cast cuts off.
  return {static_cast<int32_t>(font.Width(text)) + size / 5 + 1, size + size / 5 + offset};
}

}  // namespace

void Preview_BeginUpdate(ZWND document, tagTAV* infobase) {
  // Stays off until Preview_EndUpdate, so each call needs its counterpart. Otherwise, the window
  // remains editable and isn't repainted.
  Document_SetUpdate(document, false);
  Document_SetReadOnly(document, false);
  Document_SetInfobase(document, infobase);
  Document_SetWallpaperBitmap(document, nullptr, 0, 0);
}

void Preview_EndUpdate(ZWND document, bool scrollToTop) {
  // Writing leaves the caret behind the text, and a long sample may have scrolled. Pass false to
  // keep the current position.
  if (scrollToTop) {
    Document_StartOfView(document, false);
    Document_VScroll(document, desk::SB_THUMBPOSITION, 0);
    Document_HScroll(document, desk::SB_THUMBPOSITION, 0);
  }
  Document_SetReadOnly(document, true);
  // Comes last, so that the intermediate steps aren't displayed.
  Document_SetUpdate(document, true);
}

void Preview_ShowZoom(ZWND document, ZWND label) {
  desk::Wnd_SetText(label, uikit::FormatResourceString(msg::kZoomPercent, {Document_GetZoom(document)}));
}

void Preview_WriteText(ZWND document, std::string_view text, const tagTAVCHARA* characterFormat,
                       const tagTAVPARA* paragraphFormat) {
  // The formats are set even if there is no text. Preview_BeginParagraph relies on this to reset
  // the format at the caret.
  if (paragraphFormat) Document_SetParaFormat(document, paragraphFormat);
  if (characterFormat) {
    tagTAVCHARA visible = *characterFormat;
    // Works on a copy, so the caller's format keeps its hidden attribute.
    visible.mask &= ~TAVCHAR_HIDDEN;
    Document_SetCharFormat(document, &visible);
  }
  if (!text.empty()) Document_InsertA(document, text.data(), static_cast<uint32_t>(text.size()));
}

void Preview_WriteGrayText(ZWND document, std::string_view text, const tagTAVCHARA* characterFormat,
                           const tagTAVPARA* paragraphFormat) {
  // Without a format, the mask starts empty, and the gray color is the only member that is set. A
  // color in the given format is replaced.
  tagTAVCHARA gray = characterFormat ? *characterFormat : tagTAVCHARA{.size = sizeof gray};
  gray.mask |= TAVCHAR_TEXTCOLOR;
  gray.textColor = kGray;
  Preview_WriteText(document, text, &gray, paragraphFormat);
}

void Preview_BeginParagraph(ZWND document) {
  Document_InsertBreak(document, DOCUMENT_BREAK_PARAGRAPH);
  // To remove formats from text, they have to be set to the inherited values. An empty document has exactly
  // these values.
  const ZWND empty = desk::Wnd_Create({.className = kDocumentClass, .style = 0, .parent = document});
  // The inherited values depend on the infobase, so the empty document must use the same one.
  Document_SetInfobase(empty, Document_GetInfobase(document));
  tagTAVCHARA character{.size = sizeof character};
  tagTAVPARA paragraph{.size = sizeof paragraph};
  Document_GetCharFormat(empty, &character);
  Document_GetParaFormat(empty, &paragraph);
  desk::Wnd_Destroy(empty);
  // Writes no text, only the formats that the next text at the caret will get.
  Preview_WriteText(document, {}, &character, &paragraph);
}

void Preview_ShowLine(ZWND document, std::string_view text, const tagTAVCHARA& format, tagTAV* infobase) {
  tagTAVCHARA character = format;
  if (infobase && !(format.mask & TAVCHAR_FONT)) ApplyInfobaseFont(infobase, &character);
  const ZSIZE line = GetLineSize(text, character), window = desk::Wnd_GetClientRect(document).Size();
  // Converted to twips to match the line size. The margin is subtracted for both sides.
  const int32_t width = (window.width - 2 * Document_GetMargin(document)) * kTwipsPerPixel,
                height = window.height * kTwipsPerPixel;
  // The tighter dimension decides. With 4200 by 900 twips available and a line of 6000 by 288, the
  // width allows 70 percent and the height 312, so the zoom is 70. Text is never enlarged beyond
  // 100.
  const int32_t percent =
      std::clamp(std::min(100 * width / line.width, 100 * height / line.height), kMinZoom, 100);
  // The spacing is zoomed as well, so the window height is first converted to unzoomed twips: 100
  // * 900 / 70 - 288 = 997, and half of it, 498, goes above the line. The result is negative if
  // the line is too high even at the minimum zoom, and no space is added then.
  const int32_t space = 100 * height / percent - line.height;
  const tagTAVPARA paragraph{.size = sizeof paragraph,
                             .mask = TAVPARA_ALIGNMENT | TAVPARA_SPACEBEFORE,
                             .alignment = kCentered,
                             .spaceBefore = std::max(space / 2, 0)};
  Preview_BeginUpdate(document);
  Document_SetZoom(document, percent);
  Preview_WriteText(document, text, &character, &paragraph);
  Preview_EndUpdate(document);
}

}  // namespace reader
