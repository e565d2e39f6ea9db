/*
 * Widens a text range so that neither end divides a word. ExtendToWholeWords handles each end in
 * its own paragraph, and FindWordAround collects the characters around that position and lets the
 * language module split them into words.
 */
#include "controls/document/editor/indexed_word_boundaries.h"

#include "controls/document/layout/typesetter.h"
#include "platform/code_page.h"

namespace document {
namespace {

// Returns whether the index separates the run from the text around it, as it does with footnote numbers.
bool IsSeparate(const Run& run) {
  return (run.link && platform::EqualNoCase(run.link->type, "Popup")) || run.attributes->local.offset < 0;
}

// Returns the word that contains both the character at `offset` and the one before it. If there is none,
// returns an empty range at `offset`.
CharacterRange FindWordAround(const uikit::NLSINS& language, const Paragraph& paragraph, uint32_t offset) {
  constexpr char kSoftHyphen = '\xAD', kTypographicApostrophe = '\x92';
  const CharacterRange none{offset, offset};
  if (offset == 0 || offset >= paragraph.Length()) return none;
  // Text on the other side of a footnote number's edge ends the scan, so a word and its number are
  // never joined.
  const bool isSeparate = IsSeparate(paragraph.RunAt(offset));
  const auto mayBelongToWord = [&](uint32_t at) {
    const char c = paragraph.text[at];
    return static_cast<uint8_t>(c) > ' ' && c != kImportedHardSpace &&
           IsSeparate(paragraph.RunAt(at)) == isSeparate;
  };
  uint32_t from = offset, to = offset;
  while (from > 0 && mayBelongToWord(from - 1)) --from;
  while (mayBelongToWord(to)) ++to;
  if (from == offset || to == offset) return none;
  std::string text = paragraph.text.substr(from, to - from);
  // Both replacements keep the length, so parser positions still match the paragraph. A soft
  // hyphen repeats the character before it, so it doesn't split the word.
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == kTypographicApostrophe) text[i] = '\'';
    if (text[i] == kSoftHyphen && i > 0) text[i] = text[i - 1];
  }
  for (std::string_view rest = text;;) {
    uint32_t start = 0, length = 0;
    language.ParseWord(rest.data(), static_cast<uint32_t>(rest.size()), NL_COMPLETE, &start, &length);
    // Example: "foo bar" can't occur here, but "foo-bar" at 10 to 17 with `offset` 15 can. If the
    // parser splits at the hyphen, "foo" ends at 13 and is skipped; "bar" then starts at 17 - 4 +
    // 1 = 14 and ends at 17, so {14, 17} is returned.
    const uint32_t wordStart = to - static_cast<uint32_t>(rest.size()) + start, wordEnd = wordStart + length;
    if (length == 0 || wordStart >= offset) return none;
    if (wordEnd > offset) return {wordStart, wordEnd};
    rest.remove_prefix(start + length);
  }
}

}  // namespace

void ExtendToWholeWords(const uikit::NLSINS& language, const Record& record, Extent& extent) {
  if (extent.cells || extent.from >= extent.to) return;
  const TextLocation first = record.Locate(extent.from);
  extent.from = first.paragraphStart +
                FindWordAround(language, *first.paragraph, extent.from - first.paragraphStart).from;
  // At the end of the record no character follows that could continue a word.
  if (extent.to >= record.Length()) return;
  const TextLocation last = record.Locate(extent.to);
  extent.to =
      last.paragraphStart + FindWordAround(language, *last.paragraph, extent.to - last.paragraphStart).to;
}

}  // namespace document
