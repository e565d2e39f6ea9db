// The text from which the records of an infobase with compression 2 may copy.
#pragma once

#include "engine/model/infobase.h"
#include "engine/storage/encoding/text_compression.h"

namespace engine {

constexpr storage::YELLOW_STREAM kSeedStream = 1;  // where an infobase keeps it

// Made once for an open infobase; the innermost master's for a shadow.
const storage::TextSeed& GetTextSeed(CInfobase& infobase);

// A new infobase, unless it is a shadow, keeps its seed: the language module's words may be others one day.
void StoreTextSeed(CInfobase& infobase);

}  // namespace engine
