// The base class for dialog tests. It creates an infobase and can show it in a document window, without the
// reader around it.
#pragma once

#include <gmock/gmock.h>

#include <cstring>
#include <filesystem>

#include "controls/document/testing/sample_infobase.h"
#include "controls/document_editing_api.h"
#include "platform/desk/dialog.h"
#include "platform/desk/testing/ui_driver.h"
#include "uikit/base/locale_resources.h"

namespace dialogs::test {

using namespace desk;
using namespace desk::test;
using document::RequireSuccess;
using testing::ElementsAre;
using testing::HasSubstr;

class DialogTest : public DeskTest {
 protected:
  static constexpr int32_t kRenameDialog = 10003;

  DialogTest() {
    uint32_t english = 0x409;
    uikit::g_hinstResource = uikit::Locale_LoadResourceDLL(reinterpret_cast<const void*>(&Tav_Initialize), {},
                                                           "Bqr%s%s", &english, nullptr);
    document::RegisterTestPictures();
    RequireSuccess(Tav_Initialize(english));
    RequireSuccess(ZrCtrl_Initialize(english));
    infobase_ = book_.emplace(startFolder_ + "/book.tav").infobase;
  }
  ~DialogTest() override {
    Wnd_Destroy(document_);
    if (otherSession_) Tav_DestroySession(otherSession_);
    book_.reset();
    ZrCtrl_Terminate();
    Tav_Terminate();
  }

  void ShowRecords(const std::vector<std::string>& records) {
    book_->SetRecords(records);
    document_ = Open(kDocumentClass);
    RequireSuccess(Document_SetBinderPage(document_, book_->page));
    Document_SetReadOnly(document_, false);
    Document_SetUndoLevels(document_, 10);
  }

  // Opens the infobase again, as another user would. `access` has the same values as in tagTAVOPENOPTIONSA,
  // and doesn't change even if the test tries to edit the infobase. Returns null if the infobase can't be
  // opened.
  tagTAV* OpenAsOtherUser(uint32_t access, const char* passPhrase = "") {
    if (!otherSession_) RequireSuccess(Tav_CreateSession(&otherSession_));
    tagTAVOPENOPTIONSA options{.size = sizeof options, .access = access, .fixedAccess = 1};
    std::strcpy(options.passPhrase, passPhrase);
    tagTAV* opened = nullptr;
    return Tav_OpenInfobaseA(otherSession_, "book.tav", &options, &opened) == TAV_OK ? opened : nullptr;
  }

  void Select(uint32_t record, uint32_t from, uint32_t to) {
    RequireSuccess(Document_SetSelection(document_, record, to, record, from));
  }

  // Returns the text of all records, separated by "|". Leaves the caret at the start.
  std::string Text() {
    RequireSuccess(Document_SetSelection(document_, 0, 0, DOCUMENT_END, DOCUMENT_END));
    std::string text;
    const auto take = [](void* text, uint32_t token, uintptr_t a, uintptr_t b) {
      if (token == TXR_TEXT) static_cast<std::string*>(text)->append(reinterpret_cast<const char*>(a), b);
      if (token == TXR_RECORD_BREAK) static_cast<std::string*>(text)->push_back('|');
      return 1;
    };
    RequireSuccess(Document_GetSelectionTxr(document_, take, &text));
    Select(0, 0, 0);
    return text;
  }

  // Clicks a button and returns the message that appears.
  static std::string GetMessageAfterClick(ZWND dialog, int32_t button, const char* answer = "") {
    ExpectMessageBox(answer);
    ClickControl(dialog, button);
    return GetMessageBoxTexts().empty() ? "" : GetMessageBoxTexts().back();
  }

  void ExpectNothingStored() {
    EXPECT_EQ(Document_Flush(document_), 0);
    EXPECT_FALSE(Tav_IsModified(infobase_));
    EXPECT_FALSE(Document_CanUndo(document_));
  }

  const std::string startFolder_ = std::filesystem::current_path();
  std::optional<document::SampleInfobase> book_;
  tagTAV* infobase_ = nullptr;
  ZWND document_ = nullptr;

 private:
  tagTAVSESSION* otherSession_ = nullptr;
};

}  // namespace dialogs::test
