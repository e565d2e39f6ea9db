#include "filters/html/reading/saved_page_link_resolver.h"

#include <algorithm>
#include <filesystem>

#include "filters/html/html.enu.h"
#include "filters/html/syntax/character_classes.h"

namespace html {
namespace {

// Returns the paths of the folders that contain the page, without a slash at the end, the highest folder
// first. Only the innermost 20 are included, because every address in a page is looked up in each of these
// folders.
std::vector<std::string> FoldersAround(const Url& page) {
  constexpr size_t kMost = 20;
  std::vector<std::string> folders;
  for (size_t end = page.path.rfind('/'); end != page.path.npos && folders.size() < kMost;
       end = end ? page.path.rfind('/', end - 1) : page.path.npos)
    folders.push_back(page.path.substr(0, end));
  std::ranges::reverse(folders);
  return folders;
}

Url PrependRoot(const std::string& root, Url named) {
  named.path.insert(0, root);
  return named;
}

bool IsFile(const Url& address) {
  std::error_code error;
  const std::filesystem::path path = address.GetLocalPath();
  return std::filesystem::is_regular_file(path, error) ||
         std::filesystem::is_regular_file(path / "index.html", error);
}

// Returns the address from which a browser saved the page, in the form in which it appears in attributes.
// Returns an empty string if there is none.
std::string FindOriginalAddress(std::string_view page) {
  constexpr size_t kMaxStart = 1024;  // Only a doctype precedes the comment.
  constexpr std::string_view kMark = "<!-- saved from url=(";
  const size_t comment = page.substr(0, kMaxStart).find(kMark);
  if (comment == page.npos) return {};
  page.remove_prefix(comment + kMark.size());
  TakeUntil(page, ")");
  std::string address(TakeUntil(page, "# \t\r\n>"));
  // A comment can't contain "--", so every second hyphen is encoded.
  for (size_t at = 0; (at = address.find("-%2D", at)) != address.npos; ++at) address.replace(at, 4, "--");
  for (size_t at = 0; (at = address.find('&', at)) != address.npos; ++at) address.insert(at + 1, "amp;");
  return address;
}

}  // namespace

std::string ShortenLinksWithinSavedPage(std::string page) {
  const std::string address = FindOriginalAddress(page);
  if (address.empty()) return page;
  const std::string link = "href=\"" + address + '#';
  std::string shortened;
  size_t copied = 0;
  for (size_t at; (at = page.find(link, copied)) != page.npos; copied = at + link.size())
    shortened.append(page, copied, at - copied) += "href=\"#";
  return copied == 0 ? page : shortened.append(page, copied);
}

SavedPageFolders::SavedPageFolders(const std::vector<Url>& pages) {
  std::set<std::string> folders;
  for (const Url& page : pages) {
    std::error_code error;
    const bool isFolder = page.IsFile() && std::filesystem::is_directory(page.GetLocalPath(), error);
    if (isFolder)
      folders.insert(page.path + '/');
    else if (page.IsFile())
      folders.insert(page.path.substr(0, page.path.rfind('/') + 1));
  }
  // In this order, subfolders directly follow the folder that contains them.
  for (const std::string& folder : folders)
    if (outermost_.empty() || !folder.starts_with(outermost_.back())) outermost_.push_back(folder);
}

bool SavedPageFolders::Contain(const Url& address) const {
  const auto next = std::ranges::upper_bound(outermost_, address.path);
  return next != outermost_.begin() && address.path.starts_with(*std::prev(next));
}

void SavedPageLinkResolver::AddReferences(const Url& page, const std::set<std::string>& references) {
  if (!page.IsFile() || references.empty()) return;
  const std::vector<std::string> roots = FoldersAround(page);
  for (const std::string& reference : references) {
    const std::optional<Url> named = page.Resolve(reference);
    if (!named || !known_.insert(roots.back() + '?' + named->path).second) continue;
    for (const std::string& root : roots)
      if (const Url address = PrependRoot(root, *named); IsInSavedFolders(address) && IsFile(address))
        ++foundFileCounts_[root];
  }
}

std::optional<Url> SavedPageLinkResolver::Find(const Url& page, const Url& namedAddress, bool logsMissing) {
  const std::vector<std::string> roots = FoldersAround(page);
  const auto count = [&](const std::string& root) {
    const auto found = foundFileCounts_.find(root);
    return found == foundFileCounts_.end() ? 0 : found->second;
  };
  const std::string& root = *std::ranges::max_element(roots, {}, count);
  Url address = PrependRoot(root, namedAddress);
  if (count(root) > 0 && IsInSavedFolders(address)) return address;
  if (logsMissing && missing_.insert(namedAddress.path).second)
    messages_.FltLogMessage(msg::kNotInFolder, {namedAddress.path});
  return std::nullopt;
}

}  // namespace html
