// Provides information about the user's desktop, such as the screens, the mouse settings and the date
// formats. Also manages the wait cursor.
#include "platform/desk/desktop.h"

#include <QApplication>
#include <QDateTime>
#include <QPointer>
#include <QScreen>

#include "platform/desk/loop.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window_system/qt_application.h"

namespace desk {
namespace {

int32_t beeps = 0;

// Decides whether to display the wait cursor. If a modal dialog is open, the cursor is only displayed for
// `WaitCursor` objects that were created after the dialog opened.
class WaitCursorState {
 public:
  void AddToCount(int change) {
    count_ += change;
    Apply();
  }

  // Showing a dialog that is already listed moves it to the end with the current count, because
  // its old entry is erased first. The same pass drops dialogs that were destroyed without being
  // reported as hidden, whose QPointer is now null.
  void OnDialogShownOrHidden(QWidget* dialog, bool shown) {
    std::erase_if(dialogs_, [&](const auto& pair) { return !pair.first || pair.first == dialog; });
    if (shown) dialogs_.emplace_back(dialog, count_);
    Apply();
  }

 private:
  void Apply() {
    // Only the most recently shown dialog counts. With one `WaitCursor` alive when a dialog opens,
    // 1 is stored and 1 > 1 is false, so the wait cursor goes away; a second `WaitCursor` makes it
    // 2 > 1 and brings it back. Once no dialog is left, the count is compared with 0.
    const bool wanted = count_ > (dialogs_.empty() ? 0 : dialogs_.back().second);
    // Qt keeps override cursors on a stack, so each set needs exactly one restore. Returning when
    // nothing has changed keeps the two balanced.
    if (wanted == std::exchange(shown_, wanted)) return;
    if (wanted)
      QApplication::setOverrideCursor(Qt::WaitCursor);
    else
      QApplication::restoreOverrideCursor();
  }

  int count_ = 0;
  bool shown_ = false;
  // The open dialogs, each with the number of `WaitCursor` objects that existed when it opened.
  std::vector<std::pair<QPointer<QWidget>, int>> dialogs_;
};

// The object is never deleted, so a `WaitCursor` that is destroyed during program exit can still
// use it.
WaitCursorState& GetWaitCursorState() {
  static auto* waits = new WaitCursorState;
  return *waits;
}

// A null `screen` stands for the primary screen, for example when a point lies outside all
// screens.
ZRECT WorkArea(const QScreen* screen) {
  return FromQt((screen ? screen : QApplication::primaryScreen())->availableGeometry());
}

// Windows-1252 has no narrow no-break space, which some locales put into times and numbers, but it
// does have the ordinary no-break space.
std::string ConvertLocaleText(QString text) {
  constexpr QChar kNarrowNoBreakSpace(0x202F);
  return FromQt(text.replace(kNarrowNoBreakSpace, QChar::Nbsp));
}

}  // namespace

void Desk_SetIcon(const Picture& icon) {
  Desk_InitializeToolkit();
  QApplication::setWindowIcon(ToIcon(icon));
}

void Desk_Beep() {
  Desk_InitializeToolkit();
  ++beeps;
  QApplication::beep();
}

// `onRefused` must not be empty, and it is only called if the program supplies a descriptor to
// watch. The callback shares ownership of `opening`, so the started program outlives this
// function.
platform::ProgramResult Desk_OpenFileOrAddress(const std::string& fileOrAddress,
                                               std::function<void()> onRefused) {
  struct Opening {
    explicit Opening(const platform::ProgramCall& call) : program(call) {}
    platform::StartedProgram program;
    Subscription watch;
  };
  const auto opening = std::make_shared<Opening>(platform::MakeOpenCall(fileOrAddress));
  if (const int descriptor = opening->program.GetWatchDescriptor(); descriptor >= 0) {
    opening->watch = Loop_WatchDescriptor(descriptor, [opening, onRefused = std::move(onRefused)] {
      // `opening` holds the watch and the callback holds `opening`. Taking the watch out breaks
      // this cycle, and the local variable keeps the subscription until `onRefused` has returned.
      const Subscription ended = std::exchange(opening->watch, {});
      if (platform::HasNoHandler(opening->program.WaitWhileWatched())) onRefused();
    });
  }
  return opening->program.GetResult();
}

int32_t GetBeepCount() {
  return beeps;
}

std::vector<ZRECT> Desk_WorkAreas() {
  Desk_InitializeToolkit();
  std::vector<ZRECT> areas;
  for (const QScreen* screen : QApplication::screens()) areas.push_back(WorkArea(screen));
  return areas;
}

ZRECT Desk_WorkAreaAt(ZPOINT point) {
  Desk_InitializeToolkit();
  return WorkArea(QApplication::screenAt(ToQt(point)));
}

ZRECT Desk_WorkAreaOf(ZWND window) {
  Desk_InitializeToolkit();
  const QWidget* widget = Wnd_Widget(window);
  return WorkArea(widget ? widget->screen() : nullptr);
}

int32_t Desk_DragDistance() {
  Desk_InitializeToolkit();
  return QApplication::startDragDistance();
}

int32_t Desk_DoubleClickTime() {
  Desk_InitializeToolkit();
  return QApplication::doubleClickInterval();
}

int32_t Desk_WheelLines() {
  Desk_InitializeToolkit();
  return QApplication::wheelScrollLines();
}

std::string Desk_FormatShortDate(std::time_t time) {
  const QLocale locale = QLocale::system();
  // A format such as "dd.MM.yy" becomes "dd.MM.yyyy". The check matters because "yyyy" contains
  // "yy" twice and would grow to eight letters.
  QString format = locale.dateFormat(QLocale::ShortFormat);
  // Always write the year with four digits, because printouts are kept for decades.
  if (!format.contains("yyyy")) format.replace("yy", "yyyy");
  return ConvertLocaleText(locale.toString(QDateTime::fromSecsSinceEpoch(time).date(), format));
}

std::string Desk_FormatLongDate(std::time_t time) {
  return ConvertLocaleText(
      QLocale::system().toString(QDateTime::fromSecsSinceEpoch(time).date(), QLocale::LongFormat));
}

std::string Desk_FormatTime(std::time_t time) {
  return ConvertLocaleText(
      QLocale::system().toString(QDateTime::fromSecsSinceEpoch(time).time(), QLocale::ShortFormat));
}

std::string Desk_FormatGroupedNumber(int64_t number) {
  return ConvertLocaleText(QLocale::system().toString(static_cast<qlonglong>(number)));
}

bool Desk_UsesMetricUnits() {
  const QLocale locale = QLocale::system();
  // Qt reports the metric system for the C locale too, so that locale is excluded explicitly. The
  // British imperial system counts as metric here.
  return locale.language() != QLocale::C && locale.measurementSystem() != QLocale::ImperialUSSystem;
}

WaitCursor::WaitCursor() {
  Desk_InitializeToolkit();
  GetWaitCursorState().AddToCount(1);
}

WaitCursor::~WaitCursor() {
  GetWaitCursorState().AddToCount(-1);
}

void UpdateWaitCursorForDialog(QWidget* dialog, bool shown) {
  GetWaitCursorState().OnDialogShownOrHidden(dialog, shown);
}

}  // namespace desk
