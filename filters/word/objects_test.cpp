// Tests for pictures and embedded objects.
#include <zlib.h>

#include "filters/word/testing/reader_fixture.h"
#include "filters/word/word.enu.h"
#include "platform/bitmap.h"
#include "platform/ole/object_picture.h"
#include "platform/ole/testing/samples.h"

namespace word::test {
namespace {

using ole::test::HalfBlackMetafile;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Returns a stored picture with a size of 1440 by 720 twips, which is scaled to half its width.
std::string Picture(int64_t kind, const std::string& data) {
  // The first long counts header and data together, so it is 71 for the three bytes "II*".
  std::string header = PackLongs({68 + std::ssize(data)}) + PackWords({68, kind, 1765, 1765});
  // For device-dependent bitmaps, the header also contains the format: here, two by two pixels.
  header.resize(14);
  // The last four words are the size and its scales in thousandths: 1440 * 500 / 1000 and 720 *
  // 1000 / 1000 both give 720, hence the "720x720" that the tests expect.
  header += PackWords({0, 2, 2, 2, 0x101, 0, 0, 1440, 720, 500, 1000});
  header.resize(68);
  return header + data;
}

// Returns a picture of kind 100, whose data is an empty shape followed by an entry with the image.
// The record type is 0xF01A for every `instance`, so the expected file format follows from
// `instance` alone.
std::string Drawn(int64_t instance, const std::string& data) {
  // An odd `instance` means that two identifiers of 16 bytes precede the image instead of one. One
  // more byte, the "-" in the tests' data, comes before the image itself and is not part of the
  // result.
  const std::string picture = std::string(instance & 1 ? 32 : 16, 'u') + data;
  const std::string entry =
      std::string(36, 0) + PackWords({instance << 4, 0xF01A}) + PackLongs({std::ssize(picture)}) + picture;
  return Picture(100, PackWords({15, 0xF004}) + PackLongs({4, 0}) + PackWords({2, 0xF007}) +
                          PackLongs({std::ssize(entry)}) + entry);
}

// Returns a metafile with the 34 bytes that precede it in a drawing: its unpacked size, six unused
// longs, its stored length and two bytes, of which the first tells whether it is compressed.
// `size` is separate from the data so that tests can make the two disagree.
std::string Stored(std::string metafile, bool isCompressed, int64_t size) {
  if (isCompressed) {
    std::string packed(1000, 0);
    uLongf length = packed.size();
    // `length` passes the capacity of the buffer in and the compressed length out. The 1000 bytes
    // only suffice for small samples.
    compress(reinterpret_cast<Bytef*>(packed.data()), &length, reinterpret_cast<Bytef*>(metafile.data()),
             metafile.size());
    metafile = packed.substr(0, length);
  }
  return PackLongs({size, 0, 0, 0, 0, 0, 0, std::ssize(metafile)}) +
         PackBytes({isCompressed ? 0 : 0xFE, 0xFE}) + metafile;
}

// Plays the part of the writer. The callback answers the codes that ask whether an object is
// wanted, and notes in `seen_` what is then defined, placed or written as text. Tests set the
// answers before an import and compare the returned string.
class ObjectsTest : public ReaderFixture {
 protected:
  ObjectsTest() {
    getResult_ = [&](const flt::Code& code) -> int32_t {
      auto* block = code.NumberAs<FLTOBJECTDEF>();
      if (code.code == TF_OK_BRIXA_OBJECT || code.code == TF_OK_OLE_OBJECT) {
        // Makes the reader write to a file of the writer's choice instead of its own.
        if (ownFile_) block->file = ownFile_;
        return code.code == TF_OK_OLE_OBJECT ? objectAnswer_ : pictureAnswer_;
      }
      if (code.code == TF_DEFINE_BRIXA_OBJECT || code.code == TF_DEFINE_OLE_OBJECT) {
        // The file has to be read here, because the reader's own files no longer exist when the
        // import is over.
        bytes_ = Get(file_ = block->file);
        // `try_emplace` keeps the first contents stored under a name, so this fails if a name
        // returns with other bytes, even in a later import of the same test.
        EXPECT_EQ(named_.try_emplace(std::string(code.Name()), bytes_).first->second, bytes_);
        // The first object defined by a handler gives "Metafile wmf", for example. Without a
        // handler, it is an embedded object, and nonzero flags mean that it is displayed as an
        // icon.
        seen_ += block->handler ? block->handler + (" " + std::string(block->type))
                 : block->flags ? "Icon"
                                : "Object";
      }
      // A placement without a definition before it adds only its size, as in " 720x720". This is
      // how tests recognize that a picture was reused.
      if (code.code == TF_BRIXA_OBJECT || code.code == TF_OLE_OBJECT) {
        const auto* placement = code.NumberAs<tagTAVXPICTURE>();
        seen_ += " " + std::to_string(placement->width) + "x" + std::to_string(placement->height);
      }
      if (code.code == TF_TEXT) seen_ += code.Text();
      return 0;
    };
  }

