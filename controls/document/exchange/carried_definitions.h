// The definitions that copied text names, by which another infobase finds or makes its own.
//
// Each is a kind of 16 bits, which is the code of the token that names it, its ID at the source, its name
// behind a length of 16 bits, and then:
//
//   level             next style, paragraph format, character format, depth (16 bits)
//   paragraph style   next style, paragraph format, character format
//   field             character format, flags, type, index options (16 bits each)
//   highlighter, character style, link style   character format
//   object            class, bytes behind their number (32 bits), properties: name and bytes, up to an empty
//   name
//
// kTokenEnd follows the last.
#pragma once

#include <map>
#include <set>

#include "controls/document/exchange/byte_form.h"
#include "controls/document/text/token_writer.h"
#include "manager/tav.h"

namespace document {

struct Definition {
  uint32_t kind = 0;
  tagTAVID id{};
  std::string name;
  tagTAVSTYLE style = EmptyFormat<tagTAVSTYLE>();
  tagTAVPARA paragraph = EmptyFormat<tagTAVPARA>();
  tagTAVCHARA character = EmptyFormat<tagTAVCHARA>();
  uint32_t depth = 0;
  uint32_t field_flags = 0;
  uint32_t field_type = 0;
  uint32_t index_options = 0;
  std::string object_class;
  std::string bytes;
  std::vector<std::pair<std::string, std::string>> properties;
};

using DefinitionKey = std::pair<uint32_t, tagTAVID>;  // kind and ID at the source

// Writes each definition once. One that the infobase has no longer is left out.
class DefinitionWriter {
 public:
  explicit DefinitionWriter(tagTAV* infobase) : infobase_(infobase) {}

  // Those that a token names. With a level come all above it.
  void Take(uint32_t token, uintptr_t a, uintptr_t b);
  std::string Finish();

 private:
  void Add(uint32_t kind, const tagTAVID& id);
  void AddLevels(const tagTAVID& deepest);

  tagTAV* infobase_;
  FormWriter out_;
  std::set<DefinitionKey> written_;
};

// They may end without kTokenEnd. Throws common::DamagedBytes.
std::vector<Definition> ReadDefinitions(common::Bytes bytes);

// The target's IDs for those of the source.
class IdMap {
 public:
  // Finds each by its name, a level by its depth, an object by name and bytes, and else adds it. What the
  // target has stays as it is, but for formats of text without a level that nobody has chosen.
  IdMap(tagTAV* target, const std::vector<Definition>& definitions);

  // Hands the token on with the target's IDs. One without any is left out, and so is every link.
  void Send(TokenSink& sink, uint32_t token, uintptr_t a, uintptr_t b) const;

 private:
  const tagTAVID* Find(uint32_t kind, const tagTAVID& id) const;
  void MapNextStyle(tagTAV* target, Definition added) const;
  void SendNote(TokenSink& sink, const tagTAVLINKA& note) const;

  std::map<DefinitionKey, tagTAVID> ids_;
};

}  // namespace document
