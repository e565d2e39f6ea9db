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
struct HandOver {
  std::string folder;
  Arguments arguments;
  bool operator==(const HandOver&) const = default;
};
using OutsideCommand = std::variant<std::monostate, OpenCommand, CloseCommand, HelpCommand, HandOver>;

// The first alternative for what is none of them.
OutsideCommand ParseOutsideCommand(std::string_view text);
std::string FormatHandOver(const HandOver& handOver);

}  // namespace reader::shell
