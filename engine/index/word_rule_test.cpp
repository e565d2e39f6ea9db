// Changes texts with typographic characters at random, and compares the index with the words that a simple
// scan finds. This is done for each `WordRule`.
#include <random>

#include "common/record_text_iterator.h"
#include "common/unique_id_compression.h"
#include "engine/index/index_update.h"
#include "engine/model/fields_and_bookmarks.h"
#include "engine/model/test_records.h"
#include "engine/model/test_word_rule.h"
#include "engine/storage/database_items/record_sets_merged_with_master.h"
#include "engine/storage/record_sets/term_hits.h"
#include "engine/storage/record_sets/test_sets.h"
#include "platform/test_seed.h"

namespace engine {
namespace {

using Places = std::set<uint32_t>;
using Index = std::map<std::string, std::map<storage::CTumbler, Places>>;

bool IsLetter(char c) {
  return c >= 'a' && c <= 'z';
}

// Returns the words of a text. They consist of letters, and of plain apostrophes between letters.
std::vector<std::string> SplitWords(const std::string& text) {
  // The last element is the word being built. A separator opens a new one only if this isn't
  // empty, so several separators in a row leave no empty words, and at most one empty element
  // remains to be dropped at the end.
  std::vector<std::string> words(1);
  for (size_t i = 0; i < text.size(); ++i) {
    // For the last character, `text[i + 1]` is the terminating null of the string, which is not a
    // letter. In "a''b" neither apostrophe has letters on both sides, so the words are "a" and
    // "b".
    const bool isJoint = text[i] == '\'' && i > 0 && IsLetter(text[i - 1]) && IsLetter(text[i + 1]);
    if (IsLetter(text[i]) || isJoint)
      words.back() += text[i];
    else if (!words.back().empty())
      words.emplace_back();
  }
  if (words.back().empty()) words.pop_back();
  return words;
}

// Returns the words under which a word is indexed if its parts are, too. These are all sequences of up to
// three parts.
std::vector<std::string> JoinParts(std::string word) {
  std::vector<std::string> joined;
  std::ranges::replace(word, '\'', ' ');
  const std::vector<std::string> parts = SplitWords(word);
  // For "a'b'c'l" this gives a, a'b, a'b'c, b, b'c, b'c'l, c, c'l and l. The whole word has four
  // parts and is not among them; `Scan` enters it separately.
  for (size_t first = 0; first < parts.size(); ++first) {
    std::string text;
    for (size_t last = first; last < std::min(first + 3, parts.size()); ++last) {
      text += (text.empty() ? "" : "'") + parts[last];
      joined.push_back(text);
    }
  }
  return joined;
}

void Scan(std::string text, WordRule rule, const storage::CTumbler& record, Index& index) {
  if (rule == WordRule::kOlder) {
    // Places count from 1. Here `\x92` and `\xAD` divide words like any other character that isn't
    // a letter.
    for (uint32_t place = 0; const std::string& word : SplitWords(text)) index[word][record].insert(++place);
    return;
  }
  // Erased before anything is split, so that a word continues across this character.
  std::erase(text, '\xAD');
  // The replacement swaps one byte for one, so an offset found in `plain` is also right in `text`.
  std::string plain = text;
  std::ranges::replace(plain, '\x92', '\'');
  size_t at = 0;
  for (uint32_t place = 0; const std::string& word : SplitWords(plain)) {
    index[word][record].insert(++place);
    // The search starts behind the word before. In "ab a", the second word is therefore found at
    // 3, not inside "ab" at 0.
    at = plain.find(word, at);
    // Parts get the place of their whole word. With `kTypographic`, only `\x92` divides: "a\x92b"
    // gives a'b, a and b, all at place 1, but "a'b" gives only itself, which the set already
    // holds.
    for (const std::string& part :
         rule == WordRule::kWithParts ? JoinParts(word) : SplitWords(text.substr(at, word.size())))
      index[part][record].insert(place);
    at += word.size();
  }
}

class WordRuleTest : public RecordsTest, public testing::WithParamInterface<WordRule> {
 protected:
  void SetUp() override {
    RecordsTest::SetUp();
    GetServiceRegistry().index = &GetIndexService();
  }

  // Creates a new infobase with the word rule that is being tested.
  void Begin() {
    tav = Create("Law.tav");
    ASSERT_EQ(result, 0) << error;
    Commit(tav);
    StoreWordRule(*tav->infobase, GetParam());
  }
  // Commits first, so that pending changes are in the file when it is opened again. `tav` is
  // replaced, so fetch the infobase from it anew afterwards. Each call also checks that the rule
  // has survived.
  void Reopen() {
    Commit(tav);
    Srv_CloseInfobase(tav);
    tav = Open("Law.tav", 2);
    ASSERT_EQ(result, 0) << error;
    ASSERT_EQ(tav->infobase->GetLanguageInfo().GetWordRule(), GetParam());
  }

