#include <gmock/gmock.h>

#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScrollBar>
#include <QVBoxLayout>

#include "platform/desk/clipboard.h"
#include "platform/desk/desktop.h"
#include "platform/desk/metafile.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/testing/probe_window.h"

namespace desk::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class WindowTest : public ProbeTest {};

TEST_F(WindowTest, CreatesAndDestroysWindowsWithTheirChildren) {
  RecordMessages({WM_CREATE, WM_SIZE, WM_DESTROY, WM_NCDESTROY});
  const ZWND top =
      Wnd_Create({.className = "PROBE", .text = "Title", .style = 0, .rect = {0, 0, 200, 100}, .id = 1});
  const ZWND child = Wnd_Create({.className = "Probe",
                                 .style = WS_BORDER | WS_VISIBLE,
                                 .rect = {10, 10, 62, 42},
                                 .parent = top,
                                 .id = 2});
  Wnd_Move(top, {0, 0, 300, 100});
  EXPECT_THAT(TakeRecordedMessages(),
              ElementsAre("1 create", "1 size 200,100", "2 create", "2 size 50,30", "1 size 300,100"));
  EXPECT_EQ(Wnd_GetText(top), "Title");
  EXPECT_EQ(Wnd_GetParent(child), top);
  EXPECT_EQ(Wnd_FindById(top, 2), child);
  EXPECT_THAT(Wnd_FindByClass(top, "probe"), ElementsAre(child));
  EXPECT_EQ(Wnd_ToScreen(child, ZPOINT{}) - Wnd_ToScreen(top, ZPOINT{}), (ZPOINT{11, 11}));

  Wnd_Destroy(top);
  EXPECT_THAT(TakeRecordedMessages(), ElementsAre("1 destroy", "2 destroy", "2 gone", "1 gone"));
  EXPECT_FALSE(Wnd_Exists(child));
  EXPECT_EQ(Wnd_Create({.className = "Probe", .parent = top}), nullptr);
  EXPECT_EQ(Wnd_Create({.className = "Unknown"}), nullptr);
}

TEST_F(WindowTest, LeavesNoWindowWhenCreationFails) {
  SetHandler(WM_CREATE, [](ZWND, uintptr_t, intptr_t) { return -1; });
  EXPECT_EQ(Open("Probe"), nullptr);
  SetHandler(WM_CREATE,
             [](ZWND, uintptr_t, intptr_t) -> intptr_t { throw std::runtime_error("expected by the test"); });
  EXPECT_EQ(Open("Probe"), nullptr);
  EXPECT_THAT(Wnd_FindByClass(nullptr, "Probe"), IsEmpty());
}

TEST_F(WindowTest, AllowsWindowsToDestroyThemselvesInAnyHandler) {
  const std::pair<uint32_t, std::function<void(ZWND)>> cases[] = {
      {WM_LBUTTONDOWN,
       [](ZWND w) {
         Click(w, {5, 5});
       }},
      {WM_KEYDOWN, [](ZWND) { TypeCharacters("a"); }},
      {WM_CHAR, [](ZWND) { ComposeText("ab"); }},
      {WM_MOUSEWHEEL,
       [](ZWND w) {
         TurnWheel(w, {5, 5}, 120);
       }},
      {WM_PAINT, [](ZWND w) { Wnd_Invalidate(w), ProcessPendingEvents(); }},
      {WM_SIZE,
       [](ZWND w) {
         Wnd_Move(w, {0, 0, 70, 70});
       }},
      {WM_KILLFOCUS, [](ZWND w) { Wnd_SetFocus(Wnd_GetParent(w)); }},
      {WM_TIMER, [](ZWND w) { Wnd_SetTimer(w, 1, 0), WaitUntil([w] { return !Wnd_Exists(w); }); }},
      {WM_VSCROLL,
       [](ZWND w) {
         Click(w, {Wnd_GetClientRect(w).right + 5, 5});
       }},
      {WM_CLOSE, [](ZWND w) { Wnd_Widget(Wnd_GetParent(w))->close(); }}};
  for (const auto& [message, cause] : cases) {
    SCOPED_TRACE(message);
    const ZWND top = Open("Probe");
    const ZWND child = CreateChild(top, 2, {0, 0, 100, 100}, WS_VSCROLL);
    Wnd_SetScrollRange(child, Bar::kVertical, {0, 100});
    Wnd_SetFocus(child);
    ProcessPendingEvents();
    SetHandler(message, [&, message = message](ZWND window, uintptr_t, intptr_t) {
      SetHandler(message, nullptr);
      Wnd_Destroy(top);
      EXPECT_FALSE(Wnd_Exists(window));
      if (message != WM_PAINT) Loop_ProcessEvents(1);
      Wnd_Invalidate(window);
      return Wnd_Send(window, WM_USER);
    });
    cause(child);
    EXPECT_FALSE(Wnd_Exists(child));
    ProcessPendingEvents();
    EXPECT_THAT(Wnd_Children(nullptr), IsEmpty());
  }
}

