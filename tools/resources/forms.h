// Dialogs, menus, key tables and pictures: from their files to the tables of a module.
#pragma once

#include <string>
#include <vector>

#include "source.h"

namespace resources {

// Takes the *.forms and *.words files of one module. Returns the picture files that it has read.
std::vector<std::string> CompileForms(const std::vector<std::string>& files, const Names& names, bool german,
                                      Tables* tables);

}  // namespace resources
