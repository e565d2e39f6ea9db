/*
 * Reads a page from front to back in one pass, with `rest_` as the unread part. `Next` first
 * returns what is pending from the previous tag: the end tag of a self-closing one, or the text or
 * style rules of its element. Only then does it read on in the page. Tags and their attributes are
 * views into the page, while decoded text and style rules lie in `buffer_`, which is reused.
 * `VisibleTokens` filters this sequence by counting the open suppressed elements.
 */
#include "filters/html/syntax/tokenizer.h"

#include <algorithm>
#include <utility>

#include "filters/html/syntax/character_classes.h"
#include "filters/html/syntax/character_references.h"

namespace html {
namespace {

constexpr bool EndsName(char c) {
  return IsWhiteSpace(c) || c == '/' || c == '>';
}

// Reports whether the text begins with a tag, a comment or similar markup. Any other "<" is ordinary text.
bool BeginsMarkup(std::string_view text) {
  return text.size() > 1 && text[0] == '<' &&
         (IsAsciiLetter(text[1]) || text[1] == '/' || text[1] == '!' || text[1] == '?');
}

size_t FindMarkup(std::string_view text) {
  size_t at = text.find('<');
  while (at != text.npos && !BeginsMarkup(text.substr(at))) at = text.find('<', at + 1);
  return at;
}

// The name must be complete: "</titles>" doesn't end a title.
size_t FindEndTag(std::string_view text, std::string_view name) {
  for (size_t at = 0; (at = text.find("</", at)) != text.npos; ++at) {
    const std::string_view tag = text.substr(at + 2);
    if (StartsWithIgnoringCase(tag, name) && (tag.size() == name.size() || EndsName(tag[name.size()])))
      return at;
  }
  return text.npos;
}

// Returns the length of a comment at the start of the text, or of a marker that hides the style sheet from
// old browsers. Returns 0 if there is neither.
size_t MeasureStyleComment(std::string_view text) {
  if (text.starts_with("/*")) return std::min(text.find("*/", 2), text.size() - 2) + 2;
  for (const std::string_view mark : {"<!--", "-->", "<![CDATA[", "]]>"})
    if (text.starts_with(mark)) return mark.size();
  return 0;
}

const Token::Attribute* FindAttribute(const Token& tag, std::string_view name) {
  for (const Token::Attribute& attribute : tag.attributes)
    if (common::EqualIgnoringAsciiCase(attribute.name, name)) return &attribute;
  return nullptr;
}

}  // namespace

// An attribute written as alt="" gives an empty string, but a bare alt gives nullopt; `HasAttr`
// finds both.
std::optional<std::string> Token::SearchForAttr(std::string_view wanted) const {
  const Attribute* found = FindAttribute(*this, wanted);
  return found && found->value ? std::optional(DecodeReferences(*found->value)) : std::nullopt;
}

bool Token::HasAttr(std::string_view wanted) const {
  return FindAttribute(*this, wanted) != nullptr;
}

bool HasWord(const std::optional<std::string>& value, std::string_view word) {
  std::string_view rest = value ? *value : std::string_view();
  while (!rest.empty())
    if (common::EqualIgnoringAsciiCase(TakeUntil(rest, kWhiteSpace), word)) return true;
  return false;
}

// A count beyond the end takes everything that is left. Callers rely on this when they pass npos
// from a failed search.
std::string_view Tokenizer::ConsumeCharacters(size_t count) {
  const std::string_view taken = rest_.substr(0, count);
  rest_.remove_prefix(taken.size());
  return taken;
}

template <typename Predicate>
std::string_view Tokenizer::ConsumeWhile(Predicate predicate) {
  return ConsumeCharacters(std::ranges::find_if_not(rest_, predicate) - rest_.begin());
}

// Without the terminator, the rest of the page is skipped.
void Tokenizer::SkipPast(std::string_view terminator) {
  ConsumeCharacters(rest_.find(terminator));
  ConsumeCharacters(terminator.size());
}

const Token* Tokenizer::Next() {
  token_.attributes.clear();
  // The name, element and content are still those of the start tag.
  if (std::exchange(isSelfClosing_, false)) {
    token_.kind = Token::kEndTag;
    token_.text = {};
    return &token_;
  }
  // Even with empty text, `ReadText` resets the element, so style rules are kUnknown. The name
  // isn't reset; after a text or a rule it is still that of an earlier tag.
  if (ReadText(std::exchange(plainText_, {})) || ReadStyleRule()) return &token_;
  while (!rest_.empty()) {
    if (BeginsMarkup(rest_) ? ReadMarkup() : ReadText(ConsumeCharacters(FindMarkup(rest_)))) return &token_;
  }
  return nullptr;
}

bool Tokenizer::ReadText(std::string_view text) {
  // Text without "&" isn't copied. Text such as "&#0;" decodes to nothing and gives no token.
  if (text.find('&') != text.npos) text = buffer_ = DecodeReferencesInText(text);
  token_.kind = Token::kText;
  token_.element = Element::kUnknown;
  token_.text = text;
  return !text.empty();
}

bool Tokenizer::ReadMarkup() {
  if (IsAsciiLetter(rest_[1]) || (rest_[1] == '/' && rest_.size() > 2 && IsAsciiLetter(rest_[2])))
    return ReadTag();
  // The search includes the opening characters, so "<!-->" is a complete comment.
  SkipPast(rest_.starts_with("<!--") ? "-->" : ">");
  return false;
}

// An unfinished tag at the end of the page is ignored.
bool Tokenizer::ReadTag() {
  const size_t start = GetPosition();
  const bool isEnd = rest_[1] == '/';
  ConsumeCharacters(1 + isEnd);
  token_.name = ConsumeWhile([](char c) { return !EndsName(c); });
  bool hasSlash = false;
  while (true) {
    // Only a slash directly before ">" makes a tag self-closing; in "<div / >" the run ends with a
    // blank.
    hasSlash = ConsumeWhile([](char c) { return IsWhiteSpace(c) || c == '/'; }).ends_with('/');
    if (rest_.empty()) return false;
    if (rest_[0] == '>') break;
    ReadAttribute();
  }
  ConsumeCharacters(1);

  const ElementInfo info = FindElement(token_.name);
  token_.kind = isEnd ? Token::kEndTag : Token::kStartTag;
  token_.element = info.element;
  token_.content = info.content;
  token_.text = page_.substr(start, GetPosition() - start);
  // The end tag is returned by the following call of `Next`. Elements without content get none, so
  // "<br/>" equals "<br>".
  isSelfClosing_ = !isEnd && hasSlash && info.content != Content::kNone;
  if (!isEnd && !hasSlash) BeginElementContent(info.content);
  return true;
}

void Tokenizer::ReadAttribute() {
  // Consumes at least one character, or the loop in `ReadTag` wouldn't end: a leading "=" gives an
  // empty name, but is itself consumed.
  Token::Attribute& attribute = token_.attributes.emplace_back();
  attribute.name = ConsumeWhile([](char c) { return !EndsName(c) && c != '='; });
  ConsumeWhile(IsWhiteSpace);
  if (!rest_.starts_with('=')) return;
  ConsumeCharacters(1);
  ConsumeWhile(IsWhiteSpace);
  if (rest_.starts_with('"') || rest_.starts_with('\'')) {
    const char quote = ConsumeCharacters(1)[0];
    attribute.value = ConsumeCharacters(rest_.find(quote));
    ConsumeCharacters(1);
  } else {
    // A slash belongs to an unquoted value: "<a href=docs/>" has the value "docs/" and isn't
    // self-closing.
    attribute.value = ConsumeWhile([](char c) { return !IsWhiteSpace(c) && c != '>'; });
  }
}

void Tokenizer::BeginElementContent(Content content) {
  if (token_.element == Element::kPre) {
    // One line break directly after the tag is dropped, whether CR, LF or both.
    ConsumeCharacters(rest_.starts_with('\r'));
    ConsumeCharacters(rest_.starts_with('\n'));
  }
  if (content == Content::kTags || content == Content::kNone) return;
  // The end tag stays in `rest_` and becomes a token of its own. Script text is consumed but
  // stored nowhere. `GetPosition` is already behind the content while its text or rules are still
  // being returned.
  const std::string_view text = ConsumeCharacters(FindEndTag(rest_, token_.name));
  if (content == Content::kText) plainText_ = text;
  if (content == Content::kRules) rules_ = text;
}

// Rules that begin with "@" are skipped with everything in their braces, because they are usually for
// printing or small screens.
bool Tokenizer::ReadStyleRule() {
  buffer_.clear();
  for (size_t depth = 0; !rules_.empty();) {
    const size_t comment = MeasureStyleComment(rules_);
    const char c = comment || IsWhiteSpace(rules_[0]) ? ' ' : rules_[0];
    rules_.remove_prefix(std::max<size_t>(comment, 1));
    if (c != ' ' || (!buffer_.empty() && buffer_.back() != ' ')) buffer_ += c;
    depth += c == '{';
    depth -= c == '}' && depth > 0;
    // A rule ends only outside all braces. In "@media print { p { x } } h1 { y }", the first "}"
    // lowers the depth from 2 to 1 and the second to 0, where the whole "@" block is discarded; h1
    // is returned.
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

// The first call reads the whole page with a second tokenizer. Each end tag removes the latest
// open start tag, whatever its name: in "<object><svg></svg>", only the object remains unclosed.
bool VisibleTokens::HasEndTag(const Token& startTag) {
  if (!unclosedTags_) {
    unclosedTags_.emplace();
    Tokenizer tokens(page_);
    while (const Token* token = tokens.Next()) {
      if (token->element != Element::kSuppressed) continue;
      if (token->IsStart())
        unclosedTags_->push_back(token->text.data());
      else if (!unclosedTags_->empty())
        unclosedTags_->pop_back();
    }
  }
  // A start tag is identified by its address in the page, so both tokenizers must read the same
  // `page_`. Tags were added in page order, which keeps the addresses sorted.
  return !std::ranges::binary_search(*unclosedTags_, startTag.text.data());
}

const Token* VisibleTokens::Next() {
  while (const Token* token = tokens_.Next()) {
    // Determined before the depth changes, so the outermost start tag is returned, but its end tag
    // isn't.
    const bool isVisible = suppressedDepth_ == 0;
    if (token->element == Element::kSuppressed) {
      const bool isScript = common::EqualIgnoringAsciiCase(token->name, "script");
      if (token->IsStart())
        suppressedDepth_ += isScript || HasEndTag(*token);
      else if (suppressedDepth_ > 0)
        --suppressedDepth_;
    }
    if (isVisible) return token;
  }
  return nullptr;
}

}  // namespace html
