// For a filter's tests: the sessions that it needs, without the framework, in an empty folder.
//
//   class RtfReaderTest : public flt::Bench {};
//   EXPECT_EQ(Read<rtf::Reader>("{\\rtf1 a\\par}"), "RECORD_NEW 'a' END_PARA");
//   EXPECT_EQ(Write<rtf::Writer>("RECORD_NEW 'a'", "{Options:TransCellStyles=1}"), "{\\rtf1 ...");
//
// A result other than 0 is appended, as " => -905". Link `flt_bench`.
#pragma once

#include <string>
#include <vector>

#include "filters/kit/entry_points.h"
#include "filters/kit/testing/code_text.h"
#include "filters/kit/testing/message_text.h"
#include "platform/file_transaction.h"
#include "platform/test_folder.h"

namespace flt {

class Bench : public platform::TestFolder {
 protected:
  Bench();

  // The codes that a file with these bytes gives. Its name is `inputName_`.
  template <typename Reader>
  std::string Read(std::string_view bytes, std::string_view options = {}) {
    return ReadFile<Reader>(WriteTestFile(inputName_, bytes), options);
  }
  template <typename Reader>
  std::string ReadFile(const std::string& path, std::string_view options = {}) {
    tagFLTFROMINFO info;
    const int32_t result = InitFilter<Reader>(FLT_VERSION, Start(options), &info);
    return result ? AppendResult("", result) : Parse(info, path);
  }

  // The bytes of the file that these codes give. Its name is `outputName_`.
  template <typename Writer>
  std::string Write(std::string_view codes, std::string_view options = {}) {
    tagFLTTOINFO info;
    const int32_t result = InitFilter<Writer>(FLT_VERSION, Start(options), &info);
    return result ? AppendResult("", result) : SendCodes(info, codes);
  }

  // What a chain filter makes of these codes and the closing TF_NONE.
  template <typename Filter>
  std::string RunChainFilter(std::string_view codes, std::string_view options = {}) {
    tagFLTCHAININFO info;
    const int32_t result = InitFilter<Filter>(FLT_VERSION, Start(options), &info);
    return result ? AppendResult("", result) : SendCodes(info, codes);
  }

  // For making a filter by hand. Its next filter is the printer.
  FilterStartInfo Start(std::string_view options = {});
  // The messages since the last call, as a log shows them.
  std::vector<std::string> TakeLog() { return std::exchange(log_, {}); }

  // Makes a file and gives its name.
  static std::string WriteTestFile(const std::string& path, std::string_view bytes);
  static std::string Get(const std::string& path);

  std::string inputName_ = "input", outputName_ = "output", toolName_ = "Tool";
  tagTOOLSESSION& tool_ = sessions_.tool;
  tagFLTSESSION& session_ = sessions_.filter;
  CodePrinter printer_;         // what a reader or chain filter sends
  CodePrinter frameworkCodes_;  // what a filter hands to the framework

 private:
  struct Tool : tagTOOLSESSION {
    Bench* bench;
  };
  std::string Parse(const tagFLTFROMINFO& reader, const std::string& path);
  std::string SendCodes(const tagFLTTOINFO& writer, std::string_view codes);
  std::string SendCodes(const tagFLTCHAININFO& filter, std::string_view codes);
  static std::string AppendResult(std::string text, int32_t result);
  void Log(const tagFLTPOSINFO* position, bool wantsPosition, const char* text, uintptr_t first,
           uintptr_t second);

  struct {
    Tool tool;
    tagFLTSESSION filter;
  } sessions_;
  std::vector<OptionReader> options_;
  std::vector<std::string> log_;
  const tagFLTFROMINFO* parsing_ = nullptr;
  platform::FileTransaction draft_;
};

}  // namespace flt
