// Splits a page into text and tags exactly as they were written: no tag is added, removed or moved. Comments,
// declarations, processing instructions and the content of scripts are skipped.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "filters/html/syntax/elements.h"

namespace html {

// A token is valid until the next one is read.
struct Token {
  enum Kind { kText, kStartTag, kEndTag, kStyleRule };
  struct Attribute {
    std::string_view name;
    std::optional<std::string_view> value;
  };

  // Returns the value of the first attribute with this name, with decoded character references. Returns
  // nullopt if there is no such attribute or if it has no value.
  std::optional<std::string> SearchForAttr(std::string_view name) const;
  bool HasAttr(std::string_view name) const;
  bool IsStart() const { return kind == kStartTag; }

  Kind kind = kText;
  Element element = Element::kUnknown;
  Content content = Content::kTags;  // what the tag's element can contain
  std::string_view name;
  // The text with decoded character references, the markup of a tag, or a style rule. Style rules have the
  // form "selectors { declarations }" with single blanks.
  std::string_view text;
  std::vector<Attribute> attributes;
};

// Reports whether the value of an attribute is a list that contains this word. Ignores case.
bool HasWord(const std::optional<std::string>& value, std::string_view word);

class Tokenizer {
 public:
  // `page` is encoded in UTF-8, and must outlive the tokenizer.
  explicit Tokenizer(std::string_view page) : page_(page), rest_(page) {}

  // Returns null at the end of the page. A self-closing tag is returned as a start tag and an end tag. For
  // elements that never have content, such as BR, only the start tag is returned.
  const Token* Next();
  size_t GetPosition() const { return page_.size() - rest_.size(); }

 private:
  bool ReadText(std::string_view text);
  bool ReadMarkup();
  bool ReadTag();
  void ReadAttribute();
  void BeginElementContent(Content content);
  bool ReadStyleRule();
  void SkipPast(std::string_view terminator);
  std::string_view ConsumeCharacters(size_t count);
  template <typename Predicate>
  std::string_view ConsumeWhile(Predicate predicate);

  const std::string_view page_;
  std::string_view rest_;
  Token token_;
  std::string buffer_;
  bool isSelfClosing_ = false;
  std::string_view plainText_, rules_;  // unread content of the current element: either text or style rules
};

// Returns the tokens of a page, but skips the content of suppressed elements, such as scripts and drawings.
// Only the outermost start tag of such an element is returned. If the end tag of an element other than a
// script is missing, nothing is skipped, because otherwise the rest of the page would be lost.
class VisibleTokens {
 public:
  explicit VisibleTokens(std::string_view page) : page_(page), tokens_(page) {}

  const Token* Next();
  size_t GetPosition() const { return tokens_.GetPosition(); }
  // Reports whether the last token was the start tag of an element whose content is skipped.
  bool IsAtSkippedContent() const { return suppressedDepth_ > 0; }

 private:
  bool HasEndTag(const Token& startTag);

  const std::string_view page_;
  Tokenizer tokens_;
  size_t suppressedDepth_ = 0;
  // Start tags of suppressed elements without an end tag; determined when the first suppressed element is
  // found.
  std::optional<std::vector<const char*>> unclosedTags_;
};

}  // namespace html
