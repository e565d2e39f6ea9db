// A publisher creates each edition from its sources again, and readers keep their notes.
#include "engine/reconcile/record_ids_from_previous_edition.h"

#include <random>

#include "common/test_message_matching.h"
#include "engine/reconcile/record_text_rewriter.h"
#include "engine/reconcile/test_shadow.h"
#include "language/enu/strings.h"

namespace engine {
namespace {

using common::HasMessage;
using testing::ElementsAre;

// Tests run a publisher's cycle: `master` is the current edition, `PublishNext` replaces it with
// one that continues it, and `shadow`, if open, holds a reader's notes on it. A test then compares
// IDs, or reconciles the shadow and compares the texts that it shows.
class ContinueEditionTest : public ShadowTest {
 protected:
  // The order of the fields matters, because tests fill them by position: `{"text"}` is a
  // paragraph, `{"text", true}` a heading.
  struct Source {
    std::string text;
    bool isHeading = false;
    uint32_t id = 0;  // ID specified by the source; 0 if there is none
  };

  void SetUp() override {
    ShadowTest::SetUp();
    GetServiceRegistry().editions = &GetEditionService();
    // `WriteAll` uses this ID for the headings of later editions as well. `PublishNext` adds the
    // level there again but ignores the returned ID, so both IDs must be equal.
    chapter = AddLevel(master, "Chapter");
  }
  // Writes the sources in their order, each after the record that was written before it. The first
  // one follows the null ID.
  void WriteAll(tagSRVTAV* tav, const std::vector<Source>& sources) {
    STAVID last{};
    for (const Source& source : sources) {
      const STAVID level = source.isHeading ? chapter : STAVID{};
      last = source.id ? WriteWithId({source.id}, tav, last, source.text, level)
                       : Write(tav, last, source.text, level);
      // A failed assertion leaves only this function. The caller continues with an incomplete
      // infobase unless it checks for fatal failures.
      ASSERT_EQ(result, 0) << error;
    }
  }
  // Creates the next edition, and replaces the previous one with it.
  void PublishNext(const std::vector<Source>& sources) {
    const auto options = CreateOptions(TAVCREATE_DEFINITIONS | TAVCREATE_CONTINUE, 2);
    tagSRVTAV* next = Create("Next.tav", &options, master);
    ASSERT_EQ(result, 0) << error;
    AddLevel(next, "Chapter");
    WriteAll(next, sources);
    // The previous edition must still be open here, because its records are matched during this
    // save. `NoteMessage` stores the resulting message in the fixture.
    ASSERT_EQ(Srv_Commit(next, NoteMessage, this, &version, error), 0) << error;
    EXPECT_EQ(Confirm(next), "");
    // Everything is closed before the rename, because the new file takes the place of the file
    // that `master` has open. A shadow that was open is opened again afterwards, but is not
    // reconciled; a null `shadow` stays null.
    if (shadow) Srv_CloseInfobase(shadow);
    Srv_CloseInfobase(next);
    Srv_CloseInfobase(master);
    std::filesystem::rename("Next.tav", "Law.tav");
    master = Open("Law.tav", 2);
    ASSERT_EQ(result, 0) << error;
    if (shadow) OpenShadow();
  }
  // Values up to 100 are progress, and greater ones announce a message. Returning 1 lets the save
  // continue; 0 would cancel it. A later message overwrites an earlier one.
  static int NoteMessage(void* user, uint32_t percent, const char* text) {
    auto& test = *static_cast<ContinueEditionTest*>(user);
    if (percent <= 100) return 1;
    test.message = text;
    // UINT32_MAX marks a plain message; any other value above 100 marks a warning.
    test.isWarning = percent != UINT32_MAX;
    return 1;
  }
  // Returns the first record whose stored text begins with `text`, so the prefix must be unique.
  // It reads the working transaction and therefore also finds records that are not saved yet. If
  // there is no match, the test fails but continues with a null ID.
  STAVID Find(tagSRVTAV* tav, const std::string& text) {
    for (const auto& record :
         storage::AllItems<storage::CBRecord>(tav->infobase->GetWorkingTransaction(), 1)) {
      const std::vector<uint8_t> stored = LoadText(*tav->infobase, record);
      if (std::string(stored.begin(), stored.end()).starts_with(text)) return record.id;
    }
    ADD_FAILURE() << text;
    return {};
  }

