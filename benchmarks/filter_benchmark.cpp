// Measures how much time the filter framework needs in addition to the engine. Creating an infobase with the
// framework's Create step should take at most 1.3 times as long as writing the same records through the API.
// Ten times as many records, objects, groups or queries should take ten times as long to import and to
// export. Works in a temporary folder.
#include <chrono>
#include <filesystem>

#include "common/link_data.h"
#include "filters/filter_framework_interface.h"
#include "platform/dynamic_library_loading.h"
#include "platform/temp_folder.h"
#include "sample_records.h"

namespace {

// Writes the same generated records once through the framework's Create step and once through
// direct engine calls, then measures how import and export grow with the input. main sets up the
// temporary folder, the settings, the engine session, the replay library and the tool session in
// this order, and the functions above it use the two sessions as globals. Create leaves its
// infobase in book.tav, where the next Extract reads it. The figures are only printed and don't
// affect the exit code.
constexpr char kInfobase[] = "book.tav";
constexpr size_t kRecords = 200000;

tagTAVSESSION* manager;
tagTOOLSESSION* tool;

// A negative result takes its message from the filter framework and a positive one from the
// engine, so one check serves both interfaces.
void Need(int32_t result) {
  if (result != 0) Fail(result < 0 ? TavFlt_GetErrorA() : Tav_GetErrorA());
}

// Returns the time of the fastest run in seconds.
double Time(const std::function<void()>& work, int runs = 2) {
  double least = HUGE_VAL;
  for (int run = 0; run < runs; ++run) {
    const auto start = std::chrono::steady_clock::now();
    work();
    least = std::min(least, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
  return least;
}

void RunStep(const char* step, const tagFLTFILENODE& from, const tagFLTFILENODE& to) {
  const tagFLTFILELIST input{.first = &from}, output{.first = &to};
  Need(TavFlt_DoStepA(tool, step, "{Options:Compress=1;IndexHeadings=1;FastPhrase=0;StopWords=0}", 0, nullptr,
                      &input, &output));
}

void Create(const std::string& what, size_t count) {
  // The name of the source file carries the order for the Replay tool, such as "records 20000". It
  // needs a variable of its own, because the node only keeps a pointer to the characters.
  const std::string source = what + " " + std::to_string(count);
  RunStep("Create", {.file = source.c_str(), .tool = "Replay"}, {.file = kInfobase});
}

void Extract() {
  RunStep("Extract", {.file = kInfobase}, {.file = "nothing", .tool = "Discard"});
}

template <class T>
uintptr_t At(const T* pointer) {
  return reinterpret_cast<uintptr_t>(pointer);
}

// Creates the same infobase as the framework's Create step, but writes the records directly, with known IDs.
class TokenWriter {
 public:
  // Defines the level, styles and fields first, because the tokens in PutRecord refer to them by
  // the IDs received here.
  explicit TokenWriter(const tagTAVCREATEOPTIONSA& options) {
    Need(Tav_CreateInfobaseA(manager, "tokens.tav", &options, &infobase_));
    tagTAVSTYLE next{sizeof next};
    tagTAVPARA para{sizeof para};
    tagTAVCHARA format{sizeof format};
    const tagTAVID normal{};
    Need(Tav_ReadLevelA(infobase_, &normal, &next, &para, &format));
    Need(Tav_AddLevelA(infobase_, replayed::kLevel, "Normal Level", &next, &para, &format, nullptr, &level_));
    Need(Tav_AddParaStyleA(infobase_, replayed::kParaStyle, &next, &para, &format, nullptr, &paraStyle_));
    Need(Tav_AddCharStyleA(infobase_, replayed::kCharStyle, &format, nullptr, &charStyle_));
    Need(Tav_AddLinkStyleA(infobase_, "Jump", &format, nullptr, &linkStyle_));
    Need(Tav_AddFieldA(infobase_, replayed::kField, 1, TAVFIELD_WORDS | TAVFIELD_OUTSIDE, &format, 0, nullptr,
                       &field_));
    Need(Tav_AddFieldA(infobase_, "Popup", 1, TAVFIELD_WORDS | TAVFIELD_OUTSIDE, &format, 0, nullptr,
                       &popupField_));
  }

  // Can run once per object, as it closes the infobase that the constructor opened.
  void Run() {
    Need(Tav_CreateRecord(infobase_, nullptr, nullptr, &record_));
    for (size_t i = 0; i < kRecords; ++i) {
      if (i > 0) Put(TXR_RECORD_BREAK);
      PutRecord(replayed::Get(i));
    }
    Need(Tav_CloseRecord(record_, nullptr));
    Need(Tav_CommitA(infobase_, nullptr, nullptr));
    Tav_CloseInfobase(infobase_);
  }

 private:
  // Without arguments, a token such as TXR_LINK or TXR_CHAR_STYLE ends what the same token began.
  void Put(uint32_t token, uintptr_t a = 0, uintptr_t b = 0) { Need(Tav_WriteRecordA(record_, token, a, b)); }
  void Put(const std::string& text) { Put(TXR_TEXT, At(text.data()), text.size()); }

  // The link only points into content, so the string must live until the opening token is written.
  // An argument made in the call does, since it lasts until PutLink returns.
  void PutLink(const common::LinkData& data, const std::string& content, const std::string& text) {
    const std::vector<uint8_t> bytes = *common::WriteLinkData(data);
    tagTAVLINKA link = common::MakeLink(data.type, bytes);
    link.content = content.data();
    link.contentLength = static_cast<uint32_t>(content.size());
    Put(TXR_LINK, At(&link), At(&linkStyle_)), Put(text), Put(TXR_LINK);
  }

  std::string MakePopup(const std::string& text) {
    // The engine calls write with a pointer to the base structure. As Content derives from it, the
    // callback can cast back and reach its own string.
    struct Content : tagTAVWRITE {
      std::string bytes;
    } content;
    content.write = [](tagTAVWRITE* self, const void* bytes, uint32_t count) {
      return static_cast<Content*>(self)->bytes.append(static_cast<const char*>(bytes), count), 1;
    };
    tagTAVTXR* txr;
    Need(Tav_BeginWriteTxr(&content, &txr));
    Need(Tav_WriteTxr(txr, TXR_FIELD, 1, At(&popupField_)));
    Need(Tav_WriteTxr(txr, TXR_TEXT, At(text.data()), text.size()));
    Need(Tav_WriteTxr(txr, TXR_FIELD, 0, At(&popupField_)));
    Need(Tav_EndWriteTxr(txr));
    return content.bytes;
  }

  void PutRecord(const replayed::Record& record) {
    if (record.isHeading) {
      // destination_ keeps its value until the next heading, so the records in between jump to the
      // heading before them, and a heading jumps to itself.
      Need(Tav_AddDestinationA(infobase_, record.destination.c_str(), nullptr, &destination_));
      Put(TXR_LEVEL_ID, At(&level_)), Put(TXR_CUSTOM_HEADING, 1), Put(TXR_JUMPDEST, At(&destination_));
    }
    Put(TXR_PARA_STYLE, At(&paraStyle_)), Put(record.text);
    Put(TXR_CHAR_STYLE, At(&charStyle_)), Put(record.styled), Put(TXR_CHAR_STYLE);
    Put(TXR_FIELD, 1, At(&field_)), Put(record.field), Put(TXR_FIELD, 0, At(&field_));
    PutLink({common::LinkType::kJump, destination_}, {}, record.linked);
    if (record.hasPopup)
      PutLink({.type = common::LinkType::kPopup, .text = "Popup"}, MakePopup(record.text), record.linked);
    if (record.isHeading) Put(TXR_CUSTOM_HEADING, 0);
  }

  tagTAV* infobase_ = nullptr;
  tagTAVRECORD* record_ = nullptr;
  tagTAVID level_, paraStyle_, charStyle_, linkStyle_, field_, popupField_, destination_;
};

void CompareWithTokens() {
  auto options = tagTAVCREATEOPTIONSA{sizeof(tagTAVCREATEOPTIONSA), TAVCREATE_HEADINGS, 1};
  double codes = HUGE_VAL, tokens = HUGE_VAL;
  // Alternates the two ways, so that a slow phase of the machine is less likely to hit only one of
  // them, and keeps the fastest of four runs each.
  for (int run = 0; run < 4; ++run) {
    codes = std::min(codes, Time([] { Create("records", kRecords); }, 1));
    tokens = std::min(tokens, Time([&] { TokenWriter(options).Run(); }, 1));
  }
  printf("%zu records: Create %.2f s, tokens %.2f s, ratio %.2f\n", kRecords, codes, tokens, codes / tokens);
}

void Scale(const char* what, size_t count) {
  double in[2], out[2];
  for (const int larger : {0, 1}) {
    // Create and Extract must stay paired within one size, because Extract reads what Create left.
    // For 200000 records, the first pass handles 20000, and linear growth prints 10.0.
    in[larger] = Time([&] { Create(what, larger ? count : count / 10); });
    out[larger] = Time(Extract);
  }
  printf("%zu %s: in %.2f s, %.1f times a tenth; out %.2f s, %.1f times a tenth\n", count, what, in[1],
         in[1] / in[0], out[1], out[1] / out[0]);
}

}  // namespace

int main() {
  // Register the tools for this benchmark in a copy of the build's settings.
  const std::filesystem::path build =
      std::filesystem::path(platform::GetProgramPath()).parent_path().parent_path();
  platform::TempFolder folder;
  if (folder.Create() != 0) Fail("No temporary folder.");
  std::filesystem::current_path(folder.GetPath());
  std::filesystem::copy(build / "bin/settings", "settings");
  // Must be set before the engine starts and the library is registered, so that they meet the copy
  // and the build's own settings stay as they are.
  setenv("BRIXA_SETTINGS", (folder.GetPath() + "/settings").c_str(), 1);
  std::ofstream(replayed::kObjectFile) << std::string(2000, 'o');

  Need(Tav_Initialize(0x409));
  Need(Tav_CreateSession(&manager));
  Need(TavFlt_RegisterLibraryA((build / "benchmarks/replayfilter.so").c_str()));
  Need(TavFlt_BeginToolSession(manager, nullptr, 0x409, &tool));
  CompareWithTokens();
  Scale("records", kRecords);
  Scale("objects", 20000);
  Scale("groups", 50000);
  Scale("queries", 100000);
  TavFlt_EndToolSession(tool);
  Tav_Terminate();
}
