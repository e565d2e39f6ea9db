/*
 * Checks record lengths that are looked up through a chain of layers against plain maps filled
 * from the same random data. The first layer in the chain has precedence over the later ones. Each
 * seed builds its own chain and then tests single records, sections between two positions and a
 * selection of records. A second test covers an empty chain.
 */
#include "engine/storage/record_sets/record_lengths_for_ranking.h"

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>

#include "engine/storage/encoding/record_length_code.h"

namespace storage {
namespace {

// An infobase, a shadow and the unsaved changes in the shadow contain random records. The lengths are
// compared with those from a simple search in all three layers.
TEST(RecordLengths, ComeFromUppermostLayerWithRecord) {
  for (uint32_t seed = 1; seed <= 20; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    auto position = [&] {
      return CTumbler{static_cast<uint32_t>(random() % 90 + 1), static_cast<uint32_t>(random() % 30 + 1)};
    };
    std::vector<StoredLengths> chain(3);
    std::map<CTumbler, uint32_t> shown;
    std::set<CTumbler> hidden;
    for (StoredLengths& layer : chain) {
      // The map keeps one code per position and is read in increasing order, so the code at index
      // i belongs to the record with ordinal i in `layer.records`.
      std::map<CTumbler, uint8_t> own;
      for (int i = 0; i < 500; ++i) own[position()] = static_cast<uint8_t>(random() % 100);
      for (const auto& [record, code] : own) {
        layer.records.Add(record);
        layer.codes.push_back(code);
        layer.changedRecords.Add(record);
        if (!hidden.count(record)) shown[record] = TwoToLog2_53(code);
      }
      for (int i = 0; i < 50; ++i) layer.changedRecords.Add(position());  // deleted in this layer
      // `hidden` grows only after the layer's own records have been handled. A layer therefore
      // hides records in later layers, but not its own, even if a random deletion hits one of
      // them.
      for (uint32_t i = 0; i < layer.changedRecords.GetCount(); ++i)
        hidden.insert(layer.changedRecords.At(i));
    }
    RecordLengths lengths(chain);
    for (int i = 0; i < 500; ++i) {
      CTumbler from = position(), to = position();
      auto record = shown.find(from);
      EXPECT_EQ(lengths.GetRecordLength(from), record == shown.end() ? 0 : record->second);
      uint32_t sum = 0, expected = 0, count;
      for (const auto& [at, length] : shown)
        if (from <= at && at < to) sum += length, ++expected;
      uint32_t length = lengths.GetSectionLength(from, to, count);
      EXPECT_EQ(count, expected);
      // A section length is rounded once, by encoding and decoding the exact sum.
      EXPECT_EQ(length, expected ? TwoToLog2_53(Log2_53(sum)) : 0);
    }

    Set records;
    for (int i = 0; i < 50; ++i) records.Add(position());
    const SelectedLengths some = lengths.GetSelectedLengths(records);
    uint32_t count;
    // The total covers the whole chain, not only the selected records.
    EXPECT_EQ(some.total, lengths.GetSectionLength({}, CTumbler::AfterAllRecords(), count));
    EXPECT_EQ(some.count, count);
    for (uint32_t i = 0; i < records.GetCount(); ++i)
      EXPECT_EQ(some.lengths[i], lengths.GetRecordLength(records.At(i)));
  }
}

TEST(RecordLengths, AreZeroWithoutRecords) {
  RecordLengths lengths({});
  // Starts at a value other than 0, so that the test notices if the count isn't written.
  uint32_t count = 7;
  EXPECT_EQ(lengths.GetRecordLength({1}), 0u);
  EXPECT_EQ(lengths.GetSectionLength({1}, {2}, count), 0u);
  EXPECT_EQ(count, 0u);
}

}  // namespace
}  // namespace storage
