#include <QLabel>
#include <QSysInfo>

#include "platform/code_page.h"
#include "platform/desk/dialog_widgets.h"
#include "platform/desk/picture.h"
#include "platform/desk/resources.h"
#include "uikit/dialog/common_dialogs.h"
#include "uikit/dialog/strings.enu.h"

namespace uikit {
namespace {

enum : int { kTitle = 132, kVersion, kCopyright, kTrademarks, kSystem, kPicture };

// Starts from the window's font, not the label's, so repeated calls don't add up. `QFontInfo`
// gives a point size even if the font was specified in pixels. With a 10-point font, the title
// gets 15 points and the trademarks 8.5.
void ScaleFont(ZWND dialog, int id, double factor, bool bold) {
  auto* label = desk::Dlg_GetControlAs<QLabel>(dialog, id);
  if (!label) return;
  QFont font = label->window()->font();
  font.setPointSizeF(QFontInfo(font).pointSizeF() * factor);
  font.setBold(bold);
  label->setFont(font);
}

}  // namespace

void CAboutDlg::OnInitDialog() {
  constexpr double kTitleSize = 1.5, kSmallPrint = 0.85;
  CZRDialog::OnInitDialog();
  ScaleFont(Window(), kTitle, kTitleSize, true);
  ScaleFont(Window(), kTrademarks, kSmallPrint, false);
  if (const desk::Picture picture = desk::Res_Picture(Module()->GetHandle(), pictureId_))
    desk::Dlg_SetPicture(Window(), kPicture, picture);
  desk::Dlg_SetText(Window(), kVersion,
                    common::FormatPrintf(GetString(msg::kProductVersion), {PRODUCT_VERSION}));
  desk::Dlg_SetText(Window(), kCopyright, platform::FromUtf8(PRODUCT_COPYRIGHT));
  desk::Dlg_SetText(Window(), kSystem, desk::FromQt(QSysInfo::prettyProductName()));
}

void AboutDialog(ZWND parent, uint32_t dialogId, uint32_t pictureId) {
  CAboutDlg(parent, dialogId, pictureId).DoModal();
}

}  // namespace uikit
