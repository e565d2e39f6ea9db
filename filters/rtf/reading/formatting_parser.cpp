/*
 * Applies control words to the character, paragraph and row formats that the caller passes in.
 * Each Apply passes words that it doesn't know to its helpers, and returns false if none of them
 * accepts the word. Some words only prepare for later ones: a side selects the border that the
 * next words describe, tab kinds accumulate until a tab stop, and a line spacing is remembered
 * until its meaning is known. Colors are looked up at once, so the color table must be read before
 * the words that refer to it. The selected border lies in the caller's record, so it must be reset
 * before that record goes away.
 */
#include "filters/rtf/reading/formatting_parser.h"

#include <algorithm>
#include <utility>

#include "filters/rtf/rtf.enu.h"

namespace rtf::reading {
namespace {

using enum Word;

// Lengths are in twips, which are twentieths of a point.
constexpr int32_t kTwipsPerHalfPoint = 10, kSingleLine = 240, kAutomaticLine = 1000, kThinLine = 15;
constexpr int32_t kPercentUnit = 2;

// Returns the value that a control word selects, such as an alignment. `first` is the control word for the
// value 0. In the enum `Word`, the control words for the other values follow `first` in ascending order.
uint32_t IndexFrom(Word first, const Token& word) {
  return static_cast<uint32_t>(word.word) - static_cast<uint32_t>(first);
}

// The parameter has 64 bits so that callers can pass products that exceed 32 bits. Negative
// numbers become 0, and large ones 32767.
int32_t ToShort(int64_t number) {
  return static_cast<int32_t>(std::clamp<int64_t>(number, 0, INT16_MAX));
}

}  // namespace

// Each semicolon ends one color, and a color without components stays automatic. For example,
// ";\red255\green0\blue0;" gives an automatic color 0 and color 1 with the value 0x0000FF.
void FormattingParser::ReadColorTable(Tokenizer& tokens) {
  colors_.clear();
  uint32_t color = TAVCOLOR_SPECIAL;
  for (const size_t depth = tokens.GetGroupDepth(); const Token* token = tokens.NextTokenInGroup(depth);) {
    if (token->IsWord(kRed) || token->IsWord(kGreen) || token->IsWord(kBlue)) {
      const uint32_t shift = 8 * IndexFrom(kRed, *token);
      // The first component also removes the mark of an automatic color. Red is in the lowest
      // byte, and green and blue follow in the order of the enum. Components that aren't specified
      // are 0.
      color = (color & ~(TAVCOLOR_SPECIAL | 0xFF << shift)) | (token->number & 0xFF) << shift;
    } else if (token->kind == Token::Kind::kBytes) {
      for (const char byte : token->text)
        if (byte == ';') colors_.push_back(std::exchange(color, TAVCOLOR_SPECIAL));
    }
  }
  // Keeps a last color that has no semicolon after it.
  if (color != TAVCOLOR_SPECIAL) colors_.push_back(color);
}

int32_t FormattingParser::GetCheckedNumber(const Token& word, int32_t min) const {
  if (word.number >= min && word.number <= INT16_MAX) return word.number;
  const tagFLTPOSINFO position = tokens_.GetPosition();
  messages_.FltLogMessage(msg::kCommandOutOfRange, &position);
  return 0;
}

// Numbers outside the table and entries without components both give the automatic color. The
// caller supplies it because it differs between text and background.
uint32_t FormattingParser::GetColor(int32_t colorNumber, uint32_t automaticColor) const {
  const bool isGiven =
      colorNumber >= 0 && colorNumber < std::ssize(colors_) && colors_[colorNumber] != TAVCOLOR_SPECIAL;
  return isGiven ? colors_[colorNumber] : automaticColor;
}

bool FormattingParser::Apply(const Token& word, CharacterState& characters) {
  using Script = CharacterState::Script;
  flt::CFltChar& format = characters.format;
  switch (word.word) {
    case kFontSize:
      format.setPoints(GetCheckedNumber(word, 0) * kTwipsPerHalfPoint);
      return true;
    case kUp:
    case kDown:
      // Offsets are given in half points and count downwards: 6 up becomes -60 twips, and 6 down
      // becomes 60.
      format.setOffset(GetCheckedNumber(word, INT16_MIN) *
                       (word.word == kUp ? -kTwipsPerHalfPoint : kTwipsPerHalfPoint));
      return true;
    case kSuper:
    case kSub:
      // Switching off either of the two words ends both superscript and subscript.
      characters.script = !word.IsSwitchedOn()  ? Script::kNone
                          : word.word == kSuper ? Script::kSuper
                                                : Script::kSub;
      return true;
    case kOnBaseline:
      characters.script = Script::kNone;
      format.setOffset(0);
      format.unsetOffset();
      return true;
    case kTextColor:
      format.setFgColorRaw(GetColor(GetCheckedNumber(word, 0), kAutomaticText));
      return true;
    case kBackColor:
      format.setBgColorRaw(GetColor(GetCheckedNumber(word, 0), kAutomaticBack));
      return true;
    case kHighlight:
      SetHighlight(word.number, format);
      return true;
    case kFont:
      // Called only for its message. The lookup uses the original number, and Find returns the
      // first font for an unknown one. If the table is empty, the format keeps its previous font.
      GetCheckedNumber(word, 0);
      characters.font = fonts_.Find(word.number);
      if (const Font* font = characters.font) format.setFont(font->face, font->family, font->characterSet);
      return true;
    default:
      return ApplyOnOffWord(word, characters);
  }
}

// Capitals and deletion are kept beside the format rather than in it, so they aren't in the table
// of setters.
bool FormattingParser::ApplyOnOffWord(const Token& word, CharacterState& characters) {
  constexpr std::pair<Word, void (flt::CFltChar::*)(uint8_t)> kSetters[] = {
      {kBold, &flt::CFltChar::setBold},           {kItalic, &flt::CFltChar::setItalic},
      {kUnderline, &flt::CFltChar::setUnderline}, {kHidden, &flt::CFltChar::setHidden},
      {kStrikeout, &flt::CFltChar::setStrikeout}, {kExpanded, &flt::CFltChar::setExpanded},
      {kOutline, &flt::CFltChar::setOutline},     {kShadow, &flt::CFltChar::setShadow}};
  if (const auto* found = std::ranges::find(kSetters, word.word, [](const auto& row) { return row.first; });
      found != std::end(kSetters)) {
    (characters.format.*found->second)(word.IsSwitchedOn());
  } else if (word.word == kNoUnderline) {
    characters.format.setUnderline(0);
  } else if (word.word == kCapitals) {
    characters.isInCapitals = word.IsSwitchedOn();
  } else if (word.word == kDeleted) {
    characters.isDeleted = word.IsSwitchedOn();
  } else {
    return false;
  }
  return true;
}

void FormattingParser::SetHighlight(int32_t colorNumber, flt::CFltChar& format) const {
  constexpr uint32_t kPalette[] = {0x000000, 0xFF0000, 0xFFFF00, 0x00FF00, 0xFF00FF, 0x0000FF,
                                   0x00FFFF, 0xFFFFFF, 0x800000, 0x808000, 0x008000, 0x800080,
                                   0x000080, 0x008080, 0x808080, 0xC0C0C0};
  // The fixed palette applies only to documents without a color table. It is counted from 1, so 6
  // selects the sixth entry, 0x0000FF, which is red. Otherwise the number is an index into the
  // table.
  const bool isOfPalette = colors_.empty() && colorNumber > 0 && colorNumber <= std::ssize(kPalette);
  format.setBgColorRaw(isOfPalette ? kPalette[colorNumber - 1] : GetColor(colorNumber, kAutomaticBack));
  // Number 0 removes the highlight, so the background no longer counts as specified. This must
  // follow the setter above.
  if (colorNumber == 0) format.mask &= ~TAVCHAR_BACKCOLOR;
}

bool FormattingParser::Apply(const Token& word, ParagraphState& paragraph) {
  switch (word.word) {
    case kLeft:
    case kCentered:
    case kRight:
    case kJustified:
      paragraph.format.setAlign(IndexFrom(kLeft, word));
      return true;
    case kKeep:
      paragraph.format.setKeepTogether(word.IsSwitchedOn());
      return true;
    case kKeepWithNext:
      paragraph.format.setKeepWithNext(word.IsSwitchedOn());
      return true;
    case kJoinsItsStyle:
      paragraph.omitsSpaceWithinStyle = word.IsSwitchedOn();
      return true;
    case kPageBreakBefore:
      // Stores the position of the control word instead of a flag; 0 means that there is no page
      // break.
      paragraph.pageBreak = word.IsSwitchedOn() ? word.offset : 0;
      return true;
    case kDropCap:
      paragraph.isDropCap = word.number > 0;
      return true;
    case kOutlineLevel:
      paragraph.outlineNumber = word.number;
      return true;
    case kInTable:
      paragraph.isInTable = word.IsSwitchedOn();
      return true;
    case kTableDepth:
      // Depth 1 is the outer table, so only greater depths are nested.
      paragraph.isInNestedTable = word.number > 1;
      return true;
    // The table style overrides the normal style, so only formats that the paragraph itself specifies are
    // used.
    case kFromTableStyle:
      paragraph.normal = nullptr;
      return true;
    case kShading:
      paragraph.shading.foregroundShare = word.number;
      return true;
    case kShadingFore:
      paragraph.shading.fore = GetColor(word.number, kAutomaticText);
      return true;
    case kShadingBack:
      paragraph.shading.back = GetColor(word.number, kAutomaticBack);
      return true;
    default:
      // The helpers are tried in turn until one accepts the word.
      return ApplyMeasure(word, paragraph.format) || ApplyTab(word, paragraph.format) ||
             ApplyBorderSide(word, paragraph) || ApplyBorder(word);
  }
}

bool FormattingParser::ApplyMeasure(const Token& word, flt::CFltPara& format) {
  constexpr std::pair<Word, void (flt::CFltPara::*)(int32_t)> kSetters[] = {
      {kFirstIndent, &flt::CFltPara::setFirstIndent},
      {kLeftIndent, &flt::CFltPara::setLeftIndent},
      {kRightIndent, &flt::CFltPara::setRightIndent},
      {kSpaceBefore, &flt::CFltPara::setSpaceBefore},
      {kSpaceAfter, &flt::CFltPara::setSpaceAfter}};
  for (const auto& [name, set] : kSetters)
    if (name == word.word) return (format.*set)(GetCheckedNumber(word, INT16_MIN)), true;
  if (word.word == kLineIsMultiple) {
    // Decides what the preceding line spacing meant, so it must come after that word. If the
    // spacing is no multiple, the remembered height is used and the spacing returns to one line.
    // If it is a multiple, an earlier height is cleared.
    const int32_t height = word.IsSwitchedOn() ? 0 : lineHeight_;
    if (height) format.setLineSpacing(1);
    if (height || format.lineHeight) format.setLineHeight(height);
    return true;
  }
  if (word.word != kLineSpacing) return false;
  lineHeight_ = 0;
  // The number is first taken as a multiple of a single line, in parts of 1/256. The low byte
  // holds whole lines and the next byte the fraction: 360 gives 384 parts, which is 1 line and 128
  // parts, or 0x8001. Less than one line is raised to one. The value 1000 leaves the spacing
  // unchanged, with no height to remember.
  if (const int32_t twips = GetCheckedNumber(word, INT16_MIN); twips != kAutomaticLine) {
    lineHeight_ = std::abs(twips);
    const int32_t parts = std::max(std::abs(twips) * 256 / kSingleLine, 256);
    format.setLineSpacing(parts / 256 | parts % 256 << 8);
  }
  return true;
}

bool FormattingParser::ApplyTab(const Token& word, flt::CFltPara& format) {
  constexpr std::pair<Word, uint8_t> kKinds[] = {{kTabCentered, 1}, {kTabRight, 2},      {kTabDecimal, 3},
                                                 {kTabDots, 0x20},  {kTabHyphens, 0x30}, {kTabLine, 0x40}};
  // The alignment and the leader use different bits, so they can be combined: a right tab with
  // dots is 0x22.
  for (const auto& [name, bits] : kKinds)
    if (name == word.word) return nextTabKind_ |= bits, true;
  if (word.word == kDefaultTab) return true;  // `SurveyDocument` has already read it.
  if (word.word != kTabStop && word.word != kTabBar) return false;
  // LibreOffice writes the tab stops of a style twice, so duplicates are ignored.
  const bool isNew =
      std::ranges::count(format.tabs, format.tabs + format.tabCount, word.number, &tagTAVTAB::position) == 0;
  // Stops at or before position 0, and those beyond the maximum count, are dropped. Of several
  // stops at the same position, the first is kept.
  if (word.word == kTabStop && word.number > 0 && isNew && format.tabCount < TAVPARA_MAX_TABS) {
    format.tabs[format.tabCount++] = {word.number, nextTabKind_};
    format.mask |= TAVPARA_TABS;
  }
  // Also done for bar tabs and dropped stops, so that their kind doesn't affect the next stop.
  nextTabKind_ = 0;
  return true;
}

// Selects the border that the following words describe. It starts empty, so nothing remains from
// an earlier definition of the same side, and factors left over from the previous border are
// cleared.
template <typename Record>
void FormattingParser::BeginBorder(Record& format, uint32_t maskBit, tagTAVBORDER& border) {
  format.mask |= maskBit;
  border = {};
  border_ = &border;
  borderLines_ = borderShadow_ = 1;
}

bool FormattingParser::ApplyBorderSide(const Token& word, ParagraphState& paragraph) {
  flt::CFltPara& format = paragraph.format;
  switch (word.word) {
    case kLeftBorder:
      BeginBorder(format, TAVPARA_LEFTBORDER, format.leftBorder);
      break;
    case kTopBorder:
    case kBox:
      BeginBorder(format, TAVPARA_TOPBORDER, format.topBorder);
      break;
    case kRightBorder:
      BeginBorder(format, TAVPARA_RIGHTBORDER, format.rightBorder);
      break;
    case kBottomBorder:
      BeginBorder(format, TAVPARA_BOTTOMBORDER, format.bottomBorder);
      break;
    case kBorderBetween:
      // This border is stored beside the format, so there is no mask bit to set. Returning here
      // leaves the box flag unchanged.
      BeginBorder(format, 0, paragraph.borderBetween);
      return true;
    case kOtherBorder:
      // With no border selected, the words that describe this one are accepted but change nothing.
      ResetBorder();
      return true;
    default:
      return false;
  }
  // A box is stored as the top border together with this flag. Naming a single side afterwards
  // clears the flag.
  paragraph.isBoxed = word.word == kBox;
  return true;
}

bool FormattingParser::ApplyBorder(const Token& word) {
  // Relies on the enum, in which the words for borders are consecutive, from kBorderSingle to
  // kBorderSpace.
  if (word.word < kBorderSingle || word.word > kBorderSpace) return false;
  if (!border_) return true;
  if (word.word <= kBorderDouble) {
    // Until a width is specified, each line is 15 twips wide.
    borderLines_ = 1 + IndexFrom(kBorderSingle, word);
    border_->width = borderLines_ * kThinLine;
  } else if (word.word == kBorderShadow) {
    borderShadow_ = 2;
  } else if (word.word == kBorderWidth) {
    // The line count and the shadow must come before the width, which they multiply: with two
    // lines and a shadow, 20 becomes 80. Both factors then return to 1, so a second width is taken
    // as it is. The 64-bit product can't overflow before it is limited.
    border_->width =
        ToShort(int64_t{word.number} * std::exchange(borderLines_, 1) * std::exchange(borderShadow_, 1));
  } else if (word.word == kBorderColor) {
    border_->color = GetColor(word.number, kAutomaticText);
  } else {
    border_->space = ToShort(word.number);
  }
  return true;
}

bool FormattingParser::Apply(const Token& word, RowDefinition& row) {
  constexpr std::pair<uint32_t, tagTAVBORDER tagTAVTABLE::*> kSides[] = {
      {TAVTABLE_LEFTBORDER, &tagTAVTABLE::leftBorder},   {TAVTABLE_TOPBORDER, &tagTAVTABLE::topBorder},
      {TAVTABLE_RIGHTBORDER, &tagTAVTABLE::rightBorder}, {TAVTABLE_BOTTOMBORDER, &tagTAVTABLE::bottomBorder},
      {TAVTABLE_ROWBORDER, &tagTAVTABLE::rowBorder},     {TAVTABLE_COLUMNBORDER, &tagTAVTABLE::columnBorder}};
  tagTAVTABLE& table = row.table;
  if (word.word == kRowDefaults) {
    row = {};
  } else if (word.word == kRowGap) {
    table.gap = ToShort(word.number);
    table.mask |= TAVTABLE_GAP;
  } else if (word.word == kCellPaddingAbove) {
    row.paddingAbove = ToShort(word.number);
  } else if (word.word == kCellPaddingBelow) {
    row.paddingBelow = ToShort(word.number);
  } else if (word.word == kCellPaddingLeft) {
    // LibreOffice specifies only the padding of the cells, but no gap for the row. The padding is then used
    // as the gap.
    if (!(table.mask & TAVTABLE_GAP)) table.gap = ToShort(word.number);
    // This also makes the padding of later cells ineffective, so the first padding counts. An
    // explicit gap takes precedence, whether it comes before or after.
    table.mask |= TAVTABLE_GAP;
  } else if (word.word >= kRowLeft && word.word <= kRowCentered) {
    table.alignment = IndexFrom(kRowLeft, word);
    table.mask |= TAVTABLE_ALIGNMENT;
  } else if (word.word == kRowLeftEdge) {
    // The edge keeps its sign, while the indent can't be negative: -108 gives an edge of -108 and
    // an indent of 0.
    row.leftEdge = word.number;
    table.leftIndent = ToShort(word.number);
    table.mask |= TAVTABLE_LEFTINDENT;
  } else if (word.word == kRowHeight) {
    row.height = ToShort(word.number);
  } else if (word.word == kRowIsHeader) {
    row.isHeader = word.IsSwitchedOn();
  } else if (word.word == kRowKeep) {
    row.staysTogether = word.IsSwitchedOn();
  } else if (word.word >= kRowLeftBorder && word.word <= kColumnBorder) {
    // The table of sides must have the same order as the words in the enum, because the word
    // serves as the index.
    const auto& [bit, side] = kSides[IndexFrom(kRowLeftBorder, word)];
    BeginBorder(table, bit, table.*side);
  } else if (word.word == kCellEdge) {
    // The words for a cell come before its edge, which completes it. They are collected in
    // row.next until then. Cells beyond the maximum are dropped, but their formats are still
    // cleared so that they don't pass to the next cell.
    row.next.rightEdge = word.number;
    if (row.cells.size() < kMaxCells) row.cells.push_back(row.next);
    row.next = {};
    // The selected border may lie in row.next, which now belongs to the following cell. Without
    // this, a stray border word would change that cell.
    ResetBorder();
  } else {
    return ApplyCellWord(word, row.next);
  }
  return true;
}

// The cell is the one whose edge hasn't been read yet. Here too, the sides and alignments depend
// on the order of the enum.
bool FormattingParser::ApplyCellWord(const Token& word, CellDefinition& cell) {
  constexpr std::pair<uint32_t, tagTAVBORDER tagTAVCELL::*> kSides[] = {
      {TAVCELL_LEFTBORDER, &tagTAVCELL::leftBorder},
      {TAVCELL_TOPBORDER, &tagTAVCELL::topBorder},
      {TAVCELL_RIGHTBORDER, &tagTAVCELL::rightBorder},
      {TAVCELL_BOTTOMBORDER, &tagTAVCELL::bottomBorder}};
  if (word.word >= kCellLeftBorder && word.word <= kCellBottomBorder) {
    const auto& [bit, side] = kSides[IndexFrom(kCellLeftBorder, word)];
    BeginBorder(cell.format, bit, cell.format.*side);
  } else if (word.word == kCellShading) {
    cell.shading.foregroundShare = word.number;
  } else if (word.word == kCellShadingFore) {
    cell.shading.fore = GetColor(word.number, kAutomaticText);
  } else if (word.word == kCellShadingBack) {
    cell.shading.back = GetColor(word.number, kAutomaticBack);
  } else if (word.word == kCellWidthUnit) {
    // Any other unit clears the flag.
    cell.isInPercent = word.number == kPercentUnit;
  } else if (word.word >= kCellTop && word.word <= kCellCentered) {
    cell.format.alignment = IndexFrom(kCellTop, word);
    cell.format.mask |= TAVCELL_ALIGNMENT;
  } else if (word.word == kCellJoinsLeft) {
    cell.mergesLeft = true;
  } else if (word.word == kCellJoinsAbove) {
    cell.mergesAbove = true;
  } else {
    return false;
  }
  return true;
}

}  // namespace rtf::reading
