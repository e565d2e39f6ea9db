// Checks the user's rights, changes the text, and writes changed records.
#include "controls/document/editor/strings.enu.h"
#include "controls/document/view/strings.enu.h"
#include "controls/document/window/document_window.h"
#include "controls/errors/strings.enu.h"

namespace document {

// Returns the ID of the error message if the user lacks the right, and 0 if the user has it.
uint32_t DocumentWindow::FindMissingRightMessage(Right right) const {
  struct Rule {
    uint32_t anyOf;
    uint32_t refusal;
  };
  constexpr Rule kRules[] = {{TAV_RIGHT_WRITE, msg::kNoRightToEdit},
                             {TAV_RIGHT_WRITE | TAV_RIGHT_NOTES, msg::kNoRightToEditNotes},
                             {TAV_RIGHT_WRITE | TAV_RIGHT_HIGHLIGHTERS, msg::kNoRightToHighlight},
                             {TAV_RIGHT_WRITE | TAV_RIGHT_BOOKMARKS, msg::kNoRightToBookmark},
                             {TAV_RIGHT_COPY, msg::kNoRightToCopy}};
  if (right == Right::kText) right = binding_.Page() ? Right::kWrite : Right::kNotes;
  const Rule& rule = kRules[static_cast<size_t>(right)];
  const bool isMissing = binding_.Infobase() && !(Tav_GetSecurity(binding_.Infobase()) & rule.anyOf);
  return isMissing ? rule.refusal : 0;
}

void DocumentWindow::CheckRight(Right right) const {
  if (const uint32_t refusal = FindMissingRightMessage(right)) controls::Fail(ZRCTRL_FAILED, refusal);
}

void DocumentWindow::CheckEditable(Right right) const {
  CheckRight(right);
  if (options_.isReadOnly) controls::Fail(ZRCTRL_FAILED, msg::kTextIsReadOnly);
}

bool DocumentWindow::CanType() const {
  return !options_.isReadOnly && FindMissingRightMessage(Right::kText) == 0;
}

void DocumentWindow::Edit(Right right, const std::function<void(Editor&)>& work) {
  UpdateView([&] {
    CheckEditable(right);
    const uint64_t edits = editor_.EditCount();
    const int32_t code = controls::Guarded([&] { editor_.Run([&] { work(editor_); }); });
    if (editor_.EditCount() != edits) {
      view_.RevealCaret();
      isTextChanged_ = true;
    }
    controls::CheckLibraryCode(code);
  });
}

void DocumentWindow::Flush() {
  UpdateView([this] {
    editor_.GetRecordWriter().Flush();
    ReleaseLocks();
  });
}

// Failures are reported to the host by a posted message, because the host may show a message box, which must
// not happen in the middle of another command.
void DocumentWindow::WriteChangedRecords(const LoadedRecord* except) {
  std::optional<common::CException> failure = editor_.GetRecordWriter().TryWriteChangedRecords(except);
  if (!failure || unreportedFailure_) return;
  unreportedFailure_ = std::move(failure);
  desk::Wnd_Post(Window(), kReportFailureMessage);
}

void DocumentWindow::WriteBeforeUnloading() {
  editor_.GetRecordWriter().ForgetWriteFailures();
  WriteChangedRecords();
}

void DocumentWindow::ReleaseLocks() {
  if (!editor_.IsRunning()) editor_.GetRecordWriter().ReleaseLocks();
}

void DocumentWindow::ResolveConflict(bool keepOwnText) {
  UpdateView([&] {
    LockingRecordWriter& store = editor_.GetRecordWriter();
    LoadedRecord* const record = store.FindConflictingRecord();
    if (!record) return;
    if (keepOwnText)
      store.SaveAsNewRecord(*record);
    else
      store.DiscardChanges(*record);
    if (!store.FindConflictingRecord()) unreportedFailure_.reset();
  });
}

void DocumentWindow::ReportFailure() {
  if (const std::optional<common::CException> failure = std::exchange(unreportedFailure_, std::nullopt))
    throw *failure;
}

void DocumentWindow::WriteInIdle() {
  LoadedRecord* const atCaret = view_.Records().Find(view_.GetSelection().caret.record);
  WriteChangedRecords(atCaret && editor_.GetRecordWriter().MatchesStoredText(*atCaret) ? nullptr : atCaret);
  ReleaseLocks();
}

void DocumentWindow::MarkRecordsOutdated() {
  binding_.MarkRecordsOutdated();
}

void DocumentWindow::MarkHitsOutdated() {
  binding_.MarkRecordsOutdated(LoadedRecords::kReload);
}

void DocumentWindow::RepaintText() {
  desk::Wnd_Invalidate(Window());
}

bool DocumentWindow::MayJoinRecords() const {
  return binding_.ViewMode() != DOCUMENT_VIEW_CHECKED;
}

// The host shows the progress, and may process paint messages of all windows while doing so. During a long
// command, this window therefore isn't repainted, and no further records can be loaded during the
// notification.
bool DocumentWindow::ReportProgress(uint32_t state, uint32_t percent) {
  const bool isAtWork = state != DOCUMENT_WORK_DONE;
  if (std::exchange(isAtWork_, isAtWork) != isAtWork) {
    windowsAtWork_ += isAtWork ? 1 : -1;
    if (isUpdating_) desk::Wnd_SuspendPainting(Window(), isAtWork);
  }
  isReporting_ = true;
  view_.Records().SetCanReadRecords(false);
  const bool goesOn = Notify(DOCUMENT_EVENT_WORK, percent, state) == 0;
  view_.Records().SetCanReadRecords(true);
  isReporting_ = false;
  return goesOn;
}

}  // namespace document
