/*
 * Walks through stored record text and passes what it finds to a callback function as tokens.
 * `Run` takes items from the iterator, `HandleItem` looks up the form of each and picks the method
 * that decodes its content, and all tokens leave through `Send`, which goes silent once the
 * callback has returned 0. Character formatting is sent again in full after each change. Paragraph
 * formatting is collected instead, and sent before the next paragraph end, table mark or block
 * code, or at the end of the text. Popup blocks are jumped over, and links and notes look up their
 * text in them by number.
 */
#include "common/record_text_parser.h"

#include <cstddef>
#include <optional>
#include <utility>

#include "common/exception.h"
#include "common/popup_sections_in_record_text.h"
#include "common/record_text_token_table.h"
#include "common/text_attribute_serialization.h"
#include "language/enu/strings.h"

namespace common {
namespace {

// Longest text in a single TXR_TEXT token. `SendText` splits longer runs, so 1300 characters
// arrive as 512, 512 and 276.
constexpr size_t kMaxText = 512;
constexpr size_t kMaxGroups = 128;

template <typename T>
uintptr_t ToArgument(const T* pointer) {
  return reinterpret_cast<uintptr_t>(pointer);
}
// Widens through `intptr_t` to keep the sign: a stored 0xFFFF that `ReadI16` has read reaches the
// client as -1, not as 65535.
uintptr_t ToArgument(int32_t number) {
  return static_cast<uintptr_t>(static_cast<intptr_t>(number));
}

// Packs a cell into one argument: the low bytes of two 16-bit numbers go to bits 24-31 and 16-23,
// and two flags to bits 1 and 0. The content 2 0 1 0 1 1 becomes 0x02010003.
uint32_t ReadCell(SifContent& content) {
  uint32_t cell = static_cast<uint32_t>(content.ReadU16()) << 24;
  cell |= (content.ReadU16() & 0xFFu) << 16;
  if (content.ReadU8()) cell |= 2;
  if (content.ReadU8()) cell |= 1;
  return cell;
}

class Reader {
 public:
  Reader(TXRPROC proc, void* context, Bytes text) : proc_(proc), context_(context), walk_(text) {
    charFormat_.size = sizeof charFormat_;
    paraFormat_.size = sizeof paraFormat_;
  }

  // Returns false if the callback function has stopped the reader.
  bool Run() {
    for (SifItem item; !stopped_ && walk_.Next(item);) HandleItem(item);
    // Comes before the check for truncation, so that the client gets the paragraph members read so
    // far even if the text turns out to be damaged.
    if (!stopped_) SendParaFormat();
    if (!stopped_ && walk_.IsTruncated()) CException::Throw(TAV_FAILED, msg::kDamagedText);
    return !stopped_;
  }

 private:
  // Does nothing once the callback has returned 0. Methods that send several tokens in a row, such
  // as `SendLink`, therefore needn't check for this between them.
  void Send(uint32_t token, uintptr_t a = 0, uintptr_t b = 0) {
    if (!stopped_) stopped_ = proc_(context_, token, a, b) == 0;
  }
  void Send(uint32_t token, Bytes data) { Send(token, ToArgument(data.data()), data.size()); }

  void HandleItem(const SifItem& item);
  void SendText(Bytes text);
  void SendToggle(const SifCodeInfo& row);
  void SendHeading();
  void ReadAttribute(uint8_t kind);
  void ReadCharFormat(const SifItem& item);
  void ReadParaFormat(const SifItem& item);
  void SendParaFormat();
  void SendGroups(Bytes content);
  void SendLink(const SifCodeInfo& row, SifContent content);
  void SendPicture(SifContent content);
  template <typename Format>
  void SendFormat(uint32_t token, std::span<const SifMember> members, SifContent content);
  void SkipBlock(const SifItem& item);

  // If `text` has a null pointer, no block with this number has been found.
  struct Content {
    Bytes text;
    bool hasHit = false;
  };
  const Content* FindContent(uint16_t number);

  TXRPROC proc_;
  void* context_;
  RecordTextIterator walk_;
  bool stopped_ = false;

