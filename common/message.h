// Numbered message texts and their inserts.
#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace common {

// One value that a message names as "%1!s!", "%2!lu!" and so on.
class Insert {
 public:
  Insert(std::string_view text) : text_(text), isText_(true) {}
  Insert(const std::string& text) : text_(text), isText_(true) {}
  Insert(const char* text) : text_(text ? text : ""), isText_(true) {}
  template <std::integral T>
  Insert(T number) : number_(static_cast<int64_t>(number)) {}
  Insert(double number) : real_(number), isReal_(true) {}

  bool IsText() const { return isText_; }
  bool IsReal() const { return isReal_; }
  double Real() const { return isReal_ ? real_ : static_cast<double>(number_); }
  std::string_view Text() const { return text_; }
  int64_t Number() const { return number_; }

 private:
  std::string_view text_;
  int64_t number_ = 0;
  double real_ = 0;
  bool isText_ = false, isReal_ = false;
};

// Fills "%1" to "%99" with their optional "!spec!", "%%", "%n", "%0" and the other escapes. Never fails.
std::string FormatText(std::string_view format, std::span<const Insert> inserts);

// Fills %s, %c, %d, %i, %u, %x, %X and %g, with widths and "l", and %%, from the inserts in their order.
// Whole numbers have 32 bits, with "ll" 64. An insert is never read as a format; a placeholder without a
// fitting one writes nothing.
std::string FormatPrintf(std::string_view format, std::span<const Insert> inserts);
inline std::string FormatPrintf(std::string_view format, std::initializer_list<Insert> inserts) {
  return FormatPrintf(format, std::span(inserts.begin(), inserts.size()));
}
// For each placeholder of such a format, whether it takes a text: for inserts that come as bare words.
std::vector<bool> FindStringPlaceholders(std::string_view format);

// The text of a numbered message in the process's language, else in US English. Empty when unknown.
std::string GetMessageText(uint32_t id);

}  // namespace common
