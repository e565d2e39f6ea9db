// Loads the library for hypergraphics, and creates an infobase with a destination for links.
#pragma once

#include <gmock/gmock.h>

#include <fstream>
#include <sstream>

#include "handlers/clickable_pictures/links/stored_links.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/little_endian_reader.h"
#include "uikit/base/loaded_object_handler.h"

// Finds an exported function by its name and casts it to the type of the same name with "_Func".
// It needs `library_`, so it works only where that member is accessible.
#define CALL(function) library_->Find<function##_Func>(#function)

namespace handlers::hgx::test {

using common::LinkData;
using common::LinkType;
using testing::ElementsAre;
using testing::HasSubstr;

// Returns an empty string if the file is missing, so a comparison with expected contents fails
// without an exception.
inline std::string ReadFileContents(const std::string& path) {
  return (std::stringstream() << std::ifstream(path).rdbuf()).str();
}

// Base of the tests that go through the loaded library. It owns a session, an infobase with the
// destination "Intro" and the displayed objects, and records the last link that was clicked. `id_`
// is the object that most helpers work on.
class HypergraphicTest : public desk::test::DeskTest {
 protected:
  static constexpr uint32_t kOfObject = 1;

  HypergraphicTest() {
    EXPECT_EQ(Tav_Initialize(0x409), TAV_OK);
    EXPECT_EQ(Tav_CreateSession(&session_), TAV_OK);
    tagTAVCREATEOPTIONSA options;
    TAV_INIT(options);
    EXPECT_EQ(Tav_CreateInfobaseA(session_, "a.tav", &options, &tav_), TAV_OK);
    EXPECT_EQ(Tav_AddDestinationA(tav_, "Intro", nullptr, &intro_), TAV_OK);
    library_ = uikit::LoadedObjectHandler::Load("HyperGraphic");
    // The image that the text built by `ImportAreas` refers to. The temporary stream closes the
    // file at the end of the statement.
    std::ofstream("map.png") << image_;
  }
  ~HypergraphicTest() override {
    // Displayed objects must go first, while the library that implements them and the session they
    // use still exist.
    for (tagOBJECT* object : loaded_) CALL(Obj_Destroy)(object);
    Tav_DestroySession(session_);
    Tav_Terminate();
  }

  // These functions return the error message, or an empty string if they succeed. Importing sets `id_` to the
  // new object, which is the one that `Export` exports.
  std::string ImportFile(const std::string& path) {
    // A new name for each import, starting with "Map 1", which some tests look for.
    const std::string name = "Map " + std::to_string(++count_);
    const int32_t code =
        CALL(Obj_LoadFromFileA)(tav_, name.c_str(), nullptr, nullptr, path.c_str(), nullptr, nullptr);
    // Also checks that a failed import leaves no object behind.
    EXPECT_EQ(Tav_GetObjectIDA(tav_, kHandlerObjectsClass, name.c_str(), &id_) == TAV_OK, code == 0);
    return code ? library_->GetLastErrorText() : "";
  }
  std::string Import(const std::string& bytes) {
    std::ofstream("in.hgx") << bytes;
    return ImportFile("in.hgx");
  }
  std::string Export(const std::string& path, const char* type = nullptr) {
    return CALL(Obj_StoreToFileA)(tav_, &id_, type, path.c_str(), nullptr, nullptr)
               ? library_->GetLastErrorText()
               : "";
  }

  static std::string Area(const std::string& shape, const std::string& coordinates,
                          const std::string& target) {
    // Matches the lines that the text writer produces, so that exported text can be compared
    // directly. Special characters in `target` must already be escaped.
    return "<AREA SHAPE=" + shape + " COORDS=\"" + coordinates + "\" HREF=\"" + target + "\">\r\n";
  }
  void ImportAreas(const std::string& areas) {
    EXPECT_EQ(Import("BRIXAHG2\r\n<IMG SRC=\"map.png\">\r\n" + areas), "");
  }
  std::string ExportAreas() {
    EXPECT_EQ(Export("out.hgx"), "");
    const std::string text = ReadFileContents("out.hgx");
    // Drops the signature and the image line. Without areas, the minimum turns npos into the end
    // of the text, which substr accepts.
    return text.substr(std::min(text.find("<AREA"), text.size()));
  }

  static std::string OlderRecord(uint8_t shape, ZRECT box, const std::string& type, const std::string& data) {
    // A record is one byte for the shape, nine 16-bit numbers and then both strings without
    // terminators. For "Web" and "a" that makes 1 + 18 + 3 + 1 = 23 bytes.
    std::string record(1, static_cast<char>(shape));
    platform::AppendLittleEndian<int16_t>(
        &record, {0, 0, box.left, box.top, box.right, box.bottom, std::ssize(type), std::ssize(data), 0});
    return record + type + data;
  }
  std::string OlderFile(const std::string& records) const { return OlderFile(image_, records); }
  static std::string OlderFile(const std::string& image, const std::string& records) {
    // The signature and the two sizes make up the 16 bytes of the older header, followed by the
    // image and the records.
    std::string file = "ZIDOVIZI";
    platform::AppendLittleEndian<uint32_t>(&file, {std::ssize(image), std::ssize(records)});
    return file + image + records;
  }

