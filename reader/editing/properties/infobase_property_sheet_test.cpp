/*
 * Tests the infobase properties dialog by operating its controls, and the icon decoder with valid
 * and damaged data. The fixture writes known properties to an infobase, OpenPage runs the dialog
 * with the steps of a test, and Stored reads back what the dialog has written. Since the dialogs
 * are modal, the steps for each one are registered with ExpectDialog before the click that opens
 * it.
 */
#include "reader/editing/properties/infobase_property_sheet.h"

#include <random>

#include "common/test_message_matching.h"
#include "dialogs/testing/dialog_fixture.h"
#include "platform/desk/property_sheet.h"
#include "reader/editing/properties/infobase_icon_decoder.h"
#include "reader/editing/properties/properties.enu.h"
#include "reader/editing/style_list/style_list.h"

namespace reader {
namespace {

using common::HasMessage;

using namespace dialogs::test;

using namespace std::string_literals;

// In the order in which InfobasePropertySheet adds the pages, since the values are used as page
// indexes.
enum Page { kGeneral, kSummary, kMisc };
enum { kTitle = 100, kAuthor, kSubject, kAbstract };
enum { kTitlePage = 159, kDefaultQuery, kNoTitlePage, kPartition = 175 };
constexpr char kAdvanced[] = "Brixa Advanced Query Component";

class Properties : public DialogTest {
 protected:
  Properties() {
    StyleList_Initialize();
    book_->AddLevel("Part", "");
    for (const char* name : {"Cover", "Logo"}) book_->AddPicture(name, 100, 100);
    // The zero at the end of the title and the mixed line breaks in the abstract would get lost if
    // the dialog wrote back texts that the user hasn't changed.
    Write("TTL", "Garden\0"s);
    Write("ATH", "");
    Write("ABS", "one\r\ntwo\nthree\r");
    Write("QRY", "figs");
    // This icon ends within its header, so the pages have to display the default icon.
    Write("ICO", "\x28\0\0\0 no icon"s);
    ShowRecords({"{level Part}red figs", "nuts"});
  }

  void Write(const char* name, const std::string& value) {
    RequireSuccess(
        Tav_WritePropertyA(infobase_, nullptr, 0, name, value.data(), static_cast<uint32_t>(value.size())));
  }
  // Tells a property that doesn't exist from an empty one, because removing a property and storing
  // an empty text are different results.
  std::string Stored(const char* name) {
    char value[256];
    uint32_t size = 0;
    return Tav_ReadPropertyA(infobase_, nullptr, 0, name, value, sizeof value, &size) == TAV_NOT_FOUND
               ? "missing"
               : std::string(value, size);
  }

  // Opens the dialog with this page, and calls `steps`. Clicks OK if the dialog is still open afterwards.
  void OpenPage(Page page, const std::function<void(ZWND page, ZWND sheet)>& steps,
                tagTAV* infobase = nullptr) {
    ExpectDialog(kSheetDialog, [&](ZWND sheet) {
      // Also visits the other pages first, so that each test shows that merely displaying them
      // changes nothing.
      for (const int seen : {kMisc, kSummary, page}) Sheet_SelectPage(sheet, seen);
      steps(Sheet_CurrentPage(sheet), sheet);
      // The steps may have closed the dialog themselves, for example with Cancel.
      if (Wnd_IsVisible(sheet)) ClickControl(sheet, kIdOk);
    });
    EXPECT_TRUE(InfobasePropertySheet(nullptr, infobase ? infobase : infobase_, nullptr, kAdvanced));
  }

  // Checks that the dialog starts with the query `shown` before replacing it with `typed`.
  static void EditQuery(ZWND page, const std::string& shown, const std::string& typed) {
    ExpectDialog(101, [&](ZWND dialog) {
      EXPECT_EQ(Wnd_GetText(Wnd_GetFocus()), shown);
      Wnd_SetText(Wnd_GetFocus(), typed);
      ClickControl(dialog, kIdOk);
    });
    ClickControl(page, kDefaultQuery);
  }

  // A key of 0 accepts the current selection without changing it.
  static void ChooseTitlePage(ZWND page, uint32_t key) {
    ExpectDialog(10014, [&](ZWND dialog) {
      if (key) PressAndReleaseKey(key);
      ClickControl(dialog, kIdOk);
    });
    ClickControl(page, kTitlePage);
  }

