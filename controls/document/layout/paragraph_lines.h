// A passage (`ParagraphLines`) is a paragraph that has been broken into lines. If the end mark of a paragraph
// is hidden, the next paragraph continues on the same line, and belongs to the same passage.
#pragma once

#include <algorithm>
#include <optional>
#include <vector>

#include "controls/document/layout/typesetter.h"
#include "controls/document/text/text_piece_list.h"

namespace document {

enum class Leader : uint8_t { kNone, kDots, kDenseDots, kDashes, kLine };

struct TabGap {
  double width;  // twips
  Leader leader;
};

// A line of a passage. Offsets are relative to the start of the passage. Horizontal positions are in twips,
// vertical ones in device units.
struct Line {
  uint32_t start = 0;
  uint32_t end = 0;
  uint32_t bodyEnd = 0;      // end of the text, without trailing blanks and the line break or end mark
  uint32_t stretchFrom = 0;  // justified text: from here on, blanks in the text are widened by `stretch`
  uint32_t firstTab = 0;     // index in ParagraphLines::tabs
  double x = 0;
  double right = 0;  // right edge of the text up to `bodyEnd`
  double stretch = 0;
  int64_t top = 0;     // distance from the top of the passage
  int64_t height = 0;  // including `above` and `below`
  int64_t above = 0;   // in the first line: space before the paragraph, and its top border
  int64_t below = 0;   // in the last line: space after the paragraph, and its bottom border
  int64_t ascent = 0;
  int64_t descent = 0;
};

struct ParagraphLines {
  TextPieceList<ParagraphPtr> paragraphs;
  tagTAVID level{};
  size_t formatParagraph = 0;  // first paragraph with visible text; its format applies to the whole passage
  // Positions in twips, from the left edge of the available space. The first line starts at `firstLeft`, and
  // all others start at `left`.
  double firstLeft = 0;
  double left = 0;
  double right = 0;
  int32_t maxPictureHeight = INT32_MAX;  // twips
  std::vector<Line> lines;
  std::vector<TabGap> tabs;

  int64_t Height() const { return lines.back().top + lines.back().height; }
  // Returns the maximum size of a picture in this passage, in twips. A picture of this size fits into every
  // line.
  ZSIZE MaxPictureSize() const {
    return {static_cast<int32_t>(std::max<double>(right - std::max(firstLeft, left), kPlaceholderSize)),
            maxPictureHeight};
  }
  const Line& FindLine(uint32_t offset) const {
    return *std::ranges::upper_bound(lines.begin(), lines.end() - 1, offset, {}, &Line::end);
  }
  // Returns the line at the vertical position `y`, or the first or last line if `y` is outside the passage.
  const Line& FindLineAt(int64_t y) const {
    return *(std::ranges::upper_bound(lines.begin() + 1, lines.end(), y, {}, &Line::top) - 1);
  }
  // Returns the first note in the passage, or null if there is none. Ignores paragraphs before the first
  // visible text.
  LinkPtr Note() const;
};

// Reports whether the end mark of the paragraph is hidden, so that the next paragraph continues on the same
// line.
bool HasHiddenEnd(Typesetter& typesetter, const tagTAVID& level, const Paragraph& paragraph);

// The space for a passage. A paragraph can specify its own width, but this width is ignored in table cells.
struct AvailableSpace {
  int64_t width = 0;  // device units
  bool isCell = false;
  // The height of other content above and below the passage on the same printed page, such as table headers,
  // in device units. Pictures are limited to the remaining height.
  int64_t reservedHeight = 0;
};

// Breaks paragraphs into lines. After a change to the text, you can save time by passing the previous version
// of the passage in `previousLayout`. Only the lines near the change are then broken again. The available
// space must be the same as before.
ParagraphLines BreakLines(Typesetter& typesetter, const tagTAVID& level,
                          TextPieceList<ParagraphPtr> paragraphs, AvailableSpace space,
                          const ParagraphLines* previousLayout = nullptr);

// A visible character. Its position is in device units, from the left edge of the space that is available for
// the passage.
struct PlacedCharacter {
  uint32_t offset;
  char character;
  Leader leader;  // for a tab
  double x;
  double width;
  const CharLook* look;
  const Run* run;

  double Right() const { return x + width; }
};

// Returns the visible characters of a line, at least one. If many blanks are beyond the right edge, some of
// them are left out. Painting, the caret and the mouse all use the positions that this function calculates,
// so that they always agree.
std::vector<PlacedCharacter> PlaceCharacters(Typesetter& typesetter, const ParagraphLines& passage,
                                             const Line& line);

// Returns the position of the caret before the character at `offset`. If this character is hidden, returns
// the position before the next visible one.
double GetCaretX(const std::vector<PlacedCharacter>& line, uint32_t offset);
// Returns the character before which the caret is placed when the user clicks at `x`. This is the first
// character whose middle is to the right of `x`, or the last character if there is none. For objects, the
// right edge is used instead of the middle.
const PlacedCharacter& FindNearestCharacter(const std::vector<PlacedCharacter>& line, double x);

}  // namespace document
