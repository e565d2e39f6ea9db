// Dialogs of several pages: under tabs, or one after the other.
#pragma once

#include <vector>

#include "workbench/dialog.h"

class QStackedWidget;
class QTabWidget;

namespace workbench {

// It gets its layout from whoever makes it, and belongs to the dialog that it is added to.
class Page : public QWidget {
 public:
  Page(int id, uint32_t titleId, uint32_t helpTopic = 0);

  uint32_t GetHelpTopic() const { return helpTopic_; }

  // It is about to show.
  virtual void OnSetActive() {}
  // It is to be left: for another tab, by OK or Apply, or by Next or Finish. False keeps the user here.
  virtual bool OnKillActive() { return true; }
  // In a sheet: OK or Apply, for each page that has been seen.
  virtual void OnApply() {}
  // In a wizard: it is left by Back; and whether Next and Back pass it over.
  virtual void OnWizardBack() {}
  virtual bool IsSkipped() const { return false; }

 private:
  uint32_t helpTopic_;
};

class PropertySheet : public Dialog {
 public:
  // Apply is enabled once the user has changed a field, a box or a choice of a page.
  PropertySheet(QWidget* parent, int id, const QString& caption, const std::vector<Page*>& pages,
                int firstPage = 0);

  // Whether the pages have been applied, also when the sheet was cancelled afterwards.
  bool WasApplied() const { return applied_; }

  static constexpr int kTabs = 0x3020, kApply = 0x3021;

 protected:
  void OnOK() override;
  uint32_t GetHelpTopic() const override { return pages_[current_]->GetHelpTopic(); }

 private:
  void WatchChanges(Page* page);
  void SwitchToPage(int index);
  void EnterPage(int index);
  bool Apply();

  std::vector<Page*> pages_;
  std::vector<bool> visited_;
  int current_;
  bool applied_ = false;
  QTabWidget* tabs_;
  QPushButton* apply_;
};

// `Run` answers kOk after Finish. The caption is the title of the page that shows.
class Wizard : public Dialog {
 public:
  // The banner, a picture of the program's resources, stands at the left of every page.
  Wizard(QWidget* parent, int id, uint32_t bannerId, const std::vector<Page*>& pages);

  static constexpr int kBack = 0x3023;  // Next and Finish are kOk

 protected:
  void OnOK() override;
  uint32_t GetHelpTopic() const override { return pages_[current_]->GetHelpTopic(); }

 private:
  // The next page in that direction that is not skipped; -1 when there is none.
  int FindNextPage(int step) const;
  void EnterPage(int index);

  std::vector<Page*> pages_;
  int current_ = 0;
  QStackedWidget* stack_;
  QPushButton *back_, *next_;
};

}  // namespace workbench
