/*
 * Lists the headings that the user may see, as normalized or original text. Lists in infobase
 * order fetch each text by its number in a set. Alphabetical lists come from `HeadingTextLists`,
 * which reads all matching headings once and keeps both forms of the text. In both cases,
 * `ApplySecuritySet` filters the headings before any text is read.
 */
#include "engine/model/heading_text_lists.h"

#include <algorithm>
#include <map>

#include "engine/model/record_text_loading.h"
#include "engine/model/records.h"
#include "engine/model/records_visible_to_user.h"
#include "engine/model/table_of_contents.h"

namespace engine {

using storage::CTumbler;
using storage::Set;

// ---- Lists in which the headings have the same order as in the infobase.

void ListHeadings(CInfobase& infobase, const Set& headings, HeadingTextForm textForm,
                  const ListRequest& request) {
  // The requested form applies to every text that the delivery asks for, since this is its only
  // access to the headings.
  const auto getText = [&](uint32_t number) {
    const CTumbler position = headings.At(number);
    return textForm == HeadingTextForm::kOriginal ? GetHeading(infobase, position, kMaxHeading)
                                                  : GetNormalizedHeading(infobase, position);
  };
  DeliverFromClosestMatch(infobase.GetLanguageInfo(), headings.GetCount(), getText, request);
}

void ListChildHeadings(CInfobase& infobase, const STAVID& heading, HeadingTextForm textForm,
                       const ListRequest& request) {
  const CTumbler parent = IsNone(heading) ? CTumbler() : GetRecord(infobase, heading).position;
  using ChildrenOf = storage::SetKeyOf<6, CTumbler>;
  storage::CSetCache& cache = infobase.GetSetCache();
  std::shared_ptr<const storage::CBasicSet> children = cache.Find(ChildrenOf(parent));
  if (!children) {
    children = std::make_shared<const Set>(GetHeadingsBelow(infobase, parent, ChildDepth::kChildren));
    cache.Add(std::make_unique<ChildrenOf>(parent), children);
  }
  // The cache holds the children before filtering, so the filter must be applied on each call,
  // even if the set was found there.
  const std::shared_ptr<const storage::CBasicSet> visible = ApplySecuritySet(infobase, children);
  ListHeadings(infobase, visible->GetOrderedSet(), textForm, request);
}

// ---- Lists in alphabetical order.

std::shared_ptr<const HeadingTextLists::Texts> HeadingTextLists::Get(const STAVID& level,
                                                                     std::string_view path) {
  for (const List& list : lists_)
    if (list.level == level && list.path == path) return list.texts;

  const LanguageInfo& language = infobase_.GetLanguageInfo();
  // Maps the sort key and the words of each heading to its original text.
  std::map<std::pair<std::vector<uint8_t>, std::string>, std::string> sorted;
  const std::shared_ptr<const storage::CBasicSet> headings =
      ApplySecuritySet(infobase_, std::make_shared<const Set>(FindHeadingsByPath(infobase_, level, path)));
  for (storage::SetCursor heading(headings->GetOrderedSet()); !heading.AtEnd(); heading.Next()) {
    std::string original = GetHeading(infobase_, heading.Position(), kMaxHeading);
    std::string words = NormalizeHeading(infobase_, original);
    std::vector<uint8_t> key = language.MakeSortKey(words);
    // If the words occur again, the first entry stays. For example, if "The Law" comes before "THE
    // LAW" in the infobase, the list shows "The Law" once.
    sorted.try_emplace({std::move(key), std::move(words)}, std::move(original));
  }
  auto texts = std::make_shared<Texts>();
  // The words are copied because the keys of a map are const; only the original text can be moved.
  for (auto& [key, original] : sorted) texts->push_back({key.second, std::move(original)});

  if (lists_.size() == kMaxLists) lists_.erase(lists_.begin());
  // The cache and the caller share the texts, so a caller can go on using them after the list has
  // been dropped or the cache cleared.
  lists_.push_back({level, std::string(path), texts});
  return texts;
}

void ListHeadings(CInfobase& infobase, const STAVID& level, std::string_view path, HeadingTextForm textForm,
                  const ListRequest& request) {
  const auto texts = infobase.Get<HeadingTextLists>().Get(level, path);
  const std::string start = NormalizeHeading(infobase, request.start);
  const bool isFromEnd = start.empty();
  if (texts->empty()) ThrowEndOfData();
  auto at = request.forward ? texts->begin() : std::prev(texts->end());
  if (!isFromEnd) {
    const LanguageInfo& language = infobase.GetLanguageInfo();
    // Finds the first heading whose key is not less than that of the start text. With "book",
    // "chapter" and "section", the start "check" leads to "section", in either direction. A start
    // after the last heading ends the list at once, even when going backwards.
    at = std::lower_bound(texts->begin(), texts->end(), start,
                          [&language](const HeadingTextLists::Heading& heading, const std::string& words) {
                            return language.MakeSortKey(heading.normalizedText) < language.MakeSortKey(words);
                          });
    if (at == texts->end()) ThrowEndOfData();
  }
  // Only the delivered text depends on `textForm`. The order and the starting point are always
  // based on the normalized words.
  NumberedList list(
      static_cast<uint32_t>(texts->size()), static_cast<uint32_t>(at - texts->begin()), [&](uint32_t number) {
        const HeadingTextLists::Heading& heading = (*texts)[number];
        return textForm == HeadingTextForm::kOriginal ? heading.originalText : heading.normalizedText;
      });
  DeliverEntries(list, request, isFromEnd);
}

}  // namespace engine
