// The steps that create, check and optimize infobases.
#include <cstring>
#include <filesystem>

#include "filters/framework/builtin/filters_and_build_steps.h"
#include "filters/framework/builtin/progress_stage.h"
#include "filters/framework/builtin/session_and_infobase_smart_pointers.h"
#include "filters/framework/strings.enu.h"
#include "filters/framework/tools/failure_logging.h"
#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/kit/infobase_opening.h"
#include "filters/kit/strings.enu.h"
#include "platform/code_page.h"
#include "platform/file_replacement.h"
#include "platform/path.h"
#include "uikit/base/obj.h"

namespace framework {
namespace {

using flt::Fail;
using flt::FltOptGetInt;

enum : uint32_t { kNoCompression, kGoodCompression, kTableCompression, kBestCompression };
constexpr uint32_t kBestTable = 2, kNoSecurity = 0, kPasswordOnly = 1, kEncryption = 2;
constexpr uint32_t kAllMasters = 0, kFileAlone = 1;

class InfobaseStep : protected flt::Messages {
 public:
  // `failure` is the ID of the message that is logged if a manager function fails.
  InfobaseStep(const flt::StepCall& call, uint32_t failure)
      : Messages(call.tool), call_(call), failure_(failure) {
    if (!call.tool->manager) Fail(TFERR_NO_MANAGER);
  }

 protected:
  bool IsSet(std::string_view option) const { return FltOptGetInt(call_.options, option, 0) != 0; }
  _FLTBUILDINFO& Build() { return Tool()->buildInfo ? *Tool()->buildInfo : emptyBuild_; }

  [[noreturn]] void FailWith(uint32_t message, int32_t result, flt::Inserts inserts = {}) const {
    FltLogMessage(message, inserts);
    Fail(result);
  }

  // Ends the step if a manager function has returned an error.
  void CheckCall(int32_t result) const { CheckCall(result, failure_); }
  void CheckCall(int32_t result, uint32_t message) const {
    if (result == TAV_OK) return;
    const std::string reason = Tav_GetErrorA();
    const FLTLOGTYPE type = flt::ParseMessage(GetString(message)).type;
    // The log may hide messages of this type. In that case, the reason is included in the message about the
    // failed step.
    if (Tool()->logObject && type > Tool()->logObject->GetHighestClass())
      Fail(FailWithReason(TFERR_GENERAL, reason));
    FltLogMessage(message, {reason});
    SetLastFailure(reason);
    Fail(TFERR_GENERAL);
  }
  void CheckCall(int32_t result, const ProgressStage& stage, uint32_t message) const {
    if (result != TAV_OK && stage.isStopped) Fail(TFERR_CANCELLED);
    CheckCall(result, message);
  }
  void CheckFile(int error, const std::string& path) const {
    if (!error) return;
    if (error == platform::kSharingViolation) FailWith(msg::kInfobaseIsOpen, TFERR_FILE, {path});
    FltLogMessage(msg::kWritingFailed, {path, FileErrorText(error)});
    Fail(TFERR_FILE);
  }

  // Ends the step if somebody else has the file open. Called before the work begins.
  void CheckNotOpenElsewhere(const std::string& path) const {
    const int problem = platform::CheckFileNotOpen(path);
    if (problem != platform::kFileNotFound) CheckFile(problem, path);
  }

  // Creates a new file next to the target, and closes it so that the manager can write to it.
  void BeginReplacement(platform::FileReplacement& file, const std::string& target) const {
    CheckFile(file.Begin(target), target);
    file.GetFile().Close();
  }

  // Moves the new infobase to its final path. The work may have taken hours, and somebody may have opened the
  // old edition in the meantime. In that case, the new infobase is kept next to the old one.
  void CommitReplacement(platform::FileReplacement& created, const std::string& output) const {
    const int error = created.Commit();
    if (error == platform::kSharingViolation)
      FailWith(msg::kOpenedMeanwhile, TFERR_FILE,
               {output, created.KeepNextToTarget(GetString(msg::kNewFile))});
    CheckFile(error, output);
  }

  // Displays what the step is doing now. Returns `stage`, which the caller passes to progress callbacks as
  // their context.
  ProgressStage BeginStage(const ProgressStage& stage, uint32_t text) const {
    if (!UpdateStatus(stage.base, 0, "", GetString(text))) Fail(TFERR_CANCELLED);
    return stage;
  }

