#include "production/base/session.h"

#include "filters/tavflt.h"
#include "production/resources/messages.enu.h"

namespace production {
namespace {

tagTOOLSESSION* tool_session = nullptr;
User* the_user = nullptr;

}  // namespace

Session::Session(User& user) {
  the_user = &user;
}

Session::~Session() {
  TavFlt_EndToolSession(std::exchange(tool_session, nullptr));
  if (manager_) Tav_DestroySession(manager_);
  if (initialized_) Tav_Terminate();
  the_user = nullptr;
}

int32_t Session::Start(uint32_t locale) {
  initialized_ = Tav_Initialize(locale) == TAV_OK;
  if (Tav_CreateSession(&manager_) != TAV_OK) return msg::kCannotLogIn;
  if (TavFlt_BeginToolSession(manager_, nullptr, locale, &tool_session) != 0)
    return msg::kCannotStartToolSession;
  TavFlt_AutoRegisterToolsA(tool_session, nullptr, nullptr);
  return 0;
}

tagTOOLSESSION* ToolSession() {
  return tool_session;
}

User& TheUser() {
  return *the_user;
}

}  // namespace production
