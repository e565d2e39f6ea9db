// After a save, only changed records are searched again. The results must be the same as in a new window.
#include <filesystem>
#include <fstream>
#include <functional>
#include <random>

#include "engine/retrieval/test_pages.h"
#include "platform/test_process.h"
#include "platform/test_seed.h"

namespace retrieval {
namespace {

// Fixture for comparing windows that live through edits with newly opened ones. `records_` mirrors
// the infobase in the order of the text: Edit and RestoreRecord change both in step, since each
// edit picks its record by index. Prepare must run before Edit, because it seeds the random
// numbers and creates the levels, fields and records.
class RepeatedQueryTest : public PagesTest {
 protected:
  struct Window {
    std::string query;
    tagSRVBINDER* binder;
    std::vector<tagSRVPAGE*> pages;
  };
  // What was last written to a record, so that it can be created again with the same ID, level and
  // text after a deletion. An empty level marks an ordinary record.
  struct Record {
    STAVID id, level;
    std::string text;
  };

  void OnEvent(const Event&) override {
    if (onEvent) onEvent();
  }
  // Lets a test look at the pages while a refresh is still running.
  std::function<void()> onEvent;

  size_t Random(size_t count) { return random() % count; }
  std::string RandomWord() { return std::array{"cat", "dog", "emu", "fox", "gnu"}[Random(5)]; }

  // Returns a random text that can contain fields, notes, popups, groups and paragraphs.
  std::string RandomText() {
    std::string text;
    for (size_t left = Random(9); left > 0; --left) {
      const size_t kind = Random(10);
      // After Prepare there are five items, so about half of the pieces lie inside a field or
      // group and the others are plain words. Without items the text consists of plain words.
      if (kind < items_.size()) {
        const STAVID& item = items_[kind];
        text += MemoryInfobase::MakeBeginTag(item) +
                (item == year_ ? std::to_string(1990 + Random(9)) : RandomWord()) +
                MemoryInfobase::MakeEndTag(item) + ' ';
      } else {
        text += RandomWord() + (kind == 9 ? "\x09" : " ");
      }
    }
    return text;
  }

  std::string RandomQuery(int depth = 3) {
    const auto next = [&] { return RandomQuery(depth - 1) + ' '; };
    if (depth == 0 || Random(6) == 0) return RandomWord();
    const std::string number = std::to_string(Random(6));
    // Operations with two case labels are twice as likely, and 19 falls to the default.
    switch (Random(20)) {
      case 0:
      case 1:
        return "[and:" + next() + next() + ']';
      case 2:
        return "[or:" + next() + next() + ']';
      case 3:
        return "[xor:" + next() + next() + ']';
      case 4:
        return "[not:" + next() + ']';
      case 5:
      case 6:
        return "[orderedprox," + number + ':' + RandomWord() + " [or:" + RandomWord() + ' ' + RandomWord() +
               "]]";
      case 7:
        return "[windowprox," + number + ':' + RandomWord() + ' ' + RandomWord() + ']';
      case 8:
        return "[paraorderedprox,1:" + RandomWord() + ' ' + RandomWord() + ']';
      case 9:
        return std::string("[field,") + std::array{"Note", "Popup", "Marked"}[Random(3)] +
               ":[and:" + RandomWord() + ' ' + RandomWord() + "]]";
      case 10:
        return "[field,Year:[>:199" + number + "]]";
      case 11:
        return std::array{"[group,Old]", "[group,O*]", "[field,Note]", "[field,Year]"}[Random(4)];
      case 12:
        return std::array{"?o?", "c*", "*u", "*"}[Random(4)];
      case 13:
        return "[recordprox," + number + ':' + RandomWord() + ' ' + RandomWord() + ']';
      case 14:
        return "[levelprox,Chapter:" + next() + next() + ']';
      case 15:
        return "[headings,Chapter]";
      case 16:
        return "[parents,Chapter:" + next() + ']';
      case 17:
        return "[children,Chapter:" + next() + ']';
      case 18:
        return "[tocheadings,Chapter," + RandomWord() + ']';
      default:
        return "[approxphrase:" + RandomWord() + ' ' + RandomWord() + ']';
    }
  }

