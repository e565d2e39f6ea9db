// The base class for tests of the infobase writer and reader. Tests write codes as text, import them into an
// infobase, and export the infobase as codes again.
#pragma once

#include <gmock/gmock.h>

#include "filters/framework/infobase_reader/infobase_reader.h"
#include "filters/framework/infobase_writer/infobase_writer.h"
#include "filters/kit/testing/filter_fixture.h"

namespace framework::infobase {

class InfobaseBench : public flt::FilterFixture {
 protected:
  InfobaseBench();
  ~InfobaseBench() override { Tav_Terminate(); }

  // Creates an empty infobase and opens it. `ImportCodes` writes to this infobase.
  void CreateEmptyInfobase();
  // Writes the codes to the open infobase. Returns all results that aren't 0, such as "NOTE=101". If closing
  // the writer fails, its result follows after an arrow: "=> -901". If `proc` isn't null, it gets the
  // records, as when a user imports a document into an open infobase.
  std::string ImportCodes(std::string_view codes, std::string_view options = {}, TXRPROC proc = nullptr);
  // Saves the infobase, and returns the codes that the infobase reader creates from it. `writerOptions` are
  // options of the writer that affect what the reader sends, and `options` are those of the reader. `files_`
  // then contains the bytes of each file that the reader has passed on.
  std::string ExportCodes(std::string_view writerOptions = {}, std::string_view options = {});
  // Returns only the codes for records, without definitions.
  std::string ExportRecords() { return ExportCodes("RejectDef=1"); }
  // Copies the open infobase by exporting it to a new one, which is open afterward.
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
  // Determines how the writer responds to each code that the reader sends, except for TF_OK_31_OBJECT.
  std::function<int32_t(const flt::Code&)> getResult_;

 private:
  flt::OptionReader writerOptions_;
  int infobaseCount_ = 0;
};

}  // namespace framework::infobase
