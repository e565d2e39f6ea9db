// Describes custom windows to screen readers.
//
// A window's description is kept until the event loop runs again, because a screen reader makes many calls to
// find out a single thing. The lines in a list or tree are child objects, which look up their data in the
// description. Screen readers remember what they know about a child object, so a line keeps its object even
// if its position changes.
#include "platform/desk/accessibility.h"

#include <QAbstractItemView>
#include <QAccessibleWidget>
#include <QApplication>
#include <QComboBox>
#include <QMdiSubWindow>
#include <QPointer>
#include <QStackedWidget>
#include <QTimer>
#include <map>
#include <set>

#include "platform/desk/loop.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/screen_reader_announcements.h"
#include "platform/desk/system_integration/accessible_text.h"
#include "platform/desk/window_system/qt_application.h"
#include "platform/desk/window_system/widget_for_custom_windows.h"

namespace desk {
namespace {

// Tests set this to receive all announcements.
std::vector<std::string>* recorded = nullptr;

// If a list or tree has more child objects than this, those for lines that are no longer visible are deleted.
// Until then, they are kept, because screen readers compare the current line with the previous one.
constexpr size_t kMaxLines = 1000;

struct Roles {
  QAccessible::Role window;
  QAccessible::Role item;
};

Roles GetRoles(AccessRole role) {
  // In the same order as the values of `AccessRole`. The roles of the lines in lists and trees are chosen so
  // that the screen reader Orca reads them out correctly. For list items, it says whether they are checked.
  // But if a list contains list items, it says how many there are, which would only be the visible ones.
  constexpr Roles kRoles[] = {
      {QAccessible::Pane, QAccessible::StaticText},     {QAccessible::EditableText, QAccessible::StaticText},
      {QAccessible::List, QAccessible::Cell},           {QAccessible::Tree, QAccessible::ListItem},
      {QAccessible::PageTabList, QAccessible::PageTab}, {QAccessible::Graphic, QAccessible::Link},
      {QAccessible::ToolBar, QAccessible::Button}};
  return kRoles[static_cast<size_t>(role)];
}

QString FormatAttributes(const AccessRun& run) {
  QStringList parts{"font-family:" + ToQt(run.font.face), QString("font-size:%1pt").arg(run.font.size)};
  const auto addColor = [&](const char* name, ZCOLOR color) {
    if (color != kNoColor)
      parts +=
          QString("%1:rgb(%2,%3,%4)").arg(name).arg(GetRed(color)).arg(GetGreen(color)).arg(GetBlue(color));
  };
  if (run.font.bold) parts += "font-weight:bold";
  if (run.font.italic) parts += "font-style:italic";
  if (run.font.underline) parts += "text-underline-type:single";
  addColor("color", run.color);
  addColor("background-color", run.backgroundColor);
  return parts.join(';');
}

void Announce(QAccessibleEvent&& event) {
  QAccessible::updateAccessibility(&event);
}

class AccessibleWindow : public QAccessibleWidget, public AccessibleText {
 public:
  using QAccessibleWidget::widget;

  explicit AccessibleWindow(ClientWidget* widget) : QAccessibleWidget(widget) { expiry_.setSingleShot(true); }
  ~AccessibleWindow() override {
    for (const auto& [id, item] : items_) QAccessible::deleteAccessibleInterface(item);
  }

  const AccessInfo& Info() const {
    if (expiry_.isActive()) return info_;
    expiry_.start(0);
    auto* own = dynamic_cast<ClientWidget*>(object());
    if (!own || !own->getAccessInfo || !own->Handle()) return info_ = {};
    std::optional<AccessInfo> info;
    RunCatchingExceptions([&] { info = own->getAccessInfo(); });
    if (!info) return info_;
    info_ = std::move(*info);
    // Qt doesn't inform screen readers when a branch is expanded, and they don't read out when its check box
    // changes. So a line gets a different ID in each of these states. Screen readers then see a new line, and
    // read it out if it has the focus.
    std::set<uint64_t> ids;
    for (AccessItem& item : info_.items) {
      const auto check = static_cast<uint64_t>(item.check.value_or(Check::kOff));
      item.id = (item.id * 3 + check) * 2 + (item.expanded == true);
      while (!ids.insert(item.id).second) item.id += 6;
    }
    if (!std::exchange(own->isReadByScreenReader, true)) announced_ = info_;
    return info_;
  }

