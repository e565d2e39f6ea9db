// The formats of a style of any kind, or of a level.
#pragma once

#include "reader/editing/style_list/style_list.h"

namespace reader {

struct StoredStyle {
  tagTAVCHARA character{.size = sizeof(tagTAVCHARA)};
  // Only for paragraph styles and levels.
  tagTAVPARA paragraph{.size = sizeof(tagTAVPARA)};
  tagTAVSTYLE next{.size = sizeof(tagTAVSTYLE)};
};

constexpr bool HasParagraphFormat(StyleKind kind) {
  return kind == kParaStyleKind || kind == kLevelKind;
}

// These functions return the manager library's error code.
int32_t ReadStyle(tagTAV* infobase, const tagTAVID& id, StyleKind kind, StoredStyle* style);
int32_t WriteStyle(tagTAV* infobase, const tagTAVID& id, StyleKind kind, const StoredStyle& style);

}  // namespace reader
