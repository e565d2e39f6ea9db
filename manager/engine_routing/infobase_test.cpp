// Tests infobases through the client interface, with the real manager, binding and engine.
#include <gmock/gmock.h>

#include <filesystem>

#include "common/registry_options.h"
#include "manager/tav.h"
#include "platform/test_folder.h"

namespace engine_routing {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

constexpr char kServers[] = "Software\\Brixa\\4\\Server\\Servers";

class InfobaseTest : public platform::TestFolder {
 protected:
  InfobaseTest() {
    TAV_INIT(style);
    TAV_INIT(para);
    TAV_INIT(format);
    para.mask = format.mask = 0xFFFFFFFF;
    Start();
  }
  ~InfobaseTest() override { Tav_Terminate(); }

  void Start() {
    EXPECT_EQ(Tav_Initialize(0x409), TAV_OK) << Tav_GetErrorA();
    EXPECT_EQ(Tav_CreateSession(&session), TAV_OK);
  }
  tagTAV* Create(const char* name, tagTAV* master = nullptr) {
    tagTAVCREATEOPTIONSA options;
    TAV_INIT(options);
    options.flags = master ? TAVCREATE_SHADOW : TAVCREATE_HEADINGS;
    options.compression = 1;
    options.master = master;
    tagTAV* tav = nullptr;
    result = Tav_CreateInfobaseA(session, name, &options, &tav);
    return tav;
  }
  tagTAV* Open(const std::string& name, uint32_t access = 0) {
    tagTAVOPENOPTIONSA options;
    TAV_INIT(options);
    options.access = access;
    tagTAV* tav = nullptr;
    result = Tav_OpenInfobaseA(session, name.c_str(), &options, &tav);
    return tav;
  }
  void Commit(tagTAV* tav) { ASSERT_EQ(Tav_CommitA(tav, nullptr, nullptr), TAV_OK) << Tav_GetErrorA(); }

  tagTAVID AddRecord(tagTAV* tav, const tagTAVID& after, const tagTAVID& level, const std::string& text) {
    tagTAVID id = {};
    tagTAVRECORD* record;
    EXPECT_EQ(Tav_CreateRecord(tav, &after, nullptr, &record), TAV_OK) << Tav_GetErrorA();
    EXPECT_EQ(Tav_WriteRecordA(record, TXR_LEVEL_ID, reinterpret_cast<uintptr_t>(&level), 0), TAV_OK);
    EXPECT_EQ(Tav_WriteRecordA(record, TXR_CUSTOM_HEADING, 1, 0), TAV_OK);
    EXPECT_EQ(Tav_WriteRecordA(record, TXR_TEXT, reinterpret_cast<uintptr_t>(text.data()), text.size()),
              TAV_OK);
    EXPECT_EQ(Tav_WriteRecordA(record, TXR_CUSTOM_HEADING, 0, 0), TAV_OK);
    EXPECT_EQ(Tav_CloseRecord(record, &id), TAV_OK) << Tav_GetErrorA();
    return id;
  }
  static std::vector<std::string> List(tagTAVITERATOR* iterator) {
    std::vector<std::string> names;
    char name[512];
    for (int32_t at = Tav_FirstA(iterator, 0, name); at == TAV_OK; at = Tav_NextA(iterator, 0, name)) {
      names.push_back(name);
    }
    Tav_DestroyIterator(iterator);
    return names;
  }
  static std::vector<std::string> Contents(tagTAV* tav) {
    tagTAVITERATOR* iterator;
    EXPECT_EQ(Tav_CreateChildrenIteratorA(tav, "", &iterator), TAV_OK) << Tav_GetErrorA();
    return List(iterator);
  }