  bool HasFocus() const { return Wnd_GetFocus() == Wnd_FromWidget(widget()); }

  void AnnounceChanges();
  void AnnounceFocus() {
    if (!HasFocus()) return;
    QAccessibleInterface* item = Item(Info().current);
    Announce(QAccessibleEvent(item ? item : this, QAccessible::Focus));
  }

  // Screen readers only recognize that a top-level window has the focus if its role is `Window`.
  QAccessible::Role role() const override {
    const AccessRole role = Info().role;
    return role == AccessRole::kPane && widget()->isWindow() ? QAccessible::Window : GetRoles(role).window;
  }

  QString text(QAccessible::Text kind) const override {
    if (kind == QAccessible::Value) return ToQt(Info().text);
    if (kind == QAccessible::Name && !Info().name.empty()) return ToQt(Info().name);
    // If the window has a frame, the label in the dialog is linked to the frame, and not to the client area
    // inside it. So ask the frame for the name.
    if (auto* framed = dynamic_cast<FramedWidget*>(widget()->parentWidget());
        framed && kind == QAccessible::Name)
      return QAccessible::queryAccessibleInterface(framed)->text(kind);
    return QAccessibleWidget::text(kind);
  }

  QAccessible::State state() const override {
    QAccessible::State state = QAccessibleWidget::state();
    state.focusable |= state.focused;
    if (Info().role != AccessRole::kDocument) return state;
    state.multiLine = state.selectableText = true;
    state.readOnly = Info().readOnly;
    state.editable = !Info().readOnly;
    return state;
  }

  void* interface_cast(QAccessible::InterfaceType type) override {
    if (type == QAccessible::TextInterface && Info().role == AccessRole::kDocument)
      return static_cast<QAccessibleTextInterface*>(this);
    return QAccessibleWidget::interface_cast(type);
  }

  // The widgets inside the window come first, followed by the lines.
  int childCount() const override {
    return QAccessibleWidget::childCount() + static_cast<int>(Info().items.size());
  }
  QAccessibleInterface* child(int index) const override {
    const int widgets = QAccessibleWidget::childCount();
    return index < widgets ? QAccessibleWidget::child(index) : Item(index - widgets);
  }
  int indexOfChild(const QAccessibleInterface* one) const override {
    for (int index = 0; index < childCount(); ++index)
      if (child(index) == one) return index;
    return -1;
  }
  QAccessibleInterface* focusChild() const override {
    return HasFocus() ? Item(Info().current) : QAccessibleWidget::focusChild();
  }

  // Screen readers can read the text and move the caret. They can't select text, because users do this with
  // the keyboard.
  int characterCount() const override { return static_cast<int>(Info().text.size()); }
  QString text(int start, int end) const override { return ToQt(Info().text).mid(start, end - start); }
  int cursorPosition() const override { return Info().caret; }
  int selectionCount() const override { return Info().caret != Info().anchor; }
  void selection(int index, int* start, int* end) const override {
    *start = index == 0 ? std::min(Info().caret, Info().anchor) : 0;
    *end = index == 0 ? std::max(Info().caret, Info().anchor) : 0;
  }
  QRect characterRect(int offset) const override {
    const ZWND window = Wnd_FromWidget(widget());
    ZRECT rect = offset == Info().caret ? Wnd_GetCaret(window) : ZRECT();
    if (const auto* own = dynamic_cast<ClientWidget*>(object()); own && own->actions.getCharacterRect)
      RunCatchingExceptions([&] { rect = own->actions.getCharacterRect(offset); });
    return rect.IsEmpty() ? QRect() : ToQt(Wnd_ToScreen(window, rect));
  }
  QString attributes(int offset, int* start, int* end) const override {
    *start = 0;
    for (const AccessRun& run : Info().runs) {
      *end = run.end;
      if (offset < run.end) return FormatAttributes(run);
      *start = run.end;
    }
    *end = characterCount();
    return {};
  }
  int offsetAtPoint(const QPoint&) const override { return -1; }
  void addSelection(int, int) override {}
  void removeSelection(int) override {}
  void setSelection(int, int, int) override {}
  void setCursorPosition(int offset) override {
    if (const auto* own = dynamic_cast<ClientWidget*>(object()); own && own->actions.moveCaretTo)
      RunCatchingExceptions([&] { own->actions.moveCaretTo(offset); });
    // Request idle time, in which the other parts of the window are updated. After keyboard or mouse input,
    // this happens automatically.
    Loop_RequestIdleCall();
  }
  void scrollToSubstring(int, int) override {}

