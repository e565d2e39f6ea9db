// What copied text names, found in the infobase into which it is pasted.
#pragma once

#include "controls/document/exchange/copied_definitions.h"
#include "controls/document/text/token_writer.h"

namespace document {

// The target's IDs for those of the source.
class IdMap {
 public:
  // Whether the source has the target's ID: then it is the same infobase or a copy, and links come along.
  enum class Source { kOther, kSameId };

  // With the source's ID it keeps that as long as the target has it under the same name. Finds each other one
  // by its name, a level by its depth, an object by name and content, and else adds it. What the target has
  // stays as it is, but for the formats of text without a level while nobody has chosen them or written
  // anything.
  IdMap(tagTAV* target, const CopiedDefinitions& definitions, Source source);

  // Whether any ID differs.
  bool IsNeeded() const;
  // Hands the token on with the target's IDs. One without any is left out, and so is every link from another
  // infobase.
  void Send(TokenSink& sink, uint32_t token, uintptr_t a, uintptr_t b) const;

 private:
  void Transfer(tagTAV* target, const std::vector<Definition>& definitions);
  bool IsUnchanged(tagTAV* target, const Definition& definition) const;
  bool FindOrAdd(tagTAV* target, Definition& definition) const;
  void MapNextStyle(tagTAV* target, Definition added) const;
  const tagTAVID* Find(uint32_t kind, const tagTAVID& id) const;
  void SendWithoutText(TokenSink& sink, uint32_t token, uintptr_t a, uintptr_t b) const;
  void SendLink(TokenSink& sink, uint32_t token, Link link, uintptr_t style) const;
  bool MapTarget(Link& link) const;
  std::string MapText(const std::string& text) const;

  const Source source_;
  IdMapping ids_;
};

}  // namespace document
