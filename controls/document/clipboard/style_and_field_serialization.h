// The definitions (such as styles and fields) that copied text uses. When the text is pasted into another
// infobase, they are matched with the definitions there, or added.
//
// Each definition starts with its kind (16 bits), which is the code of the token that refers to it. The kind
// is followed by the ID in the source infobase, the length of the name (16 bits), the name, and:
//
//   level             style of the next paragraph, paragraph format, character format, depth (16 bits)
//   paragraph style   style of the next paragraph, paragraph format, character format
//   field             character format, flags, type, index options (16 bits each)
//   highlighter       character format
//   character style   character format
//   link style        character format
//   object            class, size (32 bits), data, name and value of each property up to an empty name
//
// kTokenEnd follows the last definition. After it, there may be definitions in the same format to which only
// links refer. They are needed only if the target is a copy of the source infobase, because links aren't
// pasted into other infobases:
//
//   linked destination   no further data
//   linked object        class
#pragma once

#include <map>
#include <set>

#include "controls/document/clipboard/clipboard_format.h"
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

using DefinitionKey = std::pair<uint32_t, tagTAVID>;  // kind, and ID in the source infobase
using IdMapping = std::map<DefinitionKey, tagTAVID>;

// Writes the definitions that copied text uses, each of them only once. Definitions that no longer exist in
// the infobase are left out.
class DefinitionWriter {
 public:
  explicit DefinitionWriter(tagTAV* infobase) : infobase_(infobase) {}

  // Adds the definitions to which a token refers, including those in the text of its note or link. If it
  // refers to a level, adds all higher levels as well.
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
// kTokenEnd may be missing at the end. Throws common::DamagedBytes if the data is damaged.
CopiedDefinitions ReadDefinitions(common::Bytes bytes);

}  // namespace document
