/*
 * Delivers headings either in infobase order or sorted by the rules of the language. The first
 * kind reads each text by its number in a set, and the set of children is cached by the position
 * of the parent. The second kind takes a complete sorted list from `HeadingLists`, finds the start
 * in it by binary search and passes it on as a `NumberedList`.
 */
#include "engine/model/heading_lists.h"

#include <algorithm>

#include "engine/model/contents.h"
#include "engine/model/records.h"

namespace engine {

using storage::CTumbler;
using storage::Set;

// ---- In the order of the infobase.

void IterateHeadings(CInfobase& infobase, const Set& headings, const ListRequest& request) {
  DeliverFromMostAlike(
      infobase.GetLanguageInfo(), headings.GetCount(),
      [&](uint32_t number) { return GetNormalizedHeading(infobase, headings.At(number)); }, request);
}

void IterateChildren(CInfobase& infobase, const STAVID& heading, const ListRequest& request) {
  // Without a heading, the empty position stands for the top of the hierarchy.
  const CTumbler parent = IsNone(heading) ? CTumbler() : RecordGet(infobase, heading).position;
  using ChildrenOf = storage::SetKeyOf<6, CTumbler>;
  storage::CSetCache& cache = infobase.GetSetCache();
  std::shared_ptr<const storage::CBasicSet> children = cache.Find(ChildrenOf(parent));
  if (!children) {
    children = std::make_shared<const Set>(CreateChildSet(infobase, parent, Below::kChildren));
    cache.Add(std::make_unique<ChildrenOf>(parent), children);
  }
  IterateHeadings(infobase, children->GetOrderedSet(), request);
}

// ---- In the order of the language.

std::shared_ptr<const HeadingLists::Texts> HeadingLists::Get(const STAVID& level, std::string_view path) {
  for (const List& list : lists_)
    if (list.level == level && list.path == path) return list.texts;

  const LanguageInfo& language = infobase_.GetLanguageInfo();
  std::vector<std::pair<std::vector<uint8_t>, std::string>> sorted;
  const Set headings = GetHeadingSet(infobase_, level, path);
  for (storage::SetCursor heading(headings); !heading.AtEnd(); heading.Next()) {
    std::string text = GetNormalizedHeading(infobase_, heading.Position());
    std::vector<uint8_t> key = language.MakeKey(text);
    // The sort key comes first in the pair, so it decides the order. The text only separates
    // headings with equal keys, and puts identical ones side by side for `std::unique`.
    sorted.emplace_back(std::move(key), std::move(text));
  }
  std::sort(sorted.begin(), sorted.end());
  sorted.erase(std::unique(sorted.begin(), sorted.end()), sorted.end());
  auto texts = std::make_shared<Texts>();
  for (auto& [key, text] : sorted) texts->push_back(std::move(text));

  // Drops the list that was added first. Finding a list in the cache does not move it back in this
  // order.
  if (lists_.size() == kMost) lists_.erase(lists_.begin());
  lists_.push_back({level, std::string(path), texts});
  return texts;
}

void IterateHeadings(CInfobase& infobase, const STAVID& level, std::string_view path,
                     const ListRequest& request) {
  const auto texts = infobase.Get<HeadingLists>().Get(level, path);
  const std::string start = NormalizeHeading(infobase, request.start);
  const bool isFromEnd = start.empty();
  // Must come before the next line, because an empty list has no last element.
  if (texts->empty()) ThrowEndOfData();
  auto at = request.forward ? texts->begin() : std::prev(texts->end());
  if (!isFromEnd) {
    const LanguageInfo& language = infobase.GetLanguageInfo();
    // Must compare by the same keys as the sorting in `Get`, or the binary search would fail.
    at = std::lower_bound(texts->begin(), texts->end(), start,
                          [&language](const std::string& a, const std::string& b) {
                            return language.MakeKey(a) < language.MakeKey(b);
                          });
    if (at == texts->end()) ThrowEndOfData();
  }
  NumberedList list(static_cast<uint32_t>(texts->size()), static_cast<uint32_t>(at - texts->begin()),
                    [&texts](uint32_t number) { return (*texts)[number]; });
  Deliver(list, request, isFromEnd);
}

}  // namespace engine
