#include "infobase_builder/builds/reader_notes_file_finder.h"

#include <algorithm>
#include <filesystem>
#include <memory>

#include "common/infobase_locator.h"
#include "filters/kit/infobase_opening.h"
#include "filters/kit/session.h"
#include "infobase_builder/base/infobase_and_filter_session.h"
#include "infobase_builder/builds/build_run.h"
#include "platform/path.h"

namespace infobase_builder {
namespace {

using Infobase = std::unique_ptr<tagTAV, decltype(&Tav_CloseInfobase)>;
enum : uint32_t { kWithMaster = 0, kFileAlone = 1 };

Infobase Open(const std::string& path, const std::string& passPhrase, uint32_t masterDepth) {
  const tagTAVOPENOPTIONSA options{
      .size = sizeof options, .masterDepth = masterDepth, .access = 1, .fixedAccess = true};  // 1: read-only
  tagTAV* opened = nullptr;
  flt::OpenInfobase(GetToolSession()->manager, path, passPhrase, options, &opened);
  return {opened, Tav_CloseInfobase};
}

}  // namespace

std::vector<std::string> FindShadowFiles(const std::string& infobase, const std::string& passPhrase) {
  std::vector<std::string> names;
  // Keep the infobase open, so that its shadow files can be opened without its pass phrase.
  const Infobase master = Open(infobase, passPhrase, kWithMaster);
  const bool isLocked = !master && NeedsPassPhrase(infobase);
  if (!master && !isLocked) return names;
  // Reports whether a shadow file belongs to this infobase. Opens only the shadow file itself, because it may
  // name any other infobase as its master.
  const auto namesInfobase = [&](const std::string& shadow) {
    char locator[TAV_PATH_SIZE] = "";
    const Infobase alone = Open(shadow, passPhrase, kFileAlone);
    return alone && Tav_GetMasterUILA(alone.get(), locator) == TAV_OK &&
           platform::ArePathsEquivalent(std::string(common::SplitUIL(locator).path), infobase);
  };
  std::error_code ignored;
  for (const auto& file : std::filesystem::directory_iterator(platform::GetDir(infobase), ignored)) {
    const std::string path = file.path();
    if (!platform::EqualNoCase(file.path().extension().string(), ".sdw")) continue;
    if (isLocked ? NeedsPassPhrase(path) : namesInfobase(path) && Open(path, passPhrase, kWithMaster))
      names.push_back(platform::GetFileName(path));
  }
  std::ranges::sort(names);
  return names;
}

}  // namespace infobase_builder
