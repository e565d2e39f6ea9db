// Measures how fast the Bible can be processed as a flat file with formats and links. Reading the file is
// compared with xmlwf, which reads the same content as XML. Writing the file is compared with reading it.
// Building an infobase from the file is compared with writing the same records through the API. Also builds
// infobases from many source files that each have their own file with definitions, and from many objects with
// the same file name. Ten times as many should take ten times as long.
#include <filesystem>

#include "filters/filter_framework_interface.h"
#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/kit/entry_point_macros.h"
#include "platform/dynamic_library_loading.h"
#include "platform/program_launcher.h"
#include "platform/temp_folder.h"
#include "sample_texts.h"
#include "timing.h"

namespace {

// Splits Bible lines into verses and sends the same verses four ways: into XML for xmlwf, through
// the flat-file writer, straight to the engine, and, by way of the written flat file, into the
// Create step. The flat file has to be written first, since both the parser and the Create step
// read it. CompareSizes then uses the same tool session for files of its own, where only the ratio
// between a tenth and the whole matters. The files land in a temporary folder that main makes the
// current one.
constexpr int kCopies = 5;

// A verse with a bold number and a link on its last word
struct Verse {
  std::string number, text, link, place;
};

// The result can come from either library, so the message contains the errors of both.
void Check(int32_t result) {
  if (result) Fail(std::string("Failed: ") + TavFlt_GetErrorA() + Tav_GetErrorA());
}

std::vector<Verse> ReadVerses() {
  WriteBibleTexts();
  std::vector<Verse> verses;
  for (int copy = 0; copy < kCopies; ++copy) {
    ForEachText([&](const std::string& line) {
      // Leading spaces stay with the number, and text and link each keep the space before them. A
      // line " 1 In the beginning" gives " 1", " In the" and " beginning", so the three parts
      // together are the line again.
      const size_t text = line.find(' ', line.find_first_not_of(' ')), link = line.rfind(' ');
      // Drops a line such as "1 Amen", in which both positions are 1 and no text remains between
      // them. A hundred verses share a destination, so verse 250 links to P2.
      if (text < link && link != line.npos)
        verses.push_back({line.substr(0, text), line.substr(text, link - text), line.substr(link),
                          "P" + std::to_string(verses.size() / 100)});
    });
  }
  return verses;
}

void SendVerses(const std::vector<Verse>& verses, const flt::CodeSink& out) {
  flt::CFltChar bold, plain;
  bold.setBold(1);
  for (const Verse& verse : verses) {
    const FLTJUMPLINK link{.style = "Jump", .destination = verse.place.c_str()};
    out(TF_RECORD_NEW), out(TF_CHARFORMAT, &bold), out.Text(verse.number), out(TF_CHARFORMAT, &plain),
        out.Text(verse.text);
    out(TF_JUMP_LINK, &link), out.Text(verse.link), out(TF_END_LINK);
  }
}

void WriteRecords(tagTAVSESSION* session, const std::vector<Verse>& verses) {
  tagTAVCREATEOPTIONSA options{sizeof options, TAVCREATE_PHRASES | TAVCREATE_HEADINGS, 1};
  tagTAV* infobase;
  tagTAVRECORD* record;
  Check(Tav_CreateInfobaseA(session, "direct.tav", &options, &infobase));
  flt::CFltChar bold, plain;
  bold.setBold(1);
  tagTAVID style, place;
  Check(Tav_AddLinkStyleA(infobase, "Jump", &plain, nullptr, &style));
  Check(Tav_CreateRecord(infobase, nullptr, nullptr, &record));
  const auto write = [&](uint32_t token, flt::CodeArgument a = {}, flt::CodeArgument b = {}) {
    Check(Tav_WriteRecordA(record, token, a.value, b.value));
  };
  for (const Verse& verse : verses) {
    // A nonzero result means that the place isn't there yet. Verse 0 adds P0, and verses 1 to 99
    // find it.
    if (Tav_GetDestinationIDA(infobase, verse.place.c_str(), &place))
      Check(Tav_AddDestinationA(infobase, verse.place.c_str(), nullptr, &place));
    uint8_t data[17];
    // Tav_CompressID returns the end of the bytes it wrote, so the distance from data is their
    // length.
    const tagTAVLINKA link{sizeof link, "Jump",
                           static_cast<uint32_t>(static_cast<uint8_t*>(Tav_CompressID(data, &place)) - data),
                           data};
    write(TXR_CHARFORMAT, &bold), write(TXR_TEXT, verse.number.data(), verse.number.size());
    write(TXR_CHARFORMAT, &plain), write(TXR_TEXT, verse.text.data(), verse.text.size());
    write(TXR_LINK, &link, &style), write(TXR_TEXT, verse.link.data(), verse.link.size()), write(TXR_LINK),
        write(TXR_RECORD_BREAK);
  }
  Check(Tav_CloseRecord(record, nullptr));
  Check(Tav_CommitA(infobase, nullptr, nullptr));
  Tav_CloseInfobase(infobase);
}

void RunStep(tagTOOLSESSION* tool, const char* step, const std::vector<tagFLTFILENODE>& sources,
             const tagFLTFILENODE& target) {
  // Links a copy, because the nodes passed in are constant. The pointers lead into the vector, so
  // it mustn't grow after the loop.
  std::vector<tagFLTFILENODE> chain = sources;
  for (size_t i = 1; i < chain.size(); ++i) chain[i - 1].next = &chain[i];
  const tagFLTFILELIST input{.kind = STEPIO_SOURCES, .first = chain.data()}, output{.first = &target};
  Check(TavFlt_DoStepA(tool, step, nullptr, 0, nullptr, &input, &output));
}

void Scale(const char* what, size_t count, const std::function<void(size_t)>& work) {
  const double tenth = MeasureFastest([&] { work(count / 10); }, 2),
               whole = MeasureFastest([&] { work(count); }, 2);
  printf("%zu %s: %.0f ms, %.1f times a tenth\n", count, what, whole, whole / tenth);
}

void CompareSizes(tagTOOLSESSION* tool) {
  constexpr size_t kSources = 8000, kObjects = 20000;
  std::vector<std::string> names;
  for (size_t i = 0; i < kSources; ++i) {
    names.push_back("s" + std::to_string(i) + ".tmf");
    const std::string definitions = flt::GiveNewExtension(names[i], "DEF");
    // The temporary streams close at once, so the files are complete when the step reads them.
    std::ofstream(names[i]) << "<DI:\"" << definitions << "\"><RD>text";
    std::ofstream(definitions) << "<PA:A; BD+>";
  }
  Scale("sources with definitions", kSources, [&](size_t count) {
    std::vector<tagFLTFILENODE> sources;
    // The nodes point into names, which therefore has to stay unchanged until the step is over.
    for (size_t i = 0; i < count; ++i) sources.push_back({.file = names[i].c_str(), .tool = "BrixaFlatFile"});
    RunStep(tool, "Create", sources, {.file = "sources.tav"});
  });

  std::ofstream("Form.txt") << "text";
  // Builds both infobases before the measurement. The sizes must match those that Scale passes,
  // count / 10 and count, as the export finds its infobase by the number in the name.
  for (const size_t count : {kObjects / 10, kObjects}) {
    std::ofstream("objects.tmf") << "<DI:\"objects" << count << ".DEF\"><RD>text";
    std::ofstream objects("objects" + std::to_string(count) + ".DEF");
    for (size_t i = 0; i < count; ++i) objects << "<OD:DL:\"" << i << "\",txt,\"Form.txt\">";
    // Without this, the end of the definitions could still be in the buffer when the step reads
    // the file.
    objects.close();
    RunStep(tool, "Create", {{.file = "objects.tmf", .tool = "BrixaFlatFile"}},
            {.file = ("objects" + std::to_string(count) + ".tav").c_str()});
  }
  Scale("exported objects of one file name", kObjects, [&](size_t count) {
    // Removes what the previous round exported, so that the next export doesn't meet files of the
    // same names. The removal is part of the measured time.
    std::filesystem::remove_all("exported.OB");
    RunStep(tool, "Extract", {{.file = ("objects" + std::to_string(count) + ".tav").c_str()}},
            {.file = "exported.tmf", .tool = "BrixaFlatFile"});
  });
}

}  // namespace

