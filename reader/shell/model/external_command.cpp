/*
 * Converts between text and the commands that another program sends. The parser tries one keyword
 * after another and cuts the matching one off its view of the text, so that the rest is the
 * content. Text that fits no command gives the empty alternative of the variant. Forwarded
 * arguments carry their lengths, so the formatter and the parser must change together.
 */
#include "reader/shell/model/external_command.h"

#include <charconv>

#include "common/ascii_case.h"
#include "reader/shell/model/list_valued_settings.h"

namespace reader::shell {
namespace {

constexpr std::string_view kArgumentsKeyword = "[Arguments]";

bool TakeKeyword(std::string_view& text, std::string_view keyword) {
  if (!common::EqualIgnoringAsciiCase(text.substr(0, keyword.size()), keyword)) return false;
  text.remove_prefix(keyword.size());
  return true;
}

ExternalCommand ParseForwardedArguments(std::string_view text) {
  Arguments all;
  while (!text.empty()) {
    const std::string_view digits = ConsumeField(text, ':');
    size_t length = 0;
    // A length beyond the end rejects the whole command: "99:a" promises 99 bytes but has one. In
    // "4:/tmp5:a.tav" the lengths give "/tmp" and "a.tav".
    if (std::from_chars(digits.begin(), digits.end(), length).ec != std::errc() || length > text.size())
      return {};
    all.emplace_back(text.substr(0, length));
    text.remove_prefix(length);
  }
  if (all.empty()) return {};
  return ForwardedArguments{all.front(), {all.begin() + 1, all.end()}};
}

}  // namespace

ExternalCommand ParseExternalCommand(std::string_view text) {
  if (TakeKeyword(text, kArgumentsKeyword)) return ParseForwardedArguments(text);
  if (TakeKeyword(text, "[close]")) return CloseCommand{};
  // The last closing mark counts, because a path can contain the same characters.
  const size_t end = text.rfind("\")]");
  if (end == std::string_view::npos) return {};
  text = text.substr(0, end);
  if (TakeKeyword(text, "[open(\"")) return OpenCommand{std::string(text)};
  if (!TakeKeyword(text, "[help(\"")) return {};
  HelpCommand help;
  help.infobase = ConsumeField(text, '|');
  help.hitsOnly = common::EqualIgnoringAsciiCase(ConsumeField(text, '|'), "TRUE");
  help.query = text;
  return help;
}

std::string FormatForwardedArguments(const ForwardedArguments& forwarded) {
  const auto addLength = [](const std::string& text) { return std::to_string(text.size()) + ':' + text; };
  std::string text = std::string(kArgumentsKeyword) + addLength(forwarded.folder);
  for (const std::string& argument : forwarded.arguments) text += addLength(argument);
  return text;
}

}  // namespace reader::shell
