#include "production/base/settings.h"

#include "production/base/paths.h"

namespace production {
namespace {

constexpr std::pair<const char*, bool Preferences::*> kSwitches[] = {
    {"ShowWelcomeDialog", &Preferences::showWelcome},
    {"ShowMessages", &Preferences::showMessages},
    {"FileOverwrite", &Preferences::askToOverwrite},
    {"ShowSourcePath", &Preferences::showSourcePath},
    {"ShowBuildCompleteDialog", &Preferences::showCompletion},
    {"BrowseUsingDefaultPath", &Preferences::browseInProject}};

}  // namespace

uikit::Key ProgramKey() {
  return {uikit::KeyRoot::kUser, kProgramKey};
}

Preferences Preferences::Read() {
  const uikit::Key key = ProgramKey().Sub("Settings");
  Preferences read;
  for (const auto& [name, member] : kSwitches)
    read.*member = key.ReadNumber(name).value_or(read.*member) != 0;
  read.readerFolder = key.Read("Brevio4Path").value_or("");
  read.projectFolder = key.Read("ProjectPath").value_or(WorkingFolder());
  return read;
}

void Preferences::Write(const uikit::KeyBatch& batch) const {
  const uikit::Key key = ProgramKey().Sub("Settings").In(batch);
  for (const auto& [name, member] : kSwitches) key.WriteNumber(name, this->*member);
  key.Write("Brevio4Path", readerFolder);
  key.Write("ProjectPath", projectFolder);
}

std::string GetProjectFolder() {
  const std::string folder = GetQualifiedDirectory(Preferences::Read().projectFolder, WorkingFolder());
  return IsDirectory(folder) ? folder : WorkingFolder();
}

}  // namespace production
