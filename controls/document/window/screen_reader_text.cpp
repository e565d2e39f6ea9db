/*
 * Turns the records around the view into one flat text for screen readers, and offsets in that
 * text back into document positions. `DescribeText` first has `UpdateSpokenRange` keep or move the
 * start and end, then appends the visible characters one by one and stores the position of each in
 * `positions_`. `MoveCaret` and `GetCharacterRect` look offsets up in that table, so they depend
 * on the latest `DescribeText` call. For announcements, `CaretContext` captures what the caret
 * touches, and `DescribeCaretChange` compares two such captures.
 */
#include "controls/document/window/screen_reader_text.h"

#include "controls/document/view/caret_movement.h"
#include "controls/document/view/text_coordinates.h"
#include "controls/document/window/strings.enu.h"
#include "controls/errors/exceptions_and_error_codes.h"

namespace document {
namespace {

// Screen readers get the text in view, and at most this many characters before it.
constexpr uint32_t kMaxBefore = 4000;
// Minimum and maximum length of the text that screen readers get after the text in view, in characters. When
// they read aloud, they stop at the end of this text.
constexpr uint32_t kMinAfter = 15'000, kMaxAfter = 25'000;
// Replaces `kMaxBefore` while a screen reader moves the caret.
constexpr uint32_t kMaxBeforeWhileReading = 100'000;
// For the limits above, a shorter record counts as this many characters, because loading a record takes time.
constexpr uint32_t kMinPerRecord = 40;
constexpr double kTwipsPerPoint = 20;

// One character always becomes exactly one, which keeps offsets in the spoken text equal to
// indexes in `positions_`.
char ToSpokenCharacter(char c) {
  if (c == kEndMark || c == kLineBreak) return '\n';
  return IsControl(c) && c != kTab ? ' ' : c;
}

void ForEachVisible(const RecordLayout& layout, CharacterRange stretch,
                    const std::function<void(const TextLocation&)>& visit) {
  // The location is taken by value so that the inner loop can advance it, up to the end of the run
  // or of the stretch, whichever comes first.
  layout.Text().ForEachRun(stretch.from, stretch.to, [&](TextLocation place) {
    for (; place.offset < std::min(place.RunEnd(), stretch.to); ++place.offset)
      if (!layout.IsHidden(place)) visit(place);
    return true;
  });
}

Position GetTopPosition(DocumentViewModel& view) {
  Viewport& viewport = view.GetViewport();
  const Viewport::Visible top = viewport.VisibleRecords().front();
  return {top.index,
          view.Records().GetLayout(top.index).FindLineAt(0, viewport.GetViewInRecord(top.top).top).Start()};
}

Position GetBottomPosition(DocumentViewModel& view) {
  Viewport& viewport = view.GetViewport();
  const Viewport::Visible last = viewport.VisibleRecords().back();
  const Box shown = viewport.GetViewInRecord(last.top);
  // The bottom edge is exclusive, so the last row of pixels in view is one above it. At the edge
  // itself, the next line could be found.
  return {last.index, view.Records().GetLayout(last.index).FindLineAt(shown.right, shown.bottom - 1).End()};
}

// Returns how many characters a record outside the view adds to the length that the constants above limit.
uint32_t GetLengthForLimit(DocumentViewModel& view, uint32_t record) {
  return std::max(view.Records().Text(record).Length(), kMinPerRecord);
}

// Returns false if `to` is before `from`. The first of several records counts in full, whatever
// the offset in it: from offset 30 in a record of 100 characters, past a record of 20, to offset
// 10 in the next gives 100 + 40 + 10 = 150.
bool IsNear(DocumentViewModel& view, Position from, Position to, uint32_t most) {
  uint32_t distance = 0;
  for (; from.record < to.record && distance <= most; from = {from.record + 1})
    distance += GetLengthForLimit(view, from.record);
  return from <= to && distance + to.offset - from.offset <= most;
}

// Returns a position about half of `kMaxBefore` before `position`. This allows the view to move in both
// directions before the text needs a new start.
Position ChooseStartBefore(DocumentViewModel& view, Position position) {
  constexpr uint32_t kWanted = kMaxBefore / 2;
  if (position.offset > kWanted) return {position.record, position.offset - kWanted};
  uint32_t distance = position.offset;
  // Only whole records are added. From offset 500, with records of 1000 and 800 characters before
  // it, the distance is 1500 and then 2300, so the text starts with the nearer record.
  while (position.record > 0 && (distance += GetLengthForLimit(view, position.record - 1)) <= kWanted)
    --position.record;
  return {position.record};
}

Position ChooseEndAfter(DocumentViewModel& view, Position position) {
  // Halfway between the limits, 20,000, so the view can move about 5,000 characters either way
  // before a new end is needed.
  uint32_t wanted = (kMinAfter + kMaxAfter) / 2;
  while (true) {
    const uint32_t length = view.Records().Text(position.record).Length();
    if (length - position.offset > wanted) return {position.record, position.offset + wanted};
    // The inner `std::min` keeps the unsigned value from wrapping below zero. A record with 10
    // characters left uses up 40.
    wanted -= std::min(wanted, std::max(length - position.offset, kMinPerRecord));
    if (wanted == 0 || position.record + 1 == view.Records().Count()) return {position.record, length};
    position = {position.record + 1};
  }
}

desk::AccessRun DescribeRun(const CharLook& look, const Run& run) {
  const auto color = [](uint32_t stored) { return IsAutomatic(stored) ? desk::kNoColor : stored & 0xFFFFFF; };
  desk::AccessRun spoken{.font = look.measure.GetSpec(),
                         .color = color(look.format.textColor),
                         .backgroundColor = color(look.format.backColor)};
  spoken.font.size /= kTwipsPerPoint;
  // Links are reported as underlined, and an underline from the format is kept.
  spoken.font.underline |= run.link != nullptr;
  if (run.isHit) spoken.backgroundColor = desk::Style_Color(desk::SystemColor::kHighlight);
  return spoken;
}

std::string GetVisibleText(const RecordLayout& layout, CharacterRange stretch) {
  std::string text;
  ForEachVisible(layout, stretch,
                 [&](const TextLocation& place) { text += ToSpokenCharacter(place.Character()); });
  // A stretch that consists of just a line break or end mark thus becomes empty, which
  // `GetCellAtCaret` reports as an empty cell.
  if (text.ends_with('\n')) text.pop_back();
  return text;
}

}  // namespace

// The end of the text that screen readers get is stored as its distance from the end of the whole text. It
// therefore stays the same when somebody edits text before it.
Position ScreenReaderText::GetTextEnd(DocumentViewModel& view) const {
  // Deletions can leave fewer records or characters than the stored distances, so both are limited
  // before the unsigned subtractions. With 10 records and a distance of 3, the text ends in record
  // 6. There must be at least one record, or `last` wraps.
  const uint32_t last = view.Records().Count() - 1, record = last - std::min(recordsAfterEnd_, last);
  const uint32_t length = view.Records().Text(record).Length();
  return {record, length - std::min(charactersAfterEnd_, length)};
}

void ScreenReaderText::UpdateSpokenRange(DocumentViewModel& view) {
  const Position top = GetTopPosition(view), bottom = GetBottomPosition(view);
  const Position start = view.Records().ClampPosition(start_), end = GetTextEnd(view);
  // The longer limit keeps the start in place while a screen reader moves the caret on through the
  // text.
  const uint32_t mostBefore = IsCaretSetByReader(view.GetSelection()) ? kMaxBeforeWhileReading : kMaxBefore;
  start_ = IsNear(view, start, top, mostBefore) ? start : ChooseStartBefore(view, top);
  // If both distances are 0, the text already reaches the end of the document and can't be
  // extended. An end above the bottom of the view also passes as enough here, but fails the
  // `kMaxAfter` check in the next line.
  const bool isEnough = recordsAfterEnd_ + charactersAfterEnd_ == 0 || !IsNear(view, bottom, end, kMinAfter);
  if (!isEnough || !IsNear(view, bottom, end, kMaxAfter)) {
    const Position further = ChooseEndAfter(view, bottom);
    recordsAfterEnd_ = view.Records().Count() - 1 - further.record;
    charactersAfterEnd_ = view.Records().Text(further.record).Length() - further.offset;
  }
  // `start` and `end` still hold the range from before this update. `partId_` goes up by 1 if the
  // range or the count of shown texts differs.
  const bool isSame = start_ == start && GetTextEnd(view) == end && view.ShownTextCount() == textsShown_;
  textsShown_ = view.ShownTextCount();
  partId_ += !isSame;
}

desk::AccessInfo ScreenReaderText::DescribeText(DocumentViewModel& view, bool isReadOnly) {
  UpdateSpokenRange(view);
  desk::AccessInfo info{.role = desk::AccessRole::kDocument, .partId = partId_, .readOnly = isReadOnly};
  positions_.clear();
  const Position end = GetTextEnd(view), bottom = GetBottomPosition(view);
  const Selection& selection = view.GetSelection();
  for (uint32_t index = start_.record; index <= end.record; ++index) {
    RecordLayout& layout = view.Records().GetLayout(index);
    const uint32_t from = index == start_.record ? start_.offset : 0;
    const uint32_t to = index == end.record ? end.offset : layout.Text().Length();
    // Starting at `from` makes the first visible character open a line. The comparison below is
    // `>=` because hidden characters aren't visited, so the exact line end may be skipped.
    uint32_t lineEnd = from;
    const Run* run = nullptr;
    ForEachVisible(layout, {from, to}, [&](const TextLocation& place) {
      const Position position{index, place.offset};
      const auto length = static_cast<int32_t>(info.text.size());
      if (place.offset >= lineEnd) {
        info.lines.push_back(length);
        // Below the view, each paragraph counts as one line, because computing the line breaks would take too
        // long.
        lineEnd = position < bottom ? layout.FindLine(place.offset).End() : place.ParagraphEnd();
      }
      // `run` is null again for each record, so its first visible character always adds an entry,
      // and `runs.back()` below is valid.
      if (std::exchange(run, place.run) != place.run)
        info.runs.push_back(DescribeRun(layout.GetCharLook(place), *run));
      info.text += ToSpokenCharacter(place.Character());
      info.runs.back().end = length + 1;
      // Counts the visible characters before the caret. With the text starting at offset 10, the
      // caret at 14 and one hidden character between, the result is 3. A caret before the text
      // gives 0, one after it the full length.
      info.caret += position < selection.caret;
      info.anchor += position < selection.anchor;
      positions_.push_back(position);
    });
  }
  return info;
}

void ScreenReaderText::MoveCaret(DocumentViewModel& view, int32_t offset) {
  if (positions_.empty()) return;
  const auto last = static_cast<int32_t>(positions_.size()) - 1;
  // An offset just after the text is limited to the last character, as there is no stored position
  // beyond it.
  view.MoveCaret(positions_[std::clamp(offset, 0, last)], false);
  view.RevealCaret();
  // Read back from the view, so that `IsCaretSetByReader` compares with the caret that the view
  // actually has.
  caretOfReader_ = view.GetSelection().caret;
}

ZRECT ScreenReaderText::GetCharacterRect(DocumentViewModel& view, int32_t offset) const {
  if (offset < 0 || offset >= std::ssize(positions_)) return {};
  const Position place = positions_[offset];
  // The record must be in the viewport, and the character must also lie within the visible lines,
  // since a long record can extend beyond the view.
  const bool isInView = view.GetViewport().FindTopOfRecord(place.record) && GetTopPosition(view) <= place &&
                        place < GetBottomPosition(view);
  return isInView ? GetRangeBounds(view, place, {place.record, place.offset + 1}) : ZRECT();
}

CaretContext CaretContext::ReadFrom(DocumentViewModel& view) {
  CaretContext found{{view.LastHit().record, view.LastHit().offset}};
  const Selection& selection = view.GetSelection();
  const uint32_t record = selection.start.record;
  const TextLocation touched = GetLinkLocation(view.Records(), selection),
                     place = view.Records().Locate(selection.start);
  if (touched.run->link)
    found.link = {record, FindLinkRange(view.Records().Text(record), touched.offset).from};
  if (place.paragraph->note) found.note = {record, place.paragraphStart};
  return found;
}

std::string GetLineAtCaret(DocumentViewModel& view) {
  const auto [record, offset] = view.GetSelection().caret;
  RecordLayout& layout = view.Records().GetLayout(record);
  const LineBox line = layout.FindLine(offset);
  return GetVisibleText(layout, {line.Start(), line.End()});
}

std::string GetCellAtCaret(DocumentViewModel& view) {
  const uint32_t record = view.GetSelection().caret.record;
  const TextLocation place = view.Records().Locate(view.GetSelection().caret);
  if (!place.cell) return {};
  const std::string text =
      GetVisibleText(view.Records().GetLayout(record), {place.cellStart, place.CellEnd()});
  return text.empty() ? controls::Ctl_Text(msg::kEmptyCell) : text;
}

std::string DescribeCaretChange(DocumentViewModel& view, const CaretContext& before,
                                const CaretContext& after) {
  std::string announcement;
  const auto add = [&](const std::string& text) {
    announcement += (announcement.empty() ? "" : ". ") + text;
  };
  if (after.visitedHit != before.visitedHit) add(GetLineAtCaret(view));
  // Only a link that has been reached is announced. Leaving one makes `after.link` empty and says
  // nothing.
  if (after.link && after.link != before.link) {
    const RecordLayout& layout = view.Records().GetLayout(after.link->record);
    add(controls::Ctl_Text(msg::kLinkHere,
                           {GetVisibleText(layout, FindLinkRange(layout.Text(), after.link->offset))}));
  }
  if (after.note && after.note != before.note) add(controls::Ctl_Text(msg::kNoteHere));
  return announcement;
}

}  // namespace document
