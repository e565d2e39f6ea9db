// Detects which import filter can read a file, and gets a filter's information about a file.
#include <algorithm>

#include "filters/framework/tools/attached_filter_settings.h"
#include "filters/framework/tools/filter_plugin_loader.h"
#include "filters/framework/tools/tool_session.h"
#include "filters/kit/entry_point_macros.h"
#include "platform/code_page.h"

using namespace framework;

namespace framework {
namespace {

enum class Match { kNone, kWeak, kStrong };

struct Candidate {
  char* name;
  ISMYFILE state = ISMYFILE_UNDECIDED;
};

Match MatchPattern(std::string_view pattern, std::string_view name) {
  if (pattern == "*" || pattern == "*.*") return Match::kWeak;
  if (pattern.find('*') == std::string_view::npos) return pattern == name ? Match::kStrong : Match::kNone;
  Match match = Match::kStrong;
  for (size_t star; (star = pattern.find('*')) != std::string_view::npos; pattern.remove_prefix(star + 1)) {
    if (star == 0) continue;
    const size_t found = name.find(pattern.substr(0, star));
    if (found == std::string_view::npos) return Match::kNone;
    name.remove_prefix(found + star);
    match = Match::kWeak;
  }
  return name.ends_with(pattern) ? match : Match::kNone;
}

Match MatchPatterns(std::string_view patterns, std::string_view name) {
  Match best = Match::kNone;
  while (!patterns.empty()) {
    const size_t end = std::min(patterns.find_first_of(" ;,"), patterns.size());
    if (end) best = std::max(best, MatchPattern(patterns.substr(0, end), name));
    patterns.remove_prefix(std::min(end + 1, patterns.size()));
  }
  return best;
}

ISMYFILE TestFileWithTransform(tagTOOLSESSION* tool, const AttachedTool& transform, const char* file) {
  const auto key = FindToolKey(tool, FLTTYPE_TRANSFORM, transform.name);
  if (!key) return ISMYFILE_UNKNOWN;
  if (const auto fixed = key->ReadNumber("IsMyFile")) return static_cast<ISMYFILE>(*fixed);
  const auto test = LoadOptionalProcedure(tool, FLTTYPE_TRANSFORM, transform.name, "IsMyFile");
  return test && test->address ? test->GetAddressAs<FLTISMYFILEPROC>()(tool, transform.options.get(), file)
                               : ISMYFILE_UNKNOWN;
}

ISMYFILE TestFile(tagTOOLSESSION* tool, const char* name, const char* file) {
  const auto key = FindToolKey(tool, FLTTYPE_FROM, name);
  if (!key) return ISMYFILE_UNKNOWN;
  for (const AttachedTool& transform : ListAttachedTools(tool, FLTTYPE_TRANSFORM, &*key, "")) {
    if (const ISMYFILE result = TestFileWithTransform(tool, transform, file); result != ISMYFILE_UNKNOWN)
      return result;
  }
  const auto test = LoadOptionalProcedure(tool, FLTTYPE_FROM, name, "IsMyFile");
  if (!test || !test->address) return ISMYFILE_UNKNOWN;
  return test->GetAddressAs<FLTISMYFILEPROC>()(tool, flt::OpenOptions(&*key, "").get(), file);
}

// Reports whether the result of the filter's file test is unreliable. This is the case if the filter has
// transforms, but none of them can test files: the filter has then tested the original file, although it
// would read the converted one.
bool HasSilentTransforms(tagTOOLSESSION* tool, const char* name, const char* file) {
  const auto key = FindToolKey(tool, FLTTYPE_FROM, name);
  if (!key) return false;
  const auto transforms = ListAttachedTools(tool, FLTTYPE_TRANSFORM, &*key, "");
  return !transforms.empty() && std::ranges::all_of(transforms, [&](const AttachedTool& transform) {
    return TestFileWithTransform(tool, transform, file) == ISMYFILE_UNKNOWN;
  });
}

void Eliminate(tagTOOLSESSION* tool, const char* file, std::vector<Candidate>& candidates) {
  const auto countAccepted = [&] { return std::ranges::count(candidates, ISMYFILE_YES, &Candidate::state); };
  const auto removeRejected = [&] {
    const bool hasWinner = countAccepted() > 0;
    std::erase_if(candidates, [&](const Candidate& candidate) {
      return hasWinner ? candidate.state != ISMYFILE_YES : candidate.state == ISMYFILE_NO;
    });
  };
  const auto match = [&,
                      name = platform::ToLower(flt::GetPtrToBaseFileName(file))](const Candidate& candidate) {
    return MatchPatterns(platform::ToLower(GetFilePatterns(tool, FLTTYPE_FROM, candidate.name)), name);
  };

  for (Candidate& candidate : candidates) {
    const ISMYFILE result = candidates.size() > 1 ? TestFile(tool, candidate.name, file) : ISMYFILE_UNKNOWN;
    if (result == ISMYFILE_NO || result == ISMYFILE_YES) candidate.state = result;
    if (result == ISMYFILE_NO && match(candidate) == Match::kStrong &&
        HasSilentTransforms(tool, candidate.name, file))
      candidate.state = ISMYFILE_YES;
  }
  // Some filters are marked as a last resort, because they are slow. If another filter has recognized the
  // file's content, exclude them.
  if (countAccepted() > 0) {
    for (Candidate& candidate : candidates) {
      if (candidate.state == ISMYFILE_UNDECIDED &&
          ReadToolValue(tool, FLTTYPE_FROM, candidate.name, "LastResort") == "1")
        candidate.state = ISMYFILE_NO;
    }
  }
  for (Candidate& candidate : candidates) {
    if (candidate.state != ISMYFILE_UNDECIDED) continue;
    const Match found = match(candidate);
    if (found != Match::kWeak) candidate.state = found == Match::kStrong ? ISMYFILE_YES : ISMYFILE_NO;
  }
  removeRejected();
  if (countAccepted() < 2) return;
  for (Candidate& candidate : candidates) {
    if (match(candidate) == Match::kNone) candidate.state = ISMYFILE_UNDECIDED;
  }
  removeRejected();
}

}  // namespace
}  // namespace framework

int32_t TavFlt_AutoDetectByEliminationA(tagTOOLSESSION* tool, const char* file, char** names) {
  if (!file || !names) return TFERR_PARAMETER;
  return RunEntryPoint(tool, [&] {
    std::vector<Candidate> candidates;
    for (char** name = names; *name; ++name) candidates.push_back({*name});
    Eliminate(tool, file, candidates);
    *std::ranges::transform(candidates, names, &Candidate::name).out = nullptr;
    return 0;
  });
}

int32_t TavFlt_GetFileInfo(tagTOOLSESSION* tool, const char* type, const char* name, const char* file,
                           const char* options, tagTAVFLT_FILE_INFO* info) {
  if (!type || !name || !info) return TFERR_GENERAL;
  return flt::CatchExceptions(nullptr, [&]() -> int32_t {
    const std::unique_ptr<ToolSession> own = MakePrivateSession(tool);
    if (!own || !FindToolKey(own.get(), type, name)) return TFERR_GENERAL;
    const auto loaded = LoadOptionalProcedure(own.get(), type, name, "FileInfo");
    if (!loaded || !loaded->address) return TFERR_NO_TOOL;
    return loaded->GetAddressAs<FLTFILEINFOPROC>()(
        own.get(), flt::OpenOptions(&loaded->key, flt::ToStringView(options)).get(), file, info);
  });
}
