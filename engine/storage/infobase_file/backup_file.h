// The undo file of one user. It contains the old images of everything that a save overwrites, so that the
// save can be undone if it is interrupted by a crash. It also lists the locks that the user holds on items,
// such as records and fields.
//
//   offset  size
//        0    78  text, similar to the first line of an infobase
//       78     2  0x1A, 0
//       80    16  u64 file ID of the infobase, u64 replica ID
//       96     2  the user's slot in the user table
//       98     2  mark: a hash that identifies the infobase (`GetUndoFileMark`)
//      100        entries of the kinds in `BackupKind`, each with a header of 12 bytes:
//                 u16 kind, u16 0, u32 number, u16 length of the data, u16 0
//                 Zeros may follow the last entry.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "common/byte_reader_and_writer.h"
#include "engine/storage/infobase_file/file_reading_and_locking.h"
#include "engine/storage/infobase_file/page_file_header_layout.h"

namespace storage {

enum BackupKind : uint16_t {
  kOldPage = 1,  // an entire page as it was before the save; the record's number is the page number
  // The transaction data (version and root pages) from the infobase's header, as it was before the save. The
  // record's number is the ID that the file system gives to the infobase (`CFile::GetFileId`), which
  // distinguishes the infobase from its copies.
  kOldTransData = 2,
  kOldFileData = 3,
  kOldTitle = 4,
  kFirstItemLock = 16,
  kLastItemLock = 23,
};

class CBackupFile {
 public:
  struct Owner {
    FileIdentity infobase;
    uint16_t slot = 0;
    uint16_t mark = 0;  // hash of the infobase's name; 0 matches any name
  };
  struct Record {
    uint16_t kind;
    uint32_t number;
    common::Bytes data;
  };
  // Information about the infobase for `Create` and `DeleteOrphans`. It prevents them from deleting an undo
  // file that is still needed.
  struct Infobase {
    std::string path;
    // Reports whether any user in the user table has the undo file with this number.
    std::function<bool(uint8_t)> isUndoNumberInUse;
    // Flushes the infobase. This is called before deleting an undo file that was left behind by a crash.
    std::function<void()> flush;
    // Whether the infobase is encrypted. If so, only users who may write to the infobase can read its undo
    // files, because not everything in these files is encrypted.
    bool isEncrypted = false;
    // Reports whether a copy of the infobase contains an interrupted save that only this undo file can undo.
    std::function<bool(CBackupFile&, uint8_t)> isNeededByCopy = {};
  };
  static constexpr uint64_t kFirstRecord = 100;

  // Creates an undo file with the first free number in its name, and returns this number. `mask` is the path
  // of the file with question marks in place of the digits. Throws msg::kCannotOpen if no number is free or
  // the file can't be created. Doesn't flush the new file.
  uint8_t Create(const std::string& mask, const Owner& owner, const Infobase& infobase);
  // Deletes undo files that were left behind by a crash and that don't belong to any user in the user table.
  static void DeleteOrphans(const std::string& mask, const Owner& owner, const Infobase& infobase);
  // Opens the undo file of a user whose program has crashed. Returns false if there is no such file, or if it
  // belongs to somebody else.
  bool Find(const std::string& mask, uint8_t undoNumber, const Owner& owner);
  // Like `Find`, but for a save that must be undone: throws msg::kMissingBackup or msg::kForeignBackup
  // instead of returning false.
  //
  // Also accepts an undo file with a different mark than `owner.mark`. The mark is different if the infobase
  // was renamed, or if it is a copy that contains the interrupted save. In both cases, `Delete` only closes
  // the file, because the original infobase may still need it.
  void Open(const std::string& mask, uint8_t undoNumber, const Owner& owner);
  [[noreturn]] static void ThrowBackupMissing(const std::string& path, int error = 0);

  // Opens the file again after the connection to its network folder was lost. Records may be missing if they
  // weren't flushed before the connection was lost. Throws msg::kMissingBackup if the file no longer exists.
  void Reopen(const Owner& owner);

  bool IsOpen() const { return file_.IsOpen(); }
  // Returns the mark in the undo file, which is a hash of the infobase's name when the undo file was created.
  // If the infobase has been renamed since then, its current mark is different.
  uint16_t ReadInfobaseMark();
  // Reports whether this file is in the right folder and has the right name to be found by a recovery that
  // searches for undo files with this mask.
  bool MatchesMask(const std::string& mask);
  const std::string& GetPath() const { return file_.GetPath(); }
  // Adds a record to a buffer in memory. The buffer is written to the file when it is full, and by
  // `WriteBufferedRecords` and `Flush`.
  void Write(uint16_t kind, uint32_t pageNumber, common::Bytes data);
  void WriteBufferedRecords();
  // Writes the buffer and flushes the file, if there are new records. After one flush has failed, all later
  // ones fail, too.
  void Flush();
  void FlushDirectory() { file_.FlushDirectory(); }
  uint64_t GetPos() const { return position_; }
  void SetPos(uint64_t position);  // removes all records after this offset
  void TruncateFile();             // truncates the file after the last record

  // Calls `visitRecord` for each record whose kind is in this range, starting at `startOffset`, from the
  // oldest to the newest. Stops at the first record that is incomplete or invalid, such as the image of a
  // page beyond `pageCount`, the number of pages in the infobase.
  void Read(uint64_t startOffset, uint32_t pageCount, uint16_t minKind, uint16_t maxKind,
            const std::function<void(const Record&)>& visitRecord);

  void Close();
  void Delete();  // also closes the file; errors are ignored

 private:
  enum class Ownership { kNothing, kUnreadable, kForeign, kOwnedByCopy, kOwn };
  void FollowRename();
  Ownership CheckOwnership(const Owner& owner);
  Ownership CheckFileOwnership(const std::string& path, const Owner& owner);
  bool DeleteOrphan(const std::string& path, const Owner& owner, const Infobase& infobase,
                    uint8_t undoNumber);

  CEZFile file_;
  uint64_t position_ = 0;        // offset where the next record begins
  std::vector<uint8_t> buffer_;  // records that were not written yet, followed by an empty record header
  bool isOwnedByCopy_ = false;
  bool flushed_ = true;
  int flushError_ = 0;
};

}  // namespace storage
