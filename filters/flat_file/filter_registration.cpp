// Registers the tools that read and write flat files and style sheets.
#include "filters/flat_file/flat.enu.h"
#include "filters/flat_file/reading/import_filter.h"
#include "filters/flat_file/writing/export_filter.h"

namespace flat {
namespace {

using namespace flt;

// Describes the flat file and style sheet tools, which share one reader and one writer and differ
// in their preset options. The macros at the end hand the table, both filters, the file test and
// the option pages to the framework. The page functions look at the StyleSheet preset to decide
// whether a tool has a page.
constexpr tagFLTREGISTERTOOL kTools[] = {
    {FLTTYPE_FROM, "BrixaFlatFile", "", msg::kFlatFile, msg::kFlatFiles, "{:=A}"},
    {FLTTYPE_TO, "BrixaFlatFile", "", msg::kFlatFile, msg::kFlatFiles,
     "{:=A;convert=1;FromFlt=BrixaFlatFile}"},
    {FLTTYPE_FROM, "BrixaStyleSheet", "", msg::kStyleSheet, msg::kStyleSheetFiles,
     "{:=C}{Options:StyleSheet=1}"},
    {FLTTYPE_TO, "BrixaStyleSheet", "", msg::kStyleSheet, msg::kStyleSheetFiles,
     "{:=C}{Options:StyleSheet=1}"},
    {FLTTYPE_TO, "BrixaFlatFile::TMF31", "", msg::kFlatFile31, msg::kFlatFiles,
     "{:=B;convert=1;FromFlt=BrixaFlatFile}{Options:TMF31=1}"},
    {FLTTYPE_TO, "BrixaFlatFile::RECID", "", msg::kFlatFileWithIds, msg::kFlatFiles,
     "{:=B;convert=1;FromFlt=BrixaFlatFile}{Options:RecID=1}"},
};

// Projects from version 3.1 use different names for the flat file filters. This function stores which of the
// current filters replaces each of them.
void RegisterOldNames(tagTOOLSESSION* tool) {
  // The old tools are looked up by the name of their library. If either entry cannot be written,
  // the registration fails.
  const uikit::Key key = tool->tools.GetSubkey("RemapV31FromFlt\\FrTMF31.DLL");
  if (!key.Write("", "BrixaFlatFile") || !key.Write("FrStyle.INI", "BrixaStyleSheet")) Fail(TFERR_GENERAL);
}

// Entries without a number count on from the one before, so kRecordIds is 10038 and kFullPaths
// 10123. Inserting an entry shifts those after it away from their controls in the dialog.
enum Control {
  kComments = 10037,
  kRecordIds,
  kPositionLink = 10090,
  kInches = 10111,
  kTwips,
  kCentimeters,
  kAllField = 10120,
  kNoneField,
  kInclude,
  kFullPaths,
  kPoints = 10164
};

std::vector<OptionPage> ReaderPages(const tagFLTOPTDATA& data) {
  // An empty list means that style sheets have no page.
  if (FltOptGetInt(data.reader, "StyleSheet", 0)) return {};
  return {{.dialog = 107,
           .help = 1506,
           .rows = {CheckRow(kComments, "Comments", true), InvertedCheckRow(kRecordIds, "RecID", true),
                    TextRow(kAllField, "IxFieldAll", "Index All"),
                    TextRow(kNoneField, "IxFieldNone", "Index None"), TextRow(kPositionLink, "PosLink")}}};
}

std::vector<OptionPage> WriterPages(const tagFLTOPTDATA& data) {
  if (FltOptGetInt(data.reader, "StyleSheet", 0)) return {};
  // The stored digit is the value of the Unit option, and the order here need not follow the
  // control numbers.
  const OptionRow unit =
      RadioRow("Unit", "0", {{kInches, "0"}, {kTwips, "1"}, {kPoints, "2"}, {kCentimeters, "3"}});
  return {{.dialog = 118,
           .help = 1507,
           .rows = {CheckRow(kComments, "Comments", true), CheckRow(kRecordIds, "RecID"),
                    CheckRow(kInclude, "WriteDI", true), CheckRow(kFullPaths, "FullPath"),
                    unit.WithCondition({.option = "TMF31", .isOn = false})}}};
}

}  // namespace
}  // namespace flat

// Names in the unnamed namespace can be reached through flat:: because they are in this same file.
FLT_LIBRARY_WITH_KEYS(flat::kTools, flat::RegisterOldNames)
FLT_READER(, flat::From_TMF31)
FLT_WRITER(, flat::ToTMF)
FLT_FILE_TEST(FromFlt, , flat::IsFlatFile)
FLT_PAGES(FromFlt, , flat::ReaderPages)
FLT_PAGES(ToFlt, , flat::WriterPages)