  tagTAVCHARA charFormat_{};
  tagTAVPARA paraFormat_{};  // `mask` selects the members that have been read, but not sent to the client yet
  int headingMarks_ = 0;
  bool inHit_ = false;
  bool inKeyWords_ = false;

  bool areContentsKnown_ = false;
  std::vector<Content> contents_;  // the popup text of links and notes; the index is the number of the block
                                   // that contains it
};

void Reader::HandleItem(const SifItem& item) {
  if (item.code == kSifText) return SendText(item.content);
  if (item.code == kSifBlock) return SkipBlock(item);
  // This code is reserved. Its content is ordinary record text, so continue with the first item in it.
  if (item.code == kSifBlock + 1) return walk_.GoTo(item.content.data());

  const SifCodeInfo& row = GetInfoForCode(item.code, item.kind);
  SifContent content(item.content);
  switch (row.form) {
    case SifForm::kNone:
    case SifForm::kControl:
      if (item.code == kSifAttribute) ReadAttribute(item.kind);
      return;
    case SifForm::kTableMark:
      SendParaFormat();
      return Send(row.token);
    case SifForm::kPlain:
      if (row.token == TXR_END_PARA) SendParaFormat();
      return Send(row.token);
    case SifForm::kProximity:
      return Send(row.token);
    case SifForm::kTab:
      return Send(row.token, 1);
    case SifForm::kToggle:
      return SendToggle(row);
    case SifForm::kHeading:
      return SendHeading();
    case SifForm::kByte:
      return Send(row.token, content.ReadU8());
    case SifForm::kShort:
      return Send(row.token, ToArgument(content.ReadI16()));
    case SifForm::kLong:
      return Send(row.token, content.ReadU32());
    case SifForm::kData:
      return Send(row.token, item.content);
    case SifForm::kId: {
      // The ID is a local variable, as are the structures for links, pictures and tables. Pointers
      // to them are only valid until the callback returns.
      const STAVID id = content.ReadId();
      return Send(row.token, ToArgument(&id));
    }
    case SifForm::kBegin:
    case SifForm::kEnd: {
      const STAVID id = content.ReadId();
      return Send(row.token, row.form == SifForm::kBegin, ToArgument(&id));
    }
    case SifForm::kGroups:
      return SendGroups(item.content);
    case SifForm::kSingleGroup: {
      const STAVID id = content.ReadId();
      return Send(row.token, ToArgument(&id), 1);
    }
    case SifForm::kCharStyle: {
      // Empty content is sent as argument 0, which the client can tell from a pointer to an ID.
      if (content.Remaining() == 0) return Send(row.token);
      const STAVID id = content.ReadId();
      return Send(row.token, ToArgument(&id));
    }
    case SifForm::kCharFormat:
      return ReadCharFormat(item);
    case SifForm::kParaFormat:
      return ReadParaFormat(item);
    case SifForm::kLinkEnd:
      return Send(row.token);
    case SifForm::kLinkBegin:
    case SifForm::kNote:
      return SendLink(row, content);
    case SifForm::kPicture:
      return SendPicture(content);
    case SifForm::kBeginTable:
      return Send(row.token);
    case SifForm::kTableFormat:
      return SendFormat<tagTAVTABLE>(row.token, kTableMembers, content);
    case SifForm::kCell:
      return Send(row.token, ReadCell(content));
    case SifForm::kCellFormat:
      return SendFormat<tagTAVCELL>(row.token, kCellMembers, content);
  }
}

void Reader::SendText(Bytes text) {
  while (!text.empty() && !stopped_) {
    const Bytes part = text.first(std::min(text.size(), kMaxText));
    Send(TXR_TEXT, part);
    text = text.subspan(part.size());
  }
}

// The stored code is the same for start and end, so whether it switches on or off depends on how
// many came before. Each of the two tokens has its own state.
void Reader::SendToggle(const SifCodeInfo& row) {
  bool& on = row.token == TXR_SPAN_A ? inHit_ : inKeyWords_;
  on = !on;
  Send(row.token, on);
}

// A record has only one heading. After its start and end have been sent, all further heading codes are
// ignored.
void Reader::SendHeading() {
  if (headingMarks_ == 2) return;
  ++headingMarks_;
  Send(TXR_CUSTOM_HEADING, headingMarks_ == 1);
}

// Each of eight attributes has three consecutive kinds, starting at 1. Kind 3 gives bit 0 and
// state 2, so bold is no longer set; kind 7 gives bit 2 and state 0, which turns underline on.
void Reader::ReadAttribute(uint8_t kind) {
  int bit = (kind - 1) / 3;
  int state = (kind - 1) % 3;  // 0 on, 1 off, 2 not set
  if (kind == kSifDoubleUnderline) {
    bit = 2;
    state = 0;
  } else if (kind == 0 || bit >= 8) {
    return;
  }
  // Relies on the eight one-byte members following each other from `bold` on, in the order of
  // their mask bits.
  uint8_t& value = reinterpret_cast<uint8_t*>(&charFormat_)[offsetof(tagTAVCHARA, bold) + bit];
  value = kind == kSifDoubleUnderline ? 2 : state == 0;
  const uint32_t mask = 1u << bit;
  charFormat_.mask = state == 2 ? charFormat_.mask & ~mask : charFormat_.mask | mask;
  Send(TXR_CHARFORMAT, ToArgument(&charFormat_));
}

void Reader::ReadCharFormat(const SifItem& item) {
  // Kinds count from 1. Only kinds that `GetInfoForCode` maps to `kCharFormat` get here, so this
  // form must not be given to kind 0 or to kinds beyond the table.
  const SifMember& member = kCharMembers[item.kind - 1u];
  if (item.content.empty()) {
    charFormat_.mask &= ~member.mask;
  } else {
    SifContent content(item.content);
    ReadMember(content, member, &charFormat_);
    charFormat_.mask |= member.mask;
  }
  Send(TXR_CHARFORMAT, ToArgument(&charFormat_));
}

void Reader::ReadParaFormat(const SifItem& item) {
  // Doesn't stop at the first match, because several members can share a kind. Nothing is sent
  // here; the mask records what `SendParaFormat` has to send.
  for (const SifMember& member : kParaMembers) {
    if (member.kind != item.kind) continue;
    SifContent content(item.content);
    ReadMember(content, member, &paraFormat_);
    paraFormat_.mask |= member.mask;
  }
}

void Reader::SendParaFormat() {
  if (paraFormat_.mask == 0) return;
  Send(TXR_PARAFORMAT, ToArgument(&paraFormat_));
  paraFormat_.mask = 0;
}

void Reader::SendGroups(Bytes content) {
  const std::vector<STAVID> ids = ReadIds(content);
  // Splits long lists: 300 IDs are sent as 128, 128 and 44.
  for (size_t i = 0; i < ids.size(); i += kMaxGroups) {
    Send(TXR_GROUP, ToArgument(&ids[i]), std::min(ids.size() - i, kMaxGroups));
  }
}

// The content consists of the style (links only), the type, the number of the popup block, and the
// data with its length. A type below 0x80 is the length of a name that follows. Otherwise a type
// number follows, except in a note with type 0x80, which is always "Popup".
void Reader::SendLink(const SifCodeInfo& row, SifContent content) {
  const bool isNote = row.form == SifForm::kNote;
  const STAVID style = isNote ? STAVID{} : content.ReadId();

  tagTAVLINKA link{};
  link.size = sizeof link;
  const uint8_t type = content.ReadU8();
  std::string_view name;
  if (type == 0x80 && isNote) {
    name = "Popup";
  } else if (type >= 0x80) {
    name = GetLinkName(content.ReadU8());
  } else {
    const Bytes stored = content.ReadBytes(type);
    name = {reinterpret_cast<const char*>(stored.data()), stored.size()};
  }
  // `link` is zeroed and the last byte is left alone, so even a name that has been cut off is
  // terminated.
  name.copy(link.typeName, sizeof link.typeName - 1);

  const uint16_t block = content.ReadU16();
  const Content* const text = block == 0 ? nullptr : FindContent(block);
  const Bytes data = content.ReadBytes(content.ReadU16());
  link.dataLength = static_cast<uint32_t>(data.size());
  link.data = data.data();
  if (text) {
    link.contentLength = static_cast<uint32_t>(text->text.size());
    link.content = text->text.data();
  }

  // If the popup text contains a hit, the link or note itself is marked as a hit.
  const bool hasHit = text && text->hasHit;
  // Within a hit, the order is different: the link is sent first, then the hit is ended and
  // started again. Either way the client ends up in the state that `inHit_` describes.
  if (hasHit && !inHit_) Send(TXR_SPAN_A, 1);
  Send(row.token, ToArgument(&link), IsNone(style) ? 0 : ToArgument(&style));
  if (hasHit) Send(TXR_SPAN_A, 0);
  if (hasHit && inHit_) Send(TXR_SPAN_A, 1);
}

void Reader::SendPicture(SifContent content) {
  const STAVID id = content.ReadId();
  tagTAVXPICTURE picture{};
  picture.size = sizeof picture;
  const uint32_t mask = content.ReadU8();
  ReadMembers(content, kPictureMembers, mask, &picture);
  Send(TXR_PICTURE, ToArgument(&id), ToArgument(&picture));
}

template <typename Format>
void Reader::SendFormat(uint32_t token, std::span<const SifMember> members, SifContent content) {
  Format format{};
  format.size = sizeof format;
  format.mask = content.ReadU32();
  ReadMembers(content, members, format.mask, &format);
  Send(token, ToArgument(&format));
}

// Only a start code causes a jump. An end code that the walk meets by itself, as after a block
// with a wrong length, is passed over without a token.
void Reader::SkipBlock(const SifItem& item) {
  SendParaFormat();
  if (item.kind != 0) return;
  const std::optional<SifBlock> block = ReadBlock(item, walk_.Remaining());
  if (!block) CException::Throw(TAV_FAILED, msg::kDamagedText);
  walk_.GoTo(block->end);
}

const Reader::Content* Reader::FindContent(uint16_t number) {
  // Scans the rest of the text once, at the first link or note that refers to a block. `contents_`
  // doesn't change afterwards, so the returned pointers stay valid.
  if (!std::exchange(areContentsKnown_, true)) {
    RecordTextIterator walk = walk_;  // blocks are stored after the links that refer to them
    for (SifItem item; walk.Next(item);) {
      if (item.code != kSifBlock || item.kind != 0) continue;
      const std::optional<SifBlock> block = ReadBlock(item, walk.Remaining());
      // Ends the scan without an error; blocks found so far remain usable. `SkipBlock` throws if
      // the main walk reaches the damaged block.
      if (!block) break;
      if (contents_.size() <= block->number) contents_.resize(block->number + 1u);
      Content& content = contents_[block->number];
      // If a number occurs twice, the first block wins. Blocks nested in another aren't entered,
      // since their numbers can repeat those outside.
      if (!content.text.data()) content = {block->content, HasHit(block->content)};
      walk.GoTo(block->end);
    }
  }
  const bool known = number < contents_.size() && contents_[number].text.data();
  return known ? &contents_[number] : nullptr;
}

std::vector<uint8_t> Join(std::span<const Bytes> buffers) {
  std::vector<uint8_t> joined;
  size_t size = 0;
  for (const Bytes buffer : buffers) size += buffer.size();
  joined.reserve(size);
  for (const Bytes buffer : buffers) joined.insert(joined.end(), buffer.begin(), buffer.end());
  return joined;
}

}  // namespace

CReadSIF::CReadSIF(TXRPROC proc, void* context, Bytes text) : stopped_(!Reader(proc, context, text).Run()) {}

// A code can straddle two buffers, so they are joined first. The joined copy only exists until
// this constructor is done, and pointers in tokens don't outlive it. A single buffer is used in
// place.
CReadSIF::CReadSIF(TXRPROC proc, void* context, std::span<const Bytes> buffers)
    : CReadSIF(proc, context, buffers.size() == 1 ? buffers.front() : Bytes(Join(buffers))) {}

}  // namespace common
