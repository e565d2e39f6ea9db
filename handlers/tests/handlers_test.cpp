// Tests the object handler libraries, which are loaded in the same way as in other programs. ImageMagick
// creates the input and checks the output.
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <QColorSpace>
#include <QImage>
#include <fstream>
#include <map>
#include <sstream>

#include "common/test_message_matching.h"
#include "handlers/strings.enu.h"
#include "platform/bitmap.h"
#include "platform/desk/clipboard.h"
#include "platform/desk/drawing.h"
#include "platform/desk/metafile.h"
#include "platform/desk/printing.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/little_endian_reader.h"
#include "platform/metafile_header.h"
#include "uikit/base/loaded_object_handler.h"

namespace {

using common::HasMessage;
using testing::ElementsAre;
using testing::HasSubstr;
using namespace std::string_literals;

// Finds an exported function by name and casts it to the type with the same name plus `_Func`. It
// calls `Library`, so it works only inside the fixture and its tests.
#define CALL(handler, function) Library(handler).Find<function##_Func>(#function)

// Colors are 0xAARRGGBB. The canvas is green rather than white, so that a pixel that wasn't
// painted can be told from a transparent one that was turned into white.
constexpr const char* kClasses[] = {"Picture", "Bitmap", "Metafile"};
constexpr uint32_t kRed = 0xFFFF0000, kGround = 0xFF00FF00, kWhite = 0xFFFFFFFF;

// Returns an empty string if the file is missing, so a comparison with a nonempty file fails
// instead of stopping the test.
std::string Contents(const std::string& path) {
  return (std::stringstream() << std::ifstream(path).rdbuf()).str();
}

// Linux reports the peak in kilobytes. It can't fall again, so a test must take the value before
// and after a step and compare the difference.
int64_t PeakMegabytes() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_maxrss >> 10;
}

// A nonzero exit status fails the test, which is how the calls of `compare`, `cmp` and `test`
// check results. The redirection applies to the last command of a list, so only the output of that
// one is returned. In a pipeline, only the status of the last command counts.
std::string Shell(const std::string& command) {
  EXPECT_EQ(system((command + " > said").c_str()), 0) << command;
  return Contents("said");
}

// Returns an enhanced metafile with a size of 1 x 0.5 inches that contains a white box.
std::string Enhanced() {
  // The frame of 2540 x 1270 is in units of 0.01 mm. 25.4 mm are 1 inch or 1440 twips, so the
  // tests expect a size of 1440x720.
  std::string bytes;
  platform::AppendLittleEndian<uint32_t>(
      &bytes, {1, 88, 0, 0,   0,   0,   0,   0,  2540, 1270, 0x464D4520, 0,  0,  0,  0,
               0, 0,  0, 960, 960, 254, 254, 43, 24,   0,    0,          48, 48, 14, 8});
  return bytes;
}

// Each test works on one new infobase. `Import`, `Store` and `Paste` create an object and put its
// ID into `id_`. `Export`, `Load` and `Size` then use whatever object `id_` names, so the order of
// calls matters. `Load` and `Paste` record the loaded objects in `loaded_`, and the destructor
// destroys them.
class Handlers : public desk::test::DeskTest {
 protected:
  Handlers() {
    EXPECT_EQ(Tav_Initialize(0x409), TAV_OK);
    EXPECT_EQ(Tav_CreateSession(&session_), TAV_OK);
    tagTAVCREATEOPTIONSA options;
    TAV_INIT(options);
    EXPECT_EQ(Tav_CreateInfobaseA(session_, "a.tav", &options, &tav_), TAV_OK);
    // 40 by 20 pixels: red on the left, transparent on the right.
    Shell("convert -size 20x20 xc:red xc:none +append +repage PNG32:half.png");
    std::ofstream("box.emf") << Enhanced();
  }
  // Each object goes back to the library that loaded it, while the session still exists.
  // `libraries_` is a member and is therefore destroyed after this body, so the functions can
  // still be called here.
  ~Handlers() override {
    for (const auto& [handler, object] : loaded_) CALL(handler, Obj_Destroy)(object);
    desk::Clip_Clear();
    Tav_DestroySession(session_);
    Tav_Terminate();
  }

