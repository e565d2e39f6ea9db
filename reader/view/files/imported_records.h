// Brings what an import filter delivers into a page, as new records.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "filters/tavflt.h"

namespace reader {

// `read` feeds the import session, and answers 0 or a TFERR. The records come behind `after`, or with null
// before all others. What has arrived stays, also after a failure or Cancel; when nothing has, no record is
// left. Answers the text of a failure.
std::optional<std::string> ImportRecords(tagTOOLSESSION* tools, tagTAVPAGE* page, const tagTAVID* after,
                                         const std::function<int32_t(tagFLTSESSION*)>& read);

}  // namespace reader
