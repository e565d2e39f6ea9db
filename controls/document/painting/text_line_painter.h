// Paints a line of text. The caller must paint the backgrounds of all lines first, and then their text,
// because letters can extend into the neighboring lines.
#pragma once

#include <span>

#include "controls/document/painting/paint_options.h"

namespace document {

inline ZCOLOR GetTextColor(uint32_t color) {
  return IsAutomatic(color) ? kTextColor : color & 0xFFFFFF;
}

inline ZCOLOR GetBackgroundColor(const tagTAVSHADE& shade) {
  return shade.pattern == 0 || IsAutomatic(shade.color) ? desk::kNoColor : shade.color & 0xFFFFFF;
}

// Fills the box, or the part of it that is in the area to be painted.
void FillBox(const PaintOptions& options, const Box& box, ZCOLOR color);
// Returns the translucent color that is painted over selected text.
ZCOLOR GetSelectionColor();

// Returns the rectangle of an object in a line, including its borders.
Box GetObjectFrame(Typesetter& typesetter, const LineBox& box, const PlacedCharacter& object);

class TextLinePainter {
 public:
  // `box` must be in surface coordinates.
  TextLinePainter(const PaintOptions& options, const RecordLayout& record, const LineBox& box,
                  const CharacterRange& currentHit);

  void PaintBackground() const;
  void PaintText() const;
  void PaintSelection(uint32_t from, uint32_t to) const;

 private:
  using Piece = std::span<const PlacedCharacter>;
  struct Borders {
    tagTAVBORDER left, top, right, bottom;
  };

  // Calls `visit` for each group of characters that can be painted together because they belong to the same
  // run. A tab, an object or a code such as a paragraph end is always a separate group.
  template <class Visit>
  void ForEachPiece(Visit visit) const;
  bool IsInBody(const PlacedCharacter& placed) const {
    return placed.offset < box_.passageStart + box_.line->bodyEnd;
  }
  // Blanks at the end of a line aren't painted. However, if they are underlined, and there are more of them
  // than between two words, they probably form a line to write on. In this case, their underline is painted.
  bool IsVisible(const PlacedCharacter& placed) const {
    constexpr uint32_t kMaxBlanksBetweenWords = 2;
    return IsInBody(placed) || (placed.look->format.underline &&
                                box_.line->end - box_.line->bodyEnd > kMaxBlanksBetweenWords + 1);
  }
  bool IsCurrentHit(const PlacedCharacter& placed) const {
    return currentHit_.from <= placed.offset && placed.offset < currentHit_.to;
  }
  bool IsShownAsHit(const PlacedCharacter& placed) const {
    return options_.isOnScreen && (placed.run->isHit || IsCurrentHit(placed));
  }
  // Reports whether the character has a dark background, regardless of search hits.
  bool IsOnDark(const PlacedCharacter& placed) const;
  void FillRect(double left, double right, int64_t top, int64_t bottom, ZCOLOR color) const;

  void PaintParagraphFrame() const;
  void PaintFramedBox(const Box& box, const Borders& borders, const tagTAVSHADE& shade) const;
  void DrawText(const PlacedCharacter& prototype, double x, std::string_view text,
                std::span<const double> widths) const;
  void PaintCharacters(Piece piece) const;
  void PaintTab(const PlacedCharacter& tab) const;
  void PaintObject(const PlacedCharacter& object) const;
  void PaintCode(const PlacedCharacter& code) const;

  const PaintOptions& options_;
  const Record& record_;
  Typesetter& typesetter_;
  LineBox box_;
  CharacterRange currentHit_;
  std::vector<PlacedCharacter> characters_;
  ZCOLOR background_;  // of the paragraph or table cell
  int64_t textTop_;
  int64_t baseline_;
  int64_t textBottom_;
};

}  // namespace document
