// Randomly changes texts that contain fields. Some of these fields have the flag kIndexLeftOutOfText, so
// their words are not indexed as part of the normal text. After each save, the index must contain the same
// words as if it had been created from scratch.
#include <map>
#include <random>
#include <set>
#include <sstream>

#include "common/record_text_iterator.h"
#include "common/unique_id_compression.h"
#include "engine/index/index_update.h"
#include "engine/model/field_definition_cache.h"
#include "engine/model/test_records.h"
#include "engine/storage/database_items/record_sets_merged_with_master.h"
#include "engine/storage/record_sets/term_hits.h"
#include "engine/storage/record_sets/test_sets.h"
#include "platform/test_seed.h"

namespace engine {
namespace {

using Index = std::map<std::pair<STAVID, std::string>, std::map<storage::CTumbler, std::set<uint32_t>>>;

std::string Describe(const Index& index) {
  std::ostringstream text;
  for (const auto& [term, records] : index) {
    text << term.first.serial << ' ' << term.second;
    for (const auto& [record, places] : records) {
      storage::PrintTo(record, &(text << ' '));
      for (const uint32_t place : places) text << place << ',';
    }
    text << '\n';
  }
  return text.str();
}

// Collects the words and values of texts in the same form as the index.
struct Words : ParseInfo {
  void Term(common::Bytes key, const TextPosition& place, uint32_t flags, const STAVID* field) override {
    if (flags & kFieldHasTags || (field && *field == tagField)) return;  // skip tags and fields with tags
    const std::string word(key.begin(), key.end());
    index[{field ? *field : textField, word}][record].insert(flags & kHasPosition ? place.word : 0);
  }

  STAVID textField, tagField;
  storage::CTumbler record;
  Index index;
};

// The field definitions, but with the flag kIndexLeftOutOfText only for the fields in `leftOut`. This set is
// empty to simulate an older program, which doesn't know the flag.
struct Fields : FieldSource {
  Fields(FieldSource& fields, const std::set<STAVID>& leftOut) : fields(fields), leftOut(leftOut) {}
  std::optional<FieldDefinition> FindField(const STAVID& id) override {
    auto field = fields.FindField(id);
    if (field) field->options &= static_cast<uint16_t>(~kIndexLeftOutOfText);
    if (field && leftOut.contains(id)) field->options |= kIndexLeftOutOfText;
    return field;
  }
  FieldSource& fields;
  const std::set<STAVID> leftOut;
};

class LeftOutTextTest : public RecordsTest {
 protected:
  struct Record {
    std::string text;
    bool isIndexedByOlderProgram = false;
  };

  void SetUp() override {
    RecordsTest::SetUp();
    GetServiceRegistry().index = &GetIndexService();
  }

  STAVID Define(const std::string& name, uint32_t options) {
    const Format format;
    STAVID id{};
    EXPECT_EQ(Srv_AddField(tav, name.c_str(), kTextType, options, &format.character, 0, nullptr, &id,
                           &version, error),
              0)
        << error;
    return id;
  }

  static std::string MakeCode(const STAVID& field, char kind) {
    uint8_t id[common::kMaxCompressedId];
    const std::string ids(reinterpret_cast<char*>(id), common::Srv_CompressID(id, field) - id);
    return std::string{common::kSifField, kind, static_cast<char>(ids.size())} + ids;
  }
  std::string MakeText() {
    std::string text;
    for (size_t left = random() % 12; left > 0; --left) {
      text += static_cast<char>('a' + random() % 6);
      text += "' "[random() % 4 > 0];  // some words are joined with an apostrophe
      if (text.back() != ' ' || random() % 2) continue;
      const bool isInWord = random() % 4 == 0;
      if (isInWord) text.pop_back();
      text += MakeCode(fields[random() % fields.size()], random() % 2);
      if (isInWord) text += "g ";
    }
    return text;
  }

