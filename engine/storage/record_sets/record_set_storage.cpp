/*
 * Keeps a record set and its hit data in three partitions of a transaction, one blob each for
 * members, frequencies and word positions. The members are read first, because their count or
 * their ordinals decide what is read from the other two blobs. An update keeps the same order:
 * comparing the members yields the splices for their own blob and the list of changed members,
 * from which the splices for the hit data are computed. The handles in StoredHits tie the three
 * blobs together, and an update replaces them in place.
 */
#include "engine/storage/record_sets/record_set_storage.h"

#include "engine/storage/record_sets/set_encoding.h"
#include "engine/storage/records/record_store.h"
#include "engine/storage/records/record_stream.h"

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

// A kind of hit data counts only if it is wanted and its handle isn't null. If both are wanted but
// no word positions were stored, the result is {true, false}, and the loaders skip that blob.
HitData GetAvailableHits(const StoredHits& stored, HitData wanted) {
  return {wanted.frequencies && !stored.frequencies.IsNull(), wanted.offsets && !stored.offsets.IsNull()};
}

}  // namespace

Set LoadSet(CTransaction& transaction, VHANDLE stored) {
  CReadBlob members(Members(transaction), stored, Intent::kReadOnce);
  return Set::Decode([&] { return members.ReadChunk(); });
}
VHANDLE StoreSet(CTransaction& transaction, const Set& set) {
  return Members(transaction).Alloc(set.Encode());
}
void FreeSet(CTransaction& transaction, VHANDLE stored) {
  Members(transaction).Free(stored);
}

CSmartSet LoadHits(CTransaction& transaction, const StoredHits& stored, HitData hitsToLoad) {
  const HitData has = GetAvailableHits(stored, hitsToLoad);
  constexpr size_t kOffsetBytesPerMember = 4;  // estimated size of a member's word positions
  Set members = LoadSet(transaction, stored.set);
  const size_t count = members.GetCount();
  CFreqSet frequencies;
  COffsetSet offsets;
  if (has.frequencies)
    frequencies = CFreqSet::Decode(Frequencies(transaction).ReadWithoutCaching(stored.frequencies, count));
  if (has.offsets)
    offsets = COffsetSet::Decode(
        Offsets(transaction).ReadWithoutCaching(stored.offsets, count * kOffsetBytesPerMember));
  return CSmartSet(std::move(members), has, std::move(frequencies), std::move(offsets));
}

CSmartSet LoadHits(CTransaction& transaction, const StoredHits& stored, HitData hitsToLoad,
                   const Set& selection) {
  const HitData has = GetAvailableHits(stored, hitsToLoad);
  CReadBlob members(Members(transaction), stored.set, Intent::kReadOnce);
  // Hit data is stored by ordinal, not by record, so the ordinals of the shared members are needed
  // too. Stored members 1, 4, 7 and 9 with the selection 4 and 9 give the ordinals 1 and 3.
  SharedMembers shared = DecodeIntersection([&] { return members.ReadChunk(); }, selection);
  CFreqSet frequencies;
  COffsetSet offsets;
  // Without shared members, `ordinals` would have no last element to take.
  if (has.frequencies && !shared.records.Empty()) {
    // Frequencies after the last shared member aren't needed: for the ordinals 1 and 3, the size
    // is 4. This relies on ascending ordinals.
    const CFreqSet all = CFreqSet::Decode(
        Frequencies(transaction).ReadWithoutCaching(stored.frequencies, shared.ordinals.back() + 1));
    FreqReader reader(all);
    FreqEncoder writer;
    std::vector<uint8_t> some;
    // Encodes the picked frequencies again, one member at a time, so that they are numbered like
    // the shared records.
    for (const uint32_t ordinal : shared.ordinals) writer.Append(reader.GetFrequency(ordinal), 1, &some);
    writer.Finish(&some);
    frequencies = CFreqSet::Decode(std::move(some));
  }
  if (has.offsets && !shared.records.Empty()) {
    CReadBlob lists(Offsets(transaction), stored.offsets, Intent::kReadOnce);
    offsets = COffsetSet::Decode([&] { return lists.ReadChunk(); }, shared.ordinals);
  }
  return CSmartSet(std::move(shared.records), has, std::move(frequencies), std::move(offsets));
}

