/*
 * Fetches documents through the curl library, one request at a time. FollowRedirects creates a
 * Transfer for each address, carries the cookies on to the next one and stops at the first answer
 * that isn't a redirect. Transfer::Run drives curl in a polling loop: the curl callbacks fill a
 * buffer, the loop hands it to the caller, and Describe turns the final state into a Response. The
 * client owns the multi handle that its requests share, and a Transfer must be gone before that
 * handle is cleaned up.
 */
#include "filters/html/web/web_client.h"

#include <curl/curl.h>
#include <fnmatch.h>
#include <sys/stat.h>

#include <memory>
#include <utility>

#include "filters/html/syntax/character_classes.h"
#include "filters/html/web/content_types.h"
#include "platform/clock.h"

namespace html {
namespace {

constexpr int kMaxRedirects = 10;
constexpr long kInfoTimeOut = 15'000;
constexpr int kPollInterval = 50;
constexpr int32_t kStatusOk = 200;

bool IsBypassed(const PROXY_INFO& proxies, const std::string& host) {
  if (proxies.noLocal &&
      (host == "[::1]" || host.starts_with("127.") || host.find_first_of(".:") == host.npos))
    return true;
  for (std::string_view list = proxies.bypass; !list.empty();) {
    const std::string entry = common::ToAsciiLower(TakeUntil(list, "; "));
    // The plain comparison is needed for hosts such as "[::1]", because fnmatch reads the brackets
    // as a set of characters.
    if (entry == host || fnmatch(entry.c_str(), host.c_str(), 0) == 0) return true;
  }
  return false;
}

Response::Failure FailureOf(CURLcode code) {
  switch (code) {
    case CURLE_OK:
      return Response::kNone;
    case CURLE_COULDNT_RESOLVE_HOST:
      return Response::kNoSuchHost;
    case CURLE_COULDNT_CONNECT:
    case CURLE_COULDNT_RESOLVE_PROXY:
      return Response::kNoConnection;
    case CURLE_PEER_FAILED_VERIFICATION:
      return Response::kCertificate;
    case CURLE_OPERATION_TIMEDOUT:
      return Response::kTimeout;
    case CURLE_PARTIAL_FILE:
    case CURLE_GOT_NOTHING:
    case CURLE_RECV_ERROR:
      return Response::kConnectionLost;
    default:
      return Response::kOther;
  }
}

// A single request. The functions that the curl library calls only store the received data, so that no
// exception passes through the library.
class Transfer {
 public:
  Transfer(CURLM* connections, const GrabberSettings& settings, const Url& address)
      : connections_(connections), settings_(settings), address_(address), handle_(curl_easy_init()) {
    if (!handle_) throw std::bad_alloc();
  }
  // Removing the handle stops a transfer that is still running, so Run can return early or let an
  // exception through at any point. The header list is freed last because curl uses it without
  // copying it.
  ~Transfer() {
    curl_multi_remove_handle(connections_, handle_);
    curl_easy_cleanup(handle_);
    curl_slist_free_all(headers_);
  }
  Transfer(const Transfer&) = delete;
  Transfer& operator=(const Transfer&) = delete;

  // If `take` is null, only the headers are requested.
  Response Run(const WebClient::ProgressCallback& tell, const WebClient::DataCallback& take) {
    Prepare(take != nullptr);
    if (curl_multi_add_handle(connections_, handle_) != CURLM_OK) return {.failure = Response::kNotStarted};
    tell(WebClient::Stage::kResolving, address_);
    // The clock starts before any data has arrived, so the timeout also covers resolving and
    // connecting.
    for (lastByte_ = platform::GetMonotonicMilliseconds();;) {
      int running = 0, waiting = 0;
      if (curl_multi_perform(connections_, &running) != CURLM_OK) return Describe(CURLE_FAILED_INIT);
      // The body of an error page or a redirect isn't handed to the caller. The status is known
      // once there is a body, so the transfer can end here.
      if (!body_.empty() && !HasGoodStatus()) return Describe(CURLE_OK);
      // This comes before the check for the end, because one call of curl_multi_perform can
      // deliver the last bytes and also finish the transfer. After an overflow, returning here
      // reports kCanceled instead of curl's write error.
      if (isTooMuch_ || (!body_.empty() && take && !take(std::exchange(body_, {}), GetContentType())))
        return Describe(CURLE_OK, Response::kCanceled);
      if (const CURLMsg* end = curl_multi_info_read(connections_, &waiting))
        return Describe(end->data.result);
      if (platform::GetMonotonicMilliseconds() - lastByte_ > settings_.timeout)
        return Describe(CURLE_OPERATION_TIMEDOUT);
      tell(GetStage(), address_);
      curl_multi_poll(connections_, nullptr, 0, kPollInterval, nullptr);
    }
  }

