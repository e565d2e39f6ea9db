// A new edition that is built from a master continues it: a record that was there keeps its ID and its place,
// so that the notes of readers find it again.
//
// Places are given once the new edition is complete, at its first save:
//
//   most records that are still in their old order   where they were
//   others, and new ones                             behind all that stood between their neighbours, deleted
//                                                    records too: readers may have notes on those
#pragma once

#include "engine/model/infobase.h"

namespace engine {

EditionService& GetEditionService();

}  // namespace engine
