// A stored format has 262 bytes. In this table, the number after each name is its size in bytes.
//
//    offset  size
//         0    51  character format: mask 4, flags 1, font name 32, family 1, character set 1, size 2,
//                  text color 4, background color 4, offset 2
//        51   194  paragraph format: mask 4, alignment 1, eight measures of 2, number of tabs 1,
//                  40 tabs of 3, four borders of 10, shading 10, two flags of 1
//       245     5  next paragraph: mode 1, first part of the ID of its style 4
//       250    12  the other three parts of this ID
//
// For character styles, highlighters and fields, only the character format is stored.
#include "engine/model/text_formatting_serialization.h"

#include <algorithm>
#include <cstring>
#include <initializer_list>

#include "common/exception.h"
#include "engine/model/infobase.h"
#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"
#include "language/enu/strings.h"

namespace engine {

using common::ByteReader;
using common::ByteWriter;
using common::CException;

namespace {

constexpr uint32_t kWholeMask = 0xFFFFFFFF;

// These bits are part of the stored format, so their values must not change. For example, bold
// text with a double underline is stored as 0x21.
enum CharacterFlag : uint8_t {
  kBold = 0x01,
  kItalic = 0x02,
  kSingleUnderline = 0x04,
  kStrikeout = 0x08,
  kHidden = 0x10,
  kDoubleUnderline = 0x20,
  kOutline = 0x40,
  kShadow = 0x80,
};

// Pads a short result with zeros and cuts a long one. The callers here write exactly N bytes, and
// a new field would have to keep it that way.
template <size_t N>
std::array<uint8_t, N> ToArray(const ByteWriter& out) {
  std::array<uint8_t, N> array{};
  std::copy_n(out.Get().begin(), std::min(N, out.Size()), array.begin());
  return array;
}

// Keeps only the low 16 bits. A value of -20 is stored as 0xFFEC, which `GetSigned16` turns back
// into -20, while `ReadU16` would return 65516. The reader of each measure determines whether it
// can be negative.
void Put16(ByteWriter& out, int32_t value) {
  out.WriteU16(static_cast<uint16_t>(value));
}
int32_t GetSigned16(ByteReader& in) {
  return static_cast<int16_t>(in.ReadU16());
}

void PutBorder(ByteWriter& out, const tagTAVBORDER& border) {
  Put16(out, border.space);
  Put16(out, border.width);
  out.WriteU32(border.color);
  Put16(out, border.reserved);
}

// Reads a border. `isSigned` is true only for the left border, whose space and width can be negative.
tagTAVBORDER GetBorder(ByteReader& in, bool isSigned) {
  tagTAVBORDER border;
  border.space = isSigned ? GetSigned16(in) : in.ReadU16();
  border.width = isSigned ? GetSigned16(in) : in.ReadU16();
  border.color = in.ReadU32();
  border.reserved = in.ReadU16();
  return border;
}

// The stored bytes have no tags or lengths besides the number of tabs, so `GetPara` must read the
// same fields with the same sizes in the same order.
void PutPara(ByteWriter& out, const tagTAVPARA& para) {
  out.WriteU32(para.mask);
  out.WriteU8(static_cast<uint8_t>(para.alignment));
  for (int32_t measure : {para.lineHeight, para.lineSpacing, para.width, para.spaceBefore, para.spaceAfter,
                          para.leftIndent, para.rightIndent, para.firstIndent})
    Put16(out, measure);
  const uint32_t tabs = std::min<uint32_t>(para.tabCount, TAVPARA_MAX_TABS);
  out.WriteU8(static_cast<uint8_t>(tabs));
  // Unused tabs are written as zeros to keep the borders and the shading at fixed offsets. With 2
  // tabs, 6 bytes of data are followed by 114 zeros.
  for (uint32_t i = 0; i < TAVPARA_MAX_TABS; ++i) {
    Put16(out, i < tabs ? para.tabs[i].position : 0);
    out.WriteU8(i < tabs ? para.tabs[i].kind : 0);
  }
  for (const tagTAVBORDER* border :
       {&para.leftBorder, &para.topBorder, &para.rightBorder, &para.bottomBorder})
    PutBorder(out, *border);
  Put16(out, para.shade.pattern);
  out.WriteU32(para.shade.color);
  out.WriteU32(para.shade.reserved);
  out.WriteU8(para.flag1 != 0);
  out.WriteU8(para.flag2 != 0);
}

void GetPara(ByteReader& in, tagTAVPARA& para) {
  para.mask = in.ReadU32();
  para.alignment = in.ReadU8();
  // These measures are read as unsigned, so 40000 stays 40000. Only the first indent, read below,
  // can be negative.
  for (int32_t* measure : {&para.lineHeight, &para.lineSpacing, &para.width, &para.spaceBefore,
                           &para.spaceAfter, &para.leftIndent, &para.rightIndent})
    *measure = in.ReadU16();
  para.firstIndent = GetSigned16(in);
  // The stored byte can be as high as 255, so the count is limited again when reading.
  para.tabCount = std::min<uint32_t>(in.ReadU8(), TAVPARA_MAX_TABS);
  for (uint32_t i = 0; i < TAVPARA_MAX_TABS; ++i) {
    // The three bytes of a tab are consumed even if it is unused. Skipping them earlier would
    // shift everything that follows. Unused entries in `para.tabs` keep their previous contents.
    const int32_t position = GetSigned16(in);
    const uint8_t kind = in.ReadU8();
    if (i >= para.tabCount) continue;
    para.tabs[i].position = position;
    para.tabs[i].kind = kind;
  }
  para.leftBorder = GetBorder(in, true);
  for (tagTAVBORDER* border : {&para.topBorder, &para.rightBorder, &para.bottomBorder})
    *border = GetBorder(in, false);
  para.shade.pattern = in.ReadU16();
  para.shade.color = in.ReadU32();
  para.shade.reserved = in.ReadU32();
  para.flag1 = in.ReadU8() != 0;
  para.flag2 = in.ReadU8() != 0;
}

void PutStyle(ByteWriter& out, const tagTAVSTYLE& style) {
  out.WriteU8(static_cast<uint8_t>(style.nextMode));
  for (uint32_t word : {style.next.serial, style.next.second, style.next.replicaLow, style.next.replicaHigh})
    out.WriteU32(word);
}

// Reads which style the next paragraph gets. In older infobases, only the first four bytes of the style's ID
// are valid, and the other bytes may contain anything. Therefore, the other bytes are used only if a style or
// level with the complete ID exists.
void ReadNextStyle(CInfobase& infobase, ByteReader& in, tagTAVSTYLE& style) {
  style.nextMode = in.ReadU8();
  // The variables are initialized from left to right, so the four words are read in their stored
  // order. Calls to `ReadU32` as arguments of a function would have no fixed order.
  const uint32_t serial = in.ReadU32(), second = in.ReadU32(), low = in.ReadU32(), high = in.ReadU32();
  const STAVID next{serial, second, low, high};
  storage::CTransaction& work = infobase.GetWorkingTransaction();
  // The next paragraph can have a style or a level, and these are looked up in different ways, so
  // both are tried.
  const bool exists =
      storage::Exists(work, storage::CBResource::KeyForId(next)) || storage::RetrieveLevel(work, next);
  // For example, if the stored words are 7, 5, 9, 9 and neither a style nor a level has this ID,
  // the result is 7, 0, 0, 0.
  style.next = exists ? next : STAVID{serial, 0, 0, 0};
}

}  // namespace

// Only the underline values 1 and 2 are stored, and any other value is stored as no underline.
// `attribute6` has no place in the stored format.
tagTXRCHAR SrvMgr_SrvToTxrChar(const tagTAVCHARA& character) {
  uint8_t flags = 0;
  const auto set = [&flags](CharacterFlag flag, bool isSet) {
    if (isSet) flags |= flag;
  };
  set(kBold, character.bold);
  set(kItalic, character.italic);
  set(kSingleUnderline, character.underline == 1);
  set(kDoubleUnderline, character.underline == 2);
  set(kStrikeout, character.strikeout);
  set(kHidden, character.hidden);
  set(kOutline, character.outline);
  set(kShadow, character.shadow);

  ByteWriter out;
  out.WriteU32(character.mask);
  out.WriteU8(flags);
  // The name is limited to one byte less than its field, so at least one zero follows it. A name
  // of 5 characters gets 27 zeros.
  const size_t length = strnlen(character.fontName, sizeof character.fontName - 1);
  out.Append(std::string_view(character.fontName, length));
  out.AppendZeros(sizeof character.fontName - length);
  out.WriteU8(character.fontFamily);
  out.WriteU8(character.charSet);
  Put16(out, character.fontSize);
  out.WriteU32(character.textColor);
  out.WriteU32(character.backColor);
  Put16(out, character.offset);
  return ToArray<51>(out);
}

void SrvMgr_TxrToSrvChar(const tagTXRCHAR& storedFormat, tagTAVCHARA& character) {
  ByteReader in(storedFormat);
  character.mask = in.ReadU32();
  const uint8_t flags = in.ReadU8();
  character.bold = (flags & kBold) != 0;
  character.italic = (flags & kItalic) != 0;
  // If both underline bits are set, the single underline wins: 0x24 gives 1.
  character.underline = flags & kSingleUnderline ? 1 : flags & kDoubleUnderline ? 2 : 0;
  character.strikeout = (flags & kStrikeout) != 0;
  character.hidden = (flags & kHidden) != 0;
  character.attribute6 = 0;
  character.outline = (flags & kOutline) != 0;
  character.shadow = (flags & kShadow) != 0;
  std::memcpy(character.fontName, in.ReadBytes(sizeof character.fontName).data(), sizeof character.fontName);
  // Stored data may lack a final zero, so the name is terminated here, at the cost of its last
  // byte.
  character.fontName[sizeof character.fontName - 1] = 0;
  character.fontFamily = in.ReadU8();
  character.charSet = in.ReadU8();
  character.fontSize = GetSigned16(in);
  character.textColor = in.ReadU32();
  character.backColor = in.ReadU32();
  character.offset = GetSigned16(in);
}

FormatRecord EncodeFormat(const tagTAVSTYLE& style, const tagTAVPARA& paragraph,
                          const tagTAVCHARA& character) {
  ByteWriter out;
  out.Append(SrvMgr_SrvToTxrChar(character));
  PutPara(out, paragraph);
  PutStyle(out, style);
  return ToArray<262>(out);
}

// The three steps share one reader and must consume exactly 51, 194 and 17 bytes in this order.
// The `size` members are not set, so a caller that needs them must fill them in.
void DecodeFormat(CInfobase& infobase, const FormatRecord& storedFormat, tagTAVSTYLE& style,
                  tagTAVPARA& paragraph, tagTAVCHARA& character) {
  ByteReader in(storedFormat);
  SrvMgr_TxrToSrvChar(ReadStoredFormat<51>(in.ReadBytes(51)), character);
  GetPara(in, paragraph);
  ReadNextStyle(infobase, in, style);
}

// The size must match exactly, so clients have to set it before they pass a format.
void CheckFormat(const tagTAVCHARA* character) {
  if (!character || character->size != sizeof *character) CException::Throw(TAV_FAILED, msg::kInvalidData);
}

void CheckFormat(const tagTAVSTYLE* style, const tagTAVPARA* paragraph, const tagTAVCHARA* character,
                 bool requireAllMasks) {
  CheckFormat(character);
  if (!style || style->size != sizeof *style || !paragraph || paragraph->size != sizeof *paragraph)
    CException::Throw(TAV_FAILED, msg::kInvalidData);
  // Too many tabs are rejected only if all masks are required. Otherwise, `PutPara` silently keeps
  // the first ones.
  if (requireAllMasks && (paragraph->mask != kWholeMask || character->mask != kWholeMask ||
                          paragraph->tabCount > TAVPARA_MAX_TABS))
    CException::Throw(TAV_FAILED, msg::kInvalidData);
}

// Data longer than N is accepted, and only its first N bytes are used. Since the character format
// comes first, N = 51 also extracts it from a complete format of 262 bytes.
template <size_t N>
std::array<uint8_t, N> ReadStoredFormat(common::Bytes stored) {
  if (stored.size() < N) CException::Throw(TAV_FAILED, msg::kInvalidResourceSize);
  std::array<uint8_t, N> record;
  std::copy_n(stored.begin(), N, record.begin());
  return record;
}
// The template is defined in this source file, so other files can link only to the sizes
// instantiated here. A new size needs its own line.
template std::array<uint8_t, 51> ReadStoredFormat(common::Bytes);
template std::array<uint8_t, 262> ReadStoredFormat(common::Bytes);

}  // namespace engine
