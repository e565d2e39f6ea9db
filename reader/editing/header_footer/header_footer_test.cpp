#include "reader/editing/header_footer/header_footer.h"

#include "controls/document/testing/describe.h"
#include "reader/editing/sheets/tests/sheet_fixture.h"
#include "reader/shell/frame.h"

namespace reader {

uint32_t Frame_GetKeyCommand(Keystroke stroke) {
  if (stroke == Keystroke{'X', kWithCtrl}) return kCmdCut;
  return stroke == Keystroke{'V', kWithCtrl} ? uint32_t{kCmdPaste} : 0;
}

namespace {

class HeaderAndFooter : public SheetTest {
 protected:
  static constexpr char kClass[] = "Page Layout";

  void Edit(PagePart part, PageSteps steps, bool editingAllowed = true) {
    OnDialog(130, [steps](ZWND dialog) {
      steps(dialog);
      ClickItem(dialog, kIdOk);
    });
    HeaderFooterDialog(window_, nullptr, window_, part, 0, editingAllowed);
  }
  tagTAVOBJECT* Opened(const char* name, uint32_t mode) {
    tagTAVID id{};
    tagTAVOBJECT* object = nullptr;
    if (Tav_GetObjectIDA(book_->infobase, kClass, name, &id) == TAV_OK)
      Must(Tav_OpenObject(book_->infobase, &id, mode, &object));
    return object;
  }
  void Store(const char* name, const std::string& bytes) {
    tagTAVOBJECT* object = nullptr;
    Must(Tav_CreateObjectA(book_->infobase, kClass, name, TAVOBJECT_REPLACE, nullptr, nullptr, &object));
    Must(Tav_WriteObject(object, bytes.data(), bytes.size()));
    Must(Tav_CloseObject(object));
  }
  std::string StoredText(const char* name) {
    tagTAVOBJECT* object = Opened(name, TAVOBJECT_READ);
    if (!object) return "none";
    char bytes[1000];
    uint32_t count = 0;
    Tav_ReadObject(object, bytes, sizeof bytes, &count);
    Tav_CloseObject(object);
    return document::TextOf(document::RecordOfStoredText({bytes, count}).value());
  }
};

TEST_F(HeaderAndFooter, OnlyATextThatWasChangedIsStored) {
  Store("Header", document::StoredTextOf("{comment kept}{char size=210}Head"));
  Show({"text"});
  for (const PagePart part : {PagePart::kHeader, PagePart::kFooter}) Edit(part, [](ZWND) {});
  Edit(PagePart::kHeader, [](ZWND dialog) { EXPECT_TRUE(Document_GetReadOnly(Dlg_Window(dialog, 229))); }, false);
  EXPECT_TRUE(IsUntouched());

  Edit(PagePart::kFooter, [](ZWND dialog) {
    EXPECT_EQ(Wnd_GetText(dialog), "Footer");
    Type("Page ");
    OnDialog(131, [](ZWND codes) { ClickItem(codes, kIdOk); });
    ClickItem(dialog, 162);
    OnSheet([](ZWND page) { ClickItem(Turn(page, 1), 219); });
    ClickItem(dialog, 159);
    Type(".");
  });
  Edit(PagePart::kHeader, [](ZWND) {
    Press(VK_RIGHT, kWithShift);
    Press('X', kWithCtrl);
    Press(VK_END);
    Press('V', kWithCtrl);
  });
  EXPECT_EQ(StoredText("Footer") + StoredText("Header"), "Page #.|eadH|");
  Edit(PagePart::kFooter,
       [](ZWND dialog) { EXPECT_EQ(FormatOf(Dlg_Window(dialog, 229), Document_GetParaFormat).alignment, 1u); });
}

TEST_F(HeaderAndFooter, ATextThatCannotBeReadIsNotWrittenOver) {
  const std::string whole = document::StoredTextOf("{para left=99}{link Web address}Head{/link}");
  Store("Header", whole.substr(0, 12) + std::string(20, '\xFF'));
  Show({"text"});
  OnMessage();
  Edit(PagePart::kHeader, [](ZWND dialog) {
    Type("x");
    EXPECT_FALSE(Dlg_IsEnabled(dialog, 162));
  });
  EXPECT_THAT(Messages(), ElementsAre(HasSubstr("could not be read")));
  EXPECT_TRUE(IsUntouched());
}

TEST_F(HeaderAndFooter, AFailedWriteIsShownAndTheDialogStays) {
  Store("Header", document::StoredTextOf("Head"));
  Show({"text"});
  Edit(PagePart::kHeader, [&](ZWND dialog) {
    Type("New ");
    tagTAVOBJECT* busy = Opened("Header", TAVOBJECT_DIRECT);
    OnMessage();
    ClickItem(dialog, kIdOk);
    EXPECT_THAT(Messages(), ElementsAre(HasSubstr("could not be stored")));
    Tav_CloseObject(busy);
    EXPECT_EQ(StoredText("Header"), "Head|");
  });
  EXPECT_EQ(StoredText("Header"), "New Head|");
}

}  // namespace
}  // namespace reader
