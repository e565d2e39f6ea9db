/*
 * Adds and changes heading levels and paragraph styles during an import. Definitions of new levels
 * wait in `pending_` until CreatePendingLevels writes the normal level, merges pending levels into
 * existing ones if requested, and creates the rest. Definitions of levels that the user already
 * had may wait in `keptDefinitions_` for ApplyDeferredDefinitions. Links to a next style that
 * doesn't exist yet wait in `unlinked_` and are tried again after new definitions. Names that
 * can't be added while others use the infobase go to `rejected_`, and become an error only when
 * one of the check functions is called.
 */
#include "filters/framework/infobase_writer/heading_level_writer.h"

#include <algorithm>
#include <utility>

#include "filters/framework/infobase/properties_and_name_lists.h"
#include "filters/framework/infobase/strings.enu.h"
#include "filters/kit/character_and_paragraph_formats.h"
#include "platform/code_page.h"

namespace framework::infobase {

using flt::ImportTarget;

namespace {

constexpr uint32_t kAllMembers = UINT32_MAX;
// The normal level has the empty ID. This is why the code below uses IsNone to recognize it.
constexpr tagTAVID kNormalLevel{};
constexpr tagTAVSTYLE kNoNext{sizeof(tagTAVSTYLE)};
// A point has 20 twips, so this is 10 points.
constexpr int32_t kNewInfobaseFontSize = 200;  // of the normal level, in twips

std::string GetNormalName(tagTAV* infobase) {
  char name[TAV_NAME_SIZE] = "";
  Tav_GetLevelNameA(infobase, &kNormalLevel, name);
  return name;
}

// Fills in default values for the attributes that a definition doesn't set, because the manager only accepts
// complete formats.
void Complete(tagTAVCHARA& charFormat, tagTAVPARA& paraFormat, std::optional<int32_t> fontSize = {}) {
  tagTAVCHARA completeChar;
  flt::FltSetDefaultCharAttr(&completeChar);
  // Set before the merge, so that a font size in the definition takes precedence over it.
  if (fontSize) completeChar.fontSize = *fontSize;
  flt::FltMergeCharAttr(&completeChar, &charFormat);
  tagTAVPARA completePara;
  flt::FltSetDefaultParaAttr(&completePara);
  flt::FltMergeParaAttr(&completePara, &paraFormat);
  // After the merge, each member has a value, either from the definition or from the defaults, so
  // the masks can declare all of them as set.
  completeChar.mask = completePara.mask = kAllMembers;
  flt::FltCheckParaAttr(&completePara, true);
  charFormat = completeChar;
  paraFormat = completePara;
}

// Keeps the first error of a sequence: First(0, 5) is 5 and First(3, 5) is 3. Both arguments are
// evaluated before the call, so the later step runs even after an error.
int32_t First(int32_t earlier, int32_t later) {
  return earlier != 0 ? earlier : later;
}

}  // namespace

// Without a definition, this is only a name, as Add creates it. `isDefined` stays false, so that
// DefineLevel can still fill it in later.
HeadingLevelWriter::Definition::Definition(std::string name, const tagFLTCHARPARADEF* definition)
    : name(std::move(name)), isDefined(definition != nullptr) {
  if (!definition) return;
  mode = definition->mode;
  if (definition->charFormat) charFormat = *definition->charFormat;
  if (definition->paraFormat) paraFormat = *definition->paraFormat;
  nextKind = definition->nextKind;
  nextName = NullToEmpty(definition->nextName);
}

HeadingLevelWriter::HeadingLevelWriter(const FilterErrorLogger& host, tagTAV* infobase,
                                       flt::ImportTarget target, bool mergesLevels)
    : host_(host),
      infobase_(infobase),
      target_(target),
      mergesLevels_(mergesLevels),
      normalName_(GetNormalName(infobase)),
      normal_(normalName_, nullptr) {
  std::vector<std::string> names;
  // Only for this target are existing levels protected from the imported formats. For others the
  // list stays empty, so DefineLevel changes existing levels immediately.
  if (target == ImportTarget::kText) ListNames(infobase, Tav_CreateLevelIteratorA, &names);
  for (const std::string& name : names) {
    if (tagTAVID id; Tav_GetLevelIDA(infobase, name.c_str(), &id) == TAV_OK) existingLevels_.push_back(id);
  }
}

int32_t HeadingLevelWriter::Add(const char* name) {
  // The normal level always exists, so it never needs an entry in `pending_`.
  if (IsNormalLevel(name)) return 0;
  if (FindPendingLevel(name)) return TFERR_NOT_REDEFINED;
  pending_.emplace_back(name, nullptr);
  hasNewDefinitions_ = true;
  return 0;
}

int32_t HeadingLevelWriter::DefineLevel(const char* name, const tagFLTCHARPARADEF& block) {
  hasNewDefinitions_ = true;
  // The source infobase may have another name for its normal level. Its definition must change the
  // normal level here, not create a level with the foreign name. The check for an empty name also
  // keeps a null pointer out of the comparison.
  if (!IsEmpty(name) && name == sourceNormalName_) name = normalName_.c_str();
  // A Word document only sets the format of the normal level if there is none yet. In a new infobase, the
  // normal level has the default format, which the first imported document replaces.
  const bool replacesNormalLevel =
      !name && (target_ == ImportTarget::kEmpty || target_ == ImportTarget::kFewWords);
  // For the other targets, `name` stays null. The definition is then kept in `normal_` and written
  // later by WriteNormalLevel.
  if (replacesNormalLevel) name = normalName_.c_str();
  // Flat files and web pages use the name "Normal Level" for the normal level, which may have a different
  // name in this infobase.
  if (name && platform::EqualNoCase(name, "Normal Level") && !FindPendingLevel(name) && !Find(name))
    name = normalName_.c_str();
  Definition definition(name ? name : normalName_, &block);
  // The infobase is also empty if the user has deleted an earlier document, whose format must not remain.
  if (replacesNormalLevel) Complete(definition.charFormat, definition.paraFormat, kNewInfobaseFontSize);
  if (tagTAVID id; name && Tav_GetLevelIDA(infobase_, name, &id) == TAV_OK) {
    // A level that the user had before the import keeps its format for now.
    // ApplyDeferredDefinitions can still apply the definition. With FLTDEF_REPLACE, it is merged
    // immediately.
    if (definition.mode != FLTDEF_REPLACE && std::ranges::count(existingLevels_, id)) {
      keptDefinitions_.emplace_back(id, std::move(definition));
      return 0;
    }
    // Write the pending definition of the normal level first, if there is one. Otherwise, it would be written
    // later, and overwrite the new definition.
    const int32_t earlier = IsNone(id) ? WriteNormalLevel() : 0;
    isNormalLevelDefined_ |= IsNone(id);
    return First(earlier, MergeIntoStyle(id, definition));
  }
  // The level doesn't exist in the infobase, or `name` is null, which means the normal level.
  // IsNormalLevel comes first because FindPendingLevel needs a name.
  Definition* entry = IsNormalLevel(name) ? &normal_ : FindPendingLevel(name);
  if (!entry) entry = &pending_.emplace_back(name, nullptr);
  // An entry from Add has no definition yet, so its first definition is accepted in any mode. Only
  // a second one needs FLTDEF_REPLACE.
  if (entry->isDefined && block.mode != FLTDEF_REPLACE) return TFERR_NOT_REDEFINED;
  *entry = std::move(definition);
  needsNormalLevel_ |= entry == &normal_;
  return 0;
}

int32_t HeadingLevelWriter::DefineParaStyle(const char* name, const tagFLTCHARPARADEF& definition) {
  Definition style(name, &definition);
  Complete(style.charFormat, style.paraFormat);
  const tagTAVSTYLE next = FindNextStyle(style.nextKind, style.nextName).value_or(kNoNext);
  tagTAVID id;
  // Must be determined before the call below, which can set `id`. If others use the infobase,
  // TAV_IN_USE is harmless for a style that already exists, but an error for a new one.
  const bool exists = Tav_GetParaStyleIDA(infobase_, name, &id) == TAV_OK;
  const int32_t result =
      Tav_AddParaStyleA(infobase_, name, &next, &style.paraFormat, &style.charFormat, definition.id, &id);
  if (result == TAV_EXISTS || (exists && result == TAV_IN_USE)) return 0;
  if (result != TAV_OK) return host_.LogIfNotDefined(result, msg::kParagraphStyle);
  PostponeNextLink(false, id, style);
  // The new style may be the next style for which an entry in `unlinked_` waits, so
  // CreatePendingLevels has to run again.
  hasNewDefinitions_ = true;
  return 0;
}

int32_t HeadingLevelWriter::CreatePendingLevels() {
  // Without new definitions, there is nothing to write, and no waiting link could have found its
  // target.
  if (!std::exchange(hasNewDefinitions_, false)) return 0;
  // The order matters: the normal level comes first because Write passes its name when it adds a
  // level. Merging takes entries out of `pending_` before the rest is created. Linking comes last,
  // when the possible targets exist. An error doesn't stop the later steps.
  int32_t result = WriteNormalLevel();
  if (mergesLevels_ && !pending_.empty()) result = First(result, MergePendingLevels());
  for (const Definition& level : std::exchange(pending_, {}))
    result = First(result, Write(level.name, level));
  return First(result, LinkNextStyles());
}

void HeadingLevelWriter::CheckNotRejected(const char* name) const {
  if (IsRejected(name)) FailBecauseOfOtherUsers();
}

void HeadingLevelWriter::CheckNoneRejected() const {
  if (std::ranges::any_of(rejected_, [&](const std::string& name) { return IsRejected(name.c_str()); }))
    FailBecauseOfOtherUsers();
}

void HeadingLevelWriter::CheckCanProvide(const char* name) {
  CheckNotRejected(name);
  const Definition* const level = FindPendingLevel(name);
  // In these cases no level has to be added, so other users don't matter.
  if (!level || WillBeMerged(*level)) return;
  // The normal level always exists, so this call never adds a level. However, it first checks whether other
  // users have the infobase open.
  Definition normal(normalName_, nullptr);
  Complete(normal.charFormat, normal.paraFormat);
  tagTAVID id;
  // Only TAV_IN_USE is of interest. Any other result, such as the error that the level exists, is
  // ignored.
  if (Tav_AddLevelA(infobase_, normalName_.c_str(), normalName_.c_str(), &kNoNext, &normal.paraFormat,
                    &normal.charFormat, nullptr, &id) == TAV_IN_USE)
    FailBecauseOfOtherUsers();
}

bool HeadingLevelWriter::ChangeRejectedLevel(const char* name, const char* newName) {
  if (!IsRejected(name)) return false;
  rejected_.erase(platform::ToLower(name));
  // The new name is rejected in place of the old one. If `newName` is null, the level is just
  // forgotten.
  if (newName) rejected_.insert(platform::ToLower(newName));
  return true;
}

bool HeadingLevelWriter::RecreateLevel(const char* name, const char* newName) {
  // The level may still be pending, and waiting links to it must be written before
  // IsUsedAsNextLevel searches for them.
  CreatePendingLevels();
  tagTAVID oldId, id;
  tagTAVSTYLE next = kNoNext;
  tagTAVPARA paraFormat{sizeof paraFormat};
  tagTAVCHARA charFormat{sizeof charFormat};
  // Adding the level is the last condition, so if any of the others fails, the infobase hasn't
  // been changed.
  if (IsNormalLevel(name) || Tav_GetLevelIDA(infobase_, name, &oldId) != TAV_OK ||
      IsUsedAsNextLevel(oldId) ||  // another level or style refers to this level, so it can't be deleted
      Tav_ReadLevelA(infobase_, &oldId, &next, &paraFormat, &charFormat) != TAV_OK ||
      Tav_AddLevelA(infobase_, newName, name, &next, &paraFormat, &charFormat, nullptr, &id) != TAV_OK)
    return false;
  if (Tav_RemoveLevelA(infobase_, name) != TAV_OK) {  // headings use this level, so keep it
    // Removes the copy, so that a failure doesn't leave the same level under two names.
    Tav_RemoveLevelA(infobase_, newName);
    return false;
  }
  // Waiting links of the old level now belong to its copy, which has a new ID.
  for (Unlinked& item : unlinked_)
    if (item.isLevel && item.id == oldId) item.id = id;
  return true;
}

bool HeadingLevelWriter::IsUsedAsNextLevel(const tagTAVID& level) const {
  // Levels and paragraph styles have the same kinds of functions, so this search is written once
  // and runs for both. An item that can't be read counts as not referring to the level.
  const auto refersToLevel = [&](CreateIterator create, auto getId, auto read) {
    std::vector<std::string> names;
    ListNames(infobase_, create, &names);
    return std::ranges::any_of(names, [&](const std::string& name) {
      tagTAVID id;
      tagTAVSTYLE next = kNoNext;
      tagTAVPARA paraFormat{sizeof paraFormat};
      tagTAVCHARA charFormat{sizeof charFormat};
      return getId(infobase_, name.c_str(), &id) == TAV_OK &&
             read(infobase_, &id, &next, &paraFormat, &charFormat) == TAV_OK && next.next == level;
    });
  };
  return refersToLevel(Tav_CreateLevelIteratorA, Tav_GetLevelIDA, Tav_ReadLevelA) ||
         refersToLevel(Tav_CreateParaStyleIteratorA, Tav_GetParaStyleIDA, Tav_ReadParaStyleA);
}

int32_t HeadingLevelWriter::ApplyDeferredDefinitions() {
  int32_t result = 0;
  // The list is emptied first, so a second call doesn't apply the definitions again. All of them
  // are tried, and the first error is returned.
  for (const auto& [id, definition] : std::exchange(keptDefinitions_, {}))
    result = First(result, MergeIntoStyle(id, definition));
  return result;
}

void HeadingLevelWriter::SetSourceInfobase(tagTAV* infobase) {
  sourceNormalName_ = GetNormalName(infobase);
}

std::optional<tagTAVID> HeadingLevelWriter::Find(const char* name) const {
  if (!merged_.empty()) {
    // A merged level exists only under the name of the level that replaced it, so its original
    // name must be translated before the infobase is searched.
    if (const auto found = merged_.find(platform::ToLower(name)); found != merged_.end())
      return found->second;
  }
  tagTAVID id;
  return Tav_GetLevelIDA(infobase_, name, &id) == TAV_OK ? std::optional(id) : std::nullopt;
}

bool HeadingLevelWriter::IsNormalLevel(const char* name) const {
  return !name || platform::EqualNoCase(name, normalName_);
}

bool HeadingLevelWriter::WillBeMerged(const Definition& level) const {
  // The depth comes from the position in `pending_`, so `level` must be an element of this vector
  // and not a copy. The third element has the offset 2 and thus the depth 3. It will be merged if
  // the infobase has a level with this depth other than the normal level.
  const auto depth = static_cast<uint32_t>(&level - pending_.data()) + 1;
  tagTAVID id;
  return mergesLevels_ && Tav_GetLevelByDepth(infobase_, depth, &id) == TAV_OK && !IsNone(id);
}

void HeadingLevelWriter::FailBecauseOfOtherUsers() const {
  host_.Log(msg::kNewLevelsNeedInfobaseAlone);
  flt::Fail(TFERR_IN_USE);
}

// A level in `rejected_` may exist now: other users may have closed the infobase, so that a later attempt to
// create the level was successful.
bool HeadingLevelWriter::IsRejected(const char* name) const {
  // The set contains lowercase names, so the check ignores case.
  return rejected_.contains(platform::ToLower(name)) && !Find(name);
}

// The pointer refers to an element of `pending_`, so it becomes invalid when entries are added or
// removed.
HeadingLevelWriter::Definition* HeadingLevelWriter::FindPendingLevel(const char* name) {
  const auto found = std::ranges::find_if(
      pending_, [&](const Definition& level) { return platform::EqualNoCase(level.name, name); });
  return found == pending_.end() ? nullptr : &*found;
}

int32_t HeadingLevelWriter::MergeIntoStyle(const tagTAVID& id, const Definition& definition) {
  tagTAVSTYLE next = kNoNext;
  tagTAVPARA paraFormat{sizeof paraFormat};
  tagTAVCHARA charFormat{sizeof charFormat};
  if (const int32_t result = Tav_ReadLevelA(infobase_, &id, &next, &paraFormat, &charFormat))
    return host_.LogIfNotDefined(result, msg::kLevel);
  // The definition is merged over the current format, so attributes that it doesn't set keep their
  // values.
  flt::FltMergeCharAttr(&charFormat, &definition.charFormat);
  flt::FltMergeParaAttr(&paraFormat, &definition.paraFormat);
  charFormat.mask = paraFormat.mask = kAllMembers;
  flt::FltCheckParaAttr(&paraFormat, true);
  // If the next style doesn't exist yet, the level keeps its current link until LinkNextStyles can
  // replace it. A definition without a next kind doesn't change the link at all.
  if (definition.nextKind != 0) next = FindNextStyle(definition.nextKind, definition.nextName).value_or(next);
  PostponeNextLink(true, id, definition);
  return host_.LogIfNotChanged(Tav_WriteLevelA(infobase_, &id, &next, &paraFormat, &charFormat), msg::kLevel);
}

int32_t HeadingLevelWriter::Write(const std::string& name, Definition level) {
  Complete(level.charFormat, level.paraFormat);
  const tagTAVSTYLE next = FindNextStyle(level.nextKind, level.nextName).value_or(kNoNext);
  tagTAVID id;
  int32_t result;
  if (Tav_GetLevelIDA(infobase_, name.c_str(), &id) != TAV_OK) {
    result = Tav_AddLevelA(infobase_, name.c_str(), normalName_.c_str(), &next, &level.paraFormat,
                           &level.charFormat, nullptr, &id);
    if (result == TAV_IN_USE) {
      // This isn't an error yet, because the text may never use the level. The check functions
      // report it if it matters.
      rejected_.insert(platform::ToLower(name));
      return 0;
    }
  } else if (level.mode == FLTDEF_REPLACE) {
    result = Tav_WriteLevelA(infobase_, &id, &next, &level.paraFormat, &level.charFormat);
  } else {
    // The level exists and the definition doesn't ask to replace it, so its format stays.
    return 0;
  }
  if (result == TAV_OK) PostponeNextLink(true, id, level);
  return host_.LogIfNotChanged(result, msg::kLevel);
}

int32_t HeadingLevelWriter::WriteNormalLevel() {
  if (!std::exchange(needsNormalLevel_, false)) return 0;
  Definition level = normal_;
  // In a new book, the first definition of the normal level replaces the default format in any
  // mode. Later ones follow their own mode. `level` is a copy, so the mode in `normal_` doesn't
  // change.
  if (target_ == ImportTarget::kNewBook && !isNormalLevelDefined_) level.mode = FLTDEF_REPLACE;
  isNormalLevelDefined_ |= level.isDefined;
  return Write(GetNormalName(infobase_), level);
}

int32_t HeadingLevelWriter::MergePendingLevels() {
  std::vector<std::string> existingNames;
  int32_t result =
      host_.LogIfNotDefined(ListNames(infobase_, Tav_CreateLevelIteratorA, &existingNames), msg::kLevel);
  for (const std::string& name : existingNames) {
    tagTAVID id;
    // Pairs the existing levels with the pending ones in order, up to the normal level. With the
    // existing levels Chapter and Section and the pending levels H1, H2 and H3, H1 is merged into
    // Chapter and H2 into Section. H3 stays in `pending_` and is created later.
    if (pending_.empty() || Tav_GetLevelIDA(infobase_, name.c_str(), &id) != TAV_OK || IsNone(id)) break;
    // Write uses the existing name, so the level's format changes only if the definition's mode is
    // FLTDEF_REPLACE.
    result = First(result, Write(name, pending_.front()));
    merged_[platform::ToLower(pending_.front().name)] = id;
    pending_.erase(pending_.begin());
  }
  return result;
}

// Finds the level or paragraph style that a definition specifies for the next record. Returns an empty result
// if it doesn't exist yet.
std::optional<tagTAVSTYLE> HeadingLevelWriter::FindNextStyle(uint32_t kind, const std::string& name) const {
  // There are two different negative results: kNoNext means that no link is wanted, while an empty
  // result means that the target is still missing and the link should be tried again.
  if (name.empty() || (kind != FLTNEXT_LEVEL && kind != FLTNEXT_PARA_STYLE)) return kNoNext;
  std::optional<tagTAVID> id;
  if (kind == FLTNEXT_LEVEL) {
    id = Find(name.c_str());
  } else if (tagTAVID style; Tav_GetParaStyleIDA(infobase_, name.c_str(), &style) == TAV_OK) {
    id = style;
  }
  if (!id) return std::nullopt;
  // A link to the normal level is stored as no link.
  return IsNone(*id) ? kNoNext : tagTAVSTYLE{sizeof(tagTAVSTYLE), kind, *id};
}

void HeadingLevelWriter::PostponeNextLink(bool isLevel, const tagTAVID& id, const Definition& definition) {
  if (!FindNextStyle(definition.nextKind, definition.nextName))
    unlinked_.push_back({isLevel, id, definition.nextKind, definition.nextName});
}

int32_t HeadingLevelWriter::LinkNextStyles() {
  int32_t result = 0;
  // The predicate returns true for links that are finished, which removes them. Links whose target
  // is still missing stay for the next call.
  std::erase_if(unlinked_, [&](const Unlinked& item) {
    const std::optional<tagTAVSTYLE> next = FindNextStyle(item.nextKind, item.nextName);
    if (!next) return false;
    const auto read = item.isLevel ? Tav_ReadLevelA : Tav_ReadParaStyleA;
    const auto write = item.isLevel ? Tav_WriteLevelA : Tav_WriteParaStyleA;
    tagTAVPARA paraFormat{sizeof paraFormat};
    tagTAVCHARA charFormat{sizeof charFormat};
    // If the level or style can't be read, it has been removed in the meantime. So forget it.
    if (read(infobase_, &item.id, nullptr, &paraFormat, &charFormat) != TAV_OK) return true;
    // The format is written back together with the link, so all of its members must be marked as
    // set.
    charFormat.mask = paraFormat.mask = kAllMembers;
    // The entry is removed even if writing fails. The error is returned instead of trying again.
    result = First(result, host_.LogIfNotDefined(write(infobase_, &item.id, &*next, &paraFormat, &charFormat),
                                                 item.isLevel ? msg::kLevel : msg::kParagraphStyle));
    return true;
  });
  return result;
}

}  // namespace framework::infobase
