/*
 * Describes each kind of definition by one row of a table, so that other code can name, find, read
 * and add definitions of different kinds in the same way. The small functions adapt the differing
 * API functions to the common signatures of the rows. A `read` function expects the ID in the
 * definition and fills in what `find` and `add` need later. They return the API's status code, but
 * where several calls are needed, the earlier ones throw through `Check`.
 */
#include "controls/document/clipboard/copied_style_and_field_types.h"

#include <algorithm>

#include "controls/document/clipboard/embedded_object_copying.h"

namespace document {

using controls::Check;

namespace {

using D = Definition;

template <auto kFind>
int32_t FindByName(tagTAV* infobase, const D& d, tagTAVID* id) {
  return kFind(infobase, d.name.c_str(), id);
}

template <auto kRead>
int32_t ReadCharacter(tagTAV* infobase, D& d) {
  return kRead(infobase, &d.id, &d.character);
}
template <auto kAdd>
int32_t AddCharacter(tagTAV* infobase, const D& d, tagTAVID* id) {
  return kAdd(infobase, d.name.c_str(), &d.character, nullptr, id);
}
template <auto kAdd>
int32_t AddName(tagTAV* infobase, const D& d, tagTAVID* id) {
  return kAdd(infobase, d.name.c_str(), nullptr, id);
}
// For kinds that consist only of a name. It keeps `read` non-null in every row, unlike `find` and
// `add`.
int32_t ReadNothing(tagTAV*, D&) {
  return TAV_OK;
}

// Levels are matched by depth instead of by name. The API can return TAV_OK with an empty ID,
// which is turned into TAV_NOT_FOUND here so that callers only have to test the code.
int32_t LevelAtDepth(tagTAV* infobase, const D& d, tagTAVID* id) {
  const int32_t code = Tav_GetLevelByDepth(infobase, d.depth, id);
  return code == TAV_OK && IsNone(*id) ? TAV_NOT_FOUND : code;
}
int32_t ReadLevel(tagTAV* infobase, D& d) {
  Check(Tav_GetLevelDepth(infobase, &d.id, &d.depth));
  return Tav_ReadLevelA(infobase, &d.id, &d.style, &d.paragraph, &d.character);
}
// Adds the level below all others. If its name already belongs to a level with another depth, appends a
// number.
int32_t AddLevel(tagTAV* infobase, const D& d, tagTAVID* id) {
  const tagTAVID none{};
  char deepest[TAV_NAME_SIZE];
  Check(Tav_GetLevelNameA(infobase, &none, deepest));
  for (uint32_t number = 0;; ++number) {
    const int32_t code = Tav_AddLevelA(infobase, AppendNumber(d.name, number).c_str(), deepest, &d.style,
                                       &d.paragraph, &d.character, nullptr, id);
    // TAV_EXISTS is returned only if there is a level at the wanted depth, and `id` then holds the
    // ID of that level. Otherwise, the name is taken by a level at another depth, and the loop
    // goes on from "Part" to "Part 1", "Part 2" and so on.
    if (code != TAV_EXISTS || LevelAtDepth(infobase, d, id) == TAV_OK) return code;
  }
}
int32_t ReadParaStyle(tagTAV* infobase, D& d) {
  return Tav_ReadParaStyleA(infobase, &d.id, &d.style, &d.paragraph, &d.character);
}
int32_t AddParaStyle(tagTAV* infobase, const D& d, tagTAVID* id) {
  return Tav_AddParaStyleA(infobase, d.name.c_str(), &d.style, &d.paragraph, &d.character, nullptr, id);
}
// The type and index options come from separate calls, but `AddField` needs them together with the
// format to create the field.
int32_t ReadField(tagTAV* infobase, D& d) {
  Check(Tav_GetFieldType(infobase, &d.id, &d.fieldType));
  Check(Tav_GetFieldIndexOptions(infobase, &d.id, &d.indexOptions));
  return Tav_ReadFieldA(infobase, &d.id, &d.character, &d.fieldFlags);
}
int32_t AddField(tagTAV* infobase, const D& d, tagTAVID* id) {
  return Tav_AddFieldA(infobase, d.name.c_str(), d.fieldType, d.indexOptions, &d.character, d.fieldFlags,
                       nullptr, id);
}

// Objects are looked up by class and name together, so `FindObject` depends on the class stored
// here.
int32_t ReadClass(tagTAV* infobase, D& d) {
  char name[TAV_NAME_SIZE];
  Check(Tav_GetObjectClassA(infobase, &d.id, name));
  d.objectClass = name;
  return TAV_OK;
}
int32_t FindObject(tagTAV* infobase, const D& d, tagTAVID* id) {
  return Tav_GetObjectIDA(infobase, d.objectClass.c_str(), d.name.c_str(), id);
}

// Each code may occur only once, because searches stop at the first match. `find` is null for
// TXR_PICTURE. The rows for link targets have no `add`: a target is looked up, but not created for
// the sake of a link.
constexpr DefinitionKind kKinds[] = {
    {TXR_LEVEL_ID, true, true, Tav_GetLevelNameA, LevelAtDepth, ReadLevel, AddLevel},
    {TXR_GROUP, false, false, Tav_GetGroupNameA, FindByName<Tav_GetGroupIDA>, ReadNothing,
     AddName<Tav_AddGroupA>},
    {TXR_FIELD, true, false, Tav_GetFieldNameA, FindByName<Tav_GetFieldIDA>, ReadField, AddField},
    {TXR_HIGHLIGHTER, true, false, Tav_GetHighlighterNameA, FindByName<Tav_GetHighlighterIDA>,
     ReadCharacter<Tav_ReadHighlighterA>, AddCharacter<Tav_AddHighlighterA>},
    {TXR_CHAR_STYLE, true, false, Tav_GetCharStyleNameA, FindByName<Tav_GetCharStyleIDA>,
     ReadCharacter<Tav_ReadCharStyleA>, AddCharacter<Tav_AddCharStyleA>},
    {TXR_PARA_STYLE, true, true, Tav_GetParaStyleNameA, FindByName<Tav_GetParaStyleIDA>, ReadParaStyle,
     AddParaStyle},
    {TXR_LINK, true, false, Tav_GetLinkStyleNameA, FindByName<Tav_GetLinkStyleIDA>,
     ReadCharacter<Tav_ReadLinkStyleA>, AddCharacter<Tav_AddLinkStyleA>},
    {TXR_JUMPDEST, false, false, Tav_GetDestinationNameA, FindByName<Tav_GetDestinationIDA>, ReadNothing,
     AddName<Tav_AddDestinationA>},
    {TXR_BOOKMARK, false, false, Tav_GetBookmarkNameA, FindByName<Tav_GetBookmarkIDA>, ReadNothing,
     AddName<Tav_AddBookmarkA>},
    // Objects are added by `TransferObjects`.
    {TXR_PICTURE, false, false, Tav_GetObjectNameA, nullptr, ReadObject, nullptr},
    {kLinkedDestination, false, false, Tav_GetDestinationNameA, FindByName<Tav_GetDestinationIDA>,
     ReadNothing, nullptr},
    {kLinkedObject, false, false, Tav_GetObjectNameA, FindObject, ReadClass, nullptr},
};

}  // namespace

std::string AppendNumber(const std::string& name, uint32_t number) {
  const std::string suffix = number == 0 ? "" : " " + std::to_string(number);
  // Shortens the name, not the number, so that the result still fits. The number 12 gives a suffix
  // of 3 characters, which leaves kMaxName - 3 for the name. c_str() ends the name at its first
  // null.
  return std::string(name.c_str()).substr(0, kMaxName - suffix.size()) + suffix;
}

const DefinitionKind& GetDefinitionKind(uint32_t code) {
  const DefinitionKind* const kind = std::ranges::find(kKinds, code, &DefinitionKind::code);
  if (kind == std::end(kKinds)) throw common::DamagedBytes();
  return *kind;
}

uintptr_t* FindIdInToken(uint32_t token, uintptr_t& a, uintptr_t& b) {
  // These two tokens carry the ID in `b`, while the others have it in `a`. The result points to
  // the caller's own argument, so the caller can replace the address in it.
  if (token == TXR_FIELD || token == TXR_HIGHLIGHTER) return &b;
  const bool isNamed =
      token != TXR_GROUP && token != TXR_LINK && std::ranges::count(kKinds, token, &DefinitionKind::code);
  return isNamed ? &a : nullptr;
}

std::optional<DefinitionKey> GetLinkTarget(const std::optional<common::LinkData>& link) {
  using common::LinkType;
  if (!link) return std::nullopt;
  if (link->type == LinkType::kJump) return DefinitionKey(kLinkedDestination, link->id);
  // These three types all store the ID of an object. Other types, such as queries, give no result.
  const bool leadsToObject =
      link->type == LinkType::kObject || link->type == LinkType::kNamedPopup || link->type == LinkType::kData;
  return leadsToObject ? std::optional(DefinitionKey(kLinkedObject, link->id)) : std::nullopt;
}

}  // namespace document
