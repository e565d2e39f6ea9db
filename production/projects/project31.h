// The project file of version 3.1: items between white space.
//
//   -f FRTMF31.DLL -i FRSTYLE.INI     the filter library and its settings file for the inputs that follow
//   -d out.tav -e logs                the infobase and the log's folder
//   -m master.tav -p secret           the master and its pass phrase
//   -l, -u, -v, -w, -y VALUE          of no use any more
//   a.tmf  @more.prj                  an input; the items of another file
#pragma once

#include <string>
#include <vector>

namespace production {

struct inputFileNode {
  std::string path, library, settings;
};

// Its paths are full ones.
struct CreateProject {
  std::vector<inputFileNode> inputs;
  std::string output, logPath, master, password;
};

// 0, or kNotLoaded with what could be read.
int32_t CreateProject_Read(CreateProject& project, const std::string& path);

}  // namespace production
