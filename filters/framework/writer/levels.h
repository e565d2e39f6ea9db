// Creates the levels (the ranks of headings) and the paragraph styles of an infobase. Both can specify the
// level or style of the record that follows, and may refer to each other. New levels are first collected and
// then created together, so that they get the right order.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "filters/framework/infobase/host.h"
#include "filters/kit/blocks.h"

namespace framework::infobase {

class Levels {
 public:
  struct Options {
    bool mergesLevels = false;  // new levels are replaced by existing ones, beginning at the top
    // The normal level (ordinary text) gets the first definition that is sent, or the defaults of the
    // filters.
    bool ownsNormalLevel = false;
    bool keepsLook = false;  // see `ApplyKeptDefinitions`
  };
  Levels(const Host& host, tagTAV* infobase, Options options);

  // These functions return the result for the code that calls for them.
  int32_t Add(const char* name);
  // The name is null for the normal level.
  int32_t DefineLevel(const char* name, const tagFLTCHARPARADEF& block);
  int32_t DefineParaStyle(const char* name, const tagFLTCHARPARADEF& block);
  // Creates the levels that have been collected. If other users have the infobase open, new levels can't be
  // created. This is an error before the first record is written, because the headings would be stored as
  // ordinary text.
  int32_t CreatePending();
  void SetHasRecords() { hasRecords_ = true; }
  // Renames a level that has no headings yet, by deleting it and creating a new one. This is better than just
  // renaming it: when a level is created, it gets the ID that the level of this name had in the previous
  // edition. Returns false if the level can't be replaced.
  bool RecreateLevel(const char* name, const char* newName);
  // With the option `keepsLook`, new definitions of existing levels aren't applied at once, because a single
  // imported letter must not change the look of a whole infobase. This function applies them after all. It is
  // called if the source has no text, like a style sheet. Definitions with the mode FLTDEF_REPLACE are always
  // applied.
  int32_t ApplyKeptDefinitions();

  // Must be called if the codes come from another infobase, because its normal level may have a different
  // name.
  void SetSource(tagTAV* source);

  std::optional<tagTAVID> Find(const char* name) const;

 private:
  struct Definition {
    Definition(std::string name, const tagFLTCHARPARADEF* block);

    std::string name;
    bool isDefined;
    uint32_t mode = 0;
    tagTAVCHARA charFormat{sizeof charFormat};
    tagTAVPARA paraFormat{sizeof paraFormat};
    uint32_t nextKind = 0;
    std::string nextName;
  };
  // A level or style that was stored before the level or style that is to follow it existed.
  struct Unlinked {
    bool isLevel;
    tagTAVID id;
    uint32_t nextKind;
    std::string nextName;
  };

  bool IsNormalLevel(const char* name) const;
  // Reports whether a level or paragraph style refers to this level as the one that follows.
  bool IsUsedAsNextLevel(const tagTAVID& level) const;
  Definition* FindPending(const char* name);
  int32_t MergeInto(const tagTAVID& id, const Definition& definition);
  int32_t Write(const std::string& name, Definition level);
  int32_t WriteNormalLevel();
  int32_t MergePending();
  std::optional<tagTAVSTYLE> FindNext(uint32_t kind, const std::string& name) const;
  void PostponeNextLink(bool isLevel, const tagTAVID& id, const Definition& definition);
  int32_t LinkNextStyles();

  const Host& host_;
  tagTAV* infobase_;
  Options options_;
  std::string normalName_, sourceNormalName_;
  Definition normal_;
  bool needsNormalLevel_ = true;
  std::vector<Definition> pending_;
  // The existing levels that replace new ones, by the names of the new ones in lowercase.
  std::map<std::string, tagTAVID> merged_;
  std::vector<Unlinked> unlinked_;
  std::vector<tagTAVID> existingLevels_;                          // the levels that keep their look
  std::vector<std::pair<tagTAVID, Definition>> keptDefinitions_;  // new definitions of these levels
  bool hasNewDefinitions_ = true;                                 // since the last call of `CreatePending`
  bool hasRecords_ = false;
};

}  // namespace framework::infobase
