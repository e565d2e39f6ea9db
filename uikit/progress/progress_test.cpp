#include "uikit/progress/progress.h"

#include "platform/desk/testing/probe.h"
#include "uikit/base/locale_resources.h"

namespace uikit {
namespace {

class ProgressTest : public desk::test::ProbeTest {
 protected:
  ProgressTest() { g_hinstResource = LoadLocaleDLL(nullptr, 1033, "Bqr%s%s"); }
};

TEST_F(ProgressTest, AllWindowsArePaintedBeforeTheWorkFirstReports) {
  const ZWND window = desk::test::Open("Probe");
  Watch({desk::WM_PAINT});
  desk::Wnd_Invalidate(window);
  desk::test::AllowDialog(kProgressDialog);
  const Progress progress = StartProgressDialog(window, nullptr, "Reading");
  EXPECT_EQ(Seen().size(), 1u);
}

}  // namespace
}  // namespace uikit
