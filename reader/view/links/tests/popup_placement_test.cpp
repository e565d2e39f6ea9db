#include "reader/view/popups/popup_placement.h"

#include <gtest/gtest.h>

namespace reader {
namespace {

TEST(PopupPlace, IsNextToTheLinkAndWithinTheScreen) {
  constexpr ZRECT kLeftScreen{-1000, 0, 0, 800};
  const struct {
    ZSIZE wanted;
    ZRECT link, place;
  } cases[] = {
      {{200, 100}, {-520, 100, -480, 120}, {-600, 148, -400, 248}},  // below the link, with space for the
                                                                     // popup's title bar
      {{200, 100}, {-520, 390, -480, 410}, {-600, 290, -400, 390}},  // above the link
      {{200, 100}, {-30, 700, -10, 720}, {-204, 600, -4, 700}},
      {{0, 0}, {-1000, 100, -990, 120}, {-996, 148, -876, 208}},
      {{200, 600}, {-520, 300, -480, 320}, {-600, 200, -400, 800}},
      {{4369, 4369}, {-520, 500, -480, 520}, {-996, 28, -4, 800}},
  };
  for (const auto& test : cases)
    EXPECT_EQ(CalcPopupRect(test.wanted, test.link, kLeftScreen), test.place) << &test - cases;
}

}  // namespace
}  // namespace reader
