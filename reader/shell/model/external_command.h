// Commands that other programs send to a running reader. The case of the keywords is ignored.
//
//   [Open("PATH")]
//   [Close]
//   [Help("INFOBASE|TRUE|QUERY")]       TRUE displays only the records that the query finds
//   [Arguments]4:/tmp5:a.tav            the current folder and the arguments of a second reader, which exits
//                                       after sending this command. Each string is preceded by its length
#pragma once

#include <string>
#include <string_view>
#include <variant>

#include "reader/shell/model/command_line.h"

namespace reader::shell {

struct OpenCommand {
  std::string path;
  bool operator==(const OpenCommand&) const = default;
};
struct CloseCommand {
  bool operator==(const CloseCommand&) const = default;
};
struct HelpCommand {
  std::string infobase;
  bool hitsOnly = false;
  std::string query;
  bool operator==(const HelpCommand&) const = default;
};
struct ForwardedArguments {
  std::string folder;
  Arguments arguments;
  bool operator==(const ForwardedArguments&) const = default;
};
using ExternalCommand =
    std::variant<std::monostate, OpenCommand, CloseCommand, HelpCommand, ForwardedArguments>;

// Returns `std::monostate` if the text is none of these commands.
ExternalCommand ParseExternalCommand(std::string_view text);
std::string FormatForwardedArguments(const ForwardedArguments& forwarded);

}  // namespace reader::shell