  STAVID chapter{};
  std::string message;
  bool isWarning = false;
};

TEST_F(ContinueEditionTest, NotesFollowTheirParagraphs) {
  WriteAll(master, {{"Trees", true},
                    {"Oaks grow old."},
                    {"Ash is hard and tough wood."},
                    {"Birds", true},
                    {"Owls see by night."}});
  PublishEdition();
  // One note changes a paragraph of the master, and the other is a record of the reader's own. The
  // next edition changes the first paragraph and moves the second one.
  Rewrite(shadow, Find(shadow, "Ash"), "Ash is hard and tough wood. (mine)");
  Write(shadow, Find(shadow, "Owls"), "My own owl.");
  Commit(shadow);

  PublishNext({{"Birds", true},
               {"Owls see by night."},
               {"Trees", true},
               {"Elms are new."},
               {"Oaks grow old."},
               {"Ash is hard and heavy wood."}});
  // Only "Elms are new." has no predecessor. The paragraph about ash still continues, because five
  // of its six words are unchanged, and half would be enough.
  EXPECT_THAT(message, testing::AllOf(HasMessage(msg::kRecordsContinue), testing::StartsWith("5 of 6 ")));
  ASSERT_TRUE(shadow->infobase->IsReconcileNeeded());
  Reconcile(0, 0);
  ASSERT_EQ(result, 0) << error;
  Commit(shadow);
  EXPECT_THAT(GetTexts(shadow),
              ElementsAre("Birds", "Owls see by night.", "My own owl.", "Trees", "Elms are new.",
                          "Oaks grow old.", "Ash is hard and tough wood. (mine)"));

  // The reader skips an edition, and the source of the next one specifies the ID of a record.
  PublishNext({{"Birds", true}, {"Trees", true}, {"Elms are new."}, {"Ash is hard and heavy wood."}});
  // The shadow is not reconciled with this edition, so the next reconciliation has to cover two
  // editions at once.
  const uint32_t elms = Find(master, "Elms").serial;
  // Only the specified ID can connect the two texts about elms: they share two words, which is
  // less than half of the five words in the longer one.
  PublishNext({{"Birds", true},
               {"Trees", true},
               {"Elms are old by now.", false, elms},
               {"Ash is hard and heavy wood."},
               {"Firs."}});
  // New records must be numbered above an ID that the source specifies, or the two could collide.
  EXPECT_GT(Find(master, "Firs").serial, elms);
  Reconcile(0, 0);
  Commit(shadow);
  // The paragraph about owls is gone, but the reader's record after it must survive. It moves up
  // to the nearest remaining record, "Birds".
  EXPECT_THAT(GetTexts(shadow), ElementsAre("Birds", "My own owl.", "Trees", "Elms are old by now.",
                                            "Ash is hard and tough wood. (mine)", "Firs."));
  EXPECT_EQ(Confirm(shadow), "");
}

// Almost all records must be recognized in a book in which every text has changed a little.
TEST_F(ContinueEditionTest, RecognizesBookWithChangesEverywhere) {
  // This is more than twice `kMaxCompared`, the number of records that are compared at a time.
  constexpr int kItems = 450;
  // The fixed seed creates the same book in each run.
  std::mt19937 random(3);
  std::vector<std::string> items;
  for (int i = 0; i < kItems; ++i) {
    // Each group of 30 items is a heading with 3 random words, followed by 29 paragraphs with 12
    // random words each.
    std::string& item = items.emplace_back(i % 30 ? "the Minister" : "Chapter");
    for (int words = i % 30 ? 12 : 3; words; --words) item += " w" + std::to_string(random() % 900);
  }
  // A negative `first` puts that many new items before the book and so changes the number of each
  // old item. With -300, item 0 gets the number 0 + 300 + 1 = 301.
  const auto write = [&](int first, const std::string& minister, bool hasCapitals) {
    std::vector<Source> book;
    for (int i = first; i < kItems; ++i) {
      // The check for `i >= 0` is needed because -30 % 30 is also 0, and new items must not become
      // headings.
      const bool isHeading = i >= 0 && i % 30 == 0;
      std::string text = i < 0 ? "new item " + std::to_string(i) : items[i];
      if (const size_t at = text.find("Minister"); at != std::string::npos) text.replace(at, 8, minister);
      if (isHeading && hasCapitals) std::ranges::transform(text, text.begin(), ::toupper);
      book.push_back({std::to_string(i - first + 1) + ". " + text, isHeading});
    }
    return book;
  };
  // Each edition is compared with the one before it: the first shifts all numbers by one, the
  // second changes every old paragraph and heading, and the third reverts this and adds 299 more
  // items at the start.
  const struct {
    int first;
    const char* minister;
    bool hasCapitals;
  } editions[] = {{-1, "Minister", false}, {-1, "Secretary of State", true}, {-300, "Minister", false}};
  WriteAll(master, write(0, "Minister", false));
  Commit(master);
  for (const auto& [first, minister, hasCapitals] : editions) {
    // The items are numbered from 1 without gaps, so the number of texts is also the number of the
    // last item. Its ID must stay the same although its number changes.
    const STAVID last = Find(master, std::to_string(GetTexts(master).size()) + ".");
    PublishNext(write(first, minister, hasCapitals));
    int continued = 0, all = 0;
    ASSERT_EQ(sscanf(message.c_str(), "%d of %d records continue", &continued, &all), 2) << message;
    // At most 3 of the 450 original items may lose their IDs.
    EXPECT_GE(continued, kItems - 3) << minister;
    EXPECT_EQ(Find(master, std::to_string(GetTexts(master).size()) + "."), last);
  }
  PublishNext({{"Something else"}});
  EXPECT_TRUE(isWarning) << message;
  EXPECT_THAT(message, HasMessage(msg::kFewRecordsContinue));
}

TEST_F(ContinueEditionTest, RecognizesPicturesWithoutText) {
  // Returns the stored form of a text that consists of a picture only. `Find` compares raw bytes,
  // so it can search for this form, too.
  const auto show = [](uint32_t picture) {
    const STAVID id{picture};
    RecordTextRewriter copy;
    copy.Write(TXR_PICTURE, reinterpret_cast<uintptr_t>(&id));
    const std::vector<uint8_t> text = copy.FinishText();
    return std::string(text.begin(), text.end());
  };
  WriteAll(master, {{show(1)}, {show(2)}, {show(3)}});
  Commit(master);
  const std::vector<STAVID> before = {Find(master, show(1)), Find(master, show(2)), Find(master, show(3))};
  // The new picture at the start shifts the others, so their IDs cannot be kept by counting
  // positions.
  PublishNext({{show(9)}, {show(1)}, {show(2)}, {show(3)}});
  for (uint32_t i = 0; i < 3; ++i) EXPECT_EQ(Find(master, show(i + 1)), before[i]);
  // Even if all pictures have new IDs, the records are recognized by their neighbors.
  PublishNext({{show(19)}, {show(11)}, {show(12)}, {show(13)}});
  for (uint32_t i = 0; i < 3; ++i) EXPECT_EQ(Find(master, show(i + 11)), before[i]);
}

// IDs and positions must be the same if saves are canceled, or if the master is saved in the meantime.
TEST_F(ContinueEditionTest, ToleratesCanceledSavesAndLateChangesOfMaster) {
  WriteAll(master, {{"Trees", true}, {"Oaks grow old."}, {"Owls see by night."}});
  Commit(master);
  const auto options = CreateOptions(TAVCREATE_DEFINITIONS | TAVCREATE_CONTINUE, 2);
  tagSRVTAV* next = Create("Next.tav", &options, master);
  ASSERT_EQ(result, 0) << error;
  AddLevel(next, "Chapter");
  WriteAll(next, {{"Owls see by night."}, {"Trees", true}, {"Elms are new."}, {"Firs are late."}});
  Rewrite(next, Find(next, "Elms"), "Elms are here.");

  // This record is added after `next` was created, but `next` must continue it as well. Matching
  // must therefore use the state of the master at the time of the save.
  const STAVID late = Write(master, {}, "Firs are late.");
  Commit(master);
  int32_t saved = 1;
  // Each attempt allows one more callback than the last: with `calls` = 0 the first callback
  // cancels the save, with 1 the second one. The loop thus cancels at every callback in turn,
  // until a save is completed.
  for (int calls = 0; saved != 0; ++calls) {
    int left = calls;
    saved = Srv_Commit(
        next, [](void* left, uint32_t, const char*) { return int{--*static_cast<int*>(left) >= 0}; }, &left,
        &version, error);
    // Ends the loop if the save fails for a reason other than the cancellation.
    ASSERT_LT(calls, 1000) << error;
  }
  EXPECT_EQ(Confirm(next), "");
  EXPECT_THAT(GetTexts(next), ElementsAre("Owls see by night.", "Trees", "Elms are here.", "Firs are late."));
  for (const char* text : {"Owls", "Trees", "Firs"}) EXPECT_EQ(Find(next, text), Find(master, text));
  // The ID of a new record must not be one that the master has assigned since `next` was created.
  EXPECT_GT(Find(next, "Elms").serial, late.serial);
  EXPECT_GT(next->infobase->GetVersion(), master->infobase->GetVersion());
}

// Text windows use the version of a record to detect that somebody else has changed it.
TEST_F(ContinueEditionTest, FirstChangeOfRecordChangesItsVersion) {
  WriteAll(master, {{"Oaks grow old."}});
  Commit(master);
  Rewrite(master, Find(master, "Oaks"), "Oaks grow very old.");
  Commit(master);
  // The rule must hold for a plain new infobase as well as for one that continues its template.
  for (const uint32_t flags : {0u, uint32_t{TAVCREATE_CONTINUE}}) {
    SCOPED_TRACE(flags);
    const auto options = CreateOptions(TAVCREATE_DEFINITIONS | flags);
    tagSRVTAV* next = Create("Next.tav", &options, master);
    Write(next, {}, "Oaks grow very old.");
    Commit(next);
    Srv_CloseInfobase(next);
    // Both sessions have the same file open. Ben must notice Ann's change without opening the file
    // again.
    tagSRVTAV *ann = Open("Next.tav", 2), *ben = Open("Next.tav", 2);
    const STAVID oaks = Find(ben, "Oaks");
    const auto versionOf = [&](tagSRVTAV* tav) { return GetRecord(*tav->infobase, oaks).version; };
    const uint32_t seen = versionOf(ben);
    Rewrite(ann, oaks, "Oaks grow old, and so do elms.");
    Commit(ann);
    EXPECT_NE(versionOf(ben), seen);
    Srv_CloseInfobase(ann);
    Srv_CloseInfobase(ben);
  }
}

TEST_F(ContinueEditionTest, AcceptsAllKindsOfMasters) {
  struct Form {
    uint32_t encryption, compression;
    bool isRightsManaged = false;
  };
  for (const auto& [encryption, compression, isRightsManaged] :
       {Form{0, 0}, Form{0, 2}, Form{1, 1}, Form{2, 2}, Form{2, 1, true}}) {
    // The trace shows both values as digits: 21 is encryption 2 with compression 1.
    SCOPED_TRACE(encryption * 10 + compression);
    auto options = CreateOptions(TAVCREATE_HEADINGS, compression);
    options.encryption = encryption;
    if (encryption) strcpy(options.passPhrase, "open sesame");
    tagSRVTAV* first = CreateSaved("First.tav", &options);
    WriteAll(first, {{"Oaks grow old."}, {"Owls see by night."}});
    Commit(first);
    char name[17] = "Another library", data[48] = {};
    if (isRightsManaged) {
      ASSERT_EQ(Srv_SetRightsManagerData(first, name, data, &version, error), 0) << error;
    }
    // Only the flags are replaced, so the new edition has the same encryption, pass phrase and
    // compression as its template.
    options.flags = TAVCREATE_DEFINITIONS | TAVCREATE_CONTINUE;
    tagSRVTAV* next = Create("Next.tav", &options, first);
    ASSERT_EQ(result, 0) << error;
    WriteAll(next, {{"Oaks grow very old."}, {"Owls see by night."}});
    Commit(next);
    EXPECT_EQ(Confirm(next), "");
    for (const char* text : {"Oaks", "Owls"}) EXPECT_EQ(Find(next, text), Find(first, text));
    Srv_CloseInfobase(next);
    Srv_CloseInfobase(first);
  }
}

// Creates random editions. Each paragraph contains a unique word. The notes in the paragraph, and the records
// that readers write after it, also contain this word.
class RandomEditions : public ContinueEditionTest {
 protected:
  using Lines = std::vector<Source>;

