#include "filters/framework/pipeline/source_merger.h"

#include <algorithm>
#include <utility>

#include "manager/tav.h"
#include "platform/code_page.h"

namespace framework {

using platform::EqualNoCase;
using platform::ToLower;

namespace {

bool DefinesFormat(const flt::Code& code) {
  if (code.code != TF_DEFINE_LEVEL_STYLE) return false;
  const tagFLTCHARPARADEF definition = code.StyleDefinition();
  return (definition.charFormat && definition.charFormat->mask != 0) ||
         (definition.paraFormat && definition.paraFormat->mask != 0);
}

}  // namespace

void SourceMerger::UseInfobaseLevels() {
  constexpr tagTAVID kNormal{};
  tagTAV* infobase = nullptr;
  if (next_(TF_GET_BUILD_TO_TAV, &infobase) != 0 || !infobase) return;
  tagTAVID level;
  char name[TAV_NAME_SIZE];
  for (uint32_t depth = 1; Tav_GetLevelByDepth(infobase, depth, &level) == TAV_OK && level != kNormal;
       ++depth)
    if (Tav_GetLevelNameA(infobase, &level, name) == TAV_OK) levels_.push_back({name});
}

void SourceMerger::BeginSource(bool isDocument) {
  destinations_.merge(source_.destinations);
  source_ = {.isLaterDocument = isDocument && !std::exchange(isFirst_, false),
             .mergesLevels = isDocument && !levels_.empty(),
             .documentNumber = isDocument ? ++documentCount_ : 0};
  ++sourceCount_;
  previousLevelCount_ = levels_.size();
  hasRecords_ = hasHeadings_ = false;
}

int32_t SourceMerger::Write(void* context, TFCODE code, const void* data, uintptr_t number) {
  return static_cast<SourceMerger*>(context)->WriteCode({code, data, number});
}

int32_t SourceMerger::WriteCode(const flt::Code& code) {
  switch (code.code) {
    case TF_ADD_LEVEL:
    case TF_DEFINE_LEVEL_STYLE:
      return DefineLevel(code);
    case TF_RECORD_NEW:
    case TF_APPLY_LEVEL:
      return ApplyLevel(code);
    case TF_RENAME_LEVEL:
      return RenameLevel(code);
    case TF_REMOVE_LEVEL:
      return Remove(code);
    case TF_INCLUDE_DEF:
    case TF_INCLUDE_TMF:
    case TF_INCLUDE_FILE:
      return IncludeFile(code);
    case TF_JUMPDEST:
      return AddDestination(code);
    case TF_JUMP_LINK:
      return WriteJump(code);
    case TF_HEADER:
    case TF_FOOTER:
    case TF_TITLE:
    case TF_ABSTRACT:
    case TF_AUTHOR:
    case TF_SUBJECT:
    case TF_REMARK:
      return source_.isLaterDocument ? TFERR_REFUSED : next_(code);
    default:
      return next_(code);
  }
}

int32_t SourceMerger::DefineLevel(const flt::Code& code) {
  const std::string_view name = code.Name();
  if (IsNormalLevel(name)) return next_(code);
  auto level = Find(name);
  if (code.code == TF_ADD_LEVEL) source_.mergesLevels = false;
  if (source_.mergesLevels && level == levels_.end() && !FindMappedLevel(name)) {
    const size_t next = source_.lastLevel.empty() ? 0 : Find(source_.lastLevel) - levels_.begin() + 1;
    if (next < previousLevelCount_)
      source_.mappedLevels.emplace(ToLower(name), MappedLevel{levels_[next].name});
  }
  if (MappedLevel* const mappedLevel = FindMappedLevel(name)) {
    source_.lastLevel = mappedLevel->name;
    if (!DefinesFormat(code)) return 0;
    mappedLevel->hasStyle = true;
    return next_(TF_DEFINE_PARA_STYLE, code.data, code.number);
  }
  source_.lastLevel = name;
  if (level == levels_.end()) level = levels_.insert(level, {std::string(name)});
  if (DefinesFormat(code)) {
    const bool hasEarlierFormat = level->formatSource != 0 && level->formatSource != sourceCount_;
    if (hasEarlierFormat && source_.documentNumber != 0) return TFERR_KEPT;
    level->formatSource = sourceCount_;
  }
  return next_(code);
}

int32_t SourceMerger::ApplyLevel(const flt::Code& code) {
  hasRecords_ = true;
  hasHeadings_ = hasHeadings_ || !IsNormalLevel(code.Name());
  const MappedLevel* const mappedLevel = FindMappedLevel(code.Name());
  if (!mappedLevel) return next_(code);
  const int32_t result = next_(code.code, mappedLevel->name.c_str(), code.number);
  if (result == 0 && mappedLevel->hasStyle) next_(TF_PARA_STYLE, code.data);
  return result;
}

// Renames a level. Some readers define a level before they know its real name, and rename it later.
//
// If the output uses an existing level instead of this one, it contains only a paragraph style with the old
// name. This style is removed, because the reader itself defines a style with the real name. Otherwise, the
// level is renamed. If a chain filter or a definition file has already created a level with the real name,
// that level is used instead.
int32_t SourceMerger::RenameLevel(const flt::Code& code) {
  if (const MappedLevel* const mappedLevel = FindMappedLevel(code.Name())) {
    source_.mappedLevels.emplace(ToLower(code.SecondName()), MappedLevel{mappedLevel->name, true});
    return Remove({TF_REMOVE_LEVEL, code.data});
  }
  const auto level = Find(code.Name()), levelWithNewName = Find(code.SecondName());
  if (level == levels_.end()) return next_(code);
  // If a level with the new name already exists, remove the old one. Levels from earlier sources are not
  // removed, because they may already have headings.
  if (!IsFromEarlierSource(level) && levelWithNewName != levels_.end() && levelWithNewName != level)
    return Remove({TF_REMOVE_LEVEL, code.data});
  level->name = code.SecondName();
  return next_(code);
}

int32_t SourceMerger::Remove(const flt::Code& code) {
  if (const auto mapped = source_.mappedLevels.extract(ToLower(code.Name())))
    return mapped.mapped().hasStyle ? next_(TF_REMOVE_PARA_STYLE, code.data) : 0;
  const auto level = Find(code.Name());
  if (level == levels_.end()) return next_(code);
  // Readers remove the levels that a document defines but doesn't use. Keep levels from earlier sources,
  // which may need them.
  if (source_.documentNumber != 0 && IsFromEarlierSource(level)) return TFERR_KEPT;
  levels_.erase(level);
  return next_(code);
}

int32_t SourceMerger::IncludeFile(const flt::Code& code) {
  Source outer = std::exchange(source_, {});
  const int32_t result = next_(code);
  source_ = std::move(outer);
  return result;
}

int32_t SourceMerger::AddDestination(const flt::Code& code) {
  if (source_.documentNumber == 0 || !code.data) return next_(code);
  source_.destinations.insert(ToLower(code.Name()));
  return next_(code.code, MakeUniqueDestinationName(code.Name()).c_str(), code.number);
}

int32_t SourceMerger::WriteJump(const flt::Code& code) {
  const auto* const link = static_cast<const FLTJUMPLINK*>(code.data);
  if (!link || !link->destination || link->infobaseId || link->locator) return next_(code);
  const std::string destination = MakeUniqueDestinationName(link->destination);
  FLTJUMPLINK changedLink = *link;
  changedLink.destination = destination.c_str();
  return next_(code.code, &changedLink, code.number);
}

// Returns the name under which a link destination in the current document is written to the output. If an
// earlier document has a destination with the same name, the number of the current document is appended.
// Names that contain a "#" are never changed: they belong to web pages, and links from other sources use
// them.
std::string SourceMerger::MakeUniqueDestinationName(std::string_view name) const {
  constexpr size_t kSuffixLength = 16;
  if (source_.documentNumber == 0 || name.find('#') != name.npos || !destinations_.contains(ToLower(name)))
    return std::string(name);
  return std::string(name.substr(0, TAV_NAME_SIZE - kSuffixLength)) + " (" +
         std::to_string(source_.documentNumber) + ")";
}

bool SourceMerger::IsNormalLevel(std::string_view name) {
  if (name.empty() || EqualNoCase(name, "Normal Level")) return true;
  if (!normalLevel_) {
    constexpr tagTAVID kNormal{};
    tagTAV* infobase = nullptr;
    char infobaseName[TAV_NAME_SIZE] = "";
    if (next_(TF_GET_BUILD_TO_TAV, &infobase) == 0 && infobase)
      Tav_GetLevelNameA(infobase, &kNormal, infobaseName);
    normalLevel_ = infobaseName;
  }
  return EqualNoCase(name, *normalLevel_);
}

std::vector<SourceMerger::Level>::iterator SourceMerger::Find(std::string_view name) {
  return std::ranges::find_if(levels_, [&](const Level& level) { return EqualNoCase(level.name, name); });
}

bool SourceMerger::IsFromEarlierSource(std::vector<Level>::const_iterator level) const {
  return static_cast<size_t>(level - levels_.begin()) < previousLevelCount_;
}

SourceMerger::MappedLevel* SourceMerger::FindMappedLevel(std::string_view name) {
  if (source_.mappedLevels.empty() || name.empty()) return nullptr;
  const auto found = source_.mappedLevels.find(ToLower(name));
  return found == source_.mappedLevels.end() ? nullptr : &found->second;
}

}  // namespace framework
