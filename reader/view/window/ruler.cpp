// The ruler above the text. It shows the paragraph and table formats at the caret, and changes them.
#include "controls/ruler.h"

#include "controls/document_editing_api.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/window.h"
#include "reader/view/keyboard_input_routing.h"
#include "reader/view/window/view_window.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

template <class Format>
void ApplyFormatFromRuler(const tagTAVVIEW* view, auto getFromRuler, auto setInDocument) {
  Format format;
  TAV_INIT(format);
  getFromRuler(view->ruler, &format);
  OnTextEdited(view->document);
  if (ControlSucceeded(setInDocument(view->document, &format))) return;
  TavView_UpdateRuler(view);
  uikit::Brevio_ErrorMessageBox(view->window, desk::kIconWarning);
}

int32_t RulerEventProc(void* user, uint32_t code) {
  const tagTAVVIEW* view = TavView_GetViewData(static_cast<ZWND>(user));
  if (!view) return 0;
  switch (code) {
    case RULER_EVENT_PARAFORMAT:
      ApplyFormatFromRuler<tagTAVPARA>(view, Ruler_GetParaFormat, Document_SetParaFormat);
      break;
    case RULER_EVENT_TABLEFORMAT:
      ApplyFormatFromRuler<tagTAVTABLE>(view, Ruler_GetTableFormat, Document_SetTableFormat);
      break;
  }
  return 1;
}

}  // namespace

ZWND TavView_CreateRuler(const tagTAVVIEW* view) {
  const ZWND ruler = desk::Wnd_Create({.className = kRulerClass, .style = 0, .parent = view->window});
  Ruler_SetBuddyWnd(ruler, view->document);
  Ruler_SetUnits(ruler, view->preferences.units);
  Ruler_SetZoom(ruler, Document_GetZoom(view->document));
  Ruler_SetMostTextWidth(ruler, kMaxTextWidth);
  Ruler_SetEventHandler(ruler, RulerEventProc, view->window);
  Ruler_SetReadOnly(ruler, view->editing != EditingState::kAllowed);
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
  // The document reports for each column whether it is merged with the next one. The ruler needs to know
  // whether it is merged with the previous one, so the values are shifted by one column.
  int32_t merged[1 + TAVTABLE_MAX_COLUMNS] = {};
  Ruler_SetTableMergedCols(ruler, merged,
                           Document_GetTableMergedCols(document, merged + 1, TAVTABLE_MAX_COLUMNS));
  tagTAVTABLE table;
  TAV_INIT(table);
  if (Document_GetTableFormat(document, &table)) Ruler_SetTableFormat(ruler, &table);
}

}  // namespace reader