  // Loads a library at its first use and then keeps returning the same instance.
  // `GetLastErrorText` therefore asks the library in which the call has just failed.
  uikit::LoadedObjectHandler& Library(const std::string& handler) {
    if (!libraries_[handler]) libraries_[handler] = uikit::LoadedObjectHandler::Load(handler);
    return *libraries_[handler];
  }
  // These functions return the error message, or an empty string if they succeed. `Import` sets `id_` to the
  // new object, which is the one that `Export` exports.
  std::string Import(const char* handler, const std::string& path, ObjProgressProc progress = nullptr,
                     void* user = nullptr) {
    // The counter gives every object its own name: "1", "2" and so on. `Store` uses the same
    // counter, so the two never collide.
    const std::string name = std::to_string(++count_);
    const int32_t code =
        CALL(handler, Obj_LoadFromFileA)(tav_, name.c_str(), nullptr, nullptr, path.c_str(), progress, user);
    // Checks success and failure at once: the object must exist if the import returned 0, and must
    // not exist if it returned an error.
    EXPECT_EQ(Tav_GetObjectIDA(tav_, kHandlerObjectsClass, name.c_str(), &id_) == TAV_OK, code == 0) << path;
    return code ? Library(handler).GetLastErrorText() : "";
  }
  // If `type` is null or empty, the object is exported in its own type. The return value is the
  // error text, so "" means success.
  std::string Export(const char* handler, const char* type, const std::string& path,
                     ObjProgressProc progress = nullptr) {
    return CALL(handler, Obj_StoreToFileA)(tav_, &id_, type, path.c_str(), progress, nullptr)
               ? Library(handler).GetLastErrorText()
               : "";
  }
  // Writes the bytes directly into a new object, without any handler. Tests use this for data that
  // no import would produce. The bytes must therefore have the layout of the stored object, which
  // for a bitmap differs from that of the file.
  void Store(const std::string& bytes) {
    tagTAVOBJECT* stream = nullptr;
    ASSERT_EQ(Tav_CreateObjectA(tav_, kHandlerObjectsClass, std::to_string(++count_).c_str(), TAVOBJECT_WRITE,
                                nullptr, &id_, &stream),
              TAV_OK);
    Tav_WriteObject(stream, bytes.data(), bytes.size());
    Tav_CloseObject(stream);
  }
  // Returns null if the handler can't load the object. Only objects that were loaded are recorded
  // for the destructor.
  tagOBJECT* Load(const char* handler) {
    tagOBJECT* object = nullptr;
    if (CALL(handler, Obj_Load)(&client_, tav_, &id_, nullptr, &object) == 0)
      loaded_.emplace_back(handler, object);
    return object;
  }
  // Returns the size in twips, or "0x0" if the object can't be loaded. Pictures without a
  // resolution get 15 twips per pixel, so 40 x 20 pixels give "600x300".
  std::string Size(const char* handler) {
    int32_t width = 0, height = 0;
    if (tagOBJECT* object = Load(handler)) CALL(handler, Obj_GetSize)(object, &width, &height);
    return std::to_string(width) + "x" + std::to_string(height);
  }
  // Paints the object at (10, 0) with a size of 80 by 40 pixels. Its leftmost 10 columns are clipped. Returns
  // the colors of three pixels: one in the clipped part, one in the left half and one in the right half.
  std::vector<uint32_t> Shown(const char* handler, tagOBJECT* object, bool printing = false) {
    const desk::Canvas canvas({100, 40}, desk::Rgb(0, 255, 0));
    const ZRECT area{20, 0, 90, 40};
    // 1200 x 600 twips are 80 x 40 pixels at 15 twips per pixel. The picture thus covers columns
    // 10 to 89, and its halves meet at column 50.
    CALL(handler, Obj_SetSize)(object, 1200, 600);
    // If painting fails, the result is empty. Tests can therefore tell a refused picture, with
    // size 0, from one that left the background unchanged, with size 3.
    if (CALL(handler, Obj_Paint)(object, canvas.GetSurface(), 10, 0, &area,
                                 printing ? canvas.GetSurface() : nullptr))
      return {};
    const std::vector<uint32_t> pixels = canvas.ToPicture().Pixels();
    // The canvas is 100 pixels wide, so index 2015 is row 20, column 15. That column is inside the
    // picture but left of `area`, which starts at 20. Columns 45 and 55 are on either side of the
    // middle.
    return {pixels[2015], pixels[2045], pixels[2055]};
  }
  // Returns "refused", or the name and size of the new object, such as "Bitmap 1 600x300". `Size`
  // loads the object again by its ID, so the size comes from the stored data.
  std::string Paste(const char* handler) {
    tagOBJECT* object = nullptr;
    if (!CALL(handler, Obj_IsClipboardFormatSupported)(0, 1)) return "refused";
    EXPECT_EQ(CALL(handler, Obj_CreateFromClipboard)(&client_, tav_, &id_, 0, 1, nullptr, &object), 0);
    loaded_.emplace_back(handler, object);
    char name[TAV_NAME_SIZE] = "";
    Tav_GetObjectNameA(tav_, &id_, name);
    return name + (" " + Size(handler));
  }

  tagTAVSESSION* session_ = nullptr;
  tagTAV* tav_ = nullptr;
  tagTAVID id_{};
  tagCLIENT client_;
  int count_ = 0;
  std::map<std::string, std::unique_ptr<uikit::LoadedObjectHandler>> libraries_;
  std::vector<std::pair<std::string, tagOBJECT*>> loaded_;
};

TEST_F(Handlers, ImportsAllTypesAndExportsOwnTypeUnchanged) {
  Shell("for t in jpg gif tif bmp; do convert half.png -strip half.$t; done; true");
  for (const char* handler : kClasses) {
    for (const std::string file : {"half.png", "half.jpg", "half.gif", "half.tif", "half.bmp", "box.emf"}) {
      SCOPED_TRACE(handler + " "s + file);
      ASSERT_EQ(Import(handler, file), "");
      // The enhanced metafile states its size. The other files have 40 x 20 pixels and no
      // resolution, so they get 15 twips per pixel.
      EXPECT_EQ(Size(handler), file == "box.emf" ? "1440x720" : "600x300");
      char original[TAV_PATH_SIZE] = "";
      Tav_ReadPropertyA(tav_, &id_, 1, "OFN", original, sizeof original, nullptr);
      EXPECT_EQ(original, file);
      ASSERT_EQ(Export(handler, nullptr, "first"), "");
      ASSERT_EQ(Import(handler, "first"), "");
      ASSERT_EQ(Export(handler, "", "second"), "");
      // A Picture object must still equal the imported file after two rounds. The other classes
      // convert on import, so their first export is the reference: importing and exporting it
      // again must not change it.
      EXPECT_EQ(Contents("second"), Contents(handler == "Picture"s ? file : "first"));
    }
  }
}

