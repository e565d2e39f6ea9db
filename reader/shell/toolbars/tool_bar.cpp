/*
 * Implements a toolbar as a list of entries, a layout, and a window that contains the buttons and
 * controls. Insert, Delete, Move and FixupToolBar change the list but don't place anything. A new
 * layout must then be committed, which moves the child windows and resizes the toolbar. Layouts
 * are in units without the margin, and are converted to pixels when windows are placed or points
 * are tested. Clicks on buttons go to the frame as WM_COMMAND, while presses beside the items and
 * requests for tooltips go to the host.
 */
#include "reader/shell/toolbars/tool_bar.h"

#include <QHelpEvent>
#include <QPainter>
#include <QStyleOptionToolButton>
#include <QStylePainter>
#include <QToolButton>
#include <QToolTip>

#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"
#include "reader/shell/extensions/extension_manager.h"
#include "reader/shell/toolbars/command_icons.h"

namespace reader::shell {

using namespace desk;

namespace {

constexpr int kPictureSize = 22;

// Forwards commands from toolbar controls to the frame, even if the toolbar is floating.
intptr_t ToolBar_WindowProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  // The constructor stores the frame as the data of the toolbar window.
  if (message == WM_COMMAND) return Wnd_Send(static_cast<ZWND>(Wnd_GetData(window)), message, wparam, lparam);
  return Wnd_CallDefault(window, message, wparam, lparam);
}

}  // namespace

// A toolbar button. Whether it looks pressed depends only on the state of its command. Clicking it doesn't
// change its look.
class CToolBar::Button : public QToolButton {
 public:
  Button(QWidget* parent, ZWND frame, uint32_t command) : QToolButton(parent) {
    setAutoRaise(true);
    setFocusPolicy(Qt::NoFocus);
    setIconSize({kPictureSize, kPictureSize});
    setIcon(ToIcon(GetButtonPicture(command)));
    setAccessibleName(ToQt(uikit::CmdMgr_GetToolTip(command).value_or("")));
    // The command is posted, not sent, so the click handler can return before the frame reacts,
    // even if the command rebuilds the toolbar.
    connect(this, &QToolButton::clicked, [=] { Wnd_Post(frame, WM_COMMAND, CombineWords(command, 0)); });
  }

  // `check` is 0 for off, 1 for on and 2 for mixed. In the mixed state, the button looks half pressed.
  void SetMark(int32_t check) {
    // Qt ignores setChecked for a button that isn't checkable. Buttons whose commands never report
    // a check state stay plain.
    setCheckable(true);
    setChecked(check == 1);
    if (std::exchange(isMixed_, check == 2) != isMixed_) update();
  }

 protected:
  // Qt calls this on a click and would toggle a checkable button here. The empty body leaves the
  // state to SetMark.
  void nextCheckState() override {}
  void paintEvent(QPaintEvent* event) override {
    // Draws the pressed background at half strength beneath the normal button. The inner block
    // ends this painter before the base class opens its own, since a widget can have just one
    // active painter.
    if (isMixed_) {
      QStylePainter painter(this);
      QStyleOptionToolButton pressed;
      initStyleOption(&pressed);
      pressed.state |= QStyle::State_On;
      painter.setOpacity(0.5);
      painter.drawPrimitive(QStyle::PE_PanelButtonTool, pressed);
    }
    QToolButton::paintEvent(event);
  }

 private:
  bool isMixed_ = false;
};

class CToolBar::Widget : public QWidget {
 public:
  Widget(QWidget* parent, CToolBar* bar) : QWidget(parent), bar_(bar) { hide(); }
  void DetachFromToolBar() { bar_ = nullptr; }

 protected:
  bool event(QEvent* event) override {
    // The buttons have no Qt tooltip of their own, so Qt passes their tooltip events on to this
    // widget.
    if (event->type() != QEvent::ToolTip || !bar_) return QWidget::event(event);
    const QPoint at = static_cast<QHelpEvent*>(event)->globalPos();
    const std::optional<size_t> index = bar_->HitTest(FromQt(at));
    const std::string tip = index ? bar_->host_.getToolTip(bar_->IndexToCommand(*index)) : "";
    if (tip.empty()) {
      QToolTip::hideText();
    } else {
      // A tip that isn't empty implies that `index` has a value. Qt hides the tip when the pointer
      // leaves the given rectangle.
      QToolTip::showText(at, EscapeTipText(ToQt(tip)), this, ToQt(bar_->GetRectInWindow(*index)));
    }
    return true;
  }

  void mousePressEvent(QMouseEvent* event) override {
    const ZPOINT at = FromQt(event->globalPosition().toPoint());
    // HitTest skips separators, so a press on a separator, the grip or the margin is reported to
    // the host.
    if (bar_ && event->button() == Qt::LeftButton && !bar_->HitTest(at)) bar_->host_.onPressed(bar_, at);
  }

