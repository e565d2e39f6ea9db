/*
 * Turns the visible runs of a record into one string, finds record offsets for indices in that
 * string and the other way round, and writes corrections back into the record. The constructor
 * fills a list of pieces, and both lookups search it, so the string must keep exactly one
 * character for each visible one. ApplyCorrections divides each new text among the old characters
 * it replaces, and the paragraphs are then rebuilt with these overwrites.
 */
#include "controls/document/search/searchable_text.h"

#include <span>

#include "controls/document/changes/text_attribute_changes.h"
#include "controls/document/search/word_alignment.h"
#include "controls/document/text/format_override_removal.h"
#include "platform/code_page.h"
#include "platform/desk/font_character_set.h"

namespace document {
namespace {

bool IsUnicodeLetter(char32_t code) {
  constexpr char32_t kLatin1End = 0x100;  // symbols such as "×" and "°" come before this code
  // Between these codes, Unicode contains the other letters of European languages. Most symbols follow later.
  constexpr char32_t kFirstSymbol = 0x2000;
  return code < kLatin1End ? platform::IsLetter(static_cast<char>(code)) : code < kFirstSymbol;
}

// The text that replaces the character at `offset` in the record.
struct Overwrite {
  uint32_t offset;
  std::string_view text;
};

bool IsAscii(char c) {
  return static_cast<uint8_t>(c) < 0x80;
}

bool IsHardSpace(char c) {
  return c == kHardSpace || c == kImportedHardSpace;
}

// Returns the paragraph after replacing some of its characters. `rest` contains the replacements for this
// paragraph and for the text after it. Removes those for this paragraph from `rest`.
ParagraphPtr ApplyOverwrites(const ParagraphPtr& paragraph, uint32_t start,
                             std::span<const Overwrite>& rest) {
  // Overwrites of earlier paragraphs must already be gone from `rest`, because an offset before
  // `start` would wrap to a huge number.
  const auto hasMore = [&] { return !rest.empty() && rest[0].offset - start < paragraph->Length(); };
  if (!hasMore()) return paragraph;
  Paragraph made{.attributes = paragraph->attributes, .note = paragraph->note};
  uint32_t done = 0;
  for (; hasMore(); rest = rest.subspan(1)) {
    const uint32_t at = rest[0].offset - start;
    made.Append(*paragraph, std::exchange(done, at + 1), at);
    // The replaced character itself isn't appended, so its marks are put in separately, before the
    // new text.
    for (const Mark& mark : paragraph->GetMarksBetween(at, at + 1))
      made.marks.emplace_back(mark).offset = made.Length();
    Run run = paragraph->RunAt(at);
    run.isHit = false;
    std::string text(rest[0].text);
    // A replacement for a hard space keeps it hard; only the last blank of the new text is
    // changed.
    if (const size_t blank = text.rfind(' '); blank != text.npos && IsHardSpace(paragraph->text[at]))
      text[blank] = paragraph->text[at];
    // In a font with a foreign character set, bytes from 0x80 up can stand for other characters,
    // so such text gets the ANSI set. Pure ASCII text keeps the set of the font.
    if (HasForeignCharacterSet(run.attributes->local) && !std::ranges::all_of(text, IsAscii)) {
      CharAttributes latin = *run.attributes;
      latin.local.charSet = desk::kAnsiSet;
      run.attributes = InternedValue(latin);
    }
    made.Append(text, run);
  }
  made.Append(*paragraph, done, paragraph->Length());
  return std::make_shared<const Paragraph>(std::move(made));
}

}  // namespace

SearchableText::SearchableText(const RecordLayout& layout) {
  const Record& record = layout.Text();
  text_.reserve(record.Length());
  LinkPtr last;
  const auto take = [&](const TextLocation& place, uint32_t from) {
    const LinkPtr& link = place.run->link;
    if (link && !IsSameLink(link, last)) links_.push_back(text_.size());
    last = link;
    // The lookup continues the last piece past its end, so a run that follows directly needs no
    // piece of its own.
    if (pieces_.empty() || GetOffsetInRecord(text_.size()) != from) pieces_.push_back({text_.size(), from});
    const size_t start = text_.size();
    text_.append(place.paragraph->text, from - place.paragraphStart, place.RunEnd() - from);
    const desk::FontCharacterSet& set = desk::Font_CharacterSet(layout.GetCharLook(place).font.GetSpec());
    for (char& c : std::span(text_).subspan(start)) {
      const auto byte = static_cast<uint8_t>(c);
      if (byte >= ' ' && set.codes[byte] != platform::ToUnicode(byte))
        c = IsUnicodeLetter(set.codes[byte]) ? kForeignLetter : kForeignSymbol;
      else if (c == kImportedHardSpace)
        c = ' ';
    }
  };
  record.ForEachRun(0, record.Length(), [&](const TextLocation& place) {
    if (!layout.GetCharLook(place).isHidden) {
      take(place, place.offset);
    } else if (const uint32_t last = place.RunEnd() - 1; !layout.IsHidden(record.Locate(last))) {
      // The last character of a hidden run can still be visible, and is then taken alone.
      take(place, last);
    }
    return true;
  });
  std::ranges::replace(text_, kHardSpace, ' ');
}

uint32_t SearchableText::GetOffsetInRecord(size_t textIndex) const {
  // With pieces {0, 0} and {5, 9}, index 6 belongs to the second, and the result is 9 + 1 = 10.
  const Piece& piece = *(std::ranges::upper_bound(pieces_, textIndex, {}, &Piece::index) - 1);
  return piece.offset + static_cast<uint32_t>(textIndex - piece.index);
}

size_t SearchableText::GetTextIndex(uint32_t recordOffset) const {
  const auto next = std::ranges::upper_bound(pieces_, recordOffset, {}, &Piece::offset);
  if (next == pieces_.begin()) return 0;
  // The limit is for offsets in a hidden gap: with pieces {0, 0} and {5, 9}, offset 7 would give
  // index 7, but the next visible character has index 5.
  return std::min(next[-1].index + (recordOffset - next[-1].offset),
                  next == pieces_.end() ? text_.size() : next->index);
}

Record SearchableText::ApplyCorrections(const Record& record,
                                        const std::vector<Correction>& corrections) const {
  std::vector<Overwrite> overwrites;
  for (const Correction& correction : corrections) {
    const auto countLabels = [&](size_t index) {
      const Run& run = *record.Locate(GetOffsetInRecord(correction.from + index)).run;
      return run.attributes->fields.size() + (run.link ? 1 : 0);
    };
    const size_t length = correction.to - correction.from;
    const std::vector<size_t> sources = AlignWithOldText(
        std::string_view(text_).substr(correction.from, length), correction.text, countLabels);
    // `sources` names an old character for each new one, in ascending order. If "cat" becomes
    // "coats" with sources 0, 0, 1, 2, 2, the old characters get "co", "a" and "ts". An old
    // character that no new one names gets an empty text and disappears.
    for (size_t index = 0, done = 0; index < length; ++index) {
      const auto end = std::ranges::upper_bound(sources, index);
      const size_t count = static_cast<size_t>(end - sources.begin()) - done;
      overwrites.push_back({GetOffsetInRecord(correction.from + index),
                            std::string_view(correction.text).substr(done, count)});
      done += count;
    }
  }
  std::span<const Overwrite> rest = overwrites;
  return TransformParagraphs(
      record, {rest.front().offset, rest.back().offset + 1},
      [&](const ParagraphPtr& paragraph, uint32_t start) { return ApplyOverwrites(paragraph, start, rest); });
}

std::string MatchCase(std::string_view original, std::string text) {
  // A single capital such as "A" doesn't show that the original is all in capitals, so it only
  // affects the first letter.
  if (std::ranges::count_if(original, platform::IsLetter) > 1 &&
      std::ranges::none_of(original, platform::IsLower)) {
    text = platform::ToUpper(text);
    for (size_t at; (at = text.find('\xDF')) != text.npos;) text.replace(at, 1, "SS");  // ß has no capital
    return text;
  }
  const auto first = std::ranges::find_if(original, platform::IsLetter);
  const auto own = std::ranges::find_if(text, platform::IsLetter);
  if (first != original.end() && platform::IsUpper(*first) && own != text.end())
    *own = platform::ToUpper(*own);
  return text;
}

}  // namespace document
