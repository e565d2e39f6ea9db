// The regions in the header of a page file. The file contains two copies of each region. To write either
// copy, a program locks the bytes of the first copy, and to read, it takes a shared lock on them. Without
// these locks, a program might read a region while it is being written, and consider it damaged.
#include <algorithm>
#include <array>
#include <cstring>

#include "common/exception.h"
#include "engine/storage/infobase_file/active_user_table.h"
#include "engine/storage/infobase_file/page_checksum.h"
#include "engine/storage/infobase_file/page_file.h"
#include "language/enu/strings.h"

namespace storage {
namespace {

using common::CException;

constexpr size_t kChecksumSize = 2;
constexpr size_t kTitleSize = 128;
constexpr uint8_t kEndOfTitle = 0x1A;

// Only whole groups of 8 bytes are encrypted, and never the checksum. In an encrypted region of 31
// bytes, 29 are content; 24 of them are encrypted, and the last 5 stay plain.
size_t EncryptedSize(Region region) {
  return region.isEncrypted ? (region.length - kChecksumSize) / 8 * 8 : 0;
}

}  // namespace

// Regions up to the ID region have fixed seeds, because they must be readable before the identity
// is known. The seed of later regions depends on identity_, so ReadIdentity or SetIdentity must
// come first. If the file ID is 0x0000000500000003, the seed is 5 ^ 3 = 6.
uint16_t PageFile::GetChecksumSeed(Region region) const {
  if (region.offset < kIdRegion.offset) return 0;
  if (region.offset == kIdRegion.offset) return 0xED21;
  return static_cast<uint16_t>(identity_.file ^ identity_.file >> 32);
}

// The checksum covers the bytes as they are stored, so a region can be checked without decrypting
// it.
bool PageFile::HasValidChecksum(Region region, common::Bytes stored) const {
  const size_t size = region.length - kChecksumSize;
  return stored.size() == region.length &&
         common::LoadLittleEndian<uint16_t>(&stored[size]) ==
             ComputePageChecksum(stored.first(size), GetChecksumSeed(region));
}

PageFile::StoredRegion PageFile::ReadRegionCopy(Region region, Copy copy) {
  StoredRegion stored(region.length);
  const CAFileLock lock =
      file_.IsOpenToOthers() ? file_.Lock(region.offset, region.length, CAFileLock::kShared) : CAFileLock();
  file_.Read(region.offset + (copy == kSecond ? kRegionCopyOffset : 0), stored);
  return stored;
}

// Write and CopyTransData already hold this lock when they call this function, so LockRegion must
// allow nested calls.
void PageFile::WriteRegionCopy(Region region, Copy copy, common::Bytes stored) {
  const CAFileLock lock = LockRegion(region);
  file_.Write(region.offset + (copy == kSecond ? kRegionCopyOffset : 0), stored);
}

PageFile::StoredRegion PageFile::ReadValidRegionCopy(Region region) {
  StoredRegion stored = ReadRegionCopy(region, kFirst);
  return HasValidChecksum(region, stored) ? stored : RepairRegion(region);
}

// Gets a region whose first copy has a wrong checksum from the second copy, and mends the first
// copy if the file permits this. The second copy is never changed here.
PageFile::StoredRegion PageFile::RepairRegion(Region region) {
  const CAFileLock lock = file_.IsWritable() ? LockRegion(region) : CAFileLock();
  // Another program may have repaired the region before this one got the lock.
  StoredRegion stored = ReadRegionCopy(region, kFirst);
  if (HasValidChecksum(region, stored)) return stored;
  CheckContentNotReplaced();

  // These checks use the second copies, because the first copy of any of these regions may be the
  // damaged one. Wrong marks mean that this isn't an infobase; right marks with a wrong checksum
  // mean that it is a damaged one.
  const StoredRegion type = ReadRegionCopy(kFileTypeRegion, kSecond),
                     title = ReadRegionCopy(kTitleRegion, kSecond),
                     line = ReadRegionCopy(kDescriptionRegion, kSecond);
  const FileState state = FileType::Decode(type).state;
  if ((state != FileState::kComplete && state != FileState::kIncomplete) ||
      title[kTitleSize] != kEndOfTitle || line[78] != '\r' || line[79] != '\n') {
    CException::Throw(TAV_FAILED, msg::kNotAnInfobase, {GetPath()});
  }
  stored = ReadRegionCopy(region, kSecond);
  if (!HasValidChecksum(kFileTypeRegion, type) || !HasValidChecksum(region, stored)) {
    CException::Throw(TAV_FAILED, msg::kDamagedInfobase, {GetPath(), 0});
  }
  // The content is still usable if the file can't be mended. The next read then finds the same
  // wrong checksum and comes here again.
  if (!file_.CanRepairFile()) return stored;
  if (!file_.RepairBytes(region.offset, stored)) {
    CException::ThrowSystem(TAV_FAILED, file_.Get().SystemError(), msg::kCannotMendHeader, {GetPath()});
  }
  return stored;
}

PageFile::StoredRegion PageFile::DecodeRegion(Region region, StoredRegion stored) const {
  cipher_.Decrypt(stored.data(), EncryptedSize(region));
  stored.resize(region.length - kChecksumSize);
  return stored;
}

// The checksum must be computed last, over the encrypted bytes, because HasValidChecksum checks
// them in this form. Content of a different length is cut or extended to fit the region.
PageFile::StoredRegion PageFile::EncodeRegion(Region region, StoredRegion plain) const {
  plain.resize(region.length - kChecksumSize);
  cipher_.Encrypt(plain.data(), EncryptedSize(region));
  const uint16_t checksum = ComputePageChecksum(plain, GetChecksumSeed(region));
  plain.resize(region.length);
  common::StoreLittleEndian(&plain[region.length - kChecksumSize], checksum);
  return plain;
}

// The copies are written one after the other, so that one of them is intact if the program crashes
// in between. If the first is torn, RepairRegion uses the second, which still has the old content.
// The lock is held for both writes, so that other programs don't see two different copies.
void PageFile::Write(Region region, StoredRegion plain) {
  const StoredRegion stored = EncodeRegion(region, std::move(plain));
  const CAFileLock lock = LockRegion(region);
  WriteRegionCopy(region, kFirst, stored);
  WriteRegionCopy(region, kSecond, stored);
}

// The undo file receives the stored bytes unchanged, still encrypted and with their checksum.
void PageFile::BackUpRegion(Region region, BackupKind kind, CBackupFile& backup) {
  backup.Write(kind, 0, ReadValidRegionCopy(region));
}

// A region with a valid checksum can still hold values that T rejects. This is reported as damage
// to page 0.
template <typename T>
T PageFile::DecodeRegionAs(Region region, StoredRegion stored) {
  try {
    return T::Decode(DecodeRegion(region, std::move(stored)));
  } catch (const common::DamagedBytes&) {
    ThrowDamagedPage(0);
  }
}
// The template is defined in a source file, so other source files can use it only with the types
// listed here.
template FileType PageFile::DecodeRegionAs(Region, StoredRegion);
template FileIdentity PageFile::DecodeRegionAs(Region, StoredRegion);
template FileData PageFile::DecodeRegionAs(Region, StoredRegion);
template InfoBlock PageFile::DecodeRegionAs(Region, StoredRegion);
template TransData PageFile::DecodeRegionAs(Region, StoredRegion);

std::string PageFile::GetTitle() {
  const StoredRegion bytes = DecodeRegion(kTitleRegion, ReadValidRegionCopy(kTitleRegion));
  std::array<char, kTitleSize> title;
  memcpy(title.data(), bytes.data(), title.size());
  return GetText(title);
}

void PageFile::SetTitle(std::string_view text, CBackupFile* backup) {
  std::array<char, kTitleSize> title;
  StoreText(title, text);
  StoredRegion bytes(title.begin(), title.end());
  // The mark must directly follow the 128 bytes of the title, because RepairRegion looks for it at
  // index 128.
  bytes.push_back(kEndOfTitle);
  if (backup) {
    BackUpTitle(*backup);
    // The old title must be on disk before the new one is written. Otherwise, a crash could leave
    // the new title in the file and nothing to restore the old one from.
    backup->Flush();
  }
  Write(kTitleRegion, std::move(bytes));
}

FileIdentity PageFile::ReadIdentity() {
  CheckContentNotReplaced();
  return identity_ = Get<FileIdentity>(kIdRegion);
}

// identity_ changes only after the write has succeeded, so it still matches the file if the write
// throws. Regions behind the ID region take their seed from the new identity from now on, so they
// must be written after this call.
void PageFile::SetIdentity(FileIdentity identity) {
  Write(kIdRegion, identity.Encode());
  identity_ = identity;
}

InfoBlock PageFile::GetInfo() {
  return Get<InfoBlock>(kInfoRegion);
}
void PageFile::SetInfo(const InfoBlock& info) {
  Write(kInfoRegion, info.Encode());
}

UniqueIdTable PageFile::GetUniqueID() {
  const StoredRegion bytes = DecodeRegion(kUniqueIdRegion, ReadValidRegionCopy(kUniqueIdRegion));
  UniqueIdTable table;
  std::copy_n(bytes.begin(), table.size(), table.begin());
  return table;
}
void PageFile::SetUniqueID(const UniqueIdTable& table) {
  Write(kUniqueIdRegion, StoredRegion(table.begin(), table.end()));
}

FileData PageFile::GetFileData() {
  return Get<FileData>(kFileDataRegion);
}

void PageFile::SetFileData(const FileData& data, CBackupFile* backup) {
  if (backup) {
    BackUpRegion(kFileDataRegion, kOldFileData, *backup);
    // The order matters for the same reason as in SetTitle.
    backup->Flush();
  }
  Write(kFileDataRegion, data.Encode());
}

// Returns the valid copy of the transaction data, which contains the version number and the root pages. A
// save writes the first copy earlier than the second. If the program crashes in between, the save will be
// undone. Therefore, the older copy is valid as long as a user is saving or a save is being undone.
TransData PageFile::GetTransData() {
  TransData first = Get<TransData>(kTransDataRegion);
  // If the version is already known, the second copy and the user table needn't be read.
  if (first.version == knownVersion_ || !file_.IsOpenToOthers()) return first;
  const StoredRegion stored = ReadRegionCopy(kTransDataRegion, kSecond);
  if (!HasValidChecksum(kTransDataRegion, stored)) return first;
  TransData second = DecodeRegionAs<TransData>(kTransDataRegion, stored);
  // Equal versions mean that no save is between its two writes. If the first copy has version 8
  // and the second has 7, the user table decides: the result is 7 while a registered user has the
  // state kUserSaving or higher, and 8 otherwise.
  if (second.version >= first.version) return first;
  std::array<uint8_t, kPageSize> page;
  ReadUserTable(page.data());
  const ActiveUserTable users(page.data());
  for (uint16_t user = kFirstUser; user <= kLastUser; ++user)
    if (users.IsUserRegistered(user) && users.GetState(user) >= kUserSaving) return second;
  return first;
}
void PageFile::SetTransData(const TransData& data) {
  Write(kTransDataRegion, data.Encode());
}

void PageFile::SetDescOK() {
  FileType type = Get<FileType>(kFileTypeRegion);
  type.state = FileState::kComplete;
  Write(kFileTypeRegion, type.Encode());
  file_.EndCreating();
}

void PageFile::BackUpTitle(CBackupFile& backup) {
  BackUpRegion(kTitleRegion, kOldTitle, backup);
}
// The record has the file ID as its number, where BackUpRegion writes 0. This shows which file the
// undo file was made for.
void PageFile::BackUpTransData(CBackupFile& backup) {
  backup.Write(kOldTransData, file_.Get().GetFileId(), ReadValidRegionCopy(kTransDataRegion));
}

// Makes both copies equal, so that GetTransData returns the first one whatever the user table
// says. The lock covers reading and writing, so that no other program can change the first copy in
// between.
void PageFile::CopyTransData() {
  const CAFileLock lock = LockRegion(kTransDataRegion);
  WriteRegionCopy(kTransDataRegion, kSecond, ReadValidRegionCopy(kTransDataRegion));
}

bool PageFile::IsTransDataCopied() {
  return ReadRegionCopy(kTransDataRegion, kFirst) == ReadRegionCopy(kTransDataRegion, kSecond);
}

// Leaves the second copy at the old version. Other programs keep using that copy only if the
// saving user's state is already in the user table, so the state must be written before this call.
void PageFile::WriteFirstTransData(const TransData& data) {
  WriteRegionCopy(kTransDataRegion, kFirst, EncodeRegion(kTransDataRegion, data.Encode()));
}
void PageFile::WriteSecondTransData(const TransData& data) {
  WriteRegionCopy(kTransDataRegion, kSecond, EncodeRegion(kTransDataRegion, data.Encode()));
}

}  // namespace storage
