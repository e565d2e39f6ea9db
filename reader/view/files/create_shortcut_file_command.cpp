// The command Create Shortcut. A shortcut is a small text file that opens an infobase. It contains "[UIL]",
// CR, LF and the infobase's locator, and nothing else.
#include "platform/desk/common_dialogs.h"
#include "platform/file_replacement.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/file_commands.h"
#include "reader/view/files/strings.enu.h"
#include "uikit/base/file_filters_and_extensions.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/base/infobase_title_and_path.h"
#include "uikit/base/locale_resources.h"
#include "uikit/base/system_error_text.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace uikit;

// Returns 0 or a FileError.
int WriteShortcut(const std::string& path, const std::string& locator) {
  // The heading takes 7 bytes, so the locator starts at offset 7. No line end or terminating zero
  // follows it.
  const std::string text = "[UIL]\r\n" + locator;
  platform::FileReplacement shortcut;
  if (const int error = shortcut.Begin(path)) return error;
  // A failed write returns before Commit, so incomplete text is never committed.
  if (!shortcut.GetFile().WriteAt(0, text.data(), text.size())) return shortcut.GetFile().SystemError();
  return shortcut.Commit();
}

}  // namespace

// Cancelling the dialog counts as success. The locator is read before the dialog opens, so the
// user isn't asked for a file name if there is nothing to write.
EXECUTE_PROC(TavView_DoCreateShortcut) {
  const tagTAVVIEW* view = TavView_GetActive();
  if (!view) return 1;
  const std::string locator = GetLocator(view->infobase.get());
  if (locator.empty()) return Brevio_Fail(msg::kCannotReadLocation, {Tav_GetErrorA()});

  // Suggests the infobase's name with the extension "tvl". The help callback captures the command
  // ID by value, so it doesn't depend on `command`.
  desk::FileDialog request{
      .title = FastString(msg::kCreateShortcut),
      .filters = ParseFileFilters(FastString(msg::kShortcutFiles)),
      .folder = Frame_GetInfobaseDirectory(),
      .path = std::string(Tav_SplitUIL(locator).name) + ".tvl",
      .defaultExtension = "tvl",
      .onHelp = [id = command->uCommandID](ZWND) { uikit::Help(uikit::kHelpForCommand, id); }};
  if (request.filters.empty()) return Brevio_Fail(msg::kNoFileTypes);
  if (!desk::Dlg_ChooseFileToSave(view->window, &request)) return 1;
  // The dialog has replaced the suggested path in `request` with the chosen one.
  const int error = WriteShortcut(request.path, locator);
  // Brevio_Fail is reached only if `error` isn't 0.
  return !error || Brevio_Fail(msg::kCannotWriteShortcut, {request.path, GetErrorReason(error)});
}

}  // namespace reader