  // Returns the cookies in the format of the curl library, which includes the servers they belong to.
  std::vector<std::string> GetCookies() const {
    std::vector<std::string> cookies;
    auto* const list = Get<curl_slist*>(CURLINFO_COOKIELIST);
    for (const curl_slist* cookie = list; cookie; cookie = cookie->next) cookies.emplace_back(cookie->data);
    curl_slist_free_all(list);
    return cookies;
  }
  void SetCookies(const std::vector<std::string>& cookies) {
    for (const std::string& cookie : cookies) Set(CURLOPT_COOKIELIST, cookie.c_str());
  }

  // Returns the target of a redirect exactly as the server has sent it.
  std::optional<std::string> GetLocation() const {
    curl_header* header = nullptr;
    if (GetStatus() / 100 != 3 ||
        curl_easy_header(handle_, "Location", 0, CURLH_HEADER, -1, &header) != CURLHE_OK)
      return std::nullopt;
    return header->value;
  }

 private:
  template <typename Value>
  void Set(CURLoption option, Value value) {
    // curl copies the strings it is given, so callers may pass temporaries. The list for
    // CURLOPT_HTTPHEADER is the exception and stays in headers_.
    if (curl_easy_setopt(handle_, option, value) == CURLE_OUT_OF_MEMORY) throw std::bad_alloc();
  }
  template <typename Value>
  Value Get(CURLINFO what) const {
    // A query that fails leaves 0 or null. The type must be exactly the one that curl expects for
    // the query, because curl writes through an untyped pointer.
    Value value{};
    curl_easy_getinfo(handle_, what, &value);
    return value;
  }

