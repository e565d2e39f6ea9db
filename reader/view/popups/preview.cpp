/*
 * Readies a document for new preview content by allowing edits, halting updates and detaching its
 * infobase, then locks it again, resumes updates and redraws; a separate helper writes its zoom
 * into a label.
 */
#include "platform/desk/window.h"
#include "reader/view/navigation.h"
#include "uikit/error/current_error.h"

namespace reader {

void Preview_BeginUpdate(ZWND document) {
  Document_SetUpdate(document, false);
  Document_SetReadOnly(document, false);
  Document_SetInfobase(document, nullptr);
}

void Preview_EndUpdate(ZWND document, bool scrollToTop) {
  if (scrollToTop) Document_VScroll(document, desk::SB_THUMBPOSITION, 0);
  Document_SetReadOnly(document, true);
  Document_SetUpdate(document, true);
  Document_Update(document);
}

void Preview_ShowZoom(ZWND document, ZWND label) {
  desk::Wnd_SetText(label, uikit::FormatString(10443, {Document_GetZoom(document)}));
}

}  // namespace reader