  // Returns the text of the document, with the objects that are defined and placed.
  std::string Import(const DocumentBuilder& document, const std::string& options = {}) {
    // A picture file that can't be written leaves "=>" in the codes. The test that provokes this
    // must therefore call `Codes` itself.
    EXPECT_THAT(Codes(document, options), testing::Not(HasSubstr("=>")));
    return std::exchange(seen_, {});
  }
  // Returns the character format that points to a picture or object, in the form of each version.
  // If `place` is 0, it is the start of the data. Otherwise it is used as it is, so before Word 97
  // the caller must add `kDataStart`.
  static std::string At(Version version, int64_t place = 0) {
    const int64_t location = place ? place : version == kWord97 ? 0 : DocumentBuilder::kDataStart;
    return version == kWord97  ? MakeModifier(0x6A03, location)
           : version == kWord6 ? PackBytes({68, 4}) + PackLongs({location})
                               : std::string(14, 0) + PackLongs({location});
  }
  static DocumentBuilder WithPicture(Version version, const std::string& picture) {
    return {.version = version, .text = {{u"\x01", At(version)}, {u"\r"}}, .data = picture};
  }

  int32_t pictureAnswer_ = 0, objectAnswer_ = 0;
  const char* ownFile_ = nullptr;
  // `Import` empties `seen_`, but `bytes_` and `file_` keep the last object that was defined, even
  // if a later import defines none.
  std::string seen_, bytes_, file_;
  std::map<std::string, std::string> named_;  // the contents of all objects so far
};

TEST_F(ObjectsTest, SendsPicturesInTheRightFileFormat) {
  const std::string wmf = HalfBlackMetafile(), dib = ole::test::RedBitmap();
  const std::string device =
      *platform::MakeBitmapFile({.width = 2, .height = 2}, std::string("\x80\0\x40\0", 4));
  // The file header that a bitmap lacks in a document: 14 bytes, with the pixels starting at 14 +
  // 40 = 54.
  const std::string bmp = "BM" + PackLongs({14 + std::ssize(dib), 0, 54}) + dib;
  // Pictures of kind 99 occur with a file header, without one, and as bare device-dependent
  // pixels, and all must become complete files. For compressed metafiles, what exceeds the stated
  // size is dropped; for uncompressed ones, a stated size of 0 does no harm.
  const struct {
    Version version;
    std::string picture, kind, bytes;
  } kCases[] = {
      {kWord2, Picture(8, wmf), "Metafile wmf", wmf},
      {kWord6, Picture(99, dib), "Bitmap bmp", bmp},
      {kWord97, Picture(99, bmp), "Bitmap bmp", bmp},
      {kWord2, Picture(99, std::string("\x80\0\x40\0", 4)), "Bitmap bmp", device},
      {kWord97, Picture(98, "II*"), "Picture tif", "II*"},
      {kWord97, Drawn(0x6E1, "-png"), "Picture png", "png"},
      {kWord97, Drawn(0x6E2, "-cmyk"), "Picture jpg", "cmyk"},
      {kWord97, Drawn(0x7A8, "-" + dib), "Bitmap bmp", bmp},
      {kWord97, Drawn(0x216, Stored(wmf + "beyond its size", true, std::ssize(wmf))), "Metafile wmf", wmf},
      {kWord97, Drawn(0x216, Stored(wmf, false, 0)), "Metafile wmf", wmf},
      {kWord97, Drawn(0x542, Stored("pict", true, 4)), "Picture pct", "pict"},
  };
  for (const auto& [version, picture, kind, bytes] : kCases) {
    EXPECT_EQ(Import(WithPicture(version, picture)), kind + " 720x720");
    EXPECT_EQ(bytes_, bytes);
    EXPECT_FALSE(std::filesystem::exists(file_));
    EXPECT_EQ(Import(WithPicture(version, picture), "Picture=0"), "");
  }
  EXPECT_THAT(TakeLog(), IsEmpty());

  std::string cutShort = Stored(wmf, true, std::ssize(wmf));
  // Byte 28 follows seven longs and is the lowest byte of the stored length, so the compressed
  // data now ends too early.
  cutShort[28] = 20;
  // In order: a metafile of which 12 bytes remain after the header, data of the wrong type, a kind
  // that expects a name first, broken compression, an unknown `instance`, and no data at all. Each
  // must cost one message, not the import.
  for (const std::string& picture :
       {Picture(8, wmf).substr(0, 80), Picture(8, "no metafile"), Picture(102, wmf), Drawn(0x216, cutShort),
        Drawn(0x100, "-x"), std::string()}) {
    EXPECT_EQ(Import(WithPicture(kWord97, picture)), "");
    EXPECT_EQ(TakeLog().size(), 1u);
  }
}

TEST_F(ObjectsTest, SaysWhyPictureFileCannotBeWritten) {
  // The folder doesn't exist, so opening the file fails.
  ownFile_ = "missing/picture";
  for (const Version version : {kWord6, kWord97}) {
    EXPECT_THAT(Codes(WithPicture(version, Picture(8, HalfBlackMetafile()))), HasSubstr("=> "));
    EXPECT_THAT(TakeLog(), ElementsAre(HasSubstr("Cannot Open File 'missing/picture' because ")));
  }
}

// Returns a record of the drawing layer. For tables of properties, `instance` is the number of properties.
std::string Record(int64_t type, const std::string& data, int64_t instance = 0) {
  // The upper 12 bits of the first word are the instance, and the length excludes the 8 bytes of
  // the record's own header.
  return PackWords({instance << 4 | 15, type}) + PackLongs({std::ssize(data)}) + data;
}

std::string Property(int64_t number, int64_t value) {
  return PackWords({number}) + PackLongs({value});
}

TEST_F(ObjectsTest, PutsAnchoredPicturesInSeparateParagraphs) {
  const std::string box = Record(0xF009, PackLongs({0, 0, 1000, 1000})), png = std::string(16, 'u') + "-png";
  // `picture` is the number of an entry in the drawing's list of images, counted from 1; 0 stands
  // for none.
  const auto shape = [](int64_t number, int64_t picture, const std::string& more = {}) {
    return Record(
        0xF004, Record(0xF00A, PackLongs({number, 0})) + Record(0xF00B, Property(0x4104, picture), 1) + more);
  };
  const std::string entry = std::string(36, 0) + Record(0xF01A, png, 0x6E0);
  // Bit 0x8000 in a property's number means that its value is the length of data after the table:
  // here 8 bytes, for three characters and a zero of 16 bits each. The paragraph mark in the
  // lettering becomes a space.
  const std::string lettering = Record(
                        0xF122, PackWords({0xC0C0}) + PackLongs({8}) + MakeWideText(u"A\rB") + PackWords({0}),
                        1),
                    cut = Record(0xF122, Property(0x102, 1 << 15), 1);  // crops half of the picture
  // The second shape covers 250 of the group's 1000 units, thus 75 of 300 twips. As half of its
  // picture is cropped, the whole picture is 150 wide, which is the size that is sent.
  const std::string group = Record(
      0xF003, shape(2, 0, box + lettering) + shape(9, 1, cut + Record(0xF00F, PackLongs({0, 0, 250, 1000}))));
  // The anchors are the characters 1 and 3, and 5 ends the list. Each has the number of its shape,
  // 1 or 2, and a rectangle of 300 by 200.
  DocumentBuilder document{
      .text = {{u"a\x08z\x08\r"}},
      .textBoxes = {{{u"box\r\r"}}},
      .tables = {{40, PackLongs({1, 3, 5, 1, 0, 0, 300, 200}) + PackWords({0, 0, 0}) +
                          PackLongs({2, 0, 0, 300, 200}) + PackWords({0, 0, 0})},
                 {50, Record(0xF000, Record(0xF001, Record(0xF007, entry))) + PackBytes({0}) +
                          Record(0xF002, Record(0xF003, shape(1, 1) + group))}}};
  // The anchored contents follow the text of the paragraph. The second picture is only placed,
  // because its image is already defined.
  EXPECT_EQ(Import(document), "azboxPicture png 300x200A B 150x200");
  EXPECT_EQ(bytes_, "png");
  EXPECT_EQ(Import(document, "Picture=0"), "azboxA B");
  // The text box of the first shape contains the same picture.
  document.textBoxes = {{{u"\x01", At(kWord97)}, {u"\r\r"}}};
  document.data = Drawn(0x6E0, "-png");
  // The picture in the text box replaces that of its shape. It is stored in another place than the
  // group's picture, but as the bytes are equal, one definition serves both.
  EXPECT_EQ(Import(document), "azPicture png 720x720A B 150x200");
  EXPECT_THAT(TakeLog(), IsEmpty());
}

TEST_F(ObjectsTest, ImportsLogosButNoWatermarksFromHeaders) {
  const std::string entry = std::string(36, 0) + Record(0xF01A, std::string(16, 'u') + "-png", 0x6E0);
  const std::string shape =
      Record(0xF004, Record(0xF00A, PackLongs({1, 0})) + Record(0xF00B, Property(0x4104, 1), 1));
  // Only the height differs, so it alone decides whether the picture counts as a watermark.
  for (const auto& [height, codes] : {std::pair(200, "Picture png 300x200a"), {9000, "a"}}) {
    const DocumentBuilder document{
        .text = {{u"a\r"}},
        .headers = {{}, {{u"\x08\r\r"}}},
        .tables = {{41, PackLongs({0, 2, 1, 0, 0, 300, height}) + PackWords({0, 0, 0})},
                   {50, Record(0xF000, Record(0xF001, Record(0xF007, entry))) + PackBytes({1}) +
                            Record(0xF002, Record(0xF003, shape))}}};
    EXPECT_EQ(Import(document), codes);
  }
}

TEST_F(ObjectsTest, SendsEachPictureOnlyOnce) {
  for (const Version version : {kWord6, kWord97}) {
    const std::string picture = Picture(98, "II*");
    // `copy` has the same bytes at another location, so comparing locations would not be enough to
    // find the duplicate.
    const Span first{u"\x01", At(version)}, text{u"-"},
        copy{u"\x01",
             At(version, std::ssize(picture) + (version == kWord97 ? 0 : DocumentBuilder::kDataStart))};
    const DocumentBuilder document{
        .version = version, .text = {first, text, first, text, copy, {u"\r"}}, .data = picture + picture};
    EXPECT_EQ(Import(document), "Picture tif 720x720- 720x720- 720x720");
  }
}

TEST_F(ObjectsTest, LimitsSizeOfAllPicturesTogether) {
  // The file claims that these bytes are a compressed picture of 16 MB, so that 64 such pictures would
  // require 1 GB.
  const std::string data(20'000, 'x');
  // Deflate can shrink data to about a thousandth, so 20,000 bytes could really hold 16 MB, and
  // the claim can't be dismissed by its ratio alone.
  const std::string large =
      Drawn(0x216, PackLongs({16 << 20, 0, 0, 0, 0, 0, 0, std::ssize(data)}) + PackBytes({0, 0xFE}) + data);
  for (const size_t count : {1, 65}) {
    // The marks share one location, yet each counts towards the limit although none can be
    // unpacked. After 65 of them, even the small PNG is refused.
    EXPECT_EQ(Import({.text = {{std::u16string(count, 1), At(kWord97)},
                               {u"\x01", At(kWord97, std::ssize(large))},
                               {u"\r"}},
                      .data = large + Drawn(0x6E0, "-png")}),
              count == 1 ? "Picture png 720x720" : "");
    // One message for each broken picture, and with 65 of them one more for the PNG.
    EXPECT_EQ(TakeLog().size(), count == 1 ? 1u : 66u);
  }
}

TEST_F(ObjectsTest, LogsInlineDrawingsThatCannotBeShown) {
  const std::string standIn = Record(0xF004, Record(0xF122, Property(0x53F, 0x10001), 1));
  // The drawing's anchor is character 9, after the field's begin, the 7 characters of " SHAPE "
  // and the separator. The picture next to it only represents the drawing, so it is not reported
  // while the text box can be shown.
  DocumentBuilder document{.text = {{u"\x13 SHAPE \x14\x08"}, {u"\x01", At(kWord97)}, {u"\x15\r"}},
                           .textBoxes = {{{u"box\r\r"}}},
                           .tables = {{40, PackLongs({9, 10, 1, 0, 0, 300, 200}) + PackWords({0, 0, 0})}},
                           .data = Picture(100, standIn)};
  EXPECT_EQ(Import(document), "box");
  EXPECT_THAT(TakeLog(), IsEmpty());
  document.textBoxes.clear();
  EXPECT_EQ(Import(document), "");
  EXPECT_THAT(TakeLog(), ElementsAre(HasSubstr("3132")));
}

TEST_F(ObjectsTest, ImportsDecorativeTextAsText) {
  const std::string shape = Record(
      0xF004,
      Record(0xF00B, PackWords({0xC0C0}) + PackLongs({10}) + MakeWideText(u"Ros\u0416") + PackWords({0}), 1));
  // U+0416 is 0xC6 in code page 1251, so text from shapes is converted like other text.
  EXPECT_EQ(Import(WithPicture(kWord97, Picture(100, shape))), "Ros\xC6");
  EXPECT_THAT(TakeLog(), IsEmpty());
}

TEST_F(ObjectsTest, ShowsSelectionsInFormFields) {
  // `kUntouched` is the stored result of a field that the user has not changed, for which the
  // default applies.
  enum : int64_t { kTick = 1, kChoice = 2, kUntouched = 25 };
  const auto text = [](std::u16string_view letters) {
    return PackWords({std::ssize(letters)}) + MakeWideText(letters) + PackWords({0});
  };
  const auto import = [&](const char16_t* keyword, int64_t kind, int64_t result, int64_t byDefault) {
    // The lowest two bits are the kind and the result starts at bit 2: an untouched checkbox has 1
    // | 25 << 2 = 101.
    std::string data =
        PackLongs({-1}) + PackWords({kind | result << 2, 0, 20}) + text(u"Name") + PackWords({byDefault});
    for (int i = 0; i < 5; ++i) data += text(u"Help");
    // The list of choices: -1 announces 16-bit characters, 2 is the number of entries, and each
    // entry has its length but, unlike the strings above, no final zero.
    if (kind == kChoice)
      data +=
          PackWords({-1, 2, 0, 3}) + MakeWideText(u"red") + PackWords({2}) + MakeWideText(u"\u0416\u00E9");
    const std::u16string begin = std::u16string(u"a\x13 ") + keyword + u" ";
    // The field has no text after its separator, so what appears between "a" and "z" can only come
    // from the data.
    return Import({.text = {{begin}, {u"\x01", At(kWord97) + MakeModifier(0x0806, 1)}, {u"\x14\x15z\r"}},
                   .data = Picture(0, data)});
  };
  const char16_t *tick = u"FORMCHECKBOX", *choice = u"FORMDROPDOWN";
  EXPECT_EQ(import(tick, kTick, 1, 0), "a[x]z");
  EXPECT_EQ(import(tick, kTick, 0, 1), "a[ ]z");
  EXPECT_EQ(import(tick, kTick, kUntouched, 1), "a[x]z");
  // A result of 0 selects the first entry and must not be mistaken for a missing one, which would
  // give the default.
  EXPECT_EQ(import(choice, kChoice, 0, 1), "aredz");
  EXPECT_EQ(import(choice, kChoice, kUntouched, 1), "a\xC6\xE9z");
  EXPECT_THAT(TakeLog(), IsEmpty());
  // The two entries have the numbers 0 and 1, so 2 selects nothing.
  EXPECT_EQ(import(choice, kChoice, 2, 0), "az");
  EXPECT_THAT(TakeLog(), ElementsAre(HasSubstr("83")));
}

TEST_F(ObjectsTest, ImportsHorizontalLineAsStretchedPixel) {
  const std::string shape = Record(
      0xF004, Record(0xF00B, Property(0x181, 0x030201), 1) + Record(0xF122, Property(0x3BF, 0x8000800), 1));
  EXPECT_EQ(Import(WithPicture(kWord97, Picture(100, shape))), "Bitmap bmp 720x720");
  // The color 0x030201 has red in its lowest byte, whereas bitmaps store blue first. The pixel
  // follows 54 bytes of headers.
  EXPECT_EQ(bytes_.substr(54, 3), "\3\2\1");
  EXPECT_EQ(Import(WithPicture(kWord97, Picture(102, "\4name" + shape))), "");
  EXPECT_THAT(TakeLog(), IsEmpty());
}

TEST_F(ObjectsTest, WriterCanRejectPictures) {
  const DocumentBuilder document = WithPicture(kWord97, Drawn(0x6E0, "-png"));
  ownFile_ = "writer's file";
  Import(document);
  // The reader deletes only its own files, so the writer's is still there after the import.
  EXPECT_EQ(Get(ownFile_), "png");
  // The writer has the picture already: the definition is omitted, but the placement is still
  // sent.
  pictureAnswer_ = TFERR_TAKEN_WITHOUT_DATA;
  EXPECT_EQ(Import(document), " 720x720");
  pictureAnswer_ = TFERR_NOT_HANDLED;
  EXPECT_EQ(Import(document), "");
}

TEST_F(ObjectsTest, ImportsEmbeddedObjectOnlyOnce) {
  for (const Version version : {kWord6, kWord97}) {
    // For an object, the location is the number in the name of its storage, "_77". The second
    // modifier distinguishes it from the location of a picture.
    const std::string object =
        At(version, 77) + (version == kWord97 ? MakeModifier(0x080A, 1) : PackBytes({75, 1}));
    DocumentBuilder document{
        .version = version,
        .text = {{u"\x13 EMBED Equation"}, {u"\x14", object}, {u"\x01", At(version)}, {u"\x15\r"}},
        .data = Picture(8, HalfBlackMetafile()),
        .objects = {{.name = u"_77"}}};
    // The reference is valid until `objects` is cleared below.
    ole::StorageTree& storage = document.objects[0];
    storage.SetStream("Contents", "x + y");
    objectAnswer_ = 0;
    EXPECT_EQ(Import(document), "Object 720x720");
    const ole::StorageTree written = ole::ReadCompoundFile(bytes_).value();
    EXPECT_EQ(*written.FindStream("Contents"), "x + y");
    // The picture from the field's result is stored within the object instead of being sent
    // separately.
    EXPECT_EQ(ole::FindObjectPicture(written).value().bytes, HalfBlackMetafile());
    // A header of 40 + 4 + 44 = 88 bytes, as its second long says. The frame is in hundredths of a
    // millimeter: 2540 by 1270 are 1440 by 720 twips.
    const std::string emf = PackLongs({1, 88, 0, 0, 9, 9, 0, 0, 2540, 1270}) + " EMF" + std::string(44, 0);
    document.data = Picture(8, emf);
    EXPECT_EQ(Import(document), "Object 720x720");
    EXPECT_EQ(ole::FindObjectPicture(ole::ReadCompoundFile(bytes_).value()).value().bytes, emf);
    document.data = Picture(8, HalfBlackMetafile());
    EXPECT_EQ(Import(document, "OLE=0"), "Metafile wmf 720x720");
    EXPECT_EQ(Import(document, "Picture=0"), "");

    // Without a metafile, the object can only be imported as a picture.
    document.data = Picture(98, "II*");
    EXPECT_EQ(Import(document), "Picture tif 720x720");
    storage.SetStream("\3META", PackWords({8, 100, 100, 0}) + HalfBlackMetafile());
    // The size that belongs to the metafile in the storage: 300 * 2000 / 1000 = 600. A scale of 0
    // leaves the height at 200.
    storage.SetStream("\3PIC", PackLongs({76, 0, 0, 0, 0, 300, 200, 0, 0, 0, 0, 2000, 0}));
    storage.SetStream("\3ObjInfo", "\x40");
    EXPECT_EQ(Import(document), "Icon 600x200");
    objectAnswer_ = TFERR_NOT_HANDLED;
    // If the writer refuses the object, its own metafile is preferred to the TIFF in the text.
    EXPECT_EQ(Import(document), "Metafile wmf 600x200");

    // A message is only logged if the object can't be imported in any form.
    document.data = Picture(98, "");
    objectAnswer_ = 0;
    EXPECT_EQ(Import(document), "Icon 600x200");
    document.data = Picture(98, "II*");
    document.objects.clear();
    EXPECT_EQ(Import(document), "Picture tif 720x720");
    EXPECT_THAT(TakeLog(), IsEmpty());
    document.data = Picture(98, "");
    EXPECT_EQ(Import(document), "");
    const uint32_t message = version == kWord97 ? msg::kWord97UnreadableObject : msg::kWord27UnreadableObject;
    EXPECT_THAT(TakeLog(), ElementsAre(testing::EndsWith(flt::GetMessageText(message))));
  }
}

TEST_F(ObjectsTest, FindsLinkedPicturesRelativeToDocument) {
  // Both folders contain the picture, so a path to `.keys` is refused for its location and not
  // because the file is missing.
  for (const char* folder : {"book/art", ".keys"}) std::filesystem::create_directories(folder);
  WriteTestFile(".keys/rose.gif", "GIF");
  WriteTestFile("book/art/rose.gif", "GIF");
  inputName_ = "book/input.doc";
  for (const Version version : kVersions) {
    const auto linking = [&](const std::u16string& path) {
      return DocumentBuilder{.version = version,
                             .text = {{u"\x13INCLUDEPICTURE \\d \"" + path + u"\"\x14result\x15.\r"}}};
    };
    // The field doubles its backslashes. Case is ignored, and the size is 0x0 because the field
    // states none.
    EXPECT_EQ(Import(linking(u"Art\\\\ROSE.GIF")), "Picture gif 0x0.");
    EXPECT_EQ(bytes_, Get("book/art/rose.gif"));
    EXPECT_EQ(Import(linking(u"art\\\\rose.gif"), "Picture=0"), ".");
    // A parent folder, a folder, a device, a web address and an empty path: each leaves the stored
    // result of the field in the text and logs one message.
    for (const char16_t* path :
         {u"../.keys/rose.gif", u"art", u"/dev/zero", u"http://127.0.0.1/rose.gif", u""}) {
      EXPECT_EQ(Import(linking(path)), "result.");
      EXPECT_EQ(TakeLog().size(), 1u);
    }
  }
  // In Word 2.0, the picture's data can be a path after its length, here 12. The literal is split
  // because "\x0C" would otherwise absorb the "a" as another hexadecimal digit.
  EXPECT_EQ(Import(WithPicture(kWord2, Picture(98,
                                               "\x0C"
                                               R"(art\rose.gif)"))),
            "Picture gif 720x720");
  // The linked file doesn't exist, but the field's result contains the picture, so no message is
  // needed.
  EXPECT_EQ(Import({.text = {{u"\x13INCLUDEPICTURE gone.gif\x14"}, {u"\x01", At(kWord97)}, {u"\x15\r"}},
                    .data = Picture(98, "II*")}),
            "Picture tif 720x720");
  EXPECT_THAT(TakeLog(), IsEmpty());
}

}  // namespace
}  // namespace word::test
