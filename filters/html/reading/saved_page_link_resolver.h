// Pages that were saved from a web server contain addresses relative to the root of the server, such as
// "/guide/install.html". On disk, the root is assumed to be the folder in which most of these addresses lead
// to existing files. If there are several such folders, the highest one is used.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "filters/html/web/url.h"
#include "filters/kit/messages.h"

namespace html {

// Chrome and Edge save links to anchors on the same page with the complete original address of the page,
// which is also in a comment. Removes this address from the links, so that they lead to the saved page:
//
//   <!-- saved from url=(0026)https://example.org/a.html --> ... <a href="https://example.org/a.html#end">
//
// `page` is encoded in UTF-8.
std::string ShortenLinksWithinSavedPage(std::string page);

// The folders of saved pages, including all their subfolders.
class SavedPageFolders {
 public:
  SavedPageFolders() = default;
  // `pages` can also contain folders, which stand for their index pages.
  explicit SavedPageFolders(const std::vector<Url>& pages);

  bool Contain(const Url& address) const;

 private:
  std::vector<std::string> outermost_;  // sorted; ends with a slash; contains no folder within another one
};

class SavedPageLinkResolver {
 public:
  // Files are searched for only in the folder of `startPage` and in `sourceFolders`, which must outlive this
  // object.
  SavedPageLinkResolver(const flt::Messages& messages, const Url& startPage,
                        const SavedPageFolders& sourceFolders)
      : messages_(messages), startFolder_({startPage}), sourceFolders_(sourceFolders) {}

  // Adds the root-relative addresses that a page contains. Call this before `Find`.
  void AddReferences(const Url& page, const std::set<std::string>& references);
  // Returns the address of the file to which a root-relative address on `page` leads. Doesn't check whether
  // the file exists. `namedAddress` is the root-relative address, resolved as if the root of the disk were
  // the root of the server. Returns nullopt if the root is unknown, or if the file would be outside the
  // folders of `pages`. If `logsMissing` is set, each address for which nullopt is returned is logged once.
  std::optional<Url> Find(const Url& page, const Url& namedAddress, bool logsMissing);

 private:
  bool IsInSavedFolders(const Url& address) const {
    return startFolder_.Contain(address) || sourceFolders_.Contain(address);
  }

  const flt::Messages& messages_;
  const SavedPageFolders startFolder_;
  const SavedPageFolders& sourceFolders_;
  // For each folder that could be the root, the number of addresses that would lead to existing files.
  std::map<std::string, size_t> foundFileCounts_;
  std::set<std::string> known_, missing_;
};

}  // namespace html
