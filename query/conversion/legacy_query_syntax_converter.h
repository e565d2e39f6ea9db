// Converts version 3.1 queries to the current syntax. Code that includes this header must link the library
// tavmgr4.
#pragma once

#include "manager/tav.h"
#include "query/conversion/query_plugin_loader.h"
#include "query/localized_keywords.h"

namespace query {

// `infobase` may be null. It is used to find the levels of headings, and to check that the infobase has an
// index of headings. A query that already has the current syntax either causes an error or keeps its meaning.
// In the result, `code` is 0, a QUERYERROR (see LocalizedKeywords::Message), or an error code from the
// manager library.
ComponentResult QueryText_Translate31To4(tagTAV* infobase, std::string_view query,
                                         const LocalizedKeywords& vocabulary);

}  // namespace query