  static void ChangePhrase(ZWND page, const char* current, const char* newPhrase) {
    ExpectDialog(186, [&](ZWND dialog) {
      TypeInto(dialog, 100, current);
      TypeInto(dialog, 101, newPhrase);
      TypeInto(dialog, 102, "SESAME");
      // The first attempt repeats the new password incorrectly, which must produce a message and
      // leave the dialog open for the second one.
      EXPECT_THAT(GetMessageAfterClick(dialog, kIdOk), HasMessage(msg::kPasswordsDiffer, "bqrenu4"));
      Dlg_SetText(dialog, 102, newPhrase);
      ClickControl(dialog, kIdOk);
    });
    // The button has the same number as kTitlePage, but it is on another page.
    ClickControl(page, 159);
  }
};

TEST_F(Properties, StoresNothingWithoutChanges) {
  OpenPage(kGeneral, [](ZWND page, ZWND) {
    EXPECT_EQ(Dlg_Text(page, 132), "book.tav");
    EXPECT_THAT(Dlg_Text(page, 133), HasSubstr(" KB ("));
  });
  OpenPage(kMisc, [](ZWND page, ZWND) {
    EXPECT_EQ(Dlg_Text(page, 132), "4.x");
    EXPECT_THAT(Dlg_Text(page, 133), HasSubstr("English"));
    EXPECT_EQ(Dlg_Text(page, 235) + Dlg_Text(page, 237) + Dlg_Text(page, 240), "YesNoUnknown");
  });
  OpenPage(kSummary, [](ZWND page, ZWND) {
    EXPECT_EQ(Dlg_Text(page, kTitle), "Garden");
    TypeInto(page, kTitle, "Garden");
    // Changes the query and changes it back. The dialog has to compare the final text with the
    // stored one, instead of remembering that there was an edit.
    EditQuery(page, "figs", "nuts");
    EditQuery(page, "nuts", "figs");
  });
  ExpectNothingStored();
}

TEST_F(Properties, StoresOnlyChanges) {
  OpenPage(kSummary, [&](ZWND page, ZWND sheet) {
    TypeInto(page, kSubject, "Fruit");
    TypeInto(page, 104, "a");
    PressAndReleaseKey(VK_RETURN);
    TypeCharacters("b");
    // Differs from the stored query only in case, which must count as a change.
    EditQuery(page, "figs", "Figs");
    ChooseTitlePage(page, VK_DOWN);
    // Opening the dialog again and accepting it must keep the picture that was chosen before.
    ChooseTitlePage(page, 0);
    Dlg_FocusControl(page, kPartition);
    PressAndReleaseKey(VK_HOME);
    ClickControl(sheet, kIdApply);
    // After this commit, ExpectNothingStored only notices what the dialog writes after Apply.
    RequireSuccess(Tav_CommitA(infobase_, nullptr, nullptr));
    // Up and down again ends at the picture that Apply has already stored, so OK has nothing left
    // to write.
    ChooseTitlePage(page, VK_UP);
    ChooseTitlePage(page, VK_DOWN);
  });
  ExpectNothingStored();
  // The title and the abstract are unchanged to the last byte. Enter in the comment is stored as
  // "\r\n", and the query gets a prefix with the name of the query component.
  EXPECT_THAT(
      (std::array{Stored("TTL"), Stored("SBJ"), Stored("ABS"), Stored("CMM"), Stored("QRY")}),
      ElementsAre("Garden\0"s, "Fruit", "one\r\ntwo\nthree\r", "a\r\nb", "[CQC:"s + kAdvanced + "]Figs"));
  // The property contains the bytes of the picture's ID, not its name.
  EXPECT_EQ(Stored("TPG"), std::string(reinterpret_cast<char*>(&book_->names["Logo"]), sizeof(tagTAVID)));
  tagTAVID partition{};
  RequireSuccess(Tav_GetDefPartitionID(infobase_, &partition));
  EXPECT_EQ(partition, book_->names["Part"]);

  // The dialog displays the query without the prefix that is stored with it.
  OpenPage(kSummary, [](ZWND page, ZWND) { EditQuery(page, "Figs", "nuts"); });
  EXPECT_EQ(Stored("QRY"), "[CQC:"s + kAdvanced + "]nuts");
  // An empty query removes the property instead of storing an empty text.
  OpenPage(kSummary, [](ZWND page, ZWND) { EditQuery(page, "nuts", ""); });
  EXPECT_EQ(Stored("QRY"), "missing");

  // Choosing a picture after the removal and removing it again must still end without a title
  // page.
  OpenPage(kSummary, [](ZWND page, ZWND) {
    ClickControl(page, kNoTitlePage);
    EXPECT_FALSE(Dlg_IsEnabled(page, kNoTitlePage));
    ChooseTitlePage(page, VK_DOWN);
    ClickControl(page, kNoTitlePage);
  });
  EXPECT_EQ(Stored("TPG"), "missing");
}

TEST_F(Properties, KeepsChangesThatCannotBeStored) {
  OpenPage(
      kSummary,
      [](ZWND page, ZWND sheet) {
        Dlg_SetText(page, kAuthor, "Miller");
        // The change must stay pending after the first failure. Otherwise the second click would
        // close the dialog and the text would be lost.
        for (int attempt = 0; attempt < 2; ++attempt)
          EXPECT_THAT(GetMessageAfterClick(sheet, kIdOk), HasMessage(msg::kCannotStoreText, "bqrenu4"));
        EXPECT_EQ(Dlg_Text(page, kAuthor), "Miller");
        ClickControl(sheet, kIdCancel);
      },
      OpenAsOtherUser(1));
}

TEST_F(Properties, SetsAndRemovesPassword) {
  constexpr int kHasPhrase = 242;
  OpenPage(kMisc, [&](ZWND page, ZWND sheet) {
    ChangePhrase(page, "", "sesame");
    ClickControl(sheet, kIdApply);
    EXPECT_EQ(Dlg_Text(page, kHasPhrase), "Yes");
    ChangePhrase(page, "wrong", "");
    // The page stays open after the message, so the next steps can go on with the same dialog.
    EXPECT_THAT(GetMessageAfterClick(sheet, kIdOk), HasMessage(msg::kCannotChangePassword, "bqrenu4"));
    ClickControl(sheet, kIdApply);  // the wrong password isn't tried again
    ChangePhrase(page, "", "");
    EXPECT_FALSE(Dlg_IsEnabled(sheet, kIdApply)) << "an empty form changes nothing";
    ChangePhrase(page, "sesame", "");
    ClickControl(sheet, kIdApply);
    EXPECT_EQ(Dlg_Text(page, kHasPhrase), "No");
    // Not applied here: OpenPage clicks OK, which must store the password too.
    ChangePhrase(page, "", "open");
  });
  // The infobase has to be closed completely, so that opening it again really checks the password.
  Wnd_Destroy(document_);
  book_.reset();
  EXPECT_FALSE(OpenAsOtherUser(1));
  EXPECT_TRUE(OpenAsOtherUser(1, "open"));
}

TEST_F(Properties, ExplainsHowToRemovePasswordOfEncryptedInfobase) {
  const tagTAVCREATEOPTIONSA options{.size = sizeof options, .encryption = 2, .passPhrase = "sesame"};
  tagTAV* secret = nullptr;
  RequireSuccess(Tav_CreateInfobaseA(Tav_GetInfobaseSession(infobase_), "secret.tav", &options, &secret));
  RequireSuccess(Tav_CommitA(secret, nullptr, nullptr));
  const auto steps = [](ZWND page, ZWND sheet) {
    ChangePhrase(page, "sesame", "");
    EXPECT_THAT(GetMessageAfterClick(sheet, kIdOk), HasMessage(msg::kEncryptedNeedsPassword, "bqrenu4"));
    // Replacing the password of an encrypted infobase is allowed, unlike removing it. The OK
    // button in OpenPage stores it.
    ChangePhrase(page, "sesame", "open");
  };
  OpenPage(kMisc, steps, secret);
  // Changing the password back only succeeds if "open" is the current one.
  EXPECT_EQ(Tav_ChangePassPhraseA(secret, "open", "sesame"), TAV_OK) << Tav_GetErrorA();
}

TEST(Icon, DecodesMaskAndRejectsDamagedData) {
  const std::string icon = "\x28\0\0\0\2\0\0\0\4\0\0\0\1\0\1\0"s + std::string(24, '\0') +
                           "\0\0\xFF\0\xFF\0\0\0"s + "\x80\0\0\0\x40\0\0\0"s + "\x40\0\0\0\0\0\0\0"s;
  constexpr uint32_t kRed = 0xFFFF0000, kBlue = 0xFF0000FF;
  // The pixels are listed from the top row, although the data starts with the bottom one. The 0 is
  // the pixel that the mask makes transparent.
  EXPECT_EQ(DecodeIcon(icon), (platform::Raster{2, 2, {kRed, kBlue, kBlue, 0}}));
  // The data contains nothing superfluous, so it must be rejected at every shorter length,
  // including 0.
  for (size_t size = 0; size < icon.size(); ++size) EXPECT_FALSE(DecodeIcon(icon.substr(0, size)));
  // The fixed seed repeats the same damage in each run, so a failure can be reproduced.
  std::mt19937 random(1);
  for (int round = 0; round < 5000; ++round) {
    std::string damaged = icon + std::string(random() % 300, 'x');
    for (int change = 0; change < 2; ++change)
      damaged[random() % 40] = static_cast<char>(random() >> random() % 32);
    if (const auto raster = DecodeIcon(damaged)) {
      // Damaged data may still give an icon, but its pixels must match its dimensions.
      EXPECT_EQ(std::ssize(raster->pixels), raster->width * raster->height);
    }
  }
}

}  // namespace
}  // namespace reader
