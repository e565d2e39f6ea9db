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
// kTokenEnd follows the last. Behind it stand, in the same form, those that only links name, when there are
// any. They are for a copy of the infobase, since no other one takes links:
//
//   linked destination   nothing more
//   linked object        class
#pragma once

#include <map>
#include <set>

#include "controls/document/exchange/clipboard_format.h"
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
  uint32_t fieldFlags = 0;
  uint32_t fieldType = 0;
  uint32_t indexOptions = 0;
  std::string objectClass;
  std::string bytes;
  std::vector<std::pair<std::string, std::string>> properties;
};

using DefinitionKey = std::pair<uint32_t, tagTAVID>;  // kind and ID at the source
using IdMapping = std::map<DefinitionKey, tagTAVID>;

// Writes each definition once. One that the infobase has no longer is left out.
class DefinitionWriter {
 public:
  explicit DefinitionWriter(tagTAV* infobase) : infobase_(infobase) {}

  // Those that a token names, and the text of its note or link. With a level come all above it.
  void AddFromToken(uint32_t token, uintptr_t a, uintptr_t b);
  std::string Finish();

 private:
  struct Section {
    ClipboardWriter out;
    std::set<DefinitionKey> written;
  };

  void Add(Section& section, const DefinitionKey& key);
  void AddLevels(Section& section, const tagTAVID& deepest);

  tagTAV* infobase_;
  Section text_, links_;
};

struct CopiedDefinitions {
  std::vector<Definition> text, links;
};
// They may end without kTokenEnd. Throws common::DamagedBytes.
CopiedDefinitions ReadDefinitions(common::Bytes bytes);

}  // namespace document
