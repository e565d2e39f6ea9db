// Tests which data pages return for records.
#include <numeric>

#include "common/popup_sections_in_record_text.h"
#include "common/test_message_matching.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/records_visible_to_user.h"
#include "engine/retrieval/test_pages.h"
#include "language/enu/strings.h"

namespace retrieval {
namespace {

using common::HasMessage;
using testing::ElementsAre;

using PageTest = PagesTest;

// Each case opens a binder with one query and one page description and compares the strings that
// `Read` returns, one for each record of the page. In them, a slash stands for the byte 4, a
// backslash and an exclamation mark enclose a field's content, braces a hit, parentheses a
// heading, and angle brackets an excerpt.
TEST_F(PageTest, ReturnsTheDataInItsDescription) {
  const STAVID chapter = AddLevel(tav, "Chapter");
  const STAVID title = AddField("Title", 1, 5);
  const auto in = [](const STAVID& field, const std::string& text) {
    return MemoryInfobase::MakeBeginTag(field) + text + MemoryInfobase::MakeEndTag(field);
  };
  Append("\7Pets and cats\7 of the house\4", chapter);
  Append("A dog, a " + in(title, "black cat") + " and a dog\4no cat here\4");
  Append("\7Others\7", chapter);
  Append("nothing");

  // With `[kwic,2]`, the first `dog` has only one word before it, and the second has none after it
  // because the byte 4 follows, although the text goes on with `no cat here`. The heading's hit
  // count is 1 although the record below it contains `cat` twice, since records are counted, not
  // occurrences. Two includes are merged in record order, so `Others` comes last.
  const struct {
    const char *query, *page;
    std::vector<std::string> records;
  } kCases[] = {
      {"cat", "[include:[hitrecords][fulltext]]", {"A dog, a \\black cat! and a dog/no cat here/"}},
      {"cat",
       "[include:[hitrecords][fulltext][highlight]]",
       {"A dog, a \\black {cat}! and a dog/no {cat} here/|"}},
      {"[orderedprox,0:black cat]",
       "[include:[hitrecords][fulltext][highlight]]",
       {"A dog, a \\{black cat}! and a dog/no cat here/|"}},
      {"[field,Title]", "[include:[hitrecords][field,Title][highlight]]", {"\\{black cat}!|"}},
      {"cat", "[include:[hitrecords][kwic,1]]", {"<black {cat} and>|<no {cat} here>|"}},
      {"dog", "[include:[hitrecords][kwic,2]]", {"<A {dog}, a black>|<and a {dog}>|"}},
      {"dog",
       "[include:[hitrecords][kwic,1][kwic,2]]",
       {"<A {dog}, a>|<a {dog}>|<A {dog}, a black>|<and a {dog}>|"}},
      {"cat", "[include:[universe][kwic,1]]", {"|", "<black {cat} and>|<no {cat} here>|", "|", "|"}},
      {"cats", "[include:[toc,1][heading][highlight]]", {"(Pets and {cats})|", "(Others)|"}},
      {"cat",
       "[include:[toc,1][heading][hitcount][branchinfo]]",
       {"(Pets and cats)|#35=1 #34=0 ", "(Others)|#35=0 #34=0 "}},
      {"cat", "[include:[hitrecords][fullheading]]", {"Pets and cats|"}},
      {"cat",
       "[include:[toc,1][heading]][include:[hitrecords][fullheading]]",
       {"(Pets and cats)|", "Pets and cats|", "(Others)|"}},
      {"zebra", "[include:[hitrecords]]", {}},
  };
  for (const auto& [query, page, records] : kCases) {
    tagSRVBINDER* binder = OpenBinder(query, {page});
    ASSERT_EQ(result, 0) << error;
    EXPECT_EQ(Read(pages[0]), records) << query << "  " << page;
    Srv_DestroyBinder(binder);
  }
}

// If the content of a field doesn't also belong to the text around it, it is found and highlighted only by
// queries that search in this field, or in a field nested in it.
TEST_F(PageTest, MarksOnlyHitsOfTheSearchedField) {
  // Note lacks kIndexInOuterField, so its words don't count for the text around it. Name has this
  // flag, so `emu fox` also counts for Note, but gets no further.
  const STAVID note = AddField("Note", 1, engine::kIndexWords);
  const STAVID name = AddField("Name", 1, engine::kIndexTags | engine::kIndexInOuterField);
  const auto in = [](const STAVID& field, const std::string& text) {
    return MemoryInfobase::MakeBeginTag(field) + text + MemoryInfobase::MakeEndTag(field);
  };
  Append("cat dog " + in(note, "cat " + in(name, "emu fox") + " dog") + " cat");
  Append(in(note, "cat dog"));

  // The first record contains `cat` three times, but one of them is in Note, so two excerpts are
  // expected. They still show neighboring words from inside the field, such as the `dog` before
  // the last `cat`. The second record is missing there because its only `cat` is in Note.
  const std::pair<const char*, std::vector<std::string>> kCases[] = {
      {"cat", {"<{cat} dog>|<dog {cat}>|"}},
      {"[orderedprox,0:cat dog]", {"<{cat dog} cat>|"}},
      {"emu", {}},
      {"[field,Note:cat]", {"<dog {cat} emu>|", "<{cat} dog>|"}},
      {"[field,Note:[orderedprox,0:emu fox]]", {"<cat {emu fox} dog>|"}},
      {"[field,Name:fox]", {"<emu {fox} dog>|"}},
      {"[field,Name:[orderedprox,0:emu fox]]", {"<cat {emu fox} dog>|"}},
      {"[field,Name]", {"<cat {emu fox} dog>|"}},
  };
  for (const auto& [query, records] : kCases) {
    tagSRVBINDER* binder = OpenBinder(query, {"[include:[hitrecords][kwic,1]]"});
    ASSERT_EQ(result, 0) << error;
    EXPECT_EQ(Read(pages[0]), records) << query;
    Srv_DestroyBinder(binder);
  }
}

// Each text of the record that has a hit yields its own excerpt, and `no dog` yields none.
// Although `[kwic,2]` allows two words on each side, no excerpt continues into the next text: the
// one with `a cat` doesn't contain `one`.
TEST_F(PageTest, KeyWordsIncludePopupTexts) {
  std::vector<uint8_t> text{'a', ' ', 'c', 'a', 't', 4};
  for (const std::string note : {"one cat here", "no dog", "my cat"}) {
    const std::vector<uint8_t> content(note.begin(), note.end());
    common::AppendBlock(text, static_cast<uint16_t>(text.size()), content);
  }
  Append({text.begin(), text.end()});
  tagSRVBINDER* binder = OpenBinder("cat", {"[include:[hitrecords][kwic,2]]"});
  ASSERT_EQ(result, 0) << error;
  EXPECT_THAT(Read(pages[0]), ElementsAre("<a {cat}>|<one {cat} here>|<my {cat}>|"));
  Srv_DestroyBinder(binder);
}

TEST_F(PageTest, DistinguishesHeadingsFromOtherRecords) {
  const STAVID chapter = AddLevel(tav, "Chapter");
  Append("\7Pets\7", chapter);
  const STAVID dog = Append("a dog");
  Append("a cat");
  tagSRVBINDER* binder = OpenBinder("dog", {"[include:[universe][hitcount]]"});
  ASSERT_EQ(result, 0) << error;
  // The count of a heading includes the records below it: `Pets` doesn't contain `dog`, but has
  // the count 1.
  EXPECT_THAT(Read(pages[0]), ElementsAre("#35=1 ", "#35=1 ", "#35=0 "));
  EXPECT_EQ(result, 0) << error;

  const auto noHeading = HasMessage(msg::kNotAHeading);
  uint32_t first, count;
  // Ordinal 1 is the record `a dog`, which has no records below it. The three calls must all fail
  // with the same message, whether the record is given by its ordinal or, as in the last call, by
  // its ID.
  EXPECT_EQ(Srv_AddChildren(pages[0], 1, 0, &version, error), TAV_FAILED);
  EXPECT_THAT(error, noHeading);
  EXPECT_EQ(Srv_RemoveChildren(pages[0], 1, &version, error), TAV_FAILED);
  EXPECT_THAT(error, noHeading);
  EXPECT_EQ(Srv_GetPagePartitionRange(pages[0], &dog, &first, &count, &version, error), TAV_FAILED);
  EXPECT_THAT(error, noHeading);
  Srv_DestroyBinder(binder);
}

// If the beginning and end of a field are indexed (kIndexTags), the index stores only how many records
// contain each of the field's words. To find these records, queries must search for the words in other ways.
TEST_F(PageTest, FindsTextInFieldsWithTags) {
  constexpr uint32_t kTags = engine::kIndexTags;
  const STAVID name = AddField("Name", 1, kTags | engine::kIndexValue);
  const STAVID title = AddField("Title", 1, kTags | engine::kIndexWords | engine::kIndexCaseSensitive);
  for (const STAVID& field : {name, title})
    Append("Oak " + MemoryInfobase::MakeBeginTag(field) + "Old oak" + MemoryInfobase::MakeEndTag(field));
  // Name is indexed by its whole value, so `old oak` finds it in spite of the capital letter, but
  // `oak` alone doesn't. Title is indexed by words and distinguishes case: `Oak` finds nothing,
  // although the text in front of the field has this spelling.
  const std::pair<const char*, std::vector<std::string>> kCases[] = {
      {"[field,Name:old oak]", {"Oak \\{Old oak}!|"}},
      {"[field,Name:oak]", {}},
      {"[field,Title:oak]", {"Oak \\Old {oak}!|"}},
      {"[field,Title:Oak]", {}},
      {"[field,Title:[orderedprox,0:Old oak]]", {"Oak \\{Old oak}!|"}}};
  for (const auto& [query, texts] : kCases) {
    tagSRVBINDER* binder = OpenBinder(query, {"[include:[hitrecords][fulltext][highlight]]"});
    EXPECT_EQ(Read(pages[0]), texts) << query;
    Srv_DestroyBinder(binder);
  }
}

TEST_F(PageTest, FindsWordsBeforeFootnoteNumbers) {
  // The length is needed because a constructor without it would stop at the first zero byte. The
  // literal is split into 10 and 5 bytes because `\0` directly followed by `12` would be read as
  // the single octal escape `\012`.
  const std::string mark(
      "\x13\1\7\0\x81\6\0\0\0\0"
      "12\x13\0\0",
      15);
  Append("an old oak" + mark + " stands here");
  // The word is found with and without the number. For proximity, `oak12` counts as one word, so
  // `oak` and `stands` are adjacent even at distance 0.
  const std::pair<const char*, const char*> kCases[] = {
      {"oak", "an old {oak}12 stands here|"},
      {"oak12", "an old {oak12} stands here|"},
      {"[orderedprox,0:old oak stands]", "an {old oak12 stands} here|"}};
  for (const auto& [query, text] : kCases) {
    tagSRVBINDER* binder = OpenBinder(query, {"[include:[hitrecords][fulltext][highlight]]"});
    EXPECT_THAT(Read(pages[0]), ElementsAre(text)) << query;
    Srv_DestroyBinder(binder);
  }
}

TEST_F(PageTest, SortsByFieldsAndLimitsTheNumberOfRecords) {
  const STAVID chapter = AddLevel(tav, "Chapter");
  const STAVID title = AddField("Title", 1, 5), price = AddField("Price", 3, 2);
  // Names that begin with C become chapter headings, and the other records follow below them. An
  // empty string omits the field altogether, so that the record has no value to sort by.
  const auto add = [&](const std::string& name, const std::string& words, const std::string& cost) {
    const auto in = [](const STAVID& field, const std::string& text) {
      return text.empty()
                 ? ""
                 : MemoryInfobase::MakeBeginTag(field) + text + MemoryInfobase::MakeEndTag(field) + ' ';
    };
    Append("\7" + name + "\7 cat " + in(title, words) + in(price, cost), name[0] == 'C' ? chapter : STAVID{});
  };
  add("C1", "", "");
  add("a", "red house", "2.5");
  add("b", "green", "-3");
  add("C2", "", "10");
  add("c", "red apple", "");
  add("d", "", "2.5");
  // Records without a value come last in both directions, and ties keep the record order. Prices
  // are compared as numbers: b has -3, a and d have 2.5, C2 has 10, and C1 and c have none. The
  // parameter 2 selects the second word of the title: `apple` of c precedes `house` of a, and b
  // has no second word.
  const struct {
    const char *sort, *records;
  } kCases[] = {
      {"[fieldsort,Title]", "b c a C1 C2 d "},
      {"[fieldsort,Title,D]", "a c b C1 C2 d "},
      {"[fieldsort,Title,ASC,2][fieldsort,Title]", "c a b C1 C2 d "},
      {"[fieldsort,Price,DESC][fieldsort,Title]", "C2 a d b c C1 "},
      {"[fieldsort,Price]", "b a d C2 C1 c "},
  };
  const auto names = [&] {
    std::string all;
    // Takes the name out of the parentheses: in `(C1)|`, the closing one is at index 3, so two
    // characters are taken from index 1.
    for (const std::string& text : Read(pages[0])) all += text.substr(1, text.find(')') - 1) + ' ';
    return all;
  };
  for (const auto& [sort, records] : kCases) {
    tagSRVBINDER* binder =
        OpenBinder("cat", {("[sort:" + std::string(sort) + "][include:[hitrecords][heading]]").c_str()});
    ASSERT_EQ(result, 0) << error;
    EXPECT_EQ(names(), records) << sort;
    Srv_DestroyBinder(binder);
  }
  // The limit applies after sorting. The first three records in the infobase would be C1, a and b.
  tagSRVBINDER* binder = OpenBinder("cat", {"[sort,3:[fieldsort,Title]][include:[hitrecords][heading]]"});
  EXPECT_EQ(names(), "b c a ");
  Srv_DestroyBinder(binder);
  // Chapters are sorted by the first price in each of them.
  binder = OpenBinder("[partition,Chapter]cat",
                      {"[sort:[fieldsort,Price,DESC]][include:[hitpartheadings][partition][heading]]"});
  ASSERT_EQ(result, 0) << error;
  // The first price in C1 is 2.5, from record a below it, while C2 itself has 10.
  EXPECT_EQ(names(), "C2 C1 ");
  Srv_DestroyBinder(binder);
}

TEST_F(PageTest, SortsManyRecordsOnSeveralThreads) {
  const STAVID count = AddField("Count", 2, 2);
  constexpr uint32_t kRecords = 30000;
  // 7919 and 15000 have no common divisor, so only the records i and i + 15000 share a number. The
  // largest product, 29999 * 7919 = 237562081, fits in 32 bits.
  for (uint32_t i = 0; i < kRecords; ++i)  // each number occurs twice
    Append('\7' + std::to_string(i) + "\7 cat " + MemoryInfobase::MakeBeginTag(count) +
           std::to_string(i * 7919 % (kRecords / 2)) + MemoryInfobase::MakeEndTag(count));
  std::vector<uint32_t> order(kRecords);
  std::iota(order.begin(), order.end(), 0);
  // The sort must be stable because the page keeps equal numbers in record order: records 0 and
  // 15000 both have the number 0 and come first, in this order.
  std::ranges::stable_sort(order, {}, [](uint32_t i) { return i * 7919 % (kRecords / 2); });
  tagSRVBINDER* binder = OpenBinder("cat", {"[sort,50:[fieldsort,Count]][include:[hitrecords][heading]]"});
  ASSERT_EQ(result, 0) << error;
  const std::vector<std::string> texts = Read(pages[0]);
  ASSERT_EQ(texts.size(), 50u);
  for (size_t i = 0; i < texts.size(); ++i) EXPECT_EQ(std::stoul(texts[i].substr(1)), order[i]) << i;
  Srv_DestroyBinder(binder);
}

// Clients can tag records in a page.
TEST_F(PageTest, KeepsTaggedRecords) {
  for (const char* text : {"one", "two", "three"}) Append(text);
  tagSRVBINDER* binder = OpenBinder("", {""});
  // After both calls, only the middle record is tagged, which `Read` shows as `#38=0` before its
  // text.
  ASSERT_EQ(Srv_TagRecord(pages[0], 1, 1, 9, &version, error), 0) << error;
  ASSERT_EQ(Srv_TagRecord(pages[0], 0, 2, 1, &version, error), 0) << error;
  EXPECT_THAT(Read(pages[0]), ElementsAre("one", "#38=0 two", "three"));
  ASSERT_EQ(Srv_ChangePage(pages[0], "[include:[nottagged][fulltext]]", &version, error), 0) << error;
  EXPECT_THAT(Read(pages[0]), ElementsAre("one", "three"));
  // The tag has outlived the change of the page, which now has only two records. The request goes
  // beyond them, and this has a result code of its own instead of TAV_FAILED.
  EXPECT_EQ(Srv_TagRecord(pages[0], 1, 2, 1, &version, error), TAV_END_OF_DATA);
  Srv_DestroyBinder(binder);
}

TEST_F(PageTest, ReturnsOnlyTheHeadingsOfHiddenRecords) {
  const STAVID chapter = AddLevel(tav, "Chapter");
  Append("\7Plans\7 secret", chapter);
  Append("open");
  ASSERT_EQ(Srv_UpdateIndex(tav, nullptr, nullptr, &version, error), 0) << error;
  tagSRVBINDER* binder = OpenBinder("secret", {"[include:[universe][fullheading][fulltext][kwic,3]]"});
  ASSERT_EQ(result, 0) << error;
  EXPECT_THAT(Read(pages[0]), ElementsAre("Plans|(Plans) secret<Plans {secret}>|", "Plans|open|"));
  // The page still contains the hidden record until the query is run again.
  ASSERT_EQ(
      engine::RunForReading(tav, &version, error,
                            [&](engine::CInfobase& infobase) { SetSecuritySet(infobase, "[not:secret]"); }),
      0)
      << error;
  // The hidden record keeps its place and its full heading, but its text and excerpt are now
  // empty.
  EXPECT_THAT(Read(pages[0]), ElementsAre("Plans||", "Plans|open|"));
  ASSERT_EQ(Srv_ChangeQuery(binder, "secret", nullptr, nullptr, &version, error), 0) << error;
  ASSERT_EQ(Srv_ChangePage(pages[0], "[include:[universe][fullheading]]", &version, error), 0) << error;
  // The hidden record is gone, but its heading is still reported for `open`, which is below it.
  EXPECT_THAT(Read(pages[0]), ElementsAre("Plans|"));
  Srv_DestroyBinder(binder);
}

TEST_F(PageTest, ReportsEachParentHeadingOnceWhileOthersSave) {
  const STAVID section = AddLevel(tav, "Section"), chapter = AddLevel(tav, "Chapter", "Section");
  Append("\7Pets\7", chapter);
  Append("\7Cats\7", section);
  const STAVID text = Append("black");
  Commit(tav);
  tagSRVBINDER* binder = OpenBinder("", {"[include:[universe]]"});

  // Imitates a change by another client while the parents are being listed: a time slice after the
  // first heading throws TAV_CHANGED. The flag is reset before the exception, so the next attempt
  // isn't interrupted, and it must not report `Pets` again.
  struct OthersSave final : storage::ShareTime {
    OthersSave() : ShareTime(1) {}
    void TimeSlice() override {
      if (std::exchange(isNow, false)) throw common::CException(TAV_CHANGED, "");
    }
    bool isNow = false;
    std::vector<std::string> headings;
  } others;
  const TavParentProc takeHeading = [](void* user, const tagTAVID*, const tagTAVID*, const char* text,
                                       uint32_t size) -> int32_t {
    auto& others = *static_cast<OthersSave*>(user);
    // Has to happen before the heading is added, because the list is empty only for the first one.
    others.isNow = others.headings.empty();
    others.headings.emplace_back(text, size);
    return 1;
  };
  InfobaseQueryBackend& infobase = static_cast<CBinder&>(*binder).searchedInfobase;
  infobase.SetTimeObj(&others);
  EXPECT_EQ(Srv_EnumParents(pages[0], &text, takeHeading, &others, &version, error), 0) << error;
  // `others` is a local object, so the infobase must not keep using it.
  infobase.SetTimeObj(nullptr);
  EXPECT_THAT(others.headings, ElementsAre("Pets", "Cats"));
  Srv_DestroyBinder(binder);
}

}  // namespace
}  // namespace retrieval
