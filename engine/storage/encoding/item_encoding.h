// Encodes items as entries in B+trees. An item is anything with an ID or a name, such as a record, a level or
// a field. Many kinds of items are stored in two trees with different keys. For example, one tree sorts all
// records by position, and the other one by ID.
//
// Each tree has an element table, which lists the fields in its entries. An entry consists of a status number
// and these fields, in the order of the table: first the tree's own key, then the key of the other tree, then
// the remaining fields. The table controls how entries are written, read, compared and shortened to
// separators:
//
//   using E = Elements<CBRecord>;
//   constexpr Element kRecordTree[] = {E::Key<&CBRecord::position>, E::OtherKey<&CBRecord::id>,
//                                      E::Field<&CBRecord::level>, E::Stream<&CBRecord::text, 0>, ...};
//
// The type of a class member determines its encoding:
//   uint8_t                 the byte
//   uint16_t, uint32_t, uint64_t, int32_t      variable-length number (if negative, its 32-bit pattern)
//   double                  8 bytes, little-endian
//   STAVID                  if replicaHigh is 0 and replicaLow is below 128, replicaLow in one byte;
//                           otherwise replicaHigh with bit 31 set, then replicaLow (4 big-endian bytes each);
//                           in both cases followed by second << 32 | serial as a variable-length number
//   CTumbler                see tumbler.h
//   std::string             the characters, then a 0 byte
//   std::vector<uint8_t>    the length as a variable-length number, then the bytes
//   CaseMask                bytes with the high bit set, followed by a last byte without it
//   page and slot           the page as a variable-length number; unless it is 0, the slot as another one
//   variant<uint32_t, std::vector<uint8_t>, page and slot>      a type number (4, 52 or 23), then the value
#pragma once

#include <concepts>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>
#include <vector>

#include "common/byte_reader_and_writer.h"
#include "common/tavid.h"
#include "engine/storage/encoding/tumbler.h"
#include "engine/storage/encoding/varint.h"

namespace storage {

enum class EntryStatus : uint16_t {
  New = 0,  // status of search keys, never stored in a tree; treated like `Live`
  Live = 1,
  Deleted = 2,    // deletion marker that hides the item in all masters (the layers below)
  HidesNext = 3,  // deletion marker that hides the item only in the direct master (the layer right below)
  NotFound = 7,
};
constexpr bool IsDeletionMarker(EntryStatus status) {
  return status == EntryStatus::Deleted || status == EntryStatus::HidesNext;
}

enum class ElementType : uint8_t {
  Byte = 2,
  U16 = 3,
  U32 = 4,
  I32 = 5,
  U64 = 6,
  Double = 8,
  Id = 9,
  // The address of a stored record, such as a text. Each stored record belongs to a partition, which is the
  // type of its data. The values 16 to 26 stand for partitions 0 to 10. If the value is 27, the preceding
  // field contains the partition.
  Stream = 16,
  StreamOfField = 27,
  Text = 48,
  Position = 49,
  Bytes = 52,
  Value = 53,
  Mask = 54,
};

enum class KeyPart : uint8_t { None = 0, Own = 1, Other = 2 };

// Selects the fields to store in an entry.
enum class Fields : uint8_t { OwnKey, BothKeys, All };

struct CaseMask {
  std::vector<uint8_t> bytes{0};
  friend bool operator==(const CaseMask&, const CaseMask&) = default;
};

// Describes one field in the entries of a tree. The parameters named `item` point to an object of the class
// that the tree stores, such as CBRecord.
struct Element {
  ElementType type;
  KeyPart key;
  uint32_t limit;  // maximum value of a number, or maximum length in bytes
  void (*write)(const void* item, common::ByteWriter& out);
  void (*read)(void* item, common::ByteReader& in, uint32_t limit);
  const void* (*member)(const void* item);

