#include "production/base/viewers.h"

#include "platform/module.h"
#include "platform/path.h"
#include "platform/program.h"
#include "production/base/messages.h"
#include "production/base/paths.h"
#include "production/base/settings.h"

namespace production {
namespace {

bool Report(const platform::ProgramResult& result, const std::string& file) {
  if (result.kind == platform::ProgramResult::kExited) return Refuse(kError, 2074, {file});
  return result.kind == platform::ProgramResult::kRunning || Refuse(kError, 2070, {file, result.error});
}

}  // namespace

bool AT_WinExec(const std::string& program, const std::string& file) {
  return Report(platform::StartProgram(program.empty() ? platform::CallToOpen(file)
                                                       : platform::ProgramCall{{program, file}}),
                file);
}

void ViewInfobase(const std::string& path) {
  std::string folder = Preferences::Read().reader_folder;
  if (folder.empty()) folder = platform::GetDir(platform::ProgramPath());
  Report(platform::StartProgram({{JoinPath(folder, kReaderProgram), "-I", path}}), path);
}

}  // namespace production
