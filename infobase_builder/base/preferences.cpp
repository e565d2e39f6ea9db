#include "infobase_builder/base/preferences.h"

#include "infobase_builder/base/path_resolution.h"

namespace infobase_builder {
namespace {

constexpr std::pair<const char*, bool Preferences::*> kSwitches[] = {
    {"ShowWelcomeDialog", &Preferences::showWelcome},
    {"ShowMessages", &Preferences::showMessages},
    {"FileOverwrite", &Preferences::askToOverwrite},
    {"ShowSourcePath", &Preferences::showSourcePath},
    {"ShowBuildCompleteDialog", &Preferences::showCompletion},
    {"BrowseUsingDefaultPath", &Preferences::browseInProject}};

}  // namespace

uikit::Key GetProgramKey() {
  return {uikit::KeyRoot::kUser, kProgramKey};
}

Preferences Preferences::Read() {
  const uikit::Key key = GetProgramKey().GetSubkey("Settings");
  Preferences read;
  for (const auto& [name, member] : kSwitches)
    read.*member = key.ReadNumber(name).value_or(read.*member) != 0;
  read.readerFolder = key.Read("Brevio4Path").value_or("");
  read.projectFolder = key.Read("ProjectPath").value_or(GetWorkingFolder());
  return read;
}

void Preferences::Write(const uikit::KeyBatch& batch) const {
  const uikit::Key key = GetProgramKey().GetSubkey("Settings").InBatch(batch);
  for (const auto& [name, member] : kSwitches) key.WriteNumber(name, this->*member);
  key.Write("Brevio4Path", readerFolder);
  key.Write("ProjectPath", projectFolder);
}

std::string GetProjectFolder() {
  const std::string folder = GetQualifiedDirectory(Preferences::Read().projectFolder, GetWorkingFolder());
  return IsDirectory(folder) ? folder : GetWorkingFolder();
}

}  // namespace infobase_builder
