/*
 * Checks the encoding with one class that has a member for each codec, and three tables with
 * different keys. Random items from fixed seeds are encoded by Entry, then compared or read back,
 * and the results are held against the original members. Further tests pin down exact bytes and
 * feed in invalid entries, which must throw, and randomly damaged ones, which may still be
 * readable.
 */
#include "engine/storage/encoding/item_encoding.h"

#include <gtest/gtest.h>

#include <random>
#include <tuple>

namespace storage {
namespace {

using common::ByteReader;
using common::Bytes;
using common::ByteWriter;

struct Handle {
  uint32_t page = 0;
  uint16_t slot = 0;
  friend bool operator==(const Handle&, const Handle&) = default;
};

struct Item {
  STAVID id{};
  uint8_t byte = 0;
  uint16_t small = 0;
  uint32_t number = 0;
  int32_t negative = 0;
  uint64_t big = 0;
  double real = 0;
  std::string text;
  CTumbler position;
  std::vector<uint8_t> bytes;
  Handle stream;
  CaseMask mask;
  std::variant<uint32_t, std::vector<uint8_t>, Handle> value;
};

using E = Elements<Item>;
// Each tree is sorted by different fields, which are compared in the order given here.
constexpr Element kTrees[][13] = {
    {E::Key<&Item::id>, E::Key<&Item::text>, E::OtherKey<&Item::position>, E::Field<&Item::byte>,
     E::Field<&Item::small>, E::Field<&Item::number>, E::Field<&Item::negative>, E::Field<&Item::big>,
     E::Field<&Item::real>, E::Field<&Item::bytes>, E::Stream<&Item::stream, 2>, E::Field<&Item::mask>,
     E::Field<&Item::value>},
    {E::Key<&Item::negative>, E::Key<&Item::position>, E::Key<&Item::bytes>},
    {E::Key<&Item::real>, E::Key<&Item::byte>, E::Key<&Item::big>, E::Key<&Item::small>,
     E::Key<&Item::number>},
};
// Returns the key as a tuple in the table's order. Members outside this tree's key become
// constants, so they compare equal, and all trees share one return type.
auto KeyOfTree(const Item& i, int tree) {
  bool a = tree == 0, b = tree == 1, c = tree == 2;
  return std::tuple(a ? i.id : STAVID{}, a ? i.text : "", b ? i.negative : 0, b ? i.position : CTumbler(),
                    b ? i.bytes : std::vector<uint8_t>(), c ? i.real : 0, c ? i.byte : 0, c ? i.big : 0,
                    c ? i.small : 0, c ? i.number : 0);
}
// The shorter rows of the array are padded with empty elements whose function pointers are null,
// so the table must end before them.
ElementTable Table(int tree) {
  return ElementTable(kTrees[tree]).first(tree == 0 ? 13 : tree == 1 ? 3 : 5);
}

Item RandomItem(std::mt19937& random) {
  // The argument only selects the type. At least two thirds of the numbers are 0 to 2, so that
  // many keys tie and later key fields get to decide; the others vary in bit length and so in
  // encoded size.
  auto number = [&]<class T>(T) {
    return static_cast<T>(random() % 3 ? random() % 3 : random() >> random() % 32);
  };
  Item item;
  // Halving keeps bit 31 of replicaHigh clear, because the encoding uses that bit as a mark.
  item.id = {number(0u), random() % 4 ? 0 : number(0u), random() % 2 ? 3 : number(0u),
             random() % 2 ? 0 : number(0u) / 2};
  item.byte = number(uint8_t{});
  item.small = number(uint16_t{});
  item.number = number(0u);
  item.negative = random() % 2 ? -number(0) : number(0);
  item.big = static_cast<uint64_t>(number(0u)) << 32 | number(0u);
  item.real = item.negative / 4.0;
  item.text.assign(random() % 3, static_cast<char>(random() % 255 + 1));
  for (uint32_t parts = random() % 3; parts; --parts) item.position.Tumble(number(0u) % CTumbler::kMaxPart);
  item.bytes.assign(random() % 3, number(uint8_t{}));
  // `| 1` makes the page nonzero; for page 0 the slot isn't stored and would be lost.
  if (random() % 2) item.stream = {number(0u) | 1, number(uint16_t{})};
  if (random() % 2) item.mask.bytes = {0x80, 0xFF, 0x4D};
  if (random() % 3 == 0) item.value = number(0u);
  if (random() % 3 == 0) item.value = item.bytes;
  if (random() % 3 == 0) item.value = item.stream;
  return item;
}

std::vector<uint8_t> Entry(ElementTable table, const Item& item, EntryStatus status = EntryStatus::Live,
                           Fields fields = Fields::All) {
  ByteWriter out;
  Compress(table, status, &item, fields, out);
  return out.TakeBytes();
}

TEST(ItemEncoding, StoredKeysSortLikeTheirValues) {
  std::mt19937 random(1);
  std::vector<Item> items;
  for (int i = 0; i < 150; ++i) items.push_back(RandomItem(random));
  for (int tree = 0; tree < 3; ++tree)
    for (const Item& a : items)
      for (const Item& b : items) {
        // The right side is a deletion marker with only the key, so the result must not depend on
        // the status or on fields behind the key.
        auto left = Entry(Table(tree), a),
             right = Entry(Table(tree), b, EntryStatus::Deleted, Fields::OwnKey);
        int order = CompareKeys(Table(tree), left, right);
        auto expected = KeyOfTree(a, tree) <=> KeyOfTree(b, tree);
        ASSERT_EQ(order < 0, expected < 0);
        ASSERT_EQ(order > 0, expected > 0);
        ASSERT_EQ(MakeSeparator(Table(tree), Entry(Table(tree), b)), right);
      }
}

TEST(ItemEncoding, ReadsBackEveryField) {
  std::mt19937 random(2);
  for (int i = 0; i < 2000; ++i) {
    Item item = RandomItem(random), read;
    auto entry = Entry(Table(0), item);
    ASSERT_EQ(Decompress(Table(0), entry, &read), EntryStatus::Live);
    // Table 0 contains each member of Item, so encoding again and comparing the bytes covers all
    // fields.
    ASSERT_EQ(Entry(Table(0), read), entry);
    ASSERT_EQ(read.value, item.value);
    ASSERT_EQ(read.real, item.real);

    // A deletion marker only contains the keys of the deleted item, and no stored records.
    Item marker = read;
    // `marker` starts with the handle from `read`, so the check for an empty handle shows that
    // Decompress resets it.
    ASSERT_EQ(Decompress(Table(0), Entry(Table(0), item, EntryStatus::HidesNext, Fields::BothKeys), &marker),
              EntryStatus::HidesNext);
    ASSERT_EQ(marker.position, item.position);
    ASSERT_EQ(marker.stream, Handle());
  }
}

TEST(ItemEncoding, WritesKnownBytes) {
  auto bytes = [](auto value) {
    ByteWriter out;
    MemberCodec<decltype(value)>::Write(out, value);
    return out.TakeBytes();
  };
  using B = std::vector<uint8_t>;
  // Each byte holds seven bits, highest first, and each continued byte adds one: 0x80, 0 is (0 +
  // 1) * 128 + 0 = 128. Two bytes therefore end at (127 + 1) * 128 + 127 = 16511.
  EXPECT_EQ(bytes(127u), (B{0x7F}));
  EXPECT_EQ(bytes(128u), (B{0x80, 0}));
  EXPECT_EQ(bytes(16511u), (B{0xFF, 0x7F}));
  EXPECT_EQ(bytes(16512u), (B{0x80, 0x80, 0}));
  EXPECT_EQ(bytes(-1), (B{0x8E, 0xFE, 0xFE, 0xFE, 0x7F}));
  EXPECT_EQ(bytes(STAVID{5, 0, 3, 0}), (B{3, 5}));
  EXPECT_EQ(bytes(STAVID{200, 0, 0x12345678, 1}), (B{0x80, 0, 0, 1, 0x12, 0x34, 0x56, 0x78, 0x80, 0x48}));
  EXPECT_EQ(bytes(Handle{}), (B{0}));
  EXPECT_EQ(bytes(Handle{5, 0}), (B{5, 0}));
}

TEST(ItemEncoding, RejectsInvalidEntries) {
  std::mt19937 random(3);
  Item item = RandomItem(random), read;
  item.text = "word";
  auto entry = Entry(Table(0), item);
  // Even an entry that lacks just its last byte must fail, because the cut hits the last field.
  for (size_t size = 0; size < entry.size(); ++size)
    EXPECT_THROW(Decompress(Table(0), Bytes(entry).first(size), &read), common::CException) << size;

  item.text.assign(256, 'x');
  EXPECT_THROW(Decompress(Table(0), Entry(Table(0), item), &read), common::CException);
  constexpr Element kPartition[] = {E::Field<&Item::number, 11>};
  item.number = 12;
  EXPECT_THROW(Decompress(kPartition, Entry(kPartition, item), &read), common::CException);
  constexpr Element kValue[] = {E::Field<&Item::value>};
  EXPECT_THROW(Decompress(kValue, std::vector<uint8_t>{1, 3, 0}, &read), common::CException)
      << "a value of no known type";
  // 0xFF announces another byte, so these numbers have no last byte.
  for (size_t count : {6, 11}) {
    std::vector<uint8_t> number(count, 0xFF);
    ByteReader in(number);
    EXPECT_THROW(count == 6 ? ReadVarint32(in) : ReadVarint64(in), common::CException);
  }

  // Damage may leave an entry readable, so both outcomes pass. An exception of another type would
  // fail the test.
  for (int i = 0; i < 20000; ++i) {
    auto damaged = entry;
    for (int n = 0; n < 3; ++n) damaged[random() % damaged.size()] = static_cast<uint8_t>(random());
    try {
      Decompress(Table(0), damaged, &read);
      CompareKeys(Table(0), entry, damaged);
    } catch (const common::CException&) {
    }
  }
}

}  // namespace
}  // namespace storage
