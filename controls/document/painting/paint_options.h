// How records are to be painted.
#pragma once

#include <functional>
#include <optional>

#include "controls/document/layout/record_layout.h"

namespace document {

// Text is painted on paper in every theme, since it brings colours of its own.
constexpr ZCOLOR kPaperColor = desk::kWhite;
constexpr ZCOLOR kTextColor = desk::kBlack;

struct PaintOptions {
  ZDC surface = nullptr;
  ZRECT area;              // of the surface that needs paint; the ground is there already
  bool isOnScreen = true;  // with the marks of the margin, and hits in the palette's colours
  bool showsCodes = false;
  int32_t margin = 0;  // left of the text area
  // Puts the picture of an object into a rectangle of the surface; its frame is painted here.
  std::function<void(const ObjectPtr& object, ZSIZE twips, const ZRECT& picture)> paintObject;
  // When it is set, only those lines are painted that it agrees to. Their places are the surface's.
  std::function<bool(const LineBox& line)> shouldPaintLine;
};

// What is selected of a record: characters, or cells of the table that holds `from`.
struct SelectedPart {
  uint32_t from = 0;
  uint32_t to = 0;
  std::optional<CellRange> cells;
  CharacterRange hit;  // the one that the caret is at, which stands out among the others
};

// Where a record stands on the surface.
struct RecordPlacement {
  int64_t left = 0;  // of the text area
  int64_t top = 0;
  Box view;  // in the record's own coordinates, for frozen headers; empty where nothing freezes
};

}  // namespace document
