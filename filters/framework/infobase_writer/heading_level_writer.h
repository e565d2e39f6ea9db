// Creates the levels (the ranks of headings) and the paragraph styles of an infobase. A level or style can
// specify which level or style the next record gets, so their definitions may refer to each other. New levels
// are first collected and then created together, so that they get the right order.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "filters/framework/infobase/filter_error_logger.h"
#include "filters/kit/blocks.h"
#include "filters/kit/import_target.h"

namespace framework::infobase {

class HeadingLevelWriter {
 public:
  // If `mergesLevels` is true, new levels are replaced by existing ones: the highest new level by the highest
  // existing one, and so on.
  //
  // In a new book, the first definition of the normal level (ordinary text) replaces the existing one. If
  // none is sent, the normal level gets the default format of the filters.
  HeadingLevelWriter(const FilterErrorLogger& host, tagTAV* infobase, flt::ImportTarget target,
                     bool mergesLevels);

  // Adds a level without a format. This function and the next two return 0 or an error code, which the writer
  // returns to the filter.
  int32_t Add(const char* name);
  // Defines the format of a level. The name is null for the normal level.
  int32_t DefineLevel(const char* name, const tagFLTCHARPARADEF& block);
  int32_t DefineParaStyle(const char* name, const tagFLTCHARPARADEF& definition);
  // Creates the levels that have been collected. This fails while other users have the infobase open. The
  // failure isn't reported at once, because many documents define levels that they don't use. Call
  // `CheckNotRejected` or `CheckNoneRejected` to end the import if a missing level is needed.
  int32_t CreatePendingLevels();
  // Reports whether a level could not be created because of other users.
  bool IsRejected(const char* name) const;
  // Ends the import with TFERR_IN_USE if this level could not be created. Must be called before a heading is
  // written.
  void CheckNotRejected(const char* name) const;
  // Ends the import with TFERR_IN_USE if any level could not be created. Must be called at the end of a
  // source that contains only definitions.
  void CheckNoneRejected() const;
  // Ends the import with TFERR_IN_USE if other users currently prevent the creation of this level. Unlike
  // `CreatePendingLevels`, changes nothing, so that these users can continue to edit.
  void CheckCanProvide(const char* name);
  // Changes the list of levels that could not be created: renames a level in this list, or removes it from
  // the list if `newName` is null. Returns false if the list doesn't contain the level.
  bool ChangeRejectedLevel(const char* name, const char* newName);
  // Renames a level by deleting it and creating a new one. The new level gets the ID that a level called
  // `newName` had in the previous edition of the infobase. If the old level were simply renamed, it would
  // keep its own ID. Returns false if the level can't be replaced, for example because it already has
  // headings.
  bool RecreateLevel(const char* name, const char* newName);
  // Applies new definitions of existing levels that have only been collected so far. If the infobase contains
  // text, existing levels keep their formats, because importing a single document must not change the look of
  // a whole infobase. Call this only if the source turns out to contain definitions but no text, like a style
  // sheet. Definitions with the mode FLTDEF_REPLACE are always applied at once.
  int32_t ApplyDeferredDefinitions();

  // Sets the infobase from which the codes come. Its normal level may have a different name, which must be
  // recognized.
  void SetSourceInfobase(tagTAV* infobase);

  std::optional<tagTAVID> Find(const char* name) const;

 private:
  struct Definition {
    Definition(std::string name, const tagFLTCHARPARADEF* definition);

    std::string name;
    bool isDefined;
    uint32_t mode = 0;
    tagTAVCHARA charFormat{sizeof charFormat};
    tagTAVPARA paraFormat{sizeof paraFormat};
    uint32_t nextKind = 0;
    std::string nextName;
  };
  // A level or paragraph style that refers to a level or style that didn't exist yet. The reference is added
  // later.
  struct Unlinked {
    bool isLevel;
    tagTAVID id;
    uint32_t nextKind;
    std::string nextName;
  };

  bool IsNormalLevel(const char* name) const;
  // Reports whether `MergePendingLevels` will replace this pending level with an existing one.
  bool WillBeMerged(const Definition& level) const;
  [[noreturn]] void FailBecauseOfOtherUsers() const;
  // Reports whether any level or paragraph style specifies that the next record gets this level.
  bool IsUsedAsNextLevel(const tagTAVID& level) const;
  Definition* FindPendingLevel(const char* name);
  int32_t MergeIntoStyle(const tagTAVID& id, const Definition& definition);
  int32_t Write(const std::string& name, Definition level);
  int32_t WriteNormalLevel();
  int32_t MergePendingLevels();
  std::optional<tagTAVSTYLE> FindNextStyle(uint32_t kind, const std::string& name) const;
  void PostponeNextLink(bool isLevel, const tagTAVID& id, const Definition& definition);
  int32_t LinkNextStyles();

  const FilterErrorLogger& host_;
  tagTAV* infobase_;
  const flt::ImportTarget target_;
  const bool mergesLevels_;
  bool isNormalLevelDefined_ = false;  // whether a source has defined the format of the normal level
  std::string normalName_, sourceNormalName_;
  Definition normal_;
  bool needsNormalLevel_ = true;
  std::vector<Definition> pending_;
  // The existing levels that are used instead of new ones. The keys are the names of the new levels in
  // lowercase.
  std::map<std::string, tagTAVID> merged_;
  std::vector<Unlinked> unlinked_;
  std::vector<tagTAVID> existingLevels_;  // existing levels whose formats must not change
  std::vector<std::pair<tagTAVID, Definition>> keptDefinitions_;  // new definitions of existing levels
  bool hasNewDefinitions_ = true;  // whether there are new definitions since the last `CreatePendingLevels`
  // The levels that could not be created because of other users, with their names in lowercase
  std::set<std::string> rejected_;
};

}  // namespace framework::infobase
