#include "engine/index/index_update.h"

#include <array>
#include <fstream>
#include <map>
#include <random>

#include "common/locale.h"
#include "common/record_text_iterator.h"
#include "common/registry_options.h"
#include "common/unique_id_compression.h"
#include "engine/model/fields_and_bookmarks.h"
#include "engine/model/heading_levels.h"
#include "engine/model/records.h"
#include "engine/model/session.h"
#include "engine/model/table_of_contents.h"
#include "engine/model/test_model.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"
#include "engine/storage/database_items/record_sets_merged_with_master.h"
#include "engine/storage/encoding/record_length_code.h"
#include "engine/storage/record_sets/test_sets.h"
#include "platform/test_seed.h"

namespace engine {
namespace {

using storage::CTumbler;
using storage::Set;

const char* const kWords[] = {"apple", "berry", "cherry", "damson", "elder", "fig", "grape"};

struct Record {
  std::vector<std::string> words;
  STAVID level{};
};

// Returns the code for the beginning of a field if `kind` is 0, or for its end if `kind` is 1.
std::string MakeFieldElement(const STAVID& field, char kind) {
  uint8_t id[common::kMaxCompressedId];
  const std::string ids(reinterpret_cast<char*>(id), common::Srv_CompressID(id, field) - id);
  return std::string{common::kSifField, kind, static_cast<char>(ids.size())} + ids;
}

class IndexUpdateTest : public ModelTest {
 protected:
  void SetUp() override {
    ModelTest::SetUp();
    GetServiceRegistry().index = &GetIndexService();
  }

  void Write(const STAVID& opened, const STAVID& after, const Record& record) {
    tagSRVRECORD* handle;
    if (IsNone(opened))
      result = Srv_CreateRecord(tav, nullptr, &after, nullptr, nullptr, &handle, &version, error);
    else
      result = Srv_OpenRecord(tav, nullptr, &opened, &handle, &version, error);
    ASSERT_EQ(result, 0) << error;
    std::string text;
    for (const std::string& word : record.words) text += word + ' ';
    ASSERT_EQ(Srv_WriteRecord(handle, text.data(), static_cast<uint32_t>(text.size()), &version, error), 0);
    STAVID id = opened;
    ASSERT_EQ(Srv_CloseRecord(handle, &record.level, &id, 1, error), 0) << error;
    records[id] = record;
    order.push_back(id);
  }

  // Updates the index. Cancels the update at progress report number `stopAt`, or not at all if `stopAt` is 0.
  int32_t Update(int stopAt = 0) {
    const auto progress = [](void* user, uint32_t, const char*) {
      return --*static_cast<int*>(user) ? 1 : 0;
    };
    return result = Srv_UpdateIndex(tav, progress, &stopAt, &version, error);
  }

  void Check() {
    CInfobase& infobase = *tav->infobase;
    storage::CTransaction& work = infobase.GetWorkingTransaction();
    std::map<std::string, std::map<CTumbler, std::vector<uint32_t>>> expected;
    std::map<STAVID, Set> ofLevel;
    const STAVID text = storage::NextId(infobase.GetTextField());
    const storage::RecordLengths lengths = storage::LoadRecordLengths(work, text);
    Set all;
    for (const auto& [id, record] : records) {
      const CTumbler position = GetRecord(infobase, id).position;
      all.Add(position);
      if (!IsNone(record.level)) ofLevel[record.level].Add(position);
      for (uint32_t i = 0; i < record.words.size(); ++i) expected[record.words[i]][position].push_back(i + 1);
      const auto length = static_cast<uint32_t>(record.words.size() + 1);
      ASSERT_EQ(lengths.GetRecordLength(position), storage::TwoToLog2_53(storage::Log2_53(length)));
    }
    ASSERT_EQ(MergeSet(work, storage::CBContainer::KeyForId(text)), all);
    Set headings;
    for (const storage::CBLevel& level : infobase.Get<LevelList>().GetLevels()) {
      const STAVID id = storage::NextId(level.id);
      if (!IsNone(level.id)) {
        ASSERT_EQ(MergeSet(work, storage::CBContainer::KeyForId(id)), ofLevel[level.id]);
      }
      headings = Union(headings, ofLevel[level.id]);
      ASSERT_EQ(MergeSet(work, storage::CBContainer::KeyForId(storage::NextId(id))), headings);
    }
    for (const std::string word : kWords) {
      const std::vector<uint8_t> key = infobase.GetLanguageInfo().MakeSortKey(word);
      const storage::CSmartSet found = MergeSet(
          work, storage::CBTextTerm::KeyForTerm(infobase.GetTextField(), std::string(key.begin(), key.end())),
          storage::HitData{true, true});
      std::map<CTumbler, std::vector<uint32_t>> hits;
      storage::OffsetReader places(found.Offsets());
      storage::FreqReader frequency(found.Frequencies());
      for (uint32_t i = 0; i < found.GetCount(); ++i) {
        const auto at = places.GetOffsets(i);
        hits[found.At(i)] = {at.begin(), at.end()};
        ASSERT_EQ(frequency.GetFrequency(i), at.size());
      }
      ASSERT_EQ(hits, expected[word]) << word;
    }
  }

