// Displays a sample of a format in a document window. In a dialog, this window is declared like this:
//
//   custom 229 class="Brixa Document" sunken nofocus height=4
#pragma once

#include <string_view>

#include "controls/document.h"

namespace reader {

// To write a new sample, first call `Preview_BeginUpdate`, which removes the old one. When the new sample is
// complete, call `Preview_EndUpdate`, which repaints the window. If `infobase` isn't null, the sample can use
// its styles.
void Preview_BeginUpdate(ZWND document, tagTAV* infobase = nullptr);
void Preview_EndUpdate(ZWND document, bool scrollToTop = true);
void Preview_ShowZoom(ZWND document, ZWND label);

// Writes text at the caret. Members that the formats don't specify keep the values that they have at the
// caret. Both formats can be null. The text is displayed even if its format is hidden.
void Preview_WriteText(ZWND document, std::string_view text, const tagTAVCHARA* characterFormat = nullptr,
                       const tagTAVPARA* paragraphFormat = nullptr);
// Writes gray text, which surrounds the actual sample.
void Preview_WriteGrayText(ZWND document, std::string_view text, const tagTAVCHARA* characterFormat = nullptr,
                           const tagTAVPARA* paragraphFormat = nullptr);
// Begins a paragraph without the formats of the previous one.
void Preview_BeginParagraph(ZWND document);

// Replaces the sample with one line in the middle of the window, at its true size if there is enough space.
// Don't call `Preview_BeginUpdate` for this. If the format has no font and `infobase` isn't null, the line
// uses the font of the infobase's normal level.
void Preview_ShowLine(ZWND document, std::string_view text, const tagTAVCHARA& format,
                      tagTAV* infobase = nullptr);

}  // namespace reader