  int32_t TryOpen(const std::string& path, const std::string& passPhrase, uint32_t masterDepth,
                  InfobasePtr* infobase) const {
    auto options = flt::NewRecord<tagTAVOPENOPTIONSA>();
    options.masterDepth = masterDepth;
    tagTAV* opened = nullptr;
    const int32_t result = flt::OpenInfobase(Tool()->manager, path, passPhrase, options, &opened);
    infobase->reset(opened);
    return result;
  }
  InfobasePtr Open(const std::string& path, uint32_t masterDepth = kFileAlone) {
    InfobasePtr infobase;
    CheckCall(TryOpen(path, Build().passPhrase, masterDepth, &infobase));
    return infobase;
  }

  static std::string GetRequiredFile(const tagFLTFILENODE& node) {
    if (flt::ToStringView(node.file).empty()) Fail(TFERR_PARAMETER);
    return node.file;
  }

  const flt::StepCall& call_;
  const uint32_t failure_;

 private:
  _FLTBUILDINFO emptyBuild_;
};

class CreateStep : InfobaseStep {
 public:
  explicit CreateStep(const flt::StepCall& call) : InfobaseStep(call, msg::kAnyError) {}

  int32_t Run() {
    const std::string output = GetRequiredFile(call_.Output());
    tagTAVCREATEOPTIONSA options = ReadOptions();
    if (master_) WarnOfOtherEdition(output);
    // The best compression requires a table that can be created only from the finished text. So create the
    // infobase without compression, and optimize it at the end.
    const bool optimizes = options.compression == kBestCompression;
    if (optimizes) options.compression = kNoCompression;
    // The infobase gets its final name only when it is complete, because the disk may become full or the user
    // may cancel the step.
    CheckNotOpenElsewhere(output);
    platform::FileReplacement::RemoveAbandonedFiles(output);
    platform::FileReplacement draft, copy;
    BeginReplacement(draft, output);
    if (optimizes) BeginReplacement(copy, output);

    tagTAV* created = nullptr;
    CheckCall(Tav_CreateInfobaseA(Tool()->manager, draft.GetPath().c_str(), &options, &created));
    InfobasePtr infobase(created);
    AddField(created, "Note", "IndexNotes");
    AddField(created, "Popup", "IndexPopups");
    if (const int32_t result = Import(created)) return result;

    ProgressStage indexing = BeginStage({Tool(), 50, optimizes ? 4u : 2u}, msg::kIndexingInfobase);
    CheckCall(Tav_CommitA(created, ProgressStage::OnProgress, &indexing), indexing, msg::kStepFailure);
    infobase.reset();
    if (optimizes) Compress(draft.GetPath(), copy.GetPath());
    CommitReplacement(optimizes ? copy : draft, output);
    return 0;
  }

 private:
  tagTAVCREATEOPTIONSA ReadOptions() {
    auto options = flt::NewRecord<tagTAVCREATEOPTIONSA>();
    if (IsSet("IndexHeadings")) options.flags |= TAVCREATE_HEADINGS;
    if (IsSet("FastPhrase")) options.flags |= TAVCREATE_PHRASES;
    if (IsSet("StopWords")) options.flags |= TAVCREATE_STOP_WORDS;
    options.encryption = FltOptGetInt(call_.options, "Security", kNoSecurity);
    if (options.encryption != kNoSecurity) {
      if (Build().passPhrase.empty()) FailWith(msg::kPasswordNeeded, TFERR_NO_OPTION);
      flt::FltStrNCopy(options.passPhrase, Build().passPhrase, sizeof options.passPhrase);
    }
    const std::string language = flt::FltOptGetStr(call_.options, "Language");
    if (language != kDefaultLanguage && language != GetString(msg::kDefault))
      flt::FltStrNCopy(options.language, language, sizeof options.language);

    options.compression = FltOptGetInt(call_.options, "Compress", kGoodCompression);
    if (IsSet("Master")) OpenMaster();
    if (master_) {
      options.flags |= TAVCREATE_DEFINITIONS | TAVCREATE_CONTINUE;
      options.master = master_.get();
      auto masters = flt::NewRecord<tagTAVCREATEOPTIONSA>();
      options.compression = Tav_GetOptionsA(master_.get(), &masters, nullptr) == TAV_OK ? masters.compression
                                                                                        : kGoodCompression;
      if (options.compression == kTableCompression) options.compression = kBestCompression;
    }
    return options;
  }

  // Opens the master infobase, which is the edition that readers have now. The new edition must be based on
  // it, so that it fits the readers' notes, which are stored in shadow files.
  void OpenMaster() {
    if (Build().master.empty()) return FltLogMessage(msg::kNoMaster);
    const int32_t result = TryOpen(Build().master, Build().masterPassPhrase, kAllMasters, &master_);
    if (result == TAV_PASS_PHRASE && Build().masterPassPhrase.empty())
      FailWith(msg::kMasterPasswordNeeded, TFERR_NO_OPTION);
    CheckCall(result, msg::kCannotOpenMaster);
  }

