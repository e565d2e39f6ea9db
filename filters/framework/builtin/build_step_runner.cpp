// Runs a build step, which can be built in or come from another library.
#include <utility>

#include "filters/framework/strings.enu.h"
#include "filters/framework/tools/failure_logging.h"
#include "filters/framework/tools/filter_plugin_loader.h"
#include "filters/framework/tools/tool_session.h"
#include "filters/kit/exported_functions.h"

using namespace framework;
using flt::ToStringView;

namespace framework {
namespace {

// Stores the current step in the tool session, and restores the previous one at the end.
class StepScope {
 public:
  StepScope(tagTOOLSESSION* tool, tagFLTOPTREAD* options, const char* optionString, uint32_t type)
      : tool_(tool),
        options_(std::exchange(tool->stepOptions, options)),
        optionString_(std::exchange(tool->stepOptionString, optionString)),
        type_(std::exchange(tool->stepType, type)),
        highestClass_(tool->logObject ? tool->logObject->GetHighestClass() : 0) {
    if (tool->logObject) tool->logObject->SetHighestClass(flt::FltOptGetInt(options, "FltOpt_LogMesType", 0));
  }
  ~StepScope() {
    tool_->stepOptions = options_;
    tool_->stepOptionString = optionString_;
    tool_->stepType = type_;
    if (tool_->logObject) tool_->logObject->SetHighestClass(highestClass_);
  }

 private:
  tagTOOLSESSION* tool_;
  tagFLTOPTREAD* options_;
  const char* optionString_;
  uint32_t type_, highestClass_;
};

}  // namespace
}  // namespace framework

int32_t TavFlt_DoStepA(tagTOOLSESSION* tool, const char* name, const char* options, STEPBUILDTYPE buildType,
                       _FLTBUILDINFO* buildInfo, const tagFLTFILELIST* input, const tagFLTFILELIST* output) {
  return RunEntryPoint(tool, [&]() -> int32_t {
    const auto step = LoadToolProcedure(tool, FLTTYPE_STEP, ToStringView(name), "");
    if (!step) return TFERR_NO_TOOL;
    const Operation operation(tool);
    const flt::OptionReader reader = flt::OpenOptions(&step->key, ToStringView(options));
    const StepScope scope(tool, reader.get(), options,
                          static_cast<uint32_t>(step->key.ReadNumber("Type").value_or(0)));
    tool->buildInfo = buildInfo;
    return operation.LogIfFailed(
        step->GetAddressAs<FLTSTEPPROC>()(tool, name, reader.get(), buildType, input, output),
        msg::kStepFailed, name);
  });
}
