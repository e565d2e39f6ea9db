// What must be known of a page before its first word is written: its places, and the parts that are no text.
#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "filters/html/syntax/tokenizer.h"

namespace html {

class Survey {
 public:
  enum Part : uint8_t {
    kText,
    kLayout,  // the tag of a table that only arranges the page
    kMenu,    // it leads from page to page, or searches them
    kHidden,  // a reader does not see it, or it is no text, such as a button
  };

  explicit Survey(std::string_view page);

  // Of a token, as VisibleTokens counts them from 0. What stands in a menu or a button is left out, of what
  // is hidden also its own tags.
  Part PartOf(size_t token) const { return parts_[token]; }
  bool HasLayout() const;
  // The checksums of the names.
  const std::unordered_set<uint64_t>& GetPlaces() const { return places_; }
  // What the page names from the root of its server.
  const std::set<std::string>& GetNamedFromRoot() const { return namedFromRoot_; }

 private:
  std::vector<Part> parts_;
  std::unordered_set<uint64_t> places_;
  std::set<std::string> namedFromRoot_;
};

// The names that the tag gives to the place where it stands.
std::vector<std::string> PlacesOf(const Token& tag);

}  // namespace html
