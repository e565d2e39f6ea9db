// Popups on top of each other, and what they write back.
#include "dialogs/links/popup_size.h"
#include "reader/view/links/tests/link_fixture.h"

namespace reader::test {
namespace {

constexpr uint32_t kLinks = Book::kRecords;

class Popups : public LinkTest {
 protected:
  static Link PopupWith(const std::string& markup) {
    return {{.type = LinkType::kPopup, .width = 3001, .height = 1501}, markup};
  }

  static void Close(const char* answer) {
    OnMessage(answer);
    Press(VK_ESCAPE);
  }

  static std::string TextOf(std::string_view stored) {
    const document::Record record = document::RecordOfStoredText(stored).value();
    const std::string& text = record.blocks[0].paragraph->text;
    return text.substr(0, text.size() - 1);
  }

  // Saves the book, and reads it as another client: "link CAPTION WIDTHxHEIGHT TEXT" for each link and note.
  static std::vector<std::string> Stored() {
    EXPECT_TRUE(TavView_Save(TavView_GetRecord(View())));
    const char* const all = "[include:[partition][universe][fulltext]]";
    tagTAVSESSION* session = nullptr;
    tagTAV* infobase = nullptr;
    tagTAVPAGE* page = nullptr;
    tagTAVBINDER* binder = nullptr;
    Must(Tav_CreateSession(&session));
    Must(Tav_OpenInfobaseA(session, "a.tav", nullptr, &infobase));
    Must(Tav_CreateBinderA(infobase, "", 1, &all, &page, &binder));
    std::vector<std::string> links;
    const auto note = [](void* user, uint32_t token, uintptr_t a, uintptr_t) {
      const auto* link = reinterpret_cast<const tagTAVLINKA*>(a);
      if ((token != TXR_LINK && token != TXR_NOTE) || !link) return 1;
      const common::LinkData data = common::ReadLinkData(*link).value();
      const std::string text =
          link->contentLength ? TextOf({static_cast<const char*>(link->content), link->contentLength}) : "";
      static_cast<std::vector<std::string>*>(user)->push_back((token == TXR_NOTE ? "note " : "link ") +
                                                              data.text + " " + std::to_string(data.width) +
                                                              "x" + std::to_string(data.height) + " " + text);
      return 1;
    };
    Must(Tav_ReadPageRecordsA(page, 0, GetCount(page).view, note, &links));
    Tav_DestroySession(session);
    return links;
  }
};

TEST_F(Popups, NestAndAJumpFromWithinClosesThemAll) {
  {
    Book book("a.tav");
    const Link jump({.type = LinkType::kJump, .id = book.names["d3"]});
    book.AddLinks({jump});
    book.AddLinks({{{.type = LinkType::kEndNote, .query = Encoded("link"), .width = 4000, .height = 2000}}});
  }
  Start("a.tav");
  ClickAt(Text(), kLinks + 1, 1);
  const ZWND first = Popup_GetHwnd();
  ASSERT_TRUE(first);
  Wnd_Activate(Frame_GetWindow());
  ClickAt(Text(), kLinks, 1);
  EXPECT_EQ(Popup_GetHwnd(), first) << "what lies under a popup takes no input";
  EXPECT_EQ(Wnd_GetFocus(), PopupText());
  ClickAt(PopupText(), 1, 1);
  ASSERT_NE(Popup_GetHwnd(), first);
  Press(VK_ESCAPE);
  EXPECT_EQ(Popup_GetHwnd(), first);
  EXPECT_EQ(Wnd_GetFocus(), PopupText());
  EXPECT_EQ(TavView_GetActiveDocumentCtl(View()), PopupText());
  ClickAt(PopupText(), 1, 1);
  ClickAt(PopupText(), 0, 1);
  EXPECT_FALSE(Popup_GetHwnd());
  EXPECT_EQ(Place(), "a 3");
  EXPECT_EQ(Wnd_GetFocus(), Text());

  ClickAt(Text(), kLinks + 1, 1);
  TavView_Close(View(), false);
  EXPECT_FALSE(Popup_GetHwnd());
}

}  // namespace
}  // namespace reader::test
