/*
 * Turns the bracketed text in which a client describes a page into a SearchResultPageOptions, and
 * answers questions about the result. The parser registers its keyword table as operators, so a
 * token's id leads back to a table row. ReadClauses checks on which level a keyword may stand and
 * enters nested clauses, while Message runs the row's handler. The handlers share description_,
 * and those for include data change its last clause. An error returned by Parse becomes an
 * exception with a message number and a position.
 */
#include "engine/retrieval/search_result_page_options.h"

#include <algorithm>
#include <charconv>

#include "common/exception.h"
#include "common/query_grammar.h"
#include "engine/model/fields_and_bookmarks.h"
#include "language/enu/strings.h"

namespace retrieval {
namespace {

using common::PARAMINFO;

// Replaces an empty text. SearchResultPageOptions::text then holds this default, because Read
// stores the text that it parses.
constexpr std::string_view kDefault = "[include: [universe][tag][fulltext][highlight]]";
constexpr size_t kMaxParameters = 255;
constexpr size_t kMaxFieldName = 128;

// Numbers below kTopExpected belong to the query grammar, so this range has to start above them.
// The order must match kMessages in GetMessageNumber, which uses the distance from kTopExpected as
// index: kBadCount is 16, and 16 - 12 = 4 selects kInvalidSortCount.
enum Error : int {
  kTopExpected = 12,
  kNotInSort,
  kNotInInclude,
  kNotAmongFields,
  kBadCount,
  kBadField,
  kBadDirection,
  kBadOffset,
};

uint32_t GetMessageNumber(int error) {
  constexpr uint32_t kMessages[] = {msg::kSortOrIncludeExpected, msg::kUnexpectedSort,
                                    msg::kUnexpectedInclude,     msg::kInvalidSortField,
                                    msg::kInvalidSortCount,      msg::kInvalidSortName,
                                    msg::kInvalidSortDirection,  msg::kInvalidSortOffset};
  return error < kTopExpected ? common::GetQueryErrorMessage(error) : kMessages[error - kTopExpected];
}

class CPageParser final : private common::CParserToolBase {
 public:
  // Registers the keywords in table order, because GetKeyword finds the row from the distance
  // between an id and kQueryFirstOperator. Registering them in another order would run the wrong
  // handlers.
  explicit CPageParser(QueryBackend& infobase) : CParserToolBase(kMaxParameters), infobase_(infobase) {
    for (const Keyword& keyword : kKeywords) AddOperator(keyword.text, NextOperatorId());
  }

  // Works once per parser, because it moves description_ out at the end.
  SearchResultPageOptions Read(std::string_view text) {
    description_.text = text;
    if (const int error = Parse(text))
      common::CException::Throw(TAV_FAILED, GetMessageNumber(error), {GetErrorStart()});
    // A clause such as [include:[heading]] names data but no records, so its flags are still 0 and
    // it gets all records. This has to wait until parsing is over, because a record keyword can
    // follow the data keywords.
    for (IncludeClause& clause : description_.includes)
      if (clause.records == 0) clause.records = kAllRecords;
    return std::move(description_);
  }

 private:
  using Parameters = std::span<const PARAMINFO>;
  enum class Place { kTop, kSort, kInclude };
  struct Keyword {
    std::string_view text;
    Place place;
    OperatorForm form;
    void (CPageParser::*begin)(Parameters parameters);
  };
  static const Keyword kKeywords[30];

  // Returns null for tokens that aren't registered operators. The first keyword has the id
  // kQueryFirstOperator, and therefore index 0.
  const Keyword* GetKeyword(int id) const {
    return id >= common::kQueryFirstOperator && id < NextOperatorId()
               ? &kKeywords[id - common::kQueryFirstOperator]
               : nullptr;
  }

  void Start() override { ReadClauses(Place::kTop, kTopExpected); }

  // `error` is what a misplaced keyword reports. After the first fieldsort it becomes
  // kNotAmongFields, and from then on only further fieldsorts are accepted:
  // [relevance][fieldsort,Title] is valid, but [fieldsort,Title][relevance] fails.
  void ReadClauses(Place place, int error) {
    while (CurrentToken() != common::kQueryEnd && CurrentToken() != common::kQueryClose) {
      const Keyword* keyword = GetKeyword(CurrentToken());
      // SyntaxError doesn't return, so `keyword` can't be null below.
      if (!keyword || keyword->place != place) SyntaxError(error);
      if (keyword->begin == &CPageParser::BeginFieldSort) {
        error = kNotAmongFields;
      } else if (error == kNotAmongFields) {
        SyntaxError(error);
      }
      Operator(keyword->form, [&] {
        // Only sort and include contain clauses, so nesting ends at the second level.
        if (place != Place::kTop) return;
        if (keyword->begin == &CPageParser::BeginInclude) {
          ReadClauses(Place::kInclude, kNotInInclude);
        } else {
          ReadClauses(Place::kSort, kNotInSort);
        }
      });
    }
  }

