// Usage: atelier [FILE.atp ...]
#include <QFrame>

#include "app_framework/about_box.h"
#include "infobase_builder/base/infobase_and_filter_session.h"
#include "infobase_builder/base/preferences.h"
#include "infobase_builder/dialogs/message_dialog_presenter.h"
#include "infobase_builder/resources/messages.enu.h"
#include "infobase_builder/windows/main_frame.h"
#include "manager/tav.h"
#include "platform/desk/dialog.h"
#include "platform/desk/loop.h"
#include "platform/desk/qt_interop.h"
#include "platform/temp_folder.h"

namespace infobase_builder {
namespace {

void ShowSplash() {
  constexpr int32_t kMilliseconds = 1500;
  QFrame splash(nullptr, Qt::SplashScreen);
  splash.setFrameShape(QFrame::Box);
  splash.setLayout(app_framework::MakeProgramBanner(kAtelier));
  splash.show();
  desk::Dlg_Center(desk::Wnd_FromWidget(&splash));
  desk::Loop_ProcessEvents(kMilliseconds);
}

// Returns the message with the reason, and with advice on how to solve the problem.
std::string ExplainFailure(int32_t failure) {
  return GetMessageText(failure) + '\n' +
         (failure == int32_t{msg::kCannotLogIn} ? Tav_GetErrorA() + std::string("\n") : "") +
         GetMessageText(failure == int32_t{msg::kCannotRegisterKeys} ? kSettingsNotWritten
                                                                     : kFilesAreMissing);
}

int InitInstance(const std::vector<std::string>& arguments) {
  platform::TempFolder::RemoveAbandonedFolders();
  MessageDialogPresenter user;
  InfobaseAndFilterSession session(user);
  BuildList builds;
  int32_t failure = session.Start(app_framework::GetProgramLocale());
  if (failure == 0) failure = builds.InitBuilds();
  if (failure != 0)
    return app_framework::ReportStartFailure(kAtelier, ExplainFailure(failure), GetMessageText(kFailure));

  ShowSplash();
  CMainFrame frame(builds);
  frame.RestoreWindowState();
  if (!frame.OpenCommandLineFiles(arguments)) return 1;
  if (arguments.empty() && Preferences::Read().showWelcome) frame.ShowWelcomeScreen();
  return desk::Loop_Run();
}

}  // namespace
}  // namespace infobase_builder

int main(int count, char** arguments) {
  return app_framework::RunProgram(infobase_builder::kAtelier, {arguments + (count > 0), arguments + count},
                                   infobase_builder::InitInstance);
}