  void paintEvent(QPaintEvent*) override {
    if (!bar_) return;
    QPainter painter(this);
    Draw_WithPainter(painter, [&](ZDC surface) {
      const ZPOINT margin = bar_->host_.units.ToPixels(kBarMargin);
      if (bar_->IsDocked()) {
        Style_DrawGrip(surface, IsVertical(bar_->side) ? ZRECT{margin.x, 0, width() - margin.x, margin.y + 1}
                                                       : ZRECT{0, margin.y, margin.x, height() - margin.y});
      }
      for (size_t i = 0; i < bar_->GetCount(); ++i) {
        if (bar_->IsSeparator(i)) Style_DrawSeparator(surface, bar_->GetRectInWindow(i));
      }
    });
  }

 private:
  CToolBar* bar_;
};

CToolBar::CToolBar(const Host& host, const ToolBarSettings& settings)
    : host_(host),
      window_(
          Wnd_AttachProcedure(new Widget(Wnd_Widget(host.frame), this), ToolBar_WindowProc, "BrixaToolBar")),
      width_(settings.width) {
  Wnd_SetData(window_, host.frame);
  SetName(settings.name);
  side = settings.side;
  position = settings.position;
  // Insert refuses commands that are no longer registered, so stored settings may lose items here.
  // FixupToolBar then removes the separators that would be left over.
  for (const uint32_t command : settings.commands) Insert(GetCount(), command);
  FixupToolBar();
}

CToolBar::~CToolBar() {
  if (auto* widget = Wnd_GetWidgetAs<Widget>(window_))
    // The widget is only deleted after the current call stack has unwound. Until then, it must not access
    // this object.
    widget->DetachFromToolBar();
  Wnd_Destroy(window_);
}

ToolBarSettings CToolBar::Settings() const {
  ToolBarSettings settings{
      .name = name_, .side = side, .width = width_, .position = position, .visible = visible};
  for (const Entry& one : entries_) settings.commands.push_back(one.command);
  return settings;
}

void CToolBar::SetName(std::string_view name) {
  name_ = name.substr(0, kMaxToolBarNameLength);
  Wnd_Widget(window_)->setAccessibleName(ToQt(GetDisplayName()));
}

// Adds a separator for ID 0, otherwise a button or control for the command. Returns false and
// changes nothing in the list if the command is unknown or its control can't be created. An index
// beyond the end appends.
bool CToolBar::Insert(size_t index, uint32_t id) {
  void* module = nullptr;
  const tagZRCMDINFOA* command = uikit::CmdMgr_GetCommandInfo(id, &module);
  const int32_t kind = id == 0 ? CMDKIND_SEPARATOR : command ? command->nKind : CMDKIND_NONE;
  Entry added;
  if (kind == CMDKIND_BUTTON) {
    added = {id, {}, Wnd_FromWidget(new Button(Wnd_Widget(window_), host_.frame, id))};
    Wnd_SetId(added.window, static_cast<int32_t>(id));
  } else if (kind == CMDKIND_CONTROL && command->pfnControl) {
    const ZWND control = command->pfnControl(CMDCONTROL_CREATE, id, ExtMgr_FindExtension(module));
    if (!Wnd_Exists(control)) return false;
    added = {id, {BarItem::kControl, std::max(Wnd_GetRect(control).Width(), kButtonSize.width)}, control};
    // As the parent, the toolbar receives the control's WM_COMMAND messages and can forward them
    // in ToolBar_WindowProc.
    Wnd_SetParent(control, window_);
  } else if (kind != CMDKIND_SEPARATOR) {
    return false;
  }
  Wnd_Show(added.window);
  entries_.insert(entries_.begin() + std::min(index, GetCount()), added);
  return true;
}

// The entry leaves the list before its window is destroyed, so code that runs during the
// destruction doesn't find a dead window there. An invalid index throws an exception.
void CToolBar::Delete(size_t index) {
  const ZWND window = entries_.at(index).window;
  entries_.erase(entries_.begin() + index);
  Wnd_Destroy(window);
}

// `to` is the index after the item has been taken out. Moving item 0 of A B C to 2 gives B C A,
// and moving it to 1 gives B A C.
void CToolBar::Move(size_t from, size_t to) {
  const Entry moved = entries_.at(from);
  entries_.erase(entries_.begin() + from);
  entries_.insert(entries_.begin() + std::min(to, GetCount()), moved);
}

