/*
 * Tests the URL import from the menu command to the finished document. The fixture starts the
 * reader with an infobase of two records, and a local test server supplies the pages. Import sends
 * the command and fills in the URL dialog; the tests then check painted text, records,
 * destinations, messages or the URL history. Expected dialogs and message boxes must be announced
 * before the command is sent, because they open while it is still running.
 */
#include <gmock/gmock.h>

#include <QTimer>

#include "controls/document/testing/sample_infobase.h"
#include "filters/filter_framework_interface.h"
#include "filters/html/web/testing/test_server.h"
#include "filters/kit/recently_imported_urls.h"
#include "platform/desk/dialog.h"
#include "platform/desk/testing/ui_driver.h"
#include "reader/shell/app/frame_window_procedure.h"
#include "reader/shell/app/reader_startup.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/infobase_view.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;
using namespace desk::test;
using namespace shell;
using testing::ElementsAre;
using testing::HasSubstr;

constexpr uint32_t kImportUrl = 5008;
constexpr int kStatusDialog = 102, kUrlDialog = 103, kHistoryDialog = 104, kUrl = 1062, kActivity = 1004;

class UrlFetch : public DeskTest {
 protected:
  UrlFetch() {
    Tav_Initialize(0x409);
    document::SampleInfobase("book.tav").SetRecords({"first", "last"});
    const std::vector<std::string> arguments{"-l1033", "book.tav"};
    // The steps depend on each other and stop at the first failure. A constructor can't use the
    // ASSERT macros, so it throws instead.
    if (!Brevio_LoadResources(arguments) || !Brevio_InitializeApplication() ||
        !Brevio_InitializeInstance(arguments))
      throw std::runtime_error(uikit::Brevio_GetError());
    Frame_CancelScheduledWelcomeDialog();
    ProcessPendingEvents();
    view_ = TavView_GetActive();
    // Allowed, not expected, because the status dialog doesn't appear if the user cancels the URL
    // dialog.
    AllowDialog(kStatusDialog);
  }
  ~UrlFetch() override {
    Brevio_CleanupInstance();
    Tav_Terminate();
  }

  // An empty URL stands for a user who cancels the dialog.
  void Import(const std::string& url) {
    ExpectDialog(kUrlDialog, [&](ZWND dialog) {
      TypeInto(dialog, kUrl, url);
      ClickControl(dialog, url.empty() ? kIdCancel : kIdOk);
    });
    Wnd_Send(Frame_GetWindow(), WM_COMMAND, kImportUrl);
    ProcessPendingEvents();
  }
  uint32_t Records() const { return Document_GetRecordCount(view_->document); }

  html::TestServer server_;
  tagTAVVIEW* view_ = nullptr;
  const uikit::Key filter_ = tagTOOLSESSION().tools.GetSubkey("FromFlt\\HTMLRemote");
};

TEST_F(UrlFetch, ImportsPagesInOrderAndReportsMissingPictures) {
  server_.Serve("/%C3%BC", "<h4>head</h4>text<img src=gone.gif>");
  server_.Serve("/next", "<p>next");
  ExpectMessageBox();
  // The typed address contains the raw UTF-8 bytes of "ü", while the server knows the page by the
  // percent-encoded form, so the import has to encode it.
  Import('"' + server_.GetAddress("/\xC3\xBC") + '"');
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasSubstr("gone.gif")));
  Import(server_.GetAddress("/next"));
  std::string painted;
  // The texts are joined so that one pattern can check their order across separately painted
  // pieces.
  for (const std::string& text : GetPaintedTexts(view_->document)) painted += text;
  EXPECT_THAT(painted, testing::ContainsRegex("head.*text.*next.*first.*last"));
}

