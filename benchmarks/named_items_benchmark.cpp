// Measures how long the dialogs for styles, groups and similar items take to open, including painting, in an
// infobase with very many of these items. The goal is 200 ms. Works in the current folder.
#include <QApplication>
#include <QTimer>
#include <chrono>
#include <filesystem>

#include "controls/document.h"
#include "controls/document/testing/sample_infobase.h"
#include "dialogs/objects/object_manager_dialog.h"
#include "platform/desk/desktop.h"
#include "platform/desk/dialog.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.h"
#include "reader/editing/properties/infobase_property_sheet.h"

#include "reader/editing/style_list/style_list.h"
#include "uikit/base/locale_resources.h"

namespace {

using namespace desk;
using namespace reader;
using document::RequireSuccess;
using Clock = std::chrono::steady_clock;

constexpr char kFile[] = "many-names.tav";
constexpr int kMany = 5'000, kVeryMany = 100'000, kRounds = 5, kNewButton = 159;
constexpr uint32_t kAllStyleKinds = 15;

// Adds items with the names that the dialogs suggest for new items, so that the search for an unused name
// takes as long as possible.
void AddItems(document::SampleInfobase& book) {
  for (int number = 1; number <= kVeryMany; ++number) {
    const auto name = [&](const char* kind) { return kind + (" " + std::to_string(number)); };
    book.AddGroup(name("Group").c_str());
    book.AddPicture(name("Picture").c_str(), 100, 100);
    if (number > kMany) continue;
    book.AddCharStyle(name("Style").c_str(), "bold=1");
    book.AddHighlighter(name("Highlighter").c_str(), "bold=1");
    book.AddField(name("Field").c_str(), "bold=1");
    book.AddBookmark(name("Bookmark").c_str());
  }
}

// Returns how many milliseconds it takes until the dialog that `open` opens is painted. Then calls `inside`
// with this dialog, and cancels it.
double TimeToOpen(const std::function<void()>& open, const std::function<void(ZWND)>& inside = {}) {
  const Clock::time_point start = Clock::now();
  std::chrono::duration<double, std::milli> time{};
  QTimer::singleShot(0, [&] {
    QApplication::processEvents();
    QWidget* dialog = QApplication::activeModalWidget();
    dialog->grab();
    time = Clock::now() - start;
    if (inside) inside(Wnd_FromWidget(dialog));
    Wnd_Send(Wnd_FromWidget(dialog), WM_COMMAND, kIdCancel);
  });
  open();
  return time.count();
}

enum New { kWithoutNew, kWithNew };

void Measure(const char* what, New withNew, const std::function<void()>& open) {
  double least = 1e9, leastNew = 1e9;
  const auto openNew = [&](ZWND dialog) {
    if (withNew) leastNew = std::min(leastNew, TimeToOpen([&] { Wnd_Send(dialog, WM_COMMAND, kNewButton); }));
  };
  for (int round = 0; round < kRounds; ++round) least = std::min(least, TimeToOpen(open, openNew));
  std::printf("%-22s %7.1f ms", what, least);
  if (withNew)
    std::printf("   New %7.1f ms\n", leastNew);
  else
    std::puts("");
}

}  // namespace

int main() {
  setenv("QT_QPA_PLATFORM", "offscreen", false);
  Desk_InitializeToolkit();
  uint32_t english = 0x409;
  uikit::g_hinstResource = uikit::Locale_LoadResourceDLL(reinterpret_cast<const void*>(&Tav_Initialize), {},
                                                         "Bqr%s%s", &english, nullptr);
  RequireSuccess(Tav_Initialize(english));
  RequireSuccess(ZrCtrl_Initialize(english));
  StyleList_Initialize();
  std::filesystem::remove(kFile);
  {
    document::SampleInfobase book(kFile);
    AddItems(book);
    book.SetRecords({"text"});
    tagTAV* infobase = book.infobase;
    const ZWND text = Wnd_Create({.className = kDocumentClass, .rect = {0, 0, 600, 400}});
    RequireSuccess(Document_SetBinderPage(text, book.page));
    tagTAVID id{};
    Measure("5,000 styles", kWithNew, [&] { StyleDialog(text, infobase, nullptr, text, 0, kAllStyleKinds); });
    Measure("5,000 highlighters", kWithNew,
            [&] { HighlighterDialog(text, infobase, nullptr, &id, nullptr, 0); });
    Measure("5,000 fields", kWithNew, [&] { FieldDialog(text, infobase, nullptr, &id, {}, 0); });
    Measure("5,000 bookmarks", kWithoutNew, [&] { BookmarkDialog(text, infobase, nullptr, text); });
    Measure("100,000 groups", kWithNew, [&] { GroupDialog(text, infobase, nullptr, text); });
    Measure("100,000 objects", kWithoutNew, [&] { dialogs::ObjectManagerDialog(text, infobase, &id); });
    Measure("properties", kWithoutNew, [&] { InfobasePropertySheet(text, infobase, nullptr, {}); });
    Wnd_Destroy(text);
  }
  std::filesystem::remove(kFile);
}
