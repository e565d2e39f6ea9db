/*
 * Runs a build or a step in a window that shows its progress, and sums up the result at the end.
 * `RunWithStatusWindow` asks the questions that must come first and opens `CStatusDlg`, which
 * starts the run once its window is on the screen. The run then calls back into the dialog as its
 * `RunWatcher`: messages wait in a queue, and `OnProgress` paints them together with the current
 * `RunStatus` and handles window events, so that Stop works during the run. When `Execute`
 * returns, the state decides what the buttons do, and `CCompleteDlg` may show the summary.
 */
#include "infobase_builder/dialogs/build_status_dialog.h"

#include <QEvent>
#include <QProgressBar>
#include <QTimer>
#include <QWindow>
#include <filesystem>

#include "app_framework/documents/file_reading_and_saving.h"
#include "app_framework/program_texts_and_help.h"
#include "infobase_builder/base/infobase_and_filter_session.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/base/preferences.h"
#include "infobase_builder/dialogs/external_viewers.h"
#include "infobase_builder/dialogs/file_dialogs_and_filter_lists.h"
#include "infobase_builder/dialogs/untrusted_project_prompt.h"
#include "infobase_builder/document/atelier_doc.h"
#include "infobase_builder/resources/windows.enu.h"
#include "platform/clock.h"
#include "platform/desk/desktop.h"
#include "platform/desk/loop.h"

namespace infobase_builder {
namespace {

// The numbers of failures, errors and warnings. They are hidden if the messages go to a report, because those
// messages aren't counted.
class Counters {
 public:
  explicit Counters(const BuildRun& run) : run_(run) {
    constexpr int kMinCountWidth = 48;
    for (QLabel* count : {failures_, errors_, warnings_}) count->setMinimumWidth(kMinCountWidth);
    row_->setLayout(Row({Static(1197, msg::kFailuresLabel), failures_, Static(1198, msg::kErrorsLabel),
                         errors_, Static(1199, msg::kWarningsLabel), warnings_, kStretch}));
    row_->layout()->setContentsMargins({});
    // The row is hidden explicitly, which `CCompleteDlg` later tests with `isHidden` to leave the
    // numbers out of the spoken text.
    if (!run.GetPlan().report.empty()) row_->hide();
    Show();
  }

  QWidget* GetWidget() const { return row_; }
  void Show() {
    failures_->setText(QString::number(run_.GetStatus().failures));
    errors_->setText(QString::number(run_.GetStatus().errors));
    warnings_->setText(QString::number(run_.GetStatus().warnings));
  }
  // Joins the captions and numbers for screen readers. The labels are found as children of the row
  // in the order in which the layout added them, so each caption comes before its number.
  QString InWords() const {
    QStringList texts;
    for (const QLabel* label : row_->findChildren<QLabel*>()) texts += label->text();
    return texts.join(' ');
  }

