// Links and notes that are set long after their place was chosen, while others change the record.
#include "controls/document/tests/editing_test.h"

namespace document {
namespace {

constexpr uint32_t kLink = DOCUMENT_CLICK_LINK, kNote = DOCUMENT_CLICK_NOTE;

// Keeps the place of a link or note, rewrites the record, and looks for the place again. The test
// owns the place, so its pointer type calls Document_FreePlace.
class KeptPlaceTest : public EditingTest {
 protected:
  using Place = std::unique_ptr<tagDOCUMENTPLACE, decltype(&Document_FreePlace)>;

  // That of the link or note at the caret, or else of what is selected.
  Place Keep(uint32_t kind) {
    // Leaves room for more than the bare structure. The size passed on is that of the whole buffer
    // in bytes, not the number of elements.
    std::vector<tagTAVLINKA> held(10);
    const auto size = static_cast<uint32_t>(held.size() * sizeof held[0]);
    // The two calls report success differently: 0 for a note, 1 for a link. If there is none, the
    // null pointer makes the selection count instead.
    const bool is_there = kind == kNote ? Document_GetNote(window_, held.data(), size) == 0
                                        : Document_GetLink(window_, held.data(), size) == 1;
    return {Document_KeepPlace(window_, kind, is_there ? held.data() : nullptr), Document_FreePlace};
  }

  // The first record with "[" and "]" around the selection.
  std::string Selected() {
    const uint32_t from = Document_GetAnchorPos(window_), to = Document_GetCaretPos(window_);
    // The closing bracket goes in first, because inserting the opening one earlier would shift the
    // caret's offset by one.
    return TextOf(RecordsIn(window_)[0]).insert(to, "]").insert(from, "[");
  }
};

TEST_F(KeptPlaceTest, TheWordsAreFoundAgainAndNeverOthers) {
  // With "two two", 4 to 7 is the second word. In "x two two" it still ends the text and is found,
  // but in "x two two y" neither neighbor helps to tell the words apart, so nothing may be
  // selected.
  const struct {
    uint32_t kind;
    const char* before;
    uint32_t anchor, caret;
    const char* after;
    const char* found;  // nothing when they are gone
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
      {kLink, "{link Jump j}x{/link}y{link Jump j}x{/link}", 0, 0,
       "{link Jump k}x{/link}y{link Jump j}x{/link}", ""},
      {kNote, "{note n}one{p}two", 1, 1, "{note m}new{p}{note n}one{p}two", "new|[]one|two|"},
      {kNote, "{note n}one{p}two", 1, 1, "{note m}new{p}{note n}One{p}two", "new|[]One|two|"},
      {kNote, "{note n}one{p}two", 1, 1, "one{p}{note m}two", ""},
      {kNote, "{note n}one{p}{note n}two", 1, 1, "1{p}{note n}two", ""},
      {kNote, "one{p}two", 5, 5, "new{p}one{p}two", "new|one|[]two|"},
      {kNote, "one{p}two", 5, 5, "new{p}one{p}{note m}two", ""},
      {kNote, "{p}{p}one", 1, 1, "new{p}{p}{p}one", "new||[]|one|"},
  };
  Show({"text", "text"});
  for (const auto& [kind, before, anchor, caret, after, found] : cases) {
    SCOPED_TRACE(std::string(before) + " -> " + after);
    Sample().Rewrite(0, before);
    Select(anchor, caret);
    const Place place = Keep(kind);
    ASSERT_TRUE(place);
    // Moves the caret to the other record, so that a selection found below must come from the kept
    // place.
    PutCaret(1, 0);
    Sample().Rewrite(0, after);
    ASSERT_EQ(Document_SelectPlace(window_, place.get()), *found ? ZRCTRL_OK : ZRCTRL_NO_DATA);
    EXPECT_EQ(*found ? Selected() : "", found);
  }
  // No such link exists in the window, so there is no place to keep.
  const tagTAVLINKA elsewhere{sizeof elsewhere, "Jump", 1, "j"};
  EXPECT_FALSE(Document_KeepPlace(window_, kLink, &elsewhere));
}

}  // namespace
}  // namespace document
