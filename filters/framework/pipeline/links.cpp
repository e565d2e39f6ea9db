#include "filters/framework/pipeline/links.h"

#include "filters/framework/strings.enu.h"
#include "filters/framework/tools/attached.h"
#include "filters/framework/tools/failures.h"
#include "filters/framework/tools/tool_session.h"
#include "filters/kit/entry_points.h"

namespace framework {

Chain::~Chain() {
  Keep(0);
}

// From the front: a filter may still send while it ends.
void Chain::Keep(size_t count) {
  while (links_.size() > count) links_.pop_back();
}

int32_t Chain::Load(tagFLTSESSION* session, const uikit::Key* key, std::string_view optionString) {
  const size_t count = links_.size();
  const flt::CodeSink head = head_;
  for (AttachedTool& entry : ListAttached(session->tool, FLTTYPE_CHAIN, key, optionString)) {
    const Operation operation(session->tool);
    if (const int32_t result = Add(session, entry.name, std::move(entry.options))) {
      Keep(count);
      head_ = head;
      return operation.End(result, msg::kCannotStartChain, entry.name);
    }
  }
  return 0;
}

int32_t Chain::Add(tagFLTSESSION* session, const std::string& name, flt::OptionReader options) {
  const auto tool = LoadTool(session->tool, FLTTYPE_CHAIN, name, "Init");
  if (!tool) return TFERR_NO_TOOL;
  auto link = std::make_unique<Link<tagFLTCHAININFO>>();
  link->name = name;
  link->options = std::move(options);
  tagFLTCHAININFO info;
  const int32_t result = tool->As<FLTCHAININITPROC>()(
      FLT_VERSION, session, link->options.get(), link->name.c_str(), head_.procedure, head_.context, &info);
  if (result) return result;
  link->info = info;
  links_.push_back(std::move(link));
  head_ = {info.write, info.instance};
  return 0;
}

}  // namespace framework