 private:
  QAccessibleInterface* Item(int index) const;
  void AnnounceText(const AccessInfo& before, const AccessInfo& now);
  void AnnounceItems(const AccessInfo& before, const AccessInfo& now);

  std::vector<int32_t> FindUnitStarts(Unit unit) const override {
    return unit == QAccessible::LineBoundary ? Info().lines : AccessibleText::FindUnitStarts(unit);
  }

  mutable AccessInfo info_;
  mutable QTimer expiry_;
  mutable AccessInfo announced_;
  mutable std::map<uint64_t, QAccessible::Id> items_;
};

// The base class of child objects that are not widgets.
class AccessibleChild : public QAccessibleInterface {
 public:
  explicit AccessibleChild(QWidget* owner) : owner_(owner) {}

  bool isValid() const override { return owner_; }
  QObject* object() const override { return nullptr; }
  QWindow* window() const override { return owner_ ? parent()->window() : nullptr; }
  QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(owner_); }
  QAccessibleInterface* child(int) const override { return nullptr; }
  QAccessibleInterface* childAt(int, int) const override { return nullptr; }
  int childCount() const override { return 0; }
  int indexOfChild(const QAccessibleInterface*) const override { return -1; }
  void setText(QAccessible::Text, const QString&) override {}

 private:
  const QPointer<QWidget> owner_;
};

class AccessibleItem : public AccessibleChild {
 public:
  AccessibleItem(AccessibleWindow* window, const AccessItem& item)
      : AccessibleChild(window->widget()), window_(window), item_(item) {}

  QAccessible::Role role() const override { return GetRoles(window_->Info().role).item; }
  QString text(QAccessible::Text kind) const override {
    return kind == QAccessible::Name ? ToQt(Get().name) : QString();
  }
  QRect rect() const override { return ToQt(Get().rect).translated(window_->rect().topLeft()); }

  QAccessible::State state() const override {
    const AccessItem& item = Get();
    const AccessInfo& info = window_->Info();
    QAccessible::State state;
    state.selectable = state.focusable = true;
    state.selected =
        info.current >= 0 && info.current < std::ssize(info.items) && info.items[info.current].id == item.id;
    state.focused = state.selected && window_->HasFocus();
    state.expandable = item.expanded.has_value();
    state.expanded = item.expanded == true;
    state.collapsed = item.expanded == false;
    state.checkable = item.check.has_value();
    state.checked = item.check == Check::kOn;
    state.checkStateMixed = item.check == Check::kPartly;
    return state;
  }

 private:
  // If the line is no longer visible, returns its last state without a position. Otherwise, screen readers
  // could confuse it with another line, because they assume that two objects with the same name and position
  // are the same.
  const AccessItem& Get() const {
    const std::vector<AccessItem>& items = window_->Info().items;
    const auto found = std::ranges::find(items, item_.id, &AccessItem::id);
    if (found != items.end()) return item_ = *found;
    item_.rect = {};
    return item_;
  }

  AccessibleWindow* const window_;
  mutable AccessItem item_;
};

class AccessibleNotice : public AccessibleChild {
 public:
  AccessibleNotice(QWidget* owner, const std::string& text) : AccessibleChild(owner), text_(ToQt(text)) {}

  QAccessible::Role role() const override { return QAccessible::Notification; }
  QString text(QAccessible::Text kind) const override {
    return kind == QAccessible::Name ? text_ : QString();
  }
  // The parent is the program. If it were the dialog that displays the notice, screen readers would read out
  // the dialog again before the notice.
  QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(qApp); }
  QRect rect() const override { return {}; }
  QAccessible::State state() const override { return {}; }

