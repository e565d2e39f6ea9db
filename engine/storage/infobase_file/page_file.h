// An open file that consists of pages: an infobase, or another file with the same structure, such as a lock
// file. PageFile reads and writes the header and the pages, changes the size of the file, and undoes
// interrupted saves.
//
// Each page has this structure:
//   offset  size
//        0     2  page type (the lower 14 bits)
//        2     2  checksum
//        4     4  version of the save that wrote the page, encrypted in encrypted files
//        8  4084  content, encrypted in encrypted files
//     4092     4  content, never encrypted
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/storage/infobase_file/backup_file.h"
#include "engine/storage/infobase_file/network_shared_file.h"
#include "engine/storage/infobase_file/open_mode.h"
#include "engine/storage/infobase_file/page_encryption.h"
#include "engine/storage/infobase_file/page_file_header_layout.h"

namespace storage {

constexpr uint32_t kUserTablePage = 1;
constexpr uint32_t kFirstDataPage = 2;

inline uint32_t GetStamp(const uint8_t* page) {
  return common::LoadLittleEndian<uint32_t>(page + 4);
}
inline void SetStamp(uint8_t* page, uint32_t version) {
  common::StoreLittleEndian(page + 4, version);
}

// Decides whether a new lock file may overwrite an existing file with the same name. The parameter is the
// existing file, to which no other program can write during the call. It is not open if this program can't
// open it, or if it has just been deleted.
using CanOverwriteFile = std::function<bool(NetworkSharedFile&)>;

struct PageFileOptions {
  TAV_OPENTYPE openType = kOpenForReading;
  PAGEFILE_TYPE fileType = kInfobaseFile;
  std::string title;  // title of a new file
  // ID of a new file. Shadows and lock files get the ID of the infobase to which they belong. If this is
  // empty, the ID is random.
  std::optional<uint64_t> fileId;
  const ENCRYPTIONINFO* security = nullptr;
  std::optional<std::string> passPhrase;
  TAVUSERSESSIONRIGHTS* rights = nullptr;  // receives the user's rights
  CanOverwriteFile canOverwrite;           // only used when creating a lock file
};

// Errors are thrown as common::CException. If a header region or a page is damaged, the message is
// msg::kDamagedInfobase or msg::kCannotMendHeader, and the code is TAV_FAILED. The code TAV_CHANGED means
// that another program has saved in the meantime, and that its save has replaced the requested page or made
// the file shorter.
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
  TAV_OPENTYPE GetOpenType() const { return openType_; }  // may allow less than was requested
  // Changes the open type. Returns false and keeps the old type if the file can't be opened for writing, or
  // if `type` allows no other writers, but another program has the file open for writing. The file's locks
  // are kept, unless it was open for reading only and must be reopened for writing.
  bool ChangeOpenType(TAV_OPENTYPE type);
  bool CanWrite() const { return file_.IsWritable(); }
  // Tries to open a read-only file for writing. This can succeed if another program was the only writer when
  // the file was opened, and has closed the file since then.
  bool TryReopenForWriting();
  // Reports whether the file can be opened for writing. To find out, this function opens it for writing. In
  // folders that upload every file that was open for writing, it only checks the file's permissions.
  bool CanReopenForWriting();
  // These functions are described in `NetworkSharedFile`. The functions of this class that write to the file
  // call `CheckMayWrite` automatically.
  bool CanWriteNow() { return file_.CanWriteNow(); }
  void CheckMayWrite() { file_.CheckMayWrite(); }
  void DropStaleCachedContent() { file_.DropStaleCachedContent(); }
  void AllowOtherWriters() noexcept;  // allows other programs to write, regardless of the open type
  void DeleteOnClose() { deleteOnClose_ = true; }
  // Reports whether this file has been renamed or deleted, and a copy of the infobase now has its name. In
  // this case, the lock file and the undo files in the folder belong to the copy.
  bool IsReplacedByCopy();
  // Reads the IDs of any infobase, even if its pass phrase is unknown. Returns std::nullopt if the file is
  // not an infobase.
  std::optional<FileIdentity> ReadFileIdentity(const std::string& path);
  // Reports whether somebody has copied a different infobase, or an edition with a different encryption key,
  // over the content of this file. In this case, what was read from the file before is useless, but the file
  // is not damaged.
  bool HasContentBeenReplaced();
  void CheckContentNotReplaced();  // throws if `HasContentBeenReplaced` returns true
  // Use this to check whether the file was moved, deleted or replaced.
  const platform::CFile& GetFile() const { return file_.Get(); }
  NetworkSharedFile& GetMainFile() { return file_; }
  void Flush() { file_.Flush(); }

