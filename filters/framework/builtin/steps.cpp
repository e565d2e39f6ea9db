// Running a step, and the steps that turn files into files.
#include <utility>

#include "filters/framework/builtin/builtin.h"
#include "filters/framework/builtin/step_tools.h"
#include "filters/framework/pipeline/transforms.h"
#include "filters/framework/strings.enu.h"
#include "filters/framework/tools/failures.h"
#include "filters/framework/tools/tool_session.h"

using namespace framework;
using flt::TextOf;

namespace framework {
namespace {

// Gives the tool session what belongs to a step, and afterwards what it had.
class StepScope {
 public:
  // Each std::exchange installs the step's value and saves the previous one in the same
  // initializer. The log's highest class is saved here too, before the constructor body overwrites
  // it.
  StepScope(tagTOOLSESSION* tool, tagFLTOPTREAD* options, const char* optionString, uint32_t type)
      : tool_(tool),
        options_(std::exchange(tool->stepOptions, options)),
        optionString_(std::exchange(tool->stepOptionString, optionString)),
        type_(std::exchange(tool->stepType, type)),
        highestClass_(tool->logObject ? tool->logObject->GetHighestClass() : 0) {
    // A step without this option gets class 0, not the class of whatever ran before it. A session
    // without a log skips this.
    if (tool->logObject) tool->logObject->SetHighestClass(flt::FltOptGetInt(options, "FltOpt_LogMesType", 0));
  }
  // Also runs when the step ends with an exception, so a step that runs another step through
  // TavFlt_DoStepA gets its own options back.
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

// Throws through flt::Fail instead of returning an error, so callers always receive an open
// session. It also checks the output list, which lets them dereference `output` and
// `output->first` afterwards.
FilterSessionPtr BeginConversion(tagTOOLSESSION* tool, const tagFLTFILELIST* output) {
  if (!output || !output->first) flt::Fail(TFERR_PARAMETER);
  tagFLTSESSION* session = nullptr;
  if (const int32_t result =
          TavFlt_BeginConversionSessionA(tool, output->first->tool, output->first->options, &session))
    flt::Fail(result);
  return FilterSessionPtr(session);
}

// Expects an output list that BeginConversion has already accepted. Only the input can still be
// null here.
int32_t ConvertInto(tagFLTSESSION* session, const tagFLTFILELIST* input, const tagFLTFILELIST& output) {
  if (!input) return TFERR_PARAMETER;
  // A null path and an empty path differ: only an empty one can take the branch without an output
  // file.
  const char* const file = output.first->file;
  // Such a reader writes only into the log.
  if (session->toName.empty() && file && !*file) return TavFlt_ParseFileListA(session, input);
  // If the output can't be opened, nothing is parsed, and there is nothing to close.
  const int32_t result = TavFlt_OpenOutputFileA(session, file);
  return result ? result : ParseAndClose(session, input);
}

}  // namespace

// Fits the percentage of one conversion into a larger operation. With base 50 and divisor 2, an
// overall value of 80 is shown as 50 + 80 / 2 = 90. The file's own percentage isn't scaled.
FLTSTATUSRET Stage::OnStatus(void* context, uint32_t overall, uint32_t filePercent, const char* file,
                             const char* text) {
  Stage& stage = *static_cast<Stage*>(context);
  const FLTSTATUSRET answer =
      TavFlt_UpdateStatusA(stage.tool, stage.base + overall / stage.divisor, filePercent, file, text);
  // Once set, the flag stays set, even if a later update gets another answer. OnProgress relies on
  // this.
  stage.stopped |= answer == FLTSTATUS_STOP;
  return answer;
}

// `percent` has two uses: values up to 100 are progress, and larger ones mark `text` as a message
// to log. UINT32_MAX makes it a notice, and any other value, such as 101, a warning.
int Stage::OnProgress(void* context, uint32_t percent, const char* text) {
  Stage& stage = *static_cast<Stage*>(context);
  // The manager's text is a tag such as "OPT-RD: 000-012-345"; the step has said in words what it does.
  if (percent <= 100) return OnStatus(context, percent, percent, nullptr, nullptr);
  const uint32_t message = percent == UINT32_MAX ? msg::kStepNotice : msg::kStepWarning;
  TavFlt_LogMessageA(stage.tool, nullptr, flt::Messages(stage.tool).String(message),
                     flt::Word(text ? text : "").value, 0);
  // Logging asks for no answer, so this repeats the remembered one: 0 after a stop, otherwise 1.
  return !stage.stopped;
}

// Closes the output even if parsing has failed. A parsing error takes precedence: -2 from parsing
// and -3 from closing give -2, but 5 and -3 give -3. If closing succeeds, a positive parsing
// result is kept.
int32_t ParseAndClose(tagFLTSESSION* session, const tagFLTFILELIST* input) {
  const int32_t parsed = TavFlt_ParseFileListA(session, input);
  const int32_t closed = TavFlt_CloseOutputFile(session);
  return parsed < 0 || !closed ? parsed : closed;
}

int32_t Convert(const flt::StepCall& call) {
  return TavFlt_DoStepConvertA(call.tool, call.name.c_str(), call.options, call.buildType, call.input,
                               call.output);
}

// Reads from an infobase unless told otherwise. The filter is the "FromFlt" option if set, then
// the one named by the input, then "Infobase".
int32_t Extract(const flt::StepCall& call) {
  if (!call.input || !call.input->first) return TFERR_PARAMETER;
  const std::string filter = flt::FltOptGetStr(call.options, "FromFlt");
  // The node and the list are copied because the caller's input is const and must keep its own
  // filter and options.
  tagFLTFILENODE first = call.Input();
  // The node only points to the text, so `filter` must live until the conversion has finished.
  if (!filter.empty()) first.tool = filter.c_str();
  if (TextOf(first.tool).empty()) first.tool = "Infobase";
  if (TextOf(first.options).empty()) first.options = "{Options:RecID=1}";
  tagFLTFILELIST input = *call.input;
  input.first = &first;

  const FilterSessionPtr session = BeginConversion(call.tool, call.output);
  // Chain filters are loaded before ConvertInto opens the output, so their constructors can't send
  // codes yet.
  const int32_t result =
      TavFlt_LoadChainFiltersA(session.get(), FLTTYPE_STEP, call.name.c_str(), call.tool->stepOptionString);
  return result ? result : ConvertInto(session.get(), &input, *call.output);
}

int32_t Transform(const flt::StepCall& call) {
  const auto key = FindToolKey(call.tool, FLTTYPE_STEP, call.name);
  if (!key) return TFERR_NO_TOOL;
  if (!call.Input().file) return TFERR_PARAMETER;
  TransformRun run(call.tool, call.Input().file);
  const int32_t result =
      run.Run(ListAttached(call.tool, FLTTYPE_TRANSFORM, &*key, TextOf(call.tool->stepOptionString)),
              std::string(TextOf(call.Output().file)));
  // Called after a failed run as well, before the result is returned.
  run.Finish();
  return result;
}

}  // namespace framework

int32_t TavFlt_DoStepA(tagTOOLSESSION* tool, const char* name, const char* options, STEPBUILDTYPE buildType,
                       _FLTBUILDINFO* buildInfo, const tagFLTFILELIST* input, const tagFLTFILELIST* output) {
  return Entry(tool, [&]() -> int32_t {
    const auto step = LoadTool(tool, FLTTYPE_STEP, TextOf(name), "");
    if (!step) return TFERR_NO_TOOL;
    const Operation operation(tool);
    const flt::OptionReader reader = flt::OpenOptions(&step->key, TextOf(options));
    // Declared after `reader`, so it is destroyed first. The session therefore gets its former
    // options back before the step's options are closed. A step without a "Type" number has type
    // 0.
    const StepScope scope(tool, reader.get(), options,
                          static_cast<uint32_t>(step->key.ReadNumber("Type").value_or(0)));
    tool->buildInfo = buildInfo;
    return operation.End(step->As<FLTSTEPPROC>()(tool, name, reader.get(), buildType, input, output),
                         msg::kStepFailed, name);
  });
}

int32_t TavFlt_DoStepConvertA(tagTOOLSESSION* tool, const char* name, tagFLTOPTREAD* reader,
                              STEPBUILDTYPE buildType, const tagFLTFILELIST* input,
                              const tagFLTFILELIST* output) {
  // Base 0 and divisor 1 leave the percentage unchanged.
  return TavFlt_DoStepConvertWithStatusA(tool, name, reader, buildType, input, output, 0, 1);
}

int32_t TavFlt_DoStepConvertWithStatusA(tagTOOLSESSION* tool, const char*, tagFLTOPTREAD*, STEPBUILDTYPE,
                                        const tagFLTFILELIST* input, const tagFLTFILELIST* output,
                                        uint32_t base, uint32_t divisor) {
  // Stage::OnStatus divides by this value.
  if (!divisor) return TFERR_PARAMETER;
  return Entry(tool, [&] {
    // The session keeps a pointer to `stage`, so `stage` is declared first and outlives it.
    Stage stage{tool, base, divisor};
    const FilterSessionPtr session = BeginConversion(tool, output);
    TavFlt_RegisterFltStatusCallBackA(session.get(), Stage::OnStatus, &stage);
    return ConvertInto(session.get(), input, *output);
  });
}
