// The base class for tests of the infobase writer and reader. Tests write codes as text, import them into an
// infobase, and export the infobase as codes again.
#pragma once

#include <gmock/gmock.h>

#include "filters/framework/reader/infobase_reader.h"
#include "filters/framework/writer/infobase_writer.h"
#include "filters/kit/testing/bench.h"

namespace framework::infobase {

class InfobaseBench : public flt::Bench {
 protected:
  InfobaseBench();
  ~InfobaseBench() override { Tav_Terminate(); }

  // Creates an empty infobase, which replaces the open one.
  void CreateEmptyInfobase();
  // Writes the codes to the open infobase. Returns all results that aren't 0, such as "NOTE=101". If closing
  // the writer fails, its result follows after an arrow: "=> -901".
  std::string ImportCodes(std::string_view codes, std::string_view options = {});
  // Saves the infobase and returns the codes that the reader creates from it. The reader takes
  // `writerOptions` into account, which are options of the tool that receives the codes. Afterward, `files_`
  // contains the bytes of each file that the reader has passed to this tool.
  std::string ExportCodes(std::string_view writerOptions = {}, std::string_view options = {});
  // Returns only the codes for records, without definitions.
  std::string ExportRecords() { return ExportCodes("RejectDef=1"); }
  // Exports the open infobase into a new one, which replaces it as the open infobase.
  void Copy();

  void SetWriterOptions(std::string_view options);
  void Save();
  void ReopenInfobase();
  std::string ReadObjectBytes(const char* className, const char* name);
  // Returns the lines of the log without their class and number.
  std::string TakeLogMessages();

  tagTAV* infobase_ = nullptr;
  std::string path_;
  std::vector<std::string> files_;
  // Determines the result of each code that the reader sends, except for TF_OK_31_OBJECT.
  std::function<int32_t(const flt::Code&)> getResult_;

 private:
  flt::OptionReader writerOptions_;
  int infobaseCount_ = 0;
};

}  // namespace framework::infobase