 private:
  const QString text_;
};

QAccessibleInterface* AccessibleWindow::Item(int index) const {
  if (index < 0 || index >= std::ssize(Info().items)) return nullptr;
  const AccessItem& item = Info().items[index];
  const auto [known, isNew] = items_.try_emplace(item.id);
  if (isNew)
    known->second = QAccessible::registerAccessibleInterface(
        new AccessibleItem(const_cast<AccessibleWindow*>(this), item));
  return QAccessible::accessibleInterface(known->second);
}

void AccessibleWindow::AnnounceChanges() {
  expiry_.stop();
  const AccessInfo now = Info();
  const AccessInfo before = std::exchange(announced_, now);
  if (now.name != before.name) Announce(QAccessibleEvent(this, QAccessible::NameChanged));
  AnnounceText(before, now);
  AnnounceItems(before, now);
}

void AccessibleWindow::AnnounceText(const AccessInfo& before, const AccessInfo& now) {
  if (now.editCount != before.editCount && now.partId == before.partId && now.text != before.text) {
    // Only announce the part that has changed. Otherwise, screen readers would read out the whole page for
    // each letter that the user types.
    const QString oldText = ToQt(before.text), newText = ToQt(now.text);
    const auto start = static_cast<int>(std::ranges::mismatch(oldText, newText).in1 - oldText.begin());
    const auto tail =
        std::mismatch(oldText.rbegin(), oldText.rend() - start, newText.rbegin(), newText.rend() - start)
            .first -
        oldText.rbegin();
    Announce(QAccessibleTextUpdateEvent(object(), start, oldText.mid(start).chopped(tail),
                                        newText.mid(start).chopped(tail)));
  }
  if (now.caret != before.caret) Announce(QAccessibleTextCursorEvent(object(), now.caret));
  if ((now.caret != before.caret || now.anchor != before.anchor) &&
      (now.caret != now.anchor || before.caret != before.anchor))
    Announce(QAccessibleTextSelectionEvent(object(), std::min(now.caret, now.anchor),
                                           std::max(now.caret, now.anchor)));
}

void AccessibleWindow::AnnounceItems(const AccessInfo& before, const AccessInfo& now) {
  const auto find = [](const AccessInfo& info, uint64_t id) {
    const auto found = std::ranges::find(info.items, id, &AccessItem::id);
    return found == info.items.end() ? nullptr : &*found;
  };
  for (int index = 0; index < std::ssize(now.items); ++index) {
    const AccessItem& item = now.items[index];
    const AccessItem* former = find(before, item.id);
    if (former && item.name != former->name)
      Announce(QAccessibleEvent(Item(index), QAccessible::NameChanged));
  }

  const auto currentId = [](const AccessInfo& info) {
    const bool hasCurrent = info.current >= 0 && info.current < std::ssize(info.items);
    return hasCurrent ? std::optional(info.items[info.current].id) : std::nullopt;
  };
  if (currentId(now) != currentId(before)) AnnounceFocus();

  if (items_.size() <= kMaxLines) return;
  std::erase_if(items_, [&](const auto& entry) {
    const bool isOld = !find(now, entry.first) && !find(before, entry.first);
    if (isOld) QAccessible::deleteAccessibleInterface(entry.second);
    return isOld;
  });
}

// Qt doesn't tell screen readers which entry in a drop-down list is selected, or when the user selects
// another one with the arrow keys. So this function makes the selected entry the description of the control,
// and announces each change.
void DescribeChoice(QComboBox* choice) {
  constexpr char kIsDescribed[] = "isDescribed";
  if (choice->isEditable() || choice->property(kIsDescribed).toBool()) return;
  choice->setProperty(kIsDescribed, true);
  choice->setAccessibleDescription(choice->currentText());
  QObject::connect(choice, &QComboBox::currentTextChanged, choice, [choice](const QString& text) {
    choice->setAccessibleDescription(text);
    if (choice->hasFocus()) Access_Announce(Wnd_FromWidget(choice), FromQt(text));
  });
}

// Describes a child window of the main window. Qt describes it as a top-level window. Screen readers then
// assume that the main window isn't active, and after a menu has closed, they no longer read out the text.
class AccessibleChildWindow : public QAccessibleWidget {
 public:
  explicit AccessibleChildWindow(QMdiSubWindow* window) : QAccessibleWidget(window, QAccessible::Grouping) {}

