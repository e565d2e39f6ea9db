// One open page file: its header regions, its pages, its growth, and putting old images back.
//
// A page: 0 u16 kind (14 bits)   2 u16 check value   4 4088 bytes (encrypted)   4092 4 bytes
// Bytes 4 to 7 hold the version of the commit that wrote the page.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/storage/pages/backup_file.h"
#include "engine/storage/pages/header_regions.h"
#include "engine/storage/pages/open_type.h"
#include "engine/storage/pages/page_cipher.h"
#include "engine/storage/pages/shared_file.h"

namespace storage {

constexpr uint32_t kUserTablePage = 1;
constexpr uint32_t kFirstDataPage = 2;

inline uint32_t GetStamp(const uint8_t* page) {
  return common::LoadLittleEndian<uint32_t>(page + 4);
}
inline void SetStamp(uint8_t* page, uint32_t version) {
  common::StoreLittleEndian(page + 4, version);
}

// Whether a new lock file may be written over the one that has its name. Nobody else can write that
// meanwhile; it isn't open where this program can't, or where it is gone again.
using CanOverwriteFile = std::function<bool(SharedFile&)>;

struct PageFileOptions {
  TAV_OPENTYPE openType = kOpenForReading;
  PAGEFILE_TYPE fileType = kInfobaseFile;
  std::string title;               // of a new file
  std::optional<uint64_t> fileId;  // of a new file: its master's
  const ENCRYPTIONINFO* security = nullptr;
  std::optional<std::string> passPhrase;
  TAVUSERSESSIONRIGHTS* rights = nullptr;  // filled in
  CanOverwriteFile canOverwrite;           // of a new lock file
};

// Damaged regions and pages are thrown as msg::kDamagedInfobase and kCannotMendHeader, with TAV_FAILED.
// TAV_CHANGED means that another program has saved since, and its save has replaced the page, or made the
// file shorter.
class PageFile {
 public:
  PageFile() = default;
  virtual ~PageFile();
  PageFile(const PageFile&) = delete;
  PageFile& operator=(const PageFile&) = delete;

  void Construct(const std::string& path, const PageFileOptions& options);
  static void VerifyIsInfobase(const std::string& path);

  const std::string& GetPath() const { return file_.GetPath(); }
  PAGEFILE_TYPE GetType() const { return type_; }
  FileIdentity GetIdentity() const { return identity_; }
  TAV_OPENTYPE GetOpenType() const { return openType_; }  // what was granted
  // False, and nothing has changed, when another program needs the file as it is. The locks stay, except when
  // a file that was opened read-only is opened again to write.
  bool ChangeOpenType(TAV_OPENTYPE type);
  bool CanWrite() const { return file_.IsWritable(); }
  bool TryReopenForWriting();  // opens a read-only file again to write: its sole writer may be gone by now
  bool CanReopenForWriting();  // opens it so only where that does not disturb others
  // See `SharedFile`, which does all this for reads and writes of the file itself.
  bool CanWriteNow() { return file_.CanWriteNow(); }
  void CheckMayWrite() { file_.CheckMayWrite(); }
  void DropStaleContent() { file_.DropStaleContent(); }
  void AllowOtherWriters() noexcept;  // lets others write, whatever the open type says
  void DeleteOnClose() { deleteOnClose_ = true; }
  // A copy of this infobase has taken its name. The lock file and undo files beside it are then the copy's.
  bool IsReplacedByCopy();
  // Of any file; none when it is no infobase. Needs no pass phrase.
  std::optional<FileIdentity> ReadFileIdentity(const std::string& path);
  // Another infobase was copied into this very file, or an edition with another key. What is known of the old
  // one is of no use, and no damage.
  bool HasContentBeenReplaced();
  void CheckContentNotReplaced();                                 // throws when `HasOtherContent`
  const platform::CFile& GetFile() const { return file_.Get(); }  // its name, and whether it is still there
  SharedFile& GetMainFile() { return file_; }
  void Flush() { file_.Flush(); }