  // Changes some records. A small change leaves most words at their positions.
  void ChangeRecords() {
    for (size_t changes = 1 + random() % 4; changes > 0; --changes) {
      auto any = records.begin();
      if (!records.empty()) std::advance(any, random() % records.size());
      const uint32_t action = records.size() < 20 ? 0 : random() % 8;
      if (action == 0) {
        const std::string text = MakeText();
        records[Write(tav, {}, text)] = {text, isOlderProgram};
      } else if (action == 1) {
        Destroy(tav, any->first);
        records.erase(any);
      } else {
        std::string& text = any->second.text;
        // Remove a field code, add one, or replace the whole text.
        const size_t code = text.find(common::kSifField);
        if (action < 4 && code != text.npos)
          text.erase(code, 3 + static_cast<size_t>(text[code + 2]));
        else if (action < 6)
          text = MakeCode(fields[random() % fields.size()], 0) + text;
        else
          text = MakeText();
        any->second.isIndexedByOlderProgram = isOlderProgram;
        Rewrite(tav, any->first, text);
      }
      ASSERT_EQ(result, 0) << error;
    }
  }

  // Simulates an older program, which doesn't know the flag kIndexLeftOutOfText, by removing this flag from
  // the fields. If `toOlder` is false, restores the flag.
  void SwitchProgram(bool toOlder) {
    isOlderProgram = toOlder;
    CInfobase& infobase = *tav->infobase;
    infobase.PrepareWriteOperation();
    for (const STAVID& id : leftOut) {
      auto field = storage::RetrieveAll(infobase.GetWorkingTransaction(), storage::CBField::KeyForId(id));
      ASSERT_TRUE(field);
      field->indexOptions ^= kIndexLeftOutOfText;
      storage::Store(infobase.GetWorkingTransaction(), *field);
    }
    infobase.Get<FieldDefinitions>().ClearCache();
  }

  void Check() {
    CInfobase& infobase = *tav->infobase;
    storage::CTransaction& work = infobase.GetWorkingTransaction();
    Words expected;
    expected.textField = infobase.GetTextField();
    expected.tagField = infobase.GetTagField();
    ParsedInfobase parsed = GetParsedInfobase(infobase);
    Fields olderFields(*parsed.fields, {}), currentFields(*parsed.fields, leftOut);
    parsed.fields = &currentFields;
    ParseSif parser(&expected, parsed);
    parsed.fields = &olderFields;
    ParseSif olderParser(&expected, parsed);
    for (const auto& [id, record] : records) {
      expected.record = GetPosition(tav, id);
      ParseSif& used = record.isIndexedByOlderProgram ? olderParser : parser;
      used.newRecord();
      used.writeRecord({reinterpret_cast<const uint8_t*>(record.text.data()), record.text.size()});
      used.closeRecord();
    }
    Index index;
    for (const storage::CBTextTerm& term : storage::AllItems<storage::CBTextTerm>(work)) {
      // The index may still contain the words of deleted fields.
      if (term.field == expected.tagField || !currentFields.FindField(term.field)) continue;
      const storage::CSmartSet hits = MergeSet(work, storage::CBTextTerm::KeyForTerm(term.field, term.word),
                                               storage::HitData{true, true});
      storage::OffsetReader places(hits.Offsets());
      for (uint32_t i = 0; i < hits.GetCount(); ++i) {
        const auto at = places.GetOffsets(i);
        index[{term.field, term.word}][hits.At(i)] = {at.begin(), at.end()};
      }
    }
    ASSERT_EQ(Describe(index), Describe(expected.index));
  }

  void ChangeAndSave(int saveCount) {
    for (int save = 0; save < saveCount && !HasFatalFailure(); ++save) {
      ChangeRecords();
      Commit(tav);
      Check();
    }
  }

  std::mt19937 random;
  tagSRVTAV* tav = nullptr;
  std::vector<STAVID> fields;
  std::set<STAVID> leftOut;  // fields with the flag kIndexLeftOutOfText
  std::map<STAVID, Record> records;
  bool isOlderProgram = false;
};

TEST_F(LeftOutTextTest, IndexIsTheSameAsNewOne) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  random.seed(seed);
  const tagTAVCREATEOPTIONSA phrases = CreateOptions(TAVCREATE_PHRASES);
  tav = Create("Law.tav", &phrases);
  ASSERT_EQ(result, 0) << error;
  leftOut = {Define("Words", kIndexWords | kIndexPositions), Define("Value", kIndexValue), Define("None", 0)};
  fields.assign(leftOut.begin(), leftOut.end());
  fields.push_back(Define("Outer", kIndexWords | kIndexInOuterField));
  fields.push_back(Define("Tags", kIndexTags));
  ChangeAndSave(20);
  for (int round = 0; round < 3 && !HasFatalFailure(); ++round) {
    SwitchProgram(true);
    ChangeAndSave(10);
    SwitchProgram(false);
    ChangeAndSave(10);
  }
  Srv_CloseInfobase(tav);
  if (HasFatalFailure()) return;

