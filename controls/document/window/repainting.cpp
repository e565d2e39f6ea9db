// Updates the document window and its host after the view has changed, and paints the window.
#include <chrono>

#include "controls/document/painting/record_painter.h"
#include "controls/document/view/strings.enu.h"
#include "controls/document/window/document_window.h"
#include "controls/handles/resize_handles.h"
#include "platform/desk/accessibility.h"
#include "platform/desk/drawing.h"

namespace document {

using namespace desk;

namespace {

constexpr std::chrono::milliseconds kIdleSlice{8};

// Returns the last record in view if its line layout isn't complete yet, else null.
RecordLayout* FindIncompleteRecord(DocumentViewModel& view) {
  if (view.Records().TextWidth() == 0) return nullptr;  // the window doesn't have a size yet
  RecordLayout& last = view.Records().GetLayout(view.GetViewport().VisibleRecords().back().index);
  return last.IsComplete() ? nullptr : &last;
}

}  // namespace

void DocumentWindow::UpdateWindowAndHost() {
  if (!Exists() || isPainting_) return;
  ApplyPendingChanges();
  Viewport& viewport = view_.GetViewport();
  const PresentedState before =
      std::exchange(presented_, {viewport.HorizontalOrigin(), viewport.VerticalOrigin(), viewport.JumpCount(),
                                 VerticalPosition(), viewport.ShowsFrozenHeaders(), view_.GetSelection(),
                                 FindCurrentHit(view_), CaretContext::ReadFrom(view_)});
  const PresentedState now = presented_;
  const bool hasMoved = now.left != before.left || now.origin != before.origin || now.jumps != before.jumps;
  if (hasMoved) FollowScrolling(before);
  const bool isTextChanged = std::exchange(isTextChanged_, false);
  if (isTextChanged) Repaint();
  if (now.hit != before.hit) Wnd_Invalidate(Window());
  const bool showsSelection =
      options_.showsSelection && !(now.selection.IsEmpty() && before.selection.IsEmpty());
  if (showsSelection && now.selection != before.selection) Wnd_Invalidate(Window());
  PlaceCaret();
  view_.FreeUnusedRecords();
  objects_.ReleaseUnusedObjects();
  if (FindIncompleteRecord(view_)) Wnd_SetTimer(Window(), kLayoutTimer, 0);
  Access_NotifyInfoChanged(Window());
  CaretContext atCaret = now.atCaret;
  // If a screen reader moved the caret in order to read the text, don't announce links.
  if (spokenText_.IsCaretSetByReader(now.selection)) atCaret.link = before.atCaret.link;
  const std::string announcement = DescribeCaretChange(view_, before.atCaret, atCaret);
  if (!announcement.empty()) Access_Announce(Window(), announcement);
  if (!hasMoved && !isTextChanged && now.verticalPosition == before.verticalPosition) return;
  SetOwnScrollBars();
  ReportScrollPosition(Bar::kVertical);
  ReportScrollPosition(Bar::kHorizontal);
}

// Makes screen readers read the line to which `Navigate` has moved the caret, if the caret is now in another
// record. This isn't necessary if the window doesn't have the focus, because screen readers read the window
// when it gets the focus.
void DocumentWindow::AnnounceCaretLocation() {
  ApplyPendingChanges();
  const tagTAVID before = std::exchange(navigationStart_, std::nullopt).value_or(tagTAVID{});
  if (Wnd_GetFocus() == Window() && view_.GetViewPosition().caretRecord != before)
    Access_Announce(Window(), GetLineAtCaret(view_));
}

// Scrolls the pixels of the window by the distance that the view has moved. If some parts don't scroll, such
// as a fixed wallpaper or frozen table headers, the window is repainted instead.
void DocumentWindow::FollowScrolling(const PresentedState& before) {
  if (presented_.jumps != before.jumps || !isUpdating_) return Repaint();
  defersObjects_ = options_.paintsObjectsInIdle;
  const int64_t dx = before.left - presented_.left, dy = before.origin - presented_.origin;
  const ZSIZE size = view_.GetViewport().Size();
  if (wallpaper_.IsFixed() || before.hadFrozenHeaders || presented_.hadFrozenHeaders ||
      std::abs(dx) >= size.width || std::abs(dy) >= size.height) {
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

void DocumentWindow::SetRepaintingEnabled(bool on) {
  if (std::exchange(isUpdating_, on) == on) return;
  Wnd_SuspendPainting(Window(), !on);
  PlaceCaret();
}

void DocumentWindow::PaintNow() {
  if (!isUpdating_) Wnd_SuspendPainting(Window(), false);
  Repaint();
  Wnd_PaintNow(Window());
  if (!isUpdating_) Wnd_SuspendPainting(Window(), true);
}

void DocumentWindow::Paint(ZDC surface, const ZRECT& area) {
  ApplyPendingChanges();
  struct Painting {
    bool& flag;
    ~Painting() { flag = false; }
  } const painting{isPainting_ = true};

  Viewport& viewport = view_.GetViewport();
  Draw_Fill(surface, area, kPaperColor);
  controls::Wallpaper_Paint(wallpaper_, surface, area, viewport.HorizontalOrigin(),
                            viewport.VerticalOrigin());
  const PaintOptions options{.surface = surface,
                             .area = area,
                             .showsCodes = options_.showsCodes,
                             .margin = viewport.Margin(),
                             .paintObject = std::bind_front(&DocumentWindow::PaintObject, this, surface)};
  const Selection selection = options_.showsSelection ? view_.GetSelection() : Selection{};
  const bool isObject = selection.kind == Selection::Kind::kObject;
  const std::optional<HitLocation> hit = FindCurrentHit(view_);
  for (const Viewport::Visible& record : viewport.VisibleRecords()) {
    SelectedPart selected = isObject ? SelectedPart{} : selection.GetSelectedPart(record.index);
    if (hit && hit->record == record.index) selected.hit = hit->stretch;
    PaintRecord(options, view_.Records().GetLayout(record.index),
                {viewport.TextLeft(), record.top, viewport.GetViewInRecord(record.top)}, selected);
    if (!Exists()) return;
  }
  if (const auto rects = isObject ? GetObjectRects(view_, selection.start) : std::nullopt)
    controls::SizeHandles_Draw(rects->frame, surface, kHandleSize, false);
  if (view_.Records().IsEmptyPage()) PaintEmptyHint(surface);
}

// If the infobase has no records yet, displays a hint next to the caret, which says that the user can type
// there.
void DocumentWindow::PaintEmptyHint(ZDC surface) {
  constexpr int32_t kGap = 4;
  constexpr ZCOLOR kHintColor = Rgb(110, 110, 110);
  const std::optional<ZRECT> caret = view_.CaretRect();
  if (!caret || !CanType() || !editor_.GetRecordWriter().ShowsAllRecords()) return;
  const ZRECT line{caret->right + kGap, caret->top, view_.GetViewport().Size().width, caret->bottom};
  const Font font = Font().WithSize(Font().Size() * zoom_ / 100);
  Draw_Label(surface, font, line, controls::Ctl_Text(msg::kTypeHere), kHintColor, kEllipsis);
}

// Continues the line layout of a long record in the background, so that the scroll bar shows the record's
// actual height.
void DocumentWindow::LayOutInIdle() {
  Wnd_KillTimer(Window(), kLayoutTimer);
  UpdateView([this] {
    const auto end = std::chrono::steady_clock::now() + kIdleSlice;
    RecordLayout* const layout = FindIncompleteRecord(view_);
    while (layout && !layout->IsComplete() && std::chrono::steady_clock::now() < end)
      layout->LayOutNextPart();
  });
  if (Exists()) SetOwnScrollBars();
}

// Paints only one of the waiting objects in each call, so that user input isn't delayed.
bool DocumentWindow::DoIdleWork() {
  if (isKeyDown_ || !isUpdating_ || waitingObjects_.empty()) return false;
  const std::shared_ptr<EmbeddedObject> object = waitingObjects_.front().lock();
  waitingObjects_.erase(waitingObjects_.begin());
  if (object && !std::exchange(object->hasBeenPainted, true)) {
    Wnd_Invalidate(Window());
    Wnd_PaintNow(Window());
  }
  return !waitingObjects_.empty();
}

}  // namespace document
