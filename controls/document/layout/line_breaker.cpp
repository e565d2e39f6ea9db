// Breaks a passage into lines. A line can end at blanks, and before or after tabs, objects and generated
// text. A word is only split if it is wider than a whole line.
#include <cmath>
#include <span>

#include "controls/document/layout/character_walk.h"

namespace document {
namespace {

enum Alignment : uint32_t { kLeft, kCentered, kRight, kJustified };
enum TabKind : uint8_t { kLeftTab, kCenterTab, kRightTab, kDecimalTab };

constexpr int32_t kStopAtMiddle = 32766;
constexpr int32_t kStopAtRight = 32767;
constexpr double kDefaultStops = kTwipsPerInch / 2;
constexpr double kUnalignedTab = kTwipsPerInch / 8;
constexpr size_t kMostTabsInLine = 40;
// Twips by which text may be too wide, so that rounding errors don't move a word that fits exactly to the
// next line.
constexpr double kTolerance = 1e-3;

struct Stop {
  double position;
  uint8_t kind = kLeftTab;
  Leader leader = Leader::kNone;
};

// The heights that the characters of a line need above and below the baseline.
struct Extent {
  int64_t ascent = 0;
  int64_t descent = 0;

  void Take(const CharLook& look) {
    ascent = std::max(ascent, look.ascent - look.offset);
    descent = std::max(descent, look.descent + look.offset);
  }
};

// Fills a single line with text.
class LineBreaker {
 public:
  LineBreaker(Typesetter& typesetter, const tagTAVPARA& format, Passage& passage, CharacterIterator& walk)
      : typesetter_(typesetter),
        format_(format),
        passage_(passage),
        walk_(walk),
        left_(passage.lines.empty() ? passage.firstLeft : passage.left),
        x_(left_),
        bodyRight_(left_) {
    if (!passage.lines.empty()) line_.start = walk.Offset(), line_.top = passage.Height();
    line_.bodyEnd = line_.start;
    line_.firstTab = static_cast<uint32_t>(passage.tabs.size());
    walk.StartLine();
  }

  Line Break() {
    while (TakeNext()) isEmpty_ = false;
    SettleTab(bodyRight_);
    const bool isLast = endedBy_ == kEndMark;
    line_.end = isLast ? passage_.paragraphs.Length() : walk_.Offset();
    Align();
    MeasureHeight(isLast);
    return line_;
  }

 private:
  bool Fits(double x) const { return x <= passage_.right + kTolerance; }

  // Adds the next word, blank, tab or object to the line. Returns false when the line is complete.
  bool TakeNext() {
    switch (walk_.Character()) {
      case ' ':
        return TakeBlank();
      case kTab:
        return TakeTab();
      case kObject:
      case kGenerated:
        return TakeEmbedded();
      case kLineBreak:
      case kEndMark:
        endedBy_ = walk_.Character();
        extent_.Take(walk_.Look());
        if (endedBy_ == kLineBreak) walk_.Next();
        return false;
      default:
        return TakeWord();
    }
  }

  void EndBody(uint32_t offset) {
    line_.bodyEnd = offset;
    bodyRight_ = x_;
    bodyBlanks_ = blanks_;
  }

  bool TakeBlank() {
    x_ += walk_.Kerning() + walk_.Width();
    ++blanks_;
    extent_.Take(walk_.Look());
    walk_.Next();
    return true;
  }

  bool TakeWord() {
    const CharacterIterator start = walk_;
    Extent extent = extent_;
    std::optional<double> decimal;
    const bool seeksDecimal = pending_ && pending_->kind == kDecimalTab;
    double x = x_;
    uint32_t end = start.Offset();
    for (; IsInWord(walk_.Character()); walk_.Next()) {
      const double left = x + walk_.Kerning();
      const double right = left + walk_.Width();
      if (!Fits(right) && !isEmpty_) return walk_ = start, false;
      if (!Fits(right) && end != start.Offset()) break;
      if (seeksDecimal && !decimal && walk_.Character() == typesetter_.GetSettings().decimal) decimal = left;
      extent.Take(walk_.Look());
      x = right;
      end = walk_.Offset() + 1;
    }
    x_ = x;
    extent_ = extent;
    EndBody(end);
    if (decimal) SettleTab(*decimal);
    return !IsInWord(walk_.Character());
  }

  bool TakeEmbedded() {
    const double width = walk_.EmbeddedWidth();
    if (!isEmpty_ && !Fits(x_ + width)) return false;
    if (const auto& object = walk_.GetRun().object)
      tallest_ = std::max<int64_t>(tallest_,
                                   typesetter_.GetObjectBox(object, passage_.MaxPictureWidth()).frame.height);
    x_ += width;
    extent_.Take(walk_.Look());
    EndBody(walk_.Offset() + 1);
    walk_.Next();
    return true;
  }

