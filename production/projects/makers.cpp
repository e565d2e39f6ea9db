#include "production/projects/makers.h"

#include "platform/path.h"
#include "production/base/settings.h"
#include "production/base/tools.h"

namespace production {
namespace {

uikit::Key MakersKey() {
  return ProgramKey().Sub("Infobases");
}

std::string FullPath(const std::string& path) {
  std::string full;
  return platform::GetFullPath(path, &full) ? full : path;
}

}  // namespace

std::string GetOtherMaker(const std::string& infobase, const tagATPROJECT& project) {
  const std::string maker = MakersKey().Read(GetDigest(FullPath(infobase))).value_or("");
  return !project.file.empty() && maker == FullPath(project.file) ? "" : maker;
}

void NoteMaker(const std::string& infobase, const tagATPROJECT& project) {
  const std::string name = GetDigest(FullPath(infobase));
  if (!project.file.empty())
    MakersKey().Write(name, FullPath(project.file));
  else
    MakersKey().DeleteValue(name);
}

}  // namespace production
