// Calls a function when the drop-down list of a combo box closes, because Qt has no signal for this.
#include <QAbstractItemView>
#include <QComboBox>
#include <QEvent>
#include <QTimer>

#include "platform/desk/qt_interop.h"

namespace desk {
namespace {

class Watcher : public QObject {
 public:
  Watcher(QComboBox* box, std::function<void()> call) : QObject(box), call_(std::move(call)) {
    box->view()->window()->installEventFilter(this);
  }

  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() == QEvent::Hide) QTimer::singleShot(0, this, call_);
    return false;
  }

 private:
  std::function<void()> call_;
};

}  // namespace

void Wnd_OnListClosed(QComboBox* box, std::function<void()> callback) {
  new Watcher(box, std::move(callback));
}

}  // namespace desk
