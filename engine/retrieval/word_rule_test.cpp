// Joined words and words with soft hyphens are found, highlighted and listed according to the word rule of
// the infobase. Typographic apostrophes in a query are equivalent to straight ones.
#include <cstring>

#include "engine/model/test_word_rule.h"
#include "engine/retrieval/test_pages.h"

namespace retrieval {
namespace {

using engine::WordRule;
using testing::ElementsAre;
using testing::IsEmpty;
using Strings = std::vector<std::string>;

// The parameter determines whether the index contains the positions of words.
class WordRuleTest : public PagesTest, public testing::WithParamInterface<bool> {
 protected:
  // Creates an infobase with one record for each text. The text is in a field that is indexed as a whole, but
  // its words can also be found individually.
  void Fill(WordRule rule, const Strings& texts) {
    // The test parameter takes effect here, when the infobase is created.
    const tagTAVCREATEOPTIONSA options = CreateOptions(GetParam() ? TAVCREATE_PHRASES : 0);
    tav = Create("Book.tav", &options);
    Commit(tav);
    // The rule is stored before any record exists, and the infobase is then closed and opened
    // again. All texts are therefore added after the rule was set.
    engine::StoreWordRule(*tav->infobase, rule);
    Commit(tav);
    Srv_CloseInfobase(tav);
    tav = Open("Book.tav", 2);
    ASSERT_EQ(result, 0) << error;
    const STAVID whole = AddField("Whole", 1, 6), chapter = AddLevel(tav, "Chapter");
    for (const std::string& text : texts)
      Append("\7" + MemoryInfobase::MakeBeginTag(whole) + text + MemoryInfobase::MakeEndTag(whole) + "\7",
             chapter);
    Commit(tav);
  }

