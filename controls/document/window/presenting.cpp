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

constexpr std::chrono::milliseconds kIdleSlice{8};

// The last record in view, when its lines are not all broken yet.
RecordLayout* Unfinished(View& view) {
  if (view.Records().TextWidth() == 0) return nullptr;  // it has not been given its size yet
  RecordLayout& last = view.Records().Layout(view.GetViewport().VisibleRecords().back().index);
  return last.IsComplete() ? nullptr : &last;
}

}  // namespace

void DocumentWindow::Present() {
  if (!Exists() || is_painting_) return;
  CatchUp();
  Viewport& viewport = view_.GetViewport();
  const Presented before = std::exchange(presented_, {viewport.Left(),
                                                      viewport.VerticalOrigin(),
                                                      viewport.Leaps(),
                                                      VerticalPosition(),
                                                      viewport.ShowsFrozenHeaders(),
                                                      view_.GetSelection(),
                                                      CurrentHit(view_),
                                                      {view_.LastHit().record, view_.LastHit().offset}});
  const Presented now = presented_;
  const bool has_moved = now.left != before.left || now.origin != before.origin || now.leaps != before.leaps;
  if (has_moved) FollowScrolling(before);
  const bool is_text_changed = std::exchange(is_text_changed_, false);
  if (is_text_changed) Repaint();
  if (now.hit != before.hit) Wnd_Invalidate(Window());
  const bool shows_selection =
      options_.shows_selection && !(now.selection.IsEmpty() && before.selection.IsEmpty());
  if (shows_selection && now.selection != before.selection) Wnd_Invalidate(Window());
  PlaceCaret();
  view_.Prune();
  objects_.Prune();
  if (Unfinished(view_)) Wnd_SetTimer(Window(), kLayoutTimer, 0);
  Access_Changed(Window());
  if (now.visited_hit != before.visited_hit) Access_Say(Window(), SpokenLine(view_));
  if (!has_moved && !is_text_changed && now.vertical_position == before.vertical_position) return;
  SetOwnScrollBars();
  ReportPosition(Bar::kVertical);
  ReportPosition(Bar::kHorizontal);
}

// What stays in its place while the text moves can't be moved with the pixels.
void DocumentWindow::FollowScrolling(const Presented& before) {
  if (presented_.leaps != before.leaps || !is_updating_) return Repaint();
  defers_objects_ = options_.paints_objects_in_idle;
  const int64_t dx = before.left - presented_.left, dy = before.origin - presented_.origin;
  const ZSIZE size = view_.GetViewport().Size();
  if (wallpaper_.IsFixed() || before.had_frozen_headers || presented_.had_frozen_headers ||
      std::abs(dx) >= size.width || std::abs(dy) >= size.height) {
    return Wnd_Invalidate(Window());
  }
  Wnd_Scroll(Window(), static_cast<int32_t>(dx), static_cast<int32_t>(dy));
}

void DocumentWindow::Repaint() {
  defers_objects_ = false;
  Wnd_Invalidate(Window());
}

void DocumentWindow::PlaceCaret() {
  const bool has_caret = is_updating_ && view_.GetSelection().IsEmpty();
  Wnd_SetCaret(Window(), has_caret ? view_.CaretRect().value_or(ZRECT{}) : ZRECT{});
}

void DocumentWindow::SetUpdating(bool on) {
  if (std::exchange(is_updating_, on) == on) return;
  Wnd_SuspendPainting(Window(), !on);
  PlaceCaret();
}

void DocumentWindow::PaintNow() {
  if (!is_updating_) Wnd_SuspendPainting(Window(), false);
  Repaint();
  Wnd_Update(Window());
  if (!is_updating_) Wnd_SuspendPainting(Window(), true);
}

void DocumentWindow::Paint(ZDC surface, const ZRECT& area) {
  CatchUp();
  struct Painting {
    bool& flag;
    ~Painting() { flag = false; }
  } const painting{is_painting_ = true};

  Viewport& viewport = view_.GetViewport();
  Draw_Fill(surface, area, kPaper);
  controls::Wallpaper_Paint(wallpaper_, surface, area, viewport.Left(), viewport.VerticalOrigin());
  const PaintOptions options{.surface = surface,
                             .area = area,
                             .shows_codes = options_.shows_codes,
                             .margin = viewport.Margin(),
                             .paint_object = std::bind_front(&DocumentWindow::PaintObject, this, surface)};
  const Selection selection = options_.shows_selection ? view_.GetSelection() : Selection{};
  const bool is_object = selection.kind == Selection::Kind::kObject;
  const std::optional<HitPlace> hit = CurrentHit(view_);
  for (const Viewport::Visible& record : viewport.VisibleRecords()) {
    SelectedPart selected = is_object ? SelectedPart{} : selection.PartOf(record.index);
    if (hit && hit->record == record.index) selected.hit = hit->stretch;
    PaintRecord(options, view_.Records().Layout(record.index),
                {viewport.TextLeft(), record.top, viewport.ViewFrom(record.top)}, selected);
    if (!Exists()) return;
  }
  if (const auto rects = is_object ? ObjectRectsAt(view_, selection.start) : std::nullopt)
    controls::SizeHandles_Draw(rects->frame, surface, kHandleSize, false);
  if (view_.Records().IsEmptyPage()) PaintInvitation(surface);
}

// Beside the caret of an infobase that has no record yet.
void DocumentWindow::PaintInvitation(ZDC surface) {
  constexpr int32_t kGap = 4;
  constexpr ZCOLOR kQuietInk = Rgb(110, 110, 110);
  const std::optional<ZRECT> caret = view_.CaretRect();
  if (!caret || !MayType() || !editor_.GetStore().ShowsEveryRecord()) return;
  const ZRECT line{caret->right + kGap, caret->top, view_.GetViewport().Size().width, caret->bottom};
  const Font font = Font().WithSize(Font().Size() * zoom_ / 100);
  Draw_Label(surface, font, line, controls::Ctl_Text(msg::kTypeHere), kQuietInk, kEllipsis);
}

// A long record's lines are broken on, so that its scroll bar comes to tell the truth.
void DocumentWindow::LayOutSlice() {
  Wnd_KillTimer(Window(), kLayoutTimer);
  Operate([this] {
    const auto end = std::chrono::steady_clock::now() + kIdleSlice;
    RecordLayout* const layout = Unfinished(view_);
    while (layout && !layout->IsComplete() && std::chrono::steady_clock::now() < end) layout->LayOutMore();
  });
  if (Exists()) SetOwnScrollBars();
}

// One object at a time, so that input comes between two.
bool DocumentWindow::Idle() {
  if (is_key_down_ || !is_updating_ || waiting_objects_.empty()) return false;
  const std::shared_ptr<ShownObject> object = waiting_objects_.front().lock();
  waiting_objects_.erase(waiting_objects_.begin());
  if (object && !std::exchange(object->has_been_painted, true)) {
    Wnd_Invalidate(Window());
    Wnd_Update(Window());
  }
  return !waiting_objects_.empty();
}

}  // namespace document
