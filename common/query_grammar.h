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
uint32_t GetQueryErrorMessage(int error);

class CQueryParser : public CParserToolBase {
 public:
  explicit CQueryParser(size_t parameterLimit);

  // Empty for an id that is no keyword.
  static std::string_view GetOperatorText(int id);

 protected:
  void Reset() override;
  void Start() override;

  bool IsRanked() const { return ranked_; }  // from the sum of a "rank" on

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

  Set operandSet_{};  // what the operands of boolean operators are
  bool ranked_ = false;
};

}  // namespace common
