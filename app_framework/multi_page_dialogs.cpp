#include "app_framework/multi_page_dialogs.h"

#include <QShortcut>
#include <QStackedWidget>
#include <QTabBar>
#include <QTabWidget>

#include "app_framework/keyboard_mnemonics.h"
#include "app_framework/program_texts_and_help.h"
#include "app_framework/strings.enu.h"
#include "platform/desk/accessibility.h"
#include "platform/desk/qt_interop.h"

namespace app_framework {
namespace {

// Moves the focus to the first control on the page. Skips radio buttons that aren't selected.
void FocusFirstControl(QWidget* page) {
  for (QWidget* next = page->nextInFocusChain(); next != page; next = next->nextInFocusChain()) {
    const auto* radio = qobject_cast<QRadioButton*>(next);
    if (page->isAncestorOf(next) && next->focusPolicy() & Qt::TabFocus && next->isEnabled() &&
        (!radio || radio->isChecked())) {
      next->setFocus(Qt::TabFocusReason);
      if (auto* field = qobject_cast<QLineEdit*>(next))
        field->selectAll();  // setFocus doesn't select the text if the field already has the focus
      return;
    }
  }
}

// Collects the texts of all visible labels, in the order in which they appear.
void CollectTexts(const QLayout* layout, QStringList& texts) {
  for (int index = 0; index < layout->count(); ++index) {
    QLayoutItem* item = layout->itemAt(index);
    if (item->layout()) CollectTexts(item->layout(), texts);
    const auto* label = qobject_cast<QLabel*>(item->widget());
    if (label && !label->isHidden()) texts += label->text().remove('&');
  }
}

}  // namespace

Page::Page(int id, uint32_t titleId, uint32_t helpTopic) : helpTopic_(helpTopic) {
  WithId(id, this)->setWindowTitle(Text(titleId));
}

PropertySheet::PropertySheet(QWidget* parent, int id, const QString& caption, const std::vector<Page*>& pages,
                             int firstPage)
    : Dialog(parent, id, caption),
      pages_(pages),
      visited_(pages.size()),
      current_(firstPage),
      tabs_(WithId(kTabs, new QTabWidget)),
      ok_(MakeOkButton()),
      apply_(Button(kApply, msg::kApply, [this] { Apply(); })) {
  for (Page* page : pages) tabs_->addTab(page, page->windowTitle());
  tabs_->setUsesScrollButtons(false);
  std::vector<Cell> buttons = {ok_, MakeCancelButton(), apply_};
  if (GetHelpTopic() != 0) buttons.push_back(MakeHelpButton());
  SetContent(Column({tabs_}), buttons);
  EnterPage(firstPage);
  FocusFirstControl(pages[firstPage]);
  for (Page* page : pages) WatchPageForChanges(page);
  apply_->setEnabled(false);
  connect(tabs_, &QTabWidget::currentChanged, this, &PropertySheet::SwitchToPage);
  // Qt handles these keys itself, but not while a combo box has the focus. The shortcuts are needed for this
  // case.
  const int count = tabs_->count();
  for (const auto& [key, step] : {std::pair("Ctrl+Tab", 1), std::pair("Ctrl+Shift+Tab", count - 1)})
    new QShortcut(QKeySequence(key), this,
                  [this, count, by = step] { SwitchToPage((current_ + by) % count); });
}

void PropertySheet::WatchPageForChanges(Page* page) {
  const auto changed = [this] { apply_->setEnabled(true); };
  for (auto* field : page->findChildren<QLineEdit*>()) connect(field, &QLineEdit::textChanged, this, changed);
  for (auto* box : page->findChildren<QAbstractButton*>())
    connect(box, &QAbstractButton::toggled, this, changed);
  for (auto* choice : page->findChildren<QComboBox*>())
    connect(choice, &QComboBox::currentIndexChanged, this, changed);
}

void PropertySheet::SwitchToPage(int index) {
  const QSignalBlocker blocker(tabs_);
  // Keep the current page visible, because OnKillActive may display a message about it.
  tabs_->setCurrentIndex(current_);
  if (!pages_[current_]->OnKillActive()) return;
  EnterPage(index);
  if (!tabs_->tabBar()->hasFocus()) FocusFirstControl(pages_[index]);
}

void PropertySheet::EnterPage(int index) {
  current_ = index;
  visited_[index] = true;
  const bool hadChanges = apply_->isEnabled();
  pages_[index]->OnSetActive();
  apply_->setEnabled(hadChanges);
  tabs_->setCurrentIndex(index);
}

bool PropertySheet::Apply() {
  if (!pages_[current_]->OnKillActive()) return false;
  for (size_t i = 0; i < pages_.size(); ++i) {
    if (visited_[i]) pages_[i]->OnApply();
  }
  // Otherwise, the focus would move from the disabled button to Help, and Enter would open the help.
  if (apply_->hasFocus()) ok_->setFocus();
  apply_->setEnabled(false);
  return applied_ = true;
}

void PropertySheet::OnOK() {
  if (Apply()) done(kOk);
}

Wizard::Wizard(QWidget* parent, int id, uint32_t bannerId, const std::vector<Page*>& pages)
    : Dialog(parent, id, {}), pages_(pages), stack_(new QStackedWidget) {
  back_ = Button(kBack, msg::kBack, [this] {
    pages_[current_]->OnWizardBack();
    EnterPage(FindNextPage(-1));
  });
  next_ = MakeOkButton(msg::kNext);
  for (Page* page : pages) stack_->addWidget(page);
  std::vector<Cell> buttons = {back_, next_, MakeCancelButton()};
  if (GetHelpTopic() != 0) buttons.push_back(MakeHelpButton());
  SetContent(Row({Banner(bannerId), stack_}), buttons);
  EnterPage(0);
}

int Wizard::FindNextPage(int direction) const {
  for (int index = current_ + direction; index >= 0 && index < std::ssize(pages_); index += direction) {
    if (!pages_[index]->IsSkipped()) return index;
  }
  return -1;
}

void Wizard::EnterPage(int index) {
  current_ = index;
  pages_[index]->OnSetActive();
  stack_->setCurrentIndex(index);
  setWindowTitle(pages_[index]->windowTitle());
  next_->setText(Text(FindNextPage(1) < 0 ? msg::kFinish : msg::kNext));
  next_->setFocus();
  back_->setEnabled(FindNextPage(-1) >= 0);
  FocusFirstControl(pages_[index]);
  AssignMnemonics(this);
  // Screen readers read the page when the focus moves into it, but not if the focused field already contains
  // text. In this case, and if the focus isn't on the page, read the labels to the user.
  const auto* field = qobject_cast<QLineEdit*>(focusWidget());
  const bool isRead = pages_[index]->isAncestorOf(focusWidget()) && !(field && !field->text().isEmpty());
  if (!isVisible() || isRead) return;
  QStringList texts;
  CollectTexts(pages_[index]->layout(), texts);
  desk::Access_Announce(desk::Wnd_FromWidget(this), desk::FromQt(texts.join('\n')));
}

void Wizard::OnOK() {
  if (!pages_[current_]->OnKillActive()) return;
  const int next = FindNextPage(1);
  if (next < 0)
    done(kOk);
  else
    EnterPage(next);
}

}  // namespace app_framework
