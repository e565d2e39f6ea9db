/*
 * Gathers the terms of one record after another and turns them into a sorted run. `BeginRecord`
 * must precede the terms of a record, because they are assigned to the last record begun. Each
 * term is looked up in a hash table and stored once, while its occurrences go to one common list.
 * `EncodeTerms` sorts the terms, distributes the occurrences among them, writes both, and empties
 * the batch for further records. The groups survive this, so callers can keep their numbers.
 */
#include "engine/index/term_batch.h"

#include <algorithm>
#include <cstring>
#include <numeric>

#include "engine/storage/record_sets/set_encoding.h"
#include "engine/storage/record_sets/term_hits.h"

namespace engine {

using common::Bytes;

namespace {

constexpr uint32_t kMaxFrequency = 65535;

uint64_t Mix(uint64_t hash, uint64_t word) {
  // A multiplication carries changes only to higher bits. The shift brings them back to the lower
  // half, which is the part that the callers keep.
  hash = (hash ^ word) * 0x9E3779B97F4A7C15;
  return hash ^ hash >> 32;
}

uint32_t ComputeHash(Bytes value) {
  // Starting with the size distinguishes values whose remaining bytes give the same number, such
  // as 61 and 00 61.
  uint64_t hash = value.size();
  const uint8_t* at = value.data();
  size_t left = value.size();
  for (; left >= 8; at += 8, left -= 8) hash = Mix(hash, common::LoadLittleEndian<uint64_t>(at));
  uint64_t rest = 0;
  for (size_t i = 0; i < left; ++i) rest = rest << 8 | at[i];
  return static_cast<uint32_t>(Mix(hash, rest));
}

// Returns the first bytes of a value as a number. These numbers have the same order as the values.
uint64_t GetPrefix(Bytes value) {
  uint64_t prefix = 0;
  // Short values are filled up with zeros, so different values can have the same prefix, for
  // example 61 and 61 00. The sorting must then compare the values themselves.
  for (size_t i = 0; i < 8; ++i) prefix = prefix << 8 | (i < value.size() ? value[i] : 0);
  return prefix;
}

}  // namespace

TermBatch::Group TermBatch::GetGroup(TermKind kind, const STAVID& field) {
  const auto [position, isNew] =
      groupNumbers_.try_emplace({kind, field}, static_cast<uint32_t>(groups_.size()));
  if (isNew) groups_.emplace_back(kind, field);
  return position->second;
}

void TermBatch::BeginRecord(uint32_t recordNumber, const storage::CTumbler& position) {
  positions_.Add(position);
  // `records_` and `positions_` grow together, so the same index identifies a record in both.
  records_.push_back({recordNumber, static_cast<uint32_t>(occurrences_.size())});
}

TermBatch::Term& TermBatch::FindTerm(Group group, Bytes value, bool isSameValue) {
  // The hash of the value excludes the group, so it can be used again if the same word follows in
  // another field. The flag saves only this computation, because the bytes are still compared
  // below.
  if (!isSameValue) lastHash_ = ComputeHash(value);
  const auto hash = static_cast<uint32_t>(Mix(lastHash_, group));
  // This must happen before a slot is chosen, because growing moves the entries. It also keeps at
  // least half of the table empty, so the search below always finds an end. With 64 slots, the
  // table grows when there are 32 terms.
  if (terms_.size() * 2 >= table_.size()) GrowHashTable();
  const size_t mask = table_.size() - 1;
  size_t slot = hash & mask;
  for (; table_[slot]; slot = (slot + 1) & mask) {
    Term& term = terms_[table_[slot] - 1];
    if (term.hash == hash && term.group == group && term.length == value.size() &&
        std::memcmp(values_.data() + term.value, value.data(), value.size()) == 0)
      return term;
  }
  // This may move all terms, so a reference from an earlier call is no longer valid.
  terms_.push_back({hash, static_cast<uint32_t>(values_.size()), static_cast<uint32_t>(value.size()), group});
  values_.insert(values_.end(), value.begin(), value.end());
  table_[slot] = static_cast<uint32_t>(terms_.size());
  return terms_.back();
}

void TermBatch::GrowHashTable() {
  table_.assign(std::max<size_t>(64, table_.size() * 2), 0);
  const size_t mask = table_.size() - 1;
  for (size_t i = 0; i < terms_.size(); ++i) {
    // The terms are all different, so they only need a free slot and no comparison.
    size_t slot = terms_[i].hash & mask;
    while (table_[slot]) slot = (slot + 1) & mask;
    table_[slot] = static_cast<uint32_t>(i + 1);
  }
}

bool TermBatch::AddToCurrentRecord(Term& term) {
  const auto record = static_cast<uint32_t>(records_.size());
  if (term.lastRecord == record) return false;
  term.lastRecord = record;
  // Positions are compared only within a record, so that a new record can start with a low one
  // again.
  term.lastPosition = 0;
  ++term.recordCount;
  return true;
}

void TermBatch::Note(Term& term, uint32_t wordPosition) {
  ++term.occurrenceCount;
  occurrences_.push_back({static_cast<uint32_t>(&term - terms_.data()), wordPosition});
}

void TermBatch::AddWord(Group group, Bytes value, uint32_t wordPosition, bool isSameValue) {
  Term& term = FindTerm(group, value, isSameValue);
  // `AddToCurrentRecord` must be called first: it counts the record and resets `lastPosition`. If
  // a word comes with the positions 3, 7 and 7 in a record, the last one is ignored. Occurrences
  // with position 0 are all counted.
  if (!AddToCurrentRecord(term) && wordPosition && wordPosition <= term.lastPosition) return;
  if (wordPosition) term.lastPosition = wordPosition;
  Note(term, wordPosition);
}

void TermBatch::AddTermWithoutPositions(Group group, Bytes value, bool isSameValue) {
  AddToCurrentRecord(FindTerm(group, value, isSameValue));
}

void TermBatch::Add(Group group, Bytes value) {
  Term& term = FindTerm(group, value, false);
  if (AddToCurrentRecord(term)) Note(term, 0);
}

// The occurrences count twice because `EncodeTerms` needs a second array of the same size to sort
// them.
size_t TermBatch::GetMemoryUsed() const {
  return values_.size() + terms_.size() * sizeof(Term) + table_.size() * sizeof(uint32_t) +
         records_.size() * sizeof(Record) + 2 * occurrences_.size() * sizeof(Occurrence);
}

std::vector<uint32_t> TermBatch::GetSortedTermIndexes() const {
  std::vector<Group> byKey(groups_.size()), ranks(groups_.size());
  std::iota(byKey.begin(), byKey.end(), 0);
  std::sort(byKey.begin(), byKey.end(), [this](Group a, Group b) { return groups_[a] < groups_[b]; });
  // Groups are numbered in the order of their creation. The rank is the place by kind and field,
  // so that comparing two terms needs only one number. If a text group is created before a group
  // of long numbers, the ranks are 1 and 0.
  for (Group i = 0; i < byKey.size(); ++i) ranks[byKey[i]] = i;

  struct Place {
    Group group;
    uint32_t term;
    uint64_t prefix;
  };
  std::vector<Place> places(terms_.size());
  for (uint32_t i = 0; i < places.size(); ++i)
    places[i] = {ranks[terms_[i].group], i, GetPrefix({values_.data() + terms_[i].value, terms_[i].length})};
  std::sort(places.begin(), places.end(), [this](const Place& a, const Place& b) {
    if (a.group != b.group) return a.group < b.group;
    if (a.prefix != b.prefix) return a.prefix < b.prefix;
    const Term &x = terms_[a.term], &y = terms_[b.term];
    const int order =
        std::memcmp(values_.data() + x.value, values_.data() + y.value, std::min(x.length, y.length));
    // If one value is the beginning of the other, the shorter one comes first, as in a comparison
    // of the whole keys.
    return order ? order < 0 : x.length < y.length;
  });
  std::vector<uint32_t> sorted(places.size());
  for (size_t i = 0; i < places.size(); ++i) sorted[i] = places[i].term;
  return sorted;
}

std::vector<uint8_t> TermBatch::EncodeTerms() {
  const std::vector<uint32_t> sorted = GetSortedTermIndexes();

  // Sort the occurrences by term. Each sorted occurrence contains the index of its record instead of the
  // index of its term.
  std::vector<uint32_t> ends(terms_.size());
  uint32_t end = 0;
  for (uint32_t term : sorted) {
    // At first, this is where the entries of the term begin. Each entry placed below advances it,
    // so in the end it is where they stop. Two terms with 2 and 3 occurrences start with 0 and 2
    // and finish with 2 and 5.
    ends[term] = end;
    end += terms_[term].occurrenceCount;
  }
  sortedOccurrences_.reserve(occurrences_.capacity());
  sortedOccurrences_.resize(occurrences_.size());
  // Going through the records in ascending order keeps the entries of each term sorted by record,
  // and by their order in the text within a record. `WriteHits` depends on that.
  for (uint32_t record = 0, i = 0; record < records_.size(); ++record) {
    const size_t behind =
        record + 1 < records_.size() ? records_[record + 1].firstOccurrence : occurrences_.size();
    for (; i < behind; ++i)
      sortedOccurrences_[ends[occurrences_[i].term]++] = {record, occurrences_[i].position};
  }

  std::vector<uint8_t> run;
  run.reserve(occurrences_.size() * 3 + terms_.size() * 24);
  TermRunWriter out(run);
  std::string key;
  Group group = UINT32_MAX;
  for (uint32_t number : sorted) {
    const Term& term = terms_[number];
    // The kind and field are encoded again only if the group changes. The initial value of `group`
    // makes this happen for the first term.
    if (std::exchange(group, term.group) != term.group)
      key = MakeTermKey(groups_[group].first, groups_[group].second, {});
    key.resize(kTermValueOffset);
    key.append(reinterpret_cast<const char*>(values_.data()) + term.value, term.length);
    out.BeginTerm(key, term.recordCount, term.HasRecordSet());
    // Terms that were only removed, or for which only the number of records is stored, have no
    // hits.
    if (term.occurrenceCount)
      WriteHits(term, sortedOccurrences_.data() + ends[number] - term.occurrenceCount, out);
    out.EndTerm();
  }

  values_.clear();
  terms_.clear();
  // The table keeps its size, so the next records don't have to let it grow again.
  std::fill(table_.begin(), table_.end(), 0);
  occurrences_.clear();
  records_.clear();
  positions_.Clear();
  run.shrink_to_fit();
  return run;
}

// Writes the records and positions of a term to `out`. `first` points to the term's first entry in
// `sortedOccurrences_`. In these sorted entries, the member `term` is an index into `records_`.
void TermBatch::WriteHits(const Term& term, const Occurrence* first, TermRunWriter& out) {
  const Occurrence* const end = first + term.occurrenceCount;
  const bool isWord = groups_[term.group].first == TermKind::kText;
  set_.clear();
  frequencies_.clear();
  offsets_.clear();
  const storage::PackedPosition start = positions_.GetPosition(first->term);
  storage::SetEncoder set;
  uint32_t members = 0, leading = 0;
  storage::FreqEncoder frequencies;
  bool hasPositions = false;
  for (const Occurrence* at = first; at != end;) {
    const Occurrence* next = at;
    // The entries of a record are adjacent, so their number is the frequency of the word.
    for (; next != end && next->term == at->term; ++next) hasPositions |= next->position != 0;
    const storage::PackedPosition record = positions_.GetPosition(at->term);
    // As long as all records so far were consecutive, `members` is `leading + 1`. After the first
    // gap, this is never true again, and the remaining records go to the encoder.
    if (members == leading + 1 && record.furtherPartCount == start.furtherPartCount &&
        record == start.AdvanceBy(members)) {
      ++leading;
    } else if (members) {
      // The encoder continues from the last leading record. For records at the consecutive places
      // 5, 6 and 7 and then 9, `leading` is 2, the encoder starts at 7, and 9 is the first record
      // appended.
      if (members == leading + 1) set = storage::SetEncoder(start.AdvanceBy(leading));
      set.Append(record, 1, &set_);
    }
    ++members;
    if (isWord)
      frequencies.Append(std::min(static_cast<uint32_t>(next - at), kMaxFrequency), 1, &frequencies_);
    at = next;
  }
  frequencies.Finish(&frequencies_);
  if (hasPositions) EncodePositions(first, end);
  // The members that the encoder still holds back are not in `set_`. They are written as the
  // number of trailing records.
  out.AddHits({records_[first->term].number, records_[end[-1].term].number, leading, set.GetPendingMembers(),
               set_, frequencies.GetGroupCount(), frequencies_, offsets_});
}

// If the positions of the term in a record are not stored, the record gets the single position 0.
void TermBatch::EncodePositions(const Occurrence* begin, const Occurrence* end) {
  storage::OffsetEncoder offsets;
  while (begin != end) {
    bool isFirst = true;
    const uint32_t record = begin->term;
    for (; begin != end && begin->term == record; ++begin) {
      if (!begin->position) continue;
      offsets.Append(begin->position, isFirst, &offsets_);
      isFirst = false;
    }
    // Without this entry, the offsets of the following records would be assigned to the wrong
    // members of the set.
    if (isFirst) offsets.Append(0, true, &offsets_);
  }
  offsets.Finish(&offsets_);
}

}  // namespace engine
