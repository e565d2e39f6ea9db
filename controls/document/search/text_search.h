// Goes through the text from the caret to the end, record by record. Used by find and replace and by the
// spelling check.
#pragma once

#include "controls/document/editor/editor.h"
#include "controls/document/search/searchable_text.h"
#include "controls/document_editing_api.h"

namespace document {

// Thrown to end a search after a callback has destroyed the window or replaced its text.
struct SearchAborted {};

class TextSearch {
 public:
  // `windowExists` returns whether the window still exists. `stop` can be null. `canRevert` must be true if
  // `RevertCorrections` will be called.
  TextSearch(Editor& editor, std::function<bool()> windowExists, DOCUMENTSTOPPROC stop, void* user,
             bool canRevert = false);

  const SearchableText& GetSearchableText() const { return *visibleText_; }
  const std::string& Text() const { return visibleText_->Text(); }
  // `textIndex` is the current position of the search in `Text()`. `correctedEnd` is the end of the last
  // replacement in this record.
  size_t textIndex = 0;
  size_t correctedEnd = 0;

  // Writes the current record and goes to the next one. Returns false at the end of the text, or if the host
  // stops the search.
  bool MoveToNextRecord();
  // Must be called after each callback, because the host may have changed anything. Returns whether the
  // record's text is unchanged.
  bool ResumeAfterCallback();

  // Applies the corrections that `findCorrections` returns for the current record, and continues the search
  // after the last of them. If locking the record loads a newer text, `findCorrections` is called again.
  void ApplyCorrections(const std::function<std::vector<SearchableText::Correction>()>& findCorrections);
  // Replaces the text that the last search selected. Does nothing if the selection has changed since.
  void CorrectSelection(const std::string& text, bool keepCase);

  // Returns whether the host has stopped the search before it reached the end of the text.
  bool IsStopped() const { return !hasReachedEnd_; }
  // Restores the old text of all corrected records, except those that somebody else has changed since. If a
  // record can't be restored, throws at the end.
  void RevertCorrections();

  // Selects this part of `Text()` in the window and marks it as found.
  void Select(size_t from, size_t to);
  // Ends a search that found nothing. Moves the caret to the current position of the search, and throws if
  // that is the end of the text.
  void EndWithoutMatch();

 private:
  DocumentViewModel& GetView() { return editor_.GetView(); }
  void EnterRecord(Position position);
  // Returns where a position in the current record will be after these corrections.
  uint32_t FindOffsetAfter(const std::vector<SearchableText::Correction>& corrections, uint32_t offset) const;
  bool IsLastCorrected() const {
    return !versions_.empty() && originalRecords_.IdAt(versions_.size() - 1) == id_;
  }

  Editor& editor_;
  std::function<bool()> windowExists_;
  DOCUMENTSTOPPROC stop_;
  void* user_;

  uint32_t index_ = 0;
  tagTAVID id_{};
  std::optional<SearchableText> visibleText_;
  bool hasReachedEnd_ = false;
  const bool canRevert_;
  const LockingRecordWriter::Start before_;
  uint32_t start_ = 0;                    // index of the record where the search started
  DiskBackedRecordList originalRecords_;  // original versions of the corrected records
  std::vector<uint32_t> versions_;        // version of each corrected record after writing it
  uint32_t trackedOffsetBefore_ = 0;      // caret offset in the host's tracked position before the search
  // Values of change counters when the search last looked at the view.
  uint64_t textsShown_;
  uint64_t changes_ = 0;
};

// Replaces control characters, except for tabs, with spaces. Throws if the text is too long.
std::string CleanSearchText(const char* text);

}  // namespace document