TEST_F(Handlers, OtherProgramsCanReadExportedFiles) {
  Import("Picture", "half.png");
  // The expected text contains the format, the width and three flags: the left half is red, the
  // right half is opaque and light, the right half is transparent. GIF and TIFF keep the
  // transparency (1 0 1), while the others turn it into white (1 1 0). The cases also show that
  // the type may be in any letter case and that "dib" and "WP2" are accepted.
  const std::pair<std::string, std::string> cases[] = {{"gif", "GIF 40 1 0 1"},
                                                       {"Tiff", "TIFF 40 1 0 1"},
                                                       {"JPEG", "JPEG 40 1 1 0"},
                                                       {"dib", "BMP3 40 1 1 0"},
                                                       {"WP2", "WPG 40 1 1 0"}};
  for (const auto& [type, expected] : cases) {
    ASSERT_EQ(Export("Picture", type.c_str(), "out"), "");
    EXPECT_EQ(
        Shell("convert out -alpha set -format '%m %w %[fx:p{5,5}.r-p{5,5}.g>.9] %[fx:p{35,5}.g*p{35,5}.a>.9] "
              "%[fx:p{35,5}.a==0]' info:"),
        expected);
  }
  Export("Picture", "png", "out");
  EXPECT_EQ(Contents("out"), Contents("half.png"));

  // A photo still looks similar to the original after it has been reduced to 256 colors.
  Shell("convert rose: rose.png");
  Import("Picture", "rose.png");
  Export("Picture", "GIF", "out");
  // `compare` writes its result to the error output, hence the redirection. `cut` removes the
  // decimals because `test` can compare only integers. The similarity must be at least 32 dB.
  Shell("test $(compare -metric PSNR rose.png out null: 2>&1 | cut -d. -f1) -ge 32");

  for (const char* handler : {"Picture", "Metafile"}) {
    Import(handler, "box.emf");
    ASSERT_EQ(Export(handler, "wmf", "out"), "");
    EXPECT_TRUE(platform::IsWindowsMetafile(Contents("out")));
    EXPECT_EQ(platform::GetMetafileSize(Contents("out")), (platform::TwipSize{1440, 720}));
    // 300 x 150 x 3 is 135,000 bytes. For a drawing of 1 x 0.5 inches, this is the data of a
    // bitmap with 300 pixels per inch and 3 bytes per pixel.
    EXPECT_GT(Contents("out").size(), 300u * 150 * 3);
    ASSERT_EQ(Export(handler, "emf", "out"), "");
    EXPECT_EQ(Contents("out"), Contents("box.emf"));
  }
  Import("Picture", "half.png");
  ASSERT_EQ(Export("Picture", "emf", "out"), "");
  // The source has pixels and is not an enhanced metafile, so a request for "emf" results in a
  // Windows metafile.
  EXPECT_TRUE(platform::IsWindowsMetafile(Contents("out")));
}

TEST_F(Handlers, DecodesColorsOfOlderFormats) {
  // The width of 13 is odd and the black pixel is in the last column of the last row. Rows with
  // wrong padding, a wrong order or a missing end therefore change the picture.
  Shell(
      "convert -size 13x5 xc:red +antialias -fill blue -draw 'rectangle 3,1 9,2' -fill black "
      "-draw 'point 12,4' flag.png");
  for (const std::string maker : {"ppmtopcx", "ppmtopcx -packed", "ppmtopcx -8bit", "ppmtopcx -24bit",
                                  "ppmtotga -rgb", "ppmtotga -cmap", "ppmtotga -rgb -norle", "ppmtoxpm"}) {
    Shell("pngtopnm flag.png | " + maker + " 2> noise | tee in");
    SCOPED_TRACE(maker);
    ASSERT_EQ(Import("Picture", "in"), "");
    ASSERT_EQ(Export("Picture", "PNG", "out"), "");
    // `compare` fails if a single pixel is different, and `Shell` passes this on as a test
    // failure.
    Shell("compare -metric AE flag.png out null: 2> noise");
  }
}

TEST_F(Handlers, DrawsWordPerfectGraphics) {
  Import("Picture", "half.png");
  ASSERT_EQ(Export("Picture", "WPG", "half.wpg"), "");
  ASSERT_EQ(Import("Picture", "half.wpg"), "");
  EXPECT_EQ(Size("Picture"), "600x300");
  EXPECT_THAT(Shown("Picture", Load("Picture")), ElementsAre(kGround, kRed, kWhite));

  // A page of 1 x 0.5 inches. A red bitmap of 2 x 2 pixels covers its left half.
  Store(
      "\xFFWPC\x10\0\0\0\x01\x16\x01\0\0\0\0\0\x0F\x06\x01\0\xB0\x04\x58\x02"
      "\x0E\x07\0\0\x01\0\xFF\0\0"
      "\x14\x18\0\0\0\0\0\0\x58\x02\x58\x02\x02\0\x02\0\x08\0\x4B\0\x4B\0\x82\0\x82\0\x10\0"s);
  // Nothing covers the right half of this page, so the canvas remains visible there. The exported
  // file above is a bitmap that covers the whole page, with white in place of transparency.
  EXPECT_THAT(Shown("Picture", Load("Picture")), ElementsAre(kGround, kRed, kGround));
}

