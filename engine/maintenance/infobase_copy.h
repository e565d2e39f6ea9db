// Copies the complete contents of an infobase to a new one, except for pictures that are no longer used.
//
// Everything is written page by page in the order in which it will be read: first the texts of the headings,
// level by level, and then the texts of all other records.
#pragma once

#include <array>
#include <functional>
#include <optional>
#include <set>
#include <unordered_map>

#include "engine/maintenance/compression_table.h"
#include "engine/maintenance/optimization_progress.h"
#include "engine/maintenance/record_renumberer.h"
#include "engine/maintenance/text_recompressor.h"
#include "engine/model/infobase.h"
#include "engine/storage/records/record_store.h"

namespace engine {

struct CopySettings {
  uint16_t compression = 1;  // compression of the copy; for the values, see CInfobase::GetCompression
  bool isRecompressed = false;
  CompressionTable table = CompressionTable::kUnchanged;
  bool isRenumbered = false;
};

// Copies the contents of `source` to `copy`. The source must not have unsaved changes, and must not be a
// shadow, which only stores changes to its master. The copy must be new and empty, and the caller has to save
// it.
class InfobaseCopy {
 public:
  InfobaseCopy(CInfobase& source, CInfobase& copy, const CopySettings& settings,
               OptimizationProgress& progress);
  void Run();

 private:
  using VHANDLE = storage::VHANDLE;
  using VSTREAM_PARTITION = storage::VSTREAM_PARTITION;
  using CBRecord = storage::CBRecord;
  class TreeProgress;

  void FinishStep(CopyStep step);
  void CopyTitle();
  void CopyNamedStreams();
  VHANDLE CopyNamedStream(storage::YELLOW_STREAM name);
  void CopyRegistry();
  void PrepareTextSeed();
  void CopyRecords();
  void CopyHeadingTexts(TreeProgress& treeProgress);
  void CopyRecordsInOrder(TreeProgress& treeProgress);
  void CopyUnindexedRecords();

  // Called for each record in order, after its text has been copied. `before` is the address of this text in
  // the source.
  using RecordHandler = std::function<void(const CBRecord& record, VHANDLE before)>;
  void AddRecordText(CBRecord record, const RecordHandler& handleRecord);
  void AddCopiedRecord(CBRecord record, VHANDLE copiedText, const RecordHandler& handleRecord);
  void CopyTexts(const RecordHandler& handleRecord);

  template <class Item>
  uint64_t CountItems() const;
  template <class Item>
  void CopyItems(CopyStep step);
  template <class Item>
  void CopyTree(size_t treeIndex, TreeProgress& treeProgress);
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
  OptimizationProgress& progress_;
  std::optional<RecordRenumberer> renumbering_;  // set if records are renumbered
  std::optional<TextRecompressor> converter_;    // set if texts are compressed again
  std::set<STAVID> unusedPictures_;              // pictures and their properties that the copy leaves out
  std::array<std::optional<storage::Reservation>, storage::kPartitionCount> reservations_;

  struct PendingRecord {
    CBRecord record;
    VHANDLE copied;  // the copied text; null if it hasn't been copied yet, or if there is none
  };
  std::vector<PendingRecord> pendingRecords_;
  std::vector<TextToConvert> pendingTexts_;
  size_t pendingBytes_ = 0;
  // Maps the address of each heading's text in the source to its address in the copy.
  std::unordered_map<uint64_t, VHANDLE> headingTexts_;
};

}  // namespace engine
