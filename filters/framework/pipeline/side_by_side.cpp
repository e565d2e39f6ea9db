/*
 * Passes the codes of several sources on to `next_` so that they fit into one infobase. `Write`
 * hands each code to `WriteCode`, which changes it, refuses it or forwards it as it is. A
 * document's unknown levels take the places of existing ones in order, and destination names that
 * earlier documents have used get a number. `TakeLevelsOfInfobase` must run before `BeginSource`,
 * which merges levels only if `levels_` isn't empty, and `BeginSource` must precede the codes of
 * its source.
 */
#include "filters/framework/pipeline/side_by_side.h"

#include <algorithm>
#include <utility>

#include "manager/tav.h"
#include "platform/code_page.h"

namespace framework {

using platform::EqualNoCase;
using platform::ToLower;

void SideBySide::TakeLevelsOfInfobase() {
  constexpr tagTAVID kNormal{};
  tagTAV* infobase = nullptr;
  if (next_(TF_GET_BUILD_TO_TAV, &infobase) != 0 || !infobase) return;
  tagTAVID level;
  char name[TAV_NAME_SIZE];
  // `NameLevel` relies on the order by depth that this loop gives to `levels_`. Reaching the
  // normal level ends the list.
  for (uint32_t depth = 1; Tav_GetLevelByDepth(infobase, depth, &level) == TAV_OK && level != kNormal;
       ++depth)
    if (Tav_GetLevelNameA(infobase, &level, name) == TAV_OK) levels_.emplace_back(name);
}

void SideBySide::BeginSource(bool isDocument) {
  // Must happen before `source_` is replaced. From now on, the previous source's names count as
  // taken.
  destinations_.merge(source_.destinations);
  // Only a document uses up `isFirst_`, because `&&` skips the exchange for other sources.
  // Documents are numbered from 1, and 0 marks a source that isn't one.
  source_ = {.isLaterDocument = isDocument && !std::exchange(isFirst_, false),
             .mergesLevels = isDocument && !levels_.empty(),
             .document = isDocument ? ++documents_ : 0};
  levelsBefore_ = levels_.size();
  hasRecords_ = hasHeadings_ = false;
}

int32_t SideBySide::Write(void* context, TFCODE code, const void* data, uintptr_t number) {
  return static_cast<SideBySide*>(context)->WriteCode({code, data, number});
}

int32_t SideBySide::WriteCode(const flt::Code& code) {
  switch (code.code) {
    case TF_ADD_LEVEL:
    case TF_DEFINE_LEVEL_STYLE:
      return NameLevel(code);
    case TF_RECORD_NEW:
    case TF_APPLY_LEVEL:
      return ApplyLevel(code);
    case TF_RENAME_LEVEL:
      return Rename(code);
    case TF_REMOVE_LEVEL:
      return Remove(code);
    case TF_INCLUDE_DEF:
    case TF_INCLUDE_TMF:
    case TF_INCLUDE_FILE:
      return Include(code);
    case TF_JUMPDEST:
      return NameDestination(code);
    case TF_JUMP_LINK:
      return Jump(code);
    case TF_HEADER:
    case TF_FOOTER:
    case TF_TITLE:
    case TF_ABSTRACT:
    case TF_AUTHOR:
    case TF_SUBJECT:
    case TF_REMARK:
      // `next_` doesn't get these codes from a later document, so they can't replace what the
      // first one has set.
      return source_.isLaterDocument ? TFERR_REFUSED : next_(code);
    default:
      return next_(code);
  }
}

int32_t SideBySide::NameLevel(const flt::Code& code) {
  const std::string_view name = code.Name();
  if (IsNormal(name)) return next_(code);
  const bool isKnown = Find(name) != levels_.end();
  if (code.code == TF_ADD_LEVEL) source_.mergesLevels = false;
  if (source_.mergesLevels && !isKnown && !FindPlace(name)) {
    // An unknown level takes the place after the last one named. With levels A, B and C from
    // before, a document that defines B and then X gets X at C. A further Y finds no place left
    // and becomes a new level.
    const size_t next = source_.lastPlace.empty() ? 0 : Find(source_.lastPlace) - levels_.begin() + 1;
    if (next < levelsBefore_) source_.places.emplace(ToLower(name), levels_[next]);
  }
  const std::string* const place = FindPlace(name);
  source_.lastPlace = place ? *place : name;
  if (place) return next_(TF_DEFINE_PARA_STYLE, code.data, code.number);
  if (!isKnown) levels_.emplace_back(name);
  return next_(code);
}

int32_t SideBySide::ApplyLevel(const flt::Code& code) {
  hasRecords_ = true;
  hasHeadings_ = hasHeadings_ || !IsNormal(code.Name());
  const std::string* const place = FindPlace(code.Name());
  if (!place) return next_(code);
  const int32_t answer = next_(code.code, place->c_str(), code.number);
  // The record gets the existing level, and the paragraph style with the source's own name,
  // defined in `NameLevel`, is applied on top.
  if (answer == 0) next_(TF_PARA_STYLE, code.data);
  return answer;
}

// A reader that learns late what a level is called defines the style of that name by itself.
int32_t SideBySide::Rename(const flt::Code& code) {
  if (const std::string* const place = FindPlace(code.Name())) {
    // Copies the place first, because `Remove` erases the entry to which `place` points.
    source_.places.emplace(ToLower(code.SecondName()), *place);
    return Remove({TF_REMOVE_LEVEL, code.data});
  }
  if (const auto level = Find(code.Name()); level != levels_.end()) *level = code.SecondName();
  return next_(code);
}

int32_t SideBySide::Remove(const flt::Code& code) {
  // A name with a place exists only as a paragraph style. The level behind it belongs to the
  // infobase or an earlier source and must stay.
  if (source_.places.erase(ToLower(code.Name()))) return next_(TF_REMOVE_PARA_STYLE, code.data);
  if (const auto level = Find(code.Name()); level != levels_.end()) levels_.erase(level);
  return next_(code);
}

int32_t SideBySide::Include(const flt::Code& code) {
  // Codes that arrive while `next_` handles the inclusion must not use the places of the including
  // source, which are restored afterwards.
  Source outer = std::exchange(source_, {});
  const int32_t answer = next_(code);
  source_ = std::move(outer);
  return answer;
}

int32_t SideBySide::NameDestination(const flt::Code& code) {
  if (source_.document == 0 || !code.data) return next_(code);
  // `OwnDestination` looks only in `destinations_`, so a name doesn't collide with its own source.
  // Links that precede their destination therefore get the same new name.
  source_.destinations.insert(ToLower(code.Name()));
  return next_(code.code, OwnDestination(code.Name()).c_str(), code.number);
}

int32_t SideBySide::Jump(const flt::Code& code) {
  const auto* const link = static_cast<const FLTJUMPLINK*>(code.data);
  if (!link || !link->destination || link->infobaseId || link->locator) return next_(code);
  const std::string destination = OwnDestination(link->destination);
  FLTJUMPLINK own = *link;
  own.destination = destination.c_str();
  return next_(code.code, &own, code.number);
}

// A web page's names hold the page, and lead there from any source.
std::string SideBySide::OwnDestination(std::string_view name) const {
  constexpr size_t kRoom = 16;
  if (source_.document == 0 || name.find('#') != name.npos || !destinations_.contains(ToLower(name)))
    return std::string(name);
  // If document 1 has "Intro", document 2 gets "Intro (2)". Long names are cut to leave room for
  // the suffix.
  return std::string(name.substr(0, TAV_NAME_SIZE - kRoom)) + " (" + std::to_string(source_.document) + ")";
}

bool SideBySide::IsNormal(std::string_view name) {
  if (name.empty() || EqualNoCase(name, "Normal Level")) return true;
  if (!normalLevel_) {
    constexpr tagTAVID kNormal{};
    tagTAV* infobase = nullptr;
    char given[TAV_NAME_SIZE] = "";
    if (next_(TF_GET_BUILD_TO_TAV, &infobase) == 0 && infobase) Tav_GetLevelNameA(infobase, &kNormal, given);
    // Stored even if the name couldn't be read, so the infobase is asked once. An empty result
    // matches nothing below, because `name` isn't empty here.
    normalLevel_ = given;
  }
  return EqualNoCase(name, *normalLevel_);
}

std::vector<std::string>::iterator SideBySide::Find(std::string_view name) {
  return std::ranges::find_if(levels_, [&](const std::string& level) { return EqualNoCase(level, name); });
}

const std::string* SideBySide::FindPlace(std::string_view name) const {
  if (source_.places.empty() || name.empty()) return nullptr;
  const auto found = source_.places.find(ToLower(name));
  return found == source_.places.end() ? nullptr : &found->second;
}

}  // namespace framework
