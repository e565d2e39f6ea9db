// How the window follows its view, and paints it.
#include <chrono>

#include "controls/document/painting/record_painter.h"
#include "controls/document/view/strings.enu.h"
#include "controls/document/window/document_window.h"
#include "controls/handles/size_handles.h"
#include "platform/desk/accessible.h"
#include "platform/desk/drawing.h"

namespace document {

using namespace desk;

namespace {

// The clock is checked between parts, so a part that has begun is finished even if it runs past
// this limit.
constexpr std::chrono::milliseconds kIdleSlice{8};

// The last record in view, when its lines are not all broken yet.
RecordLayout* Unfinished(View& view) {
  if (view.Records().TextWidth() == 0) return nullptr;  // it has not been given its size yet
  RecordLayout& last = view.Records().GetLayout(view.GetViewport().VisibleRecords().back().index);
  return last.IsComplete() ? nullptr : &last;
}

}  // namespace

// Compares the view with the state that the previous call stored, and updates only what differs.
// While `Paint` runs, `isPainting_` makes this return at once.
void DocumentWindow::Present() {
  if (!Exists() || isPainting_) return;
  ApplyPendingChanges();
  Viewport& viewport = view_.GetViewport();
  // The new state is stored before anything reacts to it, because `FollowScrolling` reads the new
  // values from `presented_` and gets the old ones as its argument.
  const PresentedState before =
      std::exchange(presented_, {viewport.Left(), viewport.VerticalOrigin(), viewport.JumpCount(),
                                 VerticalPosition(), viewport.ShowsFrozenHeaders(), view_.GetSelection(),
                                 FindCurrentHit(view_), CaretContext::ReadFrom(view_)});
  const PresentedState now = presented_;
  const bool hasMoved = now.left != before.left || now.origin != before.origin || now.leaps != before.leaps;
  if (hasMoved) FollowScrolling(before);
  // This comes after `FollowScrolling`, which may have turned on the deferral of objects.
  // `Repaint` turns it off again.
  const bool isTextChanged = std::exchange(isTextChanged_, false);
  if (isTextChanged) Repaint();
  if (now.hit != before.hit) Wnd_Invalidate(Window());
  // Two empty selections differ only in the caret, which `PlaceCaret` moves without a repaint.
  const bool showsSelection =
      options_.showsSelection && !(now.selection.IsEmpty() && before.selection.IsEmpty());
  if (showsSelection && now.selection != before.selection) Wnd_Invalidate(Window());
  PlaceCaret();
  view_.FreeUnusedRecords();
  objects_.Prune();
  // `LayOutInIdle` stops this timer, and each call here that still finds an unfinished record
  // starts it again, so the layout goes on in slices.
  if (Unfinished(view_)) Wnd_SetTimer(Window(), kLayoutTimer, 0);
  Access_NotifyChanged(Window());
  CaretContext atCaret = now.atCaret;
  // With the old link copied into the new context, `DescribeCaretChange` sees no change of link. A
  // search hit or a note is still announced.
  if (spokenText_.IsCaretSetByReader(now.selection))
    atCaret.link = before.atCaret.link;  // it is reading the text
  const std::string news = DescribeCaretChange(view_, before.atCaret, atCaret);
  if (!news.empty()) Access_Announce(Window(), news);
  if (!hasMoved && !isTextChanged && now.verticalPosition == before.verticalPosition) return;
  SetOwnScrollBars();
  ReportPosition(Bar::kVertical);
  ReportPosition(Bar::kHorizontal);
}

// Says the line to which a command has led the caret (`Lead`). Without the focus there is nothing to say:
// screen readers read a window when it gets that.
void DocumentWindow::AnnounceCaretLocation() {
  ApplyPendingChanges();
  const tagTAVID before = std::exchange(navigationStart_, std::nullopt).value_or(tagTAVID{});
  if (Wnd_GetFocus() == Window() && view_.GetViewPosition().caretRecord != before)
    Access_Announce(Window(), GetLineAtCaret(view_));
}

// What stays in its place while the text moves can't be moved with the pixels.
void DocumentWindow::FollowScrolling(const PresentedState& before) {
  // After a jump, or while updating is off, everything is painted anew, objects included. Only
  // other moves may leave objects for `Idle`.
  if (presented_.leaps != before.leaps || !isUpdating_) return Repaint();
  defersObjects_ = options_.paintsObjectsInIdle;
  // Old minus new, because the pixels move against the view: if the origin goes from 100 to 130,
  // `dy` is -30 and the text moves up.
  const int64_t dx = before.left - presented_.left, dy = before.origin - presented_.origin;
  const ZSIZE size = view_.GetViewport().Size();
  // A shift by the whole width or height leaves no pixels to reuse, for example 600 in a window
  // 600 high.
  if (wallpaper_.IsFixed() || before.hadFrozenHeaders || presented_.hadFrozenHeaders ||
      std::abs(dx) >= size.width || std::abs(dy) >= size.height) {
    // Not `Repaint`, which would switch off the deferral of objects set above.
    return Wnd_Invalidate(Window());
  }
  Wnd_Scroll(Window(), static_cast<int32_t>(dx), static_cast<int32_t>(dy));
}

void DocumentWindow::Repaint() {
  defersObjects_ = false;
  Wnd_Invalidate(Window());
}

void DocumentWindow::PlaceCaret() {
  const bool hasCaret = isUpdating_ && view_.GetSelection().IsEmpty();
  Wnd_SetCaret(Window(), hasCaret ? view_.CaretRect().value_or(ZRECT{}) : ZRECT{});
}

void DocumentWindow::SetUpdating(bool on) {
  // A repeated call with the same value ends here, so painting isn't suspended twice.
  if (std::exchange(isUpdating_, on) == on) return;
  Wnd_SuspendPainting(Window(), !on);
  PlaceCaret();
}

void DocumentWindow::PaintNow() {
  // Lifts the suspension for this one painting. `isUpdating_` stays false meanwhile, so the last
  // line knows to restore it.
  if (!isUpdating_) Wnd_SuspendPainting(Window(), false);
  Repaint();
  Wnd_PaintNow(Window());
  if (!isUpdating_) Wnd_SuspendPainting(Window(), true);
}

void DocumentWindow::Paint(ZDC surface, const ZRECT& area) {
  ApplyPendingChanges();
  // The assignment yields `isPainting_` itself, to which `flag` is bound. The destructor therefore
  // clears the member on every way out, including the early return in the loop.
  struct Painting {
    bool& flag;
    ~Painting() { flag = false; }
  } const painting{isPainting_ = true};

  Viewport& viewport = view_.GetViewport();
  Draw_Fill(surface, area, kPaperColor);
  controls::Wallpaper_Paint(wallpaper_, surface, area, viewport.Left(), viewport.VerticalOrigin());
  const PaintOptions options{.surface = surface,
                             .area = area,
                             .showsCodes = options_.showsCodes,
                             .margin = viewport.Margin(),
                             .paintObject = std::bind_front(&DocumentWindow::PaintObject, this, surface)};
  const Selection selection = options_.showsSelection ? view_.GetSelection() : Selection{};
  const bool isObject = selection.kind == Selection::Kind::kObject;
  const std::optional<HitLocation> hit = FindCurrentHit(view_);
  for (const Viewport::Visible& record : viewport.VisibleRecords()) {
    // A selected object is marked by its handles after the loop, so the records are then painted
    // without selected text.
    SelectedPart selected = isObject ? SelectedPart{} : selection.GetSelectedPart(record.index);
    if (hit && hit->record == record.index) selected.hit = hit->stretch;
    PaintRecord(options, view_.Records().GetLayout(record.index),
                {viewport.TextLeft(), record.top, viewport.GetViewInRecord(record.top)}, selected);
    // `PaintRecord` can call back into `PaintObject`, so the window is checked after each record
    // before painting goes on.
    if (!Exists()) return;
  }
  if (const auto rects = isObject ? GetObjectRects(view_, selection.start) : std::nullopt)
    controls::SizeHandles_Draw(rects->frame, surface, kHandleSize, false);
  if (view_.Records().IsEmptyPage()) PaintEmptyHint(surface);
}

// Beside the caret of an infobase that has no record yet.
void DocumentWindow::PaintEmptyHint(ZDC surface) {
  constexpr int32_t kGap = 4;
  constexpr ZCOLOR kQuietInk = Rgb(110, 110, 110);
  const std::optional<ZRECT> caret = view_.CaretRect();
  // A page can also be empty because the records shown are restricted, and then the hint would be
  // wrong.
  if (!caret || !CanType() || !editor_.GetStore().ShowsAllRecords()) return;
  const ZRECT line{caret->right + kGap, caret->top, view_.GetViewport().Size().width, caret->bottom};
  // The zoom is a percentage: size 12 at zoom 150 gives 18.
  const Font font = Font().WithSize(Font().Size() * zoom_ / 100);
  Draw_Label(surface, font, line, controls::Ctl_Text(msg::kTypeHere), kQuietInk, kEllipsis);
}

// A long record's lines are broken on, so that its scroll bar comes to tell the truth.
void DocumentWindow::LayOutInIdle() {
  Wnd_KillTimer(Window(), kLayoutTimer);
  UpdateView([this] {
    const auto end = std::chrono::steady_clock::now() + kIdleSlice;
    RecordLayout* const layout = Unfinished(view_);
    while (layout && !layout->IsComplete() && std::chrono::steady_clock::now() < end)
      layout->LayOutNextPart();
  });
  // More lines can change the record's height without a move or a text change, and in that case
  // `Present` returns before it sets the scroll bars.
  if (Exists()) SetOwnScrollBars();
}

// One object at a time, so that input comes between two.
bool DocumentWindow::Idle() {
  if (isKeyDown_ || !isUpdating_ || waitingObjects_.empty()) return false;
  // The list holds weak pointers. An object that has been released locks to null and is just
  // removed, and one that has already been painted doesn't cause another painting.
  const std::shared_ptr<ShownObject> object = waitingObjects_.front().lock();
  waitingObjects_.erase(waitingObjects_.begin());
  if (object && !std::exchange(object->hasBeenPainted, true)) {
    Wnd_Invalidate(Window());
    Wnd_PaintNow(Window());
  }
  return !waitingObjects_.empty();
}

}  // namespace document
