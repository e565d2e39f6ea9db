// Access to the manager (the interface to infobases), the filter framework and the user. The process has one
// of each.
#pragma once

#include <cstdint>

#include "infobase_builder/base/user_messages.h"

struct tagTAVSESSION;
struct tagTOOLSESSION;

namespace infobase_builder {

constexpr char kResourcePattern[] = "Atl%s%s";

// The functions in this library require a session that has been started, and the resource module in
// `uikit::g_hinstResource`.
class InfobaseAndFilterSession {
 public:
  explicit InfobaseAndFilterSession(User& user);
  ~InfobaseAndFilterSession();
  InfobaseAndFilterSession(const InfobaseAndFilterSession&) = delete;
  InfobaseAndFilterSession& operator=(const InfobaseAndFilterSession&) = delete;

  // Starts the session, and registers new tool libraries. Returns 0, or the ID of an error message.
  int32_t Start(uint32_t locale);

 private:
  bool initialized_ = false;
  tagTAVSESSION* manager_ = nullptr;
};

tagTOOLSESSION* GetToolSession();
User& GetUser();

}  // namespace infobase_builder