  Record MakeRecord(std::mt19937& random, uint32_t maxWords) {
    Record record;
    for (uint32_t i = random() % (maxWords + 1); i > 0; --i)
      record.words.push_back(kWords[random() % std::size(kWords)]);
    return record;
  }

  tagSRVTAV* tav = nullptr;
  std::map<STAVID, Record> records;
  std::vector<STAVID> order;  // in the order in which the records were written
};

// Creates, changes and deletes records at random, in new and in saved infobases. The index is updated and
// saved in between, and some updates are canceled. After each successful update, the index must contain
// exactly the words of the records.
TEST_F(IndexUpdateTest, ContainsAllWordsOfRecords) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  for (int session = 0; session < 6; ++session) {
    std::mt19937 random(seed + session);
    records.clear();
    order.clear();
    tav = Create("Law" + std::to_string(session) + ".tav");
    ASSERT_EQ(result, 0) << error;
    std::vector<STAVID> levels{STAVID{}};
    auto saved = records;
    for (int step = 0; step < 60; ++step) {
      Record record{{}, levels[random() % levels.size()]};
      for (uint32_t i = random() % 6; i > 0; --i)
        record.words.push_back(kWords[random() % std::size(kWords)]);
      auto any = records.begin();
      if (!records.empty()) std::advance(any, random() % records.size());
      const uint32_t action = random() % 16;
      if (action < 7 || records.empty()) {
        Write({}, records.empty() || random() % 5 == 0 ? STAVID{} : any->first, record);
      } else if (action < 9) {
        Write(any->first, {}, record);
      } else if (action < 11) {
        ASSERT_EQ(Srv_DestroyRecord(tav, nullptr, &any->first, &version, error), 0) << error;
        records.erase(any);
      } else if (action < 12) {
        Update(1 + static_cast<int>(random() % 30));
        if (result != 0) {
          ASSERT_THAT(error, testing::HasSubstr("canceled"));
          ASSERT_EQ(Update(), 0) << error;
        }
        Check();
      } else if (action < 14) {
        ASSERT_EQ(Update(), 0) << error;
        Check();
      } else if (action < 15 && step > 20) {
        Commit(tav);
        saved = records;
        Check();
      } else if (action == 15 && levels.size() < 4) {
        const std::string name = "Level " + std::to_string(levels.size());
        CInfobase& infobase = *tav->infobase;
        infobase.PrepareExclusiveOperation();
        levels.push_back(InsertLevel(infobase, name, infobase.Get<LevelList>().GetLevels().back().name, {}));
      }
      if (HasFatalFailure()) return;
    }
    Commit(tav);
    Check();
    if (HasFatalFailure()) return;
    Srv_CloseInfobase(tav);
    tav = Open("Law" + std::to_string(session) + ".tav");
    Check();
    if (HasFatalFailure()) return;
    Srv_CloseInfobase(tav);
  }
}

// The first update has very little memory, so it passes many small batches to all threads, and uses a
// temporary file. Later saves change large sets that are already stored.
TEST_F(IndexUpdateTest, IsCorrectAfterManySmallSaves) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  for (const auto& [name, text] :
       {std::pair("ReservedMem", "99999999"), {"TempPath", "."}, {"IndexLog", "1"}})
    ASSERT_TRUE(common::WriteOption(common::kBothRoots, "Software\\Brixa\\4\\Server\\Index", name, text));
  tav = Create("Law.tav");
  for (int i = 0; i < 6000; ++i) Write({}, order.empty() ? STAVID{} : order.back(), MakeRecord(random, 9));
  Commit(tav);
  EXPECT_EQ(std::filesystem::file_size("ndxl0000.txt"),
            strlen("Session Started\nStart Writing Terms\nDONE!!\n"));
  const auto change = [&] {
    const STAVID any = order[random() % order.size()];
    if (!records.contains(any)) return;
    switch (random() % 4) {
      case 0:
        Write({}, any, MakeRecord(random, 9));
        // Write the same text again before the new record is saved for the first time.
        if (random() % 2) Write(order.back(), {}, records[order.back()]);
        break;
      case 1:
        Write(any, {}, MakeRecord(random, 9));
        break;
      case 2: {  // a small change, after which most words keep their positions
        Record changed = records[any];
        changed.words.push_back(kWords[random() % std::size(kWords)]);
        changed.words[random() % changed.words.size()] = kWords[random() % std::size(kWords)];
        Write(any, {}, changed);
        break;
      }
      default:
        ASSERT_EQ(Srv_DestroyRecord(tav, nullptr, &any, &version, error), 0) << error;
        records.erase(any);
    }
  };
  for (int save = 0; save < 60 && !HasFailure(); ++save) {
    for (int changes = std::array{1, 12, 40, 500}[random() % 4]; changes > 0; --changes) change();
    if (save % 3 == 0) {  // if a save fails, its changes are saved next time
      const FailingDisk disk(static_cast<int>(random() % 100), 1);
      Srv_Commit(tav, nullptr, nullptr, &version, error);
    } else {
      Commit(tav);
    }
    if (save % 15 == 0) {
      Update();  // if the save failed, the index may be out of date
      Check();
    }
  }
  Commit(tav);
  Check();
}

