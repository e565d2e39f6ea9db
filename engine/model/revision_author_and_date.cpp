/*
 * Supplies the user name and the timestamp text for a save. The name comes from the first source
 * that has one, and a fallback name is written to the user's options, where later calls find it.
 */
#include "engine/model/revision_author_and_date.h"

#include <cstdio>

#include "common/registry_options.h"
#include "platform/clock.h"
#include "platform/user_and_computer_name.h"

namespace engine {

namespace {

constexpr size_t kMaxUserName = 27;
constexpr char kOptions[] = "Software\\Brixa\\4";
constexpr char kUserNameOption[] = "UserName";

std::string FindUserName() {
  if (std::string name = platform::GetUserName(); !name.empty()) return name;
  if (auto name = common::ReadOption(common::kBothRoots, kOptions, kUserNameOption); name && !name->empty())
    return *name;
  std::string name = platform::GetComputerName();
  if (name.empty()) name = "Unknown";
  common::WriteOption(common::kUserRoot, kOptions, kUserNameOption, name);
  return name;
}

}  // namespace

std::string GetUserName() {
  return FindUserName().substr(0, kMaxUserName);
}

std::string GetRevisionDateString() {
  const platform::SYSDATETIME now = platform::GetDateTime();
  // Midnight and noon both give 0 here, which is printed as 12.
  const uint32_t hour = now.time.hour % 12;
  char text[64];
  std::snprintf(text, sizeof text, "%u/%02u/%02u %u:%02u:%02u %s", now.date.month, now.date.day,
                now.date.year % 100, hour == 0 ? 12 : hour, now.time.minute, now.time.second,
                now.time.hour < 12 ? "AM" : "PM");
  return text;
}

// The day has two digits, so the year starts at index 5, or at 6 when index 5 holds the slash
// after a two-digit month. Years 90 to 99 become 19xx and others 20xx: "12/05/26" gives
// "12/05/2026".
std::string ExpandYear(std::string date) {
  if (date.size() < 7) return date;
  const size_t year = date[5] >= '0' && date[5] <= '9' ? 5 : 6;
  return date.insert(year, date[year] == '9' ? "19" : "20");
}

}  // namespace engine
