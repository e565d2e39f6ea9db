/*
 * Checks that merged runs give the same terms as a plain map, that encoded values sort correctly,
 * and that the temporary file stays out of sight. The main test enters each random record twice:
 * through TermBatch into a CIndexSession, and directly into an Index of expected terms. Merge
 * decodes the session's output into a second Index with the help of Read, and the two are
 * compared. AddRecord must come before BeginRecord, which needs its number, and the last batch
 * must be added before the merge.
 */
#include "engine/index/index_session.h"

#include <gmock/gmock.h>

#include <map>
#include <random>

#include "common/registry_options.h"
#include "engine/index/term_batch.h"
#include "engine/storage/record_sets/smart_set.h"
#include "engine/storage/record_sets/test_sets.h"
#include "platform/test_folder.h"
#include "platform/test_seed.h"

namespace engine {
namespace {

using storage::CTumbler;

class IndexSessionTest : public platform::TestFolder {};

std::vector<uint8_t> AsBytes(const std::string& text) {
  return {text.begin(), text.end()};
}

// For numbers, both members keep their defaults, because only words have frequencies and places.
struct Hit {
  uint32_t frequency = 0;
  std::vector<uint32_t> places;
  friend bool operator==(const Hit&, const Hit&) = default;
};

// The count is kept apart from the hits, because some terms have a count but no record set.
struct Term {
  uint32_t records = 0;
  std::map<CTumbler, Hit> hits;
  friend bool operator==(const Term&, const Term&) = default;
};
void PrintTo(const Term& term, std::ostream* out) {
  *out << term.records << " records";
  for (const auto& [position, hit] : term.hits) {
    PrintTo(position, &(*out << ", "));
    *out << ' ' << hit.frequency << " times at " << testing::PrintToString(hit.places);
  }
}
using Index = std::map<std::string, Term>;  // maps the key of each term to the term

// Decodes a term that was encoded for the index.
Term Read(const IndexedTerm& stored) {
  Term term{stored.records, {}};
  const storage::Set set = storage::Set::Decode(stored.set);
  EXPECT_EQ(set.GetCount(), stored.hasSet ? stored.records : 0);
  // Encoding the decoded set again must give the same bytes. This catches sets that were joined
  // correctly but not compactly at the border between two runs.
  EXPECT_THAT(stored.set, testing::ElementsAreArray(set.Encode()))
      << "the shortest form, however the work was split";
  const auto frequencies = storage::CFreqSet::Decode({stored.frequencies.begin(), stored.frequencies.end()});
  const auto offsets = storage::COffsetSet::Decode({stored.offsets.begin(), stored.offsets.end()});
  storage::FreqReader frequency(frequencies);
  storage::OffsetReader places(offsets);
  // The frequencies and offsets are looked up by the ordinal of the record in the set, not by its
  // position.
  for (uint32_t i = 0; i < set.GetCount(); ++i) {
    Hit& hit = term.hits[set.At(i)];
    if (stored.kind != TermKind::kText) continue;
    hit.frequency = frequency.GetFrequency(i);
    if (stored.offsets.empty()) continue;
    const auto found = places.GetOffsets(i);
    hit.places.assign(found.begin(), found.end());
  }
  return term;
}

Index Merge(CIndexSession& session) {
  Index index;
  std::string last;
  session.Merge([&](const IndexedTerm& term) {
    std::string key = MakeTermKey(term.kind, term.field, term.value);
    // Strictly ascending keys also prove that no term is passed twice.
    EXPECT_LT(last, key);
    // Decode at once, because the byte arrays become invalid when the callback returns.
    index[key] = Read(term);
    last = std::move(key);
  });
  return index;
}

// Adds the same random records to the index and to a map, and compares the result. The records contain words,
// numbers and fields. Some of their positions have more than two parts. The batches have different sizes.
TEST_F(IndexSessionTest, MatchesMapOfTerms) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  // With a limit of 0, each run that isn't empty goes to the temporary file. A batch size of 7
  // adds runs after records 0, 7, 14 and so on; with 2000 or more, only record 0 gets a run of its
  // own and the rest share the last one.
  for (const auto& [memory, batchSize] : {std::pair(0, 1), {2000, 7}, {5000, 2000}, {1000000, 100000}}) {
    // Starting again from the same seed gives each combination the same records.
    std::mt19937 random(seed);
    CIndexSession session(memory);
    TermBatch batch;
    Index expected;
    CTumbler position{1};
    for (uint32_t i = 0; i < 2000; ++i) {
      // Both branches move forward, so the records are added in ascending order of position.
      position = random() % 9
                     ? CTumbler::Next(position)
                     : CTumbler::Middle(position, CTumbler{position[0] + 1 + uint32_t(random() % 99)});
      // Sometimes, start a series of consecutive positions that have three parts.
      if (i % 300 == 100) position = CTumbler{position[0] + 1, 7, 1};
      const uint32_t record = session.AddRecord(position);
      batch.BeginRecord(record, position);
      for (uint32_t place = 1, n = random() % 30; place <= n; ++place) {
        // The upper bound is random too, so low numbers become frequent words and high ones rare.
        // A bound of 1 always gives "0".
        const std::string word = std::to_string(random() % (1 + random() % 500));
        const STAVID field{static_cast<uint32_t>(random() % 3)};
        // For the words of field 2, only the number of records is stored. Some words of field 1 have no
        // position.
        const auto group = batch.GetGroup(TermKind::kText, field);
        Term& term = expected[MakeTermKey(TermKind::kText, field, AsBytes(word))];
        if (field.serial == 2) {
          batch.AddTermWithoutPositions(group, AsBytes(word));
          // A word can be repeated within a record, but the record counts only once. The hits
          // serve only to detect this and are cleared before the comparison.
          if (term.hits.try_emplace(position).second) ++term.records;
          continue;
        }
        // In field 1, the word "17" has a place in record 3 but none in record 4, so the merge has
        // to combine both kinds.
        const bool isPlaced = field.serial != 1 || word.back() != '7' || i % 2;
        batch.AddWord(group, AsBytes(word), isPlaced ? place : 0);
        // Adding the same occurrence again must have no effect.
        if (isPlaced) batch.AddWord(group, AsBytes(word), place, true);
        Hit& hit = term.hits[position];
        ++hit.frequency;
        if (isPlaced) hit.places.push_back(place);
      }
      // The first number lies between -2 and 2, so it never equals the 3 that each record also
      // gets.
      for (int32_t number : {static_cast<int32_t>(random() % 5) - 2, 3}) {
        const std::string value = random() % 2 ? MakeLongValue(number) : MakeDoubleValue(number);
        const TermKind kind = value.size() == 4 ? TermKind::kLong : TermKind::kDouble;
        batch.Add(batch.GetGroup(kind, {1}), AsBytes(value));
        // The lookup alone creates the hit, with frequency 0 and no places.
        expected[MakeTermKey(kind, {1}, AsBytes(value))].hits[position];
      }
      if (i % 500 == 0) {
        batch.AddTermWithoutRecord(batch.GetGroup(TermKind::kText, {9}), AsBytes("gone"));
        // The term must come out of the merge even though it has no records.
        expected[MakeTermKey(TermKind::kText, {9}, AsBytes("gone"))];
      }
      if (i % batchSize == 0) session.AddTermRun(batch.EncodeTerms());
    }
    session.AddTermRun(batch.EncodeTerms());

    for (auto& [key, term] : expected) {
      if (GetTermKind(key) == TermKind::kText && GetTermField(key).serial == 2) {
        term.hits.clear();
        continue;
      }
      term.records = static_cast<uint32_t>(term.hits.size());
      bool hasPlaces = false;
      for (auto& [at, hit] : term.hits) hasPlaces |= !hit.places.empty();
      // As soon as one record of a word has places, the encoder gives the others the single place
      // 0. If none has, all stay empty.
      for (auto& [at, hit] : term.hits)
        if (hasPlaces && hit.places.empty()) hit.places = {0};
    }
    const Index found = Merge(session);
    // Equal sizes, together with finding each expected key below, rule out surplus terms.
    ASSERT_EQ(found.size(), expected.size());
    for (const auto& [key, term] : expected) ASSERT_EQ(found.at(key), term) << testing::PrintToString(key);
  }
}

TEST_F(IndexSessionTest, ValuesSortInNumericalOrder) {
  double before = -1e300;
  for (double value : {-1e9, -2.5, -0.5, 0.0, 0.25, 3.0, 1e200}) {
    // The values are compared as byte strings, as in the keys, so the order of the bytes must
    // match that of the numbers.
    EXPECT_LT(MakeDoubleValue(before), MakeDoubleValue(value));
    EXPECT_EQ(ReadDoubleValue(AsBytes(MakeDoubleValue(value))), value);
    before = value;
  }
  // Otherwise, the same number could end up as two terms.
  EXPECT_EQ(MakeDoubleValue(-0.0), MakeDoubleValue(0.0));
  EXPECT_LT(MakeLongValue(-5), MakeLongValue(-4));
  EXPECT_LT(MakeLongValue(-1), MakeLongValue(1));
  EXPECT_EQ(ReadLongValue(AsBytes(MakeLongValue(-5))), -5);
  const STAVID id{1, 2, 3, 4};
  EXPECT_EQ(ReadIdValue(AsBytes(MakeIdValue(id))), id);
  // The third part outweighs the first: 3 sorts before 4 although 9 is greater than 1.
  EXPECT_LT(MakeIdValue({9, 0, 3, 0}), MakeIdValue({1, 0, 4, 0}));
}

TEST_F(IndexSessionTest, WorkFileIsNotVisible) {
  ASSERT_TRUE(
      common::WriteOption(common::kBothRoots, "Software\\Brixa\\4\\Server\\Index", "TempPath", folder_));
  // The limit of 0 forces even this tiny run into the temporary file.
  CIndexSession session(0);
  TermBatch batch;
  batch.BeginRecord(session.AddRecord({1}), {1});
  batch.AddWord(batch.GetGroup(TermKind::kText, {}), AsBytes("a"), 1);
  session.AddTermRun(batch.EncodeTerms());
  // The session still holds the file here, yet the folder must look empty. The merge below shows
  // that the run can still be read.
  EXPECT_TRUE(std::filesystem::is_empty(folder_));
  EXPECT_EQ(Merge(session).size(), 1u);
}

}  // namespace
}  // namespace engine
