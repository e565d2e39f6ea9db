// Query templates between an infobase and files. What fails sets the current error and leaves nothing half
// made.
#pragma once

#include <string>

#include "manager/tav.h"

namespace reader {

inline constexpr char kQueryTemplateClass[] = "Query Template";

bool ImportQueryTemplate(tagTAV* infobase, const std::string& path, const std::string& name);
bool ExportQueryTemplate(tagTAV* infobase, const std::string& name, const std::string& path);

}  // namespace reader
