// Usage: monkey --gtest_shuffle --gtest_repeat=N
//
// Tests the complete reader with random keys, clicks and commands, preferably in the build with sanitizers.
// The reader must not crash or hang, and the saved infobase must be undamaged. If the environment variable
// MONKEY_BOOK names an infobase, a copy of it is used. If MONKEY_TRACE is set, each step is printed.
#include <poll.h>
#include <unistd.h>

#include <QApplication>
#include <QDialog>
#include <QPointer>
#include <QTimer>
#include <random>
#include <thread>

#include "platform/desk/loop.h"
#include "platform/desk/property_sheet.h"
#include "platform/desk/qt_interop.h"
#include "platform/interprocess_commands.h"
#include "reader/view/tests/view_fixture.h"
#include "time_limit.h"
#include "uikit/base/help_topic_display.h"

namespace reader::test {
namespace {

constexpr int kStepsInARound = 1000, kStepsInADialog = 40;
constexpr int kSecondsForAStep = 30;

class Monkey : public ViewTest {
 protected:
  size_t Below(size_t limit) { return random_() % std::max<size_t>(limit, 1); }
  template <class List>
  auto AnyOf(const List& list) {
    return std::begin(list)[Below(std::size(list))];
  }

  static void MakeVariedBook() {
    Book book("book.tav");
    book.AddField("Note", "");
    book.AddField("Author", "italic=1");
    book.AddLevel("Part", "bold=1 size=320");
    book.AddParaStyle("Quoted", "italic=1", "left=720");
    book.AddCharStyle("Strong", "bold=1");
    book.AddHighlighter("Pen", "underline=1");
    book.AddBookmark("Here");
    book.AddGroup("Some");
    book.AddPicture("Map", 1500, 900);
    for (const char* markup :
         {"{level Part}{heading}Fruit{/heading}", "{group Some}{parastyle Quoted}red aples{p}green{t}pears",
          "{table cols=1440,2000}one{c}two{r}three{c}{picture Map 1500 900}{/table}after",
          "{bookmark Here}{field Author}Miller{/field Author} {highlighter Pen}grows{/highlighter Pen} "
          "leeks"})
      book.InsertRecordAfter(2, markup);
    book.AddLinks(
        {{{.type = LinkType::kJump, .id = book.names["d3"]}},
         {{.type = LinkType::kQuery, .query = EncodeQuery("word2")}},
         {{.type = LinkType::kPopup, .width = 3000, .height = 1500}, "inside"},
         {{.type = LinkType::kEndNote, .query = EncodeQuery("leeks"), .width = 3000, .height = 1500}}});
  }

  static QWidget* Front() {
    for (QWidget* window : {QApplication::activePopupWidget(), QApplication::activeModalWidget()})
      if (window) return window;
    return Wnd_Widget(Popup_GetHwnd() ? Popup_GetHwnd() : Frame_GetWindow());
  }

  void Trace(const std::string& step) const {
    if (traces_) std::cerr << step << " in \"" << Front()->windowTitle().toStdString() << "\"\n";
  }

  void RunCommand() {
    const std::set<std::string> leftOut{"Exit", "Close", "Close All"};
    const tagZRCMDINFOA* command = AnyOf(uikit::CmdMgr_EnumCommands(AnyOf(uikit::CmdMgr_EnumCategories())));
    if (leftOut.contains(command->lpszName) || command->nKind == CMDKIND_CONTROL) return;
    Trace(command->lpszName);
    Wnd_Post(Frame_GetWindow(), WM_COMMAND, CombineWords(command->uCommandID, kFromAccelerator));
    ProcessPendingEvents();
  }

  void UseMouse() {
    QList<QWidget*> parts = Front()->findChildren<QWidget*>();
    parts.removeIf([](QWidget* part) { return !part->isVisible() || part->window() != Front(); });
    const bool isInText = Front() == Wnd_Widget(Frame_GetWindow()) && Wnd_IsVisible(Text()) && Below(2);
    const ZWND window = isInText ? Text() : Wnd_FromWidget(parts.isEmpty() ? Front() : AnyOf(parts));
    const ZRECT area = Wnd_GetClientRect(window);
    const auto point = [&] {
      return ZPOINT{static_cast<int32_t>(Below(area.Width())), static_cast<int32_t>(Below(area.Height()))};
    };
    const size_t kind = Below(10);
    Trace("mouse " + std::to_string(kind) + " on " + Wnd_Widget(window)->metaObject()->className() + ' ' +
          std::to_string(Wnd_GetId(window)));
    if (kind == 0) return DoubleClick(window, point());
    if (kind == 1) return Click(window, point(), 0, Button::kRight);
    if (kind == 2) return TurnWheel(window, point(), Below(2) ? 120 : -120);
    if (kind < 5)
      Drag(window, point(), point());
    else
      Click(window, point());
  }

