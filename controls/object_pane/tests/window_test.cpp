/*
 * Checks where the object pane places, zooms, scrolls and prints an object, and what it reports to
 * its host. The tests store an object in the fixture's infobase, show it, drive the pane with
 * calls, keys and the mouse, and compare the recorded drawing with exact positions. Steps build on
 * the zoom, fit and scroll state that earlier steps left, so their order matters. The expected
 * numbers follow from the pane of 400 by 300 pixels and 96 pixels per inch.
 */
#include "common/test_message_matching.h"
#include "controls/object_pane/strings.enu.h"
#include "controls/object_pane/tests/pane_test.h"

namespace controls {
namespace {

using common::HasMessage;

class ObjectWindowTest : public PaneTest {
 protected:
  // Shows a picture of this size, in hundredths of a millimeter.
  void ShowPicture(int32_t width, int32_t height) {
    // The size written here decides how large the object appears, not the dimensions of the
    // bitmap. 2540 is one inch, or 96 pixels at a zoom of 100.
    const std::string picture =
        PackInt32({0x501, 5}) + Text("DIB") + PackInt32({width, height}) + PrependSize(RedBitmap());
    // A failed ASSERT leaves only this function, so the calling test would go on.
    ASSERT_EQ(ShowObject(Store(BeginEmbeddedObject("PBrush", "") + picture)), 0) << ZrCtrl_GetErrorA();
  }

  std::string GetPicturePosition() const {
    const DrawingRecorder recording;
    Wnd_PaintInto(window_, recording.GetSurface());
    return recording.GetLinesOfKind("picture").empty() ? "" : recording.GetLinesOfKind("picture")[0];
  }

  // Prints the object on 8 x 10 inch paper with 1-inch margins. Returns the position of the picture, or the
  // error text.
  std::string Print(PRINTPROGRESSPROC progress = nullptr) {
    // Margins are in twips, 1440 to the inch. At 300 dots per inch, the object can use 300 to 2100
    // across and 300 to 2700 down.
    const tagPAGEMARGINS margins = {1440, 1440, 1440, 1440};
    Object_SetPageMargins(window_, &margins);
    const DrawingRecorder paper({2400, 3000}, 300);
    if (Object_Print(window_, paper.GetSurface(), 1, progress, nullptr) != 0) return ZrCtrl_GetErrorA();
    texts_ = paper.GetTexts();
    return paper.GetLinesOfKind("picture").at(0);
  }

