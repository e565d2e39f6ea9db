/*
 * Turns written addresses into `Url` values, and these into text, keys and local paths. `Parse`
 * and `Resolve` first cut the text apart with `Split` and then pass the parts to `Normalize`,
 * which unifies the spelling or rejects the address. The keys can be compared as plain text only
 * because of this step. `FromFilePath` takes a shorter way and encodes the path itself.
 */
#include "filters/html/web/url.h"

#include <algorithm>
#include <filesystem>
#include <vector>

#include "filters/html/syntax/character_classes.h"

namespace html {
namespace {

// This table also decides which schemes can be retrieved, see `CanBeRetrieved`.
constexpr std::pair<std::string_view, std::string_view> kDefaultPorts[] = {
    {"http", "80"}, {"https", "443"}, {"ftp", "21"}, {"gopher", "70"}, {"file", ""}};
// The question mark is missing on purpose: in a file name it must be encoded, or it would start
// the query. `NormalizeEscapes` permits it separately.
constexpr std::string_view kUnreserved = "-._~", kDelimiters = "!$&'()*+,;=:@/";

// Returns a pointer, so that an unknown scheme (null) differs from a known scheme with an empty
// port.
const std::string_view* FindDefaultPort(std::string_view scheme) {
  for (const auto& [known, port] : kDefaultPorts)
    if (known == scheme) return &port;
  return nullptr;
}

bool IsAmong(char c, std::string_view others) {
  return IsAsciiAlphanumeric(c) || others.find(c) != others.npos;
}

void AppendEscape(char c, std::string* text) {
  // The cast matters for bytes above 127: a negative `char` would give a negative index.
  constexpr char kDigits[] = "0123456789ABCDEF";
  *text += {'%', kDigits[static_cast<uint8_t>(c) >> 4], kDigits[c & 15]};
}

std::optional<char> ReadEscape(std::string_view text) {
  if (text.size() < 3 || text[0] != '%' || HexValue(text[1]) < 0 || HexValue(text[2]) < 0)
    return std::nullopt;
  return static_cast<char>(HexValue(text[1]) * 16 + HexValue(text[2]));
}

// Makes the percent-encoding uniform: only characters that require it are encoded, and letters and digits
// never are. Delimiters stay as they were written, because servers distinguish between encoded and plain
// delimiters.
std::string NormalizeEscapes(std::string_view text) {
  std::string normalized;
  for (size_t i = 0; i < text.size(); ++i) {
    const std::optional<char> escaped = ReadEscape(text.substr(i));
    const char c = escaped.value_or(text[i]);
    if (escaped) i += 2;
    // Examples: "%7e" becomes "~", "%2f" becomes "%2F", a plain "/" stays, and a "%" without two
    // hexadecimal digits becomes "%25".
    if (IsAmong(c, kUnreserved) || (!escaped && (IsAmong(c, kDelimiters) || c == '?'))) {
      normalized += c;
    } else {
      AppendEscape(c, &normalized);
    }
  }
  return normalized;
}

std::string EncodeFilePath(std::string_view path) {
  std::string encoded;
  for (const char c : path) {
    if (c == '/' && encoded.ends_with('/')) continue;
    if (IsAmong(c, kUnreserved) || IsAmong(c, kDelimiters)) {
      encoded += c;
    } else {
      AppendEscape(c, &encoded);
    }
  }
  return encoded;
}

// Removes the segments "." and "..". The result begins with a slash.
std::string RemoveDotSegments(std::string_view path) {
  // "/a/./b/../c" becomes "/a/c". A ".." at the root has nothing to remove and is dropped. An
  // empty path yields one empty step and thus "/", so an address with or without the final slash
  // of the root has the same key.
  std::vector<std::string_view> steps;
  path.remove_prefix(path.starts_with('/'));
  for (bool isLast = false; !isLast;) {
    isLast = path.find('/') == path.npos;
    const std::string_view step = TakeUntil(path, "/");
    if (step == ".." && !steps.empty()) steps.pop_back();
    if (step != "." && step != "..") {
      steps.push_back(step);
    } else if (isLast) {
      // A final "." or ".." names a folder, so the empty step keeps the slash at the end:
      // "/a/b/.." becomes "/a/".
      steps.emplace_back();
    }
  }
  std::string condensed;
  for (const std::string_view step : steps) (condensed += '/') += step;
  return condensed;
}

// Cuts `text` at the first mark. An empty result means that nothing follows the mark, and nullopt
// that there is no mark.
std::optional<std::string> TakeTail(std::string_view& text, char mark) {
  const size_t at = text.find(mark);
  if (at == text.npos) return std::nullopt;
  const std::string tail(text.substr(at + 1));
  text = text.substr(0, at);
  return tail;
}

void SplitAuthority(std::string_view authority, Url* url) {
  url->hasAuthority = true;
  // Searches from the end, because a password may contain "@": "me:a@b@host:81" has the user "me",
  // the password "a@b" and the host "host".
  if (const size_t at = authority.rfind('@'); at != authority.npos) {
    std::string_view user = authority.substr(0, at);
    url->password = TakeTail(user, ':').value_or("");
    url->user = user;
    authority.remove_prefix(at + 1);
  }
  // The colons in an IPv6 address such as "[::1]" don't introduce a port.
  const size_t colon = authority.ends_with(']') ? authority.npos : authority.rfind(':');
  url->host = authority.substr(0, colon);
  if (colon != authority.npos) url->port = authority.substr(colon + 1);
}

// Splits an address into its parts. Removes line breaks, because long addresses are often wrapped, and
// replaces backslashes, which are common in pages that were written on Windows.
Url Split(std::string_view written) {
  std::string cleaned(Trim(written));
  std::erase_if(cleaned, IsControl);
  Url url;
  const size_t length =
      std::ranges::find_if_not(cleaned, [](char c) { return IsAmong(c, "+-."); }) - cleaned.begin();
  // If `length` is the size of the string, the index is still valid and yields a null character.
  // This also covers an empty address.
  if (cleaned[length] == ':' && IsAsciiLetter(cleaned[0])) {
    url.scheme = common::ToAsciiLower(cleaned.substr(0, length));
    cleaned.erase(0, length + 1);
  }
  std::string_view text = cleaned;
  // The fragment must be taken first, because a "?" after "#" belongs to it.
  url.fragment = TakeTail(text, '#');
  url.query = TakeTail(text, '?');
  // By now, `text` ends before the query and the fragment, so backslashes in these are kept. The
  // replacement works in place, so `text` remains a valid view of `cleaned`.
  if (url.scheme.empty() || url.CanBeRetrieved())
    std::replace(cleaned.data(), cleaned.data() + text.size(), '\\', '/');
  if (text.starts_with("//")) {
    const size_t path = std::min(text.find('/', 2), text.size());
    SplitAuthority(text.substr(2, path - 2), &url);
    text.remove_prefix(path);
  }
  url.path = text;
  return url;
}

std::optional<Url> Normalize(Url url) {
  if (url.scheme.empty()) return std::nullopt;
  if (!url.CanBeRetrieved()) return url;
  url.hasAuthority = true;
  url.host = common::ToAsciiLower(url.host);
  // Removes leading zeros but keeps the last digit: "0080" becomes "80", and "000" becomes "0".
  // This must precede the comparison with the default port.
  url.port.erase(0, std::min(url.port.find_first_not_of('0'), url.port.size() - 1));
  if (url.port == *FindDefaultPort(url.scheme)) url.port.clear();
  // For files, an encoded character means the same as a plain one, so the path is decoded
  // completely and encoded again.
  url.path =
      RemoveDotSegments(url.IsFile() ? EncodeFilePath(PercentDecode(url.path)) : NormalizeEscapes(url.path));
  if (url.query) url.query = NormalizeEscapes(*url.query);
  if (url.fragment) url.fragment = NormalizeEscapes(*url.fragment);
  if (url.IsFile() && url.host == "localhost") url.host.clear();
  // A line break in the user name or password would be interpreted as a command by the server.
  const bool isSound = std::ranges::none_of(PercentDecode(url.user + ':' + url.password), IsControl) &&
                       (url.IsFile() || !url.host.empty()) && url.host.find(' ') == url.host.npos &&
                       url.port.find_first_not_of("0123456789") == url.port.npos;
  return isSound ? std::optional(std::move(url)) : std::nullopt;
}

// The user is a parameter, so that `GetKey` can omit it.
std::string Join(const Url& url, std::string_view user) {
  std::string text = url.scheme + (url.hasAuthority ? "://" : ":");
  if (!user.empty()) (text += user) += '@';
  text += url.host;
  if (!url.port.empty()) (text += ':') += url.port;
  return text += url.path;
}

}  // namespace

std::optional<Url> Url::Parse(std::string_view text) {
  return Normalize(Split(text));
}

Url Url::FromFilePath(const std::string& fullPath) {
  return {.scheme = "file", .hasAuthority = true, .path = RemoveDotSegments(EncodeFilePath(fullPath))};
}

bool Url::IsRootRelative(std::string_view reference) {
  reference = Trim(reference);
  // Exactly one slash or backslash must come first. Two of them introduce a host, as in
  // "//host/a".
  return std::min(reference.find_first_not_of("/\\"), reference.size()) == 1;
}

std::optional<Url> Url::Resolve(std::string_view reference) const {
  Url given = Split(reference);
  if (!given.scheme.empty()) return Normalize(std::move(given));
  if (!CanBeRetrieved()) return std::nullopt;
  if (given.hasAuthority) {
    given.scheme = scheme;
    return Normalize(std::move(given));
  }
  Url target = *this;
  target.fragment = given.fragment;
  // A reference that consists only of a fragment keeps the query of this page, and one that begins
  // with "?" keeps only the path.
  if (!given.path.empty() || given.query) target.query = given.query;
  if (!given.path.empty())
    target.path = given.path[0] == '/' ? given.path : path.substr(0, path.rfind('/') + 1) + given.path;
  return Normalize(std::move(target));
}

bool Url::CanBeRetrieved() const {
  return FindDefaultPort(scheme) != nullptr;
}

void Url::CopyCredentials(const Url& other) {
  // Comparing plain text suffices, because normalized addresses have lowercase hosts and no
  // default port.
  if (!user.empty() || scheme != other.scheme || host != other.host || port != other.port) return;
  user = other.user;
  password = other.password;
}

std::string Url::Text() const {
  return Join(*this, user) + (query ? '?' + *query : "") + (fragment ? '#' + *fragment : "");
}

std::string Url::GetKey() const {
  // The query of a file address is ignored, because `GetLocalPath` doesn't use it either: both
  // spellings open the same file.
  return Join(*this, "") + (query && !IsFile() ? '?' + *query : "");
}

std::string Url::GetFileKey() const {
  std::error_code error;
  // If the file doesn't exist, `canonical` reports an error and returns an empty path, which leads
  // to `GetKey`.
  const auto file = IsFile() ? std::filesystem::canonical(GetLocalPath(), error) : std::filesystem::path();
  return file.empty() ? GetKey() : FromFilePath(file.string()).GetKey();
}

std::string Url::GetLocalPath() const {
  std::string decoded = PercentDecode(path);
  // Functions that take C strings would cut the name at a null character, so such a path counts as
  // no file.
  return IsFile() && host.empty() && decoded.find('\0') == decoded.npos ? decoded : "";
}

std::string Url::GetLastSegment() const {
  const std::string decoded = PercentDecode(path);
  // Without any slash, `find_last_of` returns `npos`, and adding 1 gives 0, so the whole text is
  // returned.
  return decoded.substr(decoded.find_last_of("/\\") + 1);
}

std::string PercentDecode(std::string_view text) {
  std::string decoded;
  for (size_t i = 0; i < text.size(); ++i) {
    const std::optional<char> escaped = ReadEscape(text.substr(i));
    decoded += escaped.value_or(text[i]);
    if (escaped) i += 2;
  }
  return decoded;
}

std::optional<std::string> ReadDataUrl(const Url& url) {
  // `Split` has cut the data at the first "?", so the two parts are joined again.
  std::string data = PercentDecode(url.path + (url.query ? '?' + *url.query : ""));
  const size_t comma = data.find(',');
  if (!url.IsData() || comma == data.npos) return std::nullopt;
  const bool isBase64 = common::ToAsciiLower(data.substr(0, comma)).ends_with(";base64");
  data.erase(0, comma + 1);
  if (!isBase64) return data;

  constexpr std::string_view kDigits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  std::erase_if(data, IsWhiteSpace);
  // Removes the padding. If only "=" characters are left, `npos` + 1 is 0 and everything is
  // erased.
  data.erase(data.find_last_not_of('=') + 1);
  std::string bytes;
  uint32_t bits = 0, count = 0;
  for (const char c : data) {
    const size_t digit = kDigits.find(c);
    if (digit == kDigits.npos) return std::nullopt;
    // Each digit adds 6 bits, and 8 are taken out once available. "TWE" has the digits 19, 22 and
    // 4: after the second, 12 bits are present and the upper 8 give "M"; after the third, 10 bits
    // give "a", and the last 2 are dropped. Older bits may overflow, as they have already been
    // written.
    bits = bits << 6 | static_cast<uint32_t>(digit);
    if ((count += 6) < 8) continue;
    count -= 8;
    bytes += static_cast<char>(bits >> count);
  }
  return bytes;
}

}  // namespace html
