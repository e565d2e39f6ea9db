// The character names that HTML 5 has added to those of HTML 4.
#pragma once

#include <string_view>

namespace html {

struct Html5Entity {
  std::string_view name;
  char32_t code;
  char32_t second = 0;  // only for names that stand for two characters, otherwise 0
};

// Returns null if the name is unknown.
const Html5Entity* FindHtml5Entity(std::string_view name);

}  // namespace html