// Kinds of hit data that the set lacks keep a null handle, by which loading and updating later
// recognize that they aren't stored.
StoredHits StoreHits(CTransaction& transaction, const CSmartSet& set) {
  StoredHits stored{StoreSet(transaction, set), {}, {}};
  if (set.GetHitData().frequencies)
    stored.frequencies = Frequencies(transaction).Alloc(set.Frequencies().Encode());
  if (set.GetHitData().offsets) stored.offsets = Offsets(transaction).Alloc(set.Offsets().Encode());
  return stored;
}

void FreeHits(CTransaction& transaction, const StoredHits& stored) {
  FreeSet(transaction, stored.set);
  Frequencies(transaction).Free(stored.frequencies);
  Offsets(transaction).Free(stored.offsets);
}

namespace {

// Reads one part of a stored set with hits (the members, the frequencies or the word positions), and then
// changes it. Remembers which blocks it has read, so that it can find the changed places quickly.
class StoredPart {
 public:
  StoredPart(const CVRTLSession& session, VHANDLE& stored)
      : session_(session), stored_(stored), in_(std::in_place, session, stored, Intent::kReadOnce) {}

  common::Bytes ReadChunk() {
    const common::Bytes chunk = in_->ReadChunk();
    // The block is noted with the offset of its first byte, so this must happen before `size_`
    // grows. Two chunks of 4000 bytes are noted at 0 and 4000.
    if (!chunk.empty()) readBlocks_.push_back({in_->GetCurrentBlock(), size_});
    size_ += chunk.size();
    return chunk;
  }
  std::vector<uint8_t> ReadAll() {
    std::vector<uint8_t> all;
    for (common::Bytes chunk = ReadChunk(); !chunk.empty(); chunk = ReadChunk())
      all.insert(all.end(), chunk.begin(), chunk.end());
    return all;
  }
  // Returns true if the stored part has at least `size` bytes.
  bool HasBytes(uint64_t size) { return size_ >= size || in_->SeekForward(size - size_) == size - size_; }
  // Closes the reader before the blob is replaced, so nothing can be read through this object
  // afterwards. Without splices, the handle stays as it is.
  void Change(const std::vector<ByteRangeReplacement>& splices) {
    in_.reset();
    if (!splices.empty()) stored_ = session_.Replace(stored_, splices, readBlocks_);
  }

 private:
  const CVRTLSession session_;
  // A reference, so that the new handle from `Change` reaches the caller's StoredHits.
  VHANDLE& stored_;
  std::optional<CReadBlob> in_;
  std::vector<BlockPosition> readBlocks_;
  size_t size_ = 0;
};

}  // namespace

std::optional<int64_t> UpdateStoredHits(CTransaction& transaction, StoredHits& stored, const Set& removed,
                                        const CSmartSet& added) {
  // minimum number of stored bytes per changed member; if there are fewer, it is better to store the whole
  // set again
  constexpr uint64_t kMinBytesPerChange = 8;
  StoredPart members(Members(transaction), stored.set);
  const SetChange change = GetMemberChanges([&] { return members.ReadChunk(); }, removed, added);
  // Both checks come before the first write, so that nothing has changed when the function gives
  // up. 100 changed members require 800 stored bytes; those read while comparing count already,
  // and `HasBytes` seeks only for the rest.
  if (change.becomesEmpty || !members.HasBytes(change.members.size() * kMinBytesPerChange)) return {};
  members.Change(change.splices);
  if (!stored.frequencies.IsNull()) {
    StoredPart frequencies(Frequencies(transaction), stored.frequencies);
    // The argument is evaluated first, so the whole blob has been read before `Change` closes the
    // reader.
    frequencies.Change(GetFrequencyChanges(frequencies.ReadAll(), change.members, added.Frequencies()));
  }
  if (!stored.offsets.IsNull()) {
    StoredPart offsets(Offsets(transaction), stored.offsets);
    offsets.Change(GetOffsetChanges([&] { return offsets.ReadChunk(); }, change.members, added.Offsets()));
  }
  return change.countChange;
}

}  // namespace storage
