// What the program's dialogs share: choosing files and folders, and lists of tools.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/desk/common_dialogs.h"
#include "platform/desk/toolkit.h"
#include "production/base/tools.h"
#include "production/projects/project.h"
#include "workbench/dialog.h"

namespace production {

using namespace workbench;

// The picture beside the wizard and the welcome screen.
constexpr uint32_t kBanner = 144;

struct COpenFileDialog : desk::FileDialog {
  // With a project it starts in that one's directory when the user prefers it, and else where the last one
  // ended.
  COpenFileDialog(uint32_t titleId, uint32_t okTextId, std::vector<desk::FileFilter> types,
                  const tagATPROJECT* project = nullptr);

  // False when cancelled.
  bool Open(QWidget* parent);
  bool Save(QWidget* parent);
  // For the button beside a field, which gets the choice.
  bool ChooseFor(PathEdit* field);
};
// The next one starts in the folder of this file, which the user has named without a dialog.
void StartDialogsInFolderOf(const std::string& path);
std::vector<desk::FileFilter> GetFileTypes(uint32_t textId);
std::vector<desk::FileFilter> GetFileTypes(const Tools& filters, const char* type);
// For an infobase, which need not exist.
COpenFileDialog MakeInfobaseDialog(uint32_t titleId, const tagATPROJECT* project);

// A button that lets the user choose the folder for a field.
QPushButton* BrowseForDirectory(int id, uint32_t promptId, PathEdit* field);

// With their names, and the one of this key, or else the first, selected.
void FillTools(QComboBox* choice, const Tools& tools, const std::string& selectedKey = {});
void FillTools(QListWidget* list, const Tools& tools, const std::string& selectedKey = {});

QLabel* MakeTextLabel(int id, std::string_view text);
PathLabel* MakePathLabel(int id, const std::string& path);
// "12,345 bytes"
std::string FormatBytes(uint64_t size);
QIcon GetSourceIcon(const tagSOURCEFILENODE& source);

}  // namespace production
