// The part of `DocumentParser` that reads everything before the text.
#include <utility>

#include "filters/kit/style_and_object_name_generator.h"
#include "filters/wordperfect/wp5/document_parser.h"
#include "platform/code_page.h"

namespace wp::v5 {
namespace {

constexpr size_t kOldDateSize = 25, kOldTitleSize = 40;  // in version 5.0
constexpr size_t kMaxSummaryText = 800;
constexpr uint8_t kDeletedStyle = 127;

// The cast keeps bytes from 0x80 upward, which can be negative as char, from counting as blanks.
// Zero bytes are removed along with spaces.
std::string_view Trimmed(std::string_view text) {
  while (!text.empty() && static_cast<uint8_t>(text.back()) <= ' ') text.remove_suffix(1);
  return text;
}

// Passes each character to one of the two functions. WordPerfect stores letters as extended characters even
// in names and in the summary. Other programs store them as bytes.
void Spell(std::string_view bytes, const auto& takeExtended, const auto& takeByte) {
  const ByteRange in(bytes);
  for (size_t at = 0; at < in.Size(); ++at) {
    // An extended character takes four bytes: the marker, two value bytes, of which the second is
    // below 32, and the marker again. If the pattern is incomplete, the marker passes as an
    // ordinary byte and the bytes after it are still examined.
    if (in.U8(at) == kExtendedCharacter && at + 3 < in.Size() && in.U8(at + 2) < ' ' &&
        in.U8(at + 3) == kExtendedCharacter) {
      takeExtended(Character{in.U8(at + 2), in.U8(at + 1)});
      at += 3;
    } else {
      takeByte(in.U8(at) < ' ' ? ' ' : bytes[at]);
    }
  }
}

}  // namespace

int32_t DocumentParser::Read() {
  out_.SendCode(TF_RECORD_NEW);
  const std::vector<std::pair<uint16_t, ByteRange>> packets = ReadIndex();
  // Find the fonts first. Styles refer to them, and may come before them.
  for (const auto& [type, packet] : packets) {
    if (type == kFontNamesPacket) fontNames_ = packet;
    if (type == kFontsPacket) fonts_ = packet;
  }
  for (const auto& [type, packet] : packets) {
    ReadOrReportDamage(packet, [&, type = type, packet = packet] {
      if (type == kSummaryPacket) ReadSummary(packet);
      if (type == kGraphicsPacket && graphics_.empty()) ReadGraphics(packet);
      if (type >= kFirstStylePacket && type <= kLastStylePacket) DefineStyle(packet);
    });
  }
  SendCharacterFormat();
  SendParagraphFormat();
  return ReadBody(prefix_.start);
}

std::vector<std::pair<uint16_t, ByteRange>> DocumentParser::ReadIndex() {
  constexpr uint16_t kEmptyEntry = 0xFFFF;
  std::vector<std::pair<uint16_t, ByteRange>> packets;
  std::set<size_t> blocks;
  for (size_t next = prefix_.start > Prefix::kSize ? Prefix::kSize : 0; next != 0;) {
    // `next` is cleared before the block is read, so the loop ends unless the block is read to its
    // end and names a successor.
    const size_t offset = std::exchange(next, 0);
    ReadOrReportDamage(file_.SliceAvailable(offset), [&] {
      const ByteRange block = file_.Slice(offset, file_.U16(offset + 2) * kEntrySize);
      // An offset is accepted once, so a chain that leads back to an earlier block can't loop
      // forever.
      if (block.U16(0) != kIndexBlock || !blocks.insert(offset).second) throw common::DamagedBytes();
      if (!CountProcessedBytes(block)) return;
      // The first kEntrySize bytes are the block's own head, so a count of 5 leaves four entries.
      for (size_t at = kEntrySize; at < block.Size(); at += kEntrySize) {
        const ByteRange entry = block.SliceFrom(at);
        const uint16_t type = entry.U16(0);
        // This leaves the block before `next` is set and so ends the whole chain, while an empty
        // entry is merely skipped.
        if (type == kNoMorePackets) return;
        if (type == kEmptyEntry) continue;
        // Some programs store a length for the graphics that includes only the list of their sizes. So ignore
        // this length, and use everything up to the end of the file.
        ReadOrReportDamage(entry, [&] {
          const size_t start = entry.U32(6);
          packets.emplace_back(
              type, type == kGraphicsPacket ? file_.SliceFrom(start) : file_.Slice(start, entry.U32(2)));
        });
      }
      next = block.U32(6);
    });
  }
  return packets;
}

void DocumentParser::ReadSummary(ByteRange packet) {
  if (!CountProcessedBytes(packet)) return;
  size_t at = 0;
  const auto field = [&](size_t size) {
    return packet.SliceAvailable(std::exchange(at, at + size), size).Text();
  };
  // Moves past the whole text and the byte after it, even though at most 800 bytes are returned,
  // so that the next field starts in the right place.
  const auto text = [&] {
    return field(packet.SliceAvailable(at).Text().size() + 1).substr(0, kMaxSummaryText);
  };

  const std::string date = ToPlainText(Trimmed(field(IsVersion50() ? kOldDateSize : kDateSize)));
  if (!date.empty()) out_.SendCode(TF_REV_DATE, date.c_str());
  out_.SendCode(TF_TITLE, ToPlainText(Trimmed(field(IsVersion50() ? kOldTitleSize : kTitleSize))).c_str());
  // Called only to move past the field. Each field starts where the one before it ended, so the
  // order of these calls matters.
  if (!IsVersion50()) field(kDocumentTypeSize);
  SendInformation(TF_SUBJECT, text());
  SendInformation(TF_AUTHOR, text());
  text();  // skips the name of the typist
  SendInformation(TF_ABSTRACT, text());
}

void DocumentParser::SendInformation(TFCODE code, std::string_view text) {
  // After a nonzero result from the receiver, neither the text nor the end code is sent.
  if (text.empty() || out_.SendCode(code) != 0) return;
  out_.Text(ToPlainText(text));
  out_.SendCode(TF_END_RESOURCE, nullptr, code);
}

std::string DocumentParser::ToPlainText(std::string_view bytes) {
  std::string text;
  Spell(
      bytes, [&](Character character) { text += Map(character); }, [&](char byte) { text += byte; });
  return text;
}

// `DefineStyle` and `ProcessStyleCode` both get the names of styles from here, so a name in the
// text matches its entry in styles_.
std::string DocumentParser::ReadName(std::string_view bytes) {
  std::u32string name;
  Spell(
      bytes, [&](Character character) { AppendToName(character, Version::k5, &name); },
      [&](char byte) {
        name += platform::Decode({&byte, 1}, platform::kWindowsLatin);
      });
  return flt::MakeValidName(name);
}

void DocumentParser::ReadGraphics(ByteRange packet) {
  const ByteRange sizes = packet.Slice(2, packet.U16(0) * sizeof(uint32_t));
  ByteRange images = packet.SliceFrom(2 + sizes.Size());
  // The images follow the list of sizes without gaps. With the sizes 100 and 50, the list takes 8
  // bytes, so the images begin at 10 and 110.
  for (size_t at = 0; at < sizes.Size(); at += sizeof(uint32_t)) {
    graphics_.push_back(images.Slice(0, sizes.U32(at)));
    images = images.SliceFrom(sizes.U32(at));
  }
}

void DocumentParser::DefineStyle(ByteRange packet) {
  const std::string name = ReadName(packet.Slice(0, kStyleNameSize).Text());
  if (name.empty() || packet.U8(0) == kDeletedStyle || !(packet.U8(kStyleFlagsAt) & kPairedStyle)) return;
  const Style style = ReadStyle(packet.Slice(kStyleHeadSize, packet.U16(kStyleNumberAt + 1)));
  const tagFLTCHARPARADEF definition{
      .mode = FLTDEF_KEEP, .charFormat = &style.characters, .paraFormat = &style.paragraph};
  // Only a style that the receiver accepts enters styles_. For others, `EndStyleCodes` sends the
  // changed character format in place of the style.
  if (out_.SendCode(TF_DEFINE_CHAR_STYLE, name.c_str(), &definition) == 0) styles_.insert(name);
}

}  // namespace wp::v5
