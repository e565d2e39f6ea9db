// Test fixture for editing: a document window that can undo changes, and functions that read the records from
// its infobase.
#pragma once

#include "controls/document/testing/record_description.h"
#include "controls/document/tests/document_test.h"
#include "controls/document/text/token_to_record_converter.h"
#include "controls/document_editing_api.h"

namespace document {

#define ASSERT_DONE(call) ASSERT_EQ(call, 0) << ZrCtrl_GetErrorA()

// Failures and other events that the functions in simulated_failures.cpp simulate. These functions replace
// those of the manager.
struct SimulatedFailures {
  uint32_t rights = 0xFFFFFFFF;
  // Number of records that can be opened, created or deleted before one of these calls fails. If negative,
  // none fails.
  int writesBeforeFailure = -1;
  bool findsNoRecord = false;
  // Actions of another user, which happen once: right before the next lock, and right before the next record
  // is read.
  std::function<void()> beforeLock, beforeReading;
  // Seconds to add to the time that the window gets from the system.
  int secondsPassed = 0;
};
extern SimulatedFailures simulated;

class EditingTest : public DocumentTest {
 protected:
  EditingTest() { Document_SetUndoLevels(window_, 1000); }
  ~EditingTest() override { simulated = {}; }

  // Returns how many times longer random tests should run. This can be set with the environment variable
  // DOCUMENT_ROUNDS.
  static uint32_t GetRoundCount() {
    const char* const rounds = std::getenv("DOCUMENT_ROUNDS");
    return rounds ? static_cast<uint32_t>(std::stoul(rounds)) : 1;
  }

  static Fragment ReadPageRecords(tagTAVPAGE* page) {
    tagTAVCOUNT count{sizeof count};
    RequireSuccess(Tav_GetCount(page, &count));
    Fragment records;
    for (uint32_t index = 0; index < count.view; ++index) {
      TokenToRecordConverter builder;
      RequireSuccess(Tav_ReadPageRecordsA(page, index, 1, TokenToRecordConverter::OnToken, &builder));
      records.push_back(builder.FinishFragment()->front());
    }
    return records;
  }

  // Writes all changes in the window to the infobase, and returns the records from there.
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
  // Describes everything that is stored in the records, including their IDs.
  Texts DescribeStoredRecords() {
    Texts texts;
    for (const Record& record : FlushAndReadRecords())
      texts.push_back(std::to_string(record.id.serial) + DescribeRecord(record));
    return texts;
  }

  // Returns the records as they are in the window, whether written or not. Keeps the selection, but not the
  // attributes that were set for typing.
  static Fragment ReadWindowRecords(ZWND window) {
    tagDOCUMENTVIEWPOS place;
    Document_GetViewPos(window, &place);
    Document_SetSelection(window, DOCUMENT_END, DOCUMENT_END, 0, 0);
    TokenToRecordConverter builder(TokenOrder::kRange);
    Document_GetSelectionTxr(window, TokenToRecordConverter::OnToken, &builder);
    Document_SetViewPos(window, &place);
    return *builder.FinishFragment();
  }

  static constexpr char kShadow[] = "mine.sdw";
  // Deletes the infobase. The next `ShowRecords` creates a new one.
  void StartOver() {
    Document_SetBinderPage(window_, nullptr);
    sample_.reset();
    for (const char* file : {"sample.tav", kShadow}) std::remove(file);
  }
  // Creates a shadow of the infobase: a separate file with a reader's notes and changes.
  void MakeShadow() {
    const tagTAVCREATEOPTIONSA options{
        .size = sizeof options, .flags = TAVCREATE_SHADOW, .master = Sample().infobase};
    tagTAV* made = nullptr;
    RequireSuccess(Tav_CreateInfobaseA(Tav_GetInfobaseSession(Sample().infobase), kShadow, &options, &made));
    RequireSuccess(Tav_CommitA(made, nullptr, nullptr));
    Tav_CloseInfobase(made);
  }

  // Closes the infobase, which discards unsaved changes. Then opens it again for several users, and shows it.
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
