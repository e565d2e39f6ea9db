/*
 * Checks how the library counts starts and stops, how objects find their handler, when a wallpaper
 * is kept or replaced, and which code each resize handle returns. The object tests share a fixture
 * that registers handlers, starts the library and creates an infobase, so a test only has to add
 * objects and load them by ID or name. Handler functions are plain function pointers, so the tests
 * pass them the object size through a static member.
 */
#include <gmock/gmock.h>

#include "common/byte_reader_and_writer.h"
#include "controls/base/embedded_object_handlers.h"
#include "controls/base/library_startup.h"
#include "controls/base/wallpaper.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/errors/strings.enu.h"
#include "controls/handles/resize_handles.h"
#include "platform/desk/testing/ui_driver.h"
#include "uikit/base/loaded_object_handler.h"

namespace controls {
namespace {

using LibraryTest = desk::test::DeskTest;

void StartWindow() {
  RegisterControl({"Some Class", desk::Wnd_CallDefault});
}

TEST_F(LibraryTest, CountsStartsAndCleansUpAfterFailure) {
  StopLibrary();
  // The first part succeeds before the second one fails, so the failed start has a window class to
  // clean up.
  const StartPart failing[] = {StartWindow, [] { Fail(ZRCTRL_REFUSED, msg::kTextIsReadOnly); }};
  EXPECT_EQ(StartLibrary(1031, failing), ZRCTRL_REFUSED);
  EXPECT_EQ(Ctl_ErrorText(), "Dieser Text ist schreibgesch\xFCtzt.");
  EXPECT_FALSE(desk::Wnd_IsClassRegistered("Some Class"));
  tagTAVSESSION* session = nullptr;
  EXPECT_NE(Tav_CreateSession(&session), TAV_OK);

  // This start runs only the first part. The next one just raises the count to 2. If it ran its
  // parts, it would fail again. The first stop therefore leaves the class registered, and the
  // second one removes it.
  ASSERT_EQ(StartLibrary(0, {failing, 1}), 0);
  ASSERT_EQ(StartLibrary(1031, failing), 0);
  EXPECT_EQ(GetRequestedLocale(), 0u);
  StopLibrary();
  EXPECT_TRUE(desk::Wnd_IsClassRegistered("Some Class"));
  StopLibrary();
  EXPECT_FALSE(desk::Wnd_IsClassRegistered("Some Class"));
}

// The handler of the class "Square" can only load objects. The handler that is part of the library paints
// objects of the size `twips`.
class ObjectsTest : public desk::test::DeskTest {
 protected:
  // The handlers must be registered before the start, which is when the list is loaded. The start
  // must succeed although one of them can't be loaded.
  ObjectsTest() {
    uikit::ObjectHandlersKey().GetSubkey("Square").Write("", "squarehandler");
    uikit::ObjectHandlersKey().GetSubkey("Missing").Write("", "nosuchhandler");
    EXPECT_EQ(StartLibrary(1033, {}), 0);
    Tav_CreateSession(&session_);
    EXPECT_EQ(Tav_CreateInfobaseA(session_, "objects.tav", nullptr, &infobase_), 0);
  }
  ~ObjectsTest() override { StopLibrary(); }

  tagTAVID Add(const char* name, std::string_view handler) {
    tagTAVID id = {};
    tagTAVOBJECT* object = nullptr;
    EXPECT_EQ(
        Tav_CreateObjectA(infobase_, kHandlerObjectsClass, name, TAVOBJECT_REPLACE, nullptr, &id, &object),
        0);
    Tav_CloseObject(object);
    // Without this property, the object names no class and gets the default handler.
    if (!handler.empty())
      Tav_WritePropertyA(infobase_, &id, 1, kHandlerProperty, handler.data(), handler.size());
    return id;
  }

  static void RegisterOwnHandler() {
    HandlerSlots own;
    // These lambdas can't capture anything, because the slots are function pointers. Slots that
    // aren't set here keep their default functions.
    own.Load = [](tagCLIENT*, tagTAV*, const tagTAVID*, ZDC, tagOBJECT**) { return 0; };
    own.GetSize = [](tagOBJECT*, int32_t* width, int32_t* height) {
      return *width = twips.width, *height = twips.height, 0;
    };
    own.Paint = [](tagOBJECT*, ZDC, int32_t, int32_t, const ZRECT*, ZDC) { return 0; };
    ObjMgr_RegisterOle(own);
  }

