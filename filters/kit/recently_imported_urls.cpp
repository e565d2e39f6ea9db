#include "filters/kit/recently_imported_urls.h"

#include <algorithm>

#include "common/ascii_case.h"
#include "filters/kit/option_string.h"

namespace flt {
namespace {

constexpr std::string_view kHistory = "Options\\URLHistory";

int64_t HistoryCount(const uikit::Key& filter) {
  return filter.GetSubkey(kOptionsBlock).ReadNumber("HistoryCount").value_or(0);
}

}  // namespace

std::string WithoutPassword(std::string url) {
  const size_t scheme = url.find("://");
  const size_t start = scheme == std::string::npos ? 0 : scheme + 3;
  const std::string authority = url.substr(start, url.find_first_of("/?#", start) - start);
  const size_t at = authority.rfind('@'), colon = authority.find(':');
  if (at != std::string::npos && colon < at && !url.starts_with("mailto:"))
    url.erase(start + colon, at - colon);
  return url;
}

std::vector<std::string> ReadUrlHistory(const uikit::Key& filter) {
  OptionEntries entries = filter.GetSubkey(kHistory).GetValues();
  std::ranges::stable_sort(entries, {},
                           [](const OptionEntry& entry) { return ParseLeadingNumber(entry.name); });
  std::vector<std::string> urls;
  for (OptionEntry& entry : entries) {
    if (!entry.text.empty()) urls.push_back(std::move(entry.text));
  }
  return urls;
}

bool WriteUrlHistory(const uikit::Key& filter, const std::vector<std::string>& urls) {
  const int64_t count = std::min(HistoryCount(filter), std::ssize(urls));
  uikit::KeyBatch batch;
  const uikit::Key key = filter.InBatch(batch);
  key.Delete(kHistory);
  for (int64_t i = 0; i < count; ++i)
    key.GetSubkey(kHistory).Write(std::to_string(i + 1), WithoutPassword(urls[i]));
  return batch.Commit();
}

bool AddToUrlHistory(const uikit::Key& filter, const std::vector<std::string>& urls) {
  if (HistoryCount(filter) < 1) return true;
  std::vector<std::string> history = ReadUrlHistory(filter);
  for (const std::string& typed : urls) {
    const std::string url = WithoutPassword(typed);
    std::erase(history, url);
    history.insert(history.begin(), url);
  }
  return WriteUrlHistory(filter, history);
}

std::vector<std::string> SplitUrls(std::string_view text) {
  std::vector<std::string> urls;
  for (size_t start; (start = text.find_first_not_of(" \"")) != std::string_view::npos;) {
    urls.emplace_back(text.substr(start, text.find('"', start) - start));
    text.remove_prefix(start + urls.back().size());
  }
  return urls;
}

std::string AddMissingScheme(const std::string& url) {
  if (url.starts_with('~') || url.starts_with('.')) return url;  // a relative path
  const size_t end = std::min(url.find_first_of(":/?#"), url.size());
  const bool hasPort =
      url.substr(end).starts_with(':') && end + 1 < url.size() && url[end + 1] >= '0' && url[end + 1] <= '9';
  return end > 0 && (url[end] != ':' || hasPort) ? "https://" + url : url;
}

bool IsWellFormedUrl(std::string_view url) {
  // Accept absolute paths, because users may have copied them from another program.
  if (url.starts_with('/')) return true;
  const std::string scheme = common::ToAsciiLower(url.substr(0, url.find(':')));
  if (scheme.size() == url.size() || scheme.empty() || scheme[0] < 'a' ||
      scheme.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789+-.") != std::string::npos) {
    return false;
  }
  if (scheme != "http" && scheme != "https" && scheme != "ftp") return true;
  url.remove_prefix(scheme.size());
  if (!url.starts_with("://")) return false;
  std::string_view host = url.substr(3, url.find_first_of("/?#", 3) - 3);
  host.remove_prefix(host.rfind('@') + 1);
  return !host.empty() && host[0] != ':' && host.find(' ') == std::string_view::npos;
}

}  // namespace flt
