// The ruler's window and its exported functions.
#include "controls/ruler/ruler_window.h"

#include <utility>

#include "controls/base/control.h"
#include "controls/base/library_startup.h"
#include "controls/ruler/painter.h"
#include "platform/desk/keys.h"

namespace controls {
namespace {

using ruler::RulerSettings;

// Smaller values are refused because the painter divides by the distance between the steps of the
// scale, which shrinks with the zoom.
constexpr int32_t kMinZoom = 10;

// Connects the window to the model: messages become calls of the model, and changes lead to a
// repaint and an event. The exported functions below work on the public members directly.
class Ruler : public Control {
 public:
  static constexpr const char* kClass = kRulerClass;
  using Control::Control;

  intptr_t HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) override {
    switch (message) {
      case desk::WM_SIZE:
        Set(model.settings.width, desk::GetSizeParam(lparam).width);
        return 0;
      case desk::WM_PAINT:
        ruler::PaintRuler(desk::GetPaintSurface(wparam), model, showsDistances_);
        return 0;
      case desk::WM_MOUSEMOVE:
        desk::Wnd_SetCursor(Window(), !isReadOnly && model.FindBoundaryAt(desk::GetPointParam(lparam))
                                          ? desk::Cursor::kSizeWestEast
                                          : desk::Cursor::kArrow);
        return 0;
      case desk::WM_LBUTTONDOWN:
      // The second of two quick clicks can arrive as a double click. Treating it as a press makes
      // each click on a button count.
      case desk::WM_LBUTTONDBLCLK:
        // While `Track` is running, another press must not replace the drag in progress.
        if (!isReadOnly && !model.CurrentDrag()) OnPress(desk::GetPointParam(lparam));
        return 0;
      default:
        return desk::Wnd_CallDefault(Window(), message, wparam, lparam);
    }
  }

  // Both functions repaint the ruler if something has changed, and return true in that case.
  bool RepaintIf(bool hasChanged) const {
    if (hasChanged) desk::Wnd_Invalidate(Window());
    return hasChanged;
  }
  // Stores the value first and compares the old one with it afterwards, so setting the same value
  // again doesn't repaint.
  bool Set(int32_t& member, int32_t value) const { return RepaintIf(std::exchange(member, value) != value); }

  ruler::RulerModel model;
  // The window in which the vertical guide line is shown during a drag.
  ZWND buddy = nullptr;
  bool isReadOnly = false;
  RULEREVENTPROC proc = nullptr;
  void* user = nullptr;

 private:
  // A press either takes effect at once, as on a button, or starts a drag. A drag is followed to
  // its end before this function returns. `EndDrag` is called even after `Cancel`, since it
  // finishes the drag and tells which event is due, if any. The event handler comes last, when the
  // model is in its final state, because it may read the new format from the ruler.
  void OnPress(ZPOINT point) {
    uint32_t event = model.Press(point);
    if (model.CurrentDrag()) {
      if (!Track(point)) model.Cancel();
      event = model.EndDrag();
    }
    desk::Wnd_Invalidate(Window());
    if (event != 0 && proc && desk::Wnd_Exists(Window())) proc(user, event);
  }

  // Follows the mouse until the drag ends. Returns true if the user has released the button, and false if the
  // drag was canceled.
  bool Track(ZPOINT last) {
    // If another window has captured the mouse, the drag can't be followed. Returning false makes
    // `OnPress` cancel it.
    const ZWND captor = desk::Wnd_GetCapture();
    if (captor && captor != Window()) return false;
    desk::Overlay guide(Window());
    // Checks the Alt key and the right mouse button anew at every step, so the user can switch
    // between scale and distances in the middle of a drag.
    const auto show = [&] {
      showsDistances_ = desk::Key_IsDown(desk::VK_MENU) || desk::Key_IsDown(desk::VK_RBUTTON);
      ShowGuide(guide);
      desk::Wnd_Invalidate(Window());
    };
    // Shows the guide as soon as the button is pressed, before the mouse has moved.
    show();
    const desk::TrackEnd end = desk::Wnd_TrackDrag(Window(), [&](const desk::TrackStep& step) {
      // A click without a drag must not move the mark. `MoveTo` would make a mark between two steps of the
      // scale jump to one of them.
      if (std::exchange(last, step.point) != step.point) model.MoveTo(step.point);
      show();
      return true;
    });
    // Brings the scale back. The repaint for it is requested by `OnPress`.
    showsDistances_ = false;
    return end == desk::TrackEnd::kReleased;
  }

