// Dialogs with several pages: property sheets, which have tabs, and wizards, which display one page at a
// time.
#pragma once

#include <vector>

#include "app_framework/dialog.h"

class QStackedWidget;
class QTabWidget;

namespace app_framework {

// A page of a property sheet or wizard. The code that creates the page must set its layout. The dialog to
// which the page is added deletes it.
class Page : public QWidget {
 public:
  Page(int id, uint32_t titleId, uint32_t helpTopic = 0);

  uint32_t GetHelpTopic() const { return helpTopic_; }

  // Called before the page is displayed.
  virtual void OnSetActive() {}
  // Called before the user leaves the page by clicking another tab, OK, Apply, Next or Finish. Returns false
  // if the user must stay on this page.
  virtual bool OnKillActive() { return true; }
  // Only in property sheets: called for OK and Apply on each page that the user has visited.
  virtual void OnApply() {}
  // Only in wizards: `OnWizardBack` is called before the user leaves the page with Back. If `IsSkipped`
  // returns true, Next and Back skip this page.
  virtual void OnWizardBack() {}
  virtual bool IsSkipped() const { return false; }

 private:
  uint32_t helpTopic_;
};

class PropertySheet : public Dialog {
 public:
  // The Apply button is enabled when the user has changed a field, check box or selection on one of the
  // pages.
  PropertySheet(QWidget* parent, int id, const QString& caption, const std::vector<Page*>& pages,
                int firstPage = 0);

  // Reports whether the pages have been applied, even if the sheet was canceled afterwards.
  bool WasApplied() const { return applied_; }

  static constexpr int kTabs = 0x3020, kApply = 0x3021;

 protected:
  void OnOK() override;
  uint32_t GetHelpTopic() const override { return pages_[current_]->GetHelpTopic(); }

 private:
  void WatchPageForChanges(Page* page);
  void SwitchToPage(int index);
  void EnterPage(int index);
  bool Apply();

  std::vector<Page*> pages_;
  std::vector<bool> visited_;
  int current_;
  bool applied_ = false;
  QTabWidget* tabs_;
  QPushButton *ok_, *apply_;
};

// A dialog that displays its pages one at a time. `Run` returns kOk if the user has clicked Finish. The
// caption is the title of the current page.
class Wizard : public Dialog {
 public:
  // The banner is a picture from the program's resources. It appears on the left side of all pages.
  Wizard(QWidget* parent, int id, uint32_t bannerId, const std::vector<Page*>& pages);

  static constexpr int kBack = 0x3023;  // the number of the Back button; Next and Finish have the number kOk

 protected:
  void OnOK() override;
  uint32_t GetHelpTopic() const override { return pages_[current_]->GetHelpTopic(); }

 private:
  // Returns the next page that isn't skipped, or -1 if there is none. `direction` is 1 to search forward and
  // -1 to search backward.
  int FindNextPage(int direction) const;
  void EnterPage(int index);

  std::vector<Page*> pages_;
  int current_ = 0;
  QStackedWidget* stack_;
  QPushButton *back_, *next_;
};

}  // namespace app_framework