  bool IsStream() const { return type >= ElementType::Stream && type <= ElementType::StreamOfField; }
};
using ElementTable = std::span<const Element>;

// Appends an entry to `out`: the status and the selected fields of the item.
void Compress(ElementTable table, EntryStatus status, const void* item, Fields fields,
              common::ByteWriter& out);
// Reads an entry into `item` and returns its status. If the entry is a deletion marker, the function reads
// only the key fields, sets the item's handles of stored records to null, and leaves all other fields
// unchanged. Throws DamagedBytes if the bytes can't be an entry in this tree.
EntryStatus Decompress(ElementTable table, common::Bytes entry, void* item);

// Compares two entries, separators or search keys by the tree's own key. Returns a negative number, 0 or a
// positive number, like memcmp.
int CompareKeys(ElementTable table, common::Bytes a, common::Bytes b);
// Creates the separator that a tree node stores between two children. It consists of status 2 and the tree's
// own key from `rightEntry`, which is the first entry of the right child or an existing separator.
std::vector<uint8_t> MakeSeparator(ElementTable table, common::Bytes rightEntry);

EntryStatus GetObjectStatus(common::Bytes entry);
inline bool LogicalExists(common::Bytes entry) {
  return !IsDeletionMarker(GetObjectStatus(entry));
}

void WriteId(common::ByteWriter& out, const STAVID& id);
STAVID ReadId(common::ByteReader& in);

// ---- The encoding of each member type.

template <class T>
concept StreamHandle = requires(T handle) {
  { handle.page } -> std::same_as<uint32_t&>;
  { handle.slot } -> std::same_as<uint16_t&>;
};

template <class T>
struct MemberCodec;

template <class T, ElementType code, uint32_t limit>
struct NumberCodec {
  static constexpr ElementType kType = code;
  static constexpr uint32_t kLimit = limit;
  static void Write(common::ByteWriter& out, T value) {
    WriteVarint(out, static_cast<std::make_unsigned_t<T>>(value));
  }
  static void Read(common::ByteReader& in, T& value, uint32_t max) {
    uint32_t read = ReadVarint32(in);
    if (read > max) throw common::DamagedBytes();
    value = static_cast<T>(read);
  }
};
template <>
struct MemberCodec<uint16_t> : NumberCodec<uint16_t, ElementType::U16, UINT16_MAX> {};
template <>
struct MemberCodec<uint32_t> : NumberCodec<uint32_t, ElementType::U32, UINT32_MAX> {};
template <>
struct MemberCodec<int32_t> : NumberCodec<int32_t, ElementType::I32, UINT32_MAX> {};

template <>
struct MemberCodec<uint8_t> {
  static constexpr ElementType kType = ElementType::Byte;
  static constexpr uint32_t kLimit = UINT8_MAX;
  static void Write(common::ByteWriter& out, uint8_t value) { out.WriteU8(value); }
  static void Read(common::ByteReader& in, uint8_t& value, uint32_t) { value = in.ReadU8(); }
};
template <>
struct MemberCodec<uint64_t> {
  static constexpr ElementType kType = ElementType::U64;
  static constexpr uint32_t kLimit = 0;
  static void Write(common::ByteWriter& out, uint64_t value) { WriteVarint(out, value); }
  static void Read(common::ByteReader& in, uint64_t& value, uint32_t) { value = ReadVarint64(in); }
};
template <>
struct MemberCodec<double> {
  static constexpr ElementType kType = ElementType::Double;
  static constexpr uint32_t kLimit = 0;
  static void Write(common::ByteWriter& out, double value);
  static void Read(common::ByteReader& in, double& value, uint32_t);
};
template <>
struct MemberCodec<STAVID> {
  static constexpr ElementType kType = ElementType::Id;
  static constexpr uint32_t kLimit = 0;
  static void Write(common::ByteWriter& out, const STAVID& value) { WriteId(out, value); }
  static void Read(common::ByteReader& in, STAVID& value, uint32_t) { value = ReadId(in); }
};
template <>
struct MemberCodec<CTumbler> {
  static constexpr ElementType kType = ElementType::Position;
  static constexpr uint32_t kLimit = 0;
  static void Write(common::ByteWriter& out, const CTumbler& value) { value.Compress(out); }
  static void Read(common::ByteReader& in, CTumbler& value, uint32_t) { value = CTumbler::Decompress(in); }
};
template <>
struct MemberCodec<std::string> {
  static constexpr ElementType kType = ElementType::Text;
  static constexpr uint32_t kLimit = 255;
  static void Write(common::ByteWriter& out, const std::string& value);
  static void Read(common::ByteReader& in, std::string& value, uint32_t max);
};
template <>
struct MemberCodec<std::vector<uint8_t>> {
  static constexpr ElementType kType = ElementType::Bytes;
  static constexpr uint32_t kLimit = 512;
  static void Write(common::ByteWriter& out, const std::vector<uint8_t>& value);
  static void Read(common::ByteReader& in, std::vector<uint8_t>& value, uint32_t max);
};
template <>
struct MemberCodec<CaseMask> {
  static constexpr ElementType kType = ElementType::Mask;
  static constexpr uint32_t kLimit = 19;
  static void Write(common::ByteWriter& out, const CaseMask& value);
  static void Read(common::ByteReader& in, CaseMask& value, uint32_t max);
};
template <StreamHandle T>
struct MemberCodec<T> {
  static constexpr ElementType kType = ElementType::Stream;
  static constexpr uint32_t kLimit = 0;
  static void Write(common::ByteWriter& out, const T& handle) {
    WriteVarint(out, handle.page);
    if (handle.page) WriteVarint(out, handle.slot);
  }
  static void Read(common::ByteReader& in, T& handle, uint32_t) {
    handle = {};
    if (uint32_t page = ReadVarint32(in)) {
      handle.page = page;
      MemberCodec<uint16_t>::Read(in, handle.slot, UINT16_MAX);
    }
  }
};
template <StreamHandle T>
struct MemberCodec<std::variant<uint32_t, std::vector<uint8_t>, T>> {
  using Value = std::variant<uint32_t, std::vector<uint8_t>, T>;
  static constexpr ElementType kType = ElementType::Value;
  static constexpr uint32_t kLimit = 511;
  static constexpr uint8_t kNumber = 4, kBytes = 52, kStream = 23;
  static void Write(common::ByteWriter& out, const Value& value) {
    static constexpr uint8_t kTypes[] = {kNumber, kBytes, kStream};
    out.WriteU8(kTypes[value.index()]);
    std::visit([&]<class V>(const V& held) { MemberCodec<V>::Write(out, held); }, value);
  }
  static void Read(common::ByteReader& in, Value& value, uint32_t max) {
    switch (ReadVarint32(in)) {
      case kNumber:
        return MemberCodec<uint32_t>::Read(in, value.template emplace<0>(), UINT32_MAX);
      case kBytes:
        return MemberCodec<std::vector<uint8_t>>::Read(in, value.template emplace<1>(), max);
      case kStream:
        return MemberCodec<T>::Read(in, value.template emplace<2>(), 0);
      default:
        throw common::DamagedBytes();
    }
  }
};

// Creates the entries of an `ElementTable`, which describe the fields of an item. `Item` is the class of the
// items that the tree stores. See the example at the top of this file.
template <class Item>
class Elements {
  template <auto member>
  using Type = std::remove_cvref_t<decltype(std::declval<Item&>().*member)>;

