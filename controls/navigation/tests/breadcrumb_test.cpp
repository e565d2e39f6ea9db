#include "controls/navigation/tests/navigation_test.h"

namespace controls {
namespace {

using ReferenceTest = NavigationTest;

TEST_F(ReferenceTest, ShowsHeadingsAboveRecord) {
  WriteSampleText();
  window_ = Open(kReferenceClass, {300, 40});
  Reference_SetBinderPage(window_, page_ = book_.NewPage(""));
  Reference_SetMargin(window_, 5);
  const auto show = [&](const tagTAVID& record) {
    Reference_SetRecordID(window_, &record);
    EXPECT_EQ(Reference_Idle(window_, 0), 0);
    return GetPaintedTexts(window_);
  };
  EXPECT_THAT(show(book_.records[1]), ElementsAre("5,16 Trees", "15,32 Oaks"));
  // The window isn't tall enough for three headings, so the first one is cut off.
  EXPECT_EQ(show(book_.records[5]).back(), "25,36 Rowan");

  tagTAVID clicked = {};
  Reference_SetEventHandler(
      window_,
      [](void* user, uint32_t code, uintptr_t first, uintptr_t) {
        if (code == REFERENCE_EVENT_DOUBLECLICK)
          *static_cast<tagTAVID*>(user) = *reinterpret_cast<const tagTAVID*>(first);
        return 0;
      },
      &clicked);
  DoubleClick(window_, FindPaintedText("Ashes"));
  EXPECT_EQ(clicked, book_.records[3]);

  Reference_SetBinderPage(window_, page_);
  const tagTAVID record = book_.records[5];
  EXPECT_EQ(show(record).size(), 3u);
  book_.Remove(5);
  EXPECT_THAT(show(record), ElementsAre());

  // Deletes all records except the last one through the page itself, as a document window that shows the same
  // page does.
  EXPECT_THAT(show(book_.records.back()), ElementsAre("5,16 Shrubs"));
  for (size_t i = 0; i + 1 < book_.records.size(); ++i)
    TestBook::ExpectSuccess(Tav_DestroyPageRecord(page_, &book_.records[i]));
  EXPECT_THAT(show(book_.records.back()), ElementsAre());
  for (const auto& [given, zoom] : {std::pair(0, 120), {5, 10}, {1000, 500}}) {
    EXPECT_EQ(Reference_SetZoom(window_, given), zoom);
  }
}

}  // namespace
}  // namespace controls
