// Scans and parses the query language, which consists of operators "[keyword,parameter,...:operands]". An
// operand is a text or another operator. Derived classes define the grammar, that is, which operators are
// allowed where. They also implement `Message`, which receives everything that the parser finds.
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
  size_t start;  // position in the query text, like all positions in this file
  size_t length;
  STAVID id{};           // only for kParamId
  uint32_t integer = 0;  // only for kParamInteger
};

// Tokens that aren't operators.
enum : int {
  kQueryText = 0,
  kQueryParameter = 1,
  kQueryClose = 2,
  kQueryEnd = 3,
  kQueryEmbedded = 4,  // the text in an embedded operator, such as a comment; only passed to `Message`
  kQueryNone = 5,
  kQueryFirstOperator = 6,
};

// Syntax errors. If a parameter is missing or has the wrong type, the error is the sum of the allowed
// PARAMTYPEs, plus 1.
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

  // Adds an operator to the language. An embedded operator, such as a comment, can be used anywhere in a
  // query. It contains arbitrary text, and its parameter is the length of this text.
  void AddOperator(std::string_view keyword, int id, bool embedded = false);
  int NextOperatorId() const { return nextId_; }  // ID for the next new operator, and for unknown keywords

  // Parses a query. Returns 0, or the error at which parsing stopped. `text` isn't copied, so it must exist
  // as long as the functions below are used.
  int Parse(std::string_view text);
  int GetError() const { return error_; }
  size_t GetErrorStart() const { return errorStart_; }
  size_t GetErrorLength() const { return errorLength_; }

  // Returns a part of the query text without its escape characters (backslashes). If a character that isn't
  // escaped occurs in `replacedCharacters`, it is replaced by the character at the same position in
  // `replacements`.
  std::string GetText(size_t start, size_t length, std::string_view replacedCharacters = {},
                      std::string_view replacements = {}) const;
  // Returns a section of the query text, including escape characters. The section starts `firstCharacter`
  // characters after `start` and is `characterCount` characters long. As in the result of `GetText`, an
  // escaped character and its backslash count as a single character.
  std::string_view GetSection(size_t start, size_t firstCharacter, size_t characterCount) const;
  std::string_view GetSource(size_t start, size_t length) const { return text_.substr(start, length); }

 protected:
  // Called at the start and at the end of each operator, and once for each text (`id` is then kQueryText or
  // kQueryEmbedded, and `end` is false). Parameters are only passed at the start of an operator. This
  // function can call `SyntaxError` to end the parse.
  virtual void Message(int id, bool end, size_t start, size_t length,
                       std::span<const PARAMINFO> parameters) = 0;
  virtual void Reset() {}  // called before each parse
  // Parses a query. This implementation accepts any sequence of texts and operators.
  virtual void Start();

  // End the parse with an error. If no position is given, the error is at the current token.
  [[noreturn]] void SyntaxError(int code);
  [[noreturn]] void SyntaxError(int code, size_t start, size_t length);
  // The two steps of `SyntaxError`. An exception must not pass through a function in another library. If such
  // a function calls the parser back, call `SetError` in the callback, and `ThrowError` after the function
  // has returned.
  void SetError(int code, size_t start, size_t length);
  [[noreturn]] void ThrowError();

  int CurrentToken() const { return token_; }

  void ScanToken();
  void Match(int token, int errorIfMissing);

  // The parameters that an operator accepts. Each type is a combination of PARAMTYPEs.
  struct OperatorForm {
    uint32_t required = 0;      // types of the first parameter, which is required; 0 if there is none
    uint32_t optional[2] = {};  // types of the optional parameters, which follow the required one
    size_t names = 0;           // maximum number of names that can follow the other parameters
  };
  // Reads the operator at the current token with its parameters, and calls `operands` to read its operands.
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
  bool ScanKeyword();  // returns false if it has read a complete embedded operator
  void ReadEmbedded(int id, size_t start);

  size_t parameterLimit_;
  int nextId_ = kQueryFirstOperator;
  std::unordered_map<std::string, OperatorInfo> operators_;  // the keys are keywords in lowercase

  std::string_view text_;
  size_t position_ = 0;
  bool inOperands_ = true;  // true among operands, where commas and colons are part of the text
  // True if no comma or colon has been read since the last keyword or parameter. While this is false, another
  // comma or colon means that a parameter is empty.
  bool separatorDue_ = false;
  size_t depth_ = 0;
  int token_ = kQueryNone;
  size_t tokenStart_ = 0;
  size_t tokenLength_ = 0;
  int error_ = 0;
  size_t errorStart_ = 0;
  size_t errorLength_ = 0;
};

}  // namespace common
