// Answers modal dialogs in tests. Also activates windows, which a window manager would usually do.
#include <QAbstractButton>
#include <QApplication>
#include <QColorDialog>
#include <QFileDialog>
#include <QFontDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QPointer>
#include <QPushButton>
#include <QTimer>
#include <QWindow>
#include <list>
#include <set>

#include "platform/desk/qt_interop.h"
#include "platform/desk/testing/driver_internals.h"
#include "platform/desk/testing/ui_driver.h"

namespace desk::test {
namespace {

// Shared by the functions below. `ExpectDialog` appends to `waiting` and `Answer` takes the first
// entry with the dialog's id, so answers for one id are used in the order they were added, while
// different ids may appear in any order.
struct Answers {
  std::list<std::pair<int32_t, std::function<void(ZWND)>>> waiting;
  std::set<int32_t> allowed;
  bool allowsUnexpected = false;
  std::vector<std::string> messages;
  // How many times each dialog has been displayed. This can be more than once, because a dialog can be hidden
  // and displayed again.
  std::map<const QObject*, int> showings;
};

// Deliberately never freed, so that no destructor at exit can run before the last use.
Answers& TheAnswers() {
  static auto* answers = new Answers;
  return *answers;
}

// An object name that isn't a number gives 0, so all such dialogs share that id.
int32_t GetId(QWidget* dialog) {
  if (qobject_cast<QMessageBox*>(dialog)) return kMessageBox;
  if (qobject_cast<QFileDialog*>(dialog)) return kFileDialog;
  if (qobject_cast<QColorDialog*>(dialog)) return kColorDialog;
  if (qobject_cast<QFontDialog*>(dialog)) return kFontDialog;
  return dialog->objectName().toInt();
}

std::string Describe(QWidget* dialog) {
  const auto* box = qobject_cast<QMessageBox*>(dialog);
  return (box ? "message \"" + box->text() : "dialog " + dialog->objectName() + " \"" + dialog->windowTitle())
             .toStdString() +
         "\"";
}

// The qualified call skips any override of `done` in a derived dialog, which could refuse to close
// or ask another question. `hide` covers windows that aren't a `QDialog`.
void Cancel(QWidget* window) {
  if (auto* dialog = qobject_cast<QDialog*>(window)) dialog->QDialog::done(QDialog::Rejected);
  window->hide();
}

void Answer(const QPointer<QWidget>& dialog, int showing) {
  Answers& answers = TheAnswers();
  // The dialog may have been deleted, hidden, or hidden and shown again since the timer was
  // started. In the last case, showing 1 finds the count at 2 and leaves the work to the timer of
  // showing 2.
  const auto isUp = [&] { return dialog && dialog->isVisible() && answers.showings[dialog] == showing; };
  if (!isUp()) return;
  const auto found =
      std::ranges::find(answers.waiting, GetId(dialog), [](const auto& pair) { return pair.first; });
  // A waiting answer takes precedence over `allowed`. An allowed dialog without an answer stays
  // open, because the program closes it.
  if (found == answers.waiting.end()) {
    if (answers.allowed.contains(GetId(dialog))) return;
    if (!answers.allowsUnexpected) ADD_FAILURE() << "unexpected " << Describe(dialog);
    return Cancel(dialog);
  }

  // The entry must be gone before the handler runs, because the handler can add expectations or
  // open another dialog, which enters this function again.
  const std::function<void(ZWND)> answer = std::move(found->second);
  answers.waiting.erase(found);
  ProcessPendingEvents();
  // If the dialog closed in the meantime, its answer still counts as used.
  if (!isUp()) return;
  answer(Wnd_FromWidget(dialog));
  ProcessPendingEvents();
  if (!isUp()) return;
  ADD_FAILURE() << "the handler did not close " << Describe(dialog);
  Cancel(dialog);
}

class Watcher : public QObject {
 public:
  bool eventFilter(QObject* object, QEvent* event) override {
    const QEvent::Type type = event->type();
    // Every path returns false, so the filter only observes and each event still reaches its
    // window.
    if (type != QEvent::Show && type != QEvent::Hide && type != QEvent::WindowActivate) return false;
    auto* window = qobject_cast<QWidget*>(object);
    if (!window || !window->isWindow() || (type == QEvent::Show && event->spontaneous())) return false;

    // The show event arrives before a modal dialog has started its own event loop, so the answer
    // is postponed until events are handled again. The number of this showing is fixed now, not
    // when the timer fires.
    if (type == QEvent::Show && window->isModal())
      QTimer::singleShot(0, this, [dialog = QPointer(window), showing = ++TheAnswers().showings[window]] {
        Answer(dialog, showing);
      });
    if (type == QEvent::Hide) QTimer::singleShot(0, this, [this] { ActivateLastShown(); });
    // Keeps the list ordered from the least to the most recently activated window, without
    // duplicates. Popups are left out, so they are never activated again from here.
    if (type == QEvent::WindowActivate && window->windowType() != Qt::Popup) {
      std::erase_if(activated_, [&](const auto& one) { return !one || one == window; });
      activated_.emplace_back(window);
    }
    return false;
  }

