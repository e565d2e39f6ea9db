#include "reader/editing/style_list/style_entries.h"

#include <QCollator>
#include <algorithm>

#include "platform/desk/qt_interop.h"
#include "reader/editing/style_list/style_list.enu.h"
#include "uikit/base/for_each_name_in_infobase.h"
#include "uikit/base/locale_resources.h"

namespace reader {
namespace {

void IterateStyleType(tagTAV* infobase, StyleKind kind, std::vector<StyleEntry>* entries) {
  const NamedItemKind& items = GetItemKind(kind);
  tagTAVITERATOR* iterator = nullptr;
  if (items.createIterator(infobase, "*", &iterator) != 0) return;
  uikit::ForEachName(iterator, [&](const char* name) {
    if (tagTAVID id; items.getId(infobase, name, &id) == 0) entries->push_back({name, id, kind});
  });
}

// Sorts the styles by name. The entries for "no style", which have no ID, come first, in the order of their
// kinds.
void Sort(std::vector<StyleEntry>* entries) {
  const auto named = std::ranges::stable_partition(*entries, IsNone, &StyleEntry::id);
  std::ranges::sort(entries->begin(), named.begin(), {}, &StyleEntry::kind);
  std::ranges::stable_sort(named, desk::GetNameCollator(),
                           [](const StyleEntry& entry) { return desk::ToQt(entry.name); });
}

}  // namespace

const NamedItemKind& GetItemKind(StyleKind kind) {
  return kind == kParaStyleKind   ? kParaStyles
         : kind == kLevelKind     ? kLevels
         : kind == kLinkStyleKind ? kLinkStyles
                                  : kCharStyles;
}

desk::Picture GetStylePicture(StyleKind kind) {
  return desk::Picture::FromTheme(kind == kParaStyleKind   ? "format-justify-left"
                                  : kind == kLevelKind     ? "view-list-tree"
                                  : kind == kLinkStyleKind ? "link"
                                                           : "draw-text");
}

std::vector<StyleEntry> EnumerateStyles(tagTAV* infobase, uint32_t kinds, bool sorted) {
  std::vector<StyleEntry> entries;
  if (!infobase) return entries;
  // Imported books have levels and paragraph styles with the same names. Levels come first. So if a user
  // formats a heading with the first of two equal names, the heading gets the level, and appears in the table
  // of contents.
  for (const StyleKind kind : {kLevelKind, kCharStyleKind, kParaStyleKind, kLinkStyleKind}) {
    if (kinds & kind) IterateStyleType(infobase, kind, &entries);
  }
  if (kinds & kParaStyleKind)
    entries.push_back({uikit::FastString(msg::kNoParagraphStyle), {}, kParaStyleKind});
  if (kinds & kCharStyleKind)
    entries.push_back({uikit::FastString(msg::kNoCharacterStyle), {}, kCharStyleKind});
  if (sorted) Sort(&entries);
  return entries;
}

}  // namespace reader
