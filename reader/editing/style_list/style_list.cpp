/*
 * Implements a window that shows the styles of an infobase in a combo box or an open list. The
 * window procedure creates one object per window and keeps it as the window's data, and the public
 * functions look it up there. Events from the infobase only mark the object as outdated and post a
 * message. The list is filled again when that message arrives or when a public function is called,
 * whichever is first. Row numbers are the link between the Qt model and the vector of entries, so
 * the two are always rebuilt together.
 */
#include "reader/editing/style_list/style_list.h"

#include <QComboBox>
#include <QListView>
#include <QStandardItemModel>
#include <QVBoxLayout>
#include <algorithm>

#include "platform/code_page.h"
#include "platform/desk/dialog.h"
#include "platform/desk/font.h"
#include "platform/desk/picture.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"
#include "reader/editing/style_list/style_entries.h"

namespace reader {
namespace {

using namespace desk;

// The control posts this to itself to be updated after an infobase event.
constexpr uint32_t kUpdateMessage = WM_USER;
constexpr uint32_t kStyleEvents =
    TAV_EVENT_LEVEL | TAV_EVENT_PARA_STYLE | TAV_EVENT_CHAR_STYLE | TAV_EVENT_LINK_STYLE;
constexpr uint32_t kInfobaseEvents = TAV_EVENT_COMMITTED;
constexpr int kMaxVisibleItems = 12, kMinCharacters = 14;

QIcon GetIcon(const StyleEntry& entry) {
  const Picture picture = GetStylePicture(entry.kind);
  return ToIcon(entry.applied ? picture.WithBadge(Picture::FromTheme("checkmark")) : picture);
}

// Tells a choice from a dismissal. Opening the list sets a flag and a choice clears it, so if the
// flag is still set when the list closes, nothing was chosen.
class DropDown : public QComboBox {
 public:
  DropDown(QWidget* parent, std::function<void(int code)> report)
      : QComboBox(parent), report_(std::move(report)) {
    setMaxVisibleItems(kMaxVisibleItems);
    setMinimumContentsLength(kMinCharacters);
    // The width follows from the minimum number of characters, so a long style name doesn't widen
    // the control.
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    // Qt emits this signal only for actions of the user, even if the user picks the current entry
    // again. Selecting a row in code doesn't emit it.
    connect(this, &QComboBox::activated, this, [this] {
      isChoicePending_ = false;
      report_(kSelectionChanged);
      report_(kStyleListChosen);
    });
    Wnd_OnListClosed(this, [this] {
      if (std::exchange(isChoicePending_, false)) report_(kStyleListDismissed);
    });
  }

 private:
  void showPopup() override {
    // Set before the list opens, so that a choice made from then on can clear it.
    isChoicePending_ = true;
    QComboBox::showPopup();
  }

  std::function<void(int code)> report_;
  bool isChoicePending_ = false;
};

class CStyleList {
 public:
  // Runs before the object becomes the window's data, so no notification can reach the parent yet.
  // The list stays empty until an infobase is set.
  CStyleList(ZWND window, const WindowSpec& spec) : window_(window) {
    QWidget* wrapper = Wnd_ClientWidget(window);
    if (spec.style & kStyleListOpen) {
      MakeOpenList(wrapper);
    } else {
      box_ = new DropDown(wrapper, [window](int code) { Report(window, code); });
      box_->setModel(model_);
      if (spec.style & kStyleListCompact) box_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    }
    // The child gets the control's own number.
    Wnd_SetId(Wnd_FromWidget(Child()), spec.id);
    // This passes the model to the child, which deletes it. It has to wait until the child exists.
    model_->setParent(Child());
    wrapper->setFocusProxy(Child());
    auto* layout = new QVBoxLayout(wrapper);
    layout->setContentsMargins({});
    layout->addWidget(Child());
    SetFont(spec.param ? *static_cast<const Font*>(spec.param) : Wnd_GetFont(window));
  }
  // The registered handler holds a pointer to this object, so it must be removed first. The
  // widgets aren't deleted here, because they belong to Qt parents.
  ~CStyleList() { StopListening(); }

  // Returns the style list of a window, or null if the window isn't one. If styles have changed, updates the
  // list first.
  static CStyleList* FromWindow(ZWND window) {
    CStyleList* list = Wnd_IsClass(window, kStyleListClass) ? Wnd_GetDataAs<CStyleList>(window) : nullptr;
    // Filling the list clears the selection, so a caller that asks for it just after a style was
    // renamed finds none.
    if (list && list->isOutdated_) list->Fill();
    return list;
  }

  void SetFont(const Font& font) {
    Child()->setFont(ToQt(font));
    // The size hints depend on the font, so they are read after it has been set.
    Wnd_SetPreferredSize(window_, FromQt(Child()->sizeHint()), FromQt(Child()->minimumSizeHint()));
  }

