#include "engine/model/heading_lists.h"

#include <algorithm>

#include "common/exception.h"
#include "common/message.h"
#include "engine/model/contents.h"
#include "engine/model/item_messages.h"
#include "engine/storage/items/item_access.h"

namespace engine {

using common::CException;
using storage::CTumbler;
using storage::Set;

// ---- In the order of the infobase.

namespace {

class HeadingsOfSet final : public OrderedList {
 public:
  HeadingsOfSet(CInfobase& infobase, const Set& headings, int64_t at)
      : infobase_(infobase), headings_(headings), at_(at) {}

  bool Step(bool forward) override {
    at_ = std::clamp<int64_t>(at_ + (forward ? 1 : -1), -1, headings_.GetCount());
    return at_ >= 0 && at_ < headings_.GetCount();
  }
  std::string GetText() const override {
    return GetNormalizedHeading(infobase_, headings_.At(static_cast<uint32_t>(at_)));
  }

 private:
  CInfobase& infobase_;
  const Set& headings_;
  int64_t at_;
};

// The first heading that has the most characters in common with the text. None when no heading has any.
std::optional<uint32_t> FindMostAlike(CInfobase& infobase, const Set& headings, std::string_view text) {
  const LanguageInfo& language = infobase.GetLanguageInfo();
  std::optional<uint32_t> best;
  size_t most = 0;
  for (uint32_t i = 0; i < headings.GetCount() && most < text.size(); ++i) {
    const std::string heading = GetNormalizedHeading(infobase, headings.At(i));
    const auto end =
        std::mismatch(text.begin(), text.end(), heading.begin(), heading.end(), [&language](char a, char b) {
          return language.NL_ToLower(static_cast<uint8_t>(a)) == language.NL_ToLower(static_cast<uint8_t>(b));
        });
    const auto common = static_cast<size_t>(end.first - text.begin());
    if (common <= most) continue;
    most = common;
    best = i;
  }
  return best;
}

}  // namespace

void IterateHeadings(CInfobase& infobase, const Set& headings, const ListRequest& request) {
  if (headings.Empty()) ThrowEndOfData();
  const auto best = FindMostAlike(infobase, headings, request.start);
  HeadingsOfSet list(infobase, headings, best ? *best : request.forward ? 0 : headings.GetCount() - 1);
  Deliver(list, request, !best);
}

void IterateChildren(CInfobase& infobase, const STAVID& heading, const ListRequest& request) {
  CTumbler parent;
  if (!IsNone(heading)) {
    const auto record =
        storage::Retrieve(infobase.GetWorkingTransaction(), storage::CBRecord::WithId(heading));
    if (!record)
      CException::Throw(4, 4121,
                        {common::GetMessageText(kRecordWord), heading.serial, heading.second,
                         heading.replicaLow, heading.replicaHigh});
    parent = record->position;
  }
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

namespace {

class SortedTexts final : public OrderedList {
 public:
  SortedTexts(const HeadingLists::Texts& texts, ptrdiff_t at) : texts_(texts), at_(at) {}

  bool Step(bool forward) override {
    at_ = std::clamp<ptrdiff_t>(at_ + (forward ? 1 : -1), -1, std::ssize(texts_));
    return at_ >= 0 && at_ < std::ssize(texts_);
  }
  std::string GetText() const override { return texts_[static_cast<size_t>(at_)]; }

 private:
  const HeadingLists::Texts& texts_;
  ptrdiff_t at_;
};

}  // namespace

std::shared_ptr<const HeadingLists::Texts> HeadingLists::Get(const STAVID& level, std::string_view path) {
  for (const List& list : lists_)
    if (list.level == level && list.path == path) return list.texts;

  const LanguageInfo& language = infobase_.GetLanguageInfo();
  std::vector<std::pair<std::vector<uint8_t>, std::string>> sorted;
  const Set headings = GetHeadingSet(infobase_, level, path);
  for (storage::SetCursor heading(headings); !heading.AtEnd(); heading.Next()) {
    std::string text = GetNormalizedHeading(infobase_, heading.Position());
    std::vector<uint8_t> key = language.MakeKey(text);
    sorted.emplace_back(std::move(key), std::move(text));
  }
  std::sort(sorted.begin(), sorted.end());
  sorted.erase(std::unique(sorted.begin(), sorted.end()), sorted.end());
  auto texts = std::make_shared<Texts>();
  for (auto& [key, text] : sorted) texts->push_back(std::move(text));

  if (lists_.size() == kMost) lists_.erase(lists_.begin());
  lists_.push_back({level, std::string(path), texts});
  return texts;
}

void IterateHeadings(CInfobase& infobase, const STAVID& level, std::string_view path,
                     const ListRequest& request) {
  const auto texts = infobase.Get<HeadingLists>().Get(level, path);
  const std::string start = NormalizeHeading(infobase, request.start);
  const bool isFromEnd = start.empty();
  if (texts->empty()) ThrowEndOfData();
  auto at = request.forward ? texts->begin() : std::prev(texts->end());
  if (!isFromEnd) {
    const LanguageInfo& language = infobase.GetLanguageInfo();
    at = std::lower_bound(texts->begin(), texts->end(), start,
                          [&language](const std::string& a, const std::string& b) {
                            return language.MakeKey(a) < language.MakeKey(b);
                          });
    if (at == texts->end()) ThrowEndOfData();
  }
  SortedTexts list(*texts, at - texts->begin());
  Deliver(list, request, isFromEnd);
}

}  // namespace engine
