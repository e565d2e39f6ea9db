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
  void Renew();
  // Into that infobase. Gives the answers that are not 0, as "NOTE=101", and the result of the close after "
  // => ".
  std::string Import(std::string_view codes, std::string_view options = {});
  // Saves it and reads it, for a writer with these wishes. Of a file that the reader hands over, `files_` has
  // the bytes.
  std::string Export(std::string_view wishes = {}, std::string_view options = {});
  // The same without its definitions.
  std::string Records() { return Export("RejectDef=1"); }
  // Makes a new infobase of what the reader sends, which is the open one from then on.
  void Copy();

  void SetWishes(std::string_view wishes);
  void Save();
  void Reopen();
  std::string ObjectBytes(const char* className, const char* name);
  // The log's lines without their class and number.
  std::string Said();

  tagTAV* infobase_ = nullptr;
  std::string path_;
  std::vector<std::string> files_;
  std::function<int32_t(const flt::Code&)>
      answer_;  // of the writer that prints, but for the questions of its version

 private:
  flt::OptionReader wishes_;
  int made_ = 0;
};

}  // namespace framework::infobase
