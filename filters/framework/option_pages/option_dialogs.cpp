// The exported functions that show option sheets and other dialogs. They prepare the contents of a dialog,
// and a second library shows the window, so that programs without a display don't have to load it.

#include "filters/framework/option_pages/filter_option_pages.h"
#include "filters/framework/strings.enu.h"
#include "filters/framework/tools/filter_plugin_loader.h"
#include "filters/framework/tools/tool_session.h"
#include "platform/dynamic_library_loading.h"

using namespace framework;
using flt::ToStringView;

namespace framework {
namespace {

// Calls a function in the second library, which is loaded if necessary and never unloaded.
template <typename Procedure, typename... Arguments>
int32_t CallWindows(const char* name, Arguments... arguments) {
  void* module = platform::LoadModule("TavFltUI4.dll");
  auto* procedure =
      module ? reinterpret_cast<Procedure*>(platform::FindModuleProcedure(module, name)) : nullptr;
  // A missing library and a missing function both end as TFERR_NO_LIBRARY.
  return procedure ? procedure(arguments...) : TFERR_NO_LIBRARY;
}
// Takes the signature and the looked-up name from the same token, so the two can't disagree.
// `decltype` doesn't evaluate its operand, so this creates no link dependency on the second
// library.
#define CALL_WINDOWS(procedure, ...) CallWindows<decltype(procedure)>(#procedure, __VA_ARGS__)

// Gathers pages through Add, after which either Run shows them or CountPages counts them. It keeps
// the address of each tool's entry, so the entries must outlive the sheet.
class Sheet {
 public:
  Sheet(tagTOOLSESSION* tool, const tagFLTSHEET* frame) : request_{tool, frame ? *frame : tagFLTSHEET{}} {}

  void Add(const tagFLTSHEETENTRY& entry) {
    const size_t first = request_.pages.size();
    if (entry.flags & FLTENTRY_PAGES) {
      for (uint32_t i = 0; entry.pages && i < entry.pageCount; ++i)
        request_.pages.push_back({entry.pages[i], FLTOPT_MAIN_TOOL | FLTOPT_RETURNS_STRING});
    } else if (const auto key = FindToolKey(request_.tool, entry.type, ToStringView(entry.name))) {
      if (name_.empty()) name_ = GetDisplayName(request_.tool, entry.type, entry.name);
      tools_.push_back({&entry, std::make_unique<FilterOptionPages>(request_.tool, entry, *key, batch_)});
      loadResult_ = tools_.back().pages->AddPages(&request_.pages);
    }
    if (request_.pages.size() > kMaxPages) request_.pages.resize(kMaxPages);
    // The first flagged entry that really adds a page wins. With 3 pages present, one that adds 2
    // makes the start page 3, while one that adds none, or whose pages were all cut off above,
    // leaves the choice to a later entry.
    if (entry.flags & FLTENTRY_START && request_.startPage < 0 && first < request_.pages.size())
      request_.startPage = static_cast<int>(first);
  }

  int32_t CountPages(int32_t* count) const {
    *count = static_cast<int32_t>(request_.pages.size());
    return loadResult_;
  }

  int32_t Run() {
    // An empty sheet is never shown: the caller gets the load error, or TFERR_CANCELLED if the
    // last load reported none.
    if (request_.pages.empty()) return loadResult_ ? loadResult_ : TFERR_CANCELLED;
    const flt::Messages messages(request_.tool);
    if (request_.frame.caption) name_ = request_.frame.caption;
    request_.caption = request_.frame.flags & FLTSHEET_PROPERTIES_OF
                           ? common::FormatPrintf(messages.GetString(msg::kToolProperties), {name_})
                           : name_;
    // A nonzero result leaves before the commit, so no `changed` pointer is set either.
    if (const int32_t result = CALL_WINDOWS(TavFltUI_RunSheet, &request_)) return result;

    if (!batch_.Commit()) {
      messages.FltLogMessage(msg::kCannotSaveOptions, {name_, messages.GetString(msg::kSettingsNotWritable)});
      return TFERR_GENERAL;
    }
    // The strings go out only after a successful commit. Each is a copy, because the pages are
    // destroyed with the sheet.
    for (const auto& [entry, pages] : tools_) {
      if (entry->changed) *entry->changed = Duplicate(pages->GetOptionString());
    }
    return loadResult_;
  }

 private:
  struct Tool {
    const tagFLTSHEETENTRY* entry;
    std::unique_ptr<FilterOptionPages> pages;
  };

  // Declared before `tools_` so that it is destroyed after the pages that were constructed with
  // it.
  uikit::KeyBatch batch_;
  std::vector<Tool> tools_;
  SheetRequest request_;
  std::string name_;
  int32_t loadResult_ = 0;  // result of loading the most recent tool
};

}  // namespace
}  // namespace framework

int32_t TavFlt_OptionDialogA(tagTOOLSESSION* tool, const tagFLTSHEET* sheet, const char* type,
                             const char* name, uintptr_t callerValue, const char* options, char** changed) {
  const tagFLTSHEETENTRY entry{
      .type = type, .name = name, .options = options, .changed = changed, .callerValue = callerValue};
  return TavFlt_BuildOptionDialogA(tool, sheet, &entry, 1);
}

int32_t TavFlt_BuildOptionDialogA(tagTOOLSESSION* tool, const tagFLTSHEET* frame,
                                  const tagFLTSHEETENTRY* entries, int32_t count) {
  if (!entries) return 0;
  return RunEntryPoint(tool, [&] {
    Sheet sheet(tool, frame);
    // The list ends at `count` or at the first entry with neither a type nor FLTENTRY_PAGES. A
    // count of -1 is never reached, so such a list needs that end entry.
    for (int32_t i = 0; i != count && (entries[i].type || entries[i].flags & FLTENTRY_PAGES); ++i)
      sheet.Add(entries[i]);
    return sheet.Run();
  });
}

int32_t TavFlt_OptionDialogPageCountA(tagTOOLSESSION* tool, const char* type, const char* name,
                                      int32_t* count) {
  if (!type || !count) return TFERR_PARAMETER;
  *count = 0;
  return RunEntryPoint(tool, [&] {
    const tagFLTSHEETENTRY entry{.type = type, .name = name};
    Sheet sheet(tool, nullptr);
    sheet.Add(entry);
    // For a tool that isn't found, Add adds nothing, so this gives 0 pages and the result 0.
    return sheet.CountPages(count);
  });
}

int32_t TavFlt_OpenUrlDlgA(tagFLTURLREQUEST* request) {
  if (!request) return 0;
  if (!request->url || !request->urlSize) return TFERR_PARAMETER;
  return RunEntryPoint(request->tool, [&] { return CALL_WINDOWS(TavFltUI_RunUrlDialog, request); });
}

int32_t TavFlt_OpenUrlDlgExA(tagFLTURLREQUEST*) {
  return -1;
}

int32_t TavFlt_OpenUrlDlgW(void*) {
  // The result is dropped, so the caller gets 0 even if the message couldn't be shown.
  flt::CatchExceptions(nullptr, [] {
    return CALL_WINDOWS(TavFltUI_Tell, "Unicode version of TavFlt_OpenUrlDlg() not implemented", "TAVFLT");
  });
  return 0;
}
