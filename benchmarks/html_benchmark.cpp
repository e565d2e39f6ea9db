// Compares reading the largest pages of a manual with `w3m -dump`. Our filter only counts the codes that it
// reads, without storing them. Also measures how the time grows with the number of links.
//
//   html_benchmark [FOLDER]     default: the manual in the package sqlite3-doc
#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "filters/filter_framework_interface.h"
#include "filters/html/reading/web_page_importer.h"
#include "platform/program_launcher.h"
#include "timing.h"

namespace {

namespace fs = std::filesystem;

constexpr size_t kPages = 5;

[[noreturn]] void Stop(const char* reason) {
  std::fprintf(stderr, "%s\n", reason);
  std::exit(1);
}

double TimeReading(tagFLTSESSION* session, const std::string& page, const char* optionString) {
  const flt::OptionReader options = flt::OpenOptions(nullptr, optionString);
  return MeasureFastest([&] {
    size_t codes = 0;
    html::HTMLFromFilter reader({session, options.get()});
    reader.SetWriteCode({[](void* count, TFCODE code, const void*, uintptr_t) -> int32_t {
                           ++*static_cast<size_t*>(count);
                           return code == TFX_UNHANDLED_DATA ? TFERR_NOT_HANDLED : 0;
                         },
                         &codes});
    if (reader.Parse(page) != 0) Stop(TavFlt_GetErrorA());
  });
}

void CompareLargestPages(tagFLTSESSION* session, const std::string& folder) {
  std::vector<fs::path> pages;
  std::error_code missing;
  for (const auto& entry : fs::directory_iterator(folder, missing))
    if (entry.path().extension() == ".html") pages.push_back(entry);
  if (pages.empty()) Stop("There are no pages; install sqlite3-doc.");
  std::ranges::sort(pages, std::greater(), [](const fs::path& page) { return fs::file_size(page); });
  pages.resize(std::min(pages.size(), kPages));
  for (const fs::path& page : pages) {
    const double ours = TimeReading(session, page, "{Options:FollowLinks=1}");
    const double theirs = MeasureFastest([&] {
      if (!platform::RunProgram({{"sh", "-c", "exec w3m -dump \"$0\" >/dev/null", page}}).HasSucceeded())
        Stop("w3m has failed.");
    });
    std::printf("%-24s %5ju KB  %6.1f ms, w3m %6.1f ms: %.2f (at most 0.33)\n", page.filename().c_str(),
                fs::file_size(page) >> 10, ours, theirs, ours / theirs);
  }
}

// Measures a page with many links. Each address occurs twice: the first time, it is added to the list of
// pages to read, and the second time, it is found in this list. After that, the page isn't found on the disk.
double TimeLinks(tagFLTSESSION* session, const std::string& page, int links) {
  std::ofstream out(page);
  for (int i = 0; i < 2 * links; ++i)
    out << "<p id=p" << i << "><a href=page" << i % links << ".html#p" << i << ">a</a>";
  out.close();
  return TimeReading(session, page, "{Options:FollowLinks=1;LevelsDeep=1;MaxDocs=999999}");
}

}  // namespace

int main(int count, char** arguments) {
  tagTOOLSESSION* tools = nullptr;
  tagFLTSESSION* session = nullptr;
  platform::TempFolder folder;
  if (TavFlt_BeginToolSession(nullptr, nullptr, 0x409, &tools) ||
      TavFlt_BeginConversionSessionA(tools, nullptr, nullptr, &session) || folder.Create())
    Stop(TavFlt_GetErrorA());
  CompareLargestPages(session, count > 1 ? arguments[1] : "/usr/share/doc/sqlite3");
  const std::string page = folder.GetPath() + "/links.html";
  const double few = TimeLinks(session, page, 5'000), many = TimeLinks(session, page, 50'000);
  std::printf("Ten times the links take %.1f times as long (%.0f ms for 50,000 addresses)\n", many / few,
              many);
  TavFlt_EndFilterSession(session);
  TavFlt_EndToolSession(tools);
}
