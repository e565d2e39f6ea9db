#include "reader/editing/tests/command_fixture.h"

namespace reader::test {
namespace {

class Annotations : public CommandTest {
 protected:
  Annotations() { StartOnSample(); }

  // Of the three paragraphs of that record.
  static Texts Notes() {
    Texts notes;
    for (const uint32_t offset : {0, 6, 13}) {
      PutCaret(kParagraphs, offset);
      Command("Note");
      notes.push_back(Shown(PopupText()));
      Popup_CloseAll();
    }
    return notes;
  }
};

TEST_F(Annotations, ANoteBelongsToOneParagraphHoweverItWasOpened) {
  PutCaret(kParagraphs, 0);
  Command("Note");
  Type("one");
  SavePopup();
  Select(kParagraphs, 0, 15);
  Command("Note");
  Type("three");
  SavePopup();
  EXPECT_THAT(Notes(), ElementsAre("one", "", "three"));

  ZRECT paragraph;
  Document_GetRect(Text(), kParagraphs, 0, kParagraphs, 0, &paragraph);
  Select(kParagraphs, 0, 15);
  Click(Text(), {paragraph.left / 2, paragraph.Center().y});
  ASSERT_TRUE(Popup_GetHwnd());
  Type("just ");
  SavePopup();
  EXPECT_THAT(Notes(), ElementsAre("just one", "", "three"));
  EXPECT_EQ(Hits("[Note:just]"), 1);

  PutCaret(kParagraphs, 0);
  Command("Remove Note");
  EXPECT_THAT(Notes(), ElementsAre("", "", "three"));
}

}  // namespace
}  // namespace reader::test
