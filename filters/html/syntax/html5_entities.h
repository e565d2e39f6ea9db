// The names that HTML 5 has added to those of HTML 4 for characters.
#pragma once

#include <string_view>

namespace html {

struct Html5Entity {
  std::string_view name;
  char32_t code;
  char32_t second = 0;  // of those that are written as two
};

// Null for any other.
const Html5Entity* FindHtml5Entity(std::string_view name);

}  // namespace html
