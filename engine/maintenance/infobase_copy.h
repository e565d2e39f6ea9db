// Lays everything that an infobase holds down in a new one.
//
// Entries and records are written in the order in which they are read again, page behind page: first the
// texts of the headings, level by level, then those of all other records.
#pragma once

#include <array>
#include <functional>
#include <optional>
#include <unordered_map>

#include "engine/maintenance/compression_table.h"
#include "engine/maintenance/optimize_progress.h"
#include "engine/maintenance/renumbering.h"
#include "engine/maintenance/text_converter.h"
#include "engine/model/infobase.h"
#include "engine/storage/records/record_store.h"

namespace engine {

struct CopySettings {
  uint16_t compression = 1;  // of the copy
  bool isRecompressed = false;
  CompressionTable table = CompressionTable::kUnchanged;
  bool isRenumbered = false;
};

// The source has neither a master nor unsaved changes. The copy is new and empty, and is saved by the caller.
class InfobaseCopy {
 public:
  InfobaseCopy(CInfobase& source, CInfobase& copy, const CopySettings& settings, OptimizeProgress& progress);
  void Run();

 private:
  using VHANDLE = storage::VHANDLE;
  using VSTREAM_PARTITION = storage::VSTREAM_PARTITION;
  using CBRecord = storage::CBRecord;
  class Stretch;

  void FinishStep(CopyStep step);
  void CopyTitle();
  void CopyNamedStreams();
  VHANDLE CopyNamedStream(storage::YELLOW_STREAM name);
  void CopyRegistry();
  void PrepareTextSeed();
  void CopyRecords();
  void CopyHeadingTexts(Stretch& stretch);
  void CopyRecordsInOrder(Stretch& stretch);
  void CopyUnindexed();

  // Whoever asks gets the records in their order, their texts copied; `before`: where those lie in the
  // source.
  using RecordHandler = std::function<void(const CBRecord& record, VHANDLE before)>;
  void AddText(CBRecord record, const RecordHandler& handleRecord);
  void AddCopiedRecord(CBRecord record, VHANDLE copiedText, const RecordHandler& handleRecord);
  void CopyTexts(const RecordHandler& handleRecord);

  template <class Item>
  uint64_t CountItems() const;
  template <class Item>
  void CopyItems(CopyStep step);
  template <class Item>
  void CopyTree(size_t treeIndex, Stretch& stretch);
  template <class Item>
  void CopyStreams(storage::ElementTable elements, Item& item);
  template <class Item>
  void CopyHits(Item& item);
  VHANDLE CopyStream(VHANDLE stream, VSTREAM_PARTITION partition);
  VHANDLE StoreStream(common::Bytes bytes, VSTREAM_PARTITION partition);

  CInfobase& source_;
  CInfobase& copy_;
  storage::CTransaction& from_;
  storage::CTransaction& to_;
  const CopySettings settings_;
  OptimizeProgress& progress_;
  std::optional<Renumbering> renumbering_;  // when the records are renumbered
  std::optional<TextConverter> converter_;  // when their texts are compressed anew
  std::array<std::optional<storage::Reservation>, storage::kPartitionCount> written_;

  struct PendingRecord {
    CBRecord record;
    VHANDLE copied;  // null: its text waits, if it has one
  };
  std::vector<PendingRecord> pendingRecords_;
  std::vector<TextToConvert> pendingTexts_;
  size_t pendingBytes_ = 0;
  std::unordered_map<uint64_t, VHANDLE> headingTexts_;  // in the copy, by where they lie in the source
};

}  // namespace engine
