/*
 * Shows the editor's commands as a Qt toolbar in a small window of its own. ToolPalette_Create
 * makes an action for each command in kButtons and stores the command's ID in it. A click posts
 * this ID to the editor, which carries out the command and then calls ToolPalette_Update. That
 * function reads the IDs back from the actions and sets their state from the model, so the palette
 * needs no record of its own.
 */
#include "handlers/clickable_pictures/editor/tool_palette.h"

#include <QAction>
#include <QToolBar>

#include "handlers/clickable_pictures/editor/editor.enu.h"
#include "handlers/clickable_pictures/editor/editor_strings.h"
#include "platform/desk/desktop.h"
#include "platform/desk/picture.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"

namespace handlers::hgx {
namespace {

using namespace desk;

constexpr int32_t kIconSize = 22;
// Estimated, because the real height is known only after the window has been shown.
constexpr int32_t kTitleHeight = 28;

// The icons come from the icon theme. Link buttons have the same icons as the reader's commands for links.
struct Button {
  uint32_t command = 0;  // 0 for a separator
  const char* picture = nullptr;
};

// clang-format off
constexpr Button kButtons[] = {
    {kCmdSave, "document-save"}, {kCmdClose, "window-close"}, {},
    {kCmdSelect, "edit-select"}, {kCmdRectangle, "draw-rectangle"}, {kCmdRoundedRectangle, "draw-rectangle-rounded"},
    {kCmdEllipse, "draw-circle"}, {},
    {kCmdJumpStyle, "insert-link"}, {kCmdQueryStyle, "view-filter"}, {kCmdProgramStyle, "system-run"},
    {kCmdDataStyle, "mail-attachment"}, {kCmdObjectStyle, "viewimage"}, {kCmdNamedPopupStyle, "dialog-messages"},
    {kCmdWebStyle, "globe"}, {kCmdCommandStyle, "dialog-scripts"}, {},
    {kCmdBringToFront, "object-order-front"}, {kCmdSendToBack, "object-order-back"},
    {kCmdBringForward, "object-order-raise"}, {kCmdSendBackward, "object-order-lower"}, {},
    {kCmdAbout, "help-about"}};
// clang-format on

intptr_t ToolPalette_WindowProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  // The palette doesn't close itself. The editor must decide, because it may ask about unsaved
  // changes and the user may cancel. Without the default handling, the palette stays open until
  // then.
  if (message != WM_CLOSE) return Wnd_CallDefault(window, message, wparam, lparam);
  Wnd_Post(Wnd_GetParent(window), WM_CLOSE);
  return 0;
}

void AddButton(QToolBar* bar, const Button& button, ZWND editor) {
  // The text has two parts, separated by a line break. From "Saves the links\nSave", the button
  // gets "Save" and the accessible description is "Saves the links".
  const QString texts = ToQt(EditorResources().GetString(button.command));
  QAction* action = bar->addAction(ToIcon(Picture::FromTheme(button.picture)), texts.section('\n', 1));
  action->setData(button.command);
  QWidget* widget = bar->widgetForAction(action);
  widget->setAccessibleDescription(texts.section('\n', 0, 0));
  Wnd_SetId(Wnd_FromWidget(widget), static_cast<int32_t>(button.command));
  // Posted and not called directly, so that Qt has finished with the click before the editor opens
  // a dialog or destroys the palette.
  QObject::connect(action, &QAction::triggered, bar,
                   [editor, command = button.command] { Wnd_Post(editor, WM_COMMAND, command); });
}

ZRECT PlaceAbove(ZPOINT anchor, ZSIZE size) {
  constexpr int32_t kGap = 8;  // space for the window frame
  const ZRECT room = Desk_WorkAreaAt(anchor);
  // Example: for the anchor (500, 300) and a size of 400 x 40, the corner is (300, 252). With the
  // anchor at y = 50, it would be 2, so the space for the title bar, 28, is used instead. If the
  // palette is wider than the screen, its left edge stays visible.
  return ZRECT::FromPositionAndSize(
      {std::max(std::min(anchor.x - size.width / 2, room.right - size.width), room.left),
       std::max(anchor.y - size.height - kGap, room.top + kTitleHeight)},
      size);
}

}  // namespace

ZWND ToolPalette_Create(ZPOINT anchor, ZWND editor) {
  Wnd_RegisterClass({kPaletteClass, ToolPalette_WindowProc, SystemColor::kFace});
  const ZWND palette = Wnd_Create({.className = kPaletteClass,
                                   .text = EditorResources().GetString(msg::kPaletteTitle),
                                   .style = 0,
                                   .parent = editor,
                                   .kind = WindowKind::kTool});
  QWidget* widget = Wnd_Widget(palette);
  // The editor takes null as a failure and doesn't open.
  if (!widget) return nullptr;
  widget->setWindowFlags(Qt::Tool | Qt::CustomizeWindowHint | Qt::WindowTitleHint |
                         Qt::WindowCloseButtonHint | Qt::WindowDoesNotAcceptFocus);
  widget->setAttribute(Qt::WA_ShowWithoutActivating);
  // Qt otherwise shows tooltips only in the active window, and the palette never becomes active.
  widget->setAttribute(Qt::WA_AlwaysShowToolTips);

  auto* bar = new QToolBar(widget);
  bar->setIconSize({kIconSize, kIconSize});
  for (const Button& button : kButtons) {
    if (button.command)
      AddButton(bar, button, editor);
    else
      bar->addSeparator();
  }
  // The toolbar hasn't been shown yet, so its size must be calculated here. The window's size and
  // position depend on it.
  bar->adjustSize();
  widget->setFixedSize(bar->size());
  Wnd_Move(palette, PlaceAbove(anchor, FromQt(bar->size())));
  return palette;
}

void ToolPalette_Update(ZWND palette, const AreaModel& model) {
  const QWidget* widget = Wnd_Widget(palette);
  // The command to close destroys the editor and thus the palette, but the editor's message
  // handler still calls this function afterwards.
  if (!widget) return;
  for (QAction* action : widget->findChild<QToolBar*>()->actions()) {
    // Separators have no data, so their ID is 0 here, as in kButtons.
    const CommandState state = Hgx_UpdateCommandUI(model, action->data().toUInt());
    action->setEnabled(state.enabled);
    // Must come before setChecked, which has no effect on an action that isn't checkable. Neither
    // call emits `triggered`, so updating the palette doesn't post commands.
    action->setCheckable(state.isChecked.has_value());
    action->setChecked(state.isChecked.value_or(false));
  }
}

}  // namespace handlers::hgx
