/*
 * Plays the user in the object manager and checks its results, its messages and the files it
 * writes. The dialog is modal, so a test first registers its steps with ExpectDialog and then
 * calls ObjectManagerDialog, which returns after the steps have clicked OK or Cancel. File
 * dialogs, message boxes and the rename dialog must likewise be announced before the click that
 * opens them. The last test calls the functions that choose file types and formats directly.
 */
#include "dialogs/objects/object_manager_dialog.h"

#include <filesystem>
#include <fstream>

#include "common/test_message_matching.h"
#include "controls/picture_and_object_pane.h"
#include "dialogs/objects/embedded_object_import_and_export.h"
#include "dialogs/objects/objects.enu.h"
#include "dialogs/testing/dialog_fixture.h"
#include "platform/bitmap.h"
#include "platform/little_endian_reader.h"
#include "uikit/base/loaded_object_handler.h"

namespace dialogs {
namespace {

using common::HasMessage;

using namespace test;

enum { kPreview = 132, kLoad = 159, kStore, kRename, kDelete, kInfobase };
constexpr int32_t kObjectManager = 10014;

class ObjectManager : public DialogTest {
 protected:
  ObjectManager() {
    AllowDialog(10019);
    // The temporary stream is destroyed at the end of this statement, so the file is complete
    // before a test loads it.
    std::ofstream("dot.bmp")
        << platform::MakeBitmapFile(platform::EncodeBitmap({2, 1, {0xFFFF0000, 0xFF00FF00}})).value();
  }

