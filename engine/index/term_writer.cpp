#include "engine/index/term_writer.h"

#include "common/exception.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"

namespace engine {

using storage::CVRTLSession;
using storage::VSTREAM_PARTITION;

namespace {

storage::VHANDLE StoreSet(storage::Reservation& sets, common::Bytes set) {
  return set.empty() ? storage::VHANDLE() : sets.Store(set);
}

// Reports whether there may already be an entry for a term, either in `target` or in a layer below it. Also
// returns true if the master can't be read, for example because another infobase was copied over it. In this
// case, the user must still be able to save notes.
bool MayExist(storage::CTransaction& target, const storage::ItemKey<storage::CBTextTerm>& term) {
  try {
    return storage::Exists(target, term);
  } catch (const common::CException& failure) {
    if (failure.GetCode() != TAV_FAILED) throw;
    return true;
  }
}

}  // namespace

TermWriter::TermWriter(storage::CTransaction& target, bool hasNoMaster)
    : target_(target),
      hasNoMaster_(hasNoMaster),
      sets_(CVRTLSession(target, VSTREAM_PARTITION::kTumblerSet)),
      frequencies_(CVRTLSession(target, VSTREAM_PARTITION::kFrequencySet)),
      offsets_(CVRTLSession(target, VSTREAM_PARTITION::kOffsetData)) {}

template <class Item, class Value>
void TermWriter::Store(const IndexedTerm& term, Value value) {
  Item item;
  item.field = term.field;
  item.value = std::move(value);
  item.set = StoreSet(sets_, term.set);
  item.count = term.records;
  storage::Store(target_, item);
}

void TermWriter::Write(const IndexedTerm& term) {
  if (term.kind == TermKind::kContainer) {
    storage::CBContainer set;
    set.id = ReadIdValue(term.value);
    set.partition = static_cast<uint32_t>(VSTREAM_PARTITION::kTumblerSet);
    set.stream = StoreSet(sets_, term.set);
    storage::Store(target_, set);
    return;
  }
  if (hasNoMaster_ && !term.records) return;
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
  // A word without records is stored only to hide an entry in a lower layer. Words in fields that aren't
  // indexed as part of the normal text have no such entry. They must not be stored, because they would appear
  // in lists of words.
  if (!term.records && !MayExist(target_, storage::CBTextTerm::KeyForTerm(word.field, word.word))) return;
  word.SetHits(
      {StoreSet(sets_, term.set), StoreSet(frequencies_, term.frequencies), StoreSet(offsets_, term.offsets)},
      term.records);
  storage::Store(target_, word);
}

void TermWriter::FinishTrees() {
  sets_.FinishReservation();
  frequencies_.FinishReservation();
  offsets_.FinishReservation();
}

}  // namespace engine
