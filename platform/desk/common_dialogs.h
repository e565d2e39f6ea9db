// Message boxes, and the dialogs that choose files, folders, fonts and colours. Without a display they answer
// as if cancelled.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/dialog.h"
#include "platform/file_filter.h"

namespace desk {

// A message box's style: its buttons, its icon and its default button, with their usual numbers.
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

// Answers the button: kIdOk and its kin. A null owner is the active window, an empty caption the program's
// name.
DESK_EXPORT int Dlg_MessageBox(ZWND owner, std::string_view text, std::string_view caption,
                               uint32_t style = kBoxOk);

// Calls `take` for each file that somebody has dropped. It returns what is wrong with the file; all that
// comes in one box at the end.
DESK_EXPORT void Dlg_HandleDroppedFiles(
    const std::vector<std::string>& paths,
    const std::function<std::vector<std::string>(const std::string& path)>& handleFile);

// One a line, for a message. Of many only the first, and how many more there are.
DESK_EXPORT std::string Dlg_JoinLines(const std::vector<std::string>& lines);

using platform::FileFilter;  // `uikit::ParseFilters` reads them from a resource text

// The file dialog's list of types, a control beside kIdOk, kIdCancel and kIdHelp.
constexpr int kIdFileType = 0x470;

struct FileDialog {
  std::string title;
  std::vector<FileFilter> filters;
  int filter = 0;      // in and out, from 0
  std::string folder;  // where it starts, unless `path` says; empty: where a file was chosen last
  std::string path;    // in and out
  // For a name that is typed without one: the chosen filter's first extension, else this ("tav"). Empty: none
  // is added. The question about overwriting is asked for the whole name.
  std::string defaultExtension;
  bool mustExist = true;       // opening
  bool askToOverwrite = true;  // saving
  bool allowMultiple = false;  // opening: fills `paths` too
  std::vector<std::string> paths;
  std::string okText, typeLabel;          // empty: the toolkit's
  std::function<void(ZWND dialog)> help;  // gives a Help button and F1

  // A dialog resource that is shown below the toolkit's controls. Its procedure also hears WM_COMMAND for
  // kIdFileType with kSelectionChanged, after `filter` has changed, and for kIdOk, after `path` is set; that
  // it may refuse by answering 1.
  void* module = nullptr;
  uint32_t extraDialog = 0;
  DialogProc procedure;
};
// False when cancelled.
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
  bool fixedPitchOnly = false;  // what the dialog offers
};
DESK_EXPORT bool Dlg_ChooseFont(ZWND owner, FontChoice* font);
DESK_EXPORT bool Dlg_ChooseColor(ZWND owner, ZCOLOR* color);

}  // namespace desk