  // ---- Header regions. Whoever changes a part of one keeps it locked (`LockRegion`) from the getter to the
  // setter, or another program's change in between is lost. A setter that gets an undo file first writes the
  // old region there, and flushes that.
  CAFileLock LockRegion(Region region) { return file_.Lock(region.offset, region.length); }
  std::string GetTitle();
  void SetTitle(std::string_view title, CBackupFile* backup = nullptr);
  FileIdentity ReadIdentity();  // from the file; `GetIdentity` gives it from now on
  void SetIdentity(FileIdentity identity);
  InfoBlock GetInfo();
  void SetInfo(const InfoBlock& info);
  UniqueIdTable GetUniqueID();
  void SetUniqueID(const UniqueIdTable& table);
  FileData GetFileData();
  void SetFileData(const FileData& data, CBackupFile* backup = nullptr);
  TransData GetTransData();
  void SetTransData(const TransData& data);  // of a new file
  void SetDescOK();                          // the file is complete

  // ---- Steps of a save. None flushes: page_file_save.cpp says when what is flushed, and why.
  void LogTitle(CBackupFile& backup);
  void LogTransData(CBackupFile& backup);
  void CopyTransData();      // writes the first copy over the second
  bool IsTransDataCopied();  // both copies are alike
  void WriteFirstTransData(const TransData& data);
  void WriteSecondTransData(const TransData& data);

  // Undoes a save that broke off, with the undo file of its user: writes back the old pages and regions, the
  // transaction data last, and flushes. The user's state in the file must be kUserSaving or kUserUndone, so
  // that whoever comes after a crash in here undoes the save again. The caller then ends that state, flushes,
  // and calls `CopyTransData`. When this throws, the save is still to be undone.
  void RestoreFromBackup(CBackupFile& backup);
  // For a program that stood still in the middle of a save, and then finished one more write. By that time
  // others have undone the save and removed the user. Puts back what that write has overwritten, and nothing
  // else.
  void UndoLateWrite(uint16_t user, CBackupFile& backup);
  // Whether the undo file belongs to the save that broke off, and not to an earlier one. Also true when that
  // can't be told.
  bool IsBackupOfInterruptedSave(CBackupFile& backup);
  // What an undo file tells of its save. Empty when the save had not begun to write.
  struct InterruptedSave {
    enum { kUnknown, kThis, kCopy } file;
    uint32_t oldVersion;  // of the transaction data
  };
  std::optional<InterruptedSave> ReadInterruptedSave(CBackupFile& backup);
  // Whether the file at `path` is a copy of this infobase that holds a broken save, and needs the undo file
  // of that number.
  bool IsInterruptedCopy(const std::string& path, uint8_t undoNumber);
  // Whether the file is whole without its undo file: the save that broke off had written everything, or
  // nothing. Reads all pages.
  bool IsCompleteWithoutUndo();

  // ---- Pages, as their owners see them. `page` has 4096 bytes.
  void ReadPage(uint32_t pageNumber, uint8_t* page);
  // Reads neighbouring pages, as many as `pages` has room for, with one access and without waiting. Returns
  // how many of them, from the first on, are whole. `ReadPage` says what is wrong with the next one.
  uint32_t ReadAhead(uint32_t firstPage, std::span<uint8_t> pages);
  // Page 1, under its lock. False when it fails its check: `page` then has the damaged bytes.
  bool ReadUserTable(uint8_t* page);
  // Writes the page, as it was read from the file, to the undo file.
  void LogPage(uint32_t pageNumber, const uint8_t* page, CBackupFile& backup);
  void WritePage(uint32_t pageNumber, const uint8_t* page);
  // Makes the file longer, with reserved space, or shorter. The caller changes the number of pages in the
  // header.
  void SetSize(uint32_t pageCount);
  uint64_t GetSize() { return file_.GetSize() / kPageSize; }

  // Writes pages in rising order, neighbours together. `Finish` writes what is left; without it that is lost.
  class Writer {
   public:
    explicit Writer(PageFile& file) : file_(file) {}
    void Write(uint32_t pageNumber, const uint8_t* page);
    void Finish();

   private:
    PageFile& file_;
    std::vector<uint32_t> numbers_;
    std::vector<uint8_t> pages_;
  };

