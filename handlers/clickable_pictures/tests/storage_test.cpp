// Tests importing, exporting and storing hypergraphics, and finding the link at a point.
#include <sys/stat.h>

#include <filesystem>
#include <random>

#include "common/test_message_matching.h"
#include "handlers/clickable_pictures/tests/fixture.h"
#include "handlers/strings.enu.h"
#include "platform/metafile_header.h"
#include "platform/test_seed.h"

namespace handlers::hgx::test {
namespace {

using namespace std::string_literals;
using common::HasMessage;
using std::filesystem::exists;

class Hypergraphics : public HypergraphicTest {
 protected:
  // Returns the link types and resource names that Hgx_ReadLinks passes to its callback, followed by the
  // result of Hgx_ReadLinks. The callback returns `answer`.
  std::string Listed(int32_t answer = 0) {
    std::pair<std::string, int32_t> heard{"", answer};
    tagTAVOBJECT* stream = nullptr;
    EXPECT_EQ(Tav_OpenObject(tav_, &id_, TAVOBJECT_READ, &stream), TAV_OK);
    const auto take = [](tagTAV*, const tagHGXLINK* link, void* user) {
      auto& [list, answer] = *static_cast<decltype(heard)*>(user);
      list += link->link.typeName + "("s + link->resourceName + (link->fitsWindow ? " fits) " : ") ");
      return answer;
    };
    const int32_t result = CALL(Hgx_ReadLinks)(0, tav_, &id_, stream, take, &heard);
    Tav_CloseObject(stream);
    return heard.first + std::to_string(result);
  }