TEST_F(WindowTest, DestroysTheWindowsInsideADeletedWidget) {
  RecordMessages({WM_DESTROY});
  auto holder = std::make_unique<QWidget>();
  const ZWND outer = Wnd_FromWidget(holder.get());
  const ZWND inner = CreateChild(outer, 2, {0, 0, 10, 10}, WS_BORDER);
  holder.reset();
  EXPECT_THAT(TakeRecordedMessages(), ElementsAre("2 destroy"));
  EXPECT_FALSE(Wnd_Exists(outer) || Wnd_Exists(inner));
}

TEST_F(WindowTest, ConvertsKeysToVirtualKeyCodes) {
  const struct {
    int key;
    Qt::KeyboardModifiers modifiers;
    uint32_t scanCode;
    Keystroke expected;
  } cases[] = {{Qt::Key_A, Qt::ControlModifier, 38, {'A', kCtrlModifier}},
               {Qt::Key_Period, {}, 60, {VK_OEM_PERIOD}},
               {Qt::Key_Delete, {}, 119, {VK_DELETE}},
               {Qt::Key_Percent, Qt::ShiftModifier, 0, {'5', kShiftModifier}},
               {Qt::Key_Slash, Qt::ShiftModifier, 16, {'7', kShiftModifier}},  // on a German keyboard
               {Qt::Key_NumberSign, Qt::ControlModifier, 51, {VK_OEM_2, kCtrlModifier}},
               {Qt::Key_Question, Qt::ShiftModifier, 20, {VK_OEM_4, kShiftModifier}},
               {Qt::Key_Less, {}, 94, {0xE2}},
               {Qt::Key_Backtab, Qt::ShiftModifier, 23, {VK_TAB, kShiftModifier}},
               {Qt::Key_Enter, Qt::KeypadModifier, 104, {VK_RETURN}},
               {Qt::Key_Asterisk, Qt::KeypadModifier, 63, {VK_MULTIPLY}},
               {Qt::Key_3, Qt::KeypadModifier, 89, {VK_NUMPAD0 + 3}},
               {Qt::Key_Left, Qt::KeypadModifier | Qt::AltModifier, 83, {VK_LEFT, kAltModifier}},
               {Qt::Key_F12, {}, 96, {VK_F12}},
               {Qt::Key_Shift, {}, 50, {VK_SHIFT, kShiftModifier}},
               {Qt::Key_At, Qt::GroupSwitchModifier, 24, {'2'}},
               {Qt::Key_VolumeUp, {}, 123, {}}};
  for (const auto& one : cases) {
    const QKeyEvent event(QEvent::KeyPress, one.key, one.modifiers, one.scanCode, 0, 0);
    EXPECT_EQ((Keystroke{Key_FromEvent(event), Key_ModifiersFromEvent(event)}), one.expected) << one.key;
  }
  EXPECT_EQ(Key_Label(VK_OEM_2) + Key_Label(0xE2) + Key_Label(VK_OEM_PERIOD), "#<");
}

