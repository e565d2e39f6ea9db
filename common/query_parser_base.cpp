/*
 * Splits a query into tokens and reports its operators and operands through Message. The scanner
 * holds one token and two flags: inOperands_ tells whether commas and colons are plain text, and
 * separatorDue_ whether a comma or colon must come before the next parameter. Derived classes
 * register keywords with AddOperator and override Start to impose a grammar; without that,
 * Anything accepts all nested operators. Events have to be reported before the next token is
 * scanned, because the scanner itself reports embedded operators such as comments. Syntax errors
 * are thrown as Failure and end in Parse, which returns their code.
 */
#include "common/query_parser_base.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "common/ascii_case.h"

namespace common {
namespace {

// Each nested operator adds a level of recursion, so this limits the use of the stack.
constexpr size_t kMaxDepth = 1000;

bool IsBlank(char c) {
  return c == ' ' || c == '\t' || c == '\r' || c == '\n';
}

// The whole text has to be a number. Signs, blanks and values too large for T are rejected: for a
// 32-bit T, 4294967296 has the permitted ten digits but still fails. `value` may have been changed
// even if the result is false, as for "5x".
template <typename T>
bool ReadNumber(std::string_view text, int base, size_t maxDigits, T& value) {
  if (text.empty() || text.size() > maxDigits) return false;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, base);
  return error == std::errc() && end == text.data() + text.size();
}

// Reads an ID, which consists of four hexadecimal numbers separated by dots. A fourth dot and everything
// after it are ignored.
bool ReadId(std::string_view text, STAVID& id) {
  // Text without a dot can only be the last word, so "1.2.3" isn't an ID. Neither is "1..2.3",
  // because a word can't be empty.
  for (uint32_t* word : {&id.serial, &id.second, &id.replicaLow, &id.replicaHigh}) {
    const size_t dot = text.find('.');
    if (!ReadNumber(text.substr(0, dot), 16, 8, *word)) return false;
    if (dot == text.npos) return word == &id.replicaHigh;
    text.remove_prefix(dot + 1);
  }
  return true;
}

}  // namespace

void CParserToolBase::AddOperator(std::string_view keyword, int id, bool embedded) {
  operators_.insert_or_assign(ToAsciiLower(keyword), OperatorInfo{id, embedded});
  // Stays above all registered IDs, because unknown keywords get this number as their token.
  nextId_ = std::max(nextId_, id + 1);
}

int CParserToolBase::Parse(std::string_view text) {
  text_ = text;
  position_ = 0;
  // Outside of all operators, commas and colons are ordinary text.
  inOperands_ = true;
  separatorDue_ = false;
  depth_ = 0;
  SetToken(kQueryNone, 0, 0);
  error_ = 0;
  errorStart_ = errorLength_ = 0;
  // Has to come before the first scan, which already calls Message if the text begins with an
  // embedded operator.
  Reset();
  try {
    ScanToken();
    Start();
    Match(kQueryEnd, kQueryEndExpected);
  } catch (const Failure&) {
  }
  return error_;
}

void CParserToolBase::Start() {
  Anything();
}

std::string CParserToolBase::GetText(size_t start, size_t length, std::string_view replacedCharacters,
                                     std::string_view replacements) const {
  const std::string_view source = GetSource(start, length);
  std::string text;
  text.reserve(source.size());
  for (size_t i = 0; i < source.size(); ++i) {
    if (source[i] == '\\' && i + 1 < source.size()) {
      text += source[++i];
    } else {
      const size_t index = replacedCharacters.find(source[i]);
      // For a character that isn't found, the index is npos, which is never below the size, so the
      // character is copied.
      text += index < replacements.size() ? replacements[index] : source[i];
    }
  }
  return text;
}

std::string_view CParserToolBase::GetSection(size_t start, size_t firstCharacter,
                                             size_t characterCount) const {
  const auto skipCharacters = [this](size_t at, size_t characters) {
    // A backslash at the very end moves the position one past the text, which the next line
    // corrects.
    for (; characters > 0 && at < text_.size(); --characters) at += text_[at] == '\\' ? 2 : 1;
    return std::min(at, text_.size());
  };
  const size_t begin = skipCharacters(start, firstCharacter);
  return text_.substr(begin, skipCharacters(begin, characterCount) - begin);
}

