/*
 * Checks the stored form of two kinds of set, one with a frequency for each member and one with a
 * list of offsets for each member. Sets are filled, encoded, decoded and read back, and the
 * results are compared with plain vectors that serve as the model. Byte splices that change an
 * encoded frequency set are checked against a set encoded from scratch. The random generators have
 * fixed seeds, so a failure can be repeated.
 */
#include "engine/storage/record_sets/term_hits.h"

#include <gtest/gtest.h>

#include <random>

namespace storage {
namespace {

using Numbers = std::vector<uint32_t>;
using Stored = std::vector<uint8_t>;

TEST(Hits, HaveDocumentedStoredForm) {
  auto frequencies = [](const Numbers& numbers) {
    CFreqSet set;
    for (uint32_t number : numbers) set.Append(number);
    return set.Encode();
  };
  // The low half of a byte comes first. After a value, the half-bytes 0 and n stand for n + 2
  // repeats, so 1, 1, 1, 1, 2 becomes 1, 0, 1, 2.
  EXPECT_EQ(frequencies({1, 1, 1, 1, 2}), (Stored{0x01, 0x21}));
  EXPECT_EQ(frequencies({1, 1}), (Stored{0x11}));
  EXPECT_EQ(frequencies({3, 3, 3, 5}), (Stored{0x03, 0x50}));
  EXPECT_EQ(frequencies({7, 8}), (Stored{0x87, 0x00}));

  COffsetSet offsets;
  offsets.Append(Numbers{0, 5});
  offsets.Append(Numbers{3});
  offsets.Append(Numbers{4, 6});
  offsets.AppendWithoutOffsets(1);
  offsets.Append(Numbers{63, 128});
  // The lowest bit marks the end of a list. For 4, 6, the first number is 2 * 4 = 8, and the
  // second is twice the gap less one, plus the mark: 2 * 1 + 1 = 3.
  EXPECT_EQ(offsets.Encode(), (Stored{0, 11, 7, 8, 3, 1, 126, 0x80, 1}));
}

TEST(Hits, CanBeReadInAnyOrder) {
  for (uint32_t seed = 0; seed < 300; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    std::vector<Numbers> lists(random() % 400);
    Numbers frequencies;
    CFreqSet freqSet;
    COffsetSet offsetSet;
    for (Numbers& list : lists) {
      // Offsets start at 1 or more because 0 stands for unknown offsets. `left` can be 0, which
      // leaves the list empty.
      for (uint32_t offset = 1 + random() % 200, left = random() % 2 ? 1 : random() % 9; left; --left) {
        list.push_back(offset);
        offset += 1 + (random() % 4 ? random() % 9 : random() % 100000);
      }
      offsetSet.Append(list);
      // This must follow the append: the set receives an empty list, but readers report it as the
      // single offset 0.
      if (list.empty()) list = {0};
      frequencies.push_back(random() % 3 ? 1 : 1 + random() % 5000);
      freqSet.Append(frequencies.back());
    }
    FreqEncoder freqCounter;
    OffsetEncoder offsetCounter;
    for (size_t member = 0; member < lists.size(); ++member) {
      freqCounter.Append(frequencies[member], 1, nullptr);
      for (size_t i = 0; i < lists[member].size(); ++i)
        offsetCounter.Append(lists[member][i], i == 0, nullptr);
    }
    freqCounter.Finish(nullptr);
    offsetCounter.Finish(nullptr);
    ASSERT_EQ(freqCounter.Size(), freqSet.Encode().size());
    ASSERT_EQ(offsetCounter.Size(), offsetSet.Encode().size());
    freqSet = CFreqSet::Decode(freqSet.Encode());
    offsetSet = COffsetSet::Decode(offsetSet.Encode());

    FreqReader freq(freqSet);
    OffsetReader offset(offsetSet);
    // Members past the end have frequency 0 and the single offset 0. A failed assertion leaves
    // only this lambda, not the calling loop.
    auto check = [&](uint32_t member, uint32_t frequency, std::span<const uint32_t> found) {
      ASSERT_EQ(frequency, member < lists.size() ? frequencies[member] : 0);
      ASSERT_EQ(Numbers(found.begin(), found.end()), member < lists.size() ? lists[member] : Numbers{0});
    };
    for (uint32_t member = 0; member < lists.size() + 3; member += random() % 3 ? 1 : random() % 150)
      check(member, freq.GetFrequency(member), offset.GetOffsets(member));

    OffsetMaskReader masks(offsetSet);
    for (uint32_t member = 0; member < lists.size() + 3; member += random() % 3 ? 1 : random() % 150) {
      const bool isKnown = member < lists.size() && lists[member][0] != 0;
      uint64_t mask = isKnown ? 0 : UINT64_MAX;
      // Offset 5 sets bit 6, and offset 63 wraps around to bit 0.
      if (isKnown)
        for (const uint32_t position : lists[member]) mask |= uint64_t{1} << (position + 1) % 64;
      // A first offset of 64 sets bit 1, just as offset 0 would, so the reader reports all bits
      // here too.
      const bool looksUnknown = isKnown && lists[member][0] % 64 == 0;
      ASSERT_EQ(masks.GetOffsetMask(member), looksUnknown ? UINT64_MAX : mask) << member;
    }

    // The range may extend past the last member, and it can begin before the members that the
    // readers have just reached.
    uint32_t first = random() % 300, count = random() % 300;
    CFreqSet freqCopy;
    COffsetSet offsetCopy;
    freq.CopyTo(freqCopy, first, count);
    offset.CopyTo(offsetCopy, first, count);
    FreqReader copiedFreq(freqCopy);
    OffsetReader copiedOffset(offsetCopy);
    for (uint32_t i = 0; i < count; ++i)
      check(first + i, copiedFreq.GetFrequency(i), copiedOffset.GetOffsets(i));
  }
}

// If a change moved other frequencies, each save of a record would write half of the data that is stored for
// its common words.
TEST(Hits, ChangesKeepOtherFrequenciesInPlace) {
  std::mt19937 random(3);
  std::poisson_distribution<uint32_t> more(2);
  Numbers frequencies(20000);
  for (uint32_t& frequency : frequencies) frequency = 1 + more(random);
  const auto encode = [&] {
    CFreqSet set;
    for (const uint32_t frequency : frequencies) set.Append(frequency);
    return set.Encode();
  };
  Stored stored = encode();
  for (int step = 0; step < 2000; ++step) {
    const size_t spread = step % 2 ? 5 : 5000;  // the changed members are next to each other, or far apart
    size_t member = random() % (frequencies.size() / 2);
    std::vector<MemberChange> changes;
    CFreqSet now;
    Numbers added;
    for (size_t count = 1 + random() % 4; count > 0 && member < frequencies.size(); --count) {
      // A change replaces, removes or inserts a member; the case of neither an old nor a new one
      // is excluded.
      const bool was = random() % 2, is = !was || random() % 2;
      changes.push_back({static_cast<uint32_t>(member), was,
                         is ? static_cast<uint32_t>(added.size()) : MemberChange::kRemoved});
      if (is) now.Append(added.emplace_back(1 + more(random)));
      // Members are numbered as before the changes. An insertion doesn't use up a number, so the
      // next change may have the same one.
      member += was + random() % spread;
    }
    // Going backwards keeps the smaller member numbers valid while the vector grows or shrinks.
    for (auto change = changes.rbegin(); change != changes.rend(); ++change) {
      const auto at = frequencies.begin() + change->member;
      if (change->existed) frequencies.erase(at);
      if (change->newOrdinal != MemberChange::kRemoved) frequencies.insert(at, added[change->newOrdinal]);
    }
    const std::vector<ByteRangeReplacement> splices = GetFrequencyChanges(stored, changes, now);
    // Splice offsets refer to the bytes before any change, so the last splice is applied first.
    for (auto splice = splices.rbegin(); splice != splices.rend(); ++splice) {
      ASSERT_LT(splice->inserted.size(), 1000u) << step;
      const auto at = stored.erase(stored.begin() + splice->offset, stored.begin() + splice->End());
      stored.insert(at, splice->inserted.begin(), splice->inserted.end());
    }
  }
  // The spliced bytes may differ from a fresh encoding, so they are decoded and encoded again
  // before the comparison. They may be less than 2% longer.
  EXPECT_EQ(CFreqSet::Decode(stored).Encode(), encode());
  EXPECT_LT(stored.size(), encode().size() * 102 / 100);
}

TEST(Hits, IncompleteDataHasNoFurtherHits) {
  COffsetSet cut = COffsetSet::Decode({8, 3, 6, 0x80});  // the second list has no end
  OffsetReader offset(cut);
  EXPECT_EQ(offset.GetOffsets(0).back(), 6u);
  // The unfinished list begins with offset 3 (6 / 2), but it is reported as unknown instead of in
  // part.
  EXPECT_EQ(offset.GetOffsets(1).front(), 0u);
  cut.AppendWithoutOffsets(UINT32_MAX);  // as many as a damaged set can claim to have
  EXPECT_THROW(cut.Encode(), common::DamagedBytes);

  std::mt19937 random(1);
  for (int i = 0; i < 20000; ++i) {
    Stored stored(random() % 24);
    for (uint8_t& byte : stored) byte = static_cast<uint8_t>(random());
    // Random bytes may be rejected with a CException, but any other exception, or a splice that
    // ends past the data, fails the test.
    try {
      const auto member = static_cast<uint32_t>(random() % 40);
      const MemberChange changes[] = {{member, random() % 2 == 0, 0},
                                      {member + 2, true, MemberChange::kRemoved}};
      for (const ByteRangeReplacement& splice : GetFrequencyChanges(stored, changes, {}))
        ASSERT_LE(splice.End(), stored.size());
      CFreqSet set = CFreqSet::Decode(stored);
      FreqReader(set).GetFrequency(random());
      COffsetSet offsets = COffsetSet::Decode(stored);
      for (uint32_t member = 0; member < 5; ++member) OffsetReader(offsets).GetOffsets(member);
    } catch (const common::CException&) {
    }
  }
}

}  // namespace
}  // namespace storage
