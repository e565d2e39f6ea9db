#include "language/dictionary/speller.h"

#include <algorithm>
#include <hunspell/hunspell.hxx>

#include "platform/code_page.h"

namespace language {
namespace {

// Converts a word to UTF-8, without its soft hyphens. They only mark where the word can be divided. The
// dictionaries contain only straight apostrophes, and Hunspell doesn't convert the curly ones in added words.
std::string ToUtf8(std::string word) {
  std::erase(word, '\xAD');
  std::ranges::replace(word, '\x92', '\'');
  return platform::ToUtf8(word);
}

}  // namespace

Speller::Speller() = default;
Speller::Speller(std::string wordsPath, std::string endingsPath)
    : words_(std::move(wordsPath)), endings_(std::move(endingsPath)) {}
Speller::~Speller() = default;
Speller::Speller(Speller&&) noexcept = default;
Speller& Speller::operator=(Speller&&) noexcept = default;

Hunspell& Speller::Get() {
  if (!hunspell_) hunspell_ = std::make_unique<Hunspell>(endings_.c_str(), words_.c_str());
  return *hunspell_;
}

bool Speller::IsKnownWord(const std::string& word) {
  const std::string text = ToUtf8(word);
  return Get().spell(text) || Get().spell(text + '.');
}

std::vector<std::string> Speller::Suggest(const std::string& word) {
  std::vector<std::string> suggestions;
  for (const std::string& text : Get().suggest(ToUtf8(word))) {
    const std::string suggestion = platform::FromUtf8(text);
    if (platform::ToUtf8(suggestion) == text) suggestions.push_back(suggestion);
  }
  return suggestions;
}

void Speller::Add(const std::string& word) {
  const std::string text = ToUtf8(word);
  // Most words that users add are names. So that the possessive ("Schmidt's", German "Schmidts") is also
  // known, the word gets the endings of a name. If the dictionary doesn't contain that name, Hunspell adds
  // nothing.
  if (Get().add_with_affix(text, "Schmidt") != 0) Get().add(text);
}

// Unloads the speller, because Hunspell can't remove a word without marking it as misspelled. The speller is
// loaded again when it is needed.
void Speller::RemoveAddedWords() {
  hunspell_.reset();
}

}  // namespace language
