// Brings the toolkit within reach. This is for source files that work with Qt themselves, and link it; no
// header that another shared library includes may include it.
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

// Any widget gets a handle on demand, which dies with it. Null for null.
DESK_EXPORT ZWND Wnd_FromWidget(QWidget* widget);
// Null when the window is gone.
DESK_EXPORT QWidget* Wnd_Widget(ZWND window);
// The parent for Qt children of an own window. It is another widget only when there is a frame or a scroll
// bar.
DESK_EXPORT QWidget* Wnd_ClientWidget(ZWND window);
template <class Widget>
Widget* Wnd_GetWidgetAs(ZWND window) {
  return dynamic_cast<Widget*>(Wnd_Widget(window));
}

// Gives a widget of the toolkit (a dialog, the frame) a procedure and a class name. The procedure gets what
// is sent and posted, timers, and WM_SIZE, WM_MOVE, WM_SHOWWINDOW, WM_ENABLE, WM_ACTIVATE, WM_SETFOCUS,
// WM_KILLFOCUS, WM_SYSCOLORCHANGE, WM_DROPFILES, WM_DESTROY and WM_NCDESTROY. Painting, input and closing
// stay the widget's own.
DESK_EXPORT ZWND Wnd_Attach(QWidget* widget, ZWNDPROC procedure, std::string_view className = {});

// Lets `Wnd_Create`, and so a dialog's resource, make a widget of the toolkit by a class name.
using WidgetMaker = std::function<QWidget*(QWidget* parent, uint32_t style)>;
DESK_EXPORT void Wnd_RegisterWidgetClass(std::string_view name, WidgetMaker make);

// A key's usual number (keys.h), 0 when it has none; and which of Shift, Ctrl and Alt were down with it.
DESK_EXPORT uint32_t Key_FromEvent(const QKeyEvent& event);
DESK_EXPORT uint32_t Key_ModifiersFromEvent(const QKeyEvent& event);

// The label names the control, also to screen readers, and its mnemonic leads there.
DESK_EXPORT void Wnd_LinkLabel(QLabel* label, QWidget* control);

// Makes a line edit, a text edit or an editable combo box refuse, with a beep, what the code page lacks.
DESK_EXPORT void Wnd_RestrictToCodePage(QWidget* field);

// Calls `call` each time that the box's open list has closed, with a choice or without. The signal of a
// choice comes first.
DESK_EXPORT void Wnd_OnListClosed(QComboBox* box, std::function<void()> callback);

// --- Drawing ---

// The painter behind a surface, with its clip and transform. A recording has one too, whose work is not kept.
DESK_EXPORT QPainter* Draw_Painter(ZDC surface);
// Lets a widget of the toolkit draw with this layer's functions while `draw` runs.
DESK_EXPORT void Draw_WithPainter(QPainter& painter, const std::function<void(ZDC)>& draw);

DESK_EXPORT QFont ToQt(const Font& font);
DESK_EXPORT Font FromQt(const QFont& font);
// The ground behind child windows stands out a little from them, in light colours and in dark ones.
DESK_EXPORT void PaintBackground(QWidget* widget, const QRect& area);

// The icon follows the palette, and has a disabled form.
DESK_EXPORT QIcon ToIcon(const Picture& picture);
DESK_EXPORT QImage ToImage(const Picture& picture);
DESK_EXPORT Picture FromQt(const QImage& image);

// --- Texts ---

// From and to Windows-1252. What the code page lacks becomes its nearest form, or else a question mark.
DESK_EXPORT QString ToQt(std::string_view text);
DESK_EXPORT std::string FromQt(const QString& text);
// For showing a path, or a message that may hold one: well-formed multi-byte sequences are taken as UTF-8,
// other high bytes as Windows-1252.
DESK_EXPORT QString MixedToQt(std::string_view text);
// The order of names that a user sees: 2 comes before 10, and capitals make no difference.
DESK_EXPORT const QCollator& GetNameCollator();
// For a tool tip, where the toolkit would take a text that looks like HTML for that.
DESK_EXPORT QString EscapeTipText(const QString& text);

// --- Small records ---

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
