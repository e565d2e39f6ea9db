// What the readers of both kinds of project file share.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace production {

constexpr std::string_view kWhiteSpace = " \t\r\n\v\f", kLineEnds = "\r\n";

// These take something off the front of the text.
void SkipWhiteSpace(std::string_view& text);
std::string_view CopyTillEOL(std::string_view& text);
std::string_view CopyTillWhiteSpace(std::string_view& text);

// "-x" and "/x" do, but not "/home/a.tmf": a path has neither "/" nor white space as its second character, no
// white space as its third, and another "/".
bool IsOption(std::string_view item);

// The files that are being read, one inside the other.
class Includes {
 public:
  // Hands the file's text to `parse` and answers what that does. False too when the file can't be read, is no
  // text, or is being read already, and when there are too many. A relative name starts at `GetFolder`.
  bool Read(std::string_view name, const std::function<bool(std::string_view text)>& parse);
  // Of the innermost file.
  std::string GetFolder() const;

 private:
  std::vector<std::string> paths_;
  size_t count_ = 0;  // of all that were read
};

}  // namespace production
