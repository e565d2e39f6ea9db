/*
 * Both functions look up a container by its ID through the working transaction, and write only
 * there.
 */
#include "engine/model/blob_removal_and_copying.h"

#include "engine/storage/database_items/item_lookup_and_storage.h"
#include "engine/storage/records/record_stream.h"

namespace engine {

using storage::CBContainer;

void RemoveContainer(CInfobase& infobase, const STAVID& id) {
  storage::CTransaction& work = infobase.GetWorkingTransaction();
  if (const auto container = storage::Retrieve(work, CBContainer::KeyForId(id)))
    storage::Remove(work, *container);
}

void CopyContainerFromMaster(CInfobase& infobase, const STAVID& id) {
  storage::CTransaction& work = infobase.GetWorkingTransaction();
  auto container = storage::Retrieve(work, CBContainer::KeyForId(id));
  // A container whose source is one of the infobase's own transactions needs no copy.
  if (!container || container->source == &work || container->source == &infobase.GetFileTransaction()) return;
  const auto partition = static_cast<storage::VSTREAM_PARTITION>(container->partition);
  // The bytes are copied first, because the stored item must refer to the new stream instead of
  // the master's.
  container->stream =
      storage::CopyBlob({*container->source, partition}, container->stream, {work, partition});
  storage::Store(work, *container);
}

}  // namespace engine
