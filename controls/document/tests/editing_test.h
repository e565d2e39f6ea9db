// A document window that can undo, and what its infobase holds.
#pragma once

#include "controls/document/testing/describe.h"
#include "controls/document/tests/document_test.h"
#include "controls/document/text/fragment_builder.h"
#include "controls/document_editing.h"

namespace document {

#define ASSERT_DONE(call) ASSERT_EQ(call, 0) << ZrCtrl_GetErrorA()

// What the window hears from the manager in the place of the truth (stand_ins.cpp).
struct SimulatedFailures {
  uint32_t rights = 0xFFFFFFFF;
  // So many calls that open, create or destroy a record go through, and the next one fails; negative for all.
  int writesBeforeFailure = -1;
  bool findsNoRecord = false;
  // What somebody else does right before the next lock, and before the next record is read.
  std::function<void()> beforeLock, beforeReading;
  // By so much the window's clock is ahead.
  int secondsPassed = 0;
};
extern SimulatedFailures simulated;

class EditingTest : public DocumentTest {
 protected:
  EditingTest() { Document_SetUndoLevels(window_, 1000); }
  ~EditingTest() override { simulated = {}; }

  // Random tests run so many times as long with DOCUMENT_ROUNDS in the environment.
  static uint32_t GetRoundCount() {
    const char* const rounds = std::getenv("DOCUMENT_ROUNDS");
    return rounds ? static_cast<uint32_t>(std::stoul(rounds)) : 1;
  }

  static Fragment ReadPageRecords(tagTAVPAGE* page) {
    tagTAVCOUNT count{sizeof count};
    RequireSuccess(Tav_GetCount(page, &count));
    Fragment records;
    for (uint32_t index = 0; index < count.view; ++index) {
      FragmentBuilder builder;
      RequireSuccess(Tav_ReadPageRecordsA(page, index, 1, FragmentBuilder::Proc, &builder));
      records.push_back(builder.Finish()->front());
    }
    return records;
  }

  // What is stored after a flush.
  Fragment FlushAndReadRecords() {
    EXPECT_EQ(Document_Flush(window_), 0) << ZrCtrl_GetErrorA();
    return ReadPageRecords(Sample().otherPage);
  }
  static Texts DescribeTexts(const Fragment& records) {
    Texts texts;
    for (const Record& record : records) texts.push_back(DescribeText(record));
    return texts;
  }
  Texts GetStoredTexts() { return DescribeTexts(FlushAndReadRecords()); }
  // With IDs, and all that is stored.
  Texts DescribeStoredRecords() {
    Texts texts;
    for (const Record& record : FlushAndReadRecords())
      texts.push_back(std::to_string(record.id.serial) + DescribeRecord(record));
    return texts;
  }

  // As the window has them, written or not. It keeps its selection, but not what was set for typing.
  static Fragment ReadWindowRecords(ZWND window) {
    tagDOCUMENTVIEWPOS place;
    Document_GetViewPos(window, &place);
    Document_SetSelection(window, DOCUMENT_END, DOCUMENT_END, 0, 0);
    FragmentBuilder builder(TokenOrder::kRange);
    Document_GetSelectionTxr(window, FragmentBuilder::Proc, &builder);
    Document_SetViewPos(window, &place);
    return *builder.Finish();
  }

  static constexpr char kShadow[] = "mine.sdw";
  // The next `Show` makes a new infobase.
  void StartOver() {
    Document_SetBinderPage(window_, nullptr);
    sample_.reset();
    for (const char* file : {"sample.tav", kShadow}) std::remove(file);
  }
  // A reader's notes on the infobase.
  void MakeShadow() {
    const tagTAVCREATEOPTIONSA options{
        .size = sizeof options, .flags = TAVCREATE_SHADOW, .master = Sample().infobase};
    tagTAV* made = nullptr;
    RequireSuccess(Tav_CreateInfobaseA(Tav_GetInfobaseSession(Sample().infobase), kShadow, &options, &made));
    RequireSuccess(Tav_CommitA(made, nullptr, nullptr));
    Tav_CloseInfobase(made);
  }

  // Closes the infobase, which forgets what is not saved, and shows it again as one of several users.
  void Reopen() {
    const Names names = Sample().names;
    Document_SetBinderPage(window_, nullptr);
    sample_.emplace("sample.tav", SampleInfobase::Existing{}).names = names;
    ASSERT_DONE(Document_SetBinderPage(window_, Sample().page));
  }
  void Save() { RequireSuccess(Tav_CommitA(Sample().infobase, nullptr, nullptr)); }

  void UndoAll() {
    while (Document_CanUndo(window_)) ASSERT_DONE(Document_Undo(window_));
  }
  void SelectAll() { Document_SetSelection(window_, DOCUMENT_END, DOCUMENT_END, 0, 0); }
};

}  // namespace document