  // Returns a number from 0 to `count` - 1; `count` must not be 0. All random choices come from
  // the seeded generator, so a failing seed can be repeated.
  uint32_t Pick(size_t count) { return static_cast<uint32_t>(random() % count); }
  // `last` is not reset between seeds, so a unique word such as "p61." is never used twice.
  Source Make(bool isHeading) {
    std::string text = "p" + std::to_string(++last) + ".";
    for (uint32_t words = 4 + Pick(12); words; --words) text += " w" + std::to_string(Pick(500));
    return {text, isHeading};
  }
  // The period belongs to the word; without it, "p1" would also be found at the start of "p12.". A
  // text without a period yields an empty string, because npos + 1 is 0.
  static std::string GetUniqueWord(const std::string& text) { return text.substr(0, text.find('.') + 1); }

  // Changes about one line in eight. After an insertion the loop reaches the same old line again,
  // and after a deletion it skips the line that moved up.
  void Amend() {
    for (size_t i = 0; i < lines.size(); ++i) {
      if (Pick(8)) continue;
      switch (Pick(5)) {
        case 0:
          lines.insert(lines.begin() + i, Make(false));
          break;
        case 1:
          lines.erase(lines.begin() + i);
          break;
        case 2:
          // Swaps with a line up to three places below. The last line is swapped with itself,
          // which has no effect.
          std::swap(lines[i], lines[std::min(i + 1 + Pick(3), lines.size() - 1)]);
          break;
        default:
          lines[i].text += " w" + std::to_string(Pick(500));
      }
    }
  }

