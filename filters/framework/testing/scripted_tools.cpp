// Tools for testing the framework. The filters "Codes" read and write files in which each code is spelled
// out, such as "RECORD_NEW 'text'".
#include <fstream>
#include <utility>

#include "filters/kit/entry_point_macros.h"
#include "filters/kit/testing/code_text.h"
#include "script.h"

namespace {

using namespace flt;

Script script;

void Call() {
  if (++script.calls == script.failingCall) Fail(TFERR_FILE);
}

struct Counted {
  Counted() { Call(), ++script.started, ++script.alive; }
  ~Counted() { --script.alive; }
};

struct Reader : CFromFilter, Counted {
  using CFromFilter::CFromFilter;
  int32_t Parse(const std::string& path) override {
    Call();
    if (FltOptGetInt(Options(), "Warn", 0)) LogText(nullptr, "@Test:3000,; odd");
    const auto codes = ReadFileStart(path);
    return codes ? SendPrintedCodes(*codes, Next()) : TFERR_NOT_FOUND;
  }
  int32_t GetPositionInfo(tagFLTPOSINFO* position) override {
    *position = {.kind = FLTPOS_LINE, .file = "source", .line = 12, .column = 5};
    return 0;
  }
};

struct Writer : FileWriter, Counted {
  using FileWriter::FileWriter;
  int32_t BeginFile(const std::string&) override { return Call(), 0; }
  int32_t Write(const Code& code) override {
    Call();
    const bool isFrameworks = code.code == TF_INCLUDE_FILE || code.code == TFX_EXTENSION;
    const int32_t answer = isFrameworks ? TavFltWriteCode(code) : printer.Write(code);
    if (answer) printer.GetSink()(TF_TABS, nullptr, answer);
    return answer;
  }
  int32_t EndFile() override {
    Call();
    out_ << printer.TakeText();
    return 0;
  }
  CodePrinter printer;
};

// A chain filter that appends a mark to each text, so that tests can see which filters a text has passed. It
// sends each text only when the next code arrives, as some real filters do. The mark is the option "Mark" or,
// by default, the last letter of the filter's name.
struct Marker : ChainFilter, Counted {
  using ChainFilter::ChainFilter;
  int32_t WriteCode(const Code& code) override {
    Call();
    Check(next_.Text(std::exchange(held, {})));
    if (code.code != TF_TEXT) return next_(code);
    held = std::string(code.Text()) + FltOptGetStr(Options(), "Mark", Name().substr(Name().size() - 1));
    return 0;
  }
  std::string held;
};

int32_t Append(const TransformCall& call) {
  Call();
  std::ofstream(call.output) << ReadFileStart(call.input).value_or("") << " TAB";
  return 0;
}

int32_t TellSize(const FileCall& call, tagTAVFLT_FILE_INFO* info) {
  info->size = static_cast<uint32_t>(call.file.size() * FltOptGetInt(call.options, "Factor", 1));
  return 0;
}

constexpr tagFLTREGISTERTOOL kTools[] = {
    {FLTTYPE_FROM, "Codes", nullptr, "Printed codes", "*.COD"},
    {FLTTYPE_TO, "Codes", nullptr, "Printed codes", "*.COD"},
    {FLTTYPE_CHAIN, "Mark", nullptr, "Mark"},
    {FLTTYPE_CHAIN, "Mark::A"},
    {FLTTYPE_CHAIN, "Mark::B"},
    {FLTTYPE_TRANSFORM, "Append", nullptr, "Append"},
    {FLTTYPE_TRANSFORM, "Append::Again"},
};

}  // namespace

FLT_EXPORT Script* GetScript() {
  return &script;
}

FLT_LIBRARY(kTools)
FLT_READER(Codes, Reader)
FLT_FILE_TEST(FromFlt, Codes, [](const FileCall& call) {
  return static_cast<ISMYFILE>(FltOptGetInt(call.options, "Answer", ISMYFILE_UNKNOWN));
})
FLT_FILE_INFO(Codes, TellSize)
FLT_WRITER(Codes, Writer)
FLT_CHAIN(Mark, Marker)
FLT_TRANSFORM(Append, Append)
