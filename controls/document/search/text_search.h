// The walk of a search, from the caret to the end of the text, with one record at hand.
#pragma once

#include "controls/document/editor/editor.h"
#include "controls/document/search/visible_text.h"
#include "controls/document_editing.h"

namespace document {

// Unwinds a search when a callback has taken its window or its text away.
struct SearchAborted {};

class TextSearch {
 public:
  // `exists` tells whether the window is still there. `stop` may be null. `TakeBack` needs `keepsFormer`.
  TextSearch(Editor& editor, std::function<bool()> windowExists, DOCUMENTSTOPPROC stop, void* user,
             bool canRevert = false);

  const VisibleText& GetVisibleText() const { return *visibleText_; }
  const std::string& Text() const { return visibleText_->Text(); }
  // In that text: where the scan stands, and where the last replacement in this record has ended.
  size_t textIndex = 0;
  size_t correctedEnd = 0;

  // Writes the record that it leaves. False at the end of the text, and when the caller stops it.
  bool NextRecord();
  // After a callback, which may have done anything. Returns whether the text has stayed as it was.
  bool ResumeAfterCallback();

  // What `choose` gives for the text at hand; it is asked again when locking has brought another. The scan
  // then stands behind the last.
  void ApplyCorrections(const std::function<std::vector<VisibleText::Correction>()>& findCorrections);
  // What the last search has selected, if that still is the selection.
  void CorrectSelection(const std::string& text, bool keepCase);

  // Whether it was the caller who has ended it.
  bool IsStopped() const { return !hasReachedEnd_; }
  // Every record that it has corrected gets its old text, unless somebody else has changed it since. Throws
  // at the end when one could not.
  void RevertCorrections();

  // Selects, as found.
  void Select(size_t from, size_t to);
  // For a search that has found nothing: the caret goes to where it stands. Throws at the end of the text.
  void EndWithoutMatch();

 private:
  View& GetView() { return editor_.GetView(); }
  void EnterRecord(Position position);
  bool IsLastCorrected() const {
    return !versions_.empty() && originalRecords_.IdAt(versions_.size() - 1) == id_;
  }

  Editor& editor_;
  std::function<bool()> windowExists_;
  DOCUMENTSTOPPROC stop_;
  void* user_;

  uint32_t index_ = 0;
  tagTAVID id_{};
  std::optional<VisibleText> visibleText_;
  bool hasReachedEnd_ = false;
  const bool canRevert_;
  const Store::Start before_;
  uint32_t start_ = 0;              // the record where it has begun
  PackedRecords originalRecords_;   // those that it has corrected, as they were before
  std::vector<uint32_t> versions_;  // of each, as it was written
  // When it last looked.
  uint64_t textsShown_;
  uint64_t changes_ = 0;
};

// With blanks for control characters, but for tabs. Throws when it is too long.
std::string CleanSearchText(const char* text);

}  // namespace document
