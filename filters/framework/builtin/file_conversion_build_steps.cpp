// The steps that convert files to other files.
#include "filters/framework/builtin/filters_and_build_steps.h"
#include "filters/framework/builtin/progress_stage.h"
#include "filters/framework/builtin/session_and_infobase_smart_pointers.h"
#include "filters/framework/pipeline/preprocessing_of_files.h"
#include "filters/framework/tools/filter_plugin_loader.h"
#include "filters/framework/tools/tool_session.h"

using namespace framework;
using flt::ToStringView;

namespace framework {
namespace {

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
