// The to-fix list: a text file with the names that need to be fixed, especially the missing targets of links.
// Publishers can process it with their own tools. For example:
//
//   (empty line)
//   [External Jump Links, "other.tav"]
//   "Destination"
#pragma once

#include <string>
#include <string_view>
#include <utility>

namespace validate {

class ToFix {
 public:
  // Begins a new section. If no name is added to it, the section is left out.
  void NewSection(std::string_view title, std::string_view infobase = {}) {
    head_ = "\r\n[" + std::string(title) + (infobase.empty() ? "" : ", " + QuoteName(infobase)) + "]\r\n";
  }
  void ListName(std::string_view name) { text_ += std::exchange(head_, {}) + QuoteName(name) + "\r\n"; }
  const std::string& GetText() const { return text_; }

 private:
  static std::string QuoteName(std::string_view name) { return '"' + std::string(name) + '"'; }

  std::string head_, text_;
};

}  // namespace validate