  void Prepare(bool wantsBody) {
    Set(CURLOPT_URL, address_.GetKey().c_str());
    Set(CURLOPT_PROTOCOLS_STR, "http,https,ftp,gopher");
    Set(CURLOPT_USERAGENT, "Brixa/4");
    Set(CURLOPT_NOSIGNAL, 1L);
    Set(CURLOPT_COOKIEFILE, "");  // There is no such file, but this option enables cookies.
    Set(CURLOPT_QUICK_EXIT, 1L);  // If the user cancels, the library doesn't wait for the name server.
    // Otherwise, a proxy's reply to CONNECT would reach OnHeader and look like the server's
    // answer.
    Set(CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
    Set(CURLOPT_WRITEFUNCTION, OnBody);
    Set(CURLOPT_WRITEDATA, this);
    Set(CURLOPT_HEADERFUNCTION, OnHeader);
    Set(CURLOPT_HEADERDATA, this);
    if (wantsBody) {
      Set(CURLOPT_ACCEPT_ENCODING, "");  // accepts all compression methods that the library supports
    } else {
      Set(CURLOPT_NOBODY, 1L);
      Set(CURLOPT_FILETIME, 1L);
      // Limits the whole request, while settings_.timeout starts again with each piece of received
      // data. Whichever ends first applies.
      Set(CURLOPT_TIMEOUT_MS, kInfoTimeOut);
    }
    if (!address_.user.empty()) {
      Set(CURLOPT_USERNAME, PercentDecode(address_.user).c_str());
      Set(CURLOPT_PASSWORD, PercentDecode(address_.password).c_str());
    }
    if (!settings_.email.empty()) {
      std::string from = "From: " + settings_.email;
      // A line break in the setting would otherwise start another header.
      std::erase_if(from, IsControl);
      Set(CURLOPT_HTTPHEADER, headers_ = curl_slist_append(nullptr, from.c_str()));
    }
    ChooseProxy();
  }

  // A bypassed host gets an empty proxy, which also overrides the environment variables. If no
  // proxy is configured, nothing is set and curl reads the environment. A configured proxy is set
  // together with an empty exception list, so that the no_proxy variable can't override it. https
  // shares the proxy for http.
  void ChooseProxy() {
    const PROXY_INFO& all = settings_.proxies;
    const PROXY_INFO::Proxy& proxy = address_.scheme == "ftp"      ? all.ftp
                                     : address_.scheme == "gopher" ? all.gopher
                                                                   : all.http;
    if (IsBypassed(all, address_.host)) return Set(CURLOPT_PROXY, "");
    if (proxy.host.empty()) return;
    Set(CURLOPT_PROXY, proxy.host.c_str());
    Set(CURLOPT_PROXYPORT, long{proxy.port});
    Set(CURLOPT_NOPROXY, "");
  }

  static size_t OnBody(char* bytes, size_t, size_t count, void* context) noexcept {
    auto& self = *static_cast<Transfer*>(context);
    // Counts the bytes after decompression, including the new ones. With a limit of 100, 90
    // buffered bytes and a new piece of 20 give 110, so the piece is refused without being stored.
    // Returning 0 makes curl abort the transfer.
    self.isTooMuch_ = self.body_.size() + count > self.settings_.maxBufferedBytes;
    if (self.isTooMuch_) return 0;
    try {
      self.body_.append(bytes, count);
    } catch (const std::bad_alloc&) {
      return 0;
    }
    self.hasBody_ = true;
    self.lastByte_ = platform::GetMonotonicMilliseconds();
    return count;
  }

  static size_t OnHeader(char* bytes, size_t, size_t count, void* context) noexcept {
    auto& self = *static_cast<Transfer*>(context);
    // Goes by the received data and not by the scheme, because an HTTP proxy answers in HTTP even
    // for an ftp address.
    self.speaksHttp_ |= std::string_view(bytes, count).starts_with("HTTP/");
    self.lastByte_ = platform::GetMonotonicMilliseconds();
    return count;
  }

  // Returns 0 for protocols other than HTTP, because their status codes have different meanings. The library
  // reports their errors.
  int32_t GetStatus() const {
    return speaksHttp_ ? static_cast<int32_t>(Get<long>(CURLINFO_RESPONSE_CODE)) : 0;
  }
  bool HasGoodStatus() const { return !speaksHttp_ || GetStatus() / 100 == 2; }

  // Returns an empty string if the server hasn't specified a type.
  std::string GetContentType() const {
    const char* const type = Get<const char*>(CURLINFO_CONTENT_TYPE);
    return type ? type : "";
  }

  WebClient::Stage GetStage() const {
    using enum WebClient::Stage;
    if (hasBody_) return kReceiving;
    if (Get<long>(CURLINFO_REQUEST_SIZE) > 0 || Get<curl_off_t>(CURLINFO_PRETRANSFER_TIME_T) > 0)
      return kRequestSent;
    return Get<curl_off_t>(CURLINFO_NAMELOOKUP_TIME_T) > 0 ? kConnecting : kResolving;
  }

  // A bad HTTP status takes precedence over the curl code: a 404 is kStatus even if the connection
  // was lost afterwards. A successful transfer without HTTP gets the status 200, so callers can
  // test the status for ftp in the same way.
  Response Describe(CURLcode code, Response::Failure otherwise = Response::kNone) const {
    Response answer{.failure = code == CURLE_OK ? otherwise : FailureOf(code),
                    .status = GetStatus(),
                    .address = address_};
    if (answer.status && !HasGoodStatus()) answer.failure = Response::kStatus;
    if (answer.failure == Response::kOther) answer.detail = curl_easy_strerror(code);
    if (answer.failure == Response::kNone && !speaksHttp_) answer.status = kStatusOk;
    answer.contentType = GetContentType();
    if (const auto size = Get<curl_off_t>(CURLINFO_CONTENT_LENGTH_DOWNLOAD_T); size >= 0) answer.size = size;
    if (const auto time = Get<curl_off_t>(CURLINFO_FILETIME_T); time > 0) answer.modified = time;
    return answer;
  }

  CURLM* const connections_;
  // The settings and the address are only referenced, so both must outlive the transfer.
  const GrabberSettings& settings_;
  const Url& address_;
  CURL* const handle_;
  curl_slist* headers_ = nullptr;
  std::string body_;  // received, but not yet passed to the caller
  uint64_t lastByte_ = 0;
  bool speaksHttp_ = false, hasBody_ = false, isTooMuch_ = false;
};

Response GetFileInfo(const Url& address) {
  struct stat file;
  // stat follows symbolic links. Folders and devices are refused, and so is an address for which
  // GetLocalPath returns an empty string.
  if (stat(address.GetLocalPath().c_str(), &file) != 0 || !S_ISREG(file.st_mode))
    return {.failure = Response::kOther};
  return {.status = kStatusOk,
          .address = address,
          .contentType = std::string(SwagContentTypeFromUrl(address)),
          .size = file.st_size,
          .modified = file.st_mtime};
}

}  // namespace

WebClient::~WebClient() {
  if (connections_) curl_multi_cleanup(connections_);
}

Response WebClient::GetUrlInfo(const Url& address, const ProgressCallback& onProgress) {
  if (address.IsFile()) return GetFileInfo(address);
  // Gopher has no request for the headers alone.
  if (address.scheme == "gopher") return {.failure = Response::kOther};
  return FollowRedirects(address, onProgress, nullptr);
}

Response WebClient::GetUrl(const Url& address, const ProgressCallback& onProgress,
                           const DataCallback& onData) {
  Response answer = FollowRedirects(address, onProgress, onData);
  onProgress(Stage::kClosed, address);
  return answer;
}

// Sends a separate request for each redirect. This way, each request uses the proxy for its scheme, and the
// password is sent only to the server for which it was given.
Response WebClient::FollowRedirects(Url address, const ProgressCallback& onProgress,
                                    const DataCallback& onData) {
  // Gopher addresses with a port are rejected, because a different service on that port could interpret the
  // path as commands.
  if (address.scheme == "gopher" && !address.port.empty()) return {.failure = Response::kForbiddenPort};

  static const bool isStarted = curl_global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK;
  if (isStarted && !connections_) connections_ = curl_multi_init();
  if (!connections_) return {.failure = Response::kNotStarted};

  // Some servers redirect endlessly until the client returns their cookies.
  std::vector<std::string> cookies;
  for (int redirects = 0;; ++redirects) {
    // This is a separate copy, because the transfer refers to it while the other variable changes
    // below.
    const Url asked = address;
    Transfer transfer(connections_, settings_, asked);
    transfer.SetCookies(cookies);
    Response answer = transfer.Run(onProgress, onData);
    cookies = transfer.GetCookies();
    const std::optional<std::string> location = transfer.GetLocation();
    if (!location) return answer;
    const std::optional<Url> next = asked.Resolve(*location);
    // The count starts at 0, so ten redirects lead to an eleventh request, and a redirect in its
    // answer is refused. The answer keeps its status, such as 302, and the address that sent it.
    // Gopher can be requested directly, but not through a redirect.
    if (redirects == kMaxRedirects || !next ||
        (next->scheme != "http" && next->scheme != "https" && next->scheme != "ftp")) {
      answer.failure = Response::kRedirects;
      return answer;
    }
    address = *next;
    address.CopyCredentials(asked);
    onProgress(Stage::kRedirected, address);
  }
}

}  // namespace html
