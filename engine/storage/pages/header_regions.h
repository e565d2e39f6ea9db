// The first page of every page file: what stands where, and the regions as the engine works with them.
//
//       0   80  description: a line of text, "... Infobase 0123456789abcdef", CR LF
//      80  144  title: 128 bytes, 0x1A
//     224   32  u16 4, u16 36, u32 kind of file, 8 bytes state
//     256   32  u64 file ID, u64 replica ID
//     288  144  info: 48 rights manager's data, 48 cipher header, 10 reserved, 2 zero,
//               16 rights manager's name, 2 that belong to it
//     432  272  unique IDs (encrypted)
//     704   64  file data (encrypted): u32 pages in use, u32 first free page, 24 lock file mask (the last
//               four bytes, where it leaves them free, are the number of the lock file), 30 undo file mask
//     768 1024  transaction data (encrypted): 42 x {u32 name, u32 page},
//               12 x {u32 page, u32 slot, u16 name, u16 0}, 256 x u16 change stamp, u32 version
//    1792       the same regions once more
//
// Every region but the description ends in a check value of two bytes.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "common/bytes.h"
#include "engine/storage/pages/named_roots.h"

namespace storage {

constexpr uint64_t kRegionCopyOffset = 1792;  // from a region to its copy

struct Region {
  uint16_t offset;
  uint16_t length;
  bool isEncrypted = false;  // when the file is
};
constexpr Region kDescriptionRegion{0, 80};
constexpr Region kTitleRegion{80, 144};
constexpr Region kFileTypeRegion{224, 32};
constexpr Region kIdRegion{256, 32};
constexpr Region kInfoRegion{288, 144};
constexpr Region kUniqueIdRegion{432, 272, true};
constexpr Region kFileDataRegion{704, 64, true};
constexpr Region kTransDataRegion{768, 1024, true};

// The readable line at the start of every file of the engine, 78 bytes.
std::string MakeFileDescription(std::string_view kind, uint64_t fileId);

// A hash of a name or path, the same in capitals and small letters, and never 0. Copies of an infobase have
// the same IDs: undo files and lock files also hold this mark, so that none is taken for that of a copy.
uint16_t ComputeNameMark(std::string_view name);

enum class FileState { kComplete, kIncomplete, kDangerous, kUnknown };

// Text in a field of fixed size: always ended, cut to fit, never trusted to be ended.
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

// The regions as the engine sees them, with `Encode` and `Decode` to and from their bytes without the check
// value. What can't have been written is thrown as DamagedBytes.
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
  uint32_t pageCount = 0;           // in use; never less than 2 when read
  uint32_t firstFreePage = 0;       // of the chain of free pages
  std::array<char, 24> lockMask{};  // in a lock file: whose locks these are
  std::array<char, 30> undoMask{};

  // The number of the lock file in use, which stands in that file too: one that dead users have left has
  // another. 0 when there is no lock file, or the mask leaves no room for the number.
  uint32_t GetLockNumber() const;
  void SetLockNumber(uint32_t number);
  void SetLockMask(std::string_view mask);  // keeps the number

  std::vector<uint8_t> Encode() const;
  static FileData Decode(common::Bytes bytes);
};

struct TransData {
  static constexpr size_t kMaxAddresses = 42;
  static constexpr size_t kMaxStreams = 12;

  NamedRoots roots;
  std::array<uint16_t, 256> stamps{};  // by page number modulo 256: the last version that wrote such a page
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
