#include "filters/framework/pipeline/filter_chain.h"

#include "filters/framework/strings.enu.h"
#include "filters/framework/tools/attached_filter_settings.h"
#include "filters/framework/tools/failure_logging.h"
#include "filters/framework/tools/filter_plugin_loader.h"
#include "filters/kit/entry_point_macros.h"

namespace framework {

FilterChain::~FilterChain() {
  TruncateTo(0);
}

// Ends chain filters, beginning with the last one, until only the first `filterCount` filters remain. The
// last filter receives codes first, so it may still send codes to the others while it ends.
void FilterChain::TruncateTo(size_t filterCount) {
  while (filters_.size() > filterCount) filters_.pop_back();
}

int32_t FilterChain::Load(tagFLTSESSION* session, const uikit::Key* key, std::string_view optionString) {
  const size_t count = filters_.size();
  const flt::CodeSink head = head_;
  for (AttachedTool& entry : ListAttachedTools(session->tool, FLTTYPE_CHAIN, key, optionString)) {
    const Operation operation(session->tool);
    if (const int32_t result = Add(session, entry.name, std::move(entry.options))) {
      TruncateTo(count);
      head_ = head;
      return operation.LogIfFailed(result, msg::kCannotStartChain, entry.name);
    }
  }
  return 0;
}

int32_t FilterChain::Add(tagFLTSESSION* session, const std::string& filterName, flt::OptionReader options) {
  const auto tool = LoadToolProcedure(session->tool, FLTTYPE_CHAIN, filterName, "Init");
  if (!tool) return TFERR_NO_TOOL;
  auto link = std::make_unique<Link<tagFLTCHAININFO>>();
  link->name = filterName;
  link->options = std::move(options);
  tagFLTCHAININFO info;
  const int32_t result = tool->GetAddressAs<FLTCHAININITPROC>()(
      FLT_VERSION, session, link->options.get(), link->name.c_str(), head_.procedure, head_.context, &info);
  if (result) return result;
  link->info = info;
  filters_.push_back(std::move(link));
  head_ = {info.write, info.instance};
  return 0;
}

}  // namespace framework
