#include "controls/document/window/spoken_text.h"

#include "controls/document/testing/markup.h"
#include "platform/desk/testing/driver.h"

namespace document {
namespace {

class Spoken : public desk::test::DeskTest, public Supplier {
  ZSIZE NaturalSize(const ObjectPtr&) override { return {}; }
  bool HasBeenRemoved(const ObjectPtr&) override { return false; }
  std::string GeneratedText(uint8_t) override { return {}; }
};

TEST_F(Spoken, IsTheTextInViewWithTheSelectionInIt) {
  View view(*this);
  view.Resize({200, 32}, 0);
  view.Show(RecordOf("{char size=240}one{p}t{char hidden=1}x{char size=240}wo{p}5{_}mg{p}four"));
  view.GetViewport().ScrollBy(0, 16);
  view.Select({0, 1}, {0, 11});
  const desk::AccessInfo info = SpokenText(view, true);
  EXPECT_EQ(info.text, "two\n5 mg\n");
  EXPECT_EQ(std::pair(info.anchor, info.caret), std::pair(0, 6));
}

}  // namespace
}  // namespace document
