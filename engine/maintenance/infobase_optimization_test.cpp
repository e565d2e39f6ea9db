// An optimized copy must have the same contents and search results as the original infobase.
#include "engine/maintenance/infobase_optimization.h"

#include <filesystem>
#include <fstream>
#include <random>

#include "common/link_data.h"
#include "common/record_text_serializer.h"
#include "engine/model/test_word_rule.h"
#include "engine/retrieval/test_pages.h"
#include "engine/storage/database_items/infobase_property_storage.h"
#include "platform/test_network_folder.h"
#include "platform/test_seed.h"

namespace engine {
namespace {

using storage::CBRecord;
using testing::StartsWith;

// Fills an infobase with random edits, writes optimized copies of it and compares what users can
// see and find in both. The helpers work on `tav`, the infobase that is current at the moment, so
// the tests switch between source and copy by assigning to it, and have to switch back before they
// use the source again. Optimize() leaves its code in `result` and its message in `error`, which
// the assertions read. Show() turns an infobase into a list of strings, so that two infobases can
// be compared with a single EXPECT_EQ. A copy that is to be overwritten by a later call must be
// closed first.
class OptimizeTest : public retrieval::PagesTest {
 protected:
  using Strings = std::vector<std::string>;

  // Every test gets the same service object, since GetMaintenanceService() creates it only once.
  // Setting it here means that the tests don't depend on the static initializer that also
  // registers it.
  void SetUp() override {
    PagesTest::SetUp();
    GetServiceRegistry().maintenance = &GetMaintenanceService();
  }

  // Edits the infobase many times, so that records and their texts are scattered over the file, and many
  // record positions consist of several numbers.
  void Fill(int records, unsigned seed) {
    // The remainder of the raw generator output is used instead of a standard distribution, whose
    // results may differ between libraries. `limit` must not be 0.
    std::mt19937 random(seed);
    const auto below = [&](size_t limit) { return random() % limit; };
    // Three of the five entries are null IDs, so about 60% of the records are written without a
    // level.
    const STAVID levels[] = {{}, {}, {}, AddLevel(tav, "Chapter"), AddLevel(tav, "Section")};
    const STAVID title = AddField("Title", 1, 5), price = AddField("Price", 3, 2);
    const auto makeText = [&] {
      static const char* const kWords[] = {"law",   "judge",  "court", "appeal",       "\4",   "of",
                                           "river", "estate", "the",   "jurisdiction", "land", "\4"};
      std::string text = "\7Heading " + std::to_string(below(20)) + "\7 ";
      for (size_t words = below(60); words > 0; --words)
        text += kWords[below(std::size(kWords))] + std::string(" ");
      // A third of the texts get a title with "law", and a quarter get a price from 0 to 8. The
      // field queries in Show() therefore have records to find and others to leave out.
      if (below(3) == 0)
        text += retrieval::MemoryInfobase::MakeBeginTag(title) + "fish law" +
                retrieval::MemoryInfobase::MakeEndTag(title);
      if (below(4) == 0)
        text += retrieval::MemoryInfobase::MakeBeginTag(price) + std::to_string(below(9)) +
                retrieval::MemoryInfobase::MakeEndTag(price);
      return text;
    };
    // The first entry is a null ID and stays in the list, because only the ID that was added last
    // is ever removed. So the list is never empty, and below(ids.size()) can't divide by zero.
    std::vector<STAVID> ids{{}};
    for (int i = 0; i < records; ++i) {
      ids.push_back(Write(tav, ids[below(ids.size())], makeText(), levels[below(std::size(levels))]));
      // A failed ASSERT only leaves Fill(), not the test that called it.
      ASSERT_EQ(result, 0) << error;
      // The text is replaced right after it was written, and may get a different level.
      if (below(4) == 0) Rewrite(tav, ids.back(), makeText(), levels[below(std::size(levels))]);
      // Saves at four points spread over the edits: with 600 records, at i = 0, 150, 300 and 450.
      // `records` must be at least 4, because records / 4 would otherwise be 0 and the remainder
      // undefined.
      if (i % (records / 4) == 0) Commit(tav);
      if (below(8) == 0) {
        Destroy(tav, ids.back());
        ASSERT_EQ(result, 0) << error;
        ids.pop_back();
      }
    }
    Commit(tav);
    // Deletes every third remaining record after everything has been saved, which leaves gaps
    // between the others. Starts at 1 to skip the null ID.
    for (size_t i = 1; i < ids.size(); i += 3) Destroy(tav, ids[i]);
    Commit(tav);
  }

