#include "controls/document/clipboard/style_and_field_id_remapper.h"

#include "controls/document/clipboard/copied_style_and_field_types.h"
#include "controls/document/clipboard/embedded_object_copying.h"
#include "controls/document/editor/record_serialization.h"
#include "controls/document/view/loaded_records.h"
#include "controls/document/view/record_reader.h"

namespace document {

using controls::Check;

namespace {

using D = Definition;

// Adds default values for missing members, because levels and paragraph styles must define all members.
D WithDefaults(D d) {
  tagTAVPARA paragraph = DefaultParaFormat();
  tagTAVCHARA character = DefaultCharFormat();
  OverlayFormat(paragraph, d.paragraph);
  OverlayFormat(character, d.character);
  d.paragraph = paragraph;
  d.character = character;
  return d;
}

bool HasDefaultFormats(tagTAV* infobase) {
  D own;
  return Tav_ReadLevelA(infobase, &own.id, &own.style, &own.paragraph, &own.character) == TAV_OK &&
         own.style.nextMode == 0 && GetDifferingMembers(own.paragraph, DefaultParaFormat()) == 0 &&
         GetDifferingMembers(own.character, DefaultCharFormat()) == 0;
}

bool HasText(tagTAV* infobase) {
  const AllRecords all(infobase);
  const uint32_t count = GetPageCounts(all.Page()).view;
  return count > 1 || (count == 1 && ReadPageRecord(all.Page(), 0).Length() > 1);
}

bool DiffersFromDefaults(const D& d) {
  return d.style.nextMode != 0 || GetDifferingMembers(d.paragraph, DefaultParaFormat()) != 0 ||
         GetDifferingMembers(d.character, DefaultCharFormat()) != 0;
}

// Returns whether the definition affects only the appearance of text. Sometimes, a definition can't be added
// because another user has just added one with the same name and not saved it yet. If such a definition
// affects only the appearance, the text is pasted without it.
bool AffectsOnlyAppearance(uint32_t kind) {
  return kind == TXR_CHAR_STYLE || kind == TXR_PARA_STYLE || kind == TXR_LINK || kind == TXR_HIGHLIGHTER;
}

int32_t WriteFormats(tagTAV* infobase, const D& d) {
  return (d.kind == TXR_LEVEL_ID ? Tav_WriteLevelA : Tav_WriteParaStyleA)(infobase, &d.id, &d.style,
                                                                          &d.paragraph, &d.character);
}

}  // namespace

StyleAndFieldIdRemapper::StyleAndFieldIdRemapper(tagTAV* target, const CopiedDefinitions& definitions,
                                                 Source source)
    : source_(source) {
  TransferDefinitions(target, definitions.text);
  if (source != Source::kOther) TransferDefinitions(target, definitions.links);
}

void StyleAndFieldIdRemapper::TransferDefinitions(tagTAV* target,
                                                  const std::vector<Definition>& definitions) {
  std::vector<Definition> withNext;
  std::vector<const Definition*> objects;
  for (const Definition& copied : definitions) {
    if (HasDefinition(target, copied)) {
      ids_[{copied.kind, copied.id}] = copied.id;
      continue;
    }
    if (copied.kind == TXR_PICTURE) {
      objects.push_back(&copied);
      continue;
    }
    Definition own = GetDefinitionKind(copied.kind).hasParagraph ? WithDefaults(copied) : copied;
    // The definition also specifies the style of the next paragraph. This style may not be in the target yet,
    // so it is set later.
    own.style = EmptyFormat<tagTAVSTYLE>();
    const bool isNew = FindOrAdd(target, own);
    ids_[{copied.kind, copied.id}] = own.id;
    own.style = copied.style;
    if (isNew && own.style.nextMode != 0) withNext.push_back(std::move(own));
  }
  for (const Definition& added : withNext) SetNextStyle(target, added);
  TransferObjects(target, std::move(objects), ids_);
}

// Returns whether the target still has this definition under the same ID. If the text is pasted into the
// infobase from which it was copied, this is usually the case. Later changes to the definition then apply to
// the pasted text as well. In a copy of that infobase, a definition with this ID may have been added
// separately, so its name must also be the same.
bool StyleAndFieldIdRemapper::HasDefinition(tagTAV* target, const Definition& d) const {
  char name[TAV_NAME_SIZE] = "";
  return source_ != Source::kOther && GetDefinitionKind(d.kind).name(target, &d.id, name) == TAV_OK &&
         (source_ == Source::kSame || d.name == name);
}

// Finds the definition in the target infobase or adds it there, and replaces the ID in `d` with its ID in the
// target. If the definition is neither found nor added, clears the ID. Returns whether the definition's
// formats were copied to the target.
bool StyleAndFieldIdRemapper::FindOrAdd(tagTAV* target, Definition& d) const {
  const DefinitionKind& kind = GetDefinitionKind(d.kind);
  if (d.kind == TXR_LEVEL_ID && IsNone(d.id)) {
    const bool takesOver = DiffersFromDefaults(d) && HasDefaultFormats(target) && !HasText(target);
    if (takesOver) Check(WriteFormats(target, d));
    return takesOver;
  }
  const tagTAVID* const pasted = d.kind == kLinkedObject ? Find(TXR_PICTURE, d.id) : nullptr;
  tagTAVID id{};
  if (pasted) id = *pasted;
  bool isNew = false;
  if (!pasted && kind.find(target, d, &id) != TAV_OK) {
    id = {};
    const int32_t added = kind.add ? kind.add(target, d, &id) : TAV_OK;
    const bool isLeftOut = added == TAV_IN_USE && AffectsOnlyAppearance(d.kind);
    // If the name already exists after all, another user has just saved a definition with this name. In this
    // case, use that definition.
    if (!isLeftOut && (added != TAV_EXISTS || kind.find(target, d, &id) != TAV_OK)) Check(added);
    isNew = kind.add && added == TAV_OK;
  }
  d.id = id;
  return isNew;
}

bool StyleAndFieldIdRemapper::IsMappingNeeded() const {
  return std::ranges::any_of(ids_, [](const auto& pair) { return pair.first.second != pair.second; });
}

void StyleAndFieldIdRemapper::SetNextStyle(tagTAV* target, Definition added) const {
  if (tagTAVID& next = added.style.next; !IsNone(next)) {
    const tagTAVID* own = Find(added.kind, next);
    if (!own) own = Find(added.kind == TXR_LEVEL_ID ? TXR_PARA_STYLE : TXR_LEVEL_ID, next);
    if (!own) return;
    next = *own;
  }
  Check(WriteFormats(target, added));
}

const tagTAVID* StyleAndFieldIdRemapper::Find(uint32_t definitionKind, const tagTAVID& id) const {
  const auto found = ids_.find({definitionKind, id});
  const bool isLeftOut = found != ids_.end() && IsNone(found->second) && !IsNone(id);
  return found == ids_.end() || isLeftOut ? nullptr : &found->second;
}

void StyleAndFieldIdRemapper::SendMappedToken(TokenSink& sink, uint32_t token, uintptr_t a,
                                              uintptr_t b) const {
  if (token == TXR_LINK && source_ == Source::kOther) return;
  if ((token == TXR_LINK || token == TXR_NOTE) && a) {
    Link link = Link::FromApiStruct(LinkFromTokenValue(a));
    if (!link.content.empty()) link.content = MapIdsInText(link.content);
    return SendLink(sink, token, std::move(link), b);
  }
  SendWithoutMappingText(sink, token, a, b);
}

void StyleAndFieldIdRemapper::SendWithoutMappingText(TokenSink& sink, uint32_t token, uintptr_t a,
                                                     uintptr_t b) const {
  if (token == TXR_LINK && source_ == Source::kOther) return;
  if (token == TXR_LINK && a) return SendLink(sink, token, Link::FromApiStruct(LinkFromTokenValue(a)), b);
  if (token == TXR_GROUP) {
    std::vector<tagTAVID> groups;
    for (const tagTAVID& group : IdsFromTokenValues(a, b))
      if (const tagTAVID* const own = Find(token, group)) groups.push_back(*own);
    if (!groups.empty()) sink.Send(token, reinterpret_cast<uintptr_t>(groups.data()), groups.size());
    return;
  }
  if (uintptr_t* const word = FindIdInToken(token, a, b); word && *word) {
    *word = reinterpret_cast<uintptr_t>(Find(token, IdFromTokenValue(*word)));
    // If a character style is missing in the target, send the token without an ID, so that it still ends the
    // previous style.
    if (!*word && token != TXR_CHAR_STYLE) return;
  }
  sink.Send(token, a, b);
}

// Sends a link. If the link specifies its target by ID, replaces this ID with the corresponding one in the
// target infobase. If there is none, sends the token without a link, so that it only ends the previous link.
void StyleAndFieldIdRemapper::SendLink(TokenSink& sink, uint32_t token, Link link, uintptr_t style) const {
  if (token == TXR_LINK) {
    if (!MapLinkTarget(link)) return sink.Send(token);
    if (style) style = reinterpret_cast<uintptr_t>(Find(token, IdFromTokenValue(style)));
  }
  const tagTAVLINKA own = link.ToApiStruct();
  sink.Send(token, reinterpret_cast<uintptr_t>(&own), style);
}

bool StyleAndFieldIdRemapper::MapLinkTarget(Link& link) const {
  std::optional<common::LinkData> data = common::ReadLinkData(link.ToApiStruct());
  const std::optional<DefinitionKey> target = GetLinkTarget(data);
  if (!target) return true;
  const tagTAVID* const own = Find(target->first, target->second);
  if (!own || IsNone(*own)) return false;
  data->id = *own;
  const std::vector<uint8_t> bytes = common::WriteLinkData(*data).value();
  link.data.assign(bytes.begin(), bytes.end());
  return true;
}

// Replaces the IDs of definitions in the text of a note or link with those in the target infobase. If this
// text contains further notes or links, the texts of these aren't changed.
std::string StyleAndFieldIdRemapper::MapIdsInText(const std::string& text) const {
  return GetStoredBytes([&](TokenSink& out) {
    auto map = [&](uint32_t token, uintptr_t a, uintptr_t b) {
      SendWithoutMappingText(out, token, a, b);
      return !out.IsRefused();
    };
    TokenSink mapped(map);
    SendStoredBytes(text, mapped);
  });
}

}  // namespace document
