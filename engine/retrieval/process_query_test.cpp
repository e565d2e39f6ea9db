// Tests queries that clients monitor, cancel and replace while others use the engine.
#include "engine/retrieval/process_query.h"

#include <atomic>
#include <functional>
#include <thread>

#include "engine/model/global_engine_lock.h"
#include "engine/retrieval/test_pages.h"

namespace retrieval {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

// The answers of the client are lambdas. The engine takes only a function pointer and a user
// pointer, so the address of the std::function travels as the user pointer and must stay valid for
// as long as the engine may call back.
class ProcessQueryTest : public PagesTest {
 protected:
  using Answer = std::function<int32_t(uint32_t code, uintptr_t value)>;

  static int32_t Proc(void* user, uint32_t code, uintptr_t value) {
    return (*static_cast<Answer*>(user))(code, value);
  }
  // Passes the address of a parameter, which exists only until this method returns. Queries
  // started with Srv_BeginAsyncQuery therefore use an Answer that lives in the test itself.
  int32_t Change(tagSRVBINDER* binder, const char* query, Answer answer) {
    return Srv_ChangeQuery(binder, query, Proc, &answer, &version, error);
  }
  // Sorts the first page and calls `answer` for each progress report. The inner lambda captures
  // nothing, because only then does it convert to a plain function pointer. It also checks that
  // sorting reports no other code than TAV_QUERY_WORKING.
  int32_t Sort(const std::string& includes, std::function<int32_t()> answer) {
    const TavQueryProc ask = [](void* user, uint32_t code, uintptr_t) {
      EXPECT_EQ(code, uint32_t{TAV_QUERY_WORKING});
      return (*static_cast<std::function<int32_t()>*>(user))();
    };
    return Srv_ChangePageEx(pages[0], ("[sort:[fieldsort,Title]]" + includes).c_str(), ask, &answer, &version,
                            error);
  }
  // Record i contains "word" with i modulo 700, then "odd" or "even", then "cat". With a count of
  // 50, this gives word0 to word49, 25 records with "odd", 25 with "even" and 50 with "cat". The
  // expected counts in the tests depend on this.
  void AppendMany(int count) {
    for (int i = 0; i < count; ++i)
      Append("word" + std::to_string(i % 700) + (i % 2 ? " odd" : " even") + " cat");
    // A failed ASSERT leaves only this helper, so the calling test continues.
    ASSERT_EQ(Srv_Commit(tav, nullptr, nullptr, &version, error), 0) << error;
  }
  // Lets a test run code in the middle of an engine call that sends a notification.
  void OnEvent(const Event&) override {
    if (onEvent) onEvent();
  }
  std::function<void()> onEvent;
  static constexpr char kHits[] = "[include:[hitrecords]]";
};

TEST_F(ProcessQueryTest, AppliesResultsOnlyIfTheClientAgrees) {
  AppendMany(50);
  tagSRVBINDER* binder = OpenBinder("odd", {kHits});
  ASSERT_EQ(Count(pages[0]).view, 25u);

  int callCount = 0;
  std::vector<uint32_t> codes;
  EXPECT_EQ(Change(binder, "cat",
                   [&](uint32_t code, uintptr_t value) {
                     // Other codes are answered with 0, which lets the query continue.
                     if (code != TAV_QUERY_DONE) return 0;
                     EXPECT_EQ(value, 50u);
                     // While a query waits for the client's answer, its binder can't be given
                     // another query.
                     EXPECT_EQ(Srv_ChangeQuery(binder, "even", nullptr, nullptr, nullptr, error),
                               TAV_REFUSED);
                     Srv_DestroyBinder(binder);  // this call is refused, too
                     // A positive answer makes the engine ask again. The first two calls return 1
                     // and the third returns 0, so the result is applied after exactly three
                     // calls.
                     return ++callCount < 3 ? 1 : 0;
                   }),
            0)
      << error;
  EXPECT_EQ(callCount, 3);
  EXPECT_EQ(Count(pages[0]).view, 50u);

  // A negative answer to either code cancels the query. The page then still shows the 50 records
  // of "cat", not the 25 of "odd".
  for (const uint32_t refused : {TAV_QUERY_DONE, TAV_QUERY_PARTIAL}) {
    EXPECT_EQ(Change(binder, "odd", [&](uint32_t code, uintptr_t) { return code == refused ? -1 : 0; }), 1);
    EXPECT_THAT(error, StartsWith("Current operation has been canceled."));
    EXPECT_EQ(Count(pages[0]).view, 50u);
  }

  // Unlike the other tests with asynchronous queries, this one hasn't called
  // Srv_SetContentSession, and the query can't start. Updating or ending a query that didn't start
  // fails as well.
  Answer nothing = [](uint32_t, uintptr_t) { return 0; };
  EXPECT_EQ(Srv_BeginAsyncQuery(binder, "odd", Proc, &nothing, &version, error), 1);
  EXPECT_THAT(error, StartsWith("A thread failed to start."));
  EXPECT_EQ(Srv_UpdateAsyncQuery(binder, "odd", &version, error), 1);
  EXPECT_EQ(Srv_EndAsyncQuery(binder, 0, &version, error), 1);
  Srv_DestroyBinder(binder);
}

TEST_F(ProcessQueryTest, CanBeCanceledWhileOthersSave) {
  AppendMany(50);
  // Prepares a later state of the same infobase, with one more record. The copy is closed before
  // the callback puts it in place of the original file.
  std::filesystem::copy("Law.tav", "Later.tav");
  tagSRVTAV* later = Open("Later.tav", 2);
  Write(later, {}, "cat");
  Commit(later);
  Srv_CloseInfobase(later);
  tagSRVBINDER* binder = OpenBinder("odd", {kHits});
  int callCount = 0;
  // Replaces the file during the query, as if someone else had saved, and cancels at the same
  // moment. The cancellation must win: the client gets its message and isn't asked again.
  const Answer saveAndCancel = [&](uint32_t, uintptr_t) {
    ++callCount;
    std::filesystem::copy_file("Later.tav", "Law.tav", std::filesystem::copy_options::overwrite_existing);
    return -1;
  };
  EXPECT_EQ(Change(binder, "cat", saveAndCancel), 1);
  EXPECT_THAT(error, StartsWith("Current operation has been canceled."));
  EXPECT_EQ(callCount, 1);

  // While this thread has temporarily released the lock, another thread must restart its work because its
  // data is outdated.
  Srv_SetContentSession(session);
  std::thread other;
  Answer cancel = [&](uint32_t, uintptr_t) {
    // A second call would return 0 and be noticed by the check of the count, which must stay at 1
    // although the work is restarted.
    if (++callCount > 1) return 0;
    other = std::thread([] { engine::GlobalEngineLock::Get().StampDateThrown(); });
    // Gives the other thread time to stamp the change before this callback returns.
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    return -1;
  };
  callCount = 0;
  EXPECT_EQ(Srv_BeginAsyncQuery(binder, "word1*", Proc, &cancel, &version, error), 0) << error;
  // The thread is created in the callback, so joining it works only if the callback ran before
  // Srv_BeginAsyncQuery returned.
  other.join();
  EXPECT_EQ(callCount, 1);
  EXPECT_EQ(Srv_EndAsyncQuery(binder, 1, &version, error), 0) << error;
  Srv_DestroyBinder(binder);
}

TEST_F(ProcessQueryTest, SucceedsWithLittleMemoryAndManyUnsavedChanges) {
  AppendMany(50);
  // These records aren't committed, so the query has to find them among the unsaved changes: 50
  // saved and 50 unsaved records contain "cat".
  for (int i = 0; i < 50; ++i) Append("cat " + std::string(3000, 'x'));
  tagSRVBINDER* binder = OpenBinder("", {kHits});
  // The limit is lowered only after the records and the binder exist, so that it affects just the
  // query. The checks up to its restoration are EXPECTs, because an ASSERT would leave the test
  // with the low limit still set.
  storage::PageCache::SetMemoryLimit(100 * storage::kPageSize, true);
  EXPECT_TRUE(storage::PageCache::IsMemoryLow());
  EXPECT_EQ(Change(binder, "cat", [](uint32_t, uintptr_t) { return 0; }), 0) << error;
  storage::PageCache::RestoreMemoryLimit();
  EXPECT_EQ(Count(pages[0]).view, 100u);
  Srv_DestroyBinder(binder);
}

TEST_F(ProcessQueryTest, CanEvaluateSeveralTexts) {
  AppendMany(50);
  Srv_SetContentSession(session);
  tagSRVBINDER* binder = OpenBinder("even", {kHits});
  std::vector<uintptr_t> found;
  Answer answer = [&](uint32_t code, uintptr_t value) {
    if (code == TAV_QUERY_DONE) found.push_back(value);
    // Other threads can use the engine now.
    if (code == TAV_QUERY_PARTIAL) std::thread([&] { EXPECT_EQ(Count(pages[0]).size, 0u); }).join();
    return 0;
  };
  ASSERT_EQ(Srv_BeginAsyncQuery(binder, "word1*", Proc, &answer, &version, error), 0) << error;
  ASSERT_EQ(Srv_UpdateAsyncQuery(binder, "[and:word1* odd]", &version, error), 0) << error;
  ASSERT_EQ(Srv_UpdateAsyncQuery(binder, "[and:word1*  odd]", &version, error), 0) << error;
  // "word1*" matches word1 and word10 to word19, which are 11 records. Of these, 1, 11, 13, 15, 17
  // and 19 are odd, which leaves 6. The third text differs only by a space but is reported, too.
  EXPECT_THAT(found, ElementsAre(11, 6, 6));
  // The page keeps the 25 records of "even" until the query is ended.
  EXPECT_EQ(Count(pages[0]).view, 25u);
  // The result includes changes that were made in the meantime.
  const STAVID gone = last;
  Append("word1 odd");
  ASSERT_EQ(Srv_UpdateIndex(tav, nullptr, nullptr, &version, error), 0) << error;
  ASSERT_EQ(Srv_EndAsyncQuery(binder, 0, &version, error), 0) << error;
  // The six odd records and the one just added.
  EXPECT_EQ(Count(pages[0]).view, 7u);

  ASSERT_EQ(Srv_BeginAsyncQuery(binder, "cat", Proc, &answer, &version, error), 0) << error;
  // Ending with 1 discards the result, so the page doesn't change to the 50 records with "cat".
  ASSERT_EQ(Srv_EndAsyncQuery(binder, 1, &version, error), 0) << error;
  EXPECT_EQ(Count(pages[0]).view, 7u);
  Destroy(tav, gone);
  Srv_DestroyBinder(binder);
}

// If the infobase changes while pages are being built, they are built again. A client that is notified of the
// new pages can't end the query a second time.
TEST_F(ProcessQueryTest, CanStillBeAppliedIfItsPagesAreBuiltAgain) {
  const STAVID title = AddField("Title", 1, 5);
  AppendMany(50);
  Append("odd " + MemoryInfobase::MakeBeginTag(title) + "cat" + MemoryInfobase::MakeEndTag(title));
  Srv_SetContentSession(session);
  tagSRVBINDER* binder = OpenBinder("", {"[sort:[fieldsort,Title]][include:[hitrecords]]"});
  Answer answer = [](uint32_t, uintptr_t) { return 0; };
  ASSERT_EQ(Srv_BeginAsyncQuery(binder, "odd", Proc, &answer, &version, error), 0) << error;

  // Simulates changes by other users: the first three time slices throw TAV_CHANGED, and later
  // ones do nothing.
  class Changes final : public storage::ShareTime {
   public:
    Changes() : ShareTime(1) {}
    uint32_t left = 3;

   private:
    void TimeSlice() override {
      // The comparison keeps the unsigned counter from wrapping around once it has reached 0.
      if (left > 0 && left--) throw common::CException(TAV_CHANGED, "");
    }
  } changes;
  InfobaseQueryBackend& infobase = static_cast<CBinder&>(*binder).searchedInfobase;
  // Set only after the query has started, so that the exceptions interrupt Srv_EndAsyncQuery. It
  // must be removed again before `changes` goes out of scope.
  infobase.SetTimeObj(&changes);
  int32_t again = 0;
  // Runs when the client is notified, while the outer Srv_EndAsyncQuery is still active.
  onEvent = [&] { again = Srv_EndAsyncQuery(binder, 0, nullptr, nullptr); };
  EXPECT_EQ(Srv_EndAsyncQuery(binder, 0, &version, error), 0) << error;
  infobase.SetTimeObj(nullptr);
  EXPECT_EQ(changes.left, 0u);
  EXPECT_EQ(again, TAV_REFUSED);
  // 25 records from AppendMany and the one with a title contain "odd".
  EXPECT_EQ(Count(pages[0]).view, 26u);
  Srv_DestroyBinder(binder);
}

TEST_F(ProcessQueryTest, CancelingASortLeavesThePageUnchanged) {
  const STAVID title = AddField("Title", 1, 5);
  const std::string text = "odd " + std::string(30'000, 'x');  // uses several pages of the file
  // "b" comes first, so sorting by title must swap the two records and a changed page can be
  // recognized.
  for (const char* word : {"b", "a"})
    Append(text + MemoryInfobase::MakeBeginTag(title) + word + MemoryInfobase::MakeEndTag(title));
  Commit(tav);
  tagSRVBINDER* binder = OpenBinder("odd", {"[include:[hitrecords][fulltext]]"});
  const std::vector<std::string> before = Read(pages[0]);
  uint32_t callCount = 0;
  // The canceled sort must come first, because the successful one changes the page.
  for (const bool isCancelled : {true, false}) {
    callCount = 0;
    const int32_t sorted =
        Sort("[include:[hitrecords][fulltext]]", [&] { return ++callCount, -isCancelled; });
    EXPECT_GT(callCount, 0u);
    EXPECT_EQ(sorted, isCancelled ? TAV_FAILED : TAV_OK) << error;
    EXPECT_EQ(Read(pages[0]) == before, isCancelled);
  }
  // If the new description has the same order, the records aren't read again.
  const std::vector<std::string> sorted = Read(pages[0]);
  uint32_t repeatedCallCount = 0;
  EXPECT_EQ(Sort("[include:[fulltext][hitrecords]]", [&] { return ++repeatedCallCount, 0; }), TAV_OK);
  EXPECT_LT(repeatedCallCount, callCount);
  EXPECT_EQ(Read(pages[0]), sorted);
  Srv_DestroyBinder(binder);
}

TEST_F(ProcessQueryTest, NeverFindsDeletedRecordsWhileOthersWork) {
  AppendMany(2000);
  Srv_SetContentSession(session);
  std::atomic<bool> isDone = false;
  std::thread others([&] {
    // The thread has its own error buffer and passes no version, because the main thread uses the
    // shared ones at the same time.
    char problem[SRV_ERROR_SIZE] = "";
    const STAVID after = last;
    for (int i = 0; i < 200 && !isDone; ++i) {
      tagSRVRECORD* record = nullptr;
      STAVID id{};
      EXPECT_EQ(Srv_CreateRecord(tav, nullptr, &after, nullptr, nullptr, &record, nullptr, problem), 0)
          << problem;
      // The temporary records contain neither a word with "w" nor "odd" or "even", so the count
      // must be 2000 whether or not one of them exists at the moment.
      EXPECT_EQ(Srv_WriteRecord(record, "cat", 3, nullptr, problem), 0) << problem;
      EXPECT_EQ(Srv_CloseRecord(record, nullptr, &id, 1, problem), 0) << problem;
      EXPECT_EQ(Srv_DestroyRecord(tav, nullptr, &id, nullptr, problem), 0) << problem;
      std::this_thread::sleep_for(std::chrono::milliseconds(3));
    }
  });
  tagSRVBINDER* binder = OpenBinder("", {kHits});
  Answer answer = [](uint32_t, uintptr_t) { return 0; };
  for (int i = 0; i < 20; ++i) {
    EXPECT_EQ(Srv_BeginAsyncQuery(binder, "[and:w* [or:odd even]]", Proc, &answer, &version, error), 0)
        << error;
    EXPECT_EQ(Srv_EndAsyncQuery(binder, 0, &version, error), 0) << error;
    EXPECT_EQ(Count(pages[0]).view, 2000u);
  }
  // Must be set before joining, so that the thread stops early instead of finishing its 200
  // rounds.
  isDone = true;
  others.join();
  Srv_DestroyBinder(binder);
}

TEST_F(ProcessQueryTest, EndsWhenItsInfobaseIsClosed) {
  AppendMany(50);
  tagSRVBINDER* binder = OpenBinder("", {kHits});
  tagSRVTAV* open = tav;
  EXPECT_EQ(Change(binder, "cat",
                   [&](uint32_t, uintptr_t) {
                     // The exchange leaves null behind, so a further call of the callback doesn't
                     // pass the closed handle again.
                     Srv_CloseInfobase(std::exchange(open, nullptr));
                     return 0;
                   }),
            1);
  EXPECT_EQ(Srv_DestroyInfobase(session, "Law.tav", error), 0) << error;
}

TEST_F(ProcessQueryTest, ClientsCanChangeRecordsWhileTheyAreSorted) {
  const STAVID title = AddField("Title", 1, 5);
  for (int i = 0; i < 40; ++i)
    Append("odd " + std::string(3000, 'a') + MemoryInfobase::MakeBeginTag(title) + "b" +
           MemoryInfobase::MakeEndTag(title));
  Commit(tav);
  tagSRVBINDER* binder = OpenBinder("odd", {kHits});
  // Runs `meanwhile` at the first progress report only. Later reports are answered with 0, so that
  // the action isn't repeated.
  const auto sortMeanwhile = [&](std::function<int32_t()> meanwhile) {
    return Sort(kHits, [&] { return meanwhile ? std::exchange(meanwhile, nullptr)() : 0; });
  };

  // A record that was edited in the page stays there, although it no longer matches the query.
  tagSRVRECORD* record;
  ASSERT_EQ(Srv_OpenRecord(tav, pages[0], &last, &record, &version, error), 0) << error;
  WriteAndClose(record, "even");
  EXPECT_NE(sortMeanwhile([] { return -1; }), 0);
  EXPECT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
  EXPECT_EQ(Count(pages[0]).view, 40u);

  // The deleted record disappears from the page, and the sort still succeeds with the other 39.
  EXPECT_EQ(sortMeanwhile([&] { return Destroy(tav, last), 0; }), 0) << error;
  EXPECT_EQ(Count(pages[0]).view, 39u);
  EXPECT_EQ(sortMeanwhile([&] { return Srv_ChangePage(pages[0], kHits, &version, error); }), 0) << error;
  // None of these records contains "cat", so the page is empty if the new query has taken effect.
  EXPECT_EQ(sortMeanwhile([&] { return Srv_ChangeQuery(binder, "cat", nullptr, nullptr, &version, error); }),
            0)
      << error;
  EXPECT_EQ(Count(pages[0]).view, 0u);
  Srv_DestroyBinder(binder);

  binder = OpenBinder("odd", {kHits});
  // Removing the page during its sort still counts as success, whereas destroying the whole
  // binder, as below, makes the sort fail. Each case needs a new binder, because the previous one
  // has lost its page.
  EXPECT_EQ(sortMeanwhile([&] { return Srv_RemovePage(pages[0], nullptr, nullptr); }), 0) << error;
  Srv_DestroyBinder(binder);
  binder = OpenBinder("odd", {kHits});
  EXPECT_NE(sortMeanwhile([&] { return Srv_DestroyBinder(binder), 0; }), 0);
}

}  // namespace
}  // namespace retrieval