  // Returns the text of all records that a query finds, each followed by "|".
  static std::string FindTexts(tagTAV* tav, const char* query) {
    const char* description = "[include:[hitrecords][fulltext]]";
    tagTAVPAGE* page;
    tagTAVBINDER* binder;
    std::string texts;
    EXPECT_EQ(Tav_CreateBinderA(tav, query, 1, &description, &page, &binder), TAV_OK) << Tav_GetErrorA();
    const auto take = [](void* user, uint32_t token, uintptr_t a, uintptr_t b) {
      auto& text = *static_cast<std::string*>(user);
      if (token == TXR_TEXT) text.append(reinterpret_cast<const char*>(a), b) += '|';
      return 1;
    };
    EXPECT_EQ(Tav_ReadPageRecordsA(page, 0, 100, take, &texts), TAV_OK) << Tav_GetErrorA();
    Tav_DestroyBinder(binder);
    return texts;
  }

  tagTAVSESSION* session = nullptr;
  tagTAVSTYLE style;
  tagTAVPARA para;
  tagTAVCHARA format;
  int32_t result = 0;
};

TEST_F(InfobaseTest, KeepsOnlySavedChanges) {
  tagTAV* tav = Create("Law.tav");
  ASSERT_EQ(result, TAV_OK) << Tav_GetErrorA();
  tagTAVID chapter, author, normal;
  ASSERT_EQ(Tav_AddLevelA(tav, "Chapter", "Normal Level", &style, &para, &format, nullptr, &chapter), TAV_OK)
      << Tav_GetErrorA();
  ASSERT_EQ(Tav_GetLevelIDA(tav, "Normal Level", &normal), TAV_OK);
  ASSERT_EQ(Tav_AddFieldA(tav, "Author", 1, TAVFIELD_WORDS, &format, 0, nullptr, &author), TAV_OK);
  const tagTAVID first = AddRecord(tav, {}, chapter, "First chapter");
  const tagTAVID text = AddRecord(tav, first, normal, "Its text");
  AddRecord(tav, text, chapter, "Second chapter");
  ASSERT_EQ(Tav_WritePropertyA(tav, nullptr, 0, "TTL", "The law", 8), TAV_OK) << Tav_GetErrorA();
  tagTAVOBJECT* object;
  const std::string picture(100'000, 'p');
  ASSERT_EQ(Tav_CreateObjectA(tav, "Bitmap", "Seal", TAVOBJECT_WRITE, nullptr, nullptr, &object), TAV_OK)
      << Tav_GetErrorA();
  ASSERT_EQ(Tav_WriteObject(object, picture.data(), 100'000), TAV_OK);
  ASSERT_EQ(Tav_CloseObject(object), TAV_OK) << Tav_GetErrorA();
  Commit(tav);
  AddRecord(tav, text, chapter, "Never saved");
  Tav_CloseInfobase(tav);

  tav = Open("Law.tav");
  ASSERT_EQ(result, TAV_OK) << Tav_GetErrorA();
  EXPECT_THAT(Contents(tav), ElementsAre("first chapter", "second chapter"));
  EXPECT_EQ(FindTexts(tav, "[or:chapter text]"), "First chapter|Its text|Second chapter|");
  tagTAVID id;
  EXPECT_EQ(Tav_GetFieldIDA(tav, "author", &id), TAV_OK);
  EXPECT_EQ(id, author);
  char title[20];
  uint32_t size = 0;
  EXPECT_EQ(Tav_ReadPropertyA(tav, nullptr, 0, "TTL", title, sizeof title, &size), TAV_OK);
  EXPECT_STREQ(title, "The law");
  ASSERT_EQ(Tav_GetObjectIDA(tav, "Bitmap", "Seal", &id), TAV_OK);
  ASSERT_EQ(Tav_OpenObject(tav, &id, 0, &object), TAV_OK) << Tav_GetErrorA();
  std::string read(picture.size(), ' ');
  EXPECT_EQ(Tav_ReadObject(object, read.data(), 100'000, &size), TAV_OK);
  EXPECT_TRUE(read == picture);
  Tav_CloseObject(object);
  EXPECT_EQ(Tav_Confirm(tav, 0, nullptr, nullptr), TAV_OK) << Tav_GetErrorA();
}

TEST_F(InfobaseTest, ShadowFindsMovedMaster) {
  tagTAV* master = Create("Law.tav");
  Commit(master);
  tagTAV* shadow = Create("Notes.sdw", master);
  ASSERT_EQ(result, TAV_OK) << Tav_GetErrorA();
  Commit(shadow);
  Tav_CloseInfobase(shadow);
  Tav_CloseInfobase(master);
  Tav_DestroySession(session);
  ASSERT_EQ(Tav_CreateSession(&session), TAV_OK);

  // The first folder in the search path contains a different infobase with the master's name. The search for
  // the master must continue in the second folder.
  for (const char* folder : {"wrong", "right"}) std::filesystem::create_directory(folder);
  std::filesystem::rename("Law.tav", "right/LAW.TAV");
  Open("Notes.sdw");
  EXPECT_NE(result, TAV_OK);
  Tav_CloseInfobase(Create("wrong/Law.tav"));
  ASSERT_TRUE(common::WriteOption(common::kUserRoot, "Software\\Brixa\\4\\Server\\TavPath", "A",
                                  folder_ + "/wrong;" + folder_ + "/right"));
  Open("Notes.sdw");
  EXPECT_EQ(result, TAV_OK) << Tav_GetErrorA();
}

TEST_F(InfobaseTest, ListsHeadingsWithAndWithoutHeadingIndex) {
  tagTAVCREATEOPTIONSA indexed;
  TAV_INIT(indexed);
  indexed.flags = TAVCREATE_HEADINGS;
  for (const tagTAVCREATEOPTIONSA* options : {static_cast<tagTAVCREATEOPTIONSA*>(nullptr), &indexed}) {
    tagTAV* tav = nullptr;
    ASSERT_EQ(Tav_CreateInfobaseA(session, options ? "b.tav" : "a.tav", options, &tav), TAV_OK);
    tagTAVID chapter;
    ASSERT_EQ(Tav_AddLevelA(tav, "Chapter", "Normal Level", &style, &para, &format, nullptr, &chapter),
              TAV_OK);
    for (const char* heading : {"Plum Trees", "Oaks", "Plum Trees"}) AddRecord(tav, {}, chapter, heading);
    for (const bool isSaved : {false, true}) {
      if (isSaved) Commit(tav);
      tagTAVITERATOR* headings;
      ASSERT_EQ(Tav_CreateHeadingIteratorA(tav, "Chapter", "*", &headings), TAV_OK);
      EXPECT_THAT(List(headings), ElementsAre("oaks", "plum trees")) << (options != nullptr) << isSaved;
    }
  }
}

// Reconciling a shadow adds and renames fields without saving. After that, lists of names that were read
// earlier are out of date and must not be reused.
TEST_F(InfobaseTest, ListsCurrentNamesAfterReconciling) {
  tagTAV* master = Create("Law.tav");
  tagTAVID author, highlighter;
  ASSERT_EQ(Tav_AddFieldA(master, "Author", 1, 1, &format, 0, nullptr, &author), TAV_OK) << Tav_GetErrorA();
  ASSERT_EQ(Tav_AddHighlighterA(master, "Yellow", &format, nullptr, &highlighter), TAV_OK) << Tav_GetErrorA();
  Commit(master);
  tagTAV* shadow = Create("Mine.sdw", master);
  Commit(shadow);
  Tav_CloseInfobase(shadow);
  Tav_CloseInfobase(master);

  master = Open("Law.tav", 3);
  ASSERT_EQ(Tav_RenameFieldA(master, "Author", "Writer"), TAV_OK) << Tav_GetErrorA();
  ASSERT_EQ(Tav_RenameHighlighterA(master, "Yellow", "Green"), TAV_OK) << Tav_GetErrorA();
  Commit(master);
  Tav_CloseInfobase(master);

  shadow = Open("Mine.sdw", 3);
  ASSERT_EQ(result, TAV_OK) << Tav_GetErrorA();
  const auto names = [&] {
    tagTAVITERATOR *fields, *highlighters;
    EXPECT_EQ(Tav_CreateFieldIteratorA(shadow, "*", &fields), TAV_OK);
    EXPECT_EQ(Tav_CreateHighlighterIteratorA(shadow, "*", &highlighters), TAV_OK);
    std::vector<std::string> names = List(fields);
    std::ranges::move(List(highlighters), std::back_inserter(names));
    char name[TAV_NAME_SIZE] = "";
    Tav_GetFieldNameA(shadow, &author, name);
    names.emplace_back(name);
    return names;
  };
  names();
  ASSERT_EQ(Tav_ReconcileShadowA(shadow, TAVRECONCILE_ALL, 7, nullptr, nullptr), TAV_OK) << Tav_GetErrorA();
  EXPECT_THAT(names(), ElementsAre("New Master", "Original Master", "Shadow", "Writer", "Green", "Writer"));
}

// Files in an older format have their own engine.
TEST_F(InfobaseTest, ChoosesEngineByFileFormat) {
  const auto engine = common::ReadOption(common::kMachineRoot, kServers, "1:Brixa 4 Infobase Server");
  ASSERT_TRUE(engine);
  platform::LoadModule("scriptedserver");  // keeps the library loaded, because its infobases exist only until
                                           // it is unloaded
  Tav_Terminate();
  common::WriteOption(common::kMachineRoot, kServers, "1:Brixa 4 Infobase Server", "scriptedserver.dll");
  Start();
  tagTAV* old = Create("old.tav");
  ASSERT_EQ(result, TAV_OK) << Tav_GetErrorA();
  Commit(old);
  Tav_Terminate();

  common::WriteOption(common::kMachineRoot, kServers, "1:Brixa 4 Infobase Server", *engine);
  common::WriteOption(common::kMachineRoot, kServers, "2:Brixa 3.1 Infobase Server", "scriptedserver.dll");
  Start();
  Commit(Create("new.tav"));
  EXPECT_TRUE(std::filesystem::exists("new.tav"));
  old = Open("old.tav");
  ASSERT_EQ(result, TAV_OK) << Tav_GetErrorA();
  Create("shadow.sdw", old);
  EXPECT_EQ(result, TAV_NOT_POSSIBLE);
  EXPECT_THAT(Tav_GetErrorA(), StartsWith("Shadow files of 3.x infobases may not be created."));
  Open("neither.tav");
  EXPECT_EQ(result, TAV_NOT_FOUND);
}

TEST_F(InfobaseTest, DestroysOnlyFileWithExactPath) {
  std::filesystem::create_directory("used");
  Commit(Create("used/law.tav"));
  tagTAV* tav = Open("used/law.tav");
  EXPECT_EQ(Tav_DestroyInfobaseA(session, "law.tav"), TAV_NOT_FOUND);
  EXPECT_THAT(Tav_GetErrorA(), StartsWith("'law.tav' could not be opened."));
  EXPECT_EQ(Tav_GetFileVersionA(session, "law.tav"), 1024u);  // unlike the function above, this one also
                                                              // searches other folders
  Tav_CloseInfobase(tav);
  EXPECT_EQ(Tav_DestroyInfobaseA(session, "used/law.tav"), TAV_FAILED);  // the infobase is still open
  Tav_DestroySession(session);
  Tav_CreateSession(&session);
  EXPECT_EQ(Tav_DestroyInfobaseA(session, "used/law.tav"), TAV_OK) << Tav_GetErrorA();
  EXPECT_FALSE(std::filesystem::exists("used/law.tav"));
}

}  // namespace
}  // namespace engine_routing
