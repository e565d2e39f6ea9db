// Records from the manager. What can't be read becomes a record that shows the error.
#pragma once

#include "controls/document/text/record.h"
#include "manager/tav.h"

namespace document {

Record ReadPageRecord(tagTAVPAGE* page, uint32_t index);
Record ReadStoredText(tagTAVREAD* reader);

}  // namespace document
