// Runs steps, and implements the built-in steps that convert files to other files.
#include <utility>

#include "filters/framework/builtin/filters_and_build_steps.h"
#include "filters/framework/builtin/smart_pointers_and_build_progress.h"
#include "filters/framework/pipeline/preprocessing_of_files.h"
#include "filters/framework/strings.enu.h"
#include "filters/framework/tools/failure_logging.h"
#include "filters/framework/tools/filter_plugin_loader.h"
#include "filters/framework/tools/tool_session.h"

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

FilterSessionPtr BeginConversion(tagTOOLSESSION* tool, const tagFLTFILELIST* output) {
  if (!output || !output->first) flt::Fail(TFERR_PARAMETER);
  tagFLTSESSION* session = nullptr;
  if (const int32_t result =
          TavFlt_BeginConversionSessionA(tool, output->first->tool, output->first->options, &session))
    flt::Fail(result);
  return FilterSessionPtr(session);
}

int32_t ConvertFilesTo(tagFLTSESSION* session, const tagFLTFILELIST* input, const tagFLTFILELIST& output) {
  if (!input) return TFERR_PARAMETER;
  const char* const file = output.first->file;
  // If there is neither an export filter nor an output file, the import filter writes only to the log. The
  // link checker creates its report in this way.
  if (session->toName.empty() && file && !*file) return TavFlt_ParseFileListA(session, input);
  const int32_t result = TavFlt_OpenOutputFileA(session, file);
  return result ? result : ParseAndClose(session, input);
}

}  // namespace

FLTSTATUSRET ProgressStage::OnStatus(void* context, uint32_t overallPercent, uint32_t filePercent,
                                     const char* file, const char* text) {
  ProgressStage& stage = *static_cast<ProgressStage*>(context);
  const FLTSTATUSRET result =
      TavFlt_UpdateStatusA(stage.tool, stage.base + overallPercent / stage.divisor, filePercent, file, text);
  stage.isStopped |= result == FLTSTATUS_STOP;
  return result;
}

int ProgressStage::OnProgress(void* context, uint32_t percent, const char* text) {
  ProgressStage& stage = *static_cast<ProgressStage*>(context);
  // Don't show the manager's text, because it is a code such as "OPT-RD: 000-012-345". The step has already
  // displayed what it is doing.
  if (percent <= 100) return OnStatus(context, percent, percent, nullptr, nullptr);
  const uint32_t message = percent == UINT32_MAX ? msg::kStepNotice : msg::kStepWarning;
  TavFlt_LogMessageA(stage.tool, nullptr, flt::Messages(stage.tool).GetString(message),
                     flt::CodeArgument(text ? text : "").value, 0);
  return !stage.isStopped;
}

int32_t ParseAndClose(tagFLTSESSION* session, const tagFLTFILELIST* input) {
  const int32_t parsed = TavFlt_ParseFileListA(session, input);
  const int32_t closed = TavFlt_CloseOutputFile(session);
  return parsed < 0 || !closed ? parsed : closed;
}

int32_t ConvertFiles(const flt::StepCall& call) {
  return TavFlt_DoStepConvertA(call.tool, call.name.c_str(), call.options, call.buildType, call.input,
                               call.output);
}

int32_t ExtractInfobase(const flt::StepCall& call) {
  if (!call.input || !call.input->first) return TFERR_PARAMETER;
  const std::string filter = flt::FltOptGetStr(call.options, "FromFlt");
  tagFLTFILENODE first = call.Input();
  if (!filter.empty()) first.tool = filter.c_str();
  if (ToStringView(first.tool).empty()) first.tool = "Infobase";
  if (ToStringView(first.options).empty()) first.options = "{Options:RecID=1}";
  tagFLTFILELIST input = *call.input;
  input.first = &first;

  const FilterSessionPtr session = BeginConversion(call.tool, call.output);
  const int32_t result =
      TavFlt_LoadChainFiltersA(session.get(), FLTTYPE_STEP, call.name.c_str(), call.tool->stepOptionString);
  return result ? result : ConvertFilesTo(session.get(), &input, *call.output);
}

int32_t TransformFiles(const flt::StepCall& call) {
  const auto key = FindToolKey(call.tool, FLTTYPE_STEP, call.name);
  if (!key) return TFERR_NO_TOOL;
  if (!call.Input().file) return TFERR_PARAMETER;
  FileTransformChain run(call.tool, call.Input().file);
  const int32_t result = run.Run(
      ListAttachedTools(call.tool, FLTTYPE_TRANSFORM, &*key, ToStringView(call.tool->stepOptionString)),
      std::string(ToStringView(call.Output().file)));
  run.FinishIntermediateFile();
  return result;
}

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

int32_t TavFlt_DoStepConvertA(tagTOOLSESSION* tool, const char* name, tagFLTOPTREAD* reader,
                              STEPBUILDTYPE buildType, const tagFLTFILELIST* input,
                              const tagFLTFILELIST* output) {
  return TavFlt_DoStepConvertWithStatusA(tool, name, reader, buildType, input, output, 0, 1);
}

int32_t TavFlt_DoStepConvertWithStatusA(tagTOOLSESSION* tool, const char*, tagFLTOPTREAD*, STEPBUILDTYPE,
                                        const tagFLTFILELIST* input, const tagFLTFILELIST* output,
                                        uint32_t base, uint32_t divisor) {
  if (!divisor) return TFERR_PARAMETER;
  return RunEntryPoint(tool, [&] {
    ProgressStage stage{tool, base, divisor};
    const FilterSessionPtr session = BeginConversion(tool, output);
    TavFlt_RegisterFltStatusCallBackA(session.get(), ProgressStage::OnStatus, &stage);
    return ConvertFilesTo(session.get(), input, *output);
  });
}
