// Lays out and paints the text of a window for a printer, without changing the window.
#pragma once

#include "controls/document/window/document_window.h"

namespace document {

class PrintContext final : private ContentProvider {
 public:
  // Uses the print options of the window. Generated text, such as the query, is taken from `page`, which may
  // be null.
  PrintContext(DocumentWindow& document, tagTAVPAGE* page, ZDC printer, uint32_t pageNumber);

  // Sets the size of a column, and the width of the paper between its margins, in printer units. Text and
  // pictures are reduced if they don't fit into the column, because readers can't scroll on paper.
  void SetColumnSize(ZSIZE column, int32_t paperWidth);

  Typesetter& GetTypesetter() { return typesetter_; }
  // Returns a typesetter that makes everything smaller, including the fonts, so that a table that is `width`
  // wide fits into `availableWidth`. Each call returns the same typesetter, and changes its settings.
  Typesetter& GetReducedTypesetter(int64_t width, int64_t availableWidth);
  void SetPageNumber(uint32_t pageNumber) { pageNumber_ = pageNumber; }
  PaintOptions MakePaintOptions(const ZRECT& area);
  // Frees objects and formats that the current text doesn't need.
  void TrimCache();

 private:
  ZSIZE GetNaturalSize(const ObjectPtr& object) override { return objects_.Get(object)->NaturalSize(); }
  bool HasBeenRemoved(const ObjectPtr&) override { return false; }
  std::string GetGeneratedText(uint8_t kind) override;

  tagTAVPAGE* page_;
  ZDC printer_;
  uint32_t pageNumber_;
  EmbeddedObjectCache objects_{[](EmbeddedObject&, uint32_t, uintptr_t, uintptr_t) {}};
  Typesetter typesetter_{*this};
  Typesetter reducedTypesetter_{*this};
};

}  // namespace document
