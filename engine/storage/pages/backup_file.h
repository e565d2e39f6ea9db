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
  kOldPage = 1,       // numbered by its page, as it stood in the file
  kOldTransData = 2,  // numbered by the mark of the infobase's file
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
  // What the infobase knows of the numbers in use.
  struct Infobase {
    std::string path;
    std::function<bool(uint8_t)> isNamed;  // by the slot of any user, as the file has it now
    std::function<void()> flush;           // before an undo file that a crash left over is deleted
    bool isEncrypted = false;              // only who may write it reads its undo files, which are not
    // An undo file that no user names: another copy of the infobase may need it to be whole again.
    std::function<bool(CBackupFile&, uint8_t)> isNeededByCopy = {};
  };
  static constexpr uint64_t kFirstRecord = 100;

  // `mask` is the path with question marks in the place of the number's digits. Makes a file of its own under
  // the first free number and returns that. Throws msg::kCannotOpen when there is none, or none can be made.
  // Nothing is flushed yet.
  uint8_t Create(const std::string& mask, const Owner& owner, const Infobase& infobase);
  // Those that a crash left over and that no user names.
  static void DeleteLeftOvers(const std::string& mask, const Owner& owner, const Infobase& infobase);
  // The file of a user who died. False, and nothing is touched, when there is none that is his.
  bool Find(const std::string& mask, uint8_t number, const Owner& owner);
  // The same for one that is needed: throws msg::kMissingBackup or kForeignBackup. It may be that of a copy,
  // which was made while the user saved, or of an infobase that has moved since: then it is read, but never
  // deleted.
  void Open(const std::string& mask, uint8_t number, const Owner& owner);
  [[noreturn]] static void ThrowMissing(const std::string& path, int error = 0);

  // After the connection to its folder broke. What was flushed is there: else throws as `Open` does.
  void Reopen(const Owner& owner);

  bool IsOpen() const { return file_.IsOpen(); }
  uint16_t ReadMark();  // of the infobase as it was called when its user made the file
  // Whoever recovers the infobase looks for the file by this mask.
  bool IsFoundBy(const std::string& mask);
  const std::string& GetPath() const { return file_.GetPath(); }
  // Records wait in memory until there are many, or `WriteOut` or `Flush` asks for them in the file.
  void Write(uint16_t kind, uint32_t number, common::Bytes data);
  void WriteOut();
  void Flush();  // when anything was written since the last one; once it fails it fails for good
  void FlushDirectory() { file_.FlushDirectory(); }
  uint64_t GetPos() const { return position_; }
  void SetPos(uint64_t position);  // forgets the records behind it: the next ones take their place
  void Trim();                     // gives back the room that forgotten records took

  // Hands over the records of these kinds from `start` on, oldest first. The log ends at the first record
  // that can't have been finished; an image of a page outside the infobase's `pageCount` is one.
  void Read(uint64_t start, uint32_t pageCount, uint16_t lowestKind, uint16_t highestKind,
            const std::function<void(const Record&)>& take);

  void Close();
  void Delete();  // closes it too; a failure is no error

 private:
  enum class Found { kNothing, kUnreadable, kForeign, kOfCopy, kHis };
  void Follow();
  Found Identify(const Owner& owner);
  Found Look(const std::string& path, const Owner& owner);
  bool DeleteLeftOver(const std::string& path, const Owner& owner, const Infobase& infobase, uint8_t number);

  CEZFile file_;
  uint64_t position_ = 0;         // behind the last record
  std::vector<uint8_t> waiting_;  // the last ones, not written yet, and the empty header
  bool isOfCopy_ = false;
  bool flushed_ = true;
  int flushError_ = 0;
};

}  // namespace storage