  void PressKey() {
    constexpr uint32_t kKeys[] = {VK_LEFT, VK_RIGHT, VK_UP,     VK_DOWN,   VK_HOME, VK_END,   VK_PRIOR,
                                  VK_NEXT, VK_BACK,  VK_DELETE, VK_RETURN, VK_TAB,  VK_SPACE, VK_ESCAPE};
    constexpr uint32_t kModifiers[] = {
        0, 0, 0, kShiftModifier, kShiftModifier, kCtrlModifier, kCtrlModifier | kShiftModifier};
    const uint32_t key = AnyOf(kKeys), modifiers = AnyOf(kModifiers);
    Trace("key " + std::to_string(key) + '+' + std::to_string(modifiers));
    PressAndReleaseKey(key, modifiers);
  }

  void Step() {
    constexpr const char* kTexts[] = {"a",     "word2", "red ", "0",   "12",  "-3",
                                      "99999", "ü",     "[",    "\"x", "Part"};
    LimitTime(kSecondsForAStep);
    const bool isFree = !Loop_IsBusy();
    if (isFree && !View()) return void(TavView_Open("book.tav"));
    if (isFree && Below(4) == 0) return RunIdleProcessing();
    // When a window is closed, a desktop activates another one. There is no desktop here, so do this instead.
    if (!QApplication::focusWindow()) Front()->activateWindow();
    const size_t kind = Below(10);
    if (kind < 3 && isFree) return RunCommand();
    if (kind < 6) return UseMouse();
    if (kind < 9) return PressKey();
    const char* const text = AnyOf(kTexts);
    Trace(text);
    TypeCharacters(text);
  }

  // Runs random steps. If a dialog is given, the steps run in its own event loop, and end when it is closed.
  void Play(int count, const QPointer<QWidget>& dialog = {}) {
    const bool inDialog = dialog;
    std::vector<std::function<void()>> steps(count, [&] {
      if (!inDialog || (dialog && dialog->isVisible())) Step();
    });
    steps.insert(steps.end(), 5, [] {
      if (QWidget* menu = QApplication::activePopupWidget()) menu->close();
    });
    RunSteps(steps);
  }

  void WatchDialogs() {
    QTimer::singleShot(1, &watch_, [this] {
      WatchDialogs();
      // The dialog "Customize" isn't modal, and would never be closed.
      for (QWidget* window : QApplication::topLevelWidgets()) {
        if (window->isVisible() && !window->isModal() && Wnd_GetId(Wnd_FromWidget(window)) == kSheetDialog)
          window->close();
      }
      const QPointer<QDialog> dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
      if (!dialog || !dialog->isVisible() || dialog->property("played").toBool()) return;
      dialog->setProperty("played", true);
      Play(Below(kStepsInADialog), dialog.data());
      for (const uint32_t key : {Below(2) ? VK_RETURN : VK_ESCAPE, VK_ESCAPE})
        if (dialog && dialog->isVisible()) PressAndReleaseKey(key);
      if (dialog && dialog->isVisible()) dialog->QDialog::done(QDialog::Rejected);
      if (dialog) dialog->setProperty("played", false);
    });
  }

  QObject watch_;
  std::mt19937 random_{static_cast<uint32_t>(testing::UnitTest::GetInstance()->random_seed())};
  const bool traces_ = getenv("MONKEY_TRACE");
};

TEST_F(Monkey, BreaksNothing) {
  if (const char* book = getenv("MONKEY_BOOK"))
    std::filesystem::copy(book, "book.tav");
  else
    MakeVariedBook();
  Start("book.tav");
  platform::ConversationServer help;  // otherwise, the Help command would start another reader
  help.Listen(uikit::kHelpService, uikit::kHelpTopic);
  // The help must answer in its own thread, because the main loop waits for the answer.
  const std::jthread helping([&](const std::stop_token& end) {
    pollfd calls{help.GetPollDescriptor(), POLLIN};
    while (!end.stop_requested())
      if (poll(&calls, 1, 50) > 0) help.TakeEvents();
  });
  // Accept all dialogs except file dialogs, because these could change files outside the test folder.
  AllowUnexpectedDialogs(true);
  for (int32_t dialog = -20; dialog < 20000; ++dialog)
    if (dialog != kFileDialog) AllowDialog(dialog);

  WatchDialogs();
  Play(kStepsInARound);
  if (View()) TavView_Save(TavView_GetViewData(View()));
  shell::Brevio_CleanupInstance();

  tagTAVSESSION* session = nullptr;
  tagTAV* book = nullptr;
  RequireSuccess(Tav_CreateSession(&session));
  if (Tav_OpenInfobaseA(session, "book.tav", nullptr, &book) != TAV_PASS_PHRASE) {
    EXPECT_EQ(Tav_Confirm(book, 0, nullptr, nullptr), 0) << Tav_GetErrorA();
  }
  Tav_DestroySession(session);
  LimitTime(0);
}

}  // namespace
}  // namespace reader::test
