/*
 * Tests how embedded, linked and static objects are converted between OLE 1 streams and storages,
 * how their pictures are found or added, and how packages wrap a file. Most samples are OLE 1
 * streams joined from two parts: the beginning with the object's data, and a picture appended to
 * it. Some tests pass files to the `FltOle` functions, others call the conversion functions
 * directly. The last test sends cut and altered streams through the whole chain.
 */
#include "platform/ole/ole1_object_conversion.h"

#include <gtest/gtest.h>

#include <random>

#include "platform/ole/data_source.h"
#include "platform/ole/embedded_object_file_conversion.h"
#include "platform/ole/packaged_file.h"
#include "platform/ole/testing/samples.h"
#include "platform/test_folder.h"

namespace ole {
namespace {

using namespace test;
using ObjectTest = platform::TestFolder;

const ObjectPicture kMetafile = {ObjectPicture::Kind::kMetafile, 5080, 2540, HalfBlackMetafile()};

// Throws if either step fails, so a rejected sample ends the test instead of yielding an empty
// tree.
StorageTree StorageOf(const std::string& stream) {
  return Ole1ToStorage(ReadOle1Object(stream).value()).value();
}

TEST_F(ObjectTest, ConvertsStreamToStorageAndBack) {
  for (const std::string& picture : {NoPicture(), MetafilePicture(), BitmapPicture()}) {
    const std::string stream = BeginEmbeddedObject("PBrush", "native") + picture;
    ASSERT_TRUE(WriteFile("stream", stream));
    ASSERT_EQ(FltOleStreamToStorage("stream", "storage"), 0);
    ASSERT_EQ(FltOleStorageToStream("storage", "again"), 0);
    EXPECT_EQ(ReadFile("again"), stream);
  }
  const StorageTree tree = StorageOf(BeginEmbeddedObject("PBrush", "native") + MetafilePicture());
  EXPECT_EQ(*tree.FindStream("\1Ole10Native"), PrependSize("native"));
  // The height is positive here, although the OLE 1 stream contains it as -2540.
  EXPECT_EQ(*tree.FindStream("\2OlePres000"),
            PackInt32({-1, 3, 4, 1, -1, 2, 0, 5080, 2540}) + PrependSize(HalfBlackMetafile()));

  // After the version and the kind, only one of these 9 bytes is left, too few for the length of
  // the class name.
  ASSERT_TRUE(WriteFile("stream", "no object"));
  EXPECT_EQ(FltOleStreamToStorage("stream", "none"), -1);
  EXPECT_EQ(FltOleStorageToStream("stream", "none"), -1);
  EXPECT_FALSE(ReadFile("none"));
}

TEST_F(ObjectTest, NativeCompoundFileIsTheStorage) {
  StorageTree sheet{.classId = {1}};
  sheet.SetStream("Workbook", "cells");
  // The 28 zeros stand in for the 12 fixed bytes and the class ID. The final 0 is an empty class
  // name, so `GetClassName` falls back to the name for users.
  sheet.SetStream("\1CompObj", std::string(28, '\0') + Text("Worksheet") + Text("Biff8") + PackInt32({0}));
  EXPECT_EQ(GetClassName(sheet), "Worksheet");
  // This stream exists but has no picture, so it must not keep the picture of the OLE 1 stream
  // from being stored.
  sheet.SetStream("\2OlePres000", PackInt32({0, 4, 1, -1, 0, 0, 0, 0, 0}));
  const std::string native = *WriteCompoundFile(sheet);
  const StorageTree tree = StorageOf(BeginEmbeddedObject("Excel.Sheet.8", native) + MetafilePicture());
  EXPECT_EQ(*tree.FindStream("Workbook"), "cells");
  EXPECT_EQ(GetClassName(tree), "Excel.Sheet.8");
  EXPECT_EQ(FindObjectPicture(tree), kMetafile);
  // Without native data to unwrap, the whole storage is embedded as a compound file. Class name
  // and picture are already in it, so reading it back must add nothing.
  EXPECT_TRUE(StorageOf(*StorageToOle1(tree)) == tree);
  // The first 600 bytes still look like a compound file, so the conversion must fail rather than
  // wrap them as native data.
  EXPECT_FALSE(Ole1ToStorage(*ReadOle1Object(BeginEmbeddedObject("Excel.Sheet.8", native.substr(0, 600)))));
}

TEST_F(ObjectTest, ReadsPicturesOfLinksAndStaticObjects) {
  const Ole1Object link =
      ReadOle1Object(BeginLinkedObject("Word.Document.8", "C:\\a.doc") + MetafilePicture()).value();
  EXPECT_EQ(link.kind, Ole1Object::Kind::kLinked);
  EXPECT_EQ(link.topic, "C:\\a.doc");
  EXPECT_EQ(link.picture, kMetafile);
  // A picture alone is a static object: its format name is read as the class name.
  EXPECT_EQ(ReadOle1Object(MetafilePicture()).value().picture, kMetafile);
  // The cut falls 13 bytes into the picture data, after 25 bytes up to the format name and 12 for
  // size and length. Only the picture is lost.
  EXPECT_EQ(ReadOle1Object(BeginEmbeddedObject("A", "kept") + MetafilePicture().substr(0, 50)).value().native,
            "kept");
}

TEST_F(ObjectTest, AddsPictureOnlyIfMissing) {
  const ObjectPicture other = {ObjectPicture::Kind::kMetafile, 10, 20, HalfBlackMetafile()};
  const auto widthAfter = [&](const char* stream, const std::string& bytes, const ObjectPicture* otherwise) {
    StorageTree tree;
    tree.SetStream(stream, bytes);
    WriteFile("storage", *WriteCompoundFile(tree));
    MetafileHeader header = {};
    const int32_t cached = FltOleCacheMetafile("storage", otherwise);
    EXPECT_EQ(FltOleGetMetafile("storage", "wmf", &header), cached);
    return header.width;
  };
  EXPECT_EQ(widthAfter("Data", "", nullptr), 0);
  EXPECT_EQ(widthAfter("Data", "", &other), 10);
  EXPECT_EQ(widthAfter("\3META", PackInt16({8, 30, 40, 0}) + HalfBlackMetafile(), &other), 30);
  // One more value precedes the width than in the stream checked above, so the width has no fixed
  // offset.
  EXPECT_EQ(
      widthAfter("\2OlePres001",
                 PackInt32({-1, 3, 8, 0, 4, -1, 0, 0, 50, 60}) + PrependSize(HalfBlackMetafile()), &other),
      50);
  EXPECT_EQ(ReadFile("wmf"), HalfBlackMetafile());
}

TEST_F(ObjectTest, ReadsAndCreatesPackages) {
  const auto read = [](const char* className, const std::string& native) {
    return ReadPackage(StorageOf(BeginEmbeddedObject(className, native)));
  };
  EXPECT_EQ(read("Package", MakePackageData("\xE4.txt", "hi")), (PackagedFile{"ä.txt", "hi"}));
  // The wide fields are an empty temporary path and a name of two units, which replaces the narrow
  // name.
  EXPECT_EQ(read("Package", MakePackageData("?.txt", "hi") + PackInt32({0, 2}) + PackInt16({0x4E2D, 'x'})),
            (PackagedFile{"中x", "hi"}));
  EXPECT_EQ(read("Package", MakePackageData("run", "calc.exe", 1)), (PackagedFile{"run", std::nullopt}));
  EXPECT_EQ(read("PBrush", MakePackageData("a", "hi")), std::nullopt);
  // The emoji U+1F600 takes two UTF-16 units, D83D and DE00, which must be joined again when the
  // name is read.
  EXPECT_EQ(ReadPackage(MakePackage("中😀.bin", "")), (PackagedFile{"中😀.bin", ""}));
}

TEST_F(ObjectTest, HandlesTruncatedAndDamagedStreams) {
  const std::string package(*GetNativeData(MakePackage("name", "file")));
  std::mt19937 random(1);
  for (const std::string& intact : {BeginEmbeddedObject("Package", package) + MetafilePicture(),
                                    BeginLinkedObject("A", "b") + BitmapPicture()}) {
    for (size_t round = 0; round < 3000; ++round) {
      // Rounds up to the sample's length test every prefix; later rounds replace one byte of the
      // whole sample.
      std::string bytes = intact.substr(0, round);
      if (round > intact.size()) bytes[random() % bytes.size()] = static_cast<char>(random());
      const std::optional<Ole1Object> object = ReadOle1Object(bytes);
      std::optional<StorageTree> tree = object ? Ole1ToStorage(*object) : std::nullopt;
      if (!tree) continue;
      if (std::string& stream = tree->children[random() % tree->children.size()].bytes; round % 2 == 0)
        stream[random() % stream.size()] = static_cast<char>(random());
      ReadPackage(*tree);
      // Whatever was damaged in the storage, the stream written from it must be readable.
      EXPECT_TRUE(ReadOle1Object(*StorageToOle1(*tree))) << round;
    }
  }
}

}  // namespace
}  // namespace ole
