// The part of `DocumentParser` that processes codes that refer to packets: headers, notes, comments, links
// and boxes.
#include <utility>

#include "common/ascii_case.h"
#include "filters/wordperfect/wp6/document_parser.h"

namespace wp::v6 {
namespace {

constexpr size_t kMaxAddress = 4096;

bool IsWebAddress(std::string_view address) {
  return std::ranges::any_of(
      std::initializer_list<std::string_view>{"http://", "https://", "ftp://", "mailto:"},
      [&](auto scheme) { return common::EqualIgnoringAsciiCase(address.substr(0, scheme.size()), scheme); });
}

ByteRange AfterBlock(ByteRange block) {
  return block.SliceFrom(2 + block.U16(0));
}

// The properties in which a box differs from its style. At offset 18 of the data is a word with a bit for
// each block that follows. A block contains its size, a word with a bit for each of its members, and these
// members.
class BoxOverrides {
 public:
  explicit BoxOverrides(ByteRange data) : blocks_(data.U16(18)), first_(data.SliceFrom(20)) {}

  bool HoldsText() const {
    constexpr uint16_t kFlags = 0x8000, kType = 0x4000;
    constexpr uint8_t kText = 1;
    if (!(blocks_ & kContent)) return false;
    const ByteRange content = blocks_ & kPosition ? AfterBlock(Position()) : Position();
    return content.U16(2) & kType && content.U8(content.U16(2) & kFlags ? 6 : 4) == kText;
  }

  void SetSize(tagTAVXPICTURE& frame) const {
    constexpr std::pair<uint16_t, size_t> kBeforeWidth[] = {
        {0x8000, 2}, {0x4000, 2}, {0x2000, 5}, {0x1000, 3}};
    constexpr uint16_t kWidth = 0x0800, kHeight = 0x0400;
    if (!(blocks_ & kPosition)) return;
    const ByteRange position = Position();
    const uint16_t members = position.U16(2);
    size_t at = 4;
    for (const auto& [bit, size] : kBeforeWidth) at += members & bit ? size : 0;
    if (members & kWidth) frame.width = ToTwips(position.U16(std::exchange(at, at + 3) + 1));
    if (members & kHeight) frame.height = ToTwips(position.U16(at + 1));
  }

 private:
  static constexpr uint16_t kCounter = 0x8000, kPosition = 0x4000, kContent = 0x2000;
  ByteRange Position() const { return blocks_ & kCounter ? AfterBlock(first_) : first_; }

