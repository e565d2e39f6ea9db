// The compression table of an infobase whose texts are compressed with such a table. The table is a text that
// consists of frequent words. Compressed texts refer to parts of the table instead of containing these words.
#pragma once

#include "engine/model/infobase.h"
#include "engine/storage/encoding/text_compression.h"

namespace engine {

constexpr storage::YELLOW_STREAM kSeedStream = 1;  // the stream that contains the text

// Returns the table, which is loaded only once while the infobase is open. A shadow uses the table of the
// last master in its chain of masters.
const storage::TextSeed& GetTextSeed(CInfobase& infobase);

// Stores the table in a new infobase that is not a shadow. The table can't be created again later, because
// the words in the language module may have changed by then.
void StoreTextSeed(CInfobase& infobase);

}  // namespace engine
