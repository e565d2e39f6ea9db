/*
 * Moves record sets and their hits between memory and up to three records of the store, one each
 * for members, frequencies and offsets, in separate partitions. Hits are stored in the order of
 * the members, so a member's ordinal in the set is what finds its frequency and offsets. A null
 * handle marks hit data that is not stored, and loading, storing and changing all keep to that.
 * Members are therefore handled first: their count, ordinals or list of changes steers what
 * happens to the other two records.
 */
#include "engine/storage/sets/stored_sets.h"

#include "engine/storage/records/record_store.h"
#include "engine/storage/records/record_stream.h"
#include "engine/storage/sets/set_coding.h"

namespace storage {
namespace {

CVRTLSession Members(CTransaction& transaction) {
  return {transaction, VSTREAM_PARTITION::kTumblerSet};
}
CVRTLSession Frequencies(CTransaction& transaction) {
  return {transaction, VSTREAM_PARTITION::kFrequencySet};
}
CVRTLSession Offsets(CTransaction& transaction) {
  return {transaction, VSTREAM_PARTITION::kOffsetData};
}

// Hit data counts as present only when it is both wanted and stored, so a loaded set never claims
// hits whose handle is null.
Hits HitsThere(const StoredHits& stored, Hits want) {
  return {want.frequencies && !stored.frequencies.IsNull(), want.offsets && !stored.offsets.IsNull()};
}

}  // namespace

Set LoadSet(CTransaction& transaction, VHANDLE stored) {
  CReadBlob members(Members(transaction), stored, Intent::kReadOnce);
  return Set::Decode([&] { return members.ReadPiece(); });
}
VHANDLE StoreSet(CTransaction& transaction, const Set& set) {
  return Members(transaction).Alloc(set.Encode());
}
void FreeSet(CTransaction& transaction, VHANDLE stored) {
  Members(transaction).Free(stored);
}

CSmartSet LoadHits(CTransaction& transaction, const StoredHits& stored, Hits want) {
  const Hits has = HitsThere(stored, want);
  constexpr size_t kOffsetsOfMember = 4;  // in bytes
  // Comes first because the number of members sets the size passed to both reads below: with 1000
  // members, 1000 for the frequencies and 4000 for the offsets.
  Set members = LoadSet(transaction, stored.set);
  const size_t count = members.GetCount();
  CFreqSet frequencies;
  COffsetSet offsets;
  if (has.frequencies)
    frequencies = CFreqSet::Decode(Frequencies(transaction).ReadOnce(stored.frequencies, count));
  if (has.offsets)
    offsets = COffsetSet::Decode(Offsets(transaction).ReadOnce(stored.offsets, count * kOffsetsOfMember));
  return CSmartSet(std::move(members), has, std::move(frequencies), std::move(offsets));
}

// Ordinals count from 0 in the stored set: of stored members 3, 5 and 9 with 5 and 9 in `among`,
// the ordinals are 1 and 2, and the frequency read asks for 3 values.
CSmartSet LoadHits(CTransaction& transaction, const StoredHits& stored, Hits want, const Set& among) {
  const Hits has = HitsThere(stored, want);
  CReadBlob members(Members(transaction), stored.set, Intent::kReadOnce);
  SharedMembers shared = DecodeShared([&] { return members.ReadPiece(); }, among);
  CFreqSet frequencies;
  COffsetSet offsets;
  // Without shared records there is no last ordinal to take. The result still says that it has the
  // hit data asked for, with nothing in it.
  if (has.frequencies && !shared.records.Empty()) {
    const CFreqSet all =
        CFreqSet::Decode(Frequencies(transaction).ReadOnce(stored.frequencies, shared.ordinals.back() + 1));
    FreqReader reader(all);
    FreqEncoder writer;
    std::vector<uint8_t> some;
    // Encoded anew because hits are found by place in the result: what stood at ordinals 1 and 2
    // now stands at 0 and 1.
    for (const uint32_t ordinal : shared.ordinals) writer.Append(reader.At(ordinal), 1, &some);
    writer.Finish(&some);
    frequencies = CFreqSet::Decode(std::move(some));
  }
  if (has.offsets && !shared.records.Empty()) {
    CReadBlob lists(Offsets(transaction), stored.offsets, Intent::kReadOnce);
    offsets = COffsetSet::Decode([&] { return lists.ReadPiece(); }, shared.ordinals);
  }
  return CSmartSet(std::move(shared.records), has, std::move(frequencies), std::move(offsets));
}

StoredHits StoreHits(CTransaction& transaction, const CSmartSet& set) {
  StoredHits stored{StoreSet(transaction, set), {}, {}};
  if (set.Has().frequencies) stored.frequencies = Frequencies(transaction).Alloc(set.Frequencies().Encode());
  if (set.Has().offsets) stored.offsets = Offsets(transaction).Alloc(set.Offsets().Encode());
  return stored;
}

void FreeHits(CTransaction& transaction, const StoredHits& stored) {
  FreeSet(transaction, stored.set);
  Frequencies(transaction).Free(stored.frequencies);
  Offsets(transaction).Free(stored.offsets);
}

// Both early returns come before the first write, so an empty result leaves the store and `stored`
// as they were.
std::optional<int64_t> ChangeRecords(CTransaction& transaction, StoredHits& stored, const Set& gone,
                                     const CSmartSet& now) {
  constexpr uint64_t kBytesOfChange = 8;  // so many stored bytes for each changed member at least
  SetChange change;
  {
    // The block ends this reader before the same record is replaced below.
    CReadBlob members(Members(transaction), stored.set);
    uint64_t size = 0;
    const auto read = [&] {
      const common::Bytes piece = members.ReadPiece();
      size += piece.size();
      return piece;
    };
    change = ChangeMembers(read, gone, now);
    // Ten changed members need at least 80 stored bytes. If decoding read only 50, the reader
    // skips ahead up to 30 more, just far enough to tell whether the record is that long.
    const uint64_t least = change.members.size() * kBytesOfChange;
    if (size < least) size += members.SeekForward(least - size);
    if (change.leavesNone || size < least) return {};
  }
  // Replacing can yield another handle, which goes straight into the caller's `stored`; without
  // splices the old one stays.
  const auto apply = [](const CVRTLSession& session, VHANDLE& stored, const std::vector<Splice>& splices) {
    if (!splices.empty()) stored = session.Replace(stored, splices);
  };
  apply(Members(transaction), stored.set, change.splices);
  // Hit data that was not stored before stays absent, even if `now` brings some.
  if (!stored.frequencies.IsNull()) {
    const CVRTLSession session = Frequencies(transaction);
    apply(session, stored.frequencies,
          ChangeFrequencies(session.Read(stored.frequencies), change.members, now.Frequencies()));
  }
  if (!stored.offsets.IsNull()) {
    const CVRTLSession session = Offsets(transaction);
    std::optional<CReadBlob> offsets(std::in_place, session, stored.offsets);
    const std::vector<Splice> splices =
        ChangeOffsets([&] { return offsets->ReadPiece(); }, change.members, now.Offsets());
    // The splices are complete by now, so the reader can be closed before its record is replaced.
    offsets.reset();
    apply(session, stored.offsets, splices);
  }
  return change.difference;
}

}  // namespace storage
