// Own windows as screen readers see them. A description is kept until the next turn of the loop, since one
// question of a reader is many calls; the lines are children that look themselves up in it.
#include "platform/desk/accessible.h"

#include <QAccessibleWidget>
#include <QTimer>

#include "platform/desk/toolkit.h"
#include "platform/desk/windows/application.h"
#include "platform/desk/windows/own_widget.h"

namespace desk {
namespace {

// What a window is to a reader, paired with what its lines are: a window shown as a List has
// ListItem children, for instance.
struct Roles {
  QAccessible::Role window;
  QAccessible::Role item;
};

Roles RolesOf(AccessRole role) {
  // In the order of `AccessRole`.
  constexpr Roles kRoles[] = {
      {QAccessible::Pane, QAccessible::StaticText},     {QAccessible::EditableText, QAccessible::StaticText},
      {QAccessible::List, QAccessible::ListItem},       {QAccessible::Tree, QAccessible::TreeItem},
      {QAccessible::PageTabList, QAccessible::PageTab}, {QAccessible::Graphic, QAccessible::Link},
      {QAccessible::ToolBar, QAccessible::Button}};
  // The enum value is the index, so a role added to `AccessRole` needs its row at the same
  // position.
  return kRoles[static_cast<size_t>(role)];
}

class AccessibleWindow : public QAccessibleWidget, public QAccessibleTextInterface {
 public:
  explicit AccessibleWindow(OwnWidget* widget) : QAccessibleWidget(widget) { expiry_.setSingleShot(true); }
  // The items are registered with Qt by id and point back to this window, so they have to go when
  // it does.
  ~AccessibleWindow() override {
    for (const QAccessible::Id id : items_) QAccessible::deleteAccessibleInterface(id);
  }

  // The running timer marks `info_` as current; it fires once control is back in the event loop,
  // and the next call then asks the window again. It is started before `describe` runs, so a
  // nested call gets the emptied description instead of recursing. The reference is to `info_`
  // itself, whose contents change with the next refresh.
  const AccessInfo& Info() const {
    if (expiry_.isActive()) return info_;
    expiry_.start(0);
    info_ = {};
    auto* own = dynamic_cast<OwnWidget*>(object());
    if (!own) return info_;
    // This tells `Access_Changed` that somebody has asked, and that changes are worth announcing
    // from now on.
    own->is_listened_to = true;
    if (own->describe && own->Handle()) Guarded([&] { info_ = own->describe(); });
    return info_;
  }

  bool HasFocus() const { return Wnd_GetFocus() == Wnd_FromWidget(widget()); }

  void AnnounceChanges();

  QAccessible::Role role() const override { return RolesOf(Info().role).window; }

  QString text(QAccessible::Text kind) const override {
    if (kind == QAccessible::Value) return ToQt(Info().text);
    if (kind == QAccessible::Name && !Info().name.empty()) return ToQt(Info().name);
    // A dialog's label is tied to the frame around the client area.
    if (auto* framed = dynamic_cast<FramedWidget*>(widget()->parentWidget());
        framed && kind == QAccessible::Name)
      return QAccessible::queryAccessibleInterface(framed)->text(kind);
    return QAccessibleWidget::text(kind);
  }

  QAccessible::State state() const override {
    QAccessible::State state = QAccessibleWidget::state();
    // A widget that has the focus is reported as focusable too, even if its own state doesn't say
    // so.
    state.focusable |= state.focused;
    if (Info().role != AccessRole::kDocument) return state;
    state.multiLine = state.selectableText = true;
    state.readOnly = Info().read_only;
    state.editable = !Info().read_only;
    return state;
  }

  void* interface_cast(QAccessible::InterfaceType type) override {
    // The cast is needed because the caller gets a bare pointer and turns it back into a text
    // interface, which is the second base and has an address of its own. Windows of other roles
    // don't offer their text this way.
    if (type == QAccessible::TextInterface && Info().role == AccessRole::kDocument)
      return static_cast<QAccessibleTextInterface*>(this);
    return QAccessibleWidget::interface_cast(type);
  }

  // The widgets inside it come first.
  int childCount() const override {
    return QAccessibleWidget::childCount() + static_cast<int>(Info().items.size());
  }
  QAccessibleInterface* child(int index) const override {
    const int widgets = QAccessibleWidget::childCount();
    // With two inner widgets, index 3 is the line with index 1.
    return index < widgets ? QAccessibleWidget::child(index) : Item(index - widgets);
  }
  // Comparing pointers works because `Item` returns the same registered object for an index each
  // time. Lines not asked for before are created on the way.
  int indexOfChild(const QAccessibleInterface* one) const override {
    for (int index = 0; index < childCount(); ++index)
      if (child(index) == one) return index;
    return -1;
  }
  QAccessibleInterface* focusChild() const override {
    return HasFocus() ? Item(Info().current) : QAccessibleWidget::focusChild();
  }

