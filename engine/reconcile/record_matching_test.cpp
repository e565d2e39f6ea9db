/*
 * Tests MatchRecords against answers that are known beforehand. Random editions of a book carry an
 * identity for each paragraph, so the results of nine amendments can be counted and compared with
 * limits. Short texts and hand-filled records instead list the exact partner of each new record.
 * The book and the short texts both pass their lines through MakeEdition, which derives the hashes
 * and word lists that the matching sees. The identities stay outside the edition and serve only to
 * judge the result.
 */
#include "engine/reconcile/record_matching.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <sstream>
#include <string>

namespace engine {
namespace {

constexpr uint32_t kSection = 2, kText = 3;
// Other words stay below this bit: PickWord returns less than 5000, and Write reduces its hashes
// modulo kNumber.
constexpr uint32_t kNumber = 1u << 31;  // this bit marks words that are numbers

using Words = std::vector<uint32_t>;

const Words kRepealed = {1, 2};  // occurs many times in the book

struct Line {
  uint32_t depth;
  Words words;
};

Edition MakeEdition(std::vector<Line> lines) {
  const auto isNumber = [](uint32_t word) { return word >= kNumber; };
  // Depends on the order of the words. Adding 1 makes word 0 count as well: {0} gives 1, while an
  // empty list gives 0, the value for records without words. {1, 2} gives 2, then 2 * 1000003 + 3
  // = 2000009.
  const auto hash = [](const Words& words) {
    uint64_t hash = 0;
    for (const uint32_t word : words) hash = hash * 1000003 + word + 1;
    return hash;
  };
  Edition edition{{}, kText, {}};
  for (auto& [depth, words] : lines) {
    // Drops leading numbers only, whereas `plain` loses them all. A heading that ends in a new
    // number therefore still matches in `plain`, but not in `item`.
    const Words item(std::ranges::find_if_not(words, isNumber), words.end());
    Words plain = words;
    std::erase_if(plain, isNumber);
    edition.records.push_back({{}, hash(words), hash(item), hash(plain), depth});
    // Must follow the hashes, which need the original order, while loadWords has to return a
    // sorted list.
    std::ranges::sort(words);
  }
  edition.loadWords = [lines = std::move(lines)](uint32_t record) { return lines[record].words; };
  return edition;
}

// A paragraph in a book of laws, of which random editions are created. `identity` remains the same in all
// editions, so it shows what has become of the paragraph.
struct Paragraph {
  uint32_t identity;
  uint32_t law;
  uint32_t depth;
  Words words;
  bool isRewritten = false;  // true if only a few of its words are left in this edition
};

class Book {
 public:
  // Creates 40 * (1 + 8 * 7) = 2280 paragraphs. Section headings have a single word, so many of
  // them are equal.
  explicit Book(uint32_t seed) : random_(seed) {
    for (uint32_t law = 0; law < 40; ++law) {
      Add(law, 1, 4);
      for (uint32_t section = 0; section < 8; ++section) {
        Add(law, kSection, 1);
        for (uint32_t i = 0; i < 6; ++i) Add(law, kText, 5 + Pick(60));
      }
    }
  }

  // Changes a tenth of the paragraphs: their words are changed, they are repealed or moved within their law,
  // or a new paragraph is inserted.
  void Amend() {
    for (Paragraph& paragraph : paragraphs_) paragraph.isRewritten = false;
    // The list changes during the loop. An inserted paragraph is visited next and may be amended
    // itself, while the one that follows an erased or moved paragraph slips to index i and is
    // skipped.
    for (size_t i = 0; i < paragraphs_.size(); ++i) {
      if (Pick(10)) continue;
      Paragraph& paragraph = paragraphs_[i];
      const uint32_t law = paragraph.law;
      switch (Pick(5)) {
        case 0:
        case 1:
          for (uint32_t changes = 1 + Pick(3); changes; --changes)
            paragraph.words[Pick(paragraph.words.size())] = PickWord();
          break;
        case 2:
          // Inserting invalidates the reference `paragraph`, as erasing does below, so it must not
          // be used afterwards.
          paragraphs_.insert(paragraphs_.begin() + i + 1, Make(law, kText, 5 + Pick(60)));
          break;
        case 3:
          // Headings of laws always stay. Section headings are erased, and texts are either erased
          // or replaced by kRepealed.
          if (paragraph.depth < kSection) break;
          if (paragraph.depth == kText && Pick(2)) {
            paragraph.words = kRepealed;
            paragraph.isRewritten = true;
          } else {
            paragraphs_.erase(paragraphs_.begin() + i);
          }
          break;
        default: {
          // The paragraphs of a law are contiguous, so if the target belongs to the same law,
          // everything in between does too. The text may still end up below another section
          // heading.
          const size_t to = std::min(i + Pick(20), paragraphs_.size() - 1);
          if (paragraph.depth != kText || paragraphs_[to].law != law) break;
          std::rotate(paragraphs_.begin() + i, paragraphs_.begin() + i + 1, paragraphs_.begin() + to + 1);
        }
      }
    }
  }

