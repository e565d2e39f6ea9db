#include "platform/desk/window_system/qt_widget_style.h"

#include <QApplication>
#include <QPainter>
#include <QProxyStyle>
#include <QStyleOption>

#include "platform/desk/picture.h"
#include "platform/desk/qt_interop.h"

namespace desk {
namespace {

// Returns the icon in the colors for the selected menu item, which has a highlighted background. Otherwise,
// Qt would use the colors for an icon under the mouse pointer, which are meant for a normal background.
QIcon GetHighlightedIcon(const QIcon& icon, const QPainter& painter, int side) {
  return icon.pixmap({side, side}, painter.device()->devicePixelRatio(), QIcon::Selected);
}

// Draws a colored line along the selected tab. Qt only makes the other tabs darker, which is hardly
// noticeable in a dark palette.
void DrawSelectedTabLine(const QStyleOptionTab& tab, QPainter& painter) {
  constexpr int kThickness = 2;
  QRect line = tab.rect.adjusted(1, 1, -1, -1);
  switch (tab.shape) {
    case QTabBar::RoundedNorth:
      line.setHeight(kThickness);
      break;
    case QTabBar::RoundedSouth:
      line.setTop(line.bottom() + 1 - kThickness);
      break;
    default:
      return;
  }
  painter.fillRect(line, tab.palette.color(QPalette::Highlight));
}

class ThemedStyle : public QProxyStyle {
 public:
  using QProxyStyle::QProxyStyle;

  QIcon standardIcon(StandardPixmap which, const QStyleOption* option, const QWidget* widget) const override {
    static constexpr std::pair<StandardPixmap, const char*> kNames[] = {
        {SP_MessageBoxCritical, "dialog-error"},
        {SP_MessageBoxWarning, "dialog-warning"},
        {SP_MessageBoxInformation, "dialog-information"},
        {SP_MessageBoxQuestion, "dialog-question"},
        {SP_ArrowBack, "go-previous"},
        {SP_ArrowForward, "go-next"},
        {SP_FileDialogToParent, "go-up"},
        {SP_FileDialogNewFolder, "folder-new"},
        {SP_FileDialogListView, "view-list-icons"},
        {SP_FileDialogDetailedView, "view-list-details"},
        {SP_ComputerIcon, "computer"},
        {SP_DriveHDIcon, "drive-harddisk"},
        {SP_DirHomeIcon, "user-home"},
        {SP_DirIcon, "folder"},
        {SP_DirLinkIcon, "folder"},
        {SP_FileIcon, "text-x-generic"},
        {SP_FileLinkIcon, "text-x-generic"},
        {SP_TitleBarMenuButton, "text-x-generic"}};
    for (const auto& [pixmap, name] : kNames) {
      if (const Picture picture = pixmap == which ? Picture::FromTheme(name) : Picture())
        return ToIcon(picture);
    }
    return QProxyStyle::standardIcon(which, option, widget);
  }

  // With a dark palette, draws a lighter outline around check boxes and radio buttons. Qt's own style always
  // uses dark outlines, so that an empty box would be invisible on a dark background.
  void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override {
    QProxyStyle::drawPrimitive(element, option, painter, widget);
    const bool isDark =
        option->palette.color(QPalette::Text).lightness() > option->palette.color(QPalette::Base).lightness();
    const bool isBox = element == PE_IndicatorCheckBox;
    if (!(isBox || element == PE_IndicatorRadioButton) || !isDark || baseStyle()->name() != "fusion") return;
    const QRectF outline = QRectF(option->rect).adjusted(0.5, 0.5, -0.5, -0.5);
    painter->save();
    painter->setPen(option->palette.color(QPalette::Disabled, QPalette::Text));
    painter->setBrush(Qt::NoBrush);
    painter->setRenderHint(QPainter::Antialiasing, !isBox);
    if (isBox)
      painter->drawRect(outline);
    else
      painter->drawEllipse(outline);
    painter->restore();
  }

  void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                   const QWidget* widget) const override {
    if (const auto* entry = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
        entry && element == CE_MenuItem && entry->state & State_Selected && !entry->icon.isNull()) {
      QStyleOptionMenuItem marked = *entry;
      marked.icon = GetHighlightedIcon(entry->icon, *painter, pixelMetric(PM_SmallIconSize, option, widget));
      return QProxyStyle::drawControl(element, &marked, painter, widget);
    }
    QProxyStyle::drawControl(element, option, painter, widget);
    if (element == CE_TabBarTabShape && option->state & State_Selected && baseStyle()->name() == "fusion")
      DrawSelectedTabLine(*static_cast<const QStyleOptionTab*>(option), *painter);
  }

  // Sets the color of the placeholder text that is displayed in an empty text field. If the palette doesn't
  // define this color, Qt uses black, even on a dark background.
  using QProxyStyle::polish;
  void polish(QWidget* widget) override {
    QProxyStyle::polish(widget);
    if (!widget->inherits("QLineEdit")) return;
    constexpr int kHalf = 128;
    QColor hint = widget->palette().color(QPalette::Text);
    hint.setAlpha(kHalf);
    QPalette palette;
    palette.setColor(QPalette::PlaceholderText, hint);
    widget->setPalette(palette.resolve(widget->palette()));
  }

  int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                QStyleHintReturn* more) const override {
    switch (hint) {
      case SH_DialogButtonBox_ButtonsHaveIcons:  // the buttons of our own dialogs have no icons either
      // If a single click activated an item, a click on the first of several files would already close the
      // file dialog.
      case SH_ItemView_ActivateItemOnSingleClick:
        return 0;
      default:
        return QProxyStyle::styleHint(hint, option, widget, more);
    }
  }
};

}  // namespace

void UseThemedStyle() {
  QApplication::setStyle(new ThemedStyle(QApplication::style()->name()));
}

}  // namespace desk
