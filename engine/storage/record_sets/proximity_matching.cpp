#include <algorithm>
#include <bit>
#include <functional>

#include "engine/storage/record_sets/prox_window.h"
#include "engine/storage/record_sets/set_traversal.h"

namespace storage {
namespace {

using Offsets = std::span<const uint32_t>;
using Words = std::vector<Offsets>;  // word positions in one record, for each word

struct Match {
  uint32_t windows = 0;
  std::vector<uint32_t> hits;
};

// Checks whether all words can have different positions up to `high`. This matters if words share positions,
// for example because the query contains the same word twice. If all positions of a word are already used by
// other words, one of the other words must move to another position.
class DistinctPositions {
 public:
  DistinctPositions(const Words& words, int64_t high, LongLoop& loop)
      : words_(words), high_(high), loop_(loop) {}
  bool Exists() {
    for (size_t word = 0; word < words_.size(); ++word) {
      tried_.clear();
      if (!Assign(word)) return false;
    }
    return true;
  }

 private:
  bool Assign(size_t word) {
    // It is enough to try as many positions as there are words, because the other words can't occupy all of
    // them.
    for (uint32_t offset : words_[word].first(std::min(words_[word].size(), words_.size()))) {
      if (offset > high_) break;
      loop_.CountStep(1 + placed_.size());
      if (std::find(tried_.begin(), tried_.end(), offset) != tried_.end()) continue;
      tried_.push_back(offset);
      auto holder =
          std::find_if(placed_.begin(), placed_.end(), [&](auto& placed) { return placed.first == offset; });
      if (holder == placed_.end()) {
        placed_.emplace_back(offset, word);
        return true;
      }
      size_t index = holder - placed_.begin();
      if (Assign(holder->second)) {
        placed_[index].second = word;
        return true;
      }
    }
    return false;
  }

  const Words& words_;
  int64_t high_;
  LongLoop& loop_;
  std::vector<std::pair<uint32_t, size_t>> placed_;
  std::vector<uint32_t> tried_;
};

bool CanHaveDifferentPositions(const Words& words, int64_t high, LongLoop& loop) {
  bool shared = false;
  for (size_t i = 1; i < words.size(); ++i) {
    loop.CountStep(i);
    for (size_t j = 0; j < i; ++j) shared |= words[i].front() == words[j].front();
  }
  return !shared || DistinctPositions(words, high, loop).Exists();
}

// Finds matches in which the words are in any order. `words` contains the positions of at least one word, and
// only words whose positions are known.
//
// Each position is tried as the start of a match, and then removed from `words`. The search ends when a word
// has no positions left. All positions in the window of a match are hits.
template <class Window>
void FindInAnyOrder(Words& words, Window& window, Match& match, LongLoop& loop) {
  int64_t until = 0;
  for (bool goesOn = true; goesOn;) {
    loop.CountStep(words.size());
    uint32_t first = UINT32_MAX, last = 0;
    for (const Offsets& offsets : words) {
      first = std::min(first, offsets.front());
      last = std::max(last, offsets.front());
    }
    const Bounds bounds = window.GetNext(first, 0, 0);
    if (last <= bounds.high && first >= bounds.low && CanHaveDifferentPositions(words, bounds.high, loop)) {
      ++match.windows;
      until = std::max(until, bounds.high);
    }
    if (first <= until) match.hits.push_back(first);
    for (Offsets& offsets : words) {
      offsets = offsets.subspan(offsets.front() == first);
      goesOn &= !offsets.empty();
    }
  }
  for (const Offsets& offsets : words)
    for (size_t i = 0; i < offsets.size() && offsets[i] <= until; ++i) match.hits.push_back(offsets[i]);
}

// A word in a search for words in a given order.
struct Word {
  Offsets offsets;   // empty if the positions are unknown: the word then fits anywhere
  size_t next = 0;   // index of the position in the current match
  size_t taken = 0;  // positions before this index are already hits, or can't become hits
};

// Finds matches in which the words are in the given order. Each position of the first word, which must be
// known, is tried as the start of a match. Each of the other words is then expected at its first position
// after the previous word. The last possible position of each word is found in the same way, going backward
// from the end of the window. A word's hits are all its positions from the first to the last possible one.
template <class Window>
void FindInOrder(std::vector<Word>& words, int64_t lead, int64_t trail, Window& window, Match& match) {
  for (Word& start = words[0]; start.next < start.offsets.size(); ++start.next) {
    int64_t first = start.offsets[start.next], last = first;
    for (size_t i = 1; i < words.size(); ++i) {
      auto& [offsets, next, taken] = words[i];
      if (offsets.empty()) {
        ++last;
        continue;
      }
      while (next < offsets.size() && offsets[next] <= last) ++next;
      if (next == offsets.size()) return;
      last = offsets[next];
    }
    Bounds bounds = window.GetNext(first, lead, trail);
    if (first < bounds.low || last > bounds.high) continue;

    ++match.windows;
    for (size_t i = words.size(); i-- > 0;) {
      auto& [offsets, next, taken] = words[i];
      if (offsets.empty()) {
        --bounds.high;
        continue;
      }
      size_t end = std::upper_bound(offsets.begin() + next, offsets.end(), bounds.high) - offsets.begin();
      for (taken = std::max(taken, next); taken < end; ++taken) match.hits.push_back(offsets[taken]);
      bounds.high = int64_t{offsets[end - 1]} - 1;
    }
  }
}

// Excludes records in which the words are too far apart. Uses only the masks from `OffsetMaskReader`, so that
// the word positions in most records don't have to be decoded.
//
// A record can contain a match only if there is a position from which each word is the right distance away.
// For word number i, this distance is `stride` * i words, or up to `slack` words more.
class RecordFilter {
 public:
  RecordFilter(SmartSets sets, int stride, int64_t slack) : stride_(stride), slack_(slack) {
    if (slack > kMaxSlack) return;
    for (const CSmartSet* set : sets) words_.emplace_back(set->Offsets());
  }

