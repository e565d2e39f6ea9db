// Scanner and operator parser of the query language: "[keyword,parameter,...:operands]", where an operand is
// a text or another operator. What stands where is the derived parser's grammar; what it means is up to
// whoever takes the events.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "common/tavid.h"

namespace common {

enum PARAMTYPE : uint32_t { kParamId = 1, kParamInteger = 2, kParamName = 4 };

struct PARAMINFO {
  PARAMTYPE type;
  size_t start;  // in the query text, as are all positions
  size_t length;
  STAVID id{};           // kParamId
  uint32_t integer = 0;  // kParamInteger
};

// Tokens below the first operator.
enum : int {
  kQueryText = 0,
  kQueryParameter = 1,
  kQueryClose = 2,
  kQueryEnd = 3,
  kQueryEmbedded = 4,  // the raw text of an embedded operator; only ever seen by Message
  kQueryNone = 5,
  kQueryFirstOperator = 6,
};

// Errors of scanner and operators. A bad parameter of allowed types m is error m + 1.
enum : int {
  kQueryTextExpected = 1,
  kQueryCloseExpected = 9,
  kQueryEndExpected = 10,
  kQueryTooLarge = 11,
};

class CParserToolBase {
 public:
  explicit CParserToolBase(size_t parameterLimit) : parameterLimit_(parameterLimit) {}
  virtual ~CParserToolBase() = default;

  // An embedded operator holds raw text of a stated length and may stand anywhere.
  void AddOperator(std::string_view keyword, int id, bool embedded = false);
  int NextOperatorId() const { return nextId_; }  // also the id of every unknown keyword

  // 0, or the error that ended it. The text must stay until the results have been read.
  int Parse(std::string_view text);
  int GetError() const { return error_; }
  size_t GetErrorStart() const { return errorStart_; }
  size_t GetErrorLength() const { return errorLength_; }

  // A piece of the query without its escaping backslashes, each character of `from` replaced by the one at
  // the same place in `to`.
  std::string GetText(size_t start, size_t length, std::string_view from = {},
                      std::string_view to = {}) const;
  // The source of `count` characters from the character `first` of the text at `start`, as GetText counts
  // them.
  std::string_view GetSection(size_t start, size_t first, size_t count) const;
  std::string_view GetSource(size_t start, size_t length) const { return text_.substr(start, length); }

 protected:
  // Called at an operator's begin and end, and for each operand text (`id` kQueryText, begin only).
  // Only a begin has parameters. May end the parse with SyntaxError.
  virtual void Message(int id, bool end, size_t start, size_t length,
                       std::span<const PARAMINFO> parameters) = 0;
  virtual void Reset() {}  // before each parse
  virtual void Start();    // the grammar; here any texts and operators

  // Ends the parse. Without a position the current token is to blame.
  [[noreturn]] void SyntaxError(int code);
  [[noreturn]] void SyntaxError(int code, size_t start, size_t length);
  // The same in two steps, where code of another library stands between them.
  void SetError(int code, size_t start, size_t length);
  [[noreturn]] void ThrowError();

  int CurrentToken() const { return token_; }

  void ScanToken();
  void Match(int token, int error);

  // The parameters of an operator, as allowed PARAMTYPEs.
  struct OperatorForm {
    uint32_t required = 0;      // the one that must be there; 0: none
    uint32_t optional[2] = {};  // then these, as far as there are parameters
    size_t names = 0;           // then up to so many names
  };
  // Reads the operator at the current token. `operands` is called between its begin and its end.
  template <typename Operands>
  void Operator(const OperatorForm& form, Operands operands) {
    const int id = BeginOperator(form);
    operands();
    EndOperator(id);
  }
  void Operator(const OperatorForm& form) {
    Operator(form, [] {});
  }
  void Text();
  void Anything();

  size_t ParameterLimit() const { return parameterLimit_; }

 private:
  struct OperatorInfo {
    int id;
    bool embedded;
  };
  struct Failure {};

  int BeginOperator(const OperatorForm& form);
  void EndOperator(int id);

  void SkipBlanks();
  bool IsAtParameter();
  PARAMINFO ReadParameter(uint32_t types);
  void SetToken(int token, size_t start, size_t length);
  void ScanText();
  bool ScanKeyword();  // false for an embedded operator, which is then behind us
  void ReadEmbedded(int id, size_t start);

  size_t parameterLimit_;
  int nextId_ = kQueryFirstOperator;
  std::unordered_map<std::string, OperatorInfo> operators_;  // by lower-case keyword

  std::string_view text_;
  size_t position_ = 0;
  bool inOperands_ = true;     // commas and colons are text
  bool separatorDue_ = false;  // among parameters: the next comma or colon ends none
  size_t depth_ = 0;
  int token_ = kQueryNone;
  size_t tokenStart_ = 0;
  size_t tokenLength_ = 0;
  int error_ = 0;
  size_t errorStart_ = 0;
  size_t errorLength_ = 0;
};

}  // namespace common
