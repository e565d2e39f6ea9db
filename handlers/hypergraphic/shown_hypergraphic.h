// A hypergraphic that a window shows: its links where the mouse finds them.
#pragma once

#include "handlers/frame/object_class.h"
#include "handlers/hypergraphic/links/region.h"

namespace handlers::hgx {

class ShownHypergraphic final : public tagOBJECT {
 public:
  ShownHypergraphic();
  ~ShownHypergraphic() override;

  void OnLoaded() override;
  void OnSized() override;

  // Whether the user may change the infobase.
  bool CanBeEdited() const;
  // In the editor, over its corner in this window. Does nothing when it cannot be edited.
  void Edit(ZWND container, ZPOINT corner);
  // The point counts from the picture's corner. True when the message was for a link.
  bool OnMouse(ZWND window, uint32_t message, uintptr_t keys, ZPOINT point);

 private:
  // Keeps other users from saving its links until the infobase is saved.
  void Lock();
  // Stores them, and has every window that shows this object take them.
  void Save(const Links& links);
  std::optional<size_t> HitTest(ZPOINT point) const;

  Links links_;                                 // in relative units
  std::string linkSource_;                      // as the editor got them or has saved them
  std::optional<std::vector<Region>> regions_;  // one for each link, once the window has given a size
};

}  // namespace handlers::hgx
