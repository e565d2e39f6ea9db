/*
 * Checks the set operations against simple models built from standard containers. `From` and
 * `Read` convert between a model and a set with hits, so that a test can run an operation and
 * compare the result with the same calculation on maps. Random inputs are generated from the
 * loop's seed, which is part of the failure message, so a failing case can be repeated. The
 * proximity searches are compared with a search through all combinations of positions. The last
 * tests check that long calculations can be interrupted by an exception from `TimeSlice`.
 */
#include "engine/storage/record_sets/smart_set.h"

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>

#include "engine/storage/record_sets/hit_merger.h"
#include "engine/storage/record_sets/test_sets.h"

namespace storage {
namespace {

using Offsets = std::set<uint32_t>;
struct Record {
  uint32_t frequency = 0;
  Offsets offsets;
  friend bool operator==(const Record&, const Record&) = default;
};
using Plain = std::map<CTumbler, Record>;

constexpr HitData kAll{true, true};

// The map is in increasing order, and each record adds one entry to all three containers, so the
// index of a member is also the index of its hits. Data that `has` excludes is left out at the
// end.
CSmartSet From(const Plain& records, HitData has = kAll) {
  Set members;
  CFreqSet frequencies;
  COffsetSet offsets;
  for (auto& [position, record] : records) {
    members.Add(position);
    frequencies.Append(record.frequency);
    offsets.Append(std::vector(record.offsets.begin(), record.offsets.end()));
  }
  return CSmartSet(members, has, has.frequencies ? frequencies : CFreqSet(),
                   has.offsets ? offsets : COffsetSet());
}

Plain Read(const CSmartSet& set) {
  Plain records;
  HitReader hits(set);
  for (uint32_t i = 0; i < set.GetCount(); ++i) {
    auto offsets = hits.GetOffsets(i);
    // This must be checked before the offsets are put into a `std::set`, which would hide a wrong
    // order.
    EXPECT_TRUE(std::is_sorted(offsets.begin(), offsets.end()));
    records[set.At(i)] = {hits.GetFrequency(i), Offsets(offsets.begin(), offsets.end())};
  }
  return records;
}

// Returns one of a few positions, so that independently generated lists often have members in
// common. A quarter of the positions get a second level, which is 0 or 1.
CTumbler At(std::mt19937& random) {
  CTumbler position;
  position.Tumble(1 + random() % 20);
  if (random() % 4 == 0) position.Tumble(random() % 2);
  return position;
}
Plain RandomRecords(std::mt19937& random, HitData has = kAll) {
  Plain records;
  for (uint32_t left = random() % 20; left; --left) {
    Record& record = records[At(random)];
    // The same position can be drawn twice. Without the reset, the offsets of both draws would add
    // up.
    record = {};
    if (has.frequencies) record.frequency = 1 + random() % 3;
    if (has.offsets)
      for (uint32_t hits = 1 + random() % 5; hits; --hits) record.offsets.insert(1 + random() % 15);
  }
  return records;
}

// Returns the members of any list, or of all lists if `needAll` is true, with their hits from all lists.
Plain Combined(const std::vector<Plain>& lists, bool needAll) {
  Plain result;
  std::map<CTumbler, size_t> held;
  for (const Plain& list : lists)
    for (auto& [position, record] : list) {
      // Counts the lists that contain the position. As a map has each position once, a count equal
      // to the number of lists means that all of them have it.
      ++held[position];
      result[position].frequency += record.frequency;
      result[position].offsets.insert(record.offsets.begin(), record.offsets.end());
    }
  if (needAll) std::erase_if(result, [&](auto& entry) { return held[entry.first] < lists.size(); });
  return result;
}

TEST(SmartSet, OperatorsPreserveHits) {
  for (uint32_t seed = 0; seed < 1500; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    std::vector<Plain> lists;
    std::vector<CSmartSet> sets;
    for (uint32_t i = 1 + random() % 5; i; --i) {
      // Each kind of data is missing from about a third of the sets, so sets with different data
      // are combined.
      HitData has{random() % 3 != 0, random() % 3 != 0};
      sets.push_back(From(lists.emplace_back(RandomRecords(random, has)), has));
    }
    std::vector<const CSmartSet*> pointers;
    for (const CSmartSet& set : sets) pointers.push_back(&set);
    ASSERT_EQ(Read(Union(pointers, kAll)), Combined(lists, false));
    ASSERT_EQ(Read(Intersection(pointers, kAll)), Combined(lists, true));
    // Without hits, the union takes a different path, but it must find the same members.
    ASSERT_EQ(Union(pointers, {}), Union(pointers, kAll).GetOrderedSet());

    Set universe;
    for (uint32_t i = random() % 15; i; --i) universe.Add(At(random));
    Plain within, without;
    // Splits the first list by `universe`: `within` is the expected intersection, and `without` is
    // what remains after removal.
    for (auto& [position, record] : lists[0])
      (universe.Contains(position) ? within : without)[position] = record;
    ASSERT_EQ(Read(Intersect(sets[0], universe)), within);
    ASSERT_EQ(Read(RemoveRecords(sets[0], universe)), without);

    Plain own = RandomRecords(random), merged = own;
    // `insert` doesn't replace existing entries, so the transaction's own records win over those
    // of the master.
    merged.insert(without.begin(), without.end());
    ASSERT_EQ(Read(Merge(sets[0], From(own), universe)), merged);
  }
}

// There are headings of the same level at 1, 5 and 9.
TEST(SmartSet, FindsParentsAndChildren) {
  CRangeSet ranges = CRangeSet::FromBreaks({{1}, {5}, {9}});
  Set filter{{2}, {3}, {5}, {6}, {7}, {10}};
  // 2 is below the heading 1, 5 is a heading itself, and 10 is below the heading 9.
  Plain hits{{{2}, {1, {4}}}, {{5}, {2, {7}}}, {{10}, {1, {3}}}};
  CSmartSet set = From(hits);

  EXPECT_EQ(Parents(set, ranges, false, kAll).GetOrderedSet(), (Set{{1}, {9}}))
      << "5 has no member behind it";
  Plain both = hits;
  // Accessing the entries creates them with frequency 0 and no offsets, as expected for headings
  // that aren't members.
  both[{1}], both[{9}];
  EXPECT_EQ(Read(Parents(set, ranges, true, kAll)), both);

  // Only 5 is both a member and a heading. It keeps its hits, while 6 and 7 come from the filter
  // and have none. 2 and 10 are left out because they aren't headings.
  Plain children{{{5}, {2, {7}}}, {{6}, {}}, {{7}, {}}};
  EXPECT_EQ(Read(Children(set, ranges, filter, kAll)), children);
  // The text below 2 ends at 4, below 5 at 7, and below 10 at 12. The end is exclusive, so 7 isn't
  // in the result although the filter contains it.
  auto endOf = [](const CTumbler& heading) { return CTumbler{heading[0] == 2 ? 4u : heading[0] + 2}; };
  Plain under{{{2}, {1, {4}}}, {{3}, {}}, {{5}, {2, {7}}}, {{6}, {}}, {{10}, {1, {3}}}};
  EXPECT_EQ(Read(Children(set, endOf, filter, kAll)), under);
}

TEST(SmartSet, FindsNearbyRecords) {
  for (uint32_t seed = 0; seed < 1000; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    std::vector<Plain> lists(2 + random() % 2);
    std::vector<CSmartSet> sets;
    for (Plain& list : lists) sets.push_back(From(list = RandomRecords(random)));
    std::vector<const CSmartSet*> pointers;
    for (const CSmartSet& set : sets) pointers.push_back(&set);

    const Plain all = Combined(lists, false);
    Set records;  // a hit that isn't in one of these records counts as a hit in the next one
    for (uint32_t i = random() % 40; i; --i) records.Add(At(random));
    // One in eight searches uses the largest possible distance, which must not overflow when it is
    // added to a record number.
    const uint32_t distance = random() % 8 ? random() % 5 : UINT32_MAX;
    // Distances 0 and 1 count as 2. The type has 64 bits so that `first + span` below can't wrap
    // around.
    const uint64_t span = std::max(distance, 2u);
    Plain near;
    // The upper limit is included, because hits after the last record have the number
    // `GetCount()`.
    for (uint32_t first = 0; first <= records.GetCount(); ++first) {
      const auto inWindow = [&](const Plain::value_type& entry) {
        const uint32_t number = records.LowerBound(entry.first);
        return first <= number && number < first + span;
      };
      // If each list has a member in the window, all members in it belong to the result.
      // Overlapping windows add the same entries again, which the map ignores.
      if (std::ranges::all_of(lists, [&](const Plain& list) { return std::ranges::any_of(list, inWindow); }))
        std::ranges::copy_if(all, std::inserter(near, near.end()), inWindow);
    }
    ASSERT_EQ(Read(FindNearbyRecords(records, pointers, distance, kAll)), near);

    CRangeSet ranges = CRangeSet::FromBreaks({{1}, {7}, {12}, {13}});
    Plain shared;
    for (uint32_t i = 0; i < ranges.GetCount(); ++i) {
      CTumbler from = ranges.Starts().At(i), to = ranges.Ends().At(i);
      // A range counts only if no set is without a member in it.
      if (std::any_of(sets.begin(), sets.end(), [&](auto& set) { return !set.GetCount(from, to); })) continue;
      shared.insert(all.lower_bound(from), all.lower_bound(to));
    }
    ASSERT_EQ(Read(FindInSharedRanges(pointers, ranges, kAll)), shared);
  }
}

// ---- Words that are near each other. The results are compared with a search that tries all combinations of
// positions.

struct Text {
  std::vector<Offsets> words;  // empty if the positions of a word are unknown
  Offsets breaks;              // first word of each sentence, except the first one
  std::vector<std::pair<uint32_t, uint32_t>> fields;
};

enum class Window { Fixed, Sentence, Any };

// Tries all ways to choose a position for each word. `starts` collects the distinct first
// positions, whose number is the expected frequency, and `hits` the positions of all matches.
struct Search {
  const Text& text;
  Window window;
  bool ordered, inField;
  int64_t size;

