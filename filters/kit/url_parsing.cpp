#include "filters/kit/url_parsing.h"

#include <algorithm>

#include "common/ascii_case.h"

namespace flt {

std::string WithoutPassword(std::string url) {
  const size_t scheme = url.find("://");
  const size_t start = scheme == std::string::npos ? 0 : scheme + 3;
  const std::string authority = url.substr(start, url.find_first_of("/?#", start) - start);
  const size_t at = authority.rfind('@'), colon = authority.find(':');
  if (at != std::string::npos && colon < at && !url.starts_with("mailto:"))
    url.erase(start + colon, at - colon);
  return url;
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