  void OpenShadowOf(const std::string& reader) {
    shadow = Open(reader, 2);
    ASSERT_EQ(result, 0) << error;
  }
  // Sets `shadow` to null, so that `PublishNext` neither closes it a second time nor opens a
  // shadow again.
  void Close() { Srv_CloseInfobase(std::exchange(shadow, nullptr)); }

  // Makes up to three notes, each a change of a paragraph or an own record after it. Own records
  // that are picked are skipped, because notes refer only to paragraphs of the master.
  void Annotate() {
    const std::vector<std::string> shown = GetTexts(shadow);
    for (int i = 0; i < 3; ++i) {
      const std::string text = shown[Pick(shown.size())], name = GetUniqueWord(text);
      if (text.starts_with("own")) continue;
      const STAVID id = Find(shadow, name);
      if (Pick(2))
        Rewrite(shadow, id, text + " note:" + name, GetRecord(*shadow->infobase, id).level);
      else
        Write(shadow, id, "own of " + name);
      ASSERT_EQ(result, 0) << error;
    }
    Commit(shadow);
  }

  // Checks that notes are displayed. Since a note is part of the reader's own text of a paragraph, this text
  // must be displayed instead of the master's.
  void Check() {
    const std::vector<std::string> shown = GetTexts(shadow);
    std::string before;
    for (const std::string& text : shown) {
      // `before` stays at the last paragraph of the master, so several own records in a row are
      // all compared with it. Own records whose paragraph was deleted are not counted.
      if (!text.starts_with("own of ")) {
        before = GetUniqueWord(text);
      } else if (std::ranges::count(lines, text.substr(7),
                                    [](auto& line) { return GetUniqueWord(line.text); })) {
        Count(before == text.substr(7));
      }
    }
    for (const Source& line : lines) {
      const auto count = std::ranges::count(shown, GetUniqueWord(line.text), GetUniqueWord);
      // A missing paragraph is an error at once. One that is shown twice, as the reader's text and
      // as the master's, only counts as lost.
      EXPECT_GE(count, 1) << line.text;
      Count(count == 1);
    }
    EXPECT_EQ(Confirm(shadow), "");
  }
  void Count(bool isRight) {
    ++checked;
    lost += !isRight;
  }