 private:
  // With A activated and then dialog B, the list is A, B. When B is hidden it is dropped, and A
  // becomes active again.
  void ActivateLastShown() {
    const QWindow* active = QApplication::focusWindow();
    if (active && active->isVisible()) return;
    std::erase_if(activated_, [](const auto& one) {
      return !one || !one->isVisible() || one->windowHandle()->flags() & Qt::WindowDoesNotAcceptFocus;
    });
    if (!activated_.empty()) activated_.back()->windowHandle()->requestActivate();
  }

  std::vector<QPointer<QWidget>> activated_;
};

}  // namespace

void WatchDialogs() {
  static auto* watcher = new Watcher;
  // Installing the same filter again only moves it to the front, so repeated calls don't handle
  // events twice.
  qApp->installEventFilter(watcher);
  TheAnswers() = {};
}

void CheckAnswersWereUsed() {
  // The exchange empties the queue, so each leftover is reported once.
  for (const auto& [number, answer] : std::exchange(TheAnswers().waiting, {}))
    ADD_FAILURE() << (number == kMessageBox ? "a message" : "dialog " + std::to_string(number))
                  << " was expected, but did not appear";
}

void ExpectDialog(int32_t id, std::function<void(ZWND)> handler) {
  TheAnswers().waiting.emplace_back(id, std::move(handler));
}

void AllowUnexpectedDialogs(bool allow) {
  TheAnswers().allowsUnexpected = allow;
}

void AllowDialog(int32_t id) {
  TheAnswers().allowed.insert(id);
}

void ExpectMessageBox(std::string buttonToClick) {
  ExpectDialog(kMessageBox, [buttonToClick](ZWND window) {
    const auto* box = Wnd_GetWidgetAs<QMessageBox>(window);
    // The text is kept before a button is looked up, so it is available even if the button is
    // missing.
    TheAnswers().messages.push_back(FromQt(box->text()));
    if (buttonToClick.empty())
      return (box->defaultButton() ? box->defaultButton() : box->buttons().first())->click();
    // `text()` returns a copy, so removing the "&" doesn't change the button: "&Yes" is compared
    // as "Yes".
    for (QAbstractButton* one : box->buttons())
      if (one->text().remove('&') == ToQt(buttonToClick)) return one->click();
    ADD_FAILURE() << "the message has no button \"" << buttonToClick << "\"";
  });
}

std::vector<std::string> GetMessageBoxTexts() {
  return TheAnswers().messages;
}

void ExpectFileDialog(std::string path) {
  ExpectDialog(kFileDialog, [path](ZWND window) {
    QDialog* dialog = Wnd_GetWidgetAs<QDialog>(window);
    auto* name = dialog->findChild<QLineEdit*>("fileNameEdit");
    // The name field exists in Qt's own file dialog. Without it, the dialog is cancelled as for an
    // empty path.
    if (path.empty() || !name) return dialog->reject();
    name->setText(QString::fromStdString(path));
    // `accept` may keep the dialog open if it doesn't like the path. `Answer` then reports that
    // and cancels it.
    dialog->accept();
  });
}

}  // namespace desk::test
