// The levels of the infobase that is written, and its paragraph styles: each may name the other as what
// follows it. Levels have an order, so they wait until all have been named, and are then made in one go.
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
    bool mergesLevels = false;     // the levels that come take the places of the infobase's, from the top
    bool ownsNormalLevel = false;  // it gets the definition that comes first, or else the filters' defaults
    bool keepsLook = false;        // see DefineKept
  };
  Levels(const Host& host, tagTAV* infobase, Options options);

  // All give the result of their code.
  int32_t Add(const char* name);
  int32_t DefineLevel(const char* name, const tagFLTCHARPARADEF& block);  // null names the normal level
  int32_t DefineParaStyle(const char* name, const tagFLTCHARPARADEF& block);
  // Fails when other users keep a level from being made before the first record: its headings would be stored
  // as ordinary text.
  int32_t CreatePending();
  void SetHasRecords() { hasRecords_ = true; }
  // Makes an empty level anew instead of renaming it. A new edition finds the ID that a level had in the one
  // before by the name under which it is made. False when this level can't be made anew.
  bool RecreateLevel(const char* name, const char* newName);
  // One imported letter must not change the look of a whole infobase: its levels keep theirs, unless a
  // definition asks to replace it or comes, as in a style sheet, without any text. That is then said here.
  int32_t ApplyKeptDefinitions();

  // The codes come from this infobase, which may call its normal level by another name.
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
  // A level or style that was stored before the one that follows it.
  struct Unlinked {
    bool isLevel;
    tagTAVID id;
    uint32_t nextKind;
    std::string nextName;
  };

  bool IsNormalLevel(const char* name) const;
  // Whether a level or paragraph style has this level as the one that follows it, by its ID.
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
  std::map<std::string, tagTAVID> merged_;  // by the name that came, in small letters
  std::vector<Unlinked> unlinked_;
  std::vector<tagTAVID> existingLevels_;                          // the levels that keep their look
  std::vector<std::pair<tagTAVID, Definition>> keptDefinitions_;  // what was to change it
  bool hasNewDefinitions_ = true;                                 // since the pending ones were last made
  bool hasRecords_ = false;
};

}  // namespace framework::infobase
