// Compiles dialogs, menus, keyboard shortcuts and pictures to the tables of a resource module
#pragma once

#include <string>
#include <vector>

#include "text_reading_and_parse_errors.h"

namespace resources {

// Compiles the *.forms and *.words files of a module. Returns the picture files that were read.
std::vector<std::string> CompileForms(const std::vector<std::string>& files, const Names& names,
                                      bool isGerman, Tables* tables);

}  // namespace resources