  // Warns the user if the infobase that is about to be replaced is a different edition from the master. If
  // readers have added notes to that edition, these notes would appear next to the wrong text in the new one.
  void WarnOfOtherEdition(const std::string& output) {
    InfobasePtr replaced;
    if (TryOpen(output, Build().passPhrase, kFileAlone, &replaced) != TAV_OK) return;
    tagTAVID id, mastersId;
    char date[128], mastersDate[128];
    CheckCall(Tav_GetID(replaced.get(), &id));
    CheckCall(Tav_GetID(master_.get(), &mastersId));
    CheckCall(Tav_GetRevDateA(replaced.get(), date));
    CheckCall(Tav_GetRevDateA(master_.get(), mastersDate));
    if (id == mastersId && strcmp(date, mastersDate) != 0) FltLogMessage(msg::kOtherEdition);
  }

  void AddField(tagTAV* infobase, const char* name, std::string_view searchedOption) const {
    constexpr uint32_t kTextField = 1, kSearchedAlone = 1, kSearchedWithText = 5;
    const flt::CFltChar format;
    tagTAVID id;
    const uint32_t index =
        FltOptGetInt(call_.options, searchedOption, 1) ? kSearchedWithText : kSearchedAlone;
    const int32_t result = Tav_AddFieldA(infobase, name, kTextField, index, &format, 0, nullptr, &id);
    if (result != TAV_EXISTS) CheckCall(result);
  }

  int32_t Import(tagTAV* infobase) const {
    ProgressStage reading{Tool(), 0, 2};
    tagFLTSESSION* begun = nullptr;
    if (const int32_t result =
            TavFlt_BeginImportSessionA(Tool(), nullptr, infobase, nullptr, nullptr, &begun))
      return result;
    const FilterSessionPtr session(begun);
    if (const int32_t result =
            TavFlt_LoadChainFiltersA(begun, FLTTYPE_STEP, call_.name.c_str(), Tool()->stepOptionString))
      return result;
    TavFlt_RegisterFltStatusCallBackA(begun, ProgressStage::OnStatus, &reading);
    begun->outputName = call_.Output().file;
    return ParseAndClose(begun, call_.input);
  }

  void Compress(const std::string& draft, const std::string& output) {
    ProgressStage optimizing = BeginStage({Tool(), 75, 4}, msg::kOptimizingInfobase);
    auto options = flt::NewRecord<tagTAVOPTIMIZEOPTIONSA>();
    options.flags = TAVOPTIMIZE_COMPRESSION;
    options.compression = kTableCompression;
    options.table = kBestTable;
    CheckCall(
        Tav_OptimizeA(Open(draft).get(), output.c_str(), &options, ProgressStage::OnProgress, &optimizing),
        optimizing, msg::kStepFailure);
  }

  InfobasePtr master_;
};

class ConfirmStep : InfobaseStep {
 public:
  explicit ConfirmStep(const flt::StepCall& call) : InfobaseStep(call, msg::kAnyFailure) {}

  int32_t Run() {
    // If this infobase is a shadow (an infobase with a reader's notes), it refers to items in its master, so
    // open the master as well.
    const InfobasePtr infobase = Open(GetRequiredFile(call_.Input()), kAllMasters);
    std::string base;
    flt::IsMainFilter(call_.name, &base);
    if (!platform::EqualNoCase(base, "Confirm")) return 0;
    ProgressStage checking = BeginStage({Tool()}, msg::kCheckingInfobase);
    CheckCall(Tav_Confirm(infobase.get(), IsSet("Fast"), ProgressStage::OnProgress, &checking), checking,
              failure_);
    return 0;
  }
};

class OptimizeStep : InfobaseStep {
 public:
  explicit OptimizeStep(const flt::StepCall& call) : InfobaseStep(call, msg::kAnyError) {}

  int32_t Run() {
    const std::string input = GetRequiredFile(call_.Input()), output(flt::ToStringView(call_.Output().file));
    if (output.empty() || platform::ArePathsEquivalent(input, output)) {
      CopyInPlace(input);
    } else {
      const InfobasePtr infobase = Open(input);
      CheckNotOpenElsewhere(output);
      platform::FileReplacement copy;  // keeps an existing file until the copy is complete
      BeginReplacement(copy, output);
      Copy(infobase.get(), copy.GetPath());
      CommitReplacement(copy, output);
    }
    if (!newPassPhrase_.empty() && Build().capabilities & FLTBUILD_PASSPHRASE) {
      Build().passPhrase = newPassPhrase_;
      Build().changes |= FLTBUILD_PASSPHRASE;
    }
    return 0;
  }