 private:
  const BuildRun& run_;
  QWidget* row_ = new QWidget;
  QLabel *failures_ = Static(1015), *errors_ = Static(1013), *warnings_ = Static(1014);
};

// Chooses the caption for the output; null stands for a build. `CCompleteDlg` also uses the result
// to decide whether an empty output path may be replaced with the project's infobase.
uint32_t OutputLabel(const CStep* step) {
  if (step && (step->type == kValidate || step->type == kValidateInfobase)) return msg::kReportLabel;
  return step && (step->type == kConvert || step->type == kExtract) ? msg::kFileLabel : msg::kInfobaseLabel;
}

// Changes the value without painting it immediately. By default, a progress bar repaints itself separately
// from the rest of its window.
void SetPercent(QProgressBar* bar, uint32_t percent) {
  bar->setUpdatesEnabled(false);
  bar->setValue(static_cast<int>(percent));
  bar->setUpdatesEnabled(true);
}

class CCompleteDlg : public Dialog {
 public:
  CCompleteDlg(QWidget* parent, const infobase_builder::BuildRun& run)
      : Dialog(parent, 154, Text(msg::kBuildCompletion), 3004), counters_(run) {
    const CStep* step = run.GetStep();
    if (step) setWindowTitle(Text(msg::kStepCompletion, {GetStepNameByType(step->type)}));
    const uint32_t outputLabel = OutputLabel(step);
    std::string output = run.GetPlan().output;
    // A report or file without a path stays empty and is shown as "none", because the infobase
    // isn't what such a step writes.
    if (output.empty() && outputLabel == msg::kInfobaseLabel) output = run.GetProject().GetInfobase();
    std::error_code missing;
    // With an error code, `file_size` doesn't throw, but returns the largest possible number on
    // failure. So `missing` must be tested before `size` is shown. An empty path counts as missing
    // too.
    const uint64_t size = std::filesystem::file_size(output, missing);

    QPushButton* view = Button(1338, msg::kView, [&run] { ViewOutput(run); });
    view->setEnabled(!missing);
    QPushButton* viewLog = Button(1336, msg::kViewLog, [&run] { ViewMessageLog(run.GetPlan().log); });
    viewLog->setEnabled(run.GetStatus().hasLog);
    const RunStatus& status = run.GetStatus();
    QLabel* outcome = MakeOutcome(status);
    std::vector<std::vector<Cell>> lines{
        {Static(0, msg::kProjectLabel), MakePathLabel(1020, run.GetProject().title)},
        {Static(1032, step ? msg::kStepLabel : msg::kBuildLabel), MakeTextLabel(1009, run.GetName())},
        {Static(0, msg::kStatusLabel), outcome},
        {MakeTextLabel(1030, GetElapsedTimeFormat(run.GetElapsedSeconds()))},
        {counters_.GetWidget()}};
    // A failure takes precedence over an error, and there is one line at most. The first
    // incomplete source is named only if errors are the final outcome.
    if (!status.failedFile.empty())
      lines.push_back({Static(0, msg::kFirstFailureLabel), MakePathLabel(1037, status.failedFile)});
    else if (status.outcome == RunStatus::kFinishedWithErrors && !status.incompleteFile.empty())
      lines.push_back({Static(0, msg::kFirstErrorLabel), MakePathLabel(1037, status.incompleteFile)});
    QLabel* reason = Paragraph(1031);
    reason->setText(desk::DisplayedTextToQt(GetReason(status)));
    reason->setVisible(status.outcome != RunStatus::kSuccessful);
    QLayout* files =
        Form({{Static(1035, outputLabel),
               MakePathLabel(1007, output.empty() ? GetMessageText(msg::kNone) : output), view},
              {Static(0, msg::kSizeLabel), MakeTextLabel(1017, missing ? "-" : FormatBytes(size))},
              {Static(0, msg::kLogFileLabel), MakePathLabel(1010, run.GetPlan().log), viewLog}});
    QPushButton* ok = MakeOkButton();
    SetContent(Column({Group(step ? msg::kStep : msg::kBuild, Column({Form(lines), reason}), 1034),
                       Group(msg::kFiles, files)}),
               {ok, MakeHelpButton()});
    ok->setFocus();
    // Screen readers don't read the texts inside group boxes, so this repeats them as the description of the
    // dialog.
    QStringList spoken{outcome->text()};
    // `isVisible` would be false for both widgets here, because the dialog hasn't been shown yet.
    // `isHidden` tells whether they were hidden on purpose.
    if (!counters_.GetWidget()->isHidden()) spoken += counters_.InWords();
    if (!reason->isHidden()) spoken += reason->text();
    setAccessibleDescription(spoken.join(". "));
  }

 private:
  static QLabel* MakeOutcome(const RunStatus& status) {
    if (status.outcome == RunStatus::kFinishedWithFailures)
      return WithId(1033, Heading(msg::kFinishedWithFailures));
    if (status.outcome == RunStatus::kFinishedWithErrors)
      return WithId(1033, Heading(msg::kFinishedWithErrors));
    return WithId(1033,
                  Heading(status.outcome == RunStatus::kSuccessful ? msg::kSuccessful : msg::kUnsuccessful));
  }

  // Returns the first failure, followed by the message that ended the run if that is a different one. If
  // there were only errors, returns the first error.
  static std::string GetReason(const RunStatus& status) {
    // Without logged errors `firstError` is empty, and the closing line is used below unless there
    // is a first failure.
    if (status.outcome == RunStatus::kFinishedWithErrors && !status.firstError.empty())
      return status.firstError;
    const std::string& first = status.firstFailure;
    if (first.empty()) return status.closingLine;
    // The closing line is left out if it adds nothing. For example, the failure "a.txt: Disk full"
    // with the closing line "Disk full" gives just the failure, while the closing line "Stopped"
    // would follow on a second line.
    const bool saysAll =
        status.outcome == RunStatus::kFinishedWithFailures || first.ends_with(status.closingLine);
    return saysAll ? first : first + '\n' + status.closingLine;
  }

