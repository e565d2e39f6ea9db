// What other programs tell a running reader. Keywords have no case.
//
//   [Open("PATH")]
//   [Close]
//   [Help("INFOBASE|TRUE|QUERY")]       TRUE shows only the records that are found
//   [Arguments]4:/tmp5:a.tav            from a second copy: its folder and arguments, each after its length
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

// The first alternative for what is none of them.
ExternalCommand ParseExternalCommand(std::string_view text);
std::string FormatForwardedArguments(const ForwardedArguments& forwarded);

}  // namespace reader::shell
