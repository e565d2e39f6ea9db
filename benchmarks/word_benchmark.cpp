// Compares reading a long Word document with antiword. Our filter only counts the codes that it reads,
// without storing them. Also measures the memory, and how the time grows with the number of notes, bookmarks
// and table rows.
#include <filesystem>
#include <fstream>

#include "filters/filter_framework_interface.h"
#include "filters/kit/entry_point_macros.h"
#include "filters/word/testing/document_builder.h"
#include "platform/dynamic_library_loading.h"
#include "platform/program_launcher.h"
#include "platform/temp_folder.h"
#include "sample_texts.h"
#include "timing.h"

namespace {

using namespace word::test;

// Each call needs the result of the one before, and the `||` chain stops at the first that returns
// something other than 0. `file` is a copy because `parse` gets a pointer to its characters that
// isn't const.
void Read(std::string file) {
  tagTOOLSESSION* tool;
  tagFLTSESSION* session;
  tagFLTFROMINFO reader;
  const auto start = reinterpret_cast<FLTFROMINITPROC>(
      platform::FindModuleProcedure(platform::LoadModule("wd97in"), "FromFltInit_"));
  size_t codes = 0;
  // Without a capture, the lambda can be passed as a plain function pointer, so the counter
  // arrives through the first argument. The comma operator makes the result 0.
  const auto count = [](void* codes, TFCODE, const void*, uintptr_t) {
    return ++*static_cast<size_t*>(codes), 0;
  };
  if (TavFlt_BeginToolSession(nullptr, nullptr, 0x409, &tool) ||
      TavFlt_BeginConversionSessionA(tool, nullptr, nullptr, &session) ||
      start(FLT_VERSION, session, nullptr, "", &reader) ||
      reader.parse(reader.instance, file.data(), count, &codes))
    Fail("The document cannot be read.");
  reader.end(reader.instance);
  TavFlt_EndFilterSession(session);
  TavFlt_EndToolSession(tool);
}

double MeasureTime(const DocumentBuilder& document) {
  // The temporary stream is closed at the end of this statement, so the file is complete before
  // the clock starts, and building it isn't measured.
  std::ofstream("book.doc", std::ios::binary) << document.BuildFile();
  return MeasureFastest([] { Read("book.doc"); });
}

void AddBookmark(DocumentBuilder* document) {
  document->text.push_back({BOOKMARK});
  document->bookmarks.push_back("Place" + std::to_string(document->bookmarks.size()));
}

DocumentBuilder MakeBook() {
  const std::u16string words = u"The rose is pruned in March, before its buds begin to swell. ";
  DocumentBuilder book;
  for (int paragraph = 0; paragraph < 20'000; ++paragraph) {
    if (paragraph % 10 == 0) AddBookmark(&book);
    // Odd runs get character formatting and even ones don't, so neighbouring runs differ. A
    // paragraph has 7 * 61 + 1 = 428 characters, and the book about 8.6 million.
    for (int run = 0; run < 7; ++run)
      book.text.push_back({words, run % 2 ? MakeBoldModifier(kWord97) + MakeModifier(0x4A43, 24) : ""});
    book.text.push_back({u"\r", "", MakeModifier(0x2403, 3) + MakeModifier(0xA414, 120), kQuote});
  }
  return book;
}

void ShowGrowth(const char* what, void (*add)(DocumentBuilder*)) {
  DocumentBuilder document;
  double times[2];
  // `count` and `document` carry over, so the second round adds 54,000 items to the first 6,000. A
  // ratio near 10 means linear growth; quadratic growth would come near 100.
  for (int count = 0, round = 0; round < 2; ++round) {
    for (; count < (round ? 60'000 : 6000); ++count) add(&document);
    times[round] = MeasureTime(document);
  }
  printf("ten times the %s: %.1f times as long (%.0f ms)\n", what, times[1] / times[0], times[1]);
}

}  // namespace

int main(int count, char** arguments) {
  if (count > 1) {  // in a separate process, so that its memory can be measured
    Read(arguments[1]);
    std::ifstream status("/proc/self/status");
    // The kernel reports the peak in kilobytes, so the shift by 10 gives megabytes: 51,200 becomes
    // 50.
    for (std::string line; std::getline(status, line);)
      if (line.starts_with("VmHWM:"))
        printf("memory %jd MB\n", flt::ParseLeadingNumber(line.substr(line.find(' '))) >> 10);
    return 0;
  }
  platform::TempFolder folder;
  if (folder.Create()) Fail("No temporary folder can be made.");
  std::filesystem::current_path(folder.GetPath());

  // This leaves the book in `book.doc` for antiword, the size and the child process. `ShowGrowth`
  // overwrites the file, so it has to come after them.
  const double reading = MeasureTime(MakeBook());
  const double peer = MeasureFastest([] {
    if (!platform::RunProgram({.arguments = {"antiword", "book.doc"}, .isQuiet = true}).HasSucceeded())
      Fail("The program \"antiword\" is needed (package antiword).");
  });
  printf("%ju MB: reading %.0f ms, antiword %.0f ms, ratio %.2f (limit 1)\n",
         std::filesystem::file_size("book.doc") >> 20, reading, peer, reading / peer);
  // The child process prints its own line. Without the flush, text still in our buffer could
  // appear after it.
  fflush(stdout);
  platform::RunProgram({{platform::GetProgramPath(), "book.doc"}});

  ShowGrowth("notes", [](DocumentBuilder* document) {
    document->text.push_back({u"Roses\x02\r"});
    document->footnotes.push_back({{u"\x02 Thorny\r"}});
  });
  ShowGrowth("bookmarks", [](DocumentBuilder* document) {
    AddBookmark(document);
    document->text.push_back({u"Roses\r"});
  });
  ShowGrowth("rows", [](DocumentBuilder* document) {
    document->text.push_back({u"Roses\aTulips\a", "", MakeInTableModifier(kWord97)});
    // Each row adds two entries, so the size is odd here, and the middle cell border cycles
    // through 1001, 1003, 1005 and 1007.
    document->text.push_back(
        MakeRowEnd(kWord97, {0, 1000 + static_cast<int>(document->text.size() % 8), 3000}));
  });
}
