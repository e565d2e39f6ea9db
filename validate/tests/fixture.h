// Test fixture for validations. The sources can be flat files, printed codes (files with the extension
// ".cod") and infobases.
#pragma once

#include "framework_fixture.h"

namespace validate {

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using Lines = std::vector<std::string>;

class ValidateTest : public framework::FrameworkTest {
 protected:
  ValidateTest() { build_.validatorDirectory = folder_ + "/found/~VDB"; }

  static std::vector<File> MakeFileList(const std::vector<const char*>& names) {
    std::vector<File> files;
    for (const std::string_view name : names)
      files.push_back({name.data(), name.ends_with(".tav")    ? nullptr
                                    : name.ends_with(".cod")  ? "Codes"
                                    : name.ends_with(".rtf")  ? "RTF"
                                    : name.ends_with(".html") ? "HTMLLocal"
                                                              : "BrixaFlatFile"});
    return files;
  }
  int32_t RunValidation(const char* step, const std::string& options, const std::vector<const char*>& names) {
    log_.clear();
    return RunStep(step, ("{Options:" + options + "}").c_str(), MakeFileList(names),
                   {{build_.validatorDirectory.c_str(), nullptr}});
  }
  int32_t RunReport() {
    return RunStep("ValFromVDB", nullptr, {{build_.validatorDirectory.c_str(), nullptr}});
  }
  int32_t Validate(const char* step, const std::string& options, const std::vector<const char*>& names) {
    const int32_t result = RunValidation(step, options, names);
    return result ? result : RunReport();
  }
  int32_t Create(const char* step, const std::vector<const char*>& names, const char* infobase) {
    log_.clear();
    return RunStep(step, nullptr, MakeFileList(names), {{infobase, nullptr}});
  }

  // Returns the logged messages up to the type `highest` in the form "name: number". The name is the line
  // above the message in the log.
  Lines GetFindings(FLTLOGTYPE highest = FLTLOG_ERROR) const {
    Lines found;
    std::string name;
    for (const auto& [type, text] : log_) {
      if (type == FLTLOG_PLAIN) {
        name = text.substr(std::min(text.find_first_not_of(" 0123456789"), text.size()));
      } else if (type <= highest) {
        found.push_back(name + ": " + text.substr(text.find(':') + 1, 4));
      }
    }
    return found;
  }
  // Validates a flat file and returns the messages, like GetFindings.
  Lines Check(std::string_view flatFileText, const std::string& options = {},
              FLTLOGTYPE highest = FLTLOG_ERROR) {
    WriteTestFile("in.tmf", flatFileText);
    EXPECT_EQ(Validate("ValToVDB", "Stop=0;" + options, {"in.tmf"}), 0);
    return GetFindings(highest);
  }
  std::string GetLog() const {
    std::string all;
    for (const auto& [type, text] : log_) all += text.empty() ? "" : text + "\n";
    return all;
  }
  std::string GetDirectoryPath(const char* name) const { return build_.validatorDirectory + "/" + name; }
};

}  // namespace validate
