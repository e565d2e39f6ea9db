/*
 * Paints a single line of text with its paragraph borders, highlighting, tabs, objects and codes.
 * The constructor determines the positions of the characters and the vertical edges of the line,
 * which the painting methods then share. Background and text both go through the same pieces of
 * the line, and choose their colors by the same tests, so that they match. The background must be
 * painted before the text, and the selection last, because it lies on top of both.
 */
#include "controls/document/painting/text_line_painter.h"

#include <cmath>
#include <numeric>

#include "controls/document/painting/formatting_marks.h"
#include "platform/desk/drawing.h"
#include "platform/desk/style.h"

namespace document {
namespace {

constexpr uint8_t kDoubleUnderline = 2;
// The minimum distance between the characters of a leader, such as the dots that fill the space of a tab, in
// device units. Finer leaders aren't painted, because this would take a long time, and they would be
// invisible.
constexpr double kMinLeaderStep = 0.25;
// The background of the current hit in text that has a dark background itself. Elsewhere, it is black.
constexpr ZCOLOR kCurrentHitOnDarkColor = desk::Rgb(255, 255, 0);

// Hard spaces are painted as blanks together with the text around them. Other control characters,
// such as tabs and objects, each need their own treatment.
bool IsText(const PlacedCharacter& placed) {
  return !IsControl(placed.character) || placed.character == kHardSpace;
}

// Reports whether text in the automatic color must be white on this background. Word and LibreOffice use
// nearly the same limit.
bool IsDark(ZCOLOR background) {
  // The weights add up to 256, so the brightness ranges from 0 to 255. Pure blue has 28 and counts
  // as dark, whereas pure red has 75 and doesn't.
  constexpr int kMaxDarkBrightness = 62;
  return (76 * desk::GetRed(background) + 151 * desk::GetGreen(background) + 29 * desk::GetBlue(background)) /
             256 <=
         kMaxDarkBrightness;
}

// Returns the color of the paragraph or table cell that contains the line.
ZCOLOR GetLineBackground(Typesetter& typesetter, const LineBox& box) {
  const ParagraphLines& passage = *box.passage;
  ZCOLOR color = GetBackgroundColor(
      typesetter.GetParaLook(passage.level, *passage.paragraphs[passage.formatParagraph]).format.shade);
  // The shading of a paragraph is painted over that of its cell, so the cell only matters if the
  // paragraph has none.
  if (color == desk::kNoColor && box.table)
    color = GetBackgroundColor(box.table->table->GetEffectiveFormat(*box.cell).shade);
  return color == desk::kNoColor ? kPaperColor : color;
}

// The value of `leader` is the index, so the patterns must stay in the order of the enumeration.
// `PaintTab` relies on patterns having at most two characters.
std::string_view GetLeaderPattern(Leader leader) {
  constexpr std::string_view kPatterns[] = {"", ". ", ".", "- ", "_"};
  return kPatterns[static_cast<size_t>(leader)];
}

}  // namespace

// Paints nothing for `kNoColor` or an empty box, so callers can pass missing shades and borders of
// width 0 without checking them.
void FillBox(const PaintOptions& options, const Box& box, ZCOLOR color) {
  // Clip one unit outside the area, and not exactly at its edge. If the scale factor of the screen isn't an
  // integer, this edge can be between two pixels. It would then look different than when the whole window is
  // painted.
  const ZRECT rect = box.ToRect().Intersected(options.area.Inflated(1, 1));
  if (color != desk::kNoColor && !rect.IsEmpty()) desk::Draw_Fill(options.surface, rect, color);
}

// This color is lighter than the background of search hits, so that the selection is also visible on top of a
// hit.
ZCOLOR GetSelectionColor() {
  constexpr uint8_t kOpacity = 104;
  const ZCOLOR highlight = desk::Style_Color(desk::SystemColor::kHighlight);
  // Moves each color component two fifths of the way to white: 0 becomes 102, 100 becomes 162, and
  // 255 remains.
  const auto lighten = [](uint8_t part) { return static_cast<uint8_t>(part + (255 - part) * 2 / 5); };
  return desk::WithOpacity(desk::Rgb(lighten(desk::GetRed(highlight)), lighten(desk::GetGreen(highlight)),
                                     lighten(desk::GetBlue(highlight))),
                           kOpacity);
}

// Objects stand on the bottom of the line's descent, not on the baseline. In a line at 100 with 5
// units above, an ascent of 40 and a descent of 10, the bottom is at 155, and a frame of 50 units
// starts at 105.
Box GetObjectFrame(Typesetter& typesetter, const LineBox& box, const PlacedCharacter& object) {
  const ZSIZE size = typesetter.GetObjectBox(object.run->object, box.passage->MaxPictureSize()).frame;
  const int64_t left = std::llround(object.x);
  const int64_t bottom = box.top + box.line->above + box.line->ascent + box.line->descent;
  return {left, bottom - size.height, left + size.width, bottom};
}

// Members are initialized in the order of their declaration in the class. There, `typesetter_`
// must come before `characters_` and `background_`, and `textTop_`, `baseline_` and `textBottom_`
// must follow each other in this order, because each uses the one before.
TextLinePainter::TextLinePainter(const PaintOptions& options, const RecordLayout& record, const LineBox& box,
                                 const CharacterRange& currentHit)
    : options_(options),
      record_(record.Text()),
      typesetter_(record.GetTypesetter()),
      box_(box),
      currentHit_(currentHit),
      characters_(box.GetPlacedCharacters(typesetter_)),
      background_(GetLineBackground(typesetter_, box)),
      textTop_(box.top + box.line->above),
      baseline_(textTop_ + box.line->ascent),
      textBottom_(baseline_ + box.line->descent) {}

// The color behind a character is its own background color only if `PaintBackground` would paint
// that color. Otherwise, it is the color of the paragraph, cell or paper.
bool TextLinePainter::IsOnDark(const PlacedCharacter& placed) const {
  const uint32_t color = placed.look->format.backColor;
  return IsDark(IsInBody(placed) && !IsAutomatic(color) ? GetTextColor(color) : background_);
}

// Calls `visit` for each piece of the line that is near the area. A piece is either one control
// character or the longest sequence of visible text in the same run, so its first character can
// represent the format of all. Control characters are passed on without testing their visibility,
// and `visit` decides what to show.
template <class Visit>
void TextLinePainter::ForEachPiece(Visit visit) const {
  for (auto first = characters_.begin(), end = first; first != characters_.end(); first = end) {
    end = first + 1;
    if (IsText(*first) && !IsVisible(*first)) continue;
    while (IsText(*first) && end != characters_.end() && IsText(*end) && end->run == first->run &&
           IsVisible(*end) && IsInBody(*end) == IsInBody(*first))
      ++end;
    // Slanted characters can extend beyond their width, so also include pieces that are just outside the
    // area.
    const double overhang = first->look->font.Size();
    if (first->x - overhang < options_.area.right && (end - 1)->Right() + overhang > options_.area.left)
      visit(Piece(first, end));
  }
}

// Unlike `FillBox`, keeps the horizontal fractions, so that backgrounds, underlines and the
// selection begin and end exactly at the characters.
void TextLinePainter::FillRect(double left, double right, int64_t top, int64_t bottom, ZCOLOR color) const {
  const ZRECT area = options_.area.Inflated(1, 1);
  const desk::RectF rect{
      std::max<double>(left, area.left), static_cast<double>(std::max<int64_t>(top, area.top)),
      std::min<double>(right, area.right), static_cast<double>(std::min<int64_t>(bottom, area.bottom))};
  if (rect.Width() > 0 && rect.Height() > 0) desk::Draw_Fill(options_.surface, rect, color);
}

void TextLinePainter::PaintBackground() const {
  // Covers the width of the whole paragraph, so it has to come before the backgrounds of the
  // individual pieces.
  PaintParagraphFrame();
  ForEachPiece([this](Piece piece) {
    const PlacedCharacter& first = piece.front();
    const uint32_t color = first.look->format.backColor;
    if (!IsInBody(first) || (!IsShownAsHit(first) && IsAutomatic(color))) return;
    // The current hit has priority over other hits, and these over the text's own background
    // color. `DrawText` chooses the matching text colors in the same order.
    FillRect(first.x, piece.back().Right(), textTop_, textBottom_,
             IsCurrentHit(first)   ? (IsOnDark(first) ? kCurrentHitOnDarkColor : kTextColor)
             : IsShownAsHit(first) ? desk::Style_Color(desk::SystemColor::kHighlight)
                                   : GetTextColor(color));
  });
}

// Paints the borders and the shading of the paragraph. The left and right borders are outside the indents.
// The space before and after the paragraph isn't shaded.
void TextLinePainter::PaintParagraphFrame() const {
  const ParagraphLines& passage = *box_.passage;
  const tagTAVPARA& format =
      typesetter_.GetParaLook(passage.level, *passage.paragraphs[passage.formatParagraph]).format;
  const auto getThickness = [this](const tagTAVBORDER& border) {
    return typesetter_.ToNonNegativeDeviceUnits(border.width) +
           typesetter_.ToNonNegativeDeviceUnits(border.space);
  };
  const auto edge = [this](double twips) {
    return box_.left + std::llround(typesetter_.ToExactDeviceUnits(twips));
  };
  // Each line paints its own part of the frame. Only the first line adds the top border and only
  // the last one the bottom border, so the parts join to form one frame around the paragraph.
  const bool isFirst = box_.line == &passage.lines.front(), isLast = box_.line == &passage.lines.back();
  // Uses the smaller of the two indents for every line, so that the left border is straight. With
  // indents of 720 and 360 twips at 96 units per inch, it is placed to the left of 24 units.
  const Box box{edge(std::min(passage.left, passage.firstLeft)) - getThickness(format.leftBorder),
                textTop_ - (isFirst ? getThickness(format.topBorder) : 0),
                edge(passage.right) + getThickness(format.rightBorder),
                box_.Bottom() - box_.line->below + (isLast ? getThickness(format.bottomBorder) : 0)};
  PaintFramedBox(box,
                 {format.leftBorder, isFirst ? format.topBorder : tagTAVBORDER{}, format.rightBorder,
                  isLast ? format.bottomBorder : tagTAVBORDER{}},
                 format.shade);
}

// The borders lie inside the box. They are painted after the shading, which fills the whole box,
// and the top and bottom borders cover the corners.
void TextLinePainter::PaintFramedBox(const Box& box, const Borders& borders, const tagTAVSHADE& shade) const {
  const auto width = [this](const tagTAVBORDER& border) {
    return typesetter_.ToNonNegativeDeviceUnits(border.width);
  };
  const auto& [left, top, right, bottom] = borders;
  FillBox(options_, box, GetBackgroundColor(shade));
  FillBox(options_, {box.left, box.top, box.left + width(left), box.bottom}, GetTextColor(left.color));
  FillBox(options_, {box.right - width(right), box.top, box.right, box.bottom}, GetTextColor(right.color));
  FillBox(options_, {box.left, box.top, box.right, box.top + width(top)}, GetTextColor(top.color));
  FillBox(options_, {box.left, box.bottom - width(bottom), box.right, box.bottom},
          GetTextColor(bottom.color));
}

// Objects and generated text return early and never get a marker. A tab can have both a leader and
// a marker on top of it. Other codes, such as paragraph ends, are only visible if codes are shown.
void TextLinePainter::PaintText() const {
  ForEachPiece([this](Piece piece) {
    const PlacedCharacter& first = piece.front();
    if (IsText(first)) return PaintCharacters(piece);
    if (first.character == kObject) return PaintObject(first);
    if (first.character == kGenerated)
      return DrawText(first, first.x, typesetter_.GetGeneratedText(first.run->generated), {});
    if (first.character == kTab) PaintTab(first);
    if (options_.showsCodes) PaintCode(first);
  });
}

// Draws text at the baseline of the line, in the format of `prototype`. If `widths` is empty, as
// for generated text, the characters have the widths of the font.
void TextLinePainter::DrawText(const PlacedCharacter& prototype, double x, std::string_view text,
                               std::span<const double> widths) const {
  const CharLook& look = *prototype.look;
  // Must correspond to `PaintBackground`: the current hit is black on yellow where the background
  // is dark, and otherwise has the paper color on black.
  const ZCOLOR color = IsCurrentHit(prototype)   ? (IsOnDark(prototype) ? kTextColor : kPaperColor)
                       : IsShownAsHit(prototype) ? desk::Style_Color(desk::SystemColor::kHighlightText)
                       : IsAutomatic(look.format.textColor) && IsOnDark(prototype)
                           ? kPaperColor
                           : GetTextColor(look.format.textColor);
  const int64_t baseline = baseline_ + look.offset;
  const int64_t reach = look.ascent + look.descent;
  // Leaves a generous tolerance for characters that extend beyond their height. If `reach` is 20
  // and the area extends from 100 to 200, baselines from 80 to 240 are painted.
  if (baseline - 2 * reach > options_.area.bottom || baseline + reach < options_.area.top) return;
  desk::Draw_Text(options_.surface, look.font, {x, static_cast<double>(baseline)}, text, color, widths);
  if (look.format.underline != kDoubleUnderline) return;
  const double right =
      x + (widths.empty() ? look.font.Width(text) : std::reduce(widths.begin(), widths.end()));
  // For a descent of 12, the thickness is 2 and the gap is 3, so the two lines cover 3 to 5 and 8
  // to 10 units below the baseline. Both values are at least 1, so that the lines remain visible
  // and separate in tiny fonts.
  const int64_t thickness = std::max<int64_t>(look.descent / 6, 1),
                gap = std::max<int64_t>(look.descent / 4, 1);
  for (const int64_t top : {baseline + gap, baseline + 2 * gap + thickness})
    FillRect(x, right, top, top + thickness, color);
}

void TextLinePainter::PaintCharacters(Piece piece) const {
  std::string text;
  std::vector<double> widths;
  widths.reserve(piece.size());
  for (const PlacedCharacter& placed : piece) {
    text += placed.character == kHardSpace ? ' ' : placed.character;
    // Passing the widths from the layout keeps the painted characters at the positions that the
    // caret and the selection use.
    widths.push_back(placed.width);
  }
  DrawText(piece.front(), piece.front().x, text, widths);
}

// Paints the leader of a tab, such as a row of dots. Its characters are aligned to a grid, so that the dots
// on consecutive lines line up.
void TextLinePainter::PaintTab(const PlacedCharacter& tab) const {
  const tagTAVCHARA& format = tab.look->format;
  const std::string_view pattern = GetLeaderPattern(tab.leader);
  if (pattern.empty()) {
    // A blank that is as wide as the tab carries the underline or strikeout across the space.
    if (format.underline || format.strikeout) DrawText(tab, tab.x, " ", {&tab.width, 1});
    return;
  }
  const auto widthAt = [&](size_t index) {
    return tab.look->font.Width(static_cast<uint8_t>(pattern[index % pattern.size()]));
  };
  const double step = widthAt(0) + (pattern.size() > 1 ? widthAt(1) : 0);
  // This also excludes a step of 0, by which the calculation below would divide.
  if (step < kMinLeaderStep) return;
  const double origin = static_cast<double>(box_.left);
  // Rounds up to the next multiple of `step` from the left edge of the text. With an origin of 10,
  // a step of 4 and a tab at 17, the leader starts at 18. If the tab begins far to the left of the
  // area, the part that can't be seen is skipped without leaving the grid.
  const double start =
      origin + std::ceil((std::max(tab.x, options_.area.left - 2 * step) - origin) / step) * step;
  const double end = std::min(tab.Right(), options_.area.right + 2 * step);
  std::string text;
  std::vector<double> advances;
  // Adds a character only if it fits completely before the end, so the leader never runs into the
  // text after the tab.
  for (double x = start; x + widthAt(text.size()) <= end; x += advances.back()) {
    advances.push_back(widthAt(text.size()));
    text += pattern[text.size() % pattern.size()];
  }
  if (!text.empty()) DrawText(tab, start, text, advances);
}

void TextLinePainter::PaintObject(const PlacedCharacter& placed) const {
  const ObjectPtr& object = placed.run->object;
  const tagTAVXPICTURE& format = object->picture;
  const Box frame = GetObjectFrame(typesetter_, box_, placed);
  if (!frame.ToRect().Intersects(options_.area)) return;
  const desk::SavedState saved(options_.surface);
  if (box_.table) {
    // `box_.left` is where the text of the cell begins, so the gap is subtracted to get the edge
    // of the cell. For text at 105, a gap of 5 and a width of 200, wide pictures are cut off at
    // 300.
    const int64_t right = box_.left - box_.table->gap + box_.CellBox().Width();
    desk::Draw_Clip(options_.surface, Box{frame.left, frame.top, right, frame.bottom}.ToRect());
  }
  // The frame has to be painted before the clipping is set to the picture, which excludes the
  // borders.
  PaintFramedBox(frame, {format.leftBorder, format.topBorder, format.rightBorder, format.bottomBorder},
                 format.shade);
  const ObjectBox box = typesetter_.GetObjectBox(object, box_.passage->MaxPictureSize());
  const ZRECT picture = box.picture.Moved(frame.ToRect().left, frame.ToRect().top);
  desk::Draw_Clip(options_.surface, picture);
  // `paintObject` must be set if an object can be in the area, because calling an empty function
  // throws an exception.
  if (picture.Intersects(options_.area)) options_.paintObject(object, box.twips, picture);
}

void TextLinePainter::PaintCode(const PlacedCharacter& code) const {
  Marker marker = code.character == kTab ? Marker::kTab : Marker::kLineBreak;
  if (code.character == kEndMark) {
    const TextLocation location = record_.Locate(code.offset);
    // Several paragraphs can share a cell. Only the one that ends together with the cell gets the
    // symbol for the cell end.
    marker = location.table && location.ParagraphEnd() == location.CellEnd() ? Marker::kCellEnd
                                                                             : Marker::kParagraphEnd;
    // The last end mark closes the whole record, which takes precedence over the paragraph or cell
    // that ends there.
    if (code.offset + 1 == record_.Length())
      marker = record_.hasPageBreak ? Marker::kPageBreak : Marker::kRecordEnd;
  }
  DrawMarker(options_.surface, marker,
             {code.x + code.width / 2, static_cast<double>(textTop_ + textBottom_) / 2});
}

void TextLinePainter::PaintSelection(uint32_t from, uint32_t to) const {
  // Both ranges exclude their ends: a selection from 5 to 10 doesn't touch a line that starts at
  // 10.
  if (from >= box_.End() || to <= box_.Start()) return;
  // Uses the full height including the space above and below the text, so that there are no gaps
  // between selected lines.
  FillRect(GetCaretX(characters_, from), GetCaretX(characters_, to), box_.top, box_.Bottom(),
           GetSelectionColor());
}

}  // namespace document
