/*
 * Runs a converter as a separate process and turns its result into a filter error code. The time
 * of the output file is compared before and after the run, so a failed run deletes only output
 * that it has changed.
 */
#include "filters/text/transforms/external_program.h"

#include <filesystem>

#include "filters/framework/strings.enu.h"
#include "filters/text/text.enu.h"
#include "platform/path.h"
#include "platform/program_launcher.h"

namespace transforms {
std::string FullPath(const std::string& path) {
  std::string full;
  // A path that can't be resolved is passed on unchanged.
  return platform::GetFullPath(path, &full) ? full : path;
}

int32_t RunExternalProgram(const flt::TransformCall& call, const char* pathOption,
                           std::vector<std::string> arguments) {
  const flt::Messages messages(call.tool);
  const std::string location = flt::FltOptGetStr(call.options, pathOption);
  if (location.empty()) {
    messages.FltLogMessage(msg::kProgramNotNamed, {call.name, pathOption});
    return TFERR_GENERAL;
  }
  arguments.insert(arguments.begin(), location);
  std::error_code ignored;
  // For a missing file this yields the minimum time, so a file that the program creates counts as
  // changed.
  const auto before = std::filesystem::last_write_time(call.output, ignored);
  const platform::ProgramResult result =
      platform::RunProgram({arguments}, [&] { return messages.UpdateStatus(0, 0, nullptr, nullptr); });
  if (result.HasSucceeded()) return 0;

  if (std::filesystem::last_write_time(call.output, ignored) != before)
    std::filesystem::remove(call.output, ignored);
  if (result.kind == platform::ProgramResult::kCancelled) return TFERR_CANCELLED;
  if (result.kind == platform::ProgramResult::kNotStarted) {
    messages.FltLogMessage(msg::kProgramNotStarted, {result.error, pathOption});
  } else {
    // The code of a killed program is negated, so 9 is logged as -9 and differs from exit code 9.
    messages.FltLogMessage(
        msg::kTransformFailedWith,
        {call.name, result.kind == platform::ProgramResult::kKilled ? -result.code : result.code});
  }
  return TFERR_GENERAL;
}

}  // namespace transforms
