// The part of Document that takes the codes which hold a text of their own, references, figures and styles.
#include <utility>

#include "filters/wordperfect/shared/dates.h"
#include "filters/wordperfect/wp5/document.h"

namespace wp::v5 {

// Turns the data of one code at a time into records for out_ and into nested texts. The Take
// methods read fields at fixed offsets and ignore subfunctions they don't know. Style codes work
// as a stack in own_.styleCodes: TakeStyleCode pushes an entry and, for all but open styles,
// disables the output, and EndStyleCodes pops the entry and enables the output again, so the two
// calls must stay paired. The output state also decides whether figures are placed, lost equations
// are counted and a style is ended.
void Document::TakeHeader(uint8_t subfunction, Stretch data) {
  if (subfunction > kFooterB || data.U8(kOccurrenceAt) == 0) return;
  const Stretch text = data.From(kHeaderTextAt);
  subfunction <= kHeaderB ? SendHeader(text) : SendFooter(text);
}

//   0 flags    1 u16 number, or the characters that stand for it    3 pages of a footnote
void Document::TakeNote(uint8_t subfunction, Stretch data) {
  constexpr uint8_t kHasCharacters = 0x80, kCharacterCount = 0x03;
  if (subfunction > kEndnote) return;
  const uint8_t flags = data.U8(0);
  // With the top bit set, the low two bits give the number of characters from offset 1: flags 0x82
  // mean a mark of two characters. Otherwise the u16 at offset 1 is written as a decimal number.
  const std::string mark = flags & kHasCharacters ? PlainText(data.Part(1, flags & kCharacterCount).Text())
                                                  : std::to_string(data.U16(1));
  // The text of a footnote moves back by two bytes for each page: with 3 pages it begins at 15 + 6
  // = 21. The text of an endnote begins at 7.
  SendNote(data.From(subfunction == kFootnote ? 15 + 2 * data.U8(3) : 7));
  SendText(mark);
  EndNoteMark();
}

void Document::TakeGenerated(uint8_t subfunction, Stretch data) {
  constexpr size_t kLongestGroupName = 128;
  constexpr uint8_t kContentsLevels = 16;
  if (subfunction == kMarkedText) {
    if (options_.usesContents && data.U8(0) < kContentsLevels) ApplyHeading(data.U8(0));
  } else if (subfunction == kGroupName) {
    out_.Send(TF_GROUP, ReadName(data.Within(0, kLongestGroupName).Text()).c_str());
  } else if (subfunction == kTarget) {
    out_.Send(TF_JUMPDEST, ReadName(data.Text()).c_str());
  } else if (subfunction == kReference) {
    const std::string_view stored = data.From(1).Text();
    const std::string target = ReadName(stored);
    const FLTJUMPLINK link{.destination = target.c_str()};
    BeginLink(TF_JUMP_LINK, &link);
    // Skips the leading byte, the stored name and the one byte after the name. A name of 5 bytes
    // fills offsets 1 to 5, so the visible text begins at 7.
    SendText(PlainText(data.Within(1 + stored.size() + 1).Text()));
    EndLink();
  }
}

void Document::TakeDisplay(uint8_t subfunction, Stretch data) {
  constexpr size_t kNumberTextAt = 17;
  const bool isInHeader = story_.kind == Kind::kHeader;
  if (story_.kind == Kind::kBox) return;
  if (subfunction == kDateDisplay) {
    own_.paragraphHasText = true;
    // Outside a header the date becomes fixed text, formatted from the current time. In a header
    // it stays a sequence of generated fields.
    if (!isInHeader) return out_.Text(FormatDate(PlainText(data.Text()), platform::GetDateTime()));
    for (const Generated kind : GeneratedFor(PlainText(data.Text()))) out_.Send(TF_GENERATE, nullptr, kind);
  } else if (subfunction == kParagraphNumber) {
    if (options_.usesOutline) ApplyHeading(data.U8(0) & 0xF);
    WalkInLine(data.From(kNumberTextAt));
  } else if (subfunction == kPageNumberDisplay && isInHeader) {
    WalkInLine(data);
  }
}

void Document::ApplyHeading(uint32_t depth) {
  out_.Send(TF_APPLY_LEVEL, ("Heading " + std::to_string(depth + 1)).c_str());
}

// Its style codes can neither end those around it nor outlast it.
void Document::WalkInLine(Stretch text) {
  std::vector<StyleCode> outer = std::exchange(own_.styleCodes, {});
  Walk(text);
  own_.styleCodes = std::move(outer);
}

void Document::TakeBox(uint8_t subfunction, Stretch data) {
  constexpr uint8_t kNothing = 0, kText = 16, kRotatedText = 17;
  constexpr size_t kCaptionSizeAt = 115;
  if (subfunction > kLastBox) return;
  if (const uint8_t content = data.U8(kBoxContentAt); content == kText || content == kRotatedText) {
    // The caption lies between its u16 size and the text of the box. A caption of 10 bytes puts
    // the text at 115 + 2 + 10 = 127.
    SendTextBox(data.From(kCaptionSizeAt + 2 + data.U16(kCaptionSizeAt)));
  } else if (subfunction == kFigureBox) {
    PlaceFigure(data);
  } else if (subfunction == kEquationBox && content != kNothing) {
    lostEquations_ += out_.IsEnabled();
  }
}

void Document::PlaceFigure(Stretch data) {
  constexpr size_t kFileNameSize = 21;
  constexpr tagTAVBORDER kLine{.space = 60, .width = 7};
  constexpr uint32_t kWhite = 0xFFFFFF;
  if (graphics_.empty() || !out_.IsEnabled()) return;
  const uint16_t number = data.U16(kGraphicNumberAt);
  // Each graphic number is defined at most once. If that fails, the entry stays without a name,
  // and later uses of the number stop at the check below instead of trying again.
  const auto [figure, isNew] = figureNames_.try_emplace(number);
  if (isNew) {
    const Stretch image = graphics_[std::min<size_t>(number, graphics_.size() - 1)];
    if (!Cover(image)) return;
    const std::string file = PlainText(data.Part(kBoxContentAt + 1, kFileNameSize).Text());
    figure->second =
        pictures_.Define(Prefix{.type = Prefix::kPicture, .major = 1}.Bytes().append(image.Bytes()),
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
  out_.Send(TF_BRIXA_OBJECT, figure->second->c_str(), &frame);
}

// A style's codes follow the code that names it, up to an end code. The receiver has those of a paired style
// in its definition.
void Document::TakeStyleCode(uint8_t subfunction, Stretch data) {
  constexpr size_t kNameAt = 12;
  if (subfunction == kEndOfStyleCodes) return EndStyleCodes();
  if (subfunction > kEndOfStyleCodes) return;
  // Must come before Disable, because EndStyle sends nothing and keeps the style while the output
  // is disabled.
  if (subfunction == kStyleOn) EndStyle();
  if (subfunction != kOpenStyle) out_.Disable();
  own_.styleCodes.push_back(
      {subfunction, subfunction == kStyleOn ? ReadName(data.Within(kNameAt, kStyleNameSize).Text()) : ""});
}

void Document::EndStyleCodes() {
  if (own_.styleCodes.empty()) return;
  const StyleCode code = std::move(own_.styleCodes.back());
  own_.styleCodes.pop_back();
  if (code.subfunction == kOpenStyle) return;
  out_.Enable();
  // Still disabled here means that this code lies among the codes of another style, so nothing may
  // be sent yet.
  if (!out_.IsEnabled()) return;
  EndStyle();
  if (styles_.contains(code.name)) {
    own_.style = code.name;
    out_.Send(TF_CHAR_STYLE, code.name.c_str());
  } else {
    UpdateCharacters();
  }
}

void Document::EndStyle() {
  // The exchange clears the style, and its temporary result keeps the name alive until Send
  // returns.
  if (out_.IsEnabled() && !own_.style.empty())
    out_.Send(TF_END_CHAR_STYLE, std::exchange(own_.style, {}).c_str());
}

}  // namespace wp::v5