  // The text can be read; caret and selection are moved with the keys.
  int characterCount() const override { return static_cast<int>(Info().text.size()); }
  // `end` is exclusive: 2 and 5 give the three characters from offset 2.
  QString text(int start, int end) const override { return ToQt(Info().text).mid(start, end - start); }
  int cursorPosition() const override { return Info().caret; }
  // There is one selection or none; it is empty when caret and anchor coincide.
  int selectionCount() const override { return Info().caret != Info().anchor; }
  // The caret may be at either end. With the caret at 2 and the anchor at 6, the selection is 2 to
  // 6. An index other than 0 gives an empty range.
  void selection(int index, int* start, int* end) const override {
    *start = index == 0 ? std::min(Info().caret, Info().anchor) : 0;
    *end = index == 0 ? std::max(Info().caret, Info().anchor) : 0;
  }
  QRect characterRect(int offset) const override {
    const ZWND window = Wnd_FromWidget(widget());
    // Only the caret's place is known here; any other offset gets an empty rectangle.
    return offset == Info().caret ? ToQt(Wnd_ToScreen(window, Wnd_GetCaret(window))) : QRect();
  }
  QString attributes(int, int* start, int* end) const override {
    *start = 0;
    *end = characterCount();
    return {};
  }
  int offsetAtPoint(const QPoint&) const override { return -1; }
  void addSelection(int, int) override {}
  void removeSelection(int) override {}
  void setSelection(int, int, int) override {}
  void setCursorPosition(int) override {}
  void scrollToSubstring(int, int) override {}

 private:
  QAccessibleInterface* Item(int index) const;

  mutable AccessInfo info_;
  mutable QTimer expiry_;
  // The state at the last announcement. `info_` can't serve for this, since a reader's question
  // may have refreshed it in the meantime.
  AccessInfo announced_;
  // The position in this list is the index of the line. It grows on demand and isn't shortened
  // when the window has fewer lines.
  mutable std::vector<QAccessible::Id> items_;
};

// Holds no data of its line, only the index. If the lines change, the same object stands for
// whatever is at that index now, and it is invalid while the list is too short.
class AccessibleItem : public QAccessibleInterface {
 public:
  AccessibleItem(AccessibleWindow* window, int index) : window_(window), index_(index) {}

  bool isValid() const override { return window_->isValid() && index_ < std::ssize(window_->Info().items); }
  QObject* object() const override { return nullptr; }
  QWindow* window() const override { return window_->window(); }
  QAccessibleInterface* parent() const override { return window_; }
  QAccessibleInterface* child(int) const override { return nullptr; }
  QAccessibleInterface* childAt(int, int) const override { return nullptr; }
  int childCount() const override { return 0; }
  int indexOfChild(const QAccessibleInterface*) const override { return -1; }
  QAccessible::Role role() const override { return RolesOf(window_->Info().role).item; }
  QString text(QAccessible::Text kind) const override {
    return kind == QAccessible::Name ? ToQt(Get().name) : QString();
  }
  void setText(QAccessible::Text, const QString&) override {}
  // The description gives the rectangle relative to the window, while Qt expects screen
  // coordinates.
  QRect rect() const override { return ToQt(Get().rect).translated(window_->rect().topLeft()); }

  QAccessible::State state() const override {
    const AccessItem item = Get();
    QAccessible::State state;
    state.selectable = state.focusable = true;
    state.selected = index_ == window_->Info().current;
    state.focused = state.selected && window_->HasFocus();
    // An empty optional means that the line can't be expanded at all. It equals neither true nor
    // false, so both states below stay unset.
    state.expandable = item.expanded.has_value();
    state.expanded = item.expanded == true;
    state.collapsed = item.expanded == false;
    state.checkable = item.check.has_value();
    state.checked = item.check == Check::kOn;
    state.checkStateMixed = item.check == Check::kPartly;
    return state;
  }

 private:
  // An index past the end yields an empty item, so the callers need no check of their own.
  AccessItem Get() const { return isValid() ? window_->Info().items[index_] : AccessItem{}; }

