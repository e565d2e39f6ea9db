#include "controls/document/search/word_alignment.h"

#include <algorithm>

#include "platform/code_page.h"

namespace document {
namespace {

// A word, or a single character between words.
struct Token {
  size_t from;
  std::string_view text;
  bool isWord;
  size_t keptLabels = 0;  // if the word is in both texts, the number of its fields and links

  bool HasDigit() const { return std::ranges::any_of(text, platform::IsDigit); }
};

std::vector<Token> Tokenize(std::string_view text) {
  const auto isAlphanumeric = [&](size_t at) {
    return at < text.size() && platform::IsAlphanumeric(text[at]);
  };
  const auto joinsWord = [&](size_t at) {
    constexpr std::string_view kJoining = ".,:'\x92";
    return kJoining.find(text[at]) != kJoining.npos && isAlphanumeric(at + 1);
  };
  std::vector<Token> tokens;
  for (size_t from = 0, to; from < text.size(); from = to) {
    const bool isWord = isAlphanumeric(from);
    to = from + 1;
    while (isWord && to < text.size() && (isAlphanumeric(to) || joinsWord(to))) ++to;
    tokens.push_back({from, text.substr(from, to - from), isWord});
  }
  return tokens;
}

bool IsSameText(const Token& a, const Token& b) {
  return platform::ToLower(a.text) == platform::ToLower(b.text);
}

// Scores of an old and a new token that correspond to each other. The highest sum decides which words stay
// and which ones are replaced. A word that stays counts more than a replaced one, but less than two replaced
// words.
enum Score {
  kSameBlank = 2,
  kPlainBlank = 3,  // without fields and links; if words are deleted, this blank should remain
  kWordAndNumber = 12,
  kTwoWords = 24,
  kTwoNumbers = 36,
  kSameWord = 40,
  kSameLabeledWord = 45,  // "12.50" stays in its field if "EUR 12.50" becomes "12.50 EUR"
};

// Returns 0 if the tokens don't correspond to each other. `isPlain` is true if the old token has no fields
// and no link.
int GetScore(const Token& oldToken, const Token& newToken, bool isPlain) {
  if (oldToken.isWord != newToken.isWord) return 0;
  if (!oldToken.isWord) return oldToken.text != newToken.text ? 0 : isPlain ? kPlainBlank : kSameBlank;
  if (IsSameText(oldToken, newToken)) return isPlain ? kSameWord : kSameLabeledWord;
  if (oldToken.HasDigit() && newToken.HasDigit()) return kTwoNumbers;
  // If "June 1" becomes "1 June" in a field, both words stay in the field.
  const bool havePlacesChanged = oldToken.keptLabels > 0 && oldToken.keptLabels == newToken.keptLabels;
  return oldToken.HasDigit() == newToken.HasDigit() || havePlacesChanged ? kTwoWords : kWordAndNumber;
}

// Returns the corresponding old token for each new one, or null if there is none. Corresponding tokens have
// the same order in both texts, and the sum of their scores is as high as possible.
std::vector<const Token*> FindCorrespondingTokens(const std::vector<Token>& oldTokens,
                                                  const std::vector<Token>& newTokens,
                                                  const std::function<size_t(size_t)>& countLabels) {
  struct Sums {
    int pair = 0;  // the highest sum if the first two tokens correspond to each other, or 0 if they don't
    int best = 0;  // the highest sum in any case
  };
  const size_t columns = newTokens.size() + 1;
  std::vector<Sums> sums((oldTokens.size() + 1) * columns);  // for the texts from these two tokens on
  for (size_t i = oldTokens.size(); i-- > 0;) {
    const bool isPlain = countLabels(oldTokens[i].from) == 0;
    for (size_t j = newTokens.size(); j-- > 0;) {
      Sums* const here = &sums[i * columns + j];
      if (const int score = GetScore(oldTokens[i], newTokens[j], isPlain))
        here->pair = score + here[columns + 1].best;
      here->best = std::max({here->pair, here[1].best, here[columns].best});
    }
  }
  std::vector<const Token*> found(newTokens.size());
  for (size_t i = 0, j = 0; i < oldTokens.size() && j < newTokens.size();) {
    const Sums* const here = &sums[i * columns + j];
    // Added words come directly after the word before them, so the old blank is the one after the added
    // words. But if the next word is replaced with several words, the first one of them corresponds to it.
    const bool isAdded = here->best == here[1].best;
    const auto isNextReplaced = [&] {
      const Sums& next = here[columns + 1];
      return next.pair > 0 && next.pair == next.best;
    };
    // If the added word comes from a field after the blank, the old blank is the one before it.
    const bool isNextMoved = j + 1 < newTokens.size() && newTokens[j + 1].keptLabels > 0;
    if (here->best == here->pair && (newTokens[j].isWord || !isAdded || isNextMoved || isNextReplaced()))
      found[j++] = &oldTokens[i++];
    else if (isAdded)
      ++j;
    else
      ++i;
  }
  return found;
}

}  // namespace

std::vector<size_t> AlignWithOldText(std::string_view oldText, std::string_view newText,
                                     const std::function<size_t(size_t)>& countLabels) {
  std::vector<Token> oldTokens = Tokenize(oldText), newTokens = Tokenize(newText);
  for (Token& oldToken : oldTokens)
    for (Token& newToken : newTokens)
      if (oldToken.isWord && IsSameText(oldToken, newToken))
        oldToken.keptLabels = newToken.keptLabels = countLabels(oldToken.from);
  const std::vector<const Token*> found = FindCorrespondingTokens(oldTokens, newTokens, countLabels);
  std::vector<size_t> sources;
  sources.reserve(newText.size());
  for (size_t j = 0; j < newTokens.size(); ++j) {
    const std::string_view text = newTokens[j].text;
    if (const Token* const source = found[j]) {
      // If the new word is longer, the rest is like the last character of the old one.
      for (size_t at = 0; at < text.size(); ++at)
        sources.push_back(source->from + std::min(at, source->text.size() - 1));
      continue;
    }
    const auto next = std::find_if(found.begin() + static_cast<ptrdiff_t>(j), found.end(),
                                   [](const Token* token) { return token != nullptr; });
    size_t source = sources.empty() ? 0 : sources.back();
    // Text after a replaced word belongs to the new word. Between two words that stay, it belongs to the one
    // with fewer fields and links.
    const bool followsKeptWord =
        j > 0 && found[j - 1] &&
        (newTokens[j - 1].keptLabels > 0 || IsSameText(*found[j - 1], newTokens[j - 1]));
    // But a word that has changed its place, as in "Ann Lee" and "Lee, Ann", stays in its field if possible.
    const auto staysInField = [&](size_t index) {
      return newTokens[j].keptLabels > 0 && newTokens[j].keptLabels == countLabels(index);
    };
    if (next != found.end() && !staysInField(source) &&
        (sources.empty() || staysInField((*next)->from) ||
         (followsKeptWord && countLabels((*next)->from) <= countLabels(source))))
      source = (*next)->from;
    sources.insert(sources.end(), text.size(), source);
  }
  return sources;
}

}  // namespace document
