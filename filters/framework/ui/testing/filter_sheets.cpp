// Shows dialogs of the filter framework, so that you can check how they look (see tools/desktop).
//
//   filter_sheets [de] TYPE NAME [OPTIONS]  option sheet of a tool, after another page; prints the options
//   filter_sheets [de] url FLAGS            URL dialog; prints the URLs
//
// It registers the filter "Lines" in the settings.
#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "filters/filter_framework_interface.h"
#include "filters/kit/recently_imported_urls.h"
#include "platform/desk/desktop.h"
#include "platform/desk/resources.h"
#include "platform/dynamic_library_loading.h"

static int32_t AskForUrls(tagTOOLSESSION* tool, uint32_t flags) {
  const uikit::Key key = tool->tools.GetSubkey("FromFlt\\Lines");
  key.GetSubkey("Options").Write("HistoryCount", "10");
  flt::AddToUrlHistory(key,
                       {"ftp://example.org/old.txt", "https://example.org/manual/", "https://example.com/"});
  const char* const filters[] = {"Lines", "Lines::Full"};
  char url[1024] = "";
  tagFLTURLREQUEST request{
      .url = url, .urlSize = sizeof url, .tool = tool, .filters = filters, .filterCount = 2, .flags = flags};
  const int32_t result = TavFlt_OpenUrlDlgA(&request);
  puts(url);
  return result;
}

static int32_t ShowSheet(tagTOOLSESSION* tool, const char* type, const char* name, const char* options) {
  const flt::OptionPage own{.module = platform::LoadModule("linesfilter"), .dialog = 1, .title = "Own Page"};
  char* changed = nullptr;
  const tagFLTSHEETENTRY entries[] = {{.flags = FLTENTRY_PAGES, .pages = &own, .pageCount = 1},
                                      {FLTENTRY_START, type, name, options, &changed, 1}};
  const tagFLTSHEET sheet{.flags = FLTSHEET_PROPERTIES_OF};
  const int32_t result = TavFlt_BuildOptionDialogA(tool, &sheet, entries, 2);
  puts(changed ? changed : "");
  TavFlt_DestroyOptionStringA(changed);
  return result;
}

int main(int count, char** words) {
  const bool isGerman = count > 1 && words[1] == std::string_view("de");
  const uint32_t locale = isGerman ? 0x407 : 0x409;
  count -= isGerman, words += isGerman;
  if (count < 3) return 2;
  desk::Desk_InitializeProgram("filter_sheets", "Filter Sheets");
  desk::Res_SetToolkitLanguage(locale);
  tagTAVSESSION* manager;
  tagTOOLSESSION* tool;
  if (Tav_Initialize(locale) || Tav_CreateSession(&manager) ||
      TavFlt_BeginToolSession(manager, nullptr, locale, &tool))
    return 1;
  TavFlt_RegisterLibraryA(platform::GetModulePath(platform::LoadModule("linesfilter")).c_str());
  _FLTBUILDINFO build{.capabilities = FLTBUILD_ALL};
  tool->buildInfo = &build;

  printf("result %d\n", words[1] == std::string_view("url") ? AskForUrls(tool, atoi(words[2]))
                                                            : ShowSheet(tool, words[1], words[2], words[3]));
  TavFlt_EndToolSession(tool);
  Tav_Terminate();
  desk::Desk_EndProgram();
}
