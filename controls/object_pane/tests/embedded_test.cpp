/*
 * Tests how objects stored in an infobase are shown, opened, inserted and copied, mostly through
 * the exported functions. A typical test stores bytes with a set of properties, shows the object
 * in the fixture's window and compares painted text, a pixel, the verbs or the error text. The
 * last test feeds in damaged data and only requires that the pane survives it.
 */
#include <filesystem>
#include <random>

#include "common/test_message_matching.h"
#include "controls/object_pane/tests/pane_test.h"
#include "controls/ole_object_api.h"
#include "controls/ole_objects/strings.enu.h"
#include "platform/desk/clipboard.h"
#include "platform/ole/data_source.h"
#include "platform/ole/ole1_object_conversion.h"
#include "platform/ole/packaged_file.h"
#include "platform/test_program_recorder.h"

namespace controls {
namespace {

using common::HasMessage;

constexpr int32_t kOpenDialog = 150, kOpenButton = 120;

class EmbeddedTest : public PaneTest {
 protected:
  // Shows an object and returns the texts that are painted. If there are none, returns the color of a pixel
  // slightly left of the center.
  std::string ShowAndDescribe(const std::string& bytes, const Properties& properties = MakeOleProperties()) {
    // The error text is returned like painted text, so that a test can compare either with one
    // call.
    if (ShowObject(Store(bytes, properties)) != 0) return ZrCtrl_GetErrorA();
    std::string texts;
    // Drops everything up to the first space of each entry. An entry without a space stays whole,
    // because npos + 1 is 0.
    for (const std::string& text : GetPaintedTexts(window_)) texts += text.substr(text.find(' ') + 1);
    if (!texts.empty()) return texts;
    // Row 150, column 150. The index is right only for a picture that is 400 pixels wide.
    const uint32_t pixel = CaptureWindow(window_).Pixels().at(150 * 400 + 150);
    return pixel == 0xFF000000 ? "black" : pixel == 0xFFFF0000 ? "red" : "other";
  }

  std::vector<std::string> GetVerbs() const {
    std::vector<std::string> verbs;
    const auto add = [](void* user, const char* verb) {
      static_cast<decltype(verbs)*>(user)->push_back(verb);
    };
    EXPECT_EQ(Object_EnumVerbsA(window_, add, &verbs), 0);
    return verbs;
  }

  int32_t Insert(uint32_t flags, const char* path, tagTAVID* id) {
    const tagOLEREQUEST request = {sizeof request, flags, path};
    tagCLIENT client;
    tagOBJECT* object = nullptr;
    const int32_t code = Ole_Create(window_, &client, infobase_, &request, id, &object);
    // This also runs after a failed Ole_Create, when the pointer may still be null.
    Ole_Destroy(object);
    return code;
  }

