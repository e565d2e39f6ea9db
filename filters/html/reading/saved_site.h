// Pages that were saved from a server name others from its root, as in "/guide/install.html". On disk that is
// the folder from which most such names lead to files, and of several the highest.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "filters/html/web/url.h"
#include "filters/kit/messages.h"

namespace html {

class SavedSite {
 public:
  // Nothing is looked for outside of the folders of these pages.
  SavedSite(const flt::Messages& messages, const std::vector<Url>& pages);

  // What a page names from the root. Must come before it is looked for.
  void AddReferences(const Url& page, const std::set<std::string>& references);
  // `named`: as it would be if the root were that of the disk. None is logged, once.
  std::optional<Url> Find(const Url& page, const Url& namedAddress);

 private:
  bool IsInside(const Url& address) const;

  const flt::Messages& messages_;
  std::vector<std::string> folders_;
  std::map<std::string, size_t> foundFileCounts_;  // how many files lead on from a folder
  std::set<std::string> known_, missing_;
};

}  // namespace html