  Counters counters_;
};

class CStatusDlg : public Dialog, private RunWatcher {
 public:
  CStatusDlg(QWidget* parent, const std::string& caption, infobase_builder::BuildRun& run)
      : Dialog(parent, 173, desk::ToQt(caption), 3018), run_(run), counters_(run), frame_(parent->window()) {
    constexpr int kWidth = 110, kLines = 12;  // characters and lines
    while (frame_->parentWidget()) frame_ = frame_->parentWidget()->window();
    frame_->installEventFilter(this);
    setWindowFlag(Qt::WindowMinimizeButtonHint);
    messages_->setUniformItemSizes(true);
    // With an average character width of 7 and a line spacing of 16 pixels, this gives 770 by 192
    // pixels.
    messages_->setMinimumSize(kWidth * fontMetrics().averageCharWidth(),
                              kLines * fontMetrics().lineSpacing());
    const std::string& output = run.GetPlan().output;
    QLayout* what = Form(
        {{Static(0, msg::kProjectLabel), MakePathLabel(1007, run.GetProject().title)},
         {Static(0, run.GetStep() ? msg::kStepLabel : msg::kBuildLabel), MakeTextLabel(1009, run.GetName())},
         {Static(0, msg::kOutputLabel),
          MakePathLabel(1036, output.empty() ? GetMessageText(msg::kNone) : output)}});
    QLayout* progress = Form({{Static(0, msg::kStepLabel), step_},
                              {stepBar_},
                              {Static(0, msg::kFileLabel), file_},
                              {Static(0, msg::kStatusLabel), text_},
                              {fileBar_}});
    QGroupBox* log =
        Group(msg::kMessages, Column({messages_, Row({counters_.GetWidget(), kStretch, elapsed_})}));
    QBoxLayout* content = Column({what, Group(msg::kProgress, progress), log});
    content->setStretchFactor(log, 1);
    SetContent(content, {viewLog_, restart_, close_, MakeHelpButton()});
    // The timer fires once the event loop of the dialog runs, when the window exists;
    // `BuildOnceShown` needs its window handle. With 50 attempts of 10 milliseconds, it waits
    // about half a second at most.
    QTimer::singleShot(0, this, [this] { BuildOnceShown(50); });
  }

 private:
  // `kIdle` means that the last run ended with a result other than 0, so it can be restarted and
  // closing returns `kCancel`. `kFinished` means the result 0, and closing returns `kOk`.
  // `kStopping` lasts from the click on Stop until `Execute` returns.
  enum State { kIdle, kRunning, kStopping, kFinished };

  bool OffersView() const { return state_ == kFinished && !run_.GetPlan().output.empty(); }

  // The OK button serves as both View and Restart, and `OffersView` decides here and in
  // `ShowButtons` which one it is. During a run it does nothing, so a run can't start inside
  // another one.
  void OnOK() override {
    if (state_ == kIdle || state_ == kFinished) {
      if (OffersView())
        ViewOutput(run_);
      else
        BuildProject();
    }
  }

  // During a run this is called from within `Execute`, through the events that `OnProgress`
  // handles. So it must not close the dialog, but only asks the run to stop; `BuildProject` sets
  // the final state afterwards.
  void OnCancel() override {
    if (state_ == kIdle || state_ == kFinished) return done(state_ == kFinished ? kOk : kCancel);
    state_ = kStopping;
    run_.Stop();
    ShowButtons();
  }

  // Starts the run when the desktop has placed this window, or when no attempts are left. If the run started
  // earlier, its questions could appear in the wrong position.
  void BuildOnceShown(int attempts) {
    constexpr int kMilliseconds = 10;
    if (attempts == 0 || windowHandle()->isExposed()) return BeginBuild();
    QTimer::singleShot(kMilliseconds, this, [=, this] { BuildOnceShown(attempts - 1); });
  }

  void BeginBuild() {
    // Paints the window first, because `Check` accesses every source file and can take a while.
    OnProgress();
    if (run_.Check()) return BuildProject();
    run_.Execute(*this);  // may write the reason to the log
    GetUser().ShowMessage(kError, run_.GetPlan().failure->text);
    done(kCancel);
  }

  // Performs one run from start to end, and is used for the first run as well as for Restart. It
  // returns when the run is over and the summary, if any, has been closed.
  void BuildProject() {
    state_ = kRunning;
    messages_->clear();
    // The old width belongs to lines that have just been removed.
    widest_ = 0;
    ShowButtons();
    // Lets the first `OnProgress` paint at once, even if the interval from an earlier run hasn't
    // passed.
    nextPaint_ = 0;
    run_.Execute(*this);
    const RunStatus& status = run_.GetStatus();
    // `OnProgress` skips updates that come too early, so the last values and lines may not have
    // been shown yet. This must come before `SelectFirstProblem`, which searches the list for a
    // line that may still be waiting.
    ShowStatus();
    SelectFirstProblem();
    // The state must be set before `ShowButtons`, which derives the captions from it.
    state_ = status.result == 0 ? kFinished : kIdle;
    ShowButtons();
    // If the user declined a question or stopped the run, there is neither a sound nor a summary.
    if (status.outcome == RunStatus::kDeclined || status.stopped) return;
    desk::Desk_Beep();
    // While the program is minimized, the title of the main window reports the end in place of the
    // summary dialog.
    if (frame_->isMinimized()) return ShowInFrame(Text(msg::kComplete));
    if (Preferences::Read().showCompletion) CCompleteDlg(this, run_).Run();
  }

