#include "engine/storage/infobase_file/backup_file.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>
#include <optional>
#include <vector>

#include "common/exception.h"
#include "engine/storage/infobase_file/open_mode.h"
#include "engine/storage/infobase_file/page_file_header_layout.h"
#include "engine/storage/infobase_file/symbolic_link_attack_protection.h"
#include "language/enu/strings.h"
#include "platform/error_text.h"
#include "platform/path.h"

namespace storage {
namespace {

constexpr size_t kHeaderSize = 100, kMarkOffset = 98;
constexpr size_t kRecordHeaderSize = 12;
constexpr int kMaxUndoNumber = 254;

using Header = std::array<uint8_t, kHeaderSize>;

Header MakeHeader(const CBackupFile::Owner& owner) {
  Header header{};
  const std::string text = MakeFileDescription("Rollback", owner.infobase.file);
  memcpy(header.data(), text.data(), text.size());
  header[78] = 0x1A;
  common::StoreLittleEndian(&header[80], owner.infobase.file);
  common::StoreLittleEndian(&header[88], owner.infobase.replica);
  common::StoreLittleEndian(&header[96], owner.slot);
  common::StoreLittleEndian(&header[kMarkOffset], owner.mark);
  return header;
}

// Replaces the question marks in the file name with the digits of the number. At most six question marks are
// replaced. Returns std::nullopt if there are too few for this number.
std::optional<std::string> NumberedPath(const std::string& mask, unsigned number) {
  std::string path = platform::ToNativePath(mask);
  const size_t nameStart = path.rfind('/') + 1;
  int digits = 0;
  for (size_t i = path.size(); i-- > nameStart && digits < 6;) {
    if (path[i] != '?') continue;
    path[i] = static_cast<char>('0' + number % 10);
    number /= 10;
    ++digits;
  }
  return number == 0 ? std::optional(path) : std::nullopt;
}

bool IsValidRecord(const CBackupFile::Record& record, size_t length, uint32_t pageCount) {
  switch (record.kind) {
    case kOldPage:
      return length == kPageSize && record.number >= 2 && record.number < pageCount;
    case kOldTransData:
      return length == kTransDataRegion.length;
    case kOldFileData:
      return length == kFileDataRegion.length;
    case kOldTitle:
      return length == kTitleRegion.length;
    default:
      return record.kind >= kFirstItemLock && record.kind <= kLastItemLock && length <= kPageSize;
  }
}

}  // namespace

// Compares the header of the open file with `owner`. If `owner.slot` is 0, the file may belong to any user of
// the infobase.
CBackupFile::Ownership CBackupFile::CheckOwnership(const Owner& owner) {
  Header header{};
  file_.ReadAvailable(0, header.data(), header.size());
  if (std::all_of(header.begin(), header.end(), [](uint8_t byte) { return byte == 0; }))
    return Ownership::kNothing;  // a power loss can leave a file that has a name, but no content
  const bool isOwned = common::LoadLittleEndian<uint64_t>(&header[80]) == owner.infobase.file &&
                       common::LoadLittleEndian<uint64_t>(&header[88]) == owner.infobase.replica &&
                       (owner.slot == 0 || common::LoadLittleEndian<uint16_t>(&header[96]) == owner.slot);
  if (!isOwned) return Ownership::kForeign;
  const auto mark = common::LoadLittleEndian<uint16_t>(&header[kMarkOffset]);
  return mark == owner.mark || mark == 0 || owner.mark == 0 ? Ownership::kOwn : Ownership::kOwnedByCopy;
}

// Opens the file, and closes it again unless it belongs to `owner` or to a copy of the same infobase.
CBackupFile::Ownership CBackupFile::CheckFileOwnership(const std::string& path, const Owner& owner) {
  constexpr uint32_t kFlags =
      platform::kOpenWrite | platform::kOpenShared | platform::kOpenSequential | platform::kOpenNoLink;
  if (IsSymbolicLink(path)) return Ownership::kForeign;
  if (int error = file_.TryOpen(kFlags, path)) {
    return error == platform::kFileNotFound ? Ownership::kNothing : Ownership::kUnreadable;
  }
  const Ownership found = CheckOwnership(owner);
  if (found != Ownership::kOwn && found != Ownership::kOwnedByCopy) {
    file_.Close();
    return found;
  }
  isOwnedByCopy_ = found == Ownership::kOwnedByCopy;
  position_ = file_.GetSize();
  flushed_ = true;
  flushError_ = 0;
  return found;
}

// Deletes an undo file if it doesn't belong to any user in the user table. Checks this again at the last
// moment, when nobody else can open the file. Since the first check, the program that created the file may
// have entered its number in the table, and then crashed.
bool CBackupFile::DeleteOrphan(const std::string& path, const Owner& owner, const Infobase& infobase,
                               uint8_t undoNumber) {
  constexpr uint32_t kFlags = platform::kOpenWrite | platform::kOpenShared | platform::kOpenNoLink;
  auto isOrphan = [&] {
    const Ownership found = CheckOwnership({owner.infobase, 0, owner.mark});
    return (found == Ownership::kNothing || found == Ownership::kOwn) &&
           !infobase.isUndoNumberInUse(undoNumber);
  };
  if (infobase.isUndoNumberInUse(undoNumber) || IsSymbolicLink(path) || file_.TryOpen(kFlags, path) != 0)
    return false;
  try {
    position_ = file_.GetSize();
    if (isOrphan() && !(infobase.isNeededByCopy && infobase.isNeededByCopy(*this, undoNumber))) {
      infobase.flush();
      return file_.Get().Delete(isOrphan) == 0;
    }
  } catch (...) {
    file_.Close();
    throw;
  }
  file_.Close();
  return false;
}

uint8_t CBackupFile::Create(const std::string& mask, const Owner& owner, const Infobase& infobase) {
  constexpr uint32_t kFlags = platform::kOpenWrite | platform::kOpenShared | platform::kOpenSequential |
                              platform::kOpenCreateNew | platform::kOpenPrivate;
  for (int number = 0; number <= kMaxUndoNumber; ++number) {
    const std::optional<std::string> path = NumberedPath(mask, static_cast<unsigned>(number));
    if (!path) break;
    int error = file_.TryOpen(kFlags, *path);
    if (error == platform::kFileExists) {
      if (!DeleteOrphan(*path, owner, infobase, static_cast<uint8_t>(number))) continue;
      error = file_.TryOpen(kFlags, *path);
      if (error == platform::kFileExists) continue;
    }
    // On a damaged volume, such as a USB drive that was pulled out, an old undo file may be unreadable. In
    // this case, try the next number.
    if (error == platform::ErrorFromErrno(EUCLEAN)) continue;
    if (error != 0) common::CException::ThrowSystem(TAV_FAILED, error, msg::kCannotOpen, {*path});

    try {
      const Header header = MakeHeader(owner);
      // Other users may have to undo the save with this file, so it gets the permissions of the infobase.
      file_.Get().CopyPermissionsFrom(infobase.path, infobase.isEncrypted);
      file_.WriteAt(0, header.data(), header.size());
    } catch (...) {
      Delete();
      throw;
    }
    position_ = kFirstRecord;
    isOwnedByCopy_ = false;
    flushed_ = false;
    flushError_ = 0;
    return static_cast<uint8_t>(number);
  }
  common::CException::ThrowSystem(TAV_FAILED, platform::kFileExists, msg::kCannotOpen, {mask});
}

void CBackupFile::DeleteOrphans(const std::string& mask, const Owner& owner, const Infobase& infobase) {
  // Check only the first 16 numbers. Higher ones are rare, because `Create` uses the lowest free number.
  constexpr uint8_t kNumbers = 16;
  for (uint8_t number = 0; number < kNumbers; ++number) {
    const std::optional<std::string> path = NumberedPath(mask, number);
    if (path && access(path->c_str(), F_OK) == 0) CBackupFile().DeleteOrphan(*path, owner, infobase, number);
  }
}

bool CBackupFile::Find(const std::string& mask, uint8_t undoNumber, const Owner& owner) {
  const std::optional<std::string> path = NumberedPath(mask, undoNumber);
  if (path && CheckFileOwnership(*path, owner) == Ownership::kOwn) return true;
  file_.Close();
  return false;
}

void CBackupFile::Open(const std::string& mask, uint8_t undoNumber, const Owner& owner) {
  const std::string path = NumberedPath(mask, undoNumber).value_or(mask);
  const Ownership found = CheckFileOwnership(path, owner);
  if (found == Ownership::kForeign) common::CException::Throw(TAV_FAILED, msg::kForeignBackup, {path});
  if (found != Ownership::kOwn && found != Ownership::kOwnedByCopy)
    ThrowBackupMissing(path, file_.Get().SystemError());
}

void CBackupFile::ThrowBackupMissing(const std::string& path, int error) {
  common::CException::ThrowSystem(TAV_FAILED, error, msg::kMissingBackup,
                                  {path, platform::FindPathComponents(path).extension});
}

uint16_t CBackupFile::ReadInfobaseMark() {
  std::array<uint8_t, 2> mark{};
  file_.ReadAvailable(kMarkOffset, mark.data(), mark.size());
  return common::LoadLittleEndian<uint16_t>(mark.data());
}

void CBackupFile::Reopen(const Owner& owner) {
  if (file_.Get().Reconnect() != 0 || CheckOwnership(owner) != Ownership::kOwn)
    ThrowBackupMissing(GetPath(), file_.Get().SystemError());
}

// Adds a record, followed by an empty header that marks the end of the records. This is faster than
// truncating the file. Disk space is not reserved in advance, because the file will soon be deleted, and
// releasing reserved space is slow.
void CBackupFile::Write(uint16_t kind, uint32_t pageNumber, common::Bytes data) {
  constexpr size_t kMaxBufferSize = 64 << 10;
  if (buffer_.size() > kMaxBufferSize) WriteBufferedRecords();
  if (buffer_.empty()) buffer_.resize(kRecordHeaderSize);
  uint8_t* const header = &buffer_[buffer_.size() - kRecordHeaderSize];
  common::StoreLittleEndian(header, kind);
  common::StoreLittleEndian(header + 4, pageNumber);
  common::StoreLittleEndian(header + 8, static_cast<uint16_t>(data.size()));
  buffer_.insert(buffer_.end(), data.begin(), data.end());
  buffer_.resize(buffer_.size() + kRecordHeaderSize);
  position_ += kRecordHeaderSize + data.size();
  flushed_ = false;
}

void CBackupFile::WriteBufferedRecords() {
  if (buffer_.empty()) return;
  file_.WriteAt(position_ + kRecordHeaderSize - buffer_.size(), buffer_.data(), buffer_.size());
  buffer_.clear();
}

// Flushes the file. After a failure, all later calls must fail, too: the system discards data that it could
// not write, and reports this only once. A second flush would succeed although records are missing.
void CBackupFile::Flush() {
  if (flushed_) return;
  WriteBufferedRecords();
  if (flushError_ == 0) flushError_ = file_.Get().Flush();
  if (flushError_ != 0) {
    common::CException::ThrowSystem(TAV_FAILED, flushError_, msg::kCannotWrite, {0, 0, 0, GetPath()});
  }
  flushed_ = true;
}

// Removes all records after `position`. Only the data in memory is changed, so that this works even if the
// disk is full.
void CBackupFile::SetPos(uint64_t position) {
  if (position >= position_) return;
  const uint64_t removed = position_ - position;
  buffer_.resize(buffer_.size() > kRecordHeaderSize + removed ? buffer_.size() - removed : kRecordHeaderSize);
  std::fill_n(buffer_.end() - kRecordHeaderSize, kRecordHeaderSize, uint8_t{0});
  flushed_ = false;
  position_ = position;
}

void CBackupFile::TruncateFile() {
  WriteBufferedRecords();
  file_.SetSize(position_ + kRecordHeaderSize);
}

void CBackupFile::Read(uint64_t startOffset, uint32_t pageCount, uint16_t minKind, uint16_t maxKind,
                       const std::function<void(const Record&)>& visitRecord) {
  WriteBufferedRecords();
  std::array<uint8_t, kRecordHeaderSize> header;
  std::vector<uint8_t> data(kPageSize);
  for (uint64_t at = startOffset; at + header.size() <= position_;) {
    file_.ReadAt(at, header.data(), header.size());
    at += header.size();
    Record record{
        common::LoadLittleEndian<uint16_t>(&header[0]), common::LoadLittleEndian<uint32_t>(&header[4]), {}};
    const size_t length = common::LoadLittleEndian<uint16_t>(&header[8]);
    if (!IsValidRecord(record, length, pageCount) || length > position_ - at) return;
    if (record.kind >= minKind && record.kind <= maxKind) {
      file_.ReadAt(at, data.data(), length);
      record.data = {data.data(), length};
      visitRecord(record);
    }
    at += length;
  }
}

void CBackupFile::Close() {
  buffer_.clear();
  file_.Close();
}

// Updates the path of the undo file if its folder was renamed or moved.
void CBackupFile::FollowRename() {
  if (file_.Get().IsNoLongerAtPath()) file_.Get().FollowRename();
}

bool CBackupFile::MatchesMask(const std::string& mask) {
  FollowRename();
  const std::string name = platform::GetFileName(mask);
  return !file_.Get().IsNoLongerAtPath() &&
         platform::GetFileName(GetPath()).starts_with(name.substr(0, name.find('?'))) &&
         platform::ArePathsEquivalent(platform::GetDir(GetPath()), platform::GetDir(mask));
}

void CBackupFile::Delete() {
  buffer_.clear();
  if (isOwnedByCopy_) return file_.Close();
  FollowRename();
  file_.Get().Delete();
}

}  // namespace storage
