#include "reader/editing/style_list/style_entries.h"

#include <QCollator>
#include <algorithm>

#include "platform/desk/toolkit.h"
#include "uikit/base/locale_resources.h"
#include "uikit/base/name_walk.h"

namespace reader {
namespace {

struct StyleType {
  StyleKind kind;
  int32_t (*createIterator)(tagTAV*, const char* mask, tagTAVITERATOR**);
  int32_t (*getId)(tagTAV*, const char* name, tagTAVID*);
};

constexpr StyleType kTypes[] = {{kCharStyleKind, Tav_CreateCharStyleIteratorA, Tav_GetCharStyleIDA},
                                {kParaStyleKind, Tav_CreateParaStyleIteratorA, Tav_GetParaStyleIDA},
                                {kLevelKind, Tav_CreateLevelIteratorA, Tav_GetLevelIDA},
                                {kLinkStyleKind, Tav_CreateLinkStyleIteratorA, Tav_GetLinkStyleIDA}};

void IterateStyleType(tagTAV* infobase, const StyleType& type, std::vector<StyleEntry>* entries) {
  tagTAVITERATOR* iterator = nullptr;
  if (type.createIterator(infobase, "*", &iterator) != 0) return;
  uikit::WalkNames(iterator, [&](const char* name) {
    if (tagTAVID id; type.getId(infobase, name, &id) == 0) entries->push_back({name, id, type.kind});
  });
}

// Those without an ID lead, in the order of their kinds.
void Sort(std::vector<StyleEntry>* entries) {
  QCollator collator;
  collator.setCaseSensitivity(Qt::CaseInsensitive);
  const auto named = std::ranges::stable_partition(*entries, IsNone, &StyleEntry::id);
  std::ranges::sort(entries->begin(), named.begin(), {}, &StyleEntry::kind);
  std::ranges::stable_sort(named, collator, [](const StyleEntry& entry) { return desk::ToQt(entry.name); });
}

}  // namespace

std::vector<StyleEntry> EnumerateStyles(tagTAV* infobase, uint32_t kinds, bool sorted) {
  std::vector<StyleEntry> entries;
  if (!infobase) return entries;
  for (const StyleType& type : kTypes) {
    if (kinds & type.kind) IterateStyleType(infobase, type, &entries);
  }
  if (kinds & kParaStyleKind) entries.push_back({uikit::FastString(12553), {}, kParaStyleKind});
  if (kinds & kCharStyleKind) entries.push_back({uikit::FastString(12552), {}, kCharStyleKind});
  if (sorted) Sort(&entries);
  return entries;
}

}  // namespace reader
