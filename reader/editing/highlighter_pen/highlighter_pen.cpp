/*
 * Implements the pen as a window with two Qt buttons, whose shared state is a `Control` struct
 * stored as the window's data. Button callbacks keep only the window handle and look the struct up
 * again, because the pen can be destroyed while the parent handles a notification. A change of
 * highlighter passes through `SetCurrent`, which replaces a missing highlighter and then refreshes
 * the buttons with `Show`. Infobase events take the same path, but through a posted message.
 * Before text is marked, `CanHighlight` gives the parent a chance to make the pen read-only.
 */
#include "reader/editing/highlighter_pen/highlighter_pen.h"

#include <QHBoxLayout>
#include <QPainter>
#include <QToolButton>

#include "controls/document_editing_api.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/drawing.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"
#include "reader/editing/highlighter_pen/highlighter_list.h"
#include "reader/editing/highlighter_pen/highlighter_pen.enu.h"
#include "uikit/base/for_each_name_in_infobase.h"
#include "uikit/base/locale_resources.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;

constexpr uint32_t kUpdateMessage = WM_USER;
constexpr uint32_t kInfobaseEvents = TAV_EVENT_COMMITTED;
constexpr int kPenPart = 1, kArrowPart = 2;
constexpr int kArrowWidth = 17, kPictureSize = 22, kGap = 4;

// One of the pen's two buttons. Clicking it doesn't change whether it looks pressed. This depends on whether
// the pen is latched, which means that it highlights all text that the user selects. `paint` draws the
// button's contents.
class PenButton : public QToolButton {
 public:
  PenButton(QWidget* parent, int id, std::function<void(ZDC, const ZRECT&)> paint)
      : QToolButton(parent), paint_(std::move(paint)) {
    Wnd_SetId(Wnd_FromWidget(this), id);
    setAutoRaise(true);
    // Without this, `setChecked` in `Show` would have no effect, and a latched pen wouldn't look
    // pressed.
    setCheckable(true);
    setFocusPolicy(Qt::NoFocus);
    // The layout ignores the buttons' size hints. The pen part gets all the width that the arrow,
    // which has a fixed width, leaves over.
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
  }

 private:
  // Qt calls this for each click, and by default it toggles a checkable button. Because it does
  // nothing here, only `Show` decides whether the button looks pressed.
  void nextCheckState() override {}
  void paintEvent(QPaintEvent* event) override {
    // The base class draws the frame and the pressed look first. The button has no text or icon of
    // its own, so `paint_` adds the contents on top.
    QToolButton::paintEvent(event);
    QPainter painter(this);
    Draw_WithPainter(painter, [&](ZDC surface) { paint_(surface, FromQt(rect())); });
  }

  std::function<void(ZDC, const ZRECT&)> paint_;
};

struct tagHIGHLIGHTERCTRL {
  ZWND window;
  PenButton *pen = nullptr, *arrow = nullptr;
  // Keeps its value after the list has closed, so check it with `Wnd_Exists` before relying on it.
  ZWND list = nullptr;
  ZWND document = nullptr;
  tagTAV* infobase = nullptr;
  // Not null while the pen is registered for the infobase's events. Must be unregistered before
  // `infobase` changes.
  tagTAVEVENT* handler = nullptr;
  std::optional<tagTAVID> current;  // no value if the infobase has no highlighters yet
  uint32_t flags = 0;
  bool isReadOnly = false;
};
using Control = tagHIGHLIGHTERCTRL;

// Returns null if the pen has been destroyed. Qt's widgets can outlive the struct with the pen's data. So
// they store only the pen's window handle, and call this function to get the struct.
Control* GetControl(ZWND window) {
  return Wnd_IsClass(window, kHighlighterClass) ? Wnd_GetDataAs<Control>(window) : nullptr;
}

// Returns the ID of the pen's highlighter, or a zero ID if it has none.
tagTAVID GetId(const Control& control) {
  // Treats "no highlighter chosen yet" and "remove highlighters" alike. Code that must tell them
  // apart has to read `current` itself.
  return control.current.value_or(tagTAVID{});
}

bool IsActive(const Control& control) {
  return control.infobase && !control.isReadOnly;
}

void Show(const Control& control) {
  const bool isActive = IsActive(control);
  control.pen->setEnabled(isActive);
  control.arrow->setEnabled(isActive);
  // The flag itself isn't cleared while the pen is inactive. A latched pen looks released in a
  // read-only infobase, and pressed again once it can be edited.
  control.pen->setChecked(isActive && control.flags & kPenLatched);
  control.pen->setAccessibleName(ToQt(GetHighlighterName(control.infobase, GetId(control))));
  // The name is drawn by `PaintPen`, so Qt doesn't notice when only the highlighter has changed.
  control.pen->update();
}