  std::string RandomPhrase() {
    const std::string phrase = std::array{"[orderedprox,", "[windowprox,", "[paraorderedprox,"}[Random(3)] +
                               std::to_string(Random(4)) + ':' + RandomWord() + " [or:" + RandomWord() + ' ' +
                               RandomWord() + "]]";
    // Half of the calls stop here. The others join the phrase with another random one, so the
    // nesting has no fixed depth but ends sooner or later.
    if (Random(2)) return phrase;
    return std::array{"[or:", "[and:"}[Random(2)] + phrase + RandomPhrase() + ']';
  }

  Window OpenWindow(const std::string& query) {
    // Tests that don't call Prepare have no Year field yet, but the sorted pages need it.
    if (IsNone(year_)) year_ = AddField("Year", 2, engine::kIndexValue);
    // The order of the pages matters, since the tests use their indices: 0 shows the whole text, 1
    // the records with hits, 2 the headings of partitions with hits, and 3 and 4 are sorted by
    // Year.
    Window window{query, OpenBinder(query, {"[include:[universe][fulltext][highlight]]",
                                            "[include:[hitrecords][kwic,2]]", "[include:[hitpartheadings]]",
                                            kSorted[0], kSortedParts})};
    EXPECT_EQ(result, 0) << error;
    window.pages = pages;
    return window;
  }
  // Gives the page a new description with the same sort order, so that the page doesn't have to be sorted
  // again.
  void ChangeSorted(const Window& window) {
    ASSERT_EQ(Srv_ChangePage(window.pages[3], kSorted[Random(2)], &version, error), 0) << error;
  }
  // Checks that a new window finds the same records. In the sorted pages, which start at index 3, the order
  // may be different.
  void Compare(const Window& window) {
    const Window fresh = OpenWindow(window.query);
    for (size_t i = 0; i < window.pages.size(); ++i) {
      const tagTAVCOUNT own = Count(window.pages[i]), other = Count(fresh.pages[i]);
      ASSERT_EQ(own.hits, other.hits) << window.query;
      ASSERT_EQ(own.partitionHits, other.partitionHits) << window.query;
      std::vector<std::string> texts = Read(window.pages[i]), wanted = Read(fresh.pages[i]);
      if (i >= 3) std::ranges::sort(texts), std::ranges::sort(wanted);
      ASSERT_EQ(texts, wanted) << window.query << ", page " << i;
    }
    Srv_DestroyBinder(fresh.binder);
  }

  // Creates a deleted record again, either at its old position, as Undo does, or somewhere else.
  void RestoreRecord(tagSRVPAGE* page) {
    const auto [gone, before] = std::move(deletedRecords_.back());
    deletedRecords_.pop_back();
    // Index at which the record goes back into `records_`. It is created after the record at
    // `behind` - 1, so this must be at least 1. A record deleted at index 5 normally returns
    // behind index 4; if fewer records are left by now, it goes to the end. One time in three the
    // place is random.
    const size_t behind = Random(3) ? std::min(before, records_.size()) : 1 + Random(records_.size() - 1);
    tagSRVRECORD* open;
    // Passing the old ID makes this a restored record rather than a new one.
    ASSERT_EQ(
        Srv_CreateRecord(tav, page, &records_[behind - 1].id, &gone.id, nullptr, &open, &version, error), 0)
        << error;
    WriteAndClose(open, gone.text, gone.level);
    records_.insert(records_.begin() + static_cast<ptrdiff_t>(behind), gone);
  }

