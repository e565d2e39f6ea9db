#include "uikit/base/help_topic_display.h"

#include <chrono>
#include <memory>
#include <thread>
#include <utility>

#include "platform/dynamic_library_loading.h"
#include "platform/interprocess_commands.h"
#include "platform/path.h"
#include "platform/program_launcher.h"
#include "uikit/base/key.h"
#include "uikit/base/locale_resources.h"

namespace uikit {
namespace {

constexpr uint32_t kInfobaseText = 15001;
constexpr uint32_t kDialogTopics = 25000, kCommandTopics = 15000;
constexpr int32_t kPauseMilliseconds = 100;
constexpr std::chrono::seconds kMaxStartTime(30);
// The program that shows the help accepts connections as soon as it starts, but executes commands only after
// its window has opened. The first command therefore gets more time.
constexpr uint32_t kAnswerMilliseconds = 1000, kFirstAnswerMilliseconds = 30000;

struct Client {
  int32_t starts = 0;
  std::string key;
  uint32_t locale = 0;
  HelpPause pause = nullptr;
  platform::ConversationClient conversation;
  // The reader process that this client started. Null after the first command has been sent to it.
  std::unique_ptr<platform::StartedProgram> reader;
  bool waiting = false;
};

Client& TheClient() {
  static auto* client = new Client;
  return *client;
}

void Pause(Client& client, int32_t milliseconds) {
  if (!client.pause) return std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
  client.waiting = true;
  client.pause(milliseconds);
  client.waiting = false;
}

platform::ProgramCall ReaderCall(const Client& client) {
  const std::string key = client.key.empty() ? "Software\\Brixa\\4" : client.key;
  platform::ProgramCall call = {{BrixaHelpFindExecutable(), "-BrixaHelp", "-C" + key + "\\BrixaHelp"}};
  if (client.locale != 0) call.arguments.push_back("-L" + std::to_string(client.locale));
  return call;
}

}  // namespace

void BrixaHelpInit(std::string_view key, uint32_t locale) {
  Client& client = TheClient();
  if (client.starts++ > 0) return;
  client.key = key;
  client.locale = locale;
}

void BrixaHelpExit() {
  Client& client = TheClient();
  if (client.starts == 0 || --client.starts > 0) return;
  client.conversation.Close();
  client.key.clear();
  client.locale = 0;
}

void BrixaHelpSetPause(HelpPause pause) {
  TheClient().pause = pause;
}

bool BrixaHelpConnect() {
  Client& client = TheClient();
  if (client.waiting) return false;
  const auto connect = [&] { return client.conversation.Connect(kHelpService, kHelpTopic); };
  if (client.conversation.IsConnected() || connect()) return true;

  if (!client.reader || client.reader->HasEnded()) {
    client.reader = std::make_unique<platform::StartedProgram>(ReaderCall(client));
  }
  const auto limit = std::chrono::steady_clock::now() + kMaxStartTime;
  while (!client.reader->HasEnded() && std::chrono::steady_clock::now() < limit) {
    Pause(client, kPauseMilliseconds);
    if (connect()) return true;
  }
  return false;
}

bool BrixaHelp(std::string_view infobase, bool hitsOnly, std::string_view query) {
  if (!BrixaHelpConnect()) return false;
  Client& client = TheClient();
  const std::string command =
      "[Help(\"" + std::string(infobase) + (hitsOnly ? "|TRUE|" : "|FALSE|") + std::string(query) + "\")]";
  const bool isFirst = std::exchange(client.reader, nullptr) != nullptr;
  return client.conversation.Execute(command, isFirst ? kFirstAnswerMilliseconds : kAnswerMilliseconds, [&] {
    Pause(client, 0);
    return true;
  });
}

bool Help(int32_t kind, uint32_t id) {
  const uint32_t first = kind == kHelpForDialog    ? kDialogTopics
                         : kind == kHelpForCommand ? kCommandTopics
                                                   : 0;
  const char* query = FindString(first + id);
  return query && HelpEx(query);
}

bool HelpEx(std::string_view query, std::string_view infobase) {
  return BrixaHelp(infobase.empty() ? BrixaHelpFindInfobase() : std::string(infobase), true, query);
}

std::string BrixaHelpFindInfobase() {
  if (const char* named = FindString(kInfobaseText)) return named;
  const std::string link =
      platform::FindFileAnyCase(platform::GetDir(platform::GetProgramPath()), "Help.TVL");
  return link.empty() ? "BrixaHlp.TAV" : link;
}

std::string BrixaHelpFindExecutable() {
  const std::string command =
      Key(KeyRoot::kBoth, kClassesPath).GetSubkey("Infobase\\shell\\open\\command").Read().value_or("");
  const std::string stored = command.starts_with('"') ? command.substr(1, command.find('"', 1) - 1) : command;
  const bool exists = stored.starts_with('/') && !platform::FindProgram(stored).empty();
  return exists ? stored : platform::GetDir(platform::GetModulePathAt()) + "/brevio";
}

}  // namespace uikit
