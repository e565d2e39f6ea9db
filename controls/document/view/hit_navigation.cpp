#include "controls/document/view/hit_navigation.h"

#include "common/record_text_iterator.h"
#include "controls/document/view/strings.enu.h"
#include "controls/document/view/text_coordinates.h"
#include "controls/errors/exceptions_and_error_codes.h"

namespace document {
namespace {

// The lists that `Tav_FindLocation` can search.
enum List : uint32_t { kPartitionsWithHits = 1, kRecordsWithHits = 2 };
// How a record relates to such a list: it comes before the first member, is a member, or comes after a
// member.
enum Relation : uint32_t { kBeforeFirst = 0, kMember = 1, kAfterMember = 2 };

// A continuous range of highlighted text. `opener` is set if the range starts with a link or note whose popup
// text contains hits. In this case, the range can be empty.
struct Hit {
  CharacterRange stretch;
  std::optional<LinkOccurrence> opener;
  bool isHidden = true;
};

// Returns the number of hits in the popup text of a link or note.
uint32_t CountHits(const std::string& popupText) {
  uint32_t marks = 0;  // one at the start of each hit, and one at its end
  common::RecordTextIterator items({reinterpret_cast<const uint8_t*>(popupText.data()), popupText.size()});
  for (common::SifItem item; items.Next(item);) marks += item.code == common::kSifHit;
  return marks / 2;
}

std::vector<Hit> GetAllHits(DocumentViewModel& view, uint32_t index) {
  std::vector<Hit> hits;
  uint32_t linkEnd = 0;
  const RecordLayout& layout = view.Records().GetLayout(index);
  const Record& record = layout.Text();
  record.ForEachRun(0, record.Length(), [&](const TextLocation& location) {
    const LinkPtr &note = location.paragraph->note, &link = location.run->link;
    const uint32_t at = location.offset;
    const auto isHidden = [&] { return layout.IsHidden(location); };
    if (note && note->hasHit && at == location.paragraphStart)
      hits.push_back(
          {{at, at}, LinkOccurrence{note, index, {at, location.ParagraphEnd()}, true}, isHidden()});
    if (link && link->hasHit && at >= linkEnd) {
      linkEnd = FindLinkRange(record, at).to;
      hits.push_back({{at, at}, LinkOccurrence{link, index, {at, linkEnd}}, isHidden()});
    }
    if (!location.run->isHit) return true;
    if (hits.empty() || hits.back().stretch.to != at) hits.push_back({{at}});
    hits.back().stretch.to = location.RunEnd();
    hits.back().isHidden &= isHidden();
    return true;
  });
  return hits;
}

std::vector<Hit> GetVisibleHits(DocumentViewModel& view, uint32_t index) {
  std::vector<Hit> hits = GetAllHits(view, index);
  std::erase_if(hits, [](const Hit& hit) { return hit.isHidden; });
  return hits;
}

CharacterRange FindHitAround(const Record& record, uint32_t offset) {
  CharacterRange stretch{offset, offset};
  for (TextLocation location; stretch.from > 0 && (location = record.Locate(stretch.from - 1)).run->isHit;)
    stretch.from = location.runStart;
  for (TextLocation location;
       stretch.to < record.Length() && (location = record.Locate(stretch.to)).run->isHit;)
    stretch.to = location.RunEnd();
  return stretch;
}

// Where the search for the next hit starts.
struct SearchStart {
  Position position;
  bool isCaret = true;  // the search starts at the caret, so a hit at this position isn't the next one
};

std::optional<Hit> FindNextHitInRecord(DocumentViewModel& view, const SearchStart& start,
                                       MoveDirection direction) {
  const uint32_t offset = start.position.offset;
  std::vector<Hit> hits = GetVisibleHits(view, start.position.record);
  const auto next = std::ranges::find_if(hits, [&](const Hit& hit) {
    return hit.stretch.from > offset || (hit.stretch.from == offset && !start.isCaret);
  });
  if (direction == MoveDirection::kForward) return next == hits.end() ? std::nullopt : std::optional(*next);
  auto here = next;
  if (start.isCaret && here != hits.begin() && std::prev(here)->stretch.to >= offset) --here;
  return here == hits.begin() ? std::nullopt : std::optional(*std::prev(here));
}

void JumpTo(DocumentViewModel& view, Position position) {
  view.MoveCaret(position, false);
  view.RememberHit();
  view.RevealCaret(position.offset == 0 ? kAtTop : kUpperThird);
}

// The position of a record in one of these lists, and the length of the list. For kAfterMember, `ordinal` is
// the number of the last member before the record.
struct ListPosition {
  uint32_t ordinal;
  uint32_t relation;
  uint32_t count;