TEST_F(WindowTest, SendsCharactersInTheCodePageOrInUnicode) {
  RecordMessages({WM_CHAR});
  Open("Probe");
  TypeCharacters("a€Жẞ\t");
  PressAndReleaseKey('C', kCtrlModifier);
  PressAndReleaseKey(VK_DELETE);
  ComposeText("e\u0301");
  EXPECT_THAT(TakeRecordedMessages(),
              ElementsAre("0 char 97", "0 char 128", "0 char 83", "0 char 83", "0 char 9", "0 char 233"));
  EXPECT_EQ(CountBeeps(), 1);

  Wnd_RegisterClass({.name = "Wide", .procedure = Procedure, .wantsUnicode = true});
  Open("Wide");
  TypeCharacters("Жẞ");
  EXPECT_THAT(TakeRecordedMessages(), ElementsAre("0 char 1046", "0 char 83", "0 char 83"));
}

TEST_F(WindowTest, PassesUnusedKeysOnToTheDialog) {
  QDialog dialog;
  const ZWND control = CreateChild(Wnd_FromWidget(&dialog), 2, {0, 0, 50, 50}, WS_TABSTOP | WS_BORDER);
  auto* field = new QLineEdit(&dialog);
  dialog.show();
  RecordMessages({WM_KEYDOWN});
  Wnd_SetFocus(control);
  PressAndReleaseKey(VK_TAB);
  EXPECT_EQ(Wnd_GetFocus(), Wnd_FromWidget(field));
  PressAndReleaseKey(VK_TAB, kShiftModifier);
  EXPECT_EQ(Wnd_GetFocus(), control);
  EXPECT_THAT(TakeRecordedMessages(), IsEmpty());

  SetHandler(WM_GETDLGCODE, [](ZWND, uintptr_t, intptr_t) { return DLGC_WANTALLKEYS; });
  SetHandler(WM_KEYDOWN, [](ZWND window, uintptr_t key, intptr_t data) {
    return key == VK_TAB ? 0 : Wnd_CallDefault(window, WM_KEYDOWN, key, data);
  });
  PressAndReleaseKey(VK_TAB);
  EXPECT_EQ(Wnd_GetFocus(), control);
  PressAndReleaseKey(VK_ESCAPE);
  EXPECT_THAT(TakeRecordedMessages(), ElementsAre("2 key 9", "2 key 27"));
  EXPECT_FALSE(dialog.isVisible());
}

TEST_F(WindowTest, SendsMouseMessagesWithPositionsAndPassesThemToTheParent) {
  const ZWND top = Open("Probe");
  const ZWND child = CreateChild(top, 2, {20, 20, 120, 120});
  RecordMessages({WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDBLCLK, WM_MOUSEWHEEL, WM_CONTEXTMENU});
  DoubleClick(child, {5, 6}, kShiftModifier);
  EXPECT_THAT(TakeRecordedMessages(),
              ElementsAre("2 down 5,6 5", "2 up 5,6 4", "2 double 5,6 5", "2 up 5,6 4"));
  Drag(child, {5, 6}, {-30, 400});
  EXPECT_THAT(TakeRecordedMessages(), ElementsAre("2 down 5,6 1", "2 up -30,400 0"));

  SetHandler(WM_MOUSEWHEEL,
             [](ZWND w, uintptr_t a, intptr_t b) { return Wnd_CallDefault(w, WM_MOUSEWHEEL, a, b); });
  SetHandler(WM_CONTEXTMENU,
             [](ZWND w, uintptr_t a, intptr_t b) { return Wnd_CallDefault(w, WM_CONTEXTMENU, a, b); });
  TurnWheel(child, {1, 2}, -7);
  Click(child, {1, 2}, 0, Button::kRight);
  EXPECT_THAT(TakeRecordedMessages(),
              ElementsAre("2 wheel 1,2 -7", "0 wheel 21,22 -7", "2 menu 121,122", "0 menu 121,122"));
  PressAndReleaseKey(VK_F10, kShiftModifier);
  EXPECT_THAT(TakeRecordedMessages(), ElementsAre("0 menu -1,-1"));

  Wnd_SetCapture(child);
  Click(top, {200, 200});
  EXPECT_THAT(TakeRecordedMessages(), ElementsAre("2 down 180,180 1", "2 up 180,180 0"));
}

