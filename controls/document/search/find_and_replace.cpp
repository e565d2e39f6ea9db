#include "controls/document/search/search_commands.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "platform/code_page.h"

namespace document {
namespace {

constexpr uint8_t kTypographicApostrophe = 0x92;
constexpr char kSoftHyphen = '\xAD';

bool IsWordCharacter(char c) {
  return platform::IsAlphanumeric(c) || c == kForeignLetter;
}

// The characters [from, to) of the searched text.
struct Match {
  size_t from;
  size_t to;
};

class Pattern {
 public:
  explicit Pattern(const tagDOCUMENTFINDA& request)
      : text_(CleanSearchText(request.find)),
        isWholeWord_(request.wholeWord),
        hasSoftHyphen_(text_.find(kSoftHyphen) != text_.npos) {
    for (size_t byte = 0; byte < folded_.size(); ++byte)
      folded_[byte] =
          request.matchCase ? static_cast<char>(byte) : platform::ToLower(static_cast<char>(byte));
    // In words, both apostrophes are equivalent, as in queries. A single one may be a quotation mark that the
    // user wants to replace without changing "don't".
    if (std::ranges::any_of(text_, platform::IsAlphanumeric)) folded_[kTypographicApostrophe] = '\'';
    for (char& c : text_) c = Folded(c);
    std::ranges::replace(text_, kImportedHardSpace, ' ');  // as in `SearchableText`
  }

  bool IsEmpty() const { return text_.empty(); }

  // Returns the next match. The match may start before the current position of the search if it ends after
  // that position, but it never overlaps text that the search has already replaced.
  std::optional<Match> FindNext(const TextSearch& scan) const {
    size_t from = scan.textIndex;
    for (size_t count = text_.size() - 1; count > 0 && from > scan.correctedEnd;)
      if (!IsSkipped(scan.Text()[--from])) --count;
    return FindFrom(scan.GetSearchableText(), from);
  }

  std::optional<Match> FindFrom(const SearchableText& shown, size_t from) const {
    const std::string_view text = shown.Text();
    for (; from + text_.size() <= text.size(); ++from) {
      if (Folded(text[from]) != text_[0]) continue;
      if (const std::optional<size_t> end = FindEnd(shown, from)) return Match{from, *end};
    }
    return std::nullopt;
  }

 private:
  char Folded(char c) const { return folded_[static_cast<uint8_t>(c)]; }
  // Soft hyphens are part of the word around them, as in queries, unless the user searches for them.
  bool IsSkipped(char c) const { return c == kSoftHyphen && !hasSoftHyphen_; }

  // Returns the end of the match that starts at this index, or nothing if there is no match. Reading the
  // character after the match is safe, because the text ends with an end mark.
  std::optional<size_t> FindEnd(const SearchableText& shown, size_t start) const {
    const std::string_view text = shown.Text();
    size_t end = start;
    for (const char c : text_) {
      while (end > start && end < text.size() && IsSkipped(text[end])) ++end;
      if (end == text.size() || Folded(text[end++]) != c) return std::nullopt;
    }
    if (!isWholeWord_) return end;
    size_t before = start, after = end;
    while (before > 0 && IsSkipped(text[before - 1])) --before;
    while (IsSkipped(text[after])) ++after;
    const bool isPartOfWord = (before > 0 && IsWordCharacter(text[before - 1])) ||
                              (IsWordCharacter(text[after]) && !shown.IsLinkStart(after));
    return isPartOfWord ? std::nullopt : std::optional(end);
  }

  std::string text_;
  bool isWholeWord_;
  bool hasSoftHyphen_;
  std::array<char, 256> folded_;
};

// Replaces all matches. If a record can't be changed, continues with the next one, and throws the first such
// error at the end.
void ReplaceAll(TextSearch& scan, const Pattern& pattern, const std::string& replacement, bool keepsCase) {
  std::optional<common::CException> failure;
  do {
    try {
      scan.ApplyCorrections([&] {
        std::vector<SearchableText::Correction> corrections;
        const std::string_view text = scan.Text();
        for (std::optional<Match> match = pattern.FindNext(scan); match;
             match = pattern.FindFrom(scan.GetSearchableText(), match->to)) {
          const std::string_view found = text.substr(match->from, match->to - match->from);
          corrections.push_back(
              {match->from, match->to, keepsCase ? MatchCase(found, replacement) : replacement});
        }
        return corrections;
      });
    } catch (const common::CException& error) {
      if (!failure) failure = error;
      scan.ResumeAfterCallback();
    }
  } while (scan.MoveToNextRecord());
  if (scan.IsStopped()) return scan.RevertCorrections();
  const int32_t ended = controls::Guarded([&] { scan.EndWithoutMatch(); });
  if (failure) throw *failure;
  controls::CheckLibraryCode(ended);
}

}  // namespace

void FindAndReplace(Editor& editor, const std::function<bool()>& windowExists,
                    const tagDOCUMENTFINDA& request, bool& found) {
  const Pattern pattern(request);
  const bool replaces = request.mode == DOCUMENT_REPLACE || request.mode == DOCUMENT_REPLACE_ALL;
  const std::string replacement = replaces ? CleanSearchText(request.replacement) : "";
  if (pattern.IsEmpty()) return;
  TextSearch scan(editor, windowExists, request.stop, request.user, request.mode == DOCUMENT_REPLACE_ALL);
  if (replaces) {
    editor.GetUndoSteps().Clear();
    found = true;
    scan.CorrectSelection(replacement, !request.matchCase);
    found = false;
  }
  if (request.mode == DOCUMENT_REPLACE_ALL) return ReplaceAll(scan, pattern, replacement, !request.matchCase);
  do {
    const std::optional<Match> match = pattern.FindNext(scan);
    found = match.has_value();
    if (match) return scan.Select(match->from, match->to);
  } while (scan.MoveToNextRecord());
  scan.EndWithoutMatch();
}

}  // namespace document
