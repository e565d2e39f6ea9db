// Tests the life cycle of infobases with the built libraries: manager, server binding, engine and language
// module
#include <sys/wait.h>

#include <QMimeDatabase>
#include <filesystem>
#include <fstream>

#include "client_test.h"
#include "common/test_message_matching.h"
#include "language/enu/strings.h"
#include "platform/test_process.h"

namespace system_test {
namespace {

using common::HasMessage;
using testing::ElementsAre;
using testing::HasSubstr;

// Calls the client interface directly, without the reader's windows. The constants are the access
// modes for Open.
class EngineLife : public ClientTest {
 protected:
  static constexpr uint32_t kReading = 1, kSharing = 2, kAlone = 3;

  tagTAV* Create(const char* file, uint32_t flags, tagTAV* master = nullptr, const char* passPhrase = "") {
    tagTAVCREATEOPTIONSA options;
    TAV_INIT(options);
    options.flags = flags;
    options.master = master;
    options.compression = 1;
    // Encryption is switched on only if there is a pass phrase.
    options.encryption = *passPhrase ? 2 : 0;
    strcpy(options.passPhrase, passPhrase);
    tagTAV* infobase = nullptr;
    EXPECT_TAV(Tav_CreateInfobaseA(session_, file, &options, &infobase));
    return infobase;
  }
  // Writes new text to the record at this position among all records. Positions count from the
  // top, where Prepend inserts: after "A preface" has been added, "The oak stands." has index 1.
  static void Change(tagTAV* infobase, uint32_t index, std::string_view text) {
    const Page all(infobase, "", "");
    const tagTAVID id = all.Id(index);
    tagTAVRECORD* record;
    ASSERT_TAV(Tav_OpenPageRecord(all.page, &id, &record));
    Write(record, {Text(text)});
  }
  static void SaveAndClose(tagTAV* infobase) {
    EXPECT_TAV(Tav_CommitA(infobase, nullptr, nullptr));
    Tav_CloseInfobase(infobase);
  }
};

// Follows one infobase through shared editing, a shadow and a reconciliation. Closing and
// reopening between the stages makes sure that the results come from the files.
TEST_F(EngineLife, SharesShadowsAndReconcilesInfobases) {
  tagTAV* first = Create("law.tav", TAVCREATE_PHRASES);
  Prepend(first, {Text("The oak stands."), {TXR_RECORD_BREAK}, Text("Birds sang in it.")});
  SaveAndClose(first);

  first = Open("law.tav", kSharing);
  tagTAV* second = Open("law.tav", kSharing);
  Prepend(second, {Text("A preface")});
  SaveAndClose(second);
  // The change of the other handle becomes visible here by refreshing. The query then finds "A
  // preface" by its word and "Birds sang in it." through the stem of "sing".
  ASSERT_TAV(Tav_RefreshInfobase(first));
  EXPECT_THAT(Find(first, "[or:preface [stem:sing]]"), ElementsAre("A preface", "Birds sang in it."));
  Tav_CloseInfobase(first);

  tagTAV* master = Open("law.tav", kReading);
  tagTAV* shadow = Create("mine.sdw", TAVCREATE_SHADOW, master);
  Change(shadow, 1, "The old oak stands.");
  SaveAndClose(shadow);
  Tav_CloseInfobase(master);

  master = Open("law.tav", kAlone);
  // This is the same record that the shadow has changed, so the two versions are in conflict.
  Change(master, 1, "The oak stands firm.");
  SaveAndClose(master);

  shadow = Open("mine.sdw", kAlone);
  EXPECT_TRUE(Tav_IsReconcileNeeded(shadow));
  // With both flags the record keeps the text of both sides. "old" comes from the shadow and
  // "firm" from the master, so a single record must match both words.
  ASSERT_TAV(Tav_ReconcileShadowA(shadow, TAVRECONCILE_ALL,
                                  TAVRECONCILE_WITH_NEW_MASTER | TAVRECONCILE_WITH_SHADOW, nullptr, nullptr));
  SaveAndClose(shadow);
  shadow = Open("mine.sdw", kReading);
  EXPECT_FALSE(Tav_IsReconcileNeeded(shadow));
  EXPECT_THAT(Find(shadow, "[and:old firm]"), ElementsAre(HasSubstr("oak")));
  EXPECT_TAV(Tav_Confirm(shadow, 0, nullptr, nullptr));
}

TEST_F(EngineLife, ChangesPasswordAndOptimizesWithEachCompression) {
  std::vector<std::string> texts;
  tagTAV* infobase = Create("secret.tav", TAVCREATE_PHRASES, nullptr, "old");
  for (int i = 0; i < 300; ++i) {
    // Prepend puts the newest record on top, so the expected texts also grow at the front. In the
    // end, texts[0] is section 299.
    texts.insert(texts.begin(), "Section " + std::to_string(i) + " speaks of the oak and of the oak again");
    Prepend(infobase, {Text(texts[0])});
  }
  SaveAndClose(infobase);
  infobase = Open("secret.tav", kAlone, "old");
  ASSERT_TAV(Tav_ChangePassPhraseA(infobase, "old", "new"));
  SaveAndClose(infobase);
  // Opening without options supplies no pass phrase, which must be refused.
  EXPECT_EQ(Tav_OpenInfobaseA(session_, "secret.tav", nullptr, &infobase), TAV_PASS_PHRASE);

  infobase = Open("secret.tav", kReading, "new");
  // Each copy is the source of the next one. The infobase was created with compression 1, so the
  // conversions are 1 to 2, 2 to 0 and 0 to 1. The pass phrase must carry over to every copy.
  for (const uint32_t compression : {2, 0, 1}) {
    tagTAVOPTIMIZEOPTIONSA options;
    TAV_INIT(options);
    options.flags = TAVOPTIMIZE_COMPRESSION;
    options.compression = compression;
    options.table = 2;
    const std::string copy = "copy" + std::to_string(compression) + ".tav";
    ASSERT_TAV(Tav_OptimizeA(infobase, copy.c_str(), &options, nullptr, nullptr));
    infobase = Open(copy.c_str(), kReading, "new");
    EXPECT_EQ(Find(infobase), texts);
    EXPECT_THAT(Find(infobase, "[orderedprox,0:section 299]"), ElementsAre(texts[0]));
    EXPECT_TAV(Tav_Confirm(infobase, 0, nullptr, nullptr));
  }
}

// Forks while an infobase has unsaved changes: once with a child that ends at once, and once with
// a process that becomes a daemon and continues the work itself.
TEST_F(EngineLife, CanBeSavedAfterFork) {
  SaveAndClose(Create("law.tav", 0));
  tagTAV* infobase = Open("law.tav", kReading);
  Prepend(infobase, {Text("second")});
  // Unlike _exit, exit also runs the exit handlers in the child. They must neither crash nor harm
  // the parent's open infobase.
  if (fork() == 0) exit(0);
  int status;
  wait(&status);
  EXPECT_EQ(status, 0);
  Prepend(infobase, {Text("first")});
  SaveAndClose(infobase);

  if (fork() == 0) {
    infobase = Open("law.tav", kReading);
    Prepend(infobase, {Text("before")});
    // daemon forks again, so the infobase is now used by a different process than the one that
    // opened it. The first argument keeps the current folder, on which the relative names depend.
    if (daemon(true, true) != 0) _exit(1);
    // Ends the daemon if it hangs. A forked process doesn't inherit alarms, so this must come
    // after daemon.
    alarm(20);
    Prepend(infobase, {Text("after")});
    SaveAndClose(infobase);
    // Created after the infobase has been closed, as a sign for the test that the file is
    // complete.
    std::filesystem::create_directory("done");
    _exit(0);
  }
  // The daemon is no child of this process, so wait can't be used for it. 2000 rounds of 10
  // milliseconds give it 20 seconds.
  for (int i = 0; i < 2000 && !std::filesystem::exists("done"); ++i) usleep(10'000);
  EXPECT_THAT(Find(Open("law.tav", kReading)), ElementsAre("after", "before", "first", "second"));
}

TEST_F(EngineLife, CanBeEditedAfterExclusiveAccessEnds) {
  SaveAndClose(Create("law.tav", 0));
  // The first step leaves the infobase open with exclusive access, and the second one gives it up.
  // The test can act between them.
  platform::TestProcess other({[&] {
                                 Open("law.tav", kAlone);
                                 return 0;
                               },
                               [&] {
                                 Tav_Terminate();
                                 return 0;
                               }});
  other.RunStep(0);
  tagTAV* infobase = Open("law.tav", kReading);
  // Starts with the opposite of the expected value, so the check fails if the function doesn't set
  // it.
  uint32_t isWriteable = 1;
  EXPECT_TAV(Tav_IsWriteable(infobase, &isWriteable));
  EXPECT_FALSE(isWriteable);
  tagTAVRECORD* record;
  EXPECT_EQ(Tav_CreateRecord(infobase, nullptr, nullptr, &record), TAV_FAILED);
  other.RunStep(1);
  // The same handle becomes writeable without being opened again.
  EXPECT_TAV(Tav_IsWriteable(infobase, &isWriteable));
  EXPECT_TRUE(isWriteable);
  Prepend(infobase, {Text("mine")});
  EXPECT_TAV(Tav_CommitA(infobase, nullptr, nullptr));
}

TEST_F(EngineLife, KeepsRestOfRecordIfLinkIsRejected) {
  tagTAV* infobase = Create("links.tav", 0);
  // Makes the link too long to be accepted, while the record around it is valid.
  const std::string data(40000, 'x');
  tagTAVLINKA link;
  TAV_INIT(link);
  strcpy(link.typeName, "Web");
  link.data = const_cast<char*>(data.data());
  link.dataLength = static_cast<uint32_t>(data.size());

  tagTAVRECORD* record;
  ASSERT_TAV(Tav_CreateRecord(infobase, nullptr, nullptr, &record));
  ASSERT_TAV(Tav_WriteRecordA(record, TXR_TEXT, ToAddress("See "), 4));
  EXPECT_EQ(Tav_WriteRecordA(record, TXR_LINK, ToAddress(&link), 0), TAV_FAILED);
  // The text written before the rejected link must still be there, and the closing TXR_LINK must
  // do no harm although no link was begun.
  Write(record, {Text("here"), {TXR_LINK}, Text(" too")});
  EXPECT_THAT(Find(infobase, "here"), ElementsAre("See here too"));
}

// Programs in other languages can't always prevent exceptions in their callbacks.
TEST_F(EngineLife, CatchesExceptionsFromCallbacks) {
  tagTAV* infobase = Create("law.tav", 0);
  Prepend(infobase, {Text("The oak stands.")});
  // The exception must not pass through the interface. Each call has to turn it into TAV_FAILED.
  const TavProgressProc fail = [](void*, uint32_t, const char*) -> int { throw 1; };
  EXPECT_EQ(Tav_UpdateIndexA(infobase, fail, nullptr), TAV_FAILED);
  EXPECT_THAT(Tav_GetErrorA(), HasMessage(msg::kCallbackFailed));
  // Repeating the work without the failing callback shows that the infobase is still usable after
  // the exception.
  ASSERT_TAV(Tav_CommitA(infobase, nullptr, nullptr));
  Prepend(infobase, {Text("An ash, too.")});
  EXPECT_EQ(Tav_CommitA(infobase, fail, nullptr), TAV_FAILED);
  ASSERT_TAV(Tav_CommitA(infobase, nullptr, nullptr));

  const Page all(infobase, "", "");
  EXPECT_EQ(Tav_ReadPageRecordsA(
                all.page, 0, 1, [](void*, uint32_t, uintptr_t, uintptr_t) -> int { throw 1; }, nullptr),
            TAV_FAILED);
  EXPECT_EQ(Tav_ChangeQueryA(
                all.binder, "oak", [](void*, uint32_t, uintptr_t) -> int32_t { throw 1; }, nullptr),
            TAV_FAILED);
  EXPECT_THAT(Find(infobase, "oak"), ElementsAre("The oak stands."));
}

// Both kinds of file end in .sdw, so the type has to be decided by the content.
TEST_F(EngineLife, DesktopDistinguishesShadowsFromStarWriterFiles) {
  std::filesystem::create_directories("mime/packages");
  for (const std::string& types : {std::string("/usr/share/mime/packages/freedesktop.org.xml"),
                                   platform::GetBuildPath("sources/reader/shell/resources/brixa.xml")})
    std::filesystem::copy(types, "mime/packages");
  // Qt looks for MIME types below this folder, so the copied definitions apply without being
  // installed.
  setenv("XDG_DATA_HOME", folder_.c_str(), 1);
  SaveAndClose(Create("law.tav", 0));
  tagTAV* master = Open("law.tav", kReading);
  SaveAndClose(Create("mine.sdw", TAVCREATE_SHADOW, master));
  Tav_CloseInfobase(master);
  // Puts the name at byte 2089, after as many spaces. This is where the shared MIME definitions
  // expect it in a StarWriter file.
  std::ofstream("letter.sdw") << std::string(2089, ' ') << "StarWriter";
  const auto kind = [](const char* file) {
    return QMimeDatabase().mimeTypeForFile(file).name().toStdString();
  };
  EXPECT_EQ(kind("mine.sdw"), "application/x-brixa-shadow");
  EXPECT_EQ(kind("letter.sdw"), "application/vnd.stardivision.writer");
}

}  // namespace
}  // namespace system_test
