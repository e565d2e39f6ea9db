// The header regions of a page file. Each stands in the file twice. Writes lock the place of the first copy,
// and reads take a shared lock there, so that a region that is just being written is not taken for a damaged
// one.
#include <algorithm>
#include <array>
#include <cstring>

#include "common/exception.h"
#include "engine/storage/pages/check_value.h"
#include "engine/storage/pages/page_file.h"
#include "engine/storage/pages/user_table.h"
#include "language/enu/strings.h"

namespace storage {
namespace {

using common::CException;

// The last two bytes of a stored region hold its check value, so its content is `length - 2`
// bytes.
constexpr size_t kCheckSize = 2;
constexpr size_t kTitleSize = 128;
constexpr uint8_t kEndOfTitle = 0x1A;

// Only whole blocks of 8 bytes are encrypted, and the rest stays plain: of a region of 131 bytes,
// 129 are content, 128 of them encrypted.
size_t EncryptedSize(Region region) {
  return region.isEncrypted ? (region.length - kCheckSize) / 8 * 8 : 0;
}

}  // namespace

// Regions before the identity can be checked without knowing it. Those behind it mix bits 0 to 15
// of the file number with bits 32 to 47, so `identity_` must be set before they are read or
// written.
uint16_t PageFile::SeedOf(Region region) const {
  if (region.offset < kIdRegion.offset) return 0;
  if (region.offset == kIdRegion.offset) return 0xED21;
  return static_cast<uint16_t>(identity_.file ^ identity_.file >> 32);
}

bool PageFile::IsWhole(Region region, common::Bytes stored) const {
  const size_t size = region.length - kCheckSize;
  // The size is compared first, because a shorter buffer would be read past its end. The check
  // value covers the bytes as stored, so nothing has to be decrypted here.
  return stored.size() == region.length &&
         common::LoadLittle<uint16_t>(&stored[size]) == CheckValue(stored.first(size), SeedOf(region));
}

PageFile::Stored PageFile::ReadCopy(Region region, Copy copy) {
  Stored stored(region.length);
  const CAFileLock lock =
      file_.IsOpenToOthers() ? file_.Lock(region.offset, region.length, CAFileLock::kShared) : CAFileLock();
  file_.Read(region.offset + (copy == kSecond ? kRegionCopies : 0), stored);
  return stored;
}

void PageFile::WriteCopy(Region region, Copy copy, common::Bytes stored) {
  const CAFileLock lock = LockRegion(region);
  file_.Write(region.offset + (copy == kSecond ? kRegionCopies : 0), stored);
}

PageFile::Stored PageFile::ReadWhole(Region region) {
  Stored stored = ReadCopy(region, kFirst);
  return IsWhole(region, stored) ? stored : Mend(region);
}

// Falls back on the second copy when the first is not whole, and puts it over the first where the
// file may be mended.
PageFile::Stored PageFile::Mend(Region region) {
  const CAFileLock lock = file_.IsWritable() ? LockRegion(region) : CAFileLock();
  Stored stored = ReadCopy(region, kFirst);  // another program may have mended it before the lock was free
  if (IsWhole(region, stored)) return stored;
  CheckContent();

  // These marks are compared undecoded and before any check value, so that a foreign file is
  // reported as no infobase rather than as a damaged one.
  const Stored type = ReadCopy(kFileTypeRegion, kSecond), title = ReadCopy(kTitleRegion, kSecond),
               line = ReadCopy(kDescriptionRegion, kSecond);
  const FileState state = FileType::Decode(type).state;
  if ((state != FileState::kComplete && state != FileState::kIncomplete) ||
      title[kTitleSize] != kEndOfTitle || line[78] != '\r' || line[79] != '\n') {
    CException::Throw(TAV_FAILED, msg::kNotAnInfobase, {GetPath()});
  }
  stored = ReadCopy(region, kSecond);
  if (!IsWhole(kFileTypeRegion, type) || !IsWhole(region, stored)) {
    CException::Throw(TAV_FAILED, msg::kDamagedInfobase, {GetPath(), 0});
  }
  // The caller gets the good second copy even where the first can't be repaired.
  if (!file_.MayMend()) return stored;
  if (!file_.Mend(region.offset, stored)) {
    CException::ThrowSystem(TAV_FAILED, file_.Get().SystemError(), msg::kCannotMendHeader, {GetPath()});
  }
  return stored;
}

PageFile::Stored PageFile::Decode(Region region, Stored stored) const {
  cipher_.Decrypt(stored.data(), EncryptedSize(region));
  stored.resize(region.length - kCheckSize);
  return stored;
}

// Reverses `Decode`: content is padded with zeros or cut to the region's size, then encrypted, and
// only then checked, since `IsWhole` looks at encrypted bytes.
PageFile::Stored PageFile::Encode(Region region, Stored plain) const {
  plain.resize(region.length - kCheckSize);
  cipher_.Encrypt(plain.data(), EncryptedSize(region));
  const uint16_t check = CheckValue(plain, SeedOf(region));
  plain.resize(region.length);
  common::StoreLittle(&plain[region.length - kCheckSize], check);
  return plain;
}

void PageFile::Write(Region region, Stored plain) {
  const Stored stored = Encode(region, std::move(plain));
  // Held over both writes, so that no other writer gets between the copies. If the first write
  // breaks off, the second copy is still whole and `Mend` can use it.
  const CAFileLock lock = LockRegion(region);
  WriteCopy(region, kFirst, stored);
  WriteCopy(region, kSecond, stored);
}

// The undo file gets the region as stored, still encrypted and with its check value.
void PageFile::Log(Region region, BackupKind kind, CBackupFile& backup) {
  backup.Write(kind, 0, ReadWhole(region));
}

template <typename T>
T PageFile::DecodeAs(Region region, Stored stored) {
  // Bytes with a fitting check value may still not decode. That too is reported as damage, at page
  // 0.
  try {
    return T::Decode(Decode(region, std::move(stored)));
  } catch (const common::DamagedBytes&) {
    ThrowDamaged(0);
  }
}
// The template is defined in this file, so each type that other files decode needs its line here,
// or linking fails.
template FileType PageFile::DecodeAs(Region, Stored);
template FileIdentity PageFile::DecodeAs(Region, Stored);
template FileData PageFile::DecodeAs(Region, Stored);
template InfoBlock PageFile::DecodeAs(Region, Stored);
template TransData PageFile::DecodeAs(Region, Stored);

std::string PageFile::GetTitle() {
  const Stored bytes = Decode(kTitleRegion, ReadWhole(kTitleRegion));
  std::array<char, kTitleSize> title;
  memcpy(title.data(), bytes.data(), title.size());
  return GetText(title);
}

void PageFile::SetTitle(std::string_view text, CBackupFile* backup) {
  std::array<char, kTitleSize> title;
  PutText(title, text);
  Stored bytes(title.begin(), title.end());
  // Lands at index 128, where `Mend` looks for it.
  bytes.push_back(kEndOfTitle);
  if (backup) {
    LogTitle(*backup);
    // The old title must have left the buffers before the new one overwrites it, or a crash could
    // leave nothing to restore.
    backup->Flush();
  }
  Write(kTitleRegion, std::move(bytes));
}

FileIdentity PageFile::ReadIdentity() {
  CheckContent();
  return identity_ = Get<FileIdentity>(kIdRegion);
}

// The region's own seed is fixed, so it can be written before `identity_` changes. Regions behind
// it were checked with the old seed and have to be written again if the file number differs.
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
  const Stored bytes = Decode(kUniqueIdRegion, ReadWhole(kUniqueIdRegion));
  UniqueIdTable table;
  std::copy_n(bytes.begin(), table.size(), table.begin());
  return table;
}
void PageFile::SetUniqueID(const UniqueIdTable& table) {
  Write(kUniqueIdRegion, Stored(table.begin(), table.end()));
}

