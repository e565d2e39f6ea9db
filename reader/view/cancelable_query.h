// Runs queries that may take a long time, and lets the user cancel them.
#pragma once

#include <functional>
#include <string>

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace reader {

enum class QueryOutcome { kFound, kCancelled, kFailed };

// Runs a query in a binder. A binder holds a query and the pages that show its results. After a second, a
// progress dialog with a Cancel button appears. When the query has finished, `acceptResult` is called before
// the pages are updated. If it returns false, or if the user cancels, the binder keeps its previous query and
// hits.
QueryOutcome ChangeQuery(tagTAVBINDER* binder, const std::string& query, ZWND owner,
                         const std::function<bool()>& acceptResult = {});

// Sets the message that the query has found nothing, and returns false.
bool FailAsNothingFound(const std::string& query, bool inCheckedBranches);

// Calls Tav_RefreshInfobaseEx, which runs the queries of all binders again. If this takes more than a second,
// the user can cancel it. The queries that haven't been repeated yet then keep their previous hits.
int32_t RefreshInfobase(tagTAV* infobase, ZWND owner);

}  // namespace reader
