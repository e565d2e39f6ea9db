// The part of `DocumentParser` that splits a text into codes, and processes characters, paragraphs and
// formats.
#include <utility>

#include "filters/wordperfect/wp5/document_parser.h"
#include "filters/wordperfect/wp5/fonts.h"

namespace wp::v5 {
namespace {

// The sizes of the codes C0 to CF.
constexpr uint8_t kFixedSizes[] = {4, 9, 11, 3, 3, 5, 6, 7, 4, 5, 6, 6, 8, 10, 10, 12};
// Bytes from here on are codes, as are those below the space. What lies between is text.
constexpr uint8_t kFirstFunction = 0x80;

// Returns the position to which a tab or an indent leads, measured from the margin. The code contains the
// distance from the edge of the page.
int32_t PlaceOnLine(ByteRange code) {
  return ToTwips(std::max(code.U16(4) - kPageMargin, 0));
}

// The margin to subtract is the stored offset only if the data ends exactly after that field and
// the field isn't kAbsoluteTabs. Otherwise the positions count from the edge of the page.
std::vector<tagTAVTAB> ReadTabs(ByteRange data) {
  const bool isRelative = data.Size() == kTabOffsetAt + 2 && data.U16(kTabOffsetAt) != kAbsoluteTabs;
  const int32_t margin = isRelative ? data.U16(kTabOffsetAt) : kPageMargin;
  std::vector<tagTAVTAB> tabs;
  for (size_t i = 0; i < kTabStops; ++i) {
    const uint16_t stored = data.U16(kTabPositionsAt + 2 * i);
    if (stored == kNoTab) break;
    const int32_t position = ToTwips(stored - margin);
    // Two kinds share a byte, the even stop in the high half: 0x1A gives kind 1 to stop 0 and kind
    // 10 to stop 1.
    const uint8_t kind = data.U8(kTabKindsAt + i / 2) >> (i % 2 ? 0 : 4) & 0xF;
    // Drops stops at or before the margin, and those that would reach kTabInMiddle, which
    // ProcessTab uses as the position of centered tabs.
    if (position > 0 && position < kTabInMiddle)
      tabs.push_back(
          {position, static_cast<uint8_t>((kind & kTabKindBits) | (kind > kTabKindBits ? kDotLeader : 0))});
  }
  return tabs;
}

}  // namespace

// Sends the run of text at the start of the rest and returns its length, which is 0 if a code
// comes first. The lambda takes uint8_t so that bytes from 0x80 on don't compare as negative.
size_t DocumentParser::ProcessCharacters(std::string_view rest) {
  const size_t count =
      std::ranges::find_if(rest, [](uint8_t byte) { return byte < ' ' || byte >= kFirstFunction; }) -
      rest.begin();
  out_.Text(rest.substr(0, count));
  storyState_.paragraphHasText |= count > 0;
  return count;
}

size_t DocumentParser::GetCodeSize(ByteRange rest) const {
  const uint8_t code = rest.U8(0);
  if (code < kExtendedCharacter) return 1;
  // Codes below kPageGroup index the table, so C1 has 9 bytes. For a group, the stored length
  // counts everything after the head, including the tail that ProcessCode cuts off.
  return code < kPageGroup ? kFixedSizes[code - kExtendedCharacter] : kGroupHeadSize + rest.U16(2);
}

void DocumentParser::ReadStory(ByteRange text) {
  // A nested text starts with a fresh state, so its paragraph flags and table can't disturb those
  // of the text around it. EndStyle has to run before the outer state returns, so that it acts on
  // the nested one.
  StoryState outer = std::exchange(storyState_, {});
  ReadText(text);
  EndStyle();
  storyState_ = std::move(outer);
}

void DocumentParser::ProcessCode(ByteRange code, ByteRange) {
  const auto first = static_cast<Code>(code.U8(0));
  switch (first) {
    case kPageNumberCode:
      storyState_.paragraphHasText = true;
      // In the body the number is fixed when the code is read. A header is shared by many pages,
      // so there it must be generated.
      if (story_.kind != Kind::kHeader) return out_.Text(std::to_string(pageNumber_));
      out_.SendCode(TF_GENERATE, nullptr, kPageNumber);
      return;
    case kHardPage:
      out_.SendCode(TF_PAGE_BREAK);
      return EndParagraph();
    case kHardReturn:
    case kHardReturnAtSoftPage:
    case kDeletableReturn:
    case kDormantReturn:
      return EndParagraph();
    case kSoftPage:
    case kSoftReturn:
    case kHardSpaceCode:
      // The lines are broken anew, so a soft break is just a space. None of these codes sets
      // paragraphHasText, so an indent that follows only them still counts as the first thing in
      // its paragraph.
      return out_.Text(' ');
    case kHardHyphen:
    case kHardHyphenAtLineEnd:
    case kHardHyphenAtPageEnd:
      storyState_.paragraphHasText = true;
      return out_.Text('-');
    case kExtendedCharacter:
      storyState_.paragraphHasText = true;
      return SendCharacter({code.U8(2), code.U8(1)});
    case kTab:
      return ProcessTab(code);
    case kIndent:
      return ProcessIndent(code);
    case kAttributeOn:
    case kAttributeOff:
      return SwitchAttribute(code.U8(1), first == kAttributeOn);
    default:
      if (first >= kPageGroup)
        ProcessGroup(first, code.U8(1),
                     code.Slice(kGroupHeadSize, code.Size() - kGroupHeadSize - kGroupTailSize));
  }
}

void DocumentParser::ProcessGroup(Code group, uint8_t subfunction, ByteRange data) {
  switch (group) {
    case kPageGroup:
      return ProcessPageFormat(subfunction, data);
    case kFontGroup:
      if (subfunction == kColor) story_.attributes.SetTextColor(data.Color(3));
      if (subfunction == kFontChange) ChangeFont(data);
      if (subfunction <= kFontChange) SendCharacterFormat();
      return;
    case kDefinitionGroup:
      if (subfunction == kTableDefinition) DefineTable(data);
      return;
    case kSetGroup:
      // Only the low 15 bits are the number: 0x8005 gives 5.
      if (subfunction == kSetPageNumber) pageNumber_ = data.U16(2) & 0x7FFF;
      return;
    case kHeaderGroup:
      return ProcessHeader(subfunction, data);
    case kNoteGroup:
      return ProcessNote(subfunction, data);
    case kGenerateGroup:
      return ProcessGeneratedText(subfunction, data);
    case kDisplayGroup:
      return ProcessDisplay(subfunction, data);
    case kMiscellaneousGroup:
      // Only the first comment of a paragraph is sent. BeginParagraph clears the flag for the next
      // one.
      if (subfunction == kComment && !std::exchange(storyState_.paragraphHasComment, true))
        SendComment(data.SliceFrom(kCommentTextAt));
      return;
    case kBoxGroup:
      return ProcessBoxCode(subfunction, data);
    case kStyleGroup:
      return ProcessStyleCode(subfunction, data);
    case kTableGroup:
    case kTableAtPageEndGroup:
      return ProcessTableCode(group, subfunction, data);
    default:
      return;
  }
}

void DocumentParser::EndParagraph() {
  // The format belongs to the paragraph that ends here, so it must go out before the break. The
  // formats sent after the break are for the next paragraph.
  SendChangedParagraphFormat();
  BreakParagraph(TF_RECORD_NEW);
  BeginParagraph();
  SendParagraphFormat();
  SendCharacterFormat();
}

// Only resets the flags and sends nothing, so the table code can also call it where a cell or a
// table ends.
void DocumentParser::BeginParagraph() {
  storyState_.paragraphHasComment = storyState_.paragraphHasText = false;
}

void DocumentParser::ProcessTab(ByteRange code) {
  constexpr uint8_t kKindBits = 0xE0, kAligned = 0x80, kAlignedBits = 0xC0, kFlushRight = 0x60,
                    kCentered = 0xE0;
  const uint8_t flags = code.U8(1);
  // Ignore tabs that only align the text after them, because users don't see them as tabs.
  if ((flags & kAlignedBits) == kAligned) return;
  // The checks are on the top bits: 0xA0 was dropped above, 0xE4 is centered, 0x65 is flush right,
  // and 0x05 goes to the position stored in the code.
  if ((flags & kKindBits) == kCentered) return SendTab({kTabInMiddle, kCenterTab});
  if ((flags & kKindBits) == kFlushRight) return SendTab({kTabAtRightEdge, kRightTab});
  SendTab({PlaceOnLine(code)});
}

// An indent after text acts as a tab, and the following lines begin at the same position.
void DocumentParser::ProcessIndent(ByteRange code) {
  constexpr uint8_t kBothSides = 3;
  const int32_t indent = PlaceOnLine(code);
  story_.thisParagraph.setLeftIndent(indent);
  if (code.U8(1) & kBothSides) story_.thisParagraph.setRightIndent(indent);
  if (!storyState_.paragraphHasText) return;
  // A negative first indent keeps the first line at the standing margin while the others hang:
  // with a left indent of 0 and an indent of 720 it is -720.
  story_.thisParagraph.setFirstIndent(story_.paragraph.leftIndent - indent);
  SendTab({indent});
}

// The data of each code begins with the values that applied before the code. They are skipped. The format is
// sent at the end of its paragraph.
void DocumentParser::ProcessPageFormat(uint8_t subfunction, ByteRange data) {
  // Changes the standing format, which outlasts the paragraph, unlike thisParagraph, which
  // ProcessIndent changes.
  flt::CFltPara& format = story_.paragraph;
  switch (subfunction) {
    case kLineHeight:
      return format.setLineHeight(ToTwips(data.U16(2)));
    case kMargins:
      format.setRightIndent(ToTwips(std::max(data.U16(6) - kPageMargin, 0)));
      return format.setLeftIndent(ToTwips(std::max(data.U16(4) - kPageMargin, 0)));
    case kLineSpacing:
      return format.setLineSpacing(SwapBytes(data.U16(2)));
    case kTabSet:
      return format.setTabs(ReadTabs(data));
    case kJustification:
      if (data.U8(1) < std::size(kJustifications)) format.setAlign(kJustifications[data.U8(1)]);
  }
}

void DocumentParser::ChangeFont(ByteRange data) {
  constexpr size_t kNumberAt = 25, kSizeAt = 28;
  constexpr uint16_t kMinSize = 100;  // in fiftieths of a point
  const std::optional<Font> font = FindFont(fonts_, fontNames_, data.U8(kNumberAt));
  int32_t size = 0;
  if (!IsVersion50()) {
    // Shorter data has no size field, and sizes below 2 points are ignored. The size then stays 0
    // unless the font has a fixed one.
    if (data.Size() >= kSizeAt + 2 && data.U16(kSizeAt) >= kMinSize) size = data.U16(kSizeAt);
    if (font && font->family == kModern && font->fixedSize) size = font->fixedSize;
    if (font) story_.attributes.SetFontStyle(font->isBold, font->isItalic);
  }
  // Converts fiftieths of a point to twips: 600 is 12 points and gives 240. In version 5.0 files
  // the size is 0 here.
  story_.attributes.SetSize(size * 20 / 50);
  if (!font) return story_.attributes.SetFontFace("Time Roman", kRoman);
  story_.attributes.SetFontFace(options_.expandsFontNames ? ExpandFaceName(font->face) : font->face,
                                font->family);
}

}  // namespace wp::v5
