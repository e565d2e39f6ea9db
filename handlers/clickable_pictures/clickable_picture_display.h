// A hypergraphic (a picture with clickable areas) that is displayed in a window. Finds the link at the
// position of the mouse.
#pragma once

#include "handlers/base/object_handler_base.h"
#include "handlers/clickable_pictures/links/link_region.h"

namespace handlers::hgx {

class DisplayedHypergraphic final : public tagOBJECT {
 public:
  DisplayedHypergraphic();
  ~DisplayedHypergraphic() override;

  void OnLoaded() override;
  void OnResized() override;

  // Reports whether the user may change the infobase.
  bool CanBeEdited() const;
  // Opens the link editor over the picture, whose top left corner is at `corner` in the container. Does
  // nothing if the user may not change the infobase.
  void EditLinks(ZWND container, ZPOINT corner);
  // `point` is relative to the picture's top left corner. Returns true if the message has been handled
  // because there is a link at this point.
  bool OnMouse(ZWND window, uint32_t message, uintptr_t keys, ZPOINT point);

 private:
  // Prevents other users from saving changes to this object's links until the infobase is saved.
  void Lock();
  // Stores the links, and updates every window that displays this object.
  void Save(const Links& links);
  std::optional<size_t> HitTest(ZPOINT point) const;

  Links links_;  // positions are relative to the size of the picture
  // The stored links as they were when the editor opened or last saved them. Used to detect changes by other
  // users.
  std::string linkSource_;
  std::optional<std::vector<LinkRegion>>
      regions_;  // one for each link; nullopt until the window has set a size
};

}  // namespace handlers::hgx
