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

CSmartSet LoadHits(CTransaction& transaction, const StoredHits& stored, Hits want, const Set& among) {
  const Hits has = HitsThere(stored, want);
  CReadBlob members(Members(transaction), stored.set, Intent::kReadOnce);
  SharedMembers shared = DecodeShared([&] { return members.ReadPiece(); }, among);
  CFreqSet frequencies;
  COffsetSet offsets;
  if (has.frequencies && !shared.records.Empty()) {
    const CFreqSet all =
        CFreqSet::Decode(Frequencies(transaction).ReadOnce(stored.frequencies, shared.ordinals.back() + 1));
    FreqReader reader(all);
    FreqEncoder writer;
    std::vector<uint8_t> some;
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

namespace {

void Apply(const CVRTLSession& session, VHANDLE& stored, const Splice& change) {
  if (!change.ChangesNothing()) stored = session.Replace(stored, change.at, change.removed, change.inserted);
}

Splice FindOffsetChange(const CVRTLSession& session, VHANDLE stored, const MemberChange& change,
                        const RecordHits* now) {
  CReadBlob offsets(session, stored);
  return ChangeOffsets([&] { return offsets.ReadPiece(); }, change.ordinal, change.was, now,
                       now ? now->offsets : std::span<const uint32_t>());
}

}  // namespace

int ChangeRecord(CTransaction& transaction, StoredHits& stored, const CTumbler& record,
                 const RecordHits* now) {
  const MemberChange change = ChangeMember(Members(transaction).Read(stored.set), record, now);
  if (!change.was && !now) return 0;
  Apply(Members(transaction), stored.set, change.set);
  if (!stored.frequencies.IsNull()) {
    const CVRTLSession session = Frequencies(transaction);
    Apply(session, stored.frequencies,
          ChangeFrequency(session.Read(stored.frequencies), change.ordinal, change.was,
                          now ? std::max(now->frequency, 1u) : 0));
  }
  if (!stored.offsets.IsNull()) {
    const CVRTLSession session = Offsets(transaction);
    Apply(session, stored.offsets, FindOffsetChange(session, stored.offsets, change, now));
  }
  return (now ? 1 : 0) - change.was;
}

}  // namespace storage
