/*
 * Draws the parts of controls, such as selections, check boxes, arrows and tabs, with the current
 * Qt style, and supplies the style's colors and sizes. A drawing function first lets
 * `RecordOrSkip` decide whether there is anything to paint. Then it usually translates the state
 * bits into a Qt style option with `MakeOption`, adds what the element needs, and passes the
 * option to `Draw`. Colors go through `GetPalette` and `GetColor`, so that printers get black on
 * white instead of the desktop's colors. Where the style's own marks don't scale, paths or a
 * scaled painter replace them.
 */
#include "platform/desk/style.h"

#include <QApplication>
#include <QComboBox>
#include <QStyleOption>
#include <QToolTip>

#include "platform/desk/desktop.h"
#include "platform/desk/drawing.h"
#include "platform/desk/drawing/surface.h"
#include "platform/desk/qt_interop.h"

namespace desk {
namespace {

// The largest arrow, in pixels, that is drawn by Qt's style. The style doesn't enlarge its arrows, so
// `DrawLargeArrow` draws larger ones.
constexpr int kMaxStyleArrowSize = 26;

// Interpolates each channel linearly: a share of 0 gives the background, 1 gives the color. For
// black on white with a share of 0.62, each channel is 1 + (0 - 1) * 0.62 = 0.38. The alpha values
// aren't used, so the result is opaque.
QColor MixColors(const QColor& background, const QColor& color, float share) {
  const auto mix = [share](float a, float b) { return a + (b - a) * share; };
  return QColor::fromRgbF(mix(background.redF(), color.redF()), mix(background.greenF(), color.greenF()),
                          mix(background.blueF(), color.blueF()));
}

// Printers and items with `kStateOnPaper` get a fixed palette that doesn't depend on the desktop's
// theme. Otherwise, the light text of a dark theme would be invisible on white paper.
QPalette GetPalette(ZDC surface, uint32_t state = 0) {
  Desk_InitializeToolkit();
  if (!Draw_IsPrinter(surface) && !(state & kStateOnPaper)) return QApplication::palette();
  QPalette paper(Qt::black, Qt::white, Qt::white, Qt::darkGray, Qt::gray, Qt::black, Qt::white, Qt::white,
                 Qt::white);
  // Without a color group, `setColor` sets all groups. The highlight is therefore the same with
  // and without the focus, and `GetColor` mixes the inactive one: 30% of light gray on white.
  paper.setColor(QPalette::Highlight, Qt::lightGray);
  paper.setColor(QPalette::HighlightedText, Qt::black);
  paper.setColor(QPalette::Link, Qt::black);
  return paper;
}

// The color groups are named explicitly here, so the palette's current group, which `MakeOption`
// sets, has no influence on the result.
QColor GetColor(const QPalette& palette, SystemColor color) {
  const auto active = [&](QPalette::ColorRole role) { return palette.color(QPalette::Active, role); };
  // Tip colors come from the palette of `QToolTip`, not from the parameter. Tips don't become the
  // active window, hence the inactive group.
  const auto tip = [](QPalette::ColorRole role) {
    return QToolTip::palette().color(QPalette::Inactive, role);
  };
  // Many palettes have the same highlight color for selections with and without the focus. But the user must
  // see where the focus is. With such a palette, selections without the focus are therefore drawn in a paler
  // color.
  const bool hasInactive =
      palette.color(QPalette::Inactive, QPalette::Highlight) != active(QPalette::Highlight);
  switch (color) {
    case SystemColor::kNone:
      break;
    case SystemColor::kWindow:
      return active(QPalette::Base);
    case SystemColor::kWindowText:
      return active(QPalette::Text);
    case SystemColor::kAlternateWindow:
      return active(QPalette::AlternateBase);
    case SystemColor::kDimText:
      return MixColors(active(QPalette::Base), active(QPalette::Text), 0.62f);
    case SystemColor::kDisabledText:
      return palette.color(QPalette::Disabled, QPalette::WindowText);
    case SystemColor::kHighlight:
      return active(QPalette::Highlight);
    case SystemColor::kHighlightText:
      return active(QPalette::HighlightedText);
    // For example, if the base is white and both groups have the highlight (0, 0, 255), red and
    // green become 1 - 0.3 = 0.7 and blue stays 1.
    case SystemColor::kInactiveHighlight:
      return hasInactive ? palette.color(QPalette::Inactive, QPalette::Highlight)
                         : MixColors(active(QPalette::Base), active(QPalette::Highlight), 0.3f);
    // Must distinguish the same cases as the background above. The paler color is close to the
    // base, so the normal text color goes with it; a white highlight text would be hard to read
    // there.
    case SystemColor::kInactiveHighlightText:
      return hasInactive ? palette.color(QPalette::Inactive, QPalette::HighlightedText)
                         : active(QPalette::Text);
    case SystemColor::kFace:
      return active(QPalette::Window);
    case SystemColor::kFaceText:
      return active(QPalette::WindowText);
    case SystemColor::kButton:
      return active(QPalette::Button);
    case SystemColor::kLight:
      return active(QPalette::Light);
    case SystemColor::kShadow:
      return MixColors(active(QPalette::Window), active(QPalette::WindowText), 0.28f);
    case SystemColor::kLink:
      return active(QPalette::Link);
    case SystemColor::kTip:
      return tip(QPalette::ToolTipBase);
    case SystemColor::kTipText:
      return tip(QPalette::ToolTipText);
  }
  return ToQColor(kNoColor);
}

// Translates only the disabled, hovered and pressed bits. Callers handle selection and focus
// themselves, because each element expresses them in a different way. `Option` must be the class
// that the style expects for the element, since styles check the option's type before they read
// its additional fields.
template <class Option = QStyleOption>
Option MakeOption(ZDC surface, const ZRECT& rect, uint32_t state) {
  Option option;
  option.rect = ToQt(rect);
  option.palette = GetPalette(surface, state);
  // Colors that the style requests without a group now come from this group.
  option.palette.setCurrentColorGroup(state & kStateDisabled ? QPalette::Disabled : QPalette::Active);
  // Set even if the item lacks the focus. `Style_DrawItem` therefore has to show a missing focus
  // through the palette.
  option.state = QStyle::State_Active;
  option.state.setFlag(QStyle::State_Enabled, !(state & kStateDisabled));
  option.state.setFlag(QStyle::State_MouseOver, state & kStateHovered);
  option.state.setFlag(QStyle::State_Sunken, state & kStatePressed);
  return option;
}

// Returns the options for drawing a divider, such as a splitter. If the rectangle is taller than it is wide,
// the divider is vertical. Qt calls this "horizontal", because the parts on both sides of the divider are
// arranged horizontally.
QStyleOption DividerOption(ZDC surface, const ZRECT& rect, uint32_t state) {
  QStyleOption option = MakeOption(surface, rect, state);
  // A rectangle of 4 x 100 gets the flag, one of 100 x 4 doesn't. A square counts as a horizontal
  // divider.
  option.state.setFlag(QStyle::State_Horizontal, rect.Height() > rect.Width());
  return option;
}

// The option is passed by reference, so a derived option keeps its additional fields. The
// `PainterState` is there because a style may leave the painter with another pen, brush or clip.
void Draw(ZDC surface, QStyle::PrimitiveElement element, const QStyleOption& option) {
  const PainterState state(surface->painter);
  QApplication::style()->drawPrimitive(element, &option, &surface->painter);
}

void Draw(ZDC surface, QStyle::ControlElement element, const QStyleOption& option) {
  const PainterState state(surface->painter);
  QApplication::style()->drawControl(element, &option, &surface->painter);
}

// Returns true if the caller must not paint: there is no surface, the rectangle is empty, or
// `RecordOperation` returned true. The null check has to come first. After a result of false,
// callers rely on a surface that isn't null and on a rectangle that isn't empty.
bool RecordOrSkip(ZDC surface, std::string_view kind, const ZRECT& rect, std::string_view detail = {}) {
  return !surface || rect.IsEmpty() || surface->RecordOperation(kind, ToQt(rect), detail);
}

// For a rectangle of 31 x 20 at the origin, the side is 20 and the left edge is (31 - 20) / 2 = 5.
// The integer division keeps the square on whole pixels.
ZRECT GetCenteredSquare(const ZRECT& rect) {
  const int32_t side = std::min(rect.Width(), rect.Height());
  return ZRECT::FromPositionAndSize(
      {rect.left + (rect.Width() - side) / 2, rect.top + (rect.Height() - side) / 2}, {side, side});
}

// Transforms the coordinates so that the largest centered square in the rectangle extends from -1 to 1.
void ToUnitSquare(ZDC surface, const ZRECT& rect) {
  // For a rectangle of 40 x 20 at the origin, half is 10 and the center is (20, 10), so the point
  // (1, -1) ends up at (30, 0). The translation must come before the scaling, or the center would
  // be multiplied too. Callers hold a `SavedState`, because the transformation remains in effect
  // after the return.
  const double half = GetCenteredSquare(rect).Width() / 2.0;
  Draw_Translate(surface, (rect.left + rect.right) / 2.0, (rect.top + rect.bottom) / 2.0);
  Draw_Scale(surface, half, half);
}

// A square of 26 still goes to the style, one of 27 doesn't. On printers the size doesn't matter:
// arrows are always drawn as paths there.
bool IsTooLargeForStyle(ZDC surface, const ZRECT& rect) {
  return surface->isPrinter || GetCenteredSquare(rect).Width() > kMaxStyleArrowSize;
}

// Styles differ in which of these roles they use for marks. Setting all three gives the mark the
// color of the item's text, also on a selection.
QStyleOption MarkOption(ZDC surface, const ZRECT& rect, uint32_t state) {
  QStyleOption option = MakeOption(surface, rect, state);
  for (const auto role : {QPalette::WindowText, QPalette::ButtonText, QPalette::Text})
    option.palette.setColor(role, ToQColor(Style_ItemTextColor(surface, state)));
  return option;
}

// The polygon points to the left, and each step of `Direction` turns it by another 90 degrees:
// left, up, right, down. The order of the enumerators therefore matters. In a square of 40, one
// unit is 20 pixels, so the arrow is 0.44 * 20 = 8.8 pixels long and 17.6 wide before it is
// turned.
void DrawLargeArrow(ZDC surface, const ZRECT& rect, Direction direction, uint32_t state) {
  const SavedState saved(surface);
  ToUnitSquare(surface, rect);
  Draw_Rotate(surface, 90.0 * static_cast<int>(direction));
  Draw_Path(surface, Path().AddPolygon({{{-0.22, 0}, {0.22, -0.44}, {0.22, 0.44}}}), {},
            {WithOpacity(Style_ItemTextColor(surface, state), 170)});
}

}  // namespace

ZCOLOR Style_Color(SystemColor color) {
  return Style_Color(nullptr, color);
}

ZCOLOR Style_Color(ZDC surface, SystemColor color) {
  return FromQt(GetColor(GetPalette(surface), color));
}

// Compares the background with its text instead of using a fixed threshold, so medium backgrounds
// are classified by their contrast. If both are equally light, the result is false.
bool Style_IsDark() {
  return ToQColor(Style_Color(SystemColor::kFace)).lightness() <
         ToQColor(Style_Color(SystemColor::kFaceText)).lightness();
}

// Asks the style on each call and keeps nothing, so a change of the style takes effect at once.
// The toolkit must be initialized first, because `QApplication::style()` is used.
int32_t Style_Metric(Metric metric) {
  Desk_InitializeToolkit();
  const QStyle& style = *QApplication::style();
  switch (metric) {
    case Metric::kBranchWidth:
      return style.pixelMetric(QStyle::PM_TreeViewIndentation);
    case Metric::kCheckBoxSize:
      return style.pixelMetric(QStyle::PM_IndicatorWidth);
    // Styles add their own margins to items, so the height is measured with a sample that has one
    // line of text and a small icon.
    case Metric::kItemHeight: {
      QStyleOptionViewItem option;
      option.features = QStyleOptionViewItem::HasDisplay | QStyleOptionViewItem::HasDecoration;
      option.text = "X";
      option.decorationSize = QSize(1, 1) * style.pixelMetric(QStyle::PM_SmallIconSize);
      return style.sizeFromContents(QStyle::CT_ItemViewItem, &option, {}).height();
    }
    case Metric::kItemMargin:
      // Qt's common style uses the same sum as the margin beside the text of an item.
      return style.pixelMetric(QStyle::PM_FocusFrameHMargin) + 1;
    case Metric::kFrameWidth:
      return style.pixelMetric(QStyle::PM_DefaultFrameWidth);
    case Metric::kScrollBarWidth:
      return style.pixelMetric(QStyle::PM_ScrollBarExtent);
    case Metric::kFieldHeight:
      // Creates a temporary combo box only to measure it, which costs more than the other metrics.
      return QComboBox().sizeHint().height();
    case Metric::kSmallIconSize:
      return style.pixelMetric(QStyle::PM_SmallIconSize);
  }
  return 0;
}

// Draws nothing, and records nothing, for an item that is neither selected nor hovered. If it is
// both, the selection determines the recorded look.
void Style_DrawItem(ZDC surface, const ZRECT& rect, uint32_t state) {
  if (!(state & (kStateSelected | kStateHovered))) return;
  const char* look = !(state & kStateSelected) ? "hovered"
                     : state & kStateFocused   ? "selected"
                                               : "selected inactive";
  if (RecordOrSkip(surface, "item", rect, look)) return;
  auto option = MakeOption<QStyleOptionViewItem>(surface, rect, state);
  option.state.setFlag(QStyle::State_Selected, state & kStateSelected);
  option.showDecorationSelected = true;
  option.viewItemPosition = QStyleOptionViewItem::OnlyOne;
  // The option always claims to be active, so the style would use the highlight for the focus.
  // Replacing this color in the palette makes the selection look inactive.
  if (!(state & kStateFocused))
    option.palette.setColor(QPalette::Highlight, GetColor(option.palette, SystemColor::kInactiveHighlight));
  Draw(surface, QStyle::PE_PanelItemViewItem, option);
}

// The order of the checks is the priority: disabled comes before paper, and paper before
// selection. The paper bit must be handled here, because `Style_Color` doesn't receive the state.
// For selected items, the choice by focus matches the background in `Style_DrawItem`.
ZCOLOR Style_ItemTextColor(ZDC surface, uint32_t state) {
  if (state & kStateDisabled) return Style_Color(surface, SystemColor::kDisabledText);
  if (state & kStateOnPaper) return kBlack;
  if (!(state & kStateSelected)) return Style_Color(surface, SystemColor::kWindowText);
  return Style_Color(
      surface, state & kStateFocused ? SystemColor::kHighlightText : SystemColor::kInactiveHighlightText);
}

void Style_DrawFocus(ZDC surface, const ZRECT& rect, uint32_t state) {
  if (RecordOrSkip(surface, "focus", rect)) return;
  auto option = MakeOption<QStyleOptionFocusRect>(surface, rect, state);
  // Some styles, such as Fusion, draw the focus frame only if the focus was changed by keyboard.
  // This flag makes the frame appear in any case.
  option.state |= QStyle::State_KeyboardFocusChange | QStyle::State_HasFocus | QStyle::State_Item;
  option.backgroundColor =
      option.palette.color(state & kStateSelected ? QPalette::Highlight : QPalette::Base);
  Draw(surface, QStyle::PE_FrameFocusRect, option);
}

// `State_Children` is what makes the style draw the mark for expanding. Large marks and those for
// printers become an arrow that points down if open and right if closed.
void Style_DrawBranch(ZDC surface, const ZRECT& rect, bool open, uint32_t state) {
  if (RecordOrSkip(surface, "branch", rect, open ? "open" : "closed")) return;
  if (IsTooLargeForStyle(surface, rect))
    return DrawLargeArrow(surface, rect, open ? Direction::kDown : Direction::kRight, state);
  QStyleOption option = MarkOption(surface, rect, state);
  option.state |= QStyle::State_Children | (open ? QStyle::State_Open : QStyle::State_None);
  Draw(surface, QStyle::PE_IndicatorBranch, option);
}

// Both arrays are indexed by `Direction` and must have the order of its enumerators, as must the
// rotation in `DrawLargeArrow`.
void Style_DrawArrow(ZDC surface, const ZRECT& rect, Direction direction, uint32_t state) {
  constexpr const char* kNames[] = {"left", "up", "right", "down"};
  constexpr QStyle::PrimitiveElement kArrows[] = {QStyle::PE_IndicatorArrowLeft, QStyle::PE_IndicatorArrowUp,
                                                  QStyle::PE_IndicatorArrowRight,
                                                  QStyle::PE_IndicatorArrowDown};
  if (RecordOrSkip(surface, "arrow", rect, kNames[static_cast<int>(direction)])) return;
  if (IsTooLargeForStyle(surface, rect)) return DrawLargeArrow(surface, rect, direction, state);
  Draw(surface, kArrows[static_cast<int>(direction)], MarkOption(surface, GetCenteredSquare(rect), state));
}

void Style_DrawCheckBox(ZDC surface, const ZRECT& rect, Check check, uint32_t state) {
  constexpr const char* kNames[] = {"off", "on", "partly"};
  constexpr QStyle::StateFlag kStates[] = {QStyle::State_Off, QStyle::State_On, QStyle::State_NoChange};
  if (RecordOrSkip(surface, "check", rect, kNames[static_cast<int>(check)])) return;
  const ZRECT box = GetCenteredSquare(rect);
  // Large check boxes are drawn at their normal size and then enlarged, so that their lines become thicker
  // too.
  const int32_t natural = Style_Metric(Metric::kCheckBoxSize);
  // If the natural size is 16, a box of 40 is drawn at 16 and enlarged by 2.5. A box of 30 is less
  // than twice as large, so it is drawn directly at 30 with a scale of 1.
  const int32_t side = box.Width() >= 2 * natural ? natural : box.Width();
  auto option = MakeOption<QStyleOptionViewItem>(surface, {0, 0, side, side}, state);
  option.state |= kStates[static_cast<int>(check)];
  // Lives until the end of the function, so the frame for dark backgrounds below is moved and
  // enlarged like the box.
  const SavedState saved(surface);
  Draw_Translate(surface, box.left, box.top);
  Draw_Scale(surface, 1.0 * box.Width() / side, 1.0 * box.Width() / side);
  Draw(surface, QStyle::PE_IndicatorItemViewItemCheck, option);
  // On a dark background, Qt's own style draws the outline in an even darker color. So draw a more visible
  // frame over it.
  if (Style_IsDark() && !surface->isPrinter && QApplication::style()->name() == "fusion")
    Draw_Frame(surface, FromQt(option.rect),
               Style_Color(state & kStateDisabled ? SystemColor::kShadow : SystemColor::kDimText));
}

// The cross covers half of the square's side. In a square of 20, one unit is 10 pixels, so the
// arms extend over 10 pixels and the line is 1.8 wide.
void Style_DrawCloseMark(ZDC surface, const ZRECT& rect, uint32_t state) {
  if (RecordOrSkip(surface, "close", rect)) return;
  const SavedState saved(surface);
  ToUnitSquare(surface, rect);
  const Path cross = Path().MoveTo({-0.5, -0.5}).LineTo({0.5, 0.5}).MoveTo({0.5, -0.5}).LineTo({-0.5, 0.5});
  Draw_Path(surface, cross,
            {.color = Style_ItemTextColor(surface, state), .width = 0.18, .cap = LineCap::kRound});
}

void Style_DrawFrame(ZDC surface, const ZRECT& rect, uint32_t state) {
  if (RecordOrSkip(surface, "panel", rect)) return;
  // `MakeOption` turns the pressed bit into `State_Sunken`, which gives the frame its sunken look
  // whatever the caller's state is.
  auto option = MakeOption<QStyleOptionFrame>(surface, rect, state | kStatePressed);
  option.state.setFlag(QStyle::State_HasFocus, state & kStateFocused);
  option.lineWidth = Style_Metric(Metric::kFrameWidth);
  option.frameShape = QFrame::StyledPanel;
  Draw(surface, QStyle::PE_Frame, option);
}

void Style_DrawSplitter(ZDC surface, const ZRECT& rect, uint32_t state) {
  if (!RecordOrSkip(surface, "splitter", rect))
    Draw(surface, QStyle::CE_Splitter, DividerOption(surface, rect, state));
}

// The state 0 means that the handle never looks hovered, pressed or disabled.
void Style_DrawGrip(ZDC surface, const ZRECT& rect) {
  if (!RecordOrSkip(surface, "grip", rect))
    Draw(surface, QStyle::PE_IndicatorToolBarHandle, DividerOption(surface, rect, 0));
}

void Style_DrawSeparator(ZDC surface, const ZRECT& rect) {
  if (!RecordOrSkip(surface, "separator", rect))
    Draw(surface, QStyle::PE_IndicatorToolBarSeparator, DividerOption(surface, rect, 0));
}

// The button is flat: at rest it has no panel, and nothing is recorded. A selected button gets
// `State_On` and others `State_Raised`; a pressed one also has `State_Sunken` from `MakeOption`.
void Style_DrawToolButton(ZDC surface, const ZRECT& rect, uint32_t state) {
  if (!(state & (kStateHovered | kStatePressed | kStateSelected)) || RecordOrSkip(surface, "button", rect))
    return;
  QStyleOption option = MakeOption(surface, rect, state);
  option.state |=
      QStyle::State_AutoRaise | (state & kStateSelected ? QStyle::State_On : QStyle::State_Raised);
  Draw(surface, QStyle::PE_PanelButtonTool, option);
}

void Style_DrawTab(ZDC surface, const ZRECT& rect, Direction direction, uint32_t state) {
  if (RecordOrSkip(surface, "tab", rect, state & kStateSelected ? "selected" : "")) return;
  // The tab is first drawn into a separate picture, because some styles rotate it around the origin, replace
  // the clip and draw outside of it.
  const double scale = surface->DeviceScale();
  // The canvas has device pixels, so that the tab stays sharp. At a scale of 1.5, a tab of 80 x 24
  // gets 120 x 36 pixels, and the scaling below lets the style still work with 80 x 24.
  const Canvas canvas(FromQt(ToQt(rect.Size()) * scale));
  if (!canvas.GetSurface()) return;
  Draw_Scale(canvas.GetSurface(), scale, scale);
  // The palette comes from the target surface, not from the canvas, so a tab for a printer keeps
  // the paper colors. The rectangle starts at the origin, because only the final `Draw_Picture`
  // moves the tab to its place.
  auto option = MakeOption<QStyleOptionTab>(surface, ZRECT::FromPositionAndSize({}, rect.Size()), state);
  option.state.setFlag(QStyle::State_Selected, state & kStateSelected);
  option.shape = direction == Direction::kDown ? QTabBar::RoundedSouth : QTabBar::RoundedNorth;
  option.position = QStyleOptionTab::OnlyOneTab;
  Draw(canvas.GetSurface(), QStyle::CE_TabBarTabShape, option);
  Draw_Picture(surface, canvas.ToPicture(), rect);
}

void Style_DrawTipPanel(ZDC surface, const ZRECT& rect) {
  if (RecordOrSkip(surface, "tip", rect)) return;
  // The fill must come first, because the translucent frame blends with it.
  Draw_Fill(surface, rect, Style_Color(SystemColor::kTip));
  Draw_Frame(surface, rect, WithOpacity(Style_Color(SystemColor::kTipText), 128));
}

}  // namespace desk
