// Breaks a passage into lines. A line can end at blanks, and before or after tabs, objects and generated
// text. A word is split only if it is wider than a whole line.
#include <cmath>
#include <span>

#include "controls/document/layout/character_iterator.h"

namespace document {
namespace {

enum Alignment : uint32_t { kLeft, kCentered, kRight, kJustified };
enum TabKind : uint8_t { kLeftTab, kCenterTab, kRightTab, kDecimalTab };

constexpr int32_t kStopAtMiddle = 32766;
constexpr int32_t kStopAtRight = 32767;
constexpr double kDefaultTabDistance = kTwipsPerInch / 2;
constexpr double kTabWidthWithoutStops = kTwipsPerInch / 8;
constexpr size_t kMaxTabsPerLine = 40;
// Tolerance in twips. Without it, a word that fits exactly could wrap to the next line because of rounding
// errors.
constexpr double kTolerance = 1e-3;

struct Stop {
  double position;
  uint8_t kind = kLeftTab;
  Leader leader = Leader::kNone;
};

// The space that the characters in a line need above and below the baseline.
struct LineExtent {
  int64_t ascent = 0;
  int64_t descent = 0;

  void Include(const CharLook& look) {
    ascent = std::max(ascent, look.ascent - look.offset);
    descent = std::max(descent, look.descent + look.offset);
  }
};

int64_t GetThickness(const Typesetter& typesetter, int32_t space, const tagTAVBORDER& border) {
  return typesetter.ToNonNegativeDeviceUnits(space) + typesetter.ToNonNegativeDeviceUnits(border.space) +
         typesetter.ToNonNegativeDeviceUnits(border.width);
}
// These two functions return the height of the space above and below a paragraph, including its border.
int64_t GetSpaceAbove(const Typesetter& typesetter, const tagTAVPARA& format) {
  return GetThickness(typesetter, format.spaceBefore, format.topBorder);
}
int64_t GetSpaceBelow(const Typesetter& typesetter, const tagTAVPARA& format) {
  return GetThickness(typesetter, format.spaceAfter, format.bottomBorder);
}

// Returns the space that the line spacing adds below a line. It depends only on the height of the text, and
// not on pictures. Otherwise, a picture with double spacing would be followed by a gap of the same height.
int64_t GetExtraSpacing(const Typesetter& typesetter, const tagTAVPARA& format, const LineExtent& text) {
  const int64_t textHeight =
      std::max(text.ascent + text.descent, typesetter.ToNonNegativeDeviceUnits(format.lineHeight));
  const int64_t spacing = std::max(format.lineSpacing, 0);
  return spacing / 256 * textHeight / 256 + std::max<int64_t>(spacing % 256 - 1, 0) * textHeight;
}

// Fills a single line with text.
class LineBreaker {
 public:
  LineBreaker(Typesetter& typesetter, const tagTAVPARA& format, ParagraphLines& passage,
              CharacterIterator& iterator)
      : typesetter_(typesetter),
        format_(format),
        passage_(passage),
        iterator_(iterator),
        left_(passage.lines.empty() ? passage.firstLeft : passage.left),
        x_(left_),
        bodyRight_(left_) {
    if (!passage.lines.empty()) line_.start = iterator.Offset(), line_.top = passage.Height();
    line_.bodyEnd = line_.start;
    line_.firstTab = static_cast<uint32_t>(passage.tabs.size());
    iterator.StartLine();
  }

  Line Break() {
    while (AddNext()) isEmpty_ = false;
    SetPendingTabWidth(bodyRight_);
    const bool isLast = breakCharacter_ == kEndMark;
    line_.end = isLast ? passage_.paragraphs.Length() : iterator_.Offset();
    Align();
    MeasureHeight(isLast);
    return line_;
  }

 private:
  bool Fits(double x) const { return x <= passage_.right + kTolerance; }

  // Adds the next word, blank, tab or object to the line. Returns false when the line is complete.
  bool AddNext() {
    switch (iterator_.Character()) {
      case ' ':
        return AddBlank();
      case kTab:
        return AddTab();
      case kObject:
      case kGenerated:
        return AddEmbedded();
      case kLineBreak:
      case kEndMark:
        breakCharacter_ = iterator_.Character();
        extent_.Include(iterator_.Look());
        if (breakCharacter_ == kLineBreak) iterator_.Next();
        return false;
      default:
        return AddWord();
    }
  }

