// Tests which events the view reports to extensions, and how extensions can add to the view.
#include "reader/shell/testing/test_extension.h"
#include "reader/view/tests/view_fixture.h"
#include "reader/view/window/view_window.h"

namespace reader::test {
namespace {

// The extension is installed in the constructor, before a test starts the reader, so it takes part
// from the beginning. It records the codes of the events it receives.
class ExtendedView : public ViewTest {
 protected:
  ExtendedView() { InstallTestExtension(); }

  // Returns the codes heard since the last call and forgets them. Tests also call it just to
  // discard earlier events.
  static std::vector<int32_t> Heard() { return std::exchange(testExtension.codes, {}); }
};

TEST_F(ExtendedView, ExtensionAddsATabAndCanPreventLeavingIt) {
  constexpr int32_t kOwnTab = 7, kOwnId = 70, kOwnPane = 100;
  StartOnBook();
  ZRTAVVIEWMGR& defaults = GetViewDefaults();
  // A copy of the reading view supplies valid settings; only what makes it the extension's own is
  // changed below. It is appended to seven views and so gets index 7.
  defaults.views.push_back(defaults.views[kReadingView]);
  tagINFOBASEVIEW& tab = defaults.views.back();
  tab.moduleName = kTestExtension;
  tab.viewName = "Map";
  tab.viewId = kOwnId;
  tab.panes[0] = kOwnPane;
  ZWND pane = nullptr;
  testExtension.handlers[KX_PANE_CONTROL] = [&](uintptr_t parent, uintptr_t which) {
    EXPECT_EQ(which, CombineWords(kOwnId, 0));
    Wnd_RegisterClass({.name = "Map", .procedure = Wnd_CallDefault});
    pane = Wnd_Create({.className = "Map", .parent = reinterpret_cast<ZWND>(parent)});
    return reinterpret_cast<intptr_t>(pane);
  };
  Restart();
  ASSERT_TRUE(pane);
  EXPECT_FALSE(Wnd_IsVisible(pane));
  Heard();
  RunCommand("Previous View");
  EXPECT_THAT(Heard(), ElementsAre(KX_PRE_TAB, KX_PRE_CONTROL, KX_POST_CONTROL, KX_POST_TAB));
  EXPECT_TRUE(Wnd_IsVisible(pane) && Wnd_GetClientRect(pane).Width() > 50);
  EXPECT_TRUE(TavView_ActivateCtl(View(), pane));
  RunIdleProcessing();
  EXPECT_FALSE(IsEnabled("Copy"));

  // With this answer the extension forbids the change, so its own tab must stay the active one.
  testExtension.handlers[KX_PRE_TAB] = [](uintptr_t, uintptr_t) { return KX_VETO; };
  RunCommand("Next View");
  EXPECT_EQ(TavView_GetActiveView(View()), kOwnTab);

  // At the next start, the extension is missing, so its tab must disappear.
  shell::Brevio_CleanupInstance();
  // Points the registration at a module that can't be loaded. The saved view then belongs to
  // nobody, and the reader must fall back to the first tab.
  uikit::Key(uikit::KeyRoot::kUser, shell::kReaderKey).GetSubkey("Extensions\\2").Write("", "absent.dll");
  Start("book.tav");
  EXPECT_EQ(GetViewDefaults().views.size(), kOwnTab);
  EXPECT_EQ(TavView_GetActiveView(View()), 0);
}

TEST_F(ExtendedView, ReportsLinksQueriesAndFocusToExtensions) {
  StartOnBook();
  const ZWND first = View();
  // The extension can forbid a query or rewrite it in place. "+red" becomes "+red +beets", which
  // finds record 5, while "plums" is vetoed and leaves position and query as they were.
  testExtension.handlers[KX_PRE_QUERY] = [](uintptr_t, uintptr_t record) {
    char* const text = reinterpret_cast<tagKXQUERY*>(record)->text;
    return std::string(text) == "plums" ? KX_VETO : (strcat(text, " +beets"), KX_CHANGED);
  };
  Heard();
  EXPECT_TRUE(FollowLink({{.type = LinkType::kQuery, .query = EncodeQuery("red")}}));
  EXPECT_THAT(Heard(), testing::IsSupersetOf({KX_PRE_LINK, KX_LINK, KX_POST_LINK}));
  RunTypedQuery("+red");
  EXPECT_THAT(Heard(), testing::IsSupersetOf({KX_PRE_QUERY, KX_POST_QUERY}));
  EXPECT_EQ(DescribePosition(), "book 5 +red +beets");
  RunTypedQuery("plums");
  EXPECT_EQ(DescribePosition(), "book 5 +red +beets");

  std::pair<uintptr_t, uintptr_t> moved;
  // The comma operator stores both windows and then returns 0.
  testExtension.handlers[KX_FOCUS] = [&](uintptr_t from, uintptr_t to) { return moved = {from, to}, 0; };
  RunCommand("New Window");
  EXPECT_EQ(moved, std::pair(reinterpret_cast<uintptr_t>(first), reinterpret_cast<uintptr_t>(View())));
}

TEST_F(ExtendedView, ReportsEachClosedInfobaseOnce) {
  StartOnBook();
  std::vector<uintptr_t> closed;
  testExtension.handlers[KX_EVENT] = [&](uintptr_t view, uintptr_t event) {
    if (event == KX_EVENT_CLOSE) closed.push_back(view);
    return 0;
  };
  const auto close = [](ZWND view, bool keepsWindow) {
    testExtension.reader(KXM_CLOSE, view, static_cast<intptr_t>(keepsWindow));
  };
  const ZWND first = View(), second = TavView_Clone(first);
  close(second, false);
  EXPECT_THAT(closed, ElementsAre(reinterpret_cast<uintptr_t>(second)));
  // The first call closes the infobase but keeps the window. Closing the window afterwards must
  // not report the same infobase again, so the list ends with a single entry for it.
  close(first, true);
  close(first, false);
  EXPECT_THAT(closed, ElementsAre(testing::_, reinterpret_cast<uintptr_t>(first)));
}

}  // namespace
}  // namespace reader::test
