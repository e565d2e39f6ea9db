// Tests links and notes that are set some time after their position was chosen. In the meantime, others
// change the record.
#include "controls/document/tests/editing_test.h"

namespace document {
namespace {

constexpr uint32_t kLink = DOCUMENT_CLICK_LINK, kNote = DOCUMENT_CLICK_NOTE;

class TrackedRangeTest : public EditingTest {
 protected:
  using Place = std::unique_ptr<tagDOCUMENTPLACE, decltype(&Document_FreePlace)>;

  // Remembers the position of the link or note at the caret, or else the selection.
  Place Keep(uint32_t kind) {
    std::vector<tagTAVLINKA> held(10);
    const auto size = static_cast<uint32_t>(held.size() * sizeof held[0]);
    const bool isThere = kind == kNote ? Document_GetNote(window_, held.data(), size) == 0
                                       : Document_GetLink(window_, held.data(), size) == 1;
    return {Document_KeepPlace(window_, kind, isThere ? held.data() : nullptr), Document_FreePlace};
  }

  // Returns the text of the first record, with square brackets around the selection.
  std::string Selected() {
    const uint32_t from = Document_GetAnchorPos(window_), to = Document_GetCaretPos(window_);
    return DescribeText(ReadWindowRecords(window_)[0]).insert(to, "]").insert(from, "[");
  }
};

TEST_F(TrackedRangeTest, FindsSameTextAgainOrNone) {
  const struct {
    uint32_t kind;
    const char* before;
    uint32_t anchor, caret;
    const char* after;
    const char* found;  // empty if the text is gone
  } cases[] = {
      {kLink, "one two three", 4, 7, "one two three", "one [two] three|"},
      {kLink, "one two three", 4, 7, "new one two threes", "new one [two] threes|"},
      {kLink, "one two three", 4, 7, "one 2 three", ""},
      {kLink, "two two", 4, 7, "x two two", "x two [two]|"},
      {kLink, "two two", 4, 7, "x two two y", ""},
      {kLink, "one two", 4, 7, "one {link Jump j}two{/link}", ""},
      {kLink, "a {link Jump j}link{/link} c", 4, 4, "x a {link Jump j}link{/link} c y", "x a [link] c y|"},
      {kLink, "a {link Jump j}link{/link} c", 6, 6, "A {link Jump j}longer{/link} C", "A [longer] C|"},
      {kLink, "a {link Jump j}link{/link} c", 4, 4, "a {link Jump k}link{/link} c", ""},
      {kLink, "{link Jump j}one", 1, 1, "{link Jump j}", ""},
      {kLink, "{link Jump j}x{/link}y{link Jump j}x{/link}", 0, 0,
       "{link Jump k}x{/link}y{link Jump j}x{/link}", ""},
      {kNote, "{note n}one{p}two", 1, 1, "{note m}new{p}{note n}one{p}two", "new|[]one|two|"},
      {kNote, "{note n}one{p}two", 1, 1, "{note m}new{p}{note n}One{p}two", "new|[]One|two|"},
      {kNote, "{note n}one{p}two", 1, 1, "one{p}{note m}two", ""},
      {kNote, "{note n}one{p}{note n}two", 1, 1, "1{p}{note n}two", ""},
      {kNote, "one{p}two", 5, 5, "new{p}one{p}two", "new|one|[]two|"},
      {kNote, "one{p}two", 5, 5, "new{p}one{p}{note m}two", ""},
      {kNote, "{p}{p}one", 1, 1, "new{p}{p}{p}one", "new||[]|one|"},
      {kNote, "a word", 1, 1, "a Word", "[]a Word|"},
      {kNote, "a word and more of them", 1, 1, "A word and more of those", "[]A word and more of those|"},
      {kNote, "a word and more of them", 1, 1, "a new sentence of them", ""},
      {kNote, "a word", 1, 1, "{note m}a Word", ""},
      {kNote, "one one", 1, 1, "one", ""},
      {kNote, "a word{p}more", 1, 1, "a Word{p}More", ""},
      {kNote, "some text{p}same text", 11, 11, "some texts", ""},
      {kLink, "one word", 0, 8, "one Word", ""},
  };
  ShowRecords({"text", "text"});
  for (const auto& [kind, before, anchor, caret, after, found] : cases) {
    SCOPED_TRACE(std::string(before) + " -> " + after);
    Sample().ReplaceRecord(0, before);
    Select(anchor, caret);
    const Place place = Keep(kind);
    ASSERT_TRUE(place);
    SetCaret(1, 0);
    Sample().ReplaceRecord(0, after);
    ASSERT_EQ(Document_SelectPlace(window_, place.get()), *found ? ZRCTRL_OK : ZRCTRL_NO_DATA);
    EXPECT_EQ(*found ? Selected() : "", found);
  }
  const tagTAVLINKA elsewhere{sizeof elsewhere, "Jump", 1, "j"};
  EXPECT_FALSE(Document_KeepPlace(window_, kLink, &elsewhere));
}

TEST_F(TrackedRangeTest, FindsLinkAfterRandomChanges) {
  ShowRecords({"text", "text"});
  for (uint32_t seed = 0; seed < 300 * GetRoundCount(); ++seed) {
    std::mt19937 random(seed);
    const auto below = [&](size_t end) { return static_cast<uint32_t>(random() % end); };
    const auto word = [&] { return below(2) ? "a " : "b "; };
    // Every third word is a link with unique data.
    Texts words;
    for (int i = 0; i < 10; ++i)
      words.push_back(i % 3 ? word() : "{link Jump " + std::to_string(i) + "}" + word() + "{/link}");
    const auto write = [&] {
      std::string markup;
      for (const std::string& each : words) markup += each;
      Sample().ReplaceRecord(0, markup);
    };
    write();
    const uint32_t chosen = 3 * below(4);
    const std::string link = words[chosen], data = std::to_string(chosen);
    SetCaret(0, 2 * chosen + 1);
    const Place place = Keep(kLink);
    for (uint32_t changes = below(6); changes > 0; --changes) {
      const uint32_t at = below(words.size());
      if (below(3)) words.insert(words.begin() + at, word());
      if (below(3)) std::swap(words[at], words[below(words.size())]);
      if (below(2)) words.erase(words.begin() + at);
    }
    write();
    const bool isThere = std::ranges::count(words, link) != 0;
    ASSERT_EQ(Document_SelectPlace(window_, place.get()), isThere ? ZRCTRL_OK : ZRCTRL_NO_DATA) << seed;
    if (!isThere) continue;
    std::vector<tagTAVLINKA> found(10);
    Document_GetLink(window_, found.data(), static_cast<uint32_t>(found.size() * sizeof found[0]));
    ASSERT_EQ(std::string_view(static_cast<const char*>(found[0].data), found[0].dataLength), data) << seed;
    EXPECT_EQ(Document_GetCaretPos(window_) - Document_GetAnchorPos(window_), 2u) << seed;
  }
}

}  // namespace
}  // namespace document