  // Places a line one pixel wide over the full height of the buddy. The position from the model is
  // used unchanged as a client coordinate of the buddy. The line is hidden if there is no position
  // or if it is outside the buddy.
  void ShowGuide(desk::Overlay& guide) const {
    const ZRECT client = desk::Wnd_GetClientRect(buddy);
    const std::optional<int32_t> x = model.GuideX();
    if (!x || !client.Contains({*x, 0})) return guide.Hide();
    const ZRECT line = desk::Wnd_ToScreen(buddy, ZRECT{*x, 0, *x + 1, client.bottom});
    guide.ShowBars({&line, 1});
  }

  bool showsDistances_ = false;
};

// Reads any int32_t member of the settings. The zoom and the unit are nested in `scale`, which a
// pointer to a member of `RulerSettings` can't reach, so they have functions of their own.
int32_t Get(ZWND window, int32_t RulerSettings::*member) {
  return GetFromControl<Ruler>(window, [&](Ruler& ruler) { return ruler.model.settings.*member; });
}

// Returns 1 if the value has changed and the ruler will be repainted, otherwise 0.
int32_t Set(ZWND window, int32_t RulerSettings::*member, int32_t value) {
  return GetFromControl<Ruler>(window,
                               [&](Ruler& ruler) { return ruler.Set(ruler.model.settings.*member, value); });
}

}  // namespace

// Registers the window class, so it has to run before a ruler can be created.
void StartRuler() {
  RegisterControl({Ruler::kClass, ControlProc<Ruler>, desk::SystemColor::kFace});
}

}  // namespace controls

using controls::CallControl;
using controls::Get;
using controls::GetFromControl;
using controls::Ruler;
using controls::RulerSettings;
using controls::Set;

// Without a handler the user pointer has no purpose, so it is cleared too.
void Ruler_SetEventHandler(ZWND window, RULEREVENTPROC proc, void* user) {
  CallControl<Ruler>(window, [&](Ruler& ruler) {
    ruler.proc = proc;
    ruler.user = proc ? user : nullptr;
  });
}

// Either pointer may be null if the caller doesn't need that value.
void Ruler_GetEventHandler(ZWND window, RULEREVENTPROC* proc, void** user) {
  if (proc) *proc = GetFromControl<Ruler>(window, [](Ruler& ruler) { return ruler.proc; });
  if (user) *user = GetFromControl<Ruler>(window, [](Ruler& ruler) { return ruler.user; });
}

// Doesn't repaint, because the buddy has no influence on the ruler's own picture.
int32_t Ruler_SetBuddyWnd(ZWND window, ZWND buddy) {
  return GetFromControl<Ruler>(window,
                               [&](Ruler& ruler) { return std::exchange(ruler.buddy, buddy) != buddy; });
}

ZWND Ruler_GetBuddyWnd(ZWND window) {
  return GetFromControl<Ruler>(window, [](Ruler& ruler) { return ruler.buddy; });
}

// Paints at once instead of waiting for the next paint message, so that the ruler keeps up with
// text that is being scrolled. The result is 1 even if nothing has changed.
int32_t Ruler_HScroll(ZWND window, int32_t scrolled) {
  if (Set(window, &RulerSettings::scrolled, scrolled)) desk::Wnd_PaintNow(window);
  return 1;
}

int32_t Ruler_SetZoom(ZWND window, int32_t percent) {
  if (percent < controls::kMinZoom) return 0;
  return GetFromControl<Ruler>(
      window, [&](Ruler& ruler) { return ruler.Set(ruler.model.settings.scale.zoom, percent); });
}

int32_t Ruler_GetZoom(ZWND window) {
  return GetFromControl<Ruler>(window, [](Ruler& ruler) { return ruler.model.settings.scale.zoom; });
}

// The unit is an index into `kUnits`, which the painter uses without a further check, so invalid
// values have to be stopped here.
int32_t Ruler_SetUnits(ZWND window, int32_t unit) {
  if (unit < 0 || unit >= std::ssize(controls::ruler::kUnits)) return 0;
  return GetFromControl<Ruler>(
      window, [&](Ruler& ruler) { return ruler.Set(ruler.model.settings.scale.unit, unit); });
}

