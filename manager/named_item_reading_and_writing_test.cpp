/*
 * Runs the client functions for named items, properties and events against a scripted server, and
 * finally tests the name cache on its own. `script` records the server functions that were called,
 * so a test can show that an answer came from the cache or that a bad call was rejected before it
 * got to the server. The fixture collects the events as text in `events`. Some tests commit in
 * order to empty the cache and force a new read.
 */
#include "manager/style_and_field_cache.h"
#include "manager/testing/manager_test.h"

namespace manager {
namespace {

class ItemsTest : public ManagerTest {
 protected:
  ItemsTest() {
    TAV_INIT(format);
    TAV_INIT(para);
    TAV_INIT(style);
    // CheckParaFormats rejects `para` and `format` unless every bit of the mask is set.
    format.mask = para.mask = 0xFFFFFFFF;
    format.fontSize = 240;
    // Turns each event into text immediately, because its pointers may be valid only during the
    // call: RemoveItem, for instance, sends the address of a local variable.
    const auto listen = [](void* user, uint32_t event, uintptr_t first, uintptr_t second) {
      auto& events = *static_cast<std::string*>(user);
      char text[200];
      // The two lowest bits say what happened: 0 added, 1 removed, 2 renamed, 3 written. So
      // 0x1000002 is a renamed character style.
      const uint32_t change = event & 3;
      if (event < TAV_EVENT_LEVEL) {
        snprintf(text, sizeof text, "%x ", event);
      } else if (change == TAV_EVENT_ADDED || change == TAV_EVENT_RENAMED) {
        snprintf(text, sizeof text, "%x %s %s ", event, reinterpret_cast<const char*>(first),
                 second ? reinterpret_cast<const char*>(second) : "-");
      } else {
        snprintf(text, sizeof text, "%x #%u ", event, reinterpret_cast<const tagTAVID*>(first)->serial);
      }
      events += text;
    };
    EXPECT_EQ(Tav_RegisterEventHandler(tav, 0xFFFFFFFF, listen, &events, &handler), TAV_OK);
  }

