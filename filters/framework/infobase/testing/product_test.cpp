// Tests the infobase writer and reader as programs use them, through the finished framework library.
#include <gmock/gmock.h>

#include "filters/filter_framework_interface.h"
#include "platform/test_folder.h"

namespace {

using testing::ElementsAre;
using Texts = std::vector<std::string>;

constexpr const char* kAll = "[include:[universe][fulltext]]";

// Collects one string per record. A break starts a new string, and text is appended to the last
// one, so the vector must already hold a string when the first text arrives. This is why callers
// begin with `Texts(1)`. The result 1 lets the reading go on, while 0 would stop it.
int TakeText(void* texts, uint32_t token, uintptr_t a, uintptr_t b) {
  if (token == TXR_RECORD_BREAK) static_cast<Texts*>(texts)->emplace_back();
  if (token == TXR_TEXT) static_cast<Texts*>(texts)->back().append(reinterpret_cast<const char*>(a), b);
  return 1;
}

class InfobaseFilters : public platform::TestFolder {
 protected:
  InfobaseFilters() {
    EXPECT_EQ(Tav_Initialize(0x409), TAV_OK);
    EXPECT_EQ(Tav_CreateSession(&manager_), TAV_OK);
    EXPECT_EQ(TavFlt_BeginToolSession(manager_, nullptr, 0x409, &tool_), 0);
    Make("a.tav", {"one", "two", "three"});
  }
  ~InfobaseFilters() override {
    // The tool session was begun with `manager_`, so it ends before the library is terminated.
    TavFlt_EndToolSession(tool_);
    Tav_Terminate();
  }

  // Writes all texts through one record handle, separated by record breaks, so three texts become
  // three records. As a void function, it can use ASSERT_EQ, which the constructor that calls it
  // cannot.
  void Make(const char* path, const Texts& texts) {
    tagTAV* infobase;
    tagTAVRECORD* record;
    ASSERT_EQ(Tav_CreateInfobaseA(manager_, path, nullptr, &infobase), TAV_OK);
    ASSERT_EQ(Tav_CreateRecord(infobase, nullptr, nullptr, &record), TAV_OK);
    for (const std::string& text : texts) {
      // Comparing addresses instead of contents omits the break only before the first element,
      // even if a later text is equal to it.
      if (&text != &texts.front()) Tav_WriteRecordA(record, TXR_RECORD_BREAK, 0, 0);
      Tav_WriteRecordA(record, TXR_TEXT, reinterpret_cast<uintptr_t>(text.data()), text.size());
    }
    EXPECT_EQ(Tav_CloseRecord(record, nullptr), TAV_OK);
    EXPECT_EQ(Tav_CommitA(infobase, nullptr, nullptr), TAV_OK);
    Tav_CloseInfobase(infobase);
  }
  tagTAV* Open(const char* path) {
    // If opening fails, the caller gets null, and `GetTexts` then returns a single empty string
    // instead of reading.
    tagTAV* infobase = nullptr;
    EXPECT_EQ(Tav_OpenInfobaseA(manager_, path, nullptr, &infobase), TAV_OK) << Tav_GetErrorA();
    return infobase;
  }
  // Reads the records of an infobase, beginning with the one at position `first`.
  static void Read(tagTAV* infobase, uint32_t first, TXRPROC proc, void* context) {
    tagTAVPAGE* page;
    tagTAVBINDER* binder;
    tagTAVCOUNT count{sizeof count};
    ASSERT_EQ(Tav_CreateBinderA(infobase, nullptr, 1, &kAll, &page, &binder), TAV_OK);
    EXPECT_EQ(Tav_GetCount(page, &count), TAV_OK);
    // The third argument is the number of records that remain: with three records and `first` = 1,
    // it is 2.
    EXPECT_EQ(Tav_ReadPageRecordsA(page, first, count.view - first, proc, context), TAV_OK);
    Tav_DestroyBinder(binder);
  }
  static Texts GetTexts(tagTAV* infobase) {
    Texts texts(1);
    if (infobase) Read(infobase, 0, TakeText, &texts);
    return texts;
  }

