/*
 * Carries out one planned run, either a whole build or a single step, and reports how it went. The
 * constructors make the plan, Check tests it against the current files, and Execute prepares the
 * run, runs the steps through the filter framework, settles the outcome and closes the log, in
 * this order. These stages share the plan and a status record in which a result of 0 means that
 * nothing has failed so far. While the steps run, callbacks carry messages and progress from the
 * framework to the log, the status and the watcher, and carry a request to stop back to the
 * framework.
 */
#include "infobase_builder/builds/build_run.h"

#include <algorithm>
#include <filesystem>
#include <utility>

#include "filters/filter_framework_interface.h"
#include "filters/kit/file_and_path_utilities.h"
#include "filters/kit/file_overwrite_protection.h"
#include "infobase_builder/base/folder_creation.h"
#include "infobase_builder/base/infobase_and_filter_session.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/base/preferences.h"
#include "infobase_builder/builds/reader_notes_file_finder.h"
#include "infobase_builder/projects/infobase_to_project_map.h"
#include "infobase_builder/resources/messages.enu.h"
#include "manager/tav.h"
#include "platform/code_page.h"
#include "platform/file_transaction.h"
#include "platform/folder_handle.h"
#include "platform/mixed_text.h"
#include "platform/path.h"
#include "uikit/base/locale_resources.h"
#include "uikit/base/system_error_text.h"

namespace infobase_builder {
namespace {

constexpr uint32_t kWhole = 100;
// The result of a run that ends before its first step, because the log can't be created or the
// user declines. It isn't 0, so it can't pass for success.
constexpr int32_t kNotStarted = -1;

// Changes the working folder for as long as the object lives.
class InFolder {
 public:
  explicit InFolder(const std::string& folder) { std::filesystem::current_path(folder, ignored_); }
  ~InFolder() { std::filesystem::current_path(before_, ignored_); }

 private:
  // Initialized before the constructor's body runs, so it holds the folder that was current before
  // the change.
  std::string before_ = GetWorkingFolder();
  std::error_code ignored_;  // a failure to change the folder is harmless: the steps get only absolute paths
};

// A URL counts as present without being tested. An empty list of sources also gives true.
bool HasNoSource(const tagATPROJECT& project) {
  return std::ranges::none_of(project.sources, [&](const tagSOURCEFILENODE& source) {
    return source.type == kUrl || PathExists(project.GetPath(source));
  });
}

// Returns the folder with the pictures that were exported together with a flat file, which is an infobase in
// text form. Returns an empty string if there is no such folder.
std::string GetPictureFolder(const std::string& flatFile) {
  // For "book.txt", this looks for the folder "book.OB" and requires the file "book.DEF". A ".DEF"
  // file itself gives no folder, because the plan lists it as an output of its own and the folder
  // would otherwise come up twice.
  const std::string folder = flt::GiveNewExtension(flatFile, "OB");
  const bool hasDefinitions = PathExists(flt::GiveNewExtension(flatFile, "DEF"));
  return hasDefinitions && !flatFile.ends_with(".DEF") && IsDirectory(folder) ? folder : "";
}

// The pointer belongs to `text`, so the string must stay alive and unchanged while the pointer is
// in use.
const char* OrNull(const std::string& text) {
  return text.empty() ? nullptr : text.c_str();
}

// Converts a list of files to the structure that the framework expects. The files must outlive this object.
class FileList {
 public:
  // The nodes get their full number at once, because they point to each other and a growing vector
  // would move them. Three files give the chain 0, 1, 2, null; no files give a null `first`.
  FileList(STEPIOTYPE kind, std::span<const PlannedFile> files) : nodes_(files.size()) {
    for (size_t i = 0; i < files.size(); ++i) {
      nodes_[i] = {0, OrNull(files[i].path), OrNull(files[i].filter), OrNull(files[i].options),
                   i + 1 < files.size() ? &nodes_[i + 1] : nullptr};
    }
    list_ = {.kind = kind, .first = nodes_.empty() ? nullptr : nodes_.data()};
  }
  // A copy would still point to the nodes of the original.
  FileList(const FileList&) = delete;

  const tagFLTFILELIST* Get() const { return &list_; }

