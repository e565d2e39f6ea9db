// Fixture for tests that need a session. It starts with empty settings and in an empty folder.
#pragma once

#include <gmock/gmock.h>

#include <deque>
#include <fstream>

#include "app_framework/documents/file_reading_and_saving.h"
#include "filters/filter_framework_interface.h"
#include "infobase_builder/base/infobase_and_filter_session.h"
#include "infobase_builder/document/atelier_doc.h"
#include "platform/test_folder.h"
#include "uikit/base/locale_resources.h"

namespace infobase_builder {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Replaces an existing file and creates missing parent folders. A bare name such as a.atp has an
// empty parent, for which no folder is created. The length of the view counts, so the content may
// include zero bytes.
inline void WriteFile(const std::string& path, std::string_view bytes) {
  if (const auto folder = std::filesystem::path(path).parent_path(); !folder.empty())
    std::filesystem::create_directories(folder);
  std::ofstream(path) << bytes;
}
// Returns "(none)" if reading fails, which distinguishes a missing file from an empty one.
inline std::string Get(const std::string& path) {
  return app_framework::ReadWholeFile(path).value_or("(none)");
}

inline std::vector<std::string> GetSourcePaths(const tagATPROJECT& project) {
  std::vector<std::string> paths;
  for (const tagSOURCEFILENODE& source : project.sources) paths.push_back(source.path);
  return paths;
}

// Records all messages and returns prepared answers. By default, it answers Yes and chooses the first file
// type.
struct ScriptedUser final : User {
  bool ShowMessage(MessageKind, const std::string& text) override {
    messages.push_back(text);
    return answersYes;
  }
  TypeChoice ChooseFileType(const std::string& path, const Tools&, bool) override {
    askedTypes.push_back(path);
    // Prepared choices are used up from the front. The path is recorded before this, so askedTypes
    // also lists questions that got the default answer.
    if (choices.empty()) return {TypeChoice::kThisFile};
    const TypeChoice choice = choices.front();
    choices.pop_front();
    return choice;
  }
  // Empties the list as well, so the next check sees only newer messages.
  std::vector<std::string> TakeMessages() { return std::exchange(messages, {}); }

  bool answersYes = true;
  std::deque<TypeChoice> choices;
  std::vector<std::string> messages, askedTypes;
};

template <class Base, class UserType>
class SessionTest : public Base {
 protected:
  void SetUp() override {
    uikit::g_hinstResource = uikit::LoadLocaleDLL(nullptr, 1033, kResourcePattern);
    // A fatal failure in SetUp makes GoogleTest skip the test body, so tests can rely on a started
    // session and loaded builds.
    ASSERT_EQ(session_.Start(1033), 0);
    ASSERT_EQ(builds_.InitBuilds(), 0);
  }

  static void AddScriptedTools() {
    ASSERT_EQ(TavFlt_RegisterLibraryA(platform::GetBuildPath("tests/scriptedsteps.so").c_str()), 0);
  }
  static CStep Step(const std::string& key, STEPTYPE type, const std::string& options = {}) {
    CStep step{.options = options};
    // ASSERT_EQ can't be used in a function that returns a value, so after a failure the step is
    // returned anyway.
    EXPECT_EQ(step.Init(key, type), 0);
    return step;
  }

  // Must be declared before session_, which receives it in its constructor. Members are destroyed
  // in reverse order, so the user also outlives the session.
  UserType user_;
  InfobaseAndFilterSession session_{user_};
  BuildList builds_;
};

using ProductionTest = SessionTest<platform::TestFolder, ScriptedUser>;

}  // namespace infobase_builder
