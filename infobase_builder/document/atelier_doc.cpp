#include "infobase_builder/document/atelier_doc.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <unordered_set>
#include <utility>

#include "app_framework/documents/file_reading_and_saving.h"
#include "filters/filter_framework_interface.h"
#include "filters/kit/infobase_opening.h"
#include "filters/kit/session.h"
#include "infobase_builder/base/folder_creation.h"
#include "infobase_builder/base/infobase_and_filter_session.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/base/preferences.h"
#include "infobase_builder/projects/copied_project_path_correction.h"
#include "infobase_builder/projects/infobase_to_project_map.h"
#include "infobase_builder/projects/project_file.h"
#include "infobase_builder/projects/project_file_tokens_and_includes.h"
#include "infobase_builder/projects/unsafe_project_content_scan.h"
#include "infobase_builder/projects/version31_project_parser.h"
#include "infobase_builder/resources/messages.enu.h"
#include "platform/code_page.h"
#include "platform/file_replacement.h"
#include "platform/file_transaction.h"
#include "platform/mixed_text.h"
#include "platform/path.h"
#include "uikit/base/locale_resources.h"

namespace infobase_builder {
namespace {

std::string TitleFromFileName(const std::string& name) {
  return platform::IsUtf8(name) ? platform::Transliterate(platform::Decode(name, platform::kUtf8)) : name;
}

bool LacksReadPermission(const std::string& path) {
  return access(platform::ToNativePath(path).c_str(), R_OK) != 0 && errno == EACCES;
}

bool HasInfobaseExtension(const std::string& path) {
  return app_framework::HasExtension(path, ".tav");
}

// Returns the ID that all editions of an infobase have in common. Returns nothing if the file can't be opened
// as an infobase.
std::optional<tagTAVID> ReadInfobaseId(const std::string& path, const std::string& passPhrase) {
  constexpr uint32_t kFileAlone = 1, kReadOnly = 1;
  const tagTAVOPENOPTIONSA options{
      .size = sizeof options, .masterDepth = kFileAlone, .access = kReadOnly, .fixedAccess = true};
  tagTAV* infobase = nullptr;
  if (flt::OpenInfobase(GetToolSession()->manager, path, passPhrase, options, &infobase) != TAV_OK) return {};
  tagTAVID id;
  const bool isRead = Tav_GetID(infobase, &id) == TAV_OK;
  Tav_CloseInfobase(infobase);
  return isRead ? std::optional(id) : std::nullopt;
}

std::string CutTitle(std::string_view title) {
  return std::string(CopyTillEOL(title).substr(0, kMaxTitleLength));
}

}  // namespace

CAtelierDoc::CAtelierDoc(const BuildList& builds, std::function<void()> onFileInfo)
    : builds_(builds), worker_(std::move(onFileInfo)) {}

void CAtelierDoc::Set(std::string& field, const std::string& value) {
  if (field == value) return;
  field = value;
  SetModifiedFlag();
}

void CAtelierDoc::SetTitle(const std::string& title) {
  const bool wasModified = IsModified();
  const bool isFile = app_framework::HasExtension(title, kProjectExtension);
  if (project_.title.empty()) {
    SetProjectTitle(TitleFromFileName(isFile ? GetFileStem(title) : title), false);
    defaults_.title = project_.title;
  }
  DocumentBase::SetTitle(project_.title);
  if (project_.directory.empty()) {
    SetDefaultDirectory({});
    defaults_.directory = project_.directory;
  }
  if (project_.logDirectory.empty()) Set(project_.logDirectory, project_.directory);
  if (project_.infobase.empty()) SetDefaultInfobase();
  if (project_.buildInfo.validatorDirectory.empty()) {
    SetValidatorPath({});
    defaults_.validatorDirectory = project_.buildInfo.validatorDirectory;
  }
  // If an existing project is opened, adding defaults isn't a change, because the file means the same without
  // them.
  if (!project_.file.empty()) SetModifiedFlag(wasModified);
}

bool CAtelierDoc::OnNewDocument() {
  SetDefaultBuild(kInitialBuild);
  return true;
}

bool CAtelierDoc::OnOpenDocument(const std::string& path) {
  if (!app_framework::HasExtension(path, kProjectExtension))
    return ShowErrorAndFail(kError, msg::kFileIsNoProject);
  const int32_t result = ATProject_Read(project_, path);
  isComplete_ = result == 0 || ShowErrorAndFail(kError, result, {path});
  const std::string& validator = project_.buildInfo.validatorDirectory;
  if (!validator.empty() && !validator.ends_with(kValidatorDirectorySuffix)) SetValidatorPath(validator);
  OfferToUseCopies();
  MarkForeignItems(project_);
  UpdateFileInfo();
  return true;
}

bool CAtelierDoc::OnSaveDocument(const std::string& path) {
  if (project_.isHandwritten && platform::ArePathsEquivalent(path, project_.file) &&
      !ATMessage(kQuestion, msg::kSavingDropsRemarks, {path}))
    return false;
  const tagATPROJECT before = project_;
  const Defaults defaultsBefore = defaults_;
  if (project_.file.empty()) ApplyNamesFrom(path);
  std::string reason;
  if (ATProject_Write(project_, path, &reason) != 0) {
    project_ = before;
    defaults_ = defaultsBefore;
    DocumentBase::SetTitle(project_.title);
    return ShowErrorAndFail(kError, kNotWritten, {path, reason});
  }
  project_.file = path;
  if (before.file.empty()) MoveBuiltFiles(before);
  project_.detectionUsed = project_.isHandwritten = false;
  RememberOwnItems(project_);
  return isComplete_ = true;
}

// Called when a project is saved for the first time. The project's directory becomes the folder of its file,
// and all names that were only suggested are updated accordingly.
void CAtelierDoc::ApplyNamesFrom(const std::string& path) {
  const std::string full = JoinPath(GetWorkingFolder(), path);
  project_.file = path;
  // Remove names that the step dialogs suggested based on the old title. The defaults replace them.
  const std::string proposed = GetQualifiedPath({}, project_.directory, project_.title, {});
  for (std::string* output : {&project_.intermediate, &project_.report})
    if (output->starts_with(proposed) && platform::GetDir(*output) == project_.directory) output->clear();
  // If the user has changed the name of the infobase but not its folder, the infobase moves to the new
  // folder, too.
  const std::string infobase = project_.GetInfobase();
  const bool hasNameOnly = project_.infobase != defaults_.infobase &&
                           platform::GetDir(infobase) == project_.directory &&
                           (project_.builtInfobase == infobase || !PathExists(infobase));
  ChangeWithDefaults([&] {
    if (project_.title == defaults_.title) {
      project_.title = CutTitle(TitleFromFileName(GetFileStem(full)));
      if (!project_.buildInfo.title.empty()) project_.buildInfo.title = project_.title;
      DocumentBase::SetTitle(defaults_.title = project_.title);
    }
    if (project_.directory == defaults_.directory) SetDefaultDirectory(platform::GetDir(full));
    if (hasNameOnly) SetTypedInfobase(JoinPath(project_.directory, platform::GetFileName(infobase)));
  });
}

// If an infobase was built before the project was saved for the first time, moves it and the log of the build
// to the project's new folder. An infobase for which the user has chosen another folder stays there.
void CAtelierDoc::MoveBuiltFiles(const tagATPROJECT& before) {
  const std::string oldInfobase = before.GetInfobase(), infobase = project_.GetInfobase();
  const bool wasBuilt = project_.builtInfobase == oldInfobase;
  // If a file can't be moved, it stays where it is, and the next build creates a new one.
  std::error_code stays;
  if (wasBuilt && oldInfobase != infobase && !PathExists(infobase) &&
      platform::CheckFileNotOpen(oldInfobase) == 0) {
    std::filesystem::rename(oldInfobase, infobase, stays);
    if (!stays) project_.builtInfobase = infobase;
  }
  if (project_.builtInfobase != infobase) return;
  const std::string oldLog = ATProject_GetLogFile(before), log = ATProject_GetLogFile(project_);
  if (wasBuilt && oldLog != log && !PathExists(log)) std::filesystem::rename(oldLog, log, stays);
  RecordBuilder(infobase, project_);
}

// Some projects read their sources from another folder, although copies of these files are next to the
// project file. This function asks the user which of the two to use.
void CAtelierDoc::OfferToUseCopies() {
  const std::string originals = FindOriginalFolder(project_);
  if (originals.empty()) return;
  if (ATMessage(kQuestion, msg::kSourcesHaveCopies, {project_.file, originals})) {
    SwitchToCopies(project_, originals);
    SetModifiedFlag();
  } else {
    KeepUsingOriginals(project_, originals);
  }
}

void CAtelierDoc::UpdateProjectData() {
  if (std::exchange(project_.buildInfo.changes, 0) != 0) SetModifiedFlag();
}

// --- Fields ---

void CAtelierDoc::SetProjectTitle(const std::string& title, bool isInfobaseTitle) {
  std::string_view text = title;
  SkipWhiteSpace(text);
  if (text.empty()) return;
  const auto change = [&] { Set(project_.title, CutTitle(text)); };
  if (project_.file.empty())
    ChangeWithDefaults(change);
  else
    change();
  Set(project_.buildInfo.title, isInfobaseTitle ? project_.title : "");
  DocumentBase::SetTitle(project_.title);
}

void CAtelierDoc::SetDestInfobase(const std::string& path) {
  SetTypedInfobase(EnsureParentDirectory(project_.GetInfobase(path), project_.directory));
}

void CAtelierDoc::SetDefaultInfobase() {
  SetTypedInfobase(project_.file.empty() ? GetFreeInfobasePath(project_.directory, project_.title)
                                         : project_.GetInfobase({}));
  defaults_.infobase = project_.infobase;
}

void CAtelierDoc::ChooseFreeInfobaseName() {
  const bool isDefault = project_.file.empty() && project_.infobase == defaults_.infobase;
  if (isDefault && project_.builtInfobase != project_.GetInfobase()) ChangeWithDefaults([] {});
}

void CAtelierDoc::ChangeWithDefaults(const std::function<void()>& change) {
  const auto isDefault = [](const std::string& value, const std::string& given) {
    return !value.empty() && value == given;
  };
  std::string& validator = project_.buildInfo.validatorDirectory;
  const bool followsLog = isDefault(project_.logDirectory, project_.directory),
             followsInfobase = isDefault(project_.infobase, defaults_.infobase),
             followsValidator = isDefault(validator, defaults_.validatorDirectory);
  change();
  if (followsLog) Set(project_.logDirectory, project_.directory);
  if (followsInfobase) SetDefaultInfobase();
  if (followsValidator) SetValidatorPath({});
  if (followsValidator) defaults_.validatorDirectory = validator;
}

void CAtelierDoc::SetInfobases(const std::string& infobase, const std::string& master) {
  if (project_.IsSameInfobase(infobase, master)) return;
  const bool isSameFile = !project_.infobase.empty() && !infobase.empty() &&
                          project_.GetInfobase(infobase) == project_.GetInfobase();
  if (!isSameFile) Set(project_.infobase, infobase);
  Set(project_.buildInfo.master, master);
}

void CAtelierDoc::SetDefaultDirectory(const std::string& path) {
  const std::string folder = GetQualifiedDirectory(path, GetProjectFolder());
  const bool movesSources = folder != project_.directory;
  if (movesSources) KeepFileLocations(folder);
  Set(project_.directory, folder);
  AT_CreateDirectory(folder);
  if (movesSources) UpdateFileInfo();
}

// Makes relative paths absolute before the project's directory changes, unless the file also exists in the
// new directory.
void CAtelierDoc::KeepFileLocations(const std::string& newDirectory) {
  const auto keep = [&](std::string& path) {
    if (!path.empty() && !PathExists(JoinPath(newDirectory, path))) path = JoinPath(project_.directory, path);
  };
  for (std::string* path : {&project_.infobase, &project_.report, &project_.intermediate,
                            &project_.logDirectory, &project_.buildInfo.master})
    keep(*path);
  for (tagSOURCEFILENODE& source : project_.sources)
    if (source.type == kFile) keep(source.path);
}

void CAtelierDoc::SetLogPath(const std::string& path) {
  if (path.empty() || path != project_.GetLogDirectory())
    Set(project_.logDirectory, GetQualifiedDirectory(path, project_.directory));
  AT_CreateDirectory(project_.GetLogDirectory());
}

void CAtelierDoc::SetValidatorPath(const std::string& path) {
  Set(project_.buildInfo.validatorDirectory, project_.GetValidatorDirectory(path));
}

void CAtelierDoc::SetDefaultBuild(const std::string& name) {
  Set(project_.defaultBuild, builds_.GetBuildOrFirst(name).name);
}

// --- Sources ---

// If some of these files are already sources of the project, or if a build of the project has written them,
// asks the user whether to leave them out. This happens if users add a whole folder again because it contains
// new chapters. The folder can also contain copies of earlier editions. Returns the paths to add.
std::vector<std::string> CAtelierDoc::OfferToLeaveOutOwnFiles(const std::vector<std::string>& paths) const {
  // Different paths can lead to the same file. A URL isn't a path, so it has no full path.
  const auto identify = [this](const std::string& path) {
    std::string full;
    return platform::GetFullPath(JoinPath(project_.directory, path), &full) ? full : path;
  };
  std::unordered_set<std::string> own;
  for (const tagSOURCEFILENODE& source : project_.sources) own.insert(identify(source.path));
  for (const std::string& path :
       {project_.file, project_.GetInfobase(), project_.GetMaster(), ATProject_GetLogFile(project_)})
    own.insert(identify(path));
  // A chapter can have the default name of the intermediate file.
  if (const std::string path = project_.GetIntermediate(); platform::FileTransaction::IsCommittedFile(path))
    own.insert(identify(path));
  std::vector<tagTAVID> ownIds;
  if (std::ranges::any_of(paths, HasInfobaseExtension)) {
    const auto& build = project_.buildInfo;
    for (const auto& [infobase, passPhrase] : {std::pair(project_.GetInfobase(), build.passPhrase),
                                               std::pair(project_.GetMaster(), build.masterPassPhrase)})
      if (const auto id = ReadInfobaseId(infobase, passPhrase)) ownIds.push_back(*id);
  }
  const auto isEdition = [&](const std::string& path) {
    if (ownIds.empty() || !HasInfobaseExtension(path)) return false;
    const auto id = ReadInfobaseId(JoinPath(project_.directory, path), project_.buildInfo.passPhrase);
    return id && std::ranges::count(ownIds, *id) != 0;
  };

  std::vector<std::string> repeated, others;
  for (const std::string& path : paths)
    (own.contains(identify(path)) || isEdition(path) ? repeated : others).push_back(path);
  const bool leavesOut =
      !repeated.empty() &&
      ATMessage(kQuestion, msg::kFilesBelongToProject,
                {platform::JoinFirstLines(repeated, uikit::FastString(msg::kAndMoreFiles))});
  return leavesOut ? others : paths;
}

void CAtelierDoc::InsertFiles(const std::vector<std::string>& paths, const std::string& filter) {
  const size_t first = project_.sources.size();
  ADDFILES adding;
  std::vector<std::string> unreadable;
  for (const std::string& path : OfferToLeaveOutOwnFiles(paths)) {
    // The type of an unreadable file can't be detected: without its content, it would look like plain text.
    // So don't add it.
    if (filter.empty() && LacksReadPermission(JoinPath(project_.directory, path))) {
      unreadable.push_back(path);
    } else if (ATProject_InsertFile(project_, adding, path, filter) == kStopAdding) {
      break;
    }
  }
  if (unreadable.size() == 1) {
    ATMessage(kWarning, msg::kMayNotReadFile, {unreadable[0]});
  } else if (!unreadable.empty()) {
    ATMessage(kWarning, msg::kMayNotReadFiles,
              {platform::JoinFirstLines(unreadable, uikit::FastString(msg::kAndMoreFiles))});
  }
  if (project_.sources.size() > first) SetModifiedFlag();
  RefreshFileInfo(first);
}

void CAtelierDoc::DeleteFileA(const Rows& rows) {
  ATProject_DeleteFile(project_, rows);
  if (!rows.empty()) SetModifiedFlag();
}

bool CAtelierDoc::Move(bool (*move)(tagATPROJECT&, Rows&), Rows& rows) {
  if (!move(project_, rows)) return false;
  // From now on, this is the original order.
  for (tagSOURCEFILENODE& source : project_.sources) source.unsortedPosition.reset();
  SetModifiedFlag();
  return true;
}

void CAtelierDoc::ReorderSources(const std::vector<size_t>& newOrder) {
  size_t next = 0;
  for (const tagSOURCEFILENODE& source : project_.sources)
    next = std::max(next, source.unsortedPosition ? *source.unsortedPosition + 1 : 0);
  for (tagSOURCEFILENODE& source : project_.sources)
    if (!source.unsortedPosition) source.unsortedPosition = next++;
  ATProject_KeepInOrder(project_, newOrder);
  SetModifiedFlag();
}

void CAtelierDoc::SetSourceFilter(size_t row, const Tool& filter) {
  if (platform::EqualNoCase(project_.sources[row].filter, filter.key)) return;
  SetNewFilter(project_.sources[row], filter);
  SetModifiedFlag();
  UpdateFileInfo(row, 1);
}

void CAtelierDoc::SetOptions(size_t row, const std::string& options) {
  Set(project_.sources[row].options, options);
  UpdateFileInfo(row, 1);
}

void CAtelierDoc::ReplaceMissingFilters() {
  if (!infobase_builder::ReplaceMissingFilters(project_)) return;
  SetModifiedFlag();
  UpdateFileInfo();
}

void CAtelierDoc::RequestFileInfo(size_t first, size_t count, bool queryServers) {
  std::vector<tagSOURCEFILENODE> copies;
  for (size_t row = first; row < project_.sources.size() && row - first < count; ++row) {
    tagSOURCEFILENODE& source = project_.sources[row];
    if (source.type == kUrl && !queryServers) continue;
    source.requestId = ++lastRequestId_;
    copies.push_back(source);
    copies.back().path = project_.GetPath(source);
  }
  worker_.RequestInfo(std::move(copies));
}

bool CAtelierDoc::ApplyFileInfo() {
  const std::map<uint64_t, FileInfo> answers = worker_.TakeAnswers();
  if (answers.empty()) return false;
  for (tagSOURCEFILENODE& source : project_.sources) {
    if (const auto found = answers.find(source.requestId); found != answers.end())
      source.info = found->second;
  }
  return true;
}

// --- Version 3.1 ---

int32_t AtelierDoc_Read31Prj(CAtelierDoc& document, const std::string& path) {
  document.SetTitle(GetFileStem(path));
  CreateProject old;
  int32_t result = CreateProject_Read(old, path);
  ADDFILES adding;
  for (const inputFileNode& input : old.inputs) {
    char filter[FLT_NAME_SIZE] = "";
    TavFlt_RemapV31FilterA(GetToolSession(), "RemapV31FromFlt", input.library.c_str(), input.settings.c_str(),
                           filter);
    if (ATProject_InsertFile(document.GetProject(), adding, input.path, *filter ? filter : input.library) ==
        kStopAdding) {
      result = adding.stopReason;
      break;
    }
  }
  if (result != 0) ATMessage(kError, result, {path});
  MarkForeignSources(document.GetProject());

  const common::Insert output[] = {old.output};
  if (!old.output.empty() &&
      GetUser().ShowMessage(kQuestion,
                            common::FormatText(uikit::FastString(msg::kKeepOldOutputPath), output))) {
    document.SetDestInfobase(old.output);
    document.SetLogPath(old.logPath);
  }
  document.SetMaster(old.master);
  document.SetMasterPassword(old.password);
  document.SetModifiedFlag();
  document.UpdateFileInfo();
  return result;
}

}  // namespace infobase_builder