 private:
  std::vector<tagFLTFILENODE> nodes_;
  tagFLTFILELIST list_;
};

}  // namespace

// Tries to open the infobase without a password. Any result other than TAV_PASS_PHRASE counts as
// "no", even if the infobase couldn't be opened for another reason.
bool NeedsPassPhrase(const std::string& infobase) {
  tagTAVOPENOPTIONSA options{.size = sizeof options, .access = 1, .fixedAccess = true};  // 1: read-only
  tagTAV* opened = nullptr;
  const int32_t result = Tav_OpenInfobaseA(GetToolSession()->manager, infobase.c_str(), &options, &opened);
  if (opened) Tav_CloseInfobase(opened);
  return result == TAV_PASS_PHRASE;
}

// Each constructor sets either `build_` or `step_`. The other methods test these to tell a build
// from a step that runs alone.
BuildRun::BuildRun(tagATPROJECT& project, const CBuild& build) : project_(project), build_(build) {
  MakePlan();
}

BuildRun::BuildRun(tagATPROJECT& project, const CStep& step) : project_(project), step_(step) {
  MakePlan();
}

// Replaces the whole plan, so a failure that an earlier check stored in it is gone, too.
void BuildRun::MakePlan() {
  plan_ = step_ ? PlanStep(project_, *step_) : PlanBuild(project_, *build_);
}

// The tests go from cheap to slow, and the first failure wins: errors in the plan itself, then
// conflicts between files, then a missing password.
bool BuildRun::Check() {
  MakePlan();
  if (!plan_.failure) plan_.failure = FindConflict(plan_, project_);
  if (!plan_.failure && LacksPassPhrase()) {
    plan_.failure = {msg::kInfobaseIsProtected,
                     GetMessageText(msg::kInfobaseIsProtected, {project_.GetInfobase()})};
  }
  // Lets the next Execute skip this slow check, unless it creates a folder first.
  isChecked_ = true;
  return !plan_.failure;
}

// Reports whether the run starts with an existing infobase whose password is needed but hasn't been entered.
// Project files don't contain passwords.
bool BuildRun::LacksPassPhrase() const {
  // The infobase is opened only if the simple conditions hold. Only the first step matters,
  // because later steps can work with an infobase that the run itself has made.
  return project_.buildInfo.passPhrase.empty() && !plan_.steps.empty() &&
         plan_.steps.front().inputKind == STEPIO_INFOBASE && NeedsPassPhrase(project_.GetInfobase());
}

void BuildRun::Execute(RunWatcher& watcher) {
  watcher_ = &watcher;
  // Clears what an earlier run has left behind, so that the same object can run again.
  status_ = {};
  convertedFiles_.clear();
  confirmedPaths_.clear();
  log_.emplace(status_, watcher, Preferences::Read().showMessages);
  const bool mayStart = PrepareRun();
  // Taken after all questions of the preparation, so the time that the user needs for answering
  // doesn't count.
  status_.start = status_.end = std::time(nullptr);
  // Leaves before the log is created, so the log of the last run survives if the user declines.
  if (status_.outcome == RunStatus::kDeclined) return;
  // Create returns 0 for success. If the run may not start, the error is 0 as well, and the
  // branches below decide.
  if (const int error = mayStart ? log_->Create(plan_.log) : 0) {
    SetFailure(
        {kNotStarted, GetMessageText(msg::kCannotCreateLog, {plan_.log, uikit::GetErrorReason(error)})});
  } else if (mayStart) {
    RunSteps();
  } else if (status_.result == int32_t{msg::kOutputIsOpen} && !IsForeignLog(plan_.log)) {
    // Otherwise, the log would still say that the last run was successful. After other conflicts, the log is
    // left alone, because its path may be that of a file that the project needs.
    log_->Create(plan_.log);
    ++status_.failures;
  }
  // Must come before EndLog, which writes the closing line and the end time that are set here.
  FinishStatus();
  EndLog();
}

// Only sets a flag and writes one message, however often it is called. The run ends when the
// status callback next passes the flag to the framework, or when RunSteps tests it before a step.
void BuildRun::Stop() {
  if (status_.outcome == RunStatus::kRunning && !std::exchange(status_.stopped, true) && log_)
    log_->Write(GetMessageText(msg::kStoppedByUser));
}

// Counts up to now during the run and up to the end time afterwards. A start of 0 means that the
// run is still being prepared. The lower limit of 0 covers a clock that is set back: start 1000
// and end 990 give 0, not -10.
int64_t BuildRun::GetElapsedSeconds() const {
  const bool isRunning = status_.outcome == RunStatus::kRunning && status_.start != 0;
  return std::max<int64_t>((isRunning ? std::time(nullptr) : status_.end) - status_.start, 0);
}

// Doesn't touch the outcome. FinishStatus derives that from the result.
void BuildRun::SetFailure(Failure failure) {
  status_.result = failure.result;
  status_.closingLine = std::move(failure.text);
}

// --- Before the first step ---

std::optional<Failure> BuildRun::MakeDirectory(const std::string& path) {
  if (IsDirectory(path)) return std::nullopt;
  if (!watcher_->Confirm(GetMessageText(msg::kCreateDirectory, {path})))
    return Failure{kUserCancelled, GetMessageText(kUserCancelled)};
  // A path that leads through the new folder may have been invalid so far. It may lead to a source now, so
  // check for conflicts again.
  isChecked_ = false;
  if (!flt::CreateDirRecursive(path)) return Failure{kNoDirectory, GetMessageText(kNoDirectory, {path})};
  return std::nullopt;
}

// Returns true only if the steps may start. Otherwise, the status holds either a failure or the
// outcome kDeclined, and Execute handles these two differently.
bool BuildRun::PrepareRun() {
  // A failure that is already known ends the run before any question is asked. The flag is reset
  // so that the next attempt checks the files again.
  if (isChecked_ && plan_.failure) {
    isChecked_ = false;
    SetFailure(*plan_.failure);
    return false;
  }
  // If the user doesn't want to create the log folder, the log is written next to the infobase.
  std::optional<Failure> failure = MakeDirectory(project_.GetLogDirectory());
  if (failure && failure->result == kUserCancelled) failure.reset();
  std::vector<std::string> outputs = plan_.otherOutputs;
  if (plan_.writesInfobase) outputs.push_back(project_.GetInfobase());
  for (const std::string& output : outputs) {
    // After the first failure, no more folders are created and no more questions are asked.
    if (!failure) failure = MakeDirectory(platform::GetDir(output));
  }
  // Must follow the creation of folders, which may have made the earlier check invalid. It also
  // makes a new plan.
  if (!isChecked_) Check();
  // A check is good for one run only, because the files may change before the next one.
  isChecked_ = false;
  if (!failure) failure = plan_.failure;
  if (failure) {
    SetFailure(*failure);
    return false;
  }
  // Collects the existing files that the run would overwrite and that the user must be asked
  // about.
  std::vector<std::string> lost;
  // If another project has built this output, the user is asked even if the preference for such
  // questions is off.
  const std::string maker = PathExists(plan_.output) ? FindOtherBuilder(plan_.output, project_) : "";
  if (!maker.empty() || (Preferences::Read().askToOverwrite && PathExists(plan_.output)))
    lost.push_back(plan_.output);
  for (const std::string& path : plan_.otherOutputs) {
    // When a step runs alone, its main output is also among the other outputs. It is skipped here
    // so that the user isn't asked twice and the preference still applies to it.
    if (path != plan_.output && PathExists(path) && !platform::FileTransaction::IsCommittedFile(path))
      lost.push_back(path);
  }
  if (IsForeignLog(plan_.log)) lost.push_back(plan_.log);
  // Paths are stored before the answer is known. This does no harm, because a single refusal ends
  // the run and Execute clears the set at the next start.
  const auto mayGo = [&](const std::string& path) {
    if (std::string full; platform::GetFullPath(path, &full)) confirmedPaths_.insert(full);
    const bool isMain = path == plan_.output;
    if (isMain && !maker.empty())
      return watcher_->ConfirmWithDefaultNo(GetMessageText(msg::kOverwriteOthersInfobase, {path, maker}));
    const std::string pictures = GetPictureFolder(path);
    // Ask about this folder now. Otherwise, the question would appear after hours of converting.
    if (std::string full; !pictures.empty() && platform::GetFullPath(pictures, &full))
      confirmedPaths_.insert(full + '/');
    const std::string question = pictures.empty()
                                     ? GetMessageText(msg::kOverwriteFile, {path})
                                     : GetMessageText(msg::kOverwriteFileAndFolder, {path, pictures});
    return isMain ? watcher_->Confirm(question) : watcher_->ConfirmWithDefaultNo(question);
  };
  const bool mayLeaveMasterOut = !plan_.ignoresMaster || watcher_->ConfirmWithDefaultNo(GetMessageText(
                                                             msg::kLeaveMasterOut, {project_.GetMaster()}));
  // The first refusal ends the questions. The slow search for readers' notes comes last, when
  // everything else has been agreed to.
  if (mayLeaveMasterOut && std::ranges::all_of(lost, mayGo) && MayLoseNotes()) return true;
  status_.result = kNotStarted;
  status_.outcome = RunStatus::kDeclined;
  return false;
}

// Asks before the run replaces an infobase that has shadow files in its folder. Shadow files contain readers'
// notes. Without a master, the new infobase has a new identity, so these files can never be opened again.
bool BuildRun::MayLoseNotes() {
  // Nothing can be lost if a master is used or if there is no infobase to replace.
  if (!plan_.createsWithoutMaster || !PathExists(project_.GetInfobase())) return true;
  const std::vector<std::string> notes =
      FindShadowFiles(project_.GetInfobase(), project_.buildInfo.passPhrase);
  return notes.empty() ||
         watcher_->ConfirmLossOfNotes(GetMessageText(
             msg::kLoseNotes, {platform::JoinFirstLines(notes, uikit::FastString(msg::kAndMoreFiles))}));
}

// --- The steps ---

void BuildRun::RegisterCallbacks() {
  // The framework takes plain functions with a context pointer, so the lambdas capture nothing and
  // get this object through `context`.
  const auto onMessage = [](void* context, const char* text, FLTLOGTYPE kind) {
    BuildRun& run = *static_cast<BuildRun*>(context);
    run.log_->Write(text, kind);
    run.watcher_->OnProgress();
  };
  const auto onStatus = [](void* context, uint32_t overall, uint32_t percent, const char* file,
                           const char* text) {
    BuildRun& run = *static_cast<BuildRun*>(context);
    run.status_.stepPercent = std::min(overall, kWhole);
    run.status_.filePercent = std::min(percent, kWhole);
    // A null file or text leaves the old value in place. The log hears of a new source only when
    // the name changes.
    if (file && run.status_.file != file) run.log_->SetCurrentSource(run.status_.file = file);
    if (text) run.status_.text = text;
    run.log_->Flush();  // if a filter crashes, the last line of the log shows where
    run.watcher_->OnProgress();
    // This return value is how a call of Stop reaches a filter in the middle of a step.
    return run.status_.stopped ? FLTSTATUS_STOP : FLTSTATUS_CONTINUE;
  };
  TavFlt_RegisterLogCallBackA(GetToolSession(), onMessage, this);
  TavFlt_RegisterStatusCallBackA(GetToolSession(), onStatus, this);
  if (build_) TavFlt_RegisterLogSeverity(GetToolSession(), build_->GetLogSeverity(), FLTLOG_TELL_SUPPRESSED);
}

void BuildRun::RunSteps() {
  // Check has already made sure that this folder contains no file that the project needs. A
  // failure here returns before the callbacks are registered, so there is nothing to undo.
  if (!plan_.validatorDirectory.empty() && !DeleteValidatorFiles(plan_.validatorDirectory))
    return SetFailure({kNoDirectory, GetMessageText(kNoDirectory, {plan_.validatorDirectory})});
  const InFolder working(project_.directory);
  // Must be read before the first step. Later comparisons with this time show whether the run has
  // changed the infobase.
  oldInfobaseTime_ = GetInfobaseTime();
  RegisterCallbacks();
  const flt::InteractiveRun run(
      GetToolSession(),
      [this](const std::string& question) { return watcher_->ConfirmWithDefaultNo(question); },
      confirmedPaths_);
  flt::InputAndOutputFiles& files = flt::GetInputAndOutputFiles(GetToolSession());
  for (const tagSOURCEFILENODE& source : project_.sources)
    if (source.type == kFile) files.AddReadFile(project_.GetPath(source));
  // With the sources above, these are the files that the run reads. They are registered before any
  // step can write.
  for (const std::string& path : {project_.GetMaster(), project_.file}) files.AddReadFile(path);
  if (step_ && !plan_.output.empty())
    log_->Write(
        GetMessageText(plan_.report.empty() ? msg::kCreatingOutput : msg::kCreatingReport, {plan_.output}));
  // If this fails, the loop below ends before its first step.
  if (!plan_.report.empty())
    status_.result = TavFlt_RegisterLogReportTavA(GetToolSession(), plan_.report.c_str());
  const bool hasReport = !plan_.report.empty() && status_.result == 0;
  // The validator chooses its own log level. Messages about loading it are suppressed, because they would
  // appear above the title of the report.
  if (hasReport) TavFlt_RegisterLogSeverity(GetToolSession(), FLTLOG_WARNING, 0);

  // Sends the text through the framework rather than straight to the log, so it takes the same
  // path as the messages of the filters.
  const auto warn = [](const std::string& text) {
    TavFlt_LogMessageA(GetToolSession(), nullptr, text.c_str(), 0, 0);
  };
  if (plan_.ignoresMaster) warn(GetMessageText(msg::kNotBuiltFromMaster, {project_.GetMaster()}));
  // Warns only if protection would be lost: the project has a password, or the infobase on disk
  // needs one. The latter must be tested now, while the old infobase is still there.
  if (plan_.createsUnprotected &&
      (!project_.buildInfo.passPhrase.empty() || NeedsPassPhrase(project_.GetInfobase())))
    warn(GetMessageText(msg::kNotProtected));
  for (const PlannedStep& step : plan_.steps) {
    if (status_.result != 0) break;
    status_.step = step.name;
    status_.stepPercent = status_.filePercent = 0;
    watcher_->OnProgress();
    // Tested after the call to the watcher, so that a stop requested during that call still
    // prevents the step.
    if (status_.stopped) break;
    status_.result = RunStep(step);
    // After a failure or a stop, the intermediate file is kept.
    if (status_.result == 0 && !status_.stopped && !step.fileToDelete.empty())
      DeleteIntermediate(step.fileToDelete);
  }
  // Goes by the file's time and not by the result, so a run that fails after writing the infobase
  // is recorded as well. A lone Optimize step that works in place has an empty main output, so it
  // doesn't make this project the builder.
  if (plan_.writesInfobase && plan_.output == project_.GetInfobase() &&
      GetInfobaseTime() != oldInfobaseTime_) {
    if (oldInfobaseTime_ == std::filesystem::file_time_type::min()) project_.builtInfobase = plan_.output;
    RecordBuilder(plan_.output, project_);
  }
  // May still change the result, so it must come before the closing line is chosen.
  if (hasReport) FinishReport();
  // Keeps a text that a step has already set, such as the one about split output.
  if (status_.result != 0 && status_.closingLine.empty())
    status_.closingLine = plan_.NeedsSources() && HasNoSource(project_) ? GetMessageText(msg::kNoSourceFound)
                                                                        : TavFlt_GetErrorA();
  // The callbacks hold a pointer to this object, so they must not stay registered after the run.
  TavFlt_RegisterLogCallBackA(GetToolSession(), nullptr, nullptr);
  TavFlt_RegisterStatusCallBackA(GetToolSession(), nullptr, nullptr);
}

int32_t BuildRun::RunStep(const PlannedStep& step) {
  std::vector<PlannedFile> inputs;
  if (step.input) {
    inputs = {*step.input};
  } else {
    for (const tagSOURCEFILENODE& source : project_.sources)
      inputs.push_back({project_.GetPath(source), source.filter, source.options});
  }
  // A copy, so that the full paths set below don't end up in the project. Only the password and
  // the changes are copied back after the step, which makes them available to the next one.
  _FLTBUILDINFO info = project_.buildInfo;
  info.master = project_.GetMaster();
  info.validatorDirectory = project_.GetValidatorDirectory();
  // Put back after the step, so that the session can't keep a pointer to the local `info`.
  _FLTBUILDINFO* const slot = GetToolSession()->buildInfo;

  flt::InputAndOutputFiles& files = flt::GetInputAndOutputFiles(GetToolSession());
  // Cleared for each step, so that the lists hold only what this step writes.
  files.written.clear();
  files.parts.clear();
  log_->SetIsValidating(step.outputKind == STEPIO_VALIDATION);
  const FileList input(step.inputKind, inputs);
  // A step without output passes an empty list instead of a node with an empty path.
  const FileList output(step.outputKind, {&step.output, step.outputKind == STEPIO_NONE ? 0u : 1u});
  int32_t result = TavFlt_DoStepA(GetToolSession(), step.key.c_str(), OrNull(step.options), 0, &info,
                                  input.Get(), output.Get());
  // Validation takes two calls. The first writes its findings to the validator folder, and the
  // second reads them from the same path.
  if (result == 0 && step.outputKind == STEPIO_VALIDATION && !status_.stopped) {
    const PlannedFile findings{step.output.path};
    result =
        TavFlt_DoStepA(GetToolSession(), "ValFromVDB", nullptr, 0, &info,
                       FileList(STEPIO_VALIDATION, {&findings, 1}).Get(), FileList(STEPIO_NONE, {}).Get());
  }

  GetToolSession()->buildInfo = slot;
  project_.buildInfo.passPhrase = info.passPhrase;
  project_.buildInfo.changes = info.changes;
  if (step.outputKind != STEPIO_INTERMEDIATE) return result;
  // Remembered for DeleteIntermediate, which runs only after a later step has used the file.
  convertedFiles_ = files.written;
  const std::string extension(platform::FindPathComponents(step.output.path).extension);
  // Counts only parts with the extension of the output. For "book.txt", the parts "book.txt",
  // "book2.txt" and "book.DEF" give 2. A build then fails, because its next step gets only one
  // path and would miss the rest.
  const auto parts = std::ranges::count_if(files.parts, [&](const std::string& part) {
    return platform::EqualNoCase(platform::FindPathComponents(part).extension, extension);
  });
  if (!build_ || result != 0 || parts <= 1) return result;
  SetFailure({msg::kOutputIsSplit, GetMessageText(msg::kOutputIsSplit, {static_cast<uint32_t>(parts)})});
  // RunSteps assigns the return value to the status, so returning anything else would overwrite
  // this failure.
  return status_.result;
}

// Deletes the intermediate file, the definitions and pictures that were written with it, and folders that are
// empty afterwards.
void BuildRun::DeleteIntermediate(const std::string& path) const {
  std::error_code ignored;
  std::string full;
  if (!platform::GetFullPath(path, &full)) full = path;
  std::filesystem::remove(path, ignored);
  // The slash at the end keeps the folder of the intermediate file itself from being removed. If
  // that folder is "C:/work", the loop below may remove "C:/work/book.OB" but stops at "C:/work".
  const std::string below = platform::GetDir(full) + '/';
  // Deletes a file or an empty folder. Opens the parent folder without following links, because someone may
  // have replaced it with a link in the meantime.
  const auto remove = [&](const std::string& made) {
    platform::FolderHandle folder;
    return folder.Open(platform::GetDir(made)) == 0 &&
           std::filesystem::remove(folder.GetPathOf(platform::GetFileName(made)), ignored);
  };
  for (const std::string& file : convertedFiles_) {
    remove(file);
    // Climbs from the file to its parent folders. A folder that still contains something can't be
    // removed, which ends the loop.
    for (std::string folder = platform::GetDir(file); folder.starts_with(below) && remove(folder);)
      folder = platform::GetDir(folder);
  }
}

// Finishes the report. If the report lists problems, the run was still successful. It has failed only if
// files couldn't be read or checked.
void BuildRun::FinishReport() {
  // Tells problems found in the sources from real errors: either the code for a failed test, or a
  // positive code for which ATGetError returns nothing.
  const bool hasFindings =
      status_.result == TFERR_STEP_TEST || (status_.result > 0 && !ATGetError(status_.result));
  const CLogMessage* log = TavFltX_GetLogMessageClass(GetToolSession());
  // Read before the report is closed below. With findings, a count of 1 becomes 0 and the run can
  // be successful, while 3 becomes 2 and the run finishes with failures.
  status_.failures = log ? log->GetCount(FLTLOG_FAILURE) : 0;
  // Don't count the message that says that problems were found.
  if (hasFindings && status_.failures > 0) --status_.failures;
  const int32_t saved = TavFlt_RegisterLogReportTavA(GetToolSession(), nullptr);
  // Findings are replaced by the result of saving the report, provided that the report exists. Any
  // other error keeps its code.
  if (status_.result == 0 || (hasFindings && PathExists(plan_.report))) status_.result = saved;
}

// --- The end ---

std::filesystem::file_time_type BuildRun::GetInfobaseTime() const {
  std::error_code missing;
  // If the file is missing, this overload returns file_time_type::min() instead of throwing.
  // RunSteps relies on this value to recognize a new infobase.
  return std::filesystem::last_write_time(project_.GetInfobase(), missing);
}

void BuildRun::FinishStatus() {
  // A real error that occurred before or during the stop is kept, because it says more than the
  // cancellation.
  if (status_.stopped && (status_.result == 0 || status_.result == TFERR_CANCELLED)) {
    std::string text = GetMessageText(step_ ? msg::kAbortingStep : msg::kAbortingBuild, {GetName()});
    if (plan_.writesInfobase && PathExists(project_.GetInfobase()))
      text += ' ' + GetMessageText(GetInfobaseTime() == oldInfobaseTime_ ? msg::kInfobaseIsOld
                                                                         : msg::kInfobaseIsNew);
    SetFailure({TFERR_CANCELLED, text});
  }
  if (!log_->Flush())
    log_->Write(GetMessageText(msg::kCannotWriteWholeLog, {plan_.log}).c_str(), FLTLOG_FAILURE);

  // The most serious finding decides. With 2 failures and 5 missing parts, the outcome is
  // kFinishedWithFailures, and the closing line mentions only the failures.
  if (status_.result != 0) {
    status_.outcome = RunStatus::kUnsuccessful;
  } else if (status_.failures > 0) {
    status_.outcome = RunStatus::kFinishedWithFailures;
    status_.closingLine = GetMessageText(msg::kRunHadFailures, {GetName(), status_.failures});
  } else if (status_.missingParts > 0) {
    status_.outcome = RunStatus::kFinishedWithErrors;
    status_.closingLine = GetMessageText(msg::kRunHadErrors, {GetName(), status_.missingParts});
  } else {
    status_.outcome = RunStatus::kSuccessful;
    status_.closingLine =
        GetMessageText(step_ ? msg::kStepWasSuccessful : msg::kBuildWasSuccessful, {GetName(), plan_.output});
  }
  // A run that finished with failures or errors also shows 100 percent, because its result is 0.
  status_.stepPercent = status_.filePercent = status_.result == 0 ? kWhole : 0;
  status_.end = std::time(nullptr);
}

void BuildRun::EndLog() {
  log_->WriteResult(status_.closingLine);
  log_->Write(FormatTime(msg::kEndTime, status_.end));
  log_->Write(GetElapsedTimeFormat(GetElapsedSeconds()));
  // With a report, the messages went there instead of to the log, so the log gets no counts.
  if (plan_.report.empty()) {
    log_->Write(GetMessageText(msg::kFailureCount, {status_.failures}));
    log_->Write(GetMessageText(msg::kErrorCount, {status_.errors}));
    log_->Write(GetMessageText(msg::kWarningCount, {status_.warnings}));
  }
  log_->Close();
}

// Splits the time from the largest unit down and leaves out units that are 0, except for seconds.
// 3725 gives 1 hour, 2 minutes, 5 seconds; 3600 gives 1 hour, 0 seconds; and 0 still gives 0
// seconds.
std::string GetElapsedTimeFormat(int64_t seconds) {
  constexpr struct {
    int64_t seconds;
    uint32_t one, several;
  } kUnits[] = {{86400, msg::kDay, msg::kDays},
                {3600, msg::kHour, msg::kHours},
                {60, msg::kMinute, msg::kMinutes},
                {1, msg::kSecond, msg::kSeconds}};
  std::string text = GetMessageText(msg::kElapsedTime) + ":  ";
  for (const auto& unit : kUnits) {
    const int64_t count = seconds / unit.seconds;
    const bool isLast = unit.seconds == 1;
    seconds %= unit.seconds;
    if (count != 0 || isLast)
      text += std::to_string(count) + ' ' + GetMessageText(count == 1 ? unit.one : unit.several) +
              (isLast ? "" : ", ");
  }
  return text;
}

}  // namespace infobase_builder