 private:
  void CopyInPlace(const std::string& path) {
    CheckNotOpenElsewhere(path);
    // Opening the infobase undoes unfinished changes that a crashed program has left behind. This requires
    // write access, so do it before the file is locked.
    Open(path);
    // Lock the file, so that nobody can save changes that would be missing from the copy. The engine itself
    // locks it only for part of the time.
    platform::CFile guard;
    CheckFile(guard.TryOpen(platform::kOpenWrite, path), path);
    InfobasePtr infobase = Open(path);
    platform::FileReplacement copy;
    BeginReplacement(copy, path);
    const bool isChanged = Copy(infobase.get(), copy.GetPath()) ||
                           CountPictures(Open(copy.GetPath()).get()) < CountPictures(infobase.get());
    infobase.reset();
    if (!isChanged && std::filesystem::file_size(copy.GetPath()) >= guard.GetSize()) {
      FltLogMessage(msg::kNotSmaller);
      return;
    }
    CheckFile(copy.Commit(guard), path);
  }

  // The copy lacks pictures from documents that were deleted. It must replace the original even if it isn't
  // smaller, because these documents may have been confidential.
  static uint32_t CountPictures(tagTAV* infobase) {
    uint32_t count = 0;
    for (const char* const className : {kHandlerObjectsClass, "Ole"}) {
      tagTAVITERATOR* names = nullptr;
      if (Tav_CreateObjectIteratorA(infobase, className, "*", &names) != TAV_OK) continue;
      char name[TAV_PATH_SIZE];
      for (int32_t result = Tav_FirstA(names, 0, name); result == TAV_OK; result = Tav_NextA(names, 0, name))
        ++count;
      Tav_DestroyIterator(names);
    }
    return count;
  }

  // Creates an optimized copy. Returns whether the user has asked for a different compression or protection.
  bool Copy(tagTAV* infobase, const std::string& output) {
    auto options = flt::NewRecord<tagTAVOPTIMIZEOPTIONSA>();
    ReadCompression(&options);
    ReadSecurity(infobase, &options);
    ProgressStage copying = BeginStage({Tool()}, msg::kOptimizingInfobase);
    CheckCall(Tav_OptimizeA(infobase, output.c_str(), &options, ProgressStage::OnProgress, &copying), copying,
              failure_);
    return options.flags != 0;
  }

  void ReadCompression(tagTAVOPTIMIZEOPTIONSA* options) const {
    const uint32_t compression = FltOptGetInt(call_.options, "Compression", kKeepCompression);
    if (compression > kTableCompression) return;
    options->flags |= TAVOPTIMIZE_COMPRESSION;
    options->compression = compression;
    const uint32_t table = FltOptGetInt(call_.options, "Table", 0);
    if (compression == kTableCompression && table <= kBestTable) options->table = table;
  }

  void ReadSecurity(tagTAV* infobase, tagTAVOPTIMIZEOPTIONSA* options) {
    const std::string newPassword = IsSet("Changepass") ? flt::FltOptGetStr(call_.options, "Passphrase") : "";
    if (!IsSet("ChangeSecurity") && newPassword.empty()) return;
    auto current = flt::NewRecord<tagTAVCREATEOPTIONSA>();
    CheckCall(Tav_GetOptionsA(infobase, &current, nullptr));
    const uint32_t selected = FltOptGetInt(call_.options, "Security", kNoSecurity);
    options->flags |= TAVOPTIMIZE_SECURITY;
    options->encryption = IsSet("ChangeSecurity") && selected <= kEncryption ? selected
                          : newPassword.empty()                              ? current.encryption
                                                : std::max(current.encryption, kPasswordOnly);
    if (options->encryption == kNoSecurity) return;
    if (newPassword.empty() && Build().passPhrase.empty()) FailWith(msg::kPasswordNeeded, TFERR_NO_OPTION);
    flt::FltStrNCopy(options->passPhrase, newPassword.empty() ? Build().passPhrase : newPassword,
                     sizeof options->passPhrase);
    newPassPhrase_ = newPassword;
  }

  std::string newPassPhrase_;  // the new password, if the user has changed it
};

}  // namespace

int32_t Create(const flt::StepCall& call) {
  return CreateStep(call).Run();
}

int32_t Confirm(const flt::StepCall& call) {
  return ConfirmStep(call).Run();
}

int32_t Optimize(const flt::StepCall& call) {
  return OptimizeStep(call).Run();
}

}  // namespace framework
