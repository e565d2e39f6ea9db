/*
 * Packs 300 random records into a `DiskBackedRecordList` and compares what comes back with the
 * originals, first with a normal disk and then while file operations fail. In the second pass, a
 * file journal returns the errors, so the list must keep the affected data in memory and still
 * return the same records.
 */
#include "controls/document/editor/disk_backed_record_list.h"

#include <gtest/gtest.h>

#include "controls/document/changes/table_of_contents_text_marking.h"
#include "controls/document/testing/markup.h"
#include "controls/document/testing/record_description.h"

namespace document {
namespace {

// Simulates a full disk: creating the first file fails, and so do some of the writes.
class FullDisk : public platform::FileJournal {
 public:
  FullDisk() { platform::SetFileJournal(this); }
  ~FullDisk() override { platform::SetFileJournal(nullptr); }

  // Creating and writing share one counter. Creating a file fails if it is the very first call,
  // and a write fails if it brings the count to a multiple of 40, so one list sees both successful
  // and failed operations.
  int OnCreate(const std::string&) override { return ++calls_ == 1 ? platform::kDiskFull : 0; }
  int OnWrite(const std::string&, uint64_t, const void*, size_t) override {
    return ++calls_ % 40 == 0 ? platform::kDiskFull : 0;
  }

 private:
  int calls_ = 0;
};

TEST(PackedRecordsTest, RestoresRecordsEvenIfDiskIsFull) {
  std::mt19937 random(1);
  std::vector<Record> records;
  while (records.size() < 300) {
    std::string markup = (random() % 2 ? "{level 7}{tagged}" : "{reconciled}") + MakeRandomMarkup(random);
    for (uint32_t comments = records.size() == 20 ? 60 : random() % 2; comments > 0; --comments)
      markup += "{comment " + std::string(30000, 'x') + "}";
    Record& record = records.emplace_back(*ParseStoredText(MakeStoredText(markup)));
    record.id = {.serial = static_cast<uint32_t>(records.size())};
    record.version = random();
  }
  for (const bool isFull : {false, true}) {
    // Declared before `packed`, so that the journal is still set when the list is destroyed.
    std::optional<FullDisk> disk;
    if (isFull) disk.emplace();
    DiskBackedRecordList packed;
    for (const Record& record : records) packed.Add(record);
    ASSERT_EQ(packed.size(), records.size());
    const auto compare = [&](size_t index) {
      const Record &before = records[index], after = packed.GetRecord(index);
      ASSERT_EQ(DescribeRecord(after), DescribeRecord(WithNormalizedHeading(before))) << index;
      ASSERT_EQ(after.version, before.version) << index;
      ASSERT_EQ(after.id, before.id) << index;
      ASSERT_EQ(packed.IdAt(index), before.id) << index;
    };
    for (size_t index = 0; index < records.size(); ++index) compare(index);
    for (int i = 0; i < 100; ++i) compare(random() % records.size());
  }
}

}  // namespace
}  // namespace document
