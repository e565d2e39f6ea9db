#include "language/dictionary/query_word_expander.h"

#include <algorithm>

#include "common/ascii_case.h"
#include "language/enu/strings.h"

namespace language {
namespace {

constexpr std::string_view kStem = "stem";
constexpr std::string_view kThesaurus = "thesaurus";

enum : int { kInvalidOperator = 25, kNoDictionary = 26 };

// Escapes special characters, so that a query treats the text as words only.
std::string Escape(std::string_view text) {
  std::string escaped;
  for (const char c : text) {
    if (std::string_view("[]\\?*").find(c) != std::string_view::npos) escaped += '\\';
    escaped += c;
  }
  return escaped;
}

}  // namespace

QueryWordExpander::QueryWordExpander(const LanguageRules& language, Dictionary& dictionary)
    : CQueryParser(255),
      language_(language),
      dictionary_(dictionary),
      stem_(NextOperatorId()),
      thesaurus_(stem_ + 1) {
  AddOperator(kStem, stem_);
  AddOperator(kThesaurus, thesaurus_);
}

bool QueryWordExpander::Run(std::string_view query) {
  if (Parse(query) != 0) return false;
  CopyTo(query.size());
  return true;
}

uint32_t QueryWordExpander::GetErrorMessageId() const {
  switch (GetError()) {
    case common::kQueryTextExpected:
    case common::kQueryCloseExpected:
    case common::kQueryEndExpected:
    case common::kQueryTooLarge:
      return common::GetQueryErrorMessage(GetError());
    case kInvalidOperator:
      return msg::kInvalidOperator;
    case kNoDictionary:
      return msg::kNoDictionaryToStem;
    default:
      return msg::kQueryFilterFailed;
  }
}

// The parser calls this function for each part of the query. Replaces the words in the operands of "stem" and
// "thesaurus". Text that remains unchanged is copied to the result later: before the next replacement, or at
// the end.
void QueryWordExpander::Message(int id, bool end, size_t start, size_t length,
                                std::span<const common::PARAMINFO>) {
  if (id == common::kQueryText) {
    if (!operators_.empty() && !isCompared_) {
      CopyTo(start);
      Expand(start, length);
      copiedLength_ = start + length;
    }
    isCompared_ = false;
  } else if (id == stem_ || id == thesaurus_) {
    CopyTo(start);
    copiedLength_ = start + length;
    if (end) {
      operators_.pop_back();
    } else {
      operators_.push_back(id);
    }
  } else if (id > thesaurus_) {
    SyntaxError(kInvalidOperator, start, length);
  } else if (!end) {
    if (id >= common::kQueryLess && id <= common::kQueryGreaterOrEqual) isCompared_ = true;
    if (id == common::kQuerySum) isRanked_ = true;
  }
}

void QueryWordExpander::CopyTo(size_t position) {
  result_ += GetSource(copiedLength_, position - copiedLength_);
  copiedLength_ = position;
}

void QueryWordExpander::Expand(size_t start, size_t length) {
  constexpr char kWildcards[] = {NL_ANY_CHARACTER, NL_ANY_RUN};
  const std::string text = GetText(start, length, "?*", {kWildcards, 2});
  size_t expandedLength = 0;  // length of the text up to the last joined word that was expanded as a whole
  WordBreaker::Word word;
  for (WordIterator walk(language_.GetWordBreaker(NL_QUERY), text, true); walk.Next(&word);) {
    if (!dictionary_.IsReady()) SyntaxError(kNoDictionary, start, length);
    if (word.start < expandedLength) continue;
    const std::string found = text.substr(word.start, word.length);
    if (const std::string joined = FindHyphenatedWord(text, word.start); !joined.empty()) {
      ExpandWord(joined);
      expandedLength = word.start + joined.size();
      continue;
    }
    if (found.find_first_of(kWildcards, 0, 2) != found.npos) {
      result_.append(GetSection(start, word.start, word.length)).append(" ");
    } else {
      ExpandWord(found);
    }
  }
}

// Returns the hyphenated word at this position if the dictionary knows it as a form of a word without a
// hyphen. For example, "e-mail" is a form of "email". Otherwise, returns an empty string, and each part of
// the word is expanded individually.
std::string QueryWordExpander::FindHyphenatedWord(const std::string& text, size_t start) {
  size_t end = start;
  while (end < text.size() &&
         (text[end] == '-' || language_.textBreaker.IsLetter(static_cast<uint8_t>(text[end]))))
    ++end;
  const std::string word = text.substr(start, end - start);
  const bool hasWildcard = end < text.size() && (text[end] == NL_ANY_CHARACTER || text[end] == NL_ANY_RUN);
  if (operators_.back() != stem_ || word.find('-') == word.npos || word.ends_with('-') || hasWildcard)
    return {};
  const auto isSingleForm = [&](const Association& form) {
    return form.type == NL_ASSOCIATION_INFLECTION && language_.CountWords(form.text) == 1;
  };
  return std::ranges::any_of(dictionary_.GetAssociations(word), isSingleForm) ? word : std::string();
}

void QueryWordExpander::ExpandWord(const std::string& word) {
  const bool isStem = operators_.back() == stem_;
  result_ += '[';
  result_ += GetOperatorText(isRanked_ ? common::kQueryMerge : common::kQueryOr);
  result_.append(",").append(isStem ? kStem : kThesaurus).append(":");
  for (const Association& association : dictionary_.GetAssociations(word)) {
    if (association.type < (isStem ? NL_ASSOCIATION_INFLECTION : NL_ASSOCIATION_SYNONYM)) continue;
    const size_t words = language_.CountWords(association.text);
    if (words == 1) result_ += Escape(association.text) + " ";
    if (words > 1) result_ += "[approxphrase:" + Escape(association.text) + "]";
  }
  result_ += ']';
}

bool IsFilterOperator(std::string_view name) {
  for (const std::string_view own : {kStem, kThesaurus, std::string_view("equivalents")}) {
    if (!name.empty() && common::EqualIgnoringAsciiCase(own.substr(0, name.size()), name)) return true;
  }
  return false;
}

}  // namespace language
