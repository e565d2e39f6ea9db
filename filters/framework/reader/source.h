// The infobase that is read and the filter that its codes go to, as all parts of the reader see them.
#pragma once

#include <optional>
#include <string>

#include "filters/framework/infobase/link_queries.h"
#include "filters/kit/formats.h"

namespace framework::infobase {

// What the writer's settings ask of the reader, and its own.
struct ReaderOptions {
  ReaderOptions(const tagFLTOPTREAD* writer, const tagFLTOPTREAD* own);

  bool sendsDefinitions, sendsTokens, namesNormalLevel, definesOnApply, sendsRecordIds;
  bool sendsInformation, sendsRevisionDate;
  bool omitsHiddenText;
};

// A name that the manager has given.
class ItemName {
 public:
  using Get = int32_t (*)(tagTAV*, const tagTAVID*, char*);
  ItemName(Get get, tagTAV* infobase, const tagTAVID& id) : isFound_(get(infobase, &id, text_) == TAV_OK) {}

  explicit operator bool() const { return isFound_; }
  const char* Text() const { return isFound_ ? text_ : nullptr; }

 private:
  char text_[TAV_NAME_SIZE];
  bool isFound_;
};

struct Source {
  Source(const Host& host, tagTAV* infobase, const ReaderOptions& options, const flt::CodeSink& next);

  // Gives the answer. A negative one is thrown, and ends the reader's work.
  int32_t Send(TFCODE code, const void* data = nullptr, flt::CodeArgument number = {}) const {
    return flt::Check(next(code, data, number));
  }
  // Throws the failure of a call of the manager, after logging it.
  void Check(int32_t result) const;

  const Host& host;
  tagTAV* const infobase;
  const ReaderOptions& options;
  const flt::CodeSink next;
  const bool isVersion31;             // in the format of version 3.1
  const bool allowsDefinitions;       // fields and groups leave an infobase only for its owner
  LinkQueries queries, otherQueries;  // of this infobase, and of those that it links to

  // What the writer has answered so far.
  bool acceptsVersion31Objects = false;
  bool acceptsBookmarks = true, acceptsGroups = true, acceptsParagraphCounts = true;
};

// The definition of a character style, link style, highlighter or field. Its block is null when it can't be
// read.
class CharDefinition {
 public:
  using Read = decltype(&Tav_ReadCharStyleA);
  CharDefinition(Read read, tagTAV* infobase, const tagTAVID& id);
  CharDefinition(const CharDefinition&) = delete;

  const tagFLTCHARDEF* GetBlock() const { return block_.charFormat ? &block_ : nullptr; }

 private:
  tagTAVCHARA format_ = flt::NewRecord<tagTAVCHARA>();
  tagFLTCHARDEF block_;
};

// That of a level or paragraph style.
class StyleDefinition {
 public:
  using Read = decltype(&Tav_ReadLevelA);
  StyleDefinition(Read read, tagTAV* infobase, const tagTAVID& id);
  StyleDefinition(const StyleDefinition&) = delete;

  const tagFLTCHARPARADEF* GetBlock() const { return block_.charFormat ? &block_ : nullptr; }

 private:
  tagTAVCHARA charFormat_ = flt::NewRecord<tagTAVCHARA>();
  tagTAVPARA paraFormat_ = flt::NewRecord<tagTAVPARA>();
  std::optional<ItemName> next_;
  tagFLTCHARPARADEF block_;
};

}  // namespace framework::infobase
