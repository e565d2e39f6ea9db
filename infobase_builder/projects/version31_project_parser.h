// Reads project files from version 3.1. They consist of items that are separated by white space:
//
//   -f FRTMF31.DLL -i FRSTYLE.INI     the filter library and its settings file for the following sources
//   -d out.tav -e logs                the infobase and the folder for the log
//   -m master.tav -p secret           the master and its password
//   -l, -u, -v, -w, -y VALUE          no longer used
//   a.tmf  @more.prj                  a source file; another file whose items are inserted here
#pragma once

#include <string>
#include <vector>

namespace infobase_builder {

struct inputFileNode {
  std::string path, library, settings;
};

// The contents of the project file. All paths are absolute.
struct CreateProject {
  std::vector<inputFileNode> inputs;
  std::string output, logPath, master, password;
};

// Returns 0, or kNotLoaded if only part of the project could be read.
int32_t CreateProject_Read(CreateProject& project, const std::string& path);

}  // namespace infobase_builder
