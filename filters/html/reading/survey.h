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

class PageSurvey {
 public:
  enum Part : uint8_t {
    kText,
    kLayout,  // the tag of a table that only arranges the page
    kMenu,    // it leads from page to page, or searches them
    kHidden,  // a reader does not see it, or it is no text, such as a button
  };

  explicit PageSurvey(std::string_view page);

  // Of a token, as VisibleTokens counts them from 0. What stands in a menu or a button is left out, of what
  // is hidden also its own tags.
  Part GetPart(size_t tokenIndex) const { return parts_[tokenIndex]; }
  bool HasLayout() const;
  // The checksums of the names.
  const std::unordered_set<uint64_t>& GetAnchorChecksums() const { return anchorChecksums_; }
  // What the page names from the root of its server.
  const std::set<std::string>& GetRootReferences() const { return rootReferences_; }

 private:
  std::vector<Part> parts_;
  std::unordered_set<uint64_t> anchorChecksums_;
  std::set<std::string> rootReferences_;
};

// The names that the tag gives to the place where it stands.
std::vector<std::string> GetAnchorNames(const Token& tag);

}  // namespace html