// Only a nonzero ID can be missing: no value and a zero ID both give false, which also protects
// `*id`. Without an infobase, each nonzero ID is missing. Errors other than TAV_NOT_FOUND don't
// count, so that a failed read doesn't make the pen drop its highlighter.
bool IsMissing(const Control& control, const std::optional<tagTAVID>& id) {
  char name[TAV_NAME_SIZE];
  return !IsNone(id.value_or(tagTAVID{})) &&
         (!control.infobase || Tav_GetHighlighterNameA(control.infobase, &*id, name) == TAV_NOT_FOUND);
}

// Returns nothing if the infobase has no highlighters.
std::optional<tagTAVID> FindFirstHighlighter(tagTAV* infobase) {
  std::optional<tagTAVID> first;
  if (tagTAVITERATOR* iterator = nullptr;
      infobase && Tav_CreateHighlighterIteratorA(infobase, "*", &iterator) == TAV_OK) {
    uikit::ForEachName(iterator, [&](const char* name) {
      tagTAVID id{};
      // The callback can't stop the loop, so later names are skipped once an ID is found. If the
      // lookup of a name fails, the next name is tried.
      if (!first && Tav_GetHighlighterIDA(infobase, name, &id) == TAV_OK) first = id;
    });
  }
  return first;
}

void SetCurrent(Control& control, const std::optional<tagTAVID>& id) {
  // `id` can refer to `control.current` itself, as in `Highlighter_SetInfobase`, so it must be
  // checked before the assignment below. A zero ID isn't missing and is kept. No value leads to
  // the first highlighter, but leaves the latch alone.
  const bool isMissing = IsMissing(control, id);
  control.current = id && !isMissing ? id : FindFirstHighlighter(control.infobase);
  // If the highlighter was deleted, turn the pen off. Otherwise, the pen would now use another highlighter
  // for all text that the user selects.
  if (isMissing) control.flags &= ~kPenLatched;
  Show(control);
}

void PaintPen(ZWND window, ZDC surface, const ZRECT& box) {
  const Control* control = GetControl(window);
  if (!control) return;
  const bool isEnabled = control->pen->isEnabled();
  // Centers the picture vertically: in a box 30 pixels high, it starts at (30 - 22) / 2 = 4. The
  // box is the button's own rectangle, which starts at 0, so its top needn't be added.
  const ZRECT picture =
      ZRECT::FromPositionAndSize({kGap, (box.Height() - kPictureSize) / 2}, {kPictureSize, kPictureSize});
  const ZRECT name{picture.right + kGap, box.top + kGap, box.right - kGap, box.bottom - kGap};
  Draw_Picture(surface, Picture::FromTheme("draw-highlight"), picture, {.disabled = !isEnabled});
  const tagTAVID id = GetId(*control);
  if (isEnabled && !IsNone(id))
    return DrawHighlighterName(surface, name, Wnd_GetFont(window), control->infobase, id);
  Draw_Label(surface, Wnd_GetFont(window), name, GetHighlighterName(control->infobase, id),
             Style_Color(isEnabled ? SystemColor::kFaceText : SystemColor::kDisabledText), kEllipsis);
}

bool CanHighlight(ZWND window) {
  // The parent may call `Highlighter_SetReadOnly` or even destroy the pen in response, so the
  // struct is looked up only afterwards. Callers must also drop pointers that they got before this
  // call.
  Wnd_NotifyParent(window, kPenAboutToMark);
  const Control* const control = GetControl(window);
  return control && IsActive(*control);
}

void SelectHighlighter(ZWND window, const tagTAVID& id) {
  // If the pen has no highlighter yet, this comparison is false for each ID, even zero, so the
  // first choice is always reported to the parent.
  if (id == Highlighter_GetSel(window)) return;
  Highlighter_SetSel(window, id);
  Wnd_NotifyParent(window, kPenHighlighterChanged);
}

// Notifies the parent that the infobase has no highlighters, so that the user can add one. If the user adds a
// highlighter but doesn't choose it for the pen, selects it anyway, so that the next click marks text.
void AskForFirstHighlighter(ZWND window) {
  Wnd_NotifyParent(window, kPenNeedsHighlighter);
  const std::optional<tagTAVID> added = FindFirstHighlighter(Highlighter_GetInfobase(window));
  // The event handler only posts its update, so the pen may not have picked up the new highlighter
  // yet. If the parent has already called `Highlighter_Choose` with a nonzero ID, that choice is
  // kept.
  if (added && IsNone(Highlighter_GetSel(window).value_or(tagTAVID{}))) SelectHighlighter(window, *added);
}

