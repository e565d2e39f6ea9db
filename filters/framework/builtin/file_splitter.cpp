#include <utility>

#include "filters/filter_framework_interface.h"
#include "filters/framework/builtin/filters_and_build_steps.h"
#include "filters/framework/strings.enu.h"
#include "platform/code_page.h"

namespace framework {

FileSplitter::FileSplitter(const flt::FilterStartInfo& start)
    : ChainFilter(start),
      level_(flt::FltOptGetStr(start.options, "Level")),
      pattern_(flt::FltOptGetStr(start.options, "Format")),
      resendsDefinitions_(flt::FltOptGetInt(start.options, "ReDef", 1) != 0) {
  if (level_.empty()) {
    FltLogMessage(msg::kNoSplitLevel);
    flt::Fail(TFERR_NO_OPTION);
  }
  if (resendsDefinitions_) Session()->resendsDefinitions = true;
}

int32_t FileSplitter::WriteCode(const flt::Code& code) {
  const bool heldHeading =
      std::exchange(holdsHeading_, code.code == TF_CUSTOM_HEADING && code.number == FLTHEADING_ANNOUNCE);
  if (holdsHeading_) return 0;
  if (code.code == TF_RECORD_NEW && platform::EqualNoCase(code.Name(), level_)) {
    if (const int32_t result = TavFlt_SplitOutputFileA(Session(), pattern_.c_str(), code.DataAs<char>()))
      return result;
    if (resendsDefinitions_)
      flt::Check(TavFlt_RequestFromFilter(Session(), FLTREQUEST_RESEND_DEFINITIONS, nullptr, 0));
  }
  if (heldHeading) flt::Check(next_(TF_CUSTOM_HEADING, nullptr, FLTHEADING_ANNOUNCE));
  return next_(code);
}

}  // namespace framework
