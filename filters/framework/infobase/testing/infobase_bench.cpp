/*
 * Carries codes as text into an infobase and out again. The constructor starts the session,
 * registers the test handler and leaves an empty infobase open. `path_` names the current
 * infobase, and `infobase_` is its open handle. Exports and copies read the file by its path, so
 * they first commit and close the infobase with `Save`, and `ReopenInfobase` restores the handle
 * at the end.
 */
#include "filters/framework/infobase/testing/infobase_bench.h"

#include "filters/framework/infobase/embedded_object_copying.h"
#include "filters/framework/infobase/object_and_property_name_constants.h"

namespace framework::infobase {

InfobaseBench::InfobaseBench() {
  EXPECT_EQ(Tav_Initialize(0x409), TAV_OK);
  EXPECT_EQ(Tav_CreateSession(&tool_.manager), TAV_OK);
  for (const char* className : {"Picture", kBitmapHandler, kHypergraphicHandler})
    uikit::ObjectHandlersKey().GetSubkey(className).Write("", "texthandler.dll");
  printer_.hiddenCodes.insert({TF_OK_31_OBJECT, TF_PARA_EXTRAINFO, TF_LEVEL_STYLE, TF_REV_DATE});
  printer_.getResult = [this](const flt::Code& code) -> int32_t {
    // The exporter deletes a temporary file once the definition code has returned, so the bytes
    // must be read during this call.
    if (code.code >= TF_DEFINE_BRIXA_OBJECT && code.code <= TF_DEFINE_CLASS_OBJECT)
      files_.push_back(Get(code.NumberAs<FLTOBJECTDEF>()->file));
    // This refusal makes the exporter offer the object again with TF_OK_BRIXA_OBJECT, which
    // `getResult_` can then answer.
    if (code.code == TF_OK_31_OBJECT) return TFERR_NOT_HANDLED;
    return getResult_ ? getResult_(code) : 0;
  };
  CreateEmptyInfobase();
}

void InfobaseBench::CreateEmptyInfobase() {
  if (infobase_) Tav_CloseInfobase(infobase_);
  path_ = "book" + std::to_string(++infobaseCount_) + ".tav";
  EXPECT_EQ(Tav_CreateInfobaseA(tool_.manager, path_.c_str(), nullptr, &infobase_), TAV_OK)
      << Tav_GetErrorA();
}

std::string InfobaseBench::ImportCodes(std::string_view codes, std::string_view options, TXRPROC proc) {
  InfobaseWriter writer(Start(options), infobase_, proc, nullptr);
  flt::CodePrinter relay;
  std::string answers;
  relay.getResult = [&](const flt::Code& code) {
    if (const int32_t answer = writer.WriteCode(code)) {
      // The relay returns 0 for each code, so a result of the writer shows up only in the text:
      // 101 for TF_NOTE becomes "NOTE=101".
      const std::string name = flt::GetCodeInfo(code.code).name;
      answers +=
          (answers.empty() ? "" : " ") + name.substr(name.find('_') + 1) + "=" + std::to_string(answer);
    }
    return 0;
  };
  flt::SendPrintedCodes(codes, relay.GetSink());
  const int32_t closed = writer.Close();
  return closed == 0 ? answers : answers + " => " + std::to_string(closed);
}

std::string InfobaseBench::ExportCodes(std::string_view writerOptions, std::string_view options) {
  Save();
  SetWriterOptions(writerOptions);
  files_.clear();
  const std::string codes = ReadFile<InfobaseReader>(path_, "{Options:" + std::string(options) + "}");
  ReopenInfobase();
  return codes;
}

void InfobaseBench::Copy() {
  Save();
  SetWriterOptions("");
  InfobaseReader reader(Start("{Options:RecID=1}"));
  InfobaseWriter writer(Start());
  // The exchange yields the old path and leaves the new one in `path_`. For the first copy of
  // "book1.tav", the writer opens "book2.tav", which `ReopenInfobase` then opens, too.
  const std::string source = std::exchange(path_, "book" + std::to_string(++infobaseCount_) + ".tav");
  ASSERT_EQ(writer.Open(path_), 0);
  reader.SetWriteCode({[](void* writer, TFCODE code, const void* data, uintptr_t number) {
                         return static_cast<InfobaseWriter*>(writer)->WriteCode({code, data, number});
                       },
                       &writer});
  EXPECT_EQ(reader.Parse(source), 0);
  EXPECT_EQ(writer.Close(), 0);
  ReopenInfobase();
}

void InfobaseBench::SetWriterOptions(std::string_view options) {
  writerOptions_ = flt::OpenOptions(nullptr, "{Options:[FromFlt]" + std::string(options) + "}");
  // The session gets a plain pointer, so `writerOptions_` must keep the options alive.
  session_.toOptions = writerOptions_.get();
}

void InfobaseBench::Save() {
  EXPECT_EQ(Tav_CommitA(infobase_, nullptr, nullptr), TAV_OK) << Tav_GetErrorA();
  // The null handle keeps `CreateEmptyInfobase` from closing this infobase a second time.
  Tav_CloseInfobase(std::exchange(infobase_, nullptr));
}

void InfobaseBench::ReopenInfobase() {
  EXPECT_EQ(Tav_OpenInfobaseA(tool_.manager, path_.c_str(), nullptr, &infobase_), TAV_OK) << Tav_GetErrorA();
}

std::string InfobaseBench::ReadObjectBytes(const char* className, const char* name) {
  tagTAVID id;
  std::string bytes;
  const bool isRead = Tav_GetObjectIDA(infobase_, className, name, &id) == TAV_OK &&
                      ReadObject(infobase_, id, &bytes) == TAV_OK;
  return isRead ? bytes : "(none)";
}

std::string InfobaseBench::TakeLogMessages() {
  std::string lines;
  for (const std::string& line : TakeLog()) {
    // The text starts after the first run of spaces that follows the colon: "A:7  lost" becomes
    // "lost".
    const size_t text = line.find_first_not_of(' ', line.find(' ', line.find(':')));
    lines += (lines.empty() ? "" : "\n") + line.substr(text);
  }
  return lines;
}

}  // namespace framework::infobase