void CParserToolBase::SyntaxError(int code) {
  SyntaxError(code, tokenStart_, tokenLength_);
}

void CParserToolBase::SyntaxError(int code, size_t start, size_t length) {
  SetError(code, start, length);
  ThrowError();
}

void CParserToolBase::SetError(int code, size_t start, size_t length) {
  error_ = code;
  errorStart_ = start;
  errorLength_ = length;
}

void CParserToolBase::ThrowError() {
  throw Failure();
}

// Doesn't move on to the next token, so callers can still use the position of this one.
void CParserToolBase::Match(int token, int errorIfMissing) {
  if (token_ != token) SyntaxError(errorIfMissing);
}

void CParserToolBase::Text() {
  Match(kQueryText, kQueryTextExpected);
  Message(kQueryText, false, tokenStart_, tokenLength_, {});
  ScanToken();
}

void CParserToolBase::Anything() {
  while (true) {
    if (token_ == kQueryText) {
      Text();
    } else if (token_ >= kQueryFirstOperator) {
      Operator({.names = parameterLimit_}, [this] { Anything(); });
    } else {
      return;
    }
  }
}

// Reads an operator up to its operands. Calls `Message` before it scans the next token. If this token is a
// comment, the scanner reports it immediately, and everything must be reported in the order of the text.
int CParserToolBase::BeginOperator(const OperatorForm& form) {
  if (++depth_ > kMaxDepth) SyntaxError(kQueryTooLarge);
  const int id = token_;
  const size_t start = tokenStart_;

  std::vector<PARAMINFO> parameters;
  if (form.required) parameters.push_back(ReadParameter(form.required));
  for (const uint32_t types : form.optional) {
    if (types && IsAtParameter()) parameters.push_back(ReadParameter(types));
  }
  for (size_t i = 0; i < form.names && IsAtParameter(); ++i) parameters.push_back(ReadParameter(kParamName));
  // Takes the colon of an operator whose last parameter hasn't consumed it, such as "[and:", so
  // that the reported range includes it. IsAtParameter is asked first because after a comma, as in
  // "[and,a,:x]", the colon ends an empty parameter instead.
  if (!IsAtParameter() && !inOperands_ && position_ < text_.size() && text_[position_] == ':') {
    ++position_;
    inOperands_ = true;
    separatorDue_ = false;
  }

  Message(id, false, start, position_ - start, parameters);
  ScanToken();
  return id;
}

void CParserToolBase::EndOperator(int id) {
  Match(kQueryClose, kQueryCloseExpected);
  Message(id, true, tokenStart_, tokenLength_, {});
  --depth_;
  ScanToken();
}

void CParserToolBase::SkipBlanks() {
  while (position_ < text_.size() && IsBlank(text_[position_])) ++position_;
}

// Skips blanks, and reports whether the current operator has another parameter.
bool CParserToolBase::IsAtParameter() {
  if (inOperands_) return false;
  SkipBlanks();
  if (position_ == text_.size()) return false;
  const char next = text_[position_];
  // If no separator is due, the comma has already been consumed and a parameter follows, even an
  // empty one: "[headings,One,,Three]" has three names. A comma directly before a bracket adds
  // none.
  if (separatorDue_) return next == ',';
  return next != '[' && next != ']';
}

PARAMINFO CParserToolBase::ReadParameter(uint32_t types) {
  ScanToken();
  // The errors for missing parameters are numbered by the mask of types. An integer (2) gives
  // error 3.
  const int error = static_cast<int>(types) + 1;
  Match(kQueryParameter, error);
  PARAMINFO parameter{.type = kParamName, .start = tokenStart_, .length = tokenLength_};
  const std::string_view text = GetSource(tokenStart_, tokenLength_);
  // A name is the last choice, since any text can be one. "1.2.3" fails as an ID and becomes a
  // name where names are allowed.
  if (types & kParamId && ReadId(text, parameter.id)) {
    parameter.type = kParamId;
  } else if (types & kParamInteger && ReadNumber(text, 10, 10, parameter.integer)) {
    parameter.type = kParamInteger;
  } else if (!(types & kParamName)) {
    SyntaxError(error);
  }
  return parameter;
}

