#include "language/dictionary/speller.h"

#include <hunspell/hunspell.hxx>

#include "platform/code_page.h"

namespace language {

Speller::Speller() = default;
Speller::Speller(std::string path) : path_(std::move(path)) {}
Speller::~Speller() = default;
Speller::Speller(Speller&&) noexcept = default;
Speller& Speller::operator=(Speller&&) noexcept = default;

Hunspell& Speller::Get() {
  if (!hunspell_) {
    const std::string endings = path_.substr(0, path_.rfind('.')) + ".AFF";
    hunspell_ = std::make_unique<Hunspell>(endings.c_str(), path_.c_str());
  }
  return *hunspell_;
}

bool Speller::Knows(const std::string& word) {
  return Get().spell(platform::ToUtf8(word));
}

std::vector<std::string> Speller::Suggest(const std::string& word) {
  std::vector<std::string> suggestions = Get().suggest(platform::ToUtf8(word));
  for (std::string& suggestion : suggestions) suggestion = platform::FromUtf8(suggestion);
  return suggestions;
}

void Speller::Add(const std::string& word) {
  Get().add(platform::ToUtf8(word));
}

}  // namespace language
