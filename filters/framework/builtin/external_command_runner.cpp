#include <cerrno>
#include <chrono>
#include <filesystem>

#include "filters/framework/builtin/filters_and_build_steps.h"
#include "filters/framework/strings.enu.h"
#include "filters/framework/tools/filter_plugin_loader.h"
#include "platform/clock.h"
#include "platform/error_text.h"
#include "platform/file.h"
#include "platform/program_launcher.h"

namespace framework {
namespace {

constexpr uint64_t kStatusInterval = 200;

// Splits the command line into arguments first, and only then inserts the full paths of the input and output.
// Even if a file name contains blanks or quotation marks, it therefore can't become several arguments or an
// option.
std::vector<std::string> MakeArguments(const std::string& line, const flt::TransformCall& call) {
  std::vector<std::string> arguments = platform::SplitCommandLine(line);
  for (std::string& argument : arguments) {
    argument = flt::ExpandPlaceholders(argument, [&](char letter) -> std::optional<std::string> {
      if (letter != 'I' && letter != 'O') return std::nullopt;
      return std::filesystem::absolute(letter == 'I' ? call.input : call.output).string();
    });
  }
  return arguments;
}

std::filesystem::file_time_type GetFileTime(const std::string& path) {
  std::error_code missing;
  return std::filesystem::last_write_time(path, missing);
}

}  // namespace

int32_t RunCommandLine(const flt::TransformCall& call) {
  const flt::Messages messages(call.tool);
  const std::string name = GetDisplayName(call.tool, FLTTYPE_TRANSFORM, call.name);
  const std::vector<std::string> arguments = MakeArguments(flt::FltOptGetStr(call.options, "CmdLine"), call);
  if (arguments.empty()) {
    messages.FltLogMessage(msg::kNoCommandLine, {name});
    return TFERR_NO_OPTION;
  }

  const auto timeBefore = GetFileTime(call.output);
  uint64_t lastUpdate = platform::GetMonotonicMilliseconds();
  const platform::ProgramResult result = platform::RunProgram({arguments}, [&] {
    if (platform::GetMonotonicMilliseconds() - lastUpdate < kStatusInterval) return true;
    lastUpdate = platform::GetMonotonicMilliseconds();
    return messages.ShouldContinue();
  });

  if (result.kind == platform::ProgramResult::kCancelled) {
    if (GetFileTime(call.output) != timeBefore) platform::DeleteFile(call.output);
    return TFERR_CANCELLED;
  }
  if (result.kind == platform::ProgramResult::kNotStarted) {
    std::string line;
    for (const std::string& argument : arguments) line += (line.empty() ? "" : " ") + argument;
    const std::string reason =
        result.code == ENOENT
            ? common::FormatPrintf(messages.GetString(msg::kProgramNotFound), {arguments[0]})
            : messages.FileErrorText(platform::ErrorFromErrno(result.code));
    messages.FltLogMessage(msg::kCannotStartCommand, {line, result.code, reason});
    return TFERR_GENERAL;
  }
  // If a program crashes in a shell script, the shell returns 128 plus the signal number. Use the same exit
  // codes if the program itself has crashed.
  constexpr int kSignalBase = 128, kMaxSignal = 64;
  const int code = result.code + (result.kind == platform::ProgramResult::kKilled ? kSignalBase : 0);
  messages.FltLogMessage(msg::kCommandReturned, {name, code});
  if (code > kSignalBase && code <= kSignalBase + kMaxSignal) {
    return messages.FailWithReason(
        TFERR_GENERAL, common::FormatPrintf(messages.GetString(msg::kCommandCrashed), {code - kSignalBase}));
  }
  std::error_code missing;
  const bool hasOutput = GetFileTime(call.output) != timeBefore &&
                         std::filesystem::file_size(call.output, missing) > 0 && !missing;
  if (code == 0) return 0;
  if (!hasOutput) {
    return messages.FailWithReason(
        TFERR_GENERAL, common::FormatPrintf(messages.GetString(msg::kCommandWroteNothing), {code}));
  }
  messages.FltLogMessage(msg::kCommandMayBeIncomplete, {name, code});
  // The output may be incomplete. Make it older than the input, so that the next run creates it again.
  std::filesystem::last_write_time(call.output, GetFileTime(call.input) - std::chrono::seconds(2), missing);
  return 0;
}

}  // namespace framework
