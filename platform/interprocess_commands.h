// Lets programs send commands to each other if they are run by the same user on the same display. A server is
// identified by a service name and a topic name, which are not case-sensitive. The environment variable
// BRIXA_SETTINGS must have the same value in both programs, or be unset in both.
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
    enum Kind { kBegan, kCommand, kEnded } kind;  // kEnded is reported once, even if the client crashes
    int conversation;                             // the client's ID, which can be reused after kEnded
    std::string command;
  };

  ConversationServer() = default;
  ~ConversationServer() { Close(); }
  ConversationServer(const ConversationServer&) = delete;
  ConversationServer& operator=(const ConversationServer&) = delete;

  // Starts the server. If several servers request the same name at once, only one of them gets it. The name
  // becomes available again when that server closes or crashes.
  ListenResult Listen(std::string_view service, std::string_view topic);
  // Releases the name and ends all conversations without reporting events.
  void Close();

  // Returns a descriptor that becomes readable when there may be new events, or -1 if the server isn't
  // listening.
  int GetPollDescriptor() const { return events_; }
  // Returns all events since the last call, without waiting for new ones. Also confirms to the clients that
  // their commands have been received.
  std::vector<Event> TakeEvents();

 private:
  void AcceptClients(std::vector<Event>& events);
  void Read(int conversation, std::vector<Event>& events);

  std::string path_;
  int lock_ = -1, socket_ = -1, events_ = -1;
  std::map<int, std::string> received_;  // for each conversation, the received part of the next command
};

class ConversationClient {
 public:
  ConversationClient() = default;
  ~ConversationClient() { Close(); }
  ConversationClient(const ConversationClient&) = delete;
  ConversationClient& operator=(const ConversationClient&) = delete;

  // Connects to the server with this name, without waiting. Returns false if no server is listening.
  bool Connect(std::string_view service, std::string_view topic);
  void Close();
  // Returns false if the client isn't connected, or if the server has closed the connection.
  bool IsConnected() const;

  // Sends a command of any length and waits up to `timeoutMs` milliseconds for the server to confirm that it
  // has received the command. Meanwhile, calls `shouldContinue` about 20 times per second and stops waiting
  // if it returns false. If `Execute` returns false, the conversation has ended, and the server will not
  // execute the command.
  bool Execute(std::string_view command, uint32_t timeoutMs,
               const std::function<bool()>& shouldContinue = {});

 private:
  int socket_ = -1;
};

}  // namespace platform
