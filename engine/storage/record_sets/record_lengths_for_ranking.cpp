/*
 * Combines the length codes of several layers into one list and computes record lengths and
 * rounded totals from it. Records and codes run in parallel: the code at an ordinal belongs to the
 * record at the same ordinal. RecordLengths merges the layers once in its constructor and then
 * answers from `codes_` and the partial sums in `sums_`. SelectLengths gets the same kind of
 * result from a stream of codes, without keeping them all. Both walk two sets together with
 * VisitBoth.
 */
#include "engine/storage/record_sets/record_lengths_for_ranking.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "engine/storage/encoding/record_length_code.h"
#include "engine/storage/record_sets/set_traversal.h"

namespace storage {
namespace {

constexpr uint32_t kGroupSize = 256;

using LengthTable = std::array<uint32_t, 256>;

// Returns a table that contains the length for each length code.
const LengthTable& GetLengths() {
  // Built at the first call and deliberately not deleted, so the table remains usable while other
  // static objects are destroyed.
  static const LengthTable& lengths = *[] {
    auto* table = new LengthTable;
    for (size_t code = 0; code < table->size(); ++code)
      (*table)[code] = TwoToLog2_53(static_cast<uint8_t>(code));
    return table;
  }();
  return lengths;
}

uint64_t SumLengths(common::Bytes codes) {
  const LengthTable& lengthOf = GetLengths();
  return std::transform_reduce(codes.begin(), codes.end(), uint64_t{0}, std::plus<uint64_t>(),
                               [&](uint8_t code) -> uint64_t { return lengthOf[code]; });
}

uint32_t RoundToCode(uint64_t sum) {
  // Limits the sum before the cast, which would otherwise turn 2^32 + 5 into 5. Encoding and
  // decoding then gives a length that a code can represent.
  return TwoToLog2_53(Log2_53(static_cast<uint32_t>(std::min<uint64_t>(sum, UINT32_MAX))));
}

// Returns a function that appends records and their length codes. It can be passed to `VisitBoth`.
auto AppendTo(SetWriter& records, std::vector<uint8_t>& codes, const std::vector<uint8_t>& source) {
  // The returned function holds references, so the writer and both vectors must outlive it.
  return [&](const SetCursor& at, uint32_t count) {
    records.Append(at.GetPackedPosition(), count);
    const auto from = [&](size_t ordinal) { return source.begin() + std::min(ordinal, source.size()); };
    const size_t size = codes.size() + count;
    codes.insert(codes.end(), from(at.Ordinal()), from(size_t{at.Ordinal()} + count));
    // Keeps one code for each record even if `source` is too short. With 3 codes, ordinal 2 and a
    // count of 4, one code is copied and three zeros are added.
    codes.resize(size);
  };
}

}  // namespace

LengthCodes RemoveLengths(LengthCodes lengths, const Set& removedRecords) {
  if (removedRecords.Empty()) return lengths;
  LengthCodes left;
  left.codes.reserve(lengths.codes.size());
  SetWriter writer(left.records);
  SetCursor a(lengths.records), b(removedRecords);
  // Records found in `lengths` alone are copied. Those in both sets are dropped by the empty
  // function.
  VisitBoth(a, b, AppendTo(writer, left.codes, lengths.codes), SkipMembers(),
            [](const SetCursor&, const SetCursor&, uint32_t) {});
  return left;
}

LengthCodes Merge(const LengthCodes& upper, LengthCodes lower) {
  if (upper.records.Empty()) {
    // Nothing has to be merged, but the codes must still match the number of records, as they do
    // after AppendTo.
    lower.codes.resize(lower.records.GetCount());
    return lower;
  }
  LengthCodes both;
  both.codes.reserve(upper.codes.size() + lower.codes.size());
  SetWriter writer(both.records);
  SetCursor a(upper.records), b(lower.records);
  auto fromUpper = AppendTo(writer, both.codes, upper.codes);
  VisitBoth(a, b, fromUpper, AppendTo(writer, both.codes, lower.codes),
            [&](const SetCursor& at, const SetCursor&, uint32_t count) { fromUpper(at, count); });
  return both;
}

RecordLengths::RecordLengths(std::vector<StoredLengths> transactionLengths) {
  LengthCodes all;
  Set hidden;
  for (StoredLengths& layer : transactionLengths) {
    // A layer is filtered by the changes of the layers above it, not by its own, so `hidden` must
    // be extended afterwards. If the transaction deletes record 7, a length for it in a master is
    // dropped. The move takes just the LengthCodes part, which leaves `changedRecords` intact for
    // the next line.
    all = Merge(all, RemoveLengths(std::move(layer), hidden));
    hidden = Union(hidden, layer.changedRecords);
  }
  records_ = std::move(all.records);
  codes_ = std::move(all.codes);
  uint64_t sum = 0;
  sums_.reserve(codes_.size() / kGroupSize + 1);
  for (common::Bytes left = codes_; !left.empty();
       left = left.subspan(std::min<size_t>(left.size(), kGroupSize))) {
    // The sum is stored before the group is added: 600 codes give three entries, for the codes
    // before 0, 256 and 512.
    sums_.push_back(sum);
    sum += SumLengths(left.first(std::min<size_t>(left.size(), kGroupSize)));
  }
}

uint32_t RecordLengths::GetRecordLength(const CTumbler& record) const {
  SearchResult found = records_.FindTumbler(record);
  return found.order == 0 ? GetLengths()[codes_[found.ordinal]] : 0;
}

SelectedLengths RecordLengths::GetSelectedLengths(const Set& records) const {
  const LengthTable& lengthOf = GetLengths();
  // The vector starts with zeros, so records without a length need no further step.
  SelectedLengths selected{std::vector<uint32_t>(records.GetCount())};
  selected.total = GetSectionLength({}, CTumbler::AfterAllRecords(), selected.count);
  SetCursor a(records), b(records_);
  VisitBoth(a, b, SkipMembers(), SkipMembers(),
            [&](const SetCursor& at, const SetCursor& in, uint32_t count) {
              for (uint32_t i = 0; i < count; ++i)
                selected.lengths[at.Ordinal() + i] = lengthOf[codes_[in.Ordinal() + i]];
            });
  return selected;
}

std::optional<SelectedLengths> SelectLengths(const Set& records,
                                             const std::function<common::Bytes()>& readCodes,
                                             const Set& selectedRecords) {
  uint64_t sum = 0;
  uint32_t first = 0;  // index of the record whose code is the first one in `chunk`
  common::Bytes chunk;
  const auto readNext = [&] {
    first += static_cast<uint32_t>(chunk.size());
    chunk = readCodes();
    // Ignores codes beyond the last record. Once all records have a code, the chunk becomes empty
    // and reading ends.
    chunk = chunk.first(std::min<size_t>(chunk.size(), records.GetCount() - first));
    sum += SumLengths(chunk);
    return !chunk.empty();
  };
  SelectedLengths selected{std::vector<uint32_t>(selectedRecords.GetCount()), records.GetCount()};
  SetCursor a(selectedRecords), b(records);
  VisitBoth(a, b, SkipMembers(), SkipMembers(),
            [&](const SetCursor& at, const SetCursor& in, uint32_t count) {
              for (uint32_t i = 0; i < count; ++i) {
                const uint32_t ordinal = in.Ordinal() + i;
                // Ordinals increase during the walk, so earlier chunks aren't needed again and a
                // chunk must stay valid just until the next read. Chunks without a selected record
                // are passed over but still added to `sum`.
                while (ordinal - first >= chunk.size())
                  if (!readNext()) return;
                selected.lengths[at.Ordinal() + i] = GetLengths()[chunk[ordinal - first]];
              }
            });
  // The total covers all records, so the codes behind the last selected one are read too.
  // `readCodes` may be called again after its empty chunk and must then return an empty one again.
  while (readNext()) {
  }
  // `first` is now the number of codes that were used, so a difference means that some records had
  // none.
  if (first != records.GetCount()) return {};
  if (selected.count) selected.total = RoundToCode(sum);
  return selected;
}

uint64_t RecordLengths::GetTotalLengthBefore(uint32_t ordinal) const {
  if (!ordinal) return 0;
  // Subtracting 1 keeps a full last group in range: with 512 codes, `sums_` has two entries, and
  // ordinal 512 uses entry 1 plus codes 256 to 511. It is also why 0 is handled first.
  uint32_t group = (ordinal - 1) / kGroupSize;
  uint64_t sum = sums_[group];
  for (uint32_t i = group * kGroupSize; i < ordinal; ++i) sum += GetLengths()[codes_[i]];
  return sum;
}

uint32_t RecordLengths::GetSectionLength(const CTumbler& from, const CTumbler& to,
                                         uint32_t& recordCount) const {
  // If `to` is before `from`, the maximum makes the count 0 instead of letting it wrap.
  uint32_t first = records_.LowerBound(from), last = std::max(first, records_.LowerBound(to));
  recordCount = last - first;
  if (!recordCount) return 0;
  // Subtracts exact 64-bit sums and rounds once at the end, so rounding errors don't add up.
  uint64_t sum = GetTotalLengthBefore(last) - GetTotalLengthBefore(first);
  return RoundToCode(sum);
}

}  // namespace storage
