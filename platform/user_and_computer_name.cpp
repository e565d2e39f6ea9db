#include "platform/user_and_computer_name.h"

#include <pwd.h>
#include <unistd.h>

#include <climits>
#include <vector>

#include "platform/code_page.h"

namespace platform {

std::string GetUserName() {
  std::vector<char> buffer(1 << 14);
  passwd entry;
  passwd* found = nullptr;
  if (getpwuid_r(geteuid(), &entry, buffer.data(), buffer.size(), &found) != 0 || !found) return {};
  return FromUtf8(found->pw_name);
}

std::string GetComputerName() {
  char name[HOST_NAME_MAX + 1] = {};
  if (gethostname(name, sizeof name - 1) != 0) return {};
  return FromUtf8(name);
}

}  // namespace platform