void OnPenClicked(ZWND window) {
  const Control* const clicked = GetControl(window);
  // If the pen is latched, the click must turn it off, even if the infobase has no highlighters.
  if (!(clicked->flags & kPenLatched) && !FindFirstHighlighter(clicked->infobase))
    return AskForFirstHighlighter(window);
  if (!CanHighlight(window)) return;
  // `clicked` may be dangling after the notification in `CanHighlight`. The result true means that
  // the struct exists.
  Control& control = *GetControl(window);
  // Selected text takes precedence over the latch: a latched pen marks it and stays latched.
  if (Document_IsSelection(control.document)) {
    HighlightSelection(control.document, GetId(control));
  } else {
    // Flips only the latch bit: flags 0 become 2, and 2 become 0. Other bits stay as they are.
    Highlighter_SetFlags(window, control.flags ^ kPenLatched);
  }
  Wnd_NotifyParent(window, kPenClicked);
}

void OnArrowClicked(ZWND window) {
  Control& control = *GetControl(window);
  if (!FindFirstHighlighter(control.infobase)) return AskForFirstHighlighter(window);
  // The callback runs after this function has returned, so it captures the handle and not
  // `control`.
  control.list = HighlighterList_Open(window, control.infobase, GetId(control),
                                      [window](const tagTAVID& id) { Highlighter_Choose(window, id); });
}

// The manager library calls this in the middle of a change, so the pen is updated later.
void Highlighter_TavEventProc(void* window, uint32_t event, uintptr_t, uintptr_t) {
  if (event & TAV_EVENT_HIGHLIGHTER || event == TAV_EVENT_REFRESHED)
    Wnd_Post(static_cast<ZWND>(window), kUpdateMessage);
}

void UpdateAfterChange(Control& control) {
  // A copy, because `SetCurrent` overwrites the field. The parent is notified if the highlighter
  // was deleted, or if the first one was added to an empty infobase. After a mere rename the ID is
  // the same, so the pen is only redrawn with the new name.
  const std::optional<tagTAVID> before = control.current;
  SetCurrent(control, before);
  if (control.current != before) Wnd_NotifyParent(control.window, kPenHighlighterChanged);
}

void Create(ZWND window) {
  auto* control = new Control{window};
  // Must precede the buttons, whose paint functions find the struct through the window's data. The
  // struct is deleted in WM_DESTROY, whereas the buttons belong to `wrapper`.
  Wnd_SetData(window, control);
  QWidget* wrapper = Wnd_ClientWidget(window);
  control->pen = new PenButton(wrapper, kPenPart, std::bind_front(PaintPen, window));
  control->arrow = new PenButton(wrapper, kArrowPart, [window](ZDC surface, const ZRECT& box) {
    if (const Control* control = GetControl(window))
      Style_DrawArrow(surface, box, Direction::kDown, control->arrow->isEnabled() ? 0 : kStateDisabled);
  });
  control->arrow->setFixedWidth(kArrowWidth);
  control->arrow->setAccessibleName(ToQt(uikit::FastString(msg::kChooseHighlighter)));
  QObject::connect(control->pen, &QToolButton::clicked, wrapper, [window] { OnPenClicked(window); });
  QObject::connect(control->arrow, &QToolButton::clicked, wrapper, [window] { OnArrowClicked(window); });
  auto* layout = new QHBoxLayout(wrapper);
  layout->setContentsMargins({});
  layout->setSpacing(0);
  layout->addWidget(control->pen);
  layout->addWidget(control->arrow);
  // There is no infobase yet, so this disables both buttons.
  Show(*control);
}

intptr_t HighlighterProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  switch (message) {
    case WM_CREATE:
      Create(window);
      return 0;
    case WM_DESTROY:
      // Closes the list and unregisters the event handler while the struct still exists.
      // Afterwards, the data is set to null so that `GetControl` returns null for late Qt
      // callbacks.
      Highlighter_SetInfobase(window, nullptr);
      delete GetControl(window);
      Wnd_SetData(window, nullptr);
      return 0;
    case kUpdateMessage:
      UpdateAfterChange(*GetControl(window));
      return 0;
  }
  return Wnd_CallDefault(window, message, wparam, lparam);
}

}  // namespace

