// The part of `DocumentEncoder5` that creates the packets and assembles the document.
#include "filters/wordperfect/wp5/export_filter.h"

#include "filters/wordperfect/wp5/document_encoder.h"
#include "platform/code_page.h"

namespace wp::v5 {
namespace {

// Gathers packets in memory while the document is encoded, then lays out the file in one pass.
// Style definitions become packets at once, whereas picture data go to a separate buffer and the
// title is only remembered. WriteDocument has to run last: it adds the summary, font and graphics
// packets, and the offsets it writes depend on the sizes of everything gathered before.
constexpr DocumentEncoderBase::Traits kTraits{.version = Version::k5,
                                              .initialFontSize = 0,
                                              .hardSpace = kHardSpaceCode,
                                              .softHyphen = kSoftHyphenCode,
                                              .blank = ' ',
                                              .extendedCharacter = kExtendedCharacter,
                                              .attributeOn = kAttributeOn,
                                              .attributeOff = kAttributeOff,
                                              .hasIndents = false,
                                              .stylesReplaceFormats = false,
                                              .linkText = kReferenceText};

constexpr size_t kMaxStyles = 255;
// A header and four entries of 10 bytes each make a block of 50 bytes.
constexpr size_t kEntriesInBlock = 4, kBlockSize = (1 + kEntriesInBlock) * kEntrySize;

}  // namespace

std::unique_ptr<DocumentEncoderBase> WP5xToFilter::MakeEncoder() {
  return std::make_unique<DocumentEncoder5>(*this, out_);
}

DocumentEncoder5::DocumentEncoder5(const flt::CFilter& filter, flt::OutputFile& output)
    : DocumentEncoderBase(filter, output, kTraits), images_(output) {
  packets_.push_back(
      {kDocumentFlagsPacket, ByteWriter().U8s({0x08, 0x00, 0x7C, 0x00, 0x78, 0x00, 0x00, 0x00})});
}

// Returns 0 for a code handled here, an error for a code that is refused, and no value for a code
// on which nothing is decided here.
std::optional<int32_t> DocumentEncoder5::ProcessSpecialCode(const flt::Code& code) {
  switch (code.code) {
    case TF_TITLE:
      title_ = code.Name().substr(0, kTitleSize);
      return 0;
    case TF_OK_BRIXA_OBJECT:
      // The code's number is used as a pointer, so zero must be excluded first.
      if (code.number) code.NumberAs<FLTOBJECTDEF>()->format = "WPG";
      return 0;
    case TF_BOOKMARK:
    case TF_ABSTRACT:
    case TF_AUTHOR:
    case TF_REMARK:
    case TF_SUBJECT:
    case TF_REV_DATE:
      return TFERR_NOT_HANDLED;
    default:
      return std::nullopt;
  }
}

// A document can contain at most 255 styles. Text in any additional style gets the formats of the style, but
// not the style itself.
void DocumentEncoder5::DefineStyle(Style& style) {
  // The mask is cleared before the opening codes are written, so links and fields add no character
  // formats.
  if (style.kind == Style::kLink || style.kind == Style::kField) style.characters.mask = 0;
  const flt::CFltPara paragraph = MakeFullParagraphFormat(&style.paragraph);
  ByteWriter opening, closing;
  WriteStyleStart(opening, style);
  WriteParagraphFormat(opening, paragraph, style.paragraph.mask, 0);
  // The packet gets a copy of the opening codes before the tab below is added. As this precedes
  // the check of the limit, the normal level sets the initial codes even when no style number is
  // left.
  if (style.kind == Style::kLevel && platform::EqualNoCase(style.name, kNormalLevel))
    packets_.push_back({kInitialCodesPacket, opening});
  if (styleCount_ == kMaxStyles) return;
  // Numbers start at 1 here but at 0 in the file: the first style is stored as 0 in packet 256,
  // the last possible one as 254 in packet 510.
  style.number = ++styleCount_;
  // A positive first-line indent is written as a tab: a left indent of 720 and a first indent of
  // 360 give a stop at 1080.
  if (paragraph.firstIndent > 0) WriteTab(opening, {paragraph.leftIndent + paragraph.firstIndent});
  WriteStyleEnd(closing, style);
  // The same mask is used as for the opening codes, so the properties that the style set go back
  // to the defaults.
  WriteParagraphFormat(closing, MakeFullParagraphFormat(), style.paragraph.mask, 0);

  ByteWriter packet;
  // The name is cut to 21 bytes, or it would push the flags and all later fields from their fixed
  // offsets.
  packet.Append(style.name.substr(0, kStyleNameSize)).ZerosUpTo(kStyleFlagsAt).U8(kPairedStyle);
  packet.ZerosUpTo(kStyleNumberAt).U8(style.number - 1).U32(opening.Size()).U32(closing.Size());
  packet.ZerosUpTo(kStyleHeadSize).Append(opening).Append(closing);
  packets_.push_back({static_cast<uint16_t>(kFirstStylePacket + style.number - 1), packet});
}

bool DocumentEncoder5::DefinePicture(const std::string& name, const Picture& picture) {
  if (picture.prefix.major != 1) return false;
  const Graphic graphic{static_cast<uint16_t>(graphics_.size()), picture.width, picture.height};
  // A name that is already known keeps its first picture. Returning here keeps the sizes and the
  // image data in step with the numbers.
  if (!graphics_.try_emplace(name, graphic).second) return true;
  FailIfTooLarge(graphics_.size(), UINT16_MAX);
  // The format stores pictures without their own prefix, so the size counts only what follows it.
  const std::string_view image = std::string_view(picture.bytes).substr(picture.prefix.start);
  imageSizes_.U32(image.size());
  images_.Write(image);
  return true;
}

// Each index block precedes its packets. The pictures follow the packets of the last block.
void DocumentEncoder5::WriteDocument(OutputBuffer& body) {
  constexpr size_t kEmptyTexts = 4;  // subject, author, typist, abstract
  if (title_) {
    ByteWriter summary;
    summary.Zeros(kDateSize)
        .Append(*title_)
        .ZerosUpTo(kDateSize + kTitleSize)
        .Zeros(kDocumentTypeSize + kEmptyTexts);
    packets_.push_back({kSummaryPacket, summary});
  }
  if (fonts_.Size() > 0) {
    packets_.push_back({kFontNamesPacket, fontNames_});
    packets_.push_back({kFontsPacket, fonts_});
  }
  // This packet must be the last, because the image data follow the area directly and continue its
  // contents. It is written even without pictures, with a count of 0.
  packets_.push_back({kGraphicsPacket, ByteWriter().U16(graphics_.size()).Append(imageSizes_)});

  ByteWriter area;
  for (size_t first = 0; first < packets_.size(); first += kEntriesInBlock) {
    const size_t end = std::min(first + kEntriesInBlock, packets_.size());
    // The file offset of the block's first packet, past the prefix, the earlier blocks and this
    // block's own 50 bytes.
    const size_t start = Prefix::kSize + area.Size() + kBlockSize;
    ByteWriter entries, contents;
    for (size_t i = first; i < end; ++i) {
      const auto& [type, bytes] = packets_[i];
      entries.U16(type)
          .U32(bytes.Size() + (type == kGraphicsPacket ? images_.Size() : 0))
          .U32(start + contents.Size());
      contents.Append(bytes);
    }
    // Each block declares five entries, and unused ones are zeros, which is the type
    // kNoMorePackets. With five packets, the first block points to a second one that holds a
    // single packet.
    area.U16(kIndexBlock)
        .U16(1 + kEntriesInBlock)
        .U16(kBlockSize)
        .U32(end < packets_.size() ? start + contents.Size() : 0);
    area.Append(entries.ZerosUpTo(kEntriesInBlock * kEntrySize)).Append(contents);
  }
  const uint64_t start = Prefix::kSize + area.Size() + images_.Size();
  // The sum is checked in 64 bits before the start is narrowed to the 32 bits of the prefix.
  FailIfTooLarge(start + body.Size(), UINT32_MAX);
  output_ << Prefix{.start = static_cast<uint32_t>(start), .minor = 1}.ToBytes() << area.Bytes();
  images_.CopyToOutput();
  body.CopyToOutput();
}

}  // namespace wp::v5
