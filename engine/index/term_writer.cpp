#include "engine/index/term_writer.h"

#include "engine/storage/items/item_access.h"

namespace engine {

using storage::VHANDLE;
using storage::VSTREAM_PARTITION;

TermWriter::TermWriter(storage::CTransaction& target, bool hidesNothing)
    : target_(target),
      hidesNothing_(hidesNothing),
      sets_(target, VSTREAM_PARTITION::kTumblerSet),
      frequencies_(target, VSTREAM_PARTITION::kFrequencySet),
      offsets_(target, VSTREAM_PARTITION::kOffsetData) {}

VHANDLE TermWriter::Streams::Store(common::Bytes bytes) {
  if (bytes.empty()) return {};
  const VHANDLE place = places_.Reserve(bytes.size());
  storage::WriteReserved(session_, place, bytes);
  return place;
}

template <class Item, class Value>
void TermWriter::Store(const IndexedTerm& term, Value value) {
  Item item;
  item.field = term.field;
  item.value = std::move(value);
  item.set = sets_.Store(term.set);
  item.count = term.records;
  storage::Store(target_, item);
}

void TermWriter::Write(const IndexedTerm& term) {
  if (term.kind == TermKind::kContainer) {
    storage::CBContainer set;
    set.id = ReadIdValue(term.value);
    set.partition = static_cast<uint32_t>(VSTREAM_PARTITION::kTumblerSet);
    set.stream = sets_.Store(term.set);
    storage::Store(target_, set);
    return;
  }
  if (hidesNothing_ && !term.records) return;
  switch (term.kind) {
    case TermKind::kDouble:
      return Store<storage::CBDoubleTerm>(term, ReadDoubleValue(term.value));
    case TermKind::kLong:
      return Store<storage::CBLongTerm>(term, ReadLongValue(term.value));
    case TermKind::kUser:
      return Store<storage::CBUserTerm>(term, std::vector(term.value.begin(), term.value.end()));
    default:
      break;
  }
  storage::CBTextTerm word;
  word.field = term.field;
  word.word.assign(term.value.begin(), term.value.end());
  word.SetHits({sets_.Store(term.set), frequencies_.Store(term.frequencies), offsets_.Store(term.offsets)},
               term.records);
  storage::Store(target_, word);
}

void TermWriter::Finish() {
  sets_.Finish();
  frequencies_.Finish();
  offsets_.Finish();
}

}  // namespace engine
