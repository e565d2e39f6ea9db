/*
 * Runs the modal window in which the user draws areas on a picture and gives them links. Hgx_Main
 * loads the texts, and Editor::Run then creates the window and the palette and enters the modal
 * loop. Messages arrive in Handle, which passes mouse input to the AreaModel and sends commands
 * from menus, keys and the palette through Execute. ShowState then brings the window and the
 * palette in line with the model. Changes stay in the model until DoSave passes them to the
 * picture's `save` function.
 */
#include "handlers/clickable_pictures/editor/picture_link_editor_window.h"

#include "controls/handles/resize_handles.h"
#include "handlers/clickable_pictures/editor/editor.enu.h"
#include "handlers/clickable_pictures/editor/editor_strings.h"
#include "handlers/clickable_pictures/editor/link_editing.h"
#include "handlers/clickable_pictures/editor/tool_palette.h"
#include "platform/desk/desktop.h"
#include "platform/desk/drawing.h"
#include "platform/desk/loop.h"
#include "platform/desk/menu.h"
#include "platform/desk/resources.h"
#include "platform/desk/window.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/dialog/common_dialogs.h"
#include "uikit/extension/kx.h"

namespace handlers::hgx {
namespace {

using namespace desk;

constexpr uint32_t kMenus = 20001, kKeys = 20001, kAboutDialog = 20002, kAboutPicture = 20003;
constexpr uint32_t kShown = WM_USER;  // sent to the editor as soon as its modal loop is running
// Started when the mouse button goes down and stopped when it goes up, so it fires only if the
// button is held.
constexpr uintptr_t kHoldTimer = 120;
constexpr int32_t kHoldMilliseconds = 200, kLineStep = 10;

// Draws the outline as a black line on top of a wider white one, so that it is visible on any picture.
void DrawOutline(ZDC surface, const AreaModel::Outline& outline) {
  const ZRECT& box = outline.box;
  // Moves the line to the centres of the pixels. A box from 10 to 20 gives a line from 10.5 to
  // 19.5, so the black line covers whole pixels and stays inside the box.
  const RectF line{box.left + 0.5, box.top + 0.5, box.right - 0.5, box.bottom - 0.5};
  const double radius = outline.shape == HGX_ROUNDED_RECTANGLE ? kCornerRadius : 0;
  Path path;
  if (outline.shape == HGX_POLYGON)
    path.AddPolygon(std::vector<PointF>(outline.corners.begin(), outline.corners.end()));
  else if (outline.shape == HGX_ELLIPSE)
    path.AddEllipse(line);
  else
    path.AddRect(line, radius, radius);
  Draw_Path(surface, path, {kWhite, 3});
  // Dashes mark an area without a link.
  Draw_Path(surface, path, {kBlack, 1, outline.hasLink ? Dashes::kSolid : Dashes::kDash});
}

// Returns the position and style of an editor window that covers the visible part of the picture. If a part
// of the picture isn't visible, the window gets a frame and scroll bars. They are placed around the visible
// part if the container has enough space, and otherwise cover a part of it.
WindowSpec PlaceOver(const ZRECT& picture, const ZRECT& container) {
  WindowSpec spec{.style = 0, .rect = picture.Intersected(container)};
  if (spec.rect == picture) return spec;
  // The picture may be scrolled completely out of view. The editor then covers the whole
  // container.
  if (spec.rect.IsEmpty()) spec.rect = container;
  const int32_t frame = Style_Metric(Metric::kFrameWidth), bar = Style_Metric(Metric::kScrollBarWidth);
  const ZRECT around = spec.rect.Inflated(frame, frame);
  const auto rightBar = [&] { return spec.style & WS_VSCROLL ? bar : 0; };
  const auto bottomBar = [&] { return spec.style & WS_HSCROLL ? bar : 0; };
  spec.style = WS_BORDER;
  // Repeated because one scroll bar may take up space and thus make the other one necessary.
  for (int pass = 0; pass < 3; ++pass) {
    // Each pass starts from `around` again, so the space for a scroll bar is never added twice.
    spec.rect = ZRECT{around.left, around.top, around.right + rightBar(), around.bottom + bottomBar()};
    spec.rect = spec.rect.Intersected(container.Inflated(frame, frame));
    // Example: a picture of 300 x 200 in a container of 300 x 100, with a frame of 2 and bars of
    // 16. The first pass adds the vertical bar, because 100 < 200. The container has no space
    // beside it, so the second pass finds a width of 284 < 300 and adds the horizontal bar. The
    // third pass calculates the rectangle with both.
    spec.style |= (spec.rect.Width() - 2 * frame - rightBar() < picture.Width() ? WS_HSCROLL : 0) |
                  (spec.rect.Height() - 2 * frame - bottomBar() < picture.Height() ? WS_VSCROLL : 0);
  }
  return spec;
}

// Holds the state of one editing session. The window stores a plain pointer to this object, and
// the object refers to the caller's parameters without copying them. Both must therefore outlive
// the modal loop, and Run destroys the window before it returns.
class Editor {
 public:
  explicit Editor(const LinkEditorParameters& picture)
      : picture_(picture), model_(picture.links, picture.size, Desk_DragDistance()) {}

