// The part of `DocumentParser` that defines and applies styles, and determines fonts.
#include <utility>

#include "filters/kit/style_and_object_name_generator.h"
#include "filters/wordperfect/wp6/document_parser.h"
#include "filters/wordperfect/wp6/font_names.h"

namespace wp::v6 {
namespace {

constexpr int32_t kDefaultFontSize = 240;
constexpr size_t kMaxFace = 29, kMaxStyleName = 127;

}  // namespace

DocumentParser::DocumentParser(const flt::CFromFilter& filter, const std::string& path, ByteRange file,
                               const WP_PARSER& parser)
    : DocumentReader(filter, file, Version::k6, kDefaultFontSize), path_(path), parser_(parser) {}

// The index is processed before the body, because the style codes in the body look up their styles
// in `styles_`.
int32_t DocumentParser::Read(size_t textOffset) {
  out_.SendCode(TF_RECORD_NEW);
  ProcessIndex(std::min(textOffset, file_.Size()));
  return ReadBody(textOffset);
}

void DocumentParser::ProcessIndex(size_t textOffset) {
  for (uint16_t number = 1; number < parser_.Count(); ++number) {
    const PacketType type = parser_.GetIndexEntryType(number);
    Packet packet;
    // The packet is fetched and interpreted in separate steps, so damage is reported for the index
    // entry or for the packet's own bytes.
    if ((type == kInitialFontPacket || type == kStylePacket) &&
        ReadOrReportDamage(parser_.GetIndexEntry(number), [&] { packet = parser_.GetPacket(number); }))
      ReadOrReportDamage(packet.bytes, [&] {
        if (type == kStylePacket)
          NormalStyle(number);
        else
          InitialFont(packet);
      });
    // Progress is scaled to the bytes before the text: packet 50 of 200, with the text at 8000,
    // reports 2000.
    ReportProgress(number * textOffset / parser_.Count());
  }
}

// Sets the font with which the document begins. The packet contains:
//
//   0 u16 1    2 u16 number of the font packet    4 u16 size
void DocumentParser::InitialFont(const Packet& packet) {
  // The size is at offset 4 only if exactly one child precedes it.
  if (packet.ChildCount() != 1) throw common::DamagedBytes();
  const int32_t size = FontSizeToTwips(packet.bytes.U16(4));
  const std::optional<std::string> face = GetDesiredFont(packet.GetChild(0));
  // Without a face or a size, `kDefaultFontSize` from the constructor stays in effect.
  if (!face || size == 0) return;
  SetInitialFontSize(size);
  Style normal;
  normal.characters.setFont(*face, kNoFamily, 0);
  normal.characters.setPoints(size);
  const tagFLTCHARPARADEF definition{.charFormat = &normal.characters, .paraFormat = &normal.paragraph};
  out_.SendCode(TF_DEFINE_LEVEL_STYLE, kNormalLevel, &definition);
}

void DocumentParser::NormalStyle(uint16_t packetNumber) {
  const Packet packet = parser_.GetPacket(packetNumber);
  // Offsets in `head` count from the end of the list of children, which is 4 bytes into a packet
  // from `AddStyle`. The position of the codes counts from the start of the packet, so it is
  // applied to `packet.bytes` below.
  const ByteRange head = packet.AfterChildren();
  const auto type = static_cast<StyleType>(head.U8(22));
  if (type != kCharacterStyle && type != kParagraphStyle) return;

  // The built-in styles of WordPerfect have a number instead of a name.
  const auto first = static_cast<int8_t>(head.U8(28));
  const bool hasOneCharacter = head.SliceFrom(30).Size() < 2 || head.U16(30) == 0;
  // A single character is still a name if it is a digit or letter, or if its extended set has a
  // mapping for it.
  const bool isBuiltIn = hasOneCharacter && first < '0' &&
                         (head.U8(29) == 0 || MapExtended({head.U8(29), head.U8(28)}, Version::k6).empty());
  const std::string name =
      isBuiltIn ? "WPStyle " + std::to_string(first + 128) : ReadName(head.SliceFrom(28), kMaxStyleName);

  const Style style = ReadStyle(packet.bytes.Slice(head.U32(2), head.U32(6)));
  const tagFLTCHARDEF ofCharacters{.mode = FLTDEF_REPLACE, .charFormat = &style.characters};
  const tagFLTCHARPARADEF ofParagraphs{
      .mode = FLTDEF_REPLACE, .charFormat = &style.characters, .paraFormat = &style.paragraph};
  const int32_t answer = type == kCharacterStyle
                             ? out_.SendCode(TF_DEFINE_CHAR_STYLE, name.c_str(), &ofCharacters)
                             : out_.SendCode(TF_DEFINE_PARA_STYLE, name.c_str(), &ofParagraphs);
  // A style that the receiver doesn't accept isn't kept, so its codes in the text are ignored.
  if (answer == 0) styles_.emplace(packetNumber, DefinedStyle{type, name, style});
}

void DocumentParser::VLFStyleGroup(const Group& group) {
  // `EndParagraphStyles` writes this code without a packet, so it must be handled before the
  // lookup.
  if (group.subfunction == kParagraphStyleEnded) return EndParagraphStyle();
  const auto found = styles_.find(group.GetPacketNumber(0));
  if (found == styles_.end() || story_.kind == Kind::kStyle) return;
  const DefinedStyle& style = found->second;
  if (style.type == kCharacterStyle && group.subfunction == kCharacterStyleOn) {
    // Tabs are counted afresh, so `GetTabPosition` begins with the first stop again.
    storyState_.line.tabs = storyState_.line.indents = 0;
    out_.SendCode(TF_CHAR_STYLE, style.name.c_str());
  } else if (style.type == kCharacterStyle && group.subfunction == kCharacterStyleOff) {
    out_.SendCode(TF_END_CHAR_STYLE, style.name.c_str());
  } else if (style.type == kParagraphStyle && group.subfunction == kParagraphStyleOn) {
    BeginParagraphStyle(style);
  } else if (group.subfunction == kParagraphStyleOff) {
    // The last paragraph of the style ends after this code. The next paragraph must not get the style again.
    storyState_.paragraphStyle = nullptr;
  }
}

// Begins a paragraph style. Formats that the style doesn't set continue to apply. When the style ends, all
// earlier formats are restored.
void DocumentParser::BeginParagraphStyle(const DefinedStyle& style) {
  // If another style begins before this one has ended, the formats from before the first style
  // remain the ones to restore.
  if (!storyState_.beforeStyle) storyState_.beforeStyle.emplace(story_.attributes, story_.paragraph);
  story_.attributes.RemoveAttributesOf(style.formats.characters);
  story_.paragraph.mask &= ~style.formats.paragraph.mask;
  // This points into `styles_`, so the entry must stay there while the style applies.
  storyState_.paragraphStyle = &style;
  SendCharacterFormat();
  SendParagraphFormat();
  out_.SendCode(TF_PARA_STYLE, style.name.c_str());
}

void DocumentParser::EndParagraphStyle() {
  if (!storyState_.beforeStyle) return;
  // Taking the saved formats out lets the next style save its own.
  std::tie(story_.attributes, story_.paragraph) = *std::exchange(storyState_.beforeStyle, std::nullopt);
  storyState_.paragraphStyle = nullptr;
  SendChangedCharacterFormat();
  // If the line already has text, the format of its paragraph is not sent again.
  if (!storyState_.line.hasText) SendChangedParagraphFormat();
}

std::optional<std::string> DocumentParser::GetDesiredFont(uint16_t packetNumber) {
  if (const auto known = faces_.find(packetNumber); known != faces_.end()) return known->second;
  const Packet packet = parser_.GetPacket(packetNumber);
  // A missing packet isn't remembered in `faces_`, and the callers then keep the font they have.
  if (packet.type == kNoPacket) return std::nullopt;
  const ByteRange name = packet.bytes.SliceAvailable(kFontNameSizeAt + 2, packet.bytes.U16(kFontNameSizeAt));
  return faces_[packetNumber] = StripFontStyle(ConvertWPWordToChar(name, kMaxFace));
}

std::string DocumentParser::ConvertWPWordToChar(ByteRange words, size_t maxLength) {
  std::string text;
  // The low byte of each word is the character and the high byte its set. A zero word, an odd last
  // byte or the limit ends the text.
  for (size_t at = 0; at + 2 <= words.Size() && words.U16(at) != 0 && text.size() < maxLength; at += 2)
    text += Map({words.U8(at + 1), words.U8(at)});
  return text;
}

// Walks the words like `ConvertWPWordToChar`, but collects Unicode characters, from which
// `MakeValidName` makes the name of the style.
std::string DocumentParser::ReadName(ByteRange words, size_t maxLength) {
  std::u32string name;
  for (size_t at = 0; at + 2 <= words.Size() && words.U16(at) != 0 && name.size() < maxLength; at += 2)
    AppendToName({words.U8(at + 1), words.U8(at)}, Version::k6, &name);
  return flt::MakeValidName(name);
}

}  // namespace wp::v6
