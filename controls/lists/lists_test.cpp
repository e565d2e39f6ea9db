/*
 * Drives real list box and combo box windows with simulated keys, clicks, characters and messages,
 * and checks what they show and report. Each test makes a control inside the fixture's parent
 * window, gives it an iterator over a few strings, and reads back the selection, the painted rows,
 * the scroll bar or the notifications. The parent's window procedure collects the notification
 * codes in a global vector, which is emptied whenever a control is made.
 */
#include "controls/list_box_and_combo_box.h"

#include <algorithm>
#include <random>

#include "controls/base/library_startup.h"
#include "controls/lists/string_vector_iterator.h"
#include "controls/lists/window_class_registration.h"
#include "platform/desk/testing/ui_driver.h"

namespace controls {
namespace {

using namespace desk;
using namespace desk::test;
using Texts = std::vector<std::string>;

// Global, because the window procedure is a plain function that can't reach the fixture.
std::vector<int> notifications;

intptr_t ParentProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  if (message == WM_COMMAND) notifications.push_back(HighWord(wparam));
  return Wnd_CallDefault(window, message, wparam, lparam);
}

class ListsTest : public DeskTest {
 protected:
  ListsTest() {
    const StartPart parts[] = {StartListBox, StartComboBox};
    EXPECT_EQ(StartLibrary(0x409, parts), ZRCTRL_OK);
    Wnd_RegisterClass({"Parent", ParentProc});
    parent = Open("Parent");
  }
  // The parent goes first, because the window classes exist only until the library stops.
  ~ListsTest() override {
    Wnd_Destroy(parent);
    StopLibrary();
  }

  ZWND Make(const char* className, uint32_t style) {
    const ZWND window =
        Wnd_Create({className, "", WS_VISIBLE | WS_TABSTOP | style, {0, 0, 150, 130}, parent, 7});
    // Focus changes and pending events are dealt with before the vector is cleared, so that a test
    // sees only notifications that it caused itself.
    Wnd_SetFocus(window);
    ProcessPendingEvents();
    notifications.clear();
    return window;
  }

  static std::string GetSelectedEntry(ZWND list) {
    // The "?" tells a call that wrote nothing from one that returned an empty entry.
    char entry[TAV_NAME_SIZE] = "?";
    VListBox_GetString(list, entry, sizeof entry);
    return entry;
  }
  static Texts GetShownEntries(ZWND list) {
    Texts texts = GetPaintedTexts(list);
    // Cuts each text after its first space. A text without a space stays whole, because npos + 1
    // wraps around to 0.
    for (std::string& text : texts) text.erase(0, text.find(' ') + 1);
    return texts;
  }

