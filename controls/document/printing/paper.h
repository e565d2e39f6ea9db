// Sets and paints text for a printer, apart from the window that it comes from.
#pragma once

#include "controls/document/window/document_window.h"

namespace document {

class Paper final : private Supplier {
 public:
  // With the window's print options. The page, which may be null, answers generated fields.
  Paper(DocumentWindow& document, tagTAVPAGE* page, ZDC printer, uint32_t page_number);

  // What would lie beyond this width, in units of the printer, could not be scrolled to.
  void FitPicturesInto(int32_t width);

  Typesetter& GetTypesetter() { return typesetter_; }
  void SetPageNumber(uint32_t number) { page_number_ = number; }
  PaintOptions PaintingIn(const ZRECT& area);
  // Lets go of what only text that is gone has needed.
  void Trim();

 private:
  ZSIZE NaturalSize(const ObjectPtr& object) override { return objects_.Get(object)->NaturalSize(); }
  bool HasBeenRemoved(const ObjectPtr&) override { return false; }
  std::string GeneratedText(uint8_t kind) override;

  tagTAVPAGE* page_;
  ZDC printer_;
  uint32_t page_number_;
  ShownObjects objects_{[](ShownObject&, uint32_t, uintptr_t, uintptr_t) {}};
  Typesetter typesetter_{*this};
};

}  // namespace document
