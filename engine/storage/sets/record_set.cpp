#include "engine/storage/sets/record_set.h"

namespace storage {

Place::Place(std::span<const uint32_t> parts) {
  if (parts.empty()) return;
  key = static_cast<uint64_t>(parts[0]) << 32;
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

bool Set::Add(const CTumbler& position) {
  Place place(position);
  if (!Empty() && !(PlaceOf(runs_.back()).Plus(count_ - runs_.back().first - 1) < place)) {
    if (Contains(position)) return false;
    Set added;
    SetWriter(added).Append(place);
    *this = Union(*this, added);
    return true;
  }
  SetWriter(*this).Append(place);
  return true;
}

bool Set::Remove(const CTumbler& position) {
  if (!Contains(position)) return false;
  *this = Difference(*this, Set{position});
  return true;
}

CTumbler Set::At(uint32_t n) const {
  CTumbler position;
  ReadAt(n, position);
  return position;
}

bool Set::ReadAt(uint32_t n, CTumbler& position) const {
  if (n >= count_) return false;
  auto behind = std::upper_bound(runs_.begin(), runs_.end(), n,
                                 [](uint32_t n, const Run& run) { return n < run.first; });
  const Run& run = behind[-1];
  position = PlaceOf(run).Plus(n - run.first).Position();
  return true;
}

uint32_t Set::LowerBound(const CTumbler& position) const {
  Place place(position);
  auto behind = std::partition_point(runs_.begin(), runs_.end(),
                                     [&](const Run& run) { return BeginsBefore(run, place); });
  if (behind == runs_.begin()) return 0;
  size_t run = behind - runs_.begin() - 1;
  return runs_[run].first + PlaceOf(runs_[run]).CountBefore(place, EndOf(run) - runs_[run].first);
}

uint32_t Set::GetCount(const CTumbler& from, const CTumbler& to) const {
  uint32_t begin = LowerBound(from), end = LowerBound(to);
  return end > begin ? end - begin : 0;
}

Found Set::FindTumbler(const CTumbler& position) const {
  uint32_t ordinal = LowerBound(position);
  if (ordinal == count_) return {-1, count_ - 1};
  return {At(ordinal) == position ? 0 : 1, ordinal};
}

bool operator==(const Set& a, const Set& b) {
  if (a.count_ != b.count_ || a.runs_.size() != b.runs_.size()) return false;
  for (size_t i = 0; i < a.runs_.size(); ++i)
    if (a.runs_[i].first != b.runs_[i].first || !(a.PlaceOf(a.runs_[i]) == b.PlaceOf(b.runs_[i])))
      return false;
  return true;
}

void SetCursor::SkipTo(const Place& place) {
  if (AtEnd()) return;
  if (uint32_t before = RunBefore(place); before < left_) {
    if (before) Skip(before);
    return;
  }
  // The last run that begins before the place: look ahead in growing strides, then halve.
  const auto& runs = set_->runs_;
  size_t low = run_, stride = 1;
  while (low + stride < runs.size() && set_->BeginsBefore(runs[low + stride], place))
    low += stride, stride *= 2;
  for (size_t high = std::min(low + stride, runs.size()); high - low > 1;) {
    size_t middle = low + (high - low) / 2;
    (set_->BeginsBefore(runs[middle], place) ? low : high) = middle;
  }
  if (low != run_) Load(low);
  Skip(RunBefore(place));
}

void SetCursor::SkipToOrdinal(uint32_t ordinal) {
  if (AtEnd() || ordinal < ordinal_ + left_) {
    if (ordinal > ordinal_) Skip(ordinal - ordinal_);
    return;
  }
  const auto& runs = set_->runs_;
  auto behind = std::upper_bound(runs.begin() + run_, runs.end(), ordinal,
                                 [](uint32_t ordinal, const Set::Run& run) { return ordinal < run.first; });
  Load(ordinal < set_->count_ ? behind - runs.begin() - 1 : runs.size());
  if (!AtEnd() && ordinal > ordinal_) Skip(ordinal - ordinal_);
}

SetWriter::SetWriter(Set& set) : set_(&set) {
  if (set.Empty() || set.runs_.back().rest) return;
  const Set::Run& last = set.runs_.back();
  next_ = set.PlaceOf(last).Plus(set.count_ - last.first).key;
}

void SetWriter::StartRun(const Place& place, uint32_t count) {
  auto& runs = set_->runs_;
  auto& rests = set_->rests_;
  next_ = place.restCount ? kNone : place.key + place.Step() * count;
  if (!place.restCount) {
    runs.push_back({place.key, set_->count_, 0});
    return;
  }
  if (!runs.empty() && runs.back().rest && runs.back().key == place.key) {
    Place follower = set_->PlaceOf(runs.back()).Plus(set_->count_ - runs.back().first);
    if (follower.restCount == place.restCount && follower == place) return;
  }
  if (rests.empty()) rests.push_back(0);
  runs.push_back({place.key, set_->count_, static_cast<uint32_t>(rests.size())});
  rests.push_back(place.restCount);
  rests.insert(rests.end(), place.rest, place.rest + place.restCount);
  rests.back() += place.added;
}

}  // namespace storage
