// Retrieves documents over http, https, ftp and gopher. Certificates are verified, and at most ten redirects
// are followed.
#pragma once

#include <cstdint>
#include <ctime>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "filters/html/web/url.h"

namespace html {

// If no proxy is specified for a scheme, the one from the environment variables is used.
struct PROXY_INFO {
  struct Proxy {
    std::string host;
    uint16_t port = 0;
  };
  Proxy http, ftp, gopher;
  std::string bypass;  // hosts to access without a proxy, separated by semicolons; "*" matches any text
  bool noLocal = false;
};

struct GrabberSettings {
  PROXY_INFO proxies;
  std::string email;          // sent as the "From" header
  uint32_t timeout = 60'000;  // maximum time without receiving any data, in milliseconds
  // The maximum number of bytes that are buffered before the caller processes them. A small compressed
  // response could expand to a billion bytes.
  uint64_t maxBufferedBytes = 100 << 20;
};

struct Response {
  enum Failure {
    kNone,
    kStatus,  // an HTTP status outside 200 to 299
    kNotStarted,
    kNoSuchHost,  // The values from here on are in the same order as their messages.
    kNoConnection,
    kCertificate,
    kTimeout,
    kConnectionLost,
    kRedirects,  // too many redirects, or a redirect to a scheme that isn't allowed
    kCanceled,
    kForbiddenPort,
    kOther,
  };

  Failure failure = kNone;
  std::string detail;  // description of the error; only for kOther
  int32_t status = 0;
  Url address;  // after redirects
  std::string contentType;
  std::optional<uint64_t> size;
  std::optional<std::time_t> modified;
};

class WebClient {
 public:
  enum class Stage { kResolving, kConnecting, kRequestSent, kReceiving, kClosed, kRedirected };
  // Called about twenty times per second. `ProgressCallback` and `DataCallback` can end the transfer by
  // throwing an exception.
  using ProgressCallback = std::function<void(Stage stage, const Url& address)>;
  // `type` is the content type that the server has sent. Returning false stops the transfer.
  using DataCallback = std::function<bool(std::string_view bytes, std::string_view type)>;

  explicit WebClient(GrabberSettings settings) : settings_(std::move(settings)) {}
  ~WebClient();
  WebClient(const WebClient&) = delete;
  WebClient& operator=(const WebClient&) = delete;

  // Requests only the headers, and gives up after 15 seconds. For a local file, the information comes from
  // the file system.
  Response GetUrlInfo(const Url& address, const ProgressCallback& onProgress);
  Response GetUrl(const Url& address, const ProgressCallback& onProgress, const DataCallback& onData);

 private:
  Response FollowRedirects(Url address, const ProgressCallback& onProgress, const DataCallback& onData);

  const GrabberSettings settings_;
  void* connections_ = nullptr;  // created for the first request
};

}  // namespace html