bool Highlighter_Initialize() {
  Wnd_RegisterClass(
      {.name = kHighlighterClass, .procedure = HighlighterProc, .background = SystemColor::kNone});
  return HighlighterList_Initialize();
}

int32_t Highlighter_SetInfobase(ZWND pen, tagTAV* infobase) {
  Control* control = GetControl(pen);
  if (!control || control->infobase == infobase) return TAV_OK;
  // The list shows highlighters of the old infobase, and must not offer them for the new one.
  Wnd_Destroy(control->list);
  if (control->handler) Tav_UnregisterEventHandler(std::exchange(control->handler, nullptr));
  control->infobase = infobase;
  // Looks the old ID up in the new infobase. If it isn't there, the pen takes the first
  // highlighter and is no longer latched. With a null infobase, a nonzero ID is replaced by no
  // value, whereas a zero ID is kept.
  SetCurrent(*control, control->current);
  if (!infobase) return TAV_OK;
  // If this fails, the pen keeps the new infobase, but isn't told about changes to its
  // highlighters.
  const int32_t result = Tav_RegisterEventHandler(infobase, TAV_EVENT_HIGHLIGHTER | kInfobaseEvents,
                                                  Highlighter_TavEventProc, pen, &control->handler);
  return result == TAV_OK ? result : uikit::Brevio_XvtTavError(result);
}

tagTAV* Highlighter_GetInfobase(ZWND pen) {
  return GetControl(pen) ? GetControl(pen)->infobase : nullptr;
}

void Highlighter_SetDocument(ZWND pen, ZWND document) {
  if (Control* control = GetControl(pen)) control->document = document;
}

ZWND Highlighter_GetDocument(ZWND pen) {
  return GetControl(pen) ? GetControl(pen)->document : nullptr;
}

void Highlighter_SetSel(ZWND pen, const std::optional<tagTAVID>& highlighter) {
  Control* control = GetControl(pen);
  // Even an unchanged ID is checked, because the highlighter may have been deleted while the
  // update message is still waiting. This function doesn't notify the parent; `SelectHighlighter`
  // does.
  if (control && (control->current != highlighter || IsMissing(*control, highlighter)))
    SetCurrent(*control, highlighter);
}

std::optional<tagTAVID> Highlighter_GetSel(ZWND pen) {
  return GetControl(pen) ? GetControl(pen)->current : std::nullopt;
}

void Highlighter_Choose(ZWND pen, const tagTAVID& highlighter) {
  // Happens before the check, so the choice is kept even if the parent then prevents the
  // highlighting.
  SelectHighlighter(pen, highlighter);
  if (!CanHighlight(pen)) return;
  const ZWND document = Highlighter_GetDocument(pen);
  if (Document_IsSelection(document)) return HighlightSelection(document, highlighter);
  // Sets the latch instead of toggling it, so choosing another highlighter doesn't turn a latched
  // pen off.
  Highlighter_SetFlags(pen, kPenLatched);
  Wnd_NotifyParent(pen, kPenClicked);
}

void Highlighter_SetReadOnly(ZWND pen, bool isReadOnly) {
  // `std::exchange` stores the new value and returns the old one, so the buttons are refreshed
  // only after a real change.
  if (Control* control = GetControl(pen);
      control && std::exchange(control->isReadOnly, isReadOnly) != isReadOnly)
    Show(*control);
}

void Highlighter_SetFlags(ZWND pen, uint32_t flags) {
  if (Control* control = GetControl(pen); control && std::exchange(control->flags, flags) != flags)
    Show(*control);
}

uint32_t Highlighter_GetFlags(ZWND pen) {
  return GetControl(pen) ? GetControl(pen)->flags : 0;
}

bool Highlighter_IsTracking(ZWND pen) {
  const Control* control = GetControl(pen);
  return control && (control->pen->isDown() || Wnd_Exists(control->list));
}

void HighlightSelection(ZWND document, const tagTAVID& highlighter) {
  if (!uikit::CheckControlResult(Document_SetHighlighter(document, &highlighter))) {
    if (*uikit::Brevio_GetError()) uikit::Brevio_ErrorMessageBox(document, kIconWarning);
    return;
  }
  // Both ends of the new selection are the caret's position, which leaves an empty selection
  // there. With the caret in record 7 at offset 12, the selection runs from 7, 12 to 7, 12.
  const uint32_t record = Document_GetCaretRecord(document), offset = Document_GetCaretPos(document);
  Document_SetSelection(document, record, offset, record, offset);
}

}  // namespace reader
