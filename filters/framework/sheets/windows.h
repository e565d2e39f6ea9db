// What the framework asks of the library that has its windows, TavFltUI4.
#pragma once

#include <string>
#include <vector>

#include "filters/tavflt.h"

namespace framework {

constexpr size_t kMaxPages = 100;
constexpr int32_t kNoHistoryDialog = -1;

struct SheetRequest {
  struct Page {
    flt::OptionPage description;
    uint32_t flags;  // of tagFLTOPTDATA
  };

  tagTOOLSESSION* tool;
  tagFLTSHEET frame;
  std::string caption;
  std::vector<Page> pages;
  int startPage = -1;
};

}  // namespace framework

#pragma GCC visibility push(default)
extern "C" {
// Without a display each answers TFERR_NO_LIBRARY.
// 0 when the pages have been applied, or TFERR_CANCELLED.
int32_t TavFltUI_RunSheet(const framework::SheetRequest* request);
int32_t TavFltUI_RunUrlDialog(tagFLTURLREQUEST* request);
int32_t TavFltUI_Tell(const char* text, const char* caption);

// For an import filter that asks for its address itself: 0 with one, 1 after Cancel, `kNoHistoryDialog`
// without a display, or why the filter has no key.
int32_t TavFltUI_RunHistoryDialog(tagTOOLSESSION* tool, const char* filter, std::string* url);
}
#pragma GCC visibility pop
