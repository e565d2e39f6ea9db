// Texts for benchmarks, with one record per line of a file. Words are as frequent as in a real language.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <random>
#include <string>
#include <vector>

constexpr char kTextsFile[] = "texts.txt";

[[noreturn]] inline void Fail(const std::string& message) {
  fprintf(stderr, "%s\n", message.c_str());
  exit(1);
}

// Writes the King James Bible with one verse per line.
inline void WriteBibleTexts() {
  if (system((std::string("bible -l0 gen1:1-rev22:21 > ") + kTextsFile).c_str()) != 0)
    Fail("The program \"bible\" is needed (package bible-kjv).");
}

// Returns the word with this rank; the most frequent word has rank 1.
inline std::string MakeWord(size_t rank) {
  const char* const kSyllables[] = {"an", "be", "ci", "dor", "el",  "fa", "gen", "hi",
                                    "in", "ka", "lo", "mer", "no",  "or", "pre", "qua",
                                    "ri", "st", "ta", "un",  "ver", "wo", "xi",  "ye"};
  std::string word;
  for (; rank > 0; rank /= std::size(kSyllables)) word += kSyllables[rank % std::size(kSyllables)];
  return word;
}

inline void WriteRandomTexts(uint64_t megabytes, uint64_t records) {
  std::mt19937_64 random(1);
  std::vector<std::string> words(1000000);
  for (size_t i = 0; i < words.size(); ++i) words[i] = MakeWord(i + 1);
  // For the most frequent words, the frequency is inversely proportional to the rank. For all others, it
  // decreases faster.
  const double kCommon = 8000, common = std::log(kCommon);
  const auto pick = [&]() -> const std::string& {
    const double place = std::generate_canonical<double, 53>(random) * (common + 1);
    const double rank = place < common ? std::exp(place) : kCommon / (common + 1 - place);
    return words[std::min(words.size(), static_cast<size_t>(rank)) - 1];
  };
  std::ofstream out(kTextsFile);
  const uint64_t length = megabytes * 1000000 / records;
  std::string text;
  for (uint64_t i = 0; i < records; ++i) {
    text.clear();
    while (text.size() < length) {
      text += pick();
      text += random() % 12 ? " " : ", ";
    }
    out << text << '\n';
  }
}

inline void ForEachText(const std::function<void(const std::string&)>& onText) {
  std::ifstream in(kTextsFile);
  for (std::string text; std::getline(in, text);) onText(text);
}
