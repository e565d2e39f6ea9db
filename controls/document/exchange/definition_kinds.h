// The kinds of definitions that text names, each by the code of its token, and how an infobase has them.
#pragma once

#include <optional>
#include <span>

#include "common/link_data.h"
#include "controls/document/exchange/copied_definitions.h"

namespace document {

// Where links lead.
enum : uint32_t { kLinkedDestination = 0x100, kLinkedObject };

struct DefinitionKind {
  uint32_t code;
  bool hasCharacter;
  bool hasParagraph;  // and a next style
  int32_t (*name)(tagTAV*, const tagTAVID*, char*);
  int32_t (*find)(tagTAV*, const Definition&, tagTAVID*);
  int32_t (*read)(tagTAV*, Definition&);
  int32_t (*add)(tagTAV*, const Definition&, tagTAVID*);  // null for what is never added
};
// Throws common::DamagedBytes for an unknown code.
const DefinitionKind& GetDefinitionKind(uint32_t code);

// The word of a token that points to one ID; null for other tokens.
uintptr_t* FindIdInToken(uint32_t token, uintptr_t& a, uintptr_t& b);
// What the link's ID belongs to; none when it has no ID of its own infobase.
std::optional<DefinitionKey> GetLinkTarget(const std::optional<common::LinkData>& link);

inline const tagTAVID& IdAt(uintptr_t word) {
  return *reinterpret_cast<const tagTAVID*>(word);
}
inline std::span<const tagTAVID> IdsAt(uintptr_t first, uintptr_t count) {
  return {reinterpret_cast<const tagTAVID*>(first), count};
}
inline const tagTAVLINKA& LinkAt(uintptr_t word) {
  return *reinterpret_cast<const tagTAVLINKA*>(word);
}

}  // namespace document