  // Returns the number of the next list member in this direction, or 0 if there is none.
  uint32_t GetNeighbor(MoveDirection direction) const {
    if (direction == MoveDirection::kBack)
      return relation == kAfterMember ? ordinal : std::max(ordinal, 1u) - 1;
    const uint32_t next = relation == kBeforeFirst ? 1 : ordinal + 1;
    return next <= count ? next : 0;
  }
};

uint32_t GetListLength(tagTAVPAGE* page, List list) {
  if (!page) return 0;
  const tagTAVCOUNT counts = GetPageCounts(page);
  return list == kRecordsWithHits ? counts.hits : counts.partitionHits;
}

ListPosition GetListPosition(DocumentViewModel& view, List list, uint32_t index) {
  tagTAVPAGE* const page = view.Records().Page();
  const uint32_t count = view.Records().IsEmptyPage() ? 0 : GetListLength(page, list);
  if (count == 0) return {1, kBeforeFirst, 0};
  tagTAVLOCATION location{.size = sizeof location};
  controls::Check(Tav_GetLocation(page, index, &location));
  if (list == kRecordsWithHits) return {location.hit, location.hitFlag, count};
  return {location.partitionHit, location.partitionHitFlag, count};
}

// Returns the record with the number `ordinal` in the list. If the page doesn't contain this record,
// continues in the given direction to the nearest list member that the page contains.
std::optional<uint32_t> FindMember(DocumentViewModel& view, List list, uint32_t ordinal,
                                   MoveDirection direction) {
  tagTAVPAGE* const page = view.Records().Page();
  while (page && ordinal != 0) {
    uint32_t index = 0;
    int32_t flag = 0;
    const int32_t result = Tav_FindLocation(page, list, ordinal, &index, &flag);
    if (result == TAV_END_OF_DATA) break;
    controls::Check(result);
    if (direction == MoveDirection::kForward && flag < 0) ++index;
    if (direction == MoveDirection::kBack && flag > 0) --index;
    if (index >= view.Records().Count()) break;
    if (flag == 0) return index;
    const ListPosition position = GetListPosition(view, list, index);
    if (position.relation == kMember) return index;
    const uint32_t next = position.GetNeighbor(direction);
    if (direction == MoveDirection::kForward ? next <= ordinal : next >= ordinal) break;
    ordinal = next;
  }
  return std::nullopt;
}

// Returns the position of the caret if it is in view. Otherwise, returns the start of the record at the edge
// of the view that is nearer to the caret. If this record starts far above the view, as in a book that
// consists of a single record, returns the position at the top of the view instead.
SearchStart GetSearchStart(DocumentViewModel& view) {
  Viewport& viewport = view.GetViewport();
  const Position caret = view.GetSelection().caret;
  const int32_t height = viewport.Size().height;
  if (height == 0) return {caret};
  RecordLayout& layout = view.Records().GetLayout(caret.record);
  const std::optional<int64_t> top = viewport.FindTopOfRecord(caret.record);
  bool isAbove = caret.record < viewport.TopRecord();
  if (top && caret.offset < layout.LaidOutLength()) {
    const LineBox line = layout.FindLine(caret.offset);
    isAbove = *top + line.Bottom() <= 0;
    if (!isAbove && *top + line.top < height) return {caret};
  }
  const Viewport::Visible edge = viewport.FindRecordAt(isAbove ? 0 : height);
  return {edge.top < -height ? GetPointInfo(view, 0, 0).nearest : Position{edge.index}, false};
}

// Reports whether the hits are in the same order as the text. They aren't if they are sorted by relevance or
// by a field.
bool AreHitsInOrderOfText(DocumentViewModel& view) {
  constexpr uint32_t kEnoughToTell = 64;
  tagTAVPAGE* const page = view.Records().Page();
  const uint32_t count = std::min(GetListLength(page, kRecordsWithHits), kEnoughToTell);
  uint32_t index = 0;
  for (uint32_t ordinal = 1, before = 0; ordinal <= count; ++ordinal, before = index) {
    int32_t flag = 0;
    controls::Check(Tav_FindLocation(page, kRecordsWithHits, ordinal, &index, &flag));
    if (index < before) return false;
  }
  return true;
}

// Returns the position where the search for the next hit starts. Usually, this is the caret or the text in
// view. But if the hits are sorted by relevance or by a field, their order has nothing to do with these
// positions. The search then continues from the last visited hit, even if the user has scrolled away from it
// or clicked next to it. If the user has clicked above that hit and searches forward, or below it and
// searches back, the search first returns to the record with that hit.
SearchStart GetHitSearchStart(DocumentViewModel& view, MoveDirection direction) {
  const SearchStart start = GetSearchStart(view);
  tagTAVPAGE* const page = view.Records().Page();
  const DocumentViewModel::VisitedHit& last = view.LastHit();
  uint32_t index = 0;
  int32_t flag = 0;
  if (!page || IsNone(last.record) || Tav_FindRecordByID(page, &last.record, &index, &flag) != TAV_OK || flag)
    return start;
  const Position hit{index, last.offset};
  const bool isAtCaret = view.GetSelection().caret == hit;
  if (isAtCaret ? start.isCaret : !view.GetViewport().FindTopOfRecord(index)) return start;
  const bool isHit = GetListPosition(view, kRecordsWithHits, index).relation == kMember;
  const uint32_t from = start.position.record;
  if (!isHit || (!isAtCaret && from == index) || AreHitsInOrderOfText(view)) return start;
  if (isAtCaret || (direction == MoveDirection::kBack) != (from > index)) return {hit};
  return {{index, direction == MoveDirection::kBack ? DOCUMENT_END : 0}, false};
}

uint32_t RequireRecord(std::optional<uint32_t> record) {
  if (!record) controls::Fail(ZRCTRL_FAILED, msg::kNoMoreHits);
  return *record;
}

std::optional<uint32_t> FindNextHitRecord(DocumentViewModel& view, uint32_t from, MoveDirection direction) {
  return FindMember(view, kRecordsWithHits,
                    GetListPosition(view, kRecordsWithHits, from).GetNeighbor(direction), direction);
}

// Returns the next partition with hits in this direction. If the direction is kBack and the search starts
// inside a partition, returns the start of this partition first.
std::optional<uint32_t> FindNextPartition(DocumentViewModel& view, MoveDirection direction) {
  const Position start = GetSearchStart(view).position;
  const ListPosition position = GetListPosition(view, kPartitionsWithHits, start.record);
  if (direction == MoveDirection::kBack && position.relation != kBeforeFirst) {
    const std::optional<uint32_t> ownStart =
        FindMember(view, kPartitionsWithHits, position.ordinal, MoveDirection::kForward);
    if (ownStart && Position{*ownStart} < start) return ownStart;
    return FindMember(view, kPartitionsWithHits, position.ordinal - 1, direction);
  }
  return FindMember(view, kPartitionsWithHits, position.GetNeighbor(direction), direction);
}

// Returns the first hit in the record, or the last hit if the direction is kBack.
std::optional<Hit> FindOutermostHit(DocumentViewModel& view, uint32_t record, MoveDirection direction) {
  const std::vector<Hit> hits = GetVisibleHits(view, record);
  if (hits.empty()) return std::nullopt;
  return direction == MoveDirection::kForward ? hits.front() : hits.back();
}

}  // namespace

std::optional<HitLocation> FindCurrentHit(DocumentViewModel& view) {
  const Selection& selection = view.GetSelection();
  if (!selection.IsEmpty()) return std::nullopt;
  const auto [index, offset] = selection.caret;
  const Record& record = view.Records().Text(index);
  const TextLocation location = record.Locate(offset);
  const LinkPtr& link = location.run->link;
  const bool isInLink = link && link->hasHit && !location.run->isHit;
  const CharacterRange stretch = isInLink ? FindLinkRange(record, offset) : FindHitAround(record, offset);
  return stretch.from == stretch.to ? std::nullopt : std::optional(HitLocation{index, stretch});
}

std::optional<LinkOccurrence> GoToFirstOrLastHit(DocumentViewModel& view, MoveDirection direction) {
  tagTAVPAGE* const page = view.Records().Page();
  const uint32_t ordinal = direction == MoveDirection::kForward ? 1 : GetListLength(page, kRecordsWithHits);
  const uint32_t record = page ? RequireRecord(FindMember(view, kRecordsWithHits, ordinal, direction)) : 0;
  const Hit hit = FindOutermostHit(view, record, direction).value_or(Hit{});
  JumpTo(view,
         {record, direction == MoveDirection::kForward || hit.opener ? hit.stretch.from : hit.stretch.to});
  return hit.opener;
}

std::optional<LinkOccurrence> GoToNextOrPreviousHit(DocumentViewModel& view, MoveDirection direction) {
  const SearchStart start = GetHitSearchStart(view, direction);
  uint32_t record = start.position.record;
  std::optional<Hit> hit = FindNextHitInRecord(view, start, direction);
  if (!hit) {
    record = RequireRecord(FindNextHitRecord(view, record, direction));
    hit = FindOutermostHit(view, record, direction);
  }
  JumpTo(view, {record, hit ? hit->stretch.from : direction == MoveDirection::kForward ? 0 : DOCUMENT_END});
  return hit ? hit->opener : std::nullopt;
}

bool HasNextOrPreviousHit(DocumentViewModel& view, MoveDirection direction) {
  tagTAVPAGE* const page = view.Records().Page();
  if (page && GetListLength(page, kRecordsWithHits) == 0) return false;
  const SearchStart start = GetHitSearchStart(view, direction);
  return FindNextHitRecord(view, start.position.record, direction) ||
         FindNextHitInRecord(view, start, direction);
}

std::optional<LinkOccurrence> GoToRecordHit(DocumentViewModel& view, uint32_t record, uint32_t hitNumber) {
  record = std::min(record, view.Records().Count() - 1);
  const std::vector<Hit> hits = GetAllHits(view, record);
  uint32_t number = 0;
  for (const Hit& hit : hits) {
    if (hit.stretch.from == hit.stretch.to || ++number != hitNumber) continue;
    JumpTo(view, {record, hit.stretch.from});
    return std::nullopt;
  }
  for (const Hit& hit : hits) {
    if (!hit.opener || hitNumber <= number) continue;
    number += CountHits(hit.opener->link->content);
    if (hitNumber > number) continue;
    JumpTo(view, {record, hit.stretch.from});
    return hit.opener;
  }
  JumpTo(view, {record});
  return std::nullopt;
}

void GoToFirstOrLastPartition(DocumentViewModel& view, MoveDirection direction) {
  const uint32_t ordinal =
      direction == MoveDirection::kForward ? 1 : GetListLength(view.Records().Page(), kPartitionsWithHits);
  JumpTo(view, {RequireRecord(FindMember(view, kPartitionsWithHits, ordinal, MoveDirection::kForward))});
}

void GoToNextOrPreviousPartition(DocumentViewModel& view, MoveDirection direction) {
  JumpTo(view, {RequireRecord(FindNextPartition(view, direction))});
}

bool HasNextOrPreviousPartition(DocumentViewModel& view, MoveDirection direction) {
  return FindNextPartition(view, direction).has_value();
}

namespace {

// Throws an error which says that the marked text was deleted. In this case, the infobase still contains the
// name of the mark, but no text contains the mark itself.
[[noreturn]] void FailAsDeleted(tagTAVPAGE* page, bool isBookmark, const tagTAVID& id) {
  char name[TAV_NAME_SIZE] = "";
  if (!isBookmark) Tav_GetDestinationNameA(Tav_GetBinderPageTav(page), &id, name);
  controls::Fail(ZRCTRL_FAILED, isBookmark ? msg::kBookmarkTextIsDeleted : msg::kDestinationTextIsDeleted,
                 {name});
}

}  // namespace

void GoToMark(DocumentViewModel& view, Mark::Kind markKind, const tagTAVID& id) {
  const bool isBookmark = markKind == Mark::Kind::kBookmark;
  tagTAVPAGE* const page = view.Records().Page();
  Position position;
  int32_t missing = 0;
  if (page) {
    const int32_t result =
        (isBookmark ? Tav_FindBookmark : Tav_FindDestination)(page, &id, &position.record, &missing);
    if (result == TAV_NOT_FOUND) FailAsDeleted(page, isBookmark, id);
    controls::Check(result);
  }
  if (missing) controls::Fail(ZRCTRL_FAILED, isBookmark ? msg::kBookmarkNotShown : msg::kDestinationNotShown);
  const Record& record = view.Records().Text(position.record);
  const bool isUnmarked = record.ForEachParagraph(0, record.Length(), [&](const TextLocation& location) {
    for (const Mark& mark : location.paragraph->marks)
      if (mark.kind == markKind && mark.id == id)
        return position.offset = location.paragraphStart + mark.offset, false;
    return true;
  });
  if (isUnmarked && !page)
    controls::Fail(ZRCTRL_FAILED, isBookmark ? msg::kBookmarkNotShown : msg::kDestinationNotShown);
  view.MoveCaret(position, false);
  view.RevealCaret(position.offset == record.Locate(position.offset).blockStart ? kAtTop : kUpperThird);
}

}  // namespace document