  // Acts on the start of an operator and ignores its end. An include must be reported before the
  // clauses inside it, since their handlers write to the clause that BeginInclude appends. There
  // is no null check, because ReadClauses rejects tokens without a keyword before it calls
  // Operator.
  void Message(int id, bool end, size_t, size_t, Parameters parameters) override {
    if (!end) (this->*GetKeyword(id)->begin)(parameters);
  }
  [[noreturn]] void Fail(int error, const PARAMINFO& parameter) {
    SyntaxError(error, parameter.start, parameter.length);
  }
  // The whole parameter must be a decimal number that fits in 32 bits: 5x, -1, an empty text and
  // 4294967296 all fail with `error` at the parameter's position.
  uint32_t ReadNumber(const PARAMINFO& parameter, int error) {
    const std::string text = GetText(parameter.start, parameter.length);
    uint32_t number = 0;
    const auto [end, result] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (result != std::errc() || end != text.data() + text.size()) Fail(error, parameter);
    return number;
  }

  // ---- Clauses

  void BeginInclude(Parameters) { description_.includes.emplace_back(); }
  // Without a count, sortCount keeps its value, which is initially 1000. [sort,0] gives 1, so a
  // parsed count is at least 1.
  void BeginSort(Parameters parameters) {
    description_.isSorted = true;
    if (parameters.empty()) return;
    description_.sortCount = std::max(ReadNumber(parameters[0], kBadCount), 1u);
  }
  void BeginRelevance(Parameters) { description_.hasRelevance = true; }
  // The parameters are positional: field, direction, word number. Each call appends a key, so
  // sortFields keeps the order of the text.
  void BeginFieldSort(Parameters parameters) {
    if (parameters.empty()) SyntaxError(kBadField);
    const Item field = FindField(parameters[0]);
    SortField key{.field = field.id, .type = field.definition.type};
    if (parameters.size() > 1) {
      const std::string direction = GetText(parameters[1].start, parameters[1].length);
      // A prefix is enough: D doesn't begin ASC but does begin DESC, so it means descending. An
      // empty direction is a prefix of both, and counts as ascending because ASC is tested first.
      key.isAscending = std::string_view("ASC").starts_with(direction);
      if (!key.isAscending && !std::string_view("DESC").starts_with(direction))
        Fail(kBadDirection, parameters[1]);
    }
    if (parameters.size() > 2) {
      key.wordNumber = ReadNumber(parameters[2], kBadOffset);
      // An explicit word number starts at 1. Without this parameter, the key keeps the default of
      // SortField.
      if (key.wordNumber == 0) Fail(kBadOffset, parameters[2]);
    }
    description_.sortFields.push_back(key);
  }

  // Requires an earlier BeginInclude, because back() on an empty vector is undefined. ReadClauses
  // accepts the keywords whose handlers call this only inside an include.
  IncludeClause& Clause() { return description_.includes.back(); }
  template <IncludedRecords records>
  void Include(Parameters) {
    // Flags add up: [tagged][hitrecords] gives 0x2 | 0x8 = 0xA, so the clause includes both kinds.
    Clause().records |= records;
  }
  template <IncludedRecords records>
  void IncludeHeadings(Parameters parameters) {
    // The parameter exists because the table requires an integer for toc and hittoc. [toc,0] gives
    // depth 1. The two keywords share one depth per clause, so the last one wins.
    Clause().records |= records;
    // UINT32_MAX stands for ordinary text, which never belongs to the table of contents.
    Clause().depth = std::clamp(parameters[0].integer, 1u, UINT32_MAX - 1);
  }
  template <PageDatum datum>
  void Deliver(Parameters) {
    // Doesn't look for duplicates; the items stay in the order of the text.
    Clause().items.push_back({datum});
  }
  void DeliverField(Parameters parameters) {
    Clause().items.push_back({PageDatum::kField, FindField(parameters[0]).id});
  }
  void DeliverKeyWords(Parameters parameters) {
    Clause().items.push_back({PageDatum::kKeyWords, {}, parameters[0].integer});
  }
  // Applies to the whole page, although the keyword stands inside an include.
  void Partition(Parameters) { description_.hasPartition = true; }
  void Highlight(Parameters) { Clause().isHighlighted = true; }

  // A name longer than kMaxFieldName isn't looked up. It leaves `field` empty, as a failed lookup
  // does, so both end in kBadField at the parameter's position.
  Item FindField(const PARAMINFO& parameter) {
    std::optional<Item> field;
    if (parameter.type == common::kParamId) {
      field = infobase_.GetItem(parameter.id);
    } else if (const std::string name = GetText(parameter.start, parameter.length);
               name.size() <= kMaxFieldName) {
      field = infobase_.FindItem(name, engine::kFieldClass);
    }
    if (!field) Fail(kBadField, parameter);
    return *field;
  }

