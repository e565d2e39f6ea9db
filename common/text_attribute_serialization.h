// Reads and writes the members of format structures, such as tagTAVCHARA, in the form that record text uses.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "common/record_text_iterator.h"
#include "common/txr.h"

namespace common {

// Reads the content of a single code in record text. If the content ends too early, the missing values are 0.
class SifContent {
 public:
  explicit SifContent(Bytes content) : remaining_(content) {}

  size_t Remaining() const { return remaining_.size(); }
  Bytes ReadBytes(size_t count);  // returns fewer bytes if the content ends earlier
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
  kByte,   // 32 bits, of which only the lowest byte is stored
  kShort,  // 32 bits, of which the lowest 16 are stored as a signed number
  kWord,   // 32 bits, of which the lowest 16 are stored as an unsigned number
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
  uint16_t offset;   // position of the member in the format structure
  uint8_t kind = 0;  // kind of the code that stores this member, for structures in which each member has its
                     // own code
};

// The members of each structure, in the order in which they are stored.
extern const std::span<const SifMember> kCharMembers;
extern const std::span<const SifMember> kParaMembers;
extern const std::span<const SifMember> kTableMembers;
extern const std::span<const SifMember> kCellMembers;
// The structures for pictures and controls have no mask. When they are stored, a mask is added, which selects
// the members that aren't zero.
extern const std::span<const SifMember> kPictureMembers;
extern const std::span<const SifMember> kControlMembers;

void WriteMember(SifContentWriter& out, const SifMember& member, const void* structure);
void ReadMember(SifContent& in, const SifMember& member, void* structure);

// Write or read the members that are selected by `mask`.
void WriteMembers(SifContentWriter& out, std::span<const SifMember> members, uint32_t mask,
                  const void* structure);
void ReadMembers(SifContent& in, std::span<const SifMember> members, uint32_t mask, void* structure);

// Writes a mask of one byte that selects the members that aren't zero, followed by these members.
void WriteNonzeroMembers(SifContentWriter& out, std::span<const SifMember> members, const void* structure);

}  // namespace common
