// The records that the user of a rights-managed infobase is allowed to see.
#pragma once

#include <memory>
#include <string>

#include "engine/model/infobase.h"

namespace engine {

// Sets the query that finds the visible records. If `text` is empty, all records are visible. If it is not a
// valid query, throws TAV_FAILED with msg::kInvalidSecurityQuery, and the previous query remains in effect.
void SetSecuritySet(CInfobase& infobase, const std::string& text);

bool HasSecuritySet(CInfobase& infobase);  // returns false if all records are visible
// Returns the visible records, or null if all records are visible.
std::shared_ptr<const storage::CBasicSet> GetSecuritySet(CInfobase& infobase);
// Returns the visible records of the set. If all records are visible, returns the set itself.
std::shared_ptr<const storage::CBasicSet> ApplySecuritySet(CInfobase& infobase,
                                                           std::shared_ptr<const storage::CBasicSet> set);

}  // namespace engine