  ZWND parent;
};

// Runs random steps on the list and on a simple model, which is just the index of the selected
// entry and of the top one in a sorted vector. The seed is fixed, so a failure can be repeated.
TEST_F(ListsTest, ShowsTheSameEntriesAsAVector) {
  const ZWND list = Make(kVListBoxClass, WS_VSCROLL);
  const int lineHeight = Style_Metric(Metric::kItemHeight),
            rows = Wnd_GetClientRect(list).Height() / lineHeight;
  std::mt19937 random(5);
  // Covers a nearly empty list, a page that is exactly full, the smallest list that has to scroll,
  // and a long one. The 40 entries are drawn from 12 letters, so some are bound to be equal, and
  // only their position tells them apart.
  for (const int count : {1, 3, rows, rows + 1, 40}) {
    Texts entries;
    while (std::ssize(entries) < count) entries.emplace_back(1, 'b' + random() % 12);
    std::ranges::sort(entries);
    StringVectorIterator iterator(entries);
    ASSERT_EQ(VListBox_SetIterator(list, &iterator), ZRCTRL_OK);
    int selected = 0, top = 0;
    for (int step = 0; step < 150; ++step) {
      const std::pair<uint32_t, int> keys[] = {{VK_UP, -1},         {VK_DOWN, 1},      {VK_PRIOR, 1 - rows},
                                               {VK_NEXT, rows - 1}, {VK_HOME, -count}, {VK_END, count}};
      // Of the nine choices, 0 to 5 press a key, 6 searches for a text, and 7 and 8 click a row.
      if (const size_t choice = random() % 9; choice < std::size(keys)) {
        PressAndReleaseKey(keys[choice].first);
        selected += keys[choice].second;
      } else if (choice == std::size(keys)) {
        // A text such as "c!4" sorts after every "c" and before "d", so the first "d" or later
        // entry is expected. Texts with "a" come before all entries, and those with "n" after all
        // of them, which selects the last entry.
        const std::string text = {static_cast<char>('a' + random() % 14), '!',
                                  static_cast<char>('0' + step % 10)};
        VListBox_SelectString(list, text.c_str());
        selected = static_cast<int>(std::ranges::lower_bound(entries, text) - entries.begin());
        top = selected - rows / 2;
      } else {
        const int row = static_cast<int>(random() % rows);
        Click(list, {5 + step % 2 * 40, row * lineHeight + 2});
        selected = top + row;
      }
      // Also covers clicks below the last entry: with one entry, a click on row 5 is expected to
      // select entry 0.
      selected = std::clamp(selected, 0, count - 1);
      // The inner clamp keeps the selection in view, and the outer one avoids empty rows. With 8
      // rows, 40 entries, top 0 and selection 10, the top becomes 3.
      top = std::clamp(std::clamp(top, selected - rows + 1, selected), 0, std::max(0, count - rows));
      ASSERT_EQ(GetSelectedEntry(list), entries[selected]) << count << " " << step;
      Texts shown = GetShownEntries(list);
      // Drops a partly visible last line. If too few lines were painted, it adds empty texts
      // instead, which make the comparison fail.
      shown.resize(std::min(count, rows));
      ASSERT_EQ(shown, Texts(entries.begin() + top, entries.begin() + top + std::ssize(shown)))
          << count << " " << step;
    }
    // The iterator ends with this round of the loop, but the list lives on, so it has to let go of
    // it first.
    VListBox_SetIterator(list, nullptr);
  }
}

TEST_F(ListsTest, SelectsByTypedLettersAndScrollBar) {
  const ZWND list = Make(kVListBoxClass, WS_VSCROLL);
  StringVectorIterator iterator({"tax a very long entry", "tax code", "Tax law", "tax year"});
  VListBox_SetIterator(list, &iterator);
  // All entries share the prefix "tax ", so the range runs from the next letter of the first entry
  // to that of the last.
  EXPECT_EQ(Wnd_GetScrollRange(list, Bar::kVertical), (ScrollRange{'A', 'Y'}));
  // Stands for "tax D". The first entry at or after it is "Tax law", so the scroll position
  // settles at L.
  Wnd_Send(list, WM_VSCROLL, MakeScrollParam(SB_THUMBTRACK, 'D'));
  EXPECT_EQ(GetSelectedEntry(list), "Tax law");
  EXPECT_EQ(Wnd_GetScrollPosition(list, Bar::kVertical), 'L');
  EXPECT_EQ(notifications, std::vector{int{VLBN_SELCHANGE}});

  // The backspace removes the "y", which leaves "tax c" as the typed text.
  for (const char letter : std::string_view("tax y\bc")) Wnd_Send(list, WM_CHAR, letter);
  EXPECT_EQ(GetSelectedEntry(list), "tax code");
  // The arrow key has to end the typed text. Otherwise the "a" would extend it to "tax ca", which
  // still finds "tax code".
  PressAndReleaseKey(VK_DOWN);
  TypeCharacters("a");
  EXPECT_EQ(GetSelectedEntry(list), "tax a very long entry");
  EXPECT_EQ(GetTipAt(list, {10, 2}), "tax a very long entry");
  DoubleClick(list, {10, 2});
  EXPECT_EQ(notifications.back(), VLBN_DBLCLK);

  // First and Last still work, but filling the page needs Next, so the failure already shows when
  // the iterator is set.
  iterator.Next = [](tagVLISTBOXITERATOR*, uint32_t, char*) -> int32_t { return TAV_FAILED; };
  EXPECT_EQ(VListBox_SetIterator(list, &iterator), ZRCTRL_FAILED);
  TavListIterator none;
  EXPECT_EQ(VListBox_SetIterator(list, &none), ZRCTRL_OK);
  EXPECT_EQ(GetSelectedEntry(list), "");
  EXPECT_EQ(Wnd_GetScrollRange(list, Bar::kVertical), ScrollRange{});
}

TEST_F(ListsTest, ComboBoxScrollsWhileTyping) {
  const ZWND combo = Make(kVComboBoxClass, 0), list = Wnd_FindById(combo, 186);
  StringVectorIterator iterator({"ash", "elm", "fir", "oak"});
  VComboBox_LimitText(combo, 3);
  VComboBox_SetIterator(combo, &iterator);
  EXPECT_EQ(Wnd_GetText(combo), "ash");
  TypeCharacters("el");
  // The edit field still holds the typed "el" while the list has already selected "elm".
  EXPECT_EQ(Wnd_GetText(combo) + GetSelectedEntry(list), "elelm");
  // Takes over the entry that typing found, rather than moving on to "fir".
  PressAndReleaseKey(VK_DOWN);
  EXPECT_EQ(Wnd_GetText(combo), "elm");
  SavePng(combo, "combo_box");
  PressAndReleaseKey(VK_END, kCtrlModifier);
  EXPECT_EQ(Wnd_GetText(combo), "oak");
  // One edit change for each typed letter and one selection change for each key. Setting the
  // iterator reports nothing, although it fills in "ash".
  EXPECT_EQ(notifications,
            (std::vector<int>{VCBN_EDITCHANGE, VCBN_EDITCHANGE, VCBN_SELCHANGE, VCBN_SELCHANGE}));

  Click(list, {10, 2});
  // The limit of three characters drops the final "e".
  TypeCharacters("fire");
  EXPECT_EQ(Wnd_GetText(combo), "fir");
}

}  // namespace
}  // namespace controls
