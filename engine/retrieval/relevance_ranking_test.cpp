/*
 * Tests ranking on three levels. CountWordsToRank gets words that differ in nothing but their
 * number of records, FindBestRecords is compared with a plain calculation of all scores over
 * random sets, and complete queries run on an infobase filled by the fixture, where pages, weights
 * and positions are read back. The random tests use a fixed seed, so each run sees the same data.
 */
#include "engine/retrieval/relevance_ranking.h"

#include <array>
#include <cmath>
#include <random>

#include "engine/retrieval/highest_ranked_records.h"
#include "engine/retrieval/test_infobase.h"
#include "engine/retrieval/test_pages.h"

namespace retrieval {
namespace {

using testing::ElementsAre;

// CountWordsToRank reads just the count, so the word needs neither a realistic weight nor
// frequencies.
RankedWord MakeWord(uint32_t records) {
  storage::Set members;
  storage::SetWriter(members).Append(storage::PackedPosition(storage::CTumbler{1}), records);
  return {1, records, std::make_shared<const storage::CSmartSet>(members)};
}

TEST(Relevance, IgnoresVeryCommonWords) {
  // The fourth and fifth lists show the limit: the sum plus half of the last word is 165010 in one
  // and 175010 in the other, which is too much, so that word is dropped. The third shows that a
  // single word is kept, however common.
  const struct {
    std::vector<uint32_t> records;
    size_t kept;
  } kCases[] = {
      {{100000, 200000}, 1},    {{50000, 100000}, 2},      {{1000000}, 1},
      {{10, 90000, 150000}, 3}, {{10, 100000, 150000}, 2}, {{10, 100000, 160000, 900000}, 3},
  };
  for (const auto& [records, kept] : kCases) {
    std::vector<RankedWord> words;
    for (const uint32_t count : records) words.push_back(MakeWord(count));
    EXPECT_EQ(CountWordsToRank(words, {}), kept) << records.back();
  }
}

// Uses so many records that the most common words are looked up in only a few of them.
TEST(Relevance, FindsTheSameRecordsAsScoringAllOfThem) {
  constexpr uint32_t kRecords = 30000;
  MemoryInfobase infobase;
  const Evaluation evaluation{infobase};
  std::mt19937 random(1);
  for (int round = 0; round < 60; ++round) {
    storage::Set candidates, incomplete;
    storage::SetWriter allWriter(candidates), someWriter(incomplete);
    for (uint32_t i = 0; i < kRecords; ++i) {
      const uint32_t first = round % 2 ? 3 * i : i + 1;  // isolated or consecutive positions
      const storage::CTumbler place = i % 1000 < 500 ? storage::CTumbler{first} : storage::CTumbler{first, i};
      allWriter.Append(place);
      if (i != kRecords / 2) someWriter.Append(place);
    }
    const auto length = [](uint32_t ordinal) { return 0.5 + ordinal % 7 * 0.25; };
    std::vector<storage::CSmartSet> sets;
    std::vector<ScoredWord> words;
    std::vector<double> scores(kRecords);
    bool isInMiddle = false;
    // A word with share 30 is put in about one of 30 records, one with share 1 in all of them.
    // Every third round shuffles the shares, because the result must not depend on the words being
    // sorted by rarity.
    std::array shares{1000u, 30u, 3u, 1u};
    if (round % 3 == 0) std::ranges::shuffle(shares, random);
    for (const uint32_t share : shares) {
      // About a quarter of the words is left out, and possibly all four, which tests a query
      // without results.
      if (random() % 4 == 0) continue;
      const double factor = std::sqrt(share) / (1 + random() % 40);
      storage::Set records;
      storage::SetWriter out(records);
      storage::CFreqSet frequencies;
      for (uint32_t i = 0; i < kRecords; ++i) {
        if (random() % share != 0) continue;
        const uint32_t frequency = random() % 3 ? 1 : 1 + random() % 9;
        out.Append(candidates.At(i));
        frequencies.Append(frequency);
        scores[i] += Score(factor, frequency, length(i));
        isInMiddle |= i == kRecords / 2;
      }
      // Passes the frequencies through their encoded form, so that the search works on decoded
      // data.
      frequencies = storage::CFreqSet::Decode(frequencies.Encode());
      sets.emplace_back(std::move(records), storage::HitData{.frequencies = true}, std::move(frequencies));
      words.push_back({factor, nullptr});
    }
    // The pointers are set after the last insertion, because `sets` may move its elements while it
    // grows.
    for (size_t i = 0; i < words.size(); ++i) words[i].records = &sets[i];
    std::vector<ScoredRecord> expected;
    for (uint32_t i = 0; i < kRecords; ++i)
      if (scores[i] > 0) expected.push_back({scores[i], i});
    // Relies on the order of ScoredRecord, which puts the best record first.
    std::sort(expected.begin(), expected.end());
    expected.resize(std::min<size_t>(expected.size(), 1 + random() % 300));

    const auto best =
        FindBestRecords(evaluation, words, candidates, length, std::max<size_t>(expected.size(), 1));
    ASSERT_TRUE(best);
    ASSERT_EQ(best->size(), expected.size());
    for (size_t i = 0; i < expected.size(); ++i) {
      ASSERT_EQ((*best)[i].ordinal, expected[i].ordinal) << "round " << round << " rank " << i;
      // Compared exactly, so even additions in another order, which may round differently, can
      // show up.
      ASSERT_EQ((*best)[i].score, expected[i].score);
    }
    // Records without any of the words don't have to be candidates.
    const auto few = FindBestRecords(evaluation, words, incomplete, length, kRecords);
    // `incomplete` lacks the middle record. If that record contains a word, a ranking without it
    // could be wrong, so there must be no result at all.
    EXPECT_EQ(few.has_value(), !isInMiddle);
  }
}

class RelevanceTest : public PagesTest {};

TEST_F(RelevanceTest, ReturnsTheBestRecordsFirst) {
  const STAVID chapter = AddLevel(tav, "Chapter");
  Append("\7one\7 cat", chapter);
  Append("dog dog dog");
  Append("\7two\7 cat dog cat", chapter);
  Append("nothing here at all but many words and a cat");
  Append("\7three\7", chapter);
  Append("bird");
  const auto search = [&](const char* query, const char* page) {
    tagSRVBINDER* binder = OpenBinder(query, {page});
    EXPECT_EQ(result, 0) << error;
    std::string found;
    for (const std::string& text : Read(pages[0])) found += text + "; ";
    Srv_DestroyBinder(binder);
    return found;
  };
  constexpr char kRanked[] = "[sort:[relevance]][include:[hitrecords][fullheading][relevancewt]]";
  const std::string best = search("[rank,10:[sum:cat dog]]", kRanked);
  EXPECT_THAT(best, testing::StartsWith("two|#41=100 ; "));
  // The heading of chapter three and the record with bird contain neither word, so four of the six
  // records are listed.
  EXPECT_EQ(std::count(best.begin(), best.end(), ';'), 4);
  EXPECT_THAT(search("[rank,1:[sum:cat dog]]", kRanked), "two|#41=100 ; ");
  // No record contains both words; the scalar of 1000 lifts the one with bird above those with
  // cat.
  EXPECT_THAT(search("[rank,10:[sum:cat [scalar,1000:bird]]]", kRanked),
              testing::StartsWith("three|#41=100 ; "));
  EXPECT_EQ(search("[rank,10:[sum:zebra]]", kRanked), "");
  // If the page isn't sorted, the records are in the order of the text.
  EXPECT_EQ(search("[rank,10:[sum:cat dog]]", "[include:[hitrecords][fullheading]]"),
            "one|; one|; two|; two|; ");
  // Chapters can be ranked as a whole.
  EXPECT_EQ(search("[partition,Chapter][rank,1:[sum:dog]]",
                   "[sort:[relevance]][include:[hitpartheadings][fullheading]]"),
            "one|; ");
}

// When a query is new, common words are looked up only in the records of rarer words. When it is repeated,
// all of their records are in memory. The results, hit counts and highlights must be the same in both cases.
TEST_F(RelevanceTest, FindsTheSameIfCommonWordsAreReadInPart) {
  std::mt19937 random(1);
  for (int i = 0; i < 3000; ++i) {
    std::string text;
    // Makes cat and emu rare, about one word in 80 and one in 200, while "the" and "of" fill the
    // rest.
    for (size_t left = 1 + random() % 9; left > 0; --left)
      text += random() % 80 == 0 ? "cat " : random() % 200 == 0 ? "emu " : random() % 3 ? "the " : "of ";
    Append(text);
  }
  ASSERT_EQ(Srv_UpdateIndex(tav, nullptr, nullptr, &version, error), 0) << error;
  auto& searched = tav->infobase->Get<InfobaseQueryBackend>();
  for (const char* query :
       {"[and:the emu of]", "[and:cat the]", "[orderedprox,0:the cat]", "[windowprox,3:of emu the]",
        "[rank,3:[sum:the cat]]", "[rank,5:[sum:cat of emu the]]", "[rank,3:[sum:[scalar,90:the] cat]]"}) {
    SCOPED_TRACE(query);
    // Makes the first of the three evaluations a new one; the other two can use the sets it leaves
    // in memory.
    searched.GetSetCache().Flush();
    std::vector<std::string> answers;
    for (int time = 0; time < 3; ++time) {
      const auto tree = CreateQueryTree(searched, query);
      const QueryResult found = tree->DoQuery(searched, nullptr);
      std::string& answer = answers.emplace_back();
      const auto& hits = static_cast<const storage::CSmartSet&>(found.hits->GetOrderedSet());
      storage::OffsetReader places(hits.Offsets());
      storage::CTumbler record;
      for (uint32_t i = 0; found.hits->ReadAt(i, record); ++i) {
        answer += std::to_string(record[0]) + '=' + std::to_string(found.hits->GetWeight(i));
        // The hits are read by rank, but the offsets follow the order of the text, so each record
        // has to be looked up for its ordinal.
        for (const uint32_t place : places.GetOffsets(hits.FindTumbler(record).ordinal))
          answer += ' ' + std::to_string(place);
        answer += '\n';
      }
      EXPECT_NE(answer, "");
      tree->Map(searched, [&](uint32_t, uint32_t, const std::string& text, uint32_t hits) {
        answer += text + ' ' + std::to_string(hits) + '\n';
        return true;
      });
    }
    EXPECT_EQ(answers[0], answers[1]);
    EXPECT_EQ(answers[0], answers[2]);
  }
}

// Compares the scores with the results of a simple formula, which is in `score` below.
TEST_F(RelevanceTest, ScoresDependOnTheLengthOfRecords) {
  std::vector<std::pair<uint32_t, uint32_t>> places;  // occurrences and number of words in each record
  for (uint32_t i = 0; i < 40; ++i) {
    const uint32_t often = i % 4, words = 5 + i;
    std::string text;
    for (uint32_t word = 0; word < words; ++word) text += word < often ? "cat " : "x ";
    Append(text);
    places.emplace_back(often, words);
  }
  ASSERT_EQ(Srv_UpdateIndex(tav, nullptr, nullptr, &version, error), 0) << error;
  auto& searched = tav->infobase->Get<InfobaseQueryBackend>();
  const auto tree = CreateQueryTree(searched, "[rank,50:[sum:cat]]");
  const QueryResult found = tree->DoQuery(searched, nullptr);
  // In ten of the 40 records `often` is 0, so they have no cat.
  ASSERT_EQ(found.hits->GetCount(), 30u);
  const auto lengths = searched.GetRecordLengths();
  uint32_t count = 0;
  // The division drops the fraction, as in Statistics.
  const double average = lengths->GetSectionLength({}, storage::CTumbler::AfterAllRecords(), count) / 40;
  const storage::Set& all = *searched.GetUniverseSet();
  // Leaves out the weight of the word: it is the same for each record and cancels out when scores
  // are divided by the best one. Three occurrences in a record of average length give 3 / (3 + 1)
  // = 0.75.
  const auto score = [&](uint32_t n) {
    const double often = places[n].first;
    return often / (often + std::sqrt(lengths->GetRecordLength(all.At(n)) / average));
  };
  double before = 1e9, best = 0;
  storage::CTumbler record;
  for (uint32_t i = 0; found.hits->ReadAt(i, record); ++i) {
    const double now = score(all.FindTumbler(record).ordinal);
    if (i == 0) best = now;
    EXPECT_LE(now, before) << i;
    // The tolerance of 1 leaves room for rounding in the weight, which is a percentage of the best
    // score.
    EXPECT_NEAR(found.hits->GetWeight(i), now / best * 100, 1) << i;
    before = now;
  }
}

}  // namespace
}  // namespace retrieval
