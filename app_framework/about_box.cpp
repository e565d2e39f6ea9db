/*
 * Builds the banner of a program, with its icon on the left and its texts beside it, and shows it
 * in a modal dialog with a row of buttons below. ShowAboutBox creates the dialog as a temporary
 * object, which lives until Run returns.
 */
#include "app_framework/about_box.h"

#include "app_framework/dialog.h"
#include "app_framework/menu_and_toolbar_commands.h"
#include "app_framework/program_texts_and_help.h"
#include "app_framework/strings.enu.h"

namespace app_framework {
namespace {

class AboutBox : public Dialog {
 public:
  AboutBox(QWidget* parent, const ProgramDescription& program, int number, uint32_t caption, uint32_t help)
      : Dialog(parent, number, Text(caption), help) {
    // The buttons are listed here because the default row would also contain Cancel.
    std::vector<Cell> buttons = {MakeOkButton()};
    if (help != 0) buttons.push_back(MakeHelpButton());
    SetContent(MakeProgramBanner(program), buttons);
  }
};

}  // namespace

QLayout* MakeProgramBanner(const ProgramDescription& program) {
  constexpr int kIconSize = 96, kGap = 18;
  constexpr int kPicture = 1000, kVersion = 1206, kNotice = 1208;
  constexpr double kTitleScale = 1.8;
  QLabel* picture = Static(kPicture);
  picture->setPixmap(LoadResourceIcon(program.iconId).pixmap(kIconSize));
  QLabel* title = Heading(program.titleId, kTitleScale);
  QLabel* version = Static(kVersion);
  version->setText(Text(msg::kVersion, {PRODUCT_VERSION}));
  QLabel* notice = Static(kNotice);
  notice->setText(PRODUCT_COPYRIGHT);
  // The two inner stretches center the texts vertically beside the icon. The last one keeps both
  // at the left edge.
  QBoxLayout* plate = Row({picture, Column({kStretch, title, version, notice, kStretch}), kStretch});
  // Index 1 is the position between the picture and the column of texts.
  plate->insertSpacing(1, kGap);
  plate->setContentsMargins(kGap, kGap, kGap, kGap);
  return plate;
}

void ShowAboutBox(QWidget* parent, const ProgramDescription& program, int id, uint32_t captionId,
                  uint32_t helpTopic) {
  AboutBox(parent, program, id, captionId, helpTopic).Run();
}

}  // namespace app_framework