TEST_F(Handlers, DrawsMetafileInWordPerfectGraphics) {
  Import("Metafile", "half.png");
  ASSERT_EQ(Export("Metafile", "wmf", "half.wmf"), "");
  Shell("convert -size 9x9 xc:black black.png");
  const std::string metafile = Contents("half.wmf"), corners = "\0\0\0\0\x58\x02\x2C\x01"s;
  // Builds one record with a long length, which is written as two 16-bit halves, the higher one
  // first and with its top bit set. For example, 70,000 bytes become 0x8001 and 0x1170.
  const auto record = [](uint8_t kind, uint8_t parts, const std::string& data) {
    std::string bytes;
    platform::AppendLittleEndian<uint8_t>(&bytes, {0, kind, parts, 0xFF});
    platform::AppendLittleEndian<uint16_t>(&bytes,
                                           {std::ssize(data) >> 16 | 0x8000, std::ssize(data) & 0xFFFF});
    return bytes + data;
  };
  // Embedded data needs two records: the first one has the position and the type of the data, the
  // second one the data itself. `corners` is also used for the page and the rectangle, so all of
  // them cover the same area.
  const auto held = [&](char type, const std::string& bytes) {
    return record(0x21, 1, "\0\0"s + corners + "\1\0"s + type + std::string(7, '\0')) +
           record(0x12, 0, "\0\0"s + bytes);
  };
  const std::string head = "\xFFWPC\x10\0\0\0\x01\x16\x02\0\0\0\0\0"s +
                           record(1, 0, "\xA0\5\xA0\5\0"s + corners + corners),
                    figure = head + held(0x1F, metafile), end = record(2, 0, "");

  Store(figure + end);
  EXPECT_EQ(Size("Picture"), "600x300");
  EXPECT_THAT(Shown("Picture", Load("Picture")), ElementsAre(kGround, kRed, kWhite));
  ASSERT_EQ(Export("Picture", "WMF", "out"), "");
  // If the metafile is the only visible content, the export must return exactly its bytes and not
  // a new drawing of it.
  EXPECT_TRUE(Contents("out") == metafile);

  // If the WPG file contains anything else that is visible, the result must be the entire drawing, not just
  // the metafile.
  const std::string rectangle = record(0x18, 0, "\0\x20"s + corners + "\0\0\0\0"s);
  for (const std::string& shape : {rectangle, held(0x25, Contents("black.png") + '\n')}) {
    Store(figure + shape + end);
    // The added shape is black and lies on top of the metafile. If only the metafile were used,
    // the left half would be red.
    EXPECT_THAT(Shown("Picture", Load("Picture")), ElementsAre(kGround, 0xFF000000, 0xFF000000));
  }
}

TEST_F(Handlers, PrintsPhotosWithOriginalCompression) {
  Shell("convert -size 400x200 plasma: photo.jpg");
  const std::string photo = Contents("photo.jpg");
  // Camera data (Exif) which says that the picture must be rotated.
  const std::string note =
      "\xFF\xE1\0\x22"
      "Exif\0\0II*\0\x08\0\0\0\x01\0\x12\x01\x03\0\x01\0\0\0\x06\0\0\0\0\0\0\0"s;
  // The note goes between the first two bytes, which mark the start of a JPEG file, and the rest,
  // because the start marker must remain first.
  std::ofstream("turned.jpg") << photo.substr(0, 2) << note << photo.substr(2);
  const ZDC job = desk::Print_BeginDocument({.file = "a.pdf"}, "");
  desk::Print_StartPage(job);
  for (const char* file : {"photo.jpg", "turned.jpg"}) {
    Import("Picture", file);
    tagOBJECT* const object = Load("Picture");
    CALL("Picture", Obj_SetSize)(object, 1200, 600);
    EXPECT_EQ(CALL("Picture", Obj_Paint)(object, job, 0, 0, nullptr, job), 0);
  }
  ASSERT_TRUE(desk::Print_FinishDocument(job));
  // `awk` skips the two header lines and prints width, height and encoding. The rotated photo must
  // have its sides exchanged and still be stored as JPEG, not as uncompressed pixels.
  EXPECT_EQ(Shell("pdfimages -list a.pdf | awk 'NR > 2 {print $4, $5, $9}'"), "400 200 jpeg\n200 400 jpeg\n");
  // The photo without rotation must be in the PDF file byte for byte, which shows that it wasn't
  // compressed again.
  Shell("pdfimages -all a.pdf a && cmp photo.jpg a-000.jpg");

  // `id_` is the rotated photo.
  ASSERT_EQ(CALL("Picture", Obj_StoreForDocumentA)(tav_, &id_, "upright.jpg"), 0);
  EXPECT_EQ(Shell("identify -format '%w %h %[orientation]' upright.jpg"), "200 400 Undefined");
  ASSERT_EQ(Export("Picture", "jpg", "saved.jpg"), "");
  EXPECT_TRUE(Contents("saved.jpg") == Contents("turned.jpg"));
}