  // ---- Header regions. To change a part of a region, lock it with `LockRegion` before you read it, and keep
  // the lock until you have written it. Otherwise, changes that another program makes in between are lost.
  // Setters with the parameter `backup` first write the old region to this undo file and flush the undo file.
  CAFileLock LockRegion(Region region) { return file_.Lock(region.offset, region.length); }
  std::string GetTitle();
  void SetTitle(std::string_view title, CBackupFile* backup = nullptr);
  FileIdentity ReadIdentity();  // reads the IDs from the file; afterwards, `GetIdentity` returns them
  void SetIdentity(FileIdentity identity);
  InfoBlock GetInfo();
  void SetInfo(const InfoBlock& info);
  UniqueIdTable GetUniqueID();
  void SetUniqueID(const UniqueIdTable& table);
  FileData GetFileData();
  void SetFileData(const FileData& data, CBackupFile* backup = nullptr);
  TransData GetTransData();
  void SetTransData(const TransData& data);  // only for new files
  void SetDescOK();                          // marks a new file as complete

  // ---- Steps of a save. These functions don't flush the file. page_file_saving.cpp explains when it must be
  // flushed, and why.
  void BackUpTitle(CBackupFile& backup);
  void BackUpTransData(CBackupFile& backup);
  void CopyTransData();      // overwrites the second copy with the first one
  bool IsTransDataCopied();  // whether the two copies are identical
  void WriteFirstTransData(const TransData& data);
  void WriteSecondTransData(const TransData& data);

  // Undoes an interrupted save. Writes the old pages and header regions from the user's undo file back to
  // this file, and then flushes this file. The transaction data is written last.
  //
  // Before the call, the user's state in the user table must be kUserSaving or kUserUndone. If this program
  // crashes during the call, the next program then undoes the save again. After the call, the caller must
  // reset the state, flush the file, and call `CopyTransData`. If this function throws, the save must still
  // be undone.
  void RestoreFromBackup(CBackupFile& undoFile);
  // Repairs the file after this program was suspended in the middle of a save. Other programs may then have
  // undone the save and removed the user. When this program continues, it still completes its last write,
  // which may damage the file. This function restores only the bytes that this late write has changed.
  void UndoLateWrite(uint16_t user, CBackupFile& backup);
  // Reports whether the undo file belongs to the interrupted save, and not to an earlier save. If this can't
  // be determined, returns true.
  bool IsBackupOfInterruptedSave(CBackupFile& backup);
  // If `IsBackupOfInterruptedSave` returns true for several undo files, the one with the highest rank belongs
  // to the interrupted save. `RankBackup` reads all pages in the undo file.
  struct BackupRank {
    enum { kNoMatch, kMatchesSecond, kMatchesFirst } transData = kNoMatch;
    size_t changes = 0;  // number of changes that the undo file can undo
    friend auto operator<=>(const BackupRank&, const BackupRank&) = default;
  };
  BackupRank RankBackup(CBackupFile& backup);
  // Information about the save to which an undo file belongs. `file` shows whether the save changed this file
  // or a copy of it.
  struct InterruptedSave {
    enum { kUnknown, kThis, kCopy } file;
    uint32_t oldVersion;  // version of the file before the save
  };
  // Returns std::nullopt if the save was interrupted before it had started to change the infobase.
  std::optional<InterruptedSave> ReadInterruptedSave(CBackupFile& backup);
  // Reports whether the file at `path` is a copy of this infobase that contains an interrupted save and needs
  // the undo file with this number.
  bool IsInterruptedCopy(const std::string& path, uint8_t undoNumber);
  // Reports whether the file is consistent without its undo file, because the interrupted save had written
  // either everything or nothing. Reads all pages.
  bool IsCompleteWithoutUndo();

  // ---- Pages in decrypted form. `page` is a buffer of 4096 bytes.
  void ReadPage(uint32_t pageNumber, uint8_t* page);
  // Reads as many adjacent pages as fit into `pages` with one call, without waiting for other programs.
  // Returns the number of valid pages before the first invalid one. To find out what is wrong with the
  // invalid page, call `ReadPage`.
  uint32_t ReadAhead(uint32_t firstPage, std::span<uint8_t> pages);
  // Reads page 1, which contains the user table, while holding a lock on it. Returns false if the checksum is
  // wrong; `page` then contains the damaged data.
  bool ReadUserTable(uint8_t* page);
  // Writes the old content of a page to the undo file. `page` must contain the page as it was read from this
  // file.
  void BackUpPage(uint32_t pageNumber, const uint8_t* page, CBackupFile& backup);
  // Reports whether the page in the file has the same checksum as the one that was read into `page`.
  bool HasStoredChecksum(uint32_t pageNumber, const uint8_t* page);
  void WritePage(uint32_t pageNumber, const uint8_t* page);
  // Makes the file longer or shorter. Disk space for new pages is reserved immediately. The caller must
  // update the number of pages in the header.
  void SetSize(uint32_t pageCount);
  uint64_t GetSize() { return file_.GetSize() / kPageSize; }

