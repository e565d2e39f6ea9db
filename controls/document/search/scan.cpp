/*
 * Moves through the records of a document one at a time, loads the shown text of each and corrects
 * passages in it. Enter loads a record and notes the change count; NextRecord writes the record it
 * leaves before it enters the next. After a callback, Resume must run before an index is used
 * again, because it compares that count and finds the place anew if the text has changed. If
 * former records are kept, TakeBack restores those whose version is still the one noted.
 */
#include "controls/document/search/scan.h"

#include "controls/document/editor/stored_text.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/document/view/motions.h"
#include "controls/document/view/strings.enu.h"
#include "controls/errors/errors.h"

namespace document {
namespace {

// The records behind a scan are freed in batches of so many.
constexpr uint32_t kRecordsBetweenPrunes = 64;

uint64_t ChangesOf(Editor& editor) {
  return editor.Edits() + editor.Records().Upheavals();
}

}  // namespace

Scan::Scan(Editor& editor, std::function<bool()> exists, DOCUMENTSTOPPROC stop, void* user, bool keepsFormer)
    : editor_(editor),
      exists_(std::move(exists)),
      stop_(stop),
      user_(user),
      keepsFormer_(keepsFormer),
      before_(editor.GetStore().Begin()),
      textsShown_(GetView().TextsShown()) {
  editor_.Replacements() = 0;
  editor_.SearchProgress() = 0;
  Enter(StartAtGoal(GetView()));
  start_ = index_;
}

void Scan::Enter(Position position) {
  index_ = position.record;
  const RecordLayout& layout = editor_.Records().Layout(index_);
  if (layout.Text().isPassing) NeedSound(layout.Text());  // what is sought may stand there
  id_ = layout.Text().id;
  shown_.emplace(layout);
  // The words of an error are not the record's.
  at = layout.Text().isError ? Text().size() : shown_->IndexOf(position.offset);
  correctedTo = layout.Text().isError ? at : 0;
  changes_ = ChangesOf(editor_);
}

bool Scan::NextRecord() {
  at = Text().size() - 1;
  hasReachedEnd_ = index_ + 1 >= editor_.Records().Count();
  if (hasReachedEnd_) return false;
  editor_.GetStore().Write(editor_.Records().Get(index_));
  // The version is read after the write, so that TakeBack can tell whether the record has been
  // changed again since.
  if (IsLastCorrected()) versions_.back() = editor_.Records().Text(index_).version;
  if (index_ % kRecordsBetweenPrunes == 0) GetView().Prune();
  Resume();
  // Resume may have moved to another record or found fewer of them, so the next index is limited
  // to the last record.
  Enter({std::min(index_ + 1, editor_.Records().Count() - 1)});
  // Removed records can bring the index below the start, and the subtraction would then wrap. With
  // start 10, index 35 and 60 records, the progress is 25 * 100 / 50 = 50.
  const uint32_t start = std::min(start_, index_), count = editor_.Records().Count();
  editor_.SearchProgress() = static_cast<uint32_t>(uint64_t{index_ - start} * 100 / (count - start));
  if (!stop_) return true;
  const bool isStopped = stop_(user_);
  Resume();
  return !isStopped;
}

bool Scan::Resume() {
  if (!exists_()) throw TextIsGone();
  editor_.GetSurroundings().CatchUp();
  if (GetView().TextsShown() != textsShown_) throw TextIsGone();
  if (ChangesOf(editor_) == changes_) return true;
  Position position{index_, shown_->OffsetOf(at)};
  const bool wasBehindCorrection = correctedTo == at;
  if (tagTAVPAGE* const page = editor_.Records().Page()) {
    int32_t flag = 0;
    if (Tav_FindRecordByID(page, &id_, &position.record, &flag) != TAV_OK) position = {index_};
    // A nonzero flag drops the offset, and a negative one moves on to the next record.
    if (flag != 0) position = {position.record + (flag < 0)};
  }
  Enter(editor_.Records().Clamped(position));
  if (wasBehindCorrection) correctedTo = at;
  return false;
}

void Scan::Correct(const std::function<std::vector<ShownText::Correction>()>& choose) {
  editor_.Run([&] {
    Resume();
    const std::vector<ShownText::Correction> corrections = choose();
    if (corrections.empty()) return;
    // The text behind the last correction keeps its length, so counting from the end finds the new
    // position. If 8 of 20 characters follow and the record grows to 23, the scan goes on at
    // offset 15.
    const uint32_t rest =
        editor_.Records().Text(index_).Length() - (shown_->OffsetOf(corrections.back().to - 1) + 1);
    const Record before = editor_.Records().Text(index_);
    editor_.Rewrite(index_, [&](const Record& record) { return shown_->Corrected(record, corrections); });
    // Only the state before the first correction of a record is kept. The 0 holds the place until
    // NextRecord knows the written version.
    if (keepsFormer_ && !IsLastCorrected()) {
      former_.Add(before);
      versions_.push_back(0);
    }
    editor_.Replacements() += static_cast<uint32_t>(corrections.size());
    Enter({index_, editor_.Records().Text(index_).Length() - rest});
    correctedTo = at;
  });
}

void Scan::CorrectSelection(const std::string& text, bool carriesCase) {
  if (!GetView().IsFound()) return;
  const size_t length = at - shown_->IndexOf(GetView().GetSelection().start.offset);
  if (length == 0) return;
  const std::string found = Text().substr(at - length, length);
  try {
    Correct([&]() -> std::vector<ShownText::Correction> {
      // Correct has resumed by now, so the text may differ from `found`. The first test keeps the
      // subtraction from wrapping.
      if (at < length || Text().compare(at - length, length, found) != 0) return {};
      return {{at - length, at, carriesCase ? InCaseOf(found, text) : text}};
    });
  } catch (const common::CException&) {
    Resume();
    // Others have changed the text. The next search begins with these words.
    const Selection selection = GetView().GetSelection();
    if (!GetView().IsFound()) GetView().Select(selection.end, selection.start);
    throw;
  }
}

void Scan::TakeBack() {
  Store& store = editor_.GetStore();
  const size_t all = versions_.size();
  const uint32_t progress = editor_.SearchProgress();
  std::optional<common::CException> failure;
  for (; !versions_.empty(); versions_.pop_back()) {
    if (!exists_()) throw TextIsGone();
    const size_t last = versions_.size() - 1;
    try {
      if (store.VersionOf(former_.IdAt(last)) == versions_.back()) store.Restore(former_.At(last));
    } catch (const common::CException& refusal) {
      // One refusal doesn't end the loop: the other records are still tried, and the first error
      // is thrown afterwards.
      if (!failure) failure = refusal;
    }
    // The progress runs back to zero: from 60 with 4 records, it shows 45, 30, 15 and 0.
    editor_.SearchProgress() = static_cast<uint32_t>(progress * last / all);
    if (stop_) stop_(user_);
  }
  if (!exists_()) throw TextIsGone();
  editor_.Replacements() = 0;
  editor_.GetSurroundings().NoteStaleHits();
  const Selection& selection = GetView().GetSelection();
  GetView().TextChanged(selection.anchor, selection.caret);
  if (failure) throw *failure;
  store.EndEdit(before_);
}

void Scan::Select(size_t from, size_t to) {
  GetView().Select({index_, shown_->OffsetOf(from)}, {index_, shown_->OffsetOf(to - 1) + 1});
  GetView().RevealCaret(kUpperThird);
  GetView().MarkAsFound();
}

void Scan::Finish() {
  GetView().MoveCaret({index_, shown_->OffsetOf(at)}, false);
  GetView().RevealCaret(kUpperThird);
  if (hasReachedEnd_) controls::Fail(ZRCTRL_NO_DATA, msg::kTextEndsHere);
}

// A null pointer counts as empty text, and exactly DOCUMENT_MAX_FIND_TEXT characters are still
// accepted.
std::string SearchText(const char* text) {
  std::string plain = text ? text : "";
  if (plain.size() > DOCUMENT_MAX_FIND_TEXT) controls::Fail(ZRCTRL_FAILED, msg::kSearchTextTooLong);
  std::ranges::replace_if(
      plain, [](char c) { return IsControl(c) && c != kTab; }, ' ');
  return plain;
}

}  // namespace document