  void Load(ZWND dialog, const char* file) {
    ExpectFileDialog(startFolder_ + "/" + file);
    ClickControl(dialog, kLoad);
  }
  static std::string GetName(tagTAV* infobase, const tagTAVID& object) {
    char name[TAV_NAME_SIZE] = "";
    Tav_GetObjectNameA(infobase, &object, name);
    return name;
  }
};

TEST_F(ObjectManager, LoadsShowsStoresRenamesAndDeletesObjects) {
  ShowRecords({"text"});
  tagTAVID object{};
  ExpectDialog(kObjectManager, [&](ZWND dialog) {
    for (const int button : {int{kIdOk}, int{kStore}, int{kRename}, int{kDelete}})
      EXPECT_FALSE(Dlg_IsEnabled(dialog, button));
    // A plain object ID can't refer to another infobase, so this variant of the dialog hides the
    // button.
    EXPECT_FALSE(Dlg_IsShown(dialog, kInfobase));
    Load(dialog, "dot.bmp");
    // A second object with the same name is refused. Load isn't used here because
    // GetMessageAfterClick makes the click itself.
    ExpectFileDialog(startFolder_ + "/dot.bmp");
    EXPECT_THAT(GetMessageAfterClick(dialog, kLoad), HasSubstr("rename it"));
    EXPECT_TRUE(WaitUntil([&] { return Object_GetInfobase(Dlg_GetControl(dialog, kPreview)) == infobase_; }));
    // The name is given without an extension, and the dialog appends the one for the bitmap:
    // "copy" becomes "copy.bmp".
    ExpectFileDialog(startFolder_ + "/copy");
    ClickControl(dialog, kStore);
    EXPECT_EQ(std::filesystem::file_size("copy.bmp"), std::filesystem::file_size("dot.bmp"));
    ExpectDialog(kRenameDialog, [](ZWND rename) {
      TypeInto(rename, 100, "Dot");
      ClickControl(rename, kIdOk);
    });
    ClickControl(dialog, kRename);
    Load(dialog, "copy.bmp");
    // This click only checks the question. The object must survive it, because the next click asks
    // again and answers "Yes".
    EXPECT_THAT(GetMessageAfterClick(dialog, kDelete), HasSubstr("\"copy.bmp\""));
    GetMessageAfterClick(dialog, kDelete, "Yes");
    ClickControl(dialog, kIdOk);
  });
  ASSERT_TRUE(ObjectManagerDialog(nullptr, infobase_, &object));
  // After the deletion of copy.bmp, OK returns the remaining object, which has kept its new name.
  EXPECT_EQ(GetName(infobase_, object), "Dot");
}

TEST_F(ObjectManager, SuggestsToSavePhotosUnchanged) {
  ShowRecords({"text"});
  const auto read = [](const char* file) {
    return (std::ostringstream() << std::ifstream(file).rdbuf()).str();
  };
  ExpectDialog(kObjectManager, [&](ZWND dialog) {
    Load(dialog, "dot.bmp");
    ExpectFileDialog(startFolder_ + "/photo.JPG");
    ClickControl(dialog, kStore);
    Load(dialog, "photo.JPG");
    // Moving the file away keeps its bytes for comparison, and ensures that the photo.JPG read
    // below was written by the next click on kStore.
    std::filesystem::rename("photo.JPG", "original.png");
    // Accepts the suggested name without typing anything.
    ExpectDialog(kFileDialog, [](ZWND files) { ClickControl(files, kIdOk); });
    ClickControl(dialog, kStore);
    EXPECT_EQ(read("photo.JPG"), read("original.png"));
    Load(dialog, "original.png");  // has the wrong extension
    ExpectDialog(kFileDialog, [](ZWND files) { ClickControl(files, kIdOk); });
    ClickControl(dialog, kStore);
    // The suggested extension follows the content, which is a JPEG picture, and not the name
    // original.png.
    EXPECT_EQ(read("original.jpg"), read("original.png"));

    const std::string dot = read("dot.bmp");
    // The size is written as one byte and seven zeros, so dot.bmp must have fewer than 256 bytes.
    std::ofstream("map.hgx") << "ZIDOVIZI" << static_cast<char>(dot.size()) << std::string(7, 0) << dot;
    Load(dialog, "map.hgx");
    ExpectFileDialog(startFolder_ + "/clickable");
    ClickControl(dialog, kStore);
    EXPECT_TRUE(std::filesystem::exists("clickable.hgx"));
    ClickControl(dialog, kIdCancel);
  });
  tagTAVID object{};
  EXPECT_FALSE(ObjectManagerDialog(nullptr, infobase_, &object));
}

TEST_F(ObjectManager, DoesNotLoadPicturesThatCannotBeDisplayed) {
  ShowRecords({"text"});
  std::ofstream("web.jpg") << "RIFF" << std::string(4, 'x') << "WEBPVP8 ";
  std::ofstream("cut.bmp") << "BM";
  // The beginning of a JPEG picture with 20,000 x 20,000 pixels.
  constexpr uint8_t kLarge[] = {0xFF, 0xD8, 0xFF, 0xC0, 0, 11, 8, 0x4E, 0x20, 0x4E, 0x20, 1, 1,
                                0x11, 0,    0xFF, 0xDA, 0, 8,  1, 1,    0,    0,    63,   0};
  // The array contains zero bytes, at which operator<< would stop. The file has only 25 bytes, so
  // it can be found too large only by the dimensions that it declares.
  std::ofstream("large.jpg").write(reinterpret_cast<const char*>(kLarge), sizeof kLarge);
  const std::pair<const char*, uint32_t> cases[] = {{"web.jpg", msg::kCannotDisplayPicture},
                                                    {"cut.bmp", msg::kCannotDisplayPicture},
                                                    {"large.jpg", msg::kPictureTooLarge}};
  tagTAVID object{};
  ExpectDialog(kObjectManager, [&](ZWND dialog) {
    for (const auto& [file, message] : cases) {
      ExpectMessageBox();
      Load(dialog, file);
      EXPECT_THAT(GetMessageBoxTexts().back(),
                  testing::AllOf(HasMessage(message, "bqrenu4"), HasSubstr(file)));
    }
    // None of the refused files has left an object that could be chosen.
    EXPECT_FALSE(Dlg_IsEnabled(dialog, kIdOk));
    ClickControl(dialog, kIdCancel);
  });
  EXPECT_FALSE(ObjectManagerDialog(nullptr, infobase_, &object));
}

TEST_F(ObjectManager, SaysThatOnlyTheFirstPageOfAScanIsDisplayed) {
  ShowRecords({"text"});
  // Two gray pages of 1 x 1 pixel and a reduced copy of the second one.
  std::string scan("II*\0\x08\0\0\0", 8);
  // Each directory takes 2 + 9 * 12 + 4 = 114 bytes and directly follows the previous one, so they
  // start at offsets 8, 122 and 236.
  for (const int64_t isCopy : {0, 0, 1}) {
    // Tag 254 marks the reduced copy, which CountTiffPages leaves out. The strip offset (tag 273)
    // is 4, so all pages use a byte of the file header as their pixel, and no picture data has to
    // be appended.
    const std::pair<int64_t, int64_t> entries[] = {{254, isCopy}, {256, 1}, {257, 1}, {258, 8}, {259, 1},
                                                   {262, 1},      {273, 4}, {278, 1}, {279, 1}};
    platform::AppendLittleEndian<uint16_t>(&scan, {std::ssize(entries)});
    for (const auto& [tag, value] : entries) {
      platform::AppendLittleEndian<uint16_t>(&scan, {tag, 4});
      platform::AppendLittleEndian<uint32_t>(&scan, {1, value});
    }
    // The next directory starts after this offset, which itself takes 4 bytes: in the first round,
    // 118 + 4 = 122. The last directory gets 0, which ends the chain.
    platform::AppendLittleEndian<uint32_t>(&scan, {isCopy ? 0 : std::ssize(scan) + 4});
  }
  std::ofstream("scan.tif") << scan;
  tagTAVID object{};
  ExpectDialog(kObjectManager, [&](ZWND dialog) {
    ExpectMessageBox();
    Load(dialog, "scan.tif");
    EXPECT_THAT(GetMessageBoxTexts().back(), HasSubstr("\"scan.tif\" has 2 pages"));
    // The message is only a notice. The picture is loaded nevertheless and can be chosen.
    ClickControl(dialog, kIdOk);
  });
  EXPECT_TRUE(ObjectManagerDialog(nullptr, infobase_, &object));
}

TEST_F(ObjectManager, LinksToObjectInOtherInfobaseAndSavesIt) {
  for (const char* name : {"First", "Own"}) book_->AddPicture(name, 10, 10);
  ShowRecords({"text"});
  document::SampleInfobase("other.tav").SetRecords({"text"});
  ObjectTarget target{.object = book_->names["Own"]};
  // All runs share `target`, so each one starts with the link that the previous one returned.
  const auto run = [&](const std::function<void(ZWND)>& steps) {
    ExpectDialog(kObjectManager, [&](ZWND dialog) {
      steps(dialog);
      ClickControl(dialog, kIdOk);
    });
    EXPECT_TRUE(ObjectManagerDialog(nullptr, infobase_, &target));
  };
  const auto browse = [&](ZWND dialog, const char* file) {
    ExpectFileDialog(startFolder_ + "/" + file);
    ClickControl(dialog, kInfobase);
  };
  run([](ZWND dialog) { EXPECT_FALSE(Dlg_IsEnabled(dialog, kStore)); });
  // Only the ID was given. The dialog has added the name.
  EXPECT_EQ(target.name, "Own");
  run([&](ZWND dialog) {
    browse(dialog, "other.tav");
    Load(dialog, "dot.bmp");
  });
  // Keeps the link to the other infobase, because later runs overwrite `target`.
  const ObjectTarget first = target;
  EXPECT_EQ(first.locator, "other.tav");
  EXPECT_FALSE(IsNone(first.infobase));
  // Nothing is changed in this run, so the dialog must find the object in the other infobase again
  // and return the same link.
  run([](ZWND dialog) { EXPECT_EQ(Wnd_GetText(dialog), "Object Link [other]"); });
  EXPECT_TRUE(target.name == "dot.bmp" && target.object == first.object && target.infobase == first.infobase);
  // Choosing the infobase that contains the link makes it a local link again, with an empty
  // locator.
  run([&](ZWND dialog) { browse(dialog, "book.tav"); });
  EXPECT_TRUE(target.locator.empty() && IsNone(target.infobase));

  target = first;
  std::filesystem::remove("other.tav");
  // The message appears before the steps run, so it must be announced before the dialog opens. The
  // dialog then falls back to its own infobase.
  ExpectMessageBox();
  run([](ZWND) {
    EXPECT_THAT(GetMessageBoxTexts().back(), HasMessage(msg::kCannotOpenOtherInfobase, "bqrenu4"));
  });
  EXPECT_TRUE(target.name == "First" && target.locator.empty() && IsNone(target.infobase));
  // The picture was loaded into other.tav, so the infobase with the link must be unmodified.
  ExpectNothingStored();
}

TEST_F(ObjectManager, GetsFileTypesFromHandlers) {
  const uikit::Key gone = uikit::ObjectHandlersKey().GetSubkey("Gone");
  gone.Write("", "nowhere.dll");
  gone.GetSubkey("Import\\XYZ").Write("Extensions", "xyz; zyx");
  ImportFilters list;
  ASSERT_TRUE(GetImportFilterString(&list));
  EXPECT_THAT(list.filters[0].patterns, HasSubstr("*.PNG"));
  // `classes` and `filters` are parallel lists: the position of a class is also that of its
  // filter.
  const auto patternsOf = [&](const char* name) {
    return list.filters.at(std::ranges::find(list.classes, name) - list.classes.begin()).patterns;
  };
  EXPECT_EQ(patternsOf("HyperGraphic"), "*.HGX;" + list.filters[0].patterns);
  EXPECT_EQ(patternsOf("Bitmap"), list.filters[0].patterns);
  // Filter 0 is the selected one. Its class is used unless only another filter knows the
  // extension, as for a.hgx. Unknown and missing extensions also lead to the class of filter 0.
  const auto classFor = [&](const char* file) { return GetImportClass(list, 0, file); };
  EXPECT_THAT((std::vector{classFor("a.png"), classFor("a.hgx"), classFor("a.none"), classFor("a")}),
              testing::ElementsAre(list.classes[0], "HyperGraphic", list.classes[0], list.classes[0]));
  EXPECT_THAT(list.classes, testing::Not(testing::Contains(document::kTestPictureClass)));
  EXPECT_EQ(patternsOf("Gone"), "*.xyz;*.zyx");
  // A registered class is offered in the list even though loading an object with it fails.
  EXPECT_FALSE(LoadObject(nullptr, infobase_, "Gone", "dot.bmp", "Dot"));

  std::vector<platform::FileDialogFilter> types;
  EXPECT_FALSE(GetExportFilterString("Gone", &types) || GetExportFilterString("Unheard", &types));
  // The format is the typed extension if a filter lists it, or if the last filter is selected.
  // Otherwise, it is the first extension of the selected filter. So a.png gives jpg with filter 0
  // but png with filter 1, and a plain "a" gives wmf.
  types = {{"One", "*.jpg;*.jpeg"}, {"Last", "*.wmf"}};
  EXPECT_EQ(
      GetStoreFormat(types, 0, "a.png") + GetStoreFormat(types, 1, "a.png") + GetStoreFormat(types, 1, "a"),
      "jpgpngwmf");
  // The extension belongs to the other filter but still wins, and keeps its capital letters.
  EXPECT_EQ(GetStoreFormat(types, 0, "a.WMF"), "WMF");
}

}  // namespace
}  // namespace dialogs
