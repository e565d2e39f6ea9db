// A fixture for tests that create and read definitions, such as fields and levels.
#pragma once

#include "engine/model/test_model.h"

namespace engine {

// The formats that clients pass to the exported functions. If `forWriting` is true, all attributes are set.
struct Format {
  tagTAVSTYLE style{};
  tagTAVPARA para{};
  tagTAVCHARA character{};

  explicit Format(bool forWriting = true) {
    style.size = sizeof style;
    para.size = sizeof para;
    character.size = sizeof character;
    if (forWriting) para.mask = character.mask = 0xFFFFFFFF;
  }
};

class DefinitionTest : public ModelTest {
 protected:
  // After each test, checks that the infobase is consistent.
  void TearDown() override {
    if (tav) {
      Commit(tav);
      EXPECT_EQ(Srv_Confirm(tav, 0, nullptr, nullptr, &version, error), 0) << error;
    }
    ModelTest::TearDown();
  }
  void ExpectFailure(int32_t got, int32_t code, const std::string& text) {
    EXPECT_EQ(got, code);
    EXPECT_THAT(error, testing::StartsWith(text));
  }
  int32_t AddField(const char* name, uint32_t type = 1, uint32_t options = 5, uint32_t flags = 0) {
    return Srv_AddField(tav, name, type, options, &format.character, flags, nullptr, &id, &version, error);
  }
  int32_t AddLevel(const char* name, const char* nextLevelName = "Normal Level") {
    return Srv_AddLevel(tav, name, nextLevelName, &format.style, &format.para, &format.character, nullptr,
                        &id, &depth, &version, error);
  }
  int32_t Rename(uint32_t kind, const char* oldName, const char* newName) {
    return Srv_RenameItem(tav, kind, oldName, newName, &version, error);
  }
  int32_t Remove(uint32_t kind, const char* name) {
    return Srv_RemoveItem(tav, kind, name, &id, &version, error);
  }

  // Returns the names that Srv_Iterate delivers, each followed by a slash and its flags, such as "name/3".
  std::vector<std::string> List(uint32_t kind, const char* pattern = nullptr, const char* start = nullptr,
                                uint32_t entriesBeforeStart = 0, bool forward = true,
                                const char* scope = nullptr) {
    std::vector<std::string> names;
    const auto take = [](void* user, uint32_t flags, const char* name) -> int32_t {
      static_cast<std::vector<std::string>*>(user)->push_back(name + ('/' + std::to_string(flags)));
      return 1;
    };
    result = Srv_Iterate(tav, kind, scope, pattern, start, entriesBeforeStart, forward, take, &names,
                         &version, error);
    return names;
  }

  tagSRVTAV* tav = nullptr;
  const Format format;
  tagTAVID id{};
  uint32_t depth = 0;
};

}  // namespace engine
