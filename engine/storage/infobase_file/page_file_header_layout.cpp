/*
 * Converts the header regions of a page file between structs and bytes, and makes the readable
 * first line and the name hash. Each `Encode` writes its fields in file order and lets `Finish`
 * pad them with zeros up to the place of the checksum, which is not added here. Each `Decode`
 * reads the same fields in the same order, so a change to one needs the same change in the other.
 */
#include "engine/storage/infobase_file/page_file_header_layout.h"

#include <algorithm>
#include <cassert>

#include "common/ascii_case.h"
#include "common/exception.h"

namespace storage {
namespace {

using common::ByteReader;
using common::ByteWriter;

constexpr uint32_t kFormatMajor = 4, kFormatMinor = 36;
constexpr size_t kChecksumSize = 2;

// How each `FileState` is stored in the file, in the order of the enumeration.
constexpr std::array<uint8_t, 8> kStateCodes[] = {
    {252, 174, 86, 137, 98, 116, 191, 174},
    {98, 116, 191, 174, 252, 174, 86, 137},
    {98, 116, 190, 174, 252, 174, 86, 137},
};

// N counts both elements and bytes, so T must be a type of one byte.
template <typename T, size_t N>
void Read(ByteReader& reader, std::array<T, N>& field) {
  common::Bytes bytes = reader.ReadBytes(N);
  std::copy(bytes.begin(), bytes.end(), field.begin());
}
template <typename T, size_t N>
void Write(ByteWriter& writer, const std::array<T, N>& field) {
  for (T byte : field) writer.WriteU8(static_cast<uint8_t>(byte));
}

// Pads the fields to the length of the region without its checksum. A file type has 4 + 4 + 8 = 16
// bytes and gets 14 zeros, 30 bytes in all. The subtraction is unsigned, so the fields must never
// be longer than that.
std::vector<uint8_t> Finish(ByteWriter& writer, Region region) {
  assert(writer.Size() <= region.length - kChecksumSize);
  writer.AppendZeros(region.length - kChecksumSize - writer.Size());
  return writer.TakeBytes();
}

}  // namespace

// The fixed text has 48 characters, and a space and 16 hexadecimal digits follow `kind`. A `kind`
// of up to 13 characters therefore fits into the 78; a longer one would cut off the last digits of
// the ID.
std::string MakeFileDescription(std::string_view kind, uint64_t fileId) {
  // Files in older and newer formats are recognized by a digit at index 30, so this line must have a
  // different character there.
  std::string line = "An infobase page file; open it with the reader. ";
  line.append(kind).append(" ");
  for (int shift = 60; shift >= 0; shift -= 4) line += "0123456789abcdef"[fileId >> shift & 15];
  line.resize(78, ' ');
  return line;
}

uint16_t HashFileName(std::string_view name) {
  uint32_t hash = 2166136261;
  for (char c : common::ToAsciiLower(name)) hash = (hash ^ static_cast<uint8_t>(c)) * 16777619;
  // Folds the upper half of the 32-bit hash into the lower half, so that all its bits count. The
  // result 0 is replaced by 1.
  const auto mark = static_cast<uint16_t>(hash >> 16 ^ hash);
  return mark == 0 ? 1 : mark;
}

std::vector<uint8_t> FileType::Encode() const {
  ByteWriter writer;
  // The major version is in the lower half and the minor version in the upper half: 0x00240004.
  writer.WriteU32(kFormatMajor | kFormatMinor << 16);
  writer.WriteU32(type);
  Write(writer, kStateCodes[static_cast<size_t>(state)]);
  return Finish(writer, kFileTypeRegion);
}

FileType FileType::Decode(common::Bytes bytes) {
  ByteReader reader(bytes);
  FileType type;
  type.isThisFormat = reader.ReadU32() == (kFormatMajor | kFormatMinor << 16);
  type.type = reader.ReadU32();
  std::array<uint8_t, 8> code;
  Read(reader, code);
  const auto found = std::find(std::begin(kStateCodes), std::end(kStateCodes), code);
  // If no code matches, the index is 3, which is `kUnknown`. That value must therefore come
  // directly after the states that have a code.
  type.state = static_cast<FileState>(found - std::begin(kStateCodes));
  return type;
}

std::vector<uint8_t> FileIdentity::Encode() const {
  ByteWriter writer;
  writer.WriteU64(file);
  writer.WriteU64(replica);
  return Finish(writer, kIdRegion);
}

FileIdentity FileIdentity::Decode(common::Bytes bytes) {
  ByteReader reader(bytes);
  const uint64_t file = reader.ReadU64();
  return {file, reader.ReadU64()};
}

std::vector<uint8_t> InfoBlock::Encode() const {
  ByteWriter writer;
  Write(writer, rightsData);
  Write(writer, cipherHeader);
  Write(writer, reserved);
  writer.WriteU16(0);
  Write(writer, rightsManager);
  Write(writer, rightsTail);
  return Finish(writer, kInfoRegion);
}

InfoBlock InfoBlock::Decode(common::Bytes bytes) {
  ByteReader reader(bytes);
  InfoBlock info;
  Read(reader, info.rightsData);
  Read(reader, info.cipherHeader);
  Read(reader, info.reserved);
  // `Encode` writes zeros here, so other values in these two bytes are not preserved.
  reader.Skip(2);
  Read(reader, info.rightsManager);
  Read(reader, info.rightsTail);
  return info;
}

// A mask of 19 characters ends with its zero at index 19, just before the number. A longer mask
// overlaps these bytes, so they are then neither read nor written as a number.
constexpr size_t kLockNumberOffset = 20;  // within the 24 bytes of `lockMask`

uint32_t FileData::GetLockFileId() const {
  if (GetText(lockMask).size() >= kLockNumberOffset) return 0;
  return common::LoadLittleEndian<uint32_t>(reinterpret_cast<const uint8_t*>(&lockMask[kLockNumberOffset]));
}
void FileData::SetLockFileId(uint32_t number) {
  if (GetText(lockMask).size() >= kLockNumberOffset) return;
  common::StoreLittleEndian(reinterpret_cast<uint8_t*>(&lockMask[kLockNumberOffset]), number);
}
void FileData::SetLockMask(std::string_view mask) {
  // `StoreText` clears the whole array, including the number, so read it first and write it back
  // afterwards. If the new mask is too long, the number is lost.
  const uint32_t number = GetLockFileId();
  StoreText(lockMask, mask);
  SetLockFileId(number);
}

std::vector<uint8_t> FileData::Encode() const {
  ByteWriter writer;
  writer.WriteU32(pageCount);
  writer.WriteU32(firstFreePage);
  Write(writer, lockMask);
  Write(writer, undoMask);
  return Finish(writer, kFileDataRegion);
}

FileData FileData::Decode(common::Bytes bytes) {
  ByteReader reader(bytes);
  FileData data;
  data.pageCount = std::max<uint32_t>(reader.ReadU32(), 2);
  data.firstFreePage = reader.ReadU32();
  Read(reader, data.lockMask);
  Read(reader, data.undoMask);
  return data;
}

std::vector<uint8_t> TransData::Encode() const {
  // Check this first: with too many entries, the unsigned subtractions below would wrap around.
  if (!HasRoomForRoots()) throw common::DamagedBytes();
  ByteWriter writer;
  for (const auto& [name, page] : roots.addresses) {
    writer.WriteU32(name);
    writer.WriteU32(page);
  }
  writer.AppendZeros(8 * (kMaxAddresses - roots.addresses.size()));
  for (const auto& [name, handle] : roots.streams) {
    writer.WriteU32(handle.page);
    writer.WriteU32(handle.slot);
    writer.WriteU16(name);
    writer.WriteU16(0);
  }
  writer.AppendZeros(12 * (kMaxStreams - roots.streams.size()));
  for (uint16_t stamp : stamps) writer.WriteU16(stamp);
  writer.WriteU32(version);
  return Finish(writer, kTransDataRegion);
}

TransData TransData::Decode(common::Bytes bytes) {
  ByteReader reader(bytes);
  TransData data;
  for (size_t i = 0; i < kMaxAddresses; ++i) {
    const uint32_t name = reader.ReadU32(), page = reader.ReadU32();
    if (name > 0xFFFF) throw common::DamagedBytes();
    // The name 0 marks an unused entry. The loop goes on after it, because each entry has a fixed
    // size and the next table starts at a fixed offset.
    if (name != 0) data.roots.addresses.emplace(static_cast<YELLOW_NAME>(name), page);
  }
  for (size_t i = 0; i < kMaxStreams; ++i) {
    const uint32_t page = reader.ReadU32(), slot = reader.ReadU32();
    const YELLOW_STREAM name = reader.ReadU16();
    reader.Skip(2);
    if (name == 0) continue;
    // The file has 32 bits for the slot, but `VHANDLE` gets only 16. Unused entries were skipped
    // above, so their content can't cause an error.
    if (slot > 0xFFFF) throw common::DamagedBytes();
    data.roots.streams.emplace(name, VHANDLE{page, static_cast<uint16_t>(slot)});
  }
  for (uint16_t& stamp : data.stamps) stamp = reader.ReadU16();
  data.version = reader.ReadU32();
  return data;
}

}  // namespace storage
