// Measures how long a filter takes to read formatted paragraphs, relative to another program, and to write
// them, relative to reading them
#pragma once

#include <filesystem>

#include "filters/filter_framework_interface.h"
#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/kit/entry_point_macros.h"
#include "platform/dynamic_library_loading.h"
#include "platform/temp_folder.h"
#include "sample_texts.h"
#include "timing.h"

// Writes random formatted paragraphs with a filter, reads them back with the same filter, and lets
// another program read the same file. The filter module is loaded by name, and its two entry
// points fill in the reader and the writer for one conversion session. Writing has to come first,
// because the file it leaves in the temporary folder is the input for both others.
constexpr int kRuns = 8, kWordsInRun = 6;

inline void Check(int32_t result) {
  if (result) Fail(std::string("Failed: ") + TavFlt_GetErrorA());
}

inline void SendParagraphs(const std::vector<std::string>& runs, const flt::CodeSink& out) {
  flt::CFltChar formats[4];
  formats[1].setBold(1), formats[1].setFgColorRaw(0x000080);
  formats[3].setItalic(1), formats[3].setFont("Arial", 2, 1), formats[3].setPoints(200);
  flt::CFltPara paragraph;
  paragraph.setAlign(3), paragraph.setFirstIndent(360), paragraph.setSpaceAfter(120);
  for (size_t i = 0; i < runs.size(); ++i) {
    // Every eighth run starts a new record. The four formats repeat twice in it, so the run with
    // index 9 belongs to the second paragraph and has the bold format.
    if (i % kRuns == 0) out(TF_RECORD_NEW), out(TF_PARAFORMAT, &paragraph);
    out(TF_CHARFORMAT, &formats[i % std::size(formats)]), out.Text(runs[i]);
  }
}

struct PeerProgram {
  // The command may contain arguments, since a shell runs it with the file name appended. The
  // package only appears in the message.
  std::string command, package;
};

inline void CompareFilter(const char* module, size_t paragraphs, const PeerProgram& program) {
  platform::TempFolder folder;
  if (folder.Create()) Fail("No temporary folder can be made.");
  std::filesystem::current_path(folder.GetPath());
  tagTOOLSESSION* tool;
  tagFLTSESSION* session;
  Check(TavFlt_BeginToolSession(nullptr, nullptr, 0x409, &tool));
  Check(TavFlt_BeginConversionSessionA(tool, nullptr, nullptr, &session));
  session->draft = nullptr;  // write directly to the output files, without temporary ones
  void* library = platform::LoadModule(module);
  tagFLTFROMINFO reader;
  tagFLTTOINFO writer;
  Check(reinterpret_cast<FLTFROMINITPROC>(platform::FindModuleProcedure(library, "FromFltInit_"))(
      FLT_VERSION, session, nullptr, "", &reader));
  Check(reinterpret_cast<FLTTOINITPROC>(platform::FindModuleProcedure(library, "ToFltInit_"))(
      FLT_VERSION, session, nullptr, "", &writer));

  std::mt19937 random(1);
  std::vector<std::string> runs(paragraphs * kRuns);
  // About one word in twenty ends with a byte outside ASCII, so the filter doesn't get plain ASCII
  // alone.
  for (std::string& run : runs)
    for (int word = 0; word < kWordsInRun; ++word)
      run += MakeWord(1 + random() % 20'000) + (random() % 20 ? " " : "\xE9 ");

  char file[] = "book";
  const double writing = MeasureFastest([&] {
    Check(writer.open(writer.instance, file));
    SendParagraphs(runs, {writer.write, writer.instance});
    Check(writer.close(writer.instance));
  });
  // Adds up over all rounds of the measurement, which is why the output divides it by kRounds.
  size_t codes = 0;
  const auto count = [](void* codes, TFCODE, const void*, uintptr_t) {
    return ++*static_cast<size_t*>(codes), 0;
  };
  const double reading = MeasureFastest([&] { Check(reader.parse(reader.instance, file, count, &codes)); });
  const double peer = MeasureFastest([&] {
    // A nonzero exit status counts as a missing program.
    if (system((program.command + " book > /dev/null").c_str()) != 0)
      Fail("The package " + program.package + " is needed.");
  });
  printf("%s: %.1f MB, %zu codes\n", module, std::filesystem::file_size(file) / 1e6, codes / kRounds);
  printf("reading %6.0f ms, %.3f of %s\n", reading, reading / peer, program.command.c_str());
  printf("writing %6.0f ms, %.2f of reading\n", writing, writing / reading);
}