  bool TakeTab() {
    SettleTab(x_);
    if (passage_.tabs.size() - line_.firstTab == kMostTabsInLine) return false;
    if (!isEmpty_ && x_ >= passage_.right - kTolerance) return false;
    const Stop stop = NextStop();
    const double width = stop.kind == kLeftTab ? std::max(stop.position - x_, 0.0) : 0;
    passage_.tabs.push_back({width, stop.leader});
    x_ += width;
    tabX_ = x_;
    if (stop.kind != kLeftTab) pending_ = stop;
    mayStretch_ = stop.kind == kLeftTab;
    blanks_ = 0;
    line_.stretchFrom = walk_.Offset();
    extent_.Take(walk_.Look());
    EndBody(walk_.Offset() + 1);
    walk_.Next();
    return true;
  }

  Stop NextStop() const {
    if (format_.alignment == kCentered || format_.alignment == kRight) return {x_ + kUnalignedTab};
    for (const tagTAVTAB& tab : std::span(format_.tabs, format_.tabCount)) {
      double position = tab.position == kStopAtRight ? passage_.right : tab.position;
      if (tab.position == kStopAtMiddle) position = (left_ + passage_.right) / 2;
      if (position <= x_ + kTolerance) continue;
      const uint8_t kind = tab.kind & 0xF, leader = tab.kind >> 4;
      return {std::min(position, passage_.right), kind <= kDecimalTab ? kind : uint8_t{kLeftTab},
              Leader{leader} <= Leader::kLine ? Leader{leader} : Leader::kNone};
    }
    return {std::min((std::floor((x_ + kTolerance) / kDefaultStops) + 1) * kDefaultStops, passage_.right)};
  }

  // Sets the width of a centered, right-aligned or decimal tab, which depends on the text after the tab. `x`
  // is the end of this text, or its decimal point. It is moved to the tab stop. For a centered tab, the
  // middle of the text is moved there instead.
  void SettleTab(double x) {
    if (!pending_) return;
    const double aligned = pending_->kind == kCenterTab ? (tabX_ + x) / 2 : x;
    const double shift = std::max(std::min(pending_->position - aligned, passage_.right - bodyRight_), 0.0);
    passage_.tabs.back().width = shift;
    x_ += shift;
    bodyRight_ += shift;
    pending_.reset();
  }

  void Align() {
    const double spare = std::max(passage_.right - bodyRight_, 0.0);
    line_.x = left_ + (format_.alignment == kCentered ? spare / 2 : format_.alignment == kRight ? spare : 0);
    line_.right = bodyRight_ + line_.x - left_;
    if (format_.alignment == kJustified && !endedBy_ && mayStretch_ && bodyBlanks_ > 0)
      line_.stretch = spare / bodyBlanks_;
  }

  void MeasureHeight(bool isLast) {
    const auto beside = [this](int32_t space, const tagTAVBORDER& border) {
      return typesetter_.ToNonNegativeUnits(space) + typesetter_.ToNonNegativeUnits(border.space) +
             typesetter_.ToNonNegativeUnits(border.width);
    };
    if (passage_.lines.empty()) line_.above = beside(format_.spaceBefore, format_.topBorder);
    if (isLast) line_.below = beside(format_.spaceAfter, format_.bottomBorder);
    line_.descent = extent_.descent;
    line_.ascent = std::max(extent_.ascent, tallest_ - extent_.descent);
    const int64_t single =
        std::max(line_.ascent + line_.descent, typesetter_.ToNonNegativeUnits(format_.lineHeight));
    const int64_t spacing = std::max(format_.lineSpacing, 0);
    line_.height = line_.above + spacing / 256 * single / 256 + std::max<int64_t>(spacing % 256, 1) * single +
                   line_.below;
  }

  Typesetter& typesetter_;
  const tagTAVPARA& format_;
  Passage& passage_;
  CharacterIterator& walk_;

  Line line_;
  const double left_;
  double x_;
  double bodyRight_;
  bool isEmpty_ = true;
  char endedBy_ = 0;
  Extent extent_;
  int64_t tallest_ = 0;

