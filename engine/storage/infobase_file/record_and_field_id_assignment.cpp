// Assigns unique IDs to records, other items and new shadows (files with a reader's notes and changes).
//
// An ID consists of a serial number and the replica ID of its file. There are several kinds of IDs
// (`UNIQUE_ID_SPACE`), and each has its own serial numbers. The header of the file contains a table with 32
// entries: u32 kind of ID (0 if the entry is not used), u32 next serial number that nobody has reserved. Each
// program reserves several serial numbers at a time, and more each time, so that programs rarely have to wait
// for the table.
#include <algorithm>
#include <array>

#include "common/byte_reader_and_writer.h"
#include "common/exception.h"
#include "engine/storage/infobase_file/page_file_view.h"
#include "language/enu/strings.h"
#include "platform/clock.h"
#include "platform/random_bytes.h"

namespace storage {

using common::CException;

namespace {

constexpr size_t kMaxSpaces = 32;
constexpr uint32_t kMaxStep = 6;

uint64_t GenerateReplicaID() {
  uint64_t id;
  if (!platform::FillRandomBytes(&id, sizeof id))
    throw CException(TAV_FAILED, "The system has no random numbers to give.");
  return id & ~(uint64_t{1} << 63);
}

}  // namespace

// The table of serial numbers. It stays locked until this object is destroyed.
class CPageFileView::IdTable {
 public:
  explicit IdTable(PageFile& file)
      : file_(file), lock_(file.LockRegion(kUniqueIdRegion)), bytes_(file.GetUniqueID()) {}

  uint32_t GetSpace(size_t entry) const { return common::LoadLittleEndian<uint32_t>(&bytes_[8 * entry]); }
  uint32_t GetNext(size_t entry) const { return common::LoadLittleEndian<uint32_t>(&bytes_[8 * entry + 4]); }
  void SetNext(size_t entry, uint32_t serial) { common::StoreLittleEndian(&bytes_[8 * entry + 4], serial); }
  void Write() { file_.SetUniqueID(bytes_); }

  size_t Find(uint32_t space) const {
    size_t entry = 0;
    while (entry < kMaxSpaces && GetSpace(entry) != space) ++entry;
    return entry;
  }
  // Returns the entry for this kind of ID. If there is none, creates it with 1 as the first serial number.
  size_t Take(uint32_t space) {
    size_t entry = Find(space);
    if (entry < kMaxSpaces) return entry;
    entry = Find(0);
    if (entry == kMaxSpaces) CException::Throw(TAV_FAILED, msg::kOutOfIds, {space, file_.GetPath()});
    common::StoreLittleEndian(&bytes_[8 * entry], space);
    SetNext(entry, 1);
    return entry;
  }