  QueryBackend& infobase_;
  SearchResultPageOptions description_;
};

// A row's position determines its operator id. The size is repeated in the class, so both places
// must change with the table: surplus rows don't compile, but missing ones would leave entries
// with an empty text and a null handler, which the constructor would register too.
const CPageParser::Keyword CPageParser::kKeywords[30] = {
    {"include", Place::kTop, {}, &CPageParser::BeginInclude},
    {"sort", Place::kTop, {.names = 1}, &CPageParser::BeginSort},
    {"relevance", Place::kSort, {}, &CPageParser::BeginRelevance},
    {"fieldsort",
     Place::kSort,
     {.optional = {common::kParamId | common::kParamName}, .names = 2},
     &CPageParser::BeginFieldSort},
    {"universe", Place::kInclude, {}, &CPageParser::Include<kAllRecords>},
    {"tagged", Place::kInclude, {}, &CPageParser::Include<kTagged>},
    {"nottagged", Place::kInclude, {}, &CPageParser::Include<kNotTagged>},
    {"toctagged", Place::kInclude, {}, &CPageParser::Include<kTocTagged>},
    {"reconcileneeded", Place::kInclude, {}, &CPageParser::Include<kReconcileNeeded>},
    {"reconciled", Place::kInclude, {}, &CPageParser::Include<kReconciled>},
    {"hitrecords", Place::kInclude, {}, &CPageParser::Include<kHitRecords>},
    {"hitparts", Place::kInclude, {}, &CPageParser::Include<kHitParts>},
    {"hitpartheadings", Place::kInclude, {}, &CPageParser::Include<kHitPartHeadings>},
    {"hittoc", Place::kInclude, {.required = common::kParamInteger}, &CPageParser::IncludeHeadings<kHitToc>},
    {"toc", Place::kInclude, {.required = common::kParamInteger}, &CPageParser::IncludeHeadings<kToc>},
    {"fulltext", Place::kInclude, {}, &CPageParser::Deliver<PageDatum::kFullText>},
    {"branchinfo", Place::kInclude, {}, &CPageParser::Deliver<PageDatum::kBranch>},
    {"hitcount", Place::kInclude, {}, &CPageParser::Deliver<PageDatum::kHitCount>},
    {"relevancewt", Place::kInclude, {}, &CPageParser::Deliver<PageDatum::kWeight>},
    {"tag", Place::kInclude, {}, &CPageParser::Deliver<PageDatum::kTag>},
    {"toctag", Place::kInclude, {}, &CPageParser::Deliver<PageDatum::kTocTag>},
    {"heading", Place::kInclude, {}, &CPageParser::Deliver<PageDatum::kHeading>},
    {"fullheading", Place::kInclude, {}, &CPageParser::Deliver<PageDatum::kFullHeading>},
    {"isreconcileneeded", Place::kInclude, {}, &CPageParser::Deliver<PageDatum::kReconcileNeeded>},
    {"isreconciled", Place::kInclude, {}, &CPageParser::Deliver<PageDatum::kReconciled>},
    {"field",
     Place::kInclude,
     {.required = common::kParamId | common::kParamName},
     &CPageParser::DeliverField},
    {"kwik", Place::kInclude, {.required = common::kParamInteger}, &CPageParser::DeliverKeyWords},
    {"kwic", Place::kInclude, {.required = common::kParamInteger}, &CPageParser::DeliverKeyWords},
    {"partition", Place::kInclude, {}, &CPageParser::Partition},
    {"highlight", Place::kInclude, {}, &CPageParser::Highlight},
};

}  // namespace

bool IncludeClause::DeliversDatum(PageDatum datum) const {
  return std::any_of(items.begin(), items.end(), [&](const DataItem& item) { return item.datum == datum; });
}

bool SearchResultPageOptions::IncludesRecordKinds(uint32_t recordKinds) const {
  return std::any_of(includes.begin(), includes.end(),
                     [&](const IncludeClause& clause) { return clause.IncludesRecordKinds(recordKinds); });
}

// Looks only at which records are included: for [include:[universe][highlight]] this is false,
// although ShowsHits is true.
bool SearchResultPageOptions::NeedsHits() const {
  return IncludesRecordKinds(kHitRecords | kHitParts | kHitPartHeadings | kHitToc);
}

bool SearchResultPageOptions::ShowsHits() const {
  return std::any_of(includes.begin(), includes.end(), [&](const IncludeClause& clause) {
    return clause.isHighlighted || clause.DeliversDatum(PageDatum::kHitCount) ||
           clause.DeliversDatum(PageDatum::kKeyWords);
  });
}

// Searches backwards, so the last of several matching clauses wins. If none matches, the first
// clause is used, which is why an empty list has to throw: index 0 wouldn't exist.
size_t SearchResultPageOptions::FindTocClause() const {
  for (size_t i = includes.size(); i-- > 0;)
    if (includes[i].IncludesRecordKinds(kToc | kHitToc)) return i;
  if (includes.empty()) common::CException::Throw(TAV_FAILED, msg::kInvalidData);
  return 0;
}

SearchResultPageOptions ParseSearchResultPageOptions(QueryBackend& infobase, std::string_view text) {
  return CPageParser(infobase).Read(text.empty() ? kDefault : text);
}

}  // namespace retrieval