  static std::string EveryKind() {
    std::string areas;
    for (const char* target : {"Jump?Intro", "Object?(FitToWindow=TRUE)Plan \\#2", "Data?form",
                               "Named Popup?Gloss", "Query?(RecordsWithHits=TRUE)\\\"red beets\\\" or pe\\?s",
                               "Program?c\\:\\\\a.exe <b>", "Web?https\\://a.org/\\?b\\#c", "Command?Go Back",
                               "Script?x", "Inter Infobase Jump?Guide:0.0.0.0#Intro",
                               "Inter Infobase Object?c\\:\\\\g.tav:0.0.0.0#(FitToWindow=FALSE)Plan",
                               "Inter Infobase Query?Guide:0.0.0.0#(RecordsWithHits=FALSE)tax"})
      areas += Area("RECT", "0.0%,-0.50%,5.3%,100.0%", target);
    return areas + Area("POLYGON", "0t,0t,-9t,30t,7t,8t", "Web?p");
  }
};

TEST_F(Hypergraphics, PreservesLinksOfAllTypes) {
  ImportAreas(EveryKind());
  const std::string records = ReadProperty("Hg2LinkData");
  EXPECT_EQ(ExportAreas(), EveryKind());
  EXPECT_TRUE(ReadFileContents("out.hgx").starts_with("BRIXAHG2\r\n<IMG SRC=\"out.PNG\">\r\n<AREA"));
  EXPECT_EQ(ReadFileContents("out.PNG"), image_);
  EXPECT_EQ(ImportFile("out.hgx"), "");
  EXPECT_EQ(ReadProperty("Hg2LinkData"), records);
  EXPECT_THAT(Listed(),
              testing::StartsWith("Jump(Intro) Object(Plan #2 fits) Data(form) Named Popup(Gloss) Query() "));
  EXPECT_EQ(Listed(7), "Jump(Intro) 7");
}

TEST_F(Hypergraphics, WritesExpectedRecords) {
  ImportAreas(Area("RECT", "0%,0%,50%,100%", "Web?a.org/bc"));
  EXPECT_EQ(ReadProperty("Hg2LinkData"),
            "\2\2\x19\0\0\0\0\0\0\0\x98\x3A\x30\x75\3\0\x08\0\0\0\0\0Weba.org/bc"s);
  EXPECT_EQ(ReadProperty("VER"), "\2\0\0\0"s);

  Link other{.points = {{}, {}}};
  other.SetTarget({.type = LinkType::kInterJump,
                   .infobaseId = std::bit_cast<tagTAVID>(std::array<uint32_t, 4>{1, 2, 3, 0xAB}),
                   .locator = "Guide",
                   .name = "Intro"});
  SetLinkRecords(Hg2_StoreLinks({{.shape = 9, .points = {{1, 2}}, .typeName = "Web"},
                                 {.points = {{}, {}}, .typeName = "end note"},
                                 other}));
  EXPECT_EQ(ExportAreas(), Area("RECT", "0.0%,0.0%,0.0%,0.0%", "Inter Infobase Jump?Guide:AB.3.2.1#Intro"));
}

TEST_F(Hypergraphics, TextReaderIsTolerantUntilFirstInvalidElement) {
  const std::string good = Area("RECT", "1t,2t,3t,4t", "Web?x");
  const std::pair<std::string, std::string> cases[] = {
      {"< area  shape=rect  coords=\" 10, 10 ,20,20\" href=\"web?x\" alt>",
       Area("RECT", "150t,150t,300t,300t", "web?x")},
      {Area("ELLIPSE", "-5,0,2185,9", "Web?x"), Area("ELLIPSE", "-5,0,2185,9", "Web?x")},
      {Area("RECT", "0,0,99999999999,1", "Web?x"), Area("RECT", "0,0,32767,1", "Web?x")},
      {Area("ROUNDRECT", "5.25 %,5.259,1,2t", "Web?x"), Area("ROUNDRECT", "5.25%,5.25%,1.0%,2.0%", "Web?x")},
      {Area("RECT", "1t,2t,3t,4t", "object?(fittowindow=true)Map"),
       Area("RECT", "1t,2t,3t,4t", "object?(FitToWindow=TRUE)Map")},
      {Area("RECT", "1t,2t,3t,4t", "Inter Infobase Jump?G#D"),
       Area("RECT", "1t,2t,3t,4t", "Inter Infobase Jump?G:0.0.0.0#D")},
      {Area("RECT", "1,2,3,4", "Jump?") + Area("RECT", "1,2,3,4", "?x") + good, good},
      {good + Area("RECT", "1,2,3,4", "Object?Map") + good, good},
      {good + Area("STAR", "1,2,3,4", "Web?x") + good, good},
      {good + Area("RECT", "1,x,3,4", "Web?x") + good, good},
      {good + Area("RECT", "1,2,3,4", "Jump?" + std::string(128, 'n')) + good, good},
      {good + Area("RECT", "1,2,3,4", "Web?" + std::string(65536, 'n')) + good, good},
      {"", ""},
  };
  for (const auto& [given, read] : cases) {
    ImportAreas(given);
    EXPECT_EQ(ExportAreas(), read) << given.substr(0, 200);
  }
}

TEST_F(Hypergraphics, PreservesRandomLinksInPropertyAndTextFile) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  const auto text = [&] {
    std::string made(1 + random() % 20, ' ');
    for (char& c : made)
      c = random() % 2 ? ":\"\\#?<>()\n"[random() % 10] : static_cast<char>(1 + random() % 255);
    return made;
  };
  Links links(300);
  for (Link& link : links) {
    link.shape = HGX_RECTANGLE + random() % 4;
    link.unit = HGX_TWIPS + random() % 2;
    link.points.resize(link.shape == HGX_POLYGON ? 1 + random() % 30 : 2);
    for (ZPOINT& point : link.points)
      point = {int(random() % 20000) * 3 - 30000, int(random() % 20000) * 3 - 30000};
    constexpr LinkType kTypes[] = {LinkType::kWeb, LinkType::kProgram, LinkType::kInterJump,
                                   LinkType::kInterObject};
    link.SetTarget({.type = kTypes[random() % 4],
                    .locator = text(),
                    .name = text(),
                    .text = text(),
                    .fitsWindow = random() % 2 == 0});
  }
  ImportAreas("");
  SetLinkRecords(Hg2_StoreLinks(links));
  ASSERT_EQ(Export("out.hgx"), "");
  ASSERT_EQ(ImportFile("out.hgx"), "");
  EXPECT_TRUE(Hg2_ReadLinks(ReadProperty("Hg2LinkData")).links == links);

