// The library `wp6x`, which contains the import and export filter for WordPerfect 6 and later.
#include "filters/text/text.enu.h"
#include "filters/wordperfect/wordperfect.enu.h"
#include "filters/wordperfect/wp6/export_filter.h"
#include "filters/wordperfect/wp6/import_filter.h"

constexpr tagFLTREGISTERTOOL kTools[] = {
    {FLTTYPE_FROM, "Wp6x", "", msg::kWordPerfect6, msg::kAllFiles, "{Options:MergeLevels=1}"},
    {FLTTYPE_TO, "Wp7", "", msg::kWordPerfect7, msg::kWordPerfectFiles, nullptr,
     "{Options:[FromFlt]SendStyDefOnApply=1;NoHiddenText=1}"},
};

FLT_LIBRARY(kTools)
FLT_READER(, wp::v6::WP6xFromFilter)
FLT_FILE_TEST(FromFlt, , wp::v6::IsMyFile)
FLT_WRITER(, wp::v6::WP6xToFilter)
