// The members of format records as stored record text holds them.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "common/sif_iterator.h"
#include "common/txr.h"

namespace common {

// Reads the content of one stored record. What the content is too short for reads as zero.
class SifContent {
 public:
  explicit SifContent(Bytes content) : remaining_(content) {}

  size_t Remaining() const { return remaining_.size(); }
  Bytes ReadBytes(size_t count);  // fewer when there are no more
  uint8_t ReadU8() { return static_cast<uint8_t>(ReadNumber(1)); }
  uint16_t ReadU16() { return static_cast<uint16_t>(ReadNumber(2)); }
  int32_t ReadI16() { return static_cast<int16_t>(ReadNumber(2)); }
  uint32_t ReadU32() { return ReadNumber(4); }
  STAVID ReadId();

 private:
  uint32_t ReadNumber(size_t size);
  Bytes remaining_;
};

class SifContentWriter : public ByteWriter {
 public:
  void WriteId(const STAVID& id);
};

enum class SifMemberType : uint8_t {
  kFlag,   // a byte, stored as 0 or 1
  kByte,   // a 32-bit member stored as its low byte
  kShort,  // a 32-bit member stored as its low 16 bits, read back with its sign
  kWord,   // the same without a sign
  kLong,
  kBorder,
  kShade,
  kFont,
  kTabs,
  kColumns,
};

struct SifMember {
  uint32_t mask;
  SifMemberType type;
  uint16_t offset;   // in the format record
  uint8_t kind = 0;  // of the stored record, where a member has one of its own
};

// Each in the order in which it is stored.
extern const std::span<const SifMember> kCharMembers;
extern const std::span<const SifMember> kParaMembers;
extern const std::span<const SifMember> kTableMembers;
extern const std::span<const SifMember> kCellMembers;
// Members of a picture or control are given when they are not zero; the mask is in the stored form alone.
extern const std::span<const SifMember> kPictureMembers;
extern const std::span<const SifMember> kControlMembers;

void WriteMember(SifContentWriter& out, const SifMember& member, const void* record);
void ReadMember(SifContent& in, const SifMember& member, void* record);

// The members that the mask selects.
void WriteMembers(SifContentWriter& out, std::span<const SifMember> members, uint32_t mask,
                  const void* record);
void ReadMembers(SifContent& in, std::span<const SifMember> members, uint32_t mask, void* record);

// The mask in one byte, then the members that are not zero.
void WriteNonzeroMembers(SifContentWriter& out, std::span<const SifMember> members, const void* record);

}  // namespace common
