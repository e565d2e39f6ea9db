// The library as a whole.
#include "controls/zrctrl.h"

#include "controls/errors/errors.h"
#include "controls/frame/library.h"

int32_t ZrCtrl_Initialize(uint32_t locale) {
  // Each part of the library has its line here, and its room in CMakeLists.txt.
  return controls::StartLibrary(locale, std::initializer_list<controls::StartPart>{
                                            //
                                        });
}

void ZrCtrl_Terminate() {
  controls::StopLibrary();
}

uint32_t ZrCtrl_GetLocale() {
  return controls::GivenLocale();
}

const char* ZrCtrl_GetErrorA() {
  return controls::Ctl_ErrorText().c_str();
}
