/*
 * Exercises the life of an infobase on real files: creating, saving, rolling back, reopening,
 * protecting it, making shadows, and recovering from disks that fail. The tests mostly call the
 * same `Srv_` entry points as a client and check both the returned code and the error text. They
 * share `session`, `version`, `error` and `result`; the last holds the code of the latest `Create`
 * or `Open`, so it has to be checked before the next such call. A change made with `Set` can be
 * read at once through the same handle, but outlasts closing only after `Commit`. Later steps
 * therefore often depend on whether an earlier change was saved.
 */
#include <filesystem>
#include <fstream>

#include "common/exception.h"
#include "common/test_message_matching.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/test_model.h"
#include "engine/model/test_word_rule.h"
#include "engine/storage/database_items/infobase_property_storage.h"
#include "language/enu/strings.h"
#include "platform/clock.h"
#include "platform/file.h"

namespace engine {
namespace {

using common::HasMessage;
using storage::RegistryLongRetrieve;
using storage::RegistryLongSave;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

// Reduces an edit to one stored number, so that a test can tell from a single value which state of
// the infobase it sees.
class InfobaseTest : public ModelTest {
 protected:
  // Stores a number, as an example of any change that a client can make.
  int32_t Set(tagSRVTAV* tav, uint32_t value, const char* name = "value") {
    // The code is returned instead of checked, because some tests expect the change to be refused.
    return RunForChanging(tav, &version, error, [&](CInfobase& infobase) {
      RegistryLongSave(infobase.GetWorkingTransaction(), name, value);
    });
  }
  // A missing value is read as 0, just like a stored 0, so tests that must tell them apart store
  // other numbers. The check is an EXPECT because an ASSERT can't be used in a function that
  // returns a value.
  uint32_t Get(tagSRVTAV* tav, const char* name = "value") {
    uint32_t value = 0;
    EXPECT_EQ(RunForReading(tav, &version, error,
                            [&](CInfobase& infobase) {
                              value =
                                  RegistryLongRetrieve(infobase.GetWorkingTransaction(), name).value_or(0);
                            }),
              0)
        << error;
    return value;
  }
  tagBRIXASRVINFO GetInfo(tagSRVTAV* tav) {
    tagBRIXASRVINFO info{};
    info.size = sizeof info;
    EXPECT_EQ(Srv_GetInfo(tav, &info, &version, error), 0) << error;
    return info;
  }
  // Checks `result`, so it suits `Create` and `Open`. Codes returned directly by an `Srv_`
  // function have to be assigned to `result` first or compared separately. Only the beginning of
  // the text is compared.
  void ExpectFailure(int32_t code, const std::string& text) {
    EXPECT_EQ(result, code);
    EXPECT_THAT(error, StartsWith(text));
  }
};

TEST_F(InfobaseTest, ExistsOnlyAfterSaving) {
  tagSRVTAV* tav = Create("Law.tav");
  ASSERT_EQ(result, 0) << error;
  // There is no saved state to return to yet, so `Rollback` throws before it discards anything,
  // and the infobase stays usable.
  EXPECT_EQ(Srv_Rollback(tav, &version, error), 1);
  EXPECT_THAT(error, StartsWith("The infobase must be saved"));
  Srv_CloseInfobase(tav);
  EXPECT_FALSE(std::filesystem::exists("Law.tav"));

  // The prefix in angle brackets leads to the same file as the plain name, which is used to open
  // it below.
  tav = Create("<.//>Law.tav");
  ASSERT_EQ(Set(tav, 1), 0) << error;
  Commit(tav);
  ASSERT_EQ(Set(tav, 2), 0) << error;
  EXPECT_EQ(Get(tav), 2u);
  // Returns to the last save, not to the empty infobase: the 2 is discarded and the saved 1
  // appears again.
  ASSERT_EQ(Srv_Rollback(tav, &version, error), 0) << error;
  EXPECT_EQ(Get(tav), 1u);
  ASSERT_EQ(Set(tav, 3), 0) << error;
  Srv_CloseInfobase(tav);  // without saving

  tav = Open("Law.tav");
  EXPECT_EQ(Get(tav), 1u);
  EXPECT_EQ(Srv_GetFileVersion(session, "<.//>Law.tav", error), 1024u);
  EXPECT_EQ(Srv_DestroyInfobase(session, "Law.tav", error), 1);
  EXPECT_THAT(error, StartsWith("'Law.tav' cannot be destroyed because it is open."));
  Srv_CloseInfobase(tav);
  EXPECT_EQ(Srv_DestroyInfobase(session, "Law.tav", error), 0);
  EXPECT_FALSE(std::filesystem::exists("Law.tav"));
  // A file with foreign content yields version 0 and an error text, whereas a real infobase has
  // just yielded 1024.
  std::ofstream("Law.tav") << "Plain text.";
  EXPECT_EQ(Srv_GetFileVersion(session, "Law.tav", error), 0u);
  EXPECT_STRNE(error, "");
}

TEST_F(InfobaseTest, DoesntOpenLockFiles) {
  tagSRVTAV* tav = CreateSaved("Law.tav");
  // This edit stays unsaved while the lock file is being opened. The commit has to come last,
  // because a successful save ends the edit.
  ASSERT_EQ(Srv_AddItem(tav, SRV_GROUP, "Mine", nullptr, nullptr, &version, error), 0) << error;
  for (const uint32_t access : {1, 2, 3}) {
    EXPECT_EQ(Open("Law.LCK", access), nullptr);
    ExpectFailure(1, "The file 'Law.LCK' is not an infobase.");
  }
  Commit(tav);
}

TEST_F(InfobaseTest, ReturnsOptions) {
  // The order of the numbers in the expectations below is flags, compression, encryption and
  // access.
  const auto options = [this](tagSRVTAV* tav) {
    tagTAVCREATEOPTIONSA create = CreateOptions();
    tagTAVOPENOPTIONSA open{};
    open.size = sizeof open;
    EXPECT_EQ(Srv_GetOptions(tav, &create, &open, &version, error), 0) << error;
    return std::vector<uint32_t>{create.flags, create.compression, create.encryption, open.access};
  };
  EXPECT_THAT(options(CreateSaved("Default.tav")), ElementsAre(10, 0, 0, 1));
  tagTAVCREATEOPTIONSA createOptions = CreateOptions(TAVCREATE_STOP_WORDS, 7);
  // An unknown value, perhaps from a later version; the infobase must not be created without protection.
  createOptions.encryption = 4;
  Create("Law.tav", &createOptions);
  ExpectFailure(1, "Invalid data sent");
  // This value is known, but the pass phrase is still empty, so creating fails for a different
  // reason than before.
  createOptions.encryption = 3;
  Create("Law.tav", &createOptions);
  ExpectFailure(1, "A Password is required.");
  EXPECT_FALSE(std::filesystem::exists("Law.tav"));
  std::strcpy(createOptions.passPhrase, "sesame");
  // The encryption that is read back isn't the one requested: 3 is reported as 2.
  EXPECT_THAT(options(CreateSaved("Law.tav", &createOptions)), ElementsAre(4, 1, 2, 1));
}

TEST_F(InfobaseTest, OpensOnlyWithPassPhrase) {
  tagTAVCREATEOPTIONSA createOptions = CreateOptions();
  createOptions.encryption = 2;
  std::strcpy(createOptions.passPhrase, "sesame");
  tagSRVTAV* tav = CreateSaved("Law.tav", &createOptions);
  ASSERT_EQ(Set(tav, 5), 0) << error;
  Commit(tav);
  // A wrong old pass phrase must leave the current one in place, which the next call proves by
  // still accepting "sesame".
  EXPECT_EQ(Srv_ChangePassPhrase(tav, "wrong", "other", &version, error), 1);
  EXPECT_EQ(Srv_ChangePassPhrase(tav, "sesame", "other", &version, error), 0) << error;
  Srv_CloseInfobase(Open("Law.tav", 2));  // succeeds, because others can edit the infobase again
  EXPECT_EQ(result, 0) << error;
  Srv_CloseInfobase(tav);
  // Leaving out the pass phrase gives the same code as using the outdated one, so a client can
  // react to both by asking the user.
  Open("Law.tav");
  EXPECT_EQ(result, TAV_PASS_PHRASE);
  Open("Law.tav", 1, "sesame");
  EXPECT_EQ(result, TAV_PASS_PHRASE);
  tav = Open("Law.tav", 1, "other");
  ASSERT_EQ(result, 0) << error;
  EXPECT_EQ(Get(tav), 5u);

  tagTAVSECURE_PASSBLK block{};
  EXPECT_EQ(Srv_ProcessInfobasePassPhrase(tav, "", &block, error), 2);
  EXPECT_EQ(Srv_ProcessInfobasePassPhrase(tav, "key", &block, error), 0);
  // Unlike most entry points, this one returns a truth value: nonzero means that the phrase
  // matches. The block was made from "key", so "other" doesn't match, even though it is the pass
  // phrase of the infobase itself.
  EXPECT_NE(Srv_ValidateInfobasePassPhrase(tav, "key", &block, error), 0);
  EXPECT_EQ(Srv_ValidateInfobasePassPhrase(tav, "other", &block, error), 0);
  // If an error occurs, the result is the same as for a wrong pass phrase.
  EXPECT_EQ(Srv_ValidateInfobasePassPhrase(nullptr, "key", &block, error), 0);
}

// A shadow also contains texts of its master, so it must be encrypted as well.
TEST_F(InfobaseTest, ShadowHasProtectionOfMaster) {
  // The second round creates both files again under the same names, so the code after the loop
  // continues with the files that have encryption 2.
  for (const uint32_t encryption : {1, 2}) {
    tagTAVCREATEOPTIONSA createOptions = CreateOptions();
    createOptions.encryption = encryption;
    std::strcpy(createOptions.passPhrase, "sesame");
    tagSRVTAV* master = CreateSaved("Law.tav", &createOptions);
    createOptions = CreateOptions(TAVCREATE_SHADOW);
    Srv_CloseInfobase(CreateSaved("Notes.sdw", &createOptions, master));
    Srv_CloseInfobase(master);
    for (const char* phrase : {"", "wrong"}) {
      Open("Notes.sdw", 1, phrase);
      EXPECT_EQ(result, TAV_PASS_PHRASE) << phrase;
    }
    tagSRVTAV* shadow = Open("Notes.sdw", 2, "sesame");
    ASSERT_EQ(result, 0) << error;
    ASSERT_EQ(Srv_GetOptions(shadow, &createOptions, nullptr, &version, error), 0) << error;
    // With encryption 1, the shadow reports 0, although it has just refused to open without the
    // right pass phrase. The reported value alone therefore doesn't tell whether a phrase is
    // needed.
    EXPECT_EQ(createOptions.encryption, encryption == 2 ? 2u : 0u);
    Srv_CloseInfobase(shadow);
  }

  // The shadow keeps its own phrase when that of the master changes. Afterwards, "sesame" fits
  // only the shadow and "open" only the master, so neither opens the shadow. The code and the file
  // named in the text tell which of the two has refused: TAV_FAILED for the master,
  // TAV_PASS_PHRASE for the shadow.
  tagSRVTAV* master = Open("Law.tav", 2, "sesame");
  ASSERT_EQ(Srv_ChangePassPhrase(master, "sesame", "open", &version, error), 0) << error;
  Srv_CloseInfobase(master);
  Open("Notes.sdw", 1, "sesame");
  EXPECT_EQ(result, TAV_FAILED);
  EXPECT_THAT(error, HasSubstr("Law.tav'"));
  Open("Notes.sdw", 1, "open");
  EXPECT_EQ(result, TAV_PASS_PHRASE);
  EXPECT_THAT(error, HasSubstr("Notes.sdw'"));
}

TEST_F(InfobaseTest, StoresSettings) {
  tagSRVTAV* tav = CreateSaved("Law.tav");
  const tagBRIXASRVINFO info = GetInfo(tav);
  EXPECT_EQ(info.infobaseVersion, 1024u);
  EXPECT_STREQ(info.locator, "Law.tav");
  EXPECT_STREQ(info.masterLocator, "");
  EXPECT_THAT(info.revisionDate, testing::MatchesRegex("[0-9]+/[0-9]+/20[0-9]+ [0-9:]+ [AP]M"));
  EXPECT_TRUE(info.isWriteable && info.isOpenedAsOwner && !info.isRightsManaged && !info.isReconcileNeeded);
  // 1033 is the Windows locale ID for English (United States).
  EXPECT_EQ(info.locale, 1033u);

  // An ID without a matching level is accepted and returned as long as the infobase stays open.
  // After reopening, the normal one is reported instead, as the end of this test shows.
  const STAVID normal{}, gone{7, 0, 8, 9};
  EXPECT_EQ(Srv_SetInfo(tav, &gone, &version, error), 0) << error;
  EXPECT_EQ(GetInfo(tav).defaultPartition, gone);
  // The paths of the control files can't be changed while there are unsaved changes, so the
  // partition has to be saved first.
  Commit(tav);

  // A log path of 20 characters is accepted and one of 21 is refused. The same 20 characters are
  // refused as a lock path, so the two limits differ.
  const std::string longest(20, 'x'), tooLong(21, 'x');
  EXPECT_EQ(Srv_SetControlFilePaths(tav, tooLong.c_str(), "lock", &version, error), 1);
  EXPECT_EQ(Srv_SetControlFilePaths(tav, "log", longest.c_str(), &version, error), 1);
  std::filesystem::create_directory("a.d");
  EXPECT_EQ(Srv_SetControlFilePaths(tav, longest.c_str(), "a.d/lock", &version, error), 0) << error;
  Srv_CloseInfobase(Open("Law.tav", 2));  // succeeds, because others can edit the infobase again
  EXPECT_EQ(result, 0) << error;
  ASSERT_EQ(Set(tav, 1), 0) << error;
  EXPECT_EQ(Srv_SetControlFilePaths(tav, "log", "lock", &version, error), 1) << "an edit needs the old ones";
  EXPECT_THAT(error, StartsWith("The infobase must be saved"));
  Commit(tav);
  char log[TAV_PATH_SIZE], lock[TAV_PATH_SIZE];
  EXPECT_EQ(Srv_GetControlFilePaths(tav, log, lock, &version, error), 0) << error;
  // The refused attempt to set "log" and "lock" must not have changed anything, so the earlier
  // paths are still returned.
  EXPECT_EQ(log, longest);
  EXPECT_STREQ(lock, "a.d/lock");
  Srv_CloseInfobase(tav);
  EXPECT_FALSE(std::filesystem::exists("Law.LCK"));
  EXPECT_EQ(GetInfo(Open("Law.tav")).defaultPartition, normal);  // there is no level with this ID
}

TEST_F(InfobaseTest, StoresDataOfRightsManager) {
  // The name fills its buffer completely: 16 letters and the terminating null. The data is binary,
  // so the 48 bytes are compared with memcmp, including the zeros after "key". `gotData` is
  // deliberately not initialized here; the call has to fill it entirely.
  char name[17] = "Sixteen letters!", data[48] = "key", gotName[17] = {}, gotData[48];
  tagSRVTAV* tav = CreateSaved("Open.tav");
  EXPECT_EQ(Srv_SetRightsManagerData(tav, name, data, &version, error), 1);
  EXPECT_THAT(error, StartsWith("Infobases must have a password before being rights managed."));
  tagTAVCREATEOPTIONSA createOptions = CreateOptions();
  createOptions.encryption = 1;
  std::strcpy(createOptions.passPhrase, "sesame");
  tav = CreateSaved("Law.tav", &createOptions);
  EXPECT_EQ(Srv_SetRightsManagerData(tav, name, data, &version, error), 0) << error;
  EXPECT_EQ(Srv_GetRightsManagerData(tav, gotName, gotData, &version, error), 0) << error;
  EXPECT_STREQ(gotName, name);
  EXPECT_EQ(std::memcmp(gotData, data, sizeof data), 0);
}

TEST_F(InfobaseTest, CopiesDefinitions) {
  tagTAVCREATEOPTIONSA createOptions = CreateOptions(TAVCREATE_STOP_WORDS | TAVCREATE_HEADINGS);
  tagSRVTAV* source = CreateSaved("Source.tav", &createOptions);
  // Left unsaved on purpose, to show below that the copy is made from the saved state of the
  // source.
  ASSERT_EQ(Set(source, 8), 0) << error;
  createOptions = CreateOptions(TAVCREATE_DEFINITIONS);
  // Has to be read before the copy is created. The serial numbers of new items start no lower than
  // the time of creation in seconds, so a copy created at second 800 must not hand out a serial
  // below 800.
  const uint32_t before = platform::SecondsSince2000();
  tagSRVTAV* tav = Create("Copy.tav", &createOptions, source);
  ASSERT_EQ(result, 0) << error;
  EXPECT_EQ(tav->infobase->GetTextField(), source->infobase->GetTextField());
  EXPECT_EQ(version, source->infobase->GetVersion() + 1);
  EXPECT_EQ(tav->infobase->GetTextIndexOptions(), 5 | 0x20);
  EXPECT_EQ(Get(tav), 0u);  // 0, because the value was not saved in the source
  Commit(tav);
  // The copy keeps the ID of its source. New items in both files therefore need serial numbers
  // that don't collide.
  EXPECT_EQ(GetInfo(source).id, GetInfo(tav).id);
  // New items get different IDs than new items in other editions of the source.
  EXPECT_GE(tav->infobase->GetView().PeekNextUniqueID(storage::kItemIds).serial, before);
}

TEST_F(InfobaseTest, OnlyNewInfobasesUseNewerWordRule) {
  tagSRVTAV* source = CreateSaved("Source.tav");
  const auto getWordRule = [](tagSRVTAV* tav) { return tav->infobase->GetLanguageInfo().GetWordRule(); };
  // Saves and reopens the source, so that the rule is determined from the stored values again.
  // `source` is captured by reference because closing ends the old handle, and the following
  // checks need the new one.
  const auto store = [&](WordRule rule, uint32_t parser) {
    StoreWordRule(*source->infobase, rule);
    storage::RegistryLongSave(source->infobase->GetWorkingTransaction(), kParserValue, parser);
    Commit(source);
    Srv_CloseInfobase(source);
    source = Open("Source.tav");
  };
  EXPECT_EQ(getWordRule(source), WordRule::kWithParts);
  store(WordRule::kOlder, 1);
  EXPECT_EQ(getWordRule(source), WordRule::kOlder);
  store(WordRule::kOlder, kUnknownParser);  // as after a field was deleted
  EXPECT_EQ(getWordRule(source), WordRule::kOlder);
  const tagTAVCREATEOPTIONSA createOptions = CreateOptions(TAVCREATE_DEFINITIONS);
  // The source has the older rule at this point. The definitions are taken over, but the rule
  // isn't.
  EXPECT_EQ(getWordRule(CreateSaved("New.tav", &createOptions, source)), WordRule::kWithParts);
  // The stored parser decides whether this rule counts. With kUnknownParser, kTypographic is kept;
  // with parser 1, the same stored rule is read as kOlder.
  store(WordRule::kTypographic, kUnknownParser);
  EXPECT_EQ(getWordRule(source), WordRule::kTypographic);
  store(WordRule::kTypographic, 1);  // created by an older program with the definitions of a newer infobase
  EXPECT_EQ(getWordRule(source), WordRule::kOlder);
}

// Such an infobase can contain a word rule that doesn't exist yet. Its shadows can be edited.
TEST_F(InfobaseTest, CanOnlyBeReadIfLaterVersionCreatedIt) {
  tagSRVTAV* tav = CreateSaved("Law.tav");
  // One more than the newest known rule, so the value remains unknown when rules are added,
  // provided that kNewestWordRule is moved along.
  const auto laterRule = static_cast<WordRule>(static_cast<uint32_t>(kNewestWordRule) + 1);
  StoreWordRule(*tav->infobase, laterRule);
  Commit(tav);
  Srv_CloseInfobase(tav);
  for (const uint32_t access : {3, 2, 1}) {  // exclusive, shared and no write access
    tav = Open("Law.tav", access);
    ASSERT_EQ(result, 0) << error;
    EXPECT_FALSE(GetInfo(tav).isWriteable);
    EXPECT_EQ(Set(tav, 1), TAV_FAILED);
    EXPECT_THAT(error, HasMessage(msg::kCreatedWithLaterVersion));
    // The last round, without write access, leaves the infobase open, because it is needed below
    // as the master of the shadow. Changing the order of the access values would break this.
    if (access != 1) Srv_CloseInfobase(tav);
  }
  const tagTAVCREATEOPTIONSA options = CreateOptions(TAVCREATE_SHADOW);
  Srv_CloseInfobase(CreateSaved("Notes.sdw", &options, tav));
  tagSRVTAV* shadow = Open("Notes.sdw");
  EXPECT_TRUE(GetInfo(shadow).isWriteable);
  EXPECT_EQ(Set(shadow, 2), 0) << error;
  Commit(shadow);
}

TEST_F(InfobaseTest, ChangesInShadowDontAffectMaster) {
  tagSRVTAV* master = CreateSaved("Master.tav");
  ASSERT_EQ(Set(master, 1), 0) << error;
  Commit(master);
  tagTAVCREATEOPTIONSA createOptions = CreateOptions(TAVCREATE_SHADOW);
  // A shadow can't be created without a master.
  Create("Shadow.tav", &createOptions);
  ExpectFailure(1, "Internal Invalid Parameter Error.");
  tagSRVTAV* shadow = CreateSaved("Shadow.tav", &createOptions, master);
  EXPECT_EQ(shadow->infobase->GetTextField(), master->infobase->GetTextField());
  EXPECT_EQ(Get(shadow), 1u);
  ASSERT_EQ(Set(shadow, 2), 0) << error;
  EXPECT_EQ(Get(master), 1u);
  Commit(shadow);
  Create("Second.tav", &createOptions, shadow);
  ExpectFailure(1, "Unable to create a shadow of a shadow file.");
  // The master hasn't been saved since the shadow was created, so there is nothing to reconcile.
  EXPECT_EQ(GetInfo(shadow).isReconcileNeeded, 0u);
  Srv_CloseInfobase(shadow);

  shadow = Open("Shadow.tav", 2);
  ASSERT_EQ(result, 0) << error;
  EXPECT_EQ(Get(shadow), 2u);
  EXPECT_THAT(GetInfo(shadow).masterLocator, HasSubstr("Master.tav"));
  // The shadow learns of this save only when it is refreshed. It then reports that reconciling is
  // needed, but still returns its own 2, which hides the 3 of the master.
  ASSERT_EQ(Set(master, 3), 0) << error;
  Commit(master);
  ASSERT_EQ(Srv_RefreshInfobase(shadow, &version, error), 0) << error;
  EXPECT_EQ(GetInfo(shadow).isReconcileNeeded, 1u);
  EXPECT_EQ(Get(shadow), 2u);
  Srv_CloseInfobase(shadow);

  Srv_CloseInfobase(master);
  std::filesystem::rename("Master.tav", "Moved.tav");
  Open("Shadow.tav", 1, "", 1);  // without its master
  EXPECT_EQ(result, 0) << error;
  Open("Shadow.tav");
  EXPECT_EQ(result, 1);
  EXPECT_THAT(error, HasSubstr("could not be found or was replaced"));
  // Something does exist at the stored path now, so the error must give the reason why it can't be
  // opened, instead of saying that the master wasn't found.
  std::filesystem::create_directory("Master.tav");  // a folder can't be opened as an infobase
  Open("Shadow.tav");
  EXPECT_EQ(result, 1);
  EXPECT_THAT(error, HasSubstr("Master.tav' could not be opened.\nAccess is denied."));
}

TEST_F(InfobaseTest, StoresContainers) {
  using storage::VSTREAM_PARTITION;
  const STAVID id{500}, missing{501};
  const auto bytes = [](std::string_view text) {
    return common::Bytes(reinterpret_cast<const uint8_t*>(text.data()), text.size());
  };
  // An empty optional is passed on as it is and means something else than an empty text: it takes
  // the content away.
  const auto write = [&](tagSRVTAV* tav, const STAVID& at, std::optional<common::Bytes> value) {
    return RunForChanging(tav, &version, error, [&](CInfobase& infobase) {
      infobase.WriteContainer(at, VSTREAM_PARTITION::kStyle, value);
    });
  };
  const auto read = [&](tagSRVTAV* tav) {
    std::string text;
    EXPECT_EQ(RunForReading(tav, &version, error,
                            [&](CInfobase& infobase) {
                              const auto value = infobase.ReadContainer(id);
                              text.assign(value.begin(), value.end());
                            }),
              0)
        << error;
    return text;
  };
  tagSRVTAV* master = Create("Master.tav");
  ASSERT_EQ(
      RunForChanging(master, &version, error,
                     [&](CInfobase& infobase) { infobase.CreateContainer(id, VSTREAM_PARTITION::kStyle); }),
      0)
      << error;
  EXPECT_EQ(read(master), "");
  ASSERT_EQ(write(master, id, bytes("old")), 0) << error;
  Commit(master);
  // Writing doesn't create a container. The message shows the four parts of the ID, of which only
  // the first was given.
  EXPECT_EQ(write(master, missing, bytes("x")), TAV_NOT_FOUND);
  EXPECT_THAT(error, StartsWith("The Container with id 501:0:0:0 could not be found."));

  const tagTAVCREATEOPTIONSA createOptions = CreateOptions(TAVCREATE_SHADOW);
  tagSRVTAV* shadow = CreateSaved("Shadow.tav", &createOptions, master);
  ASSERT_EQ(write(shadow, id, bytes("new")), 0) << error;
  Commit(shadow);
  EXPECT_EQ(read(shadow), "new");
  EXPECT_EQ(read(master), "old");
  // After its own text was removed, the shadow must show an empty container. Neither "new" nor the
  // "old" of the master may reappear.
  ASSERT_EQ(write(shadow, id, {}), 0) << error;
  EXPECT_EQ(read(shadow), "");
}

// The stored path of the master may lead to any file, even to the shadow itself. In this case, the client is
// asked for the path.
TEST_F(InfobaseTest, AsksForPathIfMasterWasReplaced) {
  tagSRVTAV* master = CreateSaved("Master.tav");
  tagTAVCREATEOPTIONSA createOptions = CreateOptions(TAVCREATE_SHADOW);
  Srv_CloseInfobase(CreateSaved("Shadow.tav", &createOptions, master));
  Srv_CloseInfobase(master);
  std::filesystem::rename("Master.tav", "Moved.tav");
  // A copy of the shadow now lies where the master is expected. The file can be opened, so only
  // its content reveals that it is the wrong one.
  std::filesystem::copy("Shadow.tav", "Master.tav");
  Srv_CloseInfobase(CreateSaved("Other.tav"));

  std::vector<std::string> tried;
  // The lambda must not capture anything, or it couldn't be converted to a function pointer. The
  // list of tried paths is passed through `user` instead.
  const SrvLocateProc locate = [](void* user, const tagTAVID* id, const char*, uint32_t attempt, char* path,
                                  const char*) {
    EXPECT_NE(*id, STAVID{});
    auto& paths = *static_cast<std::vector<std::string>*>(user);
    EXPECT_EQ(attempt, paths.size());
    paths.push_back(path);
    // The answers for attempts 0, 1 and 2: an unrelated infobase, the shadow itself, and finally
    // the real master. The first two have to be rejected, and each rejection leads to another
    // call.
    constexpr const char* next[] = {"Other.tav", "Shadow.tav", "Moved.tav"};
    std::strcpy(path, next[attempt]);
    return 0;
  };
  tagTAVOPENOPTIONSA options{};
  options.size = 1040;
  tagSRVTAV* tav;
  EXPECT_EQ(Srv_OpenInfobase(session, "Shadow.tav", &options, nullptr, locate, &tried, nullptr, &tav,
                             &version, error),
            0)
      << error;
  EXPECT_EQ(tried.size(), 3u);
}

TEST_F(InfobaseTest, SavesNewPathOfMaster) {
  tagSRVTAV* master = CreateSaved("Master.tav");
  const tagTAVCREATEOPTIONSA createOptions = CreateOptions(TAVCREATE_SHADOW);
  Srv_CloseInfobase(CreateSaved("Shadow.tav", &createOptions, master));
  Srv_CloseInfobase(master);
  std::filesystem::rename("Master.tav", "Moved.tav");
  const SrvLocateProc locate = [](void*, const tagTAVID*, const char*, uint32_t, char* path, const char*) {
    std::strcpy(path, "Moved.tav");
    return 0;
  };
  const tagTAVOPENOPTIONSA options{.size = sizeof options, .access = 2};
  tagSRVTAV* tav;
  ASSERT_EQ(Srv_OpenInfobase(session, "Shadow.tav", &options, nullptr, locate, nullptr, nullptr, &tav,
                             &version, error),
            0)
      << error;
  ASSERT_EQ(Set(tav, 1), 0) << error;
  // Saving calls `UpdateMasterInfo`, which replaces the stored path with that of the master in
  // use.
  Commit(tav);
  Srv_CloseInfobase(tav);
  // Nothing is left at the old path, so this succeeds only if the shadow leads to Moved.tav now.
  Open("Shadow.tav");
  EXPECT_EQ(result, 0) << error;
}

TEST_F(InfobaseTest, ProgressNeverDecreases) {
  tagSRVTAV* tav = CreateSaved("Law.tav");
  ASSERT_EQ(Set(tav, 1), 0) << error;
  std::vector<std::pair<uint32_t, std::string>> steps;
  const TavProgressProc progress = [](void* user, uint32_t percent, const char* step) {
    static_cast<decltype(steps)*>(user)->emplace_back(percent, step);
    return 1;
  };
  ASSERT_EQ(Srv_Commit(tav, progress, &steps, &version, error), 0) << error;
  // Only the percentages are compared, and equal neighbours are allowed, because several steps can
  // fall into the same percent.
  EXPECT_TRUE(std::is_sorted(steps.begin(), steps.end(), [](auto& a, auto& b) { return a.first < b.first; }));
  ASSERT_GE(steps.size(), 3u);
  EXPECT_THAT(steps.front(), testing::Pair(0, "Starting"));
  // No records need indexing here, so `Commit` reports directly to the client. Its weights are 70
  // for the first pass, 10 for the file and 5 for the caches, out of 105. After the last of them,
  // 85 of 105 are done, which is 80 when rounded down.
  EXPECT_THAT(steps[steps.size() - 2], testing::Pair(80, "Commit-04"));
  EXPECT_THAT(steps.back(), testing::Pair(100, "Done"));
}

// Callbacks can call other entry points. However, they can't replace data that the running entry point still
// needs.
TEST_F(InfobaseTest, RestrictsCallsInCallbacks) {
  tagSRVTAV* tav = CreateSaved("Law.tav");
  // Needed for the refusals below. Without an edit, the file is open for reading only, and `Save`
  // and `Rollback` return before they reach `CheckNotInCallback`.
  ASSERT_EQ(Set(tav, 1), 0) << error;
  EXPECT_EQ(RunForReading(tav, &version, error,
                          [&](CInfobase& infobase) {
                            // A separate buffer, so that the texts of the refused calls don't end
                            // up in the one that the outer call was given.
                            char inner[SRV_ERROR_SIZE];
                            EXPECT_EQ(Srv_Rollback(tav, nullptr, inner), TAV_REFUSED);
                            EXPECT_EQ(Srv_Commit(tav, nullptr, nullptr, nullptr, inner), TAV_REFUSED);
                            EXPECT_EQ(Get(tav), 1u);
                            // Closing is allowed here, but takes effect only when the outer call
                            // ends. Until then, `infobase` stays valid, as the next line shows.
                            // That the file can be destroyed afterwards proves that it was really
                            // closed.
                            Srv_CloseInfobase(tav);
                            EXPECT_TRUE(RegistryLongRetrieve(infobase.GetWorkingTransaction(), "value"));
                          }),
            0)
      << error;
  EXPECT_EQ(Srv_DestroyInfobase(session, "Law.tav", error), 0) << error;

  tav = Create("Law.tav");
  const TavProgressProc progress = [](void* user, uint32_t, const char*) {
    char inner[SRV_ERROR_SIZE];
    // `Save` forbids calls from its callbacks, because the data is being replaced at that moment.
    // The refused call must not make the save fail either.
    EXPECT_EQ(Srv_RefreshInfobase(static_cast<tagSRVTAV*>(user), nullptr, inner), TAV_REFUSED);
    return 1;
  };
  EXPECT_EQ(Srv_Commit(tav, progress, tav, &version, error), 0) << error;
}

// Adds up the bytes written while the object exists. The destructor removes whichever journal is
// set, so two such objects must not overlap.
class CountingDisk : public platform::FileJournal {
 public:
  CountingDisk() { platform::SetFileJournal(this); }
  ~CountingDisk() override { platform::SetFileJournal(nullptr); }
  int OnWrite(const std::string&, uint64_t, const void*, size_t count) override {
    written += count;
    return 0;
  }
  size_t written = 0;
};

// The amount of data that a save writes depends on the changes. It depends neither on the size of the
// infobase nor on the number of earlier saves.
TEST_F(InfobaseTest, SmallChangesWriteLittleData) {
  const auto costOfSaves = [this](int records) {
    const std::string name = std::to_string(records) + ".tav";
    tagSRVTAV* tav = Create(name);
    STAVID last{};
    // A failed ASSERT leaves only this lambda, not the test.
    const auto add = [&] {
      tagSRVRECORD* record;
      ASSERT_EQ(Srv_CreateRecord(tav, nullptr, &last, nullptr, nullptr, &record, nullptr, error), 0) << error;
      // The length is 17 without the terminating null.
      ASSERT_EQ(Srv_WriteRecord(record, "One more article.", 17, nullptr, error), 0) << error;
      last = {};
      ASSERT_EQ(Srv_CloseRecord(record, nullptr, &last, 1, error), 0) << error;
    };
    for (int i = 0; i < records; ++i) add();
    Commit(tav);
    // Created only after the first commit, so that the cost of filling the infobase isn't counted.
    const CountingDisk disk;
    for (int i = 0; i < 200; ++i) {
      add();
      Commit(tav);
    }
    return disk.written;
  };
  // Twenty times as many records may raise the cost by less than half. If 200 saves write 10 MB
  // with 1000 records, they must stay below 15 MB with 20000.
  EXPECT_LT(costOfSaves(20000), costOfSaves(1000) * 3 / 2);
}

// If a save fails because the disk is full, all changes can still be saved later. Until then, other users
// can't change the same items.
TEST_F(InfobaseTest, KeepsChangesIfSaveFails) {
  Srv_CloseInfobase(CreateSaved("Law.tav"));
  const auto add = [&](tagSRVTAV* tav, const std::string& name) {
    return Srv_AddItem(tav, SRV_GROUP, name.c_str(), nullptr, nullptr, &version, error);
  };
  std::vector<std::string> saved;
  int failedSaves = 0;
  bool hasFailed = true;
  // Each round lets the disk work a little longer before it fails once, so the save is interrupted
  // at a later point each time. The loop ends with the first save that is finished before the
  // failure would occur.
  for (int good = 0; hasFailed; ++good) {
    SCOPED_TRACE(good);
    const std::string name = "Group " + std::to_string(good);
    tagSRVTAV* tav = Open("Law.tav");
    ASSERT_EQ(add(tav, name), 0) << error;
    {
      // The block ends the disk failure before the changes are saved again below.
      const FailingDisk disk(good, 1);
      result = Srv_Commit(tav, nullptr, nullptr, &version, error);
      hasFailed = disk.HasFailed();
    }
    // Listed even if the save failed, because the second commit has to store this group too.
    saved.push_back(name);
    if (result != 0) {
      ++failedSaves;
      tagSRVTAV* other = Open("Law.tav");
      // The name is still locked by the failed save, whereas a different name can be added and
      // saved. The kept changes must then be saved on top of what the other user has stored in the
      // meantime.
      EXPECT_NE(add(other, name), 0);
      ASSERT_EQ(add(other, "Other " + name), 0) << error;
      Commit(other);
      Srv_CloseInfobase(other);
      ASSERT_EQ(add(tav, "Later " + name), 0) << error;
      Commit(tav);
      saved.push_back("Other " + name);
      saved.push_back("Later " + name);
    }
    Srv_CloseInfobase(tav);
  }
  // Makes sure that the loop has really interrupted saves; otherwise, the test could pass without
  // checking anything.
  EXPECT_GT(failedSaves, 10);
  tagSRVTAV* tav = Open("Law.tav");
  STAVID id;
  for (const std::string& name : saved)
    EXPECT_EQ(Srv_GetItemID(tav, SRV_GROUP, name.c_str(), &id, nullptr, error), 0) << name;
}

// If not even the old state of the file can be restored, the infobase can still be read, but no longer
// changed. The next program that opens the infobase restores the old state.
TEST_F(InfobaseTest, CanBeOpenedAfterFailedRestore) {
  Srv_CloseInfobase(CreateSaved("Law.tav"));
  int lost = 0;
  bool hasFailed = true;
  for (int good = 0; hasFailed; ++good) {
    tagSRVTAV* tav = Open("Law.tav", 2);
    ASSERT_EQ(result, 0) << good << error;
    // Read again in each round, because an interrupted save may or may not have stored its value.
    const uint32_t before = Get(tav);
    ASSERT_EQ(Set(tav, before + 1), 0) << error;
    {
      // Unlike in the previous test, the disk goes on failing, so that restoring the old state
      // fails as well.
      const FailingDisk disk(good, 1000);
      result = Srv_Commit(tav, nullptr, nullptr, &version, error);
      hasFailed = disk.HasFailed();
    }
    // A failed save alone isn't enough. If the old state could be restored, this second change is
    // accepted and the round isn't counted. Only a refusal shows that the infobase can no longer
    // be edited.
    if (result != 0 && (result = Set(tav, 2, "other")) != 0) {
      ++lost;
      EXPECT_THAT(error, HasMessage(msg::kNoLongerEdited));
      EXPECT_EQ(Get(tav), before + 1) << "what was changed can be exported";
    }
    Srv_CloseInfobase(tav);
    tav = Open("Law.tav");
    // Both values are valid, since the failure can also occur when the new state is already
    // complete in the file. Anything else would be a mixture or a loss.
    EXPECT_THAT(Get(tav), testing::AnyOf(before, before + 1));
    Srv_CloseInfobase(tav);
  }
  EXPECT_GT(lost, 0);
}

}  // namespace
}  // namespace engine
