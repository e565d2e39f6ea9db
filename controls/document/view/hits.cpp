#include "controls/document/view/hits.h"

#include "controls/document/view/geometry.h"
#include "controls/document/view/strings.enu.h"
#include "controls/errors/errors.h"

namespace document {
namespace {

// The lists that `Tav_FindLocation` can search.
enum List : uint32_t { kPartitionsWithHits = 1, kRecordsWithHits = 2 };
// The position of a record relative to the members of such a list.
enum Relation : uint32_t { kBeforeFirst = 0, kMember = 1, kAfterMember = 2 };

// A continuous range of highlighted text. If it starts with a link or note whose popup text contains hits,
// this is in `opener`, and the range may be empty.
struct Hit {
  CharacterRange stretch;
  std::optional<LinkOccurrence> opener;
  bool isHidden = true;
};

std::vector<Hit> AllHitsOf(View& view, uint32_t index) {
  std::vector<Hit> hits;
  uint32_t linkEnd = 0;
  const RecordLayout& layout = view.Records().GetLayout(index);
  const Record& record = layout.Text();
  record.ForEachRun(0, record.Length(), [&](const TextLocation& place) {
    const LinkPtr &note = place.paragraph->note, &link = place.run->link;
    const uint32_t at = place.offset;
    const auto isHidden = [&] { return layout.IsHidden(place); };
    if (note && note->hasHit && at == place.paragraphStart)
      hits.push_back({{at, at}, LinkOccurrence{note, index, {at, place.ParagraphEnd()}, true}, isHidden()});
    if (link && link->hasHit && at >= linkEnd) {
      linkEnd = FindLinkRange(record, at).to;
      hits.push_back({{at, at}, LinkOccurrence{link, index, {at, linkEnd}}, isHidden()});
    }
    if (!place.run->isHit) return true;
    if (hits.empty() || hits.back().stretch.to != at) hits.push_back({{at}});
    hits.back().stretch.to = place.RunEnd();
    hits.back().isHidden &= isHidden();
    return true;
  });
  return hits;
}

std::vector<Hit> HitsOf(View& view, uint32_t index) {
  std::vector<Hit> hits = AllHitsOf(view, index);
  std::erase_if(hits, [](const Hit& hit) { return hit.isHidden; });
  return hits;
}

CharacterRange HitAround(const Record& record, uint32_t offset) {
  CharacterRange stretch{offset, offset};
  for (TextLocation place; stretch.from > 0 && (place = record.Locate(stretch.from - 1)).run->isHit;)
    stretch.from = place.runStart;
  for (TextLocation place; stretch.to < record.Length() && (place = record.Locate(stretch.to)).run->isHit;)
    stretch.to = place.RunEnd();
  return stretch;
}

// The position from which the next hit is searched.
struct Start {
  Position position;
  bool isCaret = true;  // this is the caret, and the hit there isn't the next one
};

std::optional<Hit> NextHitIn(View& view, const Start& start, MoveDirection way) {
  const uint32_t offset = start.position.offset;
  std::vector<Hit> hits = HitsOf(view, start.position.record);
  const auto next = std::ranges::find_if(hits, [&](const Hit& hit) {
    return hit.stretch.from > offset || (hit.stretch.from == offset && !start.isCaret);
  });
  if (way == MoveDirection::kForward) return next == hits.end() ? std::nullopt : std::optional(*next);
  auto here = next;
  if (start.isCaret && here != hits.begin() && std::prev(here)->stretch.to >= offset) --here;
  return here == hits.begin() ? std::nullopt : std::optional(*std::prev(here));
}

void Jump(View& view, Position position) {
  view.MoveCaret(position, false);
  view.RememberHit();
  view.RevealCaret(position.offset == 0 ? kAtTop : kUpperThird);
}

// The position of a record in a list, and the length of the list.
struct Standing {
  uint32_t ordinal;
  uint32_t relation;
  uint32_t count;