  QString text(QAccessible::Text kind) const override {
    return kind == QAccessible::Name ? widget()->windowTitle() : QAccessibleWidget::text(kind);
  }
};

// Returns an object that describes a page of a property sheet or wizard; null if the widget is not such a
// page or has no title. Screen readers read out the title when one of the page's controls receives the focus.
QAccessibleInterface* MakePage(QWidget* widget) {
  const bool isPage = widget && qobject_cast<QStackedWidget*>(widget->parent());
  if (!isPage || widget->windowTitle().isEmpty()) return nullptr;
  return new QAccessibleWidget(widget, QAccessible::Grouping, widget->windowTitle());
}

QAccessibleInterface* MakeInterface(const QString&, QObject* object) {
  // Call `DescribeChoice` later, because it makes Qt request the object that is still being created here.
  if (auto* choice = qobject_cast<QComboBox*>(object))
    QTimer::singleShot(0, choice, [choice] { DescribeChoice(choice); });
  if (auto* own = dynamic_cast<ClientWidget*>(object)) return new AccessibleWindow(own);
  if (auto* child = qobject_cast<QMdiSubWindow*>(object)) return new AccessibleChildWindow(child);
  QAccessibleInterface* page = MakePage(qobject_cast<QWidget*>(object));
  return page ? page : MakeAccessibleField(object);
}

// Returns the object that describes a window to screen readers. Returns null if no screen reader has queried
// the window yet.
AccessibleWindow* FindAccessibleWindow(ClientWidget* own) {
  if (!own || !own->isReadByScreenReader) return nullptr;
  return dynamic_cast<AccessibleWindow*>(QAccessible::queryAccessibleInterface(own));
}

}  // namespace

void StartAccessibility() {
  QAccessible::installFactory(MakeInterface);
}

void Access_SetDescriber(ZWND window, std::function<std::optional<AccessInfo>()> getInfo,
                         AccessActions actions) {
  ClientWidget* own = ClientWidget::FromWindow(window);
  if (!own) return;
  own->getAccessInfo = std::move(getInfo);
  own->actions = std::move(actions);
}

void Access_NotifyInfoChanged(ZWND window) {
  if (AccessibleWindow* seen = FindAccessibleWindow(ClientWidget::FromWindow(window)))
    seen->AnnounceChanges();
}

void Access_RecordAnnouncements(std::vector<std::string>* announcements) {
  recorded = announcements;
}

void Access_Announce(ZWND window, const std::string& text) {
  QWidget* const owner = Wnd_ClientWidget(window);
  if (!owner) return;
  if (recorded) recorded->push_back(text);
  static QAccessible::Id last = 0;
  auto* notice = new AccessibleNotice(owner, text);
  if (last) QAccessible::deleteAccessibleInterface(last);
  last = QAccessible::registerAccessibleInterface(notice);
  Announce(QAccessibleEvent(notice, QAccessible::ObjectShow));
}

// Announces a widget that has received the focus. This is done later, after Qt's own announcements, because
// these can be in the wrong order. If a window passes the focus on to a widget inside it, Qt announces the
// window last. For a list, Qt announces the selected line first and then the list, which makes screen readers
// forget the line.
void AnnounceFocus(QWidget* widget) {
  if (!QAccessible::isActive()) return;
  QTimer::singleShot(0, widget, [widget] {
    QAccessibleInterface* seen = QAccessible::queryAccessibleInterface(widget);
    if (auto* own = dynamic_cast<AccessibleWindow*>(seen)) return own->AnnounceFocus();
    const auto* list = qobject_cast<QAbstractItemView*>(widget);
    if (!list || !list->hasFocus() || !list->currentIndex().isValid()) return;
    const QPoint line = list->visualRect(list->currentIndex()).center();
    const QPoint onScreen = list->viewport()->mapToGlobal(line);
    if (QAccessibleInterface* cell = seen->childAt(onScreen.x(), onScreen.y()))
      Announce(QAccessibleEvent(cell, QAccessible::Focus));
  });
}

}  // namespace desk
