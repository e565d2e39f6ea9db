#include "controls/document/view/hits.h"

#include "controls/document/view/geometry.h"
#include "controls/errors/errors.h"

namespace document {
namespace {

// Of Tav_FindLocation.
enum List : uint32_t { kPartitionsWithHits = 1, kRecordsWithHits = 2 };
// Of a record to such a list.
enum Relation : uint32_t { kBeforeFirst = 0, kMember = 1, kAfterMember = 2 };

// An unbroken stretch of marked text, or a link or note whose own text holds hits. A note has no length here.
struct Hit {
  Stretch stretch;
  std::optional<Opener> opener;
};

std::vector<Hit> HitsOf(const Record& record, uint32_t index) {
  std::vector<Hit> hits;
  record.ForEachRun(0, record.Length(), [&](const Place& place) {
    const LinkPtr &note = place.paragraph->note, &link = place.run->link;
    if (note && note->has_hit && place.offset == place.paragraph_start)
      hits.push_back(
          {{place.offset, place.offset}, Opener{note, index, {place.offset, place.ParagraphEnd()}, true}});
    if (!hits.empty() && place.offset < hits.back().stretch.to) return true;
    if (link && link->has_hit) {
      const Stretch stretch{place.offset, LinkAround(record, place.offset).to};
      hits.push_back({stretch, Opener{link, index, stretch}});
    } else if (place.run->is_hit) {
      if (hits.empty() || hits.back().opener || hits.back().stretch.to != place.offset)
        hits.push_back({{place.offset}});
      hits.back().stretch.to = place.RunEnd();
    }
    return true;
  });
  return hits;
}

// Where a search begins, with the line that the caret stands in. At the edge of the view that is empty.
struct Start {
  Position position;
  Stretch line;
};

Start StartAt(Position caret) {
  return {caret, {caret.offset, caret.offset + 1}};
}

// Out of view the caret does not count, but the record at that edge of the view: from its start, unless that
// lies far above, as in a book that is one record.
Start StartOf(View& view) {
  Viewport& viewport = view.GetViewport();
  const Position caret = view.GetSelection().caret;
  const int32_t height = viewport.Size().height;
  if (height == 0) return StartAt(caret);
  RecordLayout& layout = view.Records().Layout(caret.record);
  const std::optional<int64_t> top = viewport.TopOf(caret.record);
  bool is_above = caret.record < viewport.TopRecord();
  if (top && caret.offset < layout.LaidOutLength()) {
    const LineBox line = layout.LineOf(caret.offset);
    is_above = *top + line.Bottom() <= 0;
    if (!is_above && *top + line.top < height)
      return {caret, {line.Start(), std::max(line.End(), caret.offset + 1)}};
  }
  const Viewport::Visible edge = viewport.RecordAt(is_above ? 0 : height);
  const Position start = edge.top < -height ? SpotAt(view, 0, 0).nearest : Position{edge.index};
  return {start, {start.offset, start.offset}};
}

std::optional<Hit> NextHitIn(View& view, const Start& start, Way way) {
  const uint32_t offset = start.position.offset;
  std::vector<Hit> hits = HitsOf(view.Records().Text(start.position.record), start.position.record);
  if (way == Way::kBack) std::ranges::reverse(hits);
  // Whoever has come to a hit has seen all that its line marks, but each link and note is to open.
  const Stretch here{offset, std::min(offset + 1, start.line.to)};
  const bool is_at_hit = std::ranges::any_of(hits, [&](const Hit& hit) {
    return !hit.opener && hit.stretch.from <= offset && offset <= hit.stretch.to;
  });
  const auto found = std::ranges::find_if(hits, [&](const Hit& hit) {
    const Stretch& seen = is_at_hit && !hit.opener ? start.line : here;
    return way == Way::kBack ? hit.stretch.from < seen.from && hit.stretch.to <= offset
                             : hit.stretch.from >= seen.to;
  });
  return found == hits.end() ? std::nullopt : std::optional(*found);
}

void Jump(View& view, Position position) {
  view.MoveCaret(position, false);
  view.RevealCaret(position.offset == 0 ? kAtTop : kUpperThird);
}

// A record's place in a list, and the length of the list.
struct Standing {
  uint32_t ordinal;
  uint32_t relation;
  uint32_t count;