// A save must write only the parts of the index that have changed. Otherwise, saving ten records would write
// the entire index of a large infobase.
TEST_F(IndexUpdateTest, SaveWritesOnlyPagesNearChanges) {
  std::mt19937 random(1);
  tav = Create("Law.tav");
  for (int i = 0; i < 60000; ++i) Write({}, order.empty() ? STAVID{} : order.back(), MakeRecord(random, 9));
  Commit(tav);
  const auto read = [] {
    std::ifstream file("Law.tav", std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(file), {});
  };
  std::string before = read();
  for (const int changed : {8, 10, 40}) {
    const size_t first = random() % (order.size() / 2);
    for (int i = 0; i < changed; ++i) Write(order[first + i], {}, MakeRecord(random, 9));
    Commit(tav);
    const std::string now = read();
    before.resize(std::max(before.size(), now.size()));
    size_t written = 0;
    for (size_t at = 0; at < now.size(); at += 4096) written += before.compare(at, 4096, now, at, 4096) != 0;
    EXPECT_LT(written, before.size() / 4096 / 10) << changed;
    before = now;
  }
  Check();
}

// During an update, the client must not be able to write records in its progress callback, because they would
// be missing from the index.
TEST_F(IndexUpdateTest, RejectsChangesDuringUpdate) {
  tav = Create("Law.tav");
  Write({}, {}, {{"fig"}, {}});
  const TavProgressProc write = [](void* user, uint32_t, const char*) -> int32_t {
    char inner[SRV_ERROR_SIZE];
    tagSRVRECORD* record;
    return Srv_CreateRecord(static_cast<tagSRVTAV*>(user), nullptr, nullptr, nullptr, nullptr, &record,
                            nullptr, inner) == TAV_REFUSED;
  };
  ASSERT_EQ(Srv_UpdateIndex(tav, write, tav, &version, error), 0) << error;
  Write({}, {}, {{"fig"}, {}});
  ASSERT_EQ(Update(), 0) << error;
  Check();
}

