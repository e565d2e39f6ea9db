// Queries of version 3.1 in the current syntax. Whoever uses this links tavmgr4.
#pragma once

#include "manager/tav.h"
#include "query/binding/binding.h"
#include "query/vocabulary.h"

namespace query {

// The infobase, which may be null, is asked for the levels below a path. A query that is current already
// either fails or keeps its meaning. The code is 0, a QUERYERROR with its Vocabulary::Message, or that of the
// manager.
ComponentResult QueryText_Translate31To4(tagTAV* infobase, std::string_view query,
                                         const Vocabulary& vocabulary);

}  // namespace query
