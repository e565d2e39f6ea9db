/*
 * Keeps a copy of a master's field, highlighter and group definitions as one binary value in its
 * shadow. The definitions and formats are read from the master's transaction, but the value is
 * written to and read from the shadow's working transaction. Writing and reading must agree on the
 * order of the parts and on the element table.
 */
#include "engine/model/field_backup_for_new_edition.h"

#include "engine/model/fields_and_bookmarks.h"
#include "engine/storage/database_items/infobase_property_storage.h"
#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/records/record_stream.h"

namespace engine {

using storage::CBContainer;
using storage::CBField;

namespace {

// Name under which the copied definitions are stored. Each definition consists of two parts, its entry and
// its format. The length of each part is stored before it.
constexpr char kMarksValue[] = "_MastersMarks";

storage::ElementTable GetElements() {
  return CBField::kKind.trees[0].elements;
}

void Append(common::ByteWriter& out, common::Bytes part) {
  out.WriteU32(static_cast<uint32_t>(part.size()));
  out.Append(part);
}

}  // namespace

// Call this only for an infobase that has a master, because the pointer to it is dereferenced at
// once.
void StoreMasterMarks(CInfobase& shadow) {
  storage::CTransaction& master = *shadow.GetFileTransaction().GetMaster();
  common::ByteWriter marks;
  for (const CBField& field : storage::AllItems<CBField>(master)) {
    // Bookmarks, destinations and built-in fields are not copied.
    const bool isMark = field.fieldClass == kFieldClass || field.fieldClass == kHighlighterClass ||
                        field.fieldClass == kGroupClass;
    if (!isMark) continue;
    common::ByteWriter entry;
    Compress(GetElements(), storage::EntryStatus::New, &field, storage::Fields::All, entry);
    Append(marks, entry.Get());
    // The format is stored under the mark's own ID. If there is none, an empty part is written, so
    // that the reader still finds two parts for each definition.
    const auto format = storage::Retrieve(master, CBContainer::KeyForId(field.id));
    const auto partition = static_cast<storage::VSTREAM_PARTITION>(format ? format->partition : 0);
    Append(marks, format ? storage::CVRTLSession(*format->source, partition).Read(format->stream)
                         : std::vector<uint8_t>());
  }
  storage::RegistryBinarySave(shadow.GetWorkingTransaction(), kMarksValue, marks.Get());
}

bool HasStoredMasterMarks(CInfobase& shadow) {
  return storage::RegistryBinaryRetrieve(shadow.GetWorkingTransaction(), kMarksValue).has_value();
}

std::vector<MasterMark> GetStoredMasterMarks(CInfobase& shadow) {
  const auto stored = storage::RegistryBinaryRetrieve(shadow.GetWorkingTransaction(), kMarksValue);
  std::vector<MasterMark> marks;
  // If nothing was stored, the reader is at its end from the start, and the result is empty.
  for (common::ByteReader in(stored ? common::Bytes(*stored) : common::Bytes()); !in.AtEnd();) {
    MasterMark& mark = marks.emplace_back();
    Decompress(GetElements(), in.ReadBytes(in.ReadU32()), &mark.field);
    const common::Bytes format = in.ReadBytes(in.ReadU32());
    mark.format.assign(format.begin(), format.end());
  }
  return marks;
}

}  // namespace engine
