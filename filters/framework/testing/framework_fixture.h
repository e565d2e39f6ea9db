// The base class for tests of the framework. It begins a tool session with a log, a status callback and the
// filters of scripted_tools.cpp, which can be made to fail.
#pragma once

#include <gmock/gmock.h>

#include <deque>
#include <fstream>
#include <functional>
#include <set>

#include "filters/filter_framework_interface.h"
#include "filters/kit/file_and_path_utilities.h"
#include "filters/kit/testing/message_text.h"
#include "platform/test_folder.h"
#include "script.h"

namespace framework {

using flt::GetMessageText;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Test files are named relative to the current folder, and SetUp and TearDown bracket one tool
// session. Derived fixtures that extend SetUp must call this one first, because the library,
// script_ and tool_ exist only afterwards.
class FrameworkTest : public platform::TestFolder {
 protected:
  struct File {
    const char *name, *tool = "Codes", *options = nullptr;
  };

  void SetUp() override {
    ASSERT_EQ(Tav_Initialize(0x409), 0);
    ASSERT_EQ(Tav_CreateSession(&manager_), 0);
    const std::string library = platform::GetBuildPath("tests/scriptedtools.so");
    module_ = platform::LoadModule(library);
    // The script lies inside the loaded library and not in the fixture. It is reset right away, so
    // that counters or a failing call set by an earlier test don't carry over.
    script_ = reinterpret_cast<Script* (*)()>(platform::FindModuleProcedure(module_, "GetScript"))();
    *script_ = {};
    ASSERT_EQ(TavFlt_RegisterLibraryA(library.c_str()), 0);
    ASSERT_EQ(TavFlt_BeginToolSession(manager_, nullptr, 0x409, &tool_), 0);
    // The callbacks are plain functions without captures, so the fixture travels as the context
    // argument. A null text is stored as "(null)", because a std::string can't be built from null.
    TavFlt_RegisterLogCallBackA(
        tool_,
        [](void* test, const char* text, FLTLOGTYPE type) {
          static_cast<FrameworkTest*>(test)->log_.emplace_back(type, text ? text : "(null)");
        },
        this);
    // The progress value is recorded before shouldStop_ is asked, so the value at which a run is
    // stopped is still found in progress_. An empty shouldStop_ means that the run continues.
    TavFlt_RegisterStatusCallBackA(
        tool_,
        [](void* context, uint32_t overall, uint32_t, const char*, const char* text) {
          auto& test = *static_cast<FrameworkTest*>(context);
          if (text) test.statusTexts_.insert(text);
          test.progress_.push_back(overall);
          return test.shouldStop_ && test.shouldStop_(overall) ? FLTSTATUS_STOP : FLTSTATUS_CONTINUE;
        },
        this);
    setenv("TEMP", folder_.c_str(), 1);
  }
  void TearDown() override {
    unsetenv("TEMP");
    TavFlt_EndToolSession(tool_);
    // Checked after the session has ended, when no scripted object may be left, and before the
    // module is freed, because script_ points into it.
    EXPECT_EQ(script_->alive, 0);
    platform::FreeModule(module_);
    Tav_Terminate();
  }

  static void WriteTestFile(const std::string& path, std::string_view bytes) { std::ofstream(path) << bytes; }
  // A missing file yields "(no file)", so tests can compare contents and absence in one
  // expression.
  static std::string Get(const std::string& path) { return flt::ReadFileStart(path).value_or("(no file)"); }
  static std::set<std::string> ListFiles() {
    std::set<std::string> names;
    for (const auto& file : std::filesystem::directory_iterator(".")) names.insert(file.path().filename());
    return names;
  }

  // Returns the messages in the log that are failures, errors or warnings, and clears the log.
  std::vector<std::string> TakeProblems() {
    // The exchange also drops sources, notices and plain lines, so a test that needs them must
    // look at log_ first.
    std::vector<std::string> lines;
    for (const auto& [type, text] : std::exchange(log_, {})) {
      if (type >= FLTLOG_FAILURE && type <= FLTLOG_WARNING) lines.push_back(text);
    }
    return lines;
  }

  int32_t RunStep(const char* name, const char* options, const std::vector<File>& inputs,
                  const std::vector<File>& outputs = {}) {
    // The nodes point to each other and must stay in place until the step returns. A deque doesn't
    // move its elements when it grows at the end.
    std::deque<tagFLTFILENODE> nodes;
    const auto list = [&](const std::vector<File>& files) {
      tagFLTFILELIST made{.kind = STEPIO_INFOBASE};
      // Built from the back, because a node needs the address of its successor: for a and b, b is
      // made first with a null successor, then a pointing to b.
      for (auto file = files.rbegin(); file != files.rend(); ++file) {
        made.first =
            &nodes.emplace_back(tagFLTFILENODE{0, file->name, file->tool, file->options, made.first});
      }
      return made;
    };
    const tagFLTFILELIST input = list(inputs), output = list(outputs);
    return TavFlt_DoStepA(tool_, name, options, 0, &build_, &input, &output);
  }
  // Runs a conversion whose source consists of these codes (see scripted_tools.cpp). Returns the codes that
  // were written, or the error code if the conversion fails.
  std::string ConvertCodes(std::string_view codes, const char* fromOptions = nullptr,
                           const char* toOptions = nullptr) {
    WriteTestFile("in.cod", codes);
    const int32_t result =
        RunStep("Convert", nullptr, {{"in.cod", "Codes", fromOptions}}, {{"out.cod", "Codes", toOptions}});
    return result ? std::to_string(result) : Get("out.cod");
  }

  tagTAVSESSION* manager_ = nullptr;
  tagTOOLSESSION* tool_ = nullptr;
  void* module_ = nullptr;
  Script* script_ = nullptr;
  _FLTBUILDINFO build_{.capabilities = FLTBUILD_ALL};
  std::vector<std::pair<FLTLOGTYPE, std::string>> log_;
  std::vector<uint32_t> progress_;
  std::set<std::string> statusTexts_;  // the texts that were shown with the progress
  // Tests also use this as a hook to act at a certain progress value, for example to change a
  // source while it is being read.
  std::function<bool(uint32_t overall)> shouldStop_;
};

}  // namespace framework
