#include "production/base/settings.h"

#include "production/base/paths.h"

namespace production {
namespace {

constexpr std::pair<const char*, bool Preferences::*> kSwitches[] = {
    {"ShowWelcomeDialog", &Preferences::show_welcome},
    {"ShowMessages", &Preferences::show_messages},
    {"FileOverwrite", &Preferences::ask_to_overwrite},
    {"ShowSourcePath", &Preferences::show_source_path},
    {"ShowBuildCompleteDialog", &Preferences::show_completion},
    {"BrowseUsingDefaultPath", &Preferences::browse_in_project}};

}  // namespace

uikit::Key ProgramKey() {
  return {uikit::KeyRoot::kUser, kProgramKey};
}

Preferences Preferences::Read() {
  const uikit::Key key = ProgramKey().Sub("Settings");
  Preferences read;
  for (const auto& [name, member] : kSwitches)
    read.*member = key.ReadNumber(name).value_or(read.*member) != 0;
  read.reader_folder = key.Read("Brevio4Path").value_or("");
  read.project_folder = key.Read("ProjectPath").value_or(WorkingFolder());
  return read;
}

void Preferences::Write(const uikit::KeyBatch& batch) const {
  const uikit::Key key = ProgramKey().Sub("Settings").In(batch);
  for (const auto& [name, member] : kSwitches) key.WriteNumber(name, this->*member);
  key.Write("Brevio4Path", reader_folder);
  key.Write("ProjectPath", project_folder);
}

std::string GetProjectFolder() {
  const std::string folder = GetQualifiedDirectory(Preferences::Read().project_folder, WorkingFolder());
  return IsDirectory(folder) ? folder : WorkingFolder();
}

}  // namespace production