  void Edit(tagSRVPAGE* page) {
    if (!deletedRecords_.empty() && Random(2)) return RestoreRecord(page);
    const size_t at = Random(records_.size());
    Record& record = records_[at];
    const STAVID level = Random(5) ? STAVID{} : chapter_;
    tagSRVRECORD* open;
    // `open` must be set by a create or open call before this runs. The ID is taken from
    // WriteAndClose, as a new record has none before.
    const auto write = [&](Record& to) {
      const std::string heading = IsNone(to.level) ? "" : '\7' + RandomWord() + '\7';
      to.text = heading + RandomText();
      to.id = WriteAndClose(open, to.text, to.level);
      ASSERT_EQ(result, 0) << error;
    };
    if (const size_t kind = Random(5); kind == 0) {
      ASSERT_EQ(Srv_CreateRecord(tav, page, &record.id, nullptr, nullptr, &open, &version, error), 0);
      Record made{.level = level};
      write(made);
      records_.insert(records_.begin() + static_cast<ptrdiff_t>(at) + 1, made);
    } else if (kind == 1 && records_.size() > 8) {
      // At least 8 records remain, so Random gets a count above 0 here and in RestoreRecord.
      ASSERT_EQ(Srv_DestroyRecord(tav, page, &record.id, &version, error), 0) << error;
      // The first record isn't kept for restoring, because RestoreRecord needs one before it. The
      // copy has to be made before the erasure, as `record` refers into `records_`.
      if (at > 0) deletedRecords_.emplace_back(record, at);
      records_.erase(records_.begin() + static_cast<ptrdiff_t>(at));
    } else {
      ASSERT_EQ(Srv_OpenRecord(tav, page, &record.id, &open, &version, error), 0) << error;
      // Two times in three the level stays; otherwise a heading can appear or vanish, which
      // changes the partitions.
      record.level = Random(3) ? record.level : level;
      write(record);
    }
  }

  void Prepare() {
    // Comes first, so that a run can be repeated with the seed that `trace_` reports.
    random.seed(seed_);
    if (Random(2)) {  // use an infobase whose index contains the positions of words
      Srv_CloseInfobase(tav);
      const tagTAVCREATEOPTIONSA options = CreateOptions(TAVCREATE_PHRASES);
      tav = Create("Law.tav", &options);
      ASSERT_EQ(result, 0) << error;
    }
    chapter_ = AddLevel(tav, "Chapter");
    const uint32_t words = engine::kIndexWords | engine::kIndexInOuterField;
    year_ = AddField("Year", 2, engine::kIndexValue);
    STAVID group{};
    ASSERT_EQ(Srv_AddItem(tav, SRV_GROUP, "Old", nullptr, &group, &version, error), 0) << error;
    // The index of Popup has positions, while that of Note has none, so phrases in Note can't be
    // found by the index alone.
    items_ = {year_, AddField("Note", 1, words), AddField("Popup", 1, words | engine::kIndexPositions),
              AddField("Marked", 1, words | engine::kIndexTags), group};
    for (int i = 0; i < 30; ++i) {
      // Records 3, 10, 17 and 24 become chapters; the first three records precede any chapter.
      const STAVID level = i % 7 == 3 ? chapter_ : STAVID{};
      const std::string text = (IsNone(level) ? "" : '\7' + RandomWord() + '\7') + RandomText();
      records_.push_back({Append(text, level), level, text});
    }
    Commit(tav);
  }
  // Half of the queries have no option in front.
  std::string RandomQueryWithOptions() {
    return std::array{"", "", "[partition,Chapter]", "[selected]"}[Random(4)] + RandomQuery();
  }

