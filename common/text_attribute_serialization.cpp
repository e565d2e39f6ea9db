/*
 * Converts format structures to and from their compact stored form, driven by tables that give the
 * mask bit, stored type and offset of each member. `WriteMember` loads a value from the structure
 * and appends it to a `SifContentWriter`; `ReadMember` takes the same bytes from a `SifContent`
 * and stores the value back. The two switches must mirror each other, because the stored bytes
 * carry no type information. The functions for several members walk a table in its order, so
 * writer and reader must use the same table and mask.
 */
#include "common/text_attribute_serialization.h"

#include <algorithm>
#include <cstddef>

#include "common/unique_id_compression.h"

namespace common {
namespace {

using enum SifMemberType;

#define AT(record, member) offsetof(record, member)

constexpr SifMember kChar[] = {
    {TAVCHAR_FONT, kFont, AT(tagTAVCHARA, fontName), 1},
    {TAVCHAR_SIZE, kShort, AT(tagTAVCHARA, fontSize), 2},
    {TAVCHAR_TEXTCOLOR, kLong, AT(tagTAVCHARA, textColor), 3},
    {TAVCHAR_BACKCOLOR, kLong, AT(tagTAVCHARA, backColor), 4},
    {TAVCHAR_OFFSET, kShort, AT(tagTAVCHARA, offset), 5},
};
// Tabs come after the indents although their kind is 7. The order here decides the order of
// storage when several members are written together, so don't sort the rows by kind.
constexpr SifMember kPara[] = {
    {TAVPARA_ALIGNMENT, kByte, AT(tagTAVPARA, alignment), 1},
    {TAVPARA_LINEHEIGHT, kShort, AT(tagTAVPARA, lineHeight), 2},
    {TAVPARA_LINESPACING, kWord, AT(tagTAVPARA, lineSpacing), 3},
    {TAVPARA_WIDTH, kShort, AT(tagTAVPARA, width), 4},
    {TAVPARA_SPACEBEFORE, kShort, AT(tagTAVPARA, spaceBefore), 5},
    {TAVPARA_SPACEAFTER, kShort, AT(tagTAVPARA, spaceAfter), 6},
    {TAVPARA_LEFTINDENT, kShort, AT(tagTAVPARA, leftIndent), 8},
    {TAVPARA_RIGHTINDENT, kShort, AT(tagTAVPARA, rightIndent), 9},
    {TAVPARA_FIRSTINDENT, kShort, AT(tagTAVPARA, firstIndent), 10},
    {TAVPARA_TABS, kTabs, AT(tagTAVPARA, tabCount), 7},
    {TAVPARA_LEFTBORDER, kBorder, AT(tagTAVPARA, leftBorder), 11},
    {TAVPARA_TOPBORDER, kBorder, AT(tagTAVPARA, topBorder), 12},
    {TAVPARA_RIGHTBORDER, kBorder, AT(tagTAVPARA, rightBorder), 13},
    {TAVPARA_BOTTOMBORDER, kBorder, AT(tagTAVPARA, bottomBorder), 14},
    {TAVPARA_SHADE, kShade, AT(tagTAVPARA, shade), 15},
    {TAVPARA_FLAG1, kFlag, AT(tagTAVPARA, flag1), 16},
    {TAVPARA_FLAG2, kFlag, AT(tagTAVPARA, flag2), 17},
};
// These rows leave `kind` at 0, because a table's members are selected by a mask and don't have a
// code each. The columns store their own count, so other members can follow them.
constexpr SifMember kTable[] = {
    {TAVTABLE_COLUMNS, kColumns, AT(tagTAVTABLE, columnCount)},
    {TAVTABLE_ALIGNMENT, kByte, AT(tagTAVTABLE, alignment)},
    {TAVTABLE_GAP, kShort, AT(tagTAVTABLE, gap)},
    {TAVTABLE_PADDING, kShort, AT(tagTAVTABLE, padding)},
    {TAVTABLE_SPACEBEFORE, kShort, AT(tagTAVTABLE, spaceBefore)},
    {TAVTABLE_SPACEAFTER, kShort, AT(tagTAVTABLE, spaceAfter)},
    {TAVTABLE_LEFTINDENT, kShort, AT(tagTAVTABLE, leftIndent)},
    {TAVTABLE_RIGHTINDENT, kShort, AT(tagTAVTABLE, rightIndent)},
    {TAVTABLE_LEFTBORDER, kBorder, AT(tagTAVTABLE, leftBorder)},
    {TAVTABLE_TOPBORDER, kBorder, AT(tagTAVTABLE, topBorder)},
    {TAVTABLE_RIGHTBORDER, kBorder, AT(tagTAVTABLE, rightBorder)},
    {TAVTABLE_BOTTOMBORDER, kBorder, AT(tagTAVTABLE, bottomBorder)},
    {TAVTABLE_ROWBORDER, kBorder, AT(tagTAVTABLE, rowBorder)},
    {TAVTABLE_COLUMNBORDER, kBorder, AT(tagTAVTABLE, columnBorder)},
    {TAVTABLE_SHADE, kShade, AT(tagTAVTABLE, shade)},
};
constexpr SifMember kCell[] = {
    {TAVCELL_HEIGHT, kShort, AT(tagTAVCELL, height)},
    {TAVCELL_ALIGNMENT, kByte, AT(tagTAVCELL, alignment)},
    {TAVCELL_LEFTBORDER, kBorder, AT(tagTAVCELL, leftBorder)},
    {TAVCELL_TOPBORDER, kBorder, AT(tagTAVCELL, topBorder)},
    {TAVCELL_RIGHTBORDER, kBorder, AT(tagTAVCELL, rightBorder)},
    {TAVCELL_BOTTOMBORDER, kBorder, AT(tagTAVCELL, bottomBorder)},
    {TAVCELL_SHADE, kShade, AT(tagTAVCELL, shade)},
    {TAVCELL_FLAG1, kFlag, AT(tagTAVCELL, flag1)},
    {TAVCELL_FLAG2, kFlag, AT(tagTAVCELL, flag2)},
};
// `WriteNonzeroMembers` stores the mask for these members in one byte, so no bit above 0x80 can be
// used here.
constexpr SifMember kPicture[] = {
    {0x01, kShort, AT(tagTAVXPICTURE, width)},        {0x02, kShort, AT(tagTAVXPICTURE, height)},
    {0x04, kBorder, AT(tagTAVXPICTURE, leftBorder)},  {0x08, kBorder, AT(tagTAVXPICTURE, topBorder)},
    {0x10, kBorder, AT(tagTAVXPICTURE, rightBorder)}, {0x20, kBorder, AT(tagTAVXPICTURE, bottomBorder)},
    {0x40, kShade, AT(tagTAVXPICTURE, shade)},
};
constexpr SifMember kControl[] = {
    {0x01, kShort, AT(tagTAVCONTROLA, width)},        {0x02, kShort, AT(tagTAVCONTROLA, height)},
    {0x04, kBorder, AT(tagTAVCONTROLA, leftBorder)},  {0x08, kBorder, AT(tagTAVCONTROLA, topBorder)},
    {0x10, kBorder, AT(tagTAVCONTROLA, rightBorder)}, {0x20, kBorder, AT(tagTAVCONTROLA, bottomBorder)},
    {0x40, kShade, AT(tagTAVCONTROLA, shade)},
};

#undef AT

// Members are reached through byte offsets, so copying with `memcpy` avoids the alignment and
// aliasing rules that a pointer cast would break.
template <typename T>
T Load(const uint8_t* at) {
  T value;
  std::memcpy(&value, at, sizeof(T));
  return value;
}
// The type of `value` decides how many bytes of the structure are overwritten. `ReadI16` returns
// 32 bits, for example, so storing its result fills a whole 32-bit member.
template <typename T>
void Store(uint8_t* at, T value) {
  std::memcpy(at, &value, sizeof(T));
}

// Keeps only the lowest 16 bits: -1 becomes 0xFFFF, and 70000 becomes 4464.
void WriteShort(SifContentWriter& out, int32_t value) {
  out.WriteU16(static_cast<uint16_t>(value));
}

// Stores the name without a terminator or a length, followed by the two bytes that lie directly
// behind `fontName` in the structure. The reader gets the length from the size of the content, so
// nothing else may follow a font.
void WriteFont(SifContentWriter& out, const uint8_t* font) {
  const auto* name = reinterpret_cast<const char*>(font);
  out.Append(std::string_view(name, strnlen(name, sizeof(tagTAVCHARA::fontName) - 1)));
  const uint8_t* family = font + sizeof(tagTAVCHARA::fontName);
  out.WriteU8(family[0]);
  out.WriteU8(family[1]);
}

// Takes all the content that is left: the last two bytes are the family, and those before them are
// the name. With 7 bytes, the name has 5. A name that is too long is cut so that a terminating
// zero still fits.
void ReadFont(SifContent& in, uint8_t* font) {
  constexpr size_t kName = sizeof(tagTAVCHARA::fontName);
  const Bytes content = in.ReadBytes(SIZE_MAX);
  // Clearing first terminates the name, and leaves an empty font if the content is too short for
  // the family bytes.
  std::memset(font, 0, kName + 2);
  if (content.size() < 2) return;
  std::copy_n(content.begin(), std::min(content.size() - 2, kName - 1), font);
  std::copy_n(content.end() - 2, 2, font + kName);
}

}  // namespace

const std::span<const SifMember> kCharMembers = kChar;
const std::span<const SifMember> kParaMembers = kPara;
const std::span<const SifMember> kTableMembers = kTable;
const std::span<const SifMember> kCellMembers = kCell;
const std::span<const SifMember> kPictureMembers = kPicture;
const std::span<const SifMember> kControlMembers = kControl;

Bytes SifContent::ReadBytes(size_t count) {
  const Bytes taken = remaining_.first(std::min(count, remaining_.size()));
  remaining_ = remaining_.subspan(taken.size());
  return taken;
}

// The lowest byte comes first, so 0x34 0x12 gives 0x1234. If too few bytes are left, they are
// consumed as well, so that later numbers are also 0 instead of being read from the middle of this
// one.
uint32_t SifContent::ReadNumber(size_t size) {
  const Bytes bytes = ReadBytes(size);
  if (bytes.size() < size) return 0;
  uint32_t value = 0;
  for (size_t i = 0; i < size; ++i) value |= static_cast<uint32_t>(bytes[i]) << (8 * i);
  return value;
}

STAVID SifContent::ReadId() {
  STAVID id;
  Srv_DecompressID(remaining_, id);
  return id;
}

void SifContentWriter::WriteId(const STAVID& id) {
  uint8_t bytes[kMaxCompressedId];
  Append(Bytes(bytes, Srv_CompressID(bytes, id)));
}

void WriteMember(SifContentWriter& out, const SifMember& member, const void* structure) {
  const uint8_t* at = static_cast<const uint8_t*>(structure) + member.offset;
  switch (member.type) {
    case kFlag:
      return out.WriteU8(*at != 0);
    case kByte:
      return out.WriteU8(static_cast<uint8_t>(Load<uint32_t>(at)));
    // Both types are written in the same way and differ only in reading: 0xFFFF comes back as -1
    // for `kShort` and as 65535 for `kWord`.
    case kShort:
    case kWord:
      return WriteShort(out, Load<int32_t>(at));
    case kLong:
      return out.WriteU32(Load<uint32_t>(at));
    // Takes 10 bytes: 2 for the space, 2 for the width, 4 for the color and 2 for the reserved
    // value.
    case kBorder: {
      const auto border = Load<tagTAVBORDER>(at);
      WriteShort(out, border.space);
      WriteShort(out, border.width);
      out.WriteU32(border.color);
      return WriteShort(out, border.reserved);
    }
    case kShade: {
      const auto shade = Load<tagTAVSHADE>(at);
      WriteShort(out, shade.pattern);
      out.WriteU32(shade.color);
      return out.WriteU32(shade.reserved);
    }
    case kFont:
      return WriteFont(out, at);
    // Only the lowest byte of the 32-bit count is used, and the tabs start 4 bytes behind its
    // beginning. The count isn't stored; the reader derives it from the content size, at 3 bytes
    // for each tab. Tabs must therefore be the last member in their content.
    case kTabs: {
      const size_t count = std::min<size_t>(Load<uint32_t>(at) & 0xFF, TAVPARA_MAX_TABS);
      for (size_t i = 0; i < count; ++i) {
        const auto tab = Load<tagTAVTAB>(at + 4 + i * sizeof(tagTAVTAB));
        WriteShort(out, tab.position);
        out.WriteU8(tab.kind);
      }
      return;
    }
    case kColumns: {
      const size_t count = std::min<size_t>(Load<uint32_t>(at) & 0xFF, TAVTABLE_MAX_COLUMNS);
      out.WriteU8(static_cast<uint8_t>(count));
      for (size_t i = 0; i < count; ++i) WriteShort(out, Load<int32_t>(at + 4 + 4 * i));
      return;
    }
  }
}

void ReadMember(SifContent& in, const SifMember& member, void* structure) {
  uint8_t* at = static_cast<uint8_t*>(structure) + member.offset;
  switch (member.type) {
    case kFlag:
      return Store<uint8_t>(at, in.ReadU8() != 0);
    case kByte:
      return Store<uint32_t>(at, in.ReadU8());
    case kShort:
      return Store(at, in.ReadI16());
    case kWord:
      return Store<int32_t>(at, static_cast<uint16_t>(in.ReadI16()));
    case kLong:
      return Store(at, in.ReadU32());
    case kBorder: {
      tagTAVBORDER border;
      border.space = in.ReadI16();
      border.width = in.ReadI16();
      border.color = in.ReadU32();
      border.reserved = in.ReadI16();
      return Store(at, border);
    }
    case kShade: {
      tagTAVSHADE shade;
      shade.pattern = in.ReadI16();
      shade.color = in.ReadU32();
      shade.reserved = in.ReadU32();
      return Store(at, shade);
    }
    case kFont:
      return ReadFont(in, at);
    case kTabs: {
      // With 7 bytes left, this gives 2 tabs, and the last byte stays unread.
      const size_t count = std::min<size_t>(in.Remaining() / 3, TAVPARA_MAX_TABS);
      Store(at, static_cast<uint32_t>(count));
      for (size_t i = 0; i < count; ++i) {
        // The whole structure is copied into the array, so anything in it that isn't stored must
        // be zero beforehand.
        tagTAVTAB tab{};
        tab.position = in.ReadI16();
        tab.kind = in.ReadU8();
        Store(at + 4 + i * sizeof(tagTAVTAB), tab);
      }
      return;
    }
    case kColumns: {
      const size_t stored = in.ReadU8();
      const size_t count = std::min<size_t>(stored, TAVTABLE_MAX_COLUMNS);
      Store(at, static_cast<uint32_t>(count));
      for (size_t i = 0; i < count; ++i) Store(at + 4 + 4 * i, in.ReadI16());
      // Skips the widths that don't fit into the structure, 2 bytes each. Otherwise the next
      // member would be read from the middle of the column list.
      in.ReadBytes(2 * (stored - count));
      return;
    }
  }
}

// Doesn't write the mask itself. The caller must store it or otherwise make sure that the reader
// gets the same one.
void WriteMembers(SifContentWriter& out, std::span<const SifMember> members, uint32_t mask,
                  const void* structure) {
  for (const SifMember& member : members) {
    if (mask & member.mask) WriteMember(out, member, structure);
  }
}

// Members that aren't selected keep their values, so the caller must initialize the structure if
// they are to be zero.
void ReadMembers(SifContent& in, std::span<const SifMember> members, uint32_t mask, void* structure) {
  for (const SifMember& member : members) {
    if (mask & member.mask) ReadMember(in, member, structure);
  }
}

// Writes each member to a temporary buffer first and selects it if any of its stored bytes isn't
// zero. This works for every member type without a separate comparison. A picture with only a
// width and a shade gets the mask 0x41; if everything is zero, the result is a single zero byte.
void WriteNonzeroMembers(SifContentWriter& out, std::span<const SifMember> members, const void* structure) {
  uint32_t mask = 0;
  for (const SifMember& member : members) {
    SifContentWriter stored;
    WriteMember(stored, member, structure);
    if (std::ranges::any_of(stored.Get(), [](uint8_t byte) { return byte != 0; })) mask |= member.mask;
  }
  out.WriteU8(static_cast<uint8_t>(mask));
  WriteMembers(out, members, mask, structure);
}

}  // namespace common