  // Returns false if the record can't contain a match. `member` is the distance of this record from the
  // current position of the cursors, in records. The function is inlined because it is called for each record
  // that contains all words.
  [[gnu::always_inline]] bool MayMatch(std::span<const SetCursor> cursors, uint32_t member) {
    uint64_t starts = UINT64_MAX;
    for (size_t i = 0; i < words_.size() && starts; ++i) {
      uint64_t reach = words_[i].GetOffsetMask(cursors[i].Ordinal() + member);
      for (int done = 0; done < slack_; done = 2 * done + 1)
        reach |= std::rotr(reach, std::min<int>(done + 1, slack_ - done));
      starts &= std::rotr(reach, i * stride_ % 64);
    }
    return starts != 0;
  }

 private:
  static constexpr int64_t kMaxSlack = 24;  // with more, almost no records would be excluded

  const int stride_;
  const int64_t slack_;
  std::vector<OffsetMaskReader> words_;
};

// Visits the records that contain all words, except for those that `filter` excludes. Calls `find` with the
// word positions in each record. Returns the records with matches.
template <class Window, class Find>
CSmartSet FindMatches(SmartSets sets, Window& window, RecordFilter filter, HitData keep, Find&& find) {
  std::vector<SetCursor> cursors;
  std::vector<HitReader> hits;
  for (const CSmartSet* set : sets) cursors.emplace_back(*set), hits.emplace_back(*set);

  SmartSetWriter out(keep);
  Match match;
  Words words(sets.size());
  LongLoop loop;
  VisitIntersection(cursors, [&](uint32_t count) {
    for (uint32_t member = 0; member < count; ++member) {
      loop.CountStep(sets.size());
      if (!filter.MayMatch(cursors, member)) continue;
      for (size_t i = 0; i < sets.size(); ++i) words[i] = hits[i].GetOffsets(cursors[i].Ordinal() + member);
      const PackedPosition record = cursors[0].GetPackedPosition().AdvanceBy(member);
      window.Initialize(record);
      match.windows = 0;
      match.hits.clear();
      find(words, match);
      if (!match.windows) continue;
      if (std::ranges::adjacent_find(match.hits, std::greater_equal()) != match.hits.end()) {
        std::ranges::sort(match.hits);
        match.hits.erase(std::unique(match.hits.begin(), match.hits.end()), match.hits.end());
      }
      out.Append(record, match.windows, match.hits);
    }
  });
  return out.Finish();
}

template <class Window>
CSmartSet AnyOrder(SmartSets sets, Window& window, HitData keep) {
  std::vector<size_t> known;
  for (size_t i = 0; i < sets.size(); ++i)
    if (sets[i]->GetHitData().offsets) known.push_back(i);
  if (known.empty() || (known.size() == 1 && !window.IsExclusive())) return Intersection(sets, keep);

  Words placed;
  LongLoop loop;
  return FindMatches(sets, window, RecordFilter(sets, 0, window.GetMaxWords() - 1), keep,
                     [&](const Words& words, Match& match) {
                       placed.clear();
                       for (size_t i : known)
                         // A word whose positions are unknown can be anywhere in the record.
                         if (!words[i].empty()) placed.push_back(words[i]);
                       if (placed.empty())
                         match.windows = 1;
                       else
                         FindInAnyOrder(placed, window, match, loop);
                     });
}

template <class Window>
CSmartSet Ordered(SmartSets sets, Window& window, HitData keep) {
  auto known = [](const CSmartSet* set) { return set->GetHitData().offsets; };
  size_t first = std::find_if(sets.begin(), sets.end(), known) - sets.begin();
  size_t trail = std::find_if(sets.rbegin(), sets.rend(), known) - sets.rbegin();
  if (first + trail + 1 >= sets.size())
    return Intersection(sets, keep);  // fewer than two words have known positions: no distance to check

  std::vector<Word> placed;
  return FindMatches(sets, window, RecordFilter(sets, 1, window.GetMaxWords() - std::ssize(sets)), keep,
                     [&](const Words& words, Match& match) {
                       // Even if a set contains positions, they can be missing for some records. Find the
                       // first and the last word whose positions in this record are known.
                       size_t begin = 0, end = words.size();
                       while (begin < end && words[begin].empty()) ++begin;
                       while (begin < end && words[end - 1].empty()) --end;
                       if (begin == end) {
                         match.windows = 1;
                         return;
                       }
                       placed.resize(end - begin);
                       for (size_t i = begin; i < end; ++i) placed[i - begin] = {words[i]};
                       FindInOrder(placed, begin, words.size() - end, window, match);
                     });
}

uint32_t WindowSize(SmartSets sets, uint32_t distance) {
  return std::max(distance, static_cast<uint32_t>(sets.size()));
}

template <class Window, class Search>
CSmartSet InField(Window window, const FieldBoundaries* field, Search&& search) {
  if (!field) return search(window);
  CWindowInField<Window> shared(std::move(window), *field);
  return search(shared);
}

}  // namespace

CSmartSet FindWordsInOrder(SmartSets sets, uint32_t maxDistance, HitData hitsToKeep,
                           const FieldBoundaries* field) {
  return InField(CFixedWindow(WindowSize(sets, maxDistance)), field,
                 [&](auto& window) { return Ordered(sets, window, hitsToKeep); });
}
CSmartSet FindWordsInAnyOrder(SmartSets sets, uint32_t maxDistance, HitData hitsToKeep,
                              const FieldBoundaries* field) {
  return InField(CFixedWindow(WindowSize(sets, maxDistance)), field,
                 [&](auto& window) { return AnyOrder(sets, window, hitsToKeep); });
}
CSmartSet FindWordsInOrderBetweenBreaks(SmartSets sets, const CSmartSet& breaks, HitData hitsToKeep,
                                        const FieldBoundaries* field) {
  return InField(CDividedWindow(breaks), field,
                 [&](auto& window) { return Ordered(sets, window, hitsToKeep); });
}
CSmartSet FindWordsInAnyOrderBetweenBreaks(SmartSets sets, const CSmartSet& breaks, HitData hitsToKeep,
                                           const FieldBoundaries* field) {
  return InField(CDividedWindow(breaks), field,
                 [&](auto& window) { return AnyOrder(sets, window, hitsToKeep); });
}
CSmartSet FindWordsInField(SmartSets sets, const FieldBoundaries& field, HitData hitsToKeep) {
  CVariableWindow window(field);
  return AnyOrder(sets, window, hitsToKeep);
}

}  // namespace storage