  static constexpr char kSortedParts[] = "[sort,1000:[fieldsort,Year]][include:[hitpartheadings][partition]]";
  // Both sort the same way and differ in the order of the included columns, which is what
  // ChangeSorted relies on.
  static constexpr const char* kSorted[] = {"[sort,1000:[fieldsort,Year]][include:[hitrecords][heading]]",
                                            "[sort,1000:[fieldsort,Year]][include:[heading][hitrecords]]"};
  std::mt19937 random;
  const uint32_t seed_ = platform::GetTestSeed();
  // Must be declared after `seed_`, which it reads when it is constructed.
  testing::ScopedTrace trace_{__FILE__, __LINE__, seed_};
  STAVID chapter_{}, year_{};
  std::vector<STAVID> items_;
  std::vector<Record> records_;
  std::vector<std::pair<Record, size_t>> deletedRecords_;  // with their old index in `records_`
};

TEST_F(RepeatedQueryTest, FindsTheSameAsANewWindow) {
  ASSERT_NO_FATAL_FAILURE(Prepare());
  tagSRVTAV* colleague = Open("Law.tav", 2);
  ASSERT_EQ(result, 0) << error;
  // Edit works on `tav`, so the two connections are swapped for a while. Own changes are saved
  // before that, because `records_` already contains them and the colleague picks from it. No page
  // is passed, as the windows belong to the other connection.
  const auto editElsewhere = [&] {
    Commit(tav);
    std::swap(tav, colleague);
    for (size_t edits = Random(4); edits > 0; --edits) ASSERT_NO_FATAL_FAILURE(Edit(nullptr));
    Commit(tav);
    std::swap(tav, colleague);
  };
  for (int books = 0; books < 40; ++books) {
    const Window windows[] = {OpenWindow(RandomQueryWithOptions()), OpenWindow(RandomQueryWithOptions())};
    for (int saves = 0; saves < 6; ++saves) {
      if (Random(3) == 0) {
        ASSERT_NO_FATAL_FAILURE(editElsewhere());
      }
      for (size_t edits = Random(4); edits > 0; --edits)
        ASSERT_NO_FATAL_FAILURE(Edit(Random(3) ? windows[Random(2)].pages[0] : nullptr));
      for (const auto& [query, binder, pages] : windows)
        ASSERT_EQ(Count(pages[3]).view, Count(pages[1]).view)
            << query << ": none is left out of a sorted list";
      if (Random(3) == 0) {
        ASSERT_NO_FATAL_FAILURE(ChangeSorted(windows[Random(2)]));
      }
      if (Random(5)) Commit(tav);
      ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
      if (Random(5) == 0) Srv_UpdateIndex(tav, nullptr, nullptr, &version, error);
    }
    Commit(tav);
    ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
    for (const Window& window : windows) ASSERT_NO_FATAL_FAILURE(Compare(window));
    for (const Window& window : windows) Srv_DestroyBinder(window.binder);
  }
}

// Hits must be highlighted in the same way as in a new window, even after a note was inserted before them, or
// after a correction has created or broken up a phrase.
TEST_F(RepeatedQueryTest, HighlightsTheSameAsANewWindow) {
  ASSERT_NO_FATAL_FAILURE(Prepare());
  // Maps the ID of each record with hits to its excerpt from page 1 and its highlighted text from
  // page 0. The ID is needed because the two pages number their records differently.
  const auto readHits = [this](const Window& window) {
    std::map<STAVID, std::vector<std::string>> texts;
    for (uint32_t i = 0; i < Count(window.pages[1]).view; ++i) {
      STAVID id{};
      uint32_t index = 0;
      int32_t side = 0;
      EXPECT_EQ(Srv_GetRecordID(window.pages[1], i, &id, &version, error), 0) << error;
      EXPECT_EQ(Srv_FindRecordByID(window.pages[0], &id, &index, &side, &version, error), 0) << error;
      texts[id] = {Read(window.pages[1], i, 1)[0], Read(window.pages[0], index, 1)[0]};
    }
    return texts;
  };
  for (int books = 0; books < 60; ++books) {
    const Window window = OpenWindow(RandomPhrase());
    for (size_t edits = 1 + Random(6); edits > 0; --edits) ASSERT_NO_FATAL_FAILURE(Edit(nullptr));
    const auto hits = readHits(window);
    const Window fresh = OpenWindow(window.query);
    for (const auto& [id, texts] : readHits(fresh)) {
      const auto same = hits.find(id);
      // The old window hasn't been refreshed, so it may lack records that are hits by now; these
      // are skipped by comparing them with themselves.
      ASSERT_EQ(same == hits.end() ? texts : same->second, texts) << window.query;
    }
    for (const Window& each : {window, fresh}) Srv_DestroyBinder(each.binder);
  }
}

TEST_F(RepeatedQueryTest, RestoredHitsReturnToTheirPositions) {
  const STAVID year = AddField("Year", 2, engine::kIndexValue);
  const auto text = [&](const char* value, int cats) {
    std::string text = MemoryInfobase::MakeBeginTag(year) + value + MemoryInfobase::MakeEndTag(year);
    while (cats-- > 0) text += " cat";
    return text;
  };
  // The years and the numbers of cats are chosen so that the three pages differ in order: by year
  // the texts come as 2, 3, 1, 4, and by number of cats as 2, 4, 3, 1.
  const std::vector<std::string> texts = {text("1993", 1), text("1991", 4), text("1992", 2), text("1994", 3)};
  std::vector<STAVID> ids;
  for (const std::string& text : texts) ids.push_back(Append(text));
  Commit(tav);
  const char* const kPages[] = {"[include:[hitrecords][fulltext]]",
                                "[sort:[relevance]][include:[hitrecords][fulltext]]",
                                "[sort:[fieldsort,Year]][include:[hitrecords][fulltext]]"};
  tagSRVBINDER* binder = OpenBinder("[rank,9:[sum:cat]]", {std::begin(kPages), std::end(kPages)});
  const auto read = [&] { return std::array{Read(pages[0]), Read(pages[1]), Read(pages[2])}; };
  const auto before = read();
  // In the first pass the deletion is saved and the infobase refreshed before the record returns;
  // in the second it is still unsaved.
  for (const bool isSaved : {true, false}) {
    // Starts at 1, because a record is created again after its predecessor.
    for (size_t i = 1; i < ids.size(); ++i) {
      Destroy(tav, ids[i]);
      if (isSaved) {
        Commit(tav);
        ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
      }
      // In the second pass the page gets a description that differs by a space but sorts the same
      // way.
      const std::string columns = kPages[2] + std::string(isSaved ? "" : " ");
      ASSERT_EQ(Srv_ChangePage(pages[2], columns.c_str(), &version, error), 0) << error;
      tagSRVRECORD* record;
      ASSERT_EQ(Srv_CreateRecord(tav, nullptr, &ids[i - 1], &ids[i], nullptr, &record, &version, error), 0)
          << error;
      WriteAndClose(record, texts[i]);
      EXPECT_EQ(read(), before) << i << isSaved;
      Commit(tav);
      ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
      EXPECT_EQ(read(), before) << i << isSaved;
    }
  }

  // If a record didn't match the query when it was deleted, it isn't a hit when it is restored.
  Destroy(tav, last);
  // The rollback brings the record back; the saved change then removes it from the hits before it
  // is deleted again.
  ASSERT_EQ(Srv_Rollback(tav, &version, error), 0) << error;
  Rewrite(tav, last, "dog");
  Commit(tav);
  ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
  Destroy(tav, last);
  tagSRVRECORD* record;
  ASSERT_EQ(Srv_CreateRecord(tav, nullptr, &ids[0], &last, nullptr, &record, &version, error), 0) << error;
  WriteAndClose(record, "dog");
  for (tagSRVPAGE* page : pages) EXPECT_EQ(Count(page).view, 3u);
  Srv_DestroyBinder(binder);
}

TEST_F(RepeatedQueryTest, SearchesOnlyChangedRecordsAfterTheFirstSave) {
  const STAVID title = AddField("Title", 1, engine::kIndexWords);  // no positions, so texts must be searched
  const std::string text =
      MemoryInfobase::MakeBeginTag(title) + "old oak" + MemoryInfobase::MakeEndTag(title);
  // The long texts make the search call `count` often enough for a comparison.
  for (int i = 0; i < 40; ++i) Append(text + std::string(3000, 'x'));
  Commit(tav);
  Srv_CloseInfobase(tav);
  tav = Open("Law.tav");
  tagSRVBINDER* binder = OpenBinder("", {"[include:[hitrecords]]"});
  uint32_t callCount = 0;
  const TavQueryProc count = [](void* user, uint32_t, uintptr_t) {
    // The comma operator counts the call and returns 0, which lets the query go on; -1 would
    // cancel it.
    return ++*static_cast<uint32_t*>(user), 0;
  };
  const char* const phrase = "[field,Title:[orderedprox,0:old oak]]";
  ASSERT_EQ(Srv_ChangeQuery(binder, phrase, count, &callCount, &version, error), 0) << error;
  Rewrite(tav, last, "new oak");
  Commit(tav);
  uint32_t repeatedCallCount = 0;
  ASSERT_EQ(Srv_RefreshInfobaseEx(tav, count, &repeatedCallCount, &version, error), 0) << error;
  // One record of 40 has changed, so the second search should have less to report.
  EXPECT_LT(repeatedCallCount, callCount);
  Srv_DestroyBinder(binder);
}

TEST_F(RepeatedQueryTest, DoesNotSearchAgainAfterARollback) {
  for (int i = 0; i < 40; ++i) Append("cat dog " + std::string(3000, 'x'));
  Commit(tav);
  const TavQueryProc count = [](void* user, uint32_t, uintptr_t) {
    return ++*static_cast<uint32_t*>(user), 0;
  };
  const TavQueryProc cancel = [](void*, uint32_t, uintptr_t) -> int32_t { return -1; };
  for (const char* const query : {"[rank,9:[sum:cat dog]]", "[orderedprox,0:cat dog]"}) {
    tagSRVBINDER* binder = OpenBinder("", {"[include:[hitrecords][kwic,2]]"});
    ASSERT_EQ(Srv_ChangeQuery(binder, query, nullptr, nullptr, &version, error), 0) << error;
    const std::vector<std::string> before = Read(pages[0]);
    // Neither change survives the rollback, so the text is what the query has already searched.
    Rewrite(tav, last, "emu");
    Destroy(tav, last);
    ASSERT_EQ(Srv_Rollback(tav, &version, error), 0) << error;
    EXPECT_EQ(Read(pages[0]), before) << query;
    uint32_t callCount = 0;
    ASSERT_EQ(Srv_RefreshInfobaseEx(tav, count, &callCount, &version, error), 0) << error;
    EXPECT_EQ(callCount, 1u) << query;  // only the message that the query is finished
    EXPECT_EQ(Read(pages[0]), before) << query;

    // If an evaluation was canceled, the results from before it aren't reused.
    Rewrite(tav, last, "cat dog cat dog");
    Commit(tav);
    ASSERT_EQ(Srv_RefreshInfobaseEx(tav, cancel, nullptr, &version, error), 0) << error;
    // `callCount` still holds 1 from the refresh above. A value over 2 therefore means at least
    // two more calls, which is more than the message that the query is finished.
    ASSERT_EQ(Srv_RefreshInfobaseEx(tav, count, &callCount, &version, error), 0) << error;
    EXPECT_GT(callCount, 2u) << query;
    Srv_DestroyBinder(binder);
  }
}

TEST_F(RepeatedQueryTest, ShowsHitsOfChangedRecordsAfterCanceling) {
  Append("cat dog");
  Commit(tav);
  tagSRVBINDER* binder =
      OpenBinder("[orderedprox,0:cat dog]", {"[include:[hitrecords][fulltext][highlight]]"});
  Rewrite(tav, last, "emu cat dog");
  Commit(tav);
  std::vector<std::string> texts;
  // Reads the page on each event of the refresh; the last reading is checked below.
  onEvent = [&] { texts = Read(pages[0]); };
  const TavQueryProc cancel = [](void*, uint32_t, uintptr_t) -> int32_t { return -1; };
  ASSERT_EQ(Srv_RefreshInfobaseEx(tav, cancel, nullptr, &version, error), 0) << error;
  // The inserted word moves the phrase by one place, so highlights taken over from the old text
  // would be wrong.
  EXPECT_THAT(texts, testing::ElementsAre("emu {cat dog}|"));
  Srv_DestroyBinder(binder);
}

TEST_F(RepeatedQueryTest, KeepsHitsIfTheRefreshIsCanceled) {
  const STAVID one = Append("cat"), two = Append("cat dog");
  Commit(tav);
  const TavQueryProc cancel = [](void*, uint32_t, uintptr_t) -> int32_t { return -1; };
  for (const char* query : {"[rank,9:[sum:cat]]", "[recordprox,2:cat [or:cat dog]]", "cat"}) {
    const Window window = OpenWindow(query);
    ASSERT_EQ(Count(window.pages[1]).hits, 2u) << query;
    Rewrite(tav, two, "emu");
    Commit(tav);
    // Canceling isn't an error for the refresh. The hits remain as they were, though `two` no
    // longer contains cat.
    ASSERT_EQ(Srv_RefreshInfobaseEx(tav, cancel, nullptr, &version, error), 0) << error;
    EXPECT_EQ(Count(window.pages[1]).hits, 2u) << query;
    Destroy(tav, one);
    // A deleted record must disappear even without a new search, so one hit is left.
    ASSERT_EQ(Srv_RefreshInfobaseEx(tav, cancel, nullptr, &version, error), 0) << error;
    EXPECT_EQ(Count(window.pages[1]).hits, 1u) << query;
    ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
    EXPECT_EQ(Count(window.pages[1]).hits, 0u) << query;
    Srv_DestroyBinder(window.binder);
    // An empty ID as predecessor puts the record first, and its old ID is passed, so `one` stays
    // valid for the next query.
    const STAVID first{};
    tagSRVRECORD* record;
    ASSERT_EQ(Srv_CreateRecord(tav, nullptr, &first, &one, nullptr, &record, &version, error), 0) << error;
    WriteAndClose(record, "cat");
    Rewrite(tav, two, "cat dog");
    Commit(tav);
  }
}

TEST_F(RepeatedQueryTest, KeepsRestoredHitsIfTheRefreshIsCanceled) {
  const STAVID one = Append("cat"), two = Append("cat"), three = Append("cat");
  Commit(tav);
  const Window window = OpenWindow("cat");
  Destroy(tav, two);
  Commit(tav);
  ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
  tagSRVRECORD* record;
  // Restores the second record; it was a hit when it was deleted, so it must become one again
  // without a search.
  ASSERT_EQ(Srv_CreateRecord(tav, nullptr, &one, &two, nullptr, &record, &version, error), 0) << error;
  WriteAndClose(record, "cat");
  Commit(tav);
  tagSRVTAV* const colleague = Open("Law.tav", 2);
  // The change by the other connection gives the refresh something to search, so that there is a
  // query to cancel.
  Rewrite(colleague, three, "cat dog");
  Commit(colleague);
  const TavQueryProc cancel = [](void*, uint32_t, uintptr_t) -> int32_t { return -1; };
  ASSERT_EQ(Srv_RefreshInfobaseEx(tav, cancel, nullptr, &version, error), 0) << error;
  EXPECT_EQ(Count(window.pages[1]).hits, 3u);
  Srv_DestroyBinder(window.binder);
}

// Each round consists of four saves. Only the last one makes the last record a hit, or makes it stop being
// one.
TEST_F(RepeatedQueryTest, FindsTheLatestChangesOfOtherUsers) {
  for (int i = 0; i < 40; ++i) Append("cat " + std::string(3000, 'x'));
  Commit(tav);
  Srv_CloseInfobase(tav);
  // The helper process opens the infobase for itself in its first step, so it must start without
  // an open one.
  tav = nullptr;
  int round = 0;
  platform::TestProcess others({[&] {
    if (!tav) tav = Open("Law.tav", 2);
    const bool isFoundThen = ++round % 2 != 0;
    for (int save = 0; save < 4; ++save) {
      STAVID bookmark;
      const std::string name = std::to_string(round) + '-' + std::to_string(save);
      Srv_AddItem(tav, SRV_BOOKMARK, name.c_str(), nullptr, &bookmark, &version, error);
      // In odd rounds three saves write cat and the last one dog; in even rounds it is the other
      // way round. A refresh that stops at an earlier save would thus give the opposite result.
      Rewrite(tav, last, (save == 3) == isFoundThen ? "dog" : "cat");
      Commit(tav);
    }
    // The file tells the waiting process that the fourth save is done.
    return std::ofstream("saved").bad();
  }});
  tav = Open("Law.tav");
  tagSRVBINDER* const binder = OpenBinder("dog", {"[include:[hitrecords]]"});
  for (uint32_t i = 1; i < 300; ++i) {
    // Refreshing goes on while the other process saves, until its file appears and is removed, so
    // refreshes can also fall between the four saves.
    others.StartStep(0);
    while (!std::filesystem::remove("saved")) Srv_RefreshInfobase(tav, &version, error);
    others.WaitForResult();
    // The refreshes so far may have ended before the last save, so one more follows.
    ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
    // Step `i` is round `i` in the other process, so odd steps have one hit and even ones none.
    ASSERT_EQ(Count(pages[0]).view, i % 2) << i;
  }
  Srv_DestroyBinder(binder);
}

}  // namespace
}  // namespace retrieval
