/*
 * Answers HTTP requests on a loopback socket from a table of prepared replies. The public methods
 * fill that table through `Set`, while one background thread accepts connections in turn, records
 * each complete request header and looks up the reply by path. The test and the thread share the
 * table and the recorded requests, so both lock `mutex_` around them.
 */
#include "filters/html/web/testing/test_server.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <stdexcept>
#include <utility>

namespace html {
namespace {

// Ends after the last header without the blank line, so that `Redirect` can append another header.
// `HandleRequest` adds the blank line.
std::string Head(const std::string& status, const std::string& type, size_t size) {
  return "HTTP/1.1 " + status + "\r\nConnection: close\r\nLast-Modified: Sat, 03 Feb 2001 04:05:06 GMT\r\n" +
         (type.empty() ? "" : "Content-Type: " + type + "\r\n") + "Content-Length: " + std::to_string(size) +
         "\r\n";
}

}  // namespace

TestServer::TestServer() {
  for (const char* name :
       {"http_proxy", "https_proxy", "HTTPS_PROXY", "ftp_proxy", "FTP_PROXY", "all_proxy", "ALL_PROXY"})
    unsetenv(name);
  sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
  socklen_t size = sizeof address;
  auto* any = reinterpret_cast<sockaddr*>(&address);
  socket_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  // The address has port 0, so the system picks a free port, and `getsockname` writes it back.
  if (bind(socket_, any, size) != 0 || listen(socket_, SOMAXCONN) != 0 ||
      getsockname(socket_, any, &size) != 0)
    throw std::runtime_error("The test server has no port");
  port_ = ntohs(address.sin_port);
  // Must come last, because `Run` needs a listening socket.
  thread_ = std::thread([this] { Run(); });
}

TestServer::~TestServer() {
  // Makes the blocked `accept4` fail, which ends the loop in `Run`. The descriptor is closed only
  // after the thread has stopped using it.
  shutdown(socket_, SHUT_RDWR);
  thread_.join();
  close(socket_);
}

void TestServer::Serve(const std::string& path, const std::string& body, const std::string& type) {
  Set(path, {Head("200 OK", type, body.size()), body});
}

void TestServer::Redirect(const std::string& path, const std::string& location) {
  Set(path, {Head("302 Found", "text/html", 5) + "Location: " + location + "\r\n", "moved"});
}

void TestServer::ServeTruncated(const std::string& path) {
  Set(path, {Head("200 OK", "text/html", 1000), "<p>cut"});
}

void TestServer::ServeStalled(const std::string& path, const std::string& type) {
  Set(path, {Head("200 OK", type, 1000), "<p>slow", true});
}

void TestServer::Set(const std::string& path, Reply reply) {
  const std::lock_guard lock(mutex_);
  replies_[path] = std::move(reply);
}

std::vector<std::string> TestServer::TakeRequests() {
  const std::lock_guard lock(mutex_);
  return std::exchange(requests_, {});
}

void TestServer::Run() {
  std::vector<int> open;
  for (int connection; (connection = accept4(socket_, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;) {
    if (HandleRequest(connection)) {
      open.push_back(connection);
    } else {
      close(connection);
    }
  }
  for (const int connection : open) close(connection);
}

// Returns true if the connection must remain open.
bool TestServer::HandleRequest(int connection) {
  std::string request;
  // Reads single bytes to stop exactly at the end of the headers.
  for (char c; !request.ends_with("\r\n\r\n"); request += c)
    if (recv(connection, &c, 1, 0) != 1) return false;
  const size_t path = request.find(' ') + 1;

  const std::lock_guard lock(mutex_);
  requests_.push_back(request);
  // For "GET /a.html HTTP/1.1", `path` is 4 and the key is "/a.html".
  const auto found = replies_.find(request.substr(path, request.find(' ', path) - path));
  const Reply reply =
      found != replies_.end() ? found->second : Reply{Head("404 Not Found", "text/html", 4), "lost"};
  const std::string bytes = reply.head + "\r\n" + (request.starts_with("HEAD") ? "" : reply.body);
  // Without the flag, a client that has already disconnected would end the process with SIGPIPE.
  send(connection, bytes.data(), bytes.size(), MSG_NOSIGNAL);
  return reply.staysOpen;
}

}  // namespace html
