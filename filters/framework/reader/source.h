// The infobase that is being read, the filter that receives the codes, and the options. All parts of the
// reader use them.
#pragma once

#include <optional>
#include <string>

#include "filters/framework/infobase/link_queries.h"
#include "filters/kit/formats.h"

namespace framework::infobase {

// The options of the reader. Most of them are set by the writer, which specifies there what it needs.
struct ReaderOptions {
  ReaderOptions(const tagFLTOPTREAD* writer, const tagFLTOPTREAD* own);

  bool sendsDefinitions, sendsTokens, namesNormalLevel, definesOnApply, sendsRecordIds;
  bool sendsInformation, sendsRevisionDate;
  bool omitsHiddenText;
};

// The name of an item, read from the infobase.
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

  // Returns the result of the receiving filter. If it is negative, throws an exception, which ends the run.
  int32_t Send(TFCODE code, const void* data = nullptr, flt::CodeArgument number = {}) const {
    return flt::Check(next(code, data, number));
  }
  // If a function of the manager has failed, logs the error and throws an exception.
  void Check(int32_t result) const;

  const Host& host;
  tagTAV* const infobase;
  const ReaderOptions& options;
  const flt::CodeSink next;
  const bool isVersion31;             // in the format of version 3.1
  const bool allowsDefinitions;       // fields and groups may be exported; only the owner may do this
  LinkQueries queries, otherQueries;  // for this infobase, and for others that it links to

  // What the receiving filter supports, according to its results so far.
  bool acceptsVersion31Objects = false;
  bool acceptsBookmarks = true, acceptsGroups = true, acceptsParagraphCounts = true;
};

// The definition of a character style, link style, highlighter or field. `GetBlock` returns null if it can't
// be read.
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

// The definition of a level or paragraph style. `GetBlock` returns null if it can't be read.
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
