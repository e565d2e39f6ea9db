// The kinds of definitions to which text refers, and the functions in manager/tav.h for each kind. The number
// of a kind is the code of the token that refers to such a definition.
#pragma once

#include <optional>
#include <span>

#include "common/link_data.h"
#include "controls/document/clipboard/style_and_field_serialization.h"

namespace document {

// Kinds for the targets of links.
enum : uint32_t { kLinkedDestination = 0x100, kLinkedObject };

struct DefinitionKind {
  uint32_t code;
  bool hasCharacter;
  bool hasParagraph;  // if true, the definition also specifies the style of the next paragraph
  int32_t (*name)(tagTAV*, const tagTAVID*, char*);
  int32_t (*find)(tagTAV*, const Definition&, tagTAVID*);
  int32_t (*read)(tagTAV*, Definition&);
  int32_t (*add)(tagTAV*, const Definition&, tagTAVID*);  // null if `FindOrAdd` never adds this kind
};
// Throws common::DamagedBytes for an unknown code.
const DefinitionKind& GetDefinitionKind(uint32_t code);

// Returns the name followed by a space and the number, for a definition whose name is already used. If the
// number is 0, returns the name itself.
std::string AppendNumber(const std::string& name, uint32_t number);

// Returns a pointer to the argument (`a` or `b`) that contains the address of a definition's ID. Returns null
// if neither argument does.
uintptr_t* FindIdInToken(uint32_t token, uintptr_t& a, uintptr_t& b);
// Returns the kind and ID of the link's target, or nothing if the link doesn't refer to an ID in its own
// infobase.
std::optional<DefinitionKey> GetLinkTarget(const std::optional<common::LinkData>& link);

inline const tagTAVID& IdFromTokenValue(uintptr_t tokenValue) {
  return *reinterpret_cast<const tagTAVID*>(tokenValue);
}
inline std::span<const tagTAVID> IdsFromTokenValues(uintptr_t first, uintptr_t count) {
  return {reinterpret_cast<const tagTAVID*>(first), count};
}
inline const tagTAVLINKA& LinkFromTokenValue(uintptr_t tokenValue) {
  return *reinterpret_cast<const tagTAVLINKA*>(tokenValue);
}

}  // namespace document
