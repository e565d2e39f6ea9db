// Questions that may take long.
#pragma once

#include <functional>
#include <string>

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace reader {

enum class QueryOutcome { kFound, kCancelled, kFailed };

// Gives the binder a query. After a second the user can cancel it; then the binder keeps the one that it had,
// as when `takes`, which is asked before the pages follow, refuses what was found.
QueryOutcome ChangeQuery(tagTAVBINDER* binder, const std::string& query, ZWND owner,
                         const std::function<bool()>& acceptResult = {});

// Tav_RefreshInfobase. After a second the user can cancel what is asked anew; then the hits stay that there
// were.
int32_t RefreshInfobase(tagTAV* infobase, ZWND owner);

}  // namespace reader
