// Handles typographic characters in words. The apostrophe in "Lakeland’s", as word processors write it, is
// treated like the plain one in "Lakeland's". Soft hyphens are ignored, because they only mark where a line
// can break.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

// The rule of an infobase never changes, because the index and everything that uses it must divide texts into
// the same words.
enum class WordRule : uint32_t {
  kOlder = 0,        // typographic apostrophes and soft hyphens end words
  kTypographic = 1,  // such apostrophes count as plain ones, and soft hyphens are ignored
};

constexpr char kTypographicApostrophe = '\x92', kSoftHyphen = '\xAD';

struct TextRange {
  size_t start, length;
};

// A text in the form in which it is divided into words. It is copied only if it contains typographic
// characters. Otherwise, the original text must outlive this object.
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
  bool HasSameLength() const { return hyphens_.empty(); }  // offsets are the same as in the source

  // These functions return where characters are in the original text.
  size_t GetSourceOffset(size_t offset) const;
  TextRange GetSourceRange(TextRange wordRange) const;  // `wordRange` must not be empty

 private:
  void Replace();

  std::string_view text_;
  std::string copy_;
  std::vector<size_t> hyphens_;  // for each soft hyphen, the position of the next character in `copy_`
};

}  // namespace engine
