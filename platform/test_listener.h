// For tests: receives commands from other programs while the test does something else.
#pragma once

#include <chrono>
#include <string>
#include <thread>
#include <vector>

#include "platform/interprocess_commands.h"

namespace platform {

class TestListener {
 public:
  TestListener(std::string_view service, std::string_view topic) {
    server_.Listen(service, topic);
    thread_ = std::jthread([this](const std::stop_token& stop) { RecordCommands(stop); });
  }

  // Stops listening and returns all commands that were received.
  std::vector<std::string> StopAndTakeCommands() {
    thread_.request_stop();
    thread_.join();
    return std::move(commands_);
  }

 private:
  void RecordCommands(const std::stop_token& stop) {
    while (!stop.stop_requested()) {
      for (const ConversationServer::Event& event : server_.TakeEvents())
        if (event.kind == ConversationServer::Event::kCommand) commands_.push_back(event.command);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  }

  ConversationServer server_;
  std::vector<std::string> commands_;
  std::jthread thread_;
};

}  // namespace platform
