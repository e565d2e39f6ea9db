// Undoes saves that were interrupted by a crash, using the undo files of the users who were saving.
#include <algorithm>
#include <array>
#include <optional>
#include <unordered_set>

#include "common/exception.h"
#include "engine/storage/infobase_file/active_user_table.h"
#include "engine/storage/infobase_file/page_file.h"
#include "language/enu/strings.h"

namespace storage {

PageFile::StoredRegion PageFile::ReadOldRegion(CBackupFile& backup, BackupKind kind, Region region) {
  std::optional<StoredRegion> found;
  backup.Read(CBackupFile::kFirstRecord, GetFileData().pageCount, kind, kind,
              [&](const CBackupFile::Record& record) {
                if (!found) found.emplace(record.data.begin(), record.data.end());
              });
  return found && HasValidChecksum(region, *found) ? *found : StoredRegion();
}

void PageFile::ForEachOldPage(CBackupFile& backup,
                              const std::function<void(const CBackupFile::Record&)>& visit) {
  std::unordered_set<uint32_t> done;
  backup.Read(CBackupFile::kFirstRecord, GetFileData().pageCount, kOldPage, kOldPage,
              [&](const CBackupFile::Record& record) {
                if (done.insert(record.number).second) visit(record);
              });
}

// Compares the transaction data in the undo file with the two copies in the file header. Until the undo file
// is no longer needed, the second copy contains the same old data as the undo file.
bool PageFile::IsBackupOfInterruptedSave(CBackupFile& backup) {
  const Region region = kTransDataRegion;
  const StoredRegion first = ReadRegionCopy(region, kFirst), second = ReadRegionCopy(region, kSecond);
  const StoredRegion old = ReadOldRegion(backup, kOldTransData, region);
  if (!old.empty() && (old == first || old == second)) return true;
  // Earlier versions of this software updated the second copy sooner. If such a version has crashed, the undo
  // file may be needed although neither copy matches it. However, if both copies are valid and the first one
  // is not older than the second, the undo file belongs to a different save.
  const auto version = [&](const StoredRegion& copy) {
    return DecodeRegionAs<TransData>(region, copy).version;
  };
  return !(HasValidChecksum(region, first) && HasValidChecksum(region, second) &&
           version(first) >= version(second));
}

// An undo file contains the transaction data from before its save. If the two copies of this data in the file
// header are different, the first one is newer. An undo file that contains the first copy was therefore
// written by a later save than one that contains the second copy.
//
// If several undo files contain the same copy, only the last of their saves has changed the file, because the
// earlier ones were undone or had not changed anything. The undo file of the last save is the one that
// contains all changed pages.
PageFile::BackupRank PageFile::RankBackup(CBackupFile& backup) {
  const StoredRegion old = ReadOldRegion(backup, kOldTransData, kTransDataRegion);
  BackupRank rank;
  if (old.empty()) return rank;
  if (old == ReadRegionCopy(kTransDataRegion, kFirst)) {
    rank.transData = BackupRank::kMatchesFirst;
  } else if (old == ReadRegionCopy(kTransDataRegion, kSecond)) {
    rank.transData = BackupRank::kMatchesSecond;
  } else {
    return rank;
  }
  const StoredRegion title = ReadOldRegion(backup, kOldTitle, kTitleRegion);
  rank.changes = !title.empty() && title != ReadRegionCopy(kTitleRegion, kFirst);
  ForEachOldPage(backup, [&](const CBackupFile::Record& record) {
    std::array<uint8_t, kPageSize> page{};
    file_.ReadAvailable(uint64_t{record.number} * kPageSize, page);
    // an image that was not written completely can't undo anything
    rank.changes += IsValidPage(record.number, record.data.data()) && !std::ranges::equal(record.data, page);
  });
  return rank;
}

std::optional<PageFile::InterruptedSave> PageFile::ReadInterruptedSave(CBackupFile& backup) {
  StoredRegion old;
  uint32_t mark = 0;
  backup.Read(CBackupFile::kFirstRecord, UINT32_MAX, kOldTransData, kOldTransData,
              [&](const CBackupFile::Record& record) {
                if (!old.empty()) return;
                old.assign(record.data.begin(), record.data.end());
                mark = record.number;
              });
  if (!HasValidChecksum(kTransDataRegion, old)) return {};
  const auto file = mark == 0                         ? InterruptedSave::kUnknown
                    : mark == file_.Get().GetFileId() ? InterruptedSave::kThis
                                                      : InterruptedSave::kCopy;
  return InterruptedSave{file, DecodeRegionAs<TransData>(kTransDataRegion, std::move(old)).version};
}

bool PageFile::IsInterruptedCopy(const std::string& path, uint8_t undoNumber) {
  constexpr size_t kStart = kFileTypeRegion.offset, kSize = kInfoRegion.offset - kStart;  // file type and IDs
  std::array<uint8_t, kSize> ours{}, theirs{};
  std::array<uint8_t, kPageSize> page{};
  CEZFile copy;
  if (file_.Get().IsSameFile(path) || copy.TryOpen(platform::kOpenShared, path) != 0) return false;
  if (file_.ReadAvailable(kStart, ours) < kSize || copy.ReadAvailable(kStart, theirs.data(), kSize) < kSize ||
      ours != theirs)
    return false;
  copy.ReadAvailable(kUserTablePage * kPageSize, page.data(), page.size());
  // If the checksum is wrong, the user table is probably being written right now. Keep the undo file to be
  // safe.
  if (!IsValidPage(kUserTablePage, page.data())) return true;
  cipher_.Decrypt(&page[4], 4088);
  const ActiveUserTable users(page.data());
  for (uint16_t user = kFirstUser; user <= kLastUser; ++user)
    if (users.IsUserRegistered(user) && users.GetState(user) >= kUserSaving &&
        users.GetUndoNumber(user) == undoNumber)
      return true;
  return false;
}

bool PageFile::IsCompleteWithoutUndo() {
  const Region region = kTransDataRegion;
  const StoredRegion first = ReadRegionCopy(region, kFirst);
  if (!HasValidChecksum(region, first) || first != ReadRegionCopy(region, kSecond)) return false;
  const uint32_t version = DecodeRegionAs<TransData>(region, first).version, pages = GetFileData().pageCount;
  std::array<uint8_t, kPageSize> page;
  for (uint32_t number = kFirstDataPage; number < pages; ++number) {
    const size_t size = file_.ReadAvailable(uint64_t{number} * kPageSize, page);
    if (std::all_of(page.begin(), page.begin() + size, [](uint8_t byte) { return byte == 0; })) continue;
    if (size < page.size() || !IsValidPage(number, page.data())) return false;
    cipher_.Decrypt(&page[4], 4088);
    if (GetStamp(page.data()) > version) return false;
  }
  return true;
}

// Restores the old state from the undo file. The first copy of the transaction data is written last. Until
// then, the second copy contains the old data. One copy is therefore valid at any time, and if this program
// crashes, the next recovery can still identify the undo file.
//
// The restored pages and the restored transaction data get a higher version number than the save that is
// being undone. Other programs may have read pages of that save, and drop them from memory only if the file
// has a newer version.
void PageFile::RestoreFromBackup(CBackupFile& undoFile) {
  const Region region = kTransDataRegion;
  const StoredRegion first = ReadRegionCopy(region, kFirst), second = ReadRegionCopy(region, kSecond);
  const StoredRegion old = ReadOldRegion(undoFile, kOldTransData, region);
  // Write the first copy again without changing it: what the save has written to it may not have reached the
  // disk yet, or only partly. Also write the old data to the second copy, because it may not be there yet if
  // an earlier version of this software has crashed.
  WriteRegionCopy(region, kFirst, first);
  Flush();
  WriteRegionCopy(region, kSecond, HasValidChecksum(region, first) && !old.empty() ? old : second);
  Flush();

  auto decode = [&](const StoredRegion& stored) { return DecodeRegionAs<TransData>(region, stored); };

  const std::optional<TransData> undone =
      HasValidChecksum(region, first) ? std::optional(decode(first)) : std::nullopt;
  const uint32_t firstVersion = undone ? undone->version : 0;
  const uint32_t secondVersion = HasValidChecksum(region, second) ? decode(second).version : 0;
  uint32_t oldVersion = undone ? firstVersion : secondVersion;
  std::optional<TransData> restored;
  if (!old.empty()) {
    restored = decode(old);
    oldVersion = restored->version;
    if (first == old) {
      restored.reset();
    } else {
      restored->version = std::max({oldVersion + 1, firstVersion, secondVersion}) + 1;
      for (size_t i = 0; i < restored->stamps.size(); ++i) {
        if (undone && undone->stamps[i] == restored->stamps[i]) continue;
        restored->stamps[i] = static_cast<uint16_t>(restored->version);
      }
    }
  }

  ForEachOldPage(undoFile, [&](const CBackupFile::Record& record) {
    RestorePage(record.number, record.data, oldVersion, restored ? &restored->version : nullptr);
  });

  if (const StoredRegion title = ReadOldRegion(undoFile, kOldTitle, kTitleRegion); !title.empty()) {
    WriteRegionCopy(kTitleRegion, kFirst, title);
    WriteRegionCopy(kTitleRegion, kSecond, title);
  }
  if (const StoredRegion stored = ReadOldRegion(undoFile, kOldFileData, kFileDataRegion); !stored.empty()) {
    // Restore only the path patterns (masks) of the lock file and the undo files. The other values describe
    // the free pages and are still correct.
    const FileData before = DecodeRegionAs<FileData>(kFileDataRegion, stored);
    const auto lock = LockRegion(kFileDataRegion);
    FileData now = GetFileData();
    now.SetLockMask(GetText(before.lockMask));
    now.undoMask = before.undoMask;
    SetFileData(now);
  }

  if (restored) WriteFirstTransData(*restored);
  Flush();
}

void PageFile::UndoLateWrite(uint16_t user, CBackupFile& backup) {
  file_.UndoLateWrite([&](const NetworkSharedFile::RestoreBytes& restore) {
    const Region region = kTransDataRegion;
    const StoredRegion first = ReadRegionCopy(region, kFirst), second = ReadRegionCopy(region, kSecond);
    if (HasValidChecksum(region, second)) restore(region.offset, second);
    if (HasValidChecksum(region, first)) restore(region.offset + kRegionCopyOffset, first);

    std::array<uint8_t, kPageSize> page;
    if (ReadUserTable(page.data())) {
      ActiveUserTable(page.data()).Unregister(user);
      EncodePage(kUserTablePage, page.data());
      restore(kUserTablePage * kPageSize, page);
    }
    ForEachOldPage(backup, [&](const CBackupFile::Record& record) {
      restore(uint64_t{record.number} * kPageSize, record.data);
    });
  });
}

void PageFile::RestorePage(uint32_t pageNumber, common::Bytes image, uint32_t oldVersion,
                           const uint32_t* stamp) {
  std::array<uint8_t, kPageSize> page;
  std::copy(image.begin(), image.end(), page.begin());
  if (!IsValidPage(pageNumber, page.data())) {
    // The image was not written completely. This means that it isn't needed: the page in the infobase is
    // overwritten only after the undo file was flushed, so it must still have its old content.
    bool isOld = false;
    try {
      ReadPage(pageNumber, page.data());
      isOld = GetStamp(page.data()) <= oldVersion;
    } catch (const common::CException&) {
    }
    if (!isOld) common::CException::Throw(TAV_FAILED, msg::kUselessBackup, {GetPath()});
    return;
  }
  if (stamp) {
    cipher_.Decrypt(&page[4], 4088);
    SetStamp(page.data(), *stamp);
    EncodePage(pageNumber, page.data());
  }
  WriteStoredPages(pageNumber, page);
}

}  // namespace storage