// Headings can be found by their path, whether or not the index contains the texts of headings.
TEST_F(IndexUpdateTest, PathsWorkWithoutIndexOfHeadings) {
  for (const uint32_t flags : {uint32_t{0}, uint32_t{TAVCREATE_HEADINGS}}) {
    const tagTAVCREATEOPTIONSA options = CreateOptions(flags);
    common::SetMessageLocale(0x407);  // a German infobase
    tav = Create("Law" + std::to_string(flags) + ".tav", &options);
    common::SetMessageLocale(0x409);
    CInfobase& infobase = *tav->infobase;
    const std::string lowest = GetLevelName(infobase, {});
    const STAVID chapter = InsertLevel(infobase, "Chapter", lowest, {});
    const STAVID section = InsertLevel(infobase, "Section", lowest, {});
    const auto add = [&](const std::string& heading, const STAVID& level) {
      Write({}, order.empty() ? STAVID{} : order.back(), {{'\7' + heading + '\7', "fig"}, level});
    };
    order.clear();
    for (const char* heading : {"Fig tree", "Plum tree", "Fig tree"}) add(heading, chapter);
    add("Plum tree", section);
    add("Gro\337e Feige", chapter);
    add("Grosse Feige", chapter);
    add("Grosse Feigen", chapter);
    std::string longOne;
    for (int i = 100; i < 140; ++i) longOne += std::to_string(i) + ", ";
    add(longOne, chapter);
    Commit(tav);
    EXPECT_EQ(FindHeadingsByPath(infobase, chapter, "Fig*").GetCount(), 2u);
    EXPECT_EQ(FindHeadingId(infobase, "plum tree"), order[1]);
    EXPECT_EQ(FindHeadingId(infobase, "fig tree\1plum tree"), order[3]);
    EXPECT_THROW(FindHeadingId(infobase, "plum tree\1plum tree"), common::CException);
    for (const char* spelling : {"grosse feige", "gro\337e feige", "gross* feige", "gro\337* feige"})
      EXPECT_EQ(FindHeadingsByPath(infobase, chapter, spelling).GetCount(), 2u) << spelling;
    EXPECT_EQ(FindHeadingId(infobase, "grosse feige"), order[5]) << "as it is written, if there is one";
    EXPECT_EQ(FindHeadingId(infobase, "gro\337e feigen"), order[6]);
    for (const size_t length : {longOne.size(), size_t{127}}) {
      // Search for the complete heading, and for the part of it that lists show.
      const std::string text = longOne.substr(0, length);
      EXPECT_EQ(FindHeadingId(infobase, text), order[7]);
      EXPECT_EQ(FindHeadingsByPath(infobase, chapter, text).GetCount(), 1u);
    }
  }
}

// If the beginning and end of a field are indexed (kIndexTags), queries find its words by searching all text
// between these two positions. For the field itself, the index therefore stores only how many records contain
// each word.
TEST_F(IndexUpdateTest, CountsRecordsOfWordsInField) {
  tav = Create("Law.tav");
  CInfobase& infobase = *tav->infobase;
  infobase.PrepareWriteOperation();
  const STAVID field =
      DefineField(infobase, {.name = "Fruit", .indexOptions = kIndexWords | kIndexInOuterField | kIndexTags});
  const auto count = [&](const std::string& word) {
    const std::vector<uint8_t> key = infobase.GetLanguageInfo().MakeSortKey(word);
    const auto term =
        storage::Retrieve(infobase.GetWorkingTransaction(),
                          storage::CBTextTerm::KeyForTerm(field, std::string(key.begin(), key.end())));
    return term ? term->count : 0;
  };
  for (uint32_t save = 1; save <= 3; ++save) {
    Write({}, {}, {{MakeFieldElement(field, 0) + "fig fig" + MakeFieldElement(field, 1)}, {}});
    Commit(tav);
    EXPECT_EQ(count("fig"), save);
  }
}

// As long as the field exists, the code for its beginning splits "plumtree" into two words. After the field
// has been deleted, "plumtree" is a single word in a changed record, and the words after it have different
// positions.
TEST_F(IndexUpdateTest, UpdatesPositionsAfterFieldWasDeleted) {
  tav = Create("Law.tav");
  CInfobase& infobase = *tav->infobase;
  const STAVID field =
      DefineField(infobase, {.name = "Fruit", .indexOptions = kIndexWords | kIndexInOuterField});
  const std::string plum = "plum" + MakeFieldElement(field, 0) + "tree" + MakeFieldElement(field, 1);
  Write({}, {}, {{plum, "apple", "berry"}, {}});
  Commit(tav);
  infobase.PrepareWriteOperation();
  DeleteField(infobase, "Fruit", kFieldClass);
  Commit(tav);
  Write(order.back(), {}, {{plum, "apple", "cherry"}, {}});
  Commit(tav);
  Check();
}

}  // namespace
}  // namespace engine
