#include "infobase_builder/projects/infobase_to_project_map.h"

#include "infobase_builder/base/filter_and_build_step_registry.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/base/preferences.h"
#include "platform/path.h"

namespace infobase_builder {
namespace {

uikit::Key MakersKey() {
  return GetProgramKey().GetSubkey("Infobases");
}

std::string FullPath(const std::string& path) {
  std::string full;
  return platform::GetFullPath(path, &full) ? full : path;
}

}  // namespace

std::string FindOtherBuilder(const std::string& infobase, const tagATPROJECT& project) {
  const std::string maker = MakersKey().Read(ComputeTextDigest(FullPath(infobase))).value_or("");
  if (project.file.empty()) return maker;
  const std::string own = FullPath(project.file);
  // If the project file that built this infobase no longer exists but was in the same folder as the current
  // one, it was probably renamed to the current one. If it was in another folder, the infobase may be last
  // year's edition, which must not be replaced by mistake.
  const bool isRenamed = platform::GetDir(maker) == platform::GetDir(own) && !PathExists(maker);
  return maker == own || isRenamed ? "" : maker;
}

void RecordBuilder(const std::string& infobase, const tagATPROJECT& project) {
  const std::string name = ComputeTextDigest(FullPath(infobase));
  if (!project.file.empty())
    MakersKey().Write(name, FullPath(project.file));
  else
    MakersKey().DeleteValue(name);
}

}  // namespace infobase_builder
