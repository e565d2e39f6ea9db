// Parses the description of a page, in which a client specifies what the page shows:
//
//   [sort,500:[fieldsort,Title,DESC]][include:[hitrecords][heading][kwic,5]][include:[toc,2][heading]]
//
// Each "include" adds records to the page, and specifies which data is returned for them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/retrieval/query_backend.h"
#include "engine/retrieval/sort_keys.h"

namespace retrieval {

enum IncludedRecords : uint32_t {
  kAllRecords = 0x1,
  kTagged = 0x2,
  kNotTagged = 0x4,
  kHitRecords = 0x8,
  kHitParts = 0x10,         // all records in partitions with hits; partitions are, for example, chapters
  kHitPartHeadings = 0x20,  // the first record of each of these partitions
  kHitToc = 0x40,           // headings with hits below them
  kToc = 0x80,
  kReconcileNeeded = 0x100,
  kReconciled = 0x200,
  kTocTagged = 0x400,  // records in the selected branches of the table of contents
};

// Data that can be returned for a record.
enum class PageDatum {
  kWeight,
  kHitCount,
  kBranch,
  kTag,
  kReconcileNeeded,
  kReconciled,
  kFullHeading,
  kHeading,
  kFullText,
  kField,
  kKeyWords,
  kTocTag,
};

struct DataItem {
  PageDatum datum;
  STAVID field{};             // only for kField
  uint32_t contextWords = 0;  // only for kKeyWords: words on each side of a hit
};

struct IncludeClause {
  uint32_t records = 0;  // flags of type IncludedRecords
  uint32_t depth = 0;    // number of levels for kToc and kHitToc
  bool isHighlighted = false;
  std::vector<DataItem> items;

  bool IncludesRecordKinds(uint32_t recordKinds) const { return records & recordKinds; }
  bool IncludesOnlyHeadings() const { return records == kToc || records == kHitToc; }
  bool DeliversDatum(PageDatum datum) const;
};

struct SearchResultPageOptions {
  std::string text;  // as specified by the client
  std::vector<IncludeClause> includes;
  bool isSorted = false;  // by `sortFields` or, if there are none, in the order of the query results
  bool hasRelevance = false;
  uint32_t sortCount = 1000;
  std::vector<SortField> sortFields;
  bool hasPartition = false;

  bool IncludesRecordKinds(uint32_t recordKinds) const;  // whether any clause includes records of these kinds
  bool NeedsHits() const;                                // whether the query's hits determine which records
                                                         // are shown
  bool ShowsHits() const;                                // whether clients get highlighted hits, hit counts
                                                         // or keywords
  // Returns the clause whose headings change when a client opens or closes branches of the table of contents.
  size_t FindTocClause() const;
};

// An empty text means all records, with highlighted hits. If the text is invalid, throws TAV_FAILED with a
// message that says what is wrong and where.
SearchResultPageOptions ParseSearchResultPageOptions(QueryBackend& infobase, std::string_view text);

}  // namespace retrieval
