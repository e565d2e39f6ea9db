// The command line of the reader. Switches begin with "-", and their case is ignored. They can also begin
// with "/", unless the argument contains a second "/" or is the name of an existing file.
//
//   NAME               opens an infobase
//   -I NAME...         opens infobases, up to the next switch. Their names can begin with "@" or "~"
//   -Q WORD...         runs a query in all infobases that follow. The query ends before the next argument
//                      that begins with "-" or "/"
//   @FILE  ~FILE       reads more arguments from a file
//   -C KEY             reads and stores the settings under this key
//   -l1031             sets the language, here German
//   -BrixaHelp         runs the program as the help viewer
//   -SingleInstance    passes the arguments to a reader that is already running
//   -RegServer         registers the file types
//   -UnRegServer       removes the file types and the settings
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace reader::shell {

using Arguments = std::vector<std::string>;  // without the name of the program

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
std::string CmdLine_ParseConfiguration(const Arguments& arguments);  // empty if there is no -C
uint32_t CmdLine_ParseLocale(const Arguments& arguments);            // 0 if there is no -l

// Joins the arguments into one string, with quotes around arguments that contain blanks.
std::string CmdLine_JoinArguments(const Arguments& arguments);

struct OpenRequest {
  std::string name, query;
  bool operator==(const OpenRequest&) const = default;
};
struct OpenRequests {
  std::vector<OpenRequest> list;
  std::optional<std::string> error;  // why the remaining arguments were ignored, if there was an error
};

OpenRequests CmdLine_Parse(const Arguments& arguments);
// Parses the arguments that another instance of the reader has passed on. `folder` is the current folder of
// that instance. The names of files that exist there become absolute paths.
OpenRequests CmdLine_ParseSingle(const Arguments& arguments, const std::string& folder);

}  // namespace reader::shell
