/*
 * Carries the definitions that a text refers to, such as styles, fields, levels and objects, from
 * one infobase to another, and adapts the IDs in the text. `DefinitionWriter` is given the tokens
 * of the text and writes the definitions they name as bytes, none of them twice. `ReadDefinitions`
 * turns the bytes back into a list, in the same order. From this list, `IdMap` finds or adds the
 * definitions in the target and remembers their IDs there, so that `Send` can then replace the IDs
 * in the tokens. The table `kKinds` holds what differs between the kinds.
 */
#include "controls/document/exchange/carried_definitions.h"

#include "controls/document/editor/stored_text.h"
#include "controls/document/exchange/carried_objects.h"

namespace document {

using controls::Check;

namespace {

using D = Definition;

// The flags decide which formats are written and read for a kind, so changing one also changes the
// byte format.
struct Kind {
  uint32_t code;
  bool has_character;
  bool has_paragraph;  // and a next style
  int32_t (*name)(tagTAV*, const tagTAVID*, char*);
  // Null if a name isn't enough to find the definition. `Transfer` looks for levels by their
  // depth, and leaves the search for objects to `FindOrAddObject`.
  int32_t (*find)(tagTAV*, const char*, tagTAVID*);
  int32_t (*read)(tagTAV*, D&);
  int32_t (*add)(tagTAV*, const D&, tagTAVID*);
};

// These templates give infobase functions of the same shape the signatures that `Kind` needs, so
// the table can hold plain function pointers.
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
int32_t ReadNothing(tagTAV*, D&) {
  return TAV_OK;
}

int32_t ReadLevel(tagTAV* infobase, D& d) {
  Check(Tav_GetLevelDepth(infobase, &d.id, &d.depth));
  return Tav_ReadLevelA(infobase, &d.id, &d.style, &d.paragraph, &d.character);
}
int32_t AddLevel(tagTAV* infobase, const D& d, tagTAVID* id) {
  const tagTAVID none{};
  char deepest[TAV_NAME_SIZE];
  Check(Tav_GetLevelNameA(infobase, &none, deepest));
  return Tav_AddLevelA(infobase, d.name.c_str(), deepest, &d.style, &d.paragraph, &d.character, nullptr, id);
}
int32_t ReadParaStyle(tagTAV* infobase, D& d) {
  return Tav_ReadParaStyleA(infobase, &d.id, &d.style, &d.paragraph, &d.character);
}
int32_t AddParaStyle(tagTAV* infobase, const D& d, tagTAVID* id) {
  return Tav_AddParaStyleA(infobase, d.name.c_str(), &d.style, &d.paragraph, &d.character, nullptr, id);
}
// The type and the index options come from calls of their own. They are gathered here because
// `AddField` needs them together with the format when it creates the field.
int32_t ReadField(tagTAV* infobase, D& d) {
  Check(Tav_GetFieldType(infobase, &d.id, &d.field_type));
  Check(Tav_GetFieldIndexOptions(infobase, &d.id, &d.index_options));
  return Tav_ReadFieldA(infobase, &d.id, &d.character, &d.field_flags);
}
int32_t AddField(tagTAV* infobase, const D& d, tagTAVID* id) {
  return Tav_AddFieldA(infobase, d.name.c_str(), d.field_type, d.index_options, &d.character, d.field_flags,
                       nullptr, id);
}

constexpr Kind kKinds[] = {
    {TXR_LEVEL_ID, true, true, Tav_GetLevelNameA, nullptr, ReadLevel, AddLevel},
    {TXR_GROUP, false, false, Tav_GetGroupNameA, Tav_GetGroupIDA, ReadNothing, AddName<Tav_AddGroupA>},
    {TXR_FIELD, true, false, Tav_GetFieldNameA, Tav_GetFieldIDA, ReadField, AddField},
    {TXR_HIGHLIGHTER, true, false, Tav_GetHighlighterNameA, Tav_GetHighlighterIDA,
     ReadCharacter<Tav_ReadHighlighterA>, AddCharacter<Tav_AddHighlighterA>},
    {TXR_CHAR_STYLE, true, false, Tav_GetCharStyleNameA, Tav_GetCharStyleIDA,
     ReadCharacter<Tav_ReadCharStyleA>, AddCharacter<Tav_AddCharStyleA>},
    {TXR_PARA_STYLE, true, true, Tav_GetParaStyleNameA, Tav_GetParaStyleIDA, ReadParaStyle, AddParaStyle},
    {TXR_LINK, true, false, Tav_GetLinkStyleNameA, Tav_GetLinkStyleIDA, ReadCharacter<Tav_ReadLinkStyleA>,
     AddCharacter<Tav_AddLinkStyleA>},
    {TXR_JUMPDEST, false, false, Tav_GetDestinationNameA, Tav_GetDestinationIDA, ReadNothing,
     AddName<Tav_AddDestinationA>},
    {TXR_BOOKMARK, false, false, Tav_GetBookmarkNameA, Tav_GetBookmarkIDA, ReadNothing,
     AddName<Tav_AddBookmarkA>},
    {TXR_PICTURE, false, false, Tav_GetObjectNameA, nullptr, ReadObject, FindOrAddObject},
};

// An unknown code is treated as damage. The members that follow depend on the kind, so a reader
// couldn't tell where the next definition begins.
const Kind& KindOf(uint32_t code) {
  const Kind* const kind = std::ranges::find(kKinds, code, &Kind::code);
  if (kind == std::end(kKinds)) throw common::DamagedBytes();
  return *kind;
}

// Serves for writing and for reading, depending on `io`. An empty name ends the list of
// properties. When writing, the loop appends an empty property behind the last one, writes its
// name as the end mark and removes it again. When reading, the list grows by one property per
// round until the empty name arrives. Two properties therefore take three rounds in both
// directions.
void CodeObject(auto& io, D& d) {
  io.template Bytes<uint16_t>(d.object_class, kMaxName);
  io.template Bytes<uint32_t>(d.bytes);
  for (size_t index = 0;; ++index) {
    if (index == d.properties.size()) d.properties.emplace_back();
    auto& [name, value] = d.properties[index];
    io.template Bytes<uint16_t>(name, kMaxName);
    if (name.empty()) return d.properties.pop_back();
    io.template Bytes<uint32_t>(value);
  }
}

// Behind its kind.
void CodeDefinition(auto& io, D& d) {
  // The order of the statements below is the byte format. The kind must already be known, because
  // it decides which members follow.
  const Kind& kind = KindOf(d.kind);
  Code(io, d.id);
  io.template Bytes<uint16_t>(d.name, kMaxName);
  if (kind.has_paragraph) Code(io, d.style), Code(io, d.paragraph);
  if (kind.has_character) Code(io, d.character);
  if (d.kind == TXR_LEVEL_ID) io.template Number<uint16_t>(d.depth);
  if (d.kind == TXR_FIELD) {
    for (uint32_t* const word : {&d.field_flags, &d.field_type, &d.index_options})
      io.template Number<uint16_t>(*word);
  }
  if (d.kind == TXR_PICTURE) CodeObject(io, d);
}

// The word of a token that points to one ID; null for other tokens.
uintptr_t* IdWord(uint32_t token, uintptr_t& a, uintptr_t& b) {
  // For these two tokens the ID is in the second word. Groups are excluded below because their
  // words are an array and a count, not a single ID.
  if (token == TXR_FIELD || token == TXR_HIGHLIGHTER) return &b;
  const bool is_named =
      token != TXR_GROUP && token != TXR_LINK && std::ranges::count(kKinds, token, &Kind::code);
  return is_named ? &a : nullptr;
}

const tagTAVID& IdAt(uintptr_t word) {
  return *reinterpret_cast<const tagTAVID*>(word);
}

std::span<const tagTAVID> IdsAt(uintptr_t first, uintptr_t count) {
  return {reinterpret_cast<const tagTAVID*>(first), count};
}

// Levels and paragraph styles have every member.
D Completed(D d) {
  tagTAVPARA paragraph = DefaultParaFormat();
  tagTAVCHARA character = DefaultCharFormat();
  Overlay(paragraph, d.paragraph);
  Overlay(character, d.character);
  d.paragraph = paragraph;
  d.character = character;
  return d;
}

// Reads the formats that belong to the empty ID. If they can't be read, the answer is false, so
// `Transfer` doesn't overwrite them.
bool HasUnchosenFormats(tagTAV* infobase) {
  D own;
  return Tav_ReadLevelA(infobase, &own.id, &own.style, &own.paragraph, &own.character) == TAV_OK &&
         own.style.nextMode == 0 && Differences(own.paragraph, DefaultParaFormat()) == 0 &&
         Differences(own.character, DefaultCharFormat()) == 0;
}

bool DiffersFromDefaults(const D& d) {
  return d.style.nextMode != 0 || Differences(d.paragraph, DefaultParaFormat()) != 0 ||
         Differences(d.character, DefaultCharFormat()) != 0;
}

int32_t WriteFormats(tagTAV* infobase, const D& d) {
  return (d.kind == TXR_LEVEL_ID ? Tav_WriteLevelA : Tav_WriteParaStyleA)(infobase, &d.id, &d.style,
                                                                          &d.paragraph, &d.character);
}

// Gives it the target's ID. Returns whether its formats are the target's now.
bool Transfer(tagTAV* target, D& d) {
  const Kind& kind = KindOf(d.kind);
  tagTAVID id{};
  // A level with the empty ID is never added. Its formats replace those of the target only if the
  // target still has the defaults and the carried ones differ from them, so formats chosen in the
  // target are kept.
  if (d.kind == TXR_LEVEL_ID && IsNone(d.id)) {
    const bool takes_over = DiffersFromDefaults(d) && HasUnchosenFormats(target);
    if (takes_over) Check(WriteFormats(target, d));
    return takes_over;
  }
  // A definition that the target already has keeps its own formats, and the carried ones are
  // dropped. For levels the depth counts and not the name: in a target with two levels, carried
  // levels of depth 1 and 2 become the existing ones, and only depth 3 is added.
  const bool is_there = d.kind == TXR_LEVEL_ID
                            ? Tav_GetLevelByDepth(target, d.depth, &id) == TAV_OK && !IsNone(id)
                            : kind.find && kind.find(target, d.name.c_str(), &id) == TAV_OK;
  if (!is_there) Check(kind.add(target, d, &id));
  d.id = id;
  return !is_there;
}

}  // namespace

void DefinitionWriter::Take(uint32_t token, uintptr_t a, uintptr_t b) {
  if (token == TXR_GROUP) {
    // A group token can name several groups, and each becomes a definition of its own.
    for (const tagTAVID& group : IdsAt(a, b)) Add(token, group);
  } else if (const uintptr_t* const word = IdWord(token, a, b); word && a) {
    token == TXR_LEVEL_ID ? AddLevels(IdAt(*word)) : Add(token, IdAt(*word));
  }
}

void DefinitionWriter::AddLevels(const tagTAVID& deepest) {
  if (written_.contains({TXR_LEVEL_ID, deepest})) return;
  uint32_t depth = 0;
  if (IsNone(deepest) || Tav_GetLevelDepth(infobase_, &deepest, &depth) != TAV_OK) depth = 0;
  // The levels above are written first, because the target adds missing levels in the order of the
  // list. For a level of depth 3, the levels of depth 1 and 2 come before it. If the depth is
  // unknown, it counts as 0 and the loop doesn't run.
  for (uint32_t above = 1; above < depth; ++above) {
    tagTAVID level{};
    Check(Tav_GetLevelByDepth(infobase_, above, &level));
    Add(TXR_LEVEL_ID, level);
  }
  Add(TXR_LEVEL_ID, deepest);
}

void DefinitionWriter::Add(uint32_t code, const tagTAVID& id) {
  // The ID is entered before anything is read, so one without a definition isn't looked up again
  // either.
  if (!written_.emplace(code, id).second) return;
  const Kind& kind = KindOf(code);
  char name[TAV_NAME_SIZE] = "";
  const int32_t named = kind.name(infobase_, &id, name);
  // Nothing is written for an ID that has no definition. `IdMap::Find` then returns null for it,
  // and `Send` leaves it out.
  if (named == TAV_NOT_FOUND) return;
  Check(named);
  Definition definition{code, id, name};
  Check(kind.read(infobase_, definition));
  out_.Number<uint16_t>(code);
  CodeDefinition(out_, definition);
}

std::string DefinitionWriter::Finish() {
  // The end mark lets `ReadDefinitions` stop even if other bytes follow. The buffer is moved out,
  // so nothing can be added after this call.
  out_.Number<uint16_t>(uint32_t{kTokenEnd});
  return std::move(out_.out);
}

std::vector<Definition> ReadDefinitions(common::Bytes bytes) {
  std::vector<Definition> definitions;
  for (FormReader in(bytes); !in.AtEnd();) {
    uint32_t kind = 0;
    // Must match the width that `Add` uses for the code.
    in.Number<uint16_t>(kind);
    if (kind == kTokenEnd) break;
    CodeDefinition(in, definitions.emplace_back(kind));
  }
  return definitions;
}

// Works in two passes. The first gives all definitions their IDs in the target, and the second
// sets the next styles, which can refer to any of these. If style A is followed by B, and B comes
// later in the list, A is first written without a next style and gets the new ID of B at the end.
IdMap::IdMap(tagTAV* target, const std::vector<Definition>& definitions) {
  std::vector<Definition> with_next;
  for (const Definition& carried : definitions) {
    Definition own = KindOf(carried.kind).has_paragraph ? Completed(carried) : carried;
    // What follows it may be among those that are yet to come.
    own.style = EmptyFormat<tagTAVSTYLE>();
    const bool is_new = Transfer(target, own);
    ids_[{carried.kind, carried.id}] = own.id;
    own.style = carried.style;
    // Definitions that the target already had are left out here, because their next style is the
    // target's own choice.
    if (is_new && own.style.nextMode != 0) with_next.push_back(std::move(own));
  }
  for (const Definition& added : with_next) MapNextStyle(target, added);
}

void IdMap::MapNextStyle(tagTAV* target, Definition added) const {
  if (tagTAVID& next = added.style.next; !IsNone(next)) {
    const tagTAVID* own = Find(added.kind, next);
    // A paragraph style can be followed by a level and the other way round, so the other kind is
    // tried too.
    if (!own) own = Find(added.kind == TXR_LEVEL_ID ? TXR_PARA_STYLE : TXR_LEVEL_ID, next);
    // The next style wasn't carried along, and its old ID means nothing in the target. The
    // definition stays without one, as the first pass wrote it.
    if (!own) return;
    next = *own;
  }
  Check(WriteFormats(target, added));
}

const tagTAVID* IdMap::Find(uint32_t kind, const tagTAVID& id) const {
  const auto found = ids_.find({kind, id});
  return found == ids_.end() ? nullptr : &found->second;
}

void IdMap::Send(TokenSink& sink, uint32_t token, uintptr_t a, uintptr_t b) const {
  if (token == TXR_LINK) return;
  if (token == TXR_NOTE && a) return SendNote(sink, *reinterpret_cast<const tagTAVLINKA*>(a));
  // Groups without a counterpart are dropped one by one. If none is left, no token is sent at all.
  if (token == TXR_GROUP) {
    std::vector<tagTAVID> groups;
    for (const tagTAVID& group : IdsAt(a, b))
      if (const tagTAVID* const own = Find(token, group)) groups.push_back(*own);
    if (!groups.empty()) sink.Send(token, reinterpret_cast<uintptr_t>(groups.data()), groups.size());
    return;
  }
  // `word` points to this function's own copy of `a` or `b`, so the caller's values don't change.
  // Tokens that carry no ID pass through as they are.
  if (uintptr_t* const word = IdWord(token, a, b); word && *word) {
    *word = reinterpret_cast<uintptr_t>(Find(token, IdAt(*word)));
    // A style that is left out still ends the one before it.
    if (!*word && token != TXR_CHAR_STYLE) return;
  }
  sink.Send(token, a, b);
}

// Its text names definitions and links too. A note within it passes as it is.
void IdMap::SendNote(TokenSink& sink, const tagTAVLINKA& record) const {
  Link note = Link::From(record);
  if (!note.content.empty()) {
    // The content is stored as bytes, so it is taken apart into tokens, which go through `Send`
    // like those of the main text, and is then put together again.
    note.content = StoredBytes([&](TokenSink& out) {
      auto map = [&](uint32_t token, uintptr_t a, uintptr_t b) {
        token == TXR_NOTE ? out.Send(token, a, b) : Send(out, token, a, b);
        // Hands a refusal by the outer sink on to the source of the tokens.
        return !out.Refused();
      };
      TokenSink mapped(map);
      SendStoredBytes(note.content, mapped);
    });
  }
  const tagTAVLINKA own = note.ToRecord();
  sink.Send(TXR_NOTE, reinterpret_cast<uintptr_t>(&own));
}

}  // namespace document
