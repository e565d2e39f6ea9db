/*
 * Lets the user open a file with the desktop's program or save a copy, once its type has been
 * judged from its name and content. The exported functions differ only in how they find out
 * whether saving is allowed. Both run OpenFile inside Guarded, so a failure at any step is thrown
 * and turned into an error code with a stored text. OpenFile resolves and reads the file first,
 * then asks the user, then launches or copies.
 */
#include "controls/embedded_file_opening_api.h"

#include <filesystem>
#include <vector>

#include "controls/base/library_startup.h"
#include "controls/embedded_files/strings.enu.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/file_type/file_type_detection.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/desktop.h"
#include "platform/desk/messages.h"
#include "platform/desk/window.h"
#include "platform/file_replacement.h"
#include "platform/program_launcher.h"

namespace controls {
namespace {

using namespace desk;

constexpr uint32_t kOpenFileDialog = 150;
enum : int { kName = 110, kKind, kWarning, kProgramWarning, kOpen = 120, kSaveAs };

constexpr size_t kChunkSize = 1 << 20;

int AskUser(ZWND owner, const std::string& name, const FileType& kind, bool maySave) {
  return Dlg_Run(GetResourceHandle(), kOpenFileDialog, owner,
                 [&](ZWND dialog, uint32_t message, uintptr_t wparam, intptr_t) {
                   if (message == WM_INITDIALOG) {
                     Dlg_SetText(dialog, kName, name);
                     Dlg_SetText(dialog, kKind, kind.description);
                     // Hides the warning that doesn't apply, so the other one stays visible.
                     Dlg_Show(dialog, kind.mayBeExecutable ? kWarning : kProgramWarning, false);
                     Dlg_Enable(dialog, kOpen, !kind.mayBeExecutable);
                     Dlg_Enable(dialog, kSaveAs, maySave);
                     // With the focus on Cancel, pressing Enter without reading neither opens nor
                     // saves anything.
                     Dlg_FocusControl(dialog, kIdCancel);
                   }
                   if (message == WM_COMMAND && CommandCode(wparam) == kClicked)
                     Dlg_End(dialog, CommandId(wparam));
                   return 0;
                 });
}

void Copy(platform::CFile& from, const std::string& fromPath, const std::string& toPath) {
  platform::FileReplacement copy;
  if (copy.Begin(toPath) != 0) Fail(ZRCTRL_FAILED, msg::kCannotWriteFile, {toPath});
  std::vector<char> chunk(kChunkSize);
  // The size is read once. A file of 2,500,000 bytes takes two full chunks of 1,048,576 and one of
  // 402,848 if each read fills its chunk. An empty file skips the loop but is still committed as
  // an empty copy.
  for (uint64_t at = 0, size = from.GetSize(); at < size;) {
    const size_t count = from.ReadAt(at, chunk.data(), chunk.size());
    // If the file has shrunk meanwhile, a read of 0 bytes must end the loop, because `at` would no
    // longer advance.
    if (count == 0) Fail(ZRCTRL_FAILED, msg::kCannotReadFile, {fromPath});
    if (!copy.GetFile().WriteAt(at, chunk.data(), count))
      Fail(ZRCTRL_FAILED, msg::kCannotWriteFile, {toPath});
    at += count;
  }
  if (copy.Commit() != 0) Fail(ZRCTRL_FAILED, msg::kCannotWriteFile, {toPath});
}

int32_t OpenFile(ZWND owner, const std::string& given, bool maySave) {
  // Resolves symbolic links, because the desktop opens the file that a link points to, and that file must be
  // checked. The result is an absolute path, which can't be mistaken for a web address or a command-line
  // option.
  std::error_code error;
  const std::filesystem::path path = std::filesystem::canonical(given, error);
  platform::CFile file;
  // The order matters: `error` still holds the result of canonical() here, and is_regular_file()
  // overwrites it. Folders and devices are rejected before anything is opened.
  if (error || !std::filesystem::is_regular_file(path, error) ||
      file.TryOpen(platform::kOpenShared, path) != 0)
    Fail(ZRCTRL_FAILED, msg::kCannotReadFile, {given});
  std::string beginning(kDetectionBytes, '\0');
  beginning.resize(file.ReadAt(0, beginning.data(), beginning.size()));
  // An empty file is accepted. If nothing could be read from a file that has content, the type
  // would be judged by the name alone, so this is a failure.
  if (beginning.empty() && file.GetSize() > 0) Fail(ZRCTRL_FAILED, msg::kCannotReadFile, {given});

  // Uses the name of the resolved file. A link "letter.txt" that points to "run.sh" is shown and
  // checked as "run.sh".
  const std::string name = MakeSafeFileName(path.filename().string());
  const FileType kind = DetectFileType(name, beginning);
  // Neither button could be enabled in this case, so the dialog isn't shown at all.
  if (kind.mayBeExecutable && !maySave) Fail(ZRCTRL_FAILED, msg::kNoRightToSaveProgram, {name});
  const int choice = AskUser(owner, name, kind, maySave);
  // Checks the type again, so that launching doesn't depend on the disabled button alone.
  if (choice == kOpen && !kind.mayBeExecutable) {
    // The callback can run after this function has returned. It therefore holds its own copy of
    // the name, and checks whether the owner window still exists.
    const platform::ProgramResult started = Desk_OpenFileOrAddress(path, [owner, name] {
      Dlg_MessageBox(Wnd_Exists(owner) ? owner : nullptr, Ctl_Text(msg::kNoProgramOpensFile, {name}), "",
                     kIconStop);
    });
    if (started.kind != platform::ProgramResult::kRunning)
      Fail(ZRCTRL_FAILED, msg::kCannotOpenFile, {name, started.error});
    return ZRCTRL_OK;
  }
  FileDialog request{.path = name};
  if (choice != kSaveAs || !Dlg_ChooseFileToSave(owner, &request)) return ZRCTRL_CANCELLED;
  Copy(file, given, request.path);
  return ZRCTRL_OK;
}

}  // namespace
}  // namespace controls

int32_t ZrCtrl_OpenFile(ZWND owner, const char* path) {
  return controls::Guarded([&] { return controls::OpenFile(owner, path, true); });
}

int32_t ZrCtrl_OpenStoredFile(ZWND owner, tagTAV* infobase, const char* path) {
  return controls::Guarded(
      [&] { return controls::OpenFile(owner, path, (Tav_GetSecurity(infobase) & TAV_RIGHT_EXPORT) != 0); });
}
