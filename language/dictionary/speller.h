// Spelling of one language. Text is in the code page of stored text.
#pragma once

#include <memory>
#include <string>
#include <vector>

class Hunspell;

namespace language {

class Speller {
 public:
  Speller();
  // From the files with the words and with their endings. They are read when the first word is checked: that
  // takes a tenth of a second, and few who open an infobase check any.
  Speller(std::string wordsPath, std::string endingsPath);
  ~Speller();
  Speller(Speller&&) noexcept;
  Speller& operator=(Speller&&) noexcept;

  // Abbreviations come without their point, and are known too.
  bool IsKnownWord(const std::string& word);
  std::vector<std::string> Suggest(
      const std::string& word);       // the likeliest first, none with a letter that text cannot hold
  void Add(const std::string& word);  // so that it is suggested too
  void RemoveAddedWords();

 private:
  Hunspell& Get();

  std::string words_, endings_;
  std::unique_ptr<Hunspell> hunspell_;
};

}  // namespace language
