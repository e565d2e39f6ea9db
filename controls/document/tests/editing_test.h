// A document window that can undo, and what its infobase holds.
#pragma once

#include "controls/document/testing/describe.h"
#include "controls/document/tests/document_test.h"
#include "controls/document/text/fragment_builder.h"
#include "controls/document_editing.h"

namespace document {

#define ASSERT_DONE(call) ASSERT_EQ(call, 0) << ZrCtrl_GetErrorA()

class EditingTest : public DocumentTest {
 protected:
  EditingTest() { Document_SetUndoLevels(window_, 1000); }

  static Fragment RecordsOf(tagTAVPAGE* page) {
    tagTAVCOUNT count{sizeof count};
    Must(Tav_GetCount(page, &count));
    Fragment records;
    for (uint32_t index = 0; index < count.view; ++index) {
      FragmentBuilder builder;
      Must(Tav_ReadPageRecordsA(page, index, 1, FragmentBuilder::Proc, &builder));
      records.push_back(builder.Finish()->front());
    }
    return records;
  }

  // What is stored after a flush.
  Fragment Flushed() {
    EXPECT_EQ(Document_Flush(window_), 0) << ZrCtrl_GetErrorA();
    return RecordsOf(Sample().other_page);
  }
  static Texts TextsOf(const Fragment& records) {
    Texts texts;
    for (const Record& record : records) texts.push_back(TextOf(record));
    return texts;
  }
  Texts Stored() { return TextsOf(Flushed()); }
  // With IDs, and all that is stored.
  Texts Described() {
    Texts texts;
    for (const Record& record : Flushed())
      texts.push_back(std::to_string(record.id.serial) + Describe(record));
    return texts;
  }

  void UndoAll() {
    while (Document_CanUndo(window_)) ASSERT_DONE(Document_Undo(window_));
  }
  void SelectAll() { Document_SetSelection(window_, DOCUMENT_END, DOCUMENT_END, 0, 0); }
};

}  // namespace document