  AccessibleWindow* window_;
  int index_;
};

QAccessibleInterface* AccessibleWindow::Item(int index) const {
  if (index < 0 || index >= std::ssize(Info().items)) return nullptr;
  // Fills the list without gaps, so that position and index agree: with two items present, asking
  // for index 4 creates 2, 3 and 4.
  while (std::ssize(items_) <= index) {
    auto* item = new AccessibleItem(const_cast<AccessibleWindow*>(this), static_cast<int>(items_.size()));
    items_.push_back(QAccessible::registerAccessibleInterface(item));
  }
  return QAccessible::accessibleInterface(items_[index]);
}

void Announce(QAccessibleEvent&& event) {
  QAccessible::updateAccessibility(&event);
}

// `current` may lie outside the list, for example when there are no lines; an empty item then
// takes part in the comparison.
AccessItem CurrentOf(const AccessInfo& info) {
  return info.current >= 0 && info.current < std::ssize(info.items) ? info.items[info.current] : AccessItem{};
}

void AccessibleWindow::AnnounceChanges() {
  // Drops the kept description, or the comparison below could be made with the state before the
  // change.
  expiry_.stop();
  const AccessInfo now = Info();
  const AccessInfo before = std::exchange(announced_, now);
  if (now.text != before.text) {
    // Only what differs, or each typed letter would be the whole page.
    const QString old_text = ToQt(before.text), new_text = ToQt(now.text);
    // The common beginning. From "cat" to "cart" it is 2 long.
    const auto start = static_cast<int>(std::ranges::mismatch(old_text, new_text).in1 - old_text.begin());
    // The common end, searched only behind the common beginning so that the two can't overlap. For
    // "cat" and "cart" it is 1, which leaves an empty old text and "r" as the new one, at position
    // 2. From "aa" to "aaa" the beginning already covers the old text, so the end is 0.
    const auto tail =
        std::mismatch(old_text.rbegin(), old_text.rend() - start, new_text.rbegin(), new_text.rend() - start)
            .first -
        old_text.rbegin();
    Announce(QAccessibleTextUpdateEvent(object(), start, old_text.mid(start).chopped(tail),
                                        new_text.mid(start).chopped(tail)));
  }
  if (now.caret != before.caret) Announce(QAccessibleTextCursorEvent(object(), now.caret));
  // A caret that merely moves, with nothing selected before or after, is no change of selection.
  // One that collapses a selection is, and is announced with an empty range.
  if ((now.caret != before.caret || now.anchor != before.anchor) &&
      (now.caret != now.anchor || before.caret != before.anchor))
    Announce(QAccessibleTextSelectionEvent(object(), std::min(now.caret, now.anchor),
                                           std::max(now.caret, now.anchor)));

  QAccessibleInterface* item = Item(now.current);
  // Changes of lines are announced only for the current one, and only while the window has the
  // focus.
  if (!item || !HasFocus()) return;
  const AccessItem old_item = CurrentOf(before), new_item = CurrentOf(now);
  QAccessible::State changed;
  changed.expanded = new_item.expanded != old_item.expanded;
  changed.checked = new_item.check != old_item.check;
  // At most one event is sent: a move to another line comes first, then a new name, then a changed
  // state. After a move, the two items are different lines, so comparing their names or states
  // would say nothing.
  if (now.current != before.current)
    Announce(QAccessibleEvent(item, QAccessible::Focus));
  else if (new_item.name != old_item.name)
    Announce(QAccessibleEvent(item, QAccessible::NameChanged));
  else if (changed.expanded || changed.checked)
    Announce(QAccessibleStateChangeEvent(item, changed));
}

QAccessibleInterface* MakeInterface(const QString&, QObject* object) {
  auto* own = dynamic_cast<OwnWidget*>(object);
  // Null leaves other objects to the interfaces that Qt finds for them elsewhere.
  return own ? new AccessibleWindow(own) : nullptr;
}

}  // namespace

void StartAccessibility() {
  QAccessible::installFactory(MakeInterface);
}

// Takes effect when the window is next asked; a description already kept is not dropped here.
void Access_Describe(ZWND window, std::function<AccessInfo()> describe) {
  if (OwnWidget* own = OwnWidget::Of(window)) own->describe = std::move(describe);
}

void Access_Changed(ZWND window) {
  OwnWidget* own = OwnWidget::Of(window);
  // Without this check, each change would build an interface and a full description even if no
  // reader had ever asked.
  if (!own || !own->is_listened_to) return;
  if (auto* seen = dynamic_cast<AccessibleWindow*>(QAccessible::queryAccessibleInterface(own)))
    seen->AnnounceChanges();
}

}  // namespace desk
