// The interface through which queries read an infobase: its definitions, headings, records and index.
//
// `InfobaseQueryBackend` implements it for open infobases. Tests use a small infobase in memory instead.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "common/tavid.h"
#include "engine/model/ranking_options.h"
#include "engine/model/record_text_loading.h"
#include "engine/retrieval/word_position_source.h"
#include "engine/storage/infobase_file/share_time.h"
#include "engine/storage/record_sets/range_set.h"
#include "engine/storage/record_sets/record_lengths_for_ranking.h"
#include "engine/storage/record_sets/set_cache.h"
#include "engine/storage/record_sets/smart_set.h"
#include "engine/text/word_and_value_parser.h"

namespace retrieval {

// Sets don't change after they have been built, so caches, queries, binders and pages can share them.
using AnySetPtr = std::shared_ptr<const storage::CBasicSet>;
using SetPtr = std::shared_ptr<const storage::Set>;
using HitSetPtr = std::shared_ptr<const storage::CSmartSet>;
using RangeSetPtr = std::shared_ptr<const storage::CRangeSet>;

// A field, highlighter, group, bookmark or destination (see engine::FieldClass).
struct Item {
  STAVID id{};  // zero if there is no item with this name
  std::string name;
  uint16_t itemClass = 0;
  engine::FieldDefinition definition;
  // Where the positions of its words are stored. Set by the query builder.
  PositionSource positionSource = PositionSource::kUnknown;

  bool HasFieldTags() const {
    return positionSource == PositionSource::kTextIndex || positionSource == PositionSource::kTexts;
  }
  bool HasIndexOption(engine::IndexOption option) const { return definition.options & option; }
  bool HasTerms() const { return HasIndexOption(engine::kIndexWords) || HasIndexOption(engine::kIndexValue); }
};

// The key of a term in the index: the sort key of a word or phrase; an integer, date or time; a decimal
// number; or a value of a type that the language module defines.
using TermKey = std::variant<std::string_view, int32_t, double, common::Bytes>;

class QueryBackend {
 public:
  virtual ~QueryBackend() = default;

  // ---- Definitions.
  virtual engine::ParsedInfobase GetParserContext() = 0;            // language and built-in fields
  virtual std::shared_ptr<engine::FieldSource> GetAllFields() = 0;  // can be used by parsers on other threads
  virtual std::optional<Item> GetItem(const STAVID& id) = 0;
  virtual std::optional<Item> FindItem(std::string_view name, uint16_t itemClass) = 0;
  virtual std::vector<STAVID> FindItems(const engine::MatchPattern& name, uint16_t itemClass) = 0;

  // ---- Levels and headings.
  virtual std::optional<STAVID> FindLevel(std::string_view name) = 0;
  virtual std::string GetLevelName(const STAVID& level) = 0;
  // Returns 1 for the highest level, and 0 if the level doesn't exist.
  virtual uint32_t GetDepthOfLevel(const STAVID& level) = 0;
  virtual uint32_t GetMaxLevelDepth() = 0;
  virtual STAVID GetLevelIdAtDepth(uint32_t depth) = 0;
  virtual STAVID GetDefaultPartition() = 0;  // the level by which results are grouped; zero for none

  // Returns the record ID of a heading. `path` contains the texts of the headings from the top level down to
  // this one, separated by '\1'. Returns nothing if there is no such heading.
  virtual std::optional<STAVID> FindHeading(std::string_view path) = 0;
  virtual bool IsHeading(const STAVID& record) = 0;
  // The branch of a heading: the positions from `from` up to, but not including, `to`.
  struct Branch {
    storage::CTumbler from, to;
  };
  virtual Branch GetBranch(const STAVID& heading) = 0;
  // Returns where the branch of a heading ends.
  virtual storage::CTumbler GetBranchEnd(const storage::CTumbler& heading) = 0;
  // Returns the first heading below a record; empty if there is none.
  virtual storage::CTumbler FindFirstChild(const storage::CTumbler& record) = 0;
  // Returns the headings directly below a heading, or with `includeDescendants`, all headings below it. An
  // empty `heading` stands for the root of the contents. If `filter` isn't null, returns only headings whose
  // branch contains a record from the filter.
  virtual storage::Set GetChildren(const storage::CTumbler& heading, bool includeDescendants,
                                   const storage::Set* filter) = 0;
  virtual storage::Set GetHeadingsOfLevel(const STAVID& level) = 0;
  virtual storage::Set GetHeadingsDownToLevel(const STAVID& level) = 0;  // headings of this and higher levels
  // Finds headings by a path that consists of the texts of headings. The first text belongs to a heading of
  // the given level, the second one to a heading of the next lower level, and so on. `lastLevel` receives the
  // level of the headings found.
  virtual storage::Set FindHeadings(const STAVID& level, std::string_view path, STAVID* lastLevel) = 0;

