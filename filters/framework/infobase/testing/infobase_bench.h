// For the tests of the infobase writer and reader: codes as text go into an infobase, and come out again.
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

  // Begins again with an empty infobase, which is open.
  void CreateEmptyInfobase();
  // Into that infobase. Gives the answers that are not 0, as "NOTE=101", and the result of the close after "
  // => ".
  std::string ImportCodes(std::string_view codes, std::string_view options = {});
  // Saves it and reads it, for a writer with these wishes. Of a file that the reader hands over, `files_` has
  // the bytes.
  std::string ExportCodes(std::string_view writerOptions = {}, std::string_view options = {});
  // The same without its definitions.
  std::string ExportRecords() { return ExportCodes("RejectDef=1"); }
  // Makes a new infobase of what the reader sends, which is the open one from then on.
  void Copy();

  void SetWriterOptions(std::string_view options);
  void Save();
  void ReopenInfobase();
  std::string ReadObjectBytes(const char* className, const char* name);
  // The log's lines without their class and number.
  std::string TakeLogMessages();

  tagTAV* infobase_ = nullptr;
  std::string path_;
  std::vector<std::string> files_;
  std::function<int32_t(const flt::Code&)>
      getResult_;  // of the writer that prints, but for the questions of its version

 private:
  flt::OptionReader writerOptions_;
  int infobaseCount_ = 0;
};

}  // namespace framework::infobase
