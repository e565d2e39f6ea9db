#include "manager/infobase_word_and_name_iterator.h"

#include <algorithm>
#include <exception>

#include "engine/heading_list_types.h"
#include "language/enu/strings.h"
#include "manager/name_copying_to_client_buffer.h"
#include "manager/named_item_reading_and_writing.h"

namespace manager {
namespace {

constexpr size_t kWindowSize = 30;
constexpr size_t kMaxIdleIterators = 64;
constexpr uint32_t kDoNotMove = 0xFFFFFFFF;

[[noreturn]] void ThrowEnd() {
  common::CException::Throw(TAV_END_OF_DATA, msg::kNoMoreData);
}

// Requests names from the server, which passes them to `take` until it returns 0 or the list ends. `take`
// stores its results in `taken`. If another user saves the infobase in the meantime, restores the original
// value of `taken` and starts again.
template <class Taken>
void Iterate(CInfobase& infobase, const NameList& list, const std::string& start, uint32_t before,
             int32_t forward, SrvNameProc take, Taken& taken) {
  constexpr int kMaxTries = 50;
  char error[SRV_ERROR_SIZE] = "";
  const Taken nothing = taken;
  int32_t result = TAV_CHANGED;
  for (int tries = 0; result == TAV_CHANGED && tries < kMaxTries; ++tries) {
    taken = nothing;
    result = infobase.TryCallServer(infobase.srv.Srv_Iterate, error, infobase.handle, list.kind,
                                    list.scope.c_str(), list.pattern.c_str(), start.c_str(), before, forward,
                                    take, &taken);
  }
  if (result != 0 && result != TAV_END_OF_DATA) ThrowMarkedServerError(result, error);
}

}  // namespace

CTermIterator::CTermIterator(CInfobase& infobase, NameList list)
    : infobase(infobase), list(std::move(list)), version_(infobase.GetVersion()) {}

bool CTermIterator::IsUpToDate() const {
  return !mustReload_ && version_ == infobase.GetVersion();
}

// Returns how many names of the list are kept in memory. Most lists are sorted by name, so a few names are
// enough: to read more of the list, the server can continue from any name. Headings below another heading are
// in the order of the text instead, and several of them may have the same name. For these lists, all names
// are kept.
size_t CTermIterator::GetWindowSize() const {
  return list.kind == SRV_CHILDREN || list.kind == SRV_WRITTEN_CHILDREN ? UINT32_MAX : kWindowSize;
}

const std::string& CTermIterator::Current() const {
  if (!current_) ThrowEnd();
  return window_[*current_].name;
}

std::vector<CTermIterator::Term> CTermIterator::FetchTerms(const std::string& start, uint32_t countBefore,
                                                           Direction direction) {
  struct Taken {
    size_t maxCount;
    std::vector<Term> terms;
    std::exception_ptr failure;
  } taken{GetWindowSize(), {}, {}};
  const auto take = [](void* context, uint32_t flags, const char* name) -> int32_t {
    auto& [maxCount, terms, failure] = *static_cast<Taken*>(context);
    try {
      terms.push_back({name, flags});
    } catch (...) {
      failure = std::current_exception();
    }
    return !failure && terms.size() < maxCount;
  };
  Iterate(infobase, list, start, countBefore, direction, take, taken);
  if (taken.failure) std::rethrow_exception(taken.failure);
  return std::move(taken.terms);
}

// Returns the names after `name` (forward) or before it (backward). `name` itself may no longer exist. In
// both directions, the server's list begins with `name` or, if it no longer exists, with the name that
// follows it. When moving backward, this entry is always removed from the result. When moving forward, it is
// removed only if it is `name` itself.
std::vector<CTermIterator::Term> CTermIterator::FetchTermsBeyond(const std::string& name,
                                                                 Direction direction) {
  std::vector<Term> terms = FetchTerms(name, 0, direction);
  if (direction == kBackward && terms.empty()) return FetchTerms("", 0, kBackward);
  if (!terms.empty() && (direction == kBackward || terms.front().name == name)) terms.erase(terms.begin());
  return terms;
}

void CTermIterator::Replace(std::vector<Term> terms, Direction direction) {
  if (direction == kBackward) std::reverse(terms.begin(), terms.end());
  window_.assign(std::make_move_iterator(terms.begin()), std::make_move_iterator(terms.end()));
  version_ = infobase.GetVersion();
  mustReload_ = false;
}

// Moves by one name. If there is no further name, returns false and doesn't move.
bool CTermIterator::Step(Direction direction) {
  const bool forward = direction == kForward;
  if (IsUpToDate()) {
    if (window_[*current_].flags & (forward ? SRV_NAME_LAST : SRV_NAME_FIRST)) return false;
    if (forward ? *current_ + 1 < window_.size() : *current_ > 0) {
      current_ = forward ? *current_ + 1 : *current_ - 1;
      return true;
    }
  }
  std::vector<Term> terms = FetchTermsBeyond(window_[*current_].name, direction);
  if (terms.empty()) return false;
  if (!IsUpToDate()) {
    Replace(std::move(terms), direction);
    current_ = forward ? 0 : window_.size() - 1;
    return true;
  }
  for (Term& term : terms) {
    if (forward) {
      window_.push_back(std::move(term));
      if (window_.size() > GetWindowSize()) window_.pop_front();
    } else {
      window_.push_front(std::move(term));
      if (window_.size() > GetWindowSize()) window_.pop_back();
    }
  }
  current_ = forward ? window_.size() - terms.size() : terms.size() - 1;
  return true;
}

const std::string& CTermIterator::Find(const std::string& startName) {
  if (startName.empty()) return GoToEnd(kForward, 0);
  current_.reset();
  Replace(FetchTerms(startName, static_cast<uint32_t>(GetWindowSize() / 3), kForward), kForward);
  const auto found = std::ranges::find_if(window_, [](const Term& t) { return t.flags & SRV_NAME_AT_START; });
  if (found == window_.end()) {
    window_.clear();
    ThrowEnd();
  }
  current_ = found - window_.begin();
  return Current();
}

// Moves to the first name (forward) or the last name (backward), and then by `count` names in the same
// direction.
const std::string& CTermIterator::GoToEnd(Direction direction, uint32_t count) {
  const bool forward = direction == kForward;
  const bool isThere =
      IsUpToDate() && !window_.empty() &&
      (forward ? window_.front().flags & SRV_NAME_FIRST : window_.back().flags & SRV_NAME_LAST);
  if (!isThere) {
    current_.reset();
    Replace(FetchTerms("", 0, direction), direction);
    if (window_.empty()) ThrowEnd();
  }
  current_ = forward ? 0 : window_.size() - 1;
  return count == 0 ? Current() : Move(direction, count - 1);
}

const std::string& CTermIterator::Move(Direction direction, uint32_t count) {
  if (count == kDoNotMove) return Current();
  if (!current_) return GoToEnd(direction, count);
  for (uint64_t moves = uint64_t{count} + 1; moves > 0; --moves) {
    if (!Step(direction)) ThrowEnd();
  }
  return Current();
}

const std::string& CTermIterator::First(uint32_t skippedCount) {
  return GoToEnd(kForward, skippedCount);
}
const std::string& CTermIterator::Last(uint32_t skippedCount) {
  return GoToEnd(kBackward, skippedCount);
}
const std::string& CTermIterator::Next(uint32_t skippedCount) {
  return Move(kForward, skippedCount);
}
const std::string& CTermIterator::Prev(uint32_t skippedCount) {
  return Move(kBackward, skippedCount);
}

CTermIterator& IteratorStore::Create(CInfobase& infobase, NameList list) {
  switch (list.kind) {
    case SRV_FIELD_TERMS:
    case SRV_WORDS:
    case SRV_HIGHLIGHTER_TERMS:
    case SRV_CHILDREN:
    case SRV_WRITTEN_CHILDREN:
      infobase.RequireRight(TAV_RIGHT_LISTS);
  }
  const auto idle = std::ranges::find_if(idle_, [&](const auto& iterator) { return iterator->list == list; });
  if (idle != idle_.end()) {
    std::unique_ptr<CTermIterator> iterator = std::move(*idle);
    idle_.erase(idle);
    if (iterator->IsUpToDate()) return *open_.emplace_back(std::move(iterator));
  }
  return *open_.emplace_back(std::make_unique<CTermIterator>(infobase, std::move(list)));
}

void IteratorStore::Release(CTermIterator& iterator) {
  idle_.push_front(TakeFromList(open_, iterator));
  if (idle_.size() > kMaxIdleIterators) idle_.pop_back();
}

void IteratorStore::ReloadLists(uint32_t kind) {
  for (const auto& iterator : open_) {
    if (iterator->list.kind == kind) iterator->Reload();
  }
  for (const auto& iterator : idle_) {
    if (iterator->list.kind == kind) iterator->Reload();
  }
  std::erase_if(counts_, [&](const auto& counted) { return counted.first.kind == kind; });
}

void IteratorStore::ReloadTerms() {
  constexpr uint32_t kTerms[] = {SRV_FIELD_TERMS,     SRV_WORDS,    SRV_HIGHLIGHTER_TERMS,
                                 SRV_CHILDREN,        SRV_HEADINGS, SRV_WRITTEN_CHILDREN,
                                 SRV_WRITTEN_HEADINGS};
  for (const uint32_t kind : kTerms) ReloadLists(kind);
}

uint32_t IteratorStore::Count(CInfobase& infobase, const NameList& list) {
  const auto known = counts_.find(list);
  if (known != counts_.end() && known->second.version == infobase.GetVersion()) return known->second.count;

  uint32_t count = 0;
  const auto add = [](void* context, uint32_t, const char*) -> int32_t {
    ++*static_cast<uint32_t*>(context);
    return 1;
  };
  Iterate(infobase, list, "", 0, 1, add, count);
  counts_[list] = {infobase.GetVersion(), count};
  return count;
}

namespace {

CTermIterator& Get(tagTAVITERATOR* iterator) {
  return GetObjectFromHandle<CTermIterator>(iterator);
}

}  // namespace
}  // namespace manager

