#include "controls/document/search/search_commands.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "platform/code_page.h"

namespace document {
namespace {

constexpr uint8_t kTypographicApostrophe = 0x92;

class Pattern {
 public:
  explicit Pattern(const tagDOCUMENTFINDA& request)
      : text_(CleanSearchText(request.find)), isWholeWord_(request.wholeWord) {
    for (size_t byte = 0; byte < folded_.size(); ++byte)
      folded_[byte] =
          request.matchCase ? static_cast<char>(byte) : platform::ToLower(static_cast<char>(byte));
    // In words, both apostrophes are equivalent, as in queries. A single one may be a quotation mark that the
    // user wants to replace without changing "don't".
    if (std::ranges::any_of(text_, platform::IsAlphanumeric)) folded_[kTypographicApostrophe] = '\'';
    for (char& c : text_) c = Folded(c);
    std::ranges::replace(text_, kImportedHardSpace, ' ');  // as in `SearchableText`
  }

  size_t Length() const { return text_.size(); }

  // Returns the index of the next match. The match may start before the current position of the search if it
  // ends after that position, but it never overlaps text that the search has already replaced.
  size_t FirstIn(const TextSearch& scan) const {
    return FirstIn(scan.GetSearchableText(),
                   std::max(scan.textIndex - std::min(scan.textIndex, Length() - 1), scan.correctedEnd));
  }

  size_t FirstIn(const SearchableText& shown, size_t from) const {
    const std::string_view text = shown.Text();
    for (; from + Length() <= text.size(); ++from)
      if (Folded(text[from]) == text_[0] && IsAt(shown, from)) return from;
    return text.npos;
  }

 private:
  char Folded(char c) const { return folded_[static_cast<uint8_t>(c)]; }

  // Reading the character after the match is safe, because the text ends with an end mark.
  bool IsAt(const SearchableText& shown, size_t at) const {
    const std::string_view text = shown.Text();
    const size_t end = at + Length();
    if (!std::ranges::equal(text.substr(at, Length()), text_, {}, [this](char c) { return Folded(c); }))
      return false;
    return !isWholeWord_ || !((at > 0 && platform::IsAlphanumeric(text[at - 1])) ||
                              (platform::IsAlphanumeric(text[end]) && !shown.IsLinkStart(end)));
  }

  std::string text_;
  bool isWholeWord_;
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
        for (size_t at = pattern.FirstIn(scan); at != text.npos;
             at = pattern.FirstIn(scan.GetSearchableText(), at + pattern.Length())) {
          corrections.push_back(
              {at, at + pattern.Length(),
               keepsCase ? MatchCase(text.substr(at, pattern.Length()), replacement) : replacement});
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
  if (pattern.Length() == 0) return;
  TextSearch scan(editor, windowExists, request.stop, request.user, request.mode == DOCUMENT_REPLACE_ALL);
  if (replaces) {
    editor.GetUndoSteps().Clear();
    found = true;
    scan.CorrectSelection(replacement, !request.matchCase);
    found = false;
  }
  if (request.mode == DOCUMENT_REPLACE_ALL) return ReplaceAll(scan, pattern, replacement, !request.matchCase);
  do {
    const size_t at = pattern.FirstIn(scan);
    found = at != std::string::npos;
    if (found) return scan.Select(at, at + pattern.Length());
  } while (scan.MoveToNextRecord());
  scan.EndWithoutMatch();
}

}  // namespace document
