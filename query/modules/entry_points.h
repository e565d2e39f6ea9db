// What the two components share. Each defines `kThisComponent`, and the entry points in which they differ.
#pragma once

#include <vector>

#include "query/component.h"
#include "query/vocabulary.h"

struct tagQUERYCOMPONENT {
  query::Vocabulary vocabulary;
  bool isServerSyntax = false;  // the engine reads the typed text
};

namespace query {

struct ComponentIdentity {
  std::string_view registeredName, file;
  uint32_t nameText, descriptionText;
};
extern const ComponentIdentity kThisComponent;

// The frame of every entry point.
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

// Copies what fits, with a zero behind it. Gives `result` when that was all.
int32_t CopyToBuffer(std::string_view text, char* buffer, size_t size, int32_t result = QUERY_OK);

// What stands in the brackets at the beginning of an options text.
std::vector<std::string_view> ParseOptions(const char* options);

constexpr std::string_view kOlderStoredForm = "client,31";

}  // namespace query
