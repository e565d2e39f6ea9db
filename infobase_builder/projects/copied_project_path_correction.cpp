#include "infobase_builder/projects/copied_project_path_correction.h"

#include <algorithm>
#include <filesystem>
#include <map>

#include "infobase_builder/base/filter_and_build_step_registry.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/base/preferences.h"
#include "platform/path.h"

namespace infobase_builder {
namespace {

namespace fs = std::filesystem;

fs::path GetFolder(const tagATPROJECT& project) {
  return platform::GetDir(project.file);
}

fs::path FullPath(const tagATPROJECT& project, const std::string& path) {
  return fs::path(JoinPath(project.directory, path)).lexically_normal();
}

bool IsBelow(const fs::path& place) {
  return !place.empty() && *place.begin() != "..";
}

// Returns all folders from which the project's folder may have been copied, with the sources in each of them.
// For the source /old/texts/a.tmf, the folder /old is a candidate if "texts" also exists next to the project
// file.
std::map<fs::path, std::vector<fs::path>> FindCandidates(const tagATPROJECT& project) {
  std::set<fs::path> own;
  std::error_code ignored;
  for (const fs::directory_entry& entry : fs::directory_iterator(GetFolder(project), ignored))
    own.insert(entry.path().filename());
  std::map<fs::path, std::vector<fs::path>> candidates;
  for (const tagSOURCEFILENODE& source : project.sources) {
    if (source.type != kFile) continue;
    const fs::path path = FullPath(project, source.path);
    fs::path folder;
    for (const fs::path& step : path) {
      if (own.contains(step)) candidates[folder].push_back(path.lexically_relative(folder));
      folder /= step;
    }
  }
  return candidates;
}

uikit::Key KeptKey() {
  return GetProgramKey().GetSubkey("Originals");
}

std::string ComputeDigest(const tagATPROJECT& project, const std::string& originals) {
  return ComputeTextDigest(project.file + '\n' + originals);
}

}  // namespace

std::string FindOriginalFolder(const tagATPROJECT& project) {
  const fs::path own = GetFolder(project);
  const auto candidates = FindCandidates(project);
  const auto best =
      std::ranges::max_element(candidates, {}, [](const auto& candidate) { return candidate.second.size(); });
  if (best == candidates.end() || platform::ArePathsEquivalent(best->first, own)) return {};
  const auto copies =
      std::ranges::count_if(best->second, [&](const fs::path& file) { return PathExists(own / file); });
  const auto sources = std::ranges::count_if(project.sources, [&](const tagSOURCEFILENODE& source) {
    return source.type == kFile && IsBelow(FullPath(project, source.path).lexically_relative(best->first));
  });
  return 2 * copies > sources && !KeptKey().Read(ComputeDigest(project, best->first)) ? best->first.string()
                                                                                      : "";
}

void KeepUsingOriginals(const tagATPROJECT& project, const std::string& originalFolder) {
  KeptKey().Write(ComputeDigest(project, originalFolder), project.file);
}

void SwitchToCopies(tagATPROJECT& project, const std::string& originalFolder) {
  const fs::path own = GetFolder(project);
  // Makes a path relative if it is inside the original folder, so that it refers to the same file in the
  // project's own folder. Makes any other path absolute. Returns whether the path was inside.
  const auto take = [&](std::string& path) {
    const fs::path full = FullPath(project, path), place = full.lexically_relative(originalFolder);
    path = IsBelow(place) ? place : full;
    return IsBelow(place);
  };
  for (tagSOURCEFILENODE& source : project.sources)
    if (source.type == kFile) take(source.path);
  _FLTBUILDINFO& info = project.buildInfo;
  for (std::string* output : {&project.infobase, &project.report, &project.intermediate,
                              &project.logDirectory, &info.validatorDirectory}) {
    if (!output->starts_with('/') || take(*output)) continue;
    if (platform::GetDir(*output) == project.directory) *output = platform::GetFileName(*output);
    if (*output == project.directory) output->clear();
  }
  if (std::string master = info.master; !master.empty() && take(master))
    info.master = PathExists(own / master) ? master : FullPath(project, info.master).string();
  project.directory = own;
}

}  // namespace infobase_builder
