/*
 * Checks spelling, suggestions, word forms, synonyms and stored changes through the public
 * functions of Dictionary, and the lookup in a prepared lexicon file directly. Tests with the
 * fixture write tiny files into a folder of their own, so exact results can be spelled out and
 * files can be damaged or renamed. The other tests open the large folders made by the build and
 * compare tables of words, which helpers convert from UTF-8 to the code page of the dictionary
 * before they call Start and look up each word. Several tests run two dictionaries on the same
 * files, because a change made by one must reach the other.
 */
#include "language/dictionary/dictionary.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "language/dictionary/german_plurals.h"
#include "language/test_language_module.h"
#include "platform/code_page.h"
#include "platform/dynamic_library_loading.h"
#include "platform/path.h"
#include "platform/test_folder.h"

namespace language {
namespace {

using testing::ElementsAre;

// Returns the folder with the dictionary files that the build has created for a locale.
std::string GetPreparedFolder(const char* locale) {
  // Tests that use this folder share it. They must not add or remove associations there, because
  // these are saved in the same folder and would change the results of other tests. Users' words
  // are harmless, as their file is in the test's own folder.
  return platform::GetBuildPath("bin/") + locale;
}

// Each test has its own small dictionary files, which it can change.
class DictionaryTest : public platform::TestFolder {
 protected:
  // The expected results below depend on these lines. ZRMAIN.LEX begins with the number of its
  // words, so 5 must change if a word is added. In ZRSTEM.LEX, a tab separates the word, its root
  // and its forms; the root is empty if the word is a root itself, as in "run", nothing, "ran",
  // "runs". In ZRTHES.LEX, synonyms follow the word directly, and since only tabs separate them,
  // "family seat" is a single synonym.
  DictionaryTest() {
    Write("ZRMAIN.AFF", "SET UTF-8\n");
    Write("ZRMAIN.LEX", "5\nrun\nran\nhouse\nboat\nhouseboats\n");
    Write("ZRSTEM.LEX", "boat\t\tboats\nboats\tboat\nran\trun\nrun\t\tran\truns\n");
    Write("ZRTHES.LEX", "house\thome\tfamily seat\nrun\tjog\n");
  }
  // Replaces the whole file. The stream is a temporary object, so the file is closed when the
  // statement ends, and a dictionary that is started next reads the complete text. Zero bytes in
  // `text` are written too.
  void Write(const std::string& name, const std::string& text) {
    std::ofstream(folder_ + "/" + name) << text;
  }
  std::string Read(const std::string& name) const {
    // Gives an empty string both for an empty file and for one that doesn't exist, so a comparison
    // with "" can't tell these cases apart.
    return (std::ostringstream() << std::ifstream(folder_ + "/" + name).rdbuf()).str();
  }
  std::string GetUserWordsPath() const { return folder_ + "/user.txt"; }
};

// Writes the associations as one line in the order in which they were returned, with the type in
// hexadecimal only where it differs from the one before. A type can therefore appear twice: for
// "Ran", 6000 stands before the root and again after the plural. Since a space follows each text,
// "home family seat" may be two entries or three; the order and the types are what the tests
// compare.
std::string ListAssociations(Dictionary& dictionary, const std::string& word) {
  std::ostringstream list;
  uint32_t last = 0;
  for (const Association& association : dictionary.GetAssociations(word)) {
    if (association.type != last) list << std::hex << association.type << ":";
    last = association.type;
    list << association.text << " ";
  }
  return list.str();
}

// The made-up plural rule adds an "e", so that plurals can be told from the forms in ZRSTEM.LEX.
TEST_F(DictionaryTest, ReturnsRootFormsAndSynonyms) {
  Dictionary dictionary(folder_,
                        {.findPlurals = [](const std::string& word) { return std::vector{word + "e"}; }});
  // Before Start, the word itself is still returned, but nothing else, not even a plural from the
  // rule.
  EXPECT_EQ(ListAssociations(dictionary, "ran"), "f000:ran ");
  ASSERT_EQ(dictionary.Start(""), NL_OK);
  // The word keeps the capital letter of the caller, although it is found as "ran". The forms and
  // the synonym "jog" come from the root "run". Its form "ran" isn't listed again, because it is
  // the word itself.
  EXPECT_EQ(ListAssociations(dictionary, "Ran"), "f000:Ran 6000:run 9000:Rane 6000:runs 3000:jog ");
  EXPECT_EQ(ListAssociations(dictionary, "house"), "f000:house 9000:housee 3000:home family seat ");
  // "houseboats" has no root, because "houseboat" isn't in the list of words.
  EXPECT_EQ(ListAssociations(dictionary, "houseboats"), "f000:houseboats 9000:houseboatse ");
  // "a" isn't in the list of words, so the plural rule must not produce "ae".
  EXPECT_EQ(ListAssociations(dictionary, "a"), "f000:a ");
}

TEST_F(DictionaryTest, SharesChangesWithOtherDictionaries) {
  Dictionary mine(folder_), other(folder_);
  EXPECT_EQ(mine.AddAssociation("run", "sprint", 0x3000), NL_DICTIONARY_NOT_READY);
  ASSERT_EQ(mine.Start(""), NL_OK);
  ASSERT_EQ(other.Start(""), NL_OK);
  // The capital letter makes no difference: the change belongs to "run", as the lists below show.
  EXPECT_EQ(mine.AddAssociation("Run", "sprint", 0x3000), NL_OK);
  // The type 0x6001 is accepted, but the lists below show "runned" under 6000 together with the
  // other forms.
  EXPECT_EQ(other.AddAssociation("run", "runned", 0x6001), NL_OK);
  EXPECT_EQ(mine.RemoveAssociation("run", "JOG"), NL_OK);
  // The line before has already removed "jog", written in capitals, so there is nothing left to
  // remove.
  EXPECT_EQ(mine.RemoveAssociation("run", "jog"), NL_DICTIONARY_NO_ENTRY);
  // A line break in the text is refused, and nothing of "a\nb" may appear in the lists below.
  EXPECT_EQ(mine.AddAssociation("run", "a\nb", 0x3000), NL_DICTIONARY_REFUSED);
  for (Dictionary* dictionary : {&mine, &other}) {
    EXPECT_EQ(ListAssociations(*dictionary, "run"), "f000:run 6000:ran runs runned 3000:sprint ");
    // "ran" has no changes of its own. It shows those of "run" because they are looked up through
    // the root.
    EXPECT_EQ(ListAssociations(*dictionary, "ran"), "f000:ran 6000:run runs runned 3000:sprint ");
  }
  // Adding a prepared synonym that was removed cancels the removal. "jog" is therefore back in its
  // old place before "sprint", not after it.
  EXPECT_EQ(mine.AddAssociation("run", "jog", 0x3000), NL_OK);
  EXPECT_EQ(ListAssociations(other, "run"), "f000:run 6000:ran runs runned 3000:jog sprint ");
}

// While saving is postponed, a dictionary must see its own changes as well as those that others
// save in the meantime, and the others must not see the postponed ones. Saving must then add to
// the changes of the others, not replace them.
TEST_F(DictionaryTest, SavesPostponedChangesAtOnce) {
  Dictionary mine(folder_), other(folder_);
  for (Dictionary* dictionary : {&mine, &other}) ASSERT_EQ(dictionary->Start(""), NL_OK);
  mine.PostponeSaving();
  EXPECT_EQ(mine.AddAssociation("run", "sprint", 0x3000), NL_OK);
  // Takes back a change that hasn't been saved yet. "sprint" must not turn up after
  // SaveAssociations either.
  EXPECT_EQ(mine.RemoveAssociation("run", "sprint"), NL_OK);
  EXPECT_EQ(mine.AddAssociation("run", "hurry", 0x3000), NL_OK);
  EXPECT_EQ(other.AddAssociation("run", "race", 0x3000), NL_OK);
  // "race" comes before "hurry" although it was added later, because it is already saved and
  // "hurry" is still pending.
  EXPECT_EQ(ListAssociations(mine, "run"), "f000:run 6000:ran runs 3000:jog race hurry ");
  EXPECT_EQ(ListAssociations(other, "run"), "f000:run 6000:ran runs 3000:jog race ");
  EXPECT_EQ(mine.SaveAssociations(), NL_OK);
  EXPECT_EQ(ListAssociations(other, "run"), "f000:run 6000:ran runs 3000:jog race hurry ");
}

// The words are in a single-byte code page, in which \xE4 is the letter ä. Both dictionaries use
// the same file, and neither is restarted, so each must notice by itself that the other has
// changed it.
TEST_F(DictionaryTest, KnowsUserWords) {
  Dictionary mine(folder_), other(folder_);
  ASSERT_EQ(mine.Start(GetUserWordsPath()), NL_OK);
  ASSERT_EQ(other.Start(GetUserWordsPath()), NL_OK);
  EXPECT_FALSE(other.IsKnownWord("h\xE4usle"));
  EXPECT_EQ(mine.AddWord("h\xE4usle"), NL_OK);
  // "run" is known already, but it must still be stored as a user's word. Otherwise the first
  // removal below would find no entry.
  EXPECT_EQ(mine.AddWord("run"), NL_OK);
  EXPECT_TRUE(other.IsKnownWord("h\xE4usle"));
  // \xAD is a soft hyphen, which marks a place where a word may be divided. It must not make a
  // known word unknown.
  EXPECT_TRUE(other.IsKnownWord("h\xE4us\xADle"));
  EXPECT_THAT(other.Suggest("h\xE4uslee"), ElementsAre("h\xE4usle"));
  EXPECT_EQ(other.RemoveWord("h\xE4usle"), NL_OK);
  EXPECT_EQ(other.RemoveWord("run"), NL_OK);
  EXPECT_EQ(other.RemoveWord("run"), NL_DICTIONARY_NO_ENTRY);
  EXPECT_FALSE(mine.IsKnownWord("h\xE4usle"));
  EXPECT_TRUE(mine.IsKnownWord("run"));  // no longer one of the user's words, but still in the speller's own
                                         // list
}

// Only the name is added, and its possessive must then be known as well. The ending depends on the
// language: with an apostrophe in English, without one in German. \x92 is the curved apostrophe,
// which must count the same as the straight one.
TEST_F(DictionaryTest, KnowsPossessivesAndApostrophesOfUserWords) {
  for (const auto& [locale, possessive] : {std::pair{"ENU", "Maierhofer's"},
                                           {"ENU", "Maierhofer\x92s"},
                                           {"ENG", "Maierhofer's"},
                                           {"DEU", "Maierhofers"}}) {
    // The four rounds share one folder. Without this, the name from the round before would still
    // be in the file, and the possessive would be known before the name is added.
    Write("user.txt", "");
    Dictionary dictionary(GetPreparedFolder(locale));
    ASSERT_EQ(dictionary.Start(GetUserWordsPath()), NL_OK);
    EXPECT_FALSE(dictionary.IsKnownWord(possessive)) << locale;
    EXPECT_EQ(dictionary.AddWord("Maierhofer"), NL_OK);
    EXPECT_TRUE(dictionary.IsKnownWord("Maierhofer") && dictionary.IsKnownWord(possessive)) << locale;
    // Added with the curved apostrophe, the name must be found with either kind.
    EXPECT_EQ(dictionary.AddWord("O\x92Maier"), NL_OK);
    EXPECT_TRUE(dictionary.IsKnownWord("O\x92Maier") && dictionary.IsKnownWord("O'Maier")) << locale;
  }
}

// A user can select any existing list of words as the file for their own words. The existing lines of this
// list must not change.
TEST_F(DictionaryTest, KeepsOtherLinesOfUserFile) {
  // Combines what a list by another program or by hand may contain: a header, a line that ends
  // with \r\n, an empty line, an entry of two words, and a last line without a line break.
  constexpr char kList[] = "OOoUserDict1\nlang: <none>\ntype: positive\n---\nzebra\r\n\nNew York\napple";
  Write("user.txt", kList);
  // Sets exactly the mode 0600, which a new file wouldn't normally get. The check at the end can
  // thus tell whether the mode survives when the file is written.
  std::filesystem::permissions(GetUserWordsPath(),
                               std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
  Dictionary dictionary(folder_);
  ASSERT_EQ(dictionary.Start(GetUserWordsPath()), NL_OK);
  EXPECT_TRUE(dictionary.IsKnownWord("zebra"));
  EXPECT_EQ(dictionary.AddWord("mule"), NL_OK);
  // "zebra" is in the list already, though followed by \r. Adding it succeeds but must not write a
  // second line.
  EXPECT_EQ(dictionary.AddWord("zebra"), NL_OK);
  // "apple" had no line break after it, so one has to be added first; otherwise the last line
  // would become "applemule".
  EXPECT_EQ(Read("user.txt"), std::string(kList) + "\nmule\n");
  EXPECT_EQ(dictionary.RemoveWord("mule"), NL_OK);
  EXPECT_EQ(dictionary.RemoveWord("horse"), NL_DICTIONARY_NO_ENTRY);
  // Removing "mule" takes away only its own line. The line break added after "apple" remains.
  EXPECT_EQ(Read("user.txt"), std::string(kList) + "\n");
  struct stat status;
  EXPECT_EQ(stat(GetUserWordsPath().c_str(), &status), 0);
  // The mask leaves out the bits for the kind of file, so that only the permissions are compared.
  EXPECT_EQ(status.st_mode & 0777, 0600u);
}

TEST_F(DictionaryTest, RejectsFilesThatAreNotWordLists) {
  std::filesystem::create_directory(folder_ + "/folder");
  // The length is necessary: without it, the string would end at the first zero byte, after "TAV".
  Write("infobase", std::string("TAV\0\x01\0", 6));
  Write("letter", "Dear Sir,\nthank you very much for your letter of the 3rd.\nWe shall answer it soon.\n");
  Write("book", std::string(100, 'x'));
  Dictionary dictionary(folder_);
  // user.txt doesn't exist yet, which is no error. The first added word creates it.
  ASSERT_EQ(dictionary.Start(GetUserWordsPath()), NL_OK);
  for (const char* other : {"folder", "infobase", "letter", "book"})
    EXPECT_EQ(dictionary.Start(folder_ + "/" + other), NL_DICTIONARY_REFUSED) << other;
  // The four failed starts must have left user.txt in use, so the word goes there and not into one
  // of the refused files.
  EXPECT_EQ(dictionary.AddWord("x"), NL_OK);
  EXPECT_EQ(Read("user.txt"), "x\n");
}

TEST_F(DictionaryTest, RequiresItsFiles) {
  Dictionary missing(folder_ + "/none"), dictionary(folder_);
  EXPECT_EQ(missing.Start(""), NL_DICTIONARY_NOT_READY);
  ASSERT_EQ(dictionary.Start(""), NL_OK);
  EXPECT_EQ(dictionary.AddWord("x"), NL_DICTIONARY_NOT_READY);  // there is no file for the user's words
  // Here even the folder of the user's file is missing, so that the file could not be created
  // later. This fails, unlike a missing file in an existing folder.
  EXPECT_EQ(dictionary.Start(folder_ + "/none/user.txt"), NL_DICTIONARY_NOT_READY);
  dictionary.Stop();  // a single call is enough, because the second start failed
  EXPECT_FALSE(dictionary.IsReady());
  EXPECT_FALSE(dictionary.IsKnownWord("run"));

  // The file must also be found under a name in lowercase, even where the file system
  // distinguishes case. When it is removed below, Start fails, because this file is required.
  std::filesystem::rename(folder_ + "/ZRMAIN.AFF", folder_ + "/zrmain.aff");
  EXPECT_EQ(dictionary.Start(""), NL_OK);
  dictionary.Stop();
  std::filesystem::remove(folder_ + "/zrmain.aff");
  EXPECT_EQ(dictionary.Start(""), NL_DICTIONARY_NOT_READY);
}

// Compares the lookup with a plain reading of the same file, line by line. The word is the part
// before the first tab.
TEST(Lexicon, FindsAllWordsAndNoOthers) {
  const std::string path = GetPreparedFolder("DEU") + "/ZRSTEM.LEX";
  WordFormAndSynonymFile lexicon;
  ASSERT_TRUE(lexicon.Open(path));
  std::ifstream file(path);
  size_t number = 0;
  for (std::string line; std::getline(file, line);) {
    if (number++ % 7 != 0) continue;
    const std::string word = line.substr(0, line.find('\t'));
    ASSERT_FALSE(lexicon.Find(word).empty()) << line;
    // With \x01 at the end, the key sorts directly after the word itself and before longer words
    // that begin with it. A search that accepts a neighbor or a mere beginning would fail here.
    ASSERT_TRUE(lexicon.Find(word + "\x01").empty()) << line;
  }
  // These two keys lie at the ends of the byte order, before and after ordinary words, where a
  // search could leave the file.
  EXPECT_TRUE(lexicon.Find("").empty());
  EXPECT_TRUE(lexicon.Find("\xFF\xFF").empty());
}

// Returns pairs of a word and the expected result for it.
std::vector<std::pair<std::string, std::string>> Pairs(const char* text) {
  std::vector<std::pair<std::string, std::string>> pairs;
  // The tables in this source are UTF-8, but the dictionary expects its code page. The results are
  // converted back only for messages.
  std::istringstream words(platform::FromUtf8(text));
  // Words are paired by position, so a word left out of a table shifts all pairs after it. A last
  // word without a partner is dropped.
  for (std::string word, expected; words >> word >> expected;) pairs.emplace_back(word, expected);
  return pairs;
}

// Checks both directions: the word must lead to the root, and the root must list the word among
// its associations.
void ExpectRoots(const char* locale, const char* text) {
  Dictionary dictionary(GetPreparedFolder(locale));
  // If this fails, only this helper returns. The test that called it goes on.
  ASSERT_EQ(dictionary.Start(""), NL_OK);
  for (const auto& [word, root] : Pairs(text)) {
    const std::vector<Association> list = dictionary.GetAssociations(word);
    // The word itself is at index 0 and its root, if any, at index 1. If the word is a root, its
    // first form may be there instead, so the tables should contain only words that have another
    // root.
    const bool hasRoot = list.size() > 1 && list[1].type == NL_ASSOCIATION_INFLECTION;
    EXPECT_EQ(platform::ToUtf8(hasRoot ? list[1].text : ""), platform::ToUtf8(root))
        << platform::ToUtf8(word);
    const std::vector<Association> ofRoot = dictionary.GetAssociations(root);
    EXPECT_TRUE(std::any_of(
        ofRoot.begin(), ofRoot.end(),
        [&](const Association& form) { return MakeLexiconKey(form.text) == MakeLexiconKey(word); }))
        << platform::ToUtf8(root) << " lacks " << platform::ToUtf8(word);
  }
}

TEST(Dictionary, FindsEnglishRoots) {
  ExpectRoots("ENU", R"(
      was be were be been be has have had have having have does do did do done do says say said say went go gone go
      goes go got get makes make made make taken take took take came come saw see seen see knew know known know
      thought think gave give given give found find told tell asked ask worked work seemed seem felt feel tried try
      tries try left leave called call kept keep held hold brought bring began begin begun begin shown show heard
      hear played play running run ran run runs run moved move lived live believed believe wrote write written write
      writing write provided provide sat sit stood stand lost lose paid pay met meet including include continued
      continue changed change led lead understood understand stopped stop created create spoken speak spent spend
      grew grow opened open won win taught teach offered offer remembered remember considered consider bought buy
      died die dying die sent send built build fell fall reached reach killed kill passed pass sold sell decided
      decide returned return explained explain hoped hope hoping hope hopping hop hopped hop developed develop
      carried carry broke break received receive agreed agree supported support caught catch drew draw chosen choose
      men man women woman children child feet foot teeth tooth mice mouse lives life wives wife knives knife
      shelves shelf halves half days day years year cities city countries country studies study studied study
      studying study companies company parties party laws law courts court judges judge judged judge agencies agency
      boxes box churches church heroes hero analyses analysis crises crisis criteria criterion indices index
      larger large largest large better good best good worse bad worst bad bigger big biggest big happier happy
      easier easy older old earlier early planning plan referring refer visited visit panicked panic lying lie
      tying tie used use using use applied apply applies apply binding bind bound bind filed file filing file
      hearings hearing paid pay leases lease leased lease taxes tax taxed tax duties duty liabilities liability
      amended amend amending amend violated violate enacted enact required require requires require permitted permit
      prohibited prohibit determined determine submitted submit houses house buildings building words word)");
  Dictionary dictionary(GetPreparedFolder("ENU"));
  dictionary.Start("");
  // These words look like forms of others but aren't. Only the first three letters are compared:
  // for "bus", "buses" passes, while "be" or "bu" would fail.
  for (const char* word : {"news", "species", "evening", "under", "number", "his", "this", "bus", "always"}) {
    for (const Association& association : dictionary.GetAssociations(word)) {
      if (association.type != NL_ASSOCIATION_INFLECTION) continue;
      EXPECT_TRUE(association.text.starts_with(std::string(word).substr(0, 3)))
          << word << " " << association.text;
    }
  }
}

TEST(Dictionary, FindsGermanRoots) {
  // "häuser" is in lowercase on purpose: it must still lead to the noun "Haus" with its capital
  // letter.
  ExpectRoots("DEU", R"(
      häuser Haus Häusern Haus Kinder Kind Männer Mann Städte Stadt Bücher Buch Mäuse Maus Ämter Amt Gesetze Gesetz
      Gesetzes Gesetz Verträge Vertrag Verträgen Vertrag Ansprüche Anspruch Urteile Urteil Wohnungen Wohnung
      Lehrerinnen Lehrerin Frauen Frau Jahre Jahr ging gehen gegangen gehen lief laufen läuft laufen gab geben
      gegeben geben ist sein war sein hatte haben wurde werden gesagt sagen gefragt fragen angekommen ankommen
      abgeschlossene abschließen entschieden entscheiden vergangen vergehen kündigte kündigen gute gut besser gut
      größte groß älter alt Bundesländer Bundesland Rechtsanwälte Rechtsanwalt Vorschriften Vorschrift)");
}

// Each line of `text` contains a word, some of its forms, and after "not" some words that aren't its forms.
void ExpectForms(const char* locale, DictionaryRules rules, const char* text) {
  Dictionary dictionary(GetPreparedFolder(locale), std::move(rules));
  ASSERT_EQ(dictionary.Start(""), NL_OK);
  std::istringstream lines(platform::FromUtf8(text));
  for (std::string line; std::getline(lines, line);) {
    std::istringstream words(line);
    std::string word;
    words >> word;
    std::set<std::string> forms;
    // Takes everything from the type of inflections upward, which includes plurals and the word
    // itself. Synonyms have a lower type and are left out, so a synonym can't pass as a form.
    for (const Association& association : dictionary.GetAssociations(word))
      if (association.type >= NL_ASSOCIATION_INFLECTION) forms.insert(MakeLexiconKey(association.text));
    bool isForm = true;
    for (std::string other; words >> other;) {
      // Applies to the rest of the line; the next line starts with forms again. For this reason,
      // "not" can't be tested as a form itself.
      if (other == "not")
        isForm = false;
      else
        EXPECT_EQ(forms.contains(MakeLexiconKey(other)), isForm)
            << platform::ToUtf8(word) << " " << platform::ToUtf8(other);
    }
  }
}

TEST(Dictionary, FindsBritishAndAmericanSpellings) {
  // Only the first word of a line is looked up. Where both directions matter, as with "email" and
  // "e-mails", each has its own line.
  for (const char* locale : {"ENU", "ENG"})
    ExpectForms(locale, {}, R"(neighbor neighbour neighbours neighboring neighbouring
                               labours labor labors
                               saviour savior saviors
                               traveled travelled travelling
                               centre center centers
                               programme program programs
                               baptise baptize baptized
                               judgment judgement judgements
                               email e-mail e-mails
                               e-mails email emails
                               tyre tire tires not tired
                               cheque not checked checking
                               bing not is was
                               is not was
                               http not https
                               root not routing
                               miles mile not mil
                               canvass canvassed not canvas
                               sack not sac
                               mole not mol
                               number not numb)");
  // Checked for the American dictionary only.
  ExpectForms("ENU", {}, "axes axis");
}

TEST(Dictionary, FindsGermanForms) {
  const TestLanguageModule german("tavdeu4");
  const std::string table = german.FindTable("SORT_TABLE");
  const Collation collation({reinterpret_cast<const uint8_t*>(table.data()), table.size()});
  // Some words belong to two families that must stay apart. "Studien" leads to "Studie" and
  // "Studium", but "Studie" must not lead to "Studium". Likewise "weiß" is a form of both "weiße"
  // and "wissen", which must not list each other. The rule refers to `collation`, which lives
  // until the test ends and so outlasts the dictionary in ExpectForms.
  ExpectForms("DEU",
              {.findPlurals = [&](const std::string& word) { return GuessGermanPlurals(word, collation); }},
              R"(Firma Firmen
                 Konten Konto
                 Kriterium Kriterien
                 Studien Studie Studium
                 Studie Studien not Studium
                 Typen Typ Typus
                 Fakten Fakt Faktum
                 Bakterien Bakterie Bakterium
                 einreichen einzureichen eingereicht
                 einzureichen einreichen
                 anfechten anzufechten angefochten
                 hinzufügen hinzugefügt
                 entgleiten entglitt entglitten
                 anschreien anschrie angeschrien
                 vorlegen not vorgelegen
                 erschienen erscheinen
                 vorlegen vorgelegt not Vorlagen vorliegen
                 flach flache not Fläche
                 gerecht gerechte not Recht
                 weiße weiß not wissen
                 wissen weiß gewusst not weiße
                 Email E-Mail E-Mails Emails
                 E-Mails E-Mail Email
                 Rat Räte
                 Anhang Anhänge
                 Menu Menü Menüs
                 Haus Häuser Hauses)");
}

void ExpectSuggestions(const char* locale, const std::set<std::string>& common, const char* text) {
  Dictionary dictionary(
      GetPreparedFolder(locale),
      {.findPlurals = {}, .isCommon = [&](const std::string& word) { return common.contains(word); }});
  ASSERT_EQ(dictionary.Start(""), NL_OK);
  for (const auto& [word, intended] : Pairs(text)) {
    const std::vector<std::string> suggestions = dictionary.Suggest(word);
    // Only the first suggestion counts. If there is none, for example because the word is known,
    // the result is compared as an empty string.
    EXPECT_EQ(suggestions.empty() ? "" : suggestions[0], intended) << word;
  }
}

TEST(Dictionary, SuggestsIntendedWord) {
  // The common words include rivals of the intended ones. "dress" is only one letter away from
  // "adress", yet "address" must come first, and "which" must win over "with" for "wich". A
  // capital letter at the beginning must be kept, as in "Teh" and "The".
  ExpectSuggestions("ENU", {"which", "dress", "with", "the", "he"}, R"(
      teh the recieve receive seperate separate definately definitely occured occurred becuase because freind friend
      tommorow tomorrow goverment government wich which adress address accomodate accommodate enviroment environment
      judgement judgment neccessary necessary posession possession thier their untill until wierd weird Teh The
      Hte The Wich Which Colour Color)");
  // Here too, common words compete: "sei" and "in" are each one letter away from "Dei" and "Ien",
  // but the swapped letters must be recognized. The second line has old spellings with ß and
  // umlauts written with "e".
  ExpectSuggestions("DEU", {"die", "sei", "und", "ein", "in", "gericht", "da", "das", "hat"}, R"(
      Dei Die Udn Und Ien Ein Geicht Gericht Daß Dass Haß Hass Gewiß Gewiss fuer für Muell Müll)");

  Dictionary english(GetPreparedFolder("ENU"),
                     {.findPlurals = {}, .isCommon = [](const std::string& word) { return word == "a"; }});
  english.Start("");
  // The word must be divided in two. If there is no suggestion, `at` throws, which fails the test
  // instead of reading past the end.
  EXPECT_EQ(english.Suggest("alot").at(0), "a lot");
}

TEST(Dictionary, KnowsAbbreviationsWithoutPeriod) {
  Dictionary german(GetPreparedFolder("DEU"));
  ASSERT_EQ(german.Start(""), NL_OK);
  for (const char* word : {"Abs", "Nr", "bzw", "usw"}) EXPECT_TRUE(german.IsKnownWord(word)) << word;
  // The abbreviation must match as a whole; one more letter after "Abs" makes it unknown.
  EXPECT_FALSE(german.IsKnownWord("Absz"));
  Dictionary english(GetPreparedFolder("ENU"));
  ASSERT_EQ(english.Start(""), NL_OK);
  EXPECT_TRUE(english.IsKnownWord("etc"));
  EXPECT_THAT(english.Suggest("etc"), ElementsAre());
}

TEST_F(DictionaryTest, OmitsSuggestionsWithUnsupportedLetters) {
  // The file is UTF-8, as ZRMAIN.AFF says. The first word contains ř, which has no place in the
  // dictionary's code page, so it can't be returned correctly and must be left out, though it is
  // very close to the word looked up.
  Write("ZRMAIN.LEX", "2\nDvo\xC5\x99\xC3\xA1kov\xC3\xA1\nDvorabek\n");
  Dictionary dictionary(folder_);
  ASSERT_EQ(dictionary.Start(""), NL_OK);
  EXPECT_THAT(dictionary.Suggest("Dvor\xE1kov\xE1"), ElementsAre());
  // Shows that the list was loaded and that words with supported letters are still suggested.
  EXPECT_THAT(dictionary.Suggest("Dvorabe"), ElementsAre("Dvorabek"));
}

}  // namespace
}  // namespace language
