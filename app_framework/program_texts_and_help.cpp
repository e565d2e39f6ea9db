#include "app_framework/program_texts_and_help.h"

#include "app_framework/strings.enu.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/qt_interop.h"
#include "platform/dynamic_library_loading.h"
#include "platform/path.h"
#include "platform/paths_from_other_systems.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/base/locale_resources.h"

namespace app_framework {

using uikit::FastString;

QString Text(uint32_t textId) {
  return desk::ToQt(FastString(textId));
}

QString Text(uint32_t textId, std::initializer_list<common::Insert> inserts) {
  return desk::DisplayedTextToQt(common::FormatPrintf(FastString(textId), inserts));
}

void ShowHelp(uint32_t topic) {
  // Pass the file name of the help infobase without a folder, so that the reader opens the version in the
  // user's language.
  const std::string infobase = uikit::BrixaHelpFindInfobase();
  const std::string folder = platform::GetDir(platform::GetProgramPath());
  if (platform::FindForeignPath(folder, infobase).empty() ||
      !uikit::BrixaHelp(infobase, true, FastString(topic)))
    desk::Dlg_MessageBox(nullptr, FastString(msg::kCannotShowHelp), {}, desk::kIconWarning);
}

}  // namespace app_framework