  bool Run(ZWND container, ZPOINT corner) {
    const ZRECT shown = Wnd_ToScreen(container, ZRECT::FromPositionAndSize(corner, picture_.size));
    const ZRECT room = Wnd_ToScreen(container, Wnd_GetClientRect(container));
    const ZWND owner = Wnd_GetTopLevel(container);
    Wnd_RegisterClass({kEditorClass, Hgx_WindowProc});
    WindowSpec spec = PlaceOver(shown, room);
    spec.className = kEditorClass;
    spec.text = picture_.name;
    spec.parent = owner;
    spec.id = kEditorId;
    spec.kind = WindowKind::kFramelessTool;
    window_ = Wnd_Create(spec);
    // The palette is anchored at the middle of the window's top edge, so PlaceOver must have run
    // before.
    palette_ = window_ ? ToolPalette_Create({spec.rect.Center().x, spec.rect.top}, window_) : nullptr;
    if (palette_) {
      // From here on, messages reach Handle. Those sent earlier, while the windows were being
      // created, get the default handling, because the pointer was still null.
      Wnd_SetData(window_, this);
      // Shows the same part of the picture as the container. If the picture begins 120 pixels to
      // the left of the container, the editor starts scrolled by 120.
      ScrollTo({std::max(room.left - shown.left, 0), std::max(room.top - shown.top, 0)});
      Wnd_Post(window_, kShown);
      Loop_RunModal(window_);
    }
    Wnd_Destroy(window_);
    Wnd_Activate(owner);
    // The user may have saved links. This changes the infobase, so the program must update its commands. It
    // does so in the next idle call.
    Loop_RequestIdleCall();
    // The handle keeps its value after the window is gone, so it still tells whether the editor
    // could be opened.
    return palette_ != nullptr;
  }

 private:
  static intptr_t Hgx_WindowProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
    Editor* editor = Wnd_GetDataAs<Editor>(window);
    return editor && editor->Handle(message, wparam, lparam)
               ? 0
               : Wnd_CallDefault(window, message, wparam, lparam);
  }

