// Two users edit the same shadow while somebody edits its master. New items in the master may need the same
// positions or names as new items in the shadow.
#include "engine/model/test_records.h"
#include "platform/test_process.h"

namespace engine {
namespace {

class SharedShadow : public RecordsTest {
 protected:
  // Starts each pass from the same state: a master with three records and a shadow of it, both
  // saved and closed. `second` keeps the ID of the middle record, behind which new records are
  // put.
  void MakeFiles() {
    for (const char* file : {"law.tav", "mine.sdw"}) std::filesystem::remove(file);
    tagSRVTAV* master = CreateSaved("law.tav");
    second = Write(master, Write(master, {}, "first"), "second");
    Write(master, second, "third");
    Commit(master);
    const tagTAVCREATEOPTIONSA options = CreateOptions(TAVCREATE_SHADOW);
    Srv_CloseInfobase(CreateSaved("mine.sdw", &options, master));
    Srv_CloseInfobase(master);
  }

  bool HasSucceeded() const { return result == 0; }
  // After a failed create or open, `object` can't be used, and `result` has to keep that error for
  // the caller. Otherwise `result` becomes that of closing the object.
  void WriteAndCloseObject(tagSRVOBJECT* object, const std::string& text) {
    if (!HasSucceeded()) return;
    Srv_WriteObject(object, text.data(), static_cast<uint32_t>(text.size()), &version, error);
    result = Srv_CloseObject(object, 1, error);
  }

  // `CreateItem` creates an item, and `ChangeCreatedItem` changes the item that was created last in this
  // process. The change can also be made in a shadow, although the master contains the item.
  void CreateItem(size_t kind, tagSRVTAV* tav) {
    tagSRVOBJECT* object;
    switch (kind) {
      case 0:
        // Master and shadow both insert behind `second`, so their new records compete for the same
        // position.
        createdId = Write(tav, second, "new");
        break;
      case 1:
        result = Srv_CreateObject(tav, "Note", "new", nullptr, &createdId, &object, &version, error);
        return WriteAndCloseObject(object, "new");
      case 2:
        result = Srv_AddField(tav, "new", 1, 5, &format.character, 0, nullptr, &createdId, &version, error);
    }
  }
  void ChangeCreatedItem(size_t kind, tagSRVTAV* tav) {
    tagSRVOBJECT* object;
    uint32_t size;
    switch (kind) {
      case 0:
        Rewrite(tav, createdId, "changed");
        break;
      case 1:
        result = Srv_OpenObject(tav, &createdId, 2, &size, &object, &version, error);
        return WriteAndCloseObject(object, "changed");
      case 2:
        result = Srv_WriteField(tav, &createdId, &format.character, 2, &version, error);
    }
  }

  STAVID second{}, createdId{};
  const Format format;
};

// Runs each kind of item (0 a record, 1 an object, 2 a field) in both orders. The other process
// has the shadow open throughout, while this one first adds an item to the master and then changes
// that item through the shadow. Whichever process first claims the position or name in the shadow
// is expected to keep it.
TEST_F(SharedShadow, ItemsOfMasterAndShadowDontCollide) {
  for (const size_t kind : {0, 1, 2})
    for (const bool isShadowFirst : {true, false}) {
      MakeFiles();
      SCOPED_TRACE(std::to_string(kind) + (isShadowFirst ? ", first made in the shadow" : ""));
      // Indexes of the steps below, so the order must match.
      enum { kOpen, kMake, kSave };
      tagSRVTAV* theirs = nullptr;
      platform::TestProcess other({[&] { return (theirs = Open("mine.sdw", 2)) != nullptr; },
                                   [&] {
                                     CreateItem(kind, theirs);
                                     return HasSucceeded();
                                   },
                                   [&] {
                                     Commit(theirs);
                                     Srv_CloseInfobase(theirs);
                                     return 1;
                                   }});
      ASSERT_EQ(other.RunStep(kOpen), 1);
      if (isShadowFirst) {
        EXPECT_EQ(other.RunStep(kMake), 1);
      }
      tagSRVTAV* master = Open("law.tav", 2);
      CreateItem(kind, master);
      ASSERT_TRUE(HasSucceeded()) << error;
      Commit(master);
      Srv_CloseInfobase(master);

      tagSRVTAV* mine = Open("mine.sdw", 2);
      ChangeCreatedItem(kind, mine);
      // The change has to fail if the other process already holds an unsaved item of its own in
      // the shadow, and to succeed if it doesn't.
      EXPECT_EQ(HasSucceeded(), !isShadowFirst) << error;
      // When the shadow came first, kMake has already run, and `||` keeps it from running twice.
      // Otherwise the other process tries only now, after the change above has claimed the item.
      const bool isMade = isShadowFirst || other.RunStep(kMake);
      EXPECT_TRUE(kind == 0 || isMade == isShadowFirst) << "of two names, but there is room for two records";
      // The other process saves and closes before this one commits, so the second save has to cope
      // with a shadow file that has changed since it was opened.
      other.RunStep(kSave);
      Commit(mine);
      Srv_CloseInfobase(mine);
      mine = Open("mine.sdw");
      EXPECT_EQ(Confirm(mine), "");
      const auto count = [texts = GetTexts(mine)](const char* text) {
        return std::ranges::count(texts, text);
      };
      if (kind == 0) {
        // If the shadow came first, the master has a "new" record too, yet only one may show. If
        // the master came first, its record now reads "changed", so a "new" one can only come from
        // the other process.
        EXPECT_EQ(count("new"), isMade);
        EXPECT_EQ(count("changed"), !isShadowFirst);
      }
      Srv_CloseInfobase(mine);
    }
}

// A new shadow must be based on the latest version of the master, even if this process has opened an earlier
// version.
TEST_F(SharedShadow, ShowsLatestVersionOfMaster) {
  MakeFiles();
  tagSRVTAV* reader = Open("law.tav");
  // Reads the records before the correction is published, so that `reader` has really worked with
  // the earlier version.
  GetTexts(reader);
  platform::TestProcess publisher({[&] {
    tagSRVTAV* law = Open("law.tav", 2);
    Rewrite(law, second, "corrected");
    Commit(law);
    return 1;
  }});
  EXPECT_EQ(publisher.RunStep(0), 1);
  const tagTAVCREATEOPTIONSA options = CreateOptions(TAVCREATE_SHADOW);
  Srv_CloseInfobase(CreateSaved("new.sdw", &options, reader));
  // The shadow was made through `reader`, which was opened before the correction, but must already
  // be based on the corrected master.
  EXPECT_FALSE(Open("new.sdw")->infobase->IsReconcileNeeded());
  tagSRVTAV* mine = Open("mine.sdw");
  // This shadow is older than the correction, so it needs to be reconciled, but it has to show the
  // corrected text even before that.
  EXPECT_TRUE(mine->infobase->IsReconcileNeeded());
  EXPECT_THAT(GetTexts(mine), testing::ElementsAre("first", "corrected", "third"));
  // The handle opened before the correction must show it by now as well.
  EXPECT_EQ(GetTexts(reader), GetTexts(mine));
}

}  // namespace
}  // namespace engine
