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
  // From the file with the words and the one beside it that ends in ".AFF". They are read when the first word
  // is checked: that takes a tenth of a second, and few who open an infobase check any.
  explicit Speller(std::string path);
  ~Speller();
  Speller(Speller&&) noexcept;
  Speller& operator=(Speller&&) noexcept;

  bool Knows(const std::string& word);
  std::vector<std::string> Suggest(const std::string& word);  // the likeliest first
  void Add(const std::string& word);                          // so that it is suggested too

 private:
  Hunspell& Get();

  std::string path_;
  std::unique_ptr<Hunspell> hunspell_;
};

}  // namespace language