TEST_F(Handlers, ConvertsPhotosWithTheirColorProfile) {
  constexpr QRgb kBrown = 0xFFB07040;
  // Adds up the differences of the three channels. A sum below 12 is accepted because JPEG
  // compression and color conversion don't return exact values.
  const auto isBrown = [](QRgb color) {
    return std::abs(qRed(color) - qRed(kBrown)) + std::abs(qGreen(color) - qGreen(kBrown)) +
               std::abs(qBlue(color) - qBlue(kBrown)) <
           12;
  };
  for (const auto space : {QColorSpace::SRgb, QColorSpace::AdobeRgb, QColorSpace::ProPhotoRgb}) {
    SCOPED_TRACE(space);
    QImage photo(80, 40, QImage::Format_RGB32);
    photo.fill(kBrown);
    photo.setColorSpace(QColorSpace::SRgb);
    photo.convertToColorSpace(space);
    // Checks the test itself: except in sRGB, the stored numbers must differ clearly from brown.
    // Otherwise a handler that ignores the profile would pass as well.
    EXPECT_EQ(isBrown(photo.pixel(9, 9)), space == QColorSpace::SRgb);
    photo.save("photo.jpg", "JPEG", 95);
    Import("Picture", "photo.jpg");
    EXPECT_TRUE(isBrown(Shown("Picture", Load("Picture"))[1]));

    const ZDC job = desk::Print_BeginDocument({.file = "a.pdf"}, "");
    desk::Print_StartPage(job);
    EXPECT_EQ(CALL("Picture", Obj_Paint)(Load("Picture"), job, 0, 0, nullptr, job), 0);
    ASSERT_TRUE(desk::Print_FinishDocument(job));
    Shell("pdfimages -j a.pdf a");
    EXPECT_TRUE(isBrown(QImage("a-000.jpg").pixel(9, 9)));
    // Only the sRGB photo may be copied into the PDF file unchanged. The others must be converted,
    // so their data has to be different.
    EXPECT_EQ(Contents("a-000.jpg") == Contents("photo.jpg"), space == QColorSpace::SRgb);
  }
}

TEST_F(Handlers, RotatesAndMirrorsPicturesAsTheirFilesSay) {
  // The colors change from top to bottom and the white box is in one corner, so each of the eight
  // orientations results in a different picture. With a symmetrical picture, a missing mirroring
  // would go unnoticed.
  Shell("convert -size 70x40 gradient:red-blue -fill white -draw 'rectangle 0,0 20,5' -depth 8 flag.png");
  for (const std::string corner : {"TopLeft", "TopRight", "BottomRight", "BottomLeft", "LeftTop", "RightTop",
                                   "RightBottom", "LeftBottom"}) {
    SCOPED_TRACE(corner);
    Shell("convert flag.png -orient " + corner + " flag.tif && convert flag.tif -auto-orient upright.png");
    Import("Picture", "flag.tif");
    ASSERT_EQ(CALL("Picture", Obj_StoreForDocumentA)(tav_, &id_, "out.png"), 0);
    Shell("compare -metric AE upright.png out.png null:");  // fails if the pictures are different
  }
}

TEST_F(Handlers, ExportsPicturesForDocumentsInCommonFormats) {
  Shell("for t in png gif bmp tif jpg; do convert half.png same.$t; done");
  Import("Picture", "half.png");
  Export("Picture", "WMF", "same.wmf");
  // An empty third value means that the file must be returned unchanged. "PNG" means that it is
  // converted, as happens with GIF, BMP and TIFF files. A Bitmap object results in PNG even if the
  // imported file was one, because the object stores a bitmap.
  const std::tuple<const char*, const char*, const char*> kCases[] = {
      {"Picture", "same.png", ""},    {"Picture", "same.jpg", ""},    {"Picture", "same.wmf", ""},
      {"Picture", "box.emf", ""},     {"Picture", "same.gif", "PNG"}, {"Picture", "same.bmp", "PNG"},
      {"Picture", "same.tif", "PNG"}, {"Bitmap", "same.png", "PNG"},  {"Metafile", "same.wmf", ""}};
  for (const auto& [handler, file, type] : kCases) {
    Import(handler, file);
    ASSERT_EQ(CALL(handler, Obj_StoreForDocumentA)(tav_, &id_, "out"), 0) << file;
    if (*type)
      EXPECT_EQ(Shell("identify -format '%m %w' out"), type + " 40"s) << file;
    else
      EXPECT_TRUE(Contents("out") == Contents(file)) << file;
  }
}

TEST_F(Handlers, UsesResolutionOfTiffFilesOnlyAndRotatesPictures) {
  Shell(
      "for t in tif png; do convert half.png -units PixelsPerInch -density 200x100 -orient RightTop scan.$t; "
      "done; true");
  Import("Picture", "scan.tif");
  // 40 pixels at 200 per inch and 20 pixels at 100 per inch are both 0.2 inches, or 288 twips. The
  // PNG file below states the same resolution but gets 15 twips per pixel.
  EXPECT_EQ(Size("Picture"), "288x288");
  Import("Picture", "scan.png");
  EXPECT_EQ(Size("Picture"), "600x300");
  Shell("convert half.png -orient RightTop turned.tif && convert -size 5000x50 xc:red wide.png");
  Import("Picture", "turned.tif");
  EXPECT_EQ(Size("Picture"), "300x600");
  Import("Metafile", "wide.png");
  // 5000 x 50 pixels would be 75,000 x 750 twips. The width is limited to 65,535, and the height
  // is reduced by the same factor: 750 x 65,535 / 75,000 = 655.
  EXPECT_EQ(Size("Metafile"), "65535x655");
}

TEST_F(Handlers, ClipsToAreaAndPaintsFromCacheAfterwards) {
  for (const char* handler : kClasses) {
    SCOPED_TRACE(handler);
    Import(handler, "half.png");
    tagOBJECT* object = Load(handler);
    // A Picture object keeps its transparency, so the canvas is visible in the right half. The
    // other two classes store white there.
    const auto expected = ElementsAre(kGround, kRed, handler == "Picture"s ? kGround : kWhite);
    EXPECT_THAT(Shown(handler, object, true), expected);
    EXPECT_THAT(Shown(handler, object), expected);
    // The name is the current counter, which is the object just imported. With the stored data
    // gone, the last call can succeed only with what the loaded object has kept.
    Tav_DestroyObjectA(tav_, kHandlerObjectsClass, std::to_string(count_).c_str());
    EXPECT_THAT(Shown(handler, object), expected);
  }
}

