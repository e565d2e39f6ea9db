// The members of format records as stored record text holds them.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "common/sif_walk.h"
#include "common/txr.h"

namespace common {

// Reads the content of one stored record. What the content is too short for reads as zero.
class SifContent {
 public:
  explicit SifContent(Bytes content) : left_(content) {}

  size_t Left() const { return left_.size(); }
  Bytes Take(size_t count);  // fewer when there are no more
  uint8_t U8() { return static_cast<uint8_t>(Number(1)); }
  uint16_t U16() { return static_cast<uint16_t>(Number(2)); }
  int32_t I16() { return static_cast<int16_t>(Number(2)); }
  uint32_t U32() { return Number(4); }
  STAVID Id();

 private:
  uint32_t Number(size_t size);
  Bytes left_;
};

class SifContentWriter : public ByteWriter {
 public:
  void Id(const STAVID& id);
};

enum class SifShape : uint8_t {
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
  SifShape shape;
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

void PutMember(SifContentWriter& out, const SifMember& member, const void* record);
void TakeMember(SifContent& in, const SifMember& member, void* record);

// The members that the mask selects.
void PutMembers(SifContentWriter& out, std::span<const SifMember> members, uint32_t mask, const void* record);
void TakeMembers(SifContent& in, std::span<const SifMember> members, uint32_t mask, void* record);

// The mask in one byte, then the members that are not zero.
void PutGivenMembers(SifContentWriter& out, std::span<const SifMember> members, const void* record);

}  // namespace common
