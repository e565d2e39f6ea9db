/*
 * Checks SpokenText and the news about the caret on records written as markup, with the fixture as
 * the supplier of the view. One test compares a complete description with its expected values, one
 * moves the caret over a link and a note, and one follows the caret down a long record with a
 * single SpokenText, whose remembered start is what keeps the offsets steady.
 */
#include "controls/document/window/spoken_text.h"

#include "controls/document/testing/markup.h"
#include "platform/desk/testing/driver.h"
#include "uikit/base/locale_resources.h"

namespace document {
namespace {

using testing::ElementsAre;

class Spoken : public desk::test::DeskTest, public Supplier {
 protected:
  Spoken() { uikit::g_hinstResource = uikit::LoadLocaleDLL(nullptr, 1033, "Zrc%s%s"); }

 private:
  ZSIZE NaturalSize(const ObjectPtr&) override { return {}; }
  bool HasBeenRemoved(const ObjectPtr&) override { return false; }
  std::string GeneratedText(uint8_t) override { return {}; }
};

TEST_F(Spoken, HoldsTheViewWithItsLinesLooksAndSelection) {
  View view(*this);
  view.Resize({200, 32}, 0);
  view.Show(RecordOf("{char size=240}one{p}t{char hidden=1}x{char size=240}wo{p}{hit}5{/hit}{_}mg{p}four"));
  view.GetViewport().ScrollBy(0, 16);
  view.Select({0, 1}, {0, 11});
  const desk::AccessInfo info = SpokenText().Describe(view, true);
  // The text begins at the start of the record although the view is scrolled, and ends with the
  // last line in view, so "four" is missing.
  EXPECT_EQ(info.text, "one\ntwo\n5 mg\n");
  EXPECT_THAT(info.lines, ElementsAre(0, 4, 8));
  // Caret 11 becomes 10, since the hidden x before it isn't counted.
  EXPECT_EQ(std::pair(info.anchor, info.caret), std::pair(1, 10));
  const auto hit = std::ranges::find(info.runs, 9, &desk::AccessRun::end);
  ASSERT_NE(hit, info.runs.end());
  EXPECT_NE(hit->ground, desk::kNoColor);
  // The size is stored in twips: 240 / 20 = 12 points.
  EXPECT_EQ(hit->font.size, 12);
}

TEST_F(Spoken, TellsOfLinksAndNotesThatTheCaretComesTo) {
  View view(*this);
  view.Resize({200, 100}, 0);
  view.Show(RecordOf("{char size=240}see {link Jump a}{char bold=1}the {char}end{/link} now{p}{note n}more"));
  // Each call compares with the context that the call before has left, so the steps must run in
  // this order.
  auto newsAt = [&, before = AtCaret::Of(view)](uint32_t offset) mutable {
    view.MoveCaret({0, offset}, false);
    const AtCaret now = AtCaret::Of(view);
    return SpokenNews(view, std::exchange(before, now), now);
  };
  // Offset 11 is the end of the link and still touches it. Coming back there from 12 therefore
  // announces the link again.
  const struct {
    uint32_t offset;
    const char* news;
  } steps[] = {{2, ""}, {4, "Link: the end"}, {9, ""}, {12, ""}, {11, "Link: the end"}, {17, "Note"},
               {18, ""}};
  for (const auto& [offset, news] : steps) EXPECT_EQ(newsAt(offset), news) << offset;
}

// Else a caret that goes down as far as the text moves up would seem to stand still.
TEST_F(Spoken, KeepsOffsetsWhileTheViewMoves) {
  std::string markup = "{char size=240}";
  for (int i = 0; i < 2000; ++i) markup += "line{p}";
  View view(*this);
  view.Resize({200, 160}, 0);
  view.Show(RecordOf(markup));
  SpokenText spoken;
  int same = 0;
  for (uint32_t line = 0, before = 0; line < 1900; ++line) {
    view.MoveCaret({0, line * 5}, false);
    view.RevealCaret();
    const desk::AccessInfo info = spoken.Describe(view, true);
    // At most 4000 characters come before the view, and the few short lines in view add little to
    // them.
    EXPECT_LT(info.text.size(), 5000);
    EXPECT_EQ(info.text.substr(static_cast<size_t>(info.caret), 5), "line\n");
    // Only the first round may match, where both values are 0. When the start is moved, the offset
    // of the caret drops by about 2000, which is no match either.
    same += std::exchange(before, info.caret) == static_cast<uint32_t>(info.caret);
  }
  EXPECT_LE(same, 1);
}

}  // namespace
}  // namespace document
