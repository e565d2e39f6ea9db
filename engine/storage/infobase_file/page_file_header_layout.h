// The first page of every page file is its header. It consists of several regions. A mask is a pattern for
// the path of a file.
//
//   offset  size
//        0    80  description: a line of text, "... Infobase 0123456789abcdef", CR LF
//       80   144  title: 128 bytes of text, 0x1A
//      224    32  file type: u16 4, u16 36, u32 type (`PAGEFILE_TYPE`), 8 bytes state (`FileState`)
//      256    32  identity: u64 file ID, u64 replica ID
//      288   144  info: 48 bytes for the rights manager, 48 bytes cipher header (page_encryption.h),
//                 10 bytes reserved, 2 zero bytes, 16 bytes name of the rights manager,
//                 2 more bytes for the rights manager
//      432   272  unique IDs (record_and_field_id_assignment.cpp), encrypted
//      704    64  file data, encrypted: u32 number of pages in use, u32 first free page,
//                 24 bytes mask of the lock file, 30 bytes mask of the undo files.
//                 If the first mask has fewer than 20 characters, the last 4 of its 24 bytes
//                 contain the lock number.
//      768  1024  transaction data, encrypted: 42 x {u32 name, u32 page},
//                 12 x {u32 page, u32 slot, u16 name, u16 0}, 256 x u16 change stamp, u32 version
//     1792  1792  a second copy of all these regions
//
// The last two bytes of each region, except for the description, are a checksum.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "common/byte_reader_and_writer.h"
#include "engine/storage/infobase_file/root_page_table.h"

namespace storage {

constexpr uint64_t kRegionCopyOffset = 1792;  // distance between the two copies of a region

struct Region {
  uint16_t offset;
  uint16_t length;
  bool isEncrypted = false;  // whether this region is encrypted in encrypted files
};
constexpr Region kDescriptionRegion{0, 80};
constexpr Region kTitleRegion{80, 144};
constexpr Region kFileTypeRegion{224, 32};
constexpr Region kIdRegion{256, 32};
constexpr Region kInfoRegion{288, 144};
constexpr Region kUniqueIdRegion{432, 272, true};
constexpr Region kFileDataRegion{704, 64, true};
constexpr Region kTransDataRegion{768, 1024, true};

// Returns the first line of a file, 78 characters of readable text. All page files and undo files start with
// such a line.
std::string MakeFileDescription(std::string_view kind, uint64_t fileId);

// Returns a hash of a file name or path. The hash ignores case, and is never 0. Undo files and lock files
// contain the hash of their infobase's name. If the infobase was copied, both infobases have the same IDs,
// and only this hash shows to which of them a file belongs.
uint16_t HashFileName(std::string_view name);

enum class FileState { kComplete, kIncomplete, kDangerous, kUnknown };

// `StoreText` writes a string to an array of fixed size, and `GetText` reads it. `StoreText` truncates the
// string if necessary, so that it always ends with a zero. `GetText` also works without this zero, because
// the file may be damaged.
template <size_t N>
void StoreText(std::array<char, N>& field, std::string_view text) {
  field.fill(0);
  text.copy(field.data(), N - 1);
}
template <size_t N>
std::string GetText(const std::array<char, N>& field) {
  std::string_view text(field.data(), N);
  return std::string(text.substr(0, text.find('\0')));
}

// The content of the header regions. `Encode` and `Decode` convert it to and from the bytes in the file,
// without the checksum. `Decode` throws DamagedBytes if it finds impossible values.
struct FileType {
  uint32_t type = 0;
  FileState state = FileState::kComplete;
  bool isThisFormat = true;

  std::vector<uint8_t> Encode() const;
  static FileType Decode(common::Bytes bytes);
};

struct FileIdentity {
  uint64_t file = 0;
  uint64_t replica = 0;

  std::vector<uint8_t> Encode() const;
  static FileIdentity Decode(common::Bytes bytes);
  friend bool operator==(const FileIdentity&, const FileIdentity&) = default;
};

struct FileData {
  uint32_t pageCount = 0;      // number of pages in use; at least 2 after `Decode`
  uint32_t firstFreePage = 0;  // the first page in the chain of free pages
  // The mask of the lock file. If the file itself is a lock file, these bytes identify the infobase to which
  // it belongs.
  std::array<char, 24> lockMask{};
  std::array<char, 30> undoMask{};

  // The lock number is a random number that both the infobase and its current lock file contain. Lock files
  // left behind by crashed programs have a different number. 0 means that there is no lock file, or that the
  // mask is too long to leave space for the number.
  uint32_t GetLockFileId() const;
  void SetLockFileId(uint32_t number);
  void SetLockMask(std::string_view mask);  // doesn't change the lock number

  std::vector<uint8_t> Encode() const;
  static FileData Decode(common::Bytes bytes);
};

struct TransData {
  static constexpr size_t kMaxAddresses = 42;
  static constexpr size_t kMaxStreams = 12;

  RootPageTable roots;
  // The change stamps show which cached pages are outdated. The stamp at index i contains the lowest 16 bits
  // of the last version that changed any page whose number modulo 256 is i.
  std::array<uint16_t, 256> stamps{};
  uint32_t version = 0;

  bool HasRoomForRoots() const {
    return roots.addresses.size() <= kMaxAddresses && roots.streams.size() <= kMaxStreams;
  }
  std::vector<uint8_t> Encode() const;
  static TransData Decode(common::Bytes bytes);
};

struct InfoBlock {
  std::array<uint8_t, 48> rightsData{};
  std::array<uint8_t, 48> cipherHeader{};
  std::array<uint8_t, 10> reserved{};
  std::array<char, 16> rightsManager{};
  std::array<uint8_t, 2> rightsTail{};

  bool IsRightsManaged() const { return rightsManager[0] != 0; }
  std::vector<uint8_t> Encode() const;
  static InfoBlock Decode(common::Bytes bytes);
};

using UniqueIdTable = std::array<uint8_t, 270>;

}  // namespace storage
