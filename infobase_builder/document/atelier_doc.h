// A project as a document: it fills in default settings, loads and saves the project file, and marks the
// project as modified when a setting really changes.
#pragma once

#include <functional>
#include <string>

#include "app_framework/documents/document_base.h"
#include "infobase_builder/builds/build.h"
#include "infobase_builder/projects/filter_selection.h"
#include "infobase_builder/projects/source_file_info_reader.h"

namespace infobase_builder {

constexpr char kProjectExtension[] = ".atp";

class CAtelierDoc : public app_framework::DocumentBase {
 public:
  // `onFileInfo` is called when `ApplyFileInfo` has new results to process. It may be called on any thread.
  explicit CAtelierDoc(const BuildList& builds, std::function<void()> onFileInfo = {});

  // Sets the title of a new project, and fills in all missing settings based on it. The document always has
  // the same title as the project.
  void SetTitle(const std::string& title) override;
  bool OnNewDocument() override;
  bool OnOpenDocument(const std::string& path) override;
  bool OnSaveDocument(const std::string& path) override;
  bool CanSave() const override { return IsModified() || NeedsName() || project_.detectionUsed; }
  // Returns true if the project has no file yet, or if it was only partly read. In the second case, saving
  // must not replace the original file without a question.
  bool NeedsName() const override { return project_.file.empty() || !isComplete_; }
  bool IsComplete() const { return isComplete_; }

  // A run or an option page can change the build information of the project. Call `UpdateProjectData`
  // afterwards, so that the document is marked as modified.
  tagATPROJECT& GetProject() { return project_; }
  const tagATPROJECT& GetProject() const { return project_; }
  void UpdateProjectData();

  // Does nothing if the title is empty.
  void SetProjectTitle(const std::string& title, bool isInfobaseTitle);
  // The project's infobase and its master must be different files; a change that would make them equal is
  // ignored. `SetDestInfobase` completes the path and offers to create its folder. `SetTypedInfobase` is for
  // a name that the user is still typing.
  void SetDestInfobase(const std::string& path);
  void SetTypedInfobase(const std::string& text) { SetInfobases(text, project_.buildInfo.master); }
  void SetMaster(const std::string& path) { SetInfobases(project_.infobase, path); }
  // Sets both paths at the same time. This is necessary if, for example, the last edition becomes the master
  // of the next one.
  void SetInfobases(const std::string& infobase, const std::string& master);
  // Call this before a build. If the project has no file yet and the user hasn't named the infobase, this
  // chooses a name that isn't in use, so that the build replaces no infobase that others have created.
  void ChooseFreeInfobaseName();
  void SetReport(const std::string& path) { Set(project_.report, path); }
  void SetFlatfile(const std::string& path) { Set(project_.intermediate, path); }
  void SetPassword(const std::string& text) { Set(project_.buildInfo.passPhrase, text); }
  void SetMasterPassword(const std::string& text) { Set(project_.buildInfo.masterPassPhrase, text); }
  // For all three functions, an empty path means the default. The first two offer to create the folder.
  void SetDefaultDirectory(const std::string& path);
  void SetLogPath(const std::string& path);
  void SetValidatorPath(const std::string& path);
  // Selects the first build if there is none with this name.
  void SetDefaultBuild(const std::string& name);

  // Adds the files to the end of the list until the user cancels. If `filter` is empty, the filter is
  // detected for each file. If some of the files already belong to the project, offers to leave them out.
  void InsertFiles(const std::vector<std::string>& paths, const std::string& filter = {});
  void DeleteFileA(const Rows& rows);
  // `move` is one of the functions that start with ATProject_Move.
  bool Move(bool (*move)(tagATPROJECT&, Rows&), Rows& rows);
  // Sorts the sources. Before that, their positions are stored as `unsortedPosition`, unless they have
  // already been sorted.
  void ReorderSources(const std::vector<size_t>& newOrder);
  void SetSourceFilter(size_t row, const Tool& filter);
  void SetOptions(size_t row, const std::string& options);
  void ReplaceMissingFilters();

  // Determines the sizes and dates of the source files in the background, beginning at row `first`.
  void UpdateFileInfo(size_t first = 0, size_t count = SIZE_MAX) { RequestFileInfo(first, count, false); }
  // Like `UpdateFileInfo`, but also contacts the servers of sources that are URLs. Use this only for sources
  // that the user has just added, or if the user requests it.
  void RefreshFileInfo(size_t first = 0) { RequestFileInfo(first, SIZE_MAX, true); }
  // Updates the sources with the sizes and dates that have been determined so far. Outdated results are
  // ignored. Returns false if there are no new results.
  bool ApplyFileInfo();

 private:
  // Values that were filled in automatically. A setting that still has this value is updated when the title
  // or folder changes.
  struct Defaults {
    std::string title, directory, infobase, validatorDirectory;
  };

  void Set(std::string& field, const std::string& value);
  void SetDefaultInfobase();
  // Calls `change`, which changes the title or the directory. Afterwards, updates all settings that had their
  // default values before.
  void ChangeWithDefaults(const std::function<void()>& change);
  void ApplyNamesFrom(const std::string& path);
  void MoveBuiltFiles(const tagATPROJECT& before);
  void OfferToUseCopies();
  void KeepFileLocations(const std::string& newDirectory);
  std::vector<std::string> OfferToLeaveOutOwnFiles(const std::vector<std::string>& paths) const;
  void RequestFileInfo(size_t first, size_t count, bool queryServers);

  const BuildList& builds_;
  tagATPROJECT project_;
  Defaults defaults_;
  bool isComplete_ = true;
  SourceFileInfoReader worker_;
  uint64_t lastRequestId_ = 0;
};

// Loads a project file of version 3.1 into a new document that has no title yet. Returns 0, or the ID of an
// error message that has already been shown. After an error, the document contains everything that could be
// read.
int32_t AtelierDoc_Read31Prj(CAtelierDoc& document, const std::string& path);

}  // namespace infobase_builder
