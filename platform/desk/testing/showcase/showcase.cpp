// Displays everything that the window layer can draw. Developers can look at the result on a real display,
// and tests that need a display run this program. It prints the keys that it receives. The following keys
// have an effect:
//
//   Ctrl+C  copies data to the clipboard
//   Ctrl+V  prints the content of the clipboard
//   F2      opens a window in front of this one
//   F3      activates this window
//   F4      activates this window while a message box is open
//   F5      waits a moment, and then activates this window as if another program had requested it
//   F6      opens a dialog with all kinds of controls
//   F7      waits a moment, and then opens another main window
//
// The user can also drag an outline with the left mouse button.
#include <cstdio>

#include "platform/code_page.h"
#include "platform/desk/clipboard.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/desktop.h"
#include "platform/desk/dialog.h"
#include "platform/desk/drawing.h"
#include "platform/desk/loop.h"
#include "platform/desk/main_window.h"
#include "platform/desk/window.h"
#include "platform/dynamic_library_loading.h"

// Qt and its D-Bus library keep some memory until the program ends, so the leak checker must ignore it. It
// must not print anything about that either, because a test reads everything that this program prints.
extern "C" DESK_EXPORT const char* __lsan_default_suppressions() {
  // The leak checker finds these functions by name, hence the C linkage and the export. Each line
  // suppresses leaks whose call stack matches the text after "leak:".
  return "leak:libdbus-1\nleak:libQt6Gui\n";
}
extern "C" DESK_EXPORT const char* __lsan_default_options() {
  return "print_suppressions=0";
}

