#include <QStatusBar>

#include "platform/desk/dialogs/standard_controls.h"
#include "platform/desk/main_window/main_window.h"
#include "platform/desk/window.h"

namespace desk {
namespace {

// A status bar that displays either several parts or a single message. The message is a label like the parts,
// because Qt's own messages disappear when the mouse pointer touches a menu.
class StatusBar : public QStatusBar {
 public:
  explicit StatusBar(QWidget* frame) : QStatusBar(frame), message_(NewLabel(true)) { message_->hide(); }

  const std::vector<std::string>& Parts() const { return texts_; }

  void SetParts(const std::vector<std::string>& texts) {
    if (texts == texts_) return;
    texts_ = texts;
    if (labels_.size() != texts.size()) {
      for (const QLabel* label : std::exchange(labels_, {})) delete label;
      for (size_t i = 0; i < texts.size(); ++i) labels_.push_back(NewLabel(i + 1 == texts.size()));
    }
    for (size_t i = 0; i < texts.size(); ++i) labels_[i]->setText(DisplayedTextToQt(texts[i]).simplified());
    ShowLabels();
  }

  void SetMessage(std::optional<std::string_view> text) {
    showsMessage_ = text.has_value();
    message_->setText(DisplayedTextToQt(text.value_or("")).simplified());
    ShowLabels();
  }

 private:
  QLabel* NewLabel(bool fillsRest) {
    constexpr int kBefore = 4, kAfter = 14;
    auto* label = new TextLabel(this, fillsRest);
    label->setContentsMargins(kBefore, 0, kAfter, 0);
    // A long text must not make the main window wider.
    label->setMinimumWidth(1);
    addWidget(label, fillsRest);
    label->lower();  // windows that the program places over the status bar must stay on top
    return label;
  }

  void ShowLabels() {
    message_->setVisible(showsMessage_);
    for (QLabel* label : labels_) label->setVisible(!showsMessage_ && !label->text().isEmpty());
  }

  QLabel* message_;
  bool showsMessage_ = false;
  std::vector<std::string> texts_;
  std::vector<QLabel*> labels_;
};

StatusBar* FindBar(ZWND frame) {
  const QWidget* window = Wnd_GetWidgetAs<MainWindow>(frame);
  return window ? static_cast<StatusBar*>(window->findChild<QStatusBar*>({}, Qt::FindDirectChildrenOnly))
                : nullptr;
}

}  // namespace

void Status_Show(ZWND frame, bool shown) {
  auto* window = Wnd_GetWidgetAs<MainWindow>(frame);
  if (!window) return;
  if (!FindBar(frame)) window->setStatusBar(new StatusBar(window));
  FindBar(frame)->setVisible(shown);
  window->ArrangeBars();
}

ZWND Status_Window(ZWND frame) {
  StatusBar* bar = FindBar(frame);
  return bar && !bar->isHidden() ? Wnd_FromWidget(bar) : nullptr;
}

void Status_SetParts(ZWND frame, const std::vector<std::string>& texts) {
  if (StatusBar* bar = FindBar(frame)) bar->SetParts(texts);
}

std::vector<std::string> Status_Parts(ZWND frame) {
  const StatusBar* bar = FindBar(frame);
  return bar ? bar->Parts() : std::vector<std::string>();
}

void Status_ShowMessage(ZWND frame, std::string_view text) {
  if (StatusBar* bar = FindBar(frame)) bar->SetMessage(text);
}

void Status_ClearMessage(ZWND frame) {
  if (StatusBar* bar = FindBar(frame)) bar->SetMessage(std::nullopt);
}

}  // namespace desk
