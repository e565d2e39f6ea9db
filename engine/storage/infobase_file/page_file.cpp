#include "engine/storage/infobase_file/page_file.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <cassert>
#include <cstring>
#include <utility>

#include "common/exception.h"
#include "engine/storage/infobase_file/page_checksum.h"
#include "language/enu/strings.h"
#include "platform/error_text.h"
#include "platform/random_bytes.h"

namespace storage {
namespace {

using common::CException;

constexpr size_t kMinFileSize = 1792;
constexpr size_t kEncryptedStart = 4, kEncryptedSize = 4088;  // the encrypted part of a page
constexpr int kMaxReadAttempts = 11;                          // for pages with a wrong checksum
// maximum number of pages per write; larger buffers are slower, because the system must provide new memory
// for them in each save
constexpr size_t kMaxPagesPerWrite = 16;

constexpr const char* kTypeNames[] = {"Infobase", "Shadow", "Lock", "Lookup", "Users", "Rights"};

uint32_t OpenFlagsFor(TAV_OPENTYPE openType, PAGEFILE_TYPE type, bool isUploadedLater) {
  using namespace platform;
  // The name of a lock file comes from the infobase, so creating a lock file must not replace another file.
  // kOpenNoLink is necessary because other users who may write to the folder could replace a new file or a
  // lock file with a symbolic link.
  if (openType == kOpenForCreating)
    return (type == kLockFile ? kOpenCreateNew | kOpenPrivate : kOpenReplace) | kOpenWrite | kOpenNoLink;
  if (type == kLockFile) return kOpenWrite | kOpenNoLink;
  if (openType == kOpenAsSoleWriter || openType == kOpenWithoutItemLocks) {
    return kOpenWrite | kOpenFallBackToShared | kOpenFallBackToRead;
  }
  // Programs that only read an infobase also open it for writing, because they may have to undo saves of
  // crashed users. However, some folders upload every file that was open for writing. There, readers must
  // open the file for reading only. Otherwise, an old copy would be uploaded, and would overwrite what others
  // have saved.
  if (openType == kOpenForEditing || (IsInfobase(type) && !isUploadedLater))
    return kOpenShared | kOpenWrite | kOpenFallBackToRead;
  return kOpenShared;
}

uint64_t GetOffset(uint32_t page) {
  return uint64_t{page} * kPageSize;
}

}  // namespace

PageFile::~PageFile() {
  if (rightsServer_ && ticket_) rightsServer_->ReleaseTicket(ticket_);
  if (deleteOnClose_) file_.Delete();
}

void PageFile::Construct(const std::string& path, const PageFileOptions& options) {
  if (IsInfobase(options.fileType)) file_.WatchOtherMachines(path);
  if (options.openType == kOpenForCreating) file_.BeginCreating();
  Open(path, options);
  SetGrantedOpenType(options.openType);
  if (options.openType == kOpenForCreating) {
    deleteOnClose_ = true;
    InitNew(options);
    deleteOnClose_ = false;
  }
  ReadType();
  if (IsInfobase(options.fileType) && !IsInfobase(type_))
    CException::Throw(TAV_FAILED, msg::kNotAnInfobase, {path});
  if (options.openType == kOpenForCreating) return;

  if (!IsCreationFinished()) {
    DeleteUnfinishedFile();
    Open(path, options);
    SetGrantedOpenType(options.openType);
    ReadType();
    if (Get<FileType>(kFileTypeRegion).state == FileState::kIncomplete) {
      if (file_.IsUploadedByFolder()) CException::Throw(TAV_FAILED, msg::kMayBeUnfinished, {path});
      CException::ThrowSystem(TAV_FAILED, platform::kSharingViolation, msg::kCannotOpen, {path});
    }
  }
  UnlockEncryption(GetInfo(), options);
  // Read the transaction data now. If the header is damaged, this throws here, and not later in the middle of
  // the user's work.
  knownVersion_ = GetTransData().version;
}

void PageFile::Open(const std::string& path, const PageFileOptions& options) {
  const uint32_t flags = OpenFlagsFor(options.openType, options.fileType, file_.IsUploadedByFolder());
  // Some folders keep a local copy only of files that were opened for writing, and read all other files from
  // the server piece by piece. Therefore, files that will only be read are also briefly opened for writing.
  CEZFile writer;
  uint8_t byte;
  if (flags == platform::kOpenShared && platform::CachesOnlyWrittenFiles(path) &&
      writer.TryOpen(flags | platform::kOpenWrite, path) == 0)
    writer.ReadAvailable(0, &byte, 1);
  int error = file_.TryOpen(flags, path);
  if (error == platform::kFileExists && options.canOverwrite) {
    file_.TryOpen(platform::kOpenWrite | platform::kOpenNoLink, path);
    if (options.canOverwrite(file_)) error = 0;
  }
  if (error != 0) CException::ThrowSystem(TAV_FAILED, error, msg::kCannotOpen, {path});
  if (options.fileType == kLockFile) file_.DisableLocks();
}

void PageFile::SetGrantedOpenType(TAV_OPENTYPE requested) {
  openType_ = requested == kOpenAsSoleWriter ? kOpenWithoutItemLocks : requested;
  if (!file_.IsWritable()) {
    openType_ = kOpenForReading;
    file_.ChangeSharing(true);  // if this program can't write, it must not prevent others from writing
  } else if (file_.IsOpenToOthers() && openType_ > kOpenForEditing) {
    openType_ = kOpenForEditing;
  }
}

void PageFile::ReadType() {
  VerifyIsInfobase(file_);
  identity_ = {};
  type_ = static_cast<PAGEFILE_TYPE>(Get<FileType>(kFileTypeRegion).type);
  ReadIdentity();
}

bool PageFile::IsCreationFinished() {
  return Get<FileType>(kFileTypeRegion).state == FileState::kComplete;
}

// Deletes a file whose creation was interrupted. If another program has the file open, the file is kept,
// because that program may still complete it, even during this check. The file is also kept in folders that
// transfer changed files later: on the server, it may be complete already.
void PageFile::DeleteUnfinishedFile() {
  const std::string path = GetPath();
  if (file_.IsUploadedByFolder() || file_.IsWrittenByOtherMachine(true)) return file_.Close();
  if (file_.Delete([this] { return !IsCreationFinished(); }) == 0)
    CException::Throw(TAV_FAILED, msg::kCreationNotFinished, {path});
}

void PageFile::VerifyIsInfobase(const std::string& path) {
  NetworkSharedFile file;
  if (int error = file.TryOpen(platform::kOpenShared, path)) {
    CException::ThrowSystem(TAV_FAILED, error, msg::kCannotOpen, {path});
  }
  VerifyIsInfobase(file);
}

void PageFile::VerifyIsInfobase(NetworkSharedFile& file) {
  std::array<uint8_t, kFileTypeRegion.offset + kFileTypeRegion.length> start{};
  auto require = [&](bool isMet, uint32_t message) {
    if (!isMet) CException::Throw(TAV_FAILED, message, {file.GetPath()});
  };
  require(file.GetSize() >= kMinFileSize, msg::kNotAnInfobase);
  file.Read(0, start);
  require(start[30] != '3' && start[30] != '4', msg::kUnknownVersion);
  const FileType type = FileType::Decode({&start[kFileTypeRegion.offset], kFileTypeRegion.length});
  require(type.state != FileState::kUnknown, msg::kNotAnInfobase);
  require(type.isThisFormat, msg::kUnknownVersion);
  require(start[78] == '\r' && start[79] == '\n', msg::kNotAnInfobase);
}

void PageFile::InitNew(const PageFileOptions& options) {
  type_ = options.fileType;
  if (options.fileId) {
    identity_.file = *options.fileId;
  } else if (!platform::FillRandomBytes(&identity_.file, sizeof identity_.file)) {
    CException::Throw(TAV_FAILED, msg::kCannotOpen, {GetPath()});
  }
  file_.SetSize(GetOffset(kFirstDataPage));
  file_.Write(0, std::vector<uint8_t>(kPageSize));

  const std::string description = MakeFileDescription(kTypeNames[type_], identity_.file) + "\r\n";
  const common::Bytes line(reinterpret_cast<const uint8_t*>(description.data()), description.size());
  WriteRegionCopy(kDescriptionRegion, kFirst, line);
  WriteRegionCopy(kDescriptionRegion, kSecond, line);
  SetTitle(options.title);
  const FileState state = IsInfobase(type_) ? FileState::kIncomplete : FileState::kComplete;
  Write(kFileTypeRegion, FileType{type_, state}.Encode());
  SetIdentity(identity_);
  InfoBlock info;
  SetUpSecurity(info, options);
  SetInfo(info);
  SetUniqueID({});
  SetFileData({});
  TransData transData;
  transData.version = 1;
  SetTransData(transData);

  std::array<uint8_t, kPageSize> users{};
  users[0] = 4;
  users[40] = users[41] = 1;  // the queue of users who want to save is empty
  WritePage(kUserTablePage, users.data());
}

bool PageFile::ChangeOpenType(TAV_OPENTYPE type) {
  if (type == kOpenAsSoleWriter) type = kOpenWithoutItemLocks;
  if (type == openType_) return true;
  const bool isSoleWriter = type > kOpenForEditing;
  if (type > kOpenForReading && !file_.IsWritable() && !TryReopenForWriting()) return false;
  if (file_.IsOpenToOthers() == isSoleWriter && file_.ChangeSharing(!isSoleWriter) != 0) return false;
  openType_ = type;
  return true;
}

// Opens a read-only file again for writing. In folders that upload changed files later, the file is closed
// first, because the folder checks for a newer copy on the server only when nobody has the file open. If the
// file no longer exists on the server, closing it would also delete the local copy, so this function first
// checks whether the file still exists.
bool PageFile::TryReopenForWriting() {
  using namespace platform;
  constexpr uint32_t kFlags = kOpenWrite | kOpenShared | kOpenRandom;
  if (!file_.IsUploadedByFolder()) return file_.ChangeOpenType(kFlags) == 0;
  const std::string path = GetPath();
  if (CEZFile().TryOpen(kOpenShared, path) == kFileNotFound)
    CException::Throw(TAV_FAILED, msg::kRemovedOrReplaced, {path});
  file_.Close();
  const bool isOpen = file_.TryOpen(kFlags | kOpenFallBackToRead, path) == 0;
  const auto containsInfobase = [this] {
    try {
      VerifyIsInfobase(file_);
      return true;
    } catch (const CException&) {
      return false;
    }
  };
  if (!containsInfobase()) {
    // There are two possible reasons why the file no longer seems to contain an infobase. KDE can open a file
    // that no longer exists on the server, and its content is then an error page. By default, "rclone mount"
    // can open existing files for writing, but then neither read nor change them. Opening the file for
    // reading shows which reason applies.
    file_.TryOpen(kOpenShared, path);
    CException::Throw(TAV_FAILED, containsInfobase() ? msg::kCannotOpenToWrite : msg::kRemovedOrReplaced,
                      {path});
  }
  return isOpen && CanWrite() && !HasContentBeenReplaced();
}

bool PageFile::CanReopenForWriting() {
  return CanWrite() ||
         (file_.IsUploadedByFolder() ? access(GetPath().c_str(), W_OK) == 0 : TryReopenForWriting());
}

void PageFile::AllowOtherWriters() noexcept {
  file_.ChangeSharing(true);
}

// ---- Other machines

bool PageFile::Reopen() {
  CEZFile fileAtPath;
  StoredRegion id(kIdRegion.length);
  if (const int error = fileAtPath.TryOpen(platform::kOpenShared, GetPath()))
    CException::ThrowSystem(TAV_FAILED, error, msg::kUnreachable, {GetPath()});
  fileAtPath.ReadAt(kIdRegion.offset, id.data(), id.size());
  if (!HasValidChecksum(kIdRegion, id) || DecodeRegionAs<FileIdentity>(kIdRegion, id) != identity_)
    CException::Throw(TAV_FAILED, msg::kRemovedOrReplaced, {GetPath()});
  if (!file_.AreLocksHidden()) {
    file_.TakeHandleFrom(fileAtPath);
    return false;
  }
  fileAtPath.Close();
  return file_.ReopenFile() && GetTransData().version >= knownVersion_ && CanWriteNow();
}

bool PageFile::IsReplacedByCopy() {
  CEZFile fileAtPath;
  if (!file_.Get().IsReplaced() || fileAtPath.TryOpen(platform::kOpenShared, GetPath()) != 0) return false;
  std::array<uint8_t, kIdRegion.length> ours{}, theirs{};
  file_.ReadAvailable(kIdRegion.offset, ours);
  fileAtPath.ReadAvailable(kIdRegion.offset, theirs.data(), theirs.size());
  return ours == theirs;
}

std::optional<FileIdentity> PageFile::ReadFileIdentity(const std::string& path) {
  CEZFile file;
  StoredRegion id(kIdRegion.length);
  if (file.TryOpen(platform::kOpenShared, path) != 0) return {};
  file.ReadAvailable(kIdRegion.offset, id.data(), id.size());
  if (!HasValidChecksum(kIdRegion, id)) return {};
  return DecodeRegionAs<FileIdentity>(kIdRegion, std::move(id));
}

bool PageFile::HasContentBeenReplaced() {
  StoredRegion id(kIdRegion.length), info(kInfoRegion.length);
  file_.ReadAvailable(kIdRegion.offset, id);
  if (identity_.file == 0 || !HasValidChecksum(kIdRegion, id)) return false;
  if (DecodeRegionAs<FileIdentity>(kIdRegion, std::move(id)).file != identity_.file) return true;
  file_.ReadAvailable(kInfoRegion.offset, info);
  const bool isOpen = knownVersion_ != 0;  // while the file is being opened, there is no cipher yet
  return isOpen && HasValidChecksum(kInfoRegion, info) &&
         !cipher_.MatchesHeader(DecodeRegionAs<InfoBlock>(kInfoRegion, std::move(info)).cipherHeader);
}

void PageFile::CheckContentNotReplaced() {
  const bool isEditor = openType_ != kOpenForReading;
  if (HasContentBeenReplaced())
    CException::Throw(TAV_FAILED, isEditor ? msg::kRemovedOrReplaced : msg::kReplacedByAnother, {GetPath()});
}

// ---- Pages

void PageFile::ThrowDamagedPage(uint32_t pageNumber) {
  CheckContentNotReplaced();
  CException::Throw(TAV_FAILED, msg::kDamagedInfobase, {GetPath(), pageNumber});
}

bool PageFile::IsValidPage(uint32_t pageNumber, const uint8_t* page) const {
  return common::LoadLittleEndian<uint16_t>(page + 2) ==
         ComputePageChecksum({page + 4, kPageSize - 4}, GetChecksumSeed(pageNumber));
}

void PageFile::EncodePage(uint32_t pageNumber, uint8_t* page) const {
  page[1] &= 0x3F;
  cipher_.Encrypt(page + kEncryptedStart, kEncryptedSize);
  common::StoreLittleEndian(page + 2,
                            ComputePageChecksum({page + 4, kPageSize - 4}, GetChecksumSeed(pageNumber)));
}

void PageFile::ReadStoredPage(uint32_t pageNumber, uint8_t* page) {
  if (pageNumber == 0) ThrowDamagedPage(pageNumber);
  RetryTimer timer(GetTimeoutMilliseconds(), 100);
  for (int reads = 1;; ++reads) {
    size_t bytesRead;
    {
      const CAFileLock lock = CanOthersWritePages()
                                  ? file_.Lock(GetOffset(pageNumber), kPageSize, CAFileLock::kShared)
                                  : CAFileLock();
      bytesRead = file_.ReadAvailable(GetOffset(pageNumber), {page, kPageSize});
    }
    if (bytesRead == kPageSize && IsValidPage(pageNumber, page)) return;
    // If another program has saved in the meantime, it may have cut this page off the end of the file. Even
    // if a later save has made the file longer again, the page may still be empty.
    if (GetTransData().version != knownVersion_)
      CException::Throw(TAV_CHANGED, msg::kStampOutOfDate, {GetPath()});
    if (pageNumber >= GetFileData().pageCount) ThrowDamagedPage(pageNumber);
    // If the file is too short, another program may be extending it right now. Or another machine has already
    // extended it, but the network folder doesn't show this yet.
    if (bytesRead < kPageSize) {
      const bool mayBeLonger = file_.AreLocksHidden() ? reads < kMaxReadAttempts : !file_.IsOnlyWriter();
      if (mayBeLonger && timer.WaitForRetry()) {
        file_.DropStaleCachedContent();
        continue;
      }
      const int error = file_.Get().SystemError();
      CException::ThrowSystem(
          TAV_FAILED, error ? error : platform::kFileIncomplete, msg::kCannotRead,
          {kPageSize, GetOffset(pageNumber) >> 32, GetOffset(pageNumber) & 0xFFFFFFFF, GetPath()});
    }
    const common::Bytes data(page + 4, kPageSize - 4);
    if (ComputePageChecksum(data, GetChecksumSeed(pageNumber)) !=
        ComputeChecksumBytewise(data, GetChecksumSeed(pageNumber))) {
      CException::Throw(TAV_FAILED, msg::kCheckFailedItself, {GetPath(), pageNumber});
    }
    if (reads >= kMaxReadAttempts) ThrowDamagedPage(pageNumber);
    if (file_.CanRepairFile()) continue;
    // Another machine may be writing the page right now. In this folder, its lock can't be seen.
    timer.WaitForRetry();
    file_.DropStaleCachedContent();
  }
}

void PageFile::ReadPage(uint32_t pageNumber, uint8_t* page) {
  ReadStoredPage(pageNumber, page);
  cipher_.Decrypt(page + kEncryptedStart, kEncryptedSize);
}

uint32_t PageFile::ReadAhead(uint32_t firstPage, std::span<uint8_t> pages) {
  const bool locks = CanOthersWritePages();
  if (locks && !file_.TryLockShared(GetOffset(firstPage), pages.size())) return 0;
  const size_t bytesRead = file_.ReadAvailable(GetOffset(firstPage), pages);
  if (locks) file_.Unlock(GetOffset(firstPage), pages.size());
  uint32_t validPages = 0;
  for (; validPages < bytesRead / kPageSize &&
         IsValidPage(firstPage + validPages, &pages[validPages * kPageSize]);
       ++validPages)
    cipher_.Decrypt(&pages[validPages * kPageSize + kEncryptedStart], kEncryptedSize);
  return validPages;
}

bool PageFile::ReadUserTable(uint8_t* page) {
  const CAFileLock lock = file_.Lock(GetOffset(kUserTablePage), kPageSize, CAFileLock::kShared);
  file_.Read(GetOffset(kUserTablePage), {page, kPageSize});
  const bool isWhole = IsValidPage(kUserTablePage, page);
  cipher_.Decrypt(page + kEncryptedStart, kEncryptedSize);
  return isWhole;
}

// Writes the old image of a page to the undo file. The checksum in `page` is the one with which the page was
// read. It shows whether the bytes are still unchanged, which is important because undoing the save writes
// them back to the infobase.
void PageFile::BackUpPage(uint32_t pageNumber, const uint8_t* page, CBackupFile& backup) {
  std::array<uint8_t, kPageSize> image;
  memcpy(image.data(), page, kPageSize);
  cipher_.Encrypt(&image[kEncryptedStart], kEncryptedSize);
  if (!IsValidPage(pageNumber, image.data())) ThrowDamagedPage(pageNumber);
  backup.Write(kOldPage, pageNumber, image);
}

bool PageFile::HasStoredChecksum(uint32_t pageNumber, const uint8_t* page) {
  constexpr size_t kChecksum = 2;
  std::array<uint8_t, 2> stored;
  file_.Read(GetOffset(pageNumber) + kChecksum, stored);
  return std::equal(stored.begin(), stored.end(), page + kChecksum);
}

void PageFile::WritePage(uint32_t pageNumber, const uint8_t* page) {
  std::array<uint8_t, kPageSize> stored;
  memcpy(stored.data(), page, kPageSize);
  EncodePage(pageNumber, stored.data());
  WriteStoredPages(pageNumber, stored);
}

void PageFile::WriteStoredPages(uint32_t firstPage, common::Bytes pages) {
  const uint32_t count = static_cast<uint32_t>(pages.size() / kPageSize);
  assert(firstPage >= kUserTablePage && pages.size() % kPageSize == 0);
  for (uint32_t i = 0; i < count; ++i) OnPageChanged(firstPage + i);
  const CAFileLock lock = file_.Lock(GetOffset(firstPage), pages.size());
  file_.Write(GetOffset(firstPage), pages);
}

void PageFile::SetSize(uint32_t pageCount) {
  file_.SetSize(GetOffset(pageCount));
}

void PageFile::Writer::Write(uint32_t pageNumber, const uint8_t* page) {
  if (numbers_.size() == kMaxPagesPerWrite) Finish();
  pages_.reserve(kMaxPagesPerWrite * kPageSize);
  numbers_.push_back(pageNumber);
  pages_.insert(pages_.end(), page, page + kPageSize);
  file_.EncodePage(pageNumber, &pages_[pages_.size() - kPageSize]);
}

// Writes the pages that were collected. Locks the entire range from the first to the last of them if no other
// program is reading anything in it. Otherwise, locks each group of adjacent pages separately.
void PageFile::Writer::Finish() {
  if (numbers_.empty()) return;
  const uint64_t start = GetOffset(numbers_.front());
  CAFileLock wholeRange;
  file_.file_.TryLock(wholeRange, start, GetOffset(numbers_.back() + 1) - start);
  for (size_t first = 0, end; first < numbers_.size(); first = end) {
    for (end = first + 1; end < numbers_.size() && numbers_[end] == numbers_[end - 1] + 1;) ++end;
    file_.WriteStoredPages(numbers_[first],
                           common::Bytes(pages_).subspan(first * kPageSize, (end - first) * kPageSize));
  }
  numbers_.clear();
  pages_.clear();
}

}  // namespace storage
