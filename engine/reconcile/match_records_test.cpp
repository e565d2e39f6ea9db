// Random editions of a book of laws, whose author knows what became of each paragraph.
#include "engine/reconcile/match_records.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <string>

namespace engine {
namespace {

// The depth of ordinary text. Headings of laws have 1 and those of sections 2.
constexpr uint32_t kText = 3;

// `identity` stays with a paragraph through all editions, whatever happens to its words or place,
// so the test can tell which partner is right.
struct Paragraph {
  uint32_t identity;
  uint32_t law;
  uint32_t depth;
  std::vector<uint32_t> words;
  bool isRewritten = false;  // in this edition, so that few of its words are left
};

class Book {
 public:
  // Makes 40 laws of 1 + 8 * (1 + 6) = 57 paragraphs each, 2280 in all.
  explicit Book(uint32_t seed) : random_(seed) {
    for (uint32_t law = 0; law < 40; ++law) {
      Add(law, 1, 4);
      for (uint32_t section = 0; section < 8; ++section) {
        Add(law, 2, 3);
        for (uint32_t i = 0; i < 6; ++i) Add(law, kText, 5 + Pick(60));
      }
    }
  }

  // A tenth is amended, repealed, moved inside its law or new.
  void Amend() {
    // A paragraph repealed in an earlier edition keeps its two words, but from now on it counts
    // like any other.
    for (Paragraph& paragraph : paragraphs_) paragraph.isRewritten = false;
    // The vector changes on the way. A new paragraph at i + 1 is visited next and may be amended
    // itself; after a deletion, the one that moves up to i is passed over.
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
          paragraphs_.insert(paragraphs_.begin() + i + 1, Make(law, kText, 5 + Pick(60)));
          break;
        case 3:
          if (paragraph.depth != kText) break;
          if (Pick(2)) {
            paragraph.words = {1, 2};  // "is repealed": many times the same
            paragraph.isRewritten = true;
          } else {
            paragraphs_.erase(paragraphs_.begin() + i);
          }
          break;
        default: {
          // Laws stand in one piece, so the same law at `to` means that the move stays inside it.
          // With i = 10 and to = 14, paragraph 10 goes to place 14, and those at 11 to 14 move up
          // by one.
          const size_t to = std::min(i + Pick(20), paragraphs_.size() - 1);
          if (paragraph.depth != kText || paragraphs_[to].law != law) break;
          std::rotate(paragraphs_.begin() + i, paragraphs_.begin() + i + 1, paragraphs_.begin() + to + 1);
        }
      }
    }
  }

  // `loadWords` reads from this book, so the edition must not outlive it or be used after the next
  // `Amend`.
  Edition GetEdition() const {
    Edition edition{{}, kText, [this](uint32_t i) {
                      std::vector<uint32_t> words = paragraphs_[i].words;
                      std::ranges::sort(words);
                      return words;
                    }};
    for (const Paragraph& paragraph : paragraphs_) {
      uint64_t hash = 0;
      // The + 1 makes word 0 count. The order counts too: {0, 1} gives 1000005 and {1, 0} gives
      // 2000007.
      for (const uint32_t word : paragraph.words) hash = hash * 1000003 + word + 1;
      edition.records.push_back({{paragraph.identity}, hash, hash, paragraph.depth});
    }
    return edition;
  }
  const std::vector<Paragraph>& Get() const { return paragraphs_; }

 private:
  // `count` must not be 0. No paragraph has fewer than two words, so a word can always be picked.
  uint32_t Pick(size_t count) { return static_cast<uint32_t>(random_() % count); }
  // The common ones are very common.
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

TEST(MatchRecords, FollowsParagraphsThroughAmendments) {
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
      // New paragraphs and those repealed just now are not expected to be found, so they are not
      // in `all`.
      all += wasThere && !paragraph.isRewritten;
      if (partners[i] == kNoRecord) continue;
      ASSERT_FALSE(isTaken[partners[i]]);
      isTaken[partners[i]] = true;
      const Paragraph& partner = before.Get()[partners[i]];
      found += partner.identity == paragraph.identity && !paragraph.isRewritten;
      wrong += partner.identity != paragraph.identity;
      EXPECT_EQ(partner.law, paragraph.law);
    }
  }
  // With 20000 paragraphs in `all`, more than 19600 must be found and fewer than 100 partners may
  // be wrong.
  EXPECT_GT(found, all * 98 / 100) << "of " << all;
  EXPECT_LT(wrong, all / 200);
}

TEST(MatchRecords, ChosenIdsAndEmptyRecords) {
  const auto loadWords = [](uint32_t) { return std::vector<uint32_t>(); };
  const Edition before{{{{1}, 11, 11, kText}, {{2}, 0, 0, kText}, {{3}, 33, 33, kText}, {{4}, 44, 44, kText}},
                       kText,
                       loadWords};
  const Edition now{{{{9}, 11, 11, kText},
                     {{9}, 0, 0, kText},
                     {{4}, 33, 33, kText, true},  // its ID holds, whatever it says
                     {{8}, 33, 33, kText, true},  // an ID that was not there: new, though the text was
                     {{9}, 0, 0, kText}},
                    kText,
                    loadWords};
  // The numbers are places in `before` and not IDs: 3 is the record with the ID 4.
  EXPECT_EQ(MatchRecords(before, now, [](uint32_t) {}),
            (std::vector<uint32_t>{0, 1, 3, kNoRecord, kNoRecord}));
}

}  // namespace
}  // namespace engine
