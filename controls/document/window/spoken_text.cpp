/*
 * Turns the records around the view into plain text for a screen reader, with line starts, format
 * runs and selection offsets, and words the news when the caret reaches a search hit, link or
 * note. Describe first settles where the text starts, then walks the characters that aren't hidden
 * up to the last line in view. The start is kept between calls, so that offsets stay comparable
 * while the view scrolls. For news, the caller takes an AtCaret before and after a move and passes
 * both to SpokenNews.
 */
#include "controls/document/window/spoken_text.h"

#include "controls/document/view/motions.h"
#include "controls/document/window/strings.enu.h"
#include "controls/errors/errors.h"

namespace document {
namespace {

constexpr uint32_t kMostBefore = 4000;   // characters before the view
constexpr uint32_t kLeastOfRecord = 40;  // counted for each one, since it must be read
constexpr double kTwipsPerPoint = 20;

// Gives exactly one character for each one, so an offset in the spoken text is the number of shown
// characters before it.
char Spoken(char c) {
  if (c == kEndMark || c == kLineBreak) return '\n';
  return IsControl(c) && c != kTab ? ' ' : c;
}

// Visits the characters of the stretch that aren't hidden, in order. The place is a copy that
// moves through its run, and the upper bound also cuts off a run that extends past the stretch.
void ForEachShown(const RecordLayout& layout, Stretch stretch,
                  const std::function<void(const Place&)>& visit) {
  layout.Text().ForEachRun(stretch.from, stretch.to, [&](Place place) {
    for (; place.offset < std::min(place.RunEnd(), stretch.to); ++place.offset)
      if (!layout.IsHidden(place)) visit(place);
    return true;
  });
}

Position TopOf(View& view) {
  Viewport& viewport = view.GetViewport();
  const Viewport::Visible top = viewport.VisibleRecords().front();
  return {top.index, view.Records().Layout(top.index).LineAt(0, viewport.ViewFrom(top.top).top).Start()};
}

// What it costs to tell of a record out of view: its lines must be broken from the top down.
uint32_t CostOf(View& view, uint32_t record) {
  return std::max(view.Records().Text(record).Length(), kLeastOfRecord);
}

// False as well when `from` lies behind `to`. Records before that of `to` count in full, even if
// `from` is far into the first one. The loop ends once the limit is passed, so a distant start
// doesn't make it go through all records between. Within one record, 500 to 4500 is still little,
// and 500 to 4501 is not.
bool IsLittleBefore(View& view, Position from, Position to) {
  uint32_t distance = 0;
  for (; from.record < to.record && distance <= kMostBefore; from = {from.record + 1})
    distance += CostOf(view, from.record);
  return from <= to && distance + to.offset - from.offset <= kMostBefore;
}

// Half as much, so that the view can move either way.
Position SomewhatBefore(View& view, Position position) {
  constexpr uint32_t kWanted = kMostBefore / 2;
  if (position.offset > kWanted) return {position.record, position.offset - kWanted};
  // Goes back by whole records only. From offset 300, with records of 1000 characters before it,
  // one fits (1300) and a second doesn't (2300), so the text starts at the beginning of the
  // previous record.
  uint32_t distance = position.offset;
  while (position.record > 0 && (distance += CostOf(view, position.record - 1)) <= kWanted) --position.record;
  return {position.record};
}

desk::AccessRun RunOf(const CharLook& look, const Run& run) {
  const auto color = [](uint32_t stored) { return IsAutomatic(stored) ? desk::kNoColor : stored & 0xFFFFFF; };
  desk::AccessRun spoken{.font = look.measure.Spec(),
                         .color = color(look.format.textColor),
                         .ground = color(look.format.backColor)};
  spoken.font.size /= kTwipsPerPoint;
  spoken.font.underline |= run.link != nullptr;
  // The highlight replaces a background color that the text has itself.
  if (run.isHit) spoken.ground = desk::Style_Color(desk::SystemColor::kHighlight);
  return spoken;
}

std::string TextOf(const RecordLayout& layout, Stretch stretch) {
  std::string text;
  ForEachShown(layout, stretch, [&](const Place& place) { text += Spoken(place.Character()); });
  // A line or paragraph brings its break along, which would otherwise end up in the middle of a
  // sentence of news.
  if (text.ends_with('\n')) text.pop_back();
  return text;
}

}  // namespace

desk::AccessInfo SpokenText::Describe(View& view, bool isReadOnly) {
  desk::AccessInfo info{.role = desk::AccessRole::kDocument, .readOnly = isReadOnly};
  const Position top = TopOf(view);
  // The start is from an earlier call, and the records may have changed since. It must be valid
  // before it is compared.
  start_ = view.Records().Clamped(start_);
  // In one long record, a start of 0 is kept until the top of the view passes offset 4000. At 4005
  // it becomes 2005, and all offsets shift once.
  if (!IsLittleBefore(view, start_, top)) start_ = SomewhatBefore(view, top);

  const Viewport::Visible last = view.GetViewport().VisibleRecords().back();
  for (uint32_t index = start_.record; index <= last.index; ++index) {
    RecordLayout& layout = view.Records().Layout(index);
    const Box shown = view.GetViewport().ViewFrom(last.top);
    const uint32_t from = index == start_.record ? start_.offset : 0;
    // The bottom edge is outside the view. Without the subtraction, a line that only begins there
    // would be included.
    const uint32_t to =
        index == last.index ? layout.LineAt(shown.right, shown.bottom - 1).End() : layout.Text().Length();
    // Starting with an end at `from` and no run makes the first shown character of each record
    // open both a line and a run. The access to the last run below relies on this.
    uint32_t lineEnd = from;
    const Run* run = nullptr;
    ForEachShown(layout, {from, to}, [&](const Place& place) {
      const auto length = static_cast<int32_t>(info.text.size());
      if (place.offset >= lineEnd) {
        info.lines.push_back(length);
        lineEnd = layout.LineOf(place.offset).End();
      }
      if (std::exchange(run, place.run) != place.run) info.runs.push_back(RunOf(layout.LookOf(place), *run));
      info.text += Spoken(place.Character());
      info.runs.back().end = length + 1;
      // Counts the shown characters before each end of the selection. An end before the text thus
      // gives 0, and one behind it gives the length of the text.
      info.caret += Position{index, place.offset} < view.GetSelection().caret;
      info.anchor += Position{index, place.offset} < view.GetSelection().anchor;
    });
  }
  return info;
}

AtCaret AtCaret::Of(View& view) {
  AtCaret found{{view.LastHit().record, view.LastHit().offset}};
  const Selection& selection = view.GetSelection();
  // With characters selected, link and note stay empty, and only the hit is compared.
  if (!selection.IsEmpty()) return found;
  const uint32_t record = selection.caret.record;
  const Place touched = LinkPlace(view.Records(), selection), place = view.Records().Locate(selection.caret);
  // A link is known by its start, so moving between differently formatted runs of one link is no
  // news.
  if (touched.run->link) found.link = {record, LinkAround(view.Records().Text(record), touched.offset).from};
  if (place.paragraph->note) found.note = {record, place.paragraphStart};
  return found;
}

// `now` must match the current selection, because the offset of its link is looked up in the
// record that holds the caret. Several pieces of news are joined in the order hit, link, note, as
// in "Link: the end. Note".
std::string SpokenNews(View& view, const AtCaret& before, const AtCaret& now) {
  const auto [record, offset] = view.GetSelection().caret;
  RecordLayout& layout = view.Records().Layout(record);
  std::string news;
  const auto add = [&](const std::string& text) { news += (news.empty() ? "" : ". ") + text; };
  // What is read out is the whole line of the caret.
  if (now.visitedHit != before.visitedHit) {
    const LineBox line = layout.LineOf(offset);
    add(TextOf(layout, {line.Start(), line.End()}));
  }
  if (now.link && now.link != before.link)
    add(controls::Ctl_Text(msg::kLinkHere, {TextOf(layout, LinkAround(layout.Text(), now.link->offset))}));
  if (now.note && now.note != before.note) add(controls::Ctl_Text(msg::kNoteHere));
  return news;
}

}  // namespace document