int32_t Ruler_GetUnits(ZWND window) {
  return GetFromControl<Ruler>(window, [](Ruler& ruler) { return ruler.model.settings.scale.unit; });
}

int32_t Ruler_SetMostTextWidth(ZWND window, int32_t twips) {
  return Set(window, &RulerSettings::maxTextWidth, twips);
}

int32_t Ruler_GetHeight(ZWND) {
  return controls::ruler::kHeight;
}

// Affects later presses and the cursor. A drag that is already running continues.
void Ruler_SetReadOnly(ZWND window, int32_t on) {
  CallControl<Ruler>(window, [&](Ruler& ruler) { ruler.isReadOnly = on != 0; });
}

// Returns -1 for true, unlike the other functions here, which return 1.
int32_t Ruler_GetReadOnly(ZWND window) {
  return GetFromControl<Ruler>(window, [](Ruler& ruler) { return ruler.isReadOnly ? -1 : 0; });
}

int32_t Ruler_IsTracking(ZWND window) {
  return GetFromControl<Ruler>(window, [](Ruler& ruler) { return ruler.model.CurrentDrag().has_value(); });
}

int32_t Ruler_SetParaFormat(ZWND window, const tagTAVPARA* format) {
  return GetFromControl<Ruler>(
      window, [&](Ruler& ruler) { return ruler.RepaintIf(ruler.model.SetParaFormat(*format)); });
}

// The mask is cleared first, so the caller finds no valid properties if the ruler isn't reached.
void Ruler_GetParaFormat(ZWND window, tagTAVPARA* format) {
  format->mask = 0;
  CallControl<Ruler>(window, [&](Ruler& ruler) { ruler.model.GetParaFormat(format); });
}

int32_t Ruler_SetTableFormat(ZWND window, const tagTAVTABLE* format) {
  return GetFromControl<Ruler>(
      window, [&](Ruler& ruler) { return ruler.RepaintIf(ruler.model.SetTableFormat(*format)); });
}

void Ruler_GetTableFormat(ZWND window, tagTAVTABLE* format) {
  format->mask = 0;
  CallControl<Ruler>(window, [&](Ruler& ruler) { ruler.model.GetTableFormat(format); });
}

// The limit keeps the count within the array of merged columns, which is read up to this count
// elsewhere.
int32_t Ruler_SetTableCols(ZWND window, int32_t count) {
  return Set(window, &RulerSettings::columnCount, std::clamp(count, 0, TAVTABLE_MAX_COLUMNS));
}

int32_t Ruler_GetTableCols(ZWND window) {
  return Get(window, &RulerSettings::columnCount);
}

// The column is stored without a check, so it can be outside the table.
int32_t Ruler_SetTableCol(ZWND window, int32_t column) {
  return Set(window, &RulerSettings::caretColumn, column);
}

int32_t Ruler_GetTableCol(ZWND window) {
  return Get(window, &RulerSettings::caretColumn);
}

int32_t Ruler_SetHeaderCols(ZWND window, int32_t count) {
  return Set(window, &RulerSettings::headerColumns, count);
}

int32_t Ruler_GetHeaderCols(ZWND window) {
  return Get(window, &RulerSettings::headerColumns);
}

// Entries beyond the maximum are ignored, and those from `count` on keep their values. A count of
// zero or less changes nothing.
int32_t Ruler_SetTableMergedCols(ZWND window, const int32_t* merged, int32_t count) {
  return GetFromControl<Ruler>(window, [&](Ruler& ruler) {
    bool hasChanged = false;
    // The operator |= evaluates its right side each time, so all entries are stored even after the
    // first change has been found.
    for (int32_t i = 0; i < std::min(count, TAVTABLE_MAX_COLUMNS); ++i)
      hasChanged |= ruler.Set(ruler.model.settings.merged[i], merged[i]);
    return hasChanged;
  });
}

// The array must have room for as many entries as the table has columns. A caller can pass null
// first to get that number.
int32_t Ruler_GetTableMergedCols(ZWND window, int32_t* merged) {
  return GetFromControl<Ruler>(window, [&](Ruler& ruler) {
    const RulerSettings& settings = ruler.model.settings;
    if (merged) std::copy_n(settings.merged.begin(), settings.columnCount, merged);
    return settings.columnCount;
  });
}