  // 0 when there is none.
  uint32_t Neighbour(Way way) const {
    if (way == Way::kBack) return relation == kAfterMember ? ordinal : std::max(ordinal, 1u) - 1;
    const uint32_t next = relation == kBeforeFirst ? 1 : ordinal + 1;
    return next <= count ? next : 0;
  }
};

uint32_t LengthOfList(tagTAVPAGE* page, List list) {
  if (!page) return 0;
  const tagTAVCOUNT counts = CountsOf(page);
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

// The record of a list's member; when the page lacks it, the next one that way. Nothing beyond the page.
std::optional<uint32_t> FindMember(View& view, List list, uint32_t ordinal, Way way) {
  tagTAVPAGE* const page = view.Records().Page();
  if (!page || ordinal == 0) return std::nullopt;
  uint32_t index = 0;
  int32_t flag = 0;
  const int32_t result = Tav_FindLocation(page, list, ordinal, &index, &flag);
  if (result == TAV_END_OF_DATA) return std::nullopt;
  controls::Check(result);
  if (way == Way::kForward && flag < 0) ++index;
  if (way == Way::kBack && flag > 0) --index;
  return index < view.Records().Count() ? std::optional(index) : std::nullopt;
}

uint32_t Needed(std::optional<uint32_t> record) {
  if (!record) controls::Fail(ZRCTRL_FAILED, 26);
  return *record;
}

std::optional<uint32_t> NextHitRecord(View& view, uint32_t from, Way way) {
  return FindMember(view, kRecordsWithHits, StandingOf(view, kRecordsWithHits, from).Neighbour(way), way);
}

// Going back from inside a partition leads to its own start first.
std::optional<uint32_t> NextPartition(View& view, Way way) {
  const Position start = StartOf(view).position;
  const Standing standing = StandingOf(view, kPartitionsWithHits, start.record);
  if (way == Way::kBack && standing.relation != kBeforeFirst) {
    const std::optional<uint32_t> own =
        FindMember(view, kPartitionsWithHits, standing.ordinal, Way::kForward);
    if (own && Position{*own} < start) return own;
    return FindMember(view, kPartitionsWithHits, standing.ordinal - 1, way);
  }
  return FindMember(view, kPartitionsWithHits, standing.Neighbour(way), way);
}

// The hit that comes first on the way into a record.
std::optional<Hit> HitOnEntering(View& view, uint32_t record, Way way) {
  const std::vector<Hit> hits = HitsOf(view.Records().Text(record), record);
  if (hits.empty()) return std::nullopt;
  return way == Way::kForward ? hits.front() : hits.back();
}

}  // namespace

std::optional<Opener> GoToOutermostHit(View& view, Way way) {
  tagTAVPAGE* const page = view.Records().Page();
  const uint32_t ordinal = way == Way::kForward ? 1 : LengthOfList(page, kRecordsWithHits);
  const uint32_t record = page ? Needed(FindMember(view, kRecordsWithHits, ordinal, way)) : 0;
  const Hit hit = HitOnEntering(view, record, way).value_or(Hit{});
  Jump(view, {record, way == Way::kForward || hit.opener ? hit.stretch.from : hit.stretch.to});
  return hit.opener;
}

std::optional<Opener> GoToNextHit(View& view, Way way) {
  const Start start = StartOf(view);
  uint32_t record = start.position.record;
  std::optional<Hit> hit = NextHitIn(view, start, way);
  if (!hit) {
    record = Needed(NextHitRecord(view, record, way));
    hit = HitOnEntering(view, record, way);
  }
  Jump(view, {record, hit ? hit->stretch.from : way == Way::kForward ? 0 : DOCUMENT_END});
  return hit ? hit->opener : std::nullopt;
}

bool HasNextHit(View& view, Way way) {
  tagTAVPAGE* const page = view.Records().Page();
  if (page && LengthOfList(page, kRecordsWithHits) == 0) return false;
  const Start start = StartOf(view);
  return NextHitRecord(view, start.position.record, way) || NextHitIn(view, start, way);
}

void GoToRecordHit(View& view, uint32_t record, uint32_t number) {
  record = std::min(record, view.Records().Count() - 1);
  const std::vector<Hit> hits = HitsOf(view.Records().Text(record), record);
  Jump(view, {record, number >= 1 && number <= hits.size() ? hits[number - 1].stretch.from : 0});
}

void GoToOutermostPartition(View& view, Way way) {
  const uint32_t ordinal =
      way == Way::kForward ? 1 : LengthOfList(view.Records().Page(), kPartitionsWithHits);
  Jump(view, {Needed(FindMember(view, kPartitionsWithHits, ordinal, Way::kForward))});
}

void GoToNextPartition(View& view, Way way) {
  Jump(view, {Needed(NextPartition(view, way))});
}

bool HasNextPartition(View& view, Way way) {
  return NextPartition(view, way).has_value();
}

void GoToMark(View& view, Mark::Kind kind, const tagTAVID& id) {
  const bool is_bookmark = kind == Mark::Kind::kBookmark;
  tagTAVPAGE* const page = view.Records().Page();
  Position position;
  int32_t missing = 0;
  if (page)
    controls::Check(
        (is_bookmark ? Tav_FindBookmark : Tav_FindDestination)(page, &id, &position.record, &missing));
  if (missing) controls::Fail(ZRCTRL_FAILED, is_bookmark ? 28 : 27);
  const Record& record = view.Records().Text(position.record);
  const bool is_unmarked = record.ForEachParagraph(0, record.Length(), [&](const Place& place) {
    for (const Mark& mark : place.paragraph->marks)
      if (mark.kind == kind && mark.id == id)
        return position.offset = place.paragraph_start + mark.offset, false;
    return true;
  });
  if (is_unmarked && !page) controls::Fail(ZRCTRL_FAILED, is_bookmark ? 28 : 27);
  view.MoveCaret(position, false);
  view.RevealCaret(position.offset == record.Locate(position.offset).block_start ? kAtTop : kUpperThird);
}

}  // namespace document