  // Returns the current edition. Its sections are numbered from 1.
  Edition GetEdition() const {
    std::vector<Line> lines;
    uint32_t sections = 0;
    for (const Paragraph& paragraph : paragraphs_) {
      lines.push_back({paragraph.depth, paragraph.words});
      // The number is added to the copy only, so it doesn't accumulate over the years. The count
      // continues across laws, so erasing one section renumbers all later ones.
      if (paragraph.depth == kSection) lines.back().words.push_back(kNumber + ++sections);
    }
    return MakeEdition(std::move(lines));
  }
  const std::vector<Paragraph>& Get() const { return paragraphs_; }

 private:
  // `count` must not be 0. The remainder is used because the results of the standard distributions
  // differ between libraries, while those of mt19937 don't.
  uint32_t Pick(size_t count) { return static_cast<uint32_t>(random_() % count); }
  // Half of the words are taken from a small number of very common ones.
  uint32_t PickWord() { return Pick(Pick(2) ? 30 : 5000); }
  Paragraph Make(uint32_t law, uint32_t depth, uint32_t words) {
    Paragraph paragraph{++last_, law, depth, {}};
    while (words--) paragraph.words.push_back(PickWord());
    return paragraph;
  }
  void Add(uint32_t law, uint32_t depth, uint32_t words) { paragraphs_.push_back(Make(law, depth, words)); }

