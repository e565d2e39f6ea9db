// The commands that act on the text. Menus, toolbars, keyboard shortcuts and command links store the names of
// these commands. For a new command, add a row here, a line with its ID, caption and description to
// commands.enu.txt and commands.deu.txt, and an item to reader/shell/resources/frame.forms.
#include "reader/editing/commands/annotation_commands.h"
#include "reader/editing/commands/clipboard_commands.h"
#include "reader/editing/commands/commands.enu.h"
#include "reader/editing/commands/document_view_option_commands.h"
#include "reader/editing/commands/format_commands.h"
#include "reader/editing/commands/format_dialog_commands.h"
#include "reader/editing/commands/link_commands.h"
#include "reader/editing/commands/proofing_commands.h"
#include "reader/editing/commands/table_commands.h"
#include "reader/editing/commands/toolbar_commands.h"
#include "reader/shell/command_ids.h"
#include "reader/shell/resources/commands.enu.h"
#include "reader/view/editing_command_table.h"
#include "reader/view/link_navigation.h"
#include "reader/view/toolbar/toolbar_controls.h"

namespace reader {
namespace {

using namespace msg;

// Flags for the rows below, combined with `|` where both apply. Every row with empty braces for
// its picture has kNoBar, so give a command a picture before you allow it on a toolbar. The four
// rows with CMDFLAG_TOOLBAR_ONLY are controls, and they also need CMDKIND_CONTROL and
// TavView_ToolBarProc. Some update procedures serve several rows: Doc_DoLayoutUI enables six
// commands, from Font to Field, and Doc_DoInsertRowsUI enables five table commands, including
// Split Cells. A change to one of them affects all of its rows.
constexpr uint32_t kNoBar = CMDFLAG_NO_TOOLBAR, kChanges = CMDFLAG_CHANGES;

// clang-format off
const uikit::CommandRow kCommands[] = {
    {"Ruler", kCmdRuler, kCategoryDocument, Doc_DoViewRuler, Doc_DoViewRulerUI,
     {kMainStrip, 22, "tool-measure"}},
    {"All Records", kCmdAllRecords, kCategoryDocument, Doc_DoViewAllRecords, Doc_DoViewAllRecordsUI,
     {kSecondStrip, 15, "view-list-text"}},
    {"Records with Hits", kCmdRecordsWithHits, kCategoryDocument, Doc_DoViewRecordsWithHits,
     Doc_DoViewRecordsWithHitsUI, {kMainStrip, 19, "view-list-text", "edit-find"}},
    {"Tag Records", kCmdTagRecords, kCategoryDocument, Doc_DoViewTaggedRecords, Doc_DoViewTaggedRecordsUI,
     {kMainStrip, 85, "view-list-text", "tag"}},
    {"Partitions with Hits", kCmdPartitionsWithHits, kCategoryDocument, Doc_DoViewPartitionsWithHits,
     Doc_DoViewPartitionsWithHitsUI, {kSecondStrip, 16, "view-pages-overview", "edit-find"}},
    {"Reconciled Records", kCmdReconciledRecords, kCategoryDocument, Doc_DoViewReconciledRecords,
     Doc_DoViewReconciledRecordsUI, {kSecondStrip, 45, "view-list-text", "vcs-merge"}},
    {"Checked Branches", kCmdCheckedBranches, kCategoryDocument, Doc_DoViewCheckedBranches,
     Doc_DoViewCheckedBranchesUI, {kSecondStrip, 44, "view-list-text", "checkmark"}},
    {"Record Break", kCmdRecordBreak, kCategoryInsert, Doc_DoRecordBreak, Doc_DoRecordBreakUI,
     {kSecondStrip, 18, "insert-horizontal-rule"}, kNoBar | kChanges},
    {"Paragraph Break", kCmdParagraphBreak, kCategoryInsert, Doc_DoParagraphBreak, Doc_DoBreakUI,
     {kMainStrip, 103, "=\xB6"}, kNoBar | kChanges},
    {"Line Break", kCmdLineBreak, kCategoryInsert, Doc_DoLineBreak, Doc_DoBreakUI,
     {kMainStrip, 101, "text-wrap"}, kNoBar | kChanges},
    {"Page Break", kCmdPageBreak, kCategoryInsert, Doc_DoPageBreak, Doc_DoRecordBreakUI,
     {kSecondStrip, 17, "insert-page-break"}, kNoBar | kChanges},
    {"Spelling", kCmdSpelling, kCategoryTools, Doc_DoSpellCheck, ViewUI<kNeedsEditing>,
     {kSecondStrip, 19, "tools-check-spelling"}, kChanges},
    {"Note", kCmdNote, kCategoryTools, Doc_DoNote, Doc_DoNoteUI, {kMainStrip, 13, "note"}},
    {"Remove Note", kCmdRemoveNote, kCategoryTools, Doc_DoRemoveNote, Doc_DoRemoveNoteUI,
     {kMainStrip, 97, "note", "list-remove"}, kChanges},
    {"Jump Destination", kCmdJumpDestination, kCategoryLinks, Doc_DoJumpDest, Doc_DoJumpDestUI,
     {kMainStrip, 63, "flag"}, kChanges},
    {"Jump Link", kCmdJumpLink, kCategoryLinks, Doc_DoJumpLink, Doc_DoJumpLinkUI,
     {kMainStrip, 67, "insert-link"}, kChanges},
    {"Popup Link", kCmdPopupLink, kCategoryLinks, Doc_DoPopupLink, Doc_DoPopupLinkUI,
     {kMainStrip, 70, "dialog-messages"}, kChanges},
    {"Named Popup Link", kCmdNamedPopupLink, kCategoryLinks, Doc_DoNamedPopupLink, Doc_DoNamedPopupLinkUI,
     {kMainStrip, 102, "dialog-messages", "=a"}, kChanges},
    {"End Note Link", kCmdEndNoteLink, kCategoryLinks, Doc_DoEndNoteLink, Doc_DoEndNoteLinkUI,
     {kMainStrip, 99, "insert-endnote"}, kChanges},
    {"Query Link", kCmdQueryLink, kCategoryLinks, Doc_DoQueryLink, Doc_DoQueryLinkUI,
     {kMainStrip, 66, "view-filter", "insert-link"}, kChanges},
    {"Data Link", kCmdDataLink, kCategoryLinks, Doc_DoDataLink, Doc_DoDataLinkUI,
     {kSecondStrip, 13, "mail-attachment"}, kChanges},
    {"Object Link", kCmdObjectLink, kCategoryLinks, Doc_DoObjectLink, Doc_DoObjectLinkUI,
     {kMainStrip, 46, "viewimage", "insert-link"}, kChanges},
    {"Program Link", kCmdProgramLink, kCategoryLinks, Doc_DoProgramLink, Doc_DoProgramLinkUI,
     {kMainStrip, 82, "system-run"}, kChanges},
    {"Command Link", kCmdCommandLink, kCategoryLinks, Doc_DoCommandLink, Doc_DoCommandLinkUI,
     {kSecondStrip, 43, "dialog-scripts"}, kChanges},
    {"Web Link", kCmdWebLink, kCategoryLinks, Doc_DoWebLink, Doc_DoWebLinkUI,
     {kSecondStrip, 42, "globe"}, kChanges},
    {"Remove Link", kCmdRemoveLink, kCategoryLinks, Doc_DoRemoveLink, Doc_DoRemoveLinkUI,
     {kMainStrip, 65, "remove-link"}, kChanges},
    {"Cut", kCmdCut, kCategoryEdit, Doc_DoCut, Doc_DoCutUI, {kMainStrip, 27, "edit-cut"}, kChanges},
    {"Copy", kCmdCopy, kCategoryEdit, Doc_DoCopy, Doc_DoCopyUI, {kMainStrip, 28, "edit-copy"}},
    {"Paste", kCmdPaste, kCategoryEdit, Doc_DoPaste, Doc_DoPasteUI, {kMainStrip, 29, "edit-paste"}, kChanges},
    {"Paste Special", kCmdPasteSpecial, kCategoryEdit, Doc_DoPasteSpecial, Doc_DoPasteUI, {},
     kNoBar | kChanges},
    {"Object Verbs", kCmdObjectVerbs, kCategoryEdit, nullptr, nullptr, {}, kNoBar},
    {"Object", kCmdObject, kCategoryInsert, Doc_DoInsertObject, Doc_DoInsertObjectUI,
     {kMainStrip, 100, "shapes"}, kChanges},
    {"Links", kCmdLinks, kCategoryEdit, nullptr, Doc_DoEditLinksUI, {kMainStrip, 98, "edit-link"}},
    {"Undo", kCmdUndo, kCategoryEdit, Doc_DoUndo, Doc_DoUndoUI, {kSecondStrip, 46, "edit-undo"}, kChanges},
    {"Replace", kCmdReplace, kCategoryEdit, Doc_DoReplace, ViewUI<kNeedsEditing>,
     {kMainStrip, 77, "edit-find-replace"}, kChanges},
    {"Tag", kCmdTag, kCategoryEdit, Doc_DoTagRecord, Doc_DoTagRecordUI, {kMainStrip, 49, "tag"}},
    {"Clear All Tags", kCmdClearAllTags, kCategoryEdit, Doc_DoClearAllTags, Doc_DoClearAllTagsUI,
     {kMainStrip, 50, "tag-delete"}},
    {"Codes", kCmdCodes, kCategoryDocument, Doc_DoViewCodes, Doc_DoViewCodesUI,
     {kMainStrip, 32, "format-text-code"}},
    {"View Hidden", kCmdViewHidden, kCategoryDocument, Doc_DoViewHidden, Doc_DoViewHiddenUI,
     {kMainStrip, 58, "view-visible"}},
    {"Font", kCmdFont, kCategoryFormat, Doc_DoCharacter, Doc_DoLayoutUI, {}, kNoBar | kChanges},
    {"Paragraph", kCmdParagraph, kCategoryFormat, Doc_DoParagraph, Doc_DoLayoutUI, {}, kNoBar | kChanges},
    {"Tabs", kCmdTabs, kCategoryFormat, Doc_DoTabs, Doc_DoLayoutUI, {}, kNoBar | kChanges},
    {"Border", kCmdBorder, kCategoryFormat, Doc_DoBorder, Doc_DoLayoutUI, {}, kNoBar | kChanges},
    {"Style", kCmdStyle, kCategoryFormat, Doc_DoStyle, Doc_DoLayoutUI,
     {kMainStrip, 36, "draw-text"}, kChanges},
    {"Field", kCmdField, kCategoryTools, Doc_DoField, Doc_DoLayoutUI,
     {kMainStrip, 83, "text-field"}, kChanges},
    {"Remove Field", kCmdRemoveField, kCategoryTools, Doc_DoRemoveField, Doc_DoRemoveFieldUI,
     {kMainStrip, 84, "text-field", "list-remove"}, kChanges},
    {"Set Heading", kCmdSetHeading, kCategoryFormat, Doc_DoSetHeading, Doc_DoSetHeadingUI,
     {kMainStrip, 96, "view-table-of-contents-ltr"}, kChanges},
    {"Object Properties", kCmdObjectProperties, kCategoryFormat, Doc_DoObjectProperties,
     Doc_DoObjectPropertiesUI, {}, kNoBar | kChanges},
    {"Style Control", kCmdStyleControl, kCategoryFormat, Doc_DoStyleList, Doc_DoStyleListUI,
     {kSecondStrip, 38, "draw-text", "arrow-down"}, CMDFLAG_TOOLBAR_ONLY | kChanges, CMDKIND_CONTROL,
     TavView_ToolBarProc},
    {"Highlighter Control", kCmdHighlighterControl, kCategoryFormat, Doc_DoHighlighterList,
     Doc_DoHighlighterListUI, {kSecondStrip, 14, "draw-highlight", "arrow-down"}, CMDFLAG_TOOLBAR_ONLY,
     CMDKIND_CONTROL, TavView_ToolBarProc},
    {"Font Control", kCmdFontControl, kCategoryFormat, Doc_DoFont, Doc_DoFontUI, {kSecondStrip, 20, "font"},
     CMDFLAG_TOOLBAR_ONLY | kChanges, CMDKIND_CONTROL, TavView_ToolBarProc},
    {"Font Size Control", kCmdFontSizeControl, kCategoryFormat, Doc_DoFontSize, Doc_DoFontSizeUI,
     {kSecondStrip, 22, "format-font-size-more"}, CMDFLAG_TOOLBAR_ONLY | kChanges, CMDKIND_CONTROL,
     TavView_ToolBarProc},
    {"Bold", kCmdBold, kCategoryFormat, Doc_DoBold, Doc_DoBoldUI,
     {kMainStrip, 33, "format-text-bold"}, kChanges},
    {"Italic", kCmdItalic, kCategoryFormat, Doc_DoItalic, Doc_DoItalicUI,
     {kMainStrip, 34, "format-text-italic"}, kChanges},
    {"Underline", kCmdUnderline, kCategoryFormat, Doc_DoUnderline, Doc_DoUnderlineUI,
     {kMainStrip, 35, "format-text-underline"}, kChanges},
    {"Strikeout", kCmdStrikeout, kCategoryFormat, Doc_DoStrikeout, Doc_DoStrikeoutUI,
     {kMainStrip, 86, "format-text-strikethrough"}, kChanges},
    {"Align Left", kCmdAlignLeft, kCategoryFormat, Doc_DoAlignLeft, Doc_DoAlignLeftUI,
     {kMainStrip, 87, "format-justify-left"}, kChanges},
    {"Align Center", kCmdAlignCenter, kCategoryFormat, Doc_DoCenter, Doc_DoCenterUI,
     {kMainStrip, 88, "format-justify-center"}, kChanges},
    {"Align Right", kCmdAlignRight, kCategoryFormat, Doc_DoAlignRight, Doc_DoAlignRightUI,
     {kMainStrip, 89, "format-justify-right"}, kChanges},
    {"Align Full", kCmdAlignFull, kCategoryFormat, Doc_DoFullJustify, Doc_DoFullJustifyUI,
     {kMainStrip, 90, "format-justify-fill"}, kChanges},
    {"Text Properties", kCmdTextProperties, kCategoryFormat, Doc_DoTextProperties, Doc_DoTextPropertiesUI,
     {}, kNoBar},
    {"Insert Table", kCmdInsertTable, kCategoryTable, Doc_DoInsertTable, Doc_DoInsertTableUI,
     {kMainStrip, 7, "insert-table"}, kChanges},
    {"Insert Row", kCmdInsertRow, kCategoryTable, Doc_DoInsertRows, Doc_DoInsertRowsUI,
     {kMainStrip, 57, "edit-table-insert-row-above"}, kChanges},
    {"Insert Column", kCmdInsertColumn, kCategoryTable, Doc_DoInsertColumns, Doc_DoInsertRowsUI,
     {kMainStrip, 56, "edit-table-insert-column-left"}, kChanges},
    {"Delete Row", kCmdDeleteRow, kCategoryTable, Doc_DoDeleteRows, Doc_DoInsertRowsUI,
     {kMainStrip, 54, "edit-table-delete-row"}, kChanges},
    {"Delete Column", kCmdDeleteColumn, kCategoryTable, Doc_DoDeleteColumns, Doc_DoInsertRowsUI,
     {kMainStrip, 55, "edit-table-delete-column"}, kChanges},
    {"Table Format", kCmdTableFormat, kCategoryTable, Doc_DoTableFormat, Doc_DoTableFormatUI,
     {kMainStrip, 80, "table"}, kChanges},
    {"Cell Format", kCmdCellFormat, kCategoryTable, Doc_DoCellFormat, Doc_DoCellFormatUI,
     {kMainStrip, 43, "cell_edit"}, kChanges},
    {"Table Border", kCmdTableBorder, kCategoryTable, Doc_DoTableBorder, Doc_DoTableBorderUI,
     {kMainStrip, 79, "format-border-set-all"}, kChanges},
    {"Cell Border", kCmdCellBorder, kCategoryTable, Doc_DoCellBorder, Doc_DoCellBorderUI,
     {kMainStrip, 42, "format-border-set-external"}, kChanges},
    {"Merge Cells", kCmdMergeCells, kCategoryTable, Doc_DoMergeCells, Doc_DoMergeCellsUI,
     {kMainStrip, 37, "edit-table-cell-merge"}, kChanges},
    {"Split Cells", kCmdSplitCells, kCategoryTable, Doc_DoSplitCells, Doc_DoInsertRowsUI,
     {kMainStrip, 38, "edit-table-cell-split"}, kChanges},
    {"Bookmark", kCmdBookmark, kCategoryTools, Doc_DoBookmark, Doc_DoBookmarkUI,
     {kMainStrip, 3, "bookmarks"}},
    {"Highlighter", kCmdHighlighter, kCategoryTools, Doc_DoHighlighter, Doc_DoHighlighterUI,
     {kMainStrip, 9, "draw-highlight"}, kChanges},
    {"Remove Highlighter", kCmdRemoveHighlighter, kCategoryTools, Doc_DoRemoveHighlighter,
     Doc_DoRemoveHighlighterUI, {kMainStrip, 104, "draw-highlight", "list-remove"}, kChanges},
    {"Group", kCmdGroup, kCategoryTools, Doc_DoGroup, Doc_DoGroupUI,
     {kMainStrip, 52, "object-group"}, kChanges},
    {"Remove Group", kCmdRemoveGroup, kCategoryTools, Doc_DoRemoveGroup, Doc_DoRemoveGroupUI,
     {kMainStrip, 53, "object-ungroup"}, kChanges},
    {"Next Link", kCmdNextLink, kCategoryNavigate, TavView_DoNextLink, nullptr, {}, kNoBar, CMDKIND_NONE},
    {"Previous Link", kCmdPreviousLink, kCategoryNavigate, TavView_DoPrevLink, nullptr, {}, kNoBar,
     CMDKIND_NONE},
    {"Set Popup Caption", kCmdSetPopupCaption, kCategoryEdit, Doc_DoSetCaption, Doc_DoSetCaptionUI, {},
     kNoBar | kChanges, CMDKIND_NONE},
};
// clang-format on

}  // namespace

// The span refers to a constant array that exists as long as the program runs, so callers may keep
// it and must not free anything. They must expect null procedures: Object Verbs has neither an
// execute nor an update procedure, Links has no execute procedure, and Next Link and Previous Link
// have no update procedure. Since names are stored outside the program, renaming a row would cut
// off the menus, toolbars, shortcuts and command links that refer to the old name.
std::span<const uikit::CommandRow> Doc_GetCommands() {
  return kCommands;
}

}  // namespace reader