TEST_F(Handlers, PaintsDrawingLaterIfTimeLimitHasExpired) {
  Import("Picture", "half.png");
  Export("Picture", "WPG", "half.wpg");
  for (const std::string file : {"box.emf", "half.wpg"}) {
    Import("Picture", file);
    tagOBJECT* const object = Load("Picture");
    {
      // With no time left, painting must still report success: `Shown` returns three background
      // pixels, not an empty list. The limit ends with this block, and the same object must then
      // paint completely.
      const desk::SharedTimeLimit none(0);
      EXPECT_THAT(Shown("Picture", object), ElementsAre(kGround, kGround, kGround)) << file;
    }
    EXPECT_EQ(Shown("Picture", object)[1], file == "box.emf" ? kWhite : kRed);
  }
}

TEST_F(Handlers, DisplaysLargePictureInSmallSize) {
  // `-sample` copies pixels without mixing them, so the large picture has only pure red and full
  // transparency. Its width isn't a multiple of the 80 pixels displayed.
  Shell("convert half.png -sample 1003x501! large.png");
  Import("Picture", "large.png");
  EXPECT_THAT(Shown("Picture", Load("Picture")), ElementsAre(kGround, kRed, kGround));
}

// A malicious picture of only a few bytes could take minutes or use up all memory each time the infobase is
// opened.
TEST_F(Handlers, ExportsButNeverDisplaysExcessivelyComplexPictures) {
  Shell("convert half.png -interlace JPEG half.jpg");
  const std::string photograph = Contents("half.jpg"), end = "\xFF\xD9";
  // Cuts out the last scan, from its start marker up to the end marker of the file. The loop
  // appends copies of it, which results in a longer file with the same dimensions.
  const size_t last = photograph.rfind("\xFF\xDA"), length = photograph.size() - last - end.size();
  for (const int more : {30, 150}) {
    std::string passes = photograph.substr(0, photograph.size() - end.size());
    for (int i = 0; i < more; ++i) passes += photograph.substr(last, length);
    Store(passes + end);
    // 100 only separates the two test values and isn't the handler's limit, which is somewhere
    // between them. The same applies to the similar conditions below. The export must work in both
    // cases.
    EXPECT_EQ(Shown("Picture", Load("Picture")).size(), more < 100 ? 3 : 0) << more;
    EXPECT_EQ(Export("Picture", nullptr, "out"), "");
    EXPECT_EQ(Contents("out").size(), passes.size() + end.size());
  }

  // A PNG file with a long text that is never displayed. The compressed text is then repeated 60 times.
  QImage picture(60, 40, QImage::Format_RGB32);
  picture.fill(Qt::red);
  picture.setText("Story", QString(7'900'000, 'a'));
  picture.save("story.png");
  std::string told = Contents("story.png");
  // The name of a PNG chunk comes after its 4-byte length, so a chunk begins 4 bytes before its
  // name. The range up to the pixels is inserted again and again.
  const size_t story = told.find("zTXt") - 4, pixels = told.find("IDAT") - 4;
  for (int i = 0; i < 60; ++i) told.insert(story, told, story, pixels - story);
  const int64_t before = PeakMegabytes();
  Store(told);
  EXPECT_THAT(Shown("Picture", Load("Picture")), ElementsAre(kGround, kRed, kRed));
  // All 61 copies of the text would need more than 480 MB when decompressed, even with one byte
  // per character. The limit of 300 MB fails if they are all kept in memory.
  EXPECT_LT(PeakMegabytes() - before, 300);

  // A TIFF file with additional values for each pixel, which only other programs understand.
  for (const uint8_t numbers : {4, 250}) {
    const std::string scan(size_t{40} * 20 * numbers, '\x7F');
    // The pixels start at byte 110, the value of tag 273: 8 bytes of header, 2 for the number of
    // entries, 8 entries of 12 bytes and 4 zero bytes that end the list.
    std::string tiff = "II*\0\x08\0\0\0\x08\0"s;
    for (const auto& [tag, value] : {std::pair(256, 40),
                                     {257, 20},
                                     {258, 8},
                                     {262, 2},
                                     {273, 110},
                                     {277, int{numbers}},
                                     {278, 20},
                                     {279, 40 * 20 * numbers}})
      platform::AppendLittleEndian<uint16_t>(&tiff, {tag, 4, 1, 0, value, value >> 16});
    Store(tiff + "\0\0\0\0"s + scan);
    EXPECT_EQ(Shown("Picture", Load("Picture")).size(), numbers < 10 ? 3 : 0) << int{numbers};
  }

  // A WPG file with a line that crosses the page many times.
  for (const int corners : {50, 1500}) {
    std::string figure = "\xFFWPC\x10\0\0\0\x01\x16\x01\0\0\0\0\0\x0F\x06\x01\0\x70\x17\x70\x17\x06\xFF"s;
    // The length of the record is 2 bytes for the number of points plus 4 bytes for each point.
    platform::AppendLittleEndian<uint16_t>(&figure, {2 + 4 * corners, corners});
    for (int i = 0; i < corners; ++i)
      platform::AppendLittleEndian<uint16_t>(&figure, {i * 3700 % 6000, i * 2900 % 5900});
    Store(figure + "\x10\0"s);
    EXPECT_EQ(Shown("Picture", Load("Picture")).size(), corners < 100 ? 3 : 0) << corners;
  }

  constexpr uint32_t kMegabytes = 257;
  Shell("convert half.png half.bmp");
  // A stored bitmap begins with a 16-bit 1 and has no file header, so the 14 bytes of that header
  // are left out.
  const std::string bitmap = "\1\0"s + Contents("half.bmp").substr(14), zeros(1 << 20, '\0');
  tagTAVOBJECT* stream = nullptr;
  ASSERT_EQ(Tav_CreateObjectA(tav_, kHandlerObjectsClass, "large", TAVOBJECT_WRITE, nullptr, &id_, &stream),
            TAV_OK);
  Tav_WriteObject(stream, bitmap.data(), bitmap.size());
  for (uint32_t i = 0; i < kMegabytes; ++i) Tav_WriteObject(stream, zeros.data(), zeros.size());
  Tav_CloseObject(stream);
  EXPECT_EQ(Load("Bitmap"), nullptr);
  EXPECT_THAT(Library("Bitmap").GetLastErrorText(), HasSubstr("too large"));
  // The Picture handler exports any object as it is, so it can still return the data that the
  // Bitmap handler refuses to load.
  EXPECT_EQ(Export("Picture", nullptr, "out"), "");
  EXPECT_EQ(std::filesystem::file_size("out"), bitmap.size() + kMegabytes * zeros.size());
}

