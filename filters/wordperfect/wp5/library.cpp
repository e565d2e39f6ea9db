// Wp5x: the tools for WordPerfect 5.
#include "filters/wordperfect/wp5/reader.h"
#include "filters/wordperfect/wp5/writer.h"

// Only the import tool has an options string. The export entry ends early, so its remaining
// members are value-initialized.
constexpr tagFLTREGISTERTOOL kTools[] = {
    {FLTTYPE_FROM, "WP5x", "", 569, 583, "{Options:MergeLevels=1}"},
    {FLTTYPE_TO, "wp5x", "", 569, 583},
};

FLT_LIBRARY(kTools)
FLT_READER(, wp::v5::Fr5xFilter)
FLT_FILE_TEST(FromFlt, , wp::v5::IsMyFile)
FLT_WRITER(, wp::v5::WP5xToFilter)
