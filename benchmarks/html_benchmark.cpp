// Compares reading the largest pages of a manual with `w3m -dump`. Our filter only counts the codes that it
// reads, without storing them. Also measures how the time grows with the number of links on a page, and with
// the number of pages in a build. Four times the pages should take at most five times as long.
//
//   html_benchmark [FOLDER]     default: the manual in the package sqlite3-doc
#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "filters/filter_framework_interface.h"
#include "filters/html/reading/web_page_importer.h"
#include "manager/tav.h"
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

// Builds an infobase from a manual in which each page is a source.
double TimeBuild(tagTOOLSESSION* tools, const std::string& folder, bool hasFolders, const char* options,
                 int pages) {
  const auto name = [&](int page) {
    const std::string topic = "topic" + std::to_string(page % pages);
    return hasFolders ? topic + "/index.html" : topic + ".html";
  };
  std::vector<std::string> paths;
  for (int i = 0; i < pages; ++i) {
    const fs::path& path = paths.emplace_back(folder + '/' + name(i));
    fs::create_directories(path.parent_path());
    std::ofstream(path) << "<h1 id=top>Topic " << i << "</h1><a href=\"" << (hasFolders ? "../" : "")
                        << name(i + 1) << "#top\">Next</a> <a href=\"/" << name(i + 2) << "\">Later</a>";
  }
  std::vector<tagFLTFILENODE> nodes(paths.size());
  for (size_t i = 0; i < nodes.size(); ++i)
    nodes[i] = {.file = paths[i].c_str(),
                .tool = "HTMLLocal",
                .options = options,
                .next = i + 1 < nodes.size() ? &nodes[i + 1] : nullptr};
  const std::string infobase = folder + "/manual.tav";
  const tagFLTFILENODE target{.file = infobase.c_str()};
  const tagFLTFILELIST input{.kind = STEPIO_SOURCES, .first = nodes.data()},
      output{.kind = STEPIO_INFOBASE, .first = &target};
  constexpr int kBuilds = 2;
  return MeasureFastest(
      [&] {
        if (TavFlt_DoStepA(tools, "Create", nullptr, 0, nullptr, &input, &output)) Stop(TavFlt_GetErrorA());
      },
      kBuilds);
}

void CompareBuilds(tagTOOLSESSION* tools, const std::string& folder) {
  constexpr int kFew = 1'500, kMany = 4 * kFew;
  for (const bool hasFolders : {false, true}) {
    for (const bool followsLinks : {false, true}) {
      const char* const options =
          followsLinks ? "{Options:FollowLinks=1;LevelsDeep=1;MaxDocs=999999}" : "{Options:FollowLinks=0}";
      const double few = TimeBuild(tools, folder, hasFolders, options, kFew),
                   many = TimeBuild(tools, folder, hasFolders, options, kMany);
      std::printf("Building %d pages in %s%s: %.0f ms, %.1f times a quarter\n", kMany,
                  hasFolders ? "their own folders" : "one folder", followsLinks ? ", following links" : "",
                  many, many / few);
    }
  }
}

}  // namespace

int main(int count, char** arguments) {
  tagTAVSESSION* manager = nullptr;
  tagTOOLSESSION* tools = nullptr;
  tagFLTSESSION* session = nullptr;
  platform::TempFolder folder;
  if (Tav_Initialize(0x409) || Tav_CreateSession(&manager) ||
      TavFlt_BeginToolSession(manager, nullptr, 0x409, &tools) ||
      TavFlt_BeginConversionSessionA(tools, nullptr, nullptr, &session) || folder.Create())
    Stop(TavFlt_GetErrorA());
  CompareLargestPages(session, count > 1 ? arguments[1] : "/usr/share/doc/sqlite3");
  const std::string page = folder.GetPath() + "/links.html";
  const double few = TimeLinks(session, page, 5'000), many = TimeLinks(session, page, 50'000);
  std::printf("Ten times the links take %.1f times as long (%.0f ms for 50,000 addresses)\n", many / few,
              many);
  TavFlt_EndFilterSession(session);
  CompareBuilds(tools, folder.GetPath());
  TavFlt_EndToolSession(tools);
  Tav_DestroySession(manager);
}
