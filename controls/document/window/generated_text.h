// The texts of generated fields.
#pragma once

#include <string>

#include "manager/tav.h"

namespace document {

// The field's name in angle brackets.
std::string GetFieldPlaceholder(uint8_t kind);
// What it stands for; empty when that can't be had. Infobase and page may be null.
std::string GetPrintedFieldText(uint8_t kind, tagTAV* infobase, tagTAVPAGE* page, uint32_t pageNumber);

}  // namespace document