  tagTAVCHARA format;
  tagTAVPARA para;
  tagTAVSTYLE style;
  std::string events;
  tagTAVEVENT* handler;
};

TEST_F(ItemsTest, CanBeAddedChangedAndRemoved) {
  tagTAVID id, found;
  char name[TAV_NAME_SIZE];
  ASSERT_EQ(Tav_AddCharStyleA(tav, "Headline", &format, nullptr, &id), TAV_OK) << Tav_GetErrorA();
  EXPECT_TRUE(Tav_IsModified(tav));
  EXPECT_EQ(Tav_GetCharStyleIDA(tav, "HEADLINE", &found), TAV_OK);
  EXPECT_EQ(found, id);
  EXPECT_EQ(Tav_GetCharStyleNameA(tav, &id, name), TAV_OK);
  EXPECT_STREQ(name, "Headline");
  // AddItem has stored the style with its exact name, so the lookups by name and by ID above are
  // both answered by the cache.
  EXPECT_EQ(script->calls.size(), 1u) << "only Srv_AddStyle was needed";

  EXPECT_EQ(Tav_RenameCharStyleA(tav, "headline", "Title"), TAV_OK);
  EXPECT_EQ(Tav_GetCharStyleIDA(tav, "Headline", &found), TAV_NOT_FOUND);
  EXPECT_STREQ(Tav_GetErrorA(), "There is no such item.");
  EXPECT_EQ(Tav_GetCharStyleNameA(tav, &id, name), TAV_OK);
  EXPECT_STREQ(name, "Title");

  format.fontSize = 100;
  EXPECT_EQ(Tav_WriteCharStyleA(tav, &id, &format), TAV_OK);
  tagTAVCHARA read;
  TAV_INIT(read);
  EXPECT_EQ(Tav_ReadCharStyleA(tav, &id, &read), TAV_OK);
  EXPECT_EQ(read.fontSize, 100);

  EXPECT_EQ(Tav_RemoveCharStyleA(tav, "Title"), TAV_OK);
  EXPECT_EQ(Tav_GetCharStyleNameA(tav, &id, name), TAV_NOT_FOUND);
  const std::string number = std::to_string(id.serial);
  // Lookups and reads send no event. The event for renaming has the old name as the client spelled
  // it, "headline", while writing and removing send only the ID.
  EXPECT_EQ(events,
            "1000000 Headline - 1000002 headline Title 1000003 #" + number + " 1000001 #" + number + " ");
}

// The cache ignores case only for the letters A to Z, but the server ignores it for all letters. The cache
// therefore treats two spellings as different names, although the server finds the same item for both.
TEST_F(ItemsTest, FindsItemInAnySpelling) {
  tagTAVID id, found;
  char name[TAV_NAME_SIZE];
  ASSERT_EQ(Tav_AddGroupA(tav, "Apples", nullptr, &id), TAV_OK);
  ASSERT_EQ(Tav_CommitA(tav, nullptr, nullptr), TAV_OK);  // clears the cache
  ASSERT_EQ(Tav_GetGroupIDA(tav, "APPLES", &found), TAV_OK);
  // The lookup before this has cached the name as "APPLES". GetItemName must notice that this is
  // the client's spelling and ask the server.
  ASSERT_EQ(Tav_GetGroupNameA(tav, &id, name), TAV_OK);
  EXPECT_STREQ(name, "Apples");
  ASSERT_EQ(Tav_RemoveGroupA(tav, "apples"), TAV_OK);
  EXPECT_EQ(Tav_GetGroupIDA(tav, "APPLES", &found), TAV_NOT_FOUND);
}

// A new level is placed before the one named in the third argument. A moves to depth 2 when B is
// added before it, and to 3 when X is added. Without B, X is at 1 and A at 2, so asking for depth
// 3 fails.
TEST_F(ItemsTest, KeepsOrderOfLevels) {
  tagTAVID a, b, x, found;
  uint32_t depth = 0;
  ASSERT_EQ(Tav_AddLevelA(tav, "A", "", &style, &para, &format, nullptr, &a), TAV_OK) << Tav_GetErrorA();
  ASSERT_EQ(Tav_AddLevelA(tav, "B", "A", &style, &para, &format, nullptr, &b), TAV_OK);
  ASSERT_EQ(Tav_GetLevelByDepth(tav, 2, &found), TAV_OK);
  EXPECT_EQ(found, a);
  ASSERT_EQ(Tav_AddLevelA(tav, "X", "A", &style, &para, &format, nullptr, &x), TAV_OK);
  ASSERT_EQ(Tav_GetLevelDepth(tav, &a, &depth), TAV_OK);
  EXPECT_EQ(depth, 3u);
  ASSERT_EQ(Tav_RemoveLevelA(tav, "B"), TAV_OK);
  ASSERT_EQ(Tav_GetLevelByDepth(tav, 1, &found), TAV_OK);
  EXPECT_EQ(found, x);
  EXPECT_EQ(Tav_GetLevelByDepth(tav, 3, &found), TAV_FAILED);
  script->calls.clear();
  EXPECT_EQ(Tav_RemoveLevelA(tav, "B"), TAV_NOT_FOUND);
  EXPECT_EQ(script->TakeCallCount("Srv_RemoveItem"), 0);
}

TEST_F(ItemsTest, FieldsHaveTypesAndFormats) {
  tagTAVID id;
  uint32_t type = 0, options = 0, flags = 0;
  EXPECT_EQ(Tav_AddFieldA(tav, "Date", 4, 7, nullptr, 5, nullptr, &id), TAV_FAILED);
  EXPECT_EQ(Tav_AddCharStyleA(tav, "Date", nullptr, nullptr, &id), TAV_FAILED);
  EXPECT_EQ(Tav_AddParaStyleA(tav, "Date", nullptr, nullptr, nullptr, nullptr, &id), TAV_FAILED);
  ASSERT_EQ(Tav_AddFieldA(tav, "Date", 4, 7, &format, 5, nullptr, &id), TAV_OK);
  ASSERT_EQ(Tav_CommitA(tav, nullptr, nullptr), TAV_OK);
  tagTAVCHARA read;
  TAV_INIT(read);
  // The commit has emptied the cache. The first of these three calls reads all settings of the
  // field at once, and the other two use them.
  EXPECT_EQ(Tav_GetFieldType(tav, &id, &type), TAV_OK);
  EXPECT_EQ(Tav_GetFieldIndexOptions(tav, &id, &options), TAV_OK);
  EXPECT_EQ(Tav_ReadFieldA(tav, &id, &read, &flags), TAV_OK);
  EXPECT_EQ(type + options + flags, 4u + 7 + 5);
  EXPECT_EQ(script->TakeCallCount("Srv_ReadField"), 1);

  char picture[2048], example[2048];
  ASSERT_EQ(Tav_GetFieldPictureA(tav, 4, 0, picture, example), TAV_OK);
  EXPECT_EQ(std::string(picture) + " " + example, "d/m/y 1/2/03");
  ASSERT_EQ(Tav_GetFieldPictureA(tav, 4, 1, picture, example), TAV_OK);
  EXPECT_EQ(std::string(picture) + " " + example, "y ");
  // Type 4 has two pictures, at 0 and 1, and type 1 has none. One server call is enough for both
  // types.
  EXPECT_EQ(Tav_GetFieldPictureA(tav, 4, 2, picture, nullptr), TAV_END_OF_DATA);
  EXPECT_EQ(Tav_GetFieldPictureA(tav, 1, 0, picture, nullptr), TAV_END_OF_DATA);
  EXPECT_EQ(script->TakeCallCount("Srv_GetFieldPictures"), 1);
}

TEST_F(ItemsTest, RejectsInvalidCallsWithoutServer) {
  tagTAVCHARA wrong = format;
  wrong.size = 64;
  EXPECT_EQ(Tav_AddHighlighterA(tav, "a", &wrong, nullptr, nullptr), TAV_FAILED);
  EXPECT_EQ(std::string(Tav_GetErrorA()).substr(0, 22), "Argument 3 is invalid.");
  wrong = format;
  // The size is right this time, but the mask has just one bit. CheckParaFormats counts from the
  // style at 3, so the format is argument 3 + 2 = 5.
  wrong.mask = 1;
  EXPECT_EQ(Tav_AddParaStyleA(tav, "a", &style, &para, &wrong, nullptr, nullptr), TAV_FAILED);
  EXPECT_EQ(std::string(Tav_GetErrorA()).substr(0, 22), "Argument 5 is invalid.");
  tagTAV* reader = OpenWithRights(0);
  EXPECT_EQ(Tav_AddGroupA(reader, "a", nullptr, nullptr), TAV_REFUSED);
  EXPECT_EQ(Tav_WritePropertyA(reader, nullptr, 0, "TTL", "x", 1), TAV_REFUSED);
  for (const char* entry : {"Srv_AddStyle", "Srv_AddParaStyle", "Srv_AddItem", "Srv_WriteProperty"}) {
    EXPECT_EQ(script->TakeCallCount(entry), 0) << entry;
  }
  EXPECT_EQ(events, "");
}

TEST_F(ItemsTest, ReadersChangeOnlyItemsForWhichTheyHaveTheRight) {
  for (const uint32_t right : {TAV_RIGHT_HIGHLIGHTERS, TAV_RIGHT_BOOKMARKS, TAV_RIGHT_NOTES}) {
    tagTAV* reader = OpenWithRights(right);
    const int32_t highlighter = right == TAV_RIGHT_HIGHLIGHTERS ? TAV_OK : TAV_REFUSED;
    const int32_t bookmark = right == TAV_RIGHT_BOOKMARKS ? TAV_OK : TAV_REFUSED;
    tagTAVID id{};
    EXPECT_EQ(Tav_AddHighlighterA(reader, "Pen", &format, nullptr, &id), highlighter) << right;
    EXPECT_EQ(Tav_WriteHighlighterA(reader, &id, &format), highlighter) << right;
    EXPECT_EQ(Tav_RenameHighlighterA(reader, "Pen", "Red"), highlighter) << right;
    EXPECT_EQ(Tav_RemoveHighlighterA(reader, "Red"), highlighter) << right;
    EXPECT_EQ(Tav_AddBookmarkA(reader, "Here", nullptr, nullptr), bookmark) << right;
    EXPECT_EQ(Tav_RenameBookmarkA(reader, "Here", "There"), bookmark) << right;
    EXPECT_EQ(Tav_RemoveBookmarkA(reader, "There"), bookmark) << right;
    EXPECT_EQ(Tav_AddGroupA(reader, "a", nullptr, nullptr), TAV_REFUSED) << right;
  }
}

TEST_F(ItemsTest, SuspendedEventsAreLost) {
  Tav_SetSuspendEvents(tav, 1);
  Tav_AddGroupA(tav, "a", nullptr, nullptr);
  EXPECT_TRUE(Tav_IsModified(tav));
  EXPECT_EQ(events, "");
  Tav_SetSuspendEvents(tav, 0);
  // Resuming sends one event of its own. The one for group "a" never arrives.
  EXPECT_EQ(events, "10002 ");
  // The result is the former flags. From now on the handler gets only field events, so adding "b"
  // leaves no trace.
  EXPECT_EQ(Tav_ChangeEventHandlerFlags(handler, TAV_EVENT_FIELD), 0xFFFFFFFF);
  Tav_AddGroupA(tav, "b", nullptr, nullptr);
  EXPECT_EQ(events, "10002 ");
}

TEST_F(ItemsTest, ReadsAndWritesProperties) {
  // Returns the value, or the result code as text. The code "5" is what a missing property gives.
  // At most 4 bytes fit, so "second" is read as "seco".
  const auto read = [&](const tagTAVID* owner, uint32_t type, const char* name) -> std::string {
    char value[4];
    uint32_t count = 0;
    const int32_t result = Tav_ReadPropertyA(tav, owner, type, name, value, sizeof value, &count);
    return result == TAV_OK ? std::string(value, count) : std::to_string(result);
  };
  const tagTAVID owner = {1, 2, 3, 4};
  EXPECT_EQ(read(&owner, 1, "P"), "5");
  ASSERT_EQ(Tav_WritePropertyA(tav, &owner, 1, "P", "one", 3), TAV_OK);
  ASSERT_EQ(Tav_WritePropertyA(tav, &owner, 1, "P", "second", 6), TAV_OK);
  EXPECT_EQ(read(&owner, 1, "P"), "seco");
  EXPECT_EQ(read(&owner, 1, "p"), "5");
  uint32_t size = 0;
  EXPECT_EQ(Tav_GetPropertySizeA(tav, &owner, 1, "P", &size), TAV_OK);
  EXPECT_EQ(size, 6u);
  // Three reads have run by now, but the server was asked for a value only twice, so a property
  // that was just written must come from the cache.
  EXPECT_EQ(script->TakeCallCount("Srv_ReadProperty"), 2);
  ASSERT_EQ(Tav_DestroyPropertyA(tav, &owner, 1, "P"), TAV_OK);
  EXPECT_EQ(read(&owner, 1, "P"), "5");

  // For properties of the infobase, the ID of the owner is ignored. Reading an empty value returns
  // TAV_END_OF_DATA.
  EXPECT_EQ(events, "");
  ASSERT_EQ(Tav_WritePropertyA(tav, &owner, 0, "ttl", "T", 1), TAV_OK);
  EXPECT_EQ(events, "10001 ");
  EXPECT_EQ(read(nullptr, 0, "ttl"), "T");
  ASSERT_EQ(Tav_WritePropertyA(tav, nullptr, 0, "ttl", "", 0), TAV_OK);
  EXPECT_EQ(read(nullptr, 0, "ttl"), "2");
}

TEST(NameCache, StaysWithinItsLimit) {
  CNameIDCache cache(10000);
  for (uint32_t i = 1; i <= 1000; ++i) {
    CNameIDCache::Item item{
        .kind = ItemKind::kParaStyle, .id = {i, 0, 0, 0}, .name = "s" + std::to_string(i)};
    item.SetSettings(ParaSettings{});
    cache.Add(item);
    // An entry may take the cache past its limit, but only by less than the size of one entry. The
    // longest name, "s1000", has 5 characters.
    ASSERT_LT(cache.SizeInBytes(), 10000u + 84 + 2 * 5 + sizeof(ParaSettings));
    // Being found counts as use, which keeps "s1" in the cache, even if it is requested as "S1".
    // Nobody asks for "s2", so it has to go.
    ASSERT_TRUE(cache.Find(ItemKind::kParaStyle, std::string("S1")))
        << "used all the time, but gone at " << i;
  }
  EXPECT_FALSE(cache.Find(ItemKind::kParaStyle, std::string("s2")));
  cache.MoveTo(7);
  EXPECT_EQ(cache.SizeInBytes(), 0u);
}

}  // namespace
}  // namespace manager
