#include "filters/framework/builtin/progress_stage.h"

#include "filters/framework/strings.enu.h"
#include "filters/kit/messages.h"

namespace framework {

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

}  // namespace framework