  // Writes pages, which must be passed in ascending order. Adjacent pages are written together. The last
  // pages are written only when `Finish` is called.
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
  // Copies this file's cipher header and pass-phrase block to the settings for a new file, which can then
  // have the same pass phrase.
  void CopyTavSecureTavHdrData(ENCRYPTIONINFO& settings);
  void ChangeTavPassPhrase(const std::string& oldPhrase, const std::string& newPhrase);

 protected:
  virtual void OnPageChanged(uint32_t) {}
  // Reports whether the user table in the file still contains the users of this program.
  virtual bool AreUsersRegistered() { return true; }
  // Opens the file again after the connection to its folder was lost. Throws if the folder still can't be
  // reached. Returns false if another program may have changed the file in the meantime. This is always
  // assumed for a file on a USB drive that was removed and plugged in again. Such a file is opened for
  // reading only, and without its locks.
  bool Reopen();
  NetworkSharedFile file_{[this] { return AreUsersRegistered(); }};
  uint32_t knownVersion_ = 0;  // version of the file to which the pages in memory belong
  // Whether a user of this program has the right to save. In this case, no other program writes pages.
  bool isOnlyEditor_ = false;
  bool CanOthersWritePages() const { return file_.IsOpenToOthers() && !isOnlyEditor_; }

 private:
  // A header region as it is stored in the file, including its checksum.
  using StoredRegion = std::vector<uint8_t>;
  enum Copy { kFirst, kSecond };

  void Open(const std::string& path, const PageFileOptions& options);
  void InitNew(const PageFileOptions& options);
  void ReadType();
  bool IsCreationFinished();
  void DeleteUnfinishedFile();
  static void VerifyIsInfobase(NetworkSharedFile& file);
  void SetGrantedOpenType(TAV_OPENTYPE requested);

  uint16_t GetChecksumSeed(Region region) const;
  bool HasValidChecksum(Region region, common::Bytes stored) const;
  StoredRegion ReadRegionCopy(Region region, Copy copy);
  // Returns the first copy of the region. If the first copy is damaged, it is repaired using the second one.
  StoredRegion ReadValidRegionCopy(Region region);
  // Returns the content that a header region had before the save, as stored in the undo file. Returns an
  // empty vector if the undo file doesn't contain the region, or contains only a part of it.
  StoredRegion ReadOldRegion(CBackupFile& backup, BackupKind kind, Region region);
  // Calls `visit` once for each page in the undo file, with the oldest image of this page. Later images
  // already contain changes that were made by the save to be undone.
  void ForEachOldPage(CBackupFile& backup, const std::function<void(const CBackupFile::Record&)>& visit);
  StoredRegion RepairRegion(Region region);
  // Decrypts the region and removes its checksum.
  StoredRegion DecodeRegion(Region region, StoredRegion stored) const;
  StoredRegion EncodeRegion(Region region, StoredRegion plain) const;
  void WriteRegionCopy(Region region, Copy copy, common::Bytes stored);
  void Write(Region region, StoredRegion plain);
  void BackUpRegion(Region region, BackupKind kind, CBackupFile& backup);
  template <typename T>
  T DecodeRegionAs(Region region, StoredRegion stored);
  template <typename T>
  T Get(Region region) {
    return DecodeRegionAs<T>(region, ReadValidRegionCopy(region));
  }

  uint16_t GetChecksumSeed(uint32_t page) const {
    return static_cast<uint16_t>((identity_.file >> 32) + page);
  }
  bool IsValidPage(uint32_t pageNumber, const uint8_t* page) const;
  void EncodePage(uint32_t pageNumber, uint8_t* page) const;
  void ReadStoredPage(uint32_t pageNumber, uint8_t* page);
  void WriteStoredPages(uint32_t firstPage, common::Bytes pages);
  void RestorePage(uint32_t pageNumber, common::Bytes image, uint32_t oldVersion, const uint32_t* stamp);
  [[noreturn]] void ThrowDamagedPage(uint32_t pageNumber);

  void SetUpSecurity(InfoBlock& info, const PageFileOptions& options);  // only for new files
  void UnlockEncryption(const InfoBlock& info, const PageFileOptions& options);
  void RequestRights(const InfoBlock& info, const PageFileOptions& options, TAVUSERSESSIONRIGHTS& rights);
  [[noreturn]] void ThrowCipherError(int32_t code, CipherResult result);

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
