// Commands are sent from one program to another through a Unix socket. The client sends the length of a
// command (8 bytes) and then the command itself, and the server confirms it with one byte. A lock file next
// to the socket ensures that only one server uses a name at a time.
#include "platform/interprocess_commands.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/epoll.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <utility>

#include "platform/clock.h"
#include "platform/code_page.h"

namespace platform {
namespace {

// A socket path can have up to 107 characters, and the file name needs 27 of them.
constexpr size_t kMaxFolderLength = 80;
using Length = uint64_t;

bool IsPrivateFolder(const std::string& path) {
  struct stat folder;
  return lstat(path.c_str(), &folder) == 0 && S_ISDIR(folder.st_mode) && folder.st_uid == geteuid() &&
         (folder.st_mode & 077) == 0;
}

// Returns the display of this process without the screen number, such as ":0" for ":0.1".
std::string GetDisplay() {
  for (const char* variable : {"DISPLAY", "WAYLAND_DISPLAY"}) {
    const char* value = getenv(variable);
    if (!value || !*value) continue;
    const std::string display = value;
    return display.substr(0, display.find('.', display.rfind(':')));
  }
  return "";
}

// Returns the path of the socket for this server name. Returns an empty string if there is no folder that
// only this user can access.
std::string MakeSocketPath(std::string_view service, std::string_view topic) {
  const char* runtime = getenv("XDG_RUNTIME_DIR");
  std::string folder = runtime ? runtime : "";
  if (folder.size() > kMaxFolderLength || !IsPrivateFolder(folder)) {
    folder = "/tmp/brixa-" + std::to_string(geteuid());
    mkdir(folder.c_str(), 0700);
    if (!IsPrivateFolder(folder)) return "";
  }
  const char* settings = getenv("BRIXA_SETTINGS");
  uint64_t hash = 0xCBF29CE484222325;
  for (const char c :
       ToLower(service) + '\n' + ToLower(topic) + '\n' + GetDisplay() + '\n' + (settings ? settings : ""))
    hash = (hash ^ static_cast<uint8_t>(c)) * 0x100000001B3;
  return folder + "/brixa-" + std::to_string(hash);
}

sockaddr_un MakeAddress(const std::string& path) {
  sockaddr_un address{AF_UNIX};
  path.copy(address.sun_path, sizeof address.sun_path - 1);
  return address;
}

int CreateSocket() {
  return socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
}

bool IsSameUser(int socket) {
  ucred peer;
  socklen_t size = sizeof peer;
  return getsockopt(socket, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == geteuid();
}

void CloseDescriptor(int& descriptor) {
  if (descriptor >= 0) close(std::exchange(descriptor, -1));
}

// Opens or creates the lock file for a server name, and locks it. Returns its descriptor, or -1 after setting
// `errno`. Another server may close and delete the file between the calls to `open` and `flock`. The lock
// would then have no effect, because the next server would create and lock a new file. In this case, this
// function tries again.
int CreateLockFile(const std::string& path) {
  while (true) {
    const int lock = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
    if (lock < 0) return -1;
    const int error = flock(lock, LOCK_EX | LOCK_NB) == 0 ? 0 : errno;
    struct stat opened, named;
    if (!error && fstat(lock, &opened) == 0 && stat(path.c_str(), &named) == 0 &&
        opened.st_ino == named.st_ino)
      return lock;
    close(lock);
    errno = error;
    if (error) return -1;
  }
}

bool WatchDescriptor(int events, int descriptor) {
  epoll_event event{EPOLLIN, {.fd = descriptor}};
  return epoll_ctl(events, EPOLL_CTL_ADD, descriptor, &event) == 0;
}

}  // namespace

ConversationServer::ListenResult ConversationServer::Listen(std::string_view service,
                                                            std::string_view topic) {
  Close();
  path_ = MakeSocketPath(service, topic);
  if (path_.empty()) return ListenResult::kFailed;
  lock_ = CreateLockFile(path_ + ".lock");
  if (lock_ < 0) return errno == EWOULDBLOCK ? ListenResult::kNameTaken : ListenResult::kFailed;

  unlink(path_.c_str());  // remove the socket that a crashed server may have left behind
  const sockaddr_un address = MakeAddress(path_);
  socket_ = CreateSocket();
  events_ = epoll_create1(EPOLL_CLOEXEC);
  if (bind(socket_, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 &&
      listen(socket_, SOMAXCONN) == 0 && WatchDescriptor(events_, socket_))
    return ListenResult::kYes;
  Close();
  return ListenResult::kFailed;
}

void ConversationServer::Close() {
  if (lock_ < 0) return;
  unlink(path_.c_str());
  unlink((path_ + ".lock").c_str());
  for (const auto& [conversation, bytes] : std::exchange(received_, {})) close(conversation);
  for (int* descriptor : {&events_, &socket_, &lock_}) CloseDescriptor(*descriptor);
}

std::vector<ConversationServer::Event> ConversationServer::TakeEvents() {
  std::vector<Event> events;
  if (socket_ < 0) return events;
  AcceptClients(events);
  for (auto next = received_.begin(); next != received_.end();) Read(next++->first, events);
  return events;
}

void ConversationServer::AcceptClients(std::vector<Event>& events) {
  for (int client; (client = accept4(socket_, nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK)) >= 0;) {
    if (!IsSameUser(client) || !WatchDescriptor(events_, client)) {
      close(client);
      continue;
    }
    received_[client];
    events.push_back({Event::kBegan, client});
  }
}

void ConversationServer::Read(int conversation, std::vector<Event>& events) {
  std::string& bytes = received_[conversation];
  char piece[16384];
  ssize_t count;
  while ((count = read(conversation, piece, sizeof piece)) > 0)
    bytes.append(piece, static_cast<size_t>(count));
  const bool hasEnded = count == 0 || (errno != EAGAIN && errno != EINTR);

  for (Length length; bytes.size() >= sizeof length;) {
    std::memcpy(&length, bytes.data(), sizeof length);
    if (bytes.size() - sizeof length < length) break;
    // If the client has stopped waiting, the confirmation can't be sent. The client then considers the
    // command canceled, so it must not be executed.
    if (send(conversation, "\1", 1, MSG_NOSIGNAL) == 1)
      events.push_back({Event::kCommand, conversation, bytes.substr(sizeof length, length)});
    bytes.erase(0, sizeof length + length);
  }
  if (!hasEnded) return;
  events.push_back({Event::kEnded, conversation});
  epoll_ctl(events_, EPOLL_CTL_DEL, conversation, nullptr);
  close(conversation);
  received_.erase(conversation);
}

bool ConversationClient::Connect(std::string_view service, std::string_view topic) {
  Close();
  const std::string path = MakeSocketPath(service, topic);
  if (path.empty()) return false;
  const sockaddr_un address = MakeAddress(path);
  socket_ = CreateSocket();
  if (connect(socket_, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
      !IsSameUser(socket_))
    Close();
  return socket_ >= 0;
}

void ConversationClient::Close() {
  CloseDescriptor(socket_);
}

bool ConversationClient::IsConnected() const {
  pollfd state{socket_, POLLRDHUP};
  return socket_ >= 0 && poll(&state, 1, 0) <= 0;
}

bool ConversationClient::Execute(std::string_view command, uint32_t timeoutMs,
                                 const std::function<bool()>& shouldContinue) {
  const Length length = command.size();
  const std::string bytes =
      std::string(reinterpret_cast<const char*>(&length), sizeof length).append(command);
  std::string_view rest = bytes;
  for (const uint64_t start = GetMonotonicMilliseconds(); socket_ >= 0;) {
    char confirmation;
    const ssize_t count = rest.empty() ? read(socket_, &confirmation, 1)
                                       : send(socket_, rest.data(), rest.size(), MSG_NOSIGNAL);
    if (count > 0) {
      if (rest.empty()) return true;
      rest.remove_prefix(static_cast<size_t>(count));
      continue;
    }
    if (count == 0 || (errno != EAGAIN && errno != EINTR) || GetMonotonicMilliseconds() - start >= timeoutMs)
      break;
    pollfd state{socket_, static_cast<short>(rest.empty() ? POLLIN : POLLOUT)};
    if (poll(&state, 1, 50) <= 0 && shouldContinue && !shouldContinue()) break;
  }
  // After this shutdown, the server can no longer confirm the command, and therefore drops it. But it may
  // have sent the confirmation just before the shutdown, so check for it.
  char confirmation;
  const bool wasConfirmed =
      rest.empty() && shutdown(socket_, SHUT_RD) == 0 && read(socket_, &confirmation, 1) == 1;
  if (!wasConfirmed) Close();
  return wasConfirmed;
}

}  // namespace platform
