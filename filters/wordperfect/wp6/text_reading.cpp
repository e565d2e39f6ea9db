// The part of `DocumentParser` that processes characters, line ends, tabs and formats.
#include <array>
#include <utility>

#include "filters/wordperfect/wordperfect.enu.h"
#include "filters/wordperfect/wp6/document_parser.h"

namespace wp::v6 {
namespace {

// The characters for all bytes that are text by themselves; 0 for all other bytes.
constexpr auto kCharacters = [] {
  constexpr std::string_view kMultinational =
      "\xE5\xC5\xE6\xC6\xE4\xC4\xE1\xE0\xE2\xE3\xC3\xE7\xC7\xEB\xE9\xC9"
      "\xE8\xEA\xED\xF1\xD1\xF8\xD8\xF5\xD5\xF6\xD6\xFC\xDC\xFA\xF9\xDF";
  std::array<char, 256> characters{};
  for (size_t byte = 1; byte < kSoftSpace; ++byte)
    characters[byte] = byte <= kMultinational.size() ? kMultinational[byte - 1] : static_cast<char>(byte);
  characters[kSoftSpace] = ' ';
  characters[kHardHyphen] = '-';
  return characters;
}();

// The kinds of tabs. In the subfunctions of the tab group, the kind is stored above three bits of flags.
enum class TabKind { kNone, kTab, kTabUnlessIndented, kIndent, kCentered, kFlushRight };

TabKind KindOfTab(uint8_t subfunction) {
  switch (subfunction / 8) {
    case 1:
    case 2:
    case 4:
      return TabKind::kTabUnlessIndented;
    case 6:
    case 7:
      return TabKind::kIndent;
    case 8:
      return TabKind::kCentered;
    case 9:
    case 10:
    case 18:
    case 26:
      return TabKind::kTab;
    case 16:
      return TabKind::kFlushRight;
    default:
      return TabKind::kNone;
  }
}

// Reads tab stops. The data contains:
//
//   0 whether the positions are relative    1 u16 margin    3 number of entries
//   4 entries, each with a type and a u16 position
std::vector<tagTAVTAB> ReadTabs(ByteRange data, int32_t margin) {
  constexpr size_t kMaxTabs = 33;
  constexpr int32_t kBeyondAnyLine = 27305;
  if (data.U8(0) != 0) margin = data.U16(1);
  const ByteRange entries = data.Slice(4, 3 * data.U8(3));
  std::vector<tagTAVTAB> tabs;
  int32_t position = 0;
  uint8_t kind = 0;
  for (size_t at = 0; at < entries.Size(); at += 3) {
    const uint8_t type = entries.U8(at);
    const bool repeats = type & kTabRepeats;
    if (!repeats) kind = (type & kTabKindBits) | (type & kTabHasLeader ? kDotLeader : 0);
    for (int left = repeats ? type & ~kTabRepeats : 1; left > 0; --left) {
      position = entries.U16(at + 1) + (repeats ? position : 0);
      if (position >= kBeyondAnyLine || tabs.size() == kMaxTabs) return tabs;
      if (position > margin) tabs.push_back({ToTwips(position - margin), kind});
    }
  }
  return tabs;
}

}  // namespace

size_t DocumentParser::ProcessCharacters(std::string_view rest) {
  char run[256];
  size_t count = 0;
  for (const size_t most = std::min(rest.size(), sizeof run); count < most; ++count)
    if (!(run[count] = kCharacters[static_cast<uint8_t>(rest[count])])) break;
  SendText({run, count});
  storyState_.line.hasText |= count > 0 && !storyState_.deleted;
  hasBegun_ |= storyState_.line.hasText;
  return count;
}

void DocumentParser::ReadStory(ByteRange text) {
  StoryState outer = std::exchange(storyState_, {});
  ReadText(text);
  storyState_ = std::move(outer);
}

void DocumentParser::ProcessCode(ByteRange code, ByteRange after) {
  constexpr uint8_t kIgnoredAttribute = 0x80;
  const uint8_t first = code.U8(0);
  if (first == kUndo) return FLFUndo(code.U8(1));
  if (storyState_.deleted) return;
  switch (first) {
    case kHardSpaceCode:
      // If the receiver doesn't support hard spaces, it still needs a blank between the words.
      if (out_.SendCode(TF_HARD_SPACE) != 0) out_.Text(' ');
      return;
    case kDormantReturn:
      return SBFHardEOL();
    case kLineEndGroup: {
      const Group group(code);
      return VLFEndOfLine(group.subfunction, &group);
    }
    case kColumnGroup:
      return SetColumn(Group(code));
    case kParagraphGroup:
      return VLFParaGroup(Group(code));
    case kCharacterGroup:
      return VLFCharGroup(Group(code));
    case kHeaderGroup:
      return VLFHeaderGroup(Group(code));
    case kNoteGroup:
      return VLFFootnoteGroup(Group(code));
    case kNumberGroup:
      return DisplayNumber(code.U8(1));
    case kStyleGroup:
      return VLFStyleGroup(Group(code));
    case kBoxGroup:
      return VLFBoxGroup(Group(code));
    case kTabGroup:
      return VLFTabGroup(Group(code), after);
    case kExtendedCharacter:
      storyState_.line.hasText = true;
      return SendCharacter({code.U8(2), code.U8(1)});
    case kAttributeOn:
    case kAttributeOff:
      if (!(code.U8(1) & kIgnoredAttribute)) SwitchAttribute(code.U8(1), first == kAttributeOn);
      return;
    default:
      // An ordinary character gets here if `ProcessCharacters` has reached its maximum number of characters.
      if (kCharacters[first]) return SendText({&kCharacters[first], 1});
      if (first >= kFirstLineEnd && first < kLineEndGroup) VLFEndOfLine(kLineEndGroup - first, nullptr);
  }
}

void DocumentParser::FLFUndo(uint8_t subfunction) {
  constexpr uint8_t kBegin = 0, kEnd = 1;
  if (subfunction == kBegin) {
    ++storyState_.deleted;
    out_.Disable();
  } else if (subfunction == kEnd && storyState_.deleted > 0) {
    --storyState_.deleted;
    out_.Enable();
  }
}

void DocumentParser::VLFEndOfLine(uint8_t subfunction, const Group* group) {
  if (subfunction < kSoftEnd || subfunction > kDeletablePageEnd) return;
  if (subfunction < kHardEnd) {
    out_.Text(' ');
    if (!group) storyState_.line.tabs = 0;
  } else if (subfunction < kCell || (subfunction >= kDeletableHardEnd && subfunction < kDeletablePageEnd)) {
    if (subfunction == kHardPageEnd) out_.SendCode(TF_PAGE_BREAK);
    SBFHardEOL();
  } else if (subfunction == kDeletablePageEnd) {
    out_.SendCode(TF_PAGE_BREAK);
  } else if (subfunction >= kEndInWord) {
    return;
  } else if (!story_.isInTable) {
    BreakParagraph(TF_END_PARA);  // so that the texts of the cells don't run together
    SendChangedParagraphFormat();
  } else if (subfunction >= kTableOff) {
    EndTable();
    SendChangedParagraphFormat();
    storyState_.line = {};
  } else {
    if (subfunction == kCell)
      BeginCell(ReadCell(group));
    else
      BeginRow(group);
  }
}

void DocumentParser::SBFHardEOL() {
  BreakParagraph(story_.isInTable ? TF_END_PARA : TF_RECORD_NEW);
  if (storyState_.paragraphStyle) out_.SendCode(TF_PARA_STYLE, storyState_.paragraphStyle->name.c_str());
  SendParagraphFormat();
  SendCharacterFormat();
  storyState_.line = {};
  hasBegun_ = true;
}

// Margins at the start of the document are those of the page. Margins that are set later become indents.
void DocumentParser::SetColumn(const Group& group) {
  constexpr size_t kCountAt = 5;
  if (group.subfunction == kColumns) storyState_.hasColumns = group.data.U8(kCountAt) > 1;
  if (group.subfunction > kRightMargin) return;
  const auto side = group.subfunction == kLeftMargin ? &Sides::left : &Sides::right;
  if (!hasBegun_ && story_.kind == Kind::kBody) margins_.*side = group.data.U16(0);
  const int32_t margin = std::max(group.data.U16(0) - margins_.*side, 0);
  if (std::exchange(storyState_.margins.*side, margin) == margin) return;
  SetSideIndent(side, storyState_.indents.*side);
  if (!storyState_.line.hasText) SendChangedParagraphFormat();
}

void DocumentParser::SetSideIndent(int32_t Sides::*side, int32_t indent) {
  storyState_.indents.*side = indent;
  const int32_t twips = ToTwips(storyState_.margins.*side + indent);
  if (side == &Sides::left)
    story_.paragraph.setLeftIndent(twips);
  else
    story_.paragraph.setRightIndent(twips);
}

void DocumentParser::VLFParaGroup(const Group& group) {
  constexpr uint8_t kAllLinesJustified = 4;
  const ByteRange data = group.data;
  flt::CFltPara& format = story_.paragraph;
  switch (group.subfunction) {
    case kLineSpacing:  // 65536ths of a line in 16 bits, followed by the number of whole lines
      format.setLineSpacing(data.U8(2) == 0 ? 1 : data.U8(1) << 8 | data.U8(2));
      break;
    case kTabSet:
      format.setTabs(storyState_.tabs = ReadTabs(data, margins_.left));
      break;
    case kJustification:
      if (data.U8(0) < std::size(kJustifications)) format.setAlign(kJustifications[data.U8(0)]);
      if (data.U8(0) == kAllLinesJustified) format.setAlign(kJustified);
      break;
    case kFirstIndent:
      format.setFirstIndent(ToTwips(data.I16(0)));
      break;
    case kLeftIndent:
      SetSideIndent(&Sides::left, data.I16(0));
      break;
    case kRightIndent:
      SetSideIndent(&Sides::right, data.I16(0));
      break;
    case kParagraphBorder:
      SetBorders(group);
      break;
    default:
      return;
  }
  SendParagraphFormat();
}

// Sets the borders and the shading of a paragraph. The code refers to the packets of a border style and a
// fill. They may be followed by packets for the lines: left, right, top, bottom.
void DocumentParser::SetBorders(const Group& group) {
  const auto packet = [&](size_t index) { return parser_.GetPacket(group.GetPacketNumber(index)); };
  flt::CFltPara& format = story_.paragraph;
  BorderReader borders{};
  if (group.PacketCount() > 2) {
    borders = {.left = ProcessBorderLineStyle(packet(2), ColorOf::kFirstLine),
               .top = ProcessBorderLineStyle(packet(4), ColorOf::kFirstLine),
               .right = ProcessBorderLineStyle(packet(3), ColorOf::kLastLine),
               .bottom = ProcessBorderLineStyle(packet(5), ColorOf::kFirstLine)};
  } else {
    if (packet(0).type == kBorderStylePacket) {
      borders = ProcessBorderStyle(parser_, packet(0));
    } else if (group.GetPacketNumber(0) != 0) {
      filter_.FltLogMessage(msg::kDamagedIndexBlock);
    }
    format.setShading(ProcessBorderFillStyle(packet(1)));
  }
  format.setBorderLeft(borders.left);
  format.setBorderTop(borders.top);
  format.setBorderRight(borders.right);
  format.setBorderBottom(borders.bottom);
}

void DocumentParser::VLFCharGroup(const Group& group) {
  switch (group.subfunction) {
    case kColor:
      story_.attributes.SetTextColor(group.data.Color(0));
      return SendCharacterFormat();
    case kFace:
      if (const auto face = GetDesiredFont(group.GetPacketNumber(0)))
        story_.attributes.SetFontFace(*face, kNoFamily);
      return SendCharacterFormat();
    case kSize:
      story_.attributes.SetSize(FontSizeToTwips(group.data.U16(0)));
      return SendCharacterFormat();
    case kHiddenOn:
    case kHiddenOff:
      story_.attributes.SetHidden(group.subfunction == kHiddenOn);
      return SendCharacterFormat();
    case kDateOn:
    case kDateOff:
      return ProcessGeneratedText(kDate, group.subfunction == kDateOn);
    case kIndentOn:
      storyState_.isIndented = true;
      return SetHangingIndent();
    case kIndentOff:
      storyState_.isIndented = false;
      return;
    case kComment:
      return ProcessComment(group.GetPacketNumber(0));
    case kBookmark:
      return ProcessBookmark(group.GetPacketNumber(0));
    case kLinkBegin:
      return ProcessLink(group);
    case kLinkEnd:
      return EndLink();
    case kTableDefinition:
      return ParseTableDefinition(group);
    case kTableColumn:
      return ParseTableColumnInfo(group);
    case kTableDefinitionEnd:
      return EndTableDefinition();
  }
}

// The data begins with the position on the page to which the tab leads. If the text doesn't begin at the
// margin of the page, such as in columns and tables, this position is useless. The tab stops are used
// instead.
void DocumentParser::VLFTabGroup(const Group& group, ByteRange after) {
  constexpr uint8_t kHasLeader = 0x02, kRightTabWithLeader = 0x12, kIsIgnored = 0x40;
  if (group.flags & kIsIgnored) return;
  const bool isOnPage = story_.kind == Kind::kBody && !story_.isInTable && !storyState_.hasColumns;
  const int32_t position = isOnPage && group.data.Size() >= 2
                               ? ToTwips(std::max(group.data.U16(0) - margins_.left, 0))
                               : GetTabPosition(storyState_.line.tabs);
  const bool hasLeader = group.subfunction & kHasLeader;
  switch (KindOfTab(group.subfunction)) {
    case TabKind::kIndent:
      SetLeftIndent(position);
      break;
    case TabKind::kTabUnlessIndented:
      if (after.Size() < 2 || after.U8(0) != kTabGroup || KindOfTab(after.U8(1)) != TabKind::kIndent)
        SendTab({position});
      break;
    case TabKind::kCentered:
      SendTab({kTabInMiddle, kCenterTab});
      break;
    case TabKind::kFlushRight:
      SendTab({kTabAtRightEdge, hasLeader ? kRightTabWithLeader : kRightTab});
      break;
    case TabKind::kTab:
      SendTab({position});
      break;
    case TabKind::kNone:
      break;
  }
  ++storyState_.line.tabs;
}

// An indent after text acts as a tab, and the following lines begin at the same position.
void DocumentParser::SetLeftIndent(int32_t position) {
  Line& line = storyState_.line;
  story_.thisParagraph.setLeftIndent(position);
  if (line.hasText) {
    SendTab({position});
    const bool beganIndented = !line.isFirstIndentPending && line.tabs > 0 && line.indents > 0;
    const int32_t start =
        beganIndented ? GetTabPosition(line.tabs < line.indents ? line.tabs - 1 : line.indents) : 0;
    story_.thisParagraph.setFirstIndent(start - position);
  } else {
    line.isFirstIndentPending = false;
  }
  ++line.indents;
  SendParagraphFormat();
}

void DocumentParser::SetHangingIndent() {
  story_.thisParagraph.setLeftIndent(GetTabPosition(storyState_.line.tabs));
  story_.thisParagraph.setFirstIndent(-GetTabPosition(storyState_.line.tabs));
  SendParagraphFormat();
}

// Returns the position of a tab stop. Default tab stops follow the last one that is set.
int32_t DocumentParser::GetTabPosition(size_t index) const {
  const std::vector<tagTAVTAB>& tabs = storyState_.tabs;
  if (index < tabs.size()) return tabs[index].position;
  const auto further = static_cast<int32_t>(std::min<size_t>(index - tabs.size() + 1, TAVPARA_MAX_TABS));
  return (tabs.empty() ? 0 : tabs.back().position) + further * ToTwips(kDefaultTabSpacing);
}

void DocumentParser::DisplayNumber(uint8_t subfunction) {
  if ((subfunction == kOutlineNumberBegin || subfunction == kParagraphNumberBegin) &&
      !storyState_.isIndented) {
    story_.thisParagraph.setAlign(kLeft);
    SetHangingIndent();
  } else if (subfunction == kPageNumberBegin || subfunction == kPageNumberEnd) {
    ProcessGeneratedText(kPageNumber, subfunction == kPageNumberBegin);
  }
}

// WordPerfect stores generated text, such as a date, between two codes, as it was last displayed. In headers,
// this text is replaced with a code that generates it again.
void DocumentParser::ProcessGeneratedText(Generated kind, bool isBegin) {
  if (isBegin && story_.kind == Kind::kHeader && !storyState_.isInGenerated) {
    out_.SendCode(TF_GENERATE, nullptr, kind);
    out_.Disable();
    storyState_.isInGenerated = true;
  } else if (!isBegin && std::exchange(storyState_.isInGenerated, false)) {
    out_.Enable();
  }
}

}  // namespace wp::v6
