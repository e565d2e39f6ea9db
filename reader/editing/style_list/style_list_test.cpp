/*
 * Checks a drop-down list of styles through a real window: which entries it offers, how it follows
 * changes in the infobase, and which notifications its parent gets. The fixture builds a small
 * infobase with styles of several kinds and registers a host window class that records the
 * notification codes it receives. Tests create the list inside that host, drive it by function
 * calls or key presses, and then compare the selected name and the recorded codes. The infobase
 * has to exist before a list is created, because the list is connected to it at once.
 */
#include "reader/editing/style_list/style_list.h"

#include <gmock/gmock.h>

#include "controls/document/testing/sample_infobase.h"
#include "platform/desk/dialog.h"
#include "platform/desk/testing/ui_driver.h"
#include "reader/editing/style_list/style_entries.h"
#include "uikit/base/locale_resources.h"

namespace reader {
namespace {

using namespace desk;
using namespace desk::test;
using testing::ElementsAre;

// This is at namespace scope because the window procedure below is a lambda without captures. The
// fixture's constructor empties it, so codes from one test don't reach the next.
std::vector<int> reports;

class StyleList : public DeskTest {
 protected:
  StyleList() {
    uint32_t english = 0x409;
    uikit::g_hinstResource = uikit::Locale_LoadResourceDLL(nullptr, "", "Bqr%s%s", &english, nullptr);
    Tav_Initialize(english);
    book_.emplace("book.tav");
    book_->AddLevel("Chapter", "");
    book_->AddParaStyle("quote", "");
    book_->AddCharStyle("Stress", "");
    book_->AddCharStyle("chapter", "");
    book_->AddLinkStyle("Jump", "");
    StyleList_Initialize();
    Wnd_RegisterClass({"Host", [](ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
                         if (message == WM_COMMAND) reports.push_back(CommandCode(wparam));
                         return Wnd_CallDefault(window, message, wparam, lparam);
                       }});
    reports.clear();
  }
  ~StyleList() override {
    Wnd_Destroy(host_);
    book_.reset();
    Tav_Terminate();
  }

  ZWND CreateList(uint32_t style) {
    host_ = Open("Host");
    const ZWND list = Wnd_Create({.className = kStyleListClass,
                                  .style = WS_VISIBLE | style,
                                  .rect = {0, 0, 250, 200},
                                  .parent = host_});
    StyleList_SetInfobase(list, book_->infobase);
    return list;
  }

  std::vector<std::string> Names(uint32_t kinds, bool sorted) {
    std::vector<std::string> names;
    for (const StyleEntry& entry : EnumerateStyles(book_->infobase, kinds, sorted))
      names.push_back(entry.name);
    return names;
  }

  static std::string Selected(ZWND list) {
    tagTAVID id;
    std::string name;
    StyleList_GetCurSel(list, &id, nullptr, &name);
    return name;
  }

  std::optional<document::SampleInfobase> book_;
  ZWND host_ = nullptr;
};

TEST_F(StyleList, ListsRequestedKinds) {
  // The kinds are bits: 7 is 1+2+4 and 11 is 1+2+8. Both results contain the character and
  // paragraph styles; bit 4 adds the levels, and bit 8 adds the link style "Jump".
  EXPECT_THAT(Names(7, true), ElementsAre("(No character style)", "(No paragraph style)", "Normal Level",
                                          "Chapter", "chapter", "quote", "Stress"));
  EXPECT_THAT(Names(11, false), ElementsAre("chapter", "Stress", "quote", "Jump", "(No paragraph style)",
                                            "(No character style)"));
}

TEST_F(StyleList, UpdatesWhenStylesChange) {
  for (const uint32_t style : {0u, kStyleListOpen}) {
    const ZWND list = CreateList(style);
    EXPECT_EQ(Selected(list), "");
    tagTAVID id{};
    // An ID of zeros stands for "no style" of the given kind. Link styles have no such entry, so
    // the same ID is refused for them.
    EXPECT_TRUE(StyleList_SetCurSel(list, &id, kParaStyleKind));
    EXPECT_FALSE(StyleList_SetCurSel(list, &id, kLinkStyleKind));
    EXPECT_EQ(Selected(list), "(No paragraph style)");

    book_->AddCharStyle("New", "");
    Tav_GetCharStyleIDA(book_->infobase, "New", &id);
    EXPECT_TRUE(StyleList_SetCurSel(list, &id, kAnyStyleKind));
    EXPECT_TRUE(StyleList_SetApplied(list, id, kCharStyleKind));
    // The list is told about the new style and its applied state before events are processed; the
    // selection must survive the updates that were pending.
    ProcessPendingEvents();
    EXPECT_EQ(Selected(list), "New");
    // Style names are compared without regard to case.
    EXPECT_TRUE(StyleList_StyleExists(list, "NEW"));

    Tav_RemoveCharStyleA(book_->infobase, "New");
    EXPECT_EQ(Selected(list), "");
    StyleList_SetInfobase(list, nullptr);
    EXPECT_FALSE(StyleList_SetCurSel(list, nullptr, kAnyStyleKind));
    // Selecting by function call, and losing the selection because a style was removed, must not
    // look like a user's choice to the parent.
    EXPECT_THAT(reports, ElementsAre());
    Wnd_Destroy(host_);
  }
}

TEST_F(StyleList, DistinguishesChoiceFromDismissal) {
  const ZWND list = CreateList(0);
  StyleList_SetCurSel(list, nullptr, kAnyStyleKind);
  Wnd_SetFocus(list);
  // F4 and Escape give the dismissal. The second F4 opens the list again, Down changes the
  // selection, and Return confirms it, which gives the other two codes.
  for (const uint32_t key : {VK_F4, VK_ESCAPE, VK_F4, VK_DOWN, VK_RETURN}) PressAndReleaseKey(key);
  EXPECT_THAT(reports, ElementsAre(kStyleListDismissed, kSelectionChanged, kStyleListChosen));
  EXPECT_EQ(Selected(list), "(No paragraph style)");
}

}  // namespace
}  // namespace reader