  // Changes in a shadow don't affect the master.
  tav = Open("Law.tav");
  const auto mastersRecords = records;
  tagSRVTAV* const master = tav;
  const tagTAVCREATEOPTIONSA shadow = CreateOptions(TAVCREATE_SHADOW);
  tav = Create("Law.sdw", &shadow, master);
  ASSERT_EQ(result, 0) << error;
  fields.push_back(Define("Own", kIndexWords | kIndexPositions));
  leftOut.insert(fields.back());
  ChangeAndSave(30);
  Srv_CloseInfobase(tav);
  if (HasFatalFailure()) return;

  tav = master;
  records = mastersRecords;
  Check();
  Srv_CloseInfobase(master);
  tav = Open("Law.tav", 2);
  // When a field is deleted, its content becomes ordinary text.
  for (const char* name : {"Value", "Words", "None"}) {
    STAVID id;
    ASSERT_EQ(Srv_RemoveItem(tav, SRV_FIELD, name, &id, &version, error), 0) << error;
    for (auto& [record, data] : records)
      if (data.text.find(MakeCode(id, 0)) != std::string::npos) data.isIndexedByOlderProgram = false;
    ChangeAndSave(3);
  }
  EXPECT_EQ(Confirm(tav), "");
  Srv_CloseInfobase(tav);
}

// To hide a word in the master's index, a shadow stores an entry without records. Lists of words still show
// this entry, so it must not be created for words that aren't indexed as part of the master's normal text.
TEST_F(LeftOutTextTest, ShadowListsOnlyWordsOfTheText) {
  tagSRVTAV* const master = tav = Create("Law.tav");
  const STAVID note = Define("Note", kIndexWords);
  const std::string text = "fig " + MakeCode(note, 0) + "plum" + MakeCode(note, 1);
  const STAVID record = Write(tav, {}, text);
  Commit(tav);
  const tagTAVCREATEOPTIONSA shadow = CreateOptions(TAVCREATE_SHADOW);
  tav = Create("Law.sdw", &shadow, master);
  Rewrite(tav, record, "tree " + text);
  Commit(tav);
  CInfobase& infobase = *tav->infobase;
  std::vector<std::string> words;
  for (const auto& term : storage::AllItems<storage::CBTextTerm>(infobase.GetWorkingTransaction()))
    if (term.field == infobase.GetTextField())
      words.push_back(infobase.GetLanguageInfo().MakeTextFromKey(
          {reinterpret_cast<const uint8_t*>(term.word.data()), term.word.size()}));
  EXPECT_THAT(words, testing::ElementsAre("fig", "tree"));
  Srv_CloseInfobase(tav);
  Srv_CloseInfobase(master);
}

// Saving a shadow must work even if the master can't be read to find out which of its words to hide.
TEST_F(LeftOutTextTest, ShadowCanBeSavedAfterMasterWasReplaced) {
  Srv_CloseInfobase(CreateSaved("Rebuilt.tav"));
  tav = Create("Law.tav");
  const STAVID record = Write(tav, {}, "fig");
  Commit(tav);
  Srv_CloseInfobase(tav);
  tagSRVTAV* const master = Open("Law.tav");
  const tagTAVCREATEOPTIONSA shadow = CreateOptions(TAVCREATE_SHADOW);
  tav = Create("Law.sdw", &shadow, master);
  Commit(tav);
  Rewrite(tav, record, "note");
  std::filesystem::copy("Rebuilt.tav", "Law.tav", std::filesystem::copy_options::overwrite_existing);
  Commit(tav);
  Srv_CloseInfobase(tav);
  Srv_CloseInfobase(master);
}

}  // namespace
}  // namespace engine
