// The query language of the engines: its keywords, and which operator may stand where.
#pragma once

#include "common/query_parser_base.h"

namespace common {

enum PARSEQUERYTOKEN : int {
  kQueryRank = 6,
  kQuerySum,
  kQueryDomain,
  kQueryScalar,
  kQueryMerge,
  kQueryApproxPhrase,
  kQueryOrderedProx,
  kQueryWindowProx,
  kQueryParaOrderedProx,
  kQueryParaWindowProx,
  kQuerySentOrderedProx,
  kQuerySentWindowProx,
  kQueryField,
  kQueryHighlighter,
  kQueryGroup,
  kQueryDestination,
  kQueryBookmark,
  kQueryAnd,
  kQueryOr,
  kQueryXor,
  kQueryNot,
  kQueryHeadings,
  kQueryRecordProx,
  kQueryLevelProx,
  kQueryParents,
  kQueryAddParents,
  kQueryChildren,
  kQueryTocHeadings,
  kQueryTocNode,
  kQueryLess,
  kQueryGreater,
  kQueryLessOrEqual,
  kQueryGreaterOrEqual,
  kQueryPartition,
  kQuerySelected,
  kQueryError,
  kQueryComment,
};

// Errors of the grammar; CParserToolBase has those below.
enum : int {
  kQueryPartitionOrSetExpected = 12,
  kQuerySetExpected,
  kQueryBooleanSetExpected,
  kQueryProximitySetExpected,
  kQueryBooleanLocationSetExpected,
  kQueryBooleanTermSetExpected,
  kQueryFieldSetExpected,
  kQuerySumExpected,
  kQueryDomainOrSumExpected,
  kQueryBeliefExpected,
  kQueryRankedLocationSetExpected,
  kQueryRankedTermSetExpected,
  kQueryGrammarErrors,  // derived parsers number their own errors from here
};

// The numbered message of an error below kQueryGrammarErrors; its insert is the error's position.
uint32_t QueryErrorMessage(int error);

class CQueryParser : public CParserToolBase {
 public:
  explicit CQueryParser(size_t parameterLimit);

  // Empty for an id that is no keyword.
  static std::string_view GetOperatorText(int id);

 protected:
  void Reset() override;
  void Start() override;

  // A derived parser replaces rules by assigning its own after Reset.
  using Rule = void (CQueryParser::*)();
  Rule setRule_;
  Rule fieldContentsRule_;
  Rule locationSetRule_;
  Rule termSetRule_;
  Rule orOperandsRule_;
  bool IsRanked() const { return ranked_; }  // inside the sum of a "rank"

  void Set();
  void BooleanSet();
  void BooleanLocationSet();
  void BooleanTermSet();
  void RecordProximitySet();
  void LevelProximitySet();
  void FieldSet();
  void RankedLocationSet();
  void RankedTermSet();
  void Belief();

  void BooleanOperands();
  void LocationSets();
  void TermSets();
  void RecordProximitySets();
  void LevelProximitySets();
  void Beliefs();
  void FieldContents();

 private:
  void Element(bool accepted, int error);
  void QueryOperator();
  void RankOperands();
  void WithSetRule(Rule set, Rule operands);

  bool ranked_ = false;
};

}  // namespace common
