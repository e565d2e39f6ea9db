// Connects the window layer with Qt. This header is for source files that use Qt directly and are linked with
// Qt. Don't include it in headers that other shared libraries include.
#pragma once

#include <QColor>
#include <QFont>
#include <QIcon>
#include <QImage>
#include <QRect>
#include <QString>
#include <QWidget>
#include <functional>
#include <string>
#include <string_view>

#include "platform/desk/types.h"

class QCollator;
class QComboBox;
class QKeyEvent;
class QLabel;
class QPainter;

namespace desk {

class Font;
class Picture;

// --- Windows ---

// Returns the handle of a widget. If the widget has no handle yet, assigns one. The handle becomes invalid
// when the widget is deleted. Returns null if `widget` is null.
DESK_EXPORT ZWND Wnd_FromWidget(QWidget* widget);
// Returns null if the window no longer exists.
DESK_EXPORT QWidget* Wnd_Widget(ZWND window);
// Returns the widget to which child widgets of a custom window can be added. It only differs from
// `Wnd_Widget` if the window has a frame or scroll bars.
DESK_EXPORT QWidget* Wnd_ClientWidget(ZWND window);
template <class Widget>
Widget* Wnd_GetWidgetAs(ZWND window) {
  return dynamic_cast<Widget*>(Wnd_Widget(window));
}

// Assigns a procedure and a class name to a Qt widget, such as a dialog. The procedure receives timers, all
// messages that are sent or posted to the widget, and WM_SIZE, WM_MOVE, WM_SHOWWINDOW, WM_ENABLE,
// WM_ACTIVATE, WM_SETFOCUS, WM_KILLFOCUS, WM_SYSCOLORCHANGE, WM_DROPFILES, WM_DESTROY and WM_NCDESTROY. The
// widget itself handles painting, input and requests to close it.
DESK_EXPORT ZWND Wnd_AttachProcedure(QWidget* widget, ZWNDPROC procedure, std::string_view className = {});

// Registers a class name for a kind of Qt widget. `Wnd_Create` and dialog resources can then create such
// widgets.
using WidgetMaker = std::function<QWidget*(QWidget* parent, uint32_t style)>;
DESK_EXPORT void Wnd_RegisterWidgetClass(std::string_view name, WidgetMaker createWidget);

// `Key_FromEvent` returns the virtual-key code of a key (see keys.h), or 0 if it has none.
// `Key_ModifiersFromEvent` returns which of Shift, Ctrl and Alt were pressed with it.
DESK_EXPORT uint32_t Key_FromEvent(const QKeyEvent& event);
DESK_EXPORT uint32_t Key_ModifiersFromEvent(const QKeyEvent& event);

// Links a label to a control. Screen readers then read out the label as the name of the control, and the
// label's mnemonic sets the focus to the control.
DESK_EXPORT void Wnd_LinkLabel(QLabel* label, QWidget* control);

// Restricts a text field or an editable combo box to the characters in Windows-1252. Other characters are
// replaced with similar ones, or rejected with a beep if there is no similar one.
DESK_EXPORT void Wnd_RestrictToCodePage(QWidget* field);

// Calls `callback` whenever the drop-down list of a combo box has closed, whether or not the user selected an
// item. If the user selected one, Qt's signal for the selection comes first.
DESK_EXPORT void Wnd_OnListClosed(QComboBox* box, std::function<void()> callback);

// --- Drawing ---

// Returns the painter that draws on a surface, with the current clip and transform. If the surface is a
// recording, anything that is drawn directly with this painter isn't recorded.
DESK_EXPORT QPainter* Draw_Painter(ZDC surface);
// Calls `draw` with a surface for this painter. This allows a Qt widget to use the drawing functions of the
// window layer.
DESK_EXPORT void Draw_WithPainter(QPainter& painter, const std::function<void(ZDC)>& draw);

DESK_EXPORT QFont ToQt(const Font& font);
DESK_EXPORT Font FromQt(const QFont& font);
// Paints the area behind child windows. Its color differs slightly from that of the windows, both in light
// and in dark palettes.
DESK_EXPORT void PaintBackground(QWidget* widget, const QRect& area);

// The icon adapts to the colors of the palette, and is displayed as disabled in disabled controls.
DESK_EXPORT QIcon ToIcon(const Picture& picture);
DESK_EXPORT QImage ToImage(const Picture& picture);
DESK_EXPORT Picture FromQt(const QImage& image);

// --- Text ---

// These functions convert to and from Windows-1252. If this code page doesn't contain a character, the most
// similar one or a question mark is used instead.
DESK_EXPORT QString ToQt(std::string_view text);
DESK_EXPORT std::string FromQt(const QString& text);
// Converts text that is only displayed, such as a path or a message that may contain one. Valid multi-byte
// characters are read as UTF-8, and all other bytes as Windows-1252.
DESK_EXPORT QString DisplayedTextToQt(std::string_view text);
// Returns the sort order for names that the user sees: 2 comes before 10, and uppercase and lowercase letters
// are equal.
DESK_EXPORT const QCollator& GetNameCollator();
// Converts plain text for a Qt tool tip. Otherwise, Qt would interpret text that looks like HTML.
DESK_EXPORT QString EscapeTipText(const QString& text);

// --- Points, sizes, rectangles and colors ---

inline QPoint ToQt(ZPOINT point) {
  return {point.x, point.y};
}
inline QSize ToQt(ZSIZE size) {
  return {size.width, size.height};
}
inline QRect ToQt(const ZRECT& rect) {
  return {rect.left, rect.top, rect.Width(), rect.Height()};
}
inline QPointF ToQt(PointF point) {
  return {point.x, point.y};
}
inline QRectF ToQt(const RectF& rect) {
  return {rect.left, rect.top, rect.Width(), rect.Height()};
}
inline QColor ToQColor(ZCOLOR color) {
  return {GetRed(color), GetGreen(color), GetBlue(color), GetOpacity(color)};
}
inline ZPOINT FromQt(QPoint point) {
  return {point.x(), point.y()};
}
inline ZSIZE FromQt(QSize size) {
  return {size.width(), size.height()};
}
inline ZRECT FromQt(const QRect& rect) {
  return ZRECT::FromPositionAndSize(FromQt(rect.topLeft()), FromQt(rect.size()));
}
inline ZCOLOR FromQt(const QColor& color) {
  return WithOpacity(Rgb(color.red(), color.green(), color.blue()), color.alpha());
}

}  // namespace desk