  // Must be called after each change of `state_` that affects the buttons. While the run is
  // stopping, the Stop button is disabled, so that it can't be clicked twice.
  void ShowButtons() {
    const bool isBusy = state_ == kRunning || state_ == kStopping;
    close_->setText(Text(isBusy ? msg::kStop : state_ == kFinished ? msg::kDone : msg::kCancelRun));
    close_->setEnabled(state_ != kStopping);
    close_->setFocus();
    restart_->setText(Text(OffersView() ? msg::kView : msg::kRestart));
    // View needs an existing output file; Restart needs only that no run is in progress.
    restart_->setEnabled(!isBusy && (!OffersView() || PathExists(run_.GetPlan().output)));
    viewLog_->setEnabled(!isBusy && run_.GetStatus().hasLog);
  }

  void ShowStatus() {
    const RunStatus& status = run_.GetStatus();
    step_->SetPath(status.step);
    file_->SetPath(status.file);
    text_->SetPath(status.text);
    SetPercent(stepBar_, status.stepPercent);
    SetPercent(fileBar_, status.filePercent);
    elapsed_->setText(desk::ToQt(GetElapsedTimeFormat(run_.GetElapsedSeconds())));
    counters_.Show();
    ShowLines();
    if (frame_->isMinimized())
      ShowInFrame(QString("%1 %2%").arg(desk::ToQt(status.step)).arg(status.stepPercent));
  }

  // Adds the new lines to the list. The list displays all items with the size of the last one, so the last
  // item gets the width of the longest line.
  void ShowLines() {
    constexpr int kSlack = 8;  // characters
    if (waitingLines_.isEmpty()) return;
    // Only the new line with the most characters is measured. The slack leaves room for shorter
    // lines with wider letters, and `widest_` keeps the maximum over all earlier updates of this
    // run.
    const QString longest = *std::ranges::max_element(waitingLines_, {}, &QString::size);
    widest_ = std::max(widest_, fontMetrics().horizontalAdvance(longest + QString(kSlack, 'x')));
    messages_->addItems(std::exchange(waitingLines_, {}));
    messages_->item(messages_->count() - 1)->setSizeHint({widest_, fontMetrics().lineSpacing()});
    // Resetting the view also clears the selection, so a line must not be selected until the last
    // lines have been added.
    messages_->reset();
    messages_->scrollToBottom();
  }

  // Selects the first failure in the list or, if there were only errors, the first error.
  void SelectFirstProblem() {
    const RunStatus& status = run_.GetStatus();
    const std::string& problem = status.firstFailure.empty() ? status.firstError : status.firstFailure;
    // The problem goes through the same conversion as the lines in `AddMessage`, otherwise an
    // exact match could fail. If the text is empty or isn't in the list, nothing is selected.
    const auto lines = messages_->findItems(desk::DisplayedTextToQt(problem), Qt::MatchExactly);
    if (problem.empty() || lines.isEmpty()) return;
    messages_->setCurrentItem(lines.front());
    messages_->scrollToItem(lines.front(), QAbstractItemView::PositionAtCenter);
  }

  bool Confirm(const std::string& question) override { return GetUser().ShowMessage(kQuestion, question); }
  bool ConfirmWithDefaultNo(const std::string& question) override {
    // Any answer other than Yes counts as No. `ConfirmLossOfNotes` ends up here too, because this
    // class doesn't override it.
    return desk::Dlg_MessageBox(desk::Wnd_FromWidget(this), question, windowTitle().toStdString(),
                                desk::kBoxYesNo | desk::kIconWarning | desk::kDefaultSecond) == desk::kIdYes;
  }
  // Only queues the line, which is cheap enough for a burst of messages; `ShowLines` adds all
  // waiting lines at once.
  void AddMessage(const std::string& line) override { waitingLines_ << desk::DisplayedTextToQt(line); }

