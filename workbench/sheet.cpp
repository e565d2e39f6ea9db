/*
 * Two dialogs built on pages: one keeps them under tabs, the other shows them in sequence. In
 * both, current_ is the index of the page in use and changes through Enter, which lets the page
 * prepare itself before it is brought to the front. Moving to another tab, applying and going
 * forward first ask the current page with OnKillActive, and a refusal leaves everything as it was.
 * Going back in the wizard does not ask.
 */
#include "workbench/sheet.h"

#include <QShortcut>
#include <QStackedWidget>
#include <QTabBar>
#include <QTabWidget>

#include "platform/desk/accessible.h"
#include "platform/desk/toolkit.h"
#include "workbench/mnemonics.h"
#include "workbench/strings.enu.h"

namespace workbench {
namespace {

// Of radio buttons, the one that is checked.
void FocusFirstControl(QWidget* page) {
  // The focus chain is a ring through the whole window, so the walk ends when it is back at the
  // page, and widgets outside the page are passed over. If nothing qualifies, the focus stays
  // where it was.
  for (QWidget* next = page->nextInFocusChain(); next != page; next = next->nextInFocusChain()) {
    const auto* radio = qobject_cast<QRadioButton*>(next);
    if (page->isAncestorOf(next) && next->focusPolicy() & Qt::TabFocus && next->isEnabled() &&
        (!radio || radio->isChecked())) {
      next->setFocus(Qt::TabFocusReason);
      if (auto* field = qobject_cast<QLineEdit*>(next)) field->selectAll();  // it may have had the focus
      return;
    }
  }
}

// In their order.
void CollectTexts(const QLayout* layout, QStringList& texts) {
  for (int index = 0; index < layout->count(); ++index) {
    QLayoutItem* item = layout->itemAt(index);
    if (item->layout()) CollectTexts(item->layout(), texts);
    const auto* label = qobject_cast<QLabel*>(item->widget());
    // text() returns a copy, so the label keeps its mark.
    if (label && !label->isHidden()) texts += label->text().remove('&');
  }
}

}  // namespace

Page::Page(int number, uint32_t title, uint32_t help) : help_(help) {
  Numbered(number, this)->setWindowTitle(Text(title));
}

PropertySheet::PropertySheet(QWidget* parent, int number, const QString& caption,
                             const std::vector<Page*>& pages, int first)
    : Dialog(parent, number, caption),
      pages_(pages),
      seen_(pages.size()),
      current_(first),
      tabs_(Numbered(kTabs, new QTabWidget)),
      apply_(Button(kApply, msg::kApply, [this] { Apply(); })) {
  for (Page* page : pages) tabs_->addTab(page, page->windowTitle());
  tabs_->setUsesScrollButtons(false);
  std::vector<Cell> buttons = {OkButton(), CancelButton(), apply_};
  // This asks the first page shown, so that page alone decides whether there is a Help button.
  if (GetHelpTopic() != 0) buttons.push_back(HelpButton());
  SetContent(Column({tabs_}), buttons);
  Enter(first);
  FocusFirstControl(pages[first]);
  for (Page* page : pages) WatchChanges(page);
  // Enter puts back whatever state it found, so the button has to be turned off here, after the
  // first page is filled.
  apply_->setEnabled(false);
  // Connected last, because adding tabs and entering the first page also change the index.
  connect(tabs_, &QTabWidget::currentChanged, this, &PropertySheet::Turn);
  // The toolkit's own handling of these keys does not reach past a choice list.
  const int count = tabs_->count();
  // Adding count - 1 steps back without a negative remainder: with 3 tabs, from 0, (0 + 2) % 3 is
  // 2.
  for (const auto& [key, step] : {std::pair("Ctrl+Tab", 1), std::pair("Ctrl+Shift+Tab", count - 1)})
    new QShortcut(QKeySequence(key), this, [this, count, by = step] { Turn((current_ + by) % count); });
}

void PropertySheet::WatchChanges(Page* page) {
  const auto changed = [this] { apply_->setEnabled(true); };
  for (auto* field : page->findChildren<QLineEdit*>()) connect(field, &QLineEdit::textChanged, this, changed);
  for (auto* box : page->findChildren<QAbstractButton*>())
    connect(box, &QAbstractButton::toggled, this, changed);
  for (auto* choice : page->findChildren<QComboBox*>())
    connect(choice, &QComboBox::currentIndexChanged, this, changed);
}

void PropertySheet::Turn(int wanted) {
  // A click has already moved the tab when this runs. The blocker lasts to the end of the method,
  // so neither the move back nor the one in Enter calls Turn again.
  const QSignalBlocker blocker(tabs_);
  tabs_->setCurrentIndex(current_);  // what the page has to say is said in front of it
  if (!pages_[current_]->OnKillActive()) return;
  Enter(wanted);
  if (!tabs_->tabBar()->hasFocus()) FocusFirstControl(pages_[wanted]);
}

void PropertySheet::Enter(int index) {
  current_ = index;
  seen_[index] = true;
  // Filling fields in OnSetActive emits the same signals as the user's typing, so the earlier
  // state is kept and restored.
  const bool hadChanges = apply_->isEnabled();
  pages_[index]->OnSetActive();
  apply_->setEnabled(hadChanges);
  tabs_->setCurrentIndex(index);
}

bool PropertySheet::Apply() {
  // Only the current page is asked, since the others agreed when they were left.
  if (!pages_[current_]->OnKillActive()) return false;
  for (size_t i = 0; i < pages_.size(); ++i) {
    if (seen_[i]) pages_[i]->OnApply();
  }
  // After the loop, as a page that alters its fields in OnApply would enable the button again.
  apply_->setEnabled(false);
  return applied_ = true;
}

void PropertySheet::OnOK() {
  if (Apply()) done(kOk);
}

Wizard::Wizard(QWidget* parent, int number, uint32_t banner, const std::vector<Page*>& pages)
    : Dialog(parent, number, {}), pages_(pages), stack_(new QStackedWidget) {
  back_ = Button(kBack, msg::kBack, [this] {
    pages_[current_]->OnWizardBack();
    // Looked up after OnWizardBack, so that what the page changes there can affect which pages are
    // skipped.
    Enter(Neighbour(-1));
  });
  next_ = OkButton(msg::kNext);
  for (Page* page : pages) stack_->addWidget(page);
  std::vector<Cell> buttons = {back_, next_, CancelButton()};
  if (GetHelpTopic() != 0) buttons.push_back(HelpButton());
  SetContent(Row({Banner(banner), stack_}), buttons);
  Enter(0);
}

int Wizard::Neighbour(int step) const {
  // With 4 pages, current_ 1 and page 2 skipped, a step of 1 gives 3; from 3 it gives -1.
  for (int index = current_ + step; index >= 0 && index < std::ssize(pages_); index += step) {
    if (!pages_[index]->IsSkipped()) return index;
  }
  return -1;
}

void Wizard::Enter(int index) {
  current_ = index;
  // Comes first because the page may change its title, its labels or which pages are skipped, all
  // of which are read below.
  pages_[index]->OnSetActive();
  stack_->setCurrentIndex(index);
  setWindowTitle(pages_[index]->windowTitle());
  next_->setText(Text(Neighbour(1) < 0 ? msg::kFinish : msg::kNext));
  // The fallback for a page without a usable control, set before Back may lose the focus by being
  // disabled.
  next_->setFocus();
  back_->setEnabled(Neighbour(-1) >= 0);
  FocusFirstControl(pages_[index]);
  GiveMnemonics(this);
  // Screen readers read a page when the focus comes to it, but not to a field that has just been filled.
  const auto* field = qobject_cast<QLineEdit*>(focusWidget());
  const bool isRead = pages_[index]->isAncestorOf(focusWidget()) && !(field && !field->text().isEmpty());
  // While the constructor runs the dialog is not visible, so the first page is not announced here.
  if (!isVisible() || isRead) return;
  QStringList texts;
  CollectTexts(pages_[index]->layout(), texts);
  desk::Access_Say(desk::Wnd_FromWidget(this), desk::FromQt(texts.join('\n')));
}

void Wizard::OnOK() {
  if (!pages_[current_]->OnKillActive()) return;
  const int next = Neighbour(1);
  next < 0 ? done(kOk) : Enter(next);
}

}  // namespace workbench