using namespace manager;

int32_t Tav_CreateTermIteratorA(tagTAV* infobase, const char* mask, tagTAVITERATOR** iterator) {
  return CreateIterator(infobase, SRV_WORDS, "", mask, iterator);
}

int32_t Tav_FindA(tagTAVITERATOR* iterator, const char* startName, char* name) {
  return RunApiCall([&] { CopyName(Get(iterator).Find(startName), name); });
}

int32_t Tav_FirstA(tagTAVITERATOR* iterator, uint32_t skippedCount, char* name) {
  return RunApiCall([&] { CopyName(Get(iterator).First(skippedCount), name); });
}

int32_t Tav_LastA(tagTAVITERATOR* iterator, uint32_t skippedCount, char* name) {
  return RunApiCall([&] { CopyName(Get(iterator).Last(skippedCount), name); });
}

int32_t Tav_NextA(tagTAVITERATOR* iterator, uint32_t skippedCount, char* name) {
  return RunApiCall([&] { CopyName(Get(iterator).Next(skippedCount), name); });
}

int32_t Tav_PrevA(tagTAVITERATOR* iterator, uint32_t skippedCount, char* name) {
  return RunApiCall([&] { CopyName(Get(iterator).Prev(skippedCount), name); });
}

int32_t Tav_GetTermIteratorCount(tagTAVITERATOR* iterator, uint32_t* count) {
  *count = 0;
  return RunApiCall([&] {
    CInfobase& infobase = Get(iterator).infobase;
    *count = infobase.iterators.Count(infobase, Get(iterator).list);
  });
}

void Tav_DestroyIterator(tagTAVITERATOR* iterator) {
  RunApiCall([&] { Get(iterator).infobase.iterators.Release(Get(iterator)); });
}