namespace {

using namespace desk;

constexpr uintptr_t kAskTimer = 1, kOpenTimer = 2;

// How far the content is scrolled, in pixels. Every window of the class "Showcase" shares it,
// including the one that F2 opens.
int32_t scrolled = 0;

void Say(const std::string& line) {
  std::puts(line.c_str());
  // Output to a pipe is buffered in blocks. Without the flush, a reading test could wait for a
  // line that is still in the buffer.
  std::fflush(stdout);
}

void PaintTexts(ZDC dc) {
  // The first text is split after \x93 because a hexadecimal escape takes in all the hex digits
  // that follow, and the "f" of "fine" is one.
  const std::pair<FontSpec, std::string_view> samples[] = {
      {{"Times New Roman", PointsToPixels(12)},
       "To AVOID waste, \x93"
       "fine\x94 officials filed 1,024 illegible bills."},
      {{"Arial", PointsToPixels(10), true}, "To AVOID waste, fine officials filed 1,024 illegible bills."},
      {{"Helv", PointsToPixels(8)}, "To AVOID waste, fine officials filed 1,024 illegible bills."},
      {{"Palatino", 15, false, true, true}, "Italic and underlined"},
      {{"Courier New", 14, false, false, false, true}, "Struck out"},
      {{.face = "Symbol", .characterSet = kSymbolSet}, "abgd SW \xB7 \xA5 \xD6 \xF2 \xC0 \xCE \xDE"},
      {{.face = "Wingdings", .characterSet = kSymbolSet}, "\xA7 l n \xD8 \xFC \xFE J"},
      {{.face = "Arial Cyr", .characterSet = 204}, "\xCF\xF0\xE8\xE2\xE5\xF2"},
      {{.face = "Terminal", .characterSet = kOemSet}, "\xC9\xCD\xCB\xCD\xBB \xB0\xB1\xB2 \x81"},
      {Font().GetSpec(), "The desktop's font, as its own widgets have it"}};
  // Raised by 20 before each text: the ten samples stand at 24 to 204, just above the list that
  // starts at 220.
  double y = 4;
  for (const auto& [spec, text] : samples)
    Draw_Text(dc, Font(spec), {10, y += 20}, text, Style_Color(SystemColor::kWindowText));
  // Confines the shift and the turn to this function, as the same surface goes on to the other
  // paint functions.
  const SavedState saved(dc);
  // Moving the origin first makes the text turn about the point (320, 180), where it is then
  // drawn.
  Draw_Translate(dc, 320, 180);
  Draw_Rotate(dc, -30);
  Draw_Text(dc, Font({"Arial", 20}), {}, "Turned", Rgb(200, 60, 60));
}

void PaintList(ZDC dc) {
  const int32_t height = Style_Metric(Metric::kItemHeight), box = Style_Metric(Metric::kCheckBoxSize);
  const uint32_t states[] = {0, kStateSelected | kStateFocused, kStateSelected, kStateDisabled};
  ZRECT line = ZRECT::FromPositionAndSize({11, 221}, {220, height});
  for (int row = 0; row < 4; ++row, line = line.Moved(0, height)) {
    Style_DrawItem(dc, line, states[row]);
    Style_DrawBranch(dc, {line.left, line.top, line.left + 20, line.bottom}, row % 2, states[row]);
    // The four rows get the check values 0, 1, 2 and 0, so each of the three appears.
    Style_DrawCheckBox(dc, {line.left + 20, line.top, line.left + 20 + box, line.bottom}, Check(row % 3),
                       states[row]);
    Draw_Label(dc, Font(), ZRECT{line.left + 40, line.top, line.right, line.bottom},
               "A heading that is far too long for its line", Style_ItemTextColor(dc, states[row]),
               kEllipsis);
    if (states[row] & kStateFocused) Style_DrawFocus(dc, line, states[row]);
  }
  // After the loop, `line` lies one row below the last. With a height of 20 its top is 221 + 4 *
  // 20 = 301, so the frame ends at 302 and encloses the rows by one pixel.
  Style_DrawFrame(dc, {10, 220, line.right + 1, line.top + 1});
  Style_DrawBranch(dc, {240, 220, 280, 260}, false);
  Style_DrawCheckBox(dc, {280, 220, 320, 260}, Check::kOn);
}

void PaintBar(ZDC dc) {
  Draw_Fill(dc, {0, 310, 460, 380}, Style_Color(SystemColor::kFace));
  Style_DrawGrip(dc, {2, 314, 12, 344});
  const Picture copy = Picture::FromTheme("edit-copy");
  const Picture pictures[] = {copy, Picture::FromTheme("edit-delete"),
                              copy.WithBadge(Picture::FromInitials("7")), Picture::FromInitials("Qt")};
  // The buttons are 30 wide and 32 apart, so the last ends at 270, before the separator at 274.
  // The second four repeat the same pictures in their disabled form.
  for (int i = 0; i < 8; ++i) {
    const ZRECT button = ZRECT::FromPositionAndSize({16 + 32 * i, 314}, {30, 30});
    Style_DrawToolButton(dc, button, i == 0 ? kStateHovered : i == 1 ? kStateSelected : 0);
    Draw_Picture(dc, pictures[i % 4], button.Inflated(-4, -4), {.disabled = i >= 4});
  }
  Style_DrawSeparator(dc, {274, 314, 280, 344});
  Style_DrawArrow(dc, {284, 321, 300, 337}, Direction::kDown);
  Style_DrawCloseMark(dc, {304, 321, 320, 337});
  Style_DrawSplitter(dc, {330, 314, 336, 376});
  Style_DrawTab(dc, {10, 350, 90, 376}, Direction::kDown, kStateSelected);
  Style_DrawTab(dc, {90, 350, 170, 376}, Direction::kDown, 0);
  Style_DrawTipPanel(dc, {350, 320, 440, 344});
}

void PaintShapes(ZDC dc) {
  const ZCOLOR ink = Style_Color(SystemColor::kWindowText);
  Draw_Path(dc, Path().AddRect({10, 390, 70, 430}, 8, 8), {ink, 2}, {Rgb(90, 160, 90)});
  // The path starts at the centre of the arc's rectangle, so closing it gives a wedge.
  Draw_Path(dc, Path().MoveTo({110, 410}).ArcTo({80, 390, 140, 430}, 30, 300).Close(), {ink, 0},
            {ink, Hatch::kCross});
  // Reaches from 50 to 100 and so overlaps both the green rectangle and the wedge, which must show
  // through.
  Draw_Fill(dc, {50, 400, 100, 420}, WithOpacity(Style_Color(SystemColor::kHighlight), 100));
  for (int i = 0; i < 5; ++i) {
    Draw_Line(dc, {150, 392.0 + 9 * i}, {220, 392.0 + 9 * i}, {ink, 1, Dashes(i)});
    Draw_Frame(dc, {230.0 + 15 * i, 390, 241.0 + 15 * i, 430}, ink);
  }
  Draw_Tiles(dc, Picture::FromTheme("flag"), {320, 390, 440, 430}, {320, 390});
}

void Copy() {
  ClipOffer offer;
  // The text is made by a function that also prints "rendered", so the output shows when the text
  // is asked for.
  offer.Add(CF_TEXT, [] { return Say("rendered"), "Grüße\nЖ"; });
  // The explicit length keeps the zero byte and the "b". Without it the string would end after the
  // "a".
  offer.Add(Clip_RegisterFormat("Showcase Format"), std::string("a\0b", 3));
  offer.AddPicture([] { return Canvas({3, 2}, Rgb(255, 0, 0)).ToPicture(); });
  offer.Commit();
  Say("copied");
}

void OpenOver(ZWND window) {
  Wnd_Activate(Wnd_Create({.className = "Showcase",
                           .text = "Over",
                           .rect = {50, 50, 250, 150},
                           .parent = window,
                           .kind = WindowKind::kTool}));
}

void ActivateBehindMessage(ZWND window) {
  // The message box runs a loop of its own until it is answered. That loop handles the second
  // callback, so the activation happens while the box is open. Both capture by value because this
  // function has returned by then.
  Loop_PostCallback([=] { Dlg_MessageBox(window, "A message", "Message"); });
  Loop_PostCallback([=] { Wnd_Activate(window), Say("activated"); });
}

void OpenDialog(ZWND owner) {
  Dlg_Run(platform::LoadModule("sampleenu4"), 1, owner,
          [](ZWND dialog, uint32_t message, uintptr_t wparam, intptr_t) {
            // IDs above `kIdCancel` belong to controls that leave the dialog open.
            if (message != WM_COMMAND || CommandId(wparam) > kIdCancel) return 0;
            // The focus must be read before `Dlg_End`, while the dialog still has it.
            Say("answered " + std::to_string(CommandId(wparam)) + " at " +
                std::to_string(Dlg_FocusedControlId(dialog)));
            Dlg_End(dialog, CommandId(wparam));
            return 0;
          });
}

void OnKey(ZWND window, uint32_t key) {
  if (key == VK_F2) OpenOver(window);
  if (key == VK_F3) Wnd_Activate(window);
  if (key == VK_F4) ActivateBehindMessage(window);
  if (key == VK_F5) Wnd_SetTimer(window, kAskTimer, 1500);
  // Posted, so that the handling of the key is finished before the modal dialog starts.
  if (key == VK_F6) Loop_PostCallback([=] { OpenDialog(window); });
  if (key == VK_F7) Wnd_SetTimer(window, kOpenTimer, 1500);
  // Copying and pasting return early and print their own line in place of a "key" line. The
  // comparison is exact, so Ctrl+Shift+C doesn't copy.
  if (Key_Modifiers() == kCtrlModifier && key == 'C') return Copy();
  if (Key_Modifiers() == kCtrlModifier && key == 'V')
    return Say("pasted " + Clip_GetData(CF_TEXT).value_or("no text") + " " +
               std::to_string(Clip_GetPicture().Size().width));
  // Shift, Ctrl and Alt print nothing by themselves. They show up as the second number of the key
  // pressed with them.
  if (key < VK_SHIFT || key > VK_MENU)
    Say("key " + std::to_string(key) + " " + std::to_string(Key_Modifiers()));
}

void ScrollTo(ZWND window, int32_t position) {
  Wnd_SetScrollPosition(window, Bar::kVertical, position);
  // Read back, because the scroll bar may have limited the position to its range. `scrolled` must
  // match what the bar shows.
  position = Wnd_GetScrollPosition(window, Bar::kVertical);
  // `std::exchange` stores the new position and returns the old one. Going from 0 to 30 gives 0 -
  // 30 = -30, which moves the content up.
  Wnd_Scroll(window, 0, std::exchange(scrolled, position) - position);
}

void DragOutline(ZWND window) {
  Overlay overlay(window);
  // Doesn't return until the drag has ended, so the overlay lives exactly as long as it is needed.
  const TrackEnd end = Wnd_TrackDrag(window, [&](const TrackStep& step) {
    overlay.ShowFrame(ZRECT::FromPositionAndSize(step.screenPoint, {120, 40}), 3);
    return true;
  });
  Say(end == TrackEnd::kReleased ? "dropped" : "not dropped");
}

intptr_t Procedure(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  switch (message) {
    case WM_PAINT:
      // The paint functions use fixed content coordinates. With `scrolled` at 100, the list at 220
      // appears at 120.
      Draw_Translate(GetPaintSurface(wparam), 0, -scrolled);
      for (const auto paint : {PaintTexts, PaintList, PaintBar, PaintShapes}) paint(GetPaintSurface(wparam));
      return 0;
    case WM_ACTIVATE:
      if (wparam) Say("active");
      return 0;
    case WM_SHOWWINDOW:
      if (!wparam) Say("hidden");
      return 0;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
      OnKey(window, static_cast<uint32_t>(wparam));
      return 0;
    case WM_CHAR:
      // The character is a single byte of the code page, while the output is UTF-8.
      Say("char " + platform::ToUtf8(std::string(1, static_cast<char>(wparam))));
      return 0;
    case WM_LBUTTONDOWN:
      DragOutline(window);
      return 0;
    case WM_MOUSEWHEEL:
      // One notch is 17 pixels, and a positive delta scrolls towards the top. Multiplying before
      // dividing keeps parts of a notch: half a notch still gives 8 pixels.
      ScrollTo(window, scrolled - GetWheelDelta(wparam) * 17 / kWheelNotch);
      return 0;
    case WM_VSCROLL:
      if (LowWord(wparam) == SB_THUMBTRACK) ScrollTo(window, GetScrollPosition(wparam));
      return 0;
    case WM_TIMER:
      // Timers repeat, so this one is stopped first to make it fire once.
      Wnd_KillTimer(window, wparam);
      if (wparam == kOpenTimer) {
        Mdi_SetState(Mdi_CreateFrame("Late", "Late", Wnd_CallDefault), WindowState::kNormal);
        return Say("opened"), 0;
      }
      Wnd_ActivateForOtherProgram(window);
      Say("asked");
      return 0;
    // Any window of this class that gets WM_CLOSE ends the whole program, because `Loop_Quit`
    // makes `Loop_Run` in `main` return.
    case WM_CLOSE:
      Say("closing");
      Loop_Quit();
      return 0;
    default:
      return Wnd_CallDefault(window, message, wparam, lparam);
  }
}

}  // namespace

int main() {
  Desk_InitializeProgram("showcase", "Showcase");
  // The class must be registered before the first window is created from it.
  Wnd_RegisterClass({.name = "Showcase", .procedure = Procedure});
  const ZWND window = Wnd_Create({.className = "Showcase",
                                  .text = "Showcase",
                                  .style = WS_VISIBLE | WS_VSCROLL | WS_BORDER,
                                  .rect = {10, 30, 486, 470}});
  Wnd_SetScrollRange(window, Bar::kVertical, {0, 400, 440});
  Wnd_SetCaret(window, {400, 10, 401, 28});
  // Gives the same tip for every point. Its rectangle covers the first row of `PaintList`, and its
  // text starts at 51 = 11 + 40, where that row's label starts. Change these numbers together with
  // the list.
  Wnd_SetTipProvider(window, [](ZPOINT) {
    return Tip{"A heading that is far too long for its line", {10, 220, 230, 240}, ZPOINT{51, 223}};
  });
  Wnd_SetFocus(window);
  Loop_SetMainWindow(window);
  const int code = Loop_Run();
  Desk_EndProgram();
  return code;
}
