// What queries read of an infobase: its definitions, its headings, its records and what stands in them.
//
// `OpenInfobase` shows an open infobase so; tests keep records in memory.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "common/tavid.h"
#include "engine/model/rank_options.h"
#include "engine/model/record_text.h"
#include "engine/retrieval/position_source.h"
#include "engine/storage/pages/share_time.h"
#include "engine/storage/sets/range_set.h"
#include "engine/storage/sets/record_lengths.h"
#include "engine/storage/sets/set_cache.h"
#include "engine/storage/sets/smart_set.h"
#include "engine/text/record_parser.h"

namespace retrieval {

// Sets are built once and then shared by whoever reads them: caches, queries, binders and pages.
using AnySetPtr = std::shared_ptr<const storage::CBasicSet>;
using SetPtr = std::shared_ptr<const storage::Set>;
using HitSetPtr = std::shared_ptr<const storage::CSmartSet>;
using RangeSetPtr = std::shared_ptr<const storage::CRangeSet>;

// A field, highlighter, group, bookmark or destination (see engine::FieldClass).
struct Item {
  STAVID id{};  // zero: there is none of that name
  std::string name;
  uint16_t itemClass = 0;
  engine::FieldDefinition definition;
  PositionSource positionSource = PositionSource::kUnknown;  // of its words; set by the query builder

  bool HasFieldTags() const {
    return positionSource == PositionSource::kTextIndex || positionSource == PositionSource::kTexts;
  }
  bool HasIndexOption(engine::IndexOption option) const { return definition.options & option; }
  bool HasTerms() const { return HasIndexOption(engine::kIndexWords) || HasIndexOption(engine::kIndexValue); }
};

// What the index knows a term by: the sort key of a word or phrase, a whole number, date or time, a decimal
// number, or a value of a type that the language module defines.
using TermKey = std::variant<std::string_view, int32_t, double, common::Bytes>;

class SearchedInfobase {
 public:
  virtual ~SearchedInfobase() = default;

  // ---- Definitions.
  virtual engine::ParsedInfobase GetParserContext() = 0;            // language, text field and tag field
  virtual std::shared_ptr<engine::FieldSource> GetAllFields() = 0;  // for parsers on other threads
  virtual std::optional<Item> GetItem(const STAVID& id) = 0;
  virtual std::optional<Item> FindItem(std::string_view name, uint16_t itemClass) = 0;
  virtual std::vector<STAVID> FindItems(const engine::MatchPattern& name, uint16_t itemClass) = 0;

  // ---- Levels and headings.
  virtual std::optional<STAVID> FindLevel(std::string_view name) = 0;
  virtual std::string GetLevelName(const STAVID& level) = 0;
  virtual uint32_t GetDepthOfLevel(const STAVID& level) = 0;  // 1: the highest; 0: there is no such level
  virtual uint32_t GetMaxLevelDepth() = 0;
  virtual STAVID GetLevelIdAtDepth(uint32_t depth) = 0;
  virtual STAVID GetDefaultPartition() = 0;  // a level, or zero

  // Texts of headings from the top down, separated by the byte 1. None when nothing is called so.
  virtual std::optional<STAVID> FindHeading(std::string_view path) = 0;
  virtual bool IsHeading(const STAVID& record) = 0;
  // From a heading to behind the last record that stands under it.
  struct Branch {
    storage::CTumbler from, to;
  };
  virtual Branch GetBranch(const STAVID& heading) = 0;
  virtual storage::CTumbler GetRangeEnd(const storage::CTumbler& heading) = 0;  // the end of its branch
  // The first heading below a record; empty when there is none.
  virtual storage::CTumbler FindFirstChild(const storage::CTumbler& record) = 0;
  // The headings below one, its children or all; below none: the highest. `within`, which may be null: only
  // those that have one of its members in their range.
  virtual storage::Set GetChildren(const storage::CTumbler& heading, bool includeDescendants,
                                   const storage::Set* filter) = 0;
  virtual storage::Set GetLevelSet(const STAVID& level) = 0;    // its headings
  virtual storage::Set GetHeadingSet(const STAVID& level) = 0;  // and those of all higher levels
  // The headings that a path names, its first text being one of the given level. `lastLevel` is theirs.
  virtual storage::Set FindHeadings(const STAVID& level, std::string_view path, STAVID* lastLevel) = 0;

