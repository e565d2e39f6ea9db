// An infobase that is created with `TAVCREATE_CONTINUE` is a new edition of its template, the previous
// edition. When a new record continues an old one (`record_matching.h`), it gets the ID and the position of
// the old record, because the notes of readers refer to them.
//
// `ContinueFromTemplate` does this during the first save, when the new edition is complete. Positions are
// assigned as follows:
//
//   record                                         position
//   continues an old one, and is in the old order  the position of the old record
//   any other                                      between the nearest records that keep their positions,
//                                                  but after all other old positions there, because readers
//                                                  may have notes at these positions
#pragma once

#include "engine/model/infobase.h"

namespace engine {

EditionService& GetEditionService();

}  // namespace engine