  int32_t Optimize(const char* path, tagTAVOPTIMIZEOPTIONSA options = {}, TavProgressProc proc = nullptr,
                   void* user = nullptr) {
    // The code is both stored and returned, so a test can check either this call or `result`
    // afterwards.
    return result = Srv_Optimize(tav, path, &options, proc, user, &version, error);
  }

  // Reads the working transaction of the current infobase. The tests rely on the records coming in
  // the order of their positions.
  std::vector<CBRecord> Records() {
    std::vector<CBRecord> records;
    for (const CBRecord& record : storage::AllItems<CBRecord>(tav->infobase->GetWorkingTransaction(), 1))
      records.push_back(record);
    return records;
  }

  // Returns everything that a user can see in the open infobase.
  Strings Show() {
    Strings shown;
    const auto add = [&](const Strings& lines) { shown.insert(shown.end(), lines.begin(), lines.end()); };
    // IDs and levels are compared, but not positions, because these change when a copy is
    // renumbered.
    for (const CBRecord& record : Records())
      shown.push_back(std::to_string(record.id.serial) + ' ' + std::to_string(record.level.serial));
    add(GetTexts(tav));
    const std::pair<const char*, const char*> kQueries[] = {
        {"", "[include:[universe][fulltext]]"},
        {"law", "[include:[hitrecords][fulltext][highlight]]"},
        {"[orderedprox,0:judge court]", "[include:[hitrecords][fulltext][highlight]]"},
        {"[and:[field,Title:law] river]", "[include:[hitrecords][kwic,2]]"},
        {"[field,Price:[>=:5]]", "[include:[hitrecords][fulltext][highlight]]"},
        {"[headings,Chapter]", "[include:[hitrecords][fullheading]]"},
        {"[parents,Section:jurisdiction]", "[include:[hitrecords][fullheading]]"},
        {"appeal", "[include:[toc,2][heading][hitcount][branchinfo]]"},
        {"[or:estate law]", "[include:[hitrecords][fulltext]][sort:[relevance]]"},
    };
    for (const auto& [query, page] : kQueries) {
      tagSRVBINDER* binder = OpenBinder(query, {page});
      EXPECT_EQ(result, 0) << query << ' ' << error;
      // The failure has been reported already. Without a binder there are no pages to read, so the
      // query is left out of the list.
      if (result != 0) continue;
      const Strings found = Read(pages[0]);
      // The inner parentheses are needed: `query` is a plain character pointer, which can only be
      // joined to a std::string. The count also shows where the results of one query end.
      shown.push_back(query + (": " + std::to_string(found.size())));
      add(found);
      Srv_DestroyBinder(binder);
    }
    return shown;
  }