  std::mt19937 random_;
  uint32_t last_ = 0;
  std::vector<Paragraph> paragraphs_;
};

TEST(MatchRecords, RecognizesAmendedParagraphs) {
  Book book(7);
  size_t all = 0, found = 0, wrong = 0;
  for (int year = 0; year < 9; ++year) {
    const Book before = book;
    book.Amend();
    const std::vector<uint32_t> partners =
        MatchRecords(before.GetEdition(), book.GetEdition(), [](uint32_t) {});
    ASSERT_EQ(partners.size(), book.Get().size());
    std::vector<bool> isTaken(before.Get().size());
    for (size_t i = 0; i < partners.size(); ++i) {
      const Paragraph& paragraph = book.Get()[i];
      const bool wasThere = std::ranges::count(before.Get(), paragraph.identity, &Paragraph::identity);
      // Paragraphs repealed in this year count neither here nor in `found`. From the next year on
      // they do, although their texts are all equal.
      all += wasThere && !paragraph.isRewritten;
      if (partners[i] == kNoRecord) continue;
      ASSERT_FALSE(isTaken[partners[i]]);
      isTaken[partners[i]] = true;
      const Paragraph& partner = before.Get()[partners[i]];
      found += partner.identity == paragraph.identity && !paragraph.isRewritten;
      // Includes new paragraphs that were given a partner, because their identity doesn't occur in
      // the old edition.
      wrong += partner.identity != paragraph.identity;
      EXPECT_TRUE(partner.law == paragraph.law || paragraph.words == kRepealed);
    }
  }
  // If `all` is 20000, at least 19601 must be found, and at most 19 may be wrong.
  EXPECT_GT(found, all * 98 / 100) << "of " << all;
  EXPECT_LT(wrong, all / 1000);
}

// Creates an edition with a record for each line. Lines that begin with "#" are headings.
Edition Write(const std::string& text) {
  std::vector<Line> lines;
  std::istringstream in(text);
  for (std::string line; std::getline(in, line);) {
    std::istringstream words(line);
    // The "#" also becomes a word of the heading. Capitals are kept, so "Dogs" and "dogs" are
    // different words here.
    lines.push_back({line.starts_with('#') ? kSection : kText, {}});
    for (std::string word; words >> word;)
      lines.back().words.push_back(isdigit(word[0]) ? kNumber + std::stoul(word)
                                                    : std::hash<std::string>()(word) % kNumber);
  }
  return MakeEdition(std::move(lines));
}

TEST(MatchRecords, DistinguishesRecordsOfTheSameKind) {
  constexpr uint32_t kNew = kNoRecord;
  const struct {
    const char* what;
    std::string before, now;
    // One entry for each line of `now`: the line of `before` that it continues, counted from 0 and
    // including headings. In the last case, "# Any ship" remains new because only one of its two
    // texts comes from the old heading, which isn't more than half.
    std::vector<uint32_t> partners;
  } cases[] = {
      {"a repealed article, and a new one",
       "# Article 1\nbees\n# Article 2\ncats\n# Article 3\ndogs\n",
       "# Article 1\nbees\n# Article 3\ndogs\n# Article 4\nelks\n",
       {0, 1, 4, 5, kNew, kNew}},
      {"articles are numbered anew",
       "# Article 1\nbees\n# Article 2\ncats\n# Article 3\ndogs\n",
       "# Article 1\nbees\n# Article 2\ndogs\n",
       {0, 1, 4, 5}},
      {"a fee",
       "# Dogs\nDogs bark\nThe fee is 100 euros\n# Boats\nBoats swim\n",
       "# Dogs\nDogs bark\n# Boats\nBoats swim\nThe fee is 200 euros\n",
       {0, 1, 3, 4, kNew}},
      {"two of many",
       "# Bees\nrepealed\nbees\n# Cats\nrepealed\n# Dogs\ndogs\n",
       "# Bees\nbees\n# Cats\nrepealed\n# Dogs\ndogs\nrepealed\n",
       {0, 2, 3, 4, 5, 6, kNew}},
      {"moved items have new numbers",
       "1 bees hum\n2 cats purr\nand\n3 dogs bark\n4 elks roar\n",
       "1 dogs bark\n2 elks roar\nand\n3 bees hum\n4 cats purr\n",
       {3, 4, 2, 0, 1}},
      {"a longer second sentence",
       "bees hum\nCats have to stay at home\ndogs bark\n",
       "bees hum\nCats have to stay at home but may leave it by day in the care of their owner\ndogs bark\n",
       {0, 1, 2}},
      {"headings get other words, and one article becomes two",
       "# Rent and fees\nbees hum\ncats purr\ndogs bark\n# Boats on lakes\nelks roar\n",
       "# Late payment\nbees hum\n# Tenancy agreements\ncats purr\ndogs bark\n# Any ship\nelks roar\nfoxes "
       "yap\n",
       {kNew, 1, 0, 2, 3, kNew, 5, kNew}},
  };
  for (const auto& [what, before, now, partners] : cases) {
    SCOPED_TRACE(what);
    EXPECT_EQ(MatchRecords(Write(before), Write(now), [](uint32_t) {}), partners);
  }
}

TEST(MatchRecords, HandlesSpecifiedIdsAndEmptyRecords) {
  // Without any words to compare, only IDs, hashes and neighbors can lead to a pair.
  const auto loadWords = [](uint32_t) { return Words(); };
  const Edition before{
      {{{1}, 11, 11, 11, kText}, {{2}, 0, 0, 0, kText}, {{3}, 33, 33, 33, kText}, {{4}, 44, 44, 44, kText}},
      kText,
      loadWords};
  // The first empty record is paired because it follows a pair. The last one remains new, as the
  // only old empty record is already taken.
  const Edition now{
      {{{9}, 11, 11, 11, kText},
       {{9}, 0, 0, 0, kText},
       {{4}, 33, 33, 33, kText, true},  // continues the record with this ID, although it has other words
       {{8}, 33, 33, 33, kText, true},  // new, because no old record has this ID
       {{9}, 0, 0, 0, kText}},
      kText,
      loadWords};
  EXPECT_EQ(MatchRecords(before, now, [](uint32_t) {}),
            (std::vector<uint32_t>{0, 1, 3, kNoRecord, kNoRecord}));
}

}  // namespace
}  // namespace engine