  void EndBody(uint32_t offset) {
    line_.bodyEnd = offset;
    bodyRight_ = x_;
    bodyBlanks_ = blanks_;
  }

  bool AddBlank() {
    x_ += iterator_.Kerning() + iterator_.Width();
    ++blanks_;
    extent_.Include(iterator_.Look());
    iterator_.Next();
    return true;
  }

  bool AddWord() {
    const CharacterIterator start = iterator_;
    LineExtent extent = extent_;
    std::optional<double> decimal;
    const bool seeksDecimal = pendingTab_ && pendingTab_->kind == kDecimalTab;
    double x = x_;
    uint32_t end = start.Offset();
    for (; IsInWord(iterator_.Character()); iterator_.Next()) {
      const double left = x + iterator_.Kerning();
      const double right = left + iterator_.Width();
      if (!Fits(right) && !isEmpty_) return iterator_ = start, false;
      if (!Fits(right) && end != start.Offset()) break;
      if (seeksDecimal && !decimal && iterator_.Character() == typesetter_.GetSettings().decimal)
        decimal = left;
      extent.Include(iterator_.Look());
      x = right;
      end = iterator_.Offset() + 1;
    }
    x_ = x;
    extent_ = extent;
    EndBody(end);
    if (decimal) SetPendingTabWidth(*decimal);
    return !IsInWord(iterator_.Character());
  }

  bool AddEmbedded() {
    const double width = iterator_.EmbeddedWidth();
    if (!isEmpty_ && !Fits(x_ + width)) return false;
    if (const auto& object = iterator_.GetRun().object)
      maxObjectHeight_ = std::max<int64_t>(
          maxObjectHeight_, typesetter_.GetObjectBox(object, passage_.MaxPictureSize()).frame.height);
    x_ += width;
    extent_.Include(iterator_.Look());
    EndBody(iterator_.Offset() + 1);
    iterator_.Next();
    return true;
  }

  bool AddTab() {
    SetPendingTabWidth(x_);
    if (passage_.tabs.size() - line_.firstTab == kMaxTabsPerLine) return false;
    if (!isEmpty_ && x_ >= passage_.right - kTolerance) return false;
    const Stop stop = FindNextStop();
    const double width = stop.kind == kLeftTab ? std::max(stop.position - x_, 0.0) : 0;
    passage_.tabs.push_back({width, stop.leader});
    x_ += width;
    tabX_ = x_;
    if (stop.kind != kLeftTab) pendingTab_ = stop;
    mayStretch_ = stop.kind == kLeftTab;
    blanks_ = 0;
    line_.stretchFrom = iterator_.Offset();
    extent_.Include(iterator_.Look());
    EndBody(iterator_.Offset() + 1);
    iterator_.Next();
    return true;
  }

  Stop FindNextStop() const {
    if (format_.alignment == kCentered || format_.alignment == kRight) return {x_ + kTabWidthWithoutStops};
    for (const tagTAVTAB& tab : std::span(format_.tabs, format_.tabCount)) {
      double position = tab.position == kStopAtRight ? passage_.right : tab.position;
      if (tab.position == kStopAtMiddle) position = (left_ + passage_.right) / 2;
      if (position <= x_ + kTolerance) continue;
      const uint8_t kind = tab.kind & 0xF, leader = tab.kind >> 4;
      return {std::min(position, passage_.right), kind <= kDecimalTab ? kind : uint8_t{kLeftTab},
              Leader{leader} <= Leader::kLine ? Leader{leader} : Leader::kNone};
    }
    return {std::min((std::floor((x_ + kTolerance) / kDefaultTabDistance) + 1) * kDefaultTabDistance,
                     passage_.right)};
  }

  // Sets the width of a centered, right-aligned or decimal tab once the text after it is known. `x` is the
  // end of this text, or the position of its decimal point. The text is shifted so that `x` is at the tab
  // stop. For a centered tab, the middle of the text is at the tab stop instead.
  void SetPendingTabWidth(double x) {
    if (!pendingTab_) return;
    const double aligned = pendingTab_->kind == kCenterTab ? (tabX_ + x) / 2 : x;
    const double shift =
        std::max(std::min(pendingTab_->position - aligned, passage_.right - bodyRight_), 0.0);
    passage_.tabs.back().width = shift;
    x_ += shift;
    bodyRight_ += shift;
    pendingTab_.reset();
  }

