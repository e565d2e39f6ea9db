#include "engine/reconcile/record_matching.h"

#include <algorithm>
#include <array>
#include <map>
#include <span>
#include <utility>

namespace engine {
namespace {

// Maximum number of records of each edition that are compared at a time. The limit is needed because each
// record of one edition is compared with each record of the other.
constexpr size_t kMaxCompared = 200;
constexpr size_t kMinPartWords = 5;  // shorter texts are often part of a longer one by coincidence

uint64_t Mix(uint64_t a, uint64_t b) {
  a = (a ^ b) * 0x9E3779B97F4A7C15;
  return a ^ a >> 29;
}

class Matching {
 public:
  Matching(const Edition& before, const Edition& now)
      : oldEdition_(before),
        newEdition_(now),
        partnerOfOld_(before.records.size(), kNoRecord),
        partnerOfNew_(now.records.size(), kNoRecord) {}

  using Words = uint64_t EditionRecord::*;  // the hash by which records are compared

  void PairChosen();
  void PairUnique(Words words, bool belowSameHeadings);
  void PairNeighbors(Words words);
  void PairHeadings();
  void PairChanged(const std::function<void(uint32_t)>& report);
  void PairHeadingsByTexts();
  std::vector<uint32_t> Take() { return std::move(partnerOfNew_); }

 private:
  using Numbers = std::vector<uint32_t>;
  using Row = std::span<const uint32_t>;
  struct Gap {
    uint32_t start, end;
    bool Contains(uint32_t record) const { return start <= record && record < end; }
  };

  bool IsHeadingOld(uint32_t record) const {
    return oldEdition_.records[record].depth < oldEdition_.textDepth;
  }
  bool IsHeadingNew(uint32_t record) const {
    return newEdition_.records[record].depth < newEdition_.textDepth;
  }
  bool IsFreeOld(uint32_t record) const { return partnerOfOld_[record] == kNoRecord; }
  bool IsFreeNew(uint32_t record) const {
    return partnerOfNew_[record] == kNoRecord && !newEdition_.records[record].isChosen;
  }
  void Pair(uint32_t old, uint32_t record) {
    partnerOfOld_[old] = record;
    partnerOfNew_[record] = old;
  }
  void PairIfEqual(Words words, uint32_t old, uint32_t record) {
    if (!IsFreeOld(old) || !IsFreeNew(record) || IsHeadingOld(old) != IsHeadingNew(record)) return;
    if (oldEdition_.records[old].*words == newEdition_.records[record].*words) Pair(old, record);
  }
  // Maps pairs of a new and an old heading to the number of texts that are below both of them.
  using CommonTexts = std::map<std::pair<uint32_t, uint32_t>, uint32_t>;
  void PairFreeHeadings(const CommonTexts& common);
  static std::vector<uint64_t> GetKeys(const Edition& edition, Words words, bool withHeadings);
  std::vector<Gap> ListGaps() const;
  Numbers ListUnpaired(uint32_t start, uint32_t end) const;
  void PairBetween(Row old, Row now);
  std::pair<size_t, size_t> PairPart(Row old, Row now);

