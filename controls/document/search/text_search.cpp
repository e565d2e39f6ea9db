/*
 * Searches a document record by record, replaces text on the way and can revert those
 * replacements. The caller examines the visible text of the loaded record, advances `textIndex`
 * and calls MoveToNextRecord until it returns false, then EndWithoutMatch. Callbacks can change
 * the document or close the window, so ResumeAfterCallback must follow them before the text or an
 * index is used. ApplyCorrections does this itself and then loads the corrected record again.
 */
#include "controls/document/search/text_search.h"

#include "controls/document/editor/record_serialization.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/document/view/caret_movement.h"
#include "controls/document/view/strings.enu.h"
#include "controls/errors/exceptions_and_error_codes.h"

namespace document {
namespace {

// Number of searched records after which the memory of unused records is freed.
constexpr uint32_t kRecordsBetweenPrunes = 64;

uint64_t CountChanges(Editor& editor) {
  return editor.EditCount() + editor.Records().ExternalChangeCount();
}

}  // namespace

TextSearch::TextSearch(Editor& editor, std::function<bool()> windowExists, DOCUMENTSTOPPROC stop, void* user,
                       bool canRevert)
    : editor_(editor),
      windowExists_(std::move(windowExists)),
      stop_(stop),
      user_(user),
      canRevert_(canRevert),
      before_(editor.GetRecordWriter().BeginEdit()),
      textsShown_(GetView().ShownTextCount()) {
  // RevertCorrections puts this offset back, since corrections before the tracked caret move it.
  if (editor_.TrackedPosition()) trackedOffsetBefore_ = editor_.TrackedPosition()->caretOffset;
  editor_.ReplacementCount() = 0;
  editor_.SearchProgress() = 0;
  EnterRecord(GetMovementStart(GetView()));
  start_ = index_;
}

void TextSearch::EnterRecord(Position position) {
  index_ = position.record;
  const RecordLayout& layout = editor_.Records().GetLayout(index_);
  // If the record can't be read at the moment, stop, because it may contain a match.
  if (layout.Text().isTemporary) CheckReadable(layout.Text());
  id_ = layout.Text().id;
  visibleText_.emplace(layout);
  // If the record shows an error message instead of its text, skip it.
  textIndex = layout.Text().isError ? Text().size() : visibleText_->GetTextIndex(position.offset);
  // The spelling check doesn't go back past this index to find the start of a word, so that
  // corrected text isn't checked again.
  correctedEnd = layout.Text().isError ? textIndex : 0;
  changes_ = CountChanges(editor_);
}

bool TextSearch::MoveToNextRecord() {
  textIndex = Text().size() - 1;
  hasReachedEnd_ = index_ + 1 >= editor_.Records().Count();
  if (hasReachedEnd_) return false;
  editor_.GetRecordWriter().Write(editor_.Records().Get(index_));
  // RevertCorrections restores a record only if it still has this version, so it must be read
  // after the write.
  if (IsLastCorrected()) versions_.back() = editor_.Records().Text(index_).version;
  if (index_ % kRecordsBetweenPrunes == 0) GetView().FreeUnusedRecords();
  ResumeAfterCallback();
  EnterRecord({std::min(index_ + 1, editor_.Records().Count() - 1)});
  const uint32_t start = std::min(start_, index_), count = editor_.Records().Count();
  editor_.SearchProgress() = static_cast<uint32_t>(uint64_t{index_ - start} * 100 / (count - start));
  if (!stop_) return true;
  const bool isStopped = stop_(user_);
  ResumeAfterCallback();
  return !isStopped;
}

// Returns true if nothing has changed. Otherwise the record has been loaded again, and the caller
// must check that the text at `textIndex` is still the expected one. Throws SearchAborted if the
// window is gone or the view's count of shown texts has changed.
bool TextSearch::ResumeAfterCallback() {
  if (!windowExists_()) throw SearchAborted();
  editor_.GetHost().ApplyPendingChanges();
  if (GetView().ShownTextCount() != textsShown_) throw SearchAborted();
  if (CountChanges(editor_) == changes_) return true;
  Position position{index_, visibleText_->GetOffsetInRecord(textIndex)};
  // EnterRecord sets `correctedEnd` back to 0, which would allow a corrected word to be checked
  // again.
  const bool wasBehindCorrection = correctedEnd == textIndex;
  if (tagTAVPAGE* const page = editor_.Records().Page()) {
    int32_t flag = 0;
    if (Tav_FindRecordByID(page, &id_, &position.record, &flag) != TAV_OK) position = {index_};
    // A nonzero flag discards the old offset, and a negative one also moves on by one record.
    // ClampPosition then has to deal with a result past the last record.
    if (flag != 0) position = {position.record + (flag < 0)};
  }
  EnterRecord(editor_.Records().ClampPosition(position));
  if (wasBehindCorrection) correctedEnd = textIndex;
  return false;
}

void TextSearch::ApplyCorrections(
    const std::function<std::vector<SearchableText::Correction>()>& findCorrections) {
  editor_.Run([&] {
    ResumeAfterCallback();
    const std::vector<SearchableText::Correction> corrections = findCorrections();
    if (corrections.empty()) return;
    // Counts the characters after the last correction, including hidden ones. Their number stays
    // the same, so the position behind the correction can be found from the end of the new record.
    const uint32_t rest = editor_.Records().Text(index_).Length() -
                          (visibleText_->GetOffsetInRecord(corrections.back().to - 1) + 1);
    const Record before = editor_.Records().Text(index_);
    tagDOCUMENTVIEWPOS* const tracked = editor_.TrackedPosition();
    const bool isTracked = tracked && tracked->caretRecord == id_;
    // This needs the old visible text and the old offsets, so it must come before the change.
    const uint32_t trackedOffset = isTracked ? FindOffsetAfter(corrections, tracked->caretOffset) : 0;
    editor_.ChangeRecordWithoutUndo(
        index_, [&](const Record& record) { return visibleText_->ApplyCorrections(record, corrections); });
    if (isTracked) tracked->caretOffset = trackedOffset;
    if (canRevert_ && !IsLastCorrected()) {
      originalRecords_.Add(before);
      versions_.push_back(0);
    }
    editor_.ReplacementCount() += static_cast<uint32_t>(corrections.size());
    EnterRecord({index_, editor_.Records().Text(index_).Length() - rest});
    correctedEnd = textIndex;
  });
}

uint32_t TextSearch::FindOffsetAfter(const std::vector<SearchableText::Correction>& corrections,
                                     uint32_t offset) const {
  uint32_t corrected = offset;
  for (const SearchableText::Correction& correction : corrections) {
    // Only corrections that end before the offset move it. If 5 characters become 3, the
    // difference wraps, but adding it in 32 bits still subtracts 2: offset 20 becomes 18.
    if (visibleText_->GetOffsetInRecord(correction.to - 1) < offset)
      corrected += static_cast<uint32_t>(correction.text.size() - (correction.to - correction.from));
  }
  return corrected;
}

void TextSearch::CorrectSelection(const std::string& text, bool keepCase) {
  if (!GetView().IsSelectionFound()) return;
  const size_t length = textIndex - visibleText_->GetTextIndex(GetView().GetSelection().start.offset);
  if (length == 0) return;
  const std::string found = Text().substr(textIndex - length, length);
  try {
    ApplyCorrections([&]() -> std::vector<SearchableText::Correction> {
      // If the found words are no longer there, the empty list makes ApplyCorrections do nothing.
      if (textIndex < length || Text().compare(textIndex - length, length, found) != 0) return {};
      return {{textIndex - length, textIndex, keepCase ? MatchCase(found, text) : text}};
    });
  } catch (const common::CException&) {
    ResumeAfterCallback();
    // If another user has changed the text, the selected match is no longer marked as found. Select it
    // backward, so that the caret is at its start, and the next search finds it again.
    const Selection selection = GetView().GetSelection();
    if (!GetView().IsSelectionFound()) GetView().Select(selection.end, selection.start);
    throw;
  }
}

void TextSearch::RevertCorrections() {
  LockingRecordWriter& store = editor_.GetRecordWriter();
  const size_t all = versions_.size();
  const uint32_t progress = editor_.SearchProgress();
  std::optional<common::CException> failure;
  for (; !versions_.empty(); versions_.pop_back()) {
    if (!windowExists_()) throw SearchAborted();
    const size_t last = versions_.size() - 1;
    try {
      // A different version means that the record has been changed since, and restoring it would
      // destroy that change.
      if (store.FindVersion(originalRecords_.IdAt(last)) == versions_.back())
        store.Restore(originalRecords_.GetRecord(last));
    } catch (const common::CException& error) {
      if (!failure) failure = error;
    }
    editor_.SearchProgress() = static_cast<uint32_t>(progress * last / all);
    // The callback's answer is ignored, so it can't stop the reverting.
    if (stop_) stop_(user_);
  }
  if (!windowExists_()) throw SearchAborted();
  editor_.ReplacementCount() = 0;
  if (editor_.TrackedPosition()) editor_.TrackedPosition()->caretOffset = trackedOffsetBefore_;
  editor_.GetHost().MarkHitsOutdated();
  const Selection& selection = GetView().GetSelection();
  GetView().OnTextChanged(selection.anchor, selection.caret);
  if (failure) throw *failure;
  store.EndEdit(before_);
}

void TextSearch::Select(size_t from, size_t to) {
  // The end comes from the last selected character, because hidden characters may lie before the
  // one at `to`. The range must not be empty.
  GetView().Select({index_, visibleText_->GetOffsetInRecord(from)},
                   {index_, visibleText_->GetOffsetInRecord(to - 1) + 1});
  GetView().RevealCaret(kUpperThird);
  GetView().MarkSelectionAsFound();
}

void TextSearch::EndWithoutMatch() {
  GetView().MoveCaret({index_, visibleText_->GetOffsetInRecord(textIndex)}, false);
  GetView().RevealCaret(kUpperThird);
  // After a stop by the callback, this flag is false and the function returns normally.
  if (hasReachedEnd_) controls::Fail(ZRCTRL_NO_DATA, msg::kTextEndsHere);
}

std::string CleanSearchText(const char* text) {
  std::string plain = text ? text : "";
  if (plain.size() > DOCUMENT_MAX_FIND_TEXT) controls::Fail(ZRCTRL_FAILED, msg::kSearchTextTooLong);
  // Both kForeignLetter and kForeignSymbol are control characters, so no pattern can contain them
  // after this.
  std::ranges::replace_if(
      plain, [](char c) { return IsControl(c) && c != kTab; }, ' ');
  return plain;
}

}  // namespace document
