// The first pass over a page. It queues the documents that the page links to, and collects what must be known
// before the page is converted.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "filters/html/reading/anchors.h"
#include "filters/html/reading/main_content_detector.h"

namespace html {

struct Run;

struct PagePrescan {
  MainContentDetector survey;
  Anchors anchors;
  std::string redirectTarget = {};  // target of the page's automatic redirect; empty if there is none
  bool hasText = false, hasScripts = false;
  // The number of items in each list that is numbered in descending order, by the index of its first token.
  std::unordered_map<size_t, int32_t> reversedLists = {};
};

// Queues the targets of links and frames in the order in which they appear. This includes links in menus,
// even if the menus aren't imported or are drawn by a script. `page` is encoded in UTF-8.
PagePrescan ScanPage(Run& run, CUrl& document, std::string_view page);

}  // namespace html