  void Align() {
    const double spare = std::max(passage_.right - bodyRight_, 0.0);
    line_.x = left_ + (format_.alignment == kCentered ? spare / 2 : format_.alignment == kRight ? spare : 0);
    line_.right = bodyRight_ + line_.x - left_;
    if (format_.alignment == kJustified && !breakCharacter_ && mayStretch_ && bodyBlanks_ > 0)
      line_.stretch = spare / bodyBlanks_;
  }

  void MeasureHeight(bool isLast) {
    if (passage_.lines.empty()) line_.above = GetSpaceAbove(typesetter_, format_);
    if (isLast) line_.below = GetSpaceBelow(typesetter_, format_);
    line_.descent = extent_.descent;
    line_.ascent = std::max(extent_.ascent, maxObjectHeight_ - extent_.descent);
    line_.height =
        line_.above +
        std::max(line_.ascent + line_.descent, typesetter_.ToNonNegativeDeviceUnits(format_.lineHeight)) +
        GetExtraSpacing(typesetter_, format_, extent_) + line_.below;
  }

  Typesetter& typesetter_;
  const tagTAVPARA& format_;
  ParagraphLines& passage_;
  CharacterIterator& iterator_;

  Line line_;
  const double left_;
  double x_;
  double bodyRight_;
  bool isEmpty_ = true;
  char breakCharacter_ = 0;
  LineExtent extent_;
  int64_t maxObjectHeight_ = 0;

