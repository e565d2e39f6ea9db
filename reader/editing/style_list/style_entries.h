// The entries of a style list.
#pragma once

#include <string>
#include <vector>

#include "platform/desk/picture.h"
#include "reader/editing/item_kinds/style_and_bookmark_kinds.h"
#include "reader/editing/style_list/style_list.h"

namespace reader {

struct StyleEntry {
  std::string name;
  tagTAVID id{};
  StyleKind kind = kAnyStyleKind;
  bool applied = false;
};

const NamedItemKind& GetItemKind(StyleKind kind);
desk::Picture GetStylePicture(StyleKind kind);

// Returns all styles of these kinds. For paragraph and character styles, the result also contains an entry
// for "no style". Styles that can't be read are left out.
std::vector<StyleEntry> EnumerateStyles(tagTAV* infobase, uint32_t kinds, bool sorted);

}  // namespace reader
