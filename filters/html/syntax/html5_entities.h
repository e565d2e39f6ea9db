// The character names that HTML 5 has added to those of HTML 4.
#pragma once

#include <string_view>

namespace html {

struct Html5Entity {
  std::string_view name;
  char32_t code;
  char32_t second = 0;  // the second character of a name that stands for two; otherwise 0
};

// Returns null if the name is unknown.
const Html5Entity* FindHtml5Entity(std::string_view name);

}  // namespace html