TEST_F(UrlFetch, OnlyCopiesOfExistingPagesHaveNewDestinations) {
  const auto countDestinationsAfterImport = [&](const std::string& path) {
    Import(server_.GetAddress(path));
    tagTAVITERATOR* names = nullptr;
    char name[TAV_PATH_SIZE];
    int count = 0;
    EXPECT_EQ(Tav_CreateDestinationIteratorA(view_->infobase.get(), "*", &names), 0);
    for (int32_t result = Tav_FirstA(names, 0, name); result == 0; result = Tav_NextA(names, 0, name))
      ++count;
    Tav_DestroyIterator(names);
    return count;
  };
  filter_.GetSubkey("Options").Write("LevelsDeep", "1");
  filter_.GetSubkey("Options").Write("RequestInterval", "0");
  server_.Serve("/page", "text"), server_.Serve("/start", "<a href=page>link</a>");
  EXPECT_EQ(countDestinationsAfterImport("/page"), 1);
  // With one level of links, this import brings the start page and a second copy of /page: 1 + 2 =
  // 3 destinations.
  EXPECT_EQ(countDestinationsAfterImport("/start"), 3);
  tagTAVPAGE* const page = Document_GetBinderPage(view_->document);
  // The refresh runs after each deletion and before the count is read again.
  for (tagTAVID id; Records() > 2; Document_Refresh(view_->document)) {
    ASSERT_EQ(Tav_GetRecordID(page, 0, &id), 0);
    ASSERT_EQ(Tav_DestroyPageRecord(page, &id), 0);
  }
  // The records of the pages are gone now, so the same import must end at 3 again, not at 5.
  EXPECT_EQ(countDestinationsAfterImport("/start"), 3);
}

TEST_F(UrlFetch, AddsNoRecordIfNothingIsImported) {
  Import("");
  ExpectMessageBox();
  Import(server_.GetAddress("/missing"));
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasSubstr("404 Not Found")));

  server_.ServeStalled("/slow");
  QTimer user;
  // Import doesn't return before the status dialog has closed, so a timer plays the user. It
  // ignores its ticks until the dialog reports received data, which proves that the transfer has
  // begun.
  QObject::connect(&user, &QTimer::timeout, [&] {
    const ZWND dialog = Wnd_GetTopLevel(Wnd_GetFocus());
    if (Wnd_GetId(dialog) != kStatusDialog || !Dlg_Text(dialog, kActivity).starts_with("Received")) return;
    user.stop();
    // The session must not end while an import is running.
    EXPECT_FALSE(Wnd_Send(Frame_GetWindow(), WM_QUERYENDSESSION));
    ClickControl(dialog, kIdCancel);
  });
  user.start(20);
  Import(server_.GetAddress("/slow"));
  // The timer stops only in the branch that cancels, so this proves that the branch was reached.
  EXPECT_FALSE(user.isActive());
  EXPECT_EQ(Records(), 2u);
  tagTAVID level;
  // A result other than 0 means that the level doesn't exist: a cancelled import leaves no level
  // definitions behind either.
  EXPECT_NE(Tav_GetLevelIDA(view_->infobase.get(), "H1", &level), 0);
}

TEST_F(UrlFetch, FilterCanAskForTheUrl) {
  constexpr int kAddress = 10115;
  server_.Serve("/asked", "text");
  filter_.GetSubkey("Options").Write("Source", "2");
  ExpectDialog(kHistoryDialog, [&](ZWND dialog) {
    // With this option the filter shows its own dialog, which starts with the URL from the first
    // one. The page comes from the address typed here, and the history lists it first.
    EXPECT_EQ(List_Text(dialog, kAddress, 0), "http://unused/");
    TypeInto(dialog, kAddress, server_.GetAddress("/asked"));
    ClickControl(dialog, kIdOk);
  });
  Import("http://unused/");
  EXPECT_GT(Records(), 2u);
  EXPECT_THAT(flt::ReadUrlHistory(filter_), ElementsAre(server_.GetAddress("/asked"), "http://unused/"));
}

}  // namespace
}  // namespace reader
