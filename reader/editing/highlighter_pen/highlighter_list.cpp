/*
 * Shows a popup list in which each highlighter of an infobase appears in its own format, and
 * reports the chosen one through a callback. The rows hold names, and the delegate and the
 * selection code turn a name into an ID when they need it. Opening the list creates the popup,
 * fills the list, measures it and then places it next to the pen. The class must have been
 * registered before that. The list keeps the infobase handle, which must stay valid while the
 * popup is open.
 */
#include "reader/editing/highlighter_pen/highlighter_list.h"

#include <QKeyEvent>
#include <QListView>
#include <QStringListModel>
#include <QStyledItemDelegate>
#include <algorithm>

#include "platform/desk/desktop.h"
#include "platform/desk/drawing.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"
#include "reader/editing/highlighter_pen/highlighter_pen.enu.h"
#include "uikit/base/for_each_name_in_infobase.h"
#include "uikit/base/locale_resources.h"

namespace reader {
namespace {

using namespace desk;

constexpr int kListId = 186, kMaxRows = 5;
// The margin around a name, where the color of the selected entry is visible.
constexpr int kMargin = 3;

// Returns the ID of the highlighter in this row, or a zero ID for the first row, which is "no highlighter".
// IDs are only looked up when they are needed, because most rows may never become visible.
tagTAVID GetId(tagTAV* infobase, const QModelIndex& index) {
  // An invalid index has row -1, so it also gives the zero ID.
  tagTAVID id{};
  if (index.row() > 0) Tav_GetHighlighterIDA(infobase, FromQt(index.data().toString()).c_str(), &id);
  return id;
}

class Delegate : public QStyledItemDelegate {
 public:
  Delegate(QObject* parent, tagTAV* infobase) : QStyledItemDelegate(parent), infobase_(infobase) {}

  QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex&) const override {
    // Two margins are for the selection color around the name and two for space inside the name's
    // box. A font height of 16 gives a row of 28 pixels and a box of 22. The view ignores no text
    // width here, because the popup is as wide as the pen.
    return {0, option.fontMetrics.height() + 4 * kMargin};
  }

  void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
    Draw_WithPainter(*painter, [&](ZDC surface) {
      // Must be drawn first. The name then covers everything except the margin with its own
      // background.
      if (option.state & QStyle::State_Selected)
        Draw_Fill(surface, FromQt(option.rect), Style_Color(SystemColor::kHighlight));
      DrawHighlighterName(surface, FromQt(option.rect.adjusted(kMargin, kMargin, -kMargin, -kMargin)),
                          FromQt(option.font), infobase_, GetId(infobase_, index));
    });
  }

 private:
  tagTAV* const infobase_;
};

class List : public QListView {
 public:
  List(ZWND popup, tagTAV* infobase, std::function<void(const tagTAVID&)> onChosen)
      : QListView(Wnd_ClientWidget(popup)),
        popup_(popup),
        infobase_(infobase),
        onChosen_(std::move(onChosen)) {
    Wnd_SetId(Wnd_FromWidget(this), kListId);
    setAccessibleName(ToQt(uikit::FastString(msg::kChooseHighlighter)));
    setItemDelegate(new Delegate(this, infobase));
    // The items of a QStringListModel are editable, so without this a double-click could start
    // editing a name.
    setEditTriggers(NoEditTriggers);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setUniformItemSizes(true);
    // Without tracking, Qt sends `entered` only while a mouse button is down, and the selection
    // wouldn't follow the mouse.
    setMouseTracking(true);
    connect(this, &QListView::entered, this, &QListView::setCurrentIndex);
    connect(this, &QListView::clicked, this, &List::Choose);
  }

  void Fill(const tagTAVID& current) {
    QStringList names{ToQt(GetHighlighterName(infobase_, {}))};
    if (tagTAVITERATOR* iterator = nullptr;
        Tav_CreateHighlighterIteratorA(infobase_, "*", &iterator) == TAV_OK)
      uikit::ForEachName(iterator, [&](const char* name) { names << ToQt(name); });
    setModel(new QStringListModel(names, this));
    // The last match is used because a highlighter could have the same name as the first row. If
    // the current highlighter is unknown, GetHighlighterName returns the text of the first row.
    const qsizetype row =
        IsNone(current) ? 0 : names.lastIndexOf(ToQt(GetHighlighterName(infobase_, current)));
    setCurrentIndex(model()->index(static_cast<int>(row), 0));
  }

  int GetPreferredHeight() const {
    // Needs the model, so `Fill` must run first. With rows of 28 pixels and a frame of 1, 8 names
    // give 5 * 28 + 2 = 142 pixels, and 2 names give 58.
    return std::min(model()->rowCount(), kMaxRows) * sizeHintForRow(0) + 2 * frameWidth();
  }

