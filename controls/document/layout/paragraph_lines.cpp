/*
 * Turns a line of a passage into characters with positions, and uses these positions to place the
 * caret and to find the character at a click. `PlaceCharacters` adds up widths in twips while it
 * walks along the line, and converts each left edge to device units. `GetCaretX` and
 * `FindNearestCharacter` only search its result, which must not be empty.
 */
#include "controls/document/layout/paragraph_lines.h"

#include <cmath>

#include "controls/document/layout/character_iterator.h"

namespace document {

LinkPtr ParagraphLines::Note() const {
  for (size_t index = formatParagraph; index < paragraphs.size(); ++index)
    if (paragraphs[index]->note) return paragraphs[index]->note;
  return nullptr;
}

bool HasHiddenEnd(Typesetter& typesetter, const tagTAVID& level, const Paragraph& paragraph) {
  // The look of the last run decides, because the end mark belongs to it. `runs` must not be
  // empty.
  return typesetter.GetCharLook(typesetter.GetParaLook(level, paragraph), paragraph.runs.back()).isHidden;
}

std::vector<PlacedCharacter> PlaceCharacters(Typesetter& typesetter, const ParagraphLines& passage,
                                             const Line& line) {
  std::vector<PlacedCharacter> placed;
  placed.reserve(std::min<size_t>(line.end - line.start, 1024));
  const TabGap* tab = passage.tabs.data() + line.firstTab;
  double x = line.x;
  for (CharacterIterator iterator(typesetter, passage, line.start); iterator.Offset() < line.end;
       iterator.Next()) {
    const char c = iterator.Character();
    Leader leader = Leader::kNone;
    double width = 0;
    if (c == kTab) {
      leader = tab->leader;
      width = tab++->width;
    } else if (c == kObject || c == kGenerated) {
      width = iterator.EmbeddedWidth();
    } else if (c == kEndMark || c == kLineBreak) {
      width = typesetter.ToTwips(kMarkerSize);
    } else if (iterator.Offset() >= line.bodyEnd) {
      // If blanks at the end of a line extend beyond the right edge, the caret stays at the edge.
      width = std::min(iterator.Width(), std::max(passage.right - x, 0.0));
    } else {
      x += iterator.Kerning();
      width = iterator.Width() + (c == ' ' && iterator.Offset() >= line.stretchFrom ? line.stretch : 0);
    }
    const double left = typesetter.ToExactDeviceUnits(x);
    // The width becomes the distance to the next character, so neighbors touch even if kerning has
    // shifted the second one. Only the last character keeps the width calculated for it.
    if (!placed.empty()) placed.back().width = left - placed.back().x;
    placed.push_back({iterator.Offset(), c, leader, left, typesetter.ToExactDeviceUnits(width),
                      &iterator.Look(), &iterator.GetRun()});
    if (c == kEndMark) break;
    x += width;
    // If many blanks are beyond the right edge, only the first and the last one of each run are returned.
    if (width == 0 && iterator.Offset() >= line.bodyEnd) iterator.SkipWithinRun(line.end);
  }
  return placed;
}

double GetCaretX(const std::vector<PlacedCharacter>& line, uint32_t offset) {
  const auto found = std::ranges::lower_bound(line, offset, {}, &PlacedCharacter::offset);
  // An offset behind the last character gives the right edge of the line.
  return found == line.end() ? line.back().Right() : found->x;
}

const PlacedCharacter& FindNearestCharacter(const std::vector<PlacedCharacter>& line, double x) {
  // The search stops before the last character, so that this one is returned if nothing matches. A
  // letter at 10 with a width of 8 is found for x = 13, but not for x = 14.
  return *std::find_if(line.begin(), line.end() - 1, [x](const PlacedCharacter& placed) {
    return (placed.character == kObject ? std::round(placed.Right()) : placed.x + placed.width / 2) > x;
  });
}

}  // namespace document