int main() {
  platform::TempFolder folder;
  if (folder.Create()) Fail("No temporary folder can be made.");
  std::filesystem::current_path(folder.GetPath());
  tagTAVSESSION* manager;
  tagTOOLSESSION* tool;
  tagFLTSESSION* session;
  Check(Tav_Initialize(0x409));
  Check(Tav_CreateSession(&manager));
  Check(TavFlt_BeginToolSession(manager, nullptr, 0x409, &tool));
  Check(TavFlt_BeginConversionSessionA(tool, nullptr, nullptr, &session));
  session->draft = nullptr;  // write directly to the output files, without temporary ones
  void* flatio = platform::LoadModule("flatio");
  tagFLTFROMINFO reader;
  tagFLTTOINFO writer;
  Check(reinterpret_cast<FLTFROMINITPROC>(platform::FindModuleProcedure(flatio, "FromFltInit_"))(
      FLT_VERSION, session, nullptr, "", &reader));
  Check(reinterpret_cast<FLTTOINITPROC>(platform::FindModuleProcedure(flatio, "ToFltInit_"))(
      FLT_VERSION, session, nullptr, "", &writer));

  const std::vector<Verse> verses = ReadVerses();
  std::ofstream xml("book.xml");
  xml << "<b>";
  for (const Verse& verse : verses)
    xml << "\r\n<r><b>" << verse.number << "</b>" << verse.text << "<a s='Jump' d='" << verse.place << "'>"
        << verse.link << "</a></r>";
  // The stream stays open until main ends, so only the flush makes sure that xmlwf finds the whole
  // document.
  xml << "</b>" << std::flush;

  char file[] = "book.tmf";
  const double writing = MeasureFastest([&] {
    Check(writer.open(writer.instance, file));
    SendVerses(verses, {writer.write, writer.instance});
    Check(writer.close(writer.instance));
  });
  size_t codes = 0;
  const auto count = [](void* codes, TFCODE, const void*, uintptr_t) {
    return ++*static_cast<size_t*>(codes), 0;
  };
  const double reading = MeasureFastest([&] { Check(reader.parse(reader.instance, file, count, &codes)); });
  const double peer = MeasureFastest([] {
    if (!platform::RunProgram({{"xmlwf", "book.xml"}}).HasSucceeded())
      Fail("The program \"xmlwf\" is needed (package expat).");
  });
  const double direct = MeasureFastest([&] { WriteRecords(manager, verses); });
  // Includes parsing the flat file, while WriteRecords takes the verses from memory, so the ratio
  // covers the reading as well.
  const double building = MeasureFastest([&] {
    const tagFLTFILENODE from{.file = file, .tool = "BrixaFlatFile"}, to{.file = "built.tav"};
    const tagFLTFILELIST input{.kind = STEPIO_SOURCES, .first = &from},
        output{.kind = STEPIO_INFOBASE, .first = &to};
    Check(TavFlt_DoStepA(tool, "Create", nullptr, 0, nullptr, &input, &output));
  });
  // The shift by 20 divides by 1048576 and rounds down, so 5500000 bytes print as 5 MB.
  printf("%zu records, %ju MB\n", verses.size(), std::filesystem::file_size(file) >> 20);
  printf("reading  %6.0f ms, %.2f of xmlwf\n", reading, reading / peer);
  printf("writing  %6.0f ms, %.2f of reading\n", writing, writing / reading);
  printf("building %6.0f ms, %.2f of the client interface\n", building, building / direct);
  CompareSizes(tool);
}
