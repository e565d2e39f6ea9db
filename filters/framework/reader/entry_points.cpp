#include "filters/framework/reader/infobase_reader.h"

using framework::infobase::InfobaseReader;

FLT_READER(Infobase, InfobaseReader)
FLT_FILE_TEST(FromFlt, Infobase, framework::infobase::IsInfobase)

// Nobody who opens an infobase means its list of words, so that it is never offered for a file.
FLT_READER(InfobaseTerms, framework::infobase::TermsReader)
FLT_FILE_TEST(FromFlt, InfobaseTerms, [](const flt::FileCall&) { return ISMYFILE_NO; })
