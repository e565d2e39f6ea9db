/*
 * Displays a dialog with several pages as tabs, of which the user sees one at a time. Sheet_Run
 * builds a SheetWindow with a child form for each page whose form can be loaded, and runs it until
 * OK or Cancel ends it. Clicks on tabs and buttons arrive in OnMessage as commands, which become
 * messages to the pages; a page can refuse to be left or applied, and then the sheet stays open.
 * Forms that can't be loaded are skipped, so a position in pages_ can differ from that in
 * PropertySheet::pages. The other functions find the SheetWindow behind a handle, and do nothing
 * or return null or false if there is none.
 */
#include "platform/desk/property_sheet.h"

#include <QBoxLayout>
#include <QFontDatabase>
#include <QPushButton>
#include <QShortcut>
#include <QTabWidget>
#include <algorithm>

#include "platform/desk/desktop.h"
#include "platform/desk/dialogs/control_lookup.h"
#include "platform/desk/dialogs/current_ui_language.h"
#include "platform/desk/dialogs/dialog_layout.h"
#include "platform/desk/dialogs/top_level_and_embedded_dialogs.h"
#include "platform/desk/window.h"

namespace desk {
namespace {

// Keeps a pointer to the caller's PropertySheet, which must therefore exist as long as the window.
// The position of the displayed page is written back to it.
class SheetWindow : public DialogWindow {
 public:
  SheetWindow(PropertySheet* sheet, ZWND owner)
      : DialogWindow(owner), sheet_(sheet), tabs_(new QTabWidget(this)) {
    Attach(this, kSheetDialog,
           [this](ZWND, uint32_t message, uintptr_t wparam, intptr_t) { return OnMessage(message, wparam); });
    setWindowTitle(DisplayedTextToQt(sheet->caption));
    Wnd_SetId(Wnd_FromWidget(tabs_), kIdSheetTabs);
    tabs_->setUsesScrollButtons(sheet->pages.size() > kMaxTabsInARow);
    bool grows = false;
    // The operator |= always evaluates its right side. With a short-circuiting ||, no more pages
    // would be added after the first one that can grow.
    for (size_t index = 0; index < sheet->pages.size(); ++index) grows |= AddPage(static_cast<int>(index));
    auto* layout = new QVBoxLayout(this);
    // In a vertical layout, a strut sets the minimum width.
    layout->addStrut(GetTitleWidth());
    layout->addWidget(tabs_);
    layout->addLayout(MakeButtons());
    SetResizable(grows);
    // These shortcuts switch to the next or the previous page. Without them, if a drop-down list has the
    // focus, it would interpret the key as the first letter of an item.
    const auto turn = [this](int step) { Select((current_ + step + tabs_->count()) % tabs_->count()); };
    // Adding the number of tabs before taking the remainder keeps the index from becoming
    // negative: from page 0 of 3, a step of -1 leads to (0 - 1 + 3) % 3 = 2.
    new QShortcut(Qt::CTRL | Qt::Key_Tab, this, [turn] { turn(1); });
    new QShortcut(Qt::CTRL | Qt::SHIFT | Qt::Key_Tab, this, [turn] { turn(-1); });
  }

  bool HasPages() const { return !pages_.empty(); }
  // Requires at least one page. Sheet_Run ensures this with HasPages before it runs the window.
  ZWND CurrentPage() const { return pages_[current_].window; }

  // Apply is enabled as long as at least one page has changes, so resetting one page doesn't
  // disable it while another is still marked.
  void SetChanged(ZWND window, bool changed) {
    for (Page& page : pages_) {
      if (page.window == window) page.changed = changed;
    }
    const bool canApply = std::ranges::any_of(pages_, &Page::changed);
    // Otherwise, the focus would move from the disabled button to Help, and Enter would open the help.
    if (!canApply && Dlg_FocusedControlId(Handle()) == kIdApply) Dlg_FocusControl(Handle(), kIdOk);
    Dlg_Enable(Handle(), kIdApply, canApply);
  }

