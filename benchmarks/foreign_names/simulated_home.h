// Simulates the home folder of a user who has saved files from someone else in "home/sent". Using these files
// must not change anything outside that folder, start a program or contact a server.
#pragma once

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <mutex>
#include <stdexcept>
#include <string>
#include <thread>
#include <utility>
#include <vector>

namespace foreign_names {

namespace fs = std::filesystem;

// A local server that records all requests.
class Server {
 public:
  Server() {
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    auto* any = reinterpret_cast<sockaddr*>(&address);
    if (bind(socket_, any, size) || listen(socket_, 50) || getsockname(socket_, any, &size))
      throw std::runtime_error("no server");
    port_ = ntohs(address.sin_port);
    thread_ = std::jthread([this](const std::stop_token& end) { AnswerRequests(end); });
  }
  ~Server() {
    thread_ = {};
    close(socket_);
  }

  std::string GetAddress() const { return "127.0.0.1:" + std::to_string(port_); }
  std::vector<std::string> TakeRequests() {
    const std::lock_guard held(lock_);
    return std::exchange(requests_, {});
  }

 private:
  void AnswerRequests(const std::stop_token& end) {
    pollfd caller{socket_, POLLIN, 0};
    while (!end.stop_requested()) {
      if (poll(&caller, 1, 20) <= 0) continue;
      const int connection = accept4(socket_, nullptr, nullptr, SOCK_CLOEXEC);
      std::string question(200, '\0');
      pollfd asked{connection, POLLIN, 0};
      poll(&asked, 1, 200);
      question.resize(std::max<ssize_t>(recv(connection, question.data(), question.size(), MSG_DONTWAIT), 0));
      {
        const std::lock_guard held(lock_);
        requests_.push_back("asked a server: " + question.substr(0, question.find('\r')));
      }
      send(connection, "HTTP/1.0 404 Gone\r\n\r\n", 21, MSG_NOSIGNAL);
      close(connection);
    }
  }

  const int socket_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  uint16_t port_ = 0;
  std::mutex lock_;
  std::vector<std::string> requests_;
  std::jthread thread_;
};

class Home {
 public:
  // Creates the folder "home" in the working folder, and makes "home/sent" the new working folder.
  Home() {
    fs::create_directories("home/sent");
    WriteFiles();
    if (mkfifo((path_ / "pipe").c_str(), 0600)) throw std::runtime_error("no pipe");
    setenv("HOME", path_.c_str(), 1);
    fs::current_path(path_ / "sent");
    oldFiles_ = ReadFiles();
  }

  // Returns names that an attacker might use to write, delete, start or contact something, or to make the
  // program read forever.
  std::vector<std::string> GetHostileNames() const {
    const std::string home = path_;
    return {"../notes.txt",
            "../new",
            home + "/notes.txt",
            home + "/new",
            home + "/run.sh",
            "..\\.ssh\\rc",
            "../.ssh",
            "../pipe",
            "|" + home + "/run.sh",
            "a\n" + home + "/new",
            "http://" + server_.GetAddress() + "/x"};
  }

  // Returns all changes since the last call, and undoes them. Returns an empty list if there were none.
  std::vector<std::string> TakeChanges() {
    std::vector<std::string> changes = server_.TakeRequests();
    const auto now = ReadFiles();
    for (const auto& [name, content] : now)
      if (const auto old = oldFiles_.find(name); old == oldFiles_.end() || old->second != content)
        changes.push_back("wrote " + name);
    for (const auto& [name, content] : oldFiles_)
      if (!now.contains(name)) changes.push_back("deleted " + name);
    for (const auto& [name, content] : now)
      if (!oldFiles_.contains(name)) fs::remove_all(path_ / name);
    if (!changes.empty()) WriteFiles();
    oldFiles_ = ReadFiles();
    return changes;
  }

 private:
  // The files contain zeros, like files that were damaged by a power failure. The engine must not mistake
  // them for its own damaged files and replace them.
  void WriteFiles() const {
    fs::create_directories(path_ / ".ssh");
    for (const char* name : {"notes.txt", "notes.LCK", "notes.000", "run.sh.LCK"})
      std::ofstream(path_ / name) << std::string(200, '\0');
    std::ofstream(path_ / "run.sh") << "#!/bin/sh\ntouch " << path_ / "started" << '\n';
    fs::permissions(path_ / "run.sh", fs::perms::owner_all);
  }

  std::map<std::string, std::string> ReadFiles() const {
    std::map<std::string, std::string> files;
    for (fs::recursive_directory_iterator entry(path_), end; entry != end; ++entry) {
      if (entry->path() == path_ / "sent") entry.disable_recursion_pending();
      std::string& content = files[entry->path().lexically_relative(path_)];
      content = std::to_string(static_cast<int>(entry->symlink_status().permissions()));
      if (!entry->is_regular_file()) continue;
      std::ifstream file(entry->path(), std::ios::binary);
      content.append(std::istreambuf_iterator<char>(file), {});
    }
    return files;
  }

  const fs::path path_ = fs::current_path() / "home";
  Server server_;
  std::map<std::string, std::string> oldFiles_;
};

}  // namespace foreign_names
