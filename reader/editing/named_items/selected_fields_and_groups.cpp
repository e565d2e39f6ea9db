/*
 * Gathers the IDs that a walk through the document reports in a set, which drops duplicates, and
 * appends the named ones to a list sorted without regard to case.
 */
#include "reader/editing/named_items/selected_fields_and_groups.h"

#include <algorithm>
#include <set>

#include "platform/code_page.h"

namespace reader {

int32_t GetUsedItems(ZWND document, int32_t (*walk)(ZWND, DOCUMENTIDPROC, void*), tagTAV* infobase,
                     const NamedItemKind& kind, std::vector<NamedItem>* items) {
  using Ids = std::set<tagTAVID>;
  Ids ids;
  // A lambda without captures converts to a plain function pointer, so the set is passed through
  // the void pointer.
  const auto take = [](void* ids, const tagTAVID* id) {
    static_cast<Ids*>(ids)->insert(*id);
    return 1;
  };
  if (const int32_t result = walk(document, take, &ids); result != ZRCTRL_OK) return result;
  for (const tagTAVID& id : ids) {
    if (std::string name = kind.FindName(infobase, id); !name.empty())
      items->push_back({&kind, std::move(name), id});
  }
  std::ranges::sort(*items, [](auto& a, auto& b) { return platform::CompareNoCase(a.name, b.name) < 0; });
  return ZRCTRL_OK;
}

}  // namespace reader
