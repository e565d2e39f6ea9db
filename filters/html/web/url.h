// Addresses, split and resolved by the rules of RFC 3986.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace html {

// One that can be retrieved is kept in its normal form: scheme and host in lower case, no default port, no
// dot steps, escapes alike. Any other stays as it was written.
struct Url {
  // None without a scheme, or without a host where that needs one.
  static std::optional<Url> Parse(std::string_view text);
  static Url FromFilePath(const std::string& fullPath);
  // Whether a reference names something from the root of its page's server.
  static bool IsRootRelative(std::string_view reference);
  // Where a reference on the page of this address leads.
  std::optional<Url> Resolve(std::string_view reference) const;

  bool IsFile() const { return scheme == "file"; }
  bool IsData() const { return scheme == "data"; }
  bool CanBeRetrieved() const;
  // User and password, when this has none and names the same server.
  void CopyCredentials(const Url& other);

  // For storing and showing: without the password.
  std::string Text() const;
  // The same for all spellings of a document: without user, password and the part behind "#".
  std::string GetKey() const;
  // The same for all names that a file has through links; of anything else `Key`.
  std::string GetFileKey() const;
  // Empty when it names no file of this machine.
  std::string GetLocalPath() const;
  // Decoded, behind the last slash of either kind.
  std::string GetLastSegment() const;

  std::string scheme;
  bool hasAuthority = false;
  std::string user, password, host, port;
  std::string path;
  std::optional<std::string> query, fragment;
};

// A "%" without two hexadecimal digits stays.
std::string PercentDecode(std::string_view text);

// What stands in an address itself, such as "data:image/png;base64,iVBORw0K". None when it is damaged.
std::optional<std::string> ReadDataUrl(const Url& url);

}  // namespace html