TEST_F(Handlers, PastesMetafilesAndBitmapsInTheirOwnFormat) {
  Import("Bitmap", "half.png");
  ASSERT_EQ(CALL("Bitmap", Obj_CopyToClipboard)(Load("Bitmap")), 0);
  EXPECT_EQ(Paste("Metafile"), "refused");
  EXPECT_EQ(Paste("Bitmap"), "Bitmap 1 600x300");
  EXPECT_EQ(Paste("Bitmap"), "Bitmap 2 600x300");

  Import("Metafile", "half.png");
  tagOBJECT* object = Load("Metafile");
  CALL("Metafile", Obj_SetSize)(object, 1500, 300);
  ASSERT_EQ(CALL("Metafile", Obj_CopyToClipboard)(object), 0);
  // 1500 x 300 twips are 100 x 20 pixels. The copy must have the size that was set, not the
  // 600x300 of the stored object, and so must the object pasted from it.
  EXPECT_EQ(desk::Clip_GetPicture().Size(), (ZSIZE{100, 20}));
  EXPECT_EQ(Paste("Bitmap"), "refused");
  EXPECT_EQ(Paste("Metafile"), "Metafile 1 1500x300");
  EXPECT_THAT(Shown("Metafile", Load("Metafile")), ElementsAre(kGround, kRed, kWhite));
}

TEST_F(Handlers, PastedPictureGetsNumberThatNoOtherUserHasTaken) {
  Import("Bitmap", "half.png");
  ASSERT_EQ(CALL("Bitmap", Obj_CopyToClipboard)(Load("Bitmap")), 0);
  // The infobase file is copied below, so the changes must be committed first.
  ASSERT_EQ(Tav_CommitA(tav_, nullptr, nullptr), TAV_OK);
  std::filesystem::copy("a.tav", "shared.tav");
  constexpr uint32_t kShared = 2;
  const tagTAVOPENOPTIONSA options{.size = sizeof options, .access = kShared};
  tagTAVSESSION* others = nullptr;
  tagTAV* theirs = nullptr;
  ASSERT_EQ(Tav_CreateSession(&others), TAV_OK);
  ASSERT_EQ(Tav_OpenInfobaseA(others, "shared.tav", &options, &theirs), TAV_OK);
  ASSERT_EQ(Tav_OpenInfobaseA(session_, "shared.tav", &options, &tav_), TAV_OK);
  for (tagTAV* const writer : {theirs, tav_}) {
    // `Paste` works on `tav_`, so the other user's infobase takes its place for one call. That
    // user pastes first and doesn't commit, and "Bitmap 1" must nevertheless count as taken.
    tagTAV* const own = std::exchange(tav_, writer);
    EXPECT_EQ(Paste("Bitmap"), writer == theirs ? "Bitmap 1 600x300" : "Bitmap 2 600x300");
    tav_ = own;
  }
  // The objects must be destroyed before the session to which some of them belong. `std::exchange`
  // empties the list, so the destructor of the fixture doesn't destroy them again.
  for (const auto& [handler, object] : std::exchange(loaded_, {})) CALL(handler, Obj_Destroy)(object);
  Tav_DestroySession(others);
}

