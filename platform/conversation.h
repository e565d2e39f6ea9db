// Programs of one user on one display that give each other commands. A server listens under a service and a
// topic, compared without case. Programs with settings of their own (BRIXA_SETTINGS) only hear one another.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

class ConversationServer {
 public:
  enum class ListenResult { kYes, kNameTaken, kFailed };
  struct Event {
    enum Kind { kBegan, kCommand, kEnded } kind;  // the end comes once, also when the client was killed
    int conversation;                             // given out again only after its end
    std::string command;
  };

  ConversationServer() = default;
  ~ConversationServer() { Close(); }
  ConversationServer(const ConversationServer&) = delete;
  ConversationServer& operator=(const ConversationServer&) = delete;

  // Of several that ask for one name at once, one gets it. It is free again when that one closes or dies.
  ListenResult Listen(std::string_view service, std::string_view topic);
  // Gives the name up and ends all conversations, without events.
  void Close();

  // Readable when there may be events; -1 unless listening.
  int GetDescriptor() const { return events_; }
  // What has happened since the last time. Never waits. The clients learn that their commands were taken.
  std::vector<Event> TakeEvents();

 private:
  void Accept(std::vector<Event>& events);
  void Read(int conversation, std::vector<Event>& events);

  std::string path_;
  int lock_ = -1, socket_ = -1, events_ = -1;
  std::map<int, std::string> received_;  // for each conversation, what has come of its next command
};

class ConversationClient {
 public:
  ConversationClient() = default;
  ~ConversationClient() { Close(); }
  ConversationClient(const ConversationClient&) = delete;
  ConversationClient& operator=(const ConversationClient&) = delete;

  // False when nobody listens. Never waits.
  bool Connect(std::string_view service, std::string_view topic);
  void Close();
  // False too once the server has gone.
  bool IsConnected() const;

  // Sends a command of any length and waits until the server has taken it, for at most so many milliseconds,
  // asking `goOn` some twenty times a second. Without success the conversation ends, and the server never
  // gets the command.
  bool Execute(std::string_view command, uint32_t timeoutMs,
               const std::function<bool()>& shouldContinue = {});

 private:
  int socket_ = -1;
};

}  // namespace platform
