// The records of a page, which is the list of records that a window shows. Only records that are needed are
// in memory.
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
  bool hasFailed = false;    // writing failed; TryWriteChangedRecords skips the record until it changes again
  bool hasConflict = false;  // could not be locked again after a save, or another user has changed it
  uint32_t formerIndex = 0;  // if the record has left the page: the index at which it was removed
  std::optional<Record> stored;  // the text in the infobase, if the record is modified

  bool IsDirty() const { return isModified || hasChangedObjects; }
  void MarkWritten() {
    isModified = hasChangedObjects = hasFailed = hasConflict = false;
    stored.reset();
  }
};

// There is always at least one record: without a page, there is exactly one, and an empty page is represented
// by an empty record.
class LoadedRecords {
 public:
  explicit LoadedRecords(Typesetter& typesetter) : typesetter_(typesetter) {
    ShowSingleRecord(Record::MakeEmpty());
  }

  // Shows a single record without a page.
  void ShowSingleRecord(Record record);
  // Shows the records of a page. If they can't be counted, throws without changing anything.
  void ShowPage(tagTAVPAGE* page);
  // Drops all records that have no unsaved changes, and counts the records of the page again. If this fails,
  // throws without changing anything.
  void ReloadRecords();
  void UpdateRecordCount();
  // Call this before the page is destroyed, so that nothing more is read from it. The loaded records remain
  // in memory.
  void Detach() { page_ = nullptr, count_ = 0; }

  tagTAVPAGE* Page() const { return page_; }
  uint32_t Count() const { return std::max(count_, 1u); }
  bool IsReadingRecord() const { return isReading_; }
  bool IsEmptyPage() const { return page_ && count_ == 0; }

  // Returns a record, which is read if it isn't loaded yet. It remains loaded until `FreeUnusedRecords`,
  // `ShowPage`, `ShowSingleRecord` or `ReloadRecords` is called.
  LoadedRecord& Get(uint32_t index);
  RecordLayout& GetLayout(uint32_t index) { return Get(index).layout; }
  const Record& Text(uint32_t index) { return GetLayout(index).Text(); }
  TextLocation Locate(Position position) { return Text(position.record).Locate(position.offset); }
  // Returns null if the record isn't loaded.
  LoadedRecord* Find(uint32_t index);
  const std::map<uint32_t, std::unique_ptr<LoadedRecord>>& Loaded() const { return loaded_; }
  // While records are being inserted or deleted, their indexes in the page can differ from those in this
  // object. If a callback runs during this time, call this function with false before the callback, and with
  // true after it. In between, reading a record that isn't loaded throws.
  void SetCanReadRecords(bool on) { isReadable_ = on; }
  // Returns a copy of a record. If the record isn't loaded, it is read, but not kept in memory. Use this
  // function to go through a large number of records.
  Record GetRecordCopy(uint32_t index);

  // Replaces the text of a record. The record keeps its flags, and unchanged blocks keep their lines.
  LoadedRecord& SetRecord(uint32_t index, Record record);
  // Returns all records with unsaved changes: first the records in the page, in page order, and then those
  // that have left it.
  std::vector<LoadedRecord*> GetDirtyRecords();
  // Reports whether this record still exists and has unsaved changes. Use this if events may have been
  // processed since you got the pointer.
  bool IsDirty(const LoadedRecord* record) { return std::ranges::count(GetDirtyRecords(), record) != 0; }

  // The number of external changes: saves, searches, and other changes to the page that weren't made through
  // this object.
  uint64_t ExternalChangeCount() const { return externalChangeCount_; }
  // The kinds of external changes, and what may have changed:
  //   kReload    nothing; the records are only read again
  //   kSearch    the hits, and thus the records of a page that doesn't show all records
  //   kSave      the same as for kSearch, and records that others have saved, which have a new version number
  //   kRecord    a single record, which another window has written, inserted or deleted
  //   kAnything  anything
  enum ExternalChange { kReload, kSearch, kSave, kRecord, kAnything, kExternalChangeKinds };
  void CountExternalChange(ExternalChange kind = kAnything) {
    ++externalChangeCount_, ++externalChangeCounts_[kind];
  }
  uint64_t ExternalChangeCount(ExternalChange kind) const { return externalChangeCounts_[kind]; }
  // Returns how many changes there were that weren't saved at that time.
  uint64_t UnsavedExternalChangeCount() const {
    return externalChangeCounts_[kRecord] + externalChangeCounts_[kAnything];
  }

  // Returns the same position, or the nearest one that exists if the position is beyond the end of the text.
  Position ClampPosition(Position position);

  int64_t TextWidth() const { return textArea_.width; }
  // Drops the lines of all records, and sets the width for new lines.
  void ResetLayout(TextAreaWidth area);
  // Frees all records that have no unsaved changes and that aren't needed according to `isNeeded`.
  void FreeUnusedRecords(const std::function<bool(uint32_t index)>& isNeeded);

  // Call these two functions when the page has changed. They only correct indexes, and don't read or free any
  // records.
  void OnRecordsInserted(uint32_t first, uint32_t recordCount);
  void OnRecordsRemoved(uint32_t first, uint32_t recordCount);

 private:
  std::unique_ptr<LoadedRecord> MakeLoadedRecord(Record record) const;
  void RenumberRecords(uint32_t firstIndex, int64_t offset);
  void KeepRemovedRecord(uint32_t index, std::unique_ptr<LoadedRecord> record);
  void MoveDirtyRecordsBackToPage();

  Typesetter& typesetter_;
  tagTAVPAGE* page_ = nullptr;
  uint32_t count_ = 0;
  bool isReading_ = false;
  bool isReadable_ = true;
  uint64_t externalChangeCount_ = 0;
  std::array<uint64_t, kExternalChangeKinds> externalChangeCounts_{};
  TextAreaWidth textArea_;
  std::map<uint32_t, std::unique_ptr<LoadedRecord>> loaded_;
  // Records that have left the page. They aren't freed immediately, because there may still be pointers to
  // them, and because unsaved changes must still be written.
  std::vector<std::unique_ptr<LoadedRecord>> departed_;
};

tagTAVCOUNT GetPageCounts(tagTAVPAGE* page);
std::string GetPageDescription(tagTAVPAGE* page);

}  // namespace document
