// Code that the two query components share. Each component defines `kThisComponent` and the exported
// functions that differ between them.
#pragma once

#include <vector>

#include "query/component.h"
#include "query/localized_keywords.h"

struct tagQUERYCOMPONENT {
  query::LocalizedKeywords vocabulary;
  // True if the infobase is older than version 4. The engine for such infobases reads queries as the user
  // typed them.
  bool isServerSyntax = false;
};

namespace query {

struct ComponentIdentity {
  std::string_view registeredName, file;
  uint32_t nameText, descriptionText;
};
extern const ComponentIdentity kThisComponent;

// Runs the body of an exported function. Exceptions must not leave the library, so they become QUERY_FAILED.
template <typename Work>
int32_t RunApiCall(Work work) noexcept {
  try {
    return work();
  } catch (...) {
    return QUERY_FAILED;
  }
}

inline std::string_view ToStringView(const char* text) {
  return text ? text : "";
}

// Copies as much as fits, followed by a zero byte. Returns `result` if all of the text fits, otherwise
// QUERY_BUFFER_TOO_SMALL.
int32_t CopyToBuffer(std::string_view text, char* buffer, size_t size, int32_t result = QUERY_OK);

// Returns the options at the beginning of a string such as "[selected][maxhits,50]", without their brackets.
std::vector<std::string_view> ParseOptions(const char* options);

constexpr std::string_view kOlderStoredForm = "client,31";

}  // namespace query