// Rebuilds the list so that separators stand only between items and never side by side, and each
// control is set apart from its neighbors. With "b" for a button and "C" for a control, "-b--Cb-"
// becomes "b-C-b". Indexes obtained before this call may no longer match.
void CToolBar::FixupToolBar() {
  std::vector<Entry> corrected;
  bool needsSeparator = false;
  for (const Entry& one : entries_) {
    const bool isControl = one.item.kind == BarItem::kControl;
    if (one.item.kind == BarItem::kSeparator) {
      needsSeparator = true;
      continue;
    }
    if ((needsSeparator || isControl) && !corrected.empty()) corrected.emplace_back();
    corrected.push_back(one);
    needsSeparator = isControl;
  }
  entries_ = std::move(corrected);
}

// A toolbar with a control can't be docked at a vertical side, where the items form a single
// column.
bool CToolBar::EnableDocking(DockSide newSide) const {
  return !IsVertical(newSide) ||
         std::ranges::none_of(entries_, [](const Entry& one) { return one.item.kind == BarItem::kControl; });
}

ZRECT CToolBar::GetRectInWindow(size_t index) const {
  // An item that was inserted after the last layout may have no rectangle yet.
  if (index >= layout_.itemRects.size()) return {};
  return host_.units.ToPixels(layout_.itemRects[index].Moved(kBarMargin.x, kBarMargin.y));
}

ZRECT CToolBar::GetItemRect(size_t index) const {
  return Wnd_ToScreen(window_, GetRectInWindow(index));
}

std::optional<size_t> CToolBar::HitTest(ZPOINT point) const {
  for (size_t i = 0; i < GetCount(); ++i) {
    if (!IsSeparator(i) && GetItemRect(i).Contains(point)) return i;
  }
  return std::nullopt;
}

// Reverses the steps of GetRectInWindow: from the screen to the window, then to units, then
// without the margin. The result can equal the number of items.
size_t CToolBar::PointToIndex(ZPOINT point) const {
  return shell::PointToIndex(layout_, host_.units.ToUnits(Wnd_FromScreen(window_, point)) - kBarMargin,
                             IsVertical(side));
}

std::vector<BarItem> CToolBar::GetItems() const {
  std::vector<BarItem> items;
  for (const Entry& one : entries_) items.push_back(one.item);
  return items;
}

// Expects a layout of the current entries. `layout_` must be replaced first, because
// GetRectInWindow and the painting read it. The window is redrawn at the end because separators
// and the grip are painted on it and don't move with the child windows.
void CToolBar::Commit(ToolbarLayout layout) {
  layout_ = std::move(layout);
  width_ = layout_.size.width;
  for (size_t i = 0; i < GetCount(); ++i) Wnd_Move(entries_[i].window, GetRectInWindow(i));
  Wnd_Widget(window_)->resize(ToQt(GetWindowSize(layout_)));
  Wnd_Invalidate(window_);
}

ZSIZE CToolBar::LayOutForSide(DockSide newSide) {
  Commit(LayOutItemsForWidth(GetItems(), IsVertical(newSide) ? kSingleColumn : kSingleRow));
  return layout_.size;
}

ZSIZE CToolBar::GetWindowSize(const ToolbarLayout& layout) const {
  return host_.units.ToPixels(
      ZRECT::FromPositionAndSize({}, layout.size).Inflated(kBarMargin.x, kBarMargin.y).Size());
}

void CToolBar::UpdateCommandUI(const std::function<uikit::CommandState(uint32_t, ZWND)>& getState) {
  // Iterates over a copy because `getState` is a callback, and a change to `entries_` during the
  // loop would invalidate its iterators.
  for (const Entry& one : std::vector(entries_)) {
    if (one.item.kind == BarItem::kSeparator) continue;
    const uikit::CommandState state =
        getState(one.command, one.item.kind == BarItem::kControl ? one.window : nullptr);
    if (Wnd_IsEnabled(one.window) != state.enabled) Wnd_Enable(one.window, state.enabled);
    // A command without a check state leaves the button's mark as it is.
    if (auto* button = Wnd_GetWidgetAs<Button>(one.window); button && state.check)
      button->SetMark(*state.check);
  }
}

void CToolBar::EnableAllItems() {
  // This lasts until the next UpdateCommandUI, which applies the state of each command again.
  for (const Entry& one : entries_) Wnd_Enable(one.window, true);
}

// Tells the extensions' controls which infobase to work with. The command is looked up again each
// time, and controls whose command is no longer registered are skipped.
void CToolBar::SetInfobase(tagTAV* infobase) {
  for (const Entry& one : entries_) {
    const tagZRCMDINFOA* command = uikit::CmdMgr_GetCommandInfo(one.command);
    if (one.item.kind != BarItem::kControl || !command || !command->pfnControl) continue;
    command->pfnControl(CMDCONTROL_INFOBASE, reinterpret_cast<uintptr_t>(one.window),
                        reinterpret_cast<uintptr_t>(infobase));
  }
}

}  // namespace reader::shell
