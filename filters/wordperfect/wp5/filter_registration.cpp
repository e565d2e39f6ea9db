// The library `wp5x`, which contains the import and export filter for WordPerfect 5.
#include "filters/wordperfect/wordperfect.enu.h"
#include "filters/wordperfect/wp5/export_filter.h"
#include "filters/wordperfect/wp5/import_filter.h"

constexpr tagFLTREGISTERTOOL kTools[] = {
    {FLTTYPE_FROM, "WP5x", "", msg::kWordPerfect5, msg::kWordPerfect5Files, "{Options:MergeLevels=1}"},
    {FLTTYPE_TO, "wp5x", "", msg::kWordPerfect5, msg::kWordPerfectFiles, nullptr,
     "{Options:[FromFlt]NoHiddenText=1}"},
};

FLT_LIBRARY(kTools)
FLT_READER(, wp::v5::Fr5xFilter)
FLT_FILE_TEST(FromFlt, , wp::v5::IsMyFile)
FLT_WRITER(, wp::v5::WP5xToFilter)