FileData PageFile::GetFileData() {
  return Get<FileData>(kFileDataRegion);
}

void PageFile::SetFileData(const FileData& data, CBackupFile* backup) {
  if (backup) {
    Log(kFileDataRegion, kOldFileData, *backup);
    backup->Flush();
  }
  Write(kFileDataRegion, data.Encode());
}

// Between the writes of the first and the second copy a save may still be undone, when its writer dies. So as
// long as a user is saving, or his save is being undone, the older copy counts.
TransData PageFile::GetTransData() {
  // With version 8 in the first copy and 7 in the second, 7 is returned while some user's slot is
  // at `kUserSaving` or above, and 8 once none is. An unreadable second copy, or one that is not
  // older, leaves the first in force.
  TransData first = Get<TransData>(kTransDataRegion);
  if (first.version == knownVersion_ || !file_.IsOpenToOthers()) return first;
  const Stored stored = ReadCopy(kTransDataRegion, kSecond);
  if (!IsWhole(kTransDataRegion, stored)) return first;
  TransData second = DecodeAs<TransData>(kTransDataRegion, stored);
  if (second.version >= first.version) return first;
  std::array<uint8_t, kPageSize> page;
  ReadUserTable(page.data());
  const UserTable users(page.data());
  for (uint16_t user = kFirstUser; user <= kLastUser; ++user)
    if (users.IsTaken(user) && users.GetState(user) >= kUserSaving) return second;
  return first;
}
void PageFile::SetTransData(const TransData& data) {
  Write(kTransDataRegion, data.Encode());
}

// Declares a new file complete, so its content has to be flushed before, as `SaveNewFile` does.
void PageFile::SetDescOK() {
  FileType type = Get<FileType>(kFileTypeRegion);
  type.state = FileState::kComplete;
  Write(kFileTypeRegion, type.Encode());
  file_.EndMaking();
}

void PageFile::LogTitle(CBackupFile& backup) {
  Log(kTitleRegion, kOldTitle, backup);
}
void PageFile::LogTransData(CBackupFile& backup) {
  backup.Write(kOldTransData, file_.Get().GetMark(), ReadWhole(kTransDataRegion));
}

void PageFile::CopyTransData() {
  // Spans the read and the write, so that the first copy can't change in between.
  const CAFileLock lock = LockRegion(kTransDataRegion);
  WriteCopy(kTransDataRegion, kSecond, ReadWhole(kTransDataRegion));
}

// Compares the stored bytes, check values included, without testing whether either copy is whole.
bool PageFile::IsTransDataCopied() {
  return ReadCopy(kTransDataRegion, kFirst) == ReadCopy(kTransDataRegion, kSecond);
}

// A save writes the two copies apart: the second may follow only when the user's slot no longer
// says "saving", because until then it stands for the old state.
void PageFile::WriteFirstTransData(const TransData& data) {
  WriteCopy(kTransDataRegion, kFirst, Encode(kTransDataRegion, data.Encode()));
}
void PageFile::WriteSecondTransData(const TransData& data) {
  WriteCopy(kTransDataRegion, kSecond, Encode(kTransDataRegion, data.Encode()));
}

}  // namespace storage
