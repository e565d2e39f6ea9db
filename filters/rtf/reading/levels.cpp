/*
 * Gives the outline numbers of a document their levels in the receiver. Each accepted number first
 * gets a placeholder level; a style then renames it, or a record uses it as it is, and whatever is
 * still a placeholder at the end is removed. An empty `placeholder` marks a level that must be
 * neither renamed nor removed.
 */
#include "filters/rtf/reading/levels.h"

#include "filters/rtf/reading/formats.h"
#include "manager/tav.h"

namespace rtf::reading {
namespace {

constexpr int32_t kLastOutlineNumber = 253;

}  // namespace

bool IsNormalStyle(std::string_view name) {
  return platform::EqualNoCase(name, "Normal");
}

void Levels::DefinePlaceholders(const std::set<int32_t>& outlineNumbers) {
  ReadInfobaseLevels();
  const CharacterState characters;
  const ParagraphState paragraph;
  const tagFLTCHARPARADEF definition{.charFormat = &characters.format, .paraFormat = &paragraph.format};
  for (const int32_t number : outlineNumbers) {
    // Numbers skipped here get no entry, so `Apply` would throw for them; check `HasLevel` first.
    if (number < 0 || number > kLastOutlineNumber || number == kBodyText) continue;
    Level& level = levels_[number];
    level.name = "LSNAWP" + std::to_string(number);
    // If the name exists already or the definition fails, `placeholder` stays empty.
    if (!IsLevel(level.name) && out_.Send(TF_DEFINE_LEVEL_STYLE, level.name.c_str(), &definition) == 0)
      level.placeholder = level.name;
  }
}

void Levels::NameLevel(int32_t outlineNumber, const Style& style) {
  const auto found = levels_.find(outlineNumber);
  if (found == levels_.end() || found->second.isNamed || IsNormalStyle(style.name)) return;
  Level& level = found->second;
  // Set before the attempt, so if renaming fails, no later style is tried.
  level.isNamed = true;
  if (IsLevel(style.name)) {
    level.name = style.name;
    return;
  }
  if (level.placeholder.empty()) return;
  const tagFLTCHARPARADEF definition{.charFormat = &style.characters, .paraFormat = &style.paragraph};
  // Must precede the renaming, because it addresses the level by its old name.
  if (definesStyles_) out_.Send(TF_DEFINE_LEVEL_STYLE, level.name.c_str(), &definition);
  if (out_.Send(TF_RENAME_LEVEL, level.name.c_str(), style.name.c_str()) != 0) return;
  level = {"", style.name, true};
  names_.insert(platform::ToLower(style.name));
}

void Levels::Apply(int32_t outlineNumber, const Style* style) {
  if (style) NameLevel(outlineNumber, *style);
  Level& level = levels_.at(outlineNumber);
  // A style that is itself a level takes precedence over the level of the number.
  const bool isLevel = style && IsLevel(style->name) && !IsNormalStyle(style->name);
  const std::string& name = isLevel ? style->name : level.name;
  // A record now uses the placeholder, so it becomes permanent under its own name.
  if (out_.Send(TF_APPLY_LEVEL, name.c_str()) == 0 && name == level.placeholder)
    level = {"", level.name, true};
}

void Levels::RemoveUnusedLevels() {
  for (const auto& [number, level] : levels_)
    if (!level.placeholder.empty()) out_.Send(TF_REMOVE_LEVEL, level.placeholder.c_str());
}

void Levels::ReadInfobaseLevels() {
  tagTAV* infobase = nullptr;
  tagTAVITERATOR* iterator = nullptr;
  out_.Send(TF_GET_BUILD_TO_TAV, &infobase);
  if (!infobase || Tav_CreateLevelIteratorA(infobase, "*", &iterator) != TAV_OK) return;
  const std::unique_ptr<tagTAVITERATOR, decltype(&Tav_DestroyIterator)> owner(iterator, Tav_DestroyIterator);
  char name[TAV_NAME_SIZE];
  for (int32_t result = Tav_FirstA(iterator, 0, name); result == TAV_OK;
       result = Tav_NextA(iterator, 0, name)) {
    // Overwritten in each pass, so the iterator's last level remains as the normal one.
    normalName_ = name;
    names_.insert(platform::ToLower(normalName_));
  }
}

bool Levels::IsLevel(const std::string& name) const {
  return names_.contains(platform::ToLower(name));
}

}  // namespace rtf::reading
