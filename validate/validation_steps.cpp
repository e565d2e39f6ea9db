/*
 * Hands both validation steps to the framework's conversion function, which Convert looks up at
 * run time in the library that created the session. RunValidation empties the validation
 * directory, names the validator as the tool for the output and starts at 0 percent. RunReport
 * passes the same directory as input and starts at 50, so it needs the files that a successful
 * RunValidation has left there.
 */
#include "validate/validation_steps.h"

#include "filters/filter_framework_interface.h"
#include "platform/dynamic_library_loading.h"
#include "validate/base/validation_results_folder.h"
#include "validate/document_scan/option_reader_and_report_header.h"

namespace validate {
namespace {

constexpr uint32_t kValidatesInfobase = 8;  // value of tagTOOLSESSION::stepType
constexpr uint32_t kFirstHalf = 0, kSecondHalf = 50, kHalves = 2;

int32_t Convert(const flt::StepCall& call, const tagFLTFILELIST& input, const tagFLTFILELIST& output,
                uint32_t startPercent) {
  // Holds the library until the conversion has returned, since convert points into its code.
  const std::unique_ptr<void, void (*)(void*)> framework(platform::LoadModule(GetFrameworkPath(call.tool)),
                                                         platform::FreeModule);
  const auto convert = reinterpret_cast<decltype(&TavFlt_DoStepConvertWithStatusA)>(
      framework ? platform::FindModuleProcedure(framework.get(), "TavFlt_DoStepConvertWithStatusA")
                : nullptr);
  if (!convert) return TFERR_NO_LIBRARY;
  HideNotices(call.tool);
  return convert(call.tool, call.name.c_str(), call.options, call.buildType, &input, &output, startPercent,
                 kHalves);
}

}  // namespace

std::string GetFrameworkPath(const tagTOOLSESSION* tool) {
  return platform::GetModulePathAt(reinterpret_cast<const void*>(tool->log));
}

int32_t RunValidation(const flt::StepCall& call) {
  tagFLTFILENODE source = call.Input(), target = call.Output();
  if (flt::ToStringView(target.file).empty()) return TFERR_PARAMETER;
  const ValidationResultsFolder directory(call.tool, target.file);
  const std::string toFixExtension = flt::FltOptGetStr(call.options, kToFixExtensionOption);
  // Comes before the check of the input, so that a call without input leaves no earlier data
  // either.
  directory.Clear(toFixExtension);
  if (!call.input) return TFERR_PARAMETER;

  if (call.tool->stepType == kValidatesInfobase && flt::ToStringView(source.tool).empty())
    source.tool = "Infobase";
  target.tool = kFilterName;
  tagFLTFILELIST input = *call.input, output = *call.output;
  // The changes are made to copies, so the caller's lists stay as they are. An empty input list
  // stays empty.
  if (input.first) input.first = &source;
  output.first = &target;
  const int32_t result = Convert(call, input, output, kFirstHalf);
  if (result != 0) directory.Clear(toFixExtension);
  return result;
}

int32_t RunReport(const flt::StepCall& call) {
  const tagFLTFILENODE directory{.file = call.Input().file, .tool = kFilterName}, nowhere{.file = ""};
  if (!directory.file) return TFERR_PARAMETER;
  return Convert(call, {.kind = STEPIO_SOURCES, .first = &directory},
                 {.kind = STEPIO_FILE, .first = &nowhere}, kSecondHalf);
}

}  // namespace validate
