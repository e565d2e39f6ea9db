// Typographic signs in words: "Lakeland’s" of a word processor is "Lakeland's", and a soft hyphen is only a
// place where a line may end.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

// An infobase keeps its rule for life, since its index and all that looks into it must cut the same words.
enum class WordRule : uint32_t {
  kOlder = 0,        // typographic apostrophes and soft hyphens end words
  kTypographic = 1,  // the one is a plain apostrophe, the other is not there
};

constexpr char kTypographicApostrophe = '\x92', kSoftHyphen = '\xAD';

struct TextRange {
  size_t start, length;
};

// A text as it is broken into words. It is only copied when it has such signs, and must stay till then.
class PlainText {
 public:
  PlainText(std::string_view text, WordRule rule) : text_(text) {
    if (rule == WordRule::kTypographic &&
        (text.find(kTypographicApostrophe) != text.npos || text.find(kSoftHyphen) != text.npos))
      Replace();
  }
  PlainText(const PlainText&) = delete;
  PlainText& operator=(const PlainText&) = delete;

  std::string_view Get() const { return text_; }
  bool HasSameLength() const { return hyphens_.empty(); }  // every character has its place

  // Where characters stand in the text that was given.
  size_t GetSourceOffset(size_t offset) const;
  TextRange GetSourceRange(TextRange word) const;  // not empty

 private:
  void Replace();

  std::string_view text_;
  std::string copy_;
  std::vector<size_t> hyphens_;  // for each soft hyphen the character that follows it
};

}  // namespace engine
