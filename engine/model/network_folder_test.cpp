// Infobases in a network folder that hides locks, remembers sizes and loses its connection.
#include "engine/model/entry_frame.h"
#include "engine/model/test_records.h"
#include "engine/storage/pages/editing_place.h"
#include "platform/test_network_folder.h"
#include "platform/test_process.h"

namespace engine {
namespace {

namespace fs = std::filesystem;
using storage::EditingPlace;
using testing::ElementsAre;

constexpr char kHere[] = "server/law.tav", kFar[] = "far/law.tav";

class NetworkFolder : public RecordsTest {
 protected:
  void SetUp() override {
    RecordsTest::SetUp();
    EditingPlace::times = {5, 20, 3000, 100};
    fs::create_directory("server");
    tagSRVTAV* law = CreateSaved(kHere);
    Write(law, {}, "first");
    Commit(law);
    Srv_CloseInfobase(law);
    network.emplace("server", "far");
    if (!network->IsPossible()) GTEST_SKIP() << "this user cannot mount";
  }
  void TearDown() override {
    RecordsTest::TearDown();
    EditingPlace::times = {};
  }

  // One program, with the infobase open for as long as it runs.
  enum Step { kEdit, kSave, kClose };
  platform::TestProcess::Steps StepsAt(const char* name) {
    return {[this, name] {
              if (!open) open = Open(name);
              if (result == 0) Write(open, {}, LongText());
              return Answer();
            },
            [this] {
              result = Srv_Commit(open, nullptr, nullptr, &version, error);
              return Answer();
            },
            [this] {
              Srv_CloseInfobase(open);
              return 0;
            }};
  }
  std::vector<std::string> Read(tagSRVTAV* tav) {
    std::vector<std::string> texts;
    result = ReadEntry(tav, &version, error, [&](CInfobase&) { texts = Texts(tav); });
    Answer();
    return texts;
  }
  static std::string LongText() {
    std::string text;
    for (uint32_t i = 0; text.size() < 60000; ++i) text += std::to_string(i * 2654435761u) + ' ';
    return text;
  }
  int Answer() {
    if (result != 0) fprintf(stderr, "%s\n", error);
    return result;
  }

  std::optional<platform::TestNetworkFolder> network;
  tagSRVTAV* open = nullptr;
};

TEST_F(NetworkFolder, WhatMakesTheFileLongerIsReadAtOnce) {
  platform::TestProcess editor(StepsAt(kHere));
  for (const bool isKnown : {false, true}) {
    tagSRVTAV* reader = Open(kFar);
    ASSERT_EQ(result, 0) << error;
    const int pages = ::open(kFar, O_RDONLY);
    EXPECT_EQ(editor.Do(kEdit) | editor.Do(kSave), 0);
    if (isKnown) {  // the save, but not the new length
      posix_fadvise(pages, 0, 0, POSIX_FADV_DONTNEED);
      EXPECT_EQ(Srv_RefreshInfobase(reader, &version, error), 0) << error;
    }
    EXPECT_EQ(Read(reader).size(), isKnown ? 3u : 2u);
    close(pages);
    Srv_CloseInfobase(reader);
  }
}

}  // namespace
}  // namespace engine
