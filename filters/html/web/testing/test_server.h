// A web server for tests, which uses the loopback address. Creating it removes the proxies from the
// environment variables of the process.
#pragma once

#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

namespace html {

class TestServer {
 public:
  TestServer();
  ~TestServer();

  int GetPort() const { return port_; }
  std::string GetAddress(const std::string& path) const {
    return "http://127.0.0.1:" + std::to_string(port_) + path;
  }

  // Sets the response for a path. All other paths result in "404 Not Found".
  void Serve(const std::string& path, const std::string& body, const std::string& type = "text/html");
  void Redirect(const std::string& path, const std::string& location);
  // These responses announce more data than they contain. Afterwards, `ServeTruncated` closes the connection,
  // and `ServeStalled` keeps it open without sending anything.
  void ServeTruncated(const std::string& path);
  void ServeStalled(const std::string& path, const std::string& type = "text/html");

  // Returns the headers of all requests since the last call.
  std::vector<std::string> TakeRequests();

 private:
  struct Reply {
    std::string head, body;
    bool staysOpen = false;
  };

  void Set(const std::string& path, Reply reply);
  void Run();
  bool HandleRequest(int connection);

  int socket_ = -1, port_ = 0;
  std::mutex mutex_;
  std::map<std::string, Reply> replies_;
  std::vector<std::string> requests_;
  std::thread thread_;
};

}  // namespace html
