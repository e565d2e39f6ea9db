#include "infobase_builder/projects/filter_selection.h"

#include <algorithm>
#include <utility>

#include "filters/filter_framework_interface.h"
#include "infobase_builder/base/infobase_and_filter_session.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/resources/messages.enu.h"
#include "platform/code_page.h"
#include "platform/path.h"

namespace infobase_builder {
namespace {

bool LooksLikeUrl(std::string_view path) {
  const size_t end = path.find("://");
  return end != std::string_view::npos && end > 1 &&
         std::ranges::all_of(path.substr(0, end), platform::IsLetter);
}

// Returns the filters that recognize the file, or all filters if none does. Returns nullopt if the framework
// reports an error.
std::optional<Tools> FindCandidates(const std::string& path, Tools& filters, bool* isRecognized) {
  std::vector<char*> keys;
  for (Tool& filter : filters) keys.push_back(filter.key.data());
  keys.push_back(nullptr);
  if (TavFlt_AutoDetectByEliminationA(GetToolSession(), path.c_str(), keys.data()) != 0) return std::nullopt;
  Tools left;
  for (char** key = keys.data(); *key; ++key) left.push_back(filters[GetFltIndexByName(*key, filters)]);
  *isRecognized = !left.empty();
  if (left.empty()) return filters;
  // Move variants to the end, because the first filter is suggested to the user. Variants are for special
  // cases: "Ascii (OEM) Text", for example, would garble most text files.
  std::ranges::stable_partition(left,
                                [](const Tool& filter) { return filter.key == GetBaseTool(filter.key); });
  return left;
}

constexpr char kPicture[] = "picture";

// Returns the group of files to which the user's decision "Skip" applies: all pictures, or all files with the
// same extension.
std::string GetKind(std::string_view path) {
  constexpr std::string_view kExtensions =
      " .bmp .emf .gif .heic .ico .jpe .jpeg .jpg .png .psd .svg .tif .tiff .webp .wmf ";
  const std::string extension = platform::ToLower(platform::FindPathComponents(path).extension);
  return kExtensions.find(' ' + extension + ' ') == kExtensions.npos ? extension : kPicture;
}

}  // namespace

const std::optional<SourceType>& ADDFILES::FindSourceType(const std::string& keyOrName) {
  const auto [entry, isNew] = resolved.try_emplace(keyOrName);
  if (!isNew) return entry->second;
  const std::string key = GetFilterDescByName(keyOrName, FLTTYPE_FROM)
                              ? keyOrName
                              : GetFilterNameByDesc(keyOrName, FLTTYPE_FROM).value_or("");
  if (const auto name = GetFilterDescByName(key, FLTTYPE_FROM))
    entry->second = {key, *name, ReadToolValue(key, FLTTYPE_FROM, "URL") == "1" ? kUrl : kFile};
  return entry->second;
}

int32_t DetectFileType(const std::string& path, ADDFILES& addedFiles, std::string* filter) {
  if (!CheckFilterList(addedFiles.fileFilters, FLTTYPE_FROM)) return kStopAdding;
  bool isRecognized = false;
  const std::optional<Tools> candidates = FindCandidates(path, addedFiles.fileFilters, &isRecognized);
  if (!candidates) {
    ATMessage(kWarning, msg::kCannotDetectFormat, {path});
    return kSkipped;
  }
  const std::string kind = GetKind(path);
  // Pictures are never treated as documents, although several text filters accept .svg files.
  const bool isDocument = isRecognized && kind != kPicture;
  if (!isDocument && addedFiles.skipped.contains(kind)) return kSkipped;
  std::set<std::string>& remembered = addedFiles.chosenForAll[isRecognized];
  const auto chosen =
      std::ranges::find_if(*candidates, [&](const Tool& tool) { return remembered.contains(tool.key); });
  *filter = (chosen == candidates->end() ? candidates->front() : *chosen).key;
  if (candidates->size() == 1 || chosen != candidates->end()) return 0;

  const TypeChoice choice = GetUser().ChooseFileType(path, *candidates, isRecognized);
  if (choice.kind == TypeChoice::kSkip) {
    if (!isDocument) addedFiles.skipped.insert(kind);
    return kSkipped;
  }
  if (choice.kind == TypeChoice::kCancel) addedFiles.stopReason = msg::kTypeNotChosen;
  if (choice.kind == TypeChoice::kCancel || choice.kind == TypeChoice::kNobodyAsked) return kStopAdding;
  *filter = (*candidates)[choice.candidate].key;
  if (choice.kind == TypeChoice::kAllFiles) remembered.insert(*filter);
  return 0;
}

int32_t ATProject_InsertFile(tagATPROJECT& project, ADDFILES& session, const std::string& path,
                             const std::string& filter, const std::string& options) {
  if (path.empty() || HasLineBreak(path)) {
    ATMessage(kWarning, msg::kNameHasLineBreak, {path});
    return kSkipped;
  }
  const bool isFirst = !session.resolved.contains(filter);
  std::optional<SourceType> type = session.FindSourceType(filter);
  if (!type && !filter.empty()) {
    if (isFirst) ATMessage(kError, msg::kCannotLoadFilterForFile, {filter, path});
    // Filters for files can't read URLs, so keep the unknown filter.
    if (LooksLikeUrl(path)) type = {filter, filter, kUrl};
  }
  if (!type) {
    project.detectionUsed = true;
    std::string detected;
    if (const int32_t result = DetectFileType(JoinPath(project.directory, path), session, &detected))
      return result;
    type = session.FindSourceType(detected).value_or(SourceType{detected, detected});
  }
  project.sources.push_back({path, type->filter, options, type->description, type->type});
  return 0;
}

void SetNewFilter(tagSOURCEFILENODE& source, const Tool& filter) {
  source.filter = filter.key;
  source.description = filter.name;
  source.options.clear();
}

bool ReplaceMissingFilters(tagATPROJECT& project) {
  ADDFILES adding;
  bool changed = false, isCanceled = false;
  for (tagSOURCEFILENODE& source : project.sources) {
    std::string key = adding.FindSourceType(source.filter) ? source.filter : GetBaseTool(source.filter);
    if (!adding.FindSourceType(key) && source.type == kUrl) {
      source.description = source.filter;
      continue;
    }
    if (!adding.FindSourceType(key)) {
      const int32_t result = isCanceled ? kStopAdding : DetectFileType(project.GetPath(source), adding, &key);
      isCanceled = result == kStopAdding;
      if (result != 0) key = kFlatFileFilter;
    }
    const SourceType type = adding.FindSourceType(key).value_or(SourceType{key, key});
    if (type.filter != source.filter) {
      SetNewFilter(source, {type.filter, type.description});
      changed = true;
    }
    changed |= std::exchange(source.description, type.description) != type.description;
  }
  return changed;
}

}  // namespace infobase_builder
