// The records that the user of a rights-managed infobase may see.
#pragma once

#include <memory>
#include <string>

#include "engine/model/infobase.h"

namespace engine {

// Only an empty text lifts the restriction. What is no query throws TAV_FAILED, msg::kInvalidSecurityQuery.
void SetSecuritySet(CInfobase& infobase, const std::string& text);

bool HasSecuritySet(CInfobase& infobase);  // otherwise nothing is hidden
// The part of the set that may be seen; the set itself when nothing is hidden.
std::shared_ptr<const storage::CBasicSet> ApplySecuritySet(CInfobase& infobase,
                                                           std::shared_ptr<const storage::CBasicSet> set);

}  // namespace engine
