// Usage: stencil [FILE.tem ...]
#include "controls/controls_library_startup.h"
#include "platform/desk/loop.h"
#include "template_editor/windows/main_frame.h"

namespace template_editor {
namespace {

class CStencilApp {
 public:
  CStencilApp() : isStarted_(ZrCtrl_Initialize(0) == ZRCTRL_OK) {}
  ~CStencilApp() {
    // Only a successful start is paired with a shutdown. The frame is local to `InitInstance`, so
    // it is destroyed before this runs.
    if (isStarted_) ZrCtrl_Terminate();
  }

  int InitInstance(const std::vector<std::string>& paths) const {
    if (!isStarted_) return app_framework::ReportStartFailure(kStencil, ZrCtrl_GetErrorA());
    CMainFrame frame;
    frame.show();
    // If opening the files fails, the event loop never starts and the exit code is 1.
    return frame.OpenCommandLineFiles(paths) ? desk::Loop_Run() : 1;
  }

 private:
  bool isStarted_;
};

}  // namespace
}  // namespace template_editor

int main(int count, char** arguments) {
  // Skips the program name. If `count` is 0, the range is empty instead of starting behind its
  // end.
  return app_framework::RunProgram(template_editor::kStencil, {arguments + (count > 0), arguments + count},
                                   [](const app_framework::Arguments& paths) {
                                     return template_editor::CStencilApp().InitInstance(paths);
                                   });
}