 private:
  void keyPressEvent(QKeyEvent* event) override {
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) return Choose(currentIndex());
    // Closes the list without calling `onChosen_`. Nothing may use the list after this, because it
    // belongs to the popup.
    if (event->key() == Qt::Key_Escape) return Wnd_Destroy(popup_);
    QListView::keyPressEvent(event);
  }

  void Choose(const QModelIndex& index) {
    const tagTAVID id = GetId(infobase_, index);
    // The ID and the callback are copied to local variables because destroying the popup can also
    // destroy this list, its model and its members.
    const auto onChosen = onChosen_;
    Wnd_Destroy(popup_);
    onChosen(id);
  }

  const ZWND popup_;
  tagTAV* const infobase_;
  const std::function<void(const tagTAVID&)> onChosen_;
};

// Returns the position of the list. The list is below the pen, or above it if there isn't enough space below.
ZRECT GetListRect(ZWND pen, int height) {
  const ZRECT penRect = Wnd_GetScreenRect(pen);
  // If the pen extends from 680 to 700 and the work area ends at 800, a list of 142 pixels would
  // reach 842, so its top is placed at 680 - 142 = 538.
  const int top =
      penRect.bottom + height <= Desk_WorkAreaOf(pen).bottom ? penRect.bottom : penRect.top - height;
  return {penRect.left, top, penRect.right, top + height};
}

Font GetFont(const tagTAVCHARA& format, const Font& plain) {
  FontSpec spec = plain.GetSpec();
  // A field of `format` counts only if its bit is set in the mask. Without the bit the attribute
  // is off, even if `plain` has it, whereas the typeface stays that of `plain`. The size is never
  // taken from the highlighter.
  spec.bold = format.mask & TAVCHAR_BOLD && format.bold;
  spec.italic = format.mask & TAVCHAR_ITALIC && format.italic;
  spec.underline = format.mask & TAVCHAR_UNDERLINE && format.underline;
  spec.strikeout = format.mask & TAVCHAR_STRIKEOUT && format.strikeout;
  if (format.mask & TAVCHAR_FONT) {
    spec.face = format.fontName;
    spec.characterSet = format.charSet;
    spec.family = static_cast<FontFamily>(format.fontFamily);
  }
  return Font(spec);
}

}  // namespace

bool HighlighterList_Initialize() {
  Wnd_RegisterClass({.name = kHighlighterListClass, .procedure = Wnd_CallDefault});
  return true;
}

ZWND HighlighterList_Open(ZWND pen, tagTAV* infobase, const tagTAVID& currentHighlighter,
                          std::function<void(const tagTAVID&)> onChosen) {
  const ZWND popup =
      Wnd_Create({.className = kHighlighterListClass, .style = 0, .parent = pen, .kind = WindowKind::kPopup});
  if (!popup) return nullptr;
  auto* list = new List(popup, infobase, std::move(onChosen));
  // The row height depends on the font, so it must be set before the height is measured.
  list->setFont(ToQt(Wnd_GetFont(pen)));
  list->Fill(currentHighlighter);
  Wnd_Move(popup, GetListRect(pen, list->GetPreferredHeight()));
  // Follows the move, because the client area has its final size only then.
  list->setGeometry(ToQt(Wnd_GetClientRect(popup)));
  Wnd_Show(popup);
  list->setFocus();
  // Comes last, when the list has its final size, so that a current highlighter beyond the first
  // five rows is visible.
  list->scrollTo(list->currentIndex());
  return popup;
}

std::string GetHighlighterName(tagTAV* infobase, const tagTAVID& highlighter) {
  char name[TAV_NAME_SIZE];
  const bool isKnown =
      !IsNone(highlighter) && Tav_GetHighlighterNameA(infobase, &highlighter, name) == TAV_OK;
  return isKnown ? name : uikit::FastString(msg::kNoHighlighter);
}

void DrawHighlighterName(ZDC surface, const ZRECT& box, const Font& font, tagTAV* infobase,
                         const tagTAVID& highlighter) {
  constexpr int kIndent = 4;
  // The other fields start as zero. For "no highlighter" the mask therefore stays empty, which
  // gives black text on white in the plain font.
  tagTAVCHARA format{.size = sizeof format};
  if (!IsNone(highlighter)) Tav_ReadHighlighterA(infobase, &highlighter, &format);
  const auto color = [&](uint32_t bit, uint32_t specified, ZCOLOR automatic) {
    // A color marked as special isn't a color value that can be drawn, so it is replaced by the
    // automatic color, just like one whose bit is missing.
    return format.mask & bit && !(specified & TAVCOLOR_SPECIAL) ? specified : automatic;
  };
  Draw_Fill(surface, box, color(TAVCHAR_BACKCOLOR, format.backColor, kWhite));
  // Only the text is indented. In a box from 10 to 110 the background fills the whole width and
  // the name starts at 14.
  Draw_Label(surface, GetFont(format, font), ZRECT{box.left + kIndent, box.top, box.right, box.bottom},
             GetHighlighterName(infobase, highlighter), color(TAVCHAR_TEXTCOLOR, format.textColor, kBlack),
             kEllipsis);
}

}  // namespace reader
