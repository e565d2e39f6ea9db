#include "filters/html/syntax/tokenizer.h"

#include <algorithm>
#include <utility>

#include "filters/html/syntax/characters.h"
#include "filters/html/syntax/references.h"

namespace html {
namespace {

constexpr bool EndsName(char c) {
  return IsWhiteSpace(c) || c == '/' || c == '>';
}

// Any other "<" is text.
bool BeginsMarkup(std::string_view text) {
  return text.size() > 1 && text[0] == '<' &&
         (IsAsciiLetter(text[1]) || text[1] == '/' || text[1] == '!' || text[1] == '?');
}

size_t FindMarkup(std::string_view text) {
  size_t at = text.find('<');
  while (at != text.npos && !BeginsMarkup(text.substr(at))) at = text.find('<', at + 1);
  return at;
}

size_t FindEndTag(std::string_view text, std::string_view name) {
  for (size_t at = 0; (at = text.find("</", at)) != text.npos; ++at) {
    const std::string_view tag = text.substr(at + 2);
    if (StartsIgnoringCase(tag, name) && (tag.size() == name.size() || EndsName(tag[name.size()]))) return at;
  }
  return text.npos;
}

// The length of the comment at the start of a style sheet, or of the marks that hide it from old browsers.
size_t MeasureStyleComment(std::string_view text) {
  if (text.starts_with("/*")) return std::min(text.find("*/", 2), text.size() - 2) + 2;
  for (const std::string_view mark : {"<!--", "-->", "<![CDATA[", "]]>"})
    if (text.starts_with(mark)) return mark.size();
  return 0;
}

const Token::Attribute* FindAttribute(const Token& tag, std::string_view name) {
  for (const Token::Attribute& attribute : tag.attributes)
    if (common::EqualIgnoringCase(attribute.name, name)) return &attribute;
  return nullptr;
}

}  // namespace

std::optional<std::string> Token::SearchForAttr(std::string_view wanted) const {
  const Attribute* found = FindAttribute(*this, wanted);
  return found && found->written ? std::optional(DecodeReferences(*found->written)) : std::nullopt;
}

bool Token::HasAttr(std::string_view wanted) const {
  return FindAttribute(*this, wanted) != nullptr;
}

std::string_view Tokenizer::Take(size_t count) {
  const std::string_view taken = rest_.substr(0, count);
  rest_.remove_prefix(taken.size());
  return taken;
}

template <typename Predicate>
std::string_view Tokenizer::TakeWhile(Predicate predicate) {
  return Take(std::ranges::find_if_not(rest_, predicate) - rest_.begin());
}

void Tokenizer::SkipBehind(std::string_view end) {
  Take(rest_.find(end));
  Take(end.size());
}

const Token* Tokenizer::Next() {
  token_.attributes.clear();
  if (std::exchange(closesItself_, false)) {
    token_.kind = Token::kEndTag;
    token_.text = {};
    return &token_;
  }
  if (ReadText(std::exchange(plainText_, {})) || ReadRule()) return &token_;
  while (!rest_.empty()) {
    if (BeginsMarkup(rest_) ? ReadMarkup() : ReadText(Take(FindMarkup(rest_)))) return &token_;
  }
  return nullptr;
}

bool Tokenizer::ReadText(std::string_view text) {
  if (text.find('&') != text.npos) text = buffer_ = DecodeReferencesInText(text);
  token_.kind = Token::kText;
  token_.element = Element::kUnknown;
  token_.text = text;
  return !text.empty();
}

bool Tokenizer::ReadMarkup() {
  if (IsAsciiLetter(rest_[1]) || (rest_[1] == '/' && rest_.size() > 2 && IsAsciiLetter(rest_[2])))
    return ReadTag();
  SkipBehind(rest_.starts_with("<!--") ? "-->" : ">");
  return false;
}

// A tag that the page does not finish gives nothing.
bool Tokenizer::ReadTag() {
  const size_t start = GetPosition();
  const bool isEnd = rest_[1] == '/';
  Take(1 + isEnd);
  token_.name = TakeWhile([](char c) { return !EndsName(c); });
  bool hasSlash = false;
  while (true) {
    hasSlash = TakeWhile([](char c) { return IsWhiteSpace(c) || c == '/'; }).ends_with('/');
    if (rest_.empty()) return false;
    if (rest_[0] == '>') break;
    ReadAttribute();
  }
  Take(1);

  const ElementInfo info = FindElement(token_.name);
  token_.kind = isEnd ? Token::kEndTag : Token::kStartTag;
  token_.element = info.element;
  token_.content = info.content;
  token_.text = page_.substr(start, GetPosition() - start);
  closesItself_ = !isEnd && hasSlash && info.content != Content::kNone;
  if (!isEnd && !hasSlash) BeginContent(info.content);
  return true;
}

void Tokenizer::ReadAttribute() {
  Token::Attribute& attribute = token_.attributes.emplace_back();
  attribute.name = TakeWhile([](char c) { return !EndsName(c) && c != '='; });
  TakeWhile(IsWhiteSpace);
  if (!rest_.starts_with('=')) return;
  Take(1);
  TakeWhile(IsWhiteSpace);
  if (rest_.starts_with('"') || rest_.starts_with('\'')) {
    const char quote = Take(1)[0];
    attribute.written = Take(rest_.find(quote));
    Take(1);
  } else {
    attribute.written = TakeWhile([](char c) { return !IsWhiteSpace(c) && c != '>'; });
  }
}

void Tokenizer::BeginContent(Content content) {
  if (token_.element == Element::kPre) {
    Take(rest_.starts_with('\r'));
    Take(rest_.starts_with('\n'));
  }
  if (content == Content::kTags || content == Content::kNone) return;
  const std::string_view text = Take(FindEndTag(rest_, token_.name));
  if (content == Content::kText) plainText_ = text;
  if (content == Content::kRules) rules_ = text;
}

// Rules that begin with "@" are passed over with all that they hold: those are for print or small screens.
bool Tokenizer::ReadRule() {
  buffer_.clear();
  for (size_t depth = 0; !rules_.empty();) {
    const size_t comment = MeasureStyleComment(rules_);
    const char c = comment || IsWhiteSpace(rules_[0]) ? ' ' : rules_[0];
    rules_.remove_prefix(std::max<size_t>(comment, 1));
    if (c != ' ' || (!buffer_.empty() && buffer_.back() != ' ')) buffer_ += c;
    depth += c == '{';
    depth -= c == '}' && depth > 0;
    if (depth > 0 || (c != '}' && c != ';')) continue;
    if (c == '}' && buffer_[0] != '@') {
      token_.kind = Token::kStyleRule;
      token_.text = buffer_;
      return true;
    }
    buffer_.clear();
  }
  return false;
}

bool VisibleTokens::HasEnd(const Token& start) {
  if (!endless_) {
    endless_.emplace();
    Tokenizer tokens(page_);
    while (const Token* token = tokens.Next()) {
      if (token->element != Element::kSuppressed) continue;
      if (token->IsStart())
        endless_->push_back(token->text.data());
      else if (!endless_->empty())
        endless_->pop_back();
    }
  }
  return !std::ranges::binary_search(*endless_, start.text.data());
}

const Token* VisibleTokens::Next() {
  while (const Token* token = tokens_.Next()) {
    const bool isVisible = suppressed_ == 0;
    if (token->element == Element::kSuppressed) {
      const bool isScript = common::EqualIgnoringCase(token->name, "script");
      if (token->IsStart())
        suppressed_ += isScript || HasEnd(*token);
      else if (suppressed_ > 0)
        --suppressed_;
    }
    if (isVisible) return token;
  }
  return nullptr;
}

}  // namespace html