  Index GetIndex() {
    CInfobase& infobase = *tav->infobase;
    storage::CTransaction& work = infobase.GetWorkingTransaction();
    Index index;
    for (const storage::CBTextTerm& term : storage::AllItems<storage::CBTextTerm>(work)) {
      // `Scan` knows nothing of fields, so only words of the text field can be compared.
      if (term.field != infobase.GetTextField()) continue;
      const std::string word = infobase.GetLanguageInfo().MakeTextFromKey(
          {reinterpret_cast<const uint8_t*>(term.word.data()), term.word.size()});
      const storage::CSmartSet hits = MergeSet(work, storage::CBTextTerm::KeyForTerm(term.field, term.word),
                                               storage::HitData{true, true});
      storage::OffsetReader places(hits.Offsets());
      // The same number selects a record and its places. A term without records adds no entry to
      // `index`, just as a word that is in no text is missing from the result of `Scan`.
      for (uint32_t i = 0; i < hits.GetCount(); ++i) {
        const auto at = places.GetOffsets(i);
        index[word][hits.At(i)] = {at.begin(), at.end()};
      }
    }
    return index;
  }

  tagSRVTAV* tav = nullptr;
};

TEST_P(WordRuleTest, IndexContainsWordsOfSimpleScan) {
  const uint32_t seed = platform::GetTestSeed();
  // Shows the seed with a failure, so that the run can be repeated.
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  Begin();
  Reopen();

  const auto makeText = [&random] {
    static constexpr char kSigns[] = "aaabbcl''\x92\x92\x92\xAD\xAD    ";
    std::string text;
    // Signs that occur more often in the list are drawn more often. The subtraction leaves out the
    // terminating null. A text has 0 to 199 characters and so may be empty.
    for (size_t left = random() % 200; left > 0; --left) text += kSigns[random() % (sizeof kSigns - 1)];
    return text;
  };
  std::map<STAVID, std::string> records;
  for (int save = 0; save < 60; ++save) {
    // The first round makes 50 changes, all of them new records, because there are fewer than 50
    // until then. Later rounds make one to three.
    for (size_t changes = save ? 1 + random() % 3 : 50; changes > 0; --changes) {
      auto any = records.begin();
      if (!records.empty()) std::advance(any, random() % records.size());
      // Below 50 records, the only choice is to add one. The other cases therefore always have a
      // record for `any` to point to.
      switch (records.size() < 50 ? 0 : random() % 8) {
        case 0: {
          const std::string text = makeText();
          records[Write(tav, {}, text)] = text;
          break;
        }
        case 1:
          Destroy(tav, any->first);
          records.erase(any);
          break;
        case 2:
          any->second = makeText();
          Rewrite(tav, any->first, any->second);
          break;
        default:  // a small change, after which most words keep their positions
          // The offset may equal the size, which appends the character and also works for an empty
          // text.
          any->second.insert(random() % (any->second.size() + 1), 1, "a \x92'\xAD"[random() % 5]);
          Rewrite(tav, any->first, any->second);
      }
      ASSERT_EQ(result, 0) << error;
    }
    // Rounds 19, 39 and 59 reopen the infobase. The index is compared in rounds 0, 5, 10 and so
    // on, so rounds 20 and 40 check updates made just after reopening.
    if (save % 20 == 19)
      Reopen();
    else
      Commit(tav);
    if (save % 5) continue;
    // Built anew from the current texts each time, so an entry left behind by a deleted or changed
    // text makes the comparison fail.
    Index expected;
    for (const auto& [id, text] : records) Scan(text, GetParam(), GetPosition(tav, id), expected);
    ASSERT_EQ(GetIndex(), expected);
  }
  Srv_CloseInfobase(tav);
  EXPECT_EQ(Confirm(Open("Law.tav")), "");
}

// For the older rule, this simulates an infobase that an older program has created with the definitions of a
// newer infobase. Such a program copies the stored value of the newer rule, but doesn't follow this rule.
TEST_P(WordRuleTest, IsKeptIfFieldIsDeleted) {
  Begin();
  if (GetParam() == WordRule::kOlder)
    storage::RegistryLongSave(tav->infobase->GetWorkingTransaction(), kWordRuleValue, 1);
  // For `kOlder`, this already checks that the infobase still reports the older rule although the
  // stored value is now 1.
  Reopen();
  const STAVID field =
      DefineField(*tav->infobase, {.name = "Fruit", .indexOptions = kIndexWords | kIndexInOuterField});
  uint8_t id[common::kMaxCompressedId];
  const std::string ids(reinterpret_cast<char*>(id), common::Srv_CompressID(id, field) - id);
  // The field code consists of `kSifField`, a 0, the length of the compressed ID and the ID
  // itself. The word "fig" follows it.
  Write(tav, {}, std::string{common::kSifField, 0, static_cast<char>(ids.size())} + ids + "fig");
  Reopen();
  tav->infobase->PrepareWriteOperation();
  DeleteField(*tav->infobase, "Fruit", kFieldClass);
  // Checks once more that the rule is the same, now that the field is gone. The parser value is
  // read only after this, from the reopened infobase.
  Reopen();
  EXPECT_EQ(storage::RegistryLongRetrieve(tav->infobase->GetWorkingTransaction(), kParserValue),
            kUnknownParser);
}

INSTANTIATE_TEST_SUITE_P(Rules, WordRuleTest,
                         testing::Values(WordRule::kOlder, WordRule::kTypographic, WordRule::kWithParts));

}  // namespace
}  // namespace engine
