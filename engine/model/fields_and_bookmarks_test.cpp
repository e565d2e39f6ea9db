/*
 * Tests how fields and similar named items are defined, renamed, removed, listed and found, mostly
 * through the Srv_ functions that clients call. The helpers work on the infobase in `tav` and
 * leave the ID of the item in `id`, so a test with several infobases assigns `tav` before it
 * switches, and copies an ID that it needs later. Several tests save, or use a second handle, to
 * check what other users see and when.
 */
#include "engine/model/fields_and_bookmarks.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/field_definition_cache.h"
#include "engine/model/test_definitions.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"
#include "engine/storage/record_sets/record_set_storage.h"
#include "platform/test_process.h"

namespace engine {
namespace {

using testing::ElementsAre;

class FieldTest : public DefinitionTest {
 protected:
  // What Srv_ReadField returned, together with its result code, so that one comparison also checks
  // that the call succeeded.
  struct Field {
    int32_t result;
    std::string name;
    uint32_t type, options, flags;
    bool operator==(const Field&) const = default;
  };
  // The format is read into a local variable, so the one that the fixture uses for adding items
  // isn't overwritten. For an ID that doesn't exist, `result` is 5.
  Field Read(const tagTAVID& field) {
    char name[TAV_NAME_SIZE] = "";
    uint32_t type = 0, options = 0, flags = 0;
    Format read(false);
    const int32_t got =
        Srv_ReadField(tav, &field, name, &type, &options, &read.character, &flags, &version, error);
    return {got, name, type, options, flags};
  }
};

TEST_F(FieldTest, StoresIndexOptions) {
  tav = CreateSaved("Law.tav");
  const struct {
    // For type 1, 3 becomes 2 and 7 becomes 6, because the words are not indexed separately if the
    // whole text is indexed. 0x205 becomes 5, so 0x200 is not returned. For types 4 and 2, the
    // stored options contain 2 although it wasn't given.
    uint32_t type, given, stored;
  } kCases[] = {{4, 0x0911, 0x0002}, {2, 0x0020, 0x0022}, {1, 3, 2},     {1, 7, 6},
                {1, 5, 5},           {1, 0x205, 5},       {1, 0x201, 1}, {1, 0x101, 0x105}};
  for (const auto& [type, given, stored] : kCases) {
    // The name contains the type and the given options, because each case needs a name of its own
    // in the same infobase.
    const std::string name = "Field " + std::to_string(type) + '/' + std::to_string(given);
    ASSERT_EQ(AddField(name.c_str(), type, given, 3), 0) << error;
    EXPECT_EQ(Read(id), (Field{0, name, type, stored, 3}));
  }
}

// The content of a field that an older program has created is found as part of the text. This must still be
// the case after the field has been copied to a new infobase.
TEST_F(FieldTest, FieldsOfOlderProgramsBelongToTheText) {
  tav = CreateSaved("Law.tav");
  ASSERT_EQ(AddField("Author", 1, kIndexWords), 0) << error;
  storage::CTransaction& work = tav->infobase->GetWorkingTransaction();
  auto field = storage::RetrieveAll(work, storage::CBField::KeyForId(id));
  ASSERT_TRUE(field);
  // DefineField has added kIndexLeftOutOfText. Overwriting the options removes it, as in a field
  // from a program that doesn't know this flag.
  field->indexOptions = kIndexWords;
  storage::Store(work, *field);
  // The field was stored directly, without the functions that clear the cache after a change.
  tav->infobase->Get<FieldDefinitions>().ClearCache();
  // The missing flag is reported to the client as kIndexInOuterField. A client that passes these
  // options on when it defines the field elsewhere thus gets a field that still belongs to the
  // text.
  EXPECT_EQ(Read(id).options, uint32_t{kIndexWords | kIndexInOuterField});
}

TEST_F(FieldTest, NamesAreUniqueWithinClass) {
  tav = CreateSaved("Law.tav");
  ASSERT_EQ(AddField("Author"), 0) << error;
  const tagTAVID author = id;
  // Names are compared without regard to case, but the message shows the name as the client wrote
  // it. The failed call also resets `id`.
  ExpectFailure(AddField("AUTHOR"), 4, "A Field with the name 'AUTHOR' already exists.");
  EXPECT_TRUE(IsNone(id));
  // The class is part of the key for names, so the same name can be used once in each class.
  for (uint32_t kind : {SRV_GROUP, SRV_BOOKMARK, SRV_DESTINATION})
    EXPECT_EQ(Srv_AddItem(tav, kind, "Author", nullptr, &id, &version, error), 0) << error;
  ExpectFailure(Srv_AddItem(tav, SRV_GROUP, "author", nullptr, &id, &version, error), 4,
                "A Group with the name 'author' already exists.");
  ExpectFailure(Srv_AddItem(tav, SRV_FIELD, "Other", nullptr, &id, &version, error), 1, "Invalid data");

  ASSERT_EQ(AddField("Title"), 0) << error;
  ExpectFailure(Rename(SRV_FIELD, "Author", "Title"), 4, "'Title' already exists.  Rename 'Author'");
  ExpectFailure(Rename(SRV_FIELD, "Nobody", "Writer"), 5, "The Field named 'Nobody' could not be found.");
  // The old name is also found without regard to case.
  ASSERT_EQ(Rename(SRV_FIELD, "author", "WRITER"), 0) << error;
  // Only the capitals differ here. The search for the new name finds the field itself, which must
  // not count as a conflict.
  ASSERT_EQ(Rename(SRV_FIELD, "writer", "Writer"), 0) << error;
  // Renaming has made the old name available again. The new field gets an ID of its own, since the
  // renamed one has kept the first ID.
  ASSERT_EQ(AddField("Author"), 0) << error;
  EXPECT_NE(id, author);

  Commit(tav);
  // The rollback comes after the save, so it must not undo anything.
  ASSERT_EQ(Srv_Rollback(tav, &version, error), 0) << error;
  EXPECT_EQ(Read(author).name, "Writer");
  EXPECT_THAT(List(SRV_FIELD), ElementsAre("Author/3", "Title/0", "Writer/4"));
  ASSERT_EQ(Remove(SRV_FIELD, "Writer"), 0) << error;
  // Removing an item returns the ID that it had.
  EXPECT_EQ(id, author);
  // Renaming the field didn't affect the bookmark, which is still called "Author".
  ExpectFailure(Remove(SRV_BOOKMARK, "Writer"), 5, "The Bookmark named 'Writer' could not be found.");
  Commit(tav);
  EXPECT_THAT(List(SRV_FIELD), ElementsAre("Author/3", "Title/4"));
  EXPECT_EQ(Read(author).result, 5);
}

// Names are truncated whenever a client passes them, so long names also work for finding and removing items.
TEST_F(FieldTest, TruncatesLongNames) {
  tav = CreateSaved("Law.tav");
  const std::string name(300, 'n');
  for (uint32_t kind : {SRV_CHAR_STYLE, SRV_HIGHLIGHTER})
    ASSERT_EQ(Srv_AddStyle(tav, kind, name.c_str(), &format.character, nullptr, &id, &version, error), 0);
  ASSERT_EQ(AddField(name.c_str()), 0) << error;
  ASSERT_EQ(AddLevel(name.c_str()), 0) << error;
  for (uint32_t kind : {SRV_CHAR_STYLE, SRV_HIGHLIGHTER, SRV_FIELD, SRV_LEVEL}) {
    // 127 of the 300 characters are kept. The list puts a slash after the name, so the first 128
    // characters of the entry are the shortened name and the slash.
    EXPECT_EQ(List(kind).at(0).substr(0, 128), name.substr(0, 127) + '/');
    EXPECT_EQ(Remove(kind, name.c_str()), 0) << error;
  }
}

TEST_F(FieldTest, LocksItemsThatOthersHaveChanged) {
  tagSRVTAV* first = CreateSaved("Law.tav");
  Srv_CloseInfobase(first);
  // Both handles are opened in the same mode, so that they can change the infobase at the same
  // time.
  first = Open("Law.tav", 2);
  tagSRVTAV* const second = Open("Law.tav", 2);
  tav = first;
  ASSERT_EQ(AddField("Author"), 0) << error;
  const tagTAVID author = id;
  tav = second;
  // The first user hasn't saved yet, so the second one can't see the field, but its name is
  // already locked. This is why the error is TAV_IN_USE and not that the name exists.
  ExpectFailure(AddField("Author"), TAV_IN_USE, "");
  EXPECT_EQ(Read(author).result, 5);
  ASSERT_EQ(AddField("Title"), 0) << error;
  Commit(first);
  // As soon as the first user has saved, the second one sees the new field.
  ExpectFailure(AddField("Author"), 4, "A Field with the name");
  EXPECT_EQ(Read(author).name, "Author");
  // The second user changes a field that the first one has created, while the own new field
  // "Title" is still unsaved. Saving must keep the changes of both.
  ASSERT_EQ(Srv_WriteField(tav, &author, &format.character, 7, &version, error), 0) << error;
  Commit(second);
  tav = first;
  // The first handle sees what the second one has saved after it has been refreshed.
  ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
  EXPECT_EQ(Read(author).flags, 7u);
  EXPECT_THAT(List(SRV_FIELD), ElementsAre("Author/3", "Title/4"));
}

// If another user has renamed an item, it can't be removed by its old name any more.
TEST_F(FieldTest, DoesntFindItemsByOldNames) {
  constexpr uint32_t kKinds[] = {SRV_FIELD, SRV_GROUP, SRV_CHAR_STYLE, SRV_LEVEL};
  tav = CreateSaved("Law.tav");
  ASSERT_EQ(AddField("Old"), 0) << error;
  ASSERT_EQ(Srv_AddItem(tav, SRV_GROUP, "Old", nullptr, &id, &version, error), 0) << error;
  ASSERT_EQ(Srv_AddStyle(tav, SRV_CHAR_STYLE, "Old", &format.character, nullptr, &id, &version, error), 0);
  ASSERT_EQ(AddLevel("Old"), 0) << error;
  Commit(tav);
  Srv_CloseInfobase(tav);
  platform::TestProcess other({[&] {
    tav = Open("Law.tav", 2);
    int renamed = 0;
    // Counts the successful renamings, so the step returns 4 if all kinds could be renamed.
    for (const uint32_t kind : kKinds) renamed += Rename(kind, "Old", "New") == 0;
    Commit(tav);
    Srv_CloseInfobase(tav);
    return renamed;
  }});
  tav = Open("Law.tav");
  // The old names are read before the other user renames the items. The removals below thus start
  // from a state that has become outdated.
  for (const uint32_t kind : kKinds) EXPECT_THAT(List(kind), testing::Contains(testing::StartsWith("Old")));
  ASSERT_EQ(other.RunStep(0), 4);
  for (const uint32_t kind : kKinds) {
    // The name must be looked up in the current state, after it has been locked. Otherwise the
    // item would be removed although it now has a different name.
    EXPECT_EQ(Remove(kind, "Old"), 5) << kind;
    EXPECT_THAT(List(kind), testing::Contains(testing::StartsWith("New")));
  }
}

TEST_F(FieldTest, CopiedDefinitionsKeepIDsTypesAndOptions) {
  tav = CreateSaved("Old.tav");
  ASSERT_EQ(AddField("Date", 4, 0, 2), 0) << error;
  const tagTAVID date = id;
  ASSERT_EQ(AddLevel("Chapter"), 0) << error;
  const tagTAVID chapter = id;
  ASSERT_EQ(Srv_AddStyle(tav, SRV_CHAR_STYLE, "Term", &format.character, nullptr, &id, &version, error), 0);
  const tagTAVID term = id;
  Commit(tav);

  const tagTAVCREATEOPTIONSA options = CreateOptions(TAVCREATE_DEFINITIONS);
  tav = Create("New.tav", &options, tav);
  ASSERT_EQ(result, 0) << error;
  // The type and options given here are ignored, because the template has a field with this name.
  // The ID, type 4, options 2 and flags 2 come from there, and only the spelling "date" comes from
  // the call.
  ASSERT_EQ(AddField("date", 1, 5), 0) << error;
  EXPECT_EQ(id, date);
  EXPECT_EQ(Read(date), (Field{0, "date", 4, 2, 2}));
  ASSERT_EQ(AddLevel("Chapter"), 0) << error;
  EXPECT_EQ(id, chapter);
  ASSERT_EQ(Srv_AddStyle(tav, SRV_CHAR_STYLE, "Term", &format.character, nullptr, &id, &version, error), 0);
  EXPECT_EQ(id, term);
  ASSERT_EQ(AddField("Author"), 0) << error;
  // "Author" is not in the template and gets a new ID. It must be above the template's IDs, so
  // that it doesn't take one that a definition copied later would need.
  EXPECT_GT(id.serial, term.serial);
  Commit(tav);
  EXPECT_EQ(Read(date).type, 4u);
}

TEST_F(FieldTest, ChangesInShadowDontAffectMaster) {
  tagSRVTAV* const master = tav = CreateSaved("Law.tav");
  ASSERT_EQ(AddField("Author"), 0) << error;
  const tagTAVID author = id;
  ASSERT_EQ(AddField("Title"), 0) << error;
  Commit(master);
  const tagTAVCREATEOPTIONSA options = CreateOptions(TAVCREATE_SHADOW);
  tagSRVTAV* const shadow = tav = CreateSaved("Notes.tav", &options, master);
  // Changes only the capitals. Even this must store a separate definition in the shadow and leave
  // the master's as it is.
  ASSERT_EQ(Rename(SRV_FIELD, "Author", "AUTHOR"), 0) << error;
  EXPECT_EQ(Read(author).name, "AUTHOR");
  ASSERT_EQ(Rename(SRV_FIELD, "Author", "Writer"), 0) << error;
  // The field comes from the master, so it must disappear from the shadow's list but stay in the
  // master's.
  ASSERT_EQ(Remove(SRV_FIELD, "Title"), 0) << error;
  ExpectFailure(AddLevel("Chapter"), 1, "Unable to perform this operation on a shadow file.");
  Commit(shadow);
  EXPECT_EQ(Read(author).name, "Writer");
  EXPECT_THAT(List(SRV_FIELD), ElementsAre("Writer/7"));
  tav = master;
  EXPECT_EQ(Read(author).name, "Author");
  EXPECT_THAT(List(SRV_FIELD), ElementsAre("Author/3", "Title/4"));
}

TEST_F(FieldTest, FindsDestinationInPage) {
  // Simulates a page that shows the records 5 and 7.
  struct Pages : PageService {
    explicit Pages(CInfobase& shown) : infobase(shown) { GetServiceRegistry().pages = this; }
    // The registry holds a plain pointer to this local object, so it must be reset before the
    // object is gone.
    ~Pages() override { GetServiceRegistry().pages = nullptr; }
    CInfobase& GetInfobase(tagSRVPAGE&) override { return infobase; }
    const storage::CBasicSet& GetVisibleRecords(tagSRVPAGE&) override { return records; }
    uint32_t GetIndexOfNewRecord(tagSRVPAGE&, const storage::CTumbler&, const STAVID&) override { return 0; }
    CInfobase& infobase;
    storage::Set records{{5}, {7}};
  };
  tav = CreateSaved("Law.tav");
  Pages pages(*tav->infobase);
  // The functions of Pages ignore the page that they are given, so any pointer that isn't null
  // will do as a handle.
  tagSRVPAGE* const page = reinterpret_cast<tagSRVPAGE*>(&pages);
  ASSERT_EQ(Srv_AddItem(tav, SRV_DESTINATION, "Sources", nullptr, &id, &version, error), 0) << error;
  uint32_t index = 0;
  int32_t missing = 0;
  const auto find = [&] { return Srv_Find(page, SRV_DESTINATION, &id, &index, &missing, &version, error); };
  // The destination is defined, but no record contains it yet, so it is reported as not found.
  ExpectFailure(find(), 5, "The Destination with id ");
  // Stores the set of records that contain the destination, under the ID that follows its own,
  // without having to write any record text.
  const auto mark = [&](const storage::Set& records) {
    return RunForChanging(tav, &version, error, [&](CInfobase& infobase) {
      storage::CTransaction& work = infobase.GetWorkingTransaction();
      storage::Store(
          work, storage::CBContainer{
                    .id = storage::NextId(id), .partition = 2, .stream = storage::StoreSet(work, records)});
    });
  };
  ASSERT_EQ(mark({{6}, {7}}), 0) << error;
  ASSERT_EQ(find(), 0) << error;
  // Of the records 6 and 7, the page shows only 7. It is the second of the visible records 5 and
  // 7, so its index is 1.
  EXPECT_EQ(index, 1u);
  EXPECT_EQ(missing, 0);
  ASSERT_EQ(mark({{6}}), 0) << error;
  ASSERT_EQ(find(), 0) << error;
  // Record 6 exists in the set but isn't visible in the page. The call still succeeds, and reports
  // this in `missing`.
  EXPECT_NE(missing, 0);
  ASSERT_EQ(Srv_Rollback(tav, &version, error), 0) << error;
}

TEST_F(FieldTest, ListsFormatsWithExamples) {
  tav = CreateSaved("Law.tav");
  char buffer[2000];
  // Starts with a value other than 0, so that the check below proves that the function has set it.
  uint32_t used = 1;
  ASSERT_EQ(Srv_GetFieldPictures(tav, 1, buffer, sizeof buffer, &used, nullptr, error), 0) << error;
  EXPECT_EQ(used, 0u);
  ASSERT_EQ(Srv_GetFieldPictures(tav, 2, buffer, sizeof buffer, &used, nullptr, error), 0) << error;
  const std::string all(buffer, used);
  const uint32_t first = static_cast<uint32_t>(all.find('\0'));
  ASSERT_GT(first, 0u);
  // There must be more text after the first terminator, since a format is followed by its example.
  ASSERT_GT(used, first + 1);
  EXPECT_EQ(all.back(), '\0');
  // The function writes as many complete formats as fit into the buffer, and never writes beyond its end.
  for (uint32_t size = 0; size < used; ++size) {
    uint32_t fitting = 0;
    // Marks the first byte behind the part of the buffer that the function may use. If it is still
    // there after the call, nothing was written past the end.
    buffer[size] = '!';
    ASSERT_EQ(Srv_GetFieldPictures(tav, 2, buffer, size, &fitting, nullptr, error), 0) << error;
    EXPECT_LE(fitting, size);
    EXPECT_EQ(buffer[size], '!');
  }
}

}  // namespace
}  // namespace engine
