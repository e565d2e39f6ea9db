/*
 * Describes small marked-up records to a screen reader and checks the text, line starts, formats,
 * offsets and news that come back. The fixture itself supplies the content of the view in each
 * test. A view gets its size and one record first, then its caret or scroll position is moved, and
 * only then is it described. The two tests on long records keep one ScreenReaderText throughout,
 * because they compare offsets between successive descriptions.
 */
#include "controls/document/window/screen_reader_text.h"

#include <gmock/gmock.h>

#include "controls/document/testing/markup.h"
#include "platform/desk/testing/ui_driver.h"
#include "uikit/base/locale_resources.h"

namespace document {
namespace {

using testing::ElementsAre;

class Spoken : public desk::test::DeskTest, public ContentProvider {
 protected:
  // The expected news contains English words such as "Link", so the resources must be loaded
  // before a test body runs.
  Spoken() { uikit::g_hinstResource = uikit::LoadLocaleDLL(nullptr, 1033, "Zrc%s%s"); }

 private:
  ZSIZE GetNaturalSize(const ObjectPtr&) override { return {}; }
  bool HasBeenRemoved(const ObjectPtr&) override { return false; }
  std::string GetGeneratedText(uint8_t) override { return {}; }
};

TEST_F(Spoken, DescribesLinesFormatsAndSelection) {
  DocumentViewModel view(*this);
  view.Resize({200, 32}, 0);
  view.ShowSingleRecord(
      ParseRecord("{char size=240}one{p}t{char hidden=1}x{char size=240}wo{p}{hit}5{/hit}{_}mg{p}four"));
  view.GetViewport().ScrollBy(0, 16);
  view.Select({0, 1}, {0, 11});
  const desk::AccessInfo info = ScreenReaderText().DescribeText(view, true);
  EXPECT_EQ(info.text, "one\ntwo\n5 mg\nfour\n");
  EXPECT_THAT(info.lines, ElementsAre(0, 4, 8, 13));
  // The hidden x takes up offset 5 of the record but is left out of the text, so the caret at 11
  // comes out as 10.
  EXPECT_EQ(std::pair(info.anchor, info.caret), std::pair(1, 10));
  // The hit is the character at offset 8 of the text, so its run ends at 9.
  const auto hit = std::ranges::find(info.runs, 9, &desk::AccessRun::end);
  ASSERT_NE(hit, info.runs.end());
  EXPECT_NE(hit->backgroundColor, desk::kNoColor);
  EXPECT_EQ(hit->font.size, 12);
}

TEST_F(Spoken, AnnouncesLinksAndNotesAtCaret) {
  DocumentViewModel view(*this);
  view.Resize({200, 100}, 0);
  view.ShowSingleRecord(
      ParseRecord("{char size=240}see {link Jump a}{char bold=1}the {char}end{/link} now{p}{note n}more"));
  // The lambda keeps the context from its previous call, so the result of a step depends on the
  // steps before it.
  auto newsAt = [&, before = CaretContext::ReadFrom(view)](uint32_t offset) mutable {
    view.MoveCaret({0, offset}, false);
    const CaretContext now = CaretContext::ReadFrom(view);
    return DescribeCaretChange(view, std::exchange(before, now), now);
  };
  // The linked words fill offsets 4 to 10. Offset 9 is in another run of the same link and brings
  // no news. Offset 11, right behind the last linked character, still touches the link, but 12
  // doesn't. The paragraph with the note starts at 16.
  const struct {
    uint32_t offset;
    const char* news;
  } steps[] = {{2, ""}, {4, "Link: the end"}, {9, ""}, {12, ""}, {11, "Link: the end"}, {17, "Note"},
               {18, ""}};
  for (const auto& [offset, news] : steps) EXPECT_EQ(newsAt(offset), news) << offset;

  // Commands that follow a link select it for a moment. That must not count as reaching another link.
  newsAt(5);
  const CaretContext before = CaretContext::ReadFrom(view);
  view.Select({0, 4}, {0, 11});
  EXPECT_EQ(CaretContext::ReadFrom(view).link, before.link);
}

// If the caret moved down while the text scrolled up by the same distance, its offset in the text in view
// would stay the same, and screen readers would not notice the movement. The text that they get must
// therefore keep its start.
TEST_F(Spoken, KeepsOffsetsWhileViewMoves) {
  std::string markup = "{char size=240}";
  for (int i = 0; i < 2000; ++i) markup += "line{p}";
  // The short lines make up 10,000 characters. With this paragraph behind them, a text that ran to
  // the end of the record would exceed the size limit below.
  markup += std::string(100'000, 'x');
  DocumentViewModel view(*this);
  view.Resize({200, 160}, 0);
  view.ShowSingleRecord(ParseRecord(markup));
  ScreenReaderText spoken;
  int same = 0;
  std::set<uint64_t> parts;
  for (uint32_t line = 0, before = 0; line < 1900; ++line) {
    view.MoveCaret({0, line * 5}, false);
    view.RevealCaret();
    const desk::AccessInfo info = spoken.DescribeText(view, true);
    EXPECT_LT(info.text.size(), 30'000);
    parts.insert(info.partId);
    EXPECT_EQ(info.text.substr(static_cast<size_t>(info.caret), 5), "line\n");
    // The first round counts as a match, since the caret and the initial value are both 0. This is
    // the one that is allowed below.
    same += std::exchange(before, info.caret) == static_cast<uint32_t>(info.caret);
  }
  EXPECT_LE(same, 1);
  EXPECT_LT(parts.size(), 10);
}

TEST_F(Spoken, ScreenReaderCanContinueBelowView) {
  std::string markup = "{char size=240}";
  for (int i = 0; i < 9000; ++i) markup += "line{p}";
  DocumentViewModel view(*this);
  view.Resize({200, 160}, 0);
  view.ShowSingleRecord(ParseRecord(markup));
  ScreenReaderText spoken;
  const std::string text = spoken.DescribeText(view, true).text;
  EXPECT_GT(text.size(), 15'000);
  // A line has five characters including its break, so offset 5 starts the second line.
  const ZRECT first = spoken.GetCharacterRect(view, 0), second = spoken.GetCharacterRect(view, 5);
  EXPECT_LT(first.left, first.right);
  EXPECT_GE(second.top, first.bottom);
  EXPECT_TRUE(spoken.GetCharacterRect(view, 15'000).IsEmpty());
  for (int32_t offset = 0; offset < std::ssize(text); offset += 500) {
    // Each move must keep the start of the text, or the caret would come back at another offset.
    // It must also bring the caret into view, or its rectangle would be empty.
    spoken.MoveCaret(view, offset);
    const desk::AccessInfo info = spoken.DescribeText(view, true);
    ASSERT_EQ(info.caret, offset);
    ASSERT_FALSE(spoken.GetCharacterRect(view, offset).IsEmpty());
  }
}

}  // namespace
}  // namespace document
