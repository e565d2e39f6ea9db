// The main window, and the commands that work without an open project
#pragma once

#include "app_framework/main_window.h"
#include "infobase_builder/windows/project_form.h"

namespace infobase_builder {

extern const app_framework::ProgramDescription kAtelier;

class CMainFrame : public app_framework::MainWindow {
 public:
  explicit CMainFrame(BuildList& builds);
  ~CMainFrame() override;

  // Shows the window at the position where the user last closed it.
  void RestoreWindowState();
  void ShowWelcomeScreen();
  CProjectForm* GetActiveForm() const { return static_cast<CProjectForm*>(GetActiveView()); }

 protected:
  std::unique_ptr<app_framework::DocumentBase> MakeDocument() override { return MakeProject(); }
  QWidget* MakeView(app_framework::DocumentBase& document) override;
  void PlaceChildWindow(QMdiSubWindow* child, QSize area, const QMdiSubWindow* before) override;
  void OnActiveDocumentChanged(app_framework::DocumentBase* document) override;
  void OnRefresh() override;
  void OnClosing() override;
  std::string GetStartFolder() const override;

 private:
  std::unique_ptr<CAtelierDoc> MakeProject();
  std::vector<CProjectForm*> GetForms() const;
  void AddCommands();
  void AddMenus();
  void OnProjectwizard();
  void OnFileOpen31prj();
  void RunConfigurationDialog(const std::function<void()>& showDialog);

  BuildList& builds_;
  QString menuLetters_;
};

}  // namespace infobase_builder