  tagTAVSESSION* manager_ = nullptr;
  tagTOOLSESSION* tool_ = nullptr;
};

TEST_F(InfobaseFilters, ConvertInfobaseToCopyAndToWordList) {
  for (const char* reader : {"Infobase", "InfobaseTerms"}) {
    const tagFLTFILENODE from{.file = "a.tav", .tool = reader}, to{.file = reader, .tool = "Infobase"};
    const tagFLTFILELIST input{.first = &from}, output{.first = &to};
    EXPECT_EQ(TavFlt_DoStepA(tool_, "Convert", nullptr, 0, nullptr, &input, &output), 0)
        << TavFlt_GetErrorA();
  }
  EXPECT_THAT(GetTexts(Open("Infobase")), ElementsAre("one", "two", "three"));
  // The terms arrive in alphabetical order within a single record. `TakeText` adds no separator,
  // so they run together.
  EXPECT_THAT(GetTexts(Open("InfobaseTerms")), ElementsAre("onethreetwo"));
}

TEST_F(InfobaseFilters, ImportIntoOpenInfobaseOrProcedure) {
  Make("b.tav", {"own"});
  tagTAV* const infobase = Open("b.tav");
  Texts taken(1);
  // Without a procedure, the records go into the open infobase. With `TakeText`, they go to
  // `taken` instead, so the second pass must not add them to the infobase again.
  for (const TXRPROC proc : {TXRPROC{}, TakeText}) {
    tagFLTSESSION* session = nullptr;
    ASSERT_EQ(TavFlt_BeginImportSessionA(tool_, nullptr, infobase, proc, &taken, &session), 0);
    EXPECT_EQ(TavFlt_ImportFileA(session, "Infobase", "a.tav"), 0) << TavFlt_GetErrorA();
    EXPECT_EQ(TavFlt_ImportFileA(session, "Infobase", "gone.tav"), TFERR_NOT_FOUND);
    EXPECT_THAT(TavFlt_GetErrorA(), testing::HasSubstr("Cannot Parse File 'gone.tav' because "));
    TavFlt_EndFilterSession(session);
  }
  // The imported records come before the one that the infobase already had.
  EXPECT_THAT(GetTexts(infobase), ElementsAre("one", "two", "three", "own"));
  EXPECT_THAT(taken, ElementsAre("one", "two", "three"));
  EXPECT_TRUE(Tav_IsModified(infobase));
}

TEST_F(InfobaseFilters, ContinueWithNextSourceAfterProcedureStopped) {
  struct Stopper {
    Texts texts = Texts(1);
    bool hasStopped = false;
  } stopper;
  const auto proc = [](void* context, uint32_t token, uintptr_t a, uintptr_t b) {
    Stopper& own = *static_cast<Stopper*>(context);
    TakeText(&own.texts, token, a, b);
    // Only the first text token gets 0. The token is compared first, so a record break doesn't set
    // `hasStopped`.
    return token == TXR_TEXT && !std::exchange(own.hasStopped, true) ? 0 : 1;
  };
  tagFLTSESSION* session = nullptr;
  ASSERT_EQ(TavFlt_BeginImportSessionA(tool_, nullptr, Open("a.tav"), proc, &stopper, &session), 0);
  EXPECT_EQ(TavFlt_ImportFileA(session, "Infobase", "a.tav"), TFERR_RECORD_STOPPED);
  // Drops the "one" that was taken before the stop.
  stopper.texts = Texts(1);
  EXPECT_EQ(TavFlt_ImportFileA(session, "Infobase", "a.tav"), 0);
  TavFlt_EndFilterSession(session);
  // The second import in the same session begins with a record break, which leaves the initial
  // string empty.
  EXPECT_THAT(stopper.texts, ElementsAre("", "one", "two", "three"));
}

TEST_F(InfobaseFilters, ExportSelectedRecordsFromSeveralInfobases) {
  Make("b.tav", {"four"});
  tagTAV *const first = Open("a.tav"), *const second = Open("b.tav");
  TXRPROC proc = nullptr;
  void* context = nullptr;
  tagFLTSESSION* session = nullptr;
  EXPECT_EQ(TavFlt_FromTavApiToFilterA(tool_, "Nobody", nullptr, first, &proc, &context, &session),
            TFERR_NO_TOOL);
  // The failed call has provided no session to work with, so this call must be rejected as well.
  EXPECT_EQ(TavFlt_ResetExportTav(session, second), TFERR_PARAMETER);

  ASSERT_EQ(TavFlt_FromTavApiToFilterA(tool_, "Infobase", nullptr, first, &proc, &context, &session), 0);
  EXPECT_EQ(TavFlt_OpenOutputFileA(session, "c.tav"), 0);
  // Starting at position 1 skips "one".
  Read(first, 1, proc, context);
  // `Read` sends breaks only between its own records. Without this one, "three" and "four" would
  // end up in the same record.
  EXPECT_EQ(proc(context, TXR_RECORD_BREAK, 0, 0), 1);
  // The session was begun for `first`, so it has to be switched before records of `second` arrive.
  EXPECT_EQ(TavFlt_ResetExportTav(session, second), 0);
  Read(second, 0, proc, context);
  EXPECT_EQ(TavFlt_CloseOutputFile(session), 0);
  TavFlt_EndFilterSession(session);
  EXPECT_THAT(GetTexts(Open("c.tav")), ElementsAre("two", "three", "four"));
}

}  // namespace