  static inline ZSIZE twips;
  tagTAVSESSION* session_ = nullptr;
  tagTAV* infobase_ = nullptr;
};

TEST_F(ObjectsTest, ObjectsUseTheirHandlerOrDefaultHandler) {
  tagCLIENT client;
  std::unique_ptr<CHandlerObject> object;
  const auto width = [&](const tagTAVID& id) {
    ZSIZE size = {-1, -1};
    if (ObjMgr_LoadObject(&client, infobase_, id, nullptr, &object) == 0)
      object->GetSize(&size.width, &size.height);
    return size.width;
  };
  // The class name contains a format specifier and is very long. The error text must show it
  // unchanged.
  const tagTAVID unknown = Add("unknown", "100%s" + std::string(300, 'x'));
  EXPECT_EQ(width(Add("square", "SQUARE")), 1440);
  EXPECT_EQ(width(unknown), -1);
  EXPECT_THAT(Ctl_ErrorText(), testing::HasSubstr("\"100%sxxx"));
  EXPECT_EQ(ObjMgr_LoadHandler("square"), ZRCTRL_EXISTS);
  EXPECT_EQ(ObjMgr_CreateFromClipboard(&client, infobase_, nullptr, 0, true, nullptr, &object),
            ZRCTRL_FAILED);

  // The object that couldn't be loaded above now falls back to this handler.
  RegisterOwnHandler();
  twips = {30, 30};
  EXPECT_EQ(width(unknown), 30);
  EXPECT_EQ(width(Add("oldest", "")), 30);
}

TEST_F(ObjectsTest, KeepsWallpaperIfNewOneFails) {
  RegisterOwnHandler();
  const tagTAVID id = Add("paper", "");
  uint8_t property[20];
  // The order of the ID's members must match the order in which Wallpaper_LoadFromProperty reads
  // them.
  const uint32_t words[] = {id.serial, id.second, id.replicaLow, id.replicaHigh, WALLPAPER_FIXED};
  for (size_t i = 0; i < 5; ++i) common::StoreLittleEndian(property + 4 * i, words[i]);
  Tav_WritePropertyA(infobase_, nullptr, 0, kContentsWallpaper, property, sizeof property);

  Wallpaper wallpaper;
  // At 96 pixels per inch, this is 150 * 96 / 1440 = 10 by 20 pixels, the tile size that is
  // expected below.
  twips = {150, 300};
  EXPECT_FALSE(Wallpaper_LoadFromProperty(infobase_, kHitListWallpaper, &wallpaper));
  ASSERT_TRUE(Wallpaper_LoadFromProperty(infobase_, kContentsWallpaper, &wallpaper));
  // At 96 pixels per inch, 7 twips round to 0 pixels, and -300 twips become -20. 100,000 twips
  // become 6667 pixels, and a square of this size has about 44 million pixels. The last size would
  // overflow a 32-bit product.
  for (const ZSIZE unusable : {ZSIZE{7, 300}, {-300, 300}, {100'000, 100'000}, {INT32_MAX, INT32_MAX}}) {
    twips = unusable;
    EXPECT_FALSE(Wallpaper_RenderObject(infobase_, id, &wallpaper));
  }
  // This object can be loaded and measured, but not painted, so the last step of rendering fails.
  Add("unpainted", "Square");
  EXPECT_EQ(Wallpaper_SetObjectName(infobase_, "unpainted", &wallpaper), 1);
  EXPECT_EQ(wallpaper.tile, (ZSIZE{10, 20}));
  EXPECT_TRUE(wallpaper.IsFixed());
  char name[TAV_NAME_SIZE];
  ASSERT_EQ(Wallpaper_GetObjectName(infobase_, wallpaper, name), 0);
  EXPECT_STREQ(name, "paper");

  const desk::Picture picture = wallpaper.picture;
  EXPECT_EQ(Wallpaper_SetBitmap(&picture, {10, 20}, &wallpaper), nullptr);
  EXPECT_EQ(Wallpaper_GetObjectName(infobase_, wallpaper, name), 1);
  EXPECT_EQ(Wallpaper_SetBitmap(nullptr, {}, &wallpaper), &picture);
  EXPECT_FALSE(wallpaper);
}

TEST(SizeHandles, ReturnsCodeForEachPosition) {
  const int32_t places[] = {9, 10, 30, 60, 90, 110, 111};
  // Rows are y and columns are x. The codes of the edges are 1 for top, 2 for bottom, 4 for left
  // and 8 for right, and a corner has the sum of two, such as 5 for top left. 16 is the border
  // between handles, 32 the inside, and 0 the outside.
  const uint32_t expected[7][7] = {{0, 0, 0, 0, 0, 0, 0},      {0, 5, 16, 1, 16, 9, 0},
                                   {0, 16, 32, 32, 32, 16, 0}, {0, 4, 32, 32, 32, 8, 0},
                                   {0, 16, 32, 32, 32, 16, 0}, {0, 6, 16, 2, 16, 10, 0},
                                   {0, 0, 0, 0, 0, 0, 0}};
  for (int y = 0; y < 7; ++y) {
    for (int x = 0; x < 7; ++x) {
      EXPECT_EQ(SizeHandles_HitTest({10, 10, 110, 110}, 6, {places[x], places[y]}), expected[y][x]) << x << y;
    }
  }
}

}  // namespace
}  // namespace controls
