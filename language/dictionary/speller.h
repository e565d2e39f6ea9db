// The spell checker for a language. Text is Windows-1252.
#pragma once

#include <memory>
#include <string>
#include <vector>

class Hunspell;

namespace language {

class Speller {
 public:
  Speller();
  // The parameters are the files with the words and with their endings. These files aren't loaded until the
  // first word is checked, because this takes a tenth of a second, and most users who open an infobase never
  // check a word.
  Speller(std::string wordsPath, std::string endingsPath);
  ~Speller();
  Speller(Speller&&) noexcept;
  Speller& operator=(Speller&&) noexcept;

  // Abbreviations are also known if their period is missing, because words are passed without it.
  bool IsKnownWord(const std::string& word);
  // Returns suggestions, beginning with the most likely one. Words with letters that don't exist in
  // Windows-1252 are left out.
  std::vector<std::string> Suggest(const std::string& word);
  // Adds a word, so that it is known and can be suggested.
  void Add(const std::string& word);
  void RemoveAddedWords();

 private:
  Hunspell& Get();

  std::string words_, endings_;
  std::unique_ptr<Hunspell> hunspell_;
};

}  // namespace language
