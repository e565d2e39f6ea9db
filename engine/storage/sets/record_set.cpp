/*
 * Keeps ordered sets of record positions and finds, walks and changes their members. Positions are
 * compared as a Place, whose key packs the first two parts. A group holds the place of its first
 * member, and its runs or its map hold only distances from there. Lookups go through SetCursor,
 * which narrows down to a group, then to a run or a stretch of a map. SetWriter appends in
 * increasing order and decides when a run, map or group begins. A change further in either touches
 * one map or rebuilds the groups around it, after which the ordinals of later groups must be
 * shifted.
 */
#include "engine/storage/sets/record_set.h"

namespace storage {
namespace {

// Maps are shared with copies of their set. The place is not the only member.
std::shared_ptr<PlaceMap> Without(const PlaceMap& map, uint32_t place) {
  auto changed = std::make_shared<PlaceMap>();
  uint32_t last = 0;
  for (uint32_t from = 0; from < PlaceMap::kPlaces; from += PlaceMap::kWord) {
    uint64_t bits = map.GetBits(from);
    // In words behind the place the unsigned difference wraps to a huge number, so only the word
    // that holds the place loses a bit.
    if (place - from < PlaceMap::kWord) bits &= ~(uint64_t{1} << (place - from));
    if (!bits) continue;
    changed->MarkBits(from, bits);
    last = from + static_cast<uint32_t>(std::bit_width(bits)) - 1;
  }
  changed->Count(last);
  return changed;
}

}  // namespace

Place::Place(std::span<const uint32_t> parts) {
  if (parts.empty()) return;
  key = static_cast<uint64_t>(parts[0]) << 32;
  // One is added so that 0 can stand for a missing second part: {3} leaves the lower half 0 and
  // {3, 0} makes it 1, which sorts a record before its descendants.
  if (parts.size() > 1) key += uint64_t{parts[1]} + 1;
  if (parts.size() > 2) {
    rest = parts.data() + 2;
    restCount = static_cast<uint32_t>(parts.size() - 2);
  }
}

CTumbler Place::Position() const {
  CTumbler position{static_cast<uint32_t>(key >> 32)};
  if (auto second = static_cast<uint32_t>(key)) position.Tumble(second - 1);
  for (uint32_t i = 0; i < restCount; ++i) position.Tumble(rest[i] + (i + 1 == restCount ? added : 0));
  return position;
}

// The counted places differ only in their last part, so any earlier difference decides for all of
// them or none. With {5, 7} behind equal keys, 3 places lie before {5, 10}, but 4 before {5, 10,
// 1}, as {5, 10} itself comes first. Needs at least one part behind the key.
uint32_t Place::CountDeepBefore(const Place& other, uint32_t count) const {
  if (key != other.key) return key < other.key ? count : 0;
  uint32_t last = restCount - 1;
  for (uint32_t i = 0;; ++i) {
    if (i >= other.restCount) return 0;
    uint64_t mine = uint64_t{rest[i]} + (i == last ? added : 0);
    uint64_t its = uint64_t{other.rest[i]} + (i + 1 == other.restCount ? other.added : 0);
    if (i == last) {
      its += other.restCount > restCount;  // a place below the same parts lies behind them
      return its <= mine ? 0 : static_cast<uint32_t>(std::min<uint64_t>(its - mine, count));
    }
    if (mine != its) return mine < its ? count : 0;
  }
}

Set::Set(std::initializer_list<CTumbler> positions) {
  for (const CTumbler& position : positions) Add(position);
}

// The result points into rests_, so it must not be used after that vector has grown.
Place Set::PlaceOf(const Group& group) const {
  Place place;
  place.key = group.key;
  if (group.rest) {
    place.rest = &rests_[group.rest + 1];
    place.restCount = rests_[group.rest];
  }
  return place;
}

size_t Set::GetMemory() const {
  return groups_.size() * sizeof(Group) + runs_.size() * sizeof(Run) + rests_.size() * sizeof(uint32_t) +
         maps_.size() * sizeof(PlaceMap);
}

Place Set::Last() const {
  const Group& group = groups_.back();
  uint32_t places, members;  // how far a member of its last run lies behind the first
  if (group.map) {
    places = MapOf(group).FindLast();
    members = MapOf(group).CountBefore(places);
  } else {
    places = runs_.back().places;
    members = runs_.back().members;
  }
  // Steps past the start of the last run, or past the last place in the map. If that is place
  // 65,535 with 60,000 members before it and the group has 60,003, the last member lies 2 places
  // behind the map.
  return PlaceOf(group).Plus(places + (count_ - 1 - group.first - members));
}

// Copies whole groups and rebases their ordinals and indexes. The runs and count_ follow after the
// loop, because each group is shifted by their old sizes.
void Set::AppendGroups(const Set& from, size_t begin, size_t end) {
  if (begin == end) return;
  const Group& first = from.groups_[begin];
  for (size_t i = begin; i < end; ++i) {
    Group group = from.groups_[i];
    group.first += count_ - first.first;
    group.run += static_cast<uint32_t>(runs_.size()) - first.run;
    if (group.rest) {
      // Slot 0 stays a dummy, since a group with rest 0 has no further parts.
      if (rests_.empty()) rests_.push_back(0);
      const auto parts = from.rests_.begin() + group.rest;
      group.rest = static_cast<uint32_t>(rests_.size());
      rests_.insert(rests_.end(), parts, parts + 1 + *parts);
    }
    if (group.map) {
      maps_.push_back(from.maps_[group.map - 1]);
      group.map = static_cast<uint32_t>(maps_.size());
    }
    groups_.push_back(group);
  }
  runs_.insert(runs_.end(), from.runs_.begin() + first.run, from.runs_.begin() + from.RunsEnd(end - 1));
  count_ += from.MembersEnd(end - 1) - first.first;
}

// Measures to the start of the last run, or to the last place in the map, not to the last member:
// a run may go on beyond the span, but it must begin within it.
bool Set::HasRoomBefore(size_t group, const Place& place) const {
  const Group& at = groups_[group];
  const uint32_t last = at.map ? MapOf(at).FindLast() : runs_[RunsEnd(group) - 1].places;
  return place.CountBefore(PlaceOf(at), kGroupSpan) + last < kGroupSpan;
}

// Only the groups on either side of the place, whose runs may join, are made anew. Else inserting a long text
// before others would pass over all its records for each of them. A full group behind a new member is left
// alone: with that in front, it would have to give its last member to a group of its own, each time.
void Set::ChangeAround(const Place& place, bool adds) {
  const size_t before =
      std::ranges::partition_point(groups_, [&](const Group& group) { return PlaceOf(group) < place; }) -
      groups_.begin();
  // The group before the place is included because the place may lie in it or extend its last run.
  // The set is not empty here, so this names an existing group.
  const size_t begin = std::max<size_t>(before, 1) - 1;
  size_t end = std::min(before + 2, groups_.size());
  if (adds && before < groups_.size()) {
    if (HasRoomBefore(before, place))
      end = before + 1;
    else if (PlaceOf(groups_[before]) != place.Plus(1))
      end = before;
  }
  // Both parts are copied out before the set is cut back, since the cut drops the groups they come
  // from.
  Set part, one, behind;
  part.AppendGroups(*this, begin, end);
  behind.AppendGroups(*this, end, groups_.size());
  SetWriter(one).Append(place);
  part = adds ? Union(part, one) : Difference(part, one);

  const auto gone = std::ranges::subrange(groups_.begin() + static_cast<ptrdiff_t>(begin), groups_.end());
  count_ = gone.front().first;
  runs_.resize(gone.front().run);
  // Further parts and maps are stored in the order of their groups, so the first dropped group
  // that has any marks where to cut.
  if (const auto deep = std::ranges::find_if(gone, &Group::rest); deep != gone.end())
    rests_.resize(deep->rest);
  if (const auto dense = std::ranges::find_if(gone, &Group::map); dense != gone.end())
    maps_.resize(dense->map - 1);
  groups_.resize(begin);
  AppendGroups(part, 0, part.groups_.size());
  AppendGroups(behind, 0, behind.groups_.size());
}

// Sets one bit instead of rebuilding groups. The place must not be a member yet, since the count
// goes up regardless.
bool Set::AddToMap(const Place& place) {
  const auto next =
      std::ranges::partition_point(groups_, [&](const Group& group) { return PlaceOf(group) < place; });
  if (next == groups_.begin() || !std::prev(next)->map) return false;
  const Place base = PlaceOf(*std::prev(next));
  // The cap keeps the distance within the map; a place that is farther away, or differs in an
  // earlier part, then fails the comparison below.
  const uint32_t places = base.CountBefore(place, kGroupSpan - 1);
  // The run that it may end has to go on to the next group.
  if (base.Plus(places) != place || (next != groups_.end() && PlaceOf(*next) == place.Plus(1))) return false;
  std::shared_ptr<PlaceMap>& map = maps_[std::prev(next)->map - 1];
  // Copies of the set may share the map, so it is written only when this set alone holds it.
  if (map.use_count() != 1) map = std::make_shared<PlaceMap>(*map);
  map->Insert(places);
  for (Group& group : std::ranges::subrange(next, groups_.end())) ++group.first;
  ++count_;
  return true;
}

// A place behind the last member is simply appended; the search for a duplicate is needed only
// further in.
bool Set::Add(const CTumbler& position) {
  Place place(position);
  if (!Empty() && !(Last() < place)) {
    if (Contains(position)) return false;
    if (!AddToMap(place)) ChangeAround(place, true);
    return true;
  }
  SetWriter(*this).Append(place);
  return true;
}

bool Set::Remove(const CTumbler& position) {
  if (!Contains(position)) return false;
  const Place place(position);
  const auto next =
      std::ranges::partition_point(groups_, [&](const Group& group) { return PlaceOf(group) < place; });
  const bool isInMap = next != groups_.begin() && std::prev(next)->map;
  // A distance of kGroupSpan stands for both no map and a member behind the map; either way the
  // groups are rebuilt.
  const uint32_t places = isInMap ? PlaceOf(*std::prev(next)).CountBefore(place, kGroupSpan) : kGroupSpan;
  // Its last run may go on behind the map.
  if (places == kGroupSpan || MapOf(*std::prev(next)).FindGap(places) == kGroupSpan ||
      (next != groups_.end() && PlaceOf(*next) == place)) {
    ChangeAround(place, false);
    return true;
  }
  std::shared_ptr<PlaceMap>& map = maps_[std::prev(next)->map - 1];
  // The group's first member lies before the place, so the map keeps at least that one, as Without
  // requires.
  map = Without(*map, places);
  for (Group& group : std::ranges::subrange(next, groups_.end())) --group.first;
  --count_;
  return true;
}

CTumbler Set::At(uint32_t n) const {
  CTumbler position;
  ReadAt(n, position);
  return position;
}

bool Set::ReadAt(uint32_t n, CTumbler& position) const {
  if (n >= count_) return false;
  SetCursor at(*this);
  at.SkipToOrdinal(n);
  position = at.Position();
  return true;
}

uint32_t Set::LowerBound(const CTumbler& position) const {
  SetCursor at(*this);
  at.SkipTo(position);
  return at.Ordinal();
}

// Reversed bounds give 0 instead of a wrapped difference.
uint32_t Set::GetCount(const CTumbler& from, const CTumbler& to) const {
  uint32_t begin = LowerBound(from), end = LowerBound(to);
  return end > begin ? end - begin : 0;
}

Found Set::FindTumbler(const CTumbler& position) const {
  SetCursor at(*this);
  at.SkipTo(position);
  if (at.AtEnd()) return {-1, count_ - 1};
  return {at.At() == Place(position) ? 0 : 1, at.Ordinal()};
}

// Compares run by run, so one set may hold as a map what the other holds as runs. Equal counts let
// the end of one cursor serve for both.
bool operator==(const Set& a, const Set& b) {
  if (a.count_ != b.count_) return false;
  for (SetCursor atA(a), atB(b); !atA.AtEnd(); atA.Skip(atA.RunLeft()), atB.Skip(atB.RunLeft()))
    if (atA.RunLeft() != atB.RunLeft() || atA.At() != atB.At()) return false;
  return true;
}

namespace {

// The last one that `isBefore` holds for; it counts as holding for the first. Looks ahead in growing strides,
// then halves.
template <class Element, class IsBefore>
const Element* FindLast(const Element* first, const Element* end, IsBefore&& isBefore) {
  // Probes offsets 1, 3, 7 and so on, so a near target is cheap. If the answer is 5, the probes at
  // 1 and 3 hold and 7 fails, leaving 4 elements from 3 on; halving then tries 5, which holds, and
  // 6, which does not.
  ptrdiff_t stride = 1;
  for (; stride < end - first && isBefore(first[stride]); stride *= 2) first += stride;
  for (ptrdiff_t left = std::min(stride, end - first); left > 1; left -= left / 2)
    first += isBefore(first[left / 2]) ? left / 2 : 0;
  return first;
}

}  // namespace

void SetCursor::Enter(size_t group) {
  group_ = group;
  // At the end left_ is 0, which is what AtEnd tests, and the ordinal equals the count, which
  // LowerBound returns.
  if (group == set_->groups_.size()) {
    left_ = 0;
    ordinal_ = set_->count_;
    return;
  }
  const Set::Group& at = set_->groups_[group];
  base_ = set_->PlaceOf(at);
  first_ = at.first;
  membersEnd_ = set_->MembersEnd(group);
  map_ = at.map ? &set_->MapOf(at) : nullptr;
  if (map_) return LoadFromMap(0, first_);
  // Has to be set before Load, which reads it to tell whether another run bounds this one.
  runsEnd_ = set_->runs_.data() + set_->RunsEnd(group);
  Load(&set_->runs_[at.run]);
}

void SetCursor::SkipForward(const Place& place) {
  const Set::Group* const groups = set_->groups_.data();
  const size_t group =
      FindLast(groups + group_, groups + set_->groups_.size(),
               [&](const Set::Group& group) {
                 // Keys settle most comparisons without touching the further parts.
                 return group.key != place.key ? group.key < place.key : set_->PlaceOf(group) < place;
               }) -
      groups;
  // Entering the same group again would take the cursor back to its start; the run below is
  // reloaded only on a change for the same reason.
  if (group != group_) Enter(group);
  const uint32_t places = base_.CountBefore(place, Set::kGroupSpan);
  if (map_) {
    SkipInMap(places);
    if (const uint32_t before = RunBefore(place)) Skip(before);  // where the last run goes on behind the map
    return;
  }
  const Set::Run* const run =
      FindLast(run_, runsEnd_, [places](Set::Run run) { return run.places < places; });
  if (run != run_) Load(run);
  // If the whole run lies before the place, this moves on to the next run or group, whose first
  // member is then the answer.
  Skip(RunBefore(place));
}

uint32_t SetCursor::GetMapEnd() const {
  if (group_ + 1 == set_->groups_.size()) return Set::kGroupSpan;
  return base_.CountBefore(set_->PlaceOf(set_->groups_[group_ + 1]), Set::kGroupSpan);
}

void SetCursor::SkipInMap(uint32_t place) {
  // A place of kGroupSpan means to pass the whole map; the cap keeps the lookup inside it, and the
  // Skip at the end takes the last step.
  const uint32_t from = std::min(place, Set::kGroupSpan - 1);
  if (from >= mapRunEnd_) {
    const uint32_t member = map_->FindMember(from);
    if (member == Set::kGroupSpan) return Enter(group_ + 1);
    // Counting resumes at the end of the current run, where the number of the group's members so
    // far is known, instead of at the start of the map.
    LoadFromMap(member, first_ + map_->CountBefore(member, mapRunEnd_, ordinal_ + left_ - first_));
  }
  if (const uint32_t at = PlaceInMap(); at < place) Skip(place - at);
}

// Near ordinals are reached run by run, without a search. An ordinal that is already passed leaves
// the cursor where it is.
void SetCursor::SkipToOrdinal(uint32_t ordinal) {
  constexpr uint32_t kNear = 8;
  if (ordinal >= set_->count_) return Enter(set_->groups_.size());
  if (ordinal <= ordinal_ + kNear) {
    while (ordinal_ < ordinal) Skip(std::min(left_, ordinal - ordinal_));
    return;
  }
  const Set::Group* const groups = set_->groups_.data();
  const size_t group = FindLast(groups + group_, groups + set_->groups_.size(),
                                [ordinal](const Set::Group& group) { return group.first <= ordinal; }) -
                       groups;
  if (group != group_) Enter(group);
  if (map_) {
    const uint32_t member = map_->FindMemberAt(ordinal - first_);
    LoadFromMap(member, first_ + map_->CountBefore(member));
  } else {
    Load(FindLast(run_, runsEnd_, [&](Set::Run run) { return first_ + run.members <= ordinal; }));
  }
  // Loading puts the cursor at the start of a run or at a member of the map; this covers the rest,
  // including members behind the map.
  Skip(ordinal - ordinal_);
}

// Takes up the state of the last group so that appending can extend its run. With further parts,
// base_ and next_ stay unset and AppendDeep works from the set itself.
SetWriter::SetWriter(Set& set) : set_(&set) {
  if (set.Empty()) return;
  const Set::Group& last = set.groups_.back();
  if (!last.rest) {
    base_ = last.key;
    next_ = set.Last().Plus(1).key;
  }
  if (!last.map) return;
  std::shared_ptr<PlaceMap>& map = set.maps_[last.map - 1];
  if (map.use_count() != 1) map = std::make_shared<PlaceMap>(*map);
  map_ = map.get();
}

// Moves the runs of the last group into a new map. The record being appended is not in count_ yet,
// so the caller marks it afterwards.
void SetWriter::MapRuns() {
  Set::Group& group = set_->groups_.back();
  map_ = set_->maps_.emplace_back(std::make_shared<PlaceMap>()).get();
  group.map = static_cast<uint32_t>(set_->maps_.size());
  for (size_t i = group.run; i < set_->runs_.size(); ++i) {
    const auto [places, members] = set_->runs_[i];
    // A run ends where the next begins: one that starts at member 4 before one at member 9 has 5
    // members.
    const uint32_t end = i + 1 < set_->runs_.size() ? set_->runs_[i + 1].members : set_->count_ - group.first;
    map_->Mark(places, end - members);
  }
  map_->Count(set_->runs_.back().places);
  set_->runs_.resize(group.run);
}

void SetWriter::AppendBits(const Place& first, uint64_t bits) {
  if (!bits) return;
  const uint64_t places = map_ ? PlacesBehindBase(first) : kNone;
  // Only a word that fits wholly into the map is marked at once. Bits 1101 then add 3 to the count
  // and put next_ 4 places on; otherwise they are appended as a run of 1 and, two places from the
  // start, a run of 2.
  if (places <= Set::kGroupSpan - PlaceMap::kWord) {
    const auto from = static_cast<uint32_t>(places), length = static_cast<uint32_t>(std::bit_width(bits));
    map_->MarkBits(from, bits);
    map_->Count(from + length - 1);
    next_ = first.key + length * Step();
    set_->count_ += static_cast<uint32_t>(std::popcount(bits));
    return;
  }
  for (int at = 0; bits;) {
    const int gap = std::countr_zero(bits), run = std::countr_one(bits >> gap);
    Append(first.Plus(static_cast<uint32_t>(at + gap)), static_cast<uint32_t>(run));
    at += gap + run;
    // Shifting a 64-bit value by 64 is undefined, so a used-up word is cleared instead.
    bits = gap + run == 64 ? 0 : bits >> (gap + run);
  }
}

// Runs before Append raises count_, as both Last and a new run's member offset rely on the old
// count. A place that goes on with the last run needs no entry of its own; beyond the span it is
// not marked in the map either.
void SetWriter::AppendDeep(const Place& place, uint32_t count) {
  if (set_->Empty() || !set_->groups_.back().rest) return StartGroup(place);
  const bool goesOn = set_->Last().Plus(1) == place;
  const Place base = set_->PlaceOf(set_->groups_.back());
  const uint32_t places = base.CountBefore(place, Set::kGroupSpan - 1);
  const bool isNear = base.Plus(places) == place;
  if (!goesOn && !isNear) return StartGroup(place);
  if (!goesOn) AddRunOrMap(places);
  if (!map_ || !isNear) return;
  map_->Mark(places, count);
  map_->Count(places + std::min(count, Set::kGroupSpan - places) - 1);
}

void SetWriter::StartGroup(const Place& place) {
  // A dense stretch that is longer than a map.
  const bool isDense = map_ && !place.restCount && PlacesBehindBase(place) < 2 * Set::kGroupSpan;
  auto& rests = set_->rests_;
  if (place.restCount && rests.empty()) rests.push_back(0);
  set_->groups_.push_back({place.key, place.restCount ? static_cast<uint32_t>(rests.size()) : 0, set_->count_,
                           static_cast<uint32_t>(set_->runs_.size())});
  // Needs the new group in place, since the member offset is taken from its first ordinal.
  AddRun(0);
  map_ = nullptr;
  base_ = place.key;
  // Begins with a map at once instead of first collecting kMaxRuns runs.
  if (isDense) MapRuns();
  if (!place.restCount) return;
  base_ = next_ = kNone;
  rests.push_back(place.restCount);
  rests.insert(rests.end(), place.rest, place.rest + place.restCount);
  // The stored parts have no separate increment, so it is added into the last one.
  rests.back() += place.added;
}

}  // namespace storage
