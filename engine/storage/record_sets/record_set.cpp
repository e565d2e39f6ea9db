/*
 * Stores sorted positions as groups, each of which has a first position and either a list of runs
 * or a bitmap relative to it. Lookups by position or ordinal go through SetCursor, which only
 * moves forward, while SetWriter appends at the end and decides when a group starts or gets a
 * bitmap. A change in the middle is made directly in a bitmap if possible; otherwise the
 * neighbouring groups are rebuilt. Runs, further parts and bitmaps are stored in the order of
 * their groups, and cutting off the end of a set relies on this. Bitmaps can be shared between
 * sets, so they are copied or replaced before a change.
 */
#include "engine/storage/record_sets/record_set.h"

namespace storage {
namespace {

// Returns a copy of the bitmap without one of its members, which must not be the only one. The original isn't
// changed, because copies of the set can share it.
std::shared_ptr<PositionBitmap> RemoveFromBitmap(const PositionBitmap& bitmap, uint32_t index) {
  auto changed = std::make_shared<PositionBitmap>();
  uint32_t last = 0;
  for (uint32_t from = 0; from < PositionBitmap::kBitCount; from += PositionBitmap::kWordBits) {
    uint64_t bits = bitmap.GetBitsFrom(from);
    // The subtraction is unsigned and gives a huge number for words that start after `index`, so
    // only the word that contains the member loses a bit.
    if (index - from < PositionBitmap::kWordBits) bits &= ~(uint64_t{1} << (index - from));
    if (!bits) continue;
    changed->MarkBits(from, bits);
    last = from + static_cast<uint32_t>(std::bit_width(bits)) - 1;
  }
  changed->Count(last);
  return changed;
}

}  // namespace

// The second part is stored plus 1, so that a missing part sorts before a part 0: {5} has the
// lower half 0, and {5, 0} has 1. An empty position gets key 0, like {0}. Further parts are only
// pointed to, not copied.
PackedPosition::PackedPosition(std::span<const uint32_t> parts) {
  if (parts.empty()) return;
  key = static_cast<uint64_t>(parts[0]) << 32;
  if (parts.size() > 1) key += uint64_t{parts[1]} + 1;
  if (parts.size() > 2) {
    furtherParts = parts.data() + 2;
    furtherPartCount = static_cast<uint32_t>(parts.size() - 2);
  }
}

CTumbler PackedPosition::Unpack() const {
  CTumbler position{static_cast<uint32_t>(key >> 32)};
  if (auto second = static_cast<uint32_t>(key)) position.Tumble(second - 1);
  // `increment` applies only to the last part, because AdvanceBy changes nothing else in a
  // position with further parts.
  for (uint32_t i = 0; i < furtherPartCount; ++i)
    position.Tumble(furtherParts[i] + (i + 1 == furtherPartCount ? increment : 0));
  return position;
}

// Requires that this position has further parts. If the keys or any parts before the last one
// differ, the positions are either all before `other` or all after it. Otherwise the difference
// between the last parts decides: from {1, 2, 5}, three positions are before {1, 2, 8}, but four
// are before {1, 2, 8, 4}, because {1, 2, 8} also precedes it.
uint32_t PackedPosition::CountPositionsBeforeByFurtherParts(const PackedPosition& other,
                                                            uint32_t positionCount) const {
  if (key != other.key) return key < other.key ? positionCount : 0;
  uint32_t last = furtherPartCount - 1;
  for (uint32_t i = 0;; ++i) {
    // Here `other` is a prefix of this position and therefore sorts before it.
    if (i >= other.furtherPartCount) return 0;
    // The sums are calculated with 64 bits, so that adding the increment can't wrap around.
    uint64_t mine = uint64_t{furtherParts[i]} + (i == last ? increment : 0);
    uint64_t its = uint64_t{other.furtherParts[i]} + (i + 1 == other.furtherPartCount ? other.increment : 0);
    if (i == last) {
      // A position with further parts sorts after the same position without them.
      its += other.furtherPartCount > furtherPartCount;
      return its <= mine ? 0 : static_cast<uint32_t>(std::min<uint64_t>(its - mine, positionCount));
    }
    if (mine != its) return mine < its ? positionCount : 0;
  }
}

Set::Set(std::initializer_list<CTumbler> positions) {
  for (const CTumbler& position : positions) Add(position);
}

// The result points into `furtherParts_` if the group has further parts, so it must not be used
// after that vector has changed.
PackedPosition Set::GetFirstPosition(const Group& group) const {
  PackedPosition packed;
  packed.key = group.key;
  if (group.furtherParts) {
    packed.furtherParts = &furtherParts_[group.furtherParts + 1];
    packed.furtherPartCount = furtherParts_[group.furtherParts];
  }
  return packed;
}

// Counts bitmaps in full, even if other sets share them.
size_t Set::GetMemory() const {
  return groups_.size() * sizeof(Group) + runs_.size() * sizeof(Run) +
         furtherParts_.size() * sizeof(uint32_t) + bitmaps_.size() * sizeof(PositionBitmap);
}

PackedPosition Set::Last() const {
  const Group& group = groups_.back();
  // The position and the index of a member in the last run, relative to the first member of the group; see
  // `Run`.
  uint32_t offset, ordinal;
  if (group.bitmap) {
    offset = GetBitmap(group).FindLastMember();
    ordinal = GetBitmap(group).CountMembersBefore(offset);
  } else {
    offset = runs_.back().offset;
    ordinal = runs_.back().ordinal;
  }
  // Adds the members that follow the run's start, or the last bit of the bitmap. With offset 10,
  // ordinal 4, a group that starts at 100 and 108 members in the set, this is 10 + (107 - 100 - 4)
  // = 13. For a bitmap, the addition is greater than 0 only if the last run continues after its
  // end.
  return GetFirstPosition(group).AdvanceBy(offset + (count_ - 1 - group.first - ordinal));
}

// Copies the groups and shifts their indexes to fit the vectors of this set. `from` must be a
// different set, because `first` refers to one of its groups while `groups_` grows here.
void Set::AppendGroups(const Set& from, size_t begin, size_t end) {
  if (begin == end) return;
  const Group& first = from.groups_[begin];
  for (size_t i = begin; i < end; ++i) {
    Group group = from.groups_[i];
    // `count_` and `runs_` are extended only after the loop, so all groups are shifted by the same
    // amount. The unsigned difference can wrap around, but the sum is still right: with 10 members
    // here and groups that start at 100 and 130, the new values are 10 and 40.
    group.first += count_ - first.first;
    group.run += static_cast<uint32_t>(runs_.size()) - first.run;
    if (group.furtherParts) {
      // Index 0 is reserved, because 0 in a group means that it has no further parts.
      if (furtherParts_.empty()) furtherParts_.push_back(0);
      const auto parts = from.furtherParts_.begin() + group.furtherParts;
      group.furtherParts = static_cast<uint32_t>(furtherParts_.size());
      furtherParts_.insert(furtherParts_.end(), parts, parts + 1 + *parts);
    }
    if (group.bitmap) {
      // Copies the pointer only. The higher use count makes later changes copy the bitmap first.
      bitmaps_.push_back(from.bitmaps_[group.bitmap - 1]);
      group.bitmap = static_cast<uint32_t>(bitmaps_.size());
    }
    groups_.push_back(group);
  }
  runs_.insert(runs_.end(), from.runs_.begin() + first.run, from.runs_.begin() + from.GetRunsEnd(end - 1));
  count_ += from.GetMembersEnd(end - 1) - first.first;
}

bool Set::HasRoomBefore(size_t group, const PackedPosition& position) const {
  const Group& at = groups_[group];
  // For runs, only the start of the last one must fit into the span, because its length isn't
  // limited by it. For example, a distance of 10 and a last offset of 65,530 are too much
  // together.
  const uint32_t last = at.bitmap ? GetBitmap(at).FindLastMember() : runs_[GetRunsEnd(group) - 1].offset;
  return position.CountPositionsBefore(GetFirstPosition(at), kGroupSpan) + last < kGroupSpan;
}

// Adds or removes a single member. Rebuilds only the groups next to it, whose runs may have to be joined. If
// all groups were rebuilt each time, it would be very slow to insert a long text before existing records.
//
// A new member isn't added to the group after it if this group is full. Otherwise, the last member of that
// group would need a group of its own, and the same would happen with every further new member.
void Set::AddOrRemove(const PackedPosition& position, bool isAdded) {
  // `before` is the index of the first group that doesn't start before the position. The group in
  // front of it is the one that can contain the position or end directly before it. The set must
  // not be empty.
  const size_t before = std::ranges::partition_point(
                            groups_, [&](const Group& group) { return GetFirstPosition(group) < position; }) -
                        groups_.begin();
  const size_t begin = std::max<size_t>(before, 1) - 1;
  size_t end = std::min(before + 2, groups_.size());
  // If there is room, the following group is rebuilt with the new member at its start. If not, it
  // stays as it is, unless it starts directly after the new member. In that case the runs must be
  // joined, so `end` keeps its wider range.
  if (isAdded && before < groups_.size()) {
    if (HasRoomBefore(before, position))
      end = before + 1;
    else if (GetFirstPosition(groups_[before]) != position.AdvanceBy(1))
      end = before;
  }
  // The affected groups and those behind them are copied before anything is cut off below.
  Set part, one, behind;
  part.AppendGroups(*this, begin, end);
  behind.AppendGroups(*this, end, groups_.size());
  SetWriter(one).Append(position);
  part = isAdded ? Union(part, one) : Difference(part, one);

  // `gone` is a view of `groups_`, so the other vectors are cut first and `groups_` last.
  const auto gone = std::ranges::subrange(groups_.begin() + static_cast<ptrdiff_t>(begin), groups_.end());
  count_ = gone.front().first;
  runs_.resize(gone.front().run);
  if (const auto deep = std::ranges::find_if(gone, &Group::furtherParts); deep != gone.end())
    furtherParts_.resize(deep->furtherParts);
  // The first bitmap that is cut off marks where the rest begins, as with the further parts.
  // Bitmaps are numbered from 1, so if it has number 3, two remain.
  if (const auto dense = std::ranges::find_if(gone, &Group::bitmap); dense != gone.end())
    bitmaps_.resize(dense->bitmap - 1);
  groups_.resize(begin);
  AppendGroups(part, 0, part.groups_.size());
  AppendGroups(behind, 0, behind.groups_.size());
}

// Sets a single bit if the group in front has a bitmap that covers the position. The position must
// not be a member yet, because the counts are increased without a check.
bool Set::AddToBitmap(const PackedPosition& position) {
  const auto next = std::ranges::partition_point(
      groups_, [&](const Group& group) { return GetFirstPosition(group) < position; });
  if (next == groups_.begin() || !std::prev(next)->bitmap) return false;
  const PackedPosition base = GetFirstPosition(*std::prev(next));
  // The limit is the last index of the bitmap. A position that is farther away or has a different
  // form isn't reached by advancing the base by `offset`, so the comparison below rejects it.
  const uint32_t offset = base.CountPositionsBefore(position, kGroupSpan - 1);
  // If the next group starts directly after the new member, their runs must be joined. `AddOrRemove` does
  // this.
  if (base.AdvanceBy(offset) != position ||
      (next != groups_.end() && GetFirstPosition(*next) == position.AdvanceBy(1)))
    return false;
  std::shared_ptr<PositionBitmap>& bitmap = bitmaps_[std::prev(next)->bitmap - 1];
  if (bitmap.use_count() != 1) bitmap = std::make_shared<PositionBitmap>(*bitmap);
  bitmap->Insert(offset);
  // The ordinals in this group come from the bitmap, but later groups store the index of their
  // first member.
  for (Group& group : std::ranges::subrange(next, groups_.end())) ++group.first;
  ++count_;
  return true;
}

// Tries the cheapest way first: append after the last member, then set a bit in an existing
// bitmap, and only then rebuild groups.
bool Set::Add(const CTumbler& position) {
  PackedPosition packed(position);
  if (!Empty() && !(Last() < packed)) {
    if (Contains(position)) return false;
    if (!AddToBitmap(packed)) AddOrRemove(packed, true);
    return true;
  }
  SetWriter(*this).Append(packed);
  return true;
}

bool Set::Remove(const CTumbler& position) {
  if (!Contains(position)) return false;
  const PackedPosition packed(position);
  const auto next = std::ranges::partition_point(
      groups_, [&](const Group& group) { return GetFirstPosition(group) < packed; });
  const bool isInBitmap = next != groups_.begin() && std::prev(next)->bitmap;
  // kGroupSpan means that no bitmap covers the member. It is tested first below, so
  // `std::prev(next)` isn't used if there is no group in front.
  const uint32_t offset =
      isInBitmap ? GetFirstPosition(*std::prev(next)).CountPositionsBefore(packed, kGroupSpan) : kGroupSpan;
  // If the member is in the last run of the bitmap, this run can continue after the end of the bitmap.
  // `AddOrRemove` handles this case.
  if (offset == kGroupSpan || GetBitmap(*std::prev(next)).FindNonMember(offset) == kGroupSpan ||
      (next != groups_.end() && GetFirstPosition(*next) == packed)) {
    AddOrRemove(packed, false);
    return true;
  }
  // The first member of a group never gets here, because `next` is then its own group. So the
  // group's key stays valid, and the bitmap doesn't become empty.
  std::shared_ptr<PositionBitmap>& bitmap = bitmaps_[std::prev(next)->bitmap - 1];
  bitmap = RemoveFromBitmap(*bitmap, offset);
  for (Group& group : std::ranges::subrange(next, groups_.end())) --group.first;
  --count_;
  return true;
}

// Returns an empty position if the ordinal is too large, because ReadAt then leaves `position`
// unchanged.
CTumbler Set::At(uint32_t ordinal) const {
  CTumbler position;
  ReadAt(ordinal, position);
  return position;
}

bool Set::ReadAt(uint32_t ordinal, CTumbler& position) const {
  if (ordinal >= count_) return false;
  SetCursor at(*this);
  at.SkipToOrdinal(ordinal);
  position = at.Position();
  return true;
}

// At the end the cursor's ordinal is the number of members, which gives the result for positions
// after the last member.
uint32_t Set::LowerBound(const CTumbler& position) const {
  SetCursor at(*this);
  at.SkipTo(position);
  return at.Ordinal();
}

uint32_t Set::GetCount(const CTumbler& from, const CTumbler& to) const {
  uint32_t begin = LowerBound(from), end = LowerBound(to);
  // A reversed range gives 0 instead of a wrapped difference.
  return end > begin ? end - begin : 0;
}

// With the members {2}, {4} and {6}, a search for {3} returns order 1 and ordinal 1, and a search
// for {7} returns order -1 and ordinal 2.
SearchResult Set::FindTumbler(const CTumbler& position) const {
  SetCursor at(*this);
  at.SkipTo(position);
  if (at.AtEnd()) return {-1, count_ - 1};
  return {at.GetPackedPosition() == PackedPosition(position) ? 0 : 1, at.Ordinal()};
}

// Compares whole runs, so it doesn't matter whether a set uses runs or bitmaps or where its groups
// start. This requires that consecutive members are always joined in one run; otherwise equal sets
// could seem different.
bool operator==(const Set& a, const Set& b) {
  if (a.count_ != b.count_) return false;
  for (SetCursor atA(a), atB(b); !atA.AtEnd();
       atA.Skip(atA.CountRemainingInRun()), atB.Skip(atB.CountRemainingInRun()))
    if (atA.CountRemainingInRun() != atB.CountRemainingInRun() ||
        atA.GetPackedPosition() != atB.GetPackedPosition())
      return false;
  return true;
}

namespace {

// Returns the last element for which `isBefore` returns true, assuming that it returns true for the first
// one. The search moves ahead in increasing steps and then becomes a binary search. This is fast if the
// element is near the first one.
template <class Element, class IsBefore>
const Element* FindLast(const Element* first, const Element* end, IsBefore&& isBefore) {
  ptrdiff_t stride = 1;
  // If the condition holds for indexes 0 to 5 of 10, this loop moves to 1 and 3 and stops because
  // 7 fails. The binary search then tries 5 and 6 and returns 5.
  for (; stride < end - first && isBefore(first[stride]); stride *= 2) first += stride;
  for (ptrdiff_t left = std::min(stride, end - first); left > 1; left -= left / 2)
    first += isBefore(first[left / 2]) ? left / 2 : 0;
  return first;
}

}  // namespace

void SetCursor::EnterGroup(size_t group) {
  group_ = group;
  // This is the end state, also for an empty set. The position and the bitmap keep their old
  // values, so callers must check AtEnd first.
  if (group == set_->groups_.size()) {
    leftInRun_ = 0;
    ordinal_ = set_->count_;
    return;
  }
  const Set::Group& at = set_->groups_[group];
  base_ = set_->GetFirstPosition(at);
  first_ = at.first;
  membersEnd_ = set_->GetMembersEnd(group);
  bitmap_ = at.bitmap ? &set_->GetBitmap(at) : nullptr;
  // Index 0 is the group's first member, so its bit is set.
  if (bitmap_) return LoadRunFromBitmap(0, first_);
  runsEnd_ = set_->runs_.data() + set_->GetRunsEnd(group);
  Load(&set_->runs_[at.run]);
}

void SetCursor::SkipForward(const PackedPosition& position) {
  const Set::Group* const groups = set_->groups_.data();
  // The search can start at the current group, because SkipTo calls this only if the cursor is
  // before the position. Most comparisons need just the keys; the further parts are read only if
  // the keys are equal.
  const size_t group = FindLast(groups + group_, groups + set_->groups_.size(),
                                [&](const Set::Group& group) {
                                  return group.key != position.key ? group.key < position.key
                                                                   : set_->GetFirstPosition(group) < position;
                                }) -
                       groups;
  // Entering the current group again would move the cursor back to its first run.
  if (group != group_) EnterGroup(group);
  const uint32_t offset = base_.CountPositionsBefore(position, Set::kGroupSpan);
  if (bitmap_) {
    SkipToBitmapIndex(offset);
    if (const uint32_t before = CountInRunBefore(position))
      Skip(before);  // the last run can continue after the end of the bitmap
    return;
  }
  // Selects the last run that starts strictly before the offset. If runs start at 0 with three
  // members and at 10, offset 10 selects the first one, and skipping its three members leads to
  // the run at 10. A position in the gap gives the same result.
  const Set::Run* const run =
      FindLast(run_, runsEnd_, [offset](Set::Run run) { return run.offset < offset; });
  if (run != run_) Load(run);
  Skip(CountInRunBefore(position));
}

// The next group can start within the span of this bitmap: after base {5}, a group that starts at
// {5, 3} gives 1.
uint32_t SetCursor::GetBitmapEnd() const {
  if (group_ + 1 == set_->groups_.size()) return Set::kGroupSpan;
  return base_.CountPositionsBefore(set_->GetFirstPosition(set_->groups_[group_ + 1]), Set::kGroupSpan);
}

void SetCursor::SkipToBitmapIndex(uint32_t index) {
  // An index of kGroupSpan is allowed, but the bitmap can only be searched up to its last bit.
  const uint32_t from = std::min(index, Set::kGroupSpan - 1);
  if (from >= bitmapRunEnd_) {
    const uint32_t member = bitmap_->FindMember(from);
    if (member == Set::kGroupSpan) return EnterGroup(group_ + 1);
    // The number of members before the end of the current run is already known from the cursor, so
    // it is passed along as a starting point.
    LoadRunFromBitmap(
        member, first_ + bitmap_->CountMembersBefore(member, bitmapRunEnd_, ordinal_ + leftInRun_ - first_));
  }
  // Does nothing if the member found is already after `index`. With kGroupSpan, it leaves the
  // bitmap, either into the rest of a run that continues after it or into the next group.
  if (const uint32_t at = GetBitmapIndex(); at < index) Skip(index - at);
}

void SetCursor::SkipToOrdinal(uint32_t ordinal) {
  constexpr uint32_t kNear = 8;
  if (ordinal >= set_->count_) return EnterGroup(set_->groups_.size());
  // Each step moves by at least one member, so at most eight steps are needed. A smaller ordinal
  // than the current one leaves the cursor where it is.
  if (ordinal <= ordinal_ + kNear) {
    while (ordinal_ < ordinal) Skip(std::min(leftInRun_, ordinal - ordinal_));
    return;
  }
  const Set::Group* const groups = set_->groups_.data();
  const size_t group = FindLast(groups + group_, groups + set_->groups_.size(),
                                [ordinal](const Set::Group& group) { return group.first <= ordinal; }) -
                       groups;
  if (group != group_) EnterGroup(group);
  if (bitmap_) {
    const uint32_t member = bitmap_->FindMemberAt(ordinal - first_);
    // The ordinal is calculated from the member found, because members after the end of the bitmap
    // have no bits. The last Skip covers the difference.
    LoadRunFromBitmap(member, first_ + bitmap_->CountMembersBefore(member));
  } else {
    Load(FindLast(run_, runsEnd_, [&](Set::Run run) { return first_ + run.ordinal <= ordinal; }));
  }
  Skip(ordinal - ordinal_);
}

// Continues the last group. `next_` is the key after the last member, so an append there extends
// the run instead of starting another one. After a group with further parts, both keys remain
// kNone.
SetWriter::SetWriter(Set& set) : set_(&set) {
  if (set.Empty()) return;
  const Set::Group& last = set.groups_.back();
  if (!last.furtherParts) {
    base_ = last.key;
    next_ = set.Last().AdvanceBy(1).key;
  }
  if (!last.bitmap) return;
  std::shared_ptr<PositionBitmap>& bitmap = set.bitmaps_[last.bitmap - 1];
  // The writer sets bits directly, which would also change copies of the set that share this
  // bitmap.
  if (bitmap.use_count() != 1) bitmap = std::make_shared<PositionBitmap>(*bitmap);
  bitmap_ = bitmap.get();
}

void SetWriter::ConvertRunsToBitmap() {
  Set::Group& group = set_->groups_.back();
  bitmap_ = set_->bitmaps_.emplace_back(std::make_shared<PositionBitmap>()).get();
  group.bitmap = static_cast<uint32_t>(set_->bitmaps_.size());
  // Each run ends where the next one begins, and the last one at the current count. Runs at
  // offsets 0 and 10 with ordinals 0 and 4 and nine members in total set the bits 0 to 3 and 10 to
  // 14. Members that are just being appended aren't counted yet; the caller marks them afterwards.
  for (size_t i = group.run; i < set_->runs_.size(); ++i) {
    const auto [offset, ordinal] = set_->runs_[i];
    const uint32_t end = i + 1 < set_->runs_.size() ? set_->runs_[i + 1].ordinal : set_->count_ - group.first;
    bitmap_->Mark(offset, end - ordinal);
  }
  bitmap_->Count(set_->runs_.back().offset);
  // A group with a bitmap has no runs, so the next group starts at the same index in `runs_`.
  set_->runs_.resize(group.run);
}

void SetWriter::AppendBits(const PackedPosition& firstPosition, uint64_t bits) {
  if (!bits) return;
  const uint64_t offset = bitmap_ ? GetDistanceFromBase(firstPosition) : kNone;
  // kNone is the greatest value, so this also excludes sets without a bitmap here and positions
  // that don't fit the group.
  if (offset <= Set::kGroupSpan - PositionBitmap::kWordBits) {
    const auto from = static_cast<uint32_t>(offset), length = static_cast<uint32_t>(std::bit_width(bits));
    bitmap_->MarkBits(from, bits);
    bitmap_->Count(from + length - 1);
    // The next position follows the highest set bit, not the number of members: the bits 1011 add
    // three members but advance by four positions.
    next_ = firstPosition.key + length * Step();
    set_->count_ += static_cast<uint32_t>(std::popcount(bits));
    return;
  }
  // Splits the bits into runs. For 1011, these are two members at distance 0 and one at distance
  // 3.
  for (int at = 0; bits;) {
    const int gap = std::countr_zero(bits), run = std::countr_one(bits >> gap);
    Append(firstPosition.AdvanceBy(static_cast<uint32_t>(at + gap)), static_cast<uint32_t>(run));
    at += gap + run;
    // Shifting a 64-bit value by 64 is undefined, so this case is handled separately.
    bits = gap + run == 64 ? 0 : bits >> (gap + run);
  }
}

// Append increases `count_` only after this call, so Last() still returns the previous member. A
// run that goes on needs no new entry, even beyond the group's span, because its length follows
// from the count.
void SetWriter::AppendWithFurtherParts(const PackedPosition& position, uint32_t count) {
  if (set_->Empty() || !set_->groups_.back().furtherParts) return StartGroup(position);
  const bool goesOn = set_->Last().AdvanceBy(1) == position;
  const PackedPosition base = set_->GetFirstPosition(set_->groups_.back());
  const uint32_t offset = base.CountPositionsBefore(position, Set::kGroupSpan - 1);
  const bool isNear = base.AdvanceBy(offset) == position;
  if (!goesOn && !isNear) return StartGroup(position);
  if (!goesOn) AddRunOrBitmap(offset);
  if (!bitmap_ || !isNear) return;
  bitmap_->Mark(offset, count);
  bitmap_->Count(offset + std::min(count, Set::kGroupSpan - offset) - 1);
}

void SetWriter::StartGroup(const PackedPosition& position) {
  // If the new group closely follows a group with a bitmap, the set is dense here, and the new group also
  // gets a bitmap.
  const bool isDense =
      bitmap_ && !position.furtherPartCount && GetDistanceFromBase(position) < 2 * Set::kGroupSpan;
  auto& rests = set_->furtherParts_;
  if (position.furtherPartCount && rests.empty()) rests.push_back(0);
  set_->groups_.push_back({position.key, position.furtherPartCount ? static_cast<uint32_t>(rests.size()) : 0,
                           set_->count_, static_cast<uint32_t>(set_->runs_.size())});
  // The group must be added first, because AddRun calculates the ordinal from its first index. The
  // run is still empty here, so a conversion to a bitmap below adds no members.
  AddRun(0);
  bitmap_ = nullptr;
  base_ = position.key;
  if (isDense) ConvertRunsToBitmap();
  if (!position.furtherPartCount) return;
  // No key with one or two parts can continue this group, so the next such position starts a group
  // of its own.
  base_ = next_ = kNone;
  rests.push_back(position.furtherPartCount);
  // `position` must not point into this vector, which can be reallocated here. The increment is
  // added to the stored last part, so the group's first position needs none.
  rests.insert(rests.end(), position.furtherParts, position.furtherParts + position.furtherPartCount);
  rests.back() += position.increment;
}

}  // namespace storage
