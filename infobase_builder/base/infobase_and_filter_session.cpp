#include "infobase_builder/base/infobase_and_filter_session.h"

#include <utility>

#include "filters/filter_framework_interface.h"
#include "infobase_builder/resources/messages.enu.h"

namespace infobase_builder {
namespace {

tagTOOLSESSION* toolSession = nullptr;
User* theUser = nullptr;

}  // namespace

InfobaseAndFilterSession::InfobaseAndFilterSession(User& user) {
  theUser = &user;
}

InfobaseAndFilterSession::~InfobaseAndFilterSession() {
  TavFlt_EndToolSession(std::exchange(toolSession, nullptr));
  if (manager_) Tav_DestroySession(manager_);
  if (initialized_) Tav_Terminate();
  theUser = nullptr;
}

int32_t InfobaseAndFilterSession::Start(uint32_t locale) {
  initialized_ = Tav_Initialize(locale) == TAV_OK;
  if (Tav_CreateSession(&manager_) != TAV_OK) return msg::kCannotLogIn;
  if (TavFlt_BeginToolSession(manager_, nullptr, locale, &toolSession) != 0)
    return msg::kCannotStartToolSession;
  TavFlt_AutoRegisterToolsA(toolSession, nullptr, nullptr);
  return 0;
}

tagTOOLSESSION* GetToolSession() {
  return toolSession;
}

User& GetUser() {
  return *theUser;
}

}  // namespace infobase_builder
