// The part of `DocumentParser` that processes references, figures, styles, and codes that contain a text.
#include <utility>

#include "filters/wordperfect/shared/date_formats.h"
#include "filters/wordperfect/wp5/document_parser.h"

namespace wp::v5 {

void DocumentParser::ProcessHeader(uint8_t subfunction, ByteRange data) {
  if (subfunction > kFooterB || data.U8(kOccurrenceAt) == 0) return;
  const ByteRange text = data.SliceFrom(kHeaderTextAt);
  if (subfunction <= kHeaderB)
    SendHeader(text);
  else
    SendFooter(text);
}

// The data of a note begins with:
//
//   0 flags    1 u16 number, or the characters that replace it    3 number of pages, for a footnote
void DocumentParser::ProcessNote(uint8_t subfunction, ByteRange data) {
  constexpr uint8_t kHasCharacters = 0x80, kCharacterCount = 0x03;
  if (subfunction > kEndnote) return;
  const uint8_t flags = data.U8(0);
  const std::string mark = flags & kHasCharacters ? ToPlainText(data.Slice(1, flags & kCharacterCount).Text())
                                                  : std::to_string(data.U16(1));
  SendNote(data.SliceFrom(subfunction == kFootnote ? 15 + 2 * data.U8(3) : 7));
  SendText(mark);
  EndNoteMark();
}

void DocumentParser::ProcessGeneratedText(uint8_t subfunction, ByteRange data) {
  constexpr size_t kMaxGroupName = 128;
  constexpr uint8_t kContentsLevels = 16;
  if (subfunction == kMarkedText) {
    if (options_.usesContents && data.U8(0) < kContentsLevels) ApplyHeading(data.U8(0));
  } else if (subfunction == kGroupName) {
    out_.SendCode(TF_GROUP, ReadName(data.SliceAvailable(0, kMaxGroupName).Text()).c_str());
  } else if (subfunction == kTarget) {
    out_.SendCode(TF_JUMPDEST, ReadName(data.Text()).c_str());
  } else if (subfunction == kReference) {
    const std::string_view stored = data.SliceFrom(1).Text();
    const std::string target = ReadName(stored);
    const FLTJUMPLINK link{.destination = target.c_str()};
    BeginLink(TF_JUMP_LINK, &link);
    SendText(ToPlainText(data.SliceAvailable(1 + stored.size() + 1).Text()));
    EndLink();
  }
}

void DocumentParser::ProcessDisplay(uint8_t subfunction, ByteRange data) {
  constexpr size_t kNumberTextAt = 17;
  const bool isInHeader = story_.kind == Kind::kHeader;
  if (story_.kind == Kind::kBox) return;
  if (subfunction == kDateDisplay) {
    storyState_.paragraphHasText = true;
    if (!isInHeader) return out_.Text(FormatDate(ToPlainText(data.Text()), platform::GetDateTime()));
    for (const Generated kind : GetValueKinds(ToPlainText(data.Text())))
      out_.SendCode(TF_GENERATE, nullptr, kind);
  } else if (subfunction == kParagraphNumber) {
    if (options_.usesOutline) ApplyHeading(data.U8(0) & 0xF);
    ReadInLine(data.SliceFrom(kNumberTextAt));
  } else if (subfunction == kPageNumberDisplay && isInHeader) {
    ReadInLine(data);
  }
}

void DocumentParser::ApplyHeading(uint32_t depth) {
  out_.SendCode(TF_APPLY_LEVEL, ("Heading " + std::to_string(depth + 1)).c_str());
}

// Processes text that is part of the current line. If a style's formatting codes begin in this text but have
// no end code, they end at the end of this text. End codes in this text have no effect on formatting codes
// that began before it.
void DocumentParser::ReadInLine(ByteRange text) {
  std::vector<StyleCode> outer = std::exchange(storyState_.styleCodes, {});
  ReadText(text);
  storyState_.styleCodes = std::move(outer);
}

void DocumentParser::ProcessBoxCode(uint8_t subfunction, ByteRange data) {
  constexpr uint8_t kNothing = 0, kText = 16, kRotatedText = 17;
  constexpr size_t kCaptionSizeAt = 115;
  if (subfunction > kLastBox) return;
  if (const uint8_t content = data.U8(kBoxContentAt); content == kText || content == kRotatedText) {
    SendTextBox(data.SliceFrom(kCaptionSizeAt + 2 + data.U16(kCaptionSizeAt)));
  } else if (subfunction == kFigureBox) {
    PlaceFigure(data);
  } else if (subfunction == kEquationBox && content != kNothing) {
    skippedEquations_ += out_.IsEnabled();
  }
}

void DocumentParser::PlaceFigure(ByteRange data) {
  constexpr size_t kFileNameSize = 21;
  constexpr tagTAVBORDER kLine{.space = 60, .width = 7};
  constexpr uint32_t kWhite = 0xFFFFFF;
  if (graphics_.empty() || !out_.IsEnabled()) return;
  const uint16_t number = data.U16(kGraphicNumberAt);
  const auto [figure, isNew] = figureNames_.try_emplace(number);
  if (isNew) {
    const ByteRange image = graphics_[std::min<size_t>(number, graphics_.size() - 1)];
    if (!CountProcessedBytes(image)) return;
    const std::string file = ToPlainText(data.Slice(kBoxContentAt + 1, kFileNameSize).Text());
    figure->second =
        pictures_.DefinePicture(Prefix{.type = Prefix::kPicture, .major = 1}.ToBytes().append(image.Bytes()),
                                {.originalFile = file.empty() ? nullptr : file.c_str(), .type = "wpg"});
  }
  if (!figure->second) return;
  const tagTAVXPICTURE frame{sizeof frame,
                             ToTwips(data.U16(kBoxWidthAt)),
                             ToTwips(data.U16(kBoxWidthAt + 2)),
                             kLine,
                             kLine,
                             kLine,
                             kLine,
                             {0, kWhite, kWhite}};
  out_.SendCode(TF_BRIXA_OBJECT, figure->second->c_str(), &frame);
}

// Processes a code that begins or ends a style. The formatting codes of the style follow, up to an end code.
// For a paired style, these codes are skipped, because the receiver has them in the definition of the style.
void DocumentParser::ProcessStyleCode(uint8_t subfunction, ByteRange data) {
  constexpr size_t kNameAt = 12;
  if (subfunction == kEndOfStyleCodes) return EndStyleCodes();
  if (subfunction > kEndOfStyleCodes) return;
  if (subfunction == kStyleOn) EndStyle();
  if (subfunction != kOpenStyle) out_.Disable();
  storyState_.styleCodes.push_back(
      {subfunction,
       subfunction == kStyleOn ? ReadName(data.SliceAvailable(kNameAt, kStyleNameSize).Text()) : ""});
}

void DocumentParser::EndStyleCodes() {
  if (storyState_.styleCodes.empty()) return;
  const StyleCode code = std::move(storyState_.styleCodes.back());
  storyState_.styleCodes.pop_back();
  if (code.subfunction == kOpenStyle) return;
  out_.Enable();
  if (!out_.IsEnabled()) return;
  EndStyle();
  if (styles_.contains(code.name)) {
    storyState_.style = code.name;
    out_.SendCode(TF_CHAR_STYLE, code.name.c_str());
  } else {
    SendChangedCharacterFormat();
  }
}

void DocumentParser::EndStyle() {
  if (out_.IsEnabled() && !storyState_.style.empty())
    out_.SendCode(TF_END_CHAR_STYLE, std::exchange(storyState_.style, {}).c_str());
}

}  // namespace wp::v5