  // Returns the number of the next member in this direction, or 0 if there is none.
  uint32_t Neighbour(MoveDirection way) const {
    if (way == MoveDirection::kBack) return relation == kAfterMember ? ordinal : std::max(ordinal, 1u) - 1;
    const uint32_t next = relation == kBeforeFirst ? 1 : ordinal + 1;
    return next <= count ? next : 0;
  }
};

uint32_t LengthOfList(tagTAVPAGE* page, List list) {
  if (!page) return 0;
  const tagTAVCOUNT counts = GetPageCounts(page);
  return list == kRecordsWithHits ? counts.hits : counts.partitionHits;
}

Standing StandingOf(View& view, List list, uint32_t index) {
  tagTAVPAGE* const page = view.Records().Page();
  const uint32_t count = view.Records().IsEmptyPage() ? 0 : LengthOfList(page, list);
  if (count == 0) return {1, kBeforeFirst, 0};
  tagTAVLOCATION location{.size = sizeof location};
  controls::Check(Tav_GetLocation(page, index, &location));
  if (list == kRecordsWithHits) return {location.hit, location.hitFlag, count};
  return {location.partitionHit, location.partitionHitFlag, count};
}

// Returns the record of a list member. If the page doesn't contain this record, returns that of the next
// member in this direction that the page contains.
std::optional<uint32_t> FindMember(View& view, List list, uint32_t ordinal, MoveDirection way) {
  tagTAVPAGE* const page = view.Records().Page();
  while (page && ordinal != 0) {
    uint32_t index = 0;
    int32_t flag = 0;
    const int32_t result = Tav_FindLocation(page, list, ordinal, &index, &flag);
    if (result == TAV_END_OF_DATA) break;
    controls::Check(result);
    if (way == MoveDirection::kForward && flag < 0) ++index;
    if (way == MoveDirection::kBack && flag > 0) --index;
    if (index >= view.Records().Count()) break;
    if (flag == 0) return index;
    const Standing standing = StandingOf(view, list, index);
    if (standing.relation == kMember) return index;
    const uint32_t next = standing.Neighbour(way);
    if (way == MoveDirection::kForward ? next <= ordinal : next >= ordinal) break;
    ordinal = next;
  }
  return std::nullopt;
}

// Returns the position of the caret if it is in view. Otherwise, returns the start of the record at the edge
// of the view that is nearer to the caret. If this record starts far above the view, as in a book that
// consists of a single record, returns the position at the top of the view instead.
Start StartOf(View& view) {
  Viewport& viewport = view.GetViewport();
  const Position caret = view.GetSelection().caret;
  const int32_t height = viewport.Size().height;
  if (height == 0) return {caret};
  RecordLayout& layout = view.Records().GetLayout(caret.record);
  const std::optional<int64_t> top = viewport.FindTop(caret.record);
  bool isAbove = caret.record < viewport.TopRecord();
  if (top && caret.offset < layout.LaidOutLength()) {
    const LineBox line = layout.FindLine(caret.offset);
    isAbove = *top + line.Bottom() <= 0;
    if (!isAbove && *top + line.top < height) return {caret};
  }
  const Viewport::Visible edge = viewport.FindRecordAt(isAbove ? 0 : height);
  return {edge.top < -height ? GetPointInfo(view, 0, 0).nearest : Position{edge.index}, false};
}

// Reports whether the hits have the same order as the text. They don't if they are sorted by relevance or by
// a field.
bool AreHitsInOrderOfText(View& view) {
  constexpr uint32_t kEnoughToTell = 64;
  tagTAVPAGE* const page = view.Records().Page();
  const uint32_t count = std::min(LengthOfList(page, kRecordsWithHits), kEnoughToTell);
  uint32_t index = 0;
  for (uint32_t ordinal = 1, before = 0; ordinal <= count; ++ordinal, before = index) {
    int32_t flag = 0;
    controls::Check(Tav_FindLocation(page, kRecordsWithHits, ordinal, &index, &flag));
    if (index < before) return false;
  }
  return true;
}

// Returns the position from which the next hit is searched. If hits are sorted by relevance, the hits after
// the caret aren't the ones that the user hasn't seen yet. If the user has scrolled away from the last hit or
// clicked next to it, the search therefore continues from that hit. If the hit itself is in the direction of
// the search, the user first returns to it.
Start StartOfWalk(View& view, MoveDirection way) {
  const Start start = StartOf(view);
  tagTAVPAGE* const page = view.Records().Page();
  const View::VisitedHit& last = view.LastHit();
  uint32_t index = 0;
  int32_t flag = 0;
  if (!page || IsNone(last.record) || Tav_FindRecordByID(page, &last.record, &index, &flag) != TAV_OK || flag)
    return start;
  const Position hit{index, last.offset};
  const bool isAtCaret = view.GetSelection().caret == hit;
  if (isAtCaret ? start.isCaret : !view.GetViewport().FindTop(index)) return start;
  const bool isHit = StandingOf(view, kRecordsWithHits, index).relation == kMember;
  const uint32_t from = start.position.record;
  if (!isHit || (!isAtCaret && from == index) || AreHitsInOrderOfText(view)) return start;
  if (isAtCaret || (way == MoveDirection::kBack) != (from > index)) return {hit};
  return {{index, way == MoveDirection::kBack ? DOCUMENT_END : 0}, false};
}

uint32_t Needed(std::optional<uint32_t> record) {
  if (!record) controls::Fail(ZRCTRL_FAILED, msg::kNoMoreHits);
  return *record;
}

std::optional<uint32_t> NextHitRecord(View& view, uint32_t from, MoveDirection way) {
  return FindMember(view, kRecordsWithHits, StandingOf(view, kRecordsWithHits, from).Neighbour(way), way);
}

// If the direction is kBack and the search starts inside a partition, returns the start of this partition
// first.
std::optional<uint32_t> NextPartition(View& view, MoveDirection way) {
  const Position start = StartOf(view).position;
  const Standing standing = StandingOf(view, kPartitionsWithHits, start.record);
  if (way == MoveDirection::kBack && standing.relation != kBeforeFirst) {
    const std::optional<uint32_t> own =
        FindMember(view, kPartitionsWithHits, standing.ordinal, MoveDirection::kForward);
    if (own && Position{*own} < start) return own;
    return FindMember(view, kPartitionsWithHits, standing.ordinal - 1, way);
  }
  return FindMember(view, kPartitionsWithHits, standing.Neighbour(way), way);
}

// Returns the first hit in the record, or the last hit if the direction is kBack.
std::optional<Hit> HitOnEntering(View& view, uint32_t record, MoveDirection way) {
  const std::vector<Hit> hits = HitsOf(view, record);
  if (hits.empty()) return std::nullopt;
  return way == MoveDirection::kForward ? hits.front() : hits.back();
}

}  // namespace

std::optional<HitLocation> FindCurrentHit(View& view) {
  const Selection& selection = view.GetSelection();
  if (!selection.IsEmpty()) return std::nullopt;
  const auto [index, offset] = selection.caret;
  const Record& record = view.Records().Text(index);
  const TextLocation place = record.Locate(offset);
  const LinkPtr& link = place.run->link;
  const bool isInLink = link && link->hasHit && !place.run->isHit;
  const CharacterRange stretch = isInLink ? FindLinkRange(record, offset) : HitAround(record, offset);
  return stretch.from == stretch.to ? std::nullopt : std::optional(HitLocation{index, stretch});
}

std::optional<LinkOccurrence> GoToOutermostHit(View& view, MoveDirection direction) {
  tagTAVPAGE* const page = view.Records().Page();
  const uint32_t ordinal = direction == MoveDirection::kForward ? 1 : LengthOfList(page, kRecordsWithHits);
  const uint32_t record = page ? Needed(FindMember(view, kRecordsWithHits, ordinal, direction)) : 0;
  const Hit hit = HitOnEntering(view, record, direction).value_or(Hit{});
  Jump(view,
       {record, direction == MoveDirection::kForward || hit.opener ? hit.stretch.from : hit.stretch.to});
  return hit.opener;
}

std::optional<LinkOccurrence> GoToNextHit(View& view, MoveDirection direction) {
  const Start start = StartOfWalk(view, direction);
  uint32_t record = start.position.record;
  std::optional<Hit> hit = NextHitIn(view, start, direction);
  if (!hit) {
    record = Needed(NextHitRecord(view, record, direction));
    hit = HitOnEntering(view, record, direction);
  }
  Jump(view, {record, hit ? hit->stretch.from : direction == MoveDirection::kForward ? 0 : DOCUMENT_END});
  return hit ? hit->opener : std::nullopt;
}

bool HasNextHit(View& view, MoveDirection direction) {
  tagTAVPAGE* const page = view.Records().Page();
  if (page && LengthOfList(page, kRecordsWithHits) == 0) return false;
  const Start start = StartOfWalk(view, direction);
  return NextHitRecord(view, start.position.record, direction) || NextHitIn(view, start, direction);
}

void GoToRecordHit(View& view, uint32_t record, uint32_t hitNumber) {
  record = std::min(record, view.Records().Count() - 1);
  std::vector<Hit> hits = AllHitsOf(view, record);
  std::erase_if(hits, [](const Hit& hit) { return hit.stretch.from == hit.stretch.to; });
  Jump(view, {record, hitNumber >= 1 && hitNumber <= hits.size() ? hits[hitNumber - 1].stretch.from : 0});
}

void GoToOutermostPartition(View& view, MoveDirection direction) {
  const uint32_t ordinal =
      direction == MoveDirection::kForward ? 1 : LengthOfList(view.Records().Page(), kPartitionsWithHits);
  Jump(view, {Needed(FindMember(view, kPartitionsWithHits, ordinal, MoveDirection::kForward))});
}

void GoToNextPartition(View& view, MoveDirection direction) {
  Jump(view, {Needed(NextPartition(view, direction))});
}

bool HasNextPartition(View& view, MoveDirection direction) {
  return NextPartition(view, direction).has_value();
}

void GoToMark(View& view, Mark::Kind kind, const tagTAVID& id) {
  const bool isBookmark = kind == Mark::Kind::kBookmark;
  tagTAVPAGE* const page = view.Records().Page();
  Position position;
  int32_t missing = 0;
  if (page)
    controls::Check(
        (isBookmark ? Tav_FindBookmark : Tav_FindDestination)(page, &id, &position.record, &missing));
  if (missing) controls::Fail(ZRCTRL_FAILED, isBookmark ? msg::kBookmarkNotShown : msg::kDestinationNotShown);
  const Record& record = view.Records().Text(position.record);
  const bool isUnmarked = record.ForEachParagraph(0, record.Length(), [&](const TextLocation& place) {
    for (const Mark& mark : place.paragraph->marks)
      if (mark.kind == kind && mark.id == id)
        return position.offset = place.paragraphStart + mark.offset, false;
    return true;
  });
  if (isUnmarked && !page)
    controls::Fail(ZRCTRL_FAILED, isBookmark ? msg::kBookmarkNotShown : msg::kDestinationNotShown);
  view.MoveCaret(position, false);
  view.RevealCaret(position.offset == record.Locate(position.offset).blockStart ? kAtTop : kUpperThird);
}

}  // namespace document
