// Converts typographic characters before a text is split into words. The curly apostrophe in "Lakeland’s",
// which word processors insert, is replaced by the straight one in "Lakeland's". Soft hyphens are removed,
// because they only mark where a line can break.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

// Determines which words are found in the texts of an infobase. The word rule of an infobase never changes,
// because the index and everything that uses it must split texts into the same words.
enum class WordRule : uint32_t {
  kOlder = 0,        // typographic apostrophes and soft hyphens end words
  kTypographic = 1,  // typographic apostrophes are equivalent to straight ones, and soft hyphens are ignored
  kWithParts = 2,    // like kTypographic, but joined words are also found by their parts
                     // (`word_splitting_at_punctuation.h`)
};
constexpr WordRule kNewestWordRule = WordRule::kWithParts;  // for new infobases

constexpr char kTypographicApostrophe = '\x92', kSoftHyphen = '\xAD';

struct TextRange {
  size_t start, length;
};

// A text whose typographic characters have been converted according to the word rule. The text is copied only
// if it needs to be converted. Otherwise, the original text must outlive this object.
class NormalizedText {
 public:
  NormalizedText(std::string_view text, WordRule rule) : text_(text) {
    if (rule != WordRule::kOlder &&
        (text.find(kTypographicApostrophe) != text.npos || text.find(kSoftHyphen) != text.npos))
      Replace();
  }
  NormalizedText(const NormalizedText&) = delete;
  NormalizedText& operator=(const NormalizedText&) = delete;

  std::string_view Get() const { return text_; }
  bool HasSameLength() const { return hyphens_.empty(); }  // offsets are the same as in the original text

  // These functions convert positions in the result of `Get` to positions in the original text.
  size_t GetSourceOffset(size_t offset) const;
  TextRange GetSourceRange(TextRange wordRange) const;  // `wordRange` must not be empty

 private:
  void Replace();

  std::string_view text_;
  std::string copy_;
  std::vector<size_t> hyphens_;  // for each soft hyphen, the position of the next character in `copy_`
};

}  // namespace engine
