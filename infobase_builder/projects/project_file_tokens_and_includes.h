// Parsing functions that the readers of both kinds of project files share
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace infobase_builder {

constexpr std::string_view kWhiteSpace = " \t\r\n\v\f", kLineEnds = "\r\n";

// These functions remove characters from the beginning of `text`. The last two return the removed part.
void SkipWhiteSpace(std::string_view& text);
std::string_view CopyTillEOL(std::string_view& text);
std::string_view CopyTillWhiteSpace(std::string_view& text);

// Reports whether an item is an option such as "-x" or "/x", and not a path such as "/home/a.tmf". An item
// that begins with "/" is a path if it meets three conditions: The second character is neither "/" nor white
// space, the third one isn't white space, and another "/" follows.
bool IsOption(std::string_view item);

// Reads project files that include other project files.
class Includes {
 public:
  // Reads a file and passes its text to `parse`. Returns false if `parse` does, if the file can't be read,
  // isn't a text file or is already being read, or if there are too many files. Relative names are relative
  // to the folder that `GetFolder` returns.
  bool Read(std::string_view name, const std::function<bool(std::string_view text)>& parse);
  // Returns the folder of the file that is currently being read.
  std::string GetFolder() const;

 private:
  std::vector<std::string> paths_;
  size_t count_ = 0;  // number of all files that were read
};

}  // namespace infobase_builder