  // Returns the texts of the records that were found, with hits in braces.
  Strings Find(const std::string& query, const char* page = "[include:[hitrecords][fulltext][highlight]]") {
    // The binder must stay open until Read has finished, because the page handle comes from it.
    tagSRVBINDER* binder = OpenBinder(query, {page});
    EXPECT_EQ(result, 0) << error;
    Strings found = Read(pages[0]);
    // Removes the symbols of Read except the braces of hits. The same characters would also vanish
    // from the texts themselves, so the expected strings can't contain them. Tokens in the form
    // #code=value remain and make a comparison fail.
    for (std::string& text : found) std::erase_if(text, [](char c) { return std::strchr("()|\\!/", c); });
    Srv_DestroyBinder(binder);
    return found;
  }
  // Returns the names of one kind in the order in which Srv_Iterate reports them, beginning at
  // `start`.
  Strings List(uint32_t kind, const char* scope, const char* start) {
    Strings names;
    const SrvNameProc add = [](void* user, uint32_t, const char* name) -> int32_t {
      static_cast<Strings*>(user)->push_back(name);
      return 1;
    };
    Srv_Iterate(tav, kind, scope, "", start, 0, 1, add, &names, &version, error);
    return names;
  }
};

// Each test runs twice, and its expectations must hold with and without positions in the index.
INSTANTIATE_TEST_SUITE_P(WithAndWithoutPositions, WordRuleTest, testing::Bool());

TEST_P(WordRuleTest, BothApostrophesAreEquivalent) {
  // In Windows-1252, \x92 is the typographic apostrophe and \xAD the soft hyphen.
  Fill(WordRule::kTypographic, {"Lakeland\x92s law", "Lakeland's law", "co\xADoperate"});
  // The last spelling has a soft hyphen inside the word, which must make no difference to the
  // query.
  for (const std::string word : {"Lakeland's", "lakeland\x92s", "lake\xADland's"}) {
    SCOPED_TRACE(word);
    EXPECT_THAT(Find(word), ElementsAre("{Lakeland\x92s} law", "{Lakeland's} law"));
    EXPECT_THAT(Find("[orderedprox,0:" + word + " law]"),
                ElementsAre("{Lakeland\x92s law}", "{Lakeland's law}"));
    EXPECT_THAT(Find("[field,Whole:" + word + " law]"),
                ElementsAre("{Lakeland\x92s law}", "{Lakeland's law}"));
    EXPECT_EQ(Find("[headings,Chapter," + word + " law]").size(), 2u);
    EXPECT_EQ(Find("[or:[stem:" + word + "]]").size(), 2u);
    // Both spellings share one entry with a straight apostrophe. The list begins at the given
    // word, so "cooperate" and "lakeland", which sort before it, are missing.
    EXPECT_EQ(List(SRV_WORDS, "", word.c_str()), (Strings{"lakeland's", "law", "s"}));
  }
  // The part before a typographic apostrophe can be found alone, but the part before a straight
  // one can't under this rule.
  EXPECT_THAT(Find("lakeland"), ElementsAre("{Lakeland}\x92s law"));
  EXPECT_THAT(Find("lakeland\x92*"), ElementsAre("{Lakeland\x92s} law", "{Lakeland's} law"));
  EXPECT_THAT(Find("cooperate"), ElementsAre("{co\xADoperate}"));
  // A soft hyphen doesn't separate words, so the letters after it are no word of their own.
  EXPECT_THAT(Find("operate"), IsEmpty());
}

TEST_P(WordRuleTest, JoinedWordsAreFoundByTheirParts) {
  Fill(WordRule::kWithParts, {"old PDP-11-B from 12.05.1999", "Pharaoh's 2.5 ships", "B ships"});
  // The expected texts show which part of a joined word is highlighted. Hits that overlap merge:
  // "pdp", "pdp-11" and "11" together give the single hit {PDP-11}. The query "5" finds nothing,
  // since the decimal number 2.5 isn't divided into parts.
  const std::pair<const char*, Strings> kCases[] = {
      {"pdp", {"old {PDP}-11-B from 12.05.1999"}},
      {"pdp-11", {"old {PDP-11}-B from 12.05.1999"}},
      {"[and:pdp b]", {"old {PDP}-11-{B} from 12.05.1999"}},
      {"[or:pdp pdp-11 11]", {"old {PDP-11}-B from 12.05.1999"}},
      {"199?", {"old PDP-11-B from 12.05.{1999}"}},
      {"[orderedprox,0:old pdp from 1999]", {"{old PDP-11-B from 12.05.1999}"}},
      {"[windowprox,3:ships pharaoh]", {"{Pharaoh's} 2.5 {ships}"}},
      {"5", {}},
  };
  for (const auto& [query, found] : kCases) EXPECT_EQ(Find(query), found) << query;
  // The beginnings of PDP-11-B are listed as words, too: first "pdp", then "pdp-11", then the
  // whole. "ships" occurs in two records but is listed once.
  EXPECT_EQ(List(SRV_WORDS, "", "pdp"),
            (Strings{"pdp", "pdp-11", "pdp-11-b", "pharaoh", "pharaoh's", "s", "ships"}));
}

TEST_P(WordRuleTest, JoinedWordsFindSeparateWords) {
  // The literals are split after \x96 because a hexadecimal escape takes in all hexadecimal digits
  // that follow; the digits of 1918 would otherwise become part of it.
  Fill(WordRule::kWithParts, {"see Art. 12 Abs. 3 GG", "Art 3 and 12",
                              "from 1914\x96"
                              "1918 at 5 pm",
                              "UTF-8 text", "utf8, 2.5 or 2 5"});
  // The parts of a joined word must be adjacent and in order. Thus "art.12" finds "Art. 12", but
  // not "Art 3 and 12", and "2.5" doesn't find "2 5". The field query with [and:art.12] finds
  // nothing, although the words are in the field.
  const std::pair<const char*, Strings> kCases[] = {
      {"art.12", {"see {Art. 12} Abs. 3 GG"}},
      {"[orderedprox,0:see art.12 abs.3 gg]", {"{see Art. 12 Abs. 3 GG}"}},
      {"[orderedprox,0:[or,stem:art.12 x] abs.3]", {"see {Art. 12 Abs. 3} GG"}},
      {"[orderedprox,0:abs.3 art.12]", {}},
      {"[windowprox,5:gg art.12]", {"see {Art. 12} Abs. 3 {GG}"}},
      {"[field,Whole:[and:art.12]]", {}},
      {"[and:1914-1918 5pm]",
       {"from {1914\x96"
        "1918} at {5 pm}"}},
      {"UTF8", {"{UTF-8} text", "{utf8}, 2.5 or 2 5"}},
      {"[orderedprox,0:utf8 text]", {"{UTF-8 text}"}},
      {"[rank,9:[sum:utf-8 art.12]]", {"see {Art. 12} Abs. 3 GG", "{UTF-8} text", "{utf8}, 2.5 or 2 5"}},
      {"2.5", {"utf8, {2.5} or 2 5"}},
  };
  for (const auto& [query, found] : kCases) EXPECT_EQ(Find(query), found) << query;
}

TEST_P(WordRuleTest, FormsOfWordsCanBePhrases) {
  Fill(WordRule::kWithParts, {"one e-mail here", "one email here", "mail e"});
  // Combines the stem of one spelling with the phrase for the other. The record "mail e" contains
  // both parts in the wrong order and must not be found.
  const std::string email = "[or,stem:email [approxphrase:e-mail]]";
  EXPECT_THAT(Find(email), ElementsAre("one {e-mail} here", "one {email} here"));
  EXPECT_THAT(Find("[orderedprox,0:one " + email + " here]"),
              ElementsAre("{one e-mail here}", "{one email here}"));
}

TEST_P(WordRuleTest, PhrasesAreFoundInAllTheirWordings) {
  // Several records are near misses for the queries below: "Art.19 or 3" lacks the "Nr.", and "an
  // email or mail to all" has extra words inside the phrase.
  Fill(WordRule::kWithParts,
       {"an e-mail to all", "ask E. Smith if an email or mail to all came", "new UTF 8 text 3",
        "old UTF-8 text, older than all others",
        "1.4.2020\x96"
        "31.3.2021",
        "20\x96"
        "30cm, 20\x96"
        "30 cm",
        "Art. 19 Nr. 3", "Art.19 or 3", "gnome-shell 3", "PDP-10, PDP-11, PDP-12 or PDP 11"});
  const std::string email = "[or,stem:email [approxphrase:e-mail]]";
  // Phrases are nested in other operators here, and the hits show which words took part. For
  // instance, [or:art.19 x] before 3 leaves "Nr." outside the braces. No record contains both
  // "art.19" and "gnome", so the query that requires them together finds nothing.
  const std::pair<std::string, Strings> kCases[] = {
      {"[orderedprox,0:an " + email + " to all]", {"{an e-mail to all}"}},
      {"[orderedprox,0:new utf8 text3]", {"{new UTF 8 text 3}"}},
      {"[orderedprox,0:[orderedprox,0:new utf8] text]", {"{new UTF 8 text} 3"}},
      {"1.4.2020-31.3.2021",
       {"{1.4.2020\x96"
        "31.3.2021}"}},
      {"20-30cm",
       {"{20\x96"
        "30cm, 20\x96"
        "30 cm}"}},
      {"pdp-11", {"PDP-10, {PDP-11}, PDP-12 or {PDP 11}"}},
      {"[windowprox,5:nr.3 art.19]", {"{Art. 19 Nr. 3}"}},
      {"[orderedprox,9:[or:art.19 x] 3]", {"{Art. 19} Nr. {3}", "{Art.19} or {3}"}},
      {"[orderedprox,9:[and:art.19 nr.3] 3]", {"{Art. 19 Nr. 3}"}},
      {"[orderedprox,0:[and:art.19 gnome] nr.3]", {}},
      {"[orderedprox,9:[orderedprox,9:[or:utf8 [and:art.19 nr.3]] nr] 3]", {"{Art. 19 Nr. 3}"}},
  };
  for (const auto& [query, found] : kCases) EXPECT_EQ(Find(query), found) << query;
  // In large infobases, the texts of candidates are read only once.
  for (int i = 0; i < 10000; ++i) Append("", {});
  Commit(tav);
  // The added records are empty and can't match, so the same expectations must hold in the larger
  // infobase.
  for (const auto& [query, found] : kCases) EXPECT_EQ(Find(query), found) << query;
  // While the user is typing, each query reuses results of the one before.
  Srv_SetContentSession(session);
  // The binder is opened once and used for all pairs below, so that its queries can follow one
  // another.
  tagSRVBINDER* binder = OpenBinder("", {"[include:[hitrecords]]"});
  const TavQueryProc proc = [](void*, uint32_t, uintptr_t) -> int32_t { return 0; };
  // Each pair replaces a broad query with a narrower phrase that one record satisfies. "20-30cm
  // 20" is found where the range is followed by another 20, and "* smith" where some word precedes
  // the name.
  const std::pair<const char*, const char*> kTyped[] = {
      {"[and:20-30cm 20]", "[orderedprox,0:20-30cm 20]"},
      {"[rank,9:[sum:[or:* smith]]]", "[rank,9:[sum:[orderedprox,0:* smith]]]"},
  };
  for (const auto& [before, query] : kTyped) {
    EXPECT_EQ(Srv_BeginAsyncQuery(binder, before, proc, nullptr, &version, error), 0) << error;
    EXPECT_EQ(Srv_UpdateAsyncQuery(binder, query, &version, error), 0) << error;
    // The query is ended before the page is counted, so that the count belongs to the updated
    // query and not to the one before it.
    EXPECT_EQ(Srv_EndAsyncQuery(binder, 0, &version, error), 0) << error;
    EXPECT_EQ(Count(pages[0]).view, 1u) << query;
  }
  Srv_DestroyBinder(binder);
  // Whether the word for the asterisk is highlighted depends on the index.
  const char* const kPlainText = "[include:[hitrecords][fulltext]]";
  // The asterisk stands for a word between "art" and "nr", here 19. "Art.19 or 3" has no "nr" and
  // isn't found.
  EXPECT_THAT(Find("[orderedprox,0:art * nr]", kPlainText), ElementsAre("Art. 19 Nr. 3"));
  EXPECT_THAT(Find("gnome-*", kPlainText), ElementsAre("gnome-shell 3"));
  EXPECT_THAT(Find("*-shell", kPlainText), ElementsAre("gnome-shell 3"));
  // Sorting by relevance reverses the order in which the two records were added, so this also
  // shows that both spellings contribute to the ranking.
  EXPECT_THAT(Find("[rank,9:[sum:utf-8]]", "[sort:[relevance]][include:[hitrecords][fulltext]]"),
              ElementsAre("old UTF-8 text, older than all others", "new UTF 8 text 3"));
}

TEST_P(WordRuleTest, PhrasesCanContainManyJoinedWords) {
  std::string text, words;
  // The text has each number as a separate word, whereas the query joins it to "No". With two
  // wordings for each of 16 words, there would be 65,536 combinations if every one were tried
  // separately.
  for (int i = 1; i <= 16; ++i) {
    text += "No " + std::to_string(i) + ' ';
    words += "No" + std::to_string(i) + ' ';
  }
  Fill(WordRule::kWithParts, {text, "No 1 No 3 No 2"});
  // The second record has the numbers in the order 1, 3, 2 and must not match.
  EXPECT_EQ(Find("[orderedprox,0:" + words + ']').size(), 1u);
}

TEST_P(WordRuleTest, OlderInfobasesKeepTheirRule) {
  // Under this rule, the two apostrophes remain different, so each query finds one record. A soft
  // hyphen separates words, which is why "operate" is found here, unlike in
  // BothApostrophesAreEquivalent.
  Fill(WordRule::kOlder, {"Lakeland\x92s law", "Lakeland's law", "co\xADoperate"});
  EXPECT_THAT(Find("lakeland's"), ElementsAre("{Lakeland's} law"));
  EXPECT_THAT(Find("[orderedprox,0:lakeland\x92s law]"), ElementsAre("{Lakeland\x92s law}"));
  EXPECT_THAT(Find("[field,Whole:lakeland\x92s law]"), ElementsAre("{Lakeland\x92s law}"));
  EXPECT_EQ(Find("[headings,Chapter,lakeland\x92s law]").size(), 1u);
  EXPECT_THAT(Find("operate"), ElementsAre("co\xAD{operate}"));
}

}  // namespace
}  // namespace retrieval
