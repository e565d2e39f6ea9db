/*
 * Defines levels through the receiver and tracks which names exist (names_) and which level each
 * outline number has (levels_). DefineLevels fills both, first from the infobase and then from the
 * outline numbers. Apply picks the level for a record and, on the way, may rename a placeholder
 * after the paragraph's style. RemoveUnusedLevels belongs after the last Apply, because a level
 * that is still unused then is recognized by its removableName.
 */
#include "filters/rtf/reading/outline_level_converter.h"

#include "filters/rtf/reading/current_formats.h"
#include "manager/tav.h"

namespace rtf::reading {
namespace {

constexpr int32_t kLastOutlineNumber = 253;

}  // namespace

bool IsNormalStyle(std::string_view name) {
  return platform::EqualNoCase(name, "Normal");
}

void OutlineLevelConverter::DefineLevels(const std::set<int32_t>& outlineNumbers,
                                         const std::map<int32_t, Style*>& headingStyles) {
  ReadInfobaseLevels();
  const Style noFormat;
  for (const int32_t number : outlineNumbers) {
    // Numbers outside 0 to 253 and the body text number get no entry in levels_, so HasLevel is
    // false for them.
    if (number < 0 || number > kLastOutlineNumber || number == kBodyText) continue;
    Level& level = levels_[number];
    if (const auto found = headingStyles.find(number); found != headingStyles.end()) {
      const std::string& name = found->second->name;
      const bool isNew = names_.insert(platform::ToLower(name)).second;
      level = {isNew && !definesStyles_ ? name : "", name, true};
      // Levels that the infobase already has keep their format. Their definitions must still be sent, so that
      // the levels that are defined after them are placed below them.
      DefineLevel(name, isNew && definesStyles_ ? *found->second : noFormat);
      continue;
    }
    // Number 3 gets the placeholder "LSNAWP3". If that name already exists or the receiver refuses
    // it, removableName stays empty, and the level is neither renamed nor removed.
    level.name = "LSNAWP" + std::to_string(number);
    if (!IsLevel(level.name) && DefineLevel(level.name, noFormat)) level.removableName = level.name;
  }
}

bool OutlineLevelConverter::DefineLevel(const std::string& name, const Style& format) const {
  const tagFLTCHARPARADEF definition{.charFormat = &format.characters, .paraFormat = &format.paragraph};
  return out_.Send(TF_DEFINE_LEVEL_STYLE, name.c_str(), &definition) == 0;
}

void OutlineLevelConverter::NameLevelAfterStyle(int32_t outlineNumber, const Style& style) {
  const auto found = levels_.find(outlineNumber);
  if (found == levels_.end() || found->second.isNamed || IsNormalStyle(style.name)) return;
  Level& level = found->second;
  // Set before anything is sent, so only the first suitable style can name the level, and a
  // refused rename isn't tried again.
  level.isNamed = true;
  if (IsLevel(style.name)) {
    // The existing level is used instead. The placeholder keeps its removableName, so
    // RemoveUnusedLevels can delete it.
    level.name = style.name;
    return;
  }
  if (level.removableName.empty()) return;
  // The format must go out before the rename, while the level is still known by its placeholder.
  if (definesStyles_) DefineLevel(level.name, style);
  if (out_.Send(TF_RENAME_LEVEL, level.name.c_str(), style.name.c_str()) != 0) return;
  level = {"", style.name, true};
  names_.insert(platform::ToLower(style.name));
}

bool OutlineLevelConverter::Apply(int32_t outlineNumber, const Style* style) {
  if (style) NameLevelAfterStyle(outlineNumber, *style);
  Level& level = levels_.at(outlineNumber);
  // A style whose own name is a level takes precedence over the level of the outline number.
  const bool isLevel = style && IsLevel(style->name) && !IsNormalStyle(style->name);
  const std::string& name = isLevel ? style->name : level.name;
  if (out_.Send(TF_APPLY_LEVEL, name.c_str()) != 0) return false;
  // The applied level is in use now, so an entry that would have it removed must forget its
  // removableName.
  for (auto& [number, other] : levels_)
    if (platform::EqualNoCase(other.removableName, name)) other = {"", name, true};
  return true;
}

void OutlineLevelConverter::RemoveUnusedLevels() {
  for (const auto& [number, level] : levels_)
    if (!level.removableName.empty()) out_.Send(TF_REMOVE_LEVEL, level.removableName.c_str());
}

void OutlineLevelConverter::ReadInfobaseLevels() {
  tagTAV* infobase = nullptr;
  tagTAVITERATOR* iterator = nullptr;
  out_.Send(TF_GET_BUILD_TO_TAV, &infobase);
  if (!infobase || Tav_CreateLevelIteratorA(infobase, "*", &iterator) != TAV_OK) return;
  const std::unique_ptr<tagTAVITERATOR, decltype(&Tav_DestroyIterator)> owner(iterator, Tav_DestroyIterator);
  char name[TAV_NAME_SIZE];
  for (int32_t result = Tav_FirstA(iterator, 0, name); result == TAV_OK;
       result = Tav_NextA(iterator, 0, name)) {
    // Each pass overwrites the name, so the last level that the iterator returns counts as the
    // normal level. Without an infobase or levels, the default name stays.
    normalName_ = name;
    names_.insert(platform::ToLower(normalName_));
  }
}

bool OutlineLevelConverter::HasFormat(int32_t outlineNumber) const {
  const auto found = levels_.find(outlineNumber);
  return found != levels_.end() && found->second.isNamed && found->second.removableName.empty();
}

bool OutlineLevelConverter::HasParagraphStyle(const std::string& name) const {
  tagTAV* infobase = nullptr;
  tagTAVID id;
  out_.Send(TF_GET_BUILD_TO_TAV, &infobase);
  return infobase && Tav_GetParaStyleIDA(infobase, name.c_str(), &id) == TAV_OK;
}

bool OutlineLevelConverter::IsLevel(const std::string& name) const {
  return names_.contains(platform::ToLower(name));
}

}  // namespace rtf::reading
