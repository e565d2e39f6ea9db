#include "handlers/clickable_pictures/clickable_picture_display.h"

#include <set>

#include "handlers/clickable_pictures/links/link_editor_parameters.h"
#include "handlers/clickable_pictures/reader_command_access.h"
#include "handlers/clickable_pictures/storage/stored_hypergraphic.h"
#include "handlers/strings.enu.h"
#include "platform/desk/messages.h"

namespace handlers::hgx {
namespace {

std::set<DisplayedHypergraphic*>& AllShown() {
  static auto* all = new std::set<DisplayedHypergraphic*>;
  return *all;
}

}  // namespace

DisplayedHypergraphic::DisplayedHypergraphic() {
  AllShown().insert(this);
}

DisplayedHypergraphic::~DisplayedHypergraphic() {
  AllShown().erase(this);
}

void DisplayedHypergraphic::OnLoaded() {
  links_ = ReadLinks(GetVersion(stored), stored).links;
  for (Link& link : links_) MakeLinkRelative(naturalSize, &link);
}

void DisplayedHypergraphic::OnResized() {
  regions_.emplace();
  for (const Link& link : links_) regions_->emplace_back(link, SizeToPixels(displaySize));
}

bool DisplayedHypergraphic::CanBeEdited() const {
  uint32_t isWriteable = 0;
  Tav_IsWriteable(stored.infobase, &isWriteable);
  return isWriteable && (Tav_GetSecurity(stored.infobase) & TAV_RIGHT_WRITE);
}

void DisplayedHypergraphic::EditLinks(ZWND container, ZPOINT corner) {
  if (!CanBeEdited()) return;

  const auto paint = [this](ZDC surface, ZPOINT at, const ZRECT& area) {
    Obj_Paint(this, surface, at.x, at.y, &area, nullptr);
  };
  const auto isOutdated = [this] {
    bool differs = false;  // stays false if the links can't be read; the user then sees the reason when
                           // saving
    Guarded([&] {
      Lock();
      differs = ReadLinkSource(stored) != linkSource_;
    });
    return differs;
  };
  const auto save = [this](const Links& links) {
    return Guarded([&] { Save(links); }) == 0 ? std::nullopt : std::optional<std::string>(ErrorText());
  };
  Guarded([&] { linkSource_ = ReadLinkSource(stored); });
  OnLoaded();  // reads the links again, because another user may have changed them
  OnResized();
  LinkEditorParameters picture{stored.infobase,
                               GetObjectHandler().names.name,
                               SizeToPixels(displaySize),
                               links_,
                               paint,
                               isOutdated,
                               save,
                               GetReader()};
  Guarded([&] { picture.name = stored.Name(); });
  if (!GetPainting().EditLinks(picture, container, corner)) Obj_Error(msg::kNoEditor);
}

void DisplayedHypergraphic::Lock() {
  // Renaming an object locks it, even if its name remains the same. If another user has renamed the object in
  // the meantime, its old name may belong to a different object, which is then locked instead. This is
  // therefore repeated until the name no longer changes.
  for (std::string name = stored.Name(), former; name != former; name = stored.Name()) {
    Obj_XvtTavError(Tav_RenameObjectA(stored.infobase, kHandlerObjectsClass, name.c_str(), name.c_str()));
    former = name;
  }
}

void DisplayedHypergraphic::Save(const Links& links) {
  Lock();
  SaveObject(stored, links, naturalSize);
  linkSource_ = ReadLinkSource(stored);
  for (DisplayedHypergraphic* shown : AllShown()) {
    if (shown->stored.infobase != stored.infobase || shown->stored.id != stored.id) continue;
    shown->links_ = links;
    if (shown->regions_) shown->OnResized();
  }
}

std::optional<size_t> DisplayedHypergraphic::HitTest(ZPOINT point) const {
  for (size_t i = 0; regions_ && i < regions_->size(); ++i)
    if ((*regions_)[i].Contains(point)) return i;
  return std::nullopt;
}

bool DisplayedHypergraphic::OnMouse(ZWND window, uint32_t message, uintptr_t keys, ZPOINT point) {
  const std::optional<size_t> hit = HitTest(point);
  if (!hit) return false;
  if (message == desk::WM_MOUSEMOVE) {
    if (window) GetPainting().ShowLinkCursor(window);
    return true;
  }
  const bool isDouble = message == desk::WM_LBUTTONDBLCLK;
  if ((!isDouble && message != desk::WM_LBUTTONDOWN) || links_[*hit].typeName.empty()) return false;

  // Following the link may destroy this object, so the link is copied first.
  Link link = links_[*hit];
  ResolveTarget(stored.infobase, &link);
  const tagHGXLINK record = link.ToApiStruct();
  const tagOBJLINK clicked{&record.link, (*regions_)[*hit].Bounds()};
  client->proc(client, isDouble ? OBJ_CLIENT_LINK_DOUBLE_CLICKED : OBJ_CLIENT_LINK_CLICKED,
               reinterpret_cast<uintptr_t>(&clicked), keys);
  return true;
}

}  // namespace handlers::hgx