  // ---- Records.
  virtual SetPtr GetUniverseSet() = 0;       // all records, including those that haven't been indexed yet
  virtual SetPtr GetDeletedRecords() = 0;    // deleted records that are still in the index
  virtual SetPtr GetUnindexedRecords() = 0;  // records that are new or changed since they were indexed
  // Returns the records that the user is allowed to see; null if these are all records.
  virtual SetPtr GetSecuritySet() = 0;
  virtual engine::PackedText ReadPackedText(const storage::CTumbler& record) = 0;
  virtual std::shared_ptr<const storage::RecordLengths> GetRecordLengths() = 0;
  virtual storage::SelectedLengths GetSelectedLengths(const storage::Set& records) = 0;
  virtual engine::RankingOptions GetRankingOptions() { return {}; }

  // ---- The index. The sets can contain records that have been deleted.

  // Returns the records that contain an item. For the built-in text field, these are all indexed records.
  virtual SetPtr FieldSetGet(const STAVID& item) = 0;
  // Returns the records that contain a term; never null. The result includes at least the requested hit data
  // (word frequencies and positions) if the field stores it.
  virtual HitSetPtr GetTerm(const STAVID& field, const TermKey& key, storage::HitData hitsToLoad) = 0;
  // Returns the number of records that contain a term if it is known without reading them.
  virtual std::optional<uint32_t> CountTerm(const STAVID& field, const TermKey& key) = 0;
  // Returns the records with this term that are also in `records`. If the term occurs in many more records,
  // this is faster than reading all of them.
  virtual HitSetPtr GetTermHitsInRecords(const STAVID& field, const TermKey& key, storage::HitData hitsToLoad,
                                         const storage::Set& records) = 0;
  // Reports whether GetTerm or GetTermHitsInRecords was called for this term recently. If so, GetTerm is the
  // better choice: either all records of the term are in memory already, or it is worth reading them and
  // keeping them in memory now.
  virtual bool WasTermRequestedBefore(const STAVID& field, const TermKey& key,
                                      storage::HitData hitsToLoad) = 0;

  // A term that ScanTerms found. Its records are read only when they are requested.
  class FoundTerm {
   public:
    virtual TermKey GetKey() const = 0;
    virtual HitSetPtr GetSet(storage::HitData hitsToLoad) const = 0;
    virtual HitSetPtr GetHitsInRecords(storage::HitData hitsToLoad, const storage::Set& records) const {
      return std::make_shared<const storage::CSmartSet>(Intersect(*GetSet(hitsToLoad), records));
    }

   protected:
    ~FoundTerm() = default;
  };
  // Calls `visitTerm` for the terms of a field, sorted by their keys, until it returns false. Starts at
  // `firstKey`, or at the next higher key if there is no such term. Terms whose keys have a different type
  // than `firstKey` aren't included.
  virtual void ScanTerms(const STAVID& field, const TermKey& firstKey,
                         const std::function<bool(const FoundTerm&)>& visitTerm) = 0;

  // ---- Data that is kept between queries.
  virtual storage::CSetCache& GetSetCache() = 0;
  // Returns a number that changes as soon as sets that this object has returned may be outdated.
  virtual uint64_t GetRevision() = 0;
  // Sets an object whose `TimeSlice` is called regularly while pages are read from the file; null for none.
  // Returns the previous object.
  virtual storage::ShareTime* SetTimeObj(storage::ShareTime*) { return nullptr; }

  const engine::LanguageInfo& GetLanguageInfo() { return *GetParserContext().language; }
  STAVID GetTextField() { return GetParserContext().textField; }
  std::vector<uint8_t> ReadText(const storage::CTumbler& record) { return Expand(ReadPackedText(record)); }
};

// While this object exists, the `TimeSlice` of `timeSharing` is called regularly during page reads and long
// loops. If `timeSharing` is null, nothing is called.
class TimeShared {
 public:
  TimeShared(QueryBackend& infobase, storage::ShareTime* timeSharing)
      : infobase_(infobase), before_(infobase.SetTimeObj(timeSharing)), inLoops_(timeSharing) {}
  ~TimeShared() { infobase_.SetTimeObj(before_); }
  TimeShared(const TimeShared&) = delete;
  TimeShared& operator=(const TimeShared&) = delete;

 private:
  QueryBackend& infobase_;
  storage::ShareTime* const before_;
  const storage::ShareTimeInLoops inLoops_;
};

}  // namespace retrieval
