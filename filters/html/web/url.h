// URLs, which are split and resolved as described in RFC 3986.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace html {

// An address that can be retrieved is normalized: the scheme and the host are in lowercase, the default port
// and the segments "." and ".." are removed, and the percent-encoding is uniform. All other addresses are
// kept as they were written.
struct Url {
  // Returns nullopt if the address is malformed, for example because the scheme or a required host is
  // missing.
  static std::optional<Url> Parse(std::string_view text);
  static Url FromFilePath(const std::string& fullPath);
  // Reports whether a reference is relative to the root of the server, such as "/guide/install.html".
  static bool IsRootRelative(std::string_view reference);
  // Returns the complete address for a reference such as "../b.html" on the page with this address.
  std::optional<Url> Resolve(std::string_view reference) const;

  bool IsFile() const { return scheme == "file"; }
  bool IsData() const { return scheme == "data"; }
  bool CanBeRetrieved() const;
  // Copies the user and the password from `other` if this address has none and refers to the same server.
  void CopyCredentials(const Url& other);

  // Returns the address for storage and display, without the password.
  std::string Text() const;
  // Returns a key that is the same for all spellings of a document's address. It doesn't contain the user,
  // the password or the fragment after "#".
  std::string GetKey() const;
  // Returns the key of the actual file, which is the same for all symbolic links to it. If this isn't the
  // address of an existing file, returns `GetKey()`.
  std::string GetFileKey() const;
  // Returns an empty string if this isn't the address of a file on this computer.
  std::string GetLocalPath() const;
  // Returns the decoded text after the last slash or backslash.
  std::string GetLastSegment() const;

  std::string scheme;
  bool hasAuthority = false;
  std::string user, password, host, port;
  std::string path;
  std::optional<std::string> query, fragment;
};

// Keeps any "%" that isn't followed by two hexadecimal digits.
std::string PercentDecode(std::string_view text);

// Returns the data that an address contains, such as "data:image/png;base64,iVBORw0K". Returns nullopt if it
// is damaged.
std::optional<std::string> ReadDataUrl(const Url& url);

}  // namespace html
