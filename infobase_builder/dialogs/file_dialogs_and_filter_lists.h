// Functions that several dialogs of this program share: choosing files and folders, and filling lists of
// tools
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app_framework/dialog.h"
#include "infobase_builder/base/filter_and_build_step_registry.h"
#include "infobase_builder/projects/project.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/qt_interop.h"

namespace infobase_builder {

using namespace app_framework;

// Resource ID of the picture next to the pages of the wizard and the welcome screen
constexpr uint32_t kBanner = 144;

struct COpenFileDialog : desk::FileDialog {
  // The dialog starts in the folder where the user last chose a file. If `project` is given and the
  // preference `browseInProject` is set, the dialog starts in the project's directory instead.
  COpenFileDialog(uint32_t titleId, uint32_t okTextId, std::vector<desk::FileDialogFilter> types,
                  const tagATPROJECT* project = nullptr);

  // These functions return false if the user cancels the dialog.
  bool Open(QWidget* parent);
  bool Save(QWidget* parent);
  // Lets the user choose a file and writes its path to the field. Call this for the "Browse" button next to
  // the field.
  bool ChooseFileForField(PathEdit* field);
};
// Makes the next dialog start in the folder of this file. Call this after the user has specified a file
// without a dialog, for example in a text field.
void StartDialogsInFolderOf(const std::string& path);
std::vector<desk::FileDialogFilter> GetFileTypes(uint32_t textId);
std::vector<desk::FileDialogFilter> GetFileTypes(const Tools& filters, const char* type);
// Creates a dialog for choosing an infobase. The file doesn't have to exist.
COpenFileDialog MakeInfobaseDialog(uint32_t titleId, const tagATPROJECT* project);

// Creates a button that lets the user choose a folder for this field.
QPushButton* BrowseForDirectory(int id, uint32_t promptId, PathEdit* field);

// These functions fill a list with the names of the tools, and select the tool with this key, or the first
// one if the key isn't in the list.
void FillToolList(QComboBox* choice, const Tools& tools, const std::string& selectedKey = {});
void FillToolList(QListWidget* list, const Tools& tools, const std::string& selectedKey = {});

QLabel* MakeTextLabel(int id, std::string_view text);
PathLabel* MakePathLabel(int id, const std::string& path);
// Formats a size such as "12,345 bytes".
std::string FormatBytes(uint64_t size);
QIcon GetSourceIcon(const tagSOURCEFILENODE& source);

}  // namespace infobase_builder