  std::mt19937 random;
  uint32_t last = 0;
  Lines lines;
  size_t checked = 0, lost = 0;
};

TEST_F(RandomEditions, KeepsNotesEvenIfReadersSkipEditions) {
  for (uint32_t seed = 1; seed <= 5; ++seed) {
    SCOPED_TRACE(seed);
    random.seed(seed);
    lines.clear();
    for (int i = 0; i < 60; ++i) lines.push_back(Make(i % 9 == 0));
    Commit(master);
    PublishNext(lines);
    // One reader adapts the notes to each edition, one skips some editions, and one rarely adapts them.
    const std::vector<std::string> readers = {"each.tav", "some.tav", "no.tav"};
    for (const std::string& reader : readers) {
      const auto options = CreateOptions(TAVCREATE_SHADOW, 2);
      Srv_CloseInfobase(CreateSaved(reader, &options, master));
    }
    for (int edition = 1; edition <= 8; ++edition) {
      Amend();
      PublishNext(lines);
      for (const std::string& reader : readers) {
        // This reader takes part only in editions 3 and 6.
        if (reader == "some.tav" && edition % 3) continue;
        ASSERT_NO_FATAL_FAILURE(OpenShadowOf(reader));
        // "no.tav" is reconciled only in editions 4 and 8, but gets new notes in every edition,
        // also while it is out of date.
        if (reader != "no.tav" || edition % 4 == 0) {
          ASSERT_TRUE(shadow->infobase->IsReconcileNeeded());
          Reconcile(0, 0);
          ASSERT_EQ(result, 0) << error;
          Commit(shadow);
          Check();
        }
        ASSERT_NO_FATAL_FAILURE(Annotate());
        Close();
      }
      // Stops at the first edition with a failure, because later editions build on its result.
      if (HasFailure()) return;
    }
  }
  // The division rounds down: with 3600 checks the limit is 7, so at most 6 may be lost.
  EXPECT_LT(lost, checked / 500);  // paragraphs that were moved and changed at the same time may be lost
}

}  // namespace
}  // namespace engine
