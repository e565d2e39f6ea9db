// Numbered messages, and the values that are inserted into them.
#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace common {

// A value that replaces a placeholder in a message, such as "%1!s!" or "%2!lu!".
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

// Replaces the placeholders "%1" to "%99", which may be followed by a format such as "!08lx!". Also replaces
// "%n" (new line), "%r" (carriage return), "%t" (tab) and "%b" (blank). "%0" ends the text. Before any other
// character, such as in "%%", the first "%" is removed. Never fails.
std::string FormatText(std::string_view format, std::span<const Insert> inserts);

// Formats values in the same way as printf. Supports %s, %c, %d, %i, %u, %x, %X, %g and %%, with widths and
// the modifier "l". Integers have 32 bits, or 64 bits with "ll". The format can safely be taken from a file:
// if a placeholder has no value of a matching type, nothing is written, and values are never interpreted as
// formats.
std::string FormatPrintf(std::string_view format, std::span<const Insert> inserts);
inline std::string FormatPrintf(std::string_view format, std::initializer_list<Insert> inserts) {
  return FormatPrintf(format, std::span(inserts.begin(), inserts.size()));
}
// Returns one value for each placeholder in a printf format: true if the placeholder requires a string, and
// false if it requires a number. This shows how to interpret values whose type isn't known otherwise.
std::vector<bool> FindStringPlaceholders(std::string_view format);

// Returns a numbered message in the language of this process, or in US English if there is no translation.
// Returns an empty string if the number is unknown.
std::string GetMessageText(uint32_t id);

}  // namespace common
