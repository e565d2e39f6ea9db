// The data that all parts of the reader use: the infobase that is being read, the options, and the filter
// that receives the codes.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>

#include "filters/framework/infobase/stored_link_query_converter.h"
#include "filters/kit/character_and_paragraph_formats.h"

namespace framework::infobase {

// The options of the reader. Most of them come from the options of the writer, which specify what the writer
// needs.
struct ReaderOptions {
  ReaderOptions(const tagFLTOPTREAD* writer, const tagFLTOPTREAD* own);

  bool sendsDefinitions, sendsTokens, namesNormalLevel, definesOnApply, sendsRecordIds;
  bool sendsInformation, sendsRevisionDate;
  bool omitsHiddenText;
};

struct IdHash {
  size_t operator()(const tagTAVID& id) const {
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(&id), sizeof id});
  }
};
using IdSet = std::unordered_set<tagTAVID, IdHash>;

// The name of a style, field or other item, which is read from the infobase by its ID.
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

struct InfobaseExportState {
  InfobaseExportState(const FilterErrorLogger& host, tagTAV* infobase, const ReaderOptions& options,
                      const flt::CodeSink& next);

  // Sends a code to the next filter and returns its result. Throws an exception if the result is negative,
  // because this ends the run.
  int32_t SendCode(TFCODE code, const void* data = nullptr, flt::CodeArgument number = {}) const {
    return flt::Check(next(code, data, number));
  }
  // Checks the result of a manager function that reads a definition, and returns true if it was successful.
  // Otherwise, the infobase is damaged: the caller must leave the definition out, and the output is
  // incomplete. Only the first error is logged.
  bool HasRead(int32_t result);

  const FilterErrorLogger& host;
  tagTAV* const infobase;
  const ReaderOptions& options;
  const flt::CodeSink next;
  const bool isVersion31;  // whether the infobase has the format of version 3.1
  // Whether fields and groups may be exported. In the current format, only the owner may do this.
  const bool allowsDefinitions;
  // These members convert the queries in links: `queries` for links within this infobase, and `otherQueries`
  // for links to other infobases.
  StoredLinkQueryConverter queries, otherQueries;

  bool lacksDefinitions = false;  // whether some definitions could not be read

  // These members specify what the next filter supports. They are updated when the filter accepts or rejects
  // a code for the feature.
  bool acceptsVersion31Objects = false;
  bool acceptsBookmarks = true, acceptsGroups = true, acceptsParagraphCounts = true;
};

// The definition of a character style, link style, highlighter or field. `GetDefinition` returns null if it
// can't be read.
class CharDefinition {
 public:
  using Read = decltype(&Tav_ReadCharStyleA);
  CharDefinition(Read read, tagTAV* infobase, const tagTAVID& id);
  CharDefinition(const CharDefinition&) = delete;

  const tagFLTCHARDEF* GetDefinition() const { return block_.charFormat ? &block_ : nullptr; }

 private:
  tagTAVCHARA format_ = flt::NewRecord<tagTAVCHARA>();
  tagFLTCHARDEF block_;
};

// The definition of a level or paragraph style. `GetDefinition` returns null if it can't be read.
class StyleDefinition {
 public:
  using Read = decltype(&Tav_ReadLevelA);
  StyleDefinition(Read read, tagTAV* infobase, const tagTAVID& id);
  StyleDefinition(const StyleDefinition&) = delete;

  const tagFLTCHARPARADEF* GetDefinition() const { return block_.charFormat ? &block_ : nullptr; }

 private:
  tagTAVCHARA charFormat_ = flt::NewRecord<tagTAVCHARA>();
  tagTAVPARA paraFormat_ = flt::NewRecord<tagTAVPARA>();
  std::optional<ItemName> next_;
  tagFLTCHARPARADEF block_;
};

}  // namespace framework::infobase
