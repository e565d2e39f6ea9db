#include "manager/testing/manager_test.h"

namespace manager {
namespace {

using RecordTest = ManagerTest;

TEST_F(RecordTest, WritesSeveralRecordsInOneStream) {
  const tagTAVID first = AddRecord("first"), wanted = {77, 0, 1, 1};
  AddRecord("last", &first);
  tagTAVPAGE* page = MakePage();
  tagTAVRECORD* record;
  ASSERT_EQ(Tav_CreatePageRecord(page, &first, &wanted, &record, nullptr), TAV_OK);
  WriteText(record, "a");
  ASSERT_EQ(Tav_WriteRecordA(record, TXR_RECORD_BREAK, 0, 0), TAV_OK);
  WriteText(record, "b");
  tagTAVID second, id;
  ASSERT_EQ(Tav_CloseRecord(record, &second), TAV_OK);
  EXPECT_EQ(ReadPage(page), "first/first|first/a|first/b|first/last");
  EXPECT_EQ(Tav_GetRecordID(page, 1, &id), TAV_OK);
  EXPECT_EQ(id, wanted);
  EXPECT_EQ(Tav_CreateRecord(tav, nullptr, &wanted, &record), TAV_EXISTS);

  ASSERT_EQ(Tav_OpenPageRecord(page, &second, &record), TAV_OK);
  WriteText(record, "B");
  ASSERT_EQ(Tav_CloseRecord(record, nullptr), TAV_OK);
  EXPECT_EQ(ReadPage(page, 2, 1), "first/B");
  uint32_t version = 0;
  EXPECT_EQ(Tav_GetRecordVersion(page, &second, &version), TAV_OK);
  EXPECT_EQ(version, 2u);
  ASSERT_EQ(Tav_DestroyPageRecord(page, &second), TAV_OK);
  EXPECT_EQ(ReadPage(page), "first/first|first/a|first/last");
}

TEST_F(RecordTest, ContinuesAfterPageOrBinderIsClosed) {
  for (const bool isWholeBinderClosed : {false, true}) {
    tagTAVBINDER* binder;
    tagTAVPAGE* page = MakePage("[universe]", &binder);
    tagTAVRECORD* record;
    ASSERT_EQ(Tav_CreatePageRecord(page, nullptr, nullptr, &record, nullptr), TAV_OK);
    if (isWholeBinderClosed)
      Tav_DestroyBinder(binder);
    else
      Tav_RemovePage(page);
    ASSERT_EQ(Tav_WriteRecordA(record, TXR_RECORD_BREAK, 0, 0), TAV_OK) << Tav_GetErrorA();
    EXPECT_EQ(Tav_CloseRecord(record, nullptr), TAV_OK);
  }
}

// Whichever server call fails, the client must get the error, and the record must keep its old text.
TEST_F(RecordTest, FailureKeepsOldText) {
  const tagTAVID id = AddRecord("good text");
  tagTAVPAGE* page = MakePage();
  const std::string longText(2000, 'x');
  for (const char* entry : {"Srv_WriteRecord", "Srv_CloseRecord", "Srv_CreateRecord"}) {
    SCOPED_TRACE(entry);
    tagTAVRECORD* record;
    ASSERT_EQ(Tav_OpenPageRecord(page, &id, &record), TAV_OK);
    script->failingCalls[entry] = TAV_REFUSED;
    int32_t result = WriteText(record, longText);
    // The first record is complete. Only the next one can't be created.
    if (std::string(entry) == "Srv_CreateRecord") {
      ASSERT_EQ(Tav_WriteRecordA(record, TXR_RECORD_BREAK, 0, 0), TAV_REFUSED);
      EXPECT_EQ(WriteText(record, "more"), TAV_REFUSED);
      EXPECT_EQ(Tav_CloseRecord(record, nullptr), TAV_REFUSED);
      EXPECT_EQ(ReadPage(page).size(), 10 + 1 + longText.size());
      break;
    }
    if (result == TAV_OK) result = Tav_WriteRecordA(record, TXR_END_PARA, 0, 0);
    EXPECT_EQ(Tav_CloseRecord(record, nullptr), TAV_REFUSED);
    EXPECT_EQ(FirstLine(), "Server says 100%1.");
    EXPECT_EQ(ReadPage(page), "good text/good text");
  }
  EXPECT_EQ(Tav_CommitA(tav, nullptr, nullptr), TAV_OK) << "nothing is open any more";
}

TEST_F(RecordTest, OpenRecordPreventsSaving) {
  AddRecord("kept");
  ASSERT_EQ(Tav_CommitA(tav, nullptr, nullptr), TAV_OK);
  tagTAV* other = OpenWithRights(TAV_RIGHT_WRITE);
  tagTAVRECORD* record;
  ASSERT_EQ(Tav_CreateRecord(other, nullptr, nullptr, &record), TAV_OK);
  WriteText(record, "lost");
  EXPECT_EQ(Tav_CommitA(other, nullptr, nullptr), TAV_FAILED);
  EXPECT_EQ(FirstLine(), "A record or object is currently open.  Close them and try again.");
  EXPECT_EQ(Tav_UpdateIndexA(other, nullptr, nullptr), TAV_FAILED);
  Tav_CloseInfobase(other);
}

struct Source : tagTAVREAD {
  std::string text;
};
struct Target : tagTAVWRITE {
  std::string text;
  size_t limit;
};

TEST(RecordText, UsesCallbacksOfClient) {
  Target target = {{[](tagTAVWRITE* writer, const void* bytes, uint32_t count) {
                     auto& target = *static_cast<Target*>(writer);
                     if (target.text.size() + count > target.limit) return 0;
                     target.text.append(static_cast<const char*>(bytes), count);
                     return 1;
                   }},
                   "",
                   4000};
  const std::string words(1500, 'w');
  tagTAVTXR* txr;
  ASSERT_EQ(Tav_BeginWriteTxr(&target, &txr), TAV_OK);
  ASSERT_EQ(Tav_WriteTxr(txr, TXR_TEXT, reinterpret_cast<uintptr_t>(words.data()), words.size()), TAV_OK);
  ASSERT_EQ(Tav_WriteTxr(txr, TXR_END_PARA, 0, 0), TAV_OK);
  ASSERT_EQ(Tav_EndWriteTxr(txr), TAV_OK);
  EXPECT_EQ(Tav_EndWriteTxr(nullptr), TAV_OK);

  // The text fills exactly two blocks, so the third block is empty.
  Source source = {{[](tagTAVREAD* reader, void* buffer, uint32_t size) {
                     auto& text = static_cast<Source*>(reader)->text;
                     const size_t count = text.copy(static_cast<char*>(buffer), size);
                     text.erase(0, count);
                     return static_cast<uint32_t>(count);
                   }},
                   target.text + std::string(2048 - target.text.size(), 'z')};
  std::string read;
  const auto token = [](void* user, uint32_t code, uintptr_t a, uintptr_t b) {
    auto& read = *static_cast<std::string*>(user);
    read += code == TXR_TEXT       ? std::string(reinterpret_cast<const char*>(a), b)
            : code == TXR_END_PARA ? "."
                                   : "?";
    return 1;
  };
  ASSERT_EQ(Tav_ReadTxr(&source, token, &read), TAV_OK) << Tav_GetErrorA();
  EXPECT_EQ(read, words + "." + std::string(2048 - target.text.size(), 'z'));

  target.limit = 0;
  ASSERT_EQ(Tav_BeginWriteTxr(&target, &txr), TAV_OK);
  Tav_WriteTxr(txr, TXR_TEXT, reinterpret_cast<uintptr_t>("x"), 1);
  EXPECT_EQ(Tav_EndWriteTxr(txr), TAV_FAILED);

  const tagTAVID id = {5, 0, 0x12345678, 300};
  uint8_t bytes[17];
  tagTAVID back;
  void* end = Tav_CompressID(bytes, &id);
  EXPECT_EQ(Tav_DecompressID(bytes, &back), end);
  EXPECT_EQ(back, id);
}

}  // namespace
}  // namespace manager
