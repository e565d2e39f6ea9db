// The records of a page, of which only those are in memory that somebody has asked for lately.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <memory>

#include "controls/document/layout/record_layout.h"
#include "manager/tav.h"

namespace document {

struct LoadedRecord {
  RecordLayout layout;
  bool isLocked = false;
  bool isModified = false;
  bool hasChangedObjects = false;
  bool hasFailed = false;        // could not be written: `WriteWhatCanBe` leaves it out until it changes
  bool hasConflict = false;      // could not be locked again after a save, or others have changed it
  uint32_t formerIndex = 0;      // its index when it left the page
  std::optional<Record> stored;  // as the infobase has it, while it is modified

  bool IsDirty() const { return isModified || hasChangedObjects; }
  void MarkWritten() {
    isModified = hasChangedObjects = hasFailed = hasConflict = false;
    stored.reset();
  }
};

// There is always a record: without a page exactly one, and an empty one for a page that has none.
class LoadedRecords {
 public:
  explicit LoadedRecords(Typesetter& typesetter) : typesetter_(typesetter) { Show(Record::Empty()); }

  // One record without a page.
  void Show(Record record);
  // Throws, and changes nothing, when its records can't be counted.
  void Show(tagTAVPAGE* page);
  // Drops every record that is not dirty and counts again; the same.
  void Reload();
  void UpdateCount();
  // The page is going away: nothing more is read from it. Frees nothing.
  void Detach() { page_ = nullptr, count_ = 0; }

  tagTAVPAGE* Page() const { return page_; }
  uint32_t Count() const { return std::max(count_, 1u); }
  bool IsReading() const { return isReading_; }
  bool IsEmptyPage() const { return page_ && count_ == 0; }

  // Reads the record when it is not there. It stays until `Prune`, `Show` or `Reload`.
  LoadedRecord& Get(uint32_t index);
  RecordLayout& GetLayout(uint32_t index) { return Get(index).layout; }
  const Record& Text(uint32_t index) { return GetLayout(index).Text(); }
  TextLocation Locate(Position position) { return Text(position.record).Locate(position.offset); }
  // Null when it is not loaded.
  LoadedRecord* Find(uint32_t index);
  const std::map<uint32_t, std::unique_ptr<LoadedRecord>>& Loaded() const { return loaded_; }
  // In the midst of a change the page has other numbers than this. Whoever then asks for a record that is not
  // loaded is refused.
  void SetReadable(bool on) { isReadable_ = on; }
  // The loaded record, or else one that is read and not kept: for walks over any number of them.
  Record GetRecordCopy(uint32_t index);

  // Another text for the record, which keeps its flags and what it can of its lines.
  LoadedRecord& SetRecord(uint32_t index, Record record);
  // In the order of the page, and then those that have left it.
  std::vector<LoadedRecord*> GetDirtyRecords();
  // Whether such a record is still there, after events.
  bool IsDirty(const LoadedRecord* record) { return std::ranges::count(GetDirtyRecords(), record) != 0; }

  // Counts the saves, and the changes of the page that were not made through this.
  uint64_t ExternalChangeCount() const { return externalChangeCount_; }
  // What may have changed. kReload: nothing new, the records are only read again. kSearch: hits, and which
  // records a page shows that does not show all. kSave: also records that others have saved, which then have
  // another version. kAnything: anything.
  enum ExternalChange { kReload, kSearch, kSave, kAnything, kExternalChangeKinds };
  void CountExternalChange(ExternalChange kind = kAnything) {
    ++externalChangeCount_, ++externalChangeCounts_[kind];
  }
  uint64_t ExternalChangeCount(ExternalChange kind) const { return externalChangeCounts_[kind]; }

  // The nearest place that there is.
  Position ClampPosition(Position position);

  int64_t TextWidth() const { return textArea_.width; }
  // Drops all lines.
  void ResetLayout(TextAreaWidth area);
  // Frees what is neither wanted nor changed.
  void FreeUnusedRecords(const std::function<bool(uint32_t index)>& isNeeded);

  // The page has changed. These two only correct numbers: they read nothing and free nothing.
  void OnRecordsInserted(uint32_t first, uint32_t count);
  void OnRecordsRemoved(uint32_t first, uint32_t count);

 private:
  std::unique_ptr<LoadedRecord> MakeLoadedRecord(Record record) const;
  void Renumber(uint32_t from, int64_t offset);
  void KeepDeparted(uint32_t index, std::unique_ptr<LoadedRecord> record);
  void RestoreDirtyRecords();

  Typesetter& typesetter_;
  tagTAVPAGE* page_ = nullptr;
  uint32_t count_ = 0;
  bool isReading_ = false;
  bool isReadable_ = true;
  uint64_t externalChangeCount_ = 0;
  std::array<uint64_t, kExternalChangeKinds> externalChangeCounts_{};
  TextAreaWidth textArea_;
  std::map<uint32_t, std::unique_ptr<LoadedRecord>> loaded_;
  // They have left the page. Somebody may still look at them, and the dirty ones wait to be written.
  std::vector<std::unique_ptr<LoadedRecord>> departed_;
};

tagTAVCOUNT GetPageCounts(tagTAVPAGE* page);
std::string GetPageDescription(tagTAVPAGE* page);

}  // namespace document
