/*
 * Finds a word by binary search directly in the file's text, without an index. The search halves
 * the text by bytes and then moves back to the start of a line. It relies on lines sorted by the
 * byte values of words that are already in the form MakeLexiconKey returns.
 */
#include "language/dictionary/word_form_and_synonym_file.h"

namespace language {

std::string MakeLexiconKey(std::string_view word) {
  std::string key(word);
  for (char& c : key) {
    const auto code = static_cast<uint8_t>(c);
    // 0xD7 is the multiplication sign, which has no lowercase form.
    const bool isCapital = (code >= 'A' && code <= 'Z') || (code >= 0xC0 && code <= 0xDE && code != 0xD7);
    if (isCapital) {
      c = static_cast<char>(code + 32);
    } else if (code == 0x8A || code == 0x8C || code == 0x8E) {  // S and Z with caron, OE
      c = static_cast<char>(code + 16);
    } else if (code == 0x9F) {  // Y with diaeresis
      c = static_cast<char>(0xFF);
    }
  }
  return key;
}

std::vector<std::string_view> WordFormAndSynonymFile::Find(std::string_view word) const {
  const std::string key = MakeLexiconKey(word);
  std::string_view lines = file_.Text();
  while (!lines.empty()) {
    // Take "an", tab, "x", newline, "be", tab, "y", newline: the middle is 4, a newline, so "be"
    // is compared first. For the key "an", the 5 bytes before it remain.
    const size_t before = lines.rfind('\n', (lines.size() - 1) / 2);
    const size_t start = before == lines.npos ? 0 : before + 1;
    const std::string_view line = lines.substr(start, lines.find('\n', start) - start);
    const size_t tab = line.find('\t');
    const int order = key.compare(line.substr(0, tab));
    if (order < 0) {
      lines = lines.substr(0, start);
    } else if (order > 0) {
      lines.remove_prefix(std::min(start + line.size() + 1, lines.size()));
    } else {
      std::vector<std::string_view> texts;
      // Empty texts are kept, so the position of a text in its line still tells its meaning.
      for (size_t at = tab; at != line.npos;) {
        const size_t next = line.find('\t', at + 1);
        texts.push_back(line.substr(at + 1, next == line.npos ? next : next - at - 1));
        at = next;
      }
      return texts;
    }
  }
  return {};
}

}  // namespace language