  // ---- Records.
  virtual SetPtr GetUniverseSet() = 0;     // all of them, those that wait for the index too
  virtual SetPtr GetDeletedRecords() = 0;  // deleted, but still in the index
  virtual SetPtr GetUnindexedSet() = 0;    // new or changed since they were indexed
  // Those that the user may see; null when that is all of them.
  virtual SetPtr GetSecuritySet() = 0;
  virtual engine::PackedText ReadPackedText(const storage::CTumbler& record) = 0;
  virtual std::shared_ptr<const storage::RecordLengths> GetRecordLengths() = 0;
  virtual storage::SelectedLengths GetSelectedLengths(const storage::Set& records) = 0;
  virtual engine::RankOptions GetRankOptions() { return {}; }

  // ---- The index. Sets may hold records that are gone.
  virtual SetPtr FieldSetGet(
      const STAVID& item) = 0;  // the records that hold it; with text, all indexed ones
  // Never null. The set has at least the hits asked for, as far as the field keeps them.
  virtual HitSetPtr GetTerm(const STAVID& field, const TermKey& key, storage::HitData hitsToLoad) = 0;
  // The number of these records, where they need not be read to tell it.
  virtual std::optional<uint32_t> CountTerm(const STAVID& field, const TermKey& key) = 0;
  // Those that are in `among`: of a term that is much more common they are had sooner than all.
  virtual HitSetPtr GetTermInRecords(const STAVID& field, const TermKey& key, storage::HitData hitsToLoad,
                                     const storage::Set& records) = 0;
  // Whether it was asked for lately, in either way: then GetTerm has all, or it is worth their being kept.
  virtual bool WasRequestedBefore(const STAVID& field, const TermKey& key, storage::HitData hitsToLoad) = 0;

  // A term that a scan has met. Its records are only read when they are asked for.
  class FoundTerm {
   public:
    virtual TermKey GetKey() const = 0;
    virtual HitSetPtr GetSet(storage::HitData hitsToLoad) const = 0;
    virtual HitSetPtr GetSetInRecords(storage::HitData hitsToLoad, const storage::Set& records) const {
      return std::make_shared<const storage::CSmartSet>(Intersect(*GetSet(hitsToLoad), records));
    }

   protected:
    ~FoundTerm() = default;
  };
  // The terms of a field in the order of their keys, beginning with the first that is not below `from`, until
  // `visit` returns false. The type of `from` says which terms are meant.
  virtual void ScanTerms(const STAVID& field, const TermKey& firstKey,
                         const std::function<bool(const FoundTerm&)>& visit) = 0;

  // ---- What is kept between queries.
  virtual storage::CSetCache& GetSetCache() = 0;
  // Another number once sets that were taken before may no longer be true.
  virtual uint64_t GetRevision() = 0;
  // Runs while pages are read. Returns the one before.
  virtual storage::ShareTime* SetTimeObj(storage::ShareTime*) { return nullptr; }

  const engine::LanguageInfo& GetLanguageInfo() { return *GetParserContext().language; }
  STAVID GetTextField() { return GetParserContext().textField; }
  std::vector<uint8_t> ReadText(const storage::CTumbler& record) { return Expand(ReadPackedText(record)); }
};

// As long as it lives, `work` runs while pages are read; null: nothing does.
class TimeShared {
 public:
  TimeShared(SearchedInfobase& infobase, storage::ShareTime* work)
      : infobase_(infobase), before_(infobase.SetTimeObj(work)), inLoops_(work) {}
  ~TimeShared() { infobase_.SetTimeObj(before_); }
  TimeShared(const TimeShared&) = delete;
  TimeShared& operator=(const TimeShared&) = delete;

 private:
  SearchedInfobase& infobase_;
  storage::ShareTime* const before_;
  const storage::ShareTimeInLoops inLoops_;
};

}  // namespace retrieval
