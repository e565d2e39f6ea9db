// Copies the options that clients pass to the engine.
#pragma once

#include <algorithm>
#include <cstring>
#include <string>

#include "engine/srv_records.h"

namespace engine {

// Copies only as many bytes as the client has specified in `size`. All other members are set to zero. The
// strings in the copy always end with a zero, even if the client's strings don't.
template <class Options>
Options CopyOptions(const Options* source) {
  Options options{};
  if (source) std::memcpy(&options, source, std::min<size_t>(source->size, sizeof options));
  options.size = sizeof options;
  options.passPhrase[sizeof options.passPhrase - 1] = 0;
  if constexpr (requires { options.language; }) options.language[sizeof options.language - 1] = 0;
  return options;
}

// Returns the path in a locator. If the locator begins with a prefix in angle brackets, the path is the rest
// of it.
inline std::string GetLocatorPath(const char* locator) {
  const std::string text = locator ? locator : "";
  if (!text.starts_with('<')) return text;
  const size_t end = text.find('>');
  return end == std::string::npos ? std::string() : text.substr(end + 1);
}

}  // namespace engine