TEST_F(WindowTest, RepaintsOnlyTheNewAreaAfterScrolling) {
  const ZWND window = Open("Probe", {200, 100});
  RecordMessages({WM_PAINT});
  Wnd_Scroll(window, 0, -16);
  Wnd_PaintNow(window);
  EXPECT_THAT(TakeRecordedMessages(), ElementsAre("0 paint 0,84,200,100"));

  Wnd_Invalidate(window, {0, 20, 200, 30});
  Wnd_Scroll(window, 0, -16);
  Wnd_PaintNow(window);
  EXPECT_THAT(TakeRecordedMessages(), ElementsAre("0 paint 0,4,200,14", "0 paint 0,84,200,100"));

  Wnd_SuspendPainting(window, true);
  Wnd_Invalidate(window);
  ProcessPendingEvents();
  EXPECT_THAT(TakeRecordedMessages(), IsEmpty());
  Wnd_SuspendPainting(window, false);
  ProcessPendingEvents();
  EXPECT_THAT(TakeRecordedMessages(), ElementsAre("0 paint 0,0,200,100"));
}

TEST_F(WindowTest, RepaintsEverythingAfterScrollingAnIncompletePicture) {
  const ZWND window = Open("Probe", {200, 100});
  RecordMessages({WM_PAINT});
  {
    const SharedTimeLimit none(0);
    Wnd_Invalidate(window);
    Wnd_PaintNow(window);
  }
  SetHandler(WM_PAINT, [](ZWND, uintptr_t, intptr_t) {
    const SharedTimeLimit none(0);  // has no effect, because the painting already has a time limit
    EXPECT_FALSE(SharedTimeLimit::IsExpired());
    return 0;
  });
  for (const char* place : {"0 paint 0,0,200,100", "0 paint 0,84,200,100"}) {
    TakeRecordedMessages();
    Wnd_Scroll(window, 0, -16);
    Wnd_PaintNow(window);
    EXPECT_THAT(TakeRecordedMessages(), ElementsAre(place));
  }
}

TEST_F(WindowTest, DisplaysTheCaretOnlyInTheFocusedWindow) {
  const ZWND window = Open("Probe", {20, 20});
  const auto pixel = [&] { return CaptureWindow(window).Pixels().at(5 * 20 + 5); };
  QApplication::setCursorFlashTime(0);
  Wnd_SetCaret(window, {5, 0, 6, 16});
  EXPECT_EQ(pixel(), 0xFF000000);
  Wnd_SetFocus(CreateChild(window, 2, {15, 15, 20, 20}));
  EXPECT_EQ(pixel(), 0xFFFFFFFF);
}

TEST_F(WindowTest, LetsTheWindowMoveItsScrollBar) {
  const ZWND window = Open("Probe", {200, 300}, WS_VSCROLL);
  const int32_t x = Wnd_GetClientRect(window).right + 5;
  Wnd_SetScrollRange(window, Bar::kVertical, {0, 1'000'000, 1000});
  RecordMessages({WM_VSCROLL});
  Click(window, {x, 295});
  Click(window, {x, 200});
  EXPECT_THAT(TakeRecordedMessages(),
              ElementsAre("0 scroll 1 0", "0 scroll 8 0", "0 scroll 3 0", "0 scroll 8 0"));
  EXPECT_EQ(Wnd_Widget(window)->findChildren<QScrollBar*>().last()->value(), 0);

  SetHandler(WM_VSCROLL, [](ZWND window, uintptr_t wparam, intptr_t) {
    if (LowWord(wparam) == SB_THUMBPOSITION)
      Wnd_SetScrollPosition(window, Bar::kVertical, GetScrollPosition(wparam));
    return 0;
  });
  Drag(window, {x, 22}, {x, 299});
  EXPECT_THAT(TakeRecordedMessages(), testing::Contains("0 scroll 5 1000000"));
  EXPECT_EQ(Wnd_GetScrollPosition(window, Bar::kVertical), 1'000'000);

  Wnd_SetScrollRange(window, Bar::kVertical, {0, 0});
  QScrollBar* bar = Wnd_Widget(window)->findChildren<QScrollBar*>().last();
  EXPECT_FALSE(bar->isEnabled());
  EXPECT_THAT(FromQt(bar->grab().toImage()).Pixels(),
              testing::Each(0xFFFFFFFF));  // no thumb, no arrows
  Wnd_ShowScrollBar(window, Bar::kVertical, false);
  EXPECT_EQ(Wnd_GetClientRect(window).right, 200);
}