  tagTAVID AddObject(const char* objectClass, const char* name) {
    // The object stays empty: the stream is closed without writing, as links need just its name
    // and ID.
    tagTAVID id{};
    tagTAVOBJECT* stream = nullptr;
    EXPECT_EQ(Tav_CreateObjectA(tav_, objectClass, name, TAVOBJECT_WRITE, nullptr, &id, &stream), TAV_OK);
    Tav_CloseObject(stream);
    return id;
  }
  std::string ReadProperty(const char* name) const {
    std::string value(1 << 16, '\0');
    uint32_t size = 0;
    const int32_t code = Tav_ReadPropertyA(tav_, &id_, kOfObject, name, value.data(), value.size(), &size);
    // "none" sets a missing property apart from an empty one.
    return code == TAV_NOT_FOUND ? "none" : value.substr(0, size);
  }
  void SetLinkRecords(const std::string& records) {
    // Bypasses the library, so that tests can store link records of their own making.
    EXPECT_EQ(Tav_WritePropertyA(tav_, &id_, kOfObject, "Hg2LinkData", records.data(), records.size()),
              TAV_OK);
  }

  // Loads the object for display at its natural size times `zoom`. If `zoom` is 0, no display size is set.
  tagOBJECT* Show(int32_t zoom = 1) {
    tagOBJECT* object = nullptr;
    if (CALL(Obj_Load)(&client_, tav_, &id_, nullptr, &object) != 0) return nullptr;
    // 3000 by 1500 at zoom 1 corresponds to the 200 by 100 pixels of the image.
    if (zoom) CALL(Obj_SetSize)(object, 3000 * zoom, 1500 * zoom);
    // Keeps the object until the end of the test, so callers must not destroy it.
    return loaded_.emplace_back(object);
  }
  // Clicks this point in the picture, and returns the target of the link that is followed, if any.
  std::optional<LinkData> ClickAt(tagOBJECT* object, ZPOINT point, uint32_t message = desk::WM_LBUTTONDOWN) {
    // Forgets the previous click, which would otherwise be reported again if this one hits
    // nothing.
    clicked_.reset();
    // The picture is placed at (-30, 20) and the point is shifted equally, so the library must
    // subtract the position to find the link.
    const bool handled = CALL(Obj_EventHandler)(object, nullptr, -30, 20, message, 0,
                                                desk::MakePointParam(point + ZPOINT{-30, 20}));
    // A click must count as handled exactly when it has reported a link.
    EXPECT_EQ(handled, clicked_.has_value());
    return clicked_;
  }
  std::string GetLinkTextAt(tagOBJECT* object, ZPOINT point) {
    // The hyphen stands for no link, in contrast to a link with an empty text.
    return ClickAt(object, point).value_or(LinkData{.text = "-"}).text;
  }

  static intptr_t HandleEvent(tagCLIENT* client, uint32_t code, uintptr_t first, uintptr_t) {
    if (code != OBJ_CLIENT_LINK_CLICKED && code != OBJ_CLIENT_LINK_DOUBLE_CLICKED) return 0;
    // A plain function pointer can't carry the test, so it comes back through the client's user
    // field.
    auto& test = *static_cast<HypergraphicTest*>(client->user);
    const auto& click = *reinterpret_cast<const tagOBJLINK*>(first);
    // Unreadable link data still counts as a click, with an empty target.
    test.clicked_ = common::ReadLinkData(*click.link).value_or(LinkData());
    test.clickedRect_ = click.rect;
    test.clickedCode_ = code;
    return 0;
  }

  const std::string image_ = desk::Canvas({200, 100}, desk::Rgb(200, 220, 255)).ToPicture().ToPng();
  tagTAVSESSION* session_ = nullptr;
  tagTAV* tav_ = nullptr;
  tagTAVID id_{}, intro_{};
  std::unique_ptr<uikit::LoadedObjectHandler> library_;
  std::optional<LinkData> clicked_;
  ZRECT clickedRect_;
  uint32_t clickedCode_ = 0;

 private:
  // The library calls back through this structure, which is why it lives as long as the test and
  // not just during the loading.
  tagCLIENT client_{HandleEvent, this};
  std::vector<tagOBJECT*> loaded_;
  int count_ = 0;
};

}  // namespace handlers::hgx::test
