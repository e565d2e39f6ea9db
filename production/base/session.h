// The manager, the filter framework and the user, of which a process has one each.
#pragma once

#include <cstdint>

#include "production/base/messages.h"

struct tagTAVSESSION;
struct tagTOOLSESSION;

namespace production {

constexpr char kResourcePattern[] = "Atl%s%s";

// All of this library needs one that has started, and the resource module in `uikit::g_hinstResource`.
class Session {
 public:
  explicit Session(User& user);
  ~Session();
  Session(const Session&) = delete;
  Session& operator=(const Session&) = delete;

  // 0 or the number of a message. New tool libraries are registered.
  int32_t Start(uint32_t locale);

 private:
  bool initialized_ = false;
  tagTAVSESSION* manager_ = nullptr;
};

tagTOOLSESSION* GetToolSession();
User& GetUser();

}  // namespace production