  uint16_t blocks_;
  ByteRange first_;
};

// Reads the size of a box from its style. After the name and the counter, the style contains the width and
// the height. Each is preceded by a byte with flags.
void ProcessGraphicsBoxTemplate(const Packet& style, tagTAVXPICTURE& frame) {
  constexpr uint8_t kAutomatic = 1;
  const ByteRange size = AfterBlock(AfterBlock(style.AfterChildren().SliceFrom(2))).SliceFrom(12);
  if (!(size.U8(0) & kAutomatic)) frame.width = ToTwips(size.U16(1));
  if (!(size.U8(3) & kAutomatic)) frame.height = ToTwips(size.U16(4));
}

}  // namespace

// Sends the text of a packet. If a packet contains itself, it is treated as damaged.
void DocumentParser::SendPacketText(uint16_t packetNumber, void (DocumentReader::*send)(ByteRange)) {
  const Packet packet = parser_.GetPacket(packetNumber);
  if (packet.type != kTextPacket) return;
  // The list of blocks is included in the number of processed bytes, which is limited. It can be long even if
  // all blocks are empty.
  if (!CountProcessedBytes(packet.bytes.SliceAvailable(0, packet.bytes.U16(0)))) return;
  const ByteRange text = GetPacketText(packet);
  if (!openTexts_.insert(packetNumber).second) throw common::DamagedBytes();
  (this->*send)(text);
  openTexts_.erase(packetNumber);
}

// An infobase can have only one header and one footer, so the first ones are used. A code without a packet is
// ignored, because it only ends an earlier header or footer.
void DocumentParser::VLFHeaderGroup(const Group& group) {
  const uint16_t number = group.GetPacketNumber(0);
  if (group.subfunction > kFooterB || story_.kind != Kind::kBody ||
      parser_.GetIndexEntryType(number) != kTextPacket)
    return;
  if (group.subfunction <= kHeaderB) {
    if (!std::exchange(hasHeader_, true)) SendPacketText(number, &DocumentParser::SendHeader);
  } else if (!std::exchange(hasFooter_, true)) {
    SendPacketText(number, &DocumentParser::SendFooter);
  }
}

// The text between the two codes of a note is the note's number.
void DocumentParser::VLFFootnoteGroup(const Group& group) {
  if (std::exchange(storyState_.isInNoteMark, false)) EndNoteMark();
  if (group.subfunction != kFootnoteOn && group.subfunction != kEndnoteOn) return;
  SendPacketText(group.GetPacketNumber(0), &DocumentParser::SendNote);
  storyState_.isInNoteMark = parser_.GetIndexEntryType(group.GetPacketNumber(0)) == kTextPacket;
}

void DocumentParser::ProcessComment(uint16_t packetNumber) {
  const Packet packet = parser_.GetPacket(packetNumber);
  SendPacketText(packet.type == kCommentPacket ? packet.GetChild(0) : packetNumber,
                 &DocumentParser::SendComment);
}

void DocumentParser::ProcessBookmark(uint16_t packetNumber) {
  const std::string name =
      ReadName(parser_.GetPacket(packetNumber).bytes.SliceAvailable(kBookmarkNameAt), kMaxBookmarkLength);
  if (!name.empty()) out_.SendCode(TF_JUMPDEST, name.c_str());
}

// Begins a link. The first packet of the group contains an address, the second one a bookmark.
void DocumentParser::ProcessLink(const Group& group) {
  if (group.GetPacketNumber(1) != 0) {
    const std::string name = ReadName(parser_.GetPacket(group.GetPacketNumber(1)).bytes, kMaxBookmarkLength);
    const FLTJUMPLINK link{.destination = name.c_str()};
    if (!name.empty()) BeginLink(TF_JUMP_LINK, &link);
    return;
  }
  const Packet packet = parser_.GetPacket(group.GetPacketNumber(0));
  const std::string address = ConvertWPWordToChar(
      packet.flags & kHasChildren ? packet.bytes.SliceFrom(2 + 4 * packet.ChildCount()) : packet.bytes,
      kMaxAddress);
  const FLTPROGRAMLINK program{.command = address.c_str()};
  if (address.empty()) return;
  if (IsWebAddress(address))
    BeginLink(TF_WWW_URL_LINK, address.c_str());
  else
    BeginLink(TF_PROGRAM_LINK, &program);
}

void DocumentParser::VLFBoxGroup(const Group& group) {
  if (group.subfunction > kLastBox || !out_.IsEnabled()) return;
  const auto find = [&](PacketType type) -> uint16_t {
    for (size_t i = 0; i < group.PacketCount(); ++i)
      if (parser_.GetIndexEntryType(group.GetPacketNumber(i)) == type) return group.GetPacketNumber(i);
    return 0;
  };
  const BoxOverrides overrides(group.data);
  if (overrides.HoldsText()) {
    for (size_t i = 0; i < group.PacketCount(); ++i)
      SendPacketText(group.GetPacketNumber(i), &DocumentParser::SendTextBox);
    storyState_.line = {};
    return;
  }
  const uint16_t file = find(kGraphicFilePacket);
  if (file == 0) {
    // A box with a text packet but without a picture is an equation. Its text is only the source code.
    skippedEquations_ += find(kTextPacket) != 0;
    return;
  }

  auto frame = flt::NewRecord<tagTAVXPICTURE>();
  ReadOrReportDamage(group.bytes, [&] {
    if (const uint16_t style = find(kBoxStylePacket))
      ProcessGraphicsBoxTemplate(parser_.GetPacket(style), frame);
    overrides.SetSize(frame);
    if (const uint16_t style = find(kBorderStylePacket)) {
      const BorderReader borders = ProcessBorderStyle(parser_, parser_.GetPacket(style));
      frame.leftBorder = borders.left;
      frame.topBorder = borders.top;
      frame.rightBorder = borders.right;
      frame.bottomBorder = borders.bottom;
    }
  });
  if (const std::optional<std::string>& name = ProcessGraphicsContent(file))
    out_.SendCode(TF_BRIXA_OBJECT, name->c_str(), &frame);
}

// Returns the name under which the picture can be placed. The child packets contain the picture itself. If
// there are none, the packet contains the path of a picture file.
const std::optional<std::string>& DocumentParser::ProcessGraphicsContent(uint16_t packetNumber) {
  const auto [entry, isNew] = pictureNames_.try_emplace(packetNumber);
  std::optional<std::string>& name = entry->second;
  const Packet packet = parser_.GetPacket(packetNumber);
  if (!isNew || !CountProcessedBytes(packet.bytes)) return name;
  if (!(packet.flags & kHasChildren)) return name = pictures_.DefineLinkedPicture(packet.bytes.Text(), path_);

  std::string bytes;
  for (size_t i = 0; i < packet.ChildCount(); ++i) {
    if (parser_.GetIndexEntryType(packet.GetChild(i)) != kGraphicDataPacket) continue;
    const ByteRange part = parser_.GetPacket(packet.GetChild(i)).bytes;
    if (bytes.size() + part.Size() > file_.Size()) throw common::DamagedBytes();
    if (!CountProcessedBytes(part)) return name;
    bytes += part.Bytes();
  }
  return bytes.empty() ? name : name = pictures_.DefinePicture(bytes);
}

}  // namespace wp::v6
