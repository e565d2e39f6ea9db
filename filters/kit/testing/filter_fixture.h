// A test fixture for filters. It provides an empty folder for files, and the sessions that a filter normally
// gets from the framework. To use it, link `flt_bench`.
//
//   class RtfReaderTest : public flt::FilterFixture {};
//   EXPECT_EQ(Read<rtf::FromRTF>("{\\rtf1 a\\par}"), "RECORD_NEW 'a' END_PARA");
//   EXPECT_EQ(Write<rtf::ToRTF>("RECORD_NEW 'a'", "{Options:TransCellStyles=1}"), "{\\rtf1 ...");
//
// If a filter returns a result other than 0, it is added to the text, for example " => -905".
#pragma once

#include <string>
#include <vector>

#include "filters/kit/entry_point_macros.h"
#include "filters/kit/testing/code_text.h"
#include "filters/kit/testing/message_text.h"
#include "platform/file_transaction.h"
#include "platform/test_folder.h"

namespace flt {

class FilterFixture : public platform::TestFolder {
 protected:
  FilterFixture();

  // Writes the bytes to a file named `inputName_`, and returns the codes that the reader sends for it.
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

  // Sends the codes to the writer, and returns the bytes of the file that it writes. The file is named
  // `outputName_`.
  template <typename Writer>
  std::string Write(std::string_view codes, std::string_view options = {}) {
    tagFLTTOINFO info;
    const int32_t result = InitFilter<Writer>(FLT_VERSION, Start(options), &info);
    return result ? AppendResult("", result) : SendCodes(info, codes);
  }

  // Sends the codes and a final TF_NONE to a chain filter, and returns the codes that it sends on.
  template <typename Filter>
  std::string RunChainFilter(std::string_view codes, std::string_view options = {}) {
    tagFLTCHAININFO info;
    const int32_t result = InitFilter<Filter>(FLT_VERSION, Start(options), &info);
    return result ? AppendResult("", result) : SendCodes(info, codes);
  }

  // Returns the arguments for the constructor of a filter. The filter sends its codes to `printer_`.
  FilterStartInfo Start(std::string_view options = {});
  // Returns the messages that were logged since the last call, formatted as in a log.
  std::vector<std::string> TakeLog() { return std::exchange(log_, {}); }

  // Creates a file and returns its path.
  static std::string WriteTestFile(const std::string& path, std::string_view bytes);
  static std::string Get(const std::string& path);

  std::string inputName_ = "input", outputName_ = "output", toolName_ = "Tool";
  tagTOOLSESSION& tool_ = sessions_.tool;
  tagFLTSESSION& session_ = sessions_.filter;
  CodePrinter printer_;         // codes sent by a reader or chain filter
  CodePrinter frameworkCodes_;  // codes that a filter passes to the framework

 private:
  struct Tool : tagTOOLSESSION {
    FilterFixture* bench;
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
