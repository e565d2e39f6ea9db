// The ruler above the text: it shows the formats at the caret, and changes them.
#include "controls/ruler.h"

#include "controls/document_editing.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/window.h"
#include "reader/view/window/view_window.h"
#include "uikit/error/current_error.h"

namespace reader {

ZWND TavView_CreateRuler(const tagTAVVIEW* view) {
  const ZWND ruler = desk::Wnd_Create({.class_name = kRulerClass, .style = 0, .parent = view->window});
  Ruler_SetBuddyWnd(ruler, view->document);
  Ruler_SetUnits(ruler, view->preferences.units);
  Ruler_SetZoom(ruler, Document_GetZoom(view->document));
  Ruler_SetReadOnly(ruler, !view->writeable);
  Ruler_HScroll(ruler, Document_GetHOrigin(view->document));
  return ruler;
}

void TavView_UpdateRuler(const tagTAVVIEW* view) {
  const ZWND ruler = view->ruler, document = view->document;
  if (!ruler || Ruler_IsTracking(ruler)) return;
  tagTAVPARA paragraph;
  TAV_INIT(paragraph);
  Document_GetParaFormat(document, &paragraph);
  Ruler_SetParaFormat(ruler, &paragraph);
  Ruler_SetTableCol(ruler, Document_GetCaretCol(document));
  Ruler_SetTableCols(ruler, Document_GetTableCols(document));
  Ruler_SetHeaderCols(ruler, Document_GetTableHeaderCols(document));
  int32_t merged[TAVTABLE_MAX_COLUMNS] = {};
  Ruler_SetTableMergedCols(ruler, merged, Document_GetTableMergedCols(document, merged, std::size(merged)));
  tagTAVTABLE table;
  TAV_INIT(table);
  if (Document_GetTableFormat(document, &table)) Ruler_SetTableFormat(ruler, &table);
}

}  // namespace reader