TEST_F(WindowTest, FillsAnUnusedScrollBarWithTheBackground) {
  const ZWND window = Open("Probe", {200, 100}, WS_VSCROLL);
  const auto ground = [&] { return ToImage(CaptureWindow(window)).pixelColor(195, 50); };
  EXPECT_EQ(ground(), ToQColor(Style_Color(SystemColor::kWindow)));
  SetHandler(WM_CTLCOLORSCROLLBAR, [](ZWND, uintptr_t, intptr_t) { return intptr_t{0x1020FF}; });
  EXPECT_EQ(ground(), ToQColor(0x1020FF));
}

TEST_F(WindowTest, DisplaysToolTipsAsPlainText) {
  const ZWND window = Open("Probe");
  Wnd_SetTipProvider(window, [](ZPOINT point) -> std::optional<Tip> {
    if (point.y >= 40) return std::nullopt;
    return point.y < 20 ? Tip{"<b>a</b> & b", {0, 0, 400, 20}}
                        : Tip{"<i>line</i>", {0, 20, 400, 40}, ZPOINT{3, 20}};
  });
  EXPECT_EQ(GetTipAt(window, {5, 5}), "<b>a</b> & b");
  EXPECT_EQ(GetTipAt(window, {5, 25}), "<i>line</i>");
  EXPECT_EQ(GetTipAt(window, {5, 45}), "");
}

TEST_F(WindowTest, KeepsTheBytesOfDroppedPaths) {
  const ZWND window = Open("Probe");
  std::vector<std::string> dropped;
  SetHandler(WM_DROPFILES, [&](ZWND, uintptr_t paths, intptr_t) {
    return dropped = *reinterpret_cast<std::vector<std::string>*>(paths), 0;
  });
  Wnd_AcceptDroppedFiles(window, true);
  DropFiles(CreateChild(window, 2, {0, 0, 50, 50}), {"/a b/100%.tav", "/caf\xE9.tav"});
  EXPECT_THAT(dropped, ElementsAre("/a b/100%.tav", "/caf\xE9.tav"));
}

TEST_F(WindowTest, FieldsIgnoreLettersWithAlt) {
  const ZWND window = Open("Probe");
  const auto press = [](QWidget* field, Qt::KeyboardModifiers modifiers) {
    QKeyEvent event(QEvent::KeyPress, Qt::Key_E, modifiers, "e");
    QApplication::sendEvent(field, &event);
  };
  QWidget* const parent = Wnd_Widget(window);
  for (QWidget* field : std::initializer_list<QWidget*>{new QLineEdit(parent), new QPlainTextEdit(parent)}) {
    press(field, Qt::AltModifier);
    press(field, Qt::AltModifier | Qt::ShiftModifier);
    EXPECT_EQ(Wnd_GetText(Wnd_FromWidget(field)), "");
    press(field, Qt::GroupSwitchModifier);                // AltGr
    press(field, Qt::AltModifier | Qt::ControlModifier);  // AltGr on some systems
    EXPECT_EQ(Wnd_GetText(Wnd_FromWidget(field)), "ee");
  }
  QComboBox list(parent);
  list.addItems({"apple", "elm"});
  press(&list, Qt::AltModifier);
  EXPECT_EQ(list.currentText(), "apple");
}

