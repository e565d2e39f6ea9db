// Prepares the environment for each test, and captures what windows display.
#include <QApplication>
#include <QPixmap>
#include <QSettings>
#include <QStyle>

#include "platform/desk/clipboard.h"
#include "platform/desk/desktop.h"
#include "platform/desk/loop.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/testing/driver_internals.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/desk/window_system/qt_application.h"

// Qt and the font libraries keep data about fonts until the process ends. The leak checker can't find the
// pointers to this data, so it must ignore it.
extern "C" DESK_EXPORT const char* __lsan_default_suppressions() {
  return "leak:libfontconfig\nleak:libQt6Gui\n";
}

namespace desk::test {
namespace {

// Selects the platform without a display, and hides the user's printers and the settings for the screen. This
// happens before any test can start Qt, even if the test doesn't use `DeskTest`.
[[maybe_unused]] const bool kIsOffscreen = [] {
  for (const char* variable : {"QT_QPA_PLATFORMTHEME", "QT_SCALE_FACTOR", "QT_SCREEN_SCALE_FACTORS",
                               "QT_FONT_DPI", "QT_USE_PHYSICAL_DPI"})
    unsetenv(variable);
  setenv("CUPS_SERVER", "/nonexistent", 1);
  return setenv("QT_QPA_PLATFORM", "offscreen:configfile=" TEST_SCREEN, 1) == 0;
}();

int32_t beepsBefore = 0;
QtMessageHandler defaultHandler = nullptr;

void FilterMessages(QtMsgType type, const QMessageLogContext& context, const QString& text) {
  if (!text.startsWith("This plugin does not support")) defaultHandler(type, context, text);
}

}  // namespace

DeskTest::DeskTest() {
  Desk_InitializeToolkit();
  if (!defaultHandler) {
    defaultHandler = qInstallMessageHandler(FilterMessages);
    QApplication::setStyle("Fusion");
    QApplication::setFont(QFont("Liberation Sans", 10));
  }
  QApplication::setPalette(QApplication::style()->standardPalette());
  QSettings::setPath(QSettings::NativeFormat, QSettings::UserScope, qEnvironmentVariable("BRIXA_SETTINGS"));
  UseTestFont(true);
  WatchDialogs();
  beepsBefore = GetBeepCount();
}

DeskTest::~DeskTest() {
  CheckAnswersWereUsed();
  Loop_SetIdleHandler(nullptr);
  Clip_Clear();
  ReleaseMouseButtons();
  // Widgets without a class name belong to the test itself, which may have created them on the stack. So they
  // must only be hidden, not destroyed.
  for (ZWND window : Wnd_Children(nullptr)) {
    const QWidget* widget = Wnd_Widget(window);
    if (widget && Wnd_GetClass(window) != widget->metaObject()->className())
      Wnd_Destroy(window);
    else
      Wnd_Show(window, false);
  }
  ProcessPendingEvents();
  ResetQuitRequest();
  UseTestFont(false);
}

void UseRealFonts() {
  UseTestFont(false);
}

void UseDarkPalette() {
  const QColor text(0xFC, 0xFC, 0xFC), ground(0x2A, 0x2E, 0x32);
  QPalette palette(QColor(0x31, 0x36, 0x3B), ground);
  palette.setColor(QPalette::Base, QColor(0x1B, 0x1E, 0x20));
  palette.setColor(QPalette::AlternateBase, QColor(0x23, 0x26, 0x29));
  palette.setColor(QPalette::Highlight, QColor(0x2D, 0x7D, 0xB3));
  palette.setColor(QPalette::Link, QColor(0x1D, 0x99, 0xF3));
  for (const auto role :
       {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::HighlightedText}) {
    palette.setColor(role, text);
    palette.setColor(QPalette::Disabled, role, QColor(0x75, 0x78, 0x7B));
  }
  QApplication::setPalette(palette);
  ProcessPendingEvents();
}

ZWND Open(std::string_view className, ZSIZE size, uint32_t style, void* param) {
  const ZWND window = Wnd_Create({.className = className,
                                  .style = style | WS_VISIBLE,
                                  .rect = ZRECT::FromPositionAndSize({100, 100}, size),
                                  .param = param});
  Wnd_SetFocus(window);
  ProcessPendingEvents();
  return window;
}

std::vector<std::string> GetPaintedLines(ZWND window) {
  const DrawingRecorder recording;
  Wnd_PaintInto(window, recording.GetSurface());
  return recording.Lines();
}

std::vector<std::string> GetPaintedTexts(ZWND window) {
  const DrawingRecorder recording;
  Wnd_PaintInto(window, recording.GetSurface());
  return recording.GetTexts();
}

int32_t CountBeeps() {
  return GetBeepCount() - beepsBefore;
}

Picture CaptureWindow(ZWND window) {
  ProcessPendingEvents();
  QWidget* widget = Wnd_Widget(window);
  return widget ? FromQt(widget->grab().toImage()) : Picture();
}

void SavePng(ZWND window, std::string_view name) {
  if (const char* folder = std::getenv("DESK_PICTURES")) {
    EXPECT_TRUE(ToImage(CaptureWindow(window)).save(QString("%1/%2.png").arg(folder, ToQt(name))));
  }
}

}  // namespace desk::test
