// Query templates between an infobase and files. What fails sets the current error and leaves nothing half
// made.
#pragma once

#include <string>

#include "controls/templates/template_file.h"
#include "manager/tav.h"

namespace reader {

bool ImportQueryTemplate(tagTAV* infobase, const std::string& path, const std::string& name);
bool ExportQueryTemplate(tagTAV* infobase, const std::string& name, const std::string& path);

}  // namespace reader
