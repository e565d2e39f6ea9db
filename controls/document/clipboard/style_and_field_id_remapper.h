// Copied text uses definitions, such as styles and fields. When the text is pasted into another infobase,
// this class finds the corresponding definitions there.
#pragma once

#include "controls/document/clipboard/style_and_field_serialization.h"
#include "controls/document/text/token_sink.h"

namespace document {

// Maps the IDs of definitions in the source infobase to those in the target infobase.
class StyleAndFieldIdRemapper {
 public:
  // The infobase from which the text was copied. `kSame` is the target infobase itself, and `kCopy` is an
  // infobase with the same ID, which may be a copy of the target. Links are pasted only from these two, not
  // from `kOther`.
  enum class Source { kOther, kCopy, kSame };

  // Finds each definition in the target, or adds it. Levels are found by depth, objects by name and content,
  // and all others by name. With `kCopy`, a definition keeps its ID if the target has a definition with the
  // same ID and name. With `kSame`, the name doesn't matter, because the definition may have been renamed.
  //
  // Definitions in the target aren't changed, with one exception: the formats of text without a level are
  // replaced if the target doesn't contain any text and still has the default formats.
  StyleAndFieldIdRemapper(tagTAV* target, const CopiedDefinitions& definitions, Source source);

  // Returns whether any definition has a different ID in the target infobase than in the source.
  bool IsMappingNeeded() const;
  // Sends a token to `sink`. If the token refers to a definition, replaces its ID with the one in the target
  // infobase. Leaves out tokens whose definition the target doesn't have, and all links from another
  // infobase.
  void SendMappedToken(TokenSink& sink, uint32_t token, uintptr_t a, uintptr_t b) const;

 private:
  void TransferDefinitions(tagTAV* target, const std::vector<Definition>& definitions);
  bool HasDefinition(tagTAV* target, const Definition& definition) const;
  bool FindOrAdd(tagTAV* target, Definition& definition) const;
  void SetNextStyle(tagTAV* target, Definition added) const;
  const tagTAVID* Find(uint32_t definitionKind, const tagTAVID& id) const;
  void SendWithoutMappingText(TokenSink& sink, uint32_t token, uintptr_t a, uintptr_t b) const;
  void SendLink(TokenSink& sink, uint32_t token, Link link, uintptr_t style) const;
  bool MapLinkTarget(Link& link) const;
  std::string MapIdsInText(const std::string& text) const;

  const Source source_;
  IdMapping ids_;
};

}  // namespace document
