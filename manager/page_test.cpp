/*
 * Tests that pages show current data despite their caches, and that clients may do nearly anything
 * in callbacks. One test makes thousands of random edits and compares each page with what the
 * scripted server renders; others count server calls to prove that the cache is used. The rest
 * cover stopped reads, handles closed during callbacks, and queries that fail, are canceled or run
 * asynchronously. Data is read through the public functions, while `script` records server calls
 * and makes chosen ones fail.
 */
#include <functional>
#include <random>

#include "manager/binder.h"
#include "manager/infobase_rollback_api.h"
#include "manager/testing/manager_test.h"
#include "platform/test_seed.h"

namespace manager {
namespace {

class PageTest : public ManagerTest {
 protected:
  // Compares the records that the manager returns with the server's current data. Reads each record
  // separately. If several records were read at once, all those after the first one missing from the cache
  // would come from the server, and outdated ones in the cache would go unnoticed.
  void ExpectUpToDate(tagTAVPAGE* page) {
    tagTAVCOUNT count;
    TAV_INIT(count);
    ASSERT_EQ(Tav_GetCount(page, &count), TAV_OK);
    // The server's own handle bypasses the manager, so the expected text can't come from the cache
    // being tested.
    tagSRVPAGE* handle = static_cast<CPage*>(page)->handle;
    // The first index after the reported count must be the end on the server too; otherwise a
    // count that is too small would hide missing records.
    EXPECT_EQ(Render(handle, count.view), "(end)");
    for (uint32_t i = 0; i < count.view; ++i)
      EXPECT_EQ(ReadPage(page, i, 1), Render(handle, i)) << "record " << i;
  }
};

TEST_F(PageTest, NeverReturnsOutdatedRecords) {
  const uint32_t seed = platform::GetTestSeed();
  // A failure prints the seed, which is needed to repeat the same sequence of steps.
  SCOPED_TRACE("seed " + std::to_string(seed));
  std::mt19937 random(seed);
  // Returns 0 to `below` - 1, so `below` must not be 0.
  const auto pick = [&](size_t below) { return static_cast<uint32_t>(random() % below); };
  // Being this small, the cache keeps discarding records, which creates gaps between cached ones.
  CSystem::Get().records = std::make_unique<RecordCache>(1200);  // enough for a few records

  std::vector<tagTAVID> ids;
  for (int i = 0; i < 12; ++i) ids.push_back(AddRecord("start " + std::to_string(i)));
  tagTAVBINDER* binders[2];
  // The first binder gets a second page below, so a query change or a tag there must reach two
  // pages, while the second binder's page stays independent.
  std::vector<tagTAVPAGE*> pages = {MakePage("[universe]", &binders[0]), MakePage("[hits]", &binders[1])};
  pages.emplace_back();
  ASSERT_EQ(Tav_AddPageA(binders[0], "[hits]", &pages.back()), TAV_OK);

  for (int step = 0; step < 3000 && !HasFailure(); ++step) {
    tagTAVPAGE* page = pages[pick(pages.size())];
    const uint32_t at = pick(ids.size());
    // The step number makes each text unique, so outdated text can't match by chance.
    const std::string text = std::string(pick(40), 'a' + char(pick(3))) + " " + std::to_string(step);
    tagTAVRECORD* record = nullptr;
    // More than 20 records force a removal, which keeps the list short. Of the 12 values, 9 to 11
    // fall through to the default and read; 1 and 2 share a case, so edits in a page are twice as
    // likely as other changes.
    switch (ids.size() > 20 ? 3 : pick(12)) {
      case 0:
        // The pointer into `ids` is used before `push_back` can move the elements.
        ids.push_back(AddRecord(text, &ids[at]));
        break;
      case 1:  // changes a record in a page; the server then notifies only the other pages
      case 2: {
        const tagTAVID level = {pick(2), 0, 0, 0};
        ASSERT_EQ(Tav_OpenPageRecord(page, &ids[at], &record), TAV_OK);
        Tav_WriteRecordA(record, TXR_LEVEL_ID, reinterpret_cast<uintptr_t>(&level), 0);
        WriteText(record, text);
        ASSERT_EQ(Tav_CloseRecord(record, nullptr), TAV_OK);
        break;
      }
      case 3:
        // Keeps at least four records, so `pick(ids.size())` stays valid.
        if (ids.size() < 5) break;
        ASSERT_EQ(Tav_DestroyPageRecord(page, &ids[at]), TAV_OK);
        ids.erase(ids.begin() + at);
        break;
      case 4:
        ASSERT_EQ(Tav_ChangeQueryA(binders[pick(2)], std::string(1 + pick(2), 'a' + char(pick(3))).c_str(),
                                   nullptr, nullptr),
                  TAV_OK);
        break;
      case 5:
        // The counts 0 to 4 remove single records from the cache, while 0xFFFFFFFF clears the
        // page. Both branches of `RemoveCachedRecords` are exercised.
        ASSERT_EQ(Tav_TagRecord(page, int(pick(2)), pick(10), pick(2) ? pick(5) : 0xFFFFFFFF), TAV_OK);
        break;
      case 6:
        ASSERT_EQ(Tav_ChangePageA(page, pick(2) ? "[universe]" : "[hits]"), TAV_OK);
        break;
      case 7:
        ASSERT_EQ(Tav_CommitA(tav, nullptr, nullptr), TAV_OK);
        break;
      case 8: {  // the client adds a record while it is reading
        // The read has already fetched text when this record appears. It must not put that
        // outdated text in the cache afterwards.
        std::function<void()> edit = [&] { ids.push_back(AddRecord(text, &ids[at])); };
        const auto editOnce = [](void* user, uint32_t, uintptr_t, uintptr_t) {
          // Emptied before it is called, so later tokens of the same read don't add more records.
          if (auto once = std::exchange(*static_cast<std::function<void()>*>(user), nullptr)) once();
          return 1;
        };
        // The result isn't checked, because the random position may lie after the end of a page
        // with few hits.
        Tav_ReadPageRecordsA(page, pick(ids.size()), 1 + pick(4), editOnce, &edit);
        break;
      }
      default: {  // reads a part of the page, so that the cache has gaps
        std::string part;
        Tav_ReadPageRecordsA(page, pick(ids.size()), 1 + pick(4), TakeText, &part);
      }
    }
    // Checking after about a third of the steps lets several changes pile up. Checking each time
    // would refill the cache and hide errors that need an older entry.
    if (pick(3) == 0) ExpectUpToDate(pages[pick(pages.size())]);
  }
  for (tagTAVPAGE* page : pages) ExpectUpToDate(page);
}

TEST_F(PageTest, CachesUnchangedData) {
  for (const char* text : {"one", "two", "three"}) AddRecord(text);
  tagTAVPAGE* page = MakePage();
  EXPECT_EQ(ReadPage(page), "one/one|one/two|one/three");
  EXPECT_EQ(ReadPage(page, 1, 2), "one/two|one/three");
  // The second read starts in the middle of the page and is still answered from what the first one
  // cached.
  EXPECT_EQ(script->TakeCallCount("Srv_ReadPageRecords"), 1);

  // Reading after the end of the page returns the same error whether or not the number of records is cached.
  std::string text;
  EXPECT_EQ(Tav_ReadPageRecordsA(page, 3, 1, TakeText, &text), TAV_END_OF_DATA);
  tagTAVCOUNT count;
  TAV_INIT(count);
  // The second request must come from the cache, so that the read after it runs with a known
  // number of records.
  for (int i = 0; i < 2; ++i) EXPECT_EQ(Tav_GetCount(page, &count), TAV_OK);
  EXPECT_EQ(script->TakeCallCount("Srv_GetCount"), 1);
  EXPECT_EQ(Tav_ReadPageRecordsA(page, 3, 1, TakeText, &text), TAV_END_OF_DATA);
  EXPECT_EQ(text, "");
  // Asking for more records than remain isn't an error as long as the first one exists.
  EXPECT_EQ(ReadPage(page, 2, 50), "one/three");
}

TEST_F(PageTest, LockedRecordsCountAsModified) {
  AddRecord("one");
  // Saves the new record, so that only the lock can make the infobase count as modified.
  ASSERT_EQ(Tav_CommitA(tav, nullptr, nullptr), TAV_OK);
  tagTAVPAGE* page = MakePage();
  // Locking one record sets the flag, and passing 0 for both values releases the locks and resets
  // it.
  for (const auto& [first, count, isModified] : {std::tuple(0u, 1u, 1), {0u, 0u, 0}}) {
    ASSERT_EQ(Tav_LockPageRecords(page, first, count), TAV_OK);
    EXPECT_EQ(Tav_IsModified(tav), isModified);
  }
}

TEST_F(PageTest, ShowsSavedTextAfterRollback) {
  const tagTAVID id = AddRecord("one");
  ASSERT_EQ(Tav_CommitA(tav, nullptr, nullptr), TAV_OK);
  tagTAVPAGE* page = MakePage();
  const std::string saved = ReadPage(page);
  tagTAVRECORD* record = nullptr;
  ASSERT_EQ(Tav_OpenPageRecord(page, &id, &record), TAV_OK);
  WriteText(record, "another");
  ASSERT_EQ(Tav_CloseRecord(record, nullptr), TAV_OK);
  // The rollback must undo the lock as well as the text, or the infobase would still count as
  // modified.
  ASSERT_EQ(Tav_LockPageRecords(page, 0, 1), TAV_OK);
  EXPECT_NE(ReadPage(page), saved);
  ASSERT_EQ(Tav_Rollback(tav), TAV_OK);
  EXPECT_FALSE(Tav_IsModified(tav));
  EXPECT_EQ(ReadPage(page), saved);
}

TEST_F(PageTest, StopsReadingWhenClientRequestsIt) {
  AddRecord("one");
  AddRecord("two");
  tagTAVPAGE* page = MakePage();
  struct Client {
    uint32_t last;  // the token after which the client stops reading
    int tokensAfterStop = -1;
  };
  const auto stop = [](void* user, uint32_t token, uintptr_t, uintptr_t) {
    auto& client = *static_cast<Client*>(user);
    // Stays at -1 until the chosen token arrives, which makes it 0 and the return value 0. Each
    // token that still follows would raise it to 1 or more. Before the stop, -1 makes the callback
    // return 1.
    client.tokensAfterStop += client.tokensAfterStop >= 0 || token == client.last;
    return int(client.tokensAfterStop < 0);
  };
  // One token lies inside a record and the other at its end, so reading is stopped in both places.
  for (const uint32_t last : {TXR_TEXT, TXR_RECORD_BREAK}) {
    ASSERT_EQ(Tav_RefreshInfobase(tav), TAV_OK);  // clears the cache
    // The first call reads from the server, which reports that it was canceled. The second one uses the
    // cache.
    for (const int32_t result : {TAV_FAILED, TAV_OK}) {
      Client client{last};
      EXPECT_EQ(Tav_ReadPageRecordsA(page, 0, 2, stop, &client), result);
      EXPECT_EQ(client.tokensAfterStop, 0) << last;
      // The canceled read must not leave half a record in the cache. This full read also fills the
      // cache for the second round.
      EXPECT_EQ(ReadPage(page), "one/one|one/two");
    }
  }
}

// Clients may close any handle in any callback. The address sanitizer and the scripted server's list of
// handles detect if something is used after it was closed, or closed in the wrong order.
TEST_F(PageTest, ClosesAnythingInAnyCallback) {
  struct Client {
    tagTAVSESSION* session;
    tagTAV* tav;
    tagTAVBINDER* binder;
    tagTAVPAGE* page;
    tagTAVPAGEEVENT* pageHandler;
    tagTAVEVENT* handler;
    std::function<void()> act;  // called only once
    int heard = 0;
    void Act() {
      // Closing something may raise further events. Emptying `act` first keeps them from closing
      // it again.
      if (auto once = std::exchange(act, nullptr)) once();
    }
  };
  const std::vector<std::pair<const char*, std::function<void(Client&)>>> closings = {
      {"page handler", [](Client& c) { Tav_UnregPageEventHandler(c.pageHandler); }},
      {"infobase handler", [](Client& c) { Tav_UnregisterEventHandler(c.handler); }},
      {"page", [](Client& c) { Tav_RemovePage(c.page); }},
      {"binder", [](Client& c) { Tav_DestroyBinder(c.binder); }},
      {"infobase", [](Client& c) { Tav_CloseInfobase(c.tav); }},
      {"session", [](Client& c) { Tav_DestroySession(std::exchange(c.session, nullptr)); }},
      {"everything",
       [](Client& c) {
         // Goes from the inside out: the page owns its handler and the binder its page, so each
         // handle is closed while its owner still exists.
         Tav_UnregPageEventHandler(c.pageHandler);
         Tav_RemovePage(c.page);
         Tav_DestroyBinder(c.binder);
         Tav_CloseInfobase(c.tav);
       }},
  };
  static constexpr TavQueryProc progress = [](void* user, uint32_t, uintptr_t) -> int32_t {
    static_cast<Client*>(user)->Act();
    return 0;
  };
  const std::vector<std::pair<const char*, std::function<void(Client&)>>> callbacks = {
      {"page event", [](Client& c) { Tav_ChangeQueryA(c.binder, "o", nullptr, nullptr); }},
      {"query progress", [](Client& c) { Tav_ChangeQueryA(c.binder, "o", progress, &c); }},
      {"progress of a page's change", [](Client& c) { Tav_ChangePageExA(c.page, "[hits]", progress, &c); }},
      {"progress while the text changes",
       [](Client& c) { Tav_BeginAsyncQueryA(c.binder, "o", progress, &c); }},
      {"token",
       [](Client& c) {
         const auto token = [](void* user, uint32_t, uintptr_t, uintptr_t) {
           static_cast<Client*>(user)->Act();
           return 1;
         };
         Tav_ReadPageRecordsA(c.page, 0, 10, token, &c);
       }},
      {"infobase event", [](Client& c) { Tav_AddGroupA(c.tav, "group", nullptr, nullptr); }},
      {"renamed level's event",
       [](Client& c) {
         tagTAVSTYLE style;
         tagTAVPARA para;
         tagTAVCHARA format;
         TAV_INIT(style), TAV_INIT(para), TAV_INIT(format);
         para.mask = format.mask = UINT32_MAX;
         // Adding the level raises an event too. The action is set aside meanwhile, so that it
         // runs during the event of the rename.
         auto act = std::exchange(c.act, nullptr);
         Tav_AddLevelA(c.tav, "Part", "", &style, &para, &format, nullptr, nullptr);
         c.act = std::move(act);
         Tav_RenameLevelA(c.tav, "Part", "Book");
       }},
      {"commit progress",
       [](Client& c) {
         const auto progress = [](void* user, uint32_t, const char*) {
           static_cast<Client*>(user)->Act();
           return 1;
         };
         Tav_CommitA(c.tav, progress, &c);
       }},
  };
  AddRecord("one");
  AddRecord("two");
  ASSERT_EQ(Tav_CommitA(tav, nullptr, nullptr), TAV_OK);

  // Combines 8 callbacks with 7 closings, which gives 56 rounds.
  for (const auto& [callbackName, cause] : callbacks) {
    for (const auto& [closingName, close] : closings) {
      SCOPED_TRACE(std::string("closing the ") + closingName + " in a " + callbackName);
      Client client = {};
      // Each round has a session of its own, so closing it leaves the fixture's infobase alone.
      ASSERT_EQ(Tav_CreateSession(&client.session), TAV_OK);
      client.tav = OpenWithRights(0xFFFFFFFF, client.session);
      const char* description = "[universe]";
      ASSERT_EQ(Tav_CreateBinderA(client.tav, "x", 1, &description, &client.page, &client.binder), TAV_OK);
      const auto onPage = [](void* user, uint32_t, uint32_t, uint32_t) {
        auto& client = *static_cast<Client*>(user);
        ++client.heard;
        client.Act();
      };
      const auto onInfobase = [](void* user, uint32_t, uintptr_t, uintptr_t) {
        static_cast<Client*>(user)->Act();
      };
      tagTAVPAGEEVENT* second;
      Tav_RegPageEventHandler(client.page, onPage, &client, &client.pageHandler);
      // A second handler on the same page makes the list go on after the first handler has closed
      // something, which is where a destroyed handler or page would be touched.
      Tav_RegPageEventHandler(client.page, onPage, &client, &second);
      Tav_RegisterEventHandler(client.tav, 0xFFFFFFFF, onInfobase, &client, &client.handler);
      // Set after the handlers are registered, so nothing during the setup can trigger it. `close`
      // is copied by name because lambdas can't capture structured bindings before C++20.
      client.act = [&, close = close] { close(client); };
      cause(client);
      EXPECT_FALSE(client.act) << "the callback was never called";
      // Null if the action has already destroyed the session. Otherwise this also cleans up
      // whatever the round left open.
      if (client.session) Tav_DestroySession(client.session);
    }
  }
}

TEST_F(PageTest, ClosedPageSendsNoFurtherTokens) {
  AddRecord(std::string(600, 'x').c_str());  // too long for a single token
  struct Client {
    tagTAVPAGE* page;
    int tokens = 0;
  } client{MakePage()};
  const auto token = [](void* user, uint32_t, uintptr_t, uintptr_t) {
    auto& client = *static_cast<Client*>(user);
    // The callback still returns 1 to go on, so it is the closed page alone that must end the
    // reading.
    if (++client.tokens == 1) Tav_RemovePage(client.page);
    return 1;
  };
  Tav_ReadPageRecordsA(client.page, 0, 1, token, &client);
  EXPECT_EQ(client.tokens, 1);
}

TEST_F(PageTest, HandlersCanRemoveThemselves) {
  struct Listener {
    tagTAVPAGEEVENT* handler;
    std::string* heard;
    char name;
    bool removesItself;
  };
  std::string heard;
  tagTAVPAGE* page = MakePage();
  // The list is complete before any address is taken, since the handlers keep pointers to its
  // elements.
  std::vector<Listener> listeners = {
      {nullptr, &heard, 'a', true}, {nullptr, &heard, 'b', false}, {nullptr, &heard, 'c', true}};
  for (Listener& listener : listeners) {
    const auto listen = [](void* user, uint32_t, uint32_t, uint32_t) {
      auto& self = *static_cast<Listener*>(user);
      *self.heard += self.name;
      if (self.removesItself) Tav_UnregPageEventHandler(self.handler);
    };
    Tav_RegPageEventHandler(page, listen, &listener, &listener.handler);
  }
  AddRecord("one");
  AddRecord("two");
  // The first record is heard by all three, even though "a" is removed while the list is being
  // walked. Only "b" is left to hear the second one.
  EXPECT_EQ(heard, "abcb");
}

TEST_F(PageTest, FailedQueryKeepsPreviousOne) {
  tagTAVBINDER* binder;
  MakePage("[hits]", &binder);
  ASSERT_EQ(Tav_ChangeQueryA(binder, "one", nullptr, nullptr), TAV_OK);
  EXPECT_EQ(Tav_ChangeQueryA(binder, "error", nullptr, nullptr), TAV_FAILED);
  EXPECT_STREQ(Tav_GetErrorA(), "The query is wrong.");
  EXPECT_STREQ(Tav_GetBinderQueryA(binder), "one");

  // An empty query is skipped only if the previous query was also empty and succeeded.
  ASSERT_EQ(Tav_ChangeQueryA(binder, "", nullptr, nullptr), TAV_OK);
  script->calls.clear();
  // A null query counts as an empty one, so this repeats the query above and needs no server call.
  EXPECT_EQ(Tav_ChangeQueryA(binder, nullptr, nullptr, nullptr), TAV_OK);
  EXPECT_EQ(script->TakeCallCount("Srv_ChangeQueryEx"), 0);
  EXPECT_EQ(Tav_ChangeQueryA(binder, "error", nullptr, nullptr), TAV_FAILED);
  EXPECT_EQ(Tav_ChangeQueryA(binder, "", nullptr, nullptr), TAV_OK);
  // The failed query and the empty one after it. The binder's text is still empty after the
  // failure, so comparing the text alone would wrongly skip the second call.
  EXPECT_EQ(script->TakeCallCount("Srv_ChangeQueryEx"), 2);
}

TEST_F(PageTest, AppliesAsyncQueryWhenItEnds) {
  AddRecord("one");
  AddRecord("two");
  tagTAVBINDER* binder;
  tagTAVPAGE* page = MakePage("[hits]", &binder);
  // Cancels first, so the binder must come out with its old, empty query and be ready for another
  // asynchronous one.
  for (int32_t cancel : {1, 0}) {
    ASSERT_EQ(Tav_BeginAsyncQueryA(binder, "t", nullptr, nullptr), TAV_OK);
    ASSERT_EQ(Tav_UpdateAsyncQueryA(binder, "tw"), TAV_OK);
    EXPECT_EQ(Tav_BeginAsyncQueryA(binder, "o", nullptr, nullptr), TAV_REFUSED);  // only one at a time
    // The text typed so far isn't the binder's query until the end.
    EXPECT_STREQ(Tav_GetBinderQueryA(binder), "");
    ASSERT_EQ(Tav_EndAsyncQuery(binder, cancel), TAV_OK);
    EXPECT_STREQ(Tav_GetBinderQueryA(binder), cancel ? "" : "tw");
  }
  EXPECT_EQ(ReadPage(page), "one/two!");
  // If the client cancels an evaluation, the binder keeps the previous results and their query.
  const auto cancelQuery = [](void*, uint32_t code, uintptr_t) { return code == TAV_QUERY_PARTIAL ? -1 : 0; };
  ASSERT_EQ(Tav_BeginAsyncQueryA(binder, "t", cancelQuery, nullptr), TAV_OK);
  ASSERT_EQ(Tav_UpdateAsyncQueryA(binder, "one"), TAV_OK);
  // Ending succeeds although the evaluation was canceled; only the query that is kept, "tw" and
  // not "one", shows it.
  ASSERT_EQ(Tav_EndAsyncQuery(binder, 0), TAV_OK);
  EXPECT_STREQ(Tav_GetBinderQueryA(binder), "tw");
  // Destroying the binder ends a running query first.
  ASSERT_EQ(Tav_BeginAsyncQueryA(binder, "t", nullptr, nullptr), TAV_OK);
  Tav_DestroyBinder(binder);
}

TEST_F(PageTest, KeepsPageIfServerCannotRemoveIt) {
  tagTAVPAGE* page = MakePage();
  script->failingCalls["Srv_RemovePage"] = TAV_FAILED;
  EXPECT_EQ(Tav_RemovePage(page), TAV_FAILED);
  // The failed removal must not have marked the page as closed. It still has to receive this
  // record's event and show the new text, and can then be removed by a second attempt.
  AddRecord("one");
  EXPECT_EQ(ReadPage(page), "one/one");
  EXPECT_EQ(Tav_RemovePage(page), TAV_OK);
}

}  // namespace
}  // namespace manager