  const Edition &oldEdition_, &newEdition_;
  Numbers partnerOfOld_, partnerOfNew_;
};

void Matching::PairChosen() {
  std::vector<uint32_t> byId(oldEdition_.records.size());
  for (uint32_t i = 0; i < byId.size(); ++i) byId[i] = i;
  const auto idOf = [this](uint32_t record) { return oldEdition_.records[record].id; };
  std::ranges::sort(byId, {}, idOf);
  for (uint32_t i = 0; i < newEdition_.records.size(); ++i) {
    if (!newEdition_.records[i].isChosen) continue;
    const auto old = std::ranges::lower_bound(byId, newEdition_.records[i].id, {}, idOf);
    if (old != byId.end() && idOf(*old) == newEdition_.records[i].id) Pair(*old, i);
  }
}

// Returns a key for each record. Two records have the same key if they have the same words. If `withHeadings`
// is true, they must also be below the same headings. The key of an empty record is 0.
std::vector<uint64_t> Matching::GetKeys(const Edition& edition, Words words, bool withHeadings) {
  std::vector<uint64_t> keys;
  std::map<uint32_t, uint64_t> headings;  // keys of the headings above the record, by depth
  for (const EditionRecord& record : edition.records) {
    const bool isHeading = record.depth < edition.textDepth;
    headings.erase(headings.lower_bound(record.depth), headings.end());
    uint64_t key = Mix(record.*words, isHeading);
    if (withHeadings && !headings.empty()) key = Mix(key, headings.rbegin()->second);
    keys.push_back(record.*words ? key : 0);
    if (isHeading) headings.emplace(record.depth, key);
  }
  return keys;
}

// For each new record, returns the range of old records in which its partner, the record that it continues,
// is expected. This range is between the partners of the nearest pairs before and after the record. For
// headings, only pairs of headings are considered, and for text, only pairs of text.
std::vector<Matching::Gap> Matching::ListGaps() const {
  const auto count = static_cast<uint32_t>(partnerOfNew_.size());
  std::vector<Gap> gaps(count);
  std::array<uint32_t, 2> start{}, end;
  end.fill(static_cast<uint32_t>(partnerOfOld_.size()));
  for (uint32_t i = 0; i < count; ++i) {
    uint32_t& near = start[IsHeadingNew(i)];
    gaps[i].start = near;
    if (partnerOfNew_[i] != kNoRecord) near = partnerOfNew_[i] + 1;
  }
  for (uint32_t i = count; i-- != 0;) {
    uint32_t& near = end[IsHeadingNew(i)];
    gaps[i].end = near;
    if (partnerOfNew_[i] != kNoRecord) near = partnerOfNew_[i];
  }
  return gaps;
}

// Pairs an old and a new record if no other unpaired record in either edition has the same words. If other
// records with the same words are already paired, or if the comparison ignores all numbers, the two records
// may be different texts of the same kind. In this case, the old record must also be between the partners of
// the nearest pairs.
void Matching::PairUnique(Words words, bool belowSameHeadings) {
  const std::vector<uint64_t> keys[] = {GetKeys(oldEdition_, words, belowSameHeadings),
                                        GetKeys(newEdition_, words, belowSameHeadings)};
  std::vector<uint64_t> wanted;
  for (uint32_t i = 0; i < keys[1].size(); ++i)
    if (keys[1][i] && IsFreeNew(i)) wanted.push_back(keys[1][i]);
  std::ranges::sort(wanted);

  struct Text {
    uint64_t key;
    uint32_t record;
    bool isNew;
  };
  std::vector<Text> texts;
  for (const bool isNew : {false, true})
    for (uint32_t i = 0; i < keys[isNew].size(); ++i)
      if (std::ranges::binary_search(wanted, keys[isNew][i])) texts.push_back({keys[isNew][i], i, isNew});
  std::ranges::sort(texts, {}, &Text::key);

  const std::vector<Gap> gaps = ListGaps();
  const auto isFree = [this](const Text& text) {
    return text.isNew ? IsFreeNew(text.record) : IsFreeOld(text.record);
  };
  for (auto text = texts.begin(); text != texts.end();) {
    const auto next =
        std::find_if(text, texts.end(), [&](const Text& other) { return other.key != text->key; });
    const bool isAlone = next - text == 2 && words != &EditionRecord::plainWords;
    if (std::partition(text, next, isFree) - text == 2 && text[0].isNew != text[1].isNew) {
      const uint32_t old = text[text[0].isNew].record, record = text[text[1].isNew].record;
      if (isAlone || gaps[record].Contains(old)) Pair(old, record);
    }
    text = next;
  }
}

// Pairs records that have the same words if they directly follow or precede records that are already a pair.
// The start and the end of the edition count as pairs, too.
void Matching::PairNeighbors(Words words) {
  const auto oldCount = static_cast<uint32_t>(oldEdition_.records.size());
  const auto count = static_cast<uint32_t>(newEdition_.records.size());
  uint32_t next = 0;
  for (uint32_t i = 0; i < count; ++i) {
    if (next < oldCount) PairIfEqual(words, next, i);
    next = partnerOfNew_[i] == kNoRecord ? oldCount : partnerOfNew_[i] + 1;
  }
  next = oldCount;
  for (uint32_t i = count; i-- != 0;) {
    if (next != 0) PairIfEqual(words, next - 1, i);
    next = partnerOfNew_[i] == kNoRecord ? 0 : partnerOfNew_[i];
  }
}

// Returns the heading above each record, or kNoRecord if there is none.
std::vector<uint32_t> ListHeadingsAbove(const Edition& edition) {
  std::vector<uint32_t> above, open;
  for (uint32_t i = 0; i < edition.records.size(); ++i) {
    const uint32_t depth = edition.records[i].depth;
    while (!open.empty() && edition.records[open.back()].depth >= depth) open.pop_back();
    above.push_back(open.empty() ? kNoRecord : open.back());
    if (depth < edition.textDepth) open.push_back(i);
  }
  return above;
}

// Pairs all headings again. If several headings differ only in numbers and capitalization, pairs those that
// have the most texts in common.
void Matching::PairHeadings() {
  const Numbers oldAbove = ListHeadingsAbove(oldEdition_), newAbove = ListHeadingsAbove(newEdition_);
  CommonTexts common;  // each common text counts as 2, and a previous pair as 1
  for (uint32_t i = 0; i < partnerOfNew_.size(); ++i) {
    const uint32_t old = partnerOfNew_[i];
    if (old == kNoRecord) continue;
    if (IsHeadingNew(i)) {
      if (newEdition_.records[i].isChosen) continue;
      common[{i, old}] += 1;  // the previous partner is preferred if the numbers of texts are equal
      partnerOfNew_[i] = partnerOfOld_[old] = kNoRecord;
      continue;
    }
    for (uint32_t heading = newAbove[i]; heading != kNoRecord; heading = newAbove[heading])
      for (uint32_t other = oldAbove[old]; other != kNoRecord; other = oldAbove[other])
        if (newEdition_.records[heading].plainWords == oldEdition_.records[other].plainWords)
          common[{heading, other}] += 2;
  }
  PairFreeHeadings(common);
}

// Pairs headings that have no partner yet, beginning with those that have the most texts in common.
void Matching::PairFreeHeadings(const CommonTexts& common) {
  std::vector<std::pair<uint32_t, std::pair<uint32_t, uint32_t>>> sorted;
  for (const auto& [headings, count] : common) sorted.emplace_back(count, headings);
  std::ranges::stable_sort(sorted, std::greater(), [](const auto& each) { return each.first; });
  for (const auto& [count, headings] : sorted)
    if (IsFreeNew(headings.first) && IsFreeOld(headings.second)) Pair(headings.second, headings.first);
}

size_t CountCommon(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b) {
  size_t common = 0;
  for (auto i = a.begin(), j = b.begin(); i != a.end() && j != b.end();) {
    if (*i == *j)
      ++common, ++i, ++j;
    else if (*i < *j)
      ++i;
    else
      ++j;
  }
  return common;
}

// Pairs records of two sequences, so that the pairs have the same order in both, and as many words in common
// as possible. Returns the positions after the last pair in both sequences, or zeros if there is no pair.
std::pair<size_t, size_t> Matching::PairPart(Row old, Row now) {
  std::vector<std::vector<uint32_t>> oldWords;
  for (const uint32_t record : old) oldWords.push_back(oldEdition_.loadWords(record));

  const size_t width = old.size() + 1;
  std::vector<size_t> common(now.size() * old.size()), best((now.size() + 1) * width);
  for (size_t i = 0; i < now.size(); ++i) {
    const std::vector<uint32_t> words = newEdition_.loadWords(now[i]);
    for (size_t j = 0; j < old.size(); ++j) {
      const size_t longer = std::max(words.size(), oldWords[j].size());
      size_t& both = common[i * old.size() + j];
      if (IsHeadingNew(now[i]) == IsHeadingOld(old[j]) && longer) both = CountCommon(words, oldWords[j]);
      const size_t shorter = std::min(words.size(), oldWords[j].size());
      // If sentences were added or deleted, the longer text contains almost all words of the shorter one.
      const bool isPart = shorter >= kMinPartWords && 10 * both >= 9 * shorter;
      if (2 * both < longer && !isPart) both = 0;
      best[(i + 1) * width + j + 1] =
          std::max({best[i * width + j + 1], best[(i + 1) * width + j], best[i * width + j] + both});
    }
  }
  std::pair<size_t, size_t> afterLastPair;
  for (size_t i = now.size(), j = old.size(); i && j;) {
    const size_t here = best[i * width + j];
    if (here == best[(i - 1) * width + j]) {
      --i;
    } else if (here == best[i * width + j - 1]) {
      --j;
    } else {
      if (!afterLastPair.first) afterLastPair = {j, i};
      Pair(old[--j], now[--i]);
    }
  }
  return afterLastPair;
}

// Pairs the records of long sequences in several parts. Each part begins after the last pair of the previous
// one. If a part has no pair, because a lot of text was added or deleted, some records of the longer sequence
// are skipped. If both sequences have the same length, records are skipped in both.
void Matching::PairBetween(Row old, Row now) {
  while (!old.empty() && !now.empty()) {
    auto [oldDone, nowDone] = PairPart(old.first(std::min(old.size(), kMaxCompared)),
                                       now.first(std::min(now.size(), kMaxCompared)));
    if (!oldDone) {
      const size_t more = old.size() > now.size() ? old.size() - now.size() : now.size() - old.size();
      const size_t step = std::min(more ? more : kMaxCompared, kMaxCompared);
      if (old.size() >= now.size()) oldDone = std::min(step, old.size());
      if (old.size() <= now.size()) nowDone = std::min(step, now.size());
    }
    old = old.subspan(oldDone);
    now = now.subspan(nowDone);
  }
}

// Lists the old records without a partner, from `start` up to, but not including, `end`. If `end` is before
// `start`, text was moved. In this case, lists two groups of consecutive records without a partner: the group
// that begins at `start`, and the group that ends directly before `end`.
Matching::Numbers Matching::ListUnpaired(uint32_t start, uint32_t end) const {
  Numbers left;
  if (start <= end) {
    for (; start < end; ++start)
      if (IsFreeOld(start)) left.push_back(start);
    return left;
  }
  for (; start < partnerOfOld_.size() && IsFreeOld(start); ++start) left.push_back(start);
  uint32_t before = end;
  while (before > 0 && IsFreeOld(before - 1)) --before;
  for (; before < end; ++before) left.push_back(before);
  return left;
}

void Matching::PairChanged(const std::function<void(uint32_t)>& report) {
  const auto count = static_cast<uint32_t>(newEdition_.records.size());
  uint32_t start = 0;  // the old record after the one in the previous pair
  for (uint32_t i = 0; i <= count; ++i) {
    Numbers now;
    for (; i < count && partnerOfNew_[i] == kNoRecord; ++i)
      if (IsFreeNew(i)) now.push_back(i);
    const uint32_t end = i < count ? partnerOfNew_[i] : static_cast<uint32_t>(oldEdition_.records.size());
    if (!now.empty()) PairBetween(ListUnpaired(start, end), now);
    start = end + 1;
    report(i);
  }
}

// Pairs a new heading with an old one, although their words are different, if more than half of the texts
// directly below the new heading come from the old one.
void Matching::PairHeadingsByTexts() {
  const Numbers oldAbove = ListHeadingsAbove(oldEdition_), newAbove = ListHeadingsAbove(newEdition_);
  Numbers texts(newEdition_.records.size());  // number of texts directly below each heading
  CommonTexts common;
  for (uint32_t i = 0; i < partnerOfNew_.size(); ++i) {
    if (IsHeadingNew(i) || newAbove[i] == kNoRecord) continue;
    ++texts[newAbove[i]];
    const uint32_t old = partnerOfNew_[i];
    if (old != kNoRecord && oldAbove[old] != kNoRecord) ++common[{newAbove[i], oldAbove[old]}];
  }
  std::erase_if(common, [&](const auto& each) { return 2 * each.second <= texts[each.first.first]; });
  PairFreeHeadings(common);
}

}  // namespace

std::vector<uint32_t> MatchRecords(const Edition& oldEdition, const Edition& newEdition,
                                   const std::function<void(uint32_t)>& reportMatchedCount) {
  Matching matching(oldEdition, newEdition);
  matching.PairChosen();
  for (const auto words : {&EditionRecord::words, &EditionRecord::itemWords, &EditionRecord::plainWords})
    for (const bool belowSameHeadings : {true, false}) {
      matching.PairUnique(words, belowSameHeadings);
      matching.PairNeighbors(words);
    }
  matching.PairHeadings();
  matching.PairChanged(reportMatchedCount);
  matching.PairHeadingsByTexts();
  return matching.Take();
}

}  // namespace engine
