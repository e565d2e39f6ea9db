// The window of a project with its infobase, the list of builds and the sources, and the commands for them
#pragma once

#include <QWidget>

#include "app_framework/dialog_controls.h"
#include "app_framework/main_window.h"
#include "infobase_builder/dialogs/project_settings_dialog.h"
#include "infobase_builder/resources/windows.enu.h"
#include "infobase_builder/windows/source_list.h"

namespace infobase_builder {

class CProjectForm : public QWidget {
 public:
  static constexpr uint32_t kHelpTopic = 3020;

  CProjectForm(CAtelierDoc& document, BuildList& builds, app_framework::Commands& commands);

  // Adds the commands to the main window. They apply to the active project.
  static void AddCommands(app_framework::MainWindow& frame);
  static std::vector<app_framework::MenuItem> GetSourceCommands();

  CAtelierDoc& GetDocument() const { return document_; }
  CSourceList& GetSourceList() const { return *list_; }

  void UpdateBuildList();
  void ShowSources() { list_->ResetList(list_->GetSelection()); }
  void ShowFileInfo();
  void EnableButtons();
  // Updates the field with the infobase. Call this after the project was saved, because saving can change the
  // name of the infobase.
  void UpdateInfobaseField();
  // Applies the text or file type that the user is currently editing. Call this before running a command.
  void FinishEditing();

  void OnAddfiles() { LetUserAddFiles(msg::kAddFilesToProject, true); }
  void OnAddurl();
  void OnDropFiles(const std::vector<std::string>& paths);

 protected:
  // Moves the focus to the list. A Qt focus proxy isn't possible, because the Tab key couldn't move from the
  // list to the fields above it.
  void focusInEvent(QFocusEvent*) override { list_->setFocus(); }
  void contextMenuEvent(QContextMenuEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  QPushButton* MakeCommandButton(int id, uint32_t textId, uint32_t command);
  void ApplyInfobaseField();
  const CBuild& GetBuild() const;

  void LetUserAddFiles(uint32_t titleId, bool allowMultiple);
  void AddSources(const std::vector<std::string>& paths, const std::string& filter);
  void OnBrowse();
  void OnBuild();
  void OnConfigure();
  void OnRemove();
  void OnEdit();
  void OnFileProperties();
  void OnSourceRefresh();
  void OnProjectSettings(SettingsPage page);
  void Move(bool (*move)(tagATPROJECT&, Rows&));

  CAtelierDoc& document_;
  tagATPROJECT& project_;
  BuildList& builds_;
  app_framework::Commands& commands_;
  std::vector<std::pair<QPushButton*, uint32_t>> buttons_;  // buttons and the IDs of their commands
  // The project's infobase before the user started to type in the field
  std::optional<std::string> infobaseBeforeEdit_;
  app_framework::PathEdit* infobase_;
  QComboBox* build_;
  CSourceList* list_;
};

}  // namespace infobase_builder
