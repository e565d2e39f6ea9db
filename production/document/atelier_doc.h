// A project as a document: its defaults, its file, and changes that mark it as modified when they are
// changes.
#pragma once

#include <functional>
#include <string>

#include "production/builds/build.h"
#include "production/projects/adding.h"
#include "production/projects/file_info.h"
#include "workbench/documents/document.h"

namespace production {

constexpr char kProjectExtension[] = ".atp";

class CAtelierDoc : public workbench::Document {
 public:
  // `wake` is called, on any thread, when `TakeFileInfo` has something to do.
  explicit CAtelierDoc(const BuildList& builds, std::function<void()> onFileInfo = {});

  // Fills what the project lacks from the title. The document's own is always the project's.
  void SetTitle(const std::string& title) override;
  bool OnNewDocument() override;
  bool OnOpenDocument(const std::string& path) override;
  bool OnSaveDocument(const std::string& path) override;
  bool CanSave() const override { return IsModified() || NeedsName() || project_.detectionUsed; }
  // What was not read to its end does not take the place of its file unasked.
  bool NeedsName() const override { return project_.file.empty() || !isComplete_; }
  bool IsComplete() const { return isComplete_; }

  // Runs and option pages change its build information; `UpdateProjectData` takes note of that.
  tagATPROJECT& GetProject() { return project_; }
  const tagATPROJECT& GetProject() const { return project_; }
  void UpdateProjectData();

  // An empty title is ignored.
  void SetProjectTitle(const std::string& title, bool isInfobaseTitle);
  // Neither this nor the master takes the other's file. The first completes the path and offers to make its
  // folder; the second is for a name that is still being typed.
  void SetDestInfobase(const std::string& path);
  void SetTypedInfobase(const std::string& text) { SetInfobases(text, project_.buildInfo.master); }
  void SetMaster(const std::string& path) { SetInfobases(project_.infobase, path); }
  // Both at once, as when the last edition becomes the master of the next.
  void SetInfobases(const std::string& infobase, const std::string& master);
  // To be called before a build. While the project has no file and nobody has named its infobase, this gives
  // it a name under which it replaces no infobase that others have made.
  void ChooseFreeInfobaseName();
  void SetReport(const std::string& path) { Set(project_.report, path); }
  void SetFlatfile(const std::string& path) { Set(project_.intermediate, path); }
  void SetPassword(const std::string& text) { Set(project_.buildInfo.passPhrase, text); }
  void SetMasterPassword(const std::string& text) { Set(project_.buildInfo.masterPassPhrase, text); }
  // Empty gives the default. The first two offer to make the folder.
  void SetDefaultDirectory(const std::string& path);
  void SetLogPath(const std::string& path);
  void SetValidatorPath(const std::string& path);
  // The first build when none has this name.
  void SetDefaultBuild(const std::string& name);

  // Appends them, each with its detected filter when none is given, until the user cancels.
  void InsertFiles(const std::vector<std::string>& paths, const std::string& filter = {});
  void DeleteFileA(const Rows& rows);
  // With one of the ATProject_Move functions.
  bool Move(bool (*move)(tagATPROJECT&, Rows&), Rows& rows);
  void Reorder(const std::vector<size_t>& order);
  void SetFilter(size_t row, const Tool& filter);
  void SetOptions(size_t row, const std::string& options);
  void RepairTypes();

  // Has size and date of the files from `first` on looked up in the background.
  void UpdateFileInfo(size_t first = 0, size_t count = SIZE_MAX) { RequestFileInfo(first, count, false); }
  // Asks the servers of URLs too: only for what the user has just added, or when he wishes it.
  void RefreshFileInfo(size_t first = 0) { RequestFileInfo(first, SIZE_MAX, true); }
  // Gives the answers so far to the entries that still wait for them. False when there were none.
  bool ApplyFileInfo();

 private:
  // What was filled in, and stands there until somebody chooses something else.
  struct Defaults {
    std::string title, directory, infobase, validatorDirectory;
  };

  void Set(std::string& field, const std::string& value);
  void SetDefaultInfobase();
  // Does what changes the title or the folder, and lets the defaults that depend on them follow.
  void ChangeWithDefaults(const std::function<void()>& change);
  void ApplyNamesFrom(const std::string& path);
  void MoveInfobase(const tagATPROJECT& before);
  void OfferToUseCopies();
  void KeepFileLocations(const std::string& newDirectory);
  void RequestFileInfo(size_t first, size_t count, bool queryServers);

  const BuildList& builds_;
  tagATPROJECT project_;
  Defaults defaults_;
  bool isComplete_ = true;
  FileInfoWorker worker_;
  uint64_t lastRequestId_ = 0;
};

// Fills a document that has no title yet from a project file of version 3.1. 0, or kNotLoaded after a
// message, with what could be read.
int32_t AtelierDoc_Read31Prj(CAtelierDoc& document, const std::string& path);

}  // namespace production
