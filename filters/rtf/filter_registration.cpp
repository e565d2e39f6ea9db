// RtfIO: the import and export filters for Rich Text Format.
#include "filters/kit/entry_point_macros.h"
#include "filters/rtf/reading/import_filter.h"
#include "filters/rtf/rtf.enu.h"
#include "filters/rtf/writing/export_filter.h"

namespace rtf {
namespace {

constexpr char kReaderOptions[] =
    "{Options:Stylesheet=0;OLE=1;NoEmptyRecord=1;Picture=1;NoStyleDefinitions=0;Revisions=0;MergeLevels=1}";
constexpr char kWishes[] = "{Options:[FromFlt]NormLevelNULL=1}";
constexpr char kWriterOptions[] = "{Options:TransCellStyles=0}";

// The writer is registered under three names. Each name has two rows, one with kWishes and one with
// kWriterOptions. The settings key of a name contains the options from both rows.
constexpr tagFLTREGISTERTOOL kTools[] = {
    {FLTTYPE_FROM, "RTF", "", msg::kRichText, msg::kRichTextFiles, kReaderOptions},
    {FLTTYPE_TO, "RTF", "", msg::kRichText, msg::kRichTextFiles, kWishes},
    {FLTTYPE_TO, "WORDRTF", "", msg::kWordRichText, msg::kRichTextFiles, kWishes},
    {FLTTYPE_TO, "WPRTF", "", msg::kWordPerfectRichText, msg::kRichTextFiles, kWishes},
    {FLTTYPE_TO, "RTF", "", msg::kRichText, msg::kRichTextFiles, kWriterOptions},
    {FLTTYPE_TO, "WORDRTF", "", msg::kWordRichText, msg::kRichTextFiles, kWriterOptions},
    {FLTTYPE_TO, "WPRTF", "", msg::kWordPerfectRichText, msg::kRichTextFiles, kWriterOptions},
};

enum Control { kObjects = 10010, kNoEmptyRecords, kPictures, kIgnoreStyles, kOnlyStyles = 10075 };

std::vector<flt::OptionPage> ReaderPages(const tagFLTOPTDATA& data) {
  using flt::CheckRow;
  // If both options are set, one of the check boxes must remain enabled. Otherwise, each would disable the
  // other, and neither could be cleared.
  const bool hasBoth = flt::FltOptGetInt(data.reader, "Stylesheet", 0) &&
                       flt::FltOptGetInt(data.reader, "NoStyleDefinitions", 0);
  const flt::OptionRow onlyStyles = CheckRow(kOnlyStyles, "Stylesheet");
  return {{.dialog = 129,
           .help = 8196,
           .rows = {hasBoth ? onlyStyles : onlyStyles.EnableUnlessChecked(kIgnoreStyles),
                    CheckRow(kIgnoreStyles, "NoStyleDefinitions").EnableUnlessChecked(kOnlyStyles),
                    CheckRow(kPictures, "Picture"), CheckRow(kObjects, "OLE"),
                    CheckRow(kNoEmptyRecords, "NoEmptyRecord")}}};
}

}  // namespace
}  // namespace rtf

FLT_LIBRARY(rtf::kTools)
FLT_READER(, rtf::FromRTF)
FLT_FILE_TEST(FromFlt, , rtf::IsRtfFile)
FLT_PAGES(FromFlt, , rtf::ReaderPages)
FLT_WRITER(, rtf::ToRTF)