  // Expects a position in pages_. Selecting the current page succeeds without a message to it.
  bool Select(int index) {
    if (index == current_) return true;
    if (index < 0 || index >= std::ssize(pages_)) return false;
    // The current page can prevent the user from leaving it, and then displays the reason. So make sure that
    // this page is visible.
    ShowTab(current_);
    // If the user clicked a tab, Qt has already switched to it. The call above has returned to the
    // current page, so that after a refusal the displayed tab and current_ still agree.
    if (Wnd_Send(CurrentPage(), kPageLeaving) == kRefuse) return false;
    Enter(index);
    return true;
  }

 private:
  static constexpr size_t kMaxTabsInARow = 10;

  struct Page {
    ZWND window;
    int index;  // the index in `PropertySheet::pages`
    bool changed = false;
  };

  // Adds a page to the sheet. Returns true if the page can use additional space.
  bool AddPage(int index) {
    const SheetPage& page = sheet_->pages[index];
    const std::optional<FormNode> form = LoadForm(page.module, FormTableName("dialog", page.dialog));
    ChildForm* child = form ? ChildForm::Create(*form, page.module, this, page.procedure) : nullptr;
    // A page without a usable form is left out, and the sheet works with the others.
    if (!child) return false;
    // Must precede push_back, as the size is then the position of the new page. If page 2 is
    // requested and page 1 could not be loaded, current_ becomes 1. If the requested page itself
    // is missing, current_ remains 0.
    if (index == sheet_->page) current_ = static_cast<int>(pages_.size());
    pages_.push_back({child->Handle(), index});
    const QString title = page.title.empty() ? ToQt(form->text) : DisplayedTextToQt(page.title);
    child->setWindowTitle(title);
    // A tab would interpret a single ampersand as the mark of a mnemonic. The window title above
    // keeps the text unchanged.
    tabs_->addTab(child, QString(title).replace("&", "&&"));
    return HasExpandingContent(*form);
  }

  // Returns how wide the sheet must be for its title bar to show the whole title, but no more than half the
  // width of the work area.
  int GetTitleWidth() const {
    constexpr int kIconAndButtons = 4;
    const QFontMetrics metrics(QFontDatabase::systemFont(QFontDatabase::TitleFont));
    // A title of 300 pixels and a title bar of 30 pixels result in 300 + 4 * 30 = 420.
    const int width = metrics.horizontalAdvance(windowTitle()) +
                      kIconAndButtons * style()->pixelMetric(QStyle::PM_TitleBarHeight);
    return std::min(width, Desk_WorkAreaOf(Handle()).Width() / 2);
  }

  QLayout* MakeButtons() {
    auto* row = new QHBoxLayout;
    row->addStretch();
    const auto add = [&](int id, const char* english, const char* german) {
      auto* button = new QPushButton(QString::fromUtf8(IsToolkitGerman() ? german : english), this);
      Wnd_SetId(Wnd_FromWidget(button), id);
      connect(button, &QPushButton::clicked, button, [button] { Dlg_NotifyDialog(button, kClicked); });
      row->addWidget(button);
      return button;
    };
    add(kIdOk, "OK", "OK")->setDefault(true);
    add(kIdCancel, "Cancel", "Abbrechen");
    // Apply remains disabled until SetChanged reports a change.
    if (sheet_->hasApply) add(kIdApply, "&Apply", "Ü&bernehmen")->setEnabled(false);
    if (sheet_->hasHelp) add(kIdHelp, "&Help", "&Hilfe");
    return row;
  }

  void ShowTab(int index) {
    // Qt also sends currentChanged if code changes the tab. The blocker is there so that this
    // isn't taken for a click by the user, which would lead to Select again.
    const NotificationBlocker quiet;
    tabs_->setCurrentIndex(index);
  }

