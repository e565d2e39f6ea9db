// The to-fix list: a text file of the names that links miss, for the producer's own tools.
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
  // A section that gets no name leaves no trace.
  void NewSection(std::string_view title, std::string_view infobase = {}) {
    head_ = "\r\n[" + std::string(title) + (infobase.empty() ? "" : ", " + Quoted(infobase)) + "]\r\n";
  }
  void ListName(std::string_view name) { text_ += std::exchange(head_, {}) + Quoted(name) + "\r\n"; }
  const std::string& GetText() const { return text_; }

 private:
  static std::string Quoted(std::string_view name) { return '"' + std::string(name) + '"'; }

  std::string head_, text_;
};

}  // namespace validate
