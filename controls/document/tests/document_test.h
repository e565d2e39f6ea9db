// Test fixture with a document window from the finished library, and a host that records its notifications.
//
// At the initial zoom of 100, each character is 10 pixels wide, and each line is 16 pixels high. The text
// starts at x = 24, and the baseline of each line is 12 pixels below its top.
#pragma once

#include <gmock/gmock.h>

#include <optional>
#include <sstream>

#include "controls/document.h"
#include "controls/document/testing/sample_infobase.h"
#include "platform/desk/testing/ui_driver.h"

namespace document {

using namespace desk;
using namespace desk::test;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;
using Texts = std::vector<std::string>;

class DocumentTest : public DeskTest {
 protected:
  DocumentTest() {
    RegisterTestPictures();
    if (ZrCtrl_Initialize(0x409) != 0) throw std::runtime_error(ZrCtrl_GetErrorA());
    window_ = OpenDocument();
    Document_SetEventHandler(window_, HandleEvent, this);
    events_.clear();
  }
  ~DocumentTest() override {
    for (const ZWND window : Wnd_FindByClass(nullptr, kDocumentClass)) Wnd_Destroy(window);
    sample_.reset();
    ZrCtrl_Terminate();
  }

  // Opens a window. By default, it has room for 10 lines of 30 characters.
  static ZWND OpenDocument(ZSIZE size = {348, 160}) {
    const ZWND window = Open(kDocumentClass, size);
    Document_SetZoom(window, 100);
    return window;
  }

  SampleInfobase& Sample() { return sample_ ? *sample_ : sample_.emplace("sample.tav"); }

  void ShowRecords(const Texts& records) {
    Sample().SetRecords(records);
    ASSERT_EQ(Document_SetBinderPage(window_, Sample().page), 0) << ZrCtrl_GetErrorA();
    events_.clear();
  }

  // Returns records with the texts "r0", "r1" and so on.
  static Texts MakeNumberedRecords(uint32_t count) {
    Texts records;
    for (uint32_t i = 0; i < count; ++i) records.push_back("r" + std::to_string(i));
    return records;
  }

  static int32_t SetStoredText(ZWND window, std::string_view stored) {
    struct Reader : tagTAVREAD {
      std::string_view rest;
    } reader{{[](tagTAVREAD* self, void* buffer, uint32_t size) {
               std::string_view& rest = static_cast<Reader*>(self)->rest;
               const size_t count = rest.copy(static_cast<char*>(buffer), size);
               rest.remove_prefix(count);
               return static_cast<uint32_t>(count);
             }},
             stored};
    return Document_SetTxr(window, &reader);
  }

  // Shows a text that doesn't belong to a page.
  void ShowText(const std::string& markup) {
    ASSERT_EQ(SetStoredText(window_,
                            MakeStoredText("{char size=240}" + markup, sample_ ? sample_->names : Names{})),
              0);
    events_.clear();
  }

  // Returns the painted texts whose baselines are in the window, without their positions.
  static Texts GetVisibleTexts(ZWND window) {
    Texts texts;
    for (const std::string& text : GetPaintedTexts(window)) {
      const double baseline = std::stod(text.substr(text.find(',') + 1));
      if (baseline >= 0 && baseline < Wnd_GetClientRect(window).bottom)
        texts.push_back(text.substr(text.find(' ') + 1));
    }
    return texts;
  }
  Texts GetVisibleTexts() const { return GetVisibleTexts(window_); }

  // Returns the position of the caret as "record:offset". If text is selected, returns the positions of the
  // anchor and the caret, such as "0:1-0:3".
  std::string DescribeCaret() const {
    std::ostringstream text;
    if (Document_IsSelection(window_))
      text << Document_GetAnchorRecord(window_) << ':' << Document_GetAnchorPos(window_) << '-';
    text << Document_GetCaretRecord(window_) << ':' << Document_GetCaretPos(window_);
    return text.str();
  }
  void SetCaret(uint32_t record, uint32_t offset) {
    Document_SetSelection(window_, record, offset, record, offset);
  }
  // Selects text in the first record.
  void Select(uint32_t anchor, uint32_t caret) { Document_SetSelection(window_, 0, caret, 0, anchor); }
  void ScrollToThumb(int32_t position) { Document_VScroll(window_, SB_THUMBPOSITION, position); }

  // Returns the notifications with this code since the last call. Each is described by its two values. For a
  // click, the first value is replaced with what was clicked.
  Texts TakeEvents(uint32_t code) { return std::exchange(events_[code], {}); }

  ZWND window_;
  std::optional<SampleInfobase> sample_;
  std::function<void(uint32_t code)> onEvent_;
  // Gets a state (DOCUMENT_WORK_), and returns true to cancel the command.
  std::function<bool(uint32_t state)> onWork_;

 private:
  static int32_t HandleEvent(void* user, uint32_t code, uintptr_t first, uintptr_t second) {
    auto& self = *static_cast<DocumentTest*>(user);
    // Do this before reading the values, because they must remain valid whatever the host does.
    if (const auto react = self.onEvent_) react(code);
    if (code == DOCUMENT_EVENT_WORK) return self.onWork_ && self.onWork_(static_cast<uint32_t>(second));
    std::ostringstream text;
    const bool isClick =
        code == DOCUMENT_EVENT_CLICK || code == DOCUMENT_EVENT_DOUBLECLICK || code == DOCUMENT_EVENT_HITLINK;
    if (const auto* click = isClick ? reinterpret_cast<const tagDOCUMENTLINKCLICK*>(first) : nullptr) {
      const auto& [left, top, right, bottom] = click->rect;
      text << (click->kind == DOCUMENT_CLICK_NOTE ? "note " : "link ")
           << Link::FromApiStruct(*click->link).type << ' ' << left << ',' << top << ',' << right << ','
           << bottom;
    } else if (code == DOCUMENT_EVENT_KEYDOWN || code == DOCUMENT_EVENT_KEYUP) {
      text << reinterpret_cast<const tagDOCUMENTKEY*>(first)->key;
    } else {
      text << static_cast<intptr_t>(first);
    }
    self.events_[code].push_back(text.str() + ' ' + std::to_string(second));
    return 0;
  }

  std::map<uint32_t, Texts> events_;
};

}  // namespace document
