// The part of `DocumentEncoder6` that writes line ends, links and notes, and assembles the document.
#include "filters/wordperfect/wp6/export_filter.h"

#include "filters/wordperfect/shared/date_formats.h"
#include "filters/wordperfect/wp6/document_encoder.h"
#include "platform/code_page.h"

namespace wp::v6 {
namespace {

// Turns line ends, tabs, links, generated text and notes into groups of codes, and puts the
// packets and the text together at the end. Nearly all codes pass through `WriteWPCode`, which
// frames data that `MakePacketList` or `WithoutData` has started. Text of notes, comments, headers
// and footers goes into packets, and the body refers to them by number, so a packet must be added
// before the code that names it. `WriteDocument` comes last, when the packets are complete.
constexpr DocumentEncoderBase::Traits kTraits{.version = Version::k6,
                                              .initialFontSize = 240,
                                              .hardSpace = kHardSpaceCode,
                                              .softHyphen = kSoftHyphenCode,
                                              .blank = kSoftSpace,
                                              .extendedCharacter = kExtendedCharacter,
                                              .attributeOn = kAttributeOn,
                                              .attributeOff = kAttributeOff,
                                              .hasIndents = true,
                                              .stylesReplaceFormats = true,
                                              .linkText = ""};

constexpr uint8_t kHypertextStyle = 23;  // number of a built-in WordPerfect style

// The zero is the size of the permanent data. `flags` must not contain `kNamesPackets`, because no
// packet count is written here.
ByteWriter WithoutData(uint8_t flags) {
  return ByteWriter().U8(flags).U16(0);
}

// Returns the codes that display a number. `digits` is the number as it was last displayed.
ByteWriter NumberDisplay(uint8_t subfunction, std::string_view digits) {
  ByteWriter out;
  WriteWPCode(out, kNumberGroup, subfunction, ByteWriter().U8(0).U16(1).Zeros(2));
  WriteWPCode(out.Append(digits), kNumberGroup, subfunction + 1, WithoutData(kPaired));
  return out;
}

ByteWriter OutFootnoteNum(std::string_view digits) {
  ByteWriter out;
  // An attribute code has a fixed length and ends with the byte that begins it, so `kAttributeOn`
  // is written on both sides of `kSuperscript`.
  out.U8s({kAttributeOn, kSuperscript, kAttributeOn}).Append(NumberDisplay(kNoteNumberBegin, digits));
  return out.U8s({kAttributeOff, kSuperscript, kAttributeOff});
}

}  // namespace

std::unique_ptr<DocumentEncoderBase> WP6xToFilter::MakeEncoder() {
  return std::make_unique<DocumentEncoder6>(*this, out_,
                                            flt::FltOptGetInt(Options(), "Apply Special Styles", 0) != 0);
}

void WriteWPCode(ByteWriter& out, Code code, uint8_t subfunction, std::string_view data) {
  // The size counts the whole group: 7 bytes for the two code bytes, the subfunction and both size
  // fields, plus the data. Three bytes of data give 10. As the field has 16 bits, the data must
  // not exceed 65528 bytes.
  const size_t size = data.size() + kGroupFrameSize;
  out.U8(code).U8(subfunction).U16(size).Append(data).U16(size).U8(code);
}

void WriteStyleCodes(ByteWriter& out, uint8_t subfunction, uint8_t flags, uint16_t packetNumber,
                     std::string_view data) {
  WriteWPCode(out, kStyleGroup, subfunction,
              MakePacketList(flags, {packetNumber}).U16(data.size()).Append(data));
  WriteWPCode(out, kStyleGroup, subfunction + 1, WithoutData(kPaired));
}

ByteWriter MakePacketList(uint8_t flags, std::initializer_list<uint16_t> packetNumbers) {
  ByteWriter data;
  // The count is a single byte, so at most 255 numbers fit. The caller still has to append the
  // size of the permanent data, even if it is 0.
  data.U8(kNamesPackets | flags).U8(packetNumbers.size());
  for (const uint16_t packet : packetNumbers) data.U16(packet);
  return data;
}

ByteWriter EncodeAsWords(std::string_view text) {
  ByteWriter words;
  // The unsigned type keeps bytes from 0x80 on at 128 to 255. A signed char would become negative
  // and fill the high byte of the word.
  for (const uint8_t byte : text) words.U16(byte);
  return words.U16(0);
}

DocumentEncoder6::DocumentEncoder6(const flt::CFilter& filter, flt::OutputFile& output,
                                   bool appliesSpecialStyles)
    : DocumentEncoderBase(filter, output, kTraits), packets_(output) {
  // Runs in the body of the constructor because the packets and maps must exist before styles are
  // added to them.
  if (appliesSpecialStyles) DefineSpecialStyles();
}

// An empty result means that the code wasn't handled here, which differs from the result 0.
std::optional<int32_t> DocumentEncoder6::ProcessSpecialCode(const flt::Code& code) {
  switch (code.code) {
    case TF_TITLE:
      return 0;
    case TF_DEFINE_LINK_STYLE:
      return filter_.TavFltWriteCode(code);
    case TF_OK_BRIXA_OBJECT:
      if (FLTOBJECTDEF* const block = code.NumberAs<FLTOBJECTDEF>()) {
        block->flags |= FLTOBJECT_WANTS_SIZE;
        block->format = "WP2";
      }
      return 0;
    default:
      return std::nullopt;
  }
}

void DocumentEncoder6::WriteDocument(OutputBuffer& body) {
  // Checked before anything is copied. The index stores offsets in 32 bits.
  FailIfTooLarge(packets_.GetTextOffset() + body.Size(), UINT32_MAX);
  packets_.CopyToOutput();
  body.CopyToOutput();
}

uint16_t DocumentEncoder6::ReservePacket(PacketType type, uint8_t flags) {
  FailIfTooLarge(packets_.Count() + 1, PacketList::kMaxPackets);
  return packets_.ReservePacket(type, flags);
}

// Reserving and writing are separate steps so that a packet can contain its own number, as a style
// packet does.
uint16_t DocumentEncoder6::AddPacket(PacketType type, uint8_t flags, std::string_view bytes) {
  const uint16_t number = ReservePacket(type, flags);
  packets_.WritePacket(number, bytes);
  return number;
}

uint16_t& DocumentEncoder6::FindNamedPacket(PacketType type, std::string_view name) {
  // A new key gets the number 0, which no packet has. `GetPID` takes it as "not yet added" and
  // stores the real number through this reference, which stays valid while other entries are
  // added.
  return namedPackets_[{type, platform::ToLower(name)}];
}

// WordPerfect recalculates the position of each tab. Other programs rely on the stored position if the tab is
// at the start of a line.
void DocumentEncoder6::WriteTab(ByteWriter& out, const tagTAVTAB& stop) {
  constexpr uint8_t kLeftTab = 0x11, kCentered = 0x40, kFlushRight = 0x80, kHasLeader = 0x02;
  const uint8_t leader = stop.kind & kLeaderBits ? kHasLeader : 0;
  // Only centered and flush-right tabs keep the leader: with one, they become 0x42 and 0x82.
  const uint8_t kind = stop.position == kTabInMiddle      ? kCentered | leader
                       : stop.position == kTabAtRightEdge ? kFlushRight | leader
                                                          : kLeftTab;
  ByteWriter data = WithoutData(0);
  // The stored position includes the page margin. Tabs of other kinds, and those at 0 or below,
  // store none.
  if (stop.position > 0 && kind == kLeftTab) data.Length(ToUnits(stop.position) + kPageMargin);
  WriteWPCode(out, kTabGroup, kind, data);
}

void DocumentEncoder6::EndLine(ByteWriter& out, Break kind) {
  const bool isStyled = kind == Break::kLine && lineBreakStyle_;
  if (isStyled) BeginStyle(out, *lineBreakStyle_);
  out.U8(kind == Break::kPage ? kHardPage : kHardReturn);
  if (isStyled) EndStyle(out, *lineBreakStyle_);
}

// Returns a unique name for a bookmark. A name that is too long, or already in use for another bookmark, gets
// a number at its end.
const std::string& DocumentEncoder6::GetShortBookmark(std::string_view name) {
  // The key ignores case. A name seen before returns its earlier form, so a link and its bookmark
  // agree whichever comes first.
  const auto [entry, isNew] = shortBookmarks_.try_emplace(platform::ToLower(name), name);
  std::string& form = entry->second;
  // The length is tested first, so a form that is too long is never recorded as used. Each attempt
  // shortens the original name, so endings don't pile up. If a name of 45 characters is the
  // twelfth entry, it keeps 35 characters and gets "~12", 38 in all.
  for (size_t number = shortBookmarks_.size();
       isNew && (form.size() > kMaxBookmarkLength || !usedBookmarks_.insert(platform::ToLower(form)).second);
       ++number) {
    const std::string ending = "~" + std::to_string(number);
    form = std::string(name.substr(0, kMaxBookmarkLength - ending.size())) + ending;
  }
  return form;
}

void DocumentEncoder6::Destination(ByteWriter& out, std::string_view name) {
  constexpr size_t kSize = 82;
  // The longest name fills the packet exactly: 4 bytes before it, 38 words and the zero word make
  // 82.
  const ByteWriter packet =
      ByteWriter().Zeros(kBookmarkNameAt).Append(EncodeAsWords(GetShortBookmark(name))).ZerosUpTo(kSize);
  WriteWPCode(out, kCharacterGroup, kBookmark,
              MakePacketList(0, {AddPacket(kBookmarkPacket, 0, packet)}).U16(0));
}

void DocumentEncoder6::BeginLink(ByteWriter& out, std::string_view destination) {
  const std::string& name = GetShortBookmark(destination);
  // Links to the same bookmark share one target packet.
  const uint16_t target = GetPID(kLinkTargetPacket, 0, name, [&] { return EncodeAsWords(name); });
  WriteWPCode(out, kCharacterGroup, kLinkBegin, MakePacketList(kEncased, {0, target}).U16(1).U8(1));
  // The style is selected by its built-in number in the data, so the packet number is 0. It starts
  // between the two codes that begin the link, and `EndLink` ends it between the two that end the
  // link.
  WriteStyleCodes(out, kCharacterStyleOn, kEncased, 0, ByteWriter().U16(0).U8(kHypertextStyle));
  WriteWPCode(out, kCharacterGroup, kLinkBegun, WithoutData(kEncased));
}

void DocumentEncoder6::EndLink(ByteWriter& out) {
  WriteWPCode(out, kCharacterGroup, kLinkEnd, WithoutData(kEncased));
  WriteStyleCodes(out, kCharacterStyleOff, kEncased, 0, ByteWriter().U16(0).U8(kHypertextStyle));
  WriteWPCode(out, kCharacterGroup, kLinkEnded, WithoutData(kEncased));
}

void DocumentEncoder6::Generate(ByteWriter& out, uintptr_t kind) {
  // Encloses the current value in a pair of codes. A file name gets no text between them, and an
  // unknown kind writes nothing at all.
  const auto write = [&](uint8_t subfunction, std::string_view data) {
    WriteWPCode(out, kCharacterGroup, subfunction, data);
    if (kind == kPageNumber) out.Append(NumberDisplay(kPageNumberBegin, "1"));
    if (kind == kDate) Text(out, FormatDate("3 1, 4", platform::GetDateTime()));
    WriteWPCode(out, kCharacterGroup, subfunction + 1, WithoutData(kPaired));
  };
  if (kind == kPageNumber) write(kPageNumberOn, WithoutData(kPaired));
  if (kind == kDate) write(kDateOn, MakePacketList(kPaired, {0}).U16(0));
  if (kind == kFileName) write(kFileNameOn, MakePacketList(kPaired, {0}).U16(1).U8(1));
}

ByteWriter DocumentEncoder6::GetNoteNumber() const {
  // `Attach` searches for exactly these bytes, so they must be the same at every call.
  return OutFootnoteNum("");
}

bool DocumentEncoder6::Attach(ByteWriter& out, SideText kind, std::string_view text) {
  constexpr uint8_t kTextFlags = 6, kOnAllPages = 3;
  constexpr uint32_t kTextAt = 10;
  const bool hasNumber = text.find(GetNoteNumber().Bytes()) != text.npos;
  // A footnote whose text doesn't display its number gets the number at its end.
  const ByteWriter ending = kind == SideText::kFootnote && !hasNumber ? GetNoteNumber() : ByteWriter();
  // The block starts at 10, after the 2-byte count and two 4-byte fields. Its size must include
  // the added number.
  const uint16_t packet = AddPacket(
      kTextPacket, kTextFlags,
      ByteWriter().U16(1).U32(kTextAt).U32(text.size() + ending.Size()).Append(text).Append(ending));
  if (kind == SideText::kFootnote) {
    WriteWPCode(out, kNoteGroup, kFootnoteOn, MakePacketList(kPaired, {packet}).U16(0));
    // The body shows the actual count, from 1 on, whereas the number inside the note's own text
    // has no digits.
    out.Append(OutFootnoteNum(std::to_string(++noteCount_)));
    WriteWPCode(out, kNoteGroup, kFootnoteOff, WithoutData(kPaired));
  } else if (kind == SideText::kComment) {
    // The comment packet has the text packet as its only child, so the text had to be added first.
    const uint16_t comment =
        AddPacket(kCommentPacket, kHasChildren, ByteWriter().U16(1).U16(packet).Zeros(19));
    WriteWPCode(out, kCharacterGroup, kComment, MakePacketList(0, {comment}).U16(0));
  } else {
    WriteWPCode(out, kHeaderGroup, kind == SideText::kHeader ? kHeaderA : kFooterA,
                MakePacketList(0, {packet}).U16(1).U8(kOnAllPages));
  }
  return true;
}

}  // namespace wp::v6