  static tagTAVOPTIMIZEOPTIONSA Options(uint32_t flags, uint32_t compression = 0, uint32_t table = 0) {
    tagTAVOPTIMIZEOPTIONSA options{};  // `size` remains 0, because some clients don't set it, either
    options.flags = flags;
    options.compression = compression;
    options.table = table;
    return options;
  }
};

TEST_F(OptimizeTest, CopiesShowAndFindTheSame) {
  const uint32_t seed = platform::GetTestSeed();
  // Adds the seed to each failure message, as the contents depend on it.
  SCOPED_TRACE(seed);
  Fill(600, seed);
  tagSRVTAV* const source = tav;
  const Strings expected = Show();
  // Taken after Show(), so that the comparison at the end of the test follows the same calls on
  // the source.
  const uint32_t before = version;
  const size_t count = Records().size();
  const auto size = std::filesystem::file_size("Law.tav");

  // Each copy is created from the previous one, so that texts are converted between all kinds of compression.
  const struct {
    const char* name;
    tagTAVOPTIMIZEOPTIONSA options;
  } kCopies[] = {
      {"Same.tav", Options(0)},
      {"Words.tav", Options(TAVOPTIMIZE_COMPRESSION, 2, 1)},
      {"Texts.tav", Options(TAVOPTIMIZE_COMPRESSION | TAVOPTIMIZE_RENUMBER, 2, 7)},
      {"Plain.tav", Options(TAVOPTIMIZE_COMPRESSION, 0)},
      {"Seed.tav", Options(TAVOPTIMIZE_COMPRESSION, 2)},
      {"Packed.tav", Options(TAVOPTIMIZE_COMPRESSION | TAVOPTIMIZE_RENUMBER, 1)},
  };
  // `tav` moves on to each copy, which becomes the source of the next one. Table 7 for Texts.tav
  // is out of range on purpose: ReadSettings() limits it to 2. Seed.tav changes the compression
  // from 0 to 2, so its texts have to be compressed again even though no table is requested.
  for (const auto& [name, options] : kCopies) {
    SCOPED_TRACE(name);
    ASSERT_EQ(Optimize(name, options), 0) << error;
    tav = Open(name);
    ASSERT_EQ(result, 0) << error;
    EXPECT_EQ(Confirm(tav), "");
    EXPECT_EQ(Show(), expected);
    // Without this flag, the copy takes over the compression of its source, and
    // options.compression is ignored.
    if (options.flags & TAVOPTIMIZE_COMPRESSION) {
      EXPECT_EQ(tav->infobase->GetCompression(), options.compression);
    }
    if (options.flags & TAVOPTIMIZE_RENUMBER) {
      uint32_t number = 0;
      // After renumbering, the positions must be the single numbers 1, 2, 3 and so on without
      // gaps, although Fill() has created positions of several numbers.
      for (const CBRecord& record : Records()) ASSERT_EQ(record.position, storage::CTumbler{++number});
    }
  }
  EXPECT_LT(std::filesystem::file_size("Same.tav"), size);
  EXPECT_LT(std::filesystem::file_size("Packed.tav"), std::filesystem::file_size("Plain.tav"));

  // The copy is an independent infobase, in which new records get unused IDs.
  const STAVID added = Append("A new law");
  // `tav` is still Packed.tav, the last copy. Saving it must not affect the source, which is
  // checked next.
  Commit(tav);
  EXPECT_EQ(Confirm(tav), "");
  EXPECT_EQ(Records().size(), count + 1);
  EXPECT_EQ(Records().front().id, added);
  tav = source;
  EXPECT_EQ(Show(), expected);
  EXPECT_EQ(version, before);
}

// Each picture is named after what refers to it. The others must not be in the copy, because they may come
// from a deleted confidential document.
TEST_F(OptimizeTest, LeavesOutPicturesFromDocumentsToWhichNothingRefers) {
  std::map<std::string, STAVID> ids;
  const auto getStoredName = [](const std::string& name) {
    constexpr char kChecksum[] = "0cc175b9-c0f1-b6a8-31c3-99e269772661";
    // "own file" is stored under the bare checksum, without a name in front of it. That is why it
    // is expected in the copy although nothing refers to it, unlike "secret".
    return name == "own file" ? kChecksum : name + "_" + kChecksum;
  };
  const auto addObject = [&](const char* className, const std::string& name, const std::string& content) {
    tagSRVOBJECT* object = nullptr;
    ASSERT_EQ(Srv_CreateObject(tav, className, getStoredName(name).c_str(), nullptr, &ids[name], &object,
                               &version, error),
              0)
        << error;
    Srv_WriteObject(object, content.data(), static_cast<uint32_t>(content.size()), &version, error);
    ASSERT_EQ(Srv_CloseObject(object, 1, error), 0) << error;
  };
  // With a null `object`, the property belongs to no object, as for the wallpaper below.
  const auto setProperty = [&](const STAVID* object, const char* name, const std::string& value) {
    ASSERT_EQ(Srv_WriteProperty(tav, object, object != nullptr, name, value.data(),
                                static_cast<uint32_t>(value.size()), &version, error),
              0)
        << error;
  };
  const char* const names[] = {"text", "link",    "popup",   "named popup", "wallpaper",
                               "area", "in area", "deleted", "secret",      "own file"};
  for (const std::string name : names) addObject("Brixa Objects", name, "content of " + name);
  addObject("Ole", "sheet", "content of sheet");
  // This value begins with the same words as the picture's content, so the search through the
  // copy's bytes at the end also finds a property that was left behind.
  setProperty(&ids["secret"], "OFN", "content of secret.png");
  const auto link = [&](const char* name) {
    return common::WriteLinkData({.type = common::LinkType::kObject, .id = ids[name]}).value();
  };
  // Returns record text with a picture, with a link to another one, and with a note that contains a third
  // one.
  const std::function<std::string(const char*, const char*, const char*)> write =
      [&](const char* shown, const char* linked, const char* inNote) {
        // The callback only receives the base structure. As the text is in a derived type, the
        // callback can get to it with a static_cast.
        struct Writer : tagTAVWRITE {
          std::string text;
        };
        Writer target{{[](tagTAVWRITE* self, const void* bytes, uint32_t count) {
                        static_cast<Writer*>(self)->text.append(static_cast<const char*>(bytes), count);
                        return 1;
                      }},
                      {}};
        common::CWriteSIF out(&target, nullptr, common::SifMode::kStored);
        out.WriteTxr(TXR_PICTURE, reinterpret_cast<uintptr_t>(&ids[shown]));
        if (linked) {
          const std::vector<uint8_t> data = link(linked);
          const tagTAVLINKA object = common::MakeLink(common::LinkType::kObject, data);
          out.WriteTxr(TXR_LINK, reinterpret_cast<uintptr_t>(&object));
        }
        if (inNote) {
          // `note` only points to these bytes, so `content` must exist until the note has been
          // written.
          const std::string content = write(inNote, nullptr, nullptr);
          tagTAVLINKA note = common::MakeLink(common::LinkType::kPopup, {});
          note.content = content.data();
          note.contentLength = static_cast<uint32_t>(content.size());
          out.WriteTxr(TXR_NOTE, reinterpret_cast<uintptr_t>(&note));
        }
        out.Finish();
        return target.text;
      };
  // Returns the stored link of a clickable area. Some programs omit the last byte of the link data, or store
  // zero bytes after names.
  const auto area = [](std::vector<uint8_t> data, const std::string& name) {
    // This is the omitted last byte. The size stored below is that of the shortened data.
    if (!data.empty()) data.pop_back();
    // The braces and parentheses differ in meaning: std::string{2, 0} is the two bytes 2 and 0,
    // while std::string(12, 0) is twelve zero bytes. The explicit lengths keep zero bytes that
    // would otherwise end the literals: "Object" with length 7 includes its terminator. An area
    // without data but with the name of "in area" stores the sizes 0 and 45, that is 8 characters,
    // the 36 of the checksum and the added zero byte. Each size is written as one byte, so it must
    // be below 256.
    return std::string{2, 0} + std::string(12, 0) + std::string("\7\0", 2) +
           std::string{static_cast<char>(data.size()), 0, 0, 0, static_cast<char>(name.size()), 0} +
           std::string("Object", 7) + std::string(data.begin(), data.end()) + name;
  };
  Append(write("text", "link", "popup"));
  // The picture itself remains in the source after its only record is deleted, so the copy has to
  // notice that nothing uses it any more.
  Destroy(tav, Append(write("deleted", nullptr, nullptr)));
  addObject("Named Popup", "gloss", write("named popup", nullptr, nullptr));
  STAVID wallpaper[2]{ids["wallpaper"], {}};
  setProperty(nullptr, "WPD", std::string(reinterpret_cast<const char*>(wallpaper), 20));
  // Forms a chain: the record shows "text", whose area links to "area" by ID, whose own area links
  // to "in area" by name. The last two are only kept if the links of pictures that are in use are
  // followed as well.
  for (const char* clickable : {"text", "area"}) setProperty(&ids[clickable], "HND", "HyperGraphic");
  setProperty(&ids["text"], "Hg2LinkData", area(link("area"), ""));
  setProperty(&ids["area"], "Hg2LinkData", area({}, getStoredName("in area") + '\0'));
  Commit(tav);

  ASSERT_EQ(Optimize("Copy.tav"), 0) << error;
  tav = Open("Copy.tav");
  EXPECT_EQ(Confirm(tav), "");
  Strings kept;
  // Code 0 means that the object was found. `kept` follows the order of `names`, on which
  // ElementsAre depends.
  for (const std::string name : names)
    if (Srv_GetObjectID(tav, "Brixa Objects", getStoredName(name).c_str(), &ids[name], &version, error) == 0)
      kept.push_back(name);
  EXPECT_THAT(kept, testing::ElementsAre("text", "link", "popup", "named popup", "wallpaper", "area",
                                         "in area", "own file"));
  std::ifstream file("Copy.tav", std::ios::binary);
  const std::string bytes{std::istreambuf_iterator(file), {}};
  // Shows that contents can be read directly in the file. Otherwise, the searches below would
  // succeed even if the pictures had been copied.
  EXPECT_NE(bytes.find("content of own file"), bytes.npos);
  for (const char* left : {"content of secret", "content of sheet"}) EXPECT_EQ(bytes.find(left), bytes.npos);
}

TEST_F(OptimizeTest, CopiesKeepTheWordRule) {
  for (const WordRule rule : {WordRule::kOlder, WordRule::kTypographic, WordRule::kWithParts}) {
    StoreWordRule(*tav->infobase, rule);
    Commit(tav);
    ASSERT_EQ(Optimize("Copy.tav"), 0) << error;
    tagSRVTAV* const copy = Open("Copy.tav");
    EXPECT_EQ(copy->infobase->GetLanguageInfo().GetWordRule(), rule);
    // The next round writes to the same path, and Copy() refuses a path that is open in this
    // program.
    Srv_CloseInfobase(copy);
  }
}

// To make it possible to update its index later, a copy must also contain the texts that haven't been indexed
// yet, and the old texts whose words are still in the index.
TEST_F(OptimizeTest, IndexOfACopyCanBeUpdated) {
  Fill(100, 1);
  // Without an index service, the following changes are saved but not indexed. Both copies are
  // made in this state, before the service is set again.
  GetServiceRegistry().index = nullptr;
  std::vector<STAVID> ids;
  for (const CBRecord& record : Records()) ids.push_back(record.id);
  // Of the indexes 0, 3, 6, 9 and so on, the odd ones are deleted and the even ones rewritten.
  // ids[1] isn't touched, so it can be rewritten in all three infobases later.
  for (size_t i = 0; i < ids.size(); i += 3) {
    if (i % 2)
      Destroy(tav, ids[i]);
    else
      (void)Rewrite(tav, ids[i], "new law");
  }
  Commit(tav);

  ASSERT_EQ(Optimize("Copy.tav", Options(TAVOPTIMIZE_RENUMBER | TAVOPTIMIZE_COMPRESSION, 2)), 0) << error;
  ASSERT_EQ(Optimize("Same.tav"), 0) << error;
  GetServiceRegistry().index = &GetIndexService();
  std::vector<Strings> shown;
  // The list is complete before the first round, so assigning to `tav` in the loop doesn't change
  // which infobases are visited.
  for (tagSRVTAV* each : {tav, Open("Copy.tav"), Open("Same.tav")}) {
    tav = each;
    Rewrite(tav, ids[1], "the last law");
    Commit(tav);
    EXPECT_EQ(Confirm(tav), "");
    shown.push_back(Show());
  }
  EXPECT_EQ(shown[1], shown[0]);
  EXPECT_EQ(shown[2], shown[0]);
}

TEST_F(OptimizeTest, CopiesFromAReadOnlyFolder) {
  Fill(20, 1);
  // If no lock file can be created, ExclusiveSourceAccess catches the exception and goes on,
  // unless others are editing the source.
  const ReadOnlyFolder folder;
  EXPECT_EQ(Optimize("Copy.tav"), 0) << error;
}

TEST_F(OptimizeTest, LeavesSourcesInNetworkFoldersUnchanged) {
  Commit(tav);
  Srv_CloseInfobase(tav);
  std::filesystem::create_directory("server");
  std::filesystem::rename("Law.tav", "server/Law.tav");
  const platform::TestNetworkFolder far("server", "far", "fuse.rclone");
  if (!far.IsPossible()) GTEST_SKIP() << "this user cannot mount";
  // Read before the infobase is opened and compared after it is closed, so that writes while
  // opening, optimizing or closing would all be noticed.
  const auto before = std::filesystem::last_write_time("server/Law.tav");
  tav = Open("far/Law.tav");
  EXPECT_EQ(Optimize("Copy.tav"), 0) << error;
  Srv_CloseInfobase(tav);
  EXPECT_EQ(std::filesystem::last_write_time("server/Law.tav"), before);
}

TEST_F(OptimizeTest, RejectsHarmfulRequests) {
  Fill(20, 1);
  tagSRVTAV* const law = tav;
  const auto expectFailure = [&](const char* path, int32_t code, const char* text, uint32_t flags = 0) {
    // A rejected call must neither create a file nor change the size of one that exists.
    const bool existed = std::filesystem::exists(path);
    const auto size = existed ? std::filesystem::file_size(path) : 0;
    EXPECT_EQ(Optimize(path, Options(flags)), code) << text;
    EXPECT_THAT(error, StartsWith(text));
    ASSERT_EQ(std::filesystem::exists(path), existed) << text;
    EXPECT_EQ(existed ? std::filesystem::file_size(path) : 0, size);
  };

  // Files that are open in this program or another one aren't overwritten.
  tagSRVTAV* other = CreateSaved("Other.tav");
  for (uint32_t flags : {0u, uint32_t{TAVOPTIMIZE_EXPORT}}) {
    // The copy needs a compression table, as an export without one fails for a different reason,
    // which the end of this test checks. Seed.tav is then both source and target.
    ASSERT_EQ(Optimize("Seed.tav", Options(TAVOPTIMIZE_COMPRESSION, 2, 1)), 0) << error;
    tav = Open("Seed.tav");
    expectFailure("Seed.tav", 1, "'Seed.tav' could not be opened.", flags);
    expectFailure("Other.tav", 1, "'Other.tav' could not be opened.", flags);
    Srv_CloseInfobase(tav);
    tav = law;
  }
  Srv_CloseInfobase(other);
  {
    // This file is opened outside the storage engine, so the search for open infobases in Copy()
    // doesn't find it. The attempt to open the target has to fail instead. The block closes the
    // file, after which the same path can be overwritten.
    platform::CFile program;
    ASSERT_EQ(program.TryOpen(platform::kOpenShared, "Other.tav"), 0);
    expectFailure("Other.tav", 1, "'Other.tav' could not be opened.");
  }
  EXPECT_EQ(Optimize("Other.tav"), 0) << error;

  // An infobase that is merely open for reading elsewhere doesn't prevent the optimization, but
  // one opened for editing does.
  tagSRVTAV* reader = Open("Law.tav");
  EXPECT_EQ(Optimize("Other.tav"), 0) << error;
  Srv_CloseInfobase(reader);
  tagSRVTAV* editor = Open("Law.tav", 2);
  ASSERT_EQ(result, 0) << error;
  expectFailure("New.tav", 1, "You need exclusive access to perform this operation");
  Srv_CloseInfobase(editor);

  // Unsaved changes give the source a working transaction other than that of its file, which
  // Copy() rejects.
  Append("not saved");
  expectFailure("New.tav", 1, "The infobase must be saved before calling this function.");
  Commit(tav);
  const tagTAVCREATEOPTIONSA asked = CreateOptions(TAVCREATE_SHADOW);
  tav = CreateSaved("Notes.sdw", &asked, law);
  expectFailure("New.tav", 1, "Unable to optimize a shadow file.");
  tav = law;
  expectFailure("New.tav", 5, "The go words table could not be loaded.", TAVOPTIMIZE_EXPORT);
}

TEST_F(OptimizeTest, ReportsProgressAndCanBeCanceled) {
  Fill(50, 1);
  struct Caller {
    Strings reports;
    int answer = 1;
    std::function<void()> react = [] {};
  };
  // Has no captures, so that it converts to a plain function pointer. Its state comes through
  // `user`.
  const TavProgressProc proc = [](void* user, uint32_t percent, const char* step) {
    Caller& caller = *static_cast<Caller*>(user);
    caller.reports.push_back(std::to_string(percent) + ' ' + step);
    caller.react();
    return caller.answer;
  };
  Caller caller;
  EXPECT_EQ(Optimize("Copy.tav", {}, proc, &caller), 0) << error;
  ASSERT_GE(caller.reports.size(), 2u);
  EXPECT_EQ(caller.reports.front(), "0 OPT: 000-000-000");
  EXPECT_EQ(caller.reports.back(), "100 OPT: 000-000-000");

  caller.answer = 0;
  EXPECT_EQ(Optimize("New.tav", {}, proc, &caller), 1);
  EXPECT_THAT(error, StartsWith("Process canceled at user's request."));
  EXPECT_FALSE(std::filesystem::exists("New.tav"));

  // If the source is changed during the optimization, these changes are kept. However, no copy is created,
  // because it would contain only some of them.
  caller.answer = 1;
  // Copy() checks for unsaved changes before it starts, and Finish() does so again before the copy
  // is saved. Both give the same message, so the result doesn't depend on which report makes the
  // change first.
  caller.react = [&] { Append("written meanwhile"); };
  EXPECT_EQ(Optimize("New.tav", {}, proc, &caller), 1);
  EXPECT_THAT(error, StartsWith("The infobase must be saved before calling this function."));
  EXPECT_FALSE(std::filesystem::exists("New.tav"));
  Commit(tav);
  EXPECT_EQ(Confirm(tav), "");
  EXPECT_THAT(GetTexts(tav), testing::Contains("written meanwhile"));
}

TEST_F(OptimizeTest, ProtectsTheCopyAsRequested) {
  tagTAVCREATEOPTIONSA asked = CreateOptions();
  asked.encryption = 2;
  std::strcpy(asked.passPhrase, "sesame");
  tav = CreateSaved("Secret.tav", &asked);
  // Without TAVOPTIMIZE_SECURITY, the copy keeps the protection of its source and can only be
  // opened with the same pass phrase.
  ASSERT_EQ(Optimize("Same.tav"), 0) << error;
  Open("Same.tav");
  EXPECT_EQ(result, 8);
  Open("Same.tav", 1, "sesame");
  EXPECT_EQ(result, 0) << error;

  // With this flag, the protection comes from the options alone. Encryption 0 gives a copy that
  // opens without a pass phrase, and "open" replaces "sesame".
  tagTAVOPTIMIZEOPTIONSA options = Options(TAVOPTIMIZE_SECURITY);
  ASSERT_EQ(Optimize("Free.tav", options), 0) << error;
  Open("Free.tav");
  EXPECT_EQ(result, 0) << error;
  options.encryption = 1;
  EXPECT_EQ(Optimize("Locked.tav", options), 1);
  EXPECT_FALSE(std::filesystem::exists("Locked.tav"));
  std::strcpy(options.passPhrase, "open");
  ASSERT_EQ(Optimize("Locked.tav", options), 0) << error;
  Open("Locked.tav", 1, "sesame");
  EXPECT_EQ(result, 8);
  Open("Locked.tav", 1, "open");
  EXPECT_EQ(result, 0) << error;
}

TEST_F(OptimizeTest, CompressionTableContainsFrequentStrings) {
  const std::string longWord(40, 'x');
  // "jurisdiction" occurs in all 30 records, "judge" in the 15 with an odd number, and the long
  // word in the 10 whose number is divisible by 3.
  for (int i = 0; i < 30; ++i)
    Append("jurisdiction of a " + std::string(i % 2 ? "judge " : "") + (i % 3 ? "" : longWord) + "\4#=-=#");
  Commit(tav);
  const auto makeTable = [&](uint32_t kind) {
    EXPECT_EQ(Optimize("Copy.tav", Options(TAVOPTIMIZE_COMPRESSION, 2, kind)), 0) << error;
    tagSRVTAV* const source = tav;
    tav = Open("Copy.tav");
    EXPECT_EQ(Optimize("table", Options(TAVOPTIMIZE_EXPORT)), 0) << error;
    // The copy is closed and the source restored because the next call overwrites Copy.tav and
    // must start from the original texts again.
    Srv_CloseInfobase(tav);
    tav = source;
    std::ifstream file("table", std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(file), {});
  };
  const std::string words = std::string(27, 'x') + " jurisdiction ";
  const std::string fromWords = makeTable(1);
  EXPECT_EQ(fromWords.size(), 2048u);
  EXPECT_THAT(fromWords, testing::EndsWith(words));
  EXPECT_THAT(fromWords, testing::HasSubstr("judge "));
  EXPECT_THAT(fromWords, testing::Not(testing::HasSubstr(" a ")));

  const std::string fromTexts = makeTable(2);
  EXPECT_EQ(fromTexts.size(), 2048u);
  // With kind 2, the words end at byte 1748, and the remaining 300 bytes hold strings from the
  // texts, such as the one that ends each record.
  EXPECT_THAT(fromTexts.substr(0, 1748), testing::EndsWith(words));
  EXPECT_THAT(fromTexts.substr(1748), testing::HasSubstr("\4#=-=#"));
}

}  // namespace
}  // namespace engine
