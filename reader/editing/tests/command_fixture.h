// For tests: the reader with an infobase that contains an example of everything that commands can change.
#pragma once

#include "controls/document/testing/record_description.h"
#include "controls/document/text/token_to_record_converter.h"
#include "controls/document_editing_api.h"
#include "reader/view/tests/view_fixture.h"

namespace reader::test {

using Texts = std::vector<std::string>;

// Tests derive from this class and call StartOnSample, or MakeSampleBook and Start, before they
// use the other helpers, which work on the current view and its document.
class CommandTest : public ViewTest {
 protected:
  // The records of this infobase.
  enum : uint32_t { kHeading, kPlain, kParagraphs, kMarked, kTable, kPicture, kSecondHeading, kLast };

  void MakeSampleBook(const std::string& path = "book.tav") {
    document::SampleInfobase book(path);
    book.AddLevel("Part", "bold=1");
    book.AddCharStyle("Stress", "italic=1");
    book.AddParaStyle("Quote", "", "left=720");
    book.AddHighlighter("Green", "italic=1");
    book.AddHighlighter("Yellow", "bold=1");
    book.AddField("Author", "");
    book.AddGroup("Kept");
    book.AddDestination("Here");
    book.AddDestination("There");
    book.AddBookmark("Mark");
    book.AddPicture("Apple", 600, 600);
    book.AddPicture("Pear", 300, 300);
    book.SetRecords({"{level Part}{heading}Fruit{/heading}",
                     "red apples {char bold=1 size=210}and green pears", "first{p}second{p}third",
                     "{group Kept}{note old}{field Author}{highlighter Green}{link Web nowhere}Miller{/link}"
                     "{/highlighter Green}{/field Author} grows",
                     "{table cols=1440,1440}a{c}b{r}c{c}d{/table}",
                     "{picture Apple 600 600} {dest Here}shown", "{level Part}{heading}Roots{/heading}",
                     "{dest There}{bookmark Mark}red beets"});
    // The IDs are copied because the local book is gone when this function returns, while tests
    // still need to compare IDs with names.
    names_ = book.names;
  }

  void StartOnSample() {
    MakeSampleBook();
    Start("book.tav");
  }

  static tagTAV* Infobase() { return TavView_GetTav(View()); }
  // The end of the range is passed first: "to" becomes the caret and "from" the anchor. Commands
  // that act at the caret therefore act at "to".
  static void Select(uint32_t record, uint32_t from, uint32_t to) {
    Document_SetSelection(Text(), record, to, record, from);
  }
  static void SetCaret(uint32_t record, uint32_t offset) { Select(record, offset, offset); }

  // Flushing first writes pending edits to the infobase, so the result includes what was just
  // typed.
  static document::Record ReadStoredRecord(uint32_t index) {
    EXPECT_EQ(Document_Flush(Text()), 0) << ZrCtrl_GetErrorA();
    return ReadRecordWithoutFlush(index);
  }
  // Tests use this directly to prove that a command has already written its change, which a flush
  // would hide.
  static document::Record ReadRecordWithoutFlush(uint32_t index) {
    document::TokenToRecordConverter builder;
    RequireSuccess(Tav_ReadPageRecordsA(GetViewData().documentPage, index, 1,
                                        document::TokenToRecordConverter::OnToken, &builder));
    return builder.FinishFragment()->front();
  }
  static std::string ReadStoredText(uint32_t index) {
    return document::DescribeText(ReadStoredRecord(index));
  }
  // Returns descriptions of all records, including their formats and annotations.
  static Texts GetStoredRecords() {
    Texts all;
    for (uint32_t index = 0; index < Document_GetRecordCount(Text()); ++index)
      all.push_back(document::DescribeRecord(ReadStoredRecord(index)));
    return all;
  }

  static tagTAVCHARA CharFormat() {
    // The size has to be filled in before the call; the remaining members start as zero.
    tagTAVCHARA format{.size = sizeof format};
    Document_GetCharFormat(Text(), &format);
    return format;
  }

  // Returns 0 both when nothing is found and when the query fails. The query is cleared
  // afterwards, so that its hits don't influence the following steps.
  static uint32_t GetHitCount(const std::string& query) {
    const uint32_t hits =
        TavView_Query(View(), query, kAdvancedQuery) ? GetCount(GetViewData().documentPage).hits : 0;
    TavView_ClearQuery(View(), false);
    return hits;
  }

  // Requires an open popup with changes: Escape then asks whether to save, and "Yes" is clicked.
  // An unchanged popup closes without this question. No other popup may remain open below it.
  static void SavePopup() {
    ExpectMessageBox("Yes");
    PressAndReleaseKey(VK_ESCAPE);
    EXPECT_FALSE(Popup_GetHwnd());
  }

  document::Names names_;
};

}  // namespace reader::test
