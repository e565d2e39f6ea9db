// Lets the user choose the columns of a hit list, and how many words it shows around each hit.
#pragma once

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace reader {

void HitListPropertySheet(ZWND owner, tagTAV* infobase, ZWND hitList);

}  // namespace reader
