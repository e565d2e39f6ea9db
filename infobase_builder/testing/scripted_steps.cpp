// Tools that tests control with options. Each step appends its name to "steps.txt", writes its output file
// and does what its options say. The URL filter "Web" reports a size and a date for every address. If the
// address ends with "slow", the filter first waits until the file that its option "Hold" specifies has been
// deleted.
#include <unistd.h>

#include <fstream>

#include "filters/kit/entry_point_macros.h"

namespace {

constexpr tagFLTREGISTERTOOL kTools[] = {
    {FLTTYPE_STEP, "V", "Scripted", "V", nullptr, "{:Type=1;Input=4;Output=5}"},
    {FLTTYPE_STEP, "C", "Scripted", "C", nullptr, "{:Type=2;Input=4;Output=3}"},
    {FLTTYPE_STEP, "N", "Scripted", "N", nullptr, "{:Type=4;Input=4;Output=1}"},
    {FLTTYPE_STEP, "I", "Scripted", "I", nullptr, "{:Type=8;Input=1;Output=5}"},
    {FLTTYPE_STEP, "F", "Scripted", "F", nullptr, "{:Type=32;Input=1;Output=0}"},
    {FLTTYPE_STEP, "ValFromVDB", "Scripted", "Report", nullptr, "{:Type=65536;Input=5;Output=0}"},
    {FLTTYPE_FROM, "Web", nullptr, "Web", nullptr, "{:URL=1}"},
};

int32_t Scripted(const flt::StepCall& call) {
  tagTOOLSESSION* tool = call.tool;
  const auto option = [&](const char* name) { return flt::FltOptGetInt(call.options, name, 0); };
  std::ofstream("steps.txt", std::ios::app) << (call.name == "ValFromVDB" ? "r" : call.name);
  if (call.Output().file && call.output->kind != STEPIO_VALIDATION)
    std::ofstream(call.Output().file) << call.name;
  for (int i = option("Warnings"); i > 0; --i) tool->log(tool, nullptr, "@Test:3000,; a warning", 0, 0);
  if (option("Failure")) tool->log(tool, nullptr, "@Test:1000,; a failure", 0, 0);
  // Ignores the return value, which may ask the step to stop, like a real step that is almost finished.
  const std::string text = flt::FltOptGetStr(call.options, "Say");
  tool->status(tool->statusContext, 50, 50, nullptr, text.c_str());
  while (option("Wait") && !std::ifstream("go")) {
    tool->status(tool->statusContext, 50, 50, nullptr, "waiting");
    usleep(1000);
  }
  return option("Result");
}

int32_t TellSize(const flt::FileCall& call, tagTAVFLT_FILE_INFO* info) {
  const std::string_view address = call.file;
  const std::string hold = flt::FltOptGetStr(call.options, "Hold");
  while (address.ends_with("slow") && access(hold.c_str(), F_OK) == 0) usleep(1000);
  info->size = static_cast<uint32_t>(address.size());
  info->modified = {.year = 2026, .month = 1, .day = 2};
  return 0;
}

}  // namespace

FLT_LIBRARY(kTools)
FLT_STEP(Scripted, Scripted)
FLT_FILE_INFO(Web, TellSize)
