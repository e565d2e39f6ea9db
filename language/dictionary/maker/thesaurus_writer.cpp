// Reads the source file of a thesaurus. It contains a line "word|number of meanings" for each word, followed
// by one line for each meaning: "(kind)|text|text (remark)|...".
#include <algorithm>

#include "language/dictionary/maker/dictionary_file_writer.h"
#include "language/dictionary/word_form_and_synonym_file.h"
#include "platform/code_page.h"

namespace language::maker {
namespace {

constexpr size_t kMaxText = 80;

// These remarks mark words that aren't synonyms, for example because their meaning is more general.
constexpr std::string_view kExcludedRemarks[] = {"(generic term)", "(related term)", "(antonym)",
                                                 "(Oberbegriff)"};

// Returns a text without its remarks. Returns an empty string if the text isn't a synonym, or if it can't be
// stored or searched for.
std::string ReadText(std::string text) {
  for (const std::string_view remark : kExcludedRemarks) {
    if (text.find(remark) != text.npos) return {};
  }
  for (size_t open; (open = text.find('(')) != text.npos;) {
    const size_t close = text.find(')', open);
    text.erase(open, close == text.npos ? close : close - open + 1);
  }
  std::string clean;
  for (const std::string& word : Split(text, ' ')) clean += (clean.empty() ? "" : " ") + word;
  const std::string stored = platform::FromUtf8(clean);
  if (platform::ToUtf8(stored) != clean || stored.find_first_of("?*\t") != stored.npos) return {};
  if (stored.find("...") != stored.npos) return {};  // only a part of a word
  return stored.substr(0, kMaxText);
}

}  // namespace

void WriteThesaurus(const std::string& path, const std::string& sourcePath) {
  std::map<std::string, std::vector<std::string>> words;
  std::vector<std::string>* texts = nullptr;
  int meanings = 0;
  bool isHeader = true;  // the first line contains the encoding
  ForEachLine(sourcePath, [&](const std::string& line) {
    if (std::exchange(isHeader, false)) return;
    std::vector<std::string> parts = Split(line, '|');
    if (meanings == 0) {
      if (parts.size() != 2) return;
      meanings = std::stoi(parts[1]);
      texts = &words[MakeLexiconKey(ReadText(parts[0]))];
      return;
    }
    --meanings;
    for (size_t i = 1; i < parts.size(); ++i) {
      const std::string text = ReadText(parts[i]);
      if (!text.empty() && std::find(texts->begin(), texts->end(), text) == texts->end())
        texts->push_back(text);
    }
  });
  words.erase("");
  std::map<std::string, std::string> lines;
  for (const auto& [word, list] : words) {
    std::string line;
    for (const std::string& text : list) {
      if (MakeLexiconKey(text) != word) line += "\t" + text;
    }
    if (!line.empty()) lines[word] = line;
  }
  WriteLines(path, lines);
}

}  // namespace language::maker
