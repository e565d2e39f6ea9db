// The reader's arguments. A switch begins with "-", or with "/" when it holds no second one and names no
// file; its letters have no case.
//
//   NAME               an infobase to open
//   -I NAME...         the same for all arguments up to the next switch
//   -Q WORD...         the query for those that follow, up to the next argument that begins with "-" or "/"
//   @FILE  ~FILE       a file with more arguments
//   -C KEY             the configuration key
//   -l1031             the locale
//   -BrixaHelp  -SingleInstance  -RegServer  -UnRegServer
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace reader::shell {

using Arguments = std::vector<std::string>;  // without the program's name

bool CmdLine_IsSwitch(const Arguments& arguments, std::string_view name);
inline bool CmdLine_IsHelp(const Arguments& arguments) {
  return CmdLine_IsSwitch(arguments, "BrixaHelp");
}
inline bool CmdLine_IsRegServer(const Arguments& arguments) {
  return CmdLine_IsSwitch(arguments, "RegServer");
}
inline bool CmdLine_IsUnRegServer(const Arguments& arguments) {
  return CmdLine_IsSwitch(arguments, "UnRegServer");
}
inline bool CmdLine_IsSingleInstance(const Arguments& arguments) {
  return CmdLine_IsSwitch(arguments, "SingleInstance");
}
std::string CmdLine_ParseConfiguration(const Arguments& arguments);  // empty when there is none
uint32_t CmdLine_ParseLocale(const Arguments& arguments);            // 0 when there is none

// Those with blanks in quotes.
std::string CmdLine_Join(const Arguments& arguments);

struct OpenRequest {
  std::string name, query;
  bool operator==(const OpenRequest&) const = default;
};
struct OpenRequests {
  std::vector<OpenRequest> list;
  std::optional<std::string> error;  // what stopped the reading after those
};

OpenRequests CmdLine_Parse(const Arguments& arguments);
// The arguments of another copy, which works in `folder`: names that exist there become absolute.
OpenRequests CmdLine_ParseSingle(const Arguments& arguments, const std::string& folder);

}  // namespace reader::shell