 private:
  PageFile& file_;
  CAFileLock lock_;
  UniqueIdTable bytes_;
};

CPageFileView::Reservation* CPageFileView::FindIdReservation(uint32_t idSpace) {
  auto found = std::find_if(reservations_.begin(), reservations_.end(),
                            [idSpace](const Reservation& slot) { return slot.space == idSpace; });
  return found == reservations_.end() ? nullptr : &*found;
}

STAVID CPageFileView::MakeId(uint32_t serial) const {
  const uint64_t replica = GetIdentity().replica;
  return {serial, 0, static_cast<uint32_t>(replica), static_cast<uint32_t>(replica >> 32)};
}

// Reserves the next serial numbers for a kind of ID. Each call reserves more numbers than the previous one,
// up to a limit. If there aren't enough left, `next` is 0 in the result, and the file needs a new replica ID.
//
// If the file was saved before, it may be a restored backup, or another edition may have been copied over the
// open file. Readers' notes may then already contain the next serial numbers. For this reason, new records
// and items get serial numbers that start at the current time (in seconds since 2000), because these numbers
// are still free.
CPageFileView::Reservation& CPageFileView::ReserveUniqueIDs(uint32_t idSpace, uint32_t idCount) {
  IdTable table(*this);
  ReadIdentity();  // another program may have changed the replica ID
  const bool isNew = table.Find(idSpace) == kMaxSpaces;
  const size_t entry = table.Take(idSpace);
  Reservation& slot = reservations_[entry];
  uint32_t first = table.GetNext(entry);
  if (first != 0 && !IsNew() && (idSpace == kRecordIds || idSpace == kItemIds))
    first = std::max(first, platform::SecondsSince2000());
  // If an older copy was copied over the open file, the next serial number in the table may be one that this
  // program has already used.
  if (first != 0 && slot.space == idSpace) first = std::max(first, slot.next);
  const uint64_t left = first == 0 ? 0 : (uint64_t{1} << 32) - first;
  uint32_t block = slot.space == idSpace ? std::max(idCount, 1u << (2 * slot.step)) : idCount;
  if (block > left) block = idCount;
  const bool usedUp = block > left;
  const uint32_t step = isNew ? 1 : slot.step;
  table.SetNext(entry, usedUp ? 0 : first + block);
  table.Write();
  file_.FlushIfLocksHidden();
  // The serial numbers may not be used before this point. If the table had not been written to the file,
  // another program would get the same numbers.
  return slot = {idSpace, usedUp ? 0 : first, usedUp ? 0 : block, std::min(step + 1, kMaxStep)};
}

// Gives the file a new replica ID after all serial numbers have been used. The serial numbers can then start
// again. Does nothing if another program has already done this.
void CPageFileView::RenewReplicaID(uint32_t idSpace, uint32_t firstSerial) {
  IdTable table(*this);
  FileIdentity identity = ReadIdentity();
  const size_t entry = table.Take(idSpace);
  if (table.GetNext(entry) == 0) {
    identity.replica = GenerateReplicaID();
    SetIdentity(identity);
    table.SetNext(entry, firstSerial);
    table.Write();
  }
  reservations_[entry] = {idSpace, 0, 0, 0};
}

STAVID CPageFileView::GetNextUniqueID(uint32_t idSpace, uint32_t idCount) {
  for (int attempt = 0; attempt < 2; ++attempt) {
    Reservation* slot = FindIdReservation(idSpace);
    if (!slot || slot->count < idCount) slot = &ReserveUniqueIDs(idSpace, idCount);
    if (slot->next != 0) {
      const STAVID id = MakeId(slot->next);
      slot->next += idCount;
      slot->count -= idCount;
      return id;
    }
    RenewReplicaID(idSpace, idCount);
  }
  CException::Throw(TAV_FAILED, msg::kOutOfIds, {idSpace, GetPath()});
}

STAVID CPageFileView::PeekNextUniqueID(uint32_t idSpace) {
  if (const Reservation* slot = FindIdReservation(idSpace); slot && slot->count != 0)
    return MakeId(slot->next);
  IdTable table(*this);
  const size_t entry = table.Find(idSpace);
  return MakeId(entry == kMaxSpaces ? 0 : table.GetNext(entry));
}

void CPageFileView::SetNextUniqueID(uint32_t idSpace, const STAVID& lastUsedId) {
  if (lastUsedId != MakeId(lastUsedId.serial)) return;
  if (Reservation* slot = FindIdReservation(idSpace); slot && slot->count != 0) {
    if (lastUsedId.serial < slot->next) return;
    if (const uint32_t skipped = lastUsedId.serial - slot->next; skipped < slot->count) {
      slot->next += skipped + 1;
      slot->count -= skipped + 1;
      return;
    }
  }
  {
    IdTable table(*this);
    const size_t entry = table.Take(idSpace);
    const uint32_t next = table.GetNext(entry);
    reservations_[entry].count = 0;
    if (next > lastUsedId.serial || next == 0) return;
    table.SetNext(entry, lastUsedId.serial + 1);  // 0 if this was the highest serial number
    table.Write();
  }
  // Reserve several serial numbers now. If many records are copied in sequence, the table then doesn't have
  // to be changed for each of them.
  ReserveUniqueIDs(idSpace, 1);
}

// Gives back the reserved serial numbers that were not used, unless another program has already reserved the
// ones after them.
void CPageFileView::CancelUniqueIDReservations() {
  auto hasUnused = [](const Reservation& slot) { return slot.count != 0; };
  if (std::any_of(reservations_.begin(), reservations_.end(), hasUnused)) {
    IdTable table(*this);
    for (size_t entry = 0; entry < kMaxSpaces; ++entry) {
      const Reservation& slot = reservations_[entry];
      if (hasUnused(slot) && table.GetSpace(entry) == slot.space &&
          table.GetNext(entry) == slot.next + slot.count)
        table.SetNext(entry, slot.next);
    }
    table.Write();
  }
  for (Reservation& slot : reservations_) slot.count = slot.step = 0;
}

void CPageFileView::CopyShadowInfo(CTransaction& shadow, CPageFileView& master) {
  uint64_t replica = 0;
  if (!master.IsShadow() && master.CanWrite()) {
    try {
      IdTable table(master);
      const size_t entry = table.Take(kShadowIds);
      if (const uint32_t next = table.GetNext(entry) + 1; next != 0) {
        table.SetNext(entry, next);
        table.Write();
        // Even after a power loss, no other shadow may get this number.
        master.Flush();
        replica = next;
      }
    } catch (const CException&) {  // the master can't be changed; use a random number instead
    }
  }
  if (replica == 0) replica = GenerateReplicaID();
  const FileIdentity identity = master.ReadIdentity();
  SetIdentity({identity.file, replica});
  UpdateShadowInfo(shadow, {identity.replica, master.GetVersion(), master.GetPath(), {}});
}

}  // namespace storage
