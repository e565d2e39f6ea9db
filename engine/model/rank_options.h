// How relevance is judged in an infobase.
#pragma once

#include "engine/model/infobase.h"

namespace engine {

// A new infobase takes over what the machine's settings say today.
void WriteRankOptions(CInfobase& infobase);

}  // namespace engine
