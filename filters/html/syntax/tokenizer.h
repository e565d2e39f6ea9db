// Cuts a page into texts and tags, each as it was written: no tag is added, dropped or moved. Comments,
// declarations, processing instructions and the content of scripts give nothing.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "filters/html/syntax/elements.h"

namespace html {

// It is valid until the next one is asked for.
struct Token {
  enum Kind { kText, kStartTag, kEndTag, kStyleRule };
  struct Attribute {
    std::string_view name;
    std::optional<std::string_view> value;
  };

  // The value of the first attribute of that name, with its references decoded. None when it has no value.
  std::optional<std::string> SearchForAttr(std::string_view name) const;
  bool HasAttr(std::string_view name) const;
  bool IsStart() const { return kind == kStartTag; }

  Kind kind = kText;
  Element element = Element::kUnknown;
  Content content = Content::kTags;  // of a tag's element
  std::string_view name;
  // A text with its references decoded, the markup of a tag, or "selectors { declarations }" with single
  // blanks.
  std::string_view text;
  std::vector<Attribute> attributes;
};

class Tokenizer {
 public:
  // The page is UTF-8, and must outlive this.
  explicit Tokenizer(std::string_view page) : page_(page), rest_(page) {}

  // Null at the end. An element that closes itself comes as start and end, unless it is void.
  const Token* Next();
  size_t GetPosition() const { return page_.size() - rest_.size(); }

 private:
  bool ReadText(std::string_view text);
  bool ReadMarkup();
  bool ReadTag();
  void ReadAttribute();
  void BeginContent(Content content);
  bool ReadRule();
  void SkipPast(std::string_view end);
  std::string_view Consume(size_t count);
  template <typename Predicate>
  std::string_view ConsumeWhile(Predicate predicate);

  const std::string_view page_;
  std::string_view rest_;
  Token token_;
  std::string buffer_;
  bool isSelfClosing_ = false;
  std::string_view plainText_, rules_;  // the content of the element that has just begun
};

// The next token that stands in no element whose content is suppressed. Of those, the outermost start tag
// comes. One without its end tag hides nothing, or the rest of the page would be lost.
class VisibleTokens {
 public:
  explicit VisibleTokens(std::string_view page) : page_(page), tokens_(page) {}

  const Token* Next();
  size_t GetPosition() const { return tokens_.GetPosition(); }

 private:
  bool HasEnd(const Token& startTag);

  const std::string_view page_;
  Tokenizer tokens_;
  size_t suppressedDepth_ = 0;
  std::optional<std::vector<const char*>> unclosedTags_;  // start tags, once one has been met
};

}  // namespace html