  void SetInfobase(tagTAV* infobase, bool noEvents) {
    // The old handler must go before the new one is registered, because only one is remembered. A
    // null infobase then leaves an empty list.
    StopListening();
    infobase_ = infobase;
    if (infobase && !noEvents)
      Tav_RegisterEventHandler(infobase, kStyleEvents | kInfobaseEvents, StyleList_TavEventProc, this,
                               &handler_);
    Fill();
  }

  void SetFilter(uint32_t kinds, bool sorted) {
    if (kinds == kinds_) return;
    kinds_ = kinds;
    sorted_ = sorted;
    Fill();
  }

  const StyleEntry* GetCurSel() const {
    // If nothing is selected in the open list, value(0) gives an invalid index, whose row is -1.
    // The returned pointer is valid only until the list is filled again.
    const int row = box_ ? box_->currentIndex() : view_->selectionModel()->selectedIndexes().value(0).row();
    return row < 0 ? nullptr : &entries_[row];
  }

  bool SetCurSel(const tagTAVID* id, StyleKind kind) {
    // A null ID means row 0, unless the list is empty.
    const int row = id ? FindInList(*id, kind) : entries_.empty() ? kNoItem : 0;
    if (row != kNoItem) Select(row);
    return row != kNoItem;
  }

  bool SetApplied(const tagTAVID& id, StyleKind kind) {
    const int appliedRow = FindInList(id, kind);
    if (appliedRow == kNoItem) return false;
    for (int row = 0; row < std::ssize(entries_); ++row) {
      StyleEntry& entry = entries_[row];
      // Compares with the kind of the entry found, because the caller may have passed
      // kAnyStyleKind. Rows with the right mark are skipped: if the mark moves from row 2 to row
      // 5, only these two get a new icon.
      if (entry.kind != entries_[appliedRow].kind || entry.applied == (row == appliedRow)) continue;
      entry.applied = row == appliedRow;
      model_->item(row)->setIcon(GetIcon(entry));
    }
    return true;
  }

  bool StyleExists(std::string_view name) const {
    // The entries for "no style" are compared too, so their names count as existing.
    return std::ranges::any_of(entries_,
                               [&](auto& entry) { return platform::EqualNoCase(entry.name, name); });
  }

 private:
  // Notifies the parent that the user has selected or double-clicked an entry, for example. `window` is a
  // handle instead of a reference to this object, because Qt can keep the widgets after the object has been
  // destroyed.
  static void Report(ZWND window, int code) {
    const auto* list = Wnd_GetDataAs<CStyleList>(window);
    // There is no object while the window is being created or after it has been destroyed. The
    // flag keeps selections made in code from looking like actions of the user.
    if (!list || list->ignoresEvents_) return;
    Wnd_Send(Wnd_GetParent(window), WM_COMMAND, MakeCommandParam(Wnd_GetId(window), code),
             reinterpret_cast<intptr_t>(Wnd_FromWidget(list->Child())));
  }

  // The manager library calls this in the middle of a change. So this function only marks the list as
  // outdated, and the list is updated later.
  static void StyleList_TavEventProc(void* user, uint32_t event, uintptr_t, uintptr_t) {
    auto* list = static_cast<CStyleList*>(user);
    // A style event counts unless its remaining bits are exactly TAV_EVENT_WRITTEN.
    const bool namesChange =
        event & kStyleEvents ? (event & ~kStyleEvents) != TAV_EVENT_WRITTEN : event == TAV_EVENT_REFRESHED;
    // Only the first event of a series posts a message. After ten changes in a row, the list is
    // filled once. If a public function has filled it in the meantime, the message finds nothing
    // to do.
    if (namesChange && !std::exchange(list->isOutdated_, true)) Wnd_Post(list->window_, kUpdateMessage);
  }

  void MakeOpenList(QWidget* wrapper) {
    view_ = new QListView(wrapper);
    // The view gets its selection model here, so this must come before the connection to that
    // model below.
    view_->setModel(model_);
    view_->setEditTriggers(QListView::NoEditTriggers);
    view_->setUniformItemSizes(true);
    view_->setIconSize(QSize(1, 1) * Style_Metric(Metric::kSmallIconSize));
    // The lambdas keep the handle and not this object, for the reason given at Report.
    const ZWND window = window_;
    QObject::connect(view_->selectionModel(), &QItemSelectionModel::selectionChanged, view_,
                     [window] { Report(window, kSelectionChanged); });
    QObject::connect(view_, &QListView::doubleClicked, view_, [window] { Report(window, kDoubleClicked); });
  }

  QWidget* Child() const { return box_ ? static_cast<QWidget*>(box_) : view_; }

  void StopListening() {
    // The handler is reset to null, so a second call does nothing.
    if (handler_) Tav_UnregisterEventHandler(std::exchange(handler_, nullptr));
  }