  template <auto member>
  static constexpr Element Make(ElementType type, KeyPart key, uint32_t limit) {
    using T = Type<member>;
    return {type,
            key,
            limit ? limit : MemberCodec<T>::kLimit,
            [](const void* item, common::ByteWriter& out) {
              MemberCodec<T>::Write(out, static_cast<const Item*>(item)->*member);
            },
            [](void* item, common::ByteReader& in, uint32_t max) {
              MemberCodec<T>::Read(in, static_cast<Item*>(item)->*member, max);
            },
            [](const void* item) -> const void* { return &(static_cast<const Item*>(item)->*member); }};
  }

 public:
  // `limit` is the maximum value of a number, or the maximum length in bytes. If it is 0, the default limit
  // for the member's type applies.
  template <auto member, uint32_t limit = 0>
  static constexpr Element Key = Make<member>(MemberCodec<Type<member>>::kType, KeyPart::Own, limit);
  template <auto member, uint32_t limit = 0>
  static constexpr Element OtherKey = Make<member>(MemberCodec<Type<member>>::kType, KeyPart::Other, limit);
  template <auto member, uint32_t limit = 0>
  static constexpr Element Field = Make<member>(MemberCodec<Type<member>>::kType, KeyPart::None, limit);
  template <auto member, uint32_t partition>
  static constexpr Element Stream = Make<member>(
      static_cast<ElementType>(static_cast<uint32_t>(ElementType::Stream) + partition), KeyPart::None, 0);
  template <auto member>
  static constexpr Element StreamOfField = Make<member>(ElementType::StreamOfField, KeyPart::None, 0);
};

}  // namespace storage
