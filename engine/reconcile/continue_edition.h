// An infobase that is made with `TAVCREATE_CONTINUE` is a new edition of its template. Its records get the
// IDs and positions of the old ones that they continue (`match_records.h`), because by these the notes of
// readers find them.
//
// `Continue` runs in the first save, when the new edition is complete:
//
//   record                                   its position
//   continues an old one, in the old order   that of the old one
//   all others                               behind all old records between the same neighbours, also those
//                                            that are deleted now: readers may have notes there
#pragma once

#include "engine/model/infobase.h"

namespace engine {

EditionService& GetEditionService();

}  // namespace engine