  std::optional<Stop> pending_;
  double tabX_ = 0;
  bool mayStretch_ = true;
  uint32_t blanks_ = 0;  // number of blanks since the last tab
  uint32_t bodyBlanks_ = 0;
};

bool LookAlike(const Run& a, const Run& b) {
  return a.attributes == b.attributes && a.object == b.object && a.generated == b.generated &&
         a.isHit == b.isHit;
}

// Returns how many characters at the start of two paragraphs have the same text and attributes.
uint32_t CommonStart(const Paragraph& a, const Paragraph& b) {
  uint32_t alike = 0;
  for (size_t index = 0;
       index < std::min(a.runs.size(), b.runs.size()) && LookAlike(a.runs[index], b.runs[index]); ++index) {
    alike = std::min(a.runs[index].end, b.runs[index].end);
    if (a.runs[index].end != b.runs[index].end) break;
  }
  return static_cast<uint32_t>(std::mismatch(a.text.begin(), a.text.begin() + alike, b.text.begin()).first -
                               a.text.begin());
}

// Returns how many characters at the end of two paragraphs have the same text and attributes.
uint32_t CommonEnd(const Paragraph& a, const Paragraph& b) {
  uint32_t alike = 0;
  for (size_t i = a.runs.size(), k = b.runs.size(); i-- > 0 && k-- > 0 && LookAlike(a.runs[i], b.runs[k]);) {
    const uint32_t inA = a.Length() - a.RunStart(i), inB = b.Length() - b.RunStart(k);
    alike = std::min(inA, inB);
    if (inA != inB) break;
  }
  return static_cast<uint32_t>(
      std::mismatch(a.text.rbegin(), a.text.rbegin() + alike, b.text.rbegin()).first - a.text.rbegin());
}

// Copies the lines of the previous layout that a change at the offset `changed` can't affect. The change can
// also affect the two lines before it, because the end of a line depends on the next word, which may fill the
// whole next line.
void TakeLinesBefore(Passage& passage, const Passage& former, uint32_t changed) {
  const auto count = std::max<ptrdiff_t>(&former.FindLine(changed) - former.lines.data() - 2, 0);
  passage.lines.reserve(former.lines.size() + 1);
  passage.lines.assign(former.lines.begin(), former.lines.begin() + count);
  passage.tabs.assign(former.tabs.begin(), former.tabs.begin() + former.lines[passage.lines.size()].firstTab);
}

// If the rest of the text started a new line in the previous layout, too, copies all of its lines.
void TakeLinesBehind(Passage& passage, const Passage& former) {
  const uint32_t growth = passage.paragraphs.Length() - former.paragraphs.Length();
  const uint32_t start = passage.lines.back().end - growth;
  const Line& first = former.FindLine(start);
  if (first.start != start || start == 0) return;
  const int64_t lowered = passage.Height() - first.top;
  const uint32_t moreTabs = static_cast<uint32_t>(passage.tabs.size()) - first.firstTab;
  passage.tabs.insert(passage.tabs.end(), former.tabs.begin() + first.firstTab, former.tabs.end());
  for (Line line : std::span(&first, former.lines.data() + former.lines.size())) {
    for (uint32_t* const offset : {&line.start, &line.end, &line.bodyEnd}) *offset += growth;
    if (line.stretchFrom != 0) line.stretchFrom += growth;
    line.firstTab += moreTabs;
    line.top += lowered;
    passage.lines.push_back(line);
  }
}

struct TextWidth {
  double width;        // twips
  double indents = 1;  // the part of the indents that is used, from 0 to 1
};

// Returns the width for a paragraph. In a window, users can scroll to text that is too wide. On paper, a
// paragraph is therefore never wider than its column, and large indents are reduced in narrow columns. The
// text between them keeps the width that it would have on the full page, or in a paragraph with a width of
// its own, but needs no more than half of the column.
TextWidth WidthFor(const Typesetter& typesetter, const tagTAVPARA& format, const AvailableSpace& room) {
  constexpr double kLeastText = 720;
  const double column = typesetter.ToTwips(std::max<int64_t>(room.width, 0));
  if (room.isCell) return {column};
  const int32_t paper = typesetter.GetSettings().paperWidth;
  if (paper == 0) return {format.width > 0 ? format.width : column};
  const double natural = format.width > 0 ? format.width : paper, width = std::min(natural, column),
               indents = static_cast<double>(format.leftIndent) + format.rightIndent,
               text = std::min(std::max(natural - indents, kLeastText), width / 2);
  return {width, indents > width - text ? (width - text) / indents : 1};
}

}  // namespace

Passage BreakLines(Typesetter& typesetter, const tagTAVID& level, Sequence<ParagraphPtr> paragraphs,
                   AvailableSpace space, const Passage* previousLayout) {
  Passage passage{std::move(paragraphs), level};
  CharacterIterator walk(typesetter, passage, 0);
  passage.formatParagraph = passage.paragraphs.IndexAt(walk.Offset());
  const tagTAVPARA& format = typesetter.GetLook(level, *passage.paragraphs[passage.formatParagraph]).format;
  const auto [width, indents] = WidthFor(typesetter, format, space);
  const double left = format.leftIndent * indents;
  passage.left = std::clamp(left, 0.0, width);
  passage.firstLeft = std::clamp(left + format.firstIndent, 0.0, width);
  passage.right = std::max(passage.left, width - format.rightIndent * indents);

  const uint32_t length = passage.paragraphs.Length();
  uint32_t sameFrom = length;
  if (previousLayout && previousLayout->paragraphs.size() == 1 && passage.paragraphs.size() == 1 &&
      previousLayout->paragraphs[0]->attributes == passage.paragraphs[0]->attributes) {
    TakeLinesBefore(passage, *previousLayout,
                    CommonStart(*previousLayout->paragraphs[0], *passage.paragraphs[0]));
    if (!passage.lines.empty()) walk = CharacterIterator(typesetter, passage, passage.lines.back().end);
    sameFrom -= CommonEnd(*previousLayout->paragraphs[0], *passage.paragraphs[0]);
  }
  do {
    passage.lines.push_back(LineBreaker(typesetter, format, passage, walk).Break());
    if (const uint32_t end = passage.lines.back().end; end >= sameFrom && end < length)
      TakeLinesBehind(passage, *previousLayout);
  } while (passage.lines.back().end < length);
  return passage;
}

}  // namespace document
