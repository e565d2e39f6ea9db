// The commands on the text. Menus, toolbars, keys and command links store them by their names.
#include "reader/editing/commands/annotation_commands.h"
#include "reader/editing/commands/clipboard_commands.h"
#include "reader/editing/commands/format_commands.h"
#include "reader/editing/commands/link_commands.h"
#include "reader/editing/commands/proofing_commands.h"
#include "reader/editing/commands/sheet_commands.h"
#include "reader/editing/commands/table_commands.h"
#include "reader/editing/commands/toolbar_commands.h"
#include "reader/editing/commands/view_commands.h"
#include "reader/shell/commands.h"
#include "reader/view/commands.h"
#include "reader/view/navigation.h"
#include "reader/view/toolbar/toolbar_controls.h"

namespace reader {
namespace {

constexpr uint32_t kNoBar = CMDFLAG_NO_TOOLBAR;

// clang-format off
const uikit::CommandRow kCommands[] = {
    {"Ruler", 2016, kCategoryDocument, Doc_DoViewRuler, Doc_DoViewRulerUI, kMainStrip, 22},
    {"All Records", 2074, kCategoryDocument, Doc_DoViewAllRecords, Doc_DoViewAllRecordsUI, kSecondStrip, 15},
    {"Records with Hits", 2014, kCategoryDocument, Doc_DoViewRecordsWithHits, Doc_DoViewRecordsWithHitsUI,
     kMainStrip, 19},
    {"Tag Records", 2015, kCategoryDocument, Doc_DoViewTaggedRecords, Doc_DoViewTaggedRecordsUI, kMainStrip,
     85},
    {"Partitions with Hits", 2075, kCategoryDocument, Doc_DoViewPartitionsWithHits,
     Doc_DoViewPartitionsWithHitsUI, kSecondStrip, 16},
    {"Reconciled Records", 2084, kCategoryDocument, Doc_DoViewReconciledRecords,
     Doc_DoViewReconciledRecordsUI, kSecondStrip, 45},
    {"Checked Branches", 2085, kCategoryDocument, Doc_DoViewCheckedBranches, Doc_DoViewCheckedBranchesUI,
     kSecondStrip, 44},
    {"Record Break", 2019, kCategoryInsert, Doc_DoRecordBreak, Doc_DoRecordBreakUI, kSecondStrip, 18, kNoBar},
    {"Paragraph Break", 2020, kCategoryInsert, Doc_DoParagraphBreak, Doc_DoBreakUI, kMainStrip, 103, kNoBar},
    {"Line Break", 2021, kCategoryInsert, Doc_DoLineBreak, Doc_DoBreakUI, kMainStrip, 101, kNoBar},
    {"Page Break", 2022, kCategoryInsert, Doc_DoPageBreak, Doc_DoRecordBreakUI, kSecondStrip, 17, kNoBar},
    {"Spelling", 2049, kCategoryTools, Doc_DoSpellCheck, ViewUI<kNeedsEditing>, kSecondStrip, 19},
    {"Note", 2047, kCategoryTools, Doc_DoNote, Doc_DoNoteUI, kMainStrip, 13},
    {"Remove Note", 2048, kCategoryTools, Doc_DoRemoveNote, Doc_DoRemoveNoteUI, kMainStrip, 97},
    {"Jump Destination", 2050, kCategoryLinks, Doc_DoJumpDest, Doc_DoJumpDestUI, kMainStrip, 63},
    {"Jump Link", 2051, kCategoryLinks, Doc_DoJumpLink, Doc_DoJumpLinkUI, kMainStrip, 67},
    {"Popup Link", 2052, kCategoryLinks, Doc_DoPopupLink, Doc_DoPopupLinkUI, kMainStrip, 70},
    {"Named Popup Link", 2053, kCategoryLinks, Doc_DoNamedPopupLink, Doc_DoNamedPopupLinkUI, kMainStrip, 102},
    {"End Note Link", 2054, kCategoryLinks, Doc_DoEndNoteLink, Doc_DoEndNoteLinkUI, kMainStrip, 99},
    {"Query Link", 2055, kCategoryLinks, Doc_DoQueryLink, Doc_DoQueryLinkUI, kMainStrip, 66},
    {"Data Link", 2057, kCategoryLinks, Doc_DoDataLink, Doc_DoDataLinkUI, kSecondStrip, 13},
    {"Object Link", 2056, kCategoryLinks, Doc_DoObjectLink, Doc_DoObjectLinkUI, kMainStrip, 46},
    {"Program Link", 2058, kCategoryLinks, Doc_DoProgramLink, Doc_DoProgramLinkUI, kMainStrip, 82},
    {"Command Link", 2083, kCategoryLinks, Doc_DoCommandLink, Doc_DoCommandLinkUI, kSecondStrip, 43},
    {"Web Link", 2086, kCategoryLinks, Doc_DoWebLink, Doc_DoWebLinkUI, kSecondStrip, 42},
    {"Remove Link", 2059, kCategoryLinks, Doc_DoRemoveLink, Doc_DoRemoveLinkUI, kMainStrip, 65},
    {"Cut", 2004, kCategoryEdit, Doc_DoCut, Doc_DoCutUI, kMainStrip, 27},
    {"Copy", 2005, kCategoryEdit, Doc_DoCopy, Doc_DoCopyUI, kMainStrip, 28},
    {"Paste", 2006, kCategoryEdit, Doc_DoPaste, Doc_DoPasteUI, kMainStrip, 29},
    {"Paste Special", 2007, kCategoryEdit, Doc_DoPasteSpecial, Doc_DoPasteUI, 0, 0, kNoBar},
    {"Object Verbs", 2092, kCategoryEdit, nullptr, nullptr, 0, 0, kNoBar},
    {"Object", 2010, kCategoryInsert, Doc_DoInsertObject, Doc_DoInsertObjectUI, kMainStrip, 100},
    {"Links", 2008, kCategoryEdit, nullptr, Doc_DoEditLinksUI, kMainStrip, 98},
    {"Undo", 2002, kCategoryEdit, Doc_DoUndo, Doc_DoUndoUI, kSecondStrip, 46},
    {"Replace", 2011, kCategoryEdit, Doc_DoReplace, ViewUI<kNeedsEditing>, kMainStrip, 77},
    {"Tag", 2012, kCategoryEdit, Doc_DoTagRecord, Doc_DoTagRecordUI, kMainStrip, 49},
    {"Clear All Tags", 2013, kCategoryEdit, Doc_DoClearAllTags, Doc_DoClearAllTagsUI, kMainStrip, 50},
    {"Codes", 2018, kCategoryDocument, Doc_DoViewCodes, Doc_DoViewCodesUI, kMainStrip, 32},
    {"View Hidden", 2017, kCategoryDocument, Doc_DoViewHidden, Doc_DoViewHiddenUI, kMainStrip, 58},
    {"Font", 2023, kCategoryFormat, Doc_DoCharacter, Doc_DoLayoutUI, 0, 0, kNoBar},
    {"Paragraph", 2024, kCategoryFormat, Doc_DoParagraph, Doc_DoLayoutUI, 0, 0, kNoBar},
    {"Tabs", 2025, kCategoryFormat, Doc_DoTabs, Doc_DoLayoutUI, 0, 0, kNoBar},
    {"Border", 2026, kCategoryFormat, Doc_DoBorder, Doc_DoLayoutUI, 0, 0, kNoBar},
    {"Style", 2027, kCategoryFormat, Doc_DoStyle, Doc_DoLayoutUI, kMainStrip, 36},
    {"Field", 2029, kCategoryTools, Doc_DoField, Doc_DoLayoutUI, kMainStrip, 83},
    {"Remove Field", 2030, kCategoryTools, Doc_DoRemoveField, Doc_DoRemoveFieldUI, kMainStrip, 84},
    {"Set Heading", 2031, kCategoryFormat, Doc_DoSetHeading, Doc_DoSetHeadingUI, kMainStrip, 96},
    {"Object Properties", 2032, kCategoryFormat, Doc_DoObjectProperties, Doc_DoObjectPropertiesUI, 0, 0, kNoBar},
    {"Style Control", kCmdStyleControl, kCategoryFormat, Doc_DoStyleList, Doc_DoStyleListUI, kSecondStrip, 38,
     CMDFLAG_TOOLBAR_ONLY, CMDKIND_CONTROL, TavView_ToolBarProc},
    {"Highlighter Control", kCmdHighlighterControl, kCategoryFormat, Doc_DoHighlighterList,
     Doc_DoHighlighterListUI, kSecondStrip, 14,
     CMDFLAG_TOOLBAR_ONLY, CMDKIND_CONTROL, TavView_ToolBarProc},
    {"Font Control", kCmdFontControl, kCategoryFormat, Doc_DoFont, Doc_DoFontUI, kSecondStrip, 20,
     CMDFLAG_TOOLBAR_ONLY, CMDKIND_CONTROL, TavView_ToolBarProc},
    {"Font Size Control", kCmdFontSizeControl, kCategoryFormat, Doc_DoFontSize, Doc_DoFontSizeUI,
     kSecondStrip, 22,
     CMDFLAG_TOOLBAR_ONLY, CMDKIND_CONTROL, TavView_ToolBarProc},
    {"Bold", 2037, kCategoryFormat, Doc_DoBold, Doc_DoBoldUI, kMainStrip, 33},
    {"Italic", 2038, kCategoryFormat, Doc_DoItalic, Doc_DoItalicUI, kMainStrip, 34},
    {"Underline", 2039, kCategoryFormat, Doc_DoUnderline, Doc_DoUnderlineUI, kMainStrip, 35},
    {"Strikeout", 2040, kCategoryFormat, Doc_DoStrikeout, Doc_DoStrikeoutUI, kMainStrip, 86},
    {"Align Left", 2041, kCategoryFormat, Doc_DoAlignLeft, Doc_DoAlignLeftUI, kMainStrip, 87},
    {"Align Center", 2042, kCategoryFormat, Doc_DoCenter, Doc_DoCenterUI, kMainStrip, 88},
    {"Align Right", 2043, kCategoryFormat, Doc_DoAlignRight, Doc_DoAlignRightUI, kMainStrip, 89},
    {"Align Full", 2044, kCategoryFormat, Doc_DoFullJustify, Doc_DoFullJustifyUI, kMainStrip, 90},
    {"Text Properties", 2033, kCategoryFormat, Doc_DoTextProperties, Doc_DoTextPropertiesUI, 0, 0, kNoBar},
    {"Insert Table", 2061, kCategoryTable, Doc_DoInsertTable, Doc_DoInsertTableUI, kMainStrip, 7},
    {"Insert Row", 2062, kCategoryTable, Doc_DoInsertRows, Doc_DoInsertRowsUI, kMainStrip, 57},
    {"Insert Column", 2063, kCategoryTable, Doc_DoInsertColumns, Doc_DoInsertRowsUI, kMainStrip, 56},
    {"Delete Row", 2064, kCategoryTable, Doc_DoDeleteRows, Doc_DoInsertRowsUI, kMainStrip, 54},
    {"Delete Column", 2065, kCategoryTable, Doc_DoDeleteColumns, Doc_DoInsertRowsUI, kMainStrip, 55},
    {"Table Format", 2066, kCategoryTable, Doc_DoTableFormat, Doc_DoTableFormatUI, kMainStrip, 80},
    {"Cell Format", 2067, kCategoryTable, Doc_DoCellFormat, Doc_DoCellFormatUI, kMainStrip, 43},
    {"Table Border", 2068, kCategoryTable, Doc_DoTableBorder, Doc_DoTableBorderUI, kMainStrip, 79},
    {"Cell Border", 2069, kCategoryTable, Doc_DoCellBorder, Doc_DoCellBorderUI, kMainStrip, 42},
    {"Merge Cells", 2070, kCategoryTable, Doc_DoMergeCells, Doc_DoMergeCellsUI, kMainStrip, 37},
    {"Split Cells", 2071, kCategoryTable, Doc_DoSplitCells, Doc_DoInsertRowsUI, kMainStrip, 38},
    {"Bookmark", 2045, kCategoryTools, Doc_DoBookmark, Doc_DoBookmarkUI, kMainStrip, 3},
    {"Highlighter", 2046, kCategoryTools, Doc_DoHighlighter, Doc_DoHighlighterUI, kMainStrip, 9},
    {"Remove Highlighter", 2073, kCategoryTools, Doc_DoRemoveHighlighter, Doc_DoRemoveHighlighterUI,
     kMainStrip, 104},
    {"Group", 2060, kCategoryTools, Doc_DoGroup, Doc_DoGroupUI, kMainStrip, 52},
    {"Remove Group", 2082, kCategoryTools, Doc_DoRemoveGroup, Doc_DoRemoveGroupUI, kMainStrip, 53},
    {"Next Link", 2078, kCategoryNavigate, TavView_DoNextLink, nullptr, 0, 0, kNoBar, CMDKIND_NONE},
    {"Previous Link", 2079, kCategoryNavigate, TavView_DoPrevLink, nullptr, 0, 0, kNoBar, CMDKIND_NONE},
    {"Set Popup Caption", 2080, kCategoryEdit, Doc_DoSetCaption, Doc_DoSetCaptionUI, 0, 0, kNoBar,
     CMDKIND_NONE},
};
// clang-format on

}  // namespace

std::span<const uikit::CommandRow> Doc_GetCommands() {
  return kCommands;
}

}  // namespace reader