  std::optional<Stop> pendingTab_;
  double tabX_ = 0;
  bool mayStretch_ = true;
  uint32_t blanks_ = 0;  // number of blanks since the last tab
  uint32_t bodyBlanks_ = 0;
};

bool HaveSameLook(const Run& a, const Run& b) {
  return a.attributes == b.attributes && a.object == b.object && a.generated == b.generated &&
         a.isHit == b.isHit;
}

// Returns how many characters at the start of two paragraphs are identical and look the same.
uint32_t CountCommonStart(const Paragraph& a, const Paragraph& b) {
  uint32_t common = 0;
  for (size_t index = 0;
       index < std::min(a.runs.size(), b.runs.size()) && HaveSameLook(a.runs[index], b.runs[index]);
       ++index) {
    common = std::min(a.runs[index].end, b.runs[index].end);
    if (a.runs[index].end != b.runs[index].end) break;
  }
  return static_cast<uint32_t>(std::mismatch(a.text.begin(), a.text.begin() + common, b.text.begin()).first -
                               a.text.begin());
}

// Returns how many characters at the end of two paragraphs are identical and look the same.
uint32_t CountCommonEnd(const Paragraph& a, const Paragraph& b) {
  uint32_t common = 0;
  for (size_t i = a.runs.size(), k = b.runs.size();
       i-- > 0 && k-- > 0 && HaveSameLook(a.runs[i], b.runs[k]);) {
    const uint32_t inA = a.Length() - a.RunStart(i), inB = b.Length() - b.RunStart(k);
    common = std::min(inA, inB);
    if (inA != inB) break;
  }
  return static_cast<uint32_t>(
      std::mismatch(a.text.rbegin(), a.text.rbegin() + common, b.text.rbegin()).first - a.text.rbegin());
}

// Copies the lines before a change at the offset `changed` from the previous layout. The last two of them
// aren't copied, because they may also be affected: where a line ends depends on the next word, and this word
// may fill the whole next line.
void CopyLinesBefore(ParagraphLines& passage, const ParagraphLines& previous, uint32_t changed) {
  const auto count = std::max<ptrdiff_t>(&previous.FindLine(changed) - previous.lines.data() - 2, 0);
  passage.lines.reserve(previous.lines.size() + 1);
  passage.lines.assign(previous.lines.begin(), previous.lines.begin() + count);
  passage.tabs.assign(previous.tabs.begin(),
                      previous.tabs.begin() + previous.lines[passage.lines.size()].firstTab);
}

// If the previous layout has a line break at the position where the last line in `passage` ends, copies all
// lines after this break.
void CopyRemainingLines(ParagraphLines& passage, const ParagraphLines& previous) {
  const uint32_t growth = passage.paragraphs.Length() - previous.paragraphs.Length();
  const uint32_t start = passage.lines.back().end - growth;
  const Line& first = previous.FindLine(start);
  if (first.start != start || start == 0) return;
  const int64_t downwardShift = passage.Height() - first.top;
  const uint32_t moreTabs = static_cast<uint32_t>(passage.tabs.size()) - first.firstTab;
  passage.tabs.insert(passage.tabs.end(), previous.tabs.begin() + first.firstTab, previous.tabs.end());
  for (Line line : std::span(&first, previous.lines.data() + previous.lines.size())) {
    for (uint32_t* const offset : {&line.start, &line.end, &line.bodyEnd}) *offset += growth;
    if (line.stretchFrom != 0) line.stretchFrom += growth;
    line.firstTab += moreTabs;
    line.top += downwardShift;
    passage.lines.push_back(line);
  }
}

struct TextWidth {
  double width;        // twips
  double indents = 1;  // factor for the indents; less than 1 if they are reduced
};

// Returns the width of a paragraph, and the factor for its indents. In a window, users can scroll to text
// that is too wide. On paper they can't, so a paragraph is never wider than its column.
//
// In a narrow column, the indents could leave too little space for the text. They are then reduced, so that
// the text is as wide as it would be on the full page, but not wider than half of the paragraph.
TextWidth GetTextWidth(const Typesetter& typesetter, const tagTAVPARA& format, const AvailableSpace& space) {
  constexpr double kMinTextWidth = 720;
  const double column = typesetter.ToTwips(std::max<int64_t>(space.width, 0));
  if (space.isCell) return {column};
  const int32_t paper = typesetter.GetSettings().paperWidth;
  if (paper == 0) return {format.width > 0 ? format.width : column};
  const double natural = format.width > 0 ? format.width : paper, width = std::min(natural, column),
               indents = static_cast<double>(format.leftIndent) + format.rightIndent,
               text = std::min(std::max(natural - indents, kMinTextWidth), width / 2);
  return {width, indents > width - text ? (width - text) / indents : 1};
}

}  // namespace

ParagraphLines BreakLines(Typesetter& typesetter, const tagTAVID& level,
                          TextPieceList<ParagraphPtr> paragraphs, AvailableSpace space,
                          const ParagraphLines* previousLayout) {
  ParagraphLines passage{std::move(paragraphs), level};
  CharacterIterator iterator(typesetter, passage, 0);
  passage.formatParagraph = passage.paragraphs.IndexAt(iterator.Offset());
  const tagTAVPARA& format =
      typesetter.GetParaLook(level, *passage.paragraphs[passage.formatParagraph]).format;
  const auto [width, indents] = GetTextWidth(typesetter, format, space);
  const double left = format.leftIndent * indents;
  passage.left = std::clamp(left, 0.0, width);
  passage.firstLeft = std::clamp(left + format.firstIndent, 0.0, width);
  passage.right = std::max(passage.left, width - format.rightIndent * indents);
  if (const int32_t page = typesetter.GetSettings().maxPictureHeight; page > 0) {
    int64_t reserved = space.reservedHeight;
    // Reserve space for the paragraph's borders, the space around it and its line spacing, but only in table
    // cells. Outside tables, printing leaves out this space if a line is too tall for the page.
    if (space.isCell) {
      LineExtent text;
      text.Include(iterator.Look());
      reserved += GetSpaceAbove(typesetter, format) + GetSpaceBelow(typesetter, format) +
                  GetExtraSpacing(typesetter, format, text);
    }
    passage.maxPictureHeight =
        std::max(page / 2, page - static_cast<int32_t>(std::ceil(typesetter.ToTwips(reserved))));
  }

  const uint32_t length = passage.paragraphs.Length();
  uint32_t unchangedFrom = length;
  if (previousLayout && previousLayout->paragraphs.size() == 1 && passage.paragraphs.size() == 1 &&
      previousLayout->paragraphs[0]->attributes == passage.paragraphs[0]->attributes) {
    CopyLinesBefore(passage, *previousLayout,
                    CountCommonStart(*previousLayout->paragraphs[0], *passage.paragraphs[0]));
    if (!passage.lines.empty()) iterator = CharacterIterator(typesetter, passage, passage.lines.back().end);
    unchangedFrom -= CountCommonEnd(*previousLayout->paragraphs[0], *passage.paragraphs[0]);
  }
  do {
    passage.lines.push_back(LineBreaker(typesetter, format, passage, iterator).Break());
    if (const uint32_t end = passage.lines.back().end; end >= unchangedFrom && end < length)
      CopyRemainingLines(passage, *previousLayout);
  } while (passage.lines.back().end < length);
  return passage;
}

}  // namespace document