TEST_F(Handlers, FailuresCreateNoObjectAndKeepExistingFiles) {
  // Returning 0 cancels. This happens only at 100 percent, the latest possible moment, when a
  // result that was written too early would already be visible.
  const auto cancel = [](void*, uint32_t percent) -> int32_t { return percent < 100; };
  for (const char* handler : kClasses) {
    EXPECT_THAT(Import(handler, "missing"), HasSubstr("\"missing\" could not be opened"));
    EXPECT_THAT(Import(handler, "half.png", cancel), HasSubstr("canceled"));
    Import(handler, "half.png");
    std::ofstream("precious") << "kept";
    EXPECT_THAT(Export(handler, nullptr, "precious", cancel), HasSubstr("canceled"));
    EXPECT_THAT(Export(handler, "PCX", "precious"), HasSubstr("PCX"));
    EXPECT_EQ(Contents("precious"), "kept");
    EXPECT_EQ(CALL(handler, Obj_StoreToFileA)(tav_, &id_, nullptr, "missing/out", nullptr, nullptr),
              kObjFileNotWritten);
  }
  std::ofstream("bad.bmp") << "BM" << std::string(60, 'x');
  EXPECT_THAT(Import("Bitmap", "bad.bmp"), HasMessage(msg::kNoBitmapFile, "objenu4"));
  // The beginning of a JPEG file with 20,000 x 20,000 pixels.
  std::ofstream("large.jpg") << "\xFF\xD8\xFF\xC0\0\x0B\x08N N \1\1\x11\0\xFF\xDA\0\x08\1\1\0\0?\0"s;
  EXPECT_THAT(Import("Picture", "large.jpg"), HasMessage(msg::kPictureTooLarge, "objenu4"));

  std::ofstream("old.ps") << "%!PS-Adobe-2.0";
  // The file has no dimensions, so it gets a default size. It can be exported in its own type,
  // here requested as "AI", but not converted to PNG.
  ASSERT_EQ(Import("Picture", "old.ps"), "");
  EXPECT_EQ(Size("Picture"), "360x360");
  EXPECT_EQ(Export("Picture", "AI", "out"), "");
  EXPECT_THAT(Export("Picture", "PNG", "out"), HasSubstr("type AI"));

  // Names the library of the Metafile handler as the PNG import filter. It isn't a filter, so the
  // import must report this. The step comes last because it affects the later PNG imports of this
  // test.
  uikit::Key(uikit::KeyRoot::kMachine, "Software\\Brixa\\Graphics Filters\\Import\\PNG")
      .Write("Path", "zrwmf4");
  EXPECT_THAT(Import("Bitmap", "half.png"), HasMessage(msg::kNoFilterLibrary, "objenu4"));
}

TEST_F(Handlers, ConversionReportsThreeSteps) {
  std::vector<uint32_t> percents;
  Import(
      "Metafile", "half.png",
      [](void* list, uint32_t percent) {
        // The comma operator makes the function return 1, which lets the import continue.
        return static_cast<std::vector<uint32_t>*>(list)->push_back(percent), 1;
      },
      &percents);
  EXPECT_THAT(percents, ElementsAre(0, 33, 67, 100, 100));
}

TEST_F(Handlers, ReadsLinkedFileOnlyIfItIsRegularBitmap) {
  Shell("convert half.png half.bmp");
  // Reading a pipe without a writer would block forever, so the handler must notice that it isn't
  // a regular file. Otherwise this test would hang.
  mkfifo("pipe", 0600);
  // If the last file doesn't exist there, it is found next to the infobase.
  for (std::string path : {"pipe", "half.png", "half.bmp", "D:\\Scans\\HALF.BMP"}) {
    // A link consists of a 16-bit 0 and a path that is padded with zeros to 260 bytes.
    Store("\0\0"s + path + std::string(260 - path.size(), '\0'));
    EXPECT_EQ(Size("Bitmap"), path == "pipe" || path == "half.png" ? "0x0" : "600x300") << path;
  }
  EXPECT_THAT(Export("Bitmap", nullptr, "out"), HasSubstr("link"));
}

TEST_F(Handlers, ReturnsImageTypeAndDataToOtherPrograms) {
  Shell("convert half.png half.jpg");
  Import("Picture", "half.jpg");
  tagTAVOBJECT* stream = nullptr;
  ASSERT_EQ(Tav_OpenObject(tav_, &id_, TAVOBJECT_READ, &stream), TAV_OK);
  const char* found = nullptr;
  CALL("Picture", Obj_QueryMimeType)(tav_, &id_, stream, "image/gif\0Image/JPEG\0", &found);
  // The types are compared without regard to case, and the result has the spelling of the caller's
  // list.
  EXPECT_STREQ(found, "Image/JPEG");
  uint32_t size = 0;
  // The caller asks for the size first and then provides a buffer of that size.
  CALL("Picture", Obj_GetImageDataSize)(tav_, &id_, stream, nullptr, &size);
  std::string data(size, '\0');
  EXPECT_EQ(CALL("Picture", Obj_GetImageData)(tav_, &id_, stream, nullptr, data.data(), size), 0);
  EXPECT_EQ(data, Contents("half.jpg"));
  Tav_CloseObject(stream);
}

TEST_F(Handlers, HandlesDamagedObjects) {
  for (const char* handler : kClasses) {
    Import(handler, "half.png");
    Export(handler, nullptr, "own");
    const std::string file = Contents("own");
    // `Export` returns a complete file, but a stored bitmap has the 16-bit flag in place of the
    // file header. The other classes store the same bytes that they export.
    const std::string sound =
        handler == "Bitmap"s ? "\1\0"s + file.substr(platform::kBitmapFileHeaderSize) : file;
    for (size_t at = 0; at < 100; at += 3) {
      // Tries two kinds of damage at every third position of the first 100 bytes: the data ends
      // there, or one byte is replaced. No result is checked, because loading and painting may
      // fail but must not crash.
      for (const std::string& bytes : {sound.substr(0, at), std::string(sound).replace(at, 1, "\x81")}) {
        Store(bytes);
        if (tagOBJECT* object = Load(handler)) Shown(handler, object);
      }
    }
  }
}

}  // namespace