  std::vector<int64_t> chosen{};
  std::set<int64_t> starts{};
  Offsets hits{};

  // Reports whether a window can contain a match that starts and ends with these words.
  bool Fits(int64_t first, int64_t last) const {
    // Unknown words before the first known one take up positions too. If there isn't enough room
    // for them at the start of the record, there is no match.
    if (first < 1) return false;
    if (inField && std::none_of(text.fields.begin(), text.fields.end(),
                                [&](auto& field) { return field.first <= first && last < field.second; }))
      return false;
    // The size includes both ends: with a size of 3, the words 5 and 7 fit, but 5 and 8 don't.
    if (window == Window::Fixed) return last - first < size;
    // Both bounds are the same if there is no break after `first` up to and including `last`. With
    // a break at 5, the words 3 and 4 are in one sentence, but 4 and 5 aren't.
    return window != Window::Sentence || text.breaks.upper_bound(first) == text.breaks.upper_bound(last);
  }
  // `behind` is the position of the previous word, and `lead` the number of unknown words before
  // the first known one. Only ordered searches use them.
  void Try(size_t word = 0, int64_t behind = 0, int64_t lead = 0) {
    if (word == text.words.size()) {
      // All words are in the record, but their positions are unknown.
      if (chosen.empty()) return void(starts.insert(0));
      auto [first, last] = std::minmax_element(chosen.begin(), chosen.end());
      // In an ordered search, `behind` also includes unknown words after the last known one. If an
      // unknown word precedes a word at 5 and another follows it, the match must fit from 4 to 6.
      if (!Fits(*first - lead, ordered ? behind : *last)) return;
      starts.insert(*first);
      hits.insert(chosen.begin(), chosen.end());
      return;
    }
    if (text.words[word].empty()) {
      if (!ordered) return Try(word + 1);
      // An unknown word is assumed to directly follow the previous one. It adds to `lead` only
      // while no position has been chosen.
      return Try(word + 1, behind + 1, lead + chosen.empty());
    }
    for (int64_t offset : text.words[word]) {
      // Positions must increase in an ordered search. Otherwise, they only have to be different,
      // so that two words can't share one.
      if (ordered ? offset <= behind : std::count(chosen.begin(), chosen.end(), offset) != 0) continue;
      chosen.push_back(offset);
      Try(word + 1, offset, lead);
      chosen.pop_back();
    }
  }
};

TEST(Proximity, MatchesExhaustiveSearch) {
  for (uint32_t seed = 0; seed < 4000; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    // In a third of the cases, one word has no offsets in any record. Otherwise, `unknown` equals
    // `count`, which matches no word.
    size_t count = 2 + random() % 3, unknown = random() % 3 ? count : random() % count;
    std::vector<Text> texts(seed % 100 ? 6 : 150);
    std::vector<Plain> words(count);
    Plain breaks, begins, ends;
    for (uint32_t i = 0; i < texts.size(); ++i) {
      CTumbler record;
      record.Tumble(i + 1);
      Text& text = texts[i];
      const uint32_t before = random() % 3 ? 0 : random() % 200;
      for (size_t word = 0; word < count; ++word) {
        Offsets offsets;
        for (uint32_t left = 1 + random() % 4; left; --left)
          offsets.insert(before + 1 + random() % 18 + (random() % 8 ? 0 : 64));
        if (random() % 8 == 0) offsets.clear();  // the positions in this record are unknown
        words[word][record] = {1, offsets};
        // The model has one representation for both cases: no positions in this record, or none in
        // the whole set.
        text.words.push_back(word == unknown ? Offsets() : offsets);
      }
      // The first possible break is 2, since the position is increased before it is stored.
      for (uint32_t at = 1; (at += 1 + random() % 8) < 18;) text.breaks.insert(at);
      if (!text.breaks.empty() && random() % 4)
        breaks[record] = {1, text.breaks};
      else
        text.breaks.clear();
      // The fields don't overlap, but as the gap can be 0, one can start where the previous one
      // ends.
      for (uint32_t at = 1 + random() % 5; at < 18; at += random() % 3) {
        uint32_t begin = at;
        text.fields.emplace_back(begin, at += 1 + random() % 6);
        begins[record].offsets.insert(begin);
        ends[record].offsets.insert(at);
      }
    }
    std::vector<CSmartSet> sets;
    for (size_t word = 0; word < count; ++word) sets.push_back(From(words[word], {true, word != unknown}));
    std::vector<const CSmartSet*> pointers;
    for (const CSmartSet& set : sets) pointers.push_back(&set);
    if (count - (unknown < count) < 2) continue;  // no distance to check, so all records with the words match

    // Every fifth seed allows distances up to 79, so that some of the words moved by 64 are also
    // within reach.
    uint32_t distance = random() % (seed % 5 ? 8 : 80);
    const CSmartSet breakSet = From(breaks), beginSet = From(begins), endSet = From(ends);
    const FieldBoundaries marks{beginSet, endSet};
    const bool inField = random() % 2;
    const FieldBoundaries* field = inField ? &marks : nullptr;
    struct {
      Window window;
      bool ordered, inField;
      CSmartSet found;
    } searches[] = {
        {Window::Fixed, true, inField, FindWordsInOrder(pointers, distance, kAll, field)},
        {Window::Fixed, false, inField, FindWordsInAnyOrder(pointers, distance, kAll, field)},
        {Window::Sentence, true, inField, FindWordsInOrderBetweenBreaks(pointers, breakSet, kAll, field)},
        {Window::Sentence, false, inField, FindWordsInAnyOrderBetweenBreaks(pointers, breakSet, kAll, field)},
        {Window::Any, false, true, FindWordsInField(pointers, marks, kAll)},
    };
    for (auto& [window, ordered, inField, found] : searches) {
      Plain expected;
      for (uint32_t i = 0; i < texts.size(); ++i) {
        // A distance smaller than the number of words is raised to that number, as the functions
        // under test have to do.
        Search search{texts[i], window, ordered, inField, std::max<int64_t>(distance, count)};
        search.Try();
        // Without a match, the record must be missing from the result instead of having the
        // frequency 0.
        if (search.starts.empty()) continue;
        CTumbler record;
        record.Tumble(i + 1);
        expected[record] = {static_cast<uint32_t>(search.starts.size()), search.hits};
      }
      ASSERT_EQ(Read(found), expected)
          << "window " << static_cast<int>(window) << ", ordered " << ordered << ", in a field " << inField;
    }
  }
}

// Loops over sets can run for a long time without reading pages. `TimeSlice` must still be called during this
// time, so that a query can be canceled.
TEST(SmartSet, CombiningHitsCallsTimeSlice) {
  struct Canceling : ShareTime {
    Canceling() : ShareTime(1000) {}
    void TimeSlice() override { throw std::runtime_error("canceled"); }
  } canceling;
  SmartSetWriter out({.frequencies = true});
  out.Append(PackedPosition(CTumbler{1}), 1, {});
  const CSmartSet set = out.Finish();
  // The set is passed twice because a single one would be copied without a loop over its members.
  const CSmartSet* both[] = {&set, &set};
  const ShareTimeInLoops shared(&canceling);
  EXPECT_THROW(Union(both, {.frequencies = true}), std::runtime_error);
}

// If a query has hundreds of words, searching a single record can take minutes. The query must still be
// canceled in time.
TEST(SmartSet, SearchingManyWordsInOneRecordCallsTimeSlice) {
  struct CancelingThirdTime : ShareTime {
    CancelingThirdTime() : ShareTime(1000) {}
    void TimeSlice() override {
      // Failing only at the third call shows that the search keeps calling `TimeSlice`, rather
      // than just once at the start.
      if (++count == 3) throw std::runtime_error("canceled");
    }
    int count = 0;
  } canceling;
  Record record{1000, {}};
  for (uint32_t i = 0; i < 1000; ++i) record.offsets.insert(i);
  const CSmartSet word = From({{CTumbler{1}, record}});
  // With 50 words that each occur at the same 1000 positions, there is a huge number of
  // combinations in this one record.
  const std::vector<const CSmartSet*> sameWord(50, &word);
  const ShareTimeInLoops shared(&canceling);
  EXPECT_THROW(FindWordsInAnyOrder(sameWord, 50, kAll, nullptr), std::runtime_error);
}

}  // namespace
}  // namespace storage
