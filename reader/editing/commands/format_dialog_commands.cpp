#include "reader/editing/commands/format_dialog_commands.h"

#include "controls/document_editing_api.h"
#include "reader/editing/format_dialogs/sheets.enu.h"
#include "reader/editing/format_dialogs/text_and_table_format_dialogs.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.h"
#include "reader/shell/main_window_api.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

bool OpenLayoutSheet(LayoutPage page) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsEditing);
  if (!view) return true;
  const ZWND document = view->activeDocument;
  if (DoLayoutDialog(Frame_GetWindow(), document, kAllLayoutPages, page, view->preferences.units))
    OnTextEdited(document);
  return true;
}

bool OpenTableSheet(TablePage page) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsEditing);
  if (!view || !Document_IsSelWithinTable(view->activeDocument)) return true;
  const ZWND document = view->activeDocument;
  if (DoTableDialog(Frame_GetWindow(), document, page, view->preferences.units)) OnTextEdited(document);
  return true;
}

}  // namespace

EXECUTE_PROC(Doc_DoCharacter) {
  return OpenLayoutSheet(kCharacterPage);
}
EXECUTE_PROC(Doc_DoParagraph) {
  return OpenLayoutSheet(kParagraphPage);
}
EXECUTE_PROC(Doc_DoTabs) {
  return OpenLayoutSheet(kTabsPage);
}
EXECUTE_PROC(Doc_DoBorder) {
  return OpenLayoutSheet(kBorderPage);
}

EXECUTE_PROC(Doc_DoStyle) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsEditing);
  if (!view) return true;
  const ZWND document = view->activeDocument;
  uint32_t kinds = kCharStyleKind | kParaStyleKind | kLinkStyleKind;
  if (TavView_GetActive(kNeedsEditingRecords)) kinds |= kLevelKind;
  if (StyleDialog(Frame_GetWindow(), view->infobase.get(), GetInfobaseFont(*view), document,
                  view->preferences.units, kinds))
    OnTextEdited(document);
  return true;
}

EXECUTE_PROC(Doc_DoTextProperties) {
  if (const tagTAVVIEW* view = TavView_GetActive(kNeedsDocumentFocus))
    TextPropertiesDialog(Frame_GetWindow(), view->infobase.get(), view->activeDocument);
  return true;
}

EXECUTE_PROC(Doc_DoObjectProperties) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsEditing);
  return !view || ObjectLayoutDialog(Frame_GetWindow(), view->activeDocument, view->preferences.units) ||
         uikit::Brevio_Fail(msg::kNoObjectSelected);
}
UPDATE_PROC(Doc_DoObjectPropertiesUI) {
  const ZWND document = FindActiveDocument(kNeedsEditing);
  return document && Document_IsSelObject(document);
}

EXECUTE_PROC(Doc_DoInsertTable) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsEditing);
  if (!view) return true;
  const ZWND document = view->activeDocument;
  tagTABLEINSERT table{.unit = view->preferences.units};
  if (!TableInsertDialog(Frame_GetWindow(), &table)) return true;
  return EditDocument(document, Document_InsertFormattedTable, table.columns, table.rows, &table.format);
}
UPDATE_PROC(Doc_DoInsertTableUI) {
  const ZWND document = FindActiveDocument(kNeedsEditing);
  return document && !Document_IsSelWithinTable(document);
}

EXECUTE_PROC(Doc_DoTableFormat) {
  return OpenTableSheet(TablePage::kTable);
}
EXECUTE_PROC(Doc_DoCellFormat) {
  return OpenTableSheet(TablePage::kCell);
}
EXECUTE_PROC(Doc_DoTableBorder) {
  return OpenTableSheet(TablePage::kTableBorder);
}
EXECUTE_PROC(Doc_DoCellBorder) {
  return OpenTableSheet(TablePage::kCellBorder);
}

}  // namespace reader
