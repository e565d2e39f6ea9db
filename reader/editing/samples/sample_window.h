// A document window in a dialog that shows how a format looks:
//
//   custom 229 class="Brixa Document" sunken nofocus height=4
#pragma once

#include <string_view>

#include "controls/document.h"

namespace reader {

// Between these two it starts empty, can be changed and keeps its picture. An infobase lends it its styles.
void Preview_BeginUpdate(ZWND document, tagTAV* infobase = nullptr);
void Preview_EndUpdate(ZWND document, bool scrollToTop = true);
void Preview_ShowZoom(ZWND document, ZWND label);

// Both write at the caret, in the members that the formats give; either may be null. Hidden text shows.
void Preview_Write(ZWND document, std::string_view text, const tagTAVCHARA* character = nullptr,
                   const tagTAVPARA* paragraph = nullptr);
// In grey, for what only surrounds the sample.
void Preview_WriteGray(ZWND document, std::string_view text, const tagTAVCHARA* character = nullptr,
                       const tagTAVPARA* paragraph = nullptr);
// Begins a paragraph that has nothing of the former one's formats.
void Preview_NewParagraph(ZWND document);

// A whole update: one line in the middle of the window, at its true size where that fits. A format without a
// font gets that of the infobase's normal level, when there is an infobase.
void Preview_ShowLine(ZWND document, std::string_view text, const tagTAVCHARA& format,
                      tagTAV* infobase = nullptr);

}  // namespace reader
