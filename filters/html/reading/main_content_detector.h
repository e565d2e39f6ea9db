// Finds the parts of a page that don't belong to its content, such as menus and buttons. Also collects what
// else must be known about the page before its first word is written, such as its anchors.
#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "filters/html/syntax/tokenizer.h"

namespace html {

class MainContentDetector {
 public:
  enum Part : uint8_t {
    kText,
    kLayout,  // the tag of a table that is used only for the layout of the page
    kMenu,    // navigation between pages, or a search box
    kHidden,  // invisible in a browser, or not text, such as a button
  };

  explicit MainContentDetector(std::string_view page);

  // Returns the part to which a token belongs. Tokens are counted from 0, as `VisibleTokens` returns them.
  // The start and end tags of a hidden element belong to `kHidden`, like its content. In contrast, the tags
  // around a menu or button are treated as text. If the page has become longer since it was scanned, the
  // additional tokens are also treated as text.
  Part GetPart(size_t tokenIndex) const { return tokenIndex < parts_.size() ? parts_[tokenIndex] : kText; }
  // Returns the text to add before a token so that a formula keeps its meaning (see `MathmlToTextConverter`).
  std::string_view GetAddedText(size_t tokenIndex) const;
  // Returns the name of the tab whose text begins with this token, or an empty string.
  std::string_view GetTabName(size_t tokenIndex) const;
  bool HasLayout() const;
  // Returns the checksums of the anchor names, and removes them from this object.
  std::unordered_set<uint64_t> TakeAnchorChecksums() { return std::exchange(anchorChecksums_, {}); }
  // Returns the addresses in the page that are relative to the root of the server, and removes them from this
  // object.
  std::set<std::string> TakeRootReferences() { return std::exchange(rootReferences_, {}); }

 private:
  std::vector<Part> parts_;
  std::unordered_map<size_t, std::string> addedTexts_, tabNames_;
  std::unordered_set<uint64_t> anchorChecksums_;
  std::set<std::string> rootReferences_;
};

// Returns the anchor names that the tag defines.
std::vector<std::string> GetAnchorNames(const Token& tag);

}  // namespace html
