// A program keeps copies of an infobase alike on several computers: whole new files take the place of old
// ones.
#include "engine/model/test_records.h"

namespace engine {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;

constexpr char kHere[] = "here/law.tav";

class SynchronisedFolder : public RecordsTest {
 protected:
  // Leaves a closed file with one saved record, so each test opens it with the access it needs.
  void SetUp() override {
    RecordsTest::SetUp();
    fs::create_directory("here");
    tagSRVTAV* law = CreateSaved(kHere);
    Write(law, {}, "first");
    Commit(law);
    Srv_CloseInfobase(law);
  }
};

TEST_F(SynchronisedFolder, WhoRefreshesHearsThatAnotherFileHasTheName) {
  // The new file has the same content, so only its identity differs. Renaming puts it under the
  // old name, while open handles still refer to the old file.
  const auto replace = [](const char* name) {
    fs::copy_file(name, "new");
    fs::rename("new", name);
  };
  tagSRVTAV* read = Open(kHere);
  tagTAVCREATEOPTIONSA options = CreateOptions(TAVCREATE_SHADOW);
  tagSRVTAV* notes = CreateSaved("here/notes.sdw", &options, read);
  replace(kHere);
  // `notes` is a shadow file based on `read`, so it must report the replaced master as well.
  for (tagSRVTAV* tav : {read, notes}) {
    EXPECT_NE(Srv_RefreshInfobase(tav, &version, error), 0);
    EXPECT_THAT(error, HasSubstr("Close it and open it again"));
  }
  Srv_CloseInfobase(notes);
  Srv_CloseInfobase(read);

  tagSRVTAV* edited = Open(kHere, 2);
  Write(edited, {}, "second");
  replace(kHere);
  EXPECT_NE(Srv_RefreshInfobase(edited, &version, error), 0);
  EXPECT_THAT(error, HasSubstr("export what you have changed"));
  // The unsaved record must remain readable after the failed refresh, or it couldn't be exported.
  EXPECT_THAT(Texts(edited), ElementsAre("second", "first"));
}

}  // namespace
}  // namespace engine
