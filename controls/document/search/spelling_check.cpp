#include <cstring>

#include "controls/document/search/search_commands.h"
#include "platform/code_page.h"

namespace document {
namespace {

bool IsWordCharacter(char c) {
  return static_cast<uint8_t>(c) > ' ' && !std::strchr(".,?!:;", c);
}

bool IsForeign(char c) {
  return c == kForeignLetter || c == kForeignSymbol;
}

struct Word {
  size_t from;
  size_t to;
};

// Returns whether a link that starts at this index is a footnote mark or something similar. Such links follow
// directly after a word, or after punctuation that ends a sentence or a quotation.
bool IsNoteMark(const SearchableText& shown, size_t at) {
  if (!shown.IsLinkStart(at) || !IsWordCharacter(shown.Text()[at])) return false;
  const std::string_view before = std::string_view(shown.Text()).substr(0, at);
  const size_t last = before.find_last_not_of(".,?!:;)]\"'\x91\x92\x93\x94\x9B\xAB\xBB");
  return last != before.npos && platform::IsAlphanumeric(before[last]);
}

// Returns the next word, from its first letter or digit to its last. The start of a link ends a word.
// Footnote marks are skipped.
std::optional<Word> NextWord(const SearchableText& shown, size_t from) {
  const std::string& text = shown.Text();
  const auto goesOn = [&](size_t at) { return IsWordCharacter(text[at]) && !shown.IsLinkStart(at); };
  for (; from < text.size(); ++from) {
    if (IsNoteMark(shown, from)) {
      while (goesOn(from + 1)) ++from;
    } else if (platform::IsAlphanumeric(text[from])) {
      break;
    }
  }
  if (from >= text.size()) return std::nullopt;
  size_t to = from + 1;
  for (size_t at = to; goesOn(at); ++at)
    if (platform::IsAlphanumeric(text[at])) to = at + 1;
  return Word{from, to};
}

class SpellingCheck {
 public:
  SpellingCheck(TextSearch& scan, const tagDOCUMENTSPELLA& request, bool& found)
      : scan_(scan), request_(request), found_(found) {}

  // Checks the words of the record until one is rejected.
  void CheckRecord() {
    while (const std::optional<Word> word =
               found_ ? std::nullopt : NextWord(scan_.GetSearchableText(), scan_.textIndex)) {
      scan_.textIndex = word->from;
      const std::string& all = scan_.Text();
      const std::string text = all.substr(word->from, word->to - word->from);
      // The dictionary contains only words in Windows-1252, so units such as "kΩ" and "Ωm" can't be checked.
      const bool isPartOfWord =
          IsForeign(all[word->to]) || (word->from > 0 && IsForeign(all[word->from - 1]));
      const bool isSkipped = isPartOfWord || text.size() >= DOCUMENT_MAX_FIND_TEXT ||
                             (request_.skipDigits && std::ranges::any_of(text, platform::IsDigit));
      if (isSkipped)
        scan_.textIndex = word->to;
      else
        Check(text);
    }
  }

 private:
  // Checks the word at the current position of the search. If a callback changes the text, the position stays
  // the same, so that the new text there is checked.
  void Check(const std::string& word) {
    const char* const given =
        request_.replacementFor ? request_.replacementFor(request_.user, word.c_str()) : nullptr;
    const std::string replacement = CleanSearchText(given);
    if (!StillHas(word)) return;
    if (given) return Replace(word, replacement);
    const bool isCorrect = request_.isCorrect(request_.user, word.c_str());
    if (!StillHas(word)) return;
    if (isCorrect)
      scan_.textIndex += word.size();
    else
      Reject(word);
  }

  bool StillHas(const std::string& word) {
    return scan_.ResumeAfterCallback() || scan_.Text().compare(scan_.textIndex, word.size(), word) == 0;
  }

  void Replace(const std::string& word, const std::string& replacement) {
    try {
      scan_.ApplyCorrections([&]() -> std::vector<SearchableText::Correction> {
        if (!StillHas(word)) return {};
        return {{scan_.textIndex, scan_.textIndex + word.size(), MatchCase(word, replacement)}};
      });
    } catch (const common::CException&) {
      if (StillHas(word)) Reject(word);
      throw;
    }
  }

  void Reject(const std::string& word) {
    scan_.Select(scan_.textIndex, scan_.textIndex + word.size());
    if (request_.word && request_.wordSize > 0)
      request_.word[word.copy(request_.word, request_.wordSize - 1)] = 0;
    found_ = true;
  }

  TextSearch& scan_;
  const tagDOCUMENTSPELLA& request_;
  bool& found_;
};

}  // namespace

void CheckSpelling(Editor& editor, const std::function<bool()>& windowExists,
                   const tagDOCUMENTSPELLA& request, bool& found) {
  const bool corrects = request.mode == DOCUMENT_REPLACE;
  const std::string correction = corrects ? CleanSearchText(request.word) : "";
  editor.GetUndoSteps().Clear();
  TextSearch scan(editor, windowExists, request.stop, request.user);
  if (editor.GetView().GetSelection().IsEmpty()) {
    while (scan.textIndex > scan.correctedEnd && IsWordCharacter(scan.Text()[scan.textIndex]) &&
           IsWordCharacter(scan.Text()[scan.textIndex - 1]))
      --scan.textIndex;
  } else if (corrects) {
    found = true;
    scan.CorrectSelection(correction, true);
    found = false;
  }
  SpellingCheck check(scan, request, found);
  do {
    check.CheckRecord();
    if (found) return;
  } while (scan.MoveToNextRecord());
  scan.EndWithoutMatch();
}

}  // namespace document