  // Displays a page without asking the previous one, so callers must have sent kPageLeaving if it
  // is needed. The new position is stored first, so that a page which calls back while it is
  // initialized is already the current one.
  void Enter(int index) {
    current_ = index;
    sheet_->page = pages_[index].index;
    auto* page = Wnd_GetWidgetAs<ChildForm>(CurrentPage());
    // If a page hides some of its controls, the sheet must not become smaller.
    if (isVisible()) tabs_->setMinimumSize(tabs_->sizeHint().boundedTo(tabs_->size()));
    ShowTab(index);
    // A page is initialized when it is displayed for the first time, and before it is told that it
    // was entered.
    if (page && !page->IsInitialized()) page->Initialize();
    Wnd_Send(CurrentPage(), kPageEntered);
  }

  // Asks the current page first, and then applies the pages in their order. If one refuses, it is
  // displayed and the rest are not applied; the pages before it have already been applied and no
  // longer count as changed.
  bool Apply(bool closing) {
    if (Wnd_Send(CurrentPage(), kPageLeaving) == kRefuse) return false;
    for (int index = 0; index < std::ssize(pages_); ++index) {
      if (Wnd_Send(pages_[index].window, kPageApply, closing) == kRefuse) {
        if (index != current_) Enter(index);
        return false;
      }
      SetChanged(pages_[index].window, false);
    }
    return true;
  }

  void OnCommand(int id) {
    if (id == kIdSheetTabs) {
      Select(tabs_->currentIndex());
    } else if (id == kIdApply) {
      Apply(false);
    } else if (id == kIdOk && Apply(true)) {
      // Reached only if no page refused. Otherwise, the condition is false and the sheet stays
      // open.
      End(kIdOk);
    } else if (id == kIdCancel) {
      // The pages are informed but can't prevent this, since their answers are ignored.
      for (const Page& page : pages_) Wnd_Send(page.window, kPageCancelled);
      End(kIdCancel);
    }
  }

  intptr_t OnMessage(uint32_t message, uintptr_t wparam) {
    if (message == WM_INITDIALOG) {
      // The first page is entered before the signal is connected, so displaying it is not reported
      // as a selection.
      Enter(current_);
      connect(tabs_, &QTabWidget::currentChanged, tabs_,
              [this] { Dlg_NotifyDialog(tabs_, kSelectionChanged); });
      // Leaves the focus alone if the page has already set it while it was initialized.
      if (!focusWidget()) FocusFirstControl(tabs_->currentWidget());
    } else if (message == WM_COMMAND) {
      OnCommand(CommandId(wparam));
    } else if (message == WM_HELP) {
      SendHelpRequest(CurrentPage());
    }
    return 0;
  }

  PropertySheet* sheet_;
  QTabWidget* tabs_;
  std::vector<Page> pages_;
  // A position in pages_, not in PropertySheet::pages.
  int current_ = 0;
};

}  // namespace

int Sheet_Run(PropertySheet* sheet, ZWND owner) {
  if (!Desk_HasDisplay()) return kDialogFailed;
  auto* window = new SheetWindow(sheet, owner);
  if (window->HasPages()) return window->Run(sheet->blocksOtherWindows);
  // A window that was never run must be destroyed here, because nothing else would close it.
  Wnd_Destroy(window->Handle());
  return kDialogFailed;
}

// Has no effect if the page is not part of a sheet, so a form can call it even when it is used
// elsewhere.
void Sheet_SetChanged(ZWND page, bool changed) {
  if (auto* sheet = Wnd_GetWidgetAs<SheetWindow>(Sheet_GetFromPage(page))) sheet->SetChanged(page, changed);
}

ZWND Sheet_GetFromPage(ZWND page) {
  const ZWND top = Wnd_GetTopLevel(page);
  return Wnd_GetWidgetAs<SheetWindow>(top) ? top : nullptr;
}

ZWND Sheet_CurrentPage(ZWND sheet) {
  const auto* window = Wnd_GetWidgetAs<SheetWindow>(sheet);
  return window ? window->CurrentPage() : nullptr;
}

// The position counts only the pages that were loaded. Returns false if there is no such page or
// if the current page refuses to be left.
bool Sheet_SelectPage(ZWND sheet, int index) {
  auto* window = Wnd_GetWidgetAs<SheetWindow>(sheet);
  return window && window->Select(index);
}

}  // namespace desk