  // The entries are read anew, so marks of applied styles are lost along with the selection.
  void Fill() {
    isOutdated_ = false;
    entries_ = EnumerateStyles(infobase_, kinds_, sorted_);
    model_->clear();
    for (const StyleEntry& entry : entries_)
      model_->appendRow(new QStandardItem(GetIcon(entry), ToQt(entry.name)));
    // A combo box selects its first row by itself when rows are added to an empty model. This
    // removes that selection.
    Select(kNoItem);
  }

  // The open list signals a changed selection even if code has changed it. The flag is set around
  // the call because the signal arrives during it.
  void Select(int row) {
    ignoresEvents_ = true;
    if (box_)
      box_->setCurrentIndex(row);
    else
      view_->setCurrentIndex(model_->index(row, 0));
    ignoresEvents_ = false;
  }

  // Returns the first match. The entries for "no style" share the zero ID, so only the kind tells
  // them apart. With kAnyStyleKind, a sorted list that has both gives the one for character
  // styles, as its kind is lower.
  int FindInList(const tagTAVID& id, StyleKind kind) const {
    const auto found = std::ranges::find_if(entries_, [&](auto& entry) {
      return entry.id == id && (kind == kAnyStyleKind || entry.kind == kind);
    });
    return found == entries_.end() ? kNoItem : static_cast<int>(found - entries_.begin());
  }

  ZWND window_;
  QStandardItemModel* model_ = new QStandardItemModel;  // owned by the child widget
  QComboBox* box_ = nullptr;                            // only one of these two is set
  QListView* view_ = nullptr;
  bool ignoresEvents_ = false;

  tagTAV* infobase_ = nullptr;
  // Null while the list doesn't listen to an infobase.
  tagTAVEVENT* handler_ = nullptr;
  uint32_t kinds_ = kCharStyleKind | kParaStyleKind | kLevelKind;
  bool sorted_ = true;
  // The entry at index n belongs to row n of the model.
  std::vector<StyleEntry> entries_;
  bool isOutdated_ = false;
};

// Owns the object from WM_CREATE to WM_DESTROY. Messages outside this time find a null pointer, so
// each case that uses it must allow for that.
intptr_t StyleListProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  auto* list = Wnd_GetDataAs<CStyleList>(window);
  switch (message) {
    case WM_CREATE:
      Wnd_SetData(window, new CStyleList(window, *reinterpret_cast<const WindowSpec*>(lparam)));
      return 0;
    case WM_DESTROY:
      // The data is cleared before the object is deleted, so a late signal from a widget finds
      // null instead of a dangling pointer.
      Wnd_SetData(window, nullptr);
      delete list;
      return 0;
    case WM_SETFONT:
      if (list && wparam) list->SetFont(*reinterpret_cast<const Font*>(wparam));
      break;
    case kUpdateMessage:
      // Called only for its side effect, which is to fill an outdated list.
      CStyleList::FromWindow(window);
      return 0;
  }
  return Wnd_CallDefault(window, message, wparam, lparam);
}

}  // namespace

// Must run before the first style list is created, because windows are created by class name.
bool StyleList_Initialize() {
  Wnd_RegisterClass({.name = kStyleListClass, .procedure = StyleListProc, .background = SystemColor::kNone});
  return true;
}

void StyleList_Terminate() {
  Wnd_UnregisterClass(kStyleListClass);
}

// Like the functions below, this does nothing if the window isn't a style list.
void StyleList_SetInfobase(ZWND window, tagTAV* infobase, bool ignoreChanges) {
  if (CStyleList* list = CStyleList::FromWindow(window)) list->SetInfobase(infobase, ignoreChanges);
}

void StyleList_SetFilter(ZWND window, uint32_t kinds, bool sorted) {
  if (CStyleList* list = CStyleList::FromWindow(window)) list->SetFilter(kinds, sorted);
}

// On failure, the output parameters keep their old values.
bool StyleList_GetCurSel(ZWND window, tagTAVID* id, StyleKind* kind, std::string* name) {
  const CStyleList* list = CStyleList::FromWindow(window);
  const StyleEntry* entry = list ? list->GetCurSel() : nullptr;
  if (!entry) return false;
  *id = entry->id;
  if (kind) *kind = entry->kind;
  if (name) *name = entry->name;
  return true;
}

bool StyleList_SetCurSel(ZWND window, const tagTAVID* id, StyleKind kind) {
  CStyleList* list = CStyleList::FromWindow(window);
  return list && list->SetCurSel(id, kind);
}

bool StyleList_SetApplied(ZWND window, const tagTAVID& id, StyleKind kind) {
  CStyleList* list = CStyleList::FromWindow(window);
  return list && list->SetApplied(id, kind);
}

bool StyleList_StyleExists(ZWND window, std::string_view name) {
  const CStyleList* list = CStyleList::FromWindow(window);
  return list && list->StyleExists(name);
}

}  // namespace reader
