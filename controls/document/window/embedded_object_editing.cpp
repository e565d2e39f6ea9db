// Objects in the text of the document window, such as pictures. Each class of objects has a handler, which is
// a separate library that paints and changes them.
#include "common/mul_div.h"
#include "controls/document/editor/text_insertion_and_deletion.h"
#include "controls/document/view/strings.enu.h"
#include "controls/document/window/document_window.h"
#include "platform/desk/desktop.h"

namespace document {
namespace {

bool ShowsObject(const Record& record, const tagTAVID& id) {
  return !record.ForEachRun(0, record.Length(), [&](const TextLocation& place) {
    return !place.run->object || place.run->object->id != id;
  });
}

}  // namespace

ZSIZE DocumentWindow::GetNaturalSize(const ObjectPtr& object) {
  return objects_.Get(object)->NaturalSize();
}

bool DocumentWindow::HasBeenRemoved(const ObjectPtr& object) {
  return objects_.HasBeenRemoved(object->id);
}

std::shared_ptr<EmbeddedObject> DocumentWindow::PrepareObject(const ObjectPtr& object, ZSIZE twips) {
  const std::shared_ptr<EmbeddedObject> shown = objects_.Get(object);
  shown->Resize({common::MulDiv(twips.width, zoom_, 100), common::MulDiv(twips.height, zoom_, 100)});
  return shown;
}

void DocumentWindow::PaintObject(ZDC surface, const ObjectPtr& object, ZSIZE twips, const ZRECT& picture) {
  const std::shared_ptr<EmbeddedObject> shown = PrepareObject(object, twips);
  if (!defersObjects_ || shown->hasBeenPainted) return shown->Paint(surface, picture);
  const auto isSame = [&](const std::weak_ptr<EmbeddedObject>& waiting) { return waiting.lock() == shown; };
  if (std::ranges::none_of(waitingObjects_, isSame)) waitingObjects_.push_back(shown);
}

ObjectPtr DocumentWindow::SelectedObject() {
  const Selection& selection = view_.GetSelection();
  return selection.kind == Selection::Kind::kObject ? view_.Records().Locate(selection.start).run->object
                                                    : nullptr;
}

void DocumentWindow::CallSelectedObject(const std::function<int32_t(controls::CHandlerObject&)>& call) {
  const ObjectPtr object = SelectedObject();
  if (!object) return;
  const std::shared_ptr<EmbeddedObject> shown =
      PrepareObject(object, view_.GetTypesetter().GetObjectBox(object).twips);
  if (!shown->Handler()) controls::Fail(ZRCTRL_FAILED, msg::kCannotLoadObject);
  if (const int32_t code = call(*shown->Handler()))
    throw common::CException(code, shown->Handler()->GetError());
}

void DocumentWindow::ExecuteVerb(int32_t verb) {
  ZPOINT corner;
  UpdateView([&] {
    if (!SelectedObject()) return;
    view_.GetViewport().RevealPosition(view_.GetSelection().start, kAnywhere);
    if (const auto rects = GetObjectRects(view_, view_.GetSelection().start))
      corner = rects->picture.TopLeft();
  });
  if (!Exists()) return;
  ApplyPendingChanges();
  CallSelectedObject([&](controls::CHandlerObject& handler) {
    return handler.ExecuteVerb(Window(), corner.x, corner.y, verb);
  });
}

void DocumentWindow::SaveObjects(const Record& record) {
  if (!objects_.HasChangedObjects()) return;
  record.ForEachRun(0, record.Length(), [this](const TextLocation& place) {
    if (place.run->object) objects_.Save(place.run->object->id);
    return true;
  });
}

// Returns the format for a new object in the text. If no format was requested, the width of the object is
// limited, because a photo can be several feet wide at screen resolution. In a table, the object must fit
// into its cell.
tagTAVXPICTURE DocumentWindow::GetPictureFormat(const tagTAVID& object, const tagTAVXPICTURE* wantedFormat) {
  if (wantedFormat) return *wantedFormat;
  constexpr int32_t kUsualLineWidth = 6 * 1440;  // in twips; the usual width between page margins
  tagTAVXPICTURE format{};
  const Position place = view_.GetSelection().start;
  const LineBox line = view_.Records().GetLayout(place.record).FindLine(place.offset);
  const int32_t maxWidth =
      line.cell ? std::min(line.passage->MaxPictureSize().width, kUsualLineWidth) : kUsualLineWidth;
  const ZSIZE natural = GetNaturalSize(std::make_shared<const Object>(Object{object, format}));
  const common::PictureSize full{natural.width, natural.height},
      fitting = common::FitPicture(full, {maxWidth, options_.maxNewPictureHeight});
  // Set only one side. The other one is calculated from the proportions of the object.
  if (fitting.height < common::FitPicture(full, {maxWidth, 0}).height)
    format.height = fitting.height;
  else if (natural.width > maxWidth)
    format.width = maxWidth;
  return format;
}

void DocumentWindow::InsertPicture(const tagTAVID& id, const tagTAVXPICTURE* picture) {
  Edit(Right::kText, [&](Editor& editor) {
    const tagTAVXPICTURE format = GetPictureFormat(id, picture);
    InsertObject(editor, id, &format, UndoKind::kInsertPicture);
  });
}

// Locks the selected records first, so that no object is created if it can't be inserted. After saving, the
// new object is released. Like any other object, it is loaded again when it is displayed.
void DocumentWindow::InsertNewObject(UndoKind kind, const tagTAVXPICTURE* picture,
                                     const ObjectMaker& create) {
  Edit(Right::kText, &Editor::LockSelectedRecords);
  if (!binding_.Infobase()) controls::Fail(ZRCTRL_FAILED, msg::kNoRecordsShown);
  const desk::WaitCursor wait;
  const uint64_t text = view_.ShownTextCount();
  tagCLIENT client;
  tagTAVID id{};
  std::unique_ptr<controls::CHandlerObject> object;
  controls::CheckLibraryCode(create(&client, &id, &object));
  if (object->Save() != 0) throw common::CException(ZRCTRL_FAILED, object->GetError());
  object.reset();
  if (!Exists()) return;
  Edit(Right::kText, [&](Editor& editor) {
    const tagTAVXPICTURE format = GetPictureFormat(id, picture);
    if (view_.ShownTextCount() == text) InsertObject(editor, id, &format, kind);
  });
}

bool DocumentWindow::SendMouseToObject(uint32_t message, uintptr_t keys, ZPOINT point) {
  ApplyPendingChanges();
  const PointInfo spot = GetPointInfo(view_, point.x, point.y);
  const auto rects = spot.zone == Zone::kObject ? GetObjectRects(view_, spot.character) : std::nullopt;
  if (!rects || !rects->picture.Contains(point)) return false;
  const std::shared_ptr<EmbeddedObject> shown =
      PrepareObject(view_.Records().Locate(spot.character).run->object, rects->twips);
  shown->corner = rects->picture.TopLeft();
  return shown->Handler() && shown->Handler()->EventHandler(Window(), rects->picture.left, rects->picture.top,
                                                            message, keys, desk::MakePointParam(point)) != 0;
}

void DocumentWindow::OnObjectEvent(EmbeddedObject& object, uint32_t code, uintptr_t first, uintptr_t second) {
  if (code == OBJ_CLIENT_CHANGED) {
    object.isChanged = true;
    for (const auto& [index, record] : view_.Records().Loaded()) {
      if (!ShowsObject(record->layout.Text(), object.Id())) continue;
      record->hasChangedObjects = true;
      record->hasFailed = false;
    }
  } else if (code == OBJ_CLIENT_REPAINT) {
    Repaint();
  } else if (code == OBJ_CLIENT_LINK_CLICKED || code == OBJ_CLIENT_LINK_DOUBLE_CLICKED) {
    const uint32_t event =
        code == OBJ_CLIENT_LINK_CLICKED ? DOCUMENT_EVENT_CLICK : DOCUMENT_EVENT_DOUBLECLICK;
    // Following the link may open another window, which would then receive the release of the mouse button.
    EndDrag();
    const auto* const region = reinterpret_cast<const tagOBJLINK*>(first);
    if (!region || !region->link) return void(Notify(event, 0, second));
    const Link copy = Link::FromApiStruct(*region->link);
    const tagTAVLINKA link = copy.ToApiStruct();
    const tagDOCUMENTLINKCLICK click{&link, region->rect.Moved(object.corner.x, object.corner.y),
                                     DOCUMENT_CLICK_PICTURE};
    Notify(event, reinterpret_cast<uintptr_t>(&click), second);
  }
}

}  // namespace document
