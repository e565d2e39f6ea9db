// Copies query templates from files to an infobase and back. If a function fails, it sets the current error,
// and no incomplete template or file remains.
#pragma once

#include <string>

#include "controls/templates/query_template_file.h"
#include "manager/tav.h"

namespace reader {

// Imports a template under this name. If the infobase already contains a template with this name, replaces
// it.
bool ImportQueryTemplate(tagTAV* infobase, const std::string& path, const std::string& name);
bool ExportQueryTemplate(tagTAV* infobase, const std::string& name, const std::string& path);

}  // namespace reader
