// Reads and writes text formats and links in the binary format that document windows use on the clipboard.
// All numbers are little-endian, and there is no padding.
//
// Each structure is described only once, by a function `Code` that processes its members in their stored
// order. Its parameter `io` is either a reader or a writer. A format starts with its mask, and contains only
// the members that the mask selects.
#pragma once

#include <limits>
#include <string>

#include "common/byte_reader_and_writer.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/document/text/paragraph.h"
#include "controls/errors/exceptions_and_error_codes.h"

namespace document {

// API name buffers hold TAV_NAME_SIZE bytes including the final null, so this is the longest name
// without it.
constexpr size_t kMaxName = TAV_NAME_SIZE - 1;

// Throws common::DamagedBytes if the data ends too early, or if a number exceeds its limit.
class ClipboardReader {
 public:
  explicit ClipboardReader(common::Bytes bytes) : in_(bytes) {}

  bool AtEnd() const { return in_.AtEnd(); }

  // `Stored` sets how many bytes are consumed, and the result is then converted to the type of the
  // member. Because the sign belongs to `Stored`, the bytes FF FF read as int16_t give -1 even in
  // an int32_t member.
  template <class Stored, class Value>
  void Number(Value& value) {
    value = static_cast<Value>(common::LoadLittleEndian<Stored>(in_.ReadBytes(sizeof(Stored)).data()));
  }
  template <class Stored, class Value>
  void Count(Value& count, size_t maxCount) {
    Number<Stored>(count);
    // Callers size arrays by this count, so it is checked before it is used. When this throws,
    // `count` already holds the excessive number, and the partly read structure must be discarded.
    if (count > maxCount) throw common::DamagedBytes();
  }
  // Reads a string of bytes, which is stored after its length.
  template <class Length>
  void Bytes(std::string& bytes, size_t maxLength = std::numeric_limits<Length>::max()) {
    size_t count = 0;
    Count<Length>(count, maxLength);
    // A damaged 32-bit length can claim almost 4 GB. ReadBytes fails if the data is shorter than
    // that, before `assign` allocates memory or changes `bytes`.
    const common::Bytes read = in_.ReadBytes(count);
    bytes.assign(read.begin(), read.end());
  }

 private:
  common::ByteReader in_;
};

// Throws an exception with an error text if a value is too large for its stored size.
class ClipboardWriter {
 public:
  template <class Stored, class Value>
  void Number(const Value& value) {
    // std::in_range compares the true values, so -1 is refused for uint16_t instead of becoming
    // 65535. The plus sign promotes small types and plain enums to an integer type that
    // std::in_range accepts.
    if (!std::in_range<Stored>(+value)) FailTooLarge();
    uint8_t bytes[sizeof(Stored)];
    common::StoreLittleEndian(bytes, static_cast<Stored>(value));
    out.append(reinterpret_cast<const char*>(bytes), sizeof bytes);
  }
  template <class Stored, class Value>
  void Count(const Value& count, size_t maxCount) {
    // Applies the same limit as the reader, so that no count is written that the reader would then
    // reject.
    if (count > maxCount) FailTooLarge();
    Number<Stored>(count);
  }
  template <class Length>
  void Bytes(std::string_view bytes, size_t maxLength = std::numeric_limits<Length>::max()) {
    Count<Length>(bytes.size(), maxLength);
    out += bytes;
  }

  // Grows with each call. If a call throws, the members written before it remain here, so the
  // result must not be used after a failure.
  std::string out;

 private:
  [[noreturn]] static void FailTooLarge() { controls::Fail(ZRCTRL_FAILED, msg::kTooLargeForClipboard); }
};

// Reads or writes those members of a format that its mask selects.
template <class Io>
class Members {
 public:
  // Processes the mask at once, so this object must be created before any other member is read or
  // written. When reading, this fills the mask that `Has` then tests. A mask of 0 makes these 4
  // bytes the whole format. Members are stored without tags or lengths: if a set bit isn't handled
  // by `Code`, its data isn't skipped and everything after it is misread.
  Members(Io& io, uint32_t& mask) : io_(io), mask_(mask) { io.template Number<uint32_t>(mask); }

  bool Has(uint32_t bit) const { return mask_ & bit; }
  template <class Stored>
  void Number(uint32_t bit, auto& value) {
    if (Has(bit)) io_.template Number<Stored>(value);
  }
  void Record(uint32_t bit, auto& record);