  std::vector<std::string> texts_;
};

TEST_F(ObjectWindowTest, CentersZoomsAndFits) {
  ShowPicture(5080, 2540);
  // 192 by 96 pixels are centered: (400 - 192) / 2 = 104 and (300 - 96) / 2 = 102.
  EXPECT_EQ(GetPicturePosition(), "104,102,296,198");
  EXPECT_EQ(events_[OBJECT_EVENT_HRANGE], 191u);
  EXPECT_EQ(events_[OBJECT_EVENT_VPAGE], 300u);
  // Each minus takes 10 off the zoom, so five lead from 100 to 50.
  TypeCharacters("-----");
  EXPECT_EQ(GetPicturePosition(), "152,126,248,174");
  Object_SetFitWindow(window_, true);
  EXPECT_EQ(GetPicturePosition(), "0,50,400,250");
  ShowPicture(2540, 5080);
  EXPECT_EQ(GetPicturePosition(), "125,0,275,300");
  ZSIZE natural;
  Object_GetObjectSize(window_, &natural.width, &natural.height);
  EXPECT_EQ(natural, (ZSIZE{96, 192}));
  // The width would shrink to nothing here, but one pixel must remain.
  ShowPicture(1, INT32_MAX);
  EXPECT_EQ(GetPicturePosition(), "199,0,200,300");

  // A step of 10 that would lead to 0 or 100005 leaves the zoom as it is.
  for (const auto& [zoom, key, after] :
       {std::tuple{15, "-", 5}, {10, "-", 10}, {99995, "+", 99995}, {90, "+", 100}}) {
    Object_SetZoom(window_, zoom);
    TypeCharacters(key);
    EXPECT_EQ(Object_GetZoom(window_), after);
  }
  Object_SetObjectID(window_, nullptr);
  EXPECT_EQ(GetPicturePosition(), "");
  EXPECT_EQ(events_[OBJECT_EVENT_VRANGE], 0u);
}

TEST_F(ObjectWindowTest, ScrollsWithinTheObject) {
  ShowPicture(25400, 25400);
  const auto position = [&] {
    return std::pair(events_[OBJECT_EVENT_HPOSITION], events_[OBJECT_EVENT_VPOSITION]);
  };
  // The object has sides of 960 pixels, so scrolling ends at 960 - 400 = 560 and 960 - 300 = 660.
  // A line is 24 pixels, and a page is the pane less one line: 24 + 276 = 300 down and 24 + 376 =
  // 400 across. Each row continues from the one above.
  const struct {
    uint32_t key, modifiers;
    uintptr_t x, y;
  } kKeys[] = {{VK_UP, 0, 0, 0},
               {VK_DOWN, 0, 0, 24},
               {VK_NEXT, 0, 0, 300},
               {VK_RIGHT, 0, 24, 300},
               {VK_RIGHT, kCtrlModifier, 400, 300},
               {VK_END, 0, 560, 300},
               {VK_RIGHT, 0, 560, 300},
               {VK_END, kCtrlModifier, 560, 660}};
  for (const auto& [key, modifiers, x, y] : kKeys) {
    PressAndReleaseKey(key, modifiers);
    EXPECT_EQ(position(), std::pair(x, y)) << key;
  }
  Object_SetZoom(window_, 50);
  // The sides are now 480 pixels, so the scroll position can be at most 80 and 180.
  EXPECT_EQ(GetPicturePosition(), "-80,-180,400,300");
  Object_VScroll(window_, SB_THUMBTRACK, 100);
  Object_HScroll(window_, SB_PAGEUP, 0);
  EXPECT_EQ(GetPicturePosition(), "0,-100,480,380");
  TurnWheel(window_, {5, 5}, 10 * kWheelNotch);
  EXPECT_EQ(GetPicturePosition(), "0,0,480,480");
}

TEST_F(ObjectWindowTest, NotifiesHostAndHandler) {
  ASSERT_EQ(ShowObject({}), 0);
  // Each painted text begins with its position, such as "5,16 Trees".
  const std::string lastLine = GetPaintedTexts(window_).back();
  // The message may be wrapped, so the last painted line is compared only with its end.
  EXPECT_THAT(common::ReadEnglishText("zrcenu4", msg::kEmptyObjectPane),
              testing::EndsWith(lastLine.substr(lastLine.find(' ') + 1)));
  sample_->AddPicture("sun", 0, 1440);
  ASSERT_EQ(ShowObject(sample_->names.at("sun")), 0);
  Object_SetZoom(window_, 300);  // has no effect, because the handler of this object rejects other sizes
  EXPECT_THAT(GetPaintedLines(window_),
              testing::IsSupersetOf({"fill 188,102,212,198 #ffffff", "fill 188,102,212,198 #88ccff"}));
  sample_->AddPicture("damaged", 0, 0);
  ASSERT_EQ(ShowObject(sample_->names.at("damaged")), 0);
  // ShowObject succeeds even for this object, and the error appears in the pane. A "%s" in the
  // text would come out changed if the text were used as a format string.
  EXPECT_THAT(GetPaintedTexts(window_), ElementsAre(EndsWith("100%s refused")));
  ASSERT_EQ(ShowObject(sample_->names.at("sun")), 0);
  EXPECT_EQ(Object_ExecuteVerb(window_, 0), 0);
  EXPECT_EQ(Object_ExecuteVerb(window_, 1), 7);
  EXPECT_STREQ(ZrCtrl_GetErrorA(), "100%s refused");
  DoubleClick(window_, {5, 5}, kShiftModifier);
  EXPECT_EQ(events_[OBJECT_EVENT_CLICK], MK_SHIFT);
  EXPECT_EQ(events_[OBJECT_EVENT_ACTIVATE], MK_SHIFT | MK_LBUTTON);

  ZRECT link;
  // This handler replaces the one of the fixture, so events_ no longer changes.
  const auto recordLink = [](void* linkRect, uint32_t code, uintptr_t first, uintptr_t) {
    if (code == OBJECT_EVENT_CLICK && first)
      *static_cast<ZRECT*>(linkRect) = reinterpret_cast<const tagOBJLINK*>(first)->rect;
    return 0;
  };
  Object_SetEventHandler(window_, recordLink, &link);
  Click(window_, {190, 104});
  EXPECT_EQ(link, ZRECT::FromPositionAndSize({188, 102}, {10, 10}));

  // The pane is destroyed while it is still handling the key, so it must cope with losing its
  // window during its own event.
  const auto destroy = [](void* window, uint32_t code, uintptr_t, uintptr_t) {
    if (code == OBJECT_EVENT_ACTIVATE) Wnd_Destroy(static_cast<ZWND>(window));
    return 0;
  };
  Object_SetEventHandler(window_, destroy, window_);
  PressAndReleaseKey(VK_RETURN);
  EXPECT_EQ(Object_Validate(window_), 0);
}

TEST_F(ObjectWindowTest, PrintsAtNaturalSizeAndKeepsZoom) {
  EXPECT_THAT(Print(), HasMessage(msg::kNoObjectToPrint, "zrcenu4"));
  ShowObject(Store("rubbish"));
  EXPECT_THAT(Print(), HasSubstr("damaged"));

  ShowPicture(5080, 2540);
  Object_SetZoom(window_, 50);
  // The zoom of 50 doesn't affect paper: 2 by 1 inches are 600 by 300 dots, centered at (2400 -
  // 600) / 2 = 900.
  EXPECT_EQ(Print(), "900,1350,1500,1650");
  EXPECT_EQ(Print([](void*, uint32_t, uintptr_t) { return 0; }), "900,1350,1500,1650");
  EXPECT_EQ(GetPicturePosition(), "152,126,248,174");
  Object_SetFitWindow(window_, true);
  EXPECT_EQ(Print(), "300,1050,2100,1950");
  Object_SetFitWindow(window_, false);
  ShowPicture(25400, 50800);
  // 10 by 20 inches don't fit, so the height shrinks to 2400 dots and the width to 1200.
  EXPECT_EQ(Print(), "600,300,1800,2700");

  Store(document::MakeStoredText("Head", sample_->names), {}, "Header", "Page Layout");
  // The header takes 50 dots, and the remaining height of 2350 gives a width of 1175.
  EXPECT_EQ(Print(), "612,350,1787,2700");
  EXPECT_THAT(texts_, ElementsAre(EndsWith(" Head")));
  EXPECT_THAT(Wnd_FindByClass(nullptr, "Brixa Document"), IsEmpty());
}

}  // namespace
}  // namespace controls
