// The functions in TavFltUI4, a separate library that contains the framework's windows.
#pragma once

#include <string>
#include <vector>

#include "filters/filter_framework_interface.h"

namespace framework {

constexpr size_t kMaxPages = 100;
constexpr int32_t kNoHistoryDialog = -1;

struct SheetRequest {
  struct Page {
    flt::OptionPage description;
    uint32_t flags;  // FLTOPT_*, as in tagFLTOPTDATA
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
// These three functions return TFERR_NO_LIBRARY if there is no display. `TavFltUI_RunSheet` returns 0 if the
// user's changes have been applied, or TFERR_CANCELLED.
int32_t TavFltUI_RunSheet(const framework::SheetRequest* request);
int32_t TavFltUI_RunUrlDialog(tagFLTURLREQUEST* request);
int32_t TavFltUI_Tell(const char* text, const char* caption);

// Lets the user enter a URL. Called by import filters that ask for the URL during the import. Returns 0 if
// the user has entered a URL, 1 if the user has canceled the dialog, `kNoHistoryDialog` if there is no
// display, or an error if the filter isn't registered.
int32_t TavFltUI_RunHistoryDialog(tagTOOLSESSION* tool, const char* filter, std::string* url);
}
#pragma GCC visibility pop