  // ---- Security.
  bool IsRightsManaged() { return GetInfo().IsRightsManaged(); }
  bool IsEncrypted() const { return cipher_.IsSetUp(); }
  std::string HashName(const std::string& name) const { return cipher_.HashName(name); }
  void CopyTavSecureTavHdrData(ENCRYPTIONINFO& settings);  // for a shadow of this file
  void ChangeTavPassPhrase(const std::string& oldPhrase, const std::string& newPhrase);

 protected:
  virtual void OnPageChanged(uint32_t) {}
  virtual bool AreUsersRegistered() { return true; }  // the file still names the users of this program
  // Opens the file again after the connection to its folder broke. Throws while the folder can't be reached.
  // False when another program may have changed the file meanwhile. On a stick that was put back it is open
  // only to read then, and without locks.
  bool Reopen();
  SharedFile file_{[this] { return AreUsersRegistered(); }};
  uint32_t knownVersion_ = 0;  // of the transaction data from which callers know their pages
  bool isOnlyEditor_ = false;  // a user of this program has edit control: no other program writes pages
  bool CanOthersWritePages() const { return file_.IsOpenToOthers() && !isOnlyEditor_; }

 private:
  using StoredRegion = std::vector<uint8_t>;  // a region as it stands in the file, with its check value
  enum Copy { kFirst, kSecond };

  void Open(const std::string& path, const PageFileOptions& options);
  void InitNew(const PageFileOptions& options);
  void ReadType();
  bool IsFinished();
  void DeleteUnfinished();
  static void VerifyIsInfobase(SharedFile& file);
  void SetGrantedOpenType(TAV_OPENTYPE requested);

  uint16_t GetChecksumSeed(Region region) const;
  bool HasValidChecksum(Region region, common::Bytes stored) const;
  StoredRegion ReadCopy(Region region, Copy copy);
  StoredRegion ReadValidCopy(
      Region region);  // the first copy; when that is damaged, it is mended from the second
  // The region as the undo file has it, from before the save. Empty when it is not there, or not whole.
  StoredRegion ReadOldRegion(CBackupFile& backup, BackupKind kind, Region region);
  // Calls `use` once for each page in the undo file, with its oldest image: later ones are of the same save.
  void ForEachOldPage(CBackupFile& backup, const std::function<void(const CBackupFile::Record&)>& visit);
  StoredRegion RepairRegion(Region region);
  StoredRegion Decode(Region region, StoredRegion stored) const;  // decrypted, without the check value
  StoredRegion Encode(Region region, StoredRegion plain) const;
  void WriteCopy(Region region, Copy copy, common::Bytes stored);
  void Write(Region region, StoredRegion plain);
  void LogRegion(Region region, BackupKind kind, CBackupFile& backup);
  template <typename T>
  T DecodeAs(Region region, StoredRegion stored);
  template <typename T>
  T Get(Region region) {
    return DecodeAs<T>(region, ReadValidCopy(region));
  }

  uint16_t GetChecksumSeed(uint32_t page) const {
    return static_cast<uint16_t>((identity_.file >> 32) + page);
  }
  bool IsValidPage(uint32_t pageNumber, const uint8_t* page) const;
  void EncodePage(uint32_t pageNumber, uint8_t* page) const;
  void ReadStoredPage(uint32_t pageNumber, uint8_t* page);
  void WriteStoredPages(uint32_t firstPage, common::Bytes pages);
  void RestorePage(uint32_t pageNumber, common::Bytes image, uint32_t oldVersion, const uint32_t* stamp);
  [[noreturn]] void ThrowDamaged(uint32_t pageNumber);

  void SetUpSecurity(InfoBlock& info, const PageFileOptions& options);  // of a new file
  void EvaluateSecurity(const InfoBlock& info, const PageFileOptions& options);
  void RequestRights(const InfoBlock& info, const PageFileOptions& options, TAVUSERSESSIONRIGHTS& rights);
  [[noreturn]] void ThrowCipher(int32_t code, CipherResult result);

  PAGEFILE_TYPE type_ = kInfobaseFile;
  FileIdentity identity_;
  TAV_OPENTYPE openType_ = kOpenForReading;
  bool deleteOnClose_ = false;
  PFCipher cipher_;
  tagTAVSECURE_PASSBLK passBlock_{};
  std::unique_ptr<RightsServer> rightsServer_;
  uintptr_t ticket_ = 0;
};

}  // namespace storage
