// One open page file: its header regions, its pages, its growth, and putting old images back.
//
// A page: 0 u16 kind (14 bits)   2 u16 check value   4 4088 bytes (encrypted)   4092 4 bytes
// Bytes 4 to 7 hold the version of the commit that wrote the page.
#pragma once

#include <cstdint>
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
  return common::LoadLittle<uint32_t>(page + 4);
}
inline void SetStamp(uint8_t* page, uint32_t version) {
  common::StoreLittle(page + 4, version);
}

struct PageFileOptions {
  TAV_OPENTYPE openType = kOpenForReading;
  PAGEFILE_TYPE fileType = kInfobaseFile;
  std::string title;               // of a new file
  std::optional<uint64_t> fileId;  // of a new file: its master's
  const ENCRYPTIONINFO* security = nullptr;
  std::optional<std::string> passPhrase;
  TAVUSERSESSIONRIGHTS* rights = nullptr;  // filled in
};

// Damaged regions and pages are thrown as msg::kDamagedInfobase and kCannotMendHeader. TAV_CHANGED means that
// a save of another program has cut off or replaced what was asked for.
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
  // Keeps all locks but when a file that was opened read-only is to be changed. False, and nothing has
  // changed, when others don't allow it.
  bool ChangeOpenType(TAV_OPENTYPE type);
  bool CanWrite() const { return file_.IsWritable(); }
  bool TryToWrite();  // again: when the file was opened somebody may have had it to himself
  bool MayWrite() { return file_.MayWrite(); }  // no other machine does
  void CheckPlace() { file_.CheckPlace(); }     // throws when one does
  void ForgetOldContent() { file_.ForgetOldContent(); }
  void GiveUpSoleWriting() noexcept;  // lets others write, whatever the open type says
  void DeleteOnClose() { deleteOnClose_ = true; }
  // A copy of this infobase has its name by now: the control files beside it are the copy's.
  bool IsReplacedByCopy();
  // Another infobase was copied over this one: the file is the same, and nothing in it.
  bool HasOtherContent();
  void CheckContent();                                            // throws msg::kReplacedByAnother
  const platform::CFile& GetFile() const { return file_.Get(); }  // its name, and whether it is still there
  CEZFile& GetMainFile() { return file_.GetForItemLocks(); }      // for nothing else
  void Flush() { file_.Flush(); }

  // ---- Header regions. One that is changed by its old content is locked by the caller around both calls
  // (`LockRegion`). A setter with an undo file logs the old region, and flushes that, before it writes.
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

  // ---- The steps of a save. What they write is flushed by the caller, in the order of the save.
  void LogTitle(CBackupFile& backup);
  void LogTransData(CBackupFile& backup);
  void CopyTransData();         // writes the first copy over the second
  bool IsTransDataCopyWhole();  // the second one
  void WriteFirstTransData(const TransData& data);
  void WriteSecondTransData(const TransData& data);

  // Undoes a save that broke off, whoever began it: the old images come back, the transaction data last, and
  // all is flushed. Its slot must say 3 or more in the file, flushed or not. Throws when anything fails; the
  // save is then still to be undone.
  void PutBack(CBackupFile& backup);
  // The same for the last write alone, if this machine stood still before it reached the file: by then others
  // have put back the old images, and forgotten the user.
  void TakeBackLateWrite(uint16_t user, CBackupFile& backup);
  // Whether the undo file is that of the save that broke off, and not of an earlier one. True, too, when that
  // can't be known.
  bool IsUndoneBy(CBackupFile& backup);
  // What the undo file says of its save. Nothing when that had not begun to write.
  struct SaveBegun {
    enum { kUnknown, kThis, kCopy } file;
    uint32_t oldVersion;  // of the transaction data
  };
  std::optional<SaveBegun> ReadSaveBegun(CBackupFile& backup);
  // A copy of this infobase, and not this one, with a save that may have to be undone by a file of that
  // number.
  bool IsCopyInSave(const std::string& path, uint8_t undoNumber);
  // The save that broke off was complete, or had changed nothing yet. Reads all pages.
  bool NeedsNoUndoing();

  // ---- Pages, as their owners see them. `page` has 4096 bytes.
  void ReadPage(uint32_t number, uint8_t* page);
  // Neighbouring pages that may be wanted soon, as many as `pages` has room for. Returns how many of them,
  // from the first on, could be had whole and without waiting: what is wrong with the next one is for
  // `ReadPage` to say.
  uint32_t ReadAhead(uint32_t first, std::span<uint8_t> pages);
  // Page 1, under its lock. False when it fails its check; `page` has then what stands there.
  bool ReadUserTable(uint8_t* page);
  void LogPage(uint32_t number, const uint8_t* page, CBackupFile& backup);  // as it stands in the file
  void WritePage(uint32_t number, const uint8_t* page);
  // Grows the file, with reserved space, or cuts it. The page count in the header is the caller's.
  void SetSize(uint32_t pages);
  uint64_t GetSize() { return file_.GetSize() / kPageSize; }

  // Writes pages in rising order, neighbours together. `Finish` writes what is left; without it that is lost.
  class Writer {
   public:
    explicit Writer(PageFile& file) : file_(file) {}
    void Write(uint32_t number, const uint8_t* page);
    void Finish();

   private:
    PageFile& file_;
    std::vector<uint32_t> numbers_;
    std::vector<uint8_t> pages_;
  };

  // ---- Security.
  bool IsRightsManaged() { return GetInfo().IsRightsManaged(); }
  bool IsEncrypted() const { return cipher_.IsSetUp(); }
  std::string Conceal(const std::string& text) const { return cipher_.Conceal(text); }
  void CopyTavSecureTavHdrData(ENCRYPTIONINFO& settings);  // for a shadow of this file
  void ChangeTavPassPhrase(const std::string& oldPhrase, const std::string& newPhrase);

 protected:
  virtual void OnPageChanged(uint32_t) {}
  virtual bool AreUsersThere() { return true; }  // those of this program, as the file names them
  // After the connection to the folder broke. Throws as long as the file is not there. False: others may have
  // been at it.
  bool Reopen();
  SharedFile file_{[this] { return AreUsersThere(); }};
  uint32_t knownVersion_ = 0;  // of the transaction data that the pages asked for belong to
  bool isOnlyEditor_ = false;  // a user of this program may save: no other program writes pages

 private:
  using Stored = std::vector<uint8_t>;  // a region as it stands in the file, with its check value
  enum Copy { kFirst, kSecond };

  void Open(const std::string& path, const PageFileOptions& options);
  void InitNew(const PageFileOptions& options);
  void ReadType();
  bool IsFinished();
  void DeleteUnfinished();
  static void VerifyIsInfobase(SharedFile& file);
  void SetOpenTypeAsGranted(TAV_OPENTYPE asked);
  bool OthersMayWritePages() const { return file_.IsOpenToOthers() && !isOnlyEditor_; }

  uint16_t SeedOf(Region region) const;
  bool IsWhole(Region region, common::Bytes stored) const;
  Stored ReadCopy(Region region, Copy copy);
  Stored ReadWhole(Region region);  // mended from its copy when need be
  // As it was before the save. Empty: it was not logged, or that was never flushed.
  Stored ReadOld(CBackupFile& backup, BackupKind kind, Region region);
  // Of a page that was logged more than once the oldest image counts.
  void ForEachOldPage(CBackupFile& backup, const std::function<void(const CBackupFile::Record&)>& use);
  Stored Mend(Region region);
  Stored Decode(Region region, Stored stored) const;  // decrypted, without the check value
  Stored Encode(Region region, Stored plain) const;
  void WriteCopy(Region region, Copy copy, common::Bytes stored);
  void Write(Region region, Stored plain);
  void Log(Region region, BackupKind kind, CBackupFile& backup);
  template <typename T>
  T DecodeAs(Region region, Stored stored) const;
  template <typename T>
  T Get(Region region) {
    return DecodeAs<T>(region, ReadWhole(region));
  }

  uint16_t SeedOf(uint32_t page) const { return static_cast<uint16_t>((identity_.file >> 32) + page); }
  bool IsWholePage(uint32_t number, const uint8_t* page) const;
  void EncodePage(uint32_t number, uint8_t* page) const;
  void ReadStoredPage(uint32_t number, uint8_t* page);
  void WriteStoredPages(uint32_t first, common::Bytes pages);
  void PutBackPage(uint32_t number, common::Bytes image, uint32_t oldVersion, const uint32_t* stamp);
  [[noreturn]] void ThrowDamaged(uint32_t number);

  void SetUpSecurity(InfoBlock& info, const PageFileOptions& options);  // of a new file
  void EvaluateSecurity(const InfoBlock& info, const PageFileOptions& options);
  void AskRightsServer(const InfoBlock& info, const PageFileOptions& options, TAVUSERSESSIONRIGHTS& rights);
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