 private:
  Io& io_;
  // Refers to the mask inside the format, so the format must outlive this object.
  const uint32_t& mask_;
};

// Takes 4 × 4 = 16 bytes. `Read` in copying_and_pasting.cpp skips sizeof(tagTAVID) bytes to find
// the data after the ID, so the stored size and the size of the structure must stay equal.
void Code(auto& io, tagTAVID& id) {
  for (uint32_t* const word : {&id.serial, &id.second, &id.replicaLow, &id.replicaHigh})
    io.template Number<uint32_t>(*word);
}

// Takes 2 + 2 + 4 + 2 = 10 bytes. Having no mask, a border is stored completely or, if its bit in
// the enclosing format is clear, not at all.
void Code(auto& io, tagTAVBORDER& border) {
  io.template Number<int16_t>(border.space);
  io.template Number<int16_t>(border.width);
  io.template Number<uint32_t>(border.color);
  io.template Number<uint16_t>(border.reserved);
}

void Code(auto& io, tagTAVSHADE& shade) {
  io.template Number<uint16_t>(shade.pattern);
  io.template Number<uint32_t>(shade.color);
  io.template Number<uint32_t>(shade.reserved);
}

template <class Io>
void Members<Io>::Record(uint32_t bit, auto& record) {
  if (Has(bit)) Code(io_, record);
}

void Code(auto& io, tagTAVSTYLE& style) {
  io.template Number<uint16_t>(style.nextMode);
  Code(io, style.next);
}

void Code(auto& io, tagTAVCHARA& format) {
  Members members(io, format.mask);
  // The flags use consecutive bits, so the order of this list must match the order of the bits.
  // For example, `strikeout` is fourth and is tested with TAVCHAR_BOLD << 3. Removing `attribute6`
  // would shift the bits of `outline` and `shadow`.
  uint32_t bit = TAVCHAR_BOLD;
  for (uint8_t* const flag : {&format.bold, &format.italic, &format.underline, &format.strikeout,
                              &format.hidden, &format.attribute6, &format.outline, &format.shadow}) {
    members.template Number<uint8_t>(std::exchange(bit, bit << 1), *flag);
  }
  if (members.Has(TAVCHAR_FONT)) {
    // When writing, this is the name to store. When reading, it is only a starting value that the
    // stored name replaces.
    std::string face(FontName(format));
    // The limit leaves one byte of the array for the final null.
    io.template Bytes<uint8_t>(face, sizeof format.fontName - 1);
    // `copy` returns the number of characters copied, which is the index for the null: 5 for
    // "Arial". When writing, this puts the same name back, which is one reason why `format` can't
    // be const.
    format.fontName[face.copy(format.fontName, face.size())] = 0;
    io.template Number<uint8_t>(format.fontFamily);
    io.template Number<uint8_t>(format.charSet);
  }
  members.template Number<int16_t>(TAVCHAR_SIZE, format.fontSize);
  members.template Number<uint32_t>(TAVCHAR_TEXTCOLOR, format.textColor);
  members.template Number<uint32_t>(TAVCHAR_BACKCOLOR, format.backColor);
  members.template Number<int16_t>(TAVCHAR_OFFSET, format.offset);
}

void Code(auto& io, tagTAVPARA& format) {
  Members members(io, format.mask);
  members.template Number<uint8_t>(TAVPARA_ALIGNMENT, format.alignment);
  members.template Number<int16_t>(TAVPARA_LINEHEIGHT, format.lineHeight);
  members.template Number<uint16_t>(TAVPARA_LINESPACING, format.lineSpacing);
  members.template Number<int16_t>(TAVPARA_WIDTH, format.width);
  members.template Number<int16_t>(TAVPARA_SPACEBEFORE, format.spaceBefore);
  members.template Number<int16_t>(TAVPARA_SPACEAFTER, format.spaceAfter);
  members.template Number<int16_t>(TAVPARA_LEFTINDENT, format.leftIndent);
  members.template Number<int16_t>(TAVPARA_RIGHTINDENT, format.rightIndent);
  members.template Number<int16_t>(TAVPARA_FIRSTINDENT, format.firstIndent);
  if (members.Has(TAVPARA_TABS)) {
    // The count must come first, because the loop takes its length from it in both directions.
    // Three tabs take 1 + 3 × 3 = 10 bytes.
    io.template Count<uint8_t>(format.tabCount, TAVPARA_MAX_TABS);
    for (tagTAVTAB& tab : std::span(format.tabs, format.tabCount)) {
      io.template Number<int16_t>(tab.position);
      io.template Number<uint8_t>(tab.kind);
    }
  }
  members.Record(TAVPARA_LEFTBORDER, format.leftBorder);
  members.Record(TAVPARA_TOPBORDER, format.topBorder);
  members.Record(TAVPARA_RIGHTBORDER, format.rightBorder);
  members.Record(TAVPARA_BOTTOMBORDER, format.bottomBorder);
  members.Record(TAVPARA_SHADE, format.shade);
  members.template Number<uint8_t>(TAVPARA_FLAG1, format.flag1);
  members.template Number<uint8_t>(TAVPARA_FLAG2, format.flag2);
}

void Code(auto& io, tagTAVTABLE& format) {
  Members members(io, format.mask);
  if (members.Has(TAVTABLE_COLUMNS)) {
    io.template Count<uint8_t>(format.columnCount, TAVTABLE_MAX_COLUMNS);
    // Widths have 32 bits in memory but only 16 in storage, so the writer fails for a width above
    // 32767.
    for (int32_t& width : std::span(format.columnWidths, format.columnCount))
      io.template Number<int16_t>(width);
  }
  members.template Number<uint8_t>(TAVTABLE_ALIGNMENT, format.alignment);
  members.template Number<int16_t>(TAVTABLE_GAP, format.gap);
  members.template Number<int16_t>(TAVTABLE_PADDING, format.padding);
  members.template Number<int16_t>(TAVTABLE_SPACEBEFORE, format.spaceBefore);
  members.template Number<int16_t>(TAVTABLE_SPACEAFTER, format.spaceAfter);
  members.template Number<int16_t>(TAVTABLE_LEFTINDENT, format.leftIndent);
  members.template Number<int16_t>(TAVTABLE_RIGHTINDENT, format.rightIndent);
  members.Record(TAVTABLE_LEFTBORDER, format.leftBorder);
  members.Record(TAVTABLE_TOPBORDER, format.topBorder);
  members.Record(TAVTABLE_RIGHTBORDER, format.rightBorder);
  members.Record(TAVTABLE_BOTTOMBORDER, format.bottomBorder);
  members.Record(TAVTABLE_ROWBORDER, format.rowBorder);
  members.Record(TAVTABLE_COLUMNBORDER, format.columnBorder);
  members.Record(TAVTABLE_SHADE, format.shade);
}

void Code(auto& io, tagTAVCELL& format) {
  Members members(io, format.mask);
  members.template Number<int16_t>(TAVCELL_HEIGHT, format.height);
  members.template Number<uint8_t>(TAVCELL_ALIGNMENT, format.alignment);
  members.Record(TAVCELL_LEFTBORDER, format.leftBorder);
  members.Record(TAVCELL_TOPBORDER, format.topBorder);
  members.Record(TAVCELL_RIGHTBORDER, format.rightBorder);
  members.Record(TAVCELL_BOTTOMBORDER, format.bottomBorder);
  members.Record(TAVCELL_SHADE, format.shade);
  members.template Number<uint8_t>(TAVCELL_FLAG1, format.flag1);
  members.template Number<uint8_t>(TAVCELL_FLAG2, format.flag2);
}

// Has no mask, so its size is fixed: 4 bytes for width and height, 4 × 10 for the borders and 10
// for the shade, 54 in total.
void Code(auto& io, tagTAVXPICTURE& picture) {
  io.template Number<int16_t>(picture.width);
  io.template Number<int16_t>(picture.height);
  for (tagTAVBORDER* const border :
       {&picture.leftBorder, &picture.topBorder, &picture.rightBorder, &picture.bottomBorder}) {
    Code(io, *border);
  }
  Code(io, picture.shade);
}

// The length of the link's content is stored with 32 bits in a link, but only with 16 bits in a note.
template <class ContentLength>
void CodeLink(auto& io, Link& link) {
  io.template Bytes<uint8_t>(link.type, kMaxName);
  io.template Bytes<uint16_t>(link.data);
  // In a note, content of more than 65535 bytes makes the writer fail instead of storing a
  // shortened length.
  io.template Bytes<ContentLength>(link.content);
}

}  // namespace document
