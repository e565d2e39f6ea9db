// The undo file of one user: the old images of what his save overwrites, and the item locks that he holds.
//
//     0  78 text, like the infobase's description   78  0x1A, 0
//    80  u64 file ID, u64 replica ID                96  u16 user's slot, u16 mark of the infobase
//   100  records: u16 kind, u16 0, u32 number, u16 length, u16 0, the data. Zeros may follow the last one.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "common/bytes.h"
#include "engine/storage/pages/header_regions.h"
#include "engine/storage/pages/storage_file.h"

namespace storage {

enum BackupKind : uint16_t {
  kOldPage = 1,       // as it stood in the file; its number is that of the page
  kOldTransData = 2,  // its number tells the infobase's file from copies (`CFile::GetMark`)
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
    uint16_t mark = 0;  // 0: any copy of the infobase
  };
  struct Record {
    uint16_t kind;
    uint32_t number;
    common::Bytes data;
  };
  // What must be known of the infobase before an undo file beside it is replaced or deleted.
  struct Infobase {
    std::string path;
    std::function<bool(uint8_t)> isUndoNumberInUse;  // a user in the table has the undo file of that number
    std::function<void()> flush;  // called before an undo file that a crash left over is deleted
    // Undo files are not encrypted. Those of an encrypted infobase can be read only by users who may write
    // it.
    bool isEncrypted = false;
    // Whether a copy of the infobase holds a broken save that only this undo file can undo.
    std::function<bool(CBackupFile&, uint8_t)> isNeededByCopy = {};
  };
  static constexpr uint64_t kFirstRecord = 100;

  // `mask` is the path with question marks in the place of the number's digits. Makes a new file under the
  // first free number and returns the number. Throws msg::kCannotOpen when no number is free, or the file
  // can't be made. Flushes nothing.
  uint8_t Create(const std::string& mask, const Owner& owner, const Infobase& infobase);
  // Deletes undo files that a crash left over and that no user in the table has.
  static void DeleteOrphans(const std::string& mask, const Owner& owner, const Infobase& infobase);
  // Opens the undo file of a user who died. False when there is none, or it is not his.
  bool Find(const std::string& mask, uint8_t undoNumber, const Owner& owner);
  // The same for a save that has to be undone: throws msg::kMissingBackup or kForeignBackup. Also takes a
  // file whose mark is another one: the infobase may have been renamed, or copied during the save. `Delete`
  // then leaves that file alone, since the original may need it.
  void Open(const std::string& mask, uint8_t undoNumber, const Owner& owner);
  [[noreturn]] static void ThrowMissing(const std::string& path, int error = 0);

  // Opens the file again after the connection to its folder broke. Only flushed records are sure to be there.
  // Throws msg::kMissingBackup when the file is gone.
  void Reopen(const Owner& owner);

  bool IsOpen() const { return file_.IsOpen(); }
  uint16_t
  ReadInfobaseMark();  // the infobase's mark when the file was made: a renamed one has another by now
  // Whether a recovery that looks for undo files by this mask would find this one.
  bool MatchesMask(const std::string& mask);
  const std::string& GetPath() const { return file_.GetPath(); }
  // Records are collected in memory. They reach the file when there are many, and with `WriteOut` and
  // `Flush`.
  void Write(uint16_t kind, uint32_t number, common::Bytes data);
  void WriteBuffered();
  void Flush();  // costs nothing when no record is new; after one failure it always fails
  void FlushDirectory() { file_.FlushDirectory(); }
  uint64_t GetPos() const { return position_; }
  void SetPos(uint64_t position);  // drops the records behind it: the next ones take their place
  void TruncateFile();             // cuts the file behind its last record

  // Calls `take` for the records of these kinds from `start` on, oldest first. Stops at the first record that
  // was not written whole, such as one of a page beyond the infobase's `pageCount`.
  void Read(uint64_t startOffset, uint32_t pageCount, uint16_t minKind, uint16_t maxKind,
            const std::function<void(const Record&)>& visit);

  void Close();
  void Delete();  // closes it too; a failure is no error

 private:
  enum class Ownership { kNothing, kUnreadable, kForeign, kOwnedByCopy, kOwn };
  void FollowRename();
  Ownership IdentifyOwner(const Owner& owner);
  Ownership IdentifyFile(const std::string& path, const Owner& owner);
  bool DeleteOrphan(const std::string& path, const Owner& owner, const Infobase& infobase,
                    uint8_t undoNumber);

  CEZFile file_;
  uint64_t position_ = 0;        // behind the last record
  std::vector<uint8_t> buffer_;  // the last ones, not written yet, and the empty header
  bool isOwnedByCopy_ = false;
  bool flushed_ = true;
  int flushError_ = 0;
};

}  // namespace storage
