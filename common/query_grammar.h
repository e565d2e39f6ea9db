// The keywords and the grammar of the engine's query language, which is described in docs/server_queries.md.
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

// Syntax errors that only CQueryParser reports. Lower numbers are errors that its base class,
// CParserToolBase, also reports.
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
  kQueryGrammarErrors,  // the first number that derived classes can use for their own errors
};

// Returns the number of the message for an error below kQueryGrammarErrors. The message has a placeholder for
// the position of the error.
uint32_t GetQueryErrorMessage(int error);

class CQueryParser : public CParserToolBase {
 public:
  explicit CQueryParser(size_t parameterLimit);

  // Returns the keyword of an operator, or an empty string if there is no operator with this ID.
  static std::string_view GetOperatorText(int id);

 protected:
  void Reset() override;
  void Start() override;

  bool IsRanked() const { return ranked_; }  // true after the operator "sum" of a ranked query has begun

 private:
  enum class Set : uint8_t;
  enum class Operands : uint8_t;
  struct Form;
  static const Form kForms[];

  bool IsAt(Set set) const;
  void ReadSet(Set set);
  void ReadSets(Set set, uint64_t tokens);
  void ReadOperator();
  void ReadOperands(Operands operands);
  void ReadRank();
  void ReadNestedOperands(Operands operands);

  Set operandSet_{};  // what boolean operators currently accept as operands
  bool ranked_ = false;
};

}  // namespace common