  for (Link& link : links) link.popupText = text(), link.resourceName = text();
  EXPECT_TRUE(Hg2_ReadLinks(Hg2_StoreLinks(links)).links == links);
}

TEST_F(Hypergraphics, FindsFrontmostAreaOfAnyShapeAtAnyZoom) {
  ImportAreas(Area("ELLIPSE", "0,0,40,40", "Web?ellipse") + Area("ROUNDRECT", "50,0,90,40", "Web?round") +
              Area("POLYGON", "100,0,140,0,120,40", "Web?triangle") +
              Area("RECT", "75%,50%,0%,0%", "Web?back"));
  const std::pair<ZPOINT, const char*> cases[] = {
      {{20, 20}, "ellipse"},   {{4, 4}, "back"},    {{70, 2}, "round"}, {{56, 6}, "round"},
      {{120, 30}, "triangle"}, {{104, 30}, "back"}, {{170, 20}, "-"},   {{20, 60}, "-"}};
  for (const int32_t zoom : {1, 7}) {
    tagOBJECT* object = Show(zoom);
    for (const auto& [point, text] : cases)
      EXPECT_EQ(GetLinkTextAt(object, {point.x * zoom, point.y * zoom}), text) << zoom;
  }
  tagOBJECT* object = Show();
  EXPECT_EQ(
      GetLinkTextAt(object, {51, 1}) + GetLinkTextAt(object, {150, 50}) + GetLinkTextAt(object, {151, 50}),
      "backback-");
  EXPECT_TRUE(ClickAt(object, {120, 30}, desk::WM_LBUTTONDBLCLK));
  EXPECT_EQ(clickedCode_, 6u);
  EXPECT_EQ(clickedRect_, (ZRECT{101, 1, 141, 41}));
  EXPECT_FALSE(ClickAt(object, {120, 30}, desk::WM_LBUTTONUP));
  EXPECT_FALSE(ClickAt(Show(0), {20, 20}));
}

TEST_F(Hypergraphics, FindsTargetsByNameDespiteBrokenLinks) {
  ImportAreas(Area("RECT", "0,0,50,50", "Jump?Intro") +
              Area("RECT", "50,0,100,50", "Object?(FitToWindow=T)Plan"));
  tagOBJECT* object = Show();
  const tagTAVID plan = AddObject(kHandlerObjectsClass, "Plan");
  EXPECT_EQ(ClickAt(object, {9, 9}), (LinkData{.type = LinkType::kJump, .id = intro_}));
  EXPECT_EQ(ClickAt(object, {59, 9}), (LinkData{.type = LinkType::kObject, .id = plan, .fitsWindow = true}));

  Links links(3, {.points = {{}, {}}});
  links[0].SetTarget({.type = LinkType::kJump, .id = plan});
  links[1].SetTarget({.type = LinkType::kJump, .id = intro_, .name = "Renamed since"});
  links[2].SetTarget({.type = LinkType::kObject, .id = plan});
  links[2].data.pop_back();
  SetLinkRecords(Hg2_StoreLinks(links));
  EXPECT_EQ(Listed(), "Jump() Jump(Intro) Object(Plan) 0");
  tagHGXLINK dead = links[0].ToApiStruct(), living = links[2].ToApiStruct();
  EXPECT_EQ(CALL(Hgx_FixResourceName)(tav_, &dead), 1);
  EXPECT_EQ(CALL(Hgx_FixResourceName)(tav_, &living), 0);
  EXPECT_STREQ(living.resourceName, "Plan");

  SetLinkRecords(Hg2_StoreLinks(links) + "\2\2");
  EXPECT_EQ(Listed(), "Jump() Jump(Intro) Object(Plan) 1");
  EXPECT_THAT(Export("out.hgx"), HasSubstr("damaged"));
}

TEST_F(Hypergraphics, LinksWorkAfterTargetIsRenamed) {
  ImportAreas(Area("RECT", "0,0,50,50", "Jump?Intro") + Area("RECT", "50,0,100,50", "Jump?Later"));
  tagTAVID later{}, other{};
  ASSERT_EQ(Tav_AddDestinationA(tav_, "Later", nullptr, &later), TAV_OK);
  ASSERT_EQ(CALL(Hgx_StoreTargets)(tav_, &id_), 0);
  for (const char* name : {"Intro", "Later"}) {
    ASSERT_EQ(Tav_RenameDestinationA(tav_, name, (name + " now"s).c_str()), TAV_OK);
    ASSERT_EQ(Tav_AddDestinationA(tav_, name, nullptr, &other), TAV_OK);
  }
  tagOBJECT* object = Show();
  EXPECT_EQ(ClickAt(object, {9, 9}), (LinkData{.type = LinkType::kJump, .id = intro_}));
  EXPECT_EQ(ClickAt(object, {59, 9}), (LinkData{.type = LinkType::kJump, .id = later}));
  EXPECT_EQ(Listed(), "Jump(Intro now) Jump(Later now) 0");
}

TEST_F(Hypergraphics, ReadsOlderFormatButCannotImportLinksIntoIt) {
  const std::string records = OlderRecord(2, {10, 10, 20, 20}, "Web", "x") + OlderRecord(7, {}, "Web", "y") +
                              OlderRecord(2, {}, "Named Popup", "\0"s) +
                              OlderRecord(4, {-5, 0, 9, 9}, "Web", "z");
  ASSERT_EQ(Import(OlderFile(records + "\2cut")), "");
  EXPECT_EQ(ReadProperty("VER"), "none");
  EXPECT_EQ(Listed(), "Web() Web() 0");
  EXPECT_EQ(GetLinkTextAt(Show(2), {40, 40}), "x");
  EXPECT_EQ(ExportAreas(), Area("RECT", "10,10,20,20", "Web?x") + Area("ELLIPSE", "-5,0,9,9", "Web?z"));
  EXPECT_EQ(ReadFileContents("out.PNG"), image_);
  EXPECT_EQ(CALL(Hgx_LoadLinks)(tav_, &id_, "out.hgx"), 1);
  EXPECT_THAT(library_->GetLastErrorText(), HasSubstr("older format"));

  tagTAVOBJECT* stream = nullptr;
  ASSERT_EQ(Tav_OpenObject(tav_, &id_, TAVOBJECT_READ, &stream), TAV_OK);
  uint32_t size = 0, linksSize = 0;
  const char* type = nullptr;
  CALL(Obj_QueryMimeType)(tav_, &id_, stream, "image/gif\0image/png\0", &type);
  EXPECT_STREQ(type, "image/png");
  CALL(Hgx_GetSizeInfo)(1, tav_, &id_, stream, &size, &linksSize);
  EXPECT_EQ(size + linksSize, image_.size() + records.size() + 4);
  std::string data(size + 9, '\0');
  CALL(Hgx_GetImageData)(1, stream, data.data(), data.size(), &size);
  EXPECT_EQ(data.substr(0, size), image_);
  Tav_CloseObject(stream);
}

TEST_F(Hypergraphics, PlacesAreasOfOlderFormatOnAllTypesOfImages) {
  ASSERT_EQ(system("convert map.png -units PixelsPerInch -density 300 map.tif"), 0);
  const std::string drawing = platform::WritePlaceableHeader(platform::MakePlaceableHeader({3000, 1500})) +
                              "\1\0\x09\0\0\3\x0C\0\0\0\0\0\3\0\0\0\0\0\3\0\0\0\0\0"s;
  for (const std::string& image : {image_, ReadFileContents("map.tif"), drawing}) {
    ASSERT_EQ(Import(OlderFile(image, OlderRecord(2, {150, 50, 170, 70}, "Web", "x"))), "");
    tagOBJECT* const object = Show(0);
    int32_t width = 0, height = 0;
    CALL(Obj_GetSize)(object, &width, &height);
    EXPECT_EQ(std::pair(width, height), std::pair(3000, 1500)) << image.substr(0, 4);
    EXPECT_EQ(GetLinkTextAt(Show(), {160, 60}), "x") << image.substr(0, 4);
  }
}

TEST_F(Hypergraphics, ImportsLinksIntoPlainImage) {
  ASSERT_EQ(ImportFile("map.png"), "");
  EXPECT_EQ(ReadProperty("Hg2LinkData"), "none");
  for (const std::string image : {"", "<IMG SRC=\"other.gif\">"}) {
    const std::string area = Area("RECT", "1t,2t,3t,4t", "Web?x" + std::to_string(image.size()));
    std::ofstream("links.hgx") << "brixahg2\n" + image + area;
    EXPECT_EQ(CALL(Hgx_LoadLinks)(tav_, &id_, "links.hgx"), 0);
    EXPECT_EQ(ExportAreas(), area);
  }
  EXPECT_EQ(CALL(Hgx_LoadLinks)(tav_, &id_, "map.png"), 1);
}

TEST_F(Hypergraphics, FindsImageFilesAndOverwritesNone) {
  for (const char* folder : {"sub/taken.PNG", ".keys"}) std::filesystem::create_directories(folder);
  std::ofstream(".keys/map.png") << image_;
  std::ofstream("sub/Pic.Png") << image_;
  std::ofstream("sub/a.hgx") << "BRIXAHG2<IMG SRC=\"pic.png\">";
  mkfifo("pipe", 0600);
  EXPECT_EQ(Import("BRIXAHG2<IMG SRC=\"gone.gif\">"), "The file \"gone.gif\" could not be opened.");
  EXPECT_THAT(Import("BRIXAHG2<IMG SRC=\"pipe\">"), HasMessage(msg::kCannotOpen, "objenu4"));
  EXPECT_THAT(Import("BRIXAHG2<IMG SRC=\".keys/map.png\">"), HasMessage(msg::kCannotOpen, "objenu4"));
  EXPECT_EQ(Import("BRIXAHG2"), "The file \"in.hgx\" could not be read.");
  ASSERT_EQ(ImportFile("sub/a.hgx"), "");

  EXPECT_EQ(Export("sub/b.png", "hgx"), "");
  EXPECT_EQ(ReadFileContents("sub/b.png"), "BRIXAHG2\r\n<IMG SRC=\"b_image.PNG\">\r\n");
  EXPECT_EQ(ReadFileContents("sub/b_image.PNG"), image_);
  std::ofstream("sub/taken_IMAGE.png") << "mine";
  for (int round = 0; round < 2; ++round) EXPECT_EQ(Export("sub/taken.hgx"), "");
  EXPECT_EQ(ReadFileContents("sub/taken.hgx"), "BRIXAHG2\r\n<IMG SRC=\"taken_image2.PNG\">\r\n");
  EXPECT_EQ(ReadFileContents("sub/taken_image2.PNG"), image_);
  EXPECT_EQ(ReadFileContents("sub/taken_IMAGE.png"), "mine");
  EXPECT_EQ(Export("same", "PNG") + Export("other", "GIF"), "");
  EXPECT_EQ(ReadFileContents("same"), image_);
  EXPECT_TRUE(ReadFileContents("other").starts_with("GIF8"));
  EXPECT_FALSE(exists("other.PNG"));

  ASSERT_EQ(Import("%!PS-Adobe-2.0"), "");
  EXPECT_FALSE(Show());
  EXPECT_THAT(library_->GetLastErrorText(), HasMessage(msg::kNoImportFilter, "objenu4"));
}

// Set the environment variable HYPERGRAPHIC_ROUNDS to test more than 20 rounds.
TEST_F(Hypergraphics, HandlesTruncatedAndDamagedData) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  const auto damaged = [&](std::string bytes) {
    if (random() % 3 == 0) bytes.resize(1 + random() % bytes.size());
    for (int count = random() % 6; count > 0; --count)
      bytes[random() % bytes.size()] = "\0\xFF\x7F\5-9\"\\"[random() % 8];
    return bytes;
  };
  const auto use = [&] {
    Listed();
    Export("out.hgx");
    if (tagOBJECT* object = Show(1 + random() % 1000))
      ClickAt(object, {int(random() % 50), int(random() % 50)});
  };
  ImportAreas(EveryKind());
  const std::string records = ReadProperty("Hg2LinkData"), text = ReadFileContents("in.hgx");
  const std::string older =
      OlderRecord(2, {1, 1, 50, 50}, "Jump", "\1abcd") + OlderRecord(3, {}, "Query", "\1ab");
  const char* rounds = getenv("HYPERGRAPHIC_ROUNDS");
  for (int round = rounds ? atoi(rounds) : 20; round > 0; --round) {
    ImportAreas("");
    SetLinkRecords(damaged(records));
    use();
    for (const std::string& file : {damaged(text), damaged(OlderFile(older)), OlderFile(damaged(older))})
      if (Import(file).empty()) use();
  }
}

}  // namespace
}  // namespace handlers::hgx::test