void CParserToolBase::SetToken(int token, size_t start, size_t length) {
  token_ = token;
  tokenStart_ = start;
  tokenLength_ = length;
}

void CParserToolBase::ScanToken() {
  while (true) {
    SkipBlanks();
    if (position_ == text_.size()) return SetToken(kQueryEnd, position_, 0);
    const char next = text_[position_];
    if (next == '[') {
      if (ScanKeyword()) return;
    } else if (next == ']') {
      // After a nested operator, the text continues among the operands of the outer one.
      inOperands_ = true;
      return SetToken(kQueryClose, position_++, 1);
    } else if (!inOperands_ && separatorDue_ && (next == ',' || next == ':')) {
      inOperands_ = next == ':';
      separatorDue_ = false;
      ++position_;
    } else {
      return ScanText();
    }
  }
}

void CParserToolBase::ScanText() {
  const size_t start = position_;
  size_t end = start;  // position after the last character that isn't a blank
  while (position_ < text_.size()) {
    const char c = text_[position_];
    if (c == '[' || c == ']' || (!inOperands_ && (c == ',' || c == ':'))) break;
    const bool escaped = c == '\\' && position_ + 1 < text_.size();
    position_ += escaped ? 2 : 1;
    if (escaped || !IsBlank(c)) end = position_;
  }
  // Operands keep the blanks at their end, while parameters lose them unless they are escaped.
  if (inOperands_) return SetToken(kQueryText, start, position_ - start);

  SetToken(kQueryParameter, start, end - start);
  // At a bracket or the end there is no separator to consume. Marking it as due makes
  // IsAtParameter return false there.
  separatorDue_ = position_ == text_.size() || text_[position_] == '[' || text_[position_] == ']';
  if (separatorDue_) return;
  inOperands_ = text_[position_] == ':';
  ++position_;
}

bool CParserToolBase::ScanKeyword() {
  const size_t start = position_++;
  SkipBlanks();
  const size_t keyword = position_;
  position_ = std::min(text_.find_first_of("[],:", position_), text_.size());
  size_t end = position_;
  while (end > keyword && IsBlank(text_[end - 1])) --end;

  const auto found = operators_.find(ToAsciiLower(text_.substr(keyword, end - keyword)));
  if (found != operators_.end() && found->second.embedded) {
    ReadEmbedded(found->second.id, start);
    return false;
  }
  inOperands_ = false;
  separatorDue_ = true;
  SetToken(found == operators_.end() ? nextId_ : found->second.id, start, position_ - start);
  return true;
}

// Reads the rest of "[keyword,N:...]", where the text after the colon consists of N arbitrary characters.
// Afterwards, restores the state that the scanner had before this operator.
void CParserToolBase::ReadEmbedded(int id, size_t start) {
  // The count is scanned like the first parameter of any operator. The surrounding operator may be
  // among its parameters or operands, so its state is saved.
  const bool inOperands = std::exchange(inOperands_, false);
  const bool separatorDue = std::exchange(separatorDue_, true);
  const PARAMINFO count = ReadParameter(kParamInteger);
  if (!inOperands_) SyntaxError(kQueryTextExpected, position_, 0);
  Message(id, false, start, position_ - start, {&count, 1});

  const size_t text = position_;
  // The closing bracket has to fit as well, hence >=. In "[comment,9:x]" only 2 characters follow
  // the colon, so the error is reported at the end of the text, position 13.
  if (count.integer >= text_.size() - text || text_[text + count.integer] != ']') {
    SyntaxError(kQueryCloseExpected, std::min(text + count.integer, text_.size()), 0);
  }
  Message(kQueryEmbedded, false, text, count.integer, {});
  Message(id, true, text + count.integer, 1, {});
  position_ = text + count.integer + 1;
  inOperands_ = inOperands;
  separatorDue_ = separatorDue;
}

}  // namespace common
