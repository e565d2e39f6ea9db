// Sets and paints text for a printer, apart from the window that it comes from.
#pragma once

#include "controls/document/window/document_window.h"

namespace document {

class PrintContext final : private ContentProvider {
 public:
  // With the window's print options. The page, which may be null, answers generated fields.
  PrintContext(DocumentWindow& document, tagTAVPAGE* page, ZDC printer, uint32_t pageNumber);

  // What would lie beyond `width`, that of a column, could not be scrolled to. Units of the printer.
  void SetColumnWidth(int32_t columnWidth, int32_t paperWidth);

  Typesetter& GetTypesetter() { return typesetter_; }
  // Sets all that is `width` wide into `room`, letters too. It lasts until the next call.
  Typesetter& GetReducedTypesetter(int64_t width, int64_t availableWidth);
  void SetPageNumber(uint32_t pageNumber) { pageNumber_ = pageNumber; }
  PaintOptions MakePaintOptions(const ZRECT& area);
  // Lets go of what only text that is gone has needed.
  void TrimCache();

 private:
  ZSIZE GetNaturalSize(const ObjectPtr& object) override { return objects_.Get(object)->NaturalSize(); }
  bool HasBeenRemoved(const ObjectPtr&) override { return false; }
  std::string GetGeneratedText(uint8_t kind) override;

  tagTAVPAGE* page_;
  ZDC printer_;
  uint32_t pageNumber_;
  ShownObjects objects_{[](ShownObject&, uint32_t, uintptr_t, uintptr_t) {}};
  Typesetter typesetter_{*this};
  Typesetter reducedTypesetter_{*this};
};

}  // namespace document
