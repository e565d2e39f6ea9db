/*
 * Turns the definitions that copied tokens refer to into bytes, and back. `DefinitionWriter` lists
 * the mentions in each token and appends their definitions to a section for text or one for links,
 * which `Finish` joins. Writing and reading share the same `Code` functions, with a writer or a
 * reader as `io`, so the field order can't differ. `Finish` appends to the sections' own buffers,
 * so call it once, after the last `AddFromToken`.
 */
#include "controls/document/clipboard/style_and_field_serialization.h"

#include "controls/document/clipboard/copied_style_and_field_types.h"
#include "controls/document/editor/record_serialization.h"
#include "controls/document/text/token_definitions.h"

namespace document {

using controls::Check;

namespace {

// When writing, the loop adds an empty property after the last one, and its empty name ends the
// list in the data. When reading, each property is added empty and then filled. Either way, the
// extra entry is removed at the end.
void CodeObject(auto& io, Definition& d) {
  io.template Bytes<uint32_t>(d.bytes);
  for (size_t index = 0;; ++index) {
    if (index == d.properties.size()) d.properties.emplace_back();
    auto& [name, value] = d.properties[index];
    io.template Bytes<uint16_t>(name, kMaxName);
    if (name.empty()) return d.properties.pop_back();
    io.template Bytes<uint32_t>(value);
  }
}

// Reads or writes a definition, except for its kind, which is stored before it.
void CodeDefinition(auto& io, Definition& d) {
  const DefinitionKind& kind = GetDefinitionKind(d.kind);
  Code(io, d.id);
  io.template Bytes<uint16_t>(d.name, kMaxName);
  if (kind.hasParagraph) Code(io, d.style), Code(io, d.paragraph);
  if (kind.hasCharacter) Code(io, d.character);
  if (d.kind == TXR_LEVEL_ID) io.template Number<uint16_t>(d.depth);
  if (d.kind == TXR_FIELD) {
    for (uint32_t* const word : {&d.fieldFlags, &d.fieldType, &d.indexOptions})
      io.template Number<uint16_t>(*word);
  }
  if (d.kind == TXR_PICTURE || d.kind == kLinkedObject) io.template Bytes<uint16_t>(d.objectClass, kMaxName);
  if (d.kind == TXR_PICTURE) CodeObject(io, d);
}

struct Mention {
  DefinitionKey key;
  bool isForLink;
};

void ListMentions(uint32_t token, uintptr_t a, uintptr_t b, bool isForLink, std::vector<Mention>& list) {
  if (token == TXR_GROUP) {
    for (const tagTAVID& group : IdsFromTokenValues(a, b)) list.push_back({{token, group}, isForLink});
  } else if (token == TXR_LINK && a) {
    if (b) list.push_back({{token, IdFromTokenValue(b)}, true});
    if (const auto target = GetLinkTarget(common::ReadLinkData(LinkFromTokenValue(a))))
      list.push_back({*target, true});
  } else if (const uintptr_t* const word = FindIdInToken(token, a, b); word && *word && a) {
    list.push_back({{token, IdFromTokenValue(*word)}, isForLink});
  }
}

}  // namespace

void DefinitionWriter::AddFromToken(uint32_t token, uintptr_t a, uintptr_t b) {
  std::vector<Mention> mentions;
  ListMentions(token, a, b, false, mentions);
  if ((token == TXR_NOTE || token == TXR_LINK) && a) {
    const Link opens = Link::FromApiStruct(LinkFromTokenValue(a));
    auto take = [&](uint32_t inner, uintptr_t c, uintptr_t d) {
      ListMentions(inner, c, d, token == TXR_LINK, mentions);
      return true;
    };
    TokenSink sink(take);
    // If the text of the note or link is damaged, it is copied as it is, and some of the definitions that it
    // uses may be missing.
    if (!opens.content.empty()) controls::Guarded([&] { SendStoredBytes(opens.content, sink); });
  }
  // Each section has its own set of written keys, so a definition that both text and links use is
  // written twice. The text section therefore stays complete if the links are ignored.
  for (const auto& [key, isForLink] : mentions) {
    Section& section = isForLink ? links_ : text_;
    if (key.first == TXR_LEVEL_ID)
      AddLevels(section, key.second);
    else
      Add(section, key);
  }
}

void DefinitionWriter::AddLevels(Section& section, const tagTAVID& deepest) {
  // Higher levels are added first, so if this one is present, those above it have been handled
  // too.
  if (section.written.contains({TXR_LEVEL_ID, deepest})) return;
  uint32_t depth = 0;
  if (IsNone(deepest) || Tav_GetLevelDepth(infobase_, &deepest, &depth) != TAV_OK) depth = 0;
  // For depth 3, this adds the levels of depth 1 and 2 before the deepest. With depth 0, only the
  // ID itself is tried.
  for (uint32_t above = 1; above < depth; ++above) {
    tagTAVID level{};
    Check(Tav_GetLevelByDepth(infobase_, above, &level));
    Add(section, {TXR_LEVEL_ID, level});
  }
  Add(section, {TXR_LEVEL_ID, deepest});
}

void DefinitionWriter::Add(Section& section, const DefinitionKey& key) {
  if (!section.written.insert(key).second) return;
  const auto& [code, id] = key;
  const DefinitionKind& kind = GetDefinitionKind(code);
  char name[TAV_NAME_SIZE] = "";
  const int32_t named = kind.name(infobase_, &id, name);
  if (named == TAV_NOT_FOUND) return;
  Check(named);
  Definition definition{code, id, name};
  // The definition is read completely before its first byte is written, so a failure here leaves
  // no partial entry in the section.
  Check(kind.read(infobase_, definition));
  section.out.Number<uint16_t>(code);
  CodeDefinition(section.out, definition);
}

std::string DefinitionWriter::Finish() {
  std::string all;
  for (Section* const section : {&text_, &links_}) {
    // `written` also holds definitions that weren't found, so the bytes decide whether there are
    // links. The text section gets its end mark even if empty, because the reader would otherwise
    // take the links for text.
    if (section == &links_ && section->out.out.empty()) break;
    section->out.Number<uint16_t>(uint32_t{kTokenEnd});
    all += section->out.out;
  }
  return all;
}

CopiedDefinitions ReadDefinitions(common::Bytes bytes) {
  CopiedDefinitions copied;
  ClipboardReader in(bytes);
  for (std::vector<Definition>* const section : {&copied.text, &copied.links}) {
    while (!in.AtEnd()) {
      uint32_t kind = 0;
      in.Number<uint16_t>(kind);
      if (kind == kTokenEnd) break;
      CodeDefinition(in, section->emplace_back(kind));
    }
  }
  return copied;
}

}  // namespace document
