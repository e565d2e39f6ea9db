/*
 * Brings a program up in a fixed order, hands control to its callback, and then ends the help and
 * the desktop in reverse order. The resources come first because the terminal answers and the
 * window title are texts from them. Their locale is kept in a variable that the toolkit setup and
 * `GetProgramLocale` share.
 */
#include "app_framework/program_startup.h"

#include <algorithm>
#include <cstdio>

#include "app_framework/strings.enu.h"
#include "common/message.h"
#include "platform/code_page.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/desktop.h"
#include "platform/desk/loop.h"
#include "platform/desk/picture.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/resources.h"
#include "platform/product_library_loading.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/base/locale_resources.h"

namespace app_framework {
namespace {

using uikit::FastString;

// Stays 0 until `RunProgram` loads the resources.
uint32_t programLocale = 0;

// The help code gets this as its pause callback, so windows still handle events during a wait.
void PaintWhileWaiting(int32_t milliseconds) {
  const desk::WaitCursor waiting;
  desk::Loop_ProcessWindowEvents(nullptr, milliseconds);
}

// Arguments must match exactly, at any position. If both are present, "--help" wins.
bool AnswerInTerminal(const ProgramDescription& program, const Arguments& arguments) {
  const char* title = FastString(program.titleId);
  std::string answer;
  if (std::ranges::count(arguments, "--help"))
    answer = common::FormatPrintf(FastString(msg::kUsage), {title, program.name, program.extension});
  else if (std::ranges::count(arguments, "--version"))
    answer = title + std::string(" " PRODUCT_VERSION);
  else
    return false;
  // The comma discards the result of `puts`, so the request counts as answered even if the output
  // fails.
  return std::puts(platform::ToUtf8(answer).c_str()), true;
}

}  // namespace

int RunProgram(const ProgramDescription& program, const Arguments& arguments,
               const std::function<int(const Arguments&)>& run) {
  std::string error;
  uikit::g_hinstResource = uikit::Locale_LoadResourceDLL(nullptr, uikit::kDefaultLocaleKey, program.resources,
                                                         &programLocale, &error);
  if (!uikit::g_hinstResource) {
    // Without resources there is no title to look up, so the message begins with `program.name`.
    std::fprintf(stderr, "%s: %s\n", program.name, error.c_str());
    return 1;
  }
  // Answering before the desktop is initialized lets these two options work without a display.
  if (AnswerInTerminal(program, arguments)) return 0;
  platform::LoadProductLibraries();
  desk::Desk_InitializeProgram(program.name, FastString(program.titleId));
  desk::Res_SetToolkitLanguage(programLocale);
  desk::Desk_SetIcon(desk::Res_Picture(uikit::g_hinstResource->GetHandle(), program.iconId));
  uikit::BrixaHelpSetPause(PaintWhileWaiting);
  uikit::BrixaHelpInit("Software\\Brixa\\4\\BrixaHelp", 0);
  const int status = run(arguments);
  uikit::BrixaHelpExit();
  desk::Desk_EndProgram();
  return status;
}

uint32_t GetProgramLocale() {
  return programLocale;
}

// Call this from within `run`, because the message box needs Qt to be started.
int ReportStartFailure(const ProgramDescription& program, const std::string& message,
                       const std::string& caption) {
  std::fprintf(stderr, "%s: %s\n", program.name, qUtf8Printable(desk::DisplayedTextToQt(message)));
  desk::Dlg_MessageBox(nullptr, message, caption, desk::kIconWarning);
  return 1;
}

}  // namespace app_framework