  static std::string MakeCompoundFile(const std::string& stream) {
    // The results are used without a test, so `stream` must be a valid object.
    return *ole::WriteCompoundFile(*ole::Ole1ToStorage(*ole::ReadOle1Object(stream)));
  }
};

TEST_F(EmbeddedTest, ShowsAllStoredFormats) {
  const std::string drawing = BeginEmbeddedObject("Draw", "data") + MetafilePicture();
  EXPECT_EQ(ShowAndDescribe(drawing), "black");
  EXPECT_EQ(ShowAndDescribe(MakeCompoundFile(drawing), MakeOleProperties(2)), "black");
  // The length is given because the prefix contains zero bytes, at which a plain literal would
  // end. With this prefix the object needs no properties, while the same drawing without it counts
  // as damaged below.
  EXPECT_EQ(ShowAndDescribe(std::string("\1\0StdFileEditing\0\0", 18) + drawing, {}), "black");
  EXPECT_EQ(ShowAndDescribe(BeginLinkedObject("Sheet", "/etc/passwd") + BitmapPicture()), "red");
  // Without a picture, the class name is shown in its place. For a package it is the file name
  // without its folders.
  EXPECT_EQ(ShowAndDescribe(BeginEmbeddedObject("Word.Document.8", "") + NoPicture()), "Word.Document.8");
  EXPECT_EQ(ShowAndDescribe(BeginEmbeddedObject("Package", MakePackageData("C:\\x\\\xE4.txt", ""))),
            "\xE4.txt");

  const auto damaged = HasMessage(msg::kObjectIsDamaged, "zrcenu4");
  Properties incomplete = MakeOleProperties();
  incomplete.erase("ICONIC");
  EXPECT_THAT(ShowAndDescribe(drawing, incomplete), damaged);
  EXPECT_THAT(ShowAndDescribe(drawing, {}), damaged);
  // The bytes are in the first format, but the properties announce the second.
  EXPECT_THAT(ShowAndDescribe(drawing, MakeOleProperties(2)), damaged);
  sample_->SetRecords({"An object left open would keep this from being saved."});
}

TEST_F(EmbeddedTest, OpensOnlyPackagedFiles) {
  Properties picture = MakeOleProperties();
  // The mark turns even a package with a file inside into a mere picture, as the fourth case
  // shows.
  picture["STATIC"] = "\1";
  const std::tuple<std::string, Properties, uint32_t> kCases[] = {
      {BeginEmbeddedObject("Draw", "data"), MakeOleProperties(), msg::kObjectCannotBeOpened},
      {BeginLinkedObject("Package", "/bin/sh"), MakeOleProperties(), msg::kObjectCannotBeOpened},
      {BeginEmbeddedObject("Package", MakePackageData("a.txt", "/bin/sh", 1)), MakeOleProperties(),
       msg::kObjectCannotBeOpened},
      {BeginEmbeddedObject("Package", MakePackageData("a.txt", "text")), picture, msg::kObjectIsOnlyPicture},
      {MetafilePicture(), MakeOleProperties(), msg::kObjectIsOnlyPicture}};
  // Each of these objects loads without an error, but it lists no verbs and refuses verb 0 with
  // the text given.
  for (const auto& [bytes, properties, text] : kCases) {
    ASSERT_EQ(ShowObject(Store(bytes, properties)), 0);
    EXPECT_THAT(GetVerbs(), IsEmpty());
    EXPECT_EQ(Object_ExecuteVerb(window_, 0), ZRCTRL_FAILED);
    EXPECT_THAT(ZrCtrl_GetErrorA(), HasMessage(text, "zrcenu4"));
  }

  platform::ProgramRecorder programs;
  // The name tries to leave its folder and to be hidden. The file opened below is called just
  // letter.txt.
  ASSERT_EQ(
      ShowObject(Store(BeginEmbeddedObject("Package", MakePackageData("../../.letter.txt", "Dear Sir")))), 0);
  EXPECT_THAT(GetVerbs(), ElementsAre("&Open"));
  // The dialog is expected before the verb runs, because the verb doesn't return until the dialog
  // is closed. Cancelling counts as success, and the single recorded call below shows that it
  // opened nothing.
  ExpectDialog(kOpenDialog, [](ZWND) { PressAndReleaseKey(VK_ESCAPE); });
  EXPECT_EQ(Object_ExecuteVerb(window_, 0), 0);
  ExpectDialog(kOpenDialog, [](ZWND dialog) { ClickControl(dialog, kOpenButton); });
  // Enter goes through the pane's own keyboard handling, which runs the first verb.
  PressAndReleaseKey(VK_RETURN);
  const std::vector<std::string> calls = programs.TakeCalls();
  ASSERT_THAT(calls, ElementsAre(EndsWith("/letter.txt")));
  // The path follows the separator in the recorded call.
  const std::string path = calls[0].substr(calls[0].find('|') + 1);
  EXPECT_EQ(ole::ReadFile(path), "Dear Sir");
  // The temporary copy can be read by its owner and changed by nobody.
  EXPECT_EQ(std::filesystem::status(path).permissions(), std::filesystem::perms{0400});
  Ole_DeleteTemporaryCopies(nullptr);  // keeps this file, because it comes from another infobase
  EXPECT_TRUE(std::filesystem::exists(path));
  Ole_DeleteTemporaryCopies(infobase_);
  EXPECT_FALSE(std::filesystem::exists(path));
}

TEST_F(EmbeddedTest, InsertsFilesAsPackages) {
  const std::string file(300'000, 'x'), path = folder_ + "/Bücher.bin";
  ASSERT_TRUE(ole::WriteFile(path, file));
  // With OLE1 and OLE3 taken, the new object is expected to be OLE4: the number follows the
  // highest one and doesn't fill the gap.
  Store("1", {}, "OLE1");
  Store("3", {}, "OLE3");
  tagTAVID id, named;
  EXPECT_EQ(Insert(OLEREQUEST_NEW, path.c_str(), &id), ZRCTRL_FAILED);
  EXPECT_EQ(Insert(OLEREQUEST_FROM_FILE | OLEREQUEST_LINK, path.c_str(), &id), ZRCTRL_FAILED);
  // The percent sign shows that the path appears in the error text unchanged and isn't taken for a
  // format.
  EXPECT_EQ(Insert(OLEREQUEST_FROM_FILE, "%s missing", &id), ZRCTRL_FAILED);
  EXPECT_THAT(Ole_GetError(), HasSubstr("\"%s missing\" cannot be read"));
  ASSERT_EQ(Insert(OLEREQUEST_FROM_FILE, path.c_str(), &id), 0) << Ole_GetError();
  RequireSuccess(Tav_GetObjectIDA(infobase_, "Ole", "OLE4", &named));
  EXPECT_TRUE(named == id);

  tagTAVOBJECT* object = nullptr;
  // Twice the size of the file leaves room for what the package adds. The string is cut to the
  // bytes really read afterwards.
  std::string bytes(2 * file.size(), '\0');
  uint32_t size = 0;
  RequireSuccess(Tav_OpenObject(infobase_, &id, TAVOBJECT_READ, &object));
  Tav_ReadObject(object, bytes.data(), static_cast<uint32_t>(bytes.size()), &size);
  Tav_CloseObject(object);
  bytes.resize(size);
  EXPECT_TRUE(ole::ReadPackage(ole::ReadCompoundFile(bytes).value()) ==
              (ole::PackagedFile{"Bücher.bin", file}));
  // The folder that the file came from must not be stored with it.
  EXPECT_EQ(bytes.find(folder_), std::string::npos);
  ASSERT_EQ(ShowObject(id), 0);
  EXPECT_THAT(GetVerbs(), ElementsAre("&Open"));
}

TEST_F(EmbeddedTest, CopiedPictureOutlivesObject) {
  const tagTAVID id = Store(BeginEmbeddedObject("Draw", "") + MetafilePicture());
  tagCLIENT client;
  tagOBJECT* object = nullptr;
  ASSERT_EQ(Ole_Load(&client, infobase_, &id, nullptr, &object), 0);
  EXPECT_EQ(Ole_CopyToClipboard(object), 0);
  // The object is destroyed before the clipboard is read, so the picture there can't depend on it.
  Ole_Destroy(object);
  EXPECT_THAT(Clip_GetData(CF_METAFILEPICT).value_or(""), EndsWith(HalfBlackMetafile()));
  EXPECT_EQ(Clip_GetPicture().Size(), (ZSIZE{192, 96}));
}

TEST_F(EmbeddedTest, ToleratesDamagedObjectsAndProperties) {
  const std::string stream = BeginEmbeddedObject("Package", MakePackageData("a.txt", "text"));
  const std::string valid[] = {stream + MetafilePicture(), stream + BitmapPicture(),
                               MakeCompoundFile(stream)};
  // The fixed seed damages the same bytes in every run, so a failure can be repeated.
  std::mt19937 random(1);
  // Fitting makes the layout calculate with whatever size the damaged data yields.
  Object_SetFitWindow(window_, true);
  for (int round = 0; round < 90; ++round) {
    std::string bytes = valid[round % 3];
    for (int i = 0; i < 2; ++i) bytes[random() % bytes.size()] = static_cast<char>(random());
    // Every tenth round also cuts the data to a random length, at least one byte.
    if (round % 10 == 0) bytes.resize(1 + random() % bytes.size());
    Properties properties = MakeOleProperties(round % 3 == 2 ? 2 : 1);
    // Replaces one of the first three properties by 1 to 9 bytes, so its length may be wrong as
    // well as its value.
    if (round % 7 == 0) std::next(properties.begin(), random() % 3)->second.assign(1 + random() % 9, '\1');
    // The result is ignored, because some damage leaves an object that can still be shown.
    ShowObject(Store(bytes, properties));
    GetPaintedLines(window_);
  }
}

}  // namespace
}  // namespace controls