  // Returns false for messages that need the default handling. Cases that end with `break` may
  // have changed the model or the selection and go on to ShowState. Cases that return true skip
  // this refresh.
  bool Handle(uint32_t message, uintptr_t wparam, intptr_t lparam) {
    switch (message) {
      case kShown:
        Wnd_Show(palette_);
        TakeFocus();
        break;
      case WM_PAINT:
        Paint(GetPaintSurface(wparam), GetPaintRect(lparam));
        return true;
      case WM_SIZE:
        // A new window size changes the largest possible position, so the current one is clamped
        // again.
        ScrollTo(scrolled_);
        return true;
      case WM_HSCROLL:
      case WM_VSCROLL:
        OnScrollBar(message == WM_HSCROLL ? Bar::kHorizontal : Bar::kVertical, wparam);
        return true;
      case WM_MOUSEWHEEL:
      case WM_MOUSEHWHEEL:
        // Turning the wheel forward gives a positive value but must scroll up, so the vertical
        // direction is reversed.
        OnWheel(message == WM_MOUSEWHEEL ? ZPOINT{0, -GetWheelDelta(wparam)}
                                         : ZPOINT{GetWheelDelta(wparam), 0});
        return true;
      case WM_MOUSEMOVE:
        model_.MoveTo(GetPointParam(lparam) + scrolled_);
        ChooseCursor(GetPointParam(lparam));
        // While no button is pressed, moving the mouse only affects the cursor, so the redraw is
        // skipped.
        if (!model_.IsPressed()) return true;
        break;
      case WM_LBUTTONDOWN:
      case WM_LBUTTONDBLCLK:
        OnButtonDown(GetPointParam(lparam) + scrolled_);
        break;
      case WM_LBUTTONUP:
        OnButtonUp();
        break;
      case WM_TIMER:
        // The timer would otherwise repeat for as long as the button is held.
        Wnd_KillTimer(window_, kHoldTimer);
        model_.OnLongPress();
        break;
      case WM_CANCELMODE:
        model_.CancelDrag();
        break;
      case WM_CONTEXTMENU:
        if (!model_.IsPressed()) ShowMenu(GetPointParam(lparam));
        break;
      case WM_KEYDOWN:
        OnKey(static_cast<uint32_t>(wparam));
        break;
      case WM_COMMAND:
        Execute(LowWord(wparam));
        break;
      case WM_CLOSE:
        Execute(kCmdClose);
        break;
      default:
        return false;
    }
    ShowState();
    return true;
  }

  void ShowState() {
    // Gives back the mouse capture from OnButtonDown, whichever message has ended the press.
    if (!model_.IsPressed() && Wnd_GetCapture() == window_) Wnd_ReleaseCapture();
    Wnd_Invalidate(window_);
    ToolPalette_Update(palette_, model_);
  }

  void TakeFocus() {
    Wnd_Activate(window_);
    Wnd_SetFocus(window_);
  }

  void Paint(ZDC surface, const ZRECT& area) const {
    Draw_Fill(surface, area, kWhite);
    picture_.paint(surface, ZPOINT{} - scrolled_, area);
    const SavedState saved(surface);
    // Outlines and handles are in picture coordinates, so the surface is shifted after the picture
    // has been painted. `saved` undoes this shift at the end. The handles come last, on top of the
    // outlines.
    Draw_Translate(surface, -scrolled_.x, -scrolled_.y);
    for (const AreaModel::Outline& outline : model_.GetOutlines()) DrawOutline(surface, outline);
    if (const auto frame = model_.GetResizeFrame())
      controls::SizeHandles_Draw(*frame, surface, kHandleSize, false);
  }

  // --- Scrolling ---

  void ScrollTo(ZPOINT wanted) {
    // Example: a picture 1000 pixels wide in a window of 400 can be scrolled to 600 at most, so a
    // wanted position of 700 becomes 600. If the picture fits, the position is 0.
    const auto settle = [&](Bar bar, int32_t position, int32_t extent, int32_t page) {
      const int32_t last = std::max(extent - page, 0);
      position = std::clamp(position, 0, last);
      Wnd_SetScrollRange(window_, bar, {0, last, page});
      Wnd_SetScrollPosition(window_, bar, position);
      return position;
    };
    const ZSIZE client = Wnd_GetClientRect(window_).Size();
    scrolled_ = {settle(Bar::kHorizontal, wanted.x, picture_.size.width, client.width),
                 settle(Bar::kVertical, wanted.y, picture_.size.height, client.height)};
    Wnd_Invalidate(window_);
  }

