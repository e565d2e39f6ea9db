// A paragraph broken into lines. Paragraphs whose end marks are hidden run on into the next, and all of them
// together are one passage.
#pragma once

#include <algorithm>
#include <optional>
#include <vector>

#include "controls/document/layout/typesetter.h"
#include "controls/document/text/sequence.h"

namespace document {

enum class Leader : uint8_t { kNone, kDots, kDenseDots, kDashes, kLine };

struct TabGap {
  double width;  // twips
  Leader leader;
};

// Offsets count from the start of the passage, heights are units, places along the line twips.
struct Line {
  uint32_t start = 0;
  uint32_t end = 0;
  uint32_t bodyEnd = 0;      // behind the last character that is no blank and no end mark
  uint32_t stretchFrom = 0;  // blanks of the body from here on are wider by `stretch`
  uint32_t firstTab = 0;     // in the passage's list
  double x = 0;
  double right = 0;  // of the body
  double stretch = 0;
  int64_t top = 0;     // from the passage's
  int64_t height = 0;  // with what is above and below
  int64_t above = 0;   // the first line's space before and top border
  int64_t below = 0;   // the same for the last line
  int64_t ascent = 0;
  int64_t descent = 0;
};

struct Passage {
  Sequence<ParagraphPtr> paragraphs;
  tagTAVID level{};
  size_t formatParagraph = 0;  // the first paragraph that shows anything; its format holds for all
  // Twips from the left of the room that it was given.
  double firstLeft = 0;
  double left = 0;
  double right = 0;
  std::vector<Line> lines;
  std::vector<TabGap> tabs;

  int64_t Height() const { return lines.back().top + lines.back().height; }
  // For a picture in any of its lines.
  int32_t MaxPictureWidth() const {
    return static_cast<int32_t>(std::max<double>(right - std::max(firstLeft, left), kPlaceholderSize));
  }
  const Line& FindLine(uint32_t offset) const {
    return *std::ranges::upper_bound(lines.begin(), lines.end() - 1, offset, {}, &Line::end);
  }
  // The first or the last one for a height outside.
  const Line& FindLineAt(int64_t y) const {
    return *(std::ranges::upper_bound(lines.begin() + 1, lines.end(), y, {}, &Line::top) - 1);
  }
  // The first that one of the paragraphs has.
  LinkPtr Note() const;
};

// Whether the paragraph runs on into a next one.
bool HasHiddenEnd(Typesetter& typesetter, const tagTAVID& level, const Paragraph& paragraph);

// In a cell the room is all there is; elsewhere a paragraph may ask for a width of its own.
struct AvailableSpace {
  int64_t width = 0;  // units
  bool isCell = false;
};

// `former` stood in the same room before a change of the text: lines are broken only from the change on,
// until they meet its breaks.
Passage BreakLines(Typesetter& typesetter, const tagTAVID& level, Sequence<ParagraphPtr> paragraphs,
                   AvailableSpace space, const Passage* previousLayout = nullptr);

// A character that shows, in units from the left of the passage's room.
struct PlacedCharacter {
  uint32_t offset;
  char character;
  Leader leader;  // of a tab
  double x;
  double width;
  const CharLook* look;
  const Run* run;

  double Right() const { return x + width; }
};

// The one walk along a line: painting, the caret and the mouse all go by it. Never empty.
std::vector<PlacedCharacter> PlaceCharacters(Typesetter& typesetter, const Passage& passage,
                                             const Line& line);

// Where the caret stands before the character, or before the next one that shows.
double GetCaretX(const std::vector<PlacedCharacter>& line, uint32_t offset);
// The first character whose middle, or an object's right edge, lies right of `x`; else the last.
const PlacedCharacter& FindNearestCharacter(const std::vector<PlacedCharacter>& line, double x);

}  // namespace document
