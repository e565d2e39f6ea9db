// The dialog for choosing the columns of a hit list, and the number of words that are shown around each hit.
#pragma once

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace reader {

void HitListPropertySheet(ZWND owner, tagTAV* infobase, ZWND hitList);

}  // namespace reader