  void OnScrollBar(Bar bar, uintptr_t request) {
    ZPOINT wanted = scrolled_;
    // Refers to one coordinate of `wanted`, so the steps below change only the direction of this
    // bar. They needn't check the limits, because ScrollTo does.
    int32_t& position = bar == Bar::kHorizontal ? wanted.x : wanted.y;
    const ScrollRange range = Wnd_GetScrollRange(window_, bar);
    const uint32_t code = LowWord(request);
    if (code == SB_LINEUP || code == SB_LINEDOWN) position += code == SB_LINEUP ? -kLineStep : kLineStep;
    if (code == SB_PAGEUP || code == SB_PAGEDOWN) position += code == SB_PAGEUP ? -range.page : range.page;
    if (code == SB_THUMBPOSITION || code == SB_THUMBTRACK) position = GetScrollPosition(request);
    if (code == SB_TOP || code == SB_BOTTOM) position = code == SB_TOP ? range.first : range.last;
    ScrollTo(wanted);
  }

  void OnWheel(ZPOINT turn) {
    const int32_t notch = Desk_WheelLines() * kLineStep;
    // Multiplied before it is divided, so that small turns aren't lost. With 3 lines per notch, a
    // turn of kWheelNotch scrolls 30 pixels. What remains after the division is kept for the next
    // message.
    wheel_ = wheel_ + ZPOINT{turn.x * notch, turn.y * notch};
    ScrollTo(scrolled_ + ZPOINT{wheel_.x / kWheelNotch, wheel_.y / kWheelNotch});
    wheel_ = {wheel_.x % kWheelNotch, wheel_.y % kWheelNotch};
  }

  // --- Mouse and keys ---

  void ChooseCursor(ZPOINT inClient) {
    const uint32_t handle = model_.FindHandleAt(inClient + scrolled_);
    // A drawing tool shows the cross even over a resize handle. Handles matter only with the
    // selection tool.
    Wnd_SetCursor(window_, model_.Tool() != kSelectTool       ? Cursor::kCross
                           : handle == controls::kHandleFrame ? Cursor::kMove
                                                              : controls::SizeHandles_GetCursor(handle));
  }

  void OnButtonDown(ZPOINT point) {
    Wnd_SetFocus(window_);
    model_.Press(point);
    // The model may ignore the press. Capture and timer are only for a press that it has accepted,
    // and the capture makes sure that the release arrives here even outside the window.
    if (!model_.IsPressed()) return;
    Wnd_SetCapture(window_);
    Wnd_SetTimer(window_, kHoldTimer, kHoldMilliseconds);
  }

  void OnButtonUp() {
    Wnd_KillTimer(window_, kHoldTimer);
    if (!model_.Release()) return;
    Wnd_SetCursor(window_, Cursor::kArrow);
    // Must come before the dialog opens, so that the mouse capture is released and the window is
    // redrawn with the result of the drag.
    ShowState();
    EditLink(model_.LinkStyle());
  }

  void OnKey(uint32_t key) {
    // During a drag, only Escape has an effect. Other keys could otherwise change the model in the
    // middle of it.
    if (model_.IsPressed()) return key == VK_ESCAPE ? model_.CancelDrag() : void();
    // The modifiers must match exactly, so an entry for Ctrl+S doesn't react to Ctrl+Shift+S. If
    // the table can't be loaded, it counts as empty.
    for (const KeyEntry& entry :
         Res_Keys(EditorResources().GetHandle(), kKeys).value_or(std::vector<KeyEntry>()))
      if (entry.key == key && (entry.flags & ~KeyEntry::kVirtualKey) == static_cast<int>(Key_Modifiers()))
        return Execute(entry.command);
  }

  void ShowMenu(ZPOINT onScreen) {
    // This position means that the menu was opened with the keyboard. The selection then stays as
    // it is. With the mouse, the area under the pointer is selected first, so that the menu
    // applies to it.
    if (onScreen == ZPOINT{-1, -1})
      onScreen = Wnd_GetScreenRect(window_).Center();
    else
      model_.SelectAt(Wnd_FromScreen(window_, onScreen) + scrolled_);
    ShowState();
    const Menu menus = Menu_Load(EditorResources().GetHandle(), kMenus).value();
    const auto prepare = [this](Menu* items) {
      for (MenuItem& item : *items) {
        const CommandState state = Hgx_UpdateCommandUI(model_, item.id);
        item.enabled = state.enabled;
        item.mark = state.isChecked.value_or(false) ? MenuItem::kRadio : MenuItem::kNoMark;
      }
    };
    // The first menu is for a selected area, the second for none.
    Execute(
        Menu_ShowContextMenu(window_, menus.at(model_.SelectedIndex() ? 0 : 1).items, onScreen, {prepare}));
  }

