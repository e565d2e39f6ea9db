// Sets and paints text for a printer, apart from the window that it comes from.
#pragma once

#include "controls/document/window/document_window.h"

namespace document {

class Paper final : private Supplier {
 public:
  // With the window's print options. The page, which may be null, answers generated fields.
  Paper(DocumentWindow& document, tagTAVPAGE* page, ZDC printer, uint32_t pageNumber);

  // What would lie beyond `width`, that of a column, could not be scrolled to. Units of the printer.
  void FitInto(int32_t width, int32_t paperWidth);

  Typesetter& GetTypesetter() { return typesetter_; }
  // Sets all that is `width` wide into `room`, letters too. It lasts until the next call.
  Typesetter& Reducing(int64_t width, int64_t room);
  void SetPageNumber(uint32_t number) { pageNumber_ = number; }
  PaintOptions PaintingIn(const ZRECT& area);
  // Lets go of what only text that is gone has needed.
  void Trim();

 private:
  ZSIZE NaturalSize(const ObjectPtr& object) override { return objects_.Get(object)->NaturalSize(); }
  bool HasBeenRemoved(const ObjectPtr&) override { return false; }
  std::string GeneratedText(uint8_t kind) override;

  tagTAVPAGE* page_;
  ZDC printer_;
  uint32_t pageNumber_;
  ShownObjects objects_{[](ShownObject&, uint32_t, uintptr_t, uintptr_t) {}};
  Typesetter typesetter_{*this};
  Typesetter reducing_{*this};
};

}  // namespace document
