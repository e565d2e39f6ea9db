// Pages, which are views of search results, must stay correct when records are added, changed and deleted.
#include <map>
#include <random>

#include "common/test_message_matching.h"
#include "engine/retrieval/test_pages.h"
#include "language/enu/strings.h"

namespace retrieval {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Replays page events on a copy of the contents and lets tests compare this copy with what the
// page really shows. A test opens a binder, which leaves its pages in `pages`, and then enters
// those that it wants to follow in `known`. This must happen before the first change, because
// events only describe differences from the list stored there.
class BinderTest : public PagesTest {
 protected:
  // Reads a page through the client interface, one record at a time, and keeps only the serials,
  // so that lists can be compared as plain numbers. The count is read once, so the page must not
  // change during the loop.
  std::vector<uint32_t> GetRecords(tagSRVPAGE* page) {
    std::vector<uint32_t> records;
    for (uint32_t i = 0, count = Count(page).view; i < count; ++i) {
      STAVID id;
      EXPECT_EQ(Srv_GetRecordID(page, i, &id, &version, error), 0) << error;
      records.push_back(id.serial);
    }
    return records;
  }

  // The contents of each page according to its events, which must always be the same as its actual contents.
  std::map<tagSRVPAGE*, std::vector<uint32_t>> known;
  // Applies an event to the stored list. The page is read within the callback, so it must already
  // have its new contents when the event arrives. Pages that aren't in `known`, such as those of a
  // second binder, are left alone.
  void OnEvent(const Event& event) override {
    PagesTest::OnEvent(event);
    const auto page = known.find(event.page);
    if (page == known.end()) return;
    std::vector<uint32_t>& records = page->second;
    const std::vector<uint32_t> now = GetRecords(event.page);
    // The same index is valid in both lists for an insertion, as the records before it are
    // unchanged. If `first` is 2 and `count` is 1, the new record at index 2 is copied to index 2
    // of the old list.
    const auto at = [&](auto& list) { return list.begin() + event.first; };
    if (event.event == TAV_PAGE_INSERTED) {
      // The ranges are checked before iterators are formed from them, because an iterator past the
      // end would be undefined behavior and not a clear test failure.
      ASSERT_LE(event.first, records.size());
      ASSERT_LE(event.first + event.count, now.size());
      records.insert(at(records), at(now), at(now) + event.count);
    } else if (event.event == TAV_PAGE_REMOVED) {
      ASSERT_LE(event.first + event.count, records.size());
      records.erase(at(records), at(records) + event.count);
    } else if (event.event == TAV_PAGE_REBUILT) {
      records = now;
    }
  }
};

// Makes random changes, and mirrors them in `records`, a simple model of the infobase. After each
// step, the pages are compared with their replayed events and, in part, with the model. Seeds are
// fixed and traced with the step, so a failure can be found again.
TEST_F(BinderTest, UpdatesPagesWhenRecordsChange) {
  const STAVID section = AddLevel(tav, "Section"), chapter = AddLevel(tav, "Chapter", "Section");
  // The test refers to some of these by index: 0 is compared with the whole model, 2 supplies the
  // headings to select, and 5 depends on the selection. Keep these places when adding
  // descriptions.
  const char* const kPages[] = {
      "[include:[universe]]",
      "[include:[toc,1]]",
      "[include:[toc,2]]",
      "[include:[hitrecords]]",
      "[include:[toc,1]][include:[hitrecords]]",
      "[include:[toctagged]]",
      "[include:[hitpartheadings]][include:[toc,1]]",
      "",
  };
  struct Record {
    STAVID id, level;
  };
  for (uint32_t seed = 1; seed <= 6; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    const auto roll = [&](size_t sides) { return static_cast<uint32_t>(random() % sides); };
    // Only "dog bird" lacks the word "cat". It has a chance of 2/3 * 1/2 = 1/3, so two of three
    // texts are hits, and rewriting a record often turns a hit into a non-hit or back.
    const auto text = [&] { return std::string(roll(3) ? "dog " : "cat ") + (roll(2) ? "bird" : "cat"); };
    std::vector<Record> records;
    // Odd seeds search for single records, even seeds group the hits by chapter.
    const std::string query = seed % 2 ? "cat" : "[partition,Chapter]cat";
    tagSRVBINDER* binder = OpenBinder(query, {std::begin(kPages), std::end(kPages)});
    ASSERT_EQ(result, 0) << error;
    // A copy is needed because opening the second binder below puts that binder's pages into
    // `pages`.
    const std::vector<tagSRVPAGE*> shown = pages;
    // The entries of the previous seed belong to a binder that has been destroyed.
    known.clear();
    for (tagSRVPAGE* page : shown) known[page] = GetRecords(page);

    for (int step = 0; step < 150; ++step) {
      SCOPED_TRACE(step);
      // With 8 pages, this yields 0 to 10. The values 8 to 10 stand for a change that comes from
      // no page.
      const uint32_t page = roll(shown.size() + 3);
      tagSRVPAGE* const origin = page < shown.size() ? shown[page] : nullptr;
      // A position between records, from 0 to the number of records. The last value has no record
      // behind it, so it can only be used to create one.
      const uint32_t place = roll(records.size() + 1);
      // Half of the records get no level and are plain text; the others are chapters or sections.
      const STAVID level = std::array{chapter, section, STAVID{}, STAVID{}}[roll(4)];
      const uint32_t kind = roll(10);
      tagSRVRECORD* record;
      // Of ten kinds, 0 to 4 create a record, 5 to 7 rewrite one, 8 deletes one, and 9 changes the
      // selected branches. An empty model always leads here, because `place` is then 0 and equals
      // the size.
      if (kind < 5 || place == records.size()) {
        // An empty ID as the predecessor puts the record at the very beginning, which matches an
        // insertion at index 0 of the model.
        const STAVID after = place ? records[place - 1].id : STAVID{};
        ASSERT_EQ(Srv_CreateRecord(tav, origin, &after, nullptr, nullptr, &record, &version, error), 0)
            << error;
        records.insert(records.begin() + place, {WriteAndClose(record, text(), level), level});
      } else if (kind < 8) {
        ASSERT_EQ(Srv_OpenRecord(tav, origin, &records[place].id, &record, &version, error), 0) << error;
        // The assignment in the argument also updates the level in the model, which the check of
        // the headings needs.
        WriteAndClose(record, text(), records[place].level = level);
      } else if (kind < 9) {
        ASSERT_EQ(Srv_DestroyRecord(tav, origin, &records[place].id, &version, error), 0) << error;
        records.erase(records.begin() + place);
      } else {
        const uint32_t count = Count(shown[2]).view;
        // If the page shows no headings, there is no valid index to roll, and UINT32_MAX is passed
        // instead. The call must succeed in this case, too.
        const uint32_t heading = count ? roll(count) : UINT32_MAX;
        ASSERT_EQ(Srv_TagChildren(shown[2], heading, roll(3) != 0, &version, error), 0) << error;
      }
      // The list of the page that made the change is simply read again, so the comparison below
      // tests the events of the other pages.
      if (origin) known[origin] = GetRecords(origin);
      for (size_t i = 0; i < shown.size(); ++i) ASSERT_EQ(GetRecords(shown[i]), known[shown[i]]) << kPages[i];

      std::vector<uint32_t> all, headings;
      for (const Record& record : records) {
        all.push_back(record.id.serial);
        if (!IsNone(record.level)) headings.push_back(record.id.serial);
      }
      ASSERT_EQ(GetRecords(shown[0]), all);
      // Other records may be in the page as well: a record that was edited in a page can stay
      // there after it has ceased to be a heading. But no current heading may be missing.
      ASSERT_THAT(GetRecords(shown[2]), testing::IsSupersetOf(headings));

      // From time to time, run the same query again, and compare the results with those of a new binder.
      if (step % 10 == 9) {
        // Changing each page to the description that it already has builds it anew, without
        // records that were only kept because they were edited there. Without this, the comparison
        // with a new binder would fail. The events of this rebuild are checked in the next step.
        ASSERT_EQ(Srv_ChangeQuery(binder, query.c_str(), nullptr, nullptr, &version, error), 0) << error;
        for (const auto& page : static_cast<CBinder&>(*binder).GetPages())
          ASSERT_EQ(Srv_ChangePage(page.get(), page->GetDescription().text.c_str(), &version, error), 0);
        tagSRVBINDER* other = OpenBinder(query, {std::begin(kPages), std::end(kPages)});
        for (size_t i = 0; i < shown.size(); ++i) {
          if (i == 5) continue;  // only this binder has selected branches
          ASSERT_EQ(GetRecords(shown[i]), GetRecords(pages[i])) << kPages[i];
        }
        Srv_DestroyBinder(other);
      }
    }
    Srv_DestroyBinder(binder);
    // The next seed starts with an empty model, so the infobase must be empty, too. The levels
    // stay, as they are created only once.
    for (const Record& record : records) Destroy(tav, record.id);
  }
}

// The records have the indexes 0 to 4. Chapters are at 1 and 3, and hits at 1, 2 and 4, so both
// chapters contain hits. The expected numbers below follow from this.
TEST_F(BinderTest, ConvertsPositionsBetweenLists) {
  const STAVID chapter = AddLevel(tav, "Chapter");
  Append("one");
  Append("\7two\7 cat", chapter);
  Append("three cat");
  Append("\7four\7", chapter);
  const STAVID five = Append("five cat");
  tagSRVBINDER* binder = OpenBinder("[partition,Chapter]cat",
                                    {"[include:[universe]][include:[partition]]", "[include:[hitrecords]]"});
  ASSERT_EQ(result, 0) << error;
  const tagTAVCOUNT count = Count(pages[0]);
  EXPECT_THAT((std::array{count.view, count.hits, count.partition, count.partitionHits, count.tagged}),
              ElementsAre(5, 3, 2, 2, 0));

  tagTAVLOCATION place{};
  // Ordinals start at 1. The flag of a hit tells where the record is: 0 before the first hit, 1 at
  // the hit with this number, and 2 after it. So record 3, which isn't a hit, gives hit 2 with
  // flag 2.
  const auto locate = [&](uint32_t index) {
    EXPECT_EQ(Srv_GetLocation(pages[0], index, &place, &version, error), 0) << error;
    return std::array{place.hit, place.hitFlag, place.partition, place.partitionFlag};
  };
  EXPECT_THAT(locate(0), ElementsAre(1, 0, 1, 0));
  EXPECT_THAT(locate(2), ElementsAre(2, 1, 1, 1));
  EXPECT_THAT(locate(3), ElementsAre(2, 2, 2, 1));
  // There are five records, so index 5 is the first one past the end.
  EXPECT_EQ(Srv_GetLocation(pages[0], 5, &place, &version, error), TAV_END_OF_DATA);

  uint32_t index = 0;
  int32_t flag = 0;
  // Errors are returned as negative numbers, so that they can't be confused with an index.
  const auto find = [&](uint32_t list, uint32_t ordinal) {
    result = Srv_FindLocation(pages[0], list, ordinal, &index, &flag, &version, error);
    return result ? -result : static_cast<int32_t>(index);
  };
  // Lists 0 and 1 find the second chapter at 3, and list 2 finds the second hit at 2. List 3 gives
  // 4, the first hit below the second chapter.
  EXPECT_EQ(find(0, 2), 3);
  EXPECT_EQ(find(1, 2), 3);
  EXPECT_EQ(find(2, 2), 2);
  EXPECT_EQ(find(3, 2), 4);
  // There are only three hits, so 4 is too high, and 0 is too low because ordinals start at 1.
  EXPECT_EQ(find(2, 4), -TAV_END_OF_DATA);
  EXPECT_EQ(find(2, 0), -TAV_END_OF_DATA);
  EXPECT_EQ(find(4, 1), -TAV_END_OF_DATA);
  EXPECT_THAT(error, testing::StartsWith("End of data."));

  // Record 3 isn't in the second page, which shows records 1, 2 and 4. The result is the next one
  // that is there, at index 2, with flag 1. For a record that is in the page, as in the next call,
  // the flag is 0.
  EXPECT_EQ(Srv_MapRecord(pages[0], 3, pages[1], &index, &flag, &version, error), 0) << error;
  EXPECT_THAT((std::pair(index, flag)), testing::Pair(2, 1));
  EXPECT_EQ(Srv_FindRecordByID(pages[1], &five, &index, &flag, &version, error), 0) << error;
  EXPECT_THAT((std::pair(index, flag)), testing::Pair(2, 0));
  // The initial values differ from the expected ones, so a call that doesn't set them is noticed.
  uint32_t first = 9, length = 9;
  STAVID two{};
  EXPECT_EQ(Srv_GetRecordID(pages[0], 1, &two, &version, error), 0) << error;
  EXPECT_EQ(Srv_GetPagePartitionRange(pages[0], &two, &first, &length, &version, error), 0) << error;
  EXPECT_THAT((std::pair(first, length)), testing::Pair(1, 2));
  Srv_DestroyBinder(binder);
}

TEST_F(BinderTest, OpensAndClosesBranchesOfTheContents) {
  const STAVID section = AddLevel(tav, "Section"), chapter = AddLevel(tav, "Chapter", "Section");
  // A name of one letter has its closing mark at index 2 and becomes a chapter; longer names
  // become sections below it.
  for (const char* text : {"\7A\7", "\7A1\7 cat", "\7A2\7", "\7B\7", "\7B1\7"})
    Append(text, text[2] == '\7' ? chapter : section);
  const auto headings = [&] {
    std::string all;
    // Takes the name from between the parentheses: in "(A1) cat", the closing one is at 3, so two
    // characters from index 1 give "A1".
    for (const std::string& text : Read(pages[0])) all += text.substr(1, text.find(')') - 1) + ' ';
    return all;
  };
  for (const char* kind : {"[include:[toc,1][heading]]", "[include:[hittoc,1][heading]]"}) {
    // Index 10 is the first letter after "[include:[", so it tells "hittoc" from "toc". The
    // filtered contents show only headings with a hit in their branch. As "cat" is only in A1,
    // these are A and A1.
    const bool isFiltered = kind[10] == 'h';
    tagSRVBINDER* binder = OpenBinder("cat", {kind});
    ASSERT_EQ(result, 0) << error;
    EXPECT_EQ(headings(), isFiltered ? "A " : "A B ");
    ASSERT_EQ(Srv_AddChildren(pages[0], 0, 0, &version, error), 0) << error;
    EXPECT_EQ(headings(), isFiltered ? "A A1 " : "A A1 A2 B ");
    ASSERT_EQ(Srv_RemoveChildren(pages[0], 0, &version, error), 0) << error;
    EXPECT_EQ(headings(), isFiltered ? "A " : "A B ");
    // UINT32_MAX with 1 opens the whole contents at once, while the call above opened only the
    // branch of A.
    ASSERT_EQ(Srv_AddChildren(pages[0], UINT32_MAX, 1, &version, error), 0) << error;
    EXPECT_EQ(headings(), isFiltered ? "A A1 " : "A A1 A2 B B1 ");
    Srv_DestroyBinder(binder);
  }
}

TEST_F(BinderTest, ShowsNewHeadingsInOpenBranches) {
  const STAVID section = AddLevel(tav, "Section"), chapter = AddLevel(tav, "Chapter", "Section");
  const STAVID a = Append("\7A\7", chapter), a1 = Append("\7A1\7", section), b = Append("\7B\7", chapter);
  const STAVID b1 = Append("\7B1\7", section), text = Append("text");
  tagSRVBINDER* binder = OpenBinder("", {"[include:[toc,1]]"});
  ASSERT_EQ(result, 0) << error;
  tagSRVPAGE* const contents = pages[0];
  known[contents] = GetRecords(contents);
  // Opens only A; B stays closed. The page is already in `known`, so the events for the opened
  // headings are tested as well.
  ASSERT_EQ(Srv_AddChildren(contents, 0, 0, &version, error), 0) << error;
  // Checks the real contents and the list replayed from events, since either could be wrong alone.
  const auto expect = [&](const std::vector<STAVID>& headings) {
    std::vector<uint32_t> serials;
    for (const STAVID& heading : headings) serials.push_back(heading.serial);
    EXPECT_EQ(GetRecords(contents), serials);
    EXPECT_EQ(known[contents], serials);
  };
  // No page is given as the origin, so `contents` has to learn of the new heading like any other
  // page.
  const auto insert = [&](const STAVID& after) {
    tagSRVRECORD* record;
    EXPECT_EQ(Srv_CreateRecord(tav, nullptr, &after, nullptr, nullptr, &record, &version, error), 0) << error;
    return WriteAndClose(record, "\7new\7", section);
  };
  const auto setLevel = [&](const STAVID& id, const STAVID& level) {
    tagSRVRECORD* record;
    ASSERT_EQ(Srv_OpenRecord(tav, nullptr, &id, &record, &version, error), 0) << error;
    WriteAndClose(record, "\7changed\7", level);
  };
  // `third` is missing from the expected list because it is below B, which is closed.
  const STAVID first = insert(a), second = insert(a1), third = insert(b);
  expect({a, first, a1, second, b});
  setLevel(text, section);
  setLevel(first, {});
  expect({a, a1, second, b});
  setLevel(first, section);
  setLevel(b, section);  // the headings below it are now below `a`, too
  expect({a, first, a1, second, b, third, b1, text});
  Destroy(tav, second);
  setLevel(text, {});
  setLevel(b1, chapter);
  expect({a, first, a1, b, third, b1});
  // `text` is first visible as a chapter of its own and then moves below `b1`. It must remain
  // visible, although no call has opened `b1`.
  setLevel(text, chapter);
  setLevel(text, section);  // is now the only heading below `b1`
  expect({a, first, a1, b, third, b1, text});
  Srv_DestroyBinder(binder);
}

// The binder is reused on purpose. It can reuse results that it already knows, so the same query
// text must give a different count after the field has been renamed. A field that no longer exists
// gives no hits, and not an error.
TEST_F(BinderTest, FindsItemsByTheirCurrentNames) {
  const STAVID title = AddField("Title", 1, 5);
  Append(MemoryInfobase::MakeBeginTag(title) + "cat" + MemoryInfobase::MakeEndTag(title));
  tagSRVBINDER* binder = OpenBinder("", {"[include:[hitrecords]]"});
  const auto count = [&](const char* query) {
    EXPECT_EQ(Srv_ChangeQuery(binder, query, nullptr, nullptr, &version, error), 0) << error;
    return Count(pages[0]).view;
  };
  EXPECT_EQ(count("[field,Tit*]"), 1u);
  ASSERT_EQ(Srv_RenameItem(tav, SRV_FIELD, "Title", "Name", &version, error), 0) << error;
  EXPECT_EQ(count("[field,Tit*]"), 0u);
  EXPECT_EQ(count("[field,Na*]"), 1u);
  STAVID id;
  ASSERT_EQ(Srv_RemoveItem(tav, SRV_FIELD, "Name", &id, &version, error), 0) << error;
  EXPECT_EQ(count("[field,Na*]"), 0u);
  Srv_DestroyBinder(binder);
}

TEST_F(BinderTest, RemovesFormerHeadingsFromTheContents) {
  const STAVID chapter = AddLevel(tav, "Chapter");
  const STAVID heading = Append("\7A\7", chapter);
  // The second depth is the largest uint32_t, at which adding 1 would wrap around to 0.
  for (const char* contents : {"[include:[toc,1]]", "[include:[toc,4294967295]]"}) {
    tagSRVBINDER* binder = OpenBinder("", {contents});
    // The record loses its level first and gets it back afterwards, so the second description
    // starts with a heading again.
    for (const STAVID& level : {STAVID{}, chapter}) {
      tagSRVRECORD* record;
      ASSERT_EQ(Srv_OpenRecord(tav, nullptr, &heading, &record, &version, error), 0) << error;
      WriteAndClose(record, "\7A\7", level);
      EXPECT_EQ(Count(pages[0]).view, IsNone(level) ? 0u : 1u) << contents;
    }
    Srv_DestroyBinder(binder);
  }
}

TEST_F(BinderTest, SelectedBranchesAffectOnlyTheirOwnBinder) {
  const STAVID chapter = AddLevel(tav, "Chapter");
  Append("\7A\7", chapter);
  const uint32_t inA = Append("cat dog").serial;
  Append("\7B\7", chapter);
  const uint32_t inB = Append("cat dog").serial, turned = Append("dog and then a cat").serial;
  tagSRVBINDER* own = OpenBinder("", {"[include:[toc,1]]", "[include:[hitrecords]]"});
  // Saved because opening the other binder replaces the contents of `pages`.
  tagSRVPAGE *const contents = pages[0], *const ownHits = pages[1];
  tagSRVBINDER* other = OpenBinder("", {"[include:[hitrecords]]"});
  // The contents show only A and B, so index 1 is B. Its branch has the records `inB` and
  // `turned`.
  ASSERT_EQ(Srv_TagChildren(contents, 1, 1, &version, error), 0) << error;

  // `turned` has both words, but "dog" comes first and other words are in between, so neither
  // phrase matches it. This shows that word order and distance are still respected when a search
  // is limited to branches.
  const struct {
    std::string query;
    std::vector<uint32_t> selected, everywhere;
  } kCases[] = {
      {"cat", {inB, turned}, {inA, inB, turned}},
      {"c*", {inB, turned}, {inA, inB, turned}},
      {"[orderedprox,0:cat dog]", {inB}, {inA, inB}},
      {"[orderedprox,0:dog cat]", {}, {}},
  };
  const auto ask = [&](tagSRVBINDER* binder, tagSRVPAGE* hits, const std::string& query) {
    EXPECT_EQ(Srv_ChangeQuery(binder, query.c_str(), nullptr, nullptr, &version, error), 0) << error;
    return GetRecords(hits);
  };
  // Both binders are asked in turn with the same search, so a result for selected branches that
  // leaked into the other binder would show up here.
  for (const auto& [query, selected, everywhere] : kCases) {
    EXPECT_EQ(ask(own, ownHits, "[selected]" + query), selected) << query;
    EXPECT_EQ(ask(other, pages[0], query), everywhere) << query;
  }
  Srv_DestroyBinder(own);
  Srv_DestroyBinder(other);
}

TEST_F(BinderTest, KeepsTheSelectedBranches) {
  const STAVID chapter = AddLevel(tav, "Chapter");
  Append("\7A\7", chapter);
  const uint32_t inA = Append("cat").serial;
  const STAVID b = Append("\7B\7", chapter);
  const uint32_t inB = Append("cat").serial;
  tagSRVBINDER* binder =
      OpenBinder("", {"[include:[toc,1]]", "[include:[hitrecords]]", "[include:[toctagged]]"});
  const std::vector<tagSRVPAGE*> shown = pages;
  const auto selectBranch = [&](uint32_t heading, int32_t on) {
    ASSERT_EQ(Srv_TagChildren(shown[0], heading, on, &version, error), 0) << error;
  };
  selectBranch(1, 1);
  ASSERT_EQ(Srv_ChangeQuery(binder, "[selected]cat", nullptr, nullptr, &version, error), 0) << error;
  // The selection moves from B to A without a new query. A refresh must still use the branches
  // that were selected when the query was made, so the hit in B stays. Only the next query uses A.
  selectBranch(0, 1);
  selectBranch(1, 0);
  ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
  EXPECT_THAT(GetRecords(shown[1]), ElementsAre(inB));
  ASSERT_EQ(Srv_ChangeQuery(binder, "[selected]cat", nullptr, nullptr, &version, error), 0) << error;
  EXPECT_THAT(GetRecords(shown[1]), ElementsAre(inA));

  selectBranch(1, 1);
  const std::vector<uint32_t> selected = GetRecords(shown[2]);
  tagSRVRECORD* record;
  ASSERT_EQ(Srv_OpenRecord(tav, shown[2], &b, &record, &version, error), 0) << error;
  // The record is no longer a heading, but it was edited in the page of selected branches, and so
  // it must stay there.
  WriteAndClose(record, "B");
  EXPECT_EQ(GetRecords(shown[2]), selected);
  Srv_DestroyBinder(binder);
}

// A user who has corrected a hit must be able to continue typing in it, even if it no longer matches the
// query.
TEST_F(BinderTest, KeepsEditedRecordsInThePage) {
  const STAVID one = Append("cat"), two = Append("cat cat cat cat");
  Append("dog");
  const uint32_t four = Append("cat cat").serial;
  // Both pages have the same description, but edits are made only through the first. The second
  // shows what the result is without them.
  for (const bool isSorted : {false, true}) {
    SCOPED_TRACE(isSorted);
    const char* const description =
        isSorted ? "[sort:[relevance]][include:[hitrecords]]" : "[include:[hitrecords]]";
    tagSRVBINDER* binder = OpenBinder("[rank,9:[sum:cat]]", {description, description});
    const std::vector<tagSRVPAGE*> shown = pages;
    const std::vector<uint32_t> hits = GetRecords(shown[0]);
    tagSRVRECORD* record;
    uint32_t index = 0;
    ASSERT_EQ(Srv_CreateRecord(tav, shown[0], &two, nullptr, &index, &record, &version, error), 0) << error;
    const STAVID made = WriteAndClose(record, "bird");
    std::vector<uint32_t> kept = hits;
    // The new record is expected right after its predecessor in the order of the page, sorted or
    // not, although "bird" isn't a hit.
    kept.insert(std::ranges::find(kept, two.serial) + 1, made.serial);
    EXPECT_EQ(kept[index], made.serial);
    EXPECT_EQ(GetRecords(shown[0]), kept);

    ASSERT_EQ(Srv_OpenRecord(tav, shown[0], &one, &record, &version, error), 0) << error;
    WriteAndClose(record, "car");
    // Neither saving nor refreshing may remove the edited records.
    ASSERT_EQ(Srv_Commit(tav, nullptr, nullptr, &version, error), 0) << error;
    ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
    EXPECT_EQ(GetRecords(shown[0]), kept);
    EXPECT_THAT(GetRecords(shown[1]), testing::UnorderedElementsAre(two.serial, four));

    // Setting the same description again is what finally removes them, and then both pages agree.
    ASSERT_EQ(Srv_ChangePage(shown[0], description, &version, error), 0) << error;
    EXPECT_EQ(GetRecords(shown[0]), GetRecords(shown[1]));
    Srv_DestroyBinder(binder);
    // Restores the texts for the second pass.
    Destroy(tav, made);
    ASSERT_EQ(Srv_OpenRecord(tav, nullptr, &one, &record, &version, error), 0) << error;
    WriteAndClose(record, "cat");
  }
}

TEST_F(BinderTest, InvalidQueriesAndDescriptionsChangeNothing) {
  Append("a cat");
  // The first query of a binder is replaced by an empty one if it is invalid, so its map is empty.
  // A later invalid query is kept with its error instead, as the next check shows.
  tagSRVBINDER* binder = OpenBinder("[and:cat", {"[include:[hitrecords][fulltext]]"});
  ASSERT_EQ(result, 0) << error;
  const auto map = [&] {
    std::string nodes;
    // A lambda can only be converted to a function pointer if it captures nothing, so the string
    // is passed through `user`.
    const TavQueryMapProc proc = [](void* user, uint32_t kind, uint32_t, const char* text, uint32_t) {
      *static_cast<std::string*>(user) += std::to_string(kind) + text + ' ';
      return 1;
    };
    EXPECT_EQ(Srv_EnumQueryMap(binder, proc, &nodes, &version, error), 0) << error;
    return nodes;
  };
  EXPECT_EQ(map(), "");
  ASSERT_EQ(Srv_ChangeQuery(binder, "[and:cat dog", nullptr, nullptr, &version, error), 0) << error;
  EXPECT_THAT(map(), testing::HasSubstr("] expected at position 12"));
  ASSERT_EQ(Srv_ChangeQuery(binder, "cat", nullptr, nullptr, &version, error), 0) << error;

  // Positions count characters from 0. In "[include:[toc,x]]", the x is at 14. If something is
  // missing at the end, the position is the length of the text.
  const struct {
    const char *description, *message;
  } kCases[] = {
      {"[toc,1]", "Sort or Include expected at position 0"},
      {"cat", "Sort or Include expected at position 0"},
      {"[sort:[toc,1]]", "Unexpected Sort at position 6"},
      {"[include:[sort]]", "Unexpected Include at position 9"},
      {"[include:[toc,x]]", "Integer expected at position 14"},
      {"[include:[universe]", "] expected at position 19"},
      {"[sort,4000000000000:]", "Invalid sort count at position 6"},
      {"[sort:[fieldsort,Nothing]]", "Invalid sort name at position 17"},
      {"[include:[field,Nothing]]", "Invalid sort name at position 16"},
  };
  for (const auto& [description, message] : kCases) {
    EXPECT_EQ(Srv_ChangePage(pages[0], description, &version, error), 1) << description;
    EXPECT_THAT(error, testing::HasSubstr(message)) << description;
  }
  EXPECT_THAT(Read(pages[0]), ElementsAre("a cat"));
  tagSRVPAGE* page = nullptr;
  EXPECT_EQ(Srv_AddPage(binder, "[include", &page, &version, error), 1);
  EXPECT_EQ(page, nullptr);
  EXPECT_EQ(Srv_RemovePage(pages[0], &version, error), 0) << error;
  Srv_DestroyBinder(binder);

  // The first description is valid, but one invalid description is enough to make the whole call
  // fail, with neither a binder nor pages.
  EXPECT_EQ(OpenBinder("cat", {"", "[include"}), nullptr);
  EXPECT_EQ(result, 1);
  EXPECT_THAT(pages, testing::Each(nullptr));
}

TEST_F(BinderTest, QueryMapIgnoresChangesInCallbacks) {
  Append("a cat");
  struct Change {
    tagSRVBINDER* binder;
    std::string nodes;
  } change{OpenBinder("[and:cat [or:dog bird]]", {"[include:[hitrecords]]"}), ""};
  // The first callback already replaces the query, so "dog" and "bird" no longer belong to the
  // current one. They must still be reported, which means that the enumeration can't depend on the
  // current tree.
  const TavQueryMapProc proc = [](void* user, uint32_t, uint32_t, const char* text, uint32_t) {
    auto& [binder, nodes] = *static_cast<Change*>(user);
    EXPECT_EQ(Srv_ChangeQuery(binder, "cat", nullptr, nullptr, nullptr, nullptr), 0);
    nodes += text + std::string(" ");
    return 1;
  };
  EXPECT_EQ(Srv_EnumQueryMap(change.binder, proc, &change, &version, error), 0) << error;
  EXPECT_THAT(change.nodes, testing::ContainsRegex("cat .*dog .*bird "));
  Srv_DestroyBinder(change.binder);
}

// The file is replaced while it is open by a copy that was edited separately. The copy has two
// records with "cat", so a count of 2 shows that the new contents are searched.
TEST_F(BinderTest, SearchesTheEditionThatReplacedTheFile) {
  Append("cat");
  Commit(tav);
  std::filesystem::copy("Law.tav", "Edition.tav");
  tagSRVTAV* edition = Open("Edition.tav", 2);
  Write(edition, last, "cat");
  Commit(edition);
  Srv_CloseInfobase(edition);
  for (int i = 0; i < 5; ++i) Append("dog"), Commit(tav);  // now its version is higher than the copy's
  tagSRVBINDER* binder = OpenBinder("cat", {"[include:[hitrecords]]"});
  ASSERT_EQ(Count(pages[0]).view, 1u);
  std::filesystem::copy("Edition.tav", "Law.tav", std::filesystem::copy_options::overwrite_existing);
  // The replacement need not be noticed at once, so the query is repeated until the count changes
  // or the time is up.
  for (storage::RetryTimer retryTimer; Count(pages[0]).view == 1 && retryTimer.WaitForRetry();)
    ASSERT_EQ(Srv_ChangeQuery(binder, "cat", nullptr, nullptr, &version, error), 0) << error;
  EXPECT_EQ(Count(pages[0]).view, 2u);
  Srv_DestroyBinder(binder);
}

// Unlike an edition, this file was created separately and not copied from the open one. The query
// must fail with a message, and not return hits from a different infobase.
TEST_F(BinderTest, DoesntSearchInfobaseThatWasReplacedByAnother) {
  Append("cat");
  Commit(tav);
  Srv_CloseInfobase(CreateSaved("Rebuilt.tav"));
  tagSRVBINDER* binder = OpenBinder("cat", {"[include:[hitrecords]]"});
  std::filesystem::copy("Rebuilt.tav", "Law.tav", std::filesystem::copy_options::overwrite_existing);
  for (storage::RetryTimer retryTimer; result == 0 && retryTimer.WaitForRetry();)
    result = Srv_ChangeQuery(binder, "cat", nullptr, nullptr, &version, error);
  EXPECT_THAT(error, common::HasMessage(msg::kReplacedByAnother));
  Srv_DestroyBinder(binder);
}

TEST_F(BinderTest, CanSearchWhileARecordIsBeingEdited) {
  const STAVID one = Append("a cat");
  tagSRVBINDER* binder = OpenBinder("cat", {"[include:[hitrecords][fulltext]]"});
  // This record is added after the binder was opened. It isn't found while the other record is
  // open, but the same query finds it once that record has been written.
  Append("a dog");
  tagSRVRECORD* record;
  ASSERT_EQ(Srv_OpenRecord(tav, pages[0], &one, &record, &version, error), 0) << error;
  ASSERT_EQ(Srv_ChangeQuery(binder, "[or:cat dog]", nullptr, nullptr, &version, error), 0) << error;
  EXPECT_THAT(Read(pages[0]), ElementsAre("a cat"));
  WriteAndClose(record, "a bird");
  ASSERT_EQ(Srv_ChangeQuery(binder, "[or:cat dog]", nullptr, nullptr, &version, error), 0) << error;
  EXPECT_THAT(Read(pages[0]), ElementsAre("a dog"));
  Srv_DestroyBinder(binder);
}

TEST_F(BinderTest, LocksRecordsForOtherWindowsUntilTheyAreWritten) {
  const STAVID one = Append("one");
  Append("two");
  tagSRVBINDER* binder = OpenBinder("", {"", ""});
  ASSERT_EQ(Srv_Commit(tav, nullptr, nullptr, &version, error), 0) << error;
  ASSERT_EQ(Srv_LockPageRecords(pages[0], 0, 1, &version, error), 0) << error;
  // The range may go beyond the end, but it includes record 0, which the other page has locked.
  // Starting at record 1 avoids the conflict.
  EXPECT_EQ(Srv_LockPageRecords(pages[1], 0, 5, &version, error), 1);
  EXPECT_THAT(error, testing::StartsWith("This record is already locked in another window."));
  EXPECT_EQ(Srv_LockPageRecords(pages[1], 1, 5, &version, error), 0) << error;
  ASSERT_EQ(Srv_Commit(tav, nullptr, nullptr, &version, error), 0) << error;
  // Succeeds because the commit has released the locks of both pages.
  EXPECT_EQ(Srv_LockPageRecords(pages[1], 0, 5, &version, error), 0) << error;
  tagSRVRECORD* record;
  ASSERT_EQ(Srv_OpenRecord(tav, pages[1], &one, &record, &version, error), 0) << error;
  WriteAndClose(record, "1");
  // Writing a record releases only its own lock, so record 1 is still locked by the second page.
  EXPECT_EQ(Srv_LockPageRecords(pages[0], 0, 1, &version, error), 0) << error;
  EXPECT_EQ(Srv_LockPageRecords(pages[0], 1, 1, &version, error), 1);
  // A range of no records gives up the locks that the page still has.
  EXPECT_EQ(Srv_LockPageRecords(pages[1], 0, 0, &version, error), 0) << error;
  EXPECT_EQ(Srv_LockPageRecords(pages[0], 1, 1, &version, error), 0) << error;
  Srv_DestroyBinder(binder);
}

// A client that closes all of its binders in each callback. This must always be possible.
class ClosingClientTest : public PagesTest {
 public:
  using PagesTest::tav;
  void OnEvent(const Event&) override {
    // The list is emptied before the first binder is destroyed, so a nested event finds nothing
    // left to destroy, and no binder is destroyed twice.
    for (tagSRVBINDER* binder : std::exchange(binders, {})) Srv_DestroyBinder(binder);
  }
  std::vector<tagSRVBINDER*> binders;
};

// Each call must survive the loss of the binders that it is working on. An empty `binders`
// afterwards proves that the callback has really run.
TEST_F(ClosingClientTest, CanCloseEverythingInCallbacks) {
  Append("one");
  Append("two");
  const auto open = [&] {
    binders.clear();
    for (int i = 0; i < 3; ++i) binders.push_back(OpenBinder("one", {"", "[include:[hitrecords]]"}));
  };
  open();
  Append("three");
  EXPECT_THAT(binders, IsEmpty());
  open();
  ASSERT_EQ(Srv_ChangeQuery(binders[1], "two", nullptr, nullptr, &version, error), 0) << error;
  EXPECT_THAT(binders, IsEmpty());
  open();
  ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
  EXPECT_THAT(binders, IsEmpty());

  ASSERT_EQ(Srv_Commit(tav, nullptr, nullptr, &version, error), 0) << error;
  open();
  // Goes further than the events: while a page is being read, it destroys the binder of this page
  // and closes the infobase. The read must still return without an error.
  const SrvRecordTextProc close = [](void* user, const tagTAVID*, const void*, uint32_t) -> int32_t {
    static_cast<ClosingClientTest*>(user)->OnEvent({});
    Srv_CloseInfobase(static_cast<ClosingClientTest*>(user)->tav);
    return 1;
  };
  EXPECT_EQ(Srv_ReadPageRecords(pages[0], 0, 9, 0, close, this, &version, error), 0) << error;
  EXPECT_EQ(Srv_DestroyInfobase(session, "Law.tav", error), 0) << error;
}

}  // namespace
}  // namespace retrieval
