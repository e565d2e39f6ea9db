/*
 * Works in two steps. DoLayoutDialog reads the current formats from a document window, pairs each
 * with a procedure that writes changes back, and hands them over in a tagLAYOUT. LayoutDialog
 * builds the pages from it and runs them as one property sheet.
 */
#include "reader/editing/format_dialogs/text_format_dialog.h"

#include "reader/editing/format_dialogs/selected_text_formatter.h"
#include "reader/editing/format_dialogs/sheets.enu.h"
#include "uikit/error/current_error.h"

namespace reader {

bool LayoutDialog(ZWND owner, uint32_t pages, LayoutPage startPage, const tagLAYOUT& layout) {
  // The pages are locals of this function, so they exist until Sheet_Run has returned. All four
  // are constructed, even those that `pages` leaves out.
  FontPage character(layout.character);
  ParagraphPage paragraph(layout.paragraph, layout.infobaseVersion);
  TabStopPage tabs(layout.tabs);
  CBorderDlg border(layout.border, BorderKind::kParagraph);
  const std::pair<LayoutPage, uikit::CZRPage*> all[] = {
      {kCharacterPage, &character}, {kParagraphPage, &paragraph}, {kTabsPage, &tabs}, {kBorderPage, &border}};
  desk::PropertySheet sheet{layout.caption};
  for (const auto& [bit, page] : all) {
    if (!(pages & bit)) continue;
    // The index counts only the pages added so far, not positions in `all`. If `pages` has just
    // the paragraph and tab bits and `startPage` is kTabsPage, the size is 1 here.
    if (bit == startPage) sheet.page = static_cast<int>(sheet.pages.size());
    sheet.pages.push_back(page->Page());
  }
  return desk::Sheet_Run(&sheet, owner) == desk::kIdOk;
}

bool DoLayoutDialog(ZWND owner, ZWND document, uint32_t pageMask, LayoutPage startPage, int32_t lengthUnit) {
  // If this is null, the paragraph page receives UINT32_MAX as the version.
  tagTAV* infobase = Document_GetInfobase(document);
  const tagTAVPARA format = GetFormat(document, Document_GetParaFormat);
  const tagPARAGRAPH paragraph{format, lengthUnit,
                               MakeApplyProc(document, Document_SetParaFormat, msg::kParagraph)};
  // Has to stay in scope until LayoutDialog returns, so that it spans everything the pages apply.
  const SingleUndoStep command(document);
  return LayoutDialog(
      owner, pageMask, startPage,
      {.caption = uikit::FormatResourceString(msg::kTextFormat),
       .infobaseVersion = infobase ? Tav_GetInfobaseVersion(infobase) : UINT32_MAX,
       .character = {GetFormat(document, Document_GetCharFormat), lengthUnit,
                     MakeApplyProc(document, Document_SetCharFormat, msg::kFont)},
       .paragraph = paragraph,
       .tabs = paragraph,
       .border = {GetBorder(format), lengthUnit,
                  MakeBorderApplyProc(document, Document_ChangeParaFormat, msg::kParagraph)}});
}

}  // namespace reader