std::vector<ZWND> CodePageFields(ZWND parent) {
  std::vector<ZWND> fields;
  for (QWidget* field : std::initializer_list<QWidget*>{new QLineEdit(Wnd_Widget(parent)),
                                                        new QPlainTextEdit(Wnd_Widget(parent))}) {
    Wnd_RestrictToCodePage(field);
    field->show();
    fields.push_back(Wnd_FromWidget(field));
  }
  return fields;
}

void Paste(ZWND field, const std::string& text) {
  ClipOffer offer;
  offer.Add(CF_TEXT, text);
  offer.Commit();
  Wnd_Send(field, WM_PASTE);
}

TEST_F(WindowTest, RestrictsFieldsToTheCodePage) {
  for (const ZWND field : CodePageFields(Open("Probe"))) {
    const int32_t beeps = CountBeeps();
    Wnd_SetFocus(field);
    TypeCharacters("äЖ€ẞź");
    ComposeText("中"), ComposeText("ẞ");
    Paste(field, "ﬁЖЖő");
    TypeCharacters("!");
    EXPECT_TRUE(Wnd_IsClass(field, "edit"));
    EXPECT_EQ(Wnd_GetText(field),
              "\xE4\x80SSzSS"
              "fio!");
    EXPECT_EQ(CountBeeps() - beeps, 3);
  }
}

TEST_F(WindowTest, UndoesPastingOfUnsupportedCharacters) {
  for (const ZWND field : CodePageFields(Open("Probe"))) {
    Wnd_SetFocus(field);
    TypeCharacters("ab");
    PressAndReleaseKey(VK_LEFT);
    Paste(field, "ő");
    PressAndReleaseKey(VK_LEFT, kShiftModifier);
    Paste(field, "ﬁЖ");
    std::vector<std::string> texts{Wnd_GetText(field)};
    for (const uint32_t redo : {0u, kShiftModifier, 0u, 0u}) {
      PressAndReleaseKey('Z', kCtrlModifier | redo);
      texts.push_back(Wnd_GetText(field));
    }
    TypeCharacters("c");
    EXPECT_THAT(texts, ElementsAre("afib", "aob", "afib", "aob", "ab"));
    EXPECT_EQ(Wnd_GetText(field), "acb");
  }
}

TEST_F(WindowTest, StoresTheKeyPressedInAKeyField) {
  const ZWND window = Open("Probe");
  const ZWND field =
      Wnd_Create({.className = kKeyFieldClass, .rect = {0, 0, 100, 24}, .parent = window, .id = 7});
  RecordMessages({WM_COMMAND});
  Wnd_SetFocus(field);
  PressAndReleaseKey('V', kCtrlModifier | kShiftModifier);
  PressAndReleaseKey(VK_CONTROL);
  EXPECT_EQ(KeyField_GetKey(field), (Keystroke{'V', kCtrlModifier | kShiftModifier}));
  EXPECT_EQ(Wnd_GetText(field), "Ctrl+Shift+V");
  PressAndReleaseKey('E', kAltModifier);
  EXPECT_EQ(Wnd_GetText(field), "Alt+E");
  PressAndReleaseKey(VK_BACK);
  EXPECT_EQ(KeyField_GetKey(field), Keystroke{});
  EXPECT_THAT(TakeRecordedMessages(), ElementsAre("0 command 7 768", "0 command 7 768", "0 command 7 768"));
}

TEST_F(WindowTest, DisplaysTextWithMixedEncodings) {
  EXPECT_EQ(DisplayedTextToQt("Gr\xF6\xDF"
                              "e /h\xC3\xB6he \xE2\x82"),
            QString("Größe /höhe â‚"));
  EXPECT_EQ(DisplayedTextToQt(
                "\x84Gru\xDF\x93, \x84\xD6\x93, \x84\xC3\x93scar\x93, \x84\xCE\x91\xCE\x93\x93, Ha\xC9\x93o"),
            QString("„Gruß“, „Ö“, „Óscar“, „ΑΓ“, Haɓo"));
}

}  // namespace
}  // namespace desk::test
