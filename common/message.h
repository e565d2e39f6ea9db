// Numbered message texts and their inserts.
#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

namespace common {

// One value that a message names as "%1!s!", "%2!lu!" and so on.
class Insert {
 public:
  Insert(std::string_view text) : text_(text), isText_(true) {}
  Insert(const std::string& text) : text_(text), isText_(true) {}
  Insert(const char* text) : text_(text ? text : ""), isText_(true) {}
  template <std::integral T>
  Insert(T number) : number_(static_cast<int64_t>(number)) {}

  bool IsText() const { return isText_; }
  std::string_view Text() const { return text_; }
  int64_t Number() const { return number_; }

 private:
  std::string_view text_;
  int64_t number_ = 0;
  bool isText_ = false;
};

// Fills "%1" to "%99" with their optional "!spec!", "%%", "%n", "%0" and the other escapes. Never fails.
std::string FormatText(std::string_view format, std::span<const Insert> inserts);

// The text of a numbered message in the process's language, else in US English. Empty when unknown.
std::string GetMessageText(uint32_t id);

}  // namespace common