  // Updates the window. If the display is slow, updates become less frequent, so that they take only a small
  // part of the time.
  void OnProgress() override {
    constexpr uint64_t kMinInterval = 200, kMaxInterval = 500, kWorkForPaint = 40;
    const uint64_t start = platform::GetMonotonicMilliseconds();
    if (start < nextPaint_) return;
    ShowStatus();
    // A click on Stop is handled here, so `run_.Stop` may have been called when this returns.
    desk::Loop_ProcessWindowEvents(desk::Wnd_FromWidget(this));
    const uint64_t end = platform::GetMonotonicMilliseconds();
    // The pause is 40 times as long as the update, within the limits: 3 milliseconds give 120,
    // raised to 200; 10 give 400; 20 give 800, lowered to 500. It counts from the end of the
    // update, so a slow one can't be followed by the next at once.
    nextPaint_ = end + std::clamp((end - start) * kWorkForPaint, kMinInterval, kMaxInterval);
  }

  // Shows the progress in the title of the main window. This is used while the program is minimized.
  void ShowInFrame(const QString& progress) {
    // The original title is saved only the first time. Later calls would otherwise save the
    // progress text in its place. A null string means that nothing is saved.
    if (frameTitle_.isNull()) frameTitle_ = frame_->windowTitle();
    frame_->setWindowTitle(progress + " - " + desk::ToQt(run_.GetProject().title));
  }

  void changeEvent(QEvent* event) override {
    // Minimizing this dialog minimizes the whole program. In return, `eventFilter` restores the
    // dialog together with the main window.
    if (event->type() == QEvent::WindowStateChange && isMinimized()) frame_->showMinimized();
    Dialog::changeEvent(event);
  }

  bool eventFilter(QObject* watched, QEvent* event) override {
    if (watched == frame_ && event->type() == QEvent::WindowStateChange && !frame_->isMinimized()) {
      // Puts the original title back and leaves `frameTitle_` null, so that `ShowInFrame` saves
      // the title again next time.
      if (!frameTitle_.isNull()) frame_->setWindowTitle(std::exchange(frameTitle_, {}));
      if (isMinimized()) showNormal();
    }
    return Dialog::eventFilter(watched, event);
  }

  infobase_builder::BuildRun& run_;
  // Starts as `kRunning`, so that the OK button can't start a run before `BeginBuild` does.
  State state_ = kRunning;
  uint64_t nextPaint_ = 0;
  QStringList waitingLines_;
  int widest_ = 0;
  Counters counters_;
  QWidget* frame_;
  QString frameTitle_;
  PathLabel *step_ = new PathLabel(1006), *file_ = new PathLabel(1010), *text_ = new PathLabel(1011);
  QProgressBar *stepBar_ = WithId(1500, new QProgressBar), *fileBar_ = WithId(1501, new QProgressBar);
  QLabel* elapsed_ = Static(1030);
  QListWidget* messages_ = List(1104);
  QPushButton *restart_ = MakeOkButton(msg::kRestart), *close_ = MakeCancelButton(msg::kStop);
  QPushButton* viewLog_ = Button(1336, msg::kViewLog, [this] { ViewMessageLog(run_.GetPlan().log); });
};

}  // namespace

// Returns true if the run may go on. It compares the project file on disk with the bytes the
// document holds as stored, and asks if they differ. There is no question if the document has no
// path, the plan needs no sources or the file can't be read.
bool ConfirmOutdatedSources(QWidget* parent, const CAtelierDoc& document, const BuildRun& run) {
  const std::string& path = document.GetPathName();
  if (path.empty() || !run.GetPlan().NeedsSources()) return true;
  const std::optional<std::string> found = app_framework::ReadWholeFile(path);
  return !found || found == document.GetStoredBytes() ||
         desk::Dlg_MessageBox(desk::Wnd_FromWidget(parent),
                              GetMessageText(msg::kProjectFileHasChanged, {path}), {},
                              desk::kBoxYesNo | desk::kIconWarning | desk::kDefaultSecond) == desk::kIdYes;
}

// Returns true only if the dialog is closed after a run with the result 0. A plan that has already
// failed is reported without opening the window.
bool RunWithStatusWindow(QWidget* parent, const std::string& caption, BuildRun& run) {
  if (const std::optional<Failure>& failure = run.GetPlan().failure) {
    GetUser().ShowMessage(kError, failure->text);
    return false;
  }
  // This must come before the dialog, because its `Check` already accesses the source files.
  if (!ConfirmForeignAccess(parent, run.GetProject(), run.GetPlan().NeedsSources())) return false;
  return CStatusDlg(parent, caption, run).Run() == kOk;
}

}  // namespace infobase_builder
