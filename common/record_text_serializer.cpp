/*
 * Turns a stream of tokens into the stored bytes of a record and hands them to the target in
 * pieces. WriteTxr looks up the table row of a token, WriteToken or one of its helpers encodes the
 * data, and the bytes collect in `out_` until SendToTarget has a full piece. Popup text takes
 * another path: WriteWithBlock collects it in `record_.blocks`, and Flush puts it after the text
 * of the record. `record_` and the lists of open spans let the helpers drop tokens that would
 * repeat a state or end something that isn't open.
 */
#include "common/record_text_serializer.h"

#include <algorithm>
#include <utility>

#include "common/ascii_case.h"
#include "common/exception.h"
#include "common/popup_sections_in_record_text.h"
#include "common/record_text_token_table.h"
#include "common/text_attribute_serialization.h"
#include "common/unique_id_compression.h"
#include "language/enu/strings.h"

namespace common {
namespace {

constexpr size_t kPieceSize = 512;
// The largest size that fits in the 15 bits of the two-byte length in WriteCodeRecord.
constexpr size_t kMaxContent = 0x7FFF;
// Keeps the length of a group record in a single byte.
constexpr size_t kMaxGroupContent = 0x7F;
// Used if TXR_PICTURE comes without a structure, so that WriteNonzeroMembers still gets an object
// to read.
constexpr tagTAVXPICTURE kNoPicture{};

template <typename T>
const T* Pointer(uintptr_t word) {
  return reinterpret_cast<const T*>(word);
}

// Returns the structure that a token requires. Throws an exception if the client has passed null instead.
template <typename T>
const T& GetStructure(uintptr_t word) {
  if (word == 0) CException::Throw(TAV_FAILED, msg::kInvalidData);
  return *Pointer<T>(word);
}

// A null pointer gives empty data whatever the count is.
Bytes Data(uintptr_t data, uintptr_t count) {
  return data == 0 ? Bytes() : Bytes(Pointer<uint8_t>(data), static_cast<uint32_t>(count));
}

// Unpacks the cell word: for 0x02030001, this writes 2 and 3 as 16-bit numbers, then 0 for bit 1
// and 1 for bit 0.
void WriteCell(SifContentWriter& out, uint32_t cell) {
  out.WriteU16(static_cast<uint16_t>(cell >> 24));
  out.WriteU16(cell >> 16 & 0xFF);
  out.WriteU8(cell >> 1 & 1);
  out.WriteU8(cell & 1);
}

void WriteControl(SifContentWriter& out, const tagTAVCONTROLA& control) {
  WriteNonzeroMembers(out, kControlMembers, &control);
  out.WriteU32(control.value);
  out.WriteU16(control.short1);
  out.WriteU16(control.short2);
  out.Append(Bytes(control.bytes));
  const Bytes data = Data(reinterpret_cast<uintptr_t>(control.data), control.dataLength);
  // If the length doesn't fit in 16 bits, the whole content exceeds kMaxContent, and
  // WriteCodeRecord rejects it. A truncated length therefore never reaches the output.
  out.WriteU16(static_cast<uint16_t>(data.size()));
  out.Append(data);
}

// The result points into `link`, so it must not outlive it. A name that fills the array without a
// terminator loses its last character.
std::string_view GetTypeName(const tagTAVLINKA& link) {
  return {link.typeName, strnlen(link.typeName, sizeof link.typeName - 1)};
}

void WriteName(SifContentWriter& out, std::string_view name) {
  out.WriteU8(static_cast<uint8_t>(name.size()));
  out.Append(name);
}

// Writes the part of a link after its type: the number of the block that contains the popup text, followed by
// the link data.
void WriteTarget(SifContentWriter& out, uint16_t block, const tagTAVLINKA& link) {
  const Bytes data = Data(reinterpret_cast<uintptr_t>(link.data), link.dataLength);
  out.WriteU16(block);
  out.WriteU16(static_cast<uint16_t>(data.size()));
  out.Append(data);
}

// Returns the state of a character attribute, such as bold: 0 for off, 1 for on, or 2 for a double underline.
int GetAttributeState(const tagTAVCHARA& format, int bit) {
  // Relies on the attribute bytes following `bold` in the same order as their mask bits.
  const uint8_t value = reinterpret_cast<const uint8_t*>(&format)[offsetof(tagTAVCHARA, bold) + bit];
  return 1 << bit == TAVCHAR_UNDERLINE && value == 2 ? 2 : value != 0;
}

// Each attribute has three consecutive kinds: on, off, and no longer given. For bit 1, these are
// 4, 5 and 6. CharFormat computes the third one itself.
uint8_t GetAttributeKind(int bit, int state) {
  return state == 2 ? kSifDoubleUnderline : static_cast<uint8_t>(1 + 3 * bit + (state == 0));
}

bool IsSameFont(const tagTAVCHARA& a, const tagTAVCHARA& b) {
  const auto name = [](const tagTAVCHARA& format) {
    return std::string_view(format.fontName, strnlen(format.fontName, sizeof format.fontName - 1));
  };
  return EqualIgnoringAsciiCase(name(a), name(b)) && a.fontFamily == b.fontFamily && a.charSet == b.charSet;
}

// Compares the stored forms, so a difference that storing would lose doesn't cause a new record.
// Fonts are compared separately, because names that differ only in case count as equal.
bool IsSameMember(const SifMember& member, const tagTAVCHARA& a, const tagTAVCHARA& b) {
  if (member.mask == TAVCHAR_FONT) return IsSameFont(a, b);
  SifContentWriter storedA, storedB;
  WriteMember(storedA, member, &a);
  WriteMember(storedB, member, &b);
  return storedA.Get() == storedB.Get();
}

}  // namespace

CWriteSIF::CWriteSIF(tagTAVWRITE* target, tagTAVRECORDFUNC* records, SifMode mode)
    : target_(target), records_(records), mode_(mode) {}

// The ID callbacks run before the token is encoded, and regardless of the mode. A record break
// returns early because RecordBreak does its own sending.
void CWriteSIF::WriteTxr(uint32_t token, uintptr_t a, uintptr_t b) {
  if (token == TXR_RECORD_BREAK) return RecordBreak();
  if (token == TXR_RECORD_ID && records_ && records_->setId) records_->setId(records_, Pointer<STAVID>(a));
  if (token == TXR_LEVEL_ID && records_ && records_->setLevel)
    records_->setLevel(records_, Pointer<STAVID>(a));

  if (token == TXR_TEXT) {
    Text(Data(a, b));
  } else {
    const SifCodeInfo& row = GetInfoForToken(token);
    if (mode_ == SifMode::kFull || !IsTransient(row.code, row.kind)) WriteToken(row, a, b);
  }
  SendToTarget(kPieceSize);
}

// Forms that write to `out_` themselves return from the switch. The others fill `content` and
// break, so that the single WriteCodeRecord call at the end writes them. Since `content` is local,
// an exception while it is being filled leaves no partial record in `out_`.
void CWriteSIF::WriteToken(const SifCodeInfo& codeInfo, uintptr_t a, uintptr_t b) {
  SifContentWriter content;
  switch (codeInfo.form) {
    case SifForm::kNone:
    case SifForm::kSingleGroup:
      return;
    case SifForm::kPlain:
    case SifForm::kToggle:
      out_.push_back(codeInfo.code);
      if (codeInfo.code == kSifAttribute) out_.push_back(codeInfo.kind);
      return;
    case SifForm::kTableMark:
      if (!record_.inTable) return;
      if (codeInfo.code == kSifEndTable) record_.inTable = false;
      out_.push_back(codeInfo.code);
      return;
    case SifForm::kTab:
      // The token carries a number of tabs: 3 writes the code three times, and 0 writes nothing.
      out_.insert(out_.end(), static_cast<uint32_t>(a), codeInfo.code);
      return;
    case SifForm::kHeading:
      return WriteHeading(a != 0);
    case SifForm::kProximity: {
      bool& text =
          codeInfo.code == kSifParagraphProximity ? record_.textSinceParagraph : record_.textSinceSentence;
      // Writes the mark only if there was text since the previous one of the same type, so
      // repeated marks collapse into one.
      if (text) out_.push_back(codeInfo.code);
      text = false;
      return;
    }

    case SifForm::kByte:
      content.WriteU8(static_cast<uint8_t>(a));
      break;
    case SifForm::kShort:
      content.WriteU16(static_cast<uint16_t>(a));
      break;
    case SifForm::kLong:
      content.WriteU32(static_cast<uint32_t>(a));
      break;
    case SifForm::kId:
      if (a == 0) return;
      content.WriteId(*Pointer<STAVID>(a));
      break;
    case SifForm::kData:
      // Ignore a TXR_COMMENT that is too long.
      if (codeInfo.code == kSifCharacter && static_cast<uint32_t>(b) > kMaxContent) return;
      content.Append(Data(a, b));
      break;

    case SifForm::kBegin:
    case SifForm::kEnd:
      return WriteSpan(codeInfo, a != 0, Pointer<STAVID>(b));
    case SifForm::kGroups:
      return WriteGroups({Pointer<STAVID>(a), a == 0 ? 0 : static_cast<uint32_t>(b)});
    case SifForm::kCharStyle:
      // A null ID ends the style and is stored as a record without content. It is dropped if no
      // style is open.
      if (a == 0 && !record_.styleOpen) return;
      record_.styleOpen = a != 0;
      if (a != 0) content.WriteId(*Pointer<STAVID>(a));
      break;
    case SifForm::kCharFormat:
      return CharFormat(GetStructure<tagTAVCHARA>(a));
    case SifForm::kParaFormat:
      return ParaFormat(GetStructure<tagTAVPARA>(a));
    case SifForm::kLinkBegin:
    case SifForm::kLinkEnd:
      return Link(Pointer<tagTAVLINKA>(a), Pointer<STAVID>(b));
    case SifForm::kNote:
      return Note(GetStructure<tagTAVLINKA>(a));
    case SifForm::kPicture:
      content.WriteId(GetStructure<STAVID>(a));
      WriteNonzeroMembers(content, kPictureMembers, b ? Pointer<void>(b) : &kNoPicture);
      break;
    case SifForm::kControl:
      WriteControl(content, GetStructure<tagTAVCONTROLA>(a));
      break;

    case SifForm::kBeginTable:
      // Tables don't nest: a second begin is ignored until the end of the table resets the flag.
      if (std::exchange(record_.inTable, true)) return;
      break;
    case SifForm::kTableFormat: {
      if (!record_.inTable) return;
      const auto& format = GetStructure<tagTAVTABLE>(a);
      content.WriteU32(format.mask);
      WriteMembers(content, kTableMembers, format.mask, &format);
      break;
    }
    case SifForm::kCell:
      if (!record_.inTable) return;
      WriteCell(content, static_cast<uint32_t>(a));
      break;
    case SifForm::kCellFormat: {
      if (!record_.inTable) return;
      const auto& format = GetStructure<tagTAVCELL>(a);
      content.WriteU32(format.mask);
      WriteMembers(content, kCellMembers, format.mask, &format);
      break;
    }
  }
  WriteCodeRecord(codeInfo.code, codeInfo.kind, content.Get());
}

void CWriteSIF::RecordBreak() {
  if (!records_ || !records_->recordBreak) return;
  // The text and its popup blocks must reach the target before the callback ends the record. If
  // the target cancels here, the callback isn't called and the state of the record is kept.
  Flush();
  records_->recordBreak(records_);
  fields_.clear();
  highlighters_.clear();
  // Also restarts the block numbers and forgets the character format, so the next record states
  // its format in full.
  record_ = {};
}

void CWriteSIF::Text(Bytes text) {
  if (text.empty()) return;
  record_.textSinceParagraph = record_.textSinceSentence = true;
  // Replace control characters with blanks. Otherwise, they would be read as codes, and the characters after
  // them as the content of these codes.
  const uint8_t* at = text.data();
  const uint8_t* const end = at + text.size();
  while (true) {
    const size_t run = GetTextRunLength(at, end);
    out_.insert(out_.end(), at, at + run);
    at += run;
    // Test for the end before adding a blank, because a run that reaches the end has no control
    // character after it. Each control character becomes one blank, so the length of the text
    // doesn't change.
    if (at == end) return;
    out_.push_back(' ');
    ++at;
  }
}

// The same code begins and ends the heading, so only its position tells them apart. Therefore, a
// record gets at most one begin and one end, and an end without a begin is dropped.
void CWriteSIF::WriteHeading(bool begin) {
  bool& done = begin ? record_.headingBegun : record_.headingEnded;
  if (done || (!begin && !record_.headingBegun)) return;
  done = true;
  out_.push_back(kSifHeading);
}

// Spans are matched by ID and not by nesting, so they may overlap and end in any order. A begin
// for an open ID and an end for one that isn't open are ignored.
void CWriteSIF::WriteSpan(const SifCodeInfo& codeInfo, bool begin, const STAVID* id) {
  if (!id || IsNone(*id)) return;
  std::vector<STAVID>& open = codeInfo.token == TXR_FIELD ? fields_ : highlighters_;
  const auto found = std::find(open.begin(), open.end(), *id);
  if (begin == (found != open.end())) return;
  if (begin) {
    open.push_back(*id);
  } else {
    open.erase(found);
  }
  uint8_t content[kMaxCompressedId];
  // `codeInfo` is the row of the begin code, and the kind of the end code is one higher: 0 and 1
  // for fields, 2 and 3 for highlighters.
  WriteCodeRecord(codeInfo.code, begin ? codeInfo.kind : codeInfo.kind + 1,
                  Bytes(content, Srv_CompressID(content, *id)));
}

void CWriteSIF::WriteGroups(std::span<const STAVID> ids) {
  while (!ids.empty()) {
    SifContentWriter content;
    // Starts another record when fewer than 18 bytes are left: at 109 bytes one more ID is added,
    // at 110 it goes to the next record. An empty record has room, so each pass takes at least one
    // ID.
    while (!ids.empty() && kMaxGroupContent - content.Size() >= 18) {
      content.WriteId(ids.front());
      ids = ids.subspan(1);
    }
    WriteCodeRecord(kSifGroups, 0, content.Get());
  }
}

// Writes only the differences from the previous format. An attribute can be on, off or not given,
// so both the mask bit and the value are compared. For bit 0, going from on to off writes kind 2,
// and then leaving it out writes kind 3.
void CWriteSIF::CharFormat(const tagTAVCHARA& format) {
  tagTAVCHARA& last = record_.format;
  for (int bit = 0; bit < 8; ++bit) {
    const uint32_t mask = 1u << bit;
    const bool given = format.mask & mask;
    if (given == !!(last.mask & mask) &&
        (!given || GetAttributeState(format, bit) == GetAttributeState(last, bit))) {
      continue;
    }
    out_.push_back(kSifAttribute);
    out_.push_back(given ? GetAttributeKind(bit, GetAttributeState(format, bit))
                         : static_cast<uint8_t>(3 * bit + 3));
  }
  for (const SifMember& member : kCharMembers) {
    const bool given = format.mask & member.mask;
    if (given == !!(last.mask & member.mask) && (!given || IsSameMember(member, format, last))) continue;
    SifContentWriter content;
    // A member that is no longer given is written without content, which distinguishes it from a
    // new value.
    if (given) WriteMember(content, member, &format);
    WriteCodeRecord(kSifCharacter, member.kind, content.Get());
  }
  last = format;
}

// Unlike CharFormat, this keeps no previous format: each member in the mask is written every time.
void CWriteSIF::ParaFormat(const tagTAVPARA& format) {
  for (const SifMember& member : kParaMembers) {
    if (!(format.mask & member.mask)) continue;
    SifContentWriter content;
    WriteMember(content, member, &format);
    WriteCodeRecord(kSifParagraph, member.kind, content.Get());
  }
}

// A null `link` ends the open link, and is ignored if there is none.
void CWriteSIF::Link(const tagTAVLINKA* link, const STAVID* style) {
  if (!link) {
    if (std::exchange(record_.linkOpen, false)) WriteCodeRecord(kSifLink, 0, {});
    return;
  }
  SifContentWriter content;
  content.WriteId(style ? *style : STAVID{});
  const std::string_view name = GetTypeName(*link);
  if (const int type = GetLinkType(name); type >= 0) {
    // This byte takes the place of the name length that WriteName would write, and announces a
    // type number instead of a name.
    content.WriteU8(0x81);
    content.WriteU8(static_cast<uint8_t>(type));
  } else {
    WriteName(content, name);
  }
  WriteWithBlock(1, std::move(content), *link);
  // Set last, because WriteWithBlock can throw, and then no link was begun.
  record_.linkOpen = true;
}

void CWriteSIF::Note(const tagTAVLINKA& note) {
  SifContentWriter content;
  const std::string_view name = GetTypeName(note);
  if (EqualIgnoringAsciiCase(name, "Popup")) {
    content.WriteU8(0x80);
  } else {
    WriteName(content, name);
  }
  WriteWithBlock(2, std::move(content), note);
}

// Writes the link record now and keeps the popup text for the end of the record. Both share a
// block number, counted from 1 in each record; 0 means that there is no popup text.
void CWriteSIF::WriteWithBlock(uint8_t kind, SifContentWriter content, const tagTAVLINKA& link) {
  const std::vector<uint8_t> text = CopyAsBlockContent(
      Data(reinterpret_cast<uintptr_t>(link.content), link.contentLength), mode_ == SifMode::kFull);
  uint16_t block = 0;
  if (!text.empty()) {
    if (record_.lastBlock == UINT16_MAX) CException::Throw(TAV_FAILED, msg::kInvalidData);
    block = static_cast<uint16_t>(record_.lastBlock + 1);
  }
  WriteTarget(content, block, link);
  WriteCodeRecord(kSifLink, kind, content.Get());
  if (block == 0) return;
  // Use up the number only after the link record is in `out_`. If WriteCodeRecord throws, neither
  // a gap nor a block without a link remains.
  record_.lastBlock = block;
  AppendBlock(record_.blocks, block, text);
}

// Lengths below 0x80 take one byte. Longer ones take two, high byte first, with the top bit set:
// 300 is 0x012C and becomes 0x81 0x2C. The size is checked first so that nothing is written on
// failure.
void CWriteSIF::WriteCodeRecord(uint8_t code, uint8_t kind, Bytes content) {
  if (content.size() > kMaxContent) CException::Throw(TAV_FAILED, msg::kInvalidData);
  out_.push_back(code);
  out_.push_back(kind);
  if (content.size() >= 0x80) out_.push_back(static_cast<uint8_t>(0x80 | content.size() >> 8));
  out_.push_back(static_cast<uint8_t>(content.size()));
  out_.insert(out_.end(), content.begin(), content.end());
}

// Bypasses `record_`, so codes in these bytes don't affect which later tokens are considered
// redundant.
void CWriteSIF::WriteBlock(Bytes sif) {
  out_.insert(out_.end(), sif.begin(), sif.end());
  SendToTarget(kPieceSize);
}

void CWriteSIF::Finish() {
  if (canceled_) CException::Throw(TAV_FAILED, msg::kCanceled);
  Flush();
}

// The blocks move to `out_` before sending, so they aren't added twice if the target cancels and
// Flush is called again.
void CWriteSIF::Flush() {
  out_.insert(out_.end(), record_.blocks.begin(), record_.blocks.end());
  record_.blocks.clear();
  SendToTarget(1);
}

// Sends pieces to the target until fewer than `minSize` bytes are left.
void CWriteSIF::SendToTarget(size_t minSize) {
  // With 1,300 bytes pending, a minimum of 512 sends two pieces and keeps 276 bytes, while a
  // minimum of 1 sends these too. A minimum of 0 would never end the loop.
  while (out_.size() - sent_ >= minSize) {
    const size_t count = std::min(out_.size() - sent_, kPieceSize);
    canceled_ = true;  // remains true if the target throws an exception
    if (target_->write(target_, &out_[sent_], static_cast<uint32_t>(count)) == 0)
      CException::Throw(TAV_FAILED, msg::kCanceled);
    canceled_ = false;
    sent_ += count;
  }
  // Skipped when the target cancels. `sent_` then still marks the accepted bytes, so the next call
  // resumes with the rejected piece.
  out_.erase(out_.begin(), out_.begin() + static_cast<ptrdiff_t>(sent_));
  sent_ = 0;
}

}  // namespace common
