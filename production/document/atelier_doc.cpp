/*
 * Holds one project in memory and carries out the changes that the user makes to it. Single fields
 * mostly go through a setter that marks the document as modified only when the value differs,
 * while the source list is changed by the ATProject functions and marked here. Changes to sources
 * are mostly followed by a request for file information: a worker gets numbered copies, and its
 * answers are matched by number when they are taken. A version 3.1 project is converted by filling
 * a new document through the same functions.
 */
#include "production/document/atelier_doc.h"

#include "filters/tavflt.h"
#include "platform/code_page.h"
#include "platform/path.h"
#include "production/base/paths.h"
#include "production/base/session.h"
#include "production/base/settings.h"
#include "production/projects/commands.h"
#include "production/projects/project31.h"
#include "production/projects/project_file.h"
#include "production/projects/scanner.h"
#include "production/resources/messages.enu.h"
#include "uikit/base/locale_resources.h"

namespace production {
namespace {

// A name that isn't valid UTF-8 is used as it stands.
std::string TitleFromFileName(const std::string& name) {
  return platform::IsUtf8(name) ? platform::ToNearest(platform::Decode(name, platform::kUtf8)) : name;
}

}  // namespace

CAtelierDoc::CAtelierDoc(const BuildList& builds, std::function<void()> wake)
    : builds_(builds), worker_(std::move(wake)) {}

// An equal value returns before the flag is touched, so OK in a dialog without a change doesn't
// make the document modified.
void CAtelierDoc::Set(std::string& field, const std::string& value) {
  if (field == value) return;
  field = value;
  SetModifiedFlag();
}

void CAtelierDoc::SetTitle(const std::string& title) {
  // Each default is filled only where the field is empty, so values read from a file stay. The
  // order matters: the log directory copies the project directory, which must therefore be filled
  // first.
  const bool wasModified = IsModified();
  const bool isFile = workbench::HasExtension(title, kProjectExtension);
  if (project_.title.empty()) SetProjectTitle(TitleFromFileName(isFile ? StemOf(title) : title), false);
  Document::SetTitle(project_.title);
  if (project_.directory.empty()) SetDefaultDirectory({});
  if (project_.logDirectory.empty()) Set(project_.logDirectory, project_.directory);
  if (project_.infobase.empty()) SetTypedInfobase(project_.GetInfobase());
  if (project_.buildInfo.validatorDirectory.empty()) SetValidatorPath({});
  // Puts back the flag as it was before the defaults were filled in. Edits made earlier still
  // count, and a project without a file keeps the mark that the defaults have set.
  if (!project_.file.empty()) SetModifiedFlag(wasModified);  // its file means the same without them
}

bool CAtelierDoc::OnNewDocument() {
  SetDefaultBuild(kInitialBuild);
  return true;
}

bool CAtelierDoc::OnOpenDocument(const std::string& path) {
  if (!workbench::HasExtension(path, kProjectExtension)) return Refuse(kError, msg::kFileIsNoProject);
  // A failed read is reported but doesn't end the opening: the document shows what was read, and
  // isWhole_ records that something is missing.
  isWhole_ = ATProject_Read(project_, path) == 0 || Refuse(kError, kNotLoaded, {path});
  const std::string& validator = project_.buildInfo.validatorDirectory;
  if (!validator.empty() && !validator.ends_with(kValidatorEnding)) SetValidatorPath(validator);
  NoteForeign(project_);
  UpdateFileInfo();
  return true;
}

bool CAtelierDoc::OnSaveDocument(const std::string& path) {
  // Only writing over the handwritten file itself loses its remarks, so saving under another path
  // asks nothing. After a No, nothing has been written or changed.
  if (project_.isHandwritten && platform::ArePathsEquivalent(path, project_.file) &&
      !ATMessage(kQuestion, msg::kSavingDropsRemarks, {path}))
    return false;
  if (ATProject_Write(project_, path) != 0) return Refuse(kError, kNotWritten, {path});
  // The state changes only after a successful write. The path is set first, so that RememberOwn
  // sees the project under its new file.
  project_.file = path;
  project_.detectionUsed = project_.isHandwritten = false;
  RememberOwn(project_);
  // The file now holds what the document holds, so an earlier incomplete read no longer matters.
  return isWhole_ = true;
}

void CAtelierDoc::UpdateProjectData() {
  // Reading the counter also resets it, so the same changes mark the document only once.
  if (std::exchange(project_.buildInfo.changes, 0) != 0) SetModifiedFlag();
}

// --- Fields ---

void CAtelierDoc::SetProjectTitle(const std::string& title, bool isInfobaseTitle) {
  std::string_view text = title;
  SkipWhiteSpace(text);
  if (text.empty()) return;
  // Only the first line counts, cut to the longest permitted length: "Guide" followed by a second
  // line is stored as "Guide".
  Set(project_.title, std::string(CopyTillEOL(text).substr(0, kMostTitleLength)));
  Set(project_.buildInfo.title, isInfobaseTitle ? project_.title : "");
  Document::SetTitle(project_.title);
}

void CAtelierDoc::SetDestInfobase(const std::string& path) {
  SetTypedInfobase(SettleDirectoryOf(project_.GetInfobase(path), project_.directory));
}

void CAtelierDoc::SetInfobases(const std::string& infobase, const std::string& master) {
  // When both names mean the same file, neither field changes.
  if (project_.IsSameInfobase(infobase, master)) return;
  // Another spelling of the current infobase, such as its full path, leaves the stored text alone.
  // Empty names are excluded because GetInfobase has an answer for an empty field too, which
  // SetTitle uses as the default.
  const bool isSameFile = !project_.infobase.empty() && !infobase.empty() &&
                          project_.GetInfobase(infobase) == project_.GetInfobase();
  if (!isSameFile) Set(project_.infobase, infobase);
  Set(project_.buildInfo.master, master);
}

void CAtelierDoc::SetDefaultDirectory(const std::string& path) {
  const std::string folder = GetQualifiedDirectory(path, GetProjectFolder());
  const bool movesSources = folder != project_.directory;
  // Must run before the directory is replaced, because it completes relative paths with the old
  // one.
  if (movesSources) KeepPlaces(folder);
  Set(project_.directory, folder);
  AT_CreateDirectory(folder);
  if (movesSources) UpdateFileInfo();
}

// What is not in the new directory too stays where it was.
void CAtelierDoc::KeepPlaces(const std::string& newDirectory) {
  const auto keep = [&](std::string& path) {
    // With a move from /a to /b, "x.txt" becomes "/a/x.txt" unless /b/x.txt exists; then it stays
    // relative and means the file in /b. The path is written without Set, as the caller's change
    // of directory marks the document.
    if (!path.empty() && !PathExists(JoinPath(newDirectory, path))) path = JoinPath(project_.directory, path);
  };
  for (std::string* path : {&project_.infobase, &project_.report, &project_.intermediate,
                            &project_.logDirectory, &project_.buildInfo.master})
    keep(*path);
  for (tagSOURCEFILENODE& source : project_.sources)
    if (source.type == kFile) keep(source.path);
}

void CAtelierDoc::SetLogPath(const std::string& path) {
  // The directory already in use keeps its stored text, while an empty path always goes on to get
  // the default.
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

void CAtelierDoc::InsertFiles(const std::vector<std::string>& paths, const std::string& filter) {
  const size_t first = project_.sources.size();
  // One object serves the whole loop, so that an answer given for all files also holds for the
  // later ones.
  ADDFILES adding;
  for (const std::string& path : paths) {
    if (ATProject_InsertFile(project_, adding, path, filter) == kStopAdding) break;
  }
  // Files may all have been skipped, so only a longer list counts as a change. Those added before
  // a stop remain.
  if (project_.sources.size() > first) SetModifiedFlag();
  RefreshFileInfo(first);
}

void CAtelierDoc::DeleteFileA(const Rows& rows) {
  ATProject_DeleteFile(project_, rows);
  if (!rows.empty()) SetModifiedFlag();
}

bool CAtelierDoc::Move(bool (*move)(tagATPROJECT&, Rows&), Rows& rows) {
  if (!move(project_, rows)) return false;
  SetModifiedFlag();
  return true;
}

void CAtelierDoc::Reorder(const std::vector<size_t>& order) {
  ATProject_Reorder(project_, order);
  SetModifiedFlag();
}

void CAtelierDoc::SetFilter(size_t row, const Tool& filter) {
  // Choosing the same filter again must not reach SetNewFilter, which would clear the options.
  if (platform::EqualNoCase(project_.sources[row].filter, filter.key)) return;
  SetNewFilter(project_.sources[row], filter);
  SetModifiedFlag();
  UpdateFileInfo(row, 1);
}

void CAtelierDoc::SetOptions(size_t row, const std::string& options) {
  Set(project_.sources[row].options, options);
  UpdateFileInfo(row, 1);
}

void CAtelierDoc::RepairTypes() {
  // The qualified name is needed: without it the call would find this method itself.
  if (!production::RepairTypes(project_)) return;
  SetModifiedFlag();
  UpdateFileInfo();
}

void CAtelierDoc::AskForFileInfo(size_t first, size_t count, bool asksServers) {
  std::vector<tagSOURCEFILENODE> copies;
  // Written as a difference because count may be SIZE_MAX: with first = 3, first + count would
  // wrap round to 2 and the loop would not run.
  for (size_t row = first; row < project_.sources.size() && row - first < count; ++row) {
    tagSOURCEFILENODE& source = project_.sources[row];
    if (source.type == kUrl && !asksServers) continue;
    // A new number makes the answer to an earlier request for this source fit nothing. A URL
    // passed over above keeps its number, so an answer still on its way can reach it.
    source.question = ++questions_;
    copies.push_back(source);
    // Only the copy gets the resolved path; the project keeps its own text.
    copies.back().path = project_.GetPath(source);
  }
  worker_.Ask(std::move(copies));
}

bool CAtelierDoc::TakeFileInfo() {
  const std::map<uint64_t, FileInfo> answers = worker_.TakeAnswers();
  if (answers.empty()) return false;
  for (tagSOURCEFILENODE& source : project_.sources) {
    // Matching by number instead of row lets the user move or delete sources while the worker is
    // busy. An answer whose number no source has any more is dropped.
    if (const auto found = answers.find(source.question); found != answers.end()) source.info = found->second;
  }
  return true;
}

// --- Version 3.1 ---

int32_t AtelierDoc_Read31Prj(CAtelierDoc& document, const std::string& path) {
  // Comes first because it fills in the directory and the other defaults.
  document.SetTitle(StemOf(path));
  CreateProject old;
  int32_t result = CreateProject_Read(old, path);
  ADDFILES adding;
  for (const inputFileNode& input : old.inputs) {
    char filter[FLT_NAME_SIZE] = "";
    TavFlt_RemapV31FilterA(ToolSession(), "RemapV31FromFlt", input.library.c_str(), input.settings.c_str(),
                           filter);
    // When the remapping leaves the buffer empty, the old library name is tried as the filter.
    if (ATProject_InsertFile(document.GetProject(), adding, input.path, *filter ? filter : input.library) ==
        kStopAdding) {
      // The remaining inputs are left out, but the output, master and password below are still
      // taken over.
      result = kNotLoaded;
      break;
    }
  }
  if (result != 0) ATMessage(kError, kNotLoaded, {path});

  const common::Insert output[] = {old.output};
  // Without a Yes, the infobase and log directory keep the defaults that came from the title.
  if (!old.output.empty() &&
      TheUser().Tell(kQuestion, common::FormatText(uikit::FastString(msg::kKeepOldOutputPath), output))) {
    document.SetDestInfobase(old.output);
    document.SetLogPath(old.logPath);
  }
  document.SetMaster(old.master);
  document.SetMasterPassword(old.password);
  // The sources were inserted directly into the project, past the document's own marking.
  document.SetModifiedFlag();
  document.UpdateFileInfo();
  return result;
}

}  // namespace production
