// Message boxes, and the dialogs in which the user chooses a file, folder, font or color. If there is no
// display, they return immediately, as if the user had canceled them.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/dialog.h"
#include "platform/file_dialog_filter.h"

namespace desk {

// The buttons, icon and default button of a message box. These values can be combined.
enum MessageStyle : uint32_t {
  kBoxOk = 0,
  kBoxOkCancel = 1,
  kBoxAbortRetryIgnore = 2,
  kBoxYesNoCancel = 3,
  kBoxYesNo = 4,
  kBoxRetryCancel = 5,
  kIconStop = 0x10,
  kIconQuestion = 0x20,
  kIconWarning = 0x30,
  kIconInformation = 0x40,
  kDefaultSecond = 0x100,
  kDefaultThird = 0x200,
};

// Returns the button that the user clicked, such as kIdOk. If `owner` is null, the active window becomes the
// owner. If `caption` is empty, the name of the program is displayed.
DESK_EXPORT int Dlg_MessageBox(ZWND owner, std::string_view text, std::string_view caption,
                               uint32_t style = kBoxOk);

// Calls `handleFile` for each file that the user dropped on a window. `handleFile` returns error messages for
// this file. At the end, a single message box displays the messages for all files.
DESK_EXPORT void Dlg_HandleDroppedFiles(
    const std::vector<std::string>& paths,
    const std::function<std::vector<std::string>(const std::string& path)>& handleFile);

// Joins strings for a message, with one string per line. If there are many, only the first ones are included,
// and the last line says how many were left out.
DESK_EXPORT std::string Dlg_JoinLines(const std::vector<std::string>& lines);

using platform::FileDialogFilter;  // an entry in the list of file types; `uikit::ParseFileFilters` reads the
                                   // whole list from a text resource

// The ID of the list of file types in the file dialog. The dialog also has the buttons kIdOk, kIdCancel and
// kIdHelp.
constexpr int kIdFileType = 0x470;

struct FileDialog {
  std::string title;
  std::vector<FileDialogFilter> filters;
  // The index of the selected file type in `filters`. The dialog updates it when the user selects another
  // file type.
  int filter = 0;
  // The folder that the dialog displays first, unless `path` contains a folder. If neither specifies one, the
  // dialog displays the folder in which the user last chose a file.
  std::string folder;
  std::string path;  // the suggested file; when the user has chosen a file, the path of that file
  // If this is set, an extension is added when the user types a name without one. This is the first extension
  // of the selected file type or, if the type has none, `defaultExtension`, such as "tav". The extension is
  // added before the dialog asks whether to overwrite an existing file.
  std::string defaultExtension;
  bool mustExist = true;       // ignored when saving a file
  bool askToOverwrite = true;  // ignored when opening a file
  bool allowMultiple = false;  // ignored when saving a file; `paths` contains all chosen files
  std::vector<std::string> paths;
  std::string okText, typeLabel;  // text of the OK button, and label of the file type list; empty for the
                                  // defaults
  // If set, the dialog has a Help button. This function is called when the user clicks it or presses F1.
  std::function<void(ZWND dialog)> onHelp;

  // A dialog resource that is displayed below the other controls. In addition to its own messages, its
  // procedure receives two notifications from the file dialog:
  //
  //   kIdFileType, kSelectionChanged  the user selected another file type; `filter` has already been updated
  //   kIdOk                           the user chose a file, and `path` is set. If the procedure returns
  //                                   1, the dialog remains open
  void* module = nullptr;
  uint32_t extraDialog = 0;
  DialogProc procedure;
};
// These functions return false if the user cancels the dialog.
DESK_EXPORT bool Dlg_ChooseFileToOpen(ZWND owner, FileDialog* request);
DESK_EXPORT bool Dlg_ChooseFileToSave(ZWND owner, FileDialog* request);
DESK_EXPORT bool Dlg_ChooseFolder(ZWND owner, std::string_view title, std::string* path);

struct FontChoice {
  std::string face;
  double points = 10;
  bool bold = false;
  bool italic = false;
  bool underline = false;
  bool strikeout = false;
  bool fixedPitchOnly = false;  // the dialog only offers fonts in which all characters have the same width
};
DESK_EXPORT bool Dlg_ChooseFont(ZWND owner, FontChoice* font);
DESK_EXPORT bool Dlg_ChooseColor(ZWND owner, ZCOLOR* color);

}  // namespace desk
