// The main window of the query template editor, with all its commands.
#pragma once

#include "app_framework/main_window.h"
#include "template_editor/dialogs/grid_and_toolbar_dialogs.h"
#include "template_editor/resources/texts.enu.h"
#include "template_editor/windows/stencil_view.h"

class QLabel;

namespace template_editor {

constexpr app_framework::ProgramDescription kStencil{.name = "stencil",
                                                     .resources = "Stn%s%s",
                                                     .key = "Software\\Brixa\\4\\Stencil",
                                                     .extension = ".tem",
                                                     .titleId = msg::kEditorTitle,
                                                     .documentNameId = msg::kDocumentName,
                                                     .fileTypeId = msg::kTemplateFiles,
                                                     .iconId = 151,
                                                     .maxRecentFiles = 4};

class CMainFrame : public app_framework::MainWindow {
 public:
  CMainFrame();
  ~CMainFrame() override { DestroyDocuments(); }

  CStencilView* GetView() const { return static_cast<CStencilView*>(GetActiveView()); }

 protected:
  std::unique_ptr<app_framework::DocumentBase> MakeDocument() override { return MakeTemplate({}); }
  QWidget* MakeView(app_framework::DocumentBase& document) override;
  void PlaceChildWindow(QMdiSubWindow* child, QSize area, const QMdiSubWindow* before) override;
  void OnRefresh() override { UpdateStatusPanes(); }

 private:
  using Rule = std::function<bool(CStencilView&)>;
  // A command that changes or uses the active template
  struct ViewCommand {
    uint32_t id;
    std::function<void(CStencilView&)> run;
    Rule enabled;  // if empty, the command is enabled whenever a template is open
    const char* keys = "";
    QIcon icon;  // if empty, the command uses the picture that has the command's ID, if any
    Rule checked;
  };

  std::unique_ptr<CStencilDoc> MakeTemplate(std::optional<WizardChoices> choices);
  void Add(const ViewCommand& command);
  void AddFrameCommands();
  void AddEditCommands();
  void AddLayoutCommands();
  void AddTools();
  void MakeMenus();
  void MakeToolBars();
  void UpdateStatusPanes();

  Toolbars bars_{};
  QLabel *positionPane_ = nullptr, *sizePane_ = nullptr;
};

}  // namespace template_editor
