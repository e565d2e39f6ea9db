// The option records of callers, safe to read.
#pragma once

#include <algorithm>
#include <cstring>
#include <string>

#include "engine/srv_records.h"

namespace engine {

// At most what the caller says he gives; what is missing is zero, and every text ends in its field.
template <class Options>
Options CopyOptions(const Options* source) {
  Options options{};
  if (source) std::memcpy(&options, source, std::min<size_t>(source->size, sizeof options));
  options.size = sizeof options;
  options.passPhrase[sizeof options.passPhrase - 1] = 0;
  if constexpr (requires { options.language; }) options.language[sizeof options.language - 1] = 0;
  return options;
}

// What follows the locator's prefix in angle brackets.
inline std::string GetLocatorPath(const char* locator) {
  const std::string text = locator ? locator : "";
  if (!text.starts_with('<')) return text;
  const size_t end = text.find('>');
  return end == std::string::npos ? std::string() : text.substr(end + 1);
}

}  // namespace engine
