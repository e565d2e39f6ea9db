/*
 * Reads and writes the line-based text files from which dictionaries are made. WriteStems turns
 * each stem into tab-separated text and passes it to WriteLines, which replaces the target only
 * after everything is written.
 */
#include "language/dictionary/maker/dictionary_file_writer.h"

#include <filesystem>
#include <stdexcept>

namespace language::maker {

void WriteLines(const std::string& path, const std::map<std::string, std::string>& lines) {
  const std::string newPath = path + ".new";  // don't overwrite the old file, because a running program may
                                              // still use it
  std::ofstream file(newPath, std::ios::binary);
  for (const auto& [word, texts] : lines) file << word << texts << '\n';
  // Closing flushes the buffer, so the check below also catches late write errors. The exception
  // then leaves the old file unchanged.
  file.close();
  if (!file) throw std::runtime_error("can't write " + path);
  std::filesystem::rename(newPath, path);
}

void ForEachLine(const std::string& path, const std::function<void(const std::string& line)>& callback) {
  std::ifstream file(path);
  if (!file) throw std::runtime_error("can't read " + path);
  for (std::string line; std::getline(file, line);) callback(line);
}

std::vector<std::string> Split(const std::string& text, char separator) {
  std::vector<std::string> parts;
  // Empty parts are dropped: "a  b" split at spaces gives "a" and "b".
  for (size_t at = 0; at <= text.size();) {
    const size_t end = std::min(text.find(separator, at), text.size());
    if (end > at) parts.push_back(text.substr(at, end - at));
    at = end + 1;
  }
  return parts;
}

void WriteStems(const std::string& path, const Stems& stems) {
  std::map<std::string, std::string> lines;
  for (const auto& [word, stem] : stems) {
    std::string& texts = lines[word];
    // The tab is written even for an empty root, so the first field is always the root and forms
    // start at the second.
    texts = "\t" + stem.root;
    for (const std::string& form : stem.forms) texts += "\t" + form;
  }
  WriteLines(path, lines);
}

}  // namespace language::maker
