// The About box of a program.
#pragma once

#include "app_framework/program_startup.h"

class QLayout;
class QWidget;

namespace app_framework {

// Displays the program's icon, title, version and copyright notice.
void ShowAboutBox(QWidget* parent, const ProgramDescription& program, int id, uint32_t captionId,
                  uint32_t helpTopic = 0);
// Returns the content of the About box without its buttons, for a splash screen.
QLayout* MakeProgramBanner(const ProgramDescription& program);

}  // namespace app_framework
