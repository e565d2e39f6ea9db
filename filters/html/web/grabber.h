// Retrieval over http, https, ftp and gopher. Certificates are checked, and at most ten redirects followed.
#pragma once

#include <cstdint>
#include <ctime>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "filters/html/web/url.h"

namespace html {

// Where a scheme has no proxy here, that of the environment holds.
struct PROXY_INFO {
  struct Proxy {
    std::string host;
    uint16_t port = 0;
  };
  Proxy http, ftp, gopher;
  std::string bypass;  // hosts, between semicolons; "*" stands for any text
  bool noLocal = false;
};

struct GrabberSettings {
  PROXY_INFO proxies;
  std::string email;          // goes out as "From"
  uint32_t timeout = 60'000;  // milliseconds without a byte
  // How many bytes may wait to be taken. A packed answer of some bytes can hold a thousand million.
  uint64_t maxBufferedBytes = 100 << 20;
};

struct Response {
  enum Failure {
    kNone,
    kStatus,  // one outside 200 to 299
    kNotStarted,
    kNoSuchHost,  // from here on in the order of their texts
    kNoConnection,
    kCertificate,
    kTimeout,
    kConnectionLost,
    kRedirects,  // too many, or to where none may lead
    kCanceled,
    kForbiddenPort,
    kOther,
  };

  Failure failure = kNone;
  std::string detail;  // of kOther
  int32_t status = 0;
  Url address;  // after redirects
  std::string contentType;
  std::optional<uint64_t> size;
  std::optional<std::time_t> modified;
};

class Grabber {
 public:
  enum class Stage { kResolving, kConnecting, kRequestSent, kReceiving, kClosed, kRedirected };
  // Called some twenty times a second. Both may throw, which ends the transfer.
  using ProgressCallback = std::function<void(Stage stage, const Url& address)>;
  // `type`: the server's word. False stops the transfer.
  using DataCallback = std::function<bool(std::string_view bytes, std::string_view type)>;

  explicit Grabber(GrabberSettings settings) : settings_(std::move(settings)) {}
  ~Grabber();
  Grabber(const Grabber&) = delete;
  Grabber& operator=(const Grabber&) = delete;

  // Asks without retrieving, for at most 15 seconds. Of a file it asks the file system.
  Response GetUrlInfo(const Url& address, const ProgressCallback& onProgress);
  Response GetUrl(const Url& address, const ProgressCallback& onProgress, const DataCallback& onData);

 private:
  Response FollowRedirects(Url address, const ProgressCallback& onProgress, const DataCallback& onData);

  const GrabberSettings settings_;
  void* connections_ = nullptr;  // made for the first request
};

}  // namespace html