  // --- Commands. Dialogs are owned by the editor window, because the palette can't take the focus back when
  // they close ---

  void Execute(uint32_t command) {
    // Needed although menus and buttons show disabled commands as such: keys come here without
    // that check, and a posted click may arrive after the state has changed.
    if (!Hgx_UpdateCommandUI(model_, command).enabled) return;
    if (const auto tool = GetTool(command)) model_.SwitchTool(*tool);
    if (const auto style = GetNewLinkType(command)) model_.SwitchLinkStyle(*style);
    if (const auto type = GetEditedLinkType(command)) EditLink(*type);
    if (const auto place = GetReorderedIndex(model_, command)) model_.MoveSelectedTo(*place);
    if (command == kCmdDelete) DoDelete();
    if (command == kCmdSave) DoSave();
    if (command == kCmdAbout)
      uikit::CAboutDlg(window_, kAboutDialog, kAboutPicture, &EditorResources()).DoModal();
    // Returns at once, because the lines at the end need the window.
    if (command == kCmdClose && MayClose()) return Wnd_Destroy(window_);
    // Skips TakeFocus, which would activate the editor again in front of the help.
    if (command == kCmdHelp) return void(uikit::HelpEx(EditorResources().GetString(msg::kHelpTopic)));
    // The command may have changed the tool or the selection while the mouse stood still.
    ChooseCursor(Wnd_FromScreen(window_, Desk_PointerPosition()));
    TakeFocus();
  }

  void EditLink(common::LinkType type) {
    if (auto link = AskForLink(window_, picture_, type, model_.SelectedLink()))
      model_.ReplaceSelected(std::move(*link));
    TakeFocus();
  }

  void DoDelete() {
    if (ShowMessage(window_, msg::kAskToDelete, kBoxYesNo | kIconQuestion) == kIdYes) model_.DeleteSelected();
  }

  // Returns true only if the links have been saved. If the object is outdated, the user must agree
  // first, and the second button is the default to avoid replacing it by accident. After a failure
  // the model still counts as modified, so closing asks again.
  bool DoSave() {
    if (picture_.isOutdated() &&
        ShowMessage(window_, msg::kAskToReplace, kBoxYesNo | kIconWarning | kDefaultSecond,
                    {picture_.name}) != kIdYes)
      return false;
    const std::optional<std::string> failure = picture_.save(model_.GetLinks());
    if (failure)
      ShowMessage(window_, msg::kCannotSave, kIconStop, {*failure});
    else
      model_.MarkSaved();
    return !failure;
  }

  // Cancelling, or choosing to save when saving fails or is declined, keeps the editor open.
  bool MayClose() {
    if (!model_.IsModified()) return true;
    const int answer =
        ShowMessage(window_, msg::kAskToSave, kBoxYesNoCancel | kIconQuestion, {picture_.name});
    return answer == kIdNo || (answer == kIdYes && DoSave());
  }

  const LinkEditorParameters& picture_;
  AreaModel model_;
  ZWND window_ = nullptr, palette_ = nullptr;
  // The point of the picture at the window's top left corner. Adding it to a point in the window
  // gives the point in the picture: 20 becomes 120 if scrolled by 100.
  ZPOINT scrolled_;
  ZPOINT wheel_;  // the part of the wheel movement that was too small to scroll by a pixel
};

}  // namespace

bool Hgx_Main(const LinkEditorParameters& picture, ZWND container, ZPOINT corner) {
  const uint32_t locale = picture.reader ? Kx_GetLocale(picture.reader) : 0;
  if (!Wnd_Exists(container) || !LoadEditorResources(locale)) return false;
  // Comes after the early return, so that it is always paired with the exit call below. The editor
  // needs the help in between.
  uikit::BrixaHelpInit({}, locale);
  const bool hasRun = Editor(picture).Run(container, corner);
  uikit::BrixaHelpExit();
  return hasRun;
}

}  // namespace handlers::hgx
