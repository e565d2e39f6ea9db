// For tests: a folder that behaves like some network folders. Locks only work on this computer, file sizes
// are cached, writes are delayed, and the connection can break.
#pragma once

#include <dirent.h>
#include <fcntl.h>
#include <linux/fuse.h>
#include <poll.h>
#include <sched.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/mount.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

namespace platform {

// Mounts a folder that shows the content of another folder on the disk, which plays the role of the server. A
// separate process handles all file operations. It only notices changes that are made through the mounted
// folder. The constructor creates this process as a copy of the calling process, which must not have any
// files in the folder open at this time.
class TestNetworkFolder {
 public:
  // `kind` and `source` are the file system type and the source that the system reports for this mount.
  TestNetworkFolder(const std::string& server, const std::string& folder, const char* kind = "fuse.sshfs",
                    const char* source = "server")
      : folder_(std::filesystem::absolute(folder)) {
    std::filesystem::create_directories(folder_);
    const int device = open("/dev/fuse", O_RDWR | O_CLOEXEC);
    const std::string options = "fd=" + std::to_string(device) + ",rootmode=40000,user_id=0,group_id=0";
    isPossible_ = device >= 0 && unshare(CLONE_NEWNS) == 0 &&
                  mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
                  mount(source, folder_.c_str(), kind, 0, options.c_str()) == 0;
    if (!isPossible_) {
      close(device);
      return;
    }
    sharedState_ = static_cast<SharedState*>(
        mmap(nullptr, sizeof(SharedState), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    new (sharedState_) SharedState;
    process_ = fork();
    if (process_ == 0) {
      // If the test crashes, this process must end too. Otherwise, the folder would remain mounted.
      prctl(PR_SET_PDEATHSIG, SIGKILL);
      Server(device, std::filesystem::absolute(server), *sharedState_).Run();
      _exit(0);
    }
    close(device);
  }
  ~TestNetworkFolder() {
    if (!isPossible_) return;
    kill(process_, SIGKILL);
    waitpid(process_, nullptr, 0);
    umount2(folder_.c_str(), MNT_DETACH);
    munmap(sharedState_, sizeof(SharedState));
  }
  TestNetworkFolder(const TestNetworkFolder&) = delete;
  TestNetworkFolder& operator=(const TestNetworkFolder&) = delete;

  bool IsPossible() const { return isPossible_; }  // whether this user may mount folders
  // Interrupts the connection and restores it. After that, all paths work again, but files that were already
  // open return errors.
  void Break() { ++sharedState_->connection; }
  void BreakConnectionAfter(int changes) { sharedState_->changesLeft = changes; }
  bool HasBroken() const { return sharedState_->changesLeft < 0; }
  void SetReachable(bool isReachable) { sharedState_->isReachable = isReachable; }
  // From now on, all files seem to belong to another user. Everybody can read and write them, but nobody can
  // change their permissions.
  void DenyPermissionChanges() { sharedState_->hasFixedRights = true; }
  // From now on, nobody can set the size of a file. It only grows when somebody writes beyond its end.
  void DenyResizing() { sharedState_->hasFixedSizes = true; }
  // From now on, existing files can't be opened for writing.
  void DenyOpeningForWrite() { sharedState_->hasFixedContents = true; }
  // From now on, files that were opened for writing can't be read.
  void DenyReadingWritableFiles() { sharedState_->hidesWritableContents = true; }
  // From now on, open files can't be deleted. If `replaceOnClose` is true, each file is replaced by another
  // one as soon as it is closed, as if another program had created it.
  void DenyDeletingOpenFiles(bool replaceOnClose = false) {
    sharedState_->keepsOpenFiles = true;
    sharedState_->areNamesTaken = replaceOnClose;
  }
  // Delays the next write until somebody has read the old content of the file, or until no request has
  // arrived for a second. From now on, the folder doesn't report when files were changed.
  void DelayNextWrite() { sharedState_->hidesTimes = sharedState_->readOvertakes = true; }
  // From now on, a file that was opened for writing is sent as a whole when it is closed.
  void UploadFilesOnClose() { sharedState_->sendsWholeFiles = true; }
  // From now on, a file that was found once seems to exist until somebody tries to open it, even if it has
  // been deleted.
  void CacheNames() { sharedState_->remembersNames = true; }
  // From now on, every flush succeeds, even if the server can't be reached.
  void IgnoreFlushes() { sharedState_->needsNoFlush = true; }
  // The next file or folder that is looked up seems to be missing.
  void HideNextName() { sharedState_->missesName = true; }

 private:
  struct SharedState {
    std::atomic<int> connection = 0, changesLeft = 1 << 30;
    std::atomic<bool> isReachable = true, hasFixedRights = false, hasFixedSizes = false,
                      hasFixedContents = false, hidesWritableContents = false, keepsOpenFiles = false,
                      areNamesTaken = false, missesName = false, readOvertakes = false, hidesTimes = false,
                      sendsWholeFiles = false, remembersNames = false, needsNoFlush = false;
  };

  class Server {
   public:
    Server(int device, std::string root, SharedState& state)
        : device_(device), root_(std::move(root)), state_(state) {}

    void Run() {
      std::vector<char> request(kMaxWrite + 4096), delayed;
      for (;;) {
        pollfd next{device_, POLLIN, 0};
        if (!delayed.empty() && poll(&next, 1, kMaxWait) == 0)
          ReplyToRequest(std::exchange(delayed, {}).data());
        const ssize_t size = read(device_, request.data(), request.size());
        if (size < 0 && errno == ENODEV) return;  // the folder is no longer mounted
        if (size < static_cast<ssize_t>(sizeof(fuse_in_header))) continue;
        const auto& head = ReadAs<fuse_in_header>(request.data());
        if (head.opcode == FUSE_WRITE && delayed.empty() && state_.readOvertakes.exchange(false)) {
          delayed.assign(request.data(), request.data() + size);
          continue;
        }
        ReplyToRequest(request.data());
        if (!delayed.empty() && head.opcode == FUSE_READ &&
            head.nodeid == ReadAs<fuse_in_header>(delayed.data()).nodeid)
          ReplyToRequest(std::exchange(delayed, {}).data());
      }
    }

   private:
    static constexpr size_t kMaxWrite = 1 << 17;
    static constexpr int kNoAnswer = -1;
    static constexpr int kMaxWait = 1000;         // milliseconds
    static constexpr uint64_t kRemembered = 600;  // how long the system remembers that a name exists, in
                                                  // seconds

    struct Open {
      int descriptor, connection;
      std::string path;
    };
    struct Pending {
      uint64_t file;
      off_t offset;
      std::string bytes;
    };

    template <class T>
    static const T& ReadAs(const char* in) {
      return *reinterpret_cast<const T*>(in);
    }
    template <class T>
    int AppendReply(const T& value) {
      answer_.append(reinterpret_cast<const char*>(&value), sizeof value);
      return 0;
    }

    std::string GetNodePath(uint64_t node) const { return node == FUSE_ROOT_ID ? root_ : nodes_.at(node); }
    std::string GetChildPath(uint64_t node, const char* name) const { return GetNodePath(node) + '/' + name; }

    // Returns the size, times and permissions of a file. They are cached, so that changes on the server
    // remain unnoticed.
    int GetStatus(uint64_t node, const std::string& path, fuse_attr& attr) {
      auto cached = cachedStatus_.find(path);
      if (cached == cachedStatus_.end()) {
        struct stat now;
        if (lstat(path.c_str(), &now) != 0) return errno;
        cached = cachedStatus_.emplace(path, now).first;
      }
      const struct stat& s = cached->second;
      attr = {};
      attr.ino = node;
      attr.size = static_cast<uint64_t>(s.st_size);
      attr.mtime = attr.ctime = static_cast<uint64_t>(s.st_mtim.tv_sec);
      attr.mtimensec = attr.ctimensec = static_cast<uint32_t>(s.st_mtim.tv_nsec);
      attr.mode = s.st_mode;
      attr.nlink = static_cast<uint32_t>(s.st_nlink);
      attr.uid = s.st_uid;
      attr.gid = s.st_gid;
      if (state_.hidesTimes) attr.mtime = attr.ctime = attr.mtimensec = attr.ctimensec = 0;
      if (state_.hasFixedRights) attr.mode |= 0777, attr.uid = 1;
      return 0;
    }

    int AddNode(const std::string& path) {
      uint64_t node = FUSE_ROOT_ID + 1;
      while (nodes_.contains(node) && nodes_[node] != path) ++node;
      nodes_[node] = path;
      fuse_entry_out out{};
      out.nodeid = node;
      out.entry_valid = state_.remembersNames ? kRemembered : 0;
      if (const int error = GetStatus(node, path, out.attr)) return error;
      return AppendReply(out);
    }

    int OpenFile(const std::string& path, int flags, mode_t mode) {
      const int descriptor = open(path.c_str(), flags | O_CLOEXEC, mode);
      if (descriptor < 0) return errno;
      fstat(descriptor, &cachedStatus_[path]);
      files_[++lastFile_] = {descriptor, state_.connection, path};
      return 0;
    }

    int Delete(const std::string& path) {
      for (const auto& [number, file] : files_) {
        struct stat named, opened;
        if (state_.keepsOpenFiles && lstat(path.c_str(), &named) == 0 &&
            fstat(file.descriptor, &opened) == 0 && named.st_ino == opened.st_ino)
          return EBUSY;
      }
      return unlink(path.c_str()) == 0 ? ForgetPath(path) : errno;
    }

    // Keeps a file that is about to be replaced, so that processes that have opened it can still read it.
    void KeepForReaders(const std::string& path) {
      const std::string hidden = path + ".hidden";
      const auto isIt = [&path](const auto& file) { return file.second.path == path; };
      if (std::ranges::none_of(files_, isIt) || link(path.c_str(), hidden.c_str()) != 0) return;
      for (auto& [node, name] : nodes_)
        if (name == path) name = hidden;
    }

    int ForgetPath(const std::string& path) {
      cachedStatus_.erase(path);
      for (auto& [node, name] : nodes_)
        if (name == path) name.clear();
      return 0;
    }

    int List(const std::string& path, const fuse_read_in& wanted) {
      fuse_dirent entry{};
      for (const auto& file : std::filesystem::directory_iterator(path)) {
        if (++entry.off <= wanted.offset) continue;
        const std::string name = file.path().filename();
        entry.ino = FUSE_ROOT_ID + entry.off;
        entry.namelen = static_cast<uint32_t>(name.size());
        entry.type = file.is_directory() ? DT_DIR : DT_REG;
        if (answer_.size() + FUSE_DIRENT_SIZE(&entry) > wanted.size) break;
        const size_t end = answer_.size() + FUSE_DIRENT_SIZE(&entry);
        answer_.append(reinterpret_cast<const char*>(&entry), FUSE_NAME_OFFSET).append(name).resize(end);
      }
      return 0;
    }

    void WritePending() {
      for (const Pending& each : pending_)
        if (pwrite(files_[each.file].descriptor, each.bytes.data(), each.bytes.size(), each.offset) < 0)
          abort();
      pending_.clear();
    }

    void ReplyToRequest(const char* request) {
      const auto& head = ReadAs<fuse_in_header>(request);
      answer_.clear();
      const int error = HandleRequest(head, request + sizeof head);
      if (error < 0) return;  // this request needs no reply
      fuse_out_header out{static_cast<uint32_t>(sizeof out + (error ? 0 : answer_.size())), -error,
                          head.unique};
      answer_.insert(0, reinterpret_cast<char*>(&out), sizeof out);
      static_cast<void>(write(device_, answer_.data(), out.len) < 0);  // fails if the caller no longer exists
    }

    int HandleRequest(const fuse_in_header& head, const char* in) {
      if (head.opcode == FUSE_INIT) {
        fuse_init_out out{};
        out.major = FUSE_KERNEL_VERSION;
        out.minor = FUSE_KERNEL_MINOR_VERSION;
        out.max_write = out.max_readahead = kMaxWrite;
        out.flags = FUSE_BIG_WRITES | FUSE_AUTO_INVAL_DATA;
        return AppendReply(out);
      }
      if (head.opcode == FUSE_FORGET || head.opcode == FUSE_BATCH_FORGET || head.opcode == FUSE_INTERRUPT)
        return kNoAnswer;
      if (head.opcode == FUSE_WRITE || head.opcode == FUSE_SETATTR || head.opcode == FUSE_FSYNC)
        if (state_.changesLeft-- == 0) ++state_.connection;
      if (connection_ != state_.connection || !state_.isReachable)
        pending_.clear();  // delayed writes are lost
      connection_ = state_.connection;
      // If the server can't be reached, all operations fail, except for closing a file, because the server
      // closes its files anyway.
      if (!state_.isReachable && head.opcode != FUSE_RELEASE) return EIO;
      if (head.opcode != FUSE_WRITE) WritePending();
      const auto file = [&](uint64_t number) -> Open* {
        Open& found = files_.at(number);
        return found.connection == connection_ ? &found : nullptr;
      };
      switch (head.opcode) {
        case FUSE_LOOKUP:
          if (state_.missesName.exchange(false)) return ENOENT;
          return AddNode(GetChildPath(head.nodeid, in));
        case FUSE_GETATTR: {
          fuse_attr_out out{};
          if (const int error = GetStatus(head.nodeid, GetNodePath(head.nodeid), out.attr)) return error;
          return AppendReply(out);
        }
        case FUSE_SETATTR: {
          const auto& change = ReadAs<fuse_setattr_in>(in);
          const std::string path = GetNodePath(head.nodeid);
          cachedStatus_.erase(path);
          if (change.valid & (FATTR_MODE | FATTR_UID | FATTR_GID) && state_.hasFixedRights) return EPERM;
          if (change.valid & FATTR_SIZE && state_.hasFixedSizes) return EPERM;
          if (change.valid & FATTR_SIZE && truncate(path.c_str(), static_cast<off_t>(change.size)) != 0)
            return errno;
          if (change.valid & FATTR_MODE && chmod(path.c_str(), change.mode) != 0) return errno;
          fuse_attr_out out{};
          if (const int error = GetStatus(head.nodeid, path, out.attr)) return error;
          return AppendReply(out);
        }
        case FUSE_MKDIR: {
          const std::string path = GetChildPath(head.nodeid, in + sizeof(fuse_mkdir_in));
          return mkdir(path.c_str(), ReadAs<fuse_mkdir_in>(in).mode) == 0 ? AddNode(path) : errno;
        }
        case FUSE_READDIR:
          return List(GetNodePath(head.nodeid), ReadAs<fuse_read_in>(in));
        case FUSE_RMDIR:
          return rmdir(GetChildPath(head.nodeid, in).c_str()) == 0 ? ForgetPath(GetChildPath(head.nodeid, in))
                                                                   : errno;
        case FUSE_UNLINK:
          return Delete(GetChildPath(head.nodeid, in));
        case FUSE_RENAME:
        case FUSE_RENAME2: {
          const char* names =
              in + (head.opcode == FUSE_RENAME ? sizeof(fuse_rename_in) : sizeof(fuse_rename2_in));
          const std::string from = GetChildPath(head.nodeid, names),
                            to = GetChildPath(ReadAs<fuse_rename_in>(in).newdir, names + strlen(names) + 1);
          KeepForReaders(to);
          if (rename(from.c_str(), to.c_str()) != 0) return errno;
          ForgetPath(to);
          for (auto& [node, path] : nodes_)
            if (path == from) path = to;
          return ForgetPath(from);
        }
        case FUSE_CREATE: {
          const auto& create = ReadAs<fuse_create_in>(in);
          const std::string path = GetChildPath(head.nodeid, in + sizeof create);
          if (const int error = OpenFile(path, static_cast<int>(create.flags) | O_CREAT, create.mode))
            return error;
          if (const int error = AddNode(path)) return error;
          return AppendReply(fuse_open_out{lastFile_, 0, 0});
        }
        case FUSE_OPEN: {
          const int flags = static_cast<int>(ReadAs<fuse_open_in>(in).flags) & O_ACCMODE;
          if (flags != O_RDONLY && state_.hasFixedContents) return ENOTSUP;
          if (const int error = OpenFile(GetNodePath(head.nodeid), flags, 0)) return error;
          return AppendReply(fuse_open_out{lastFile_, 0, 0});
        }
        case FUSE_READ: {
          const auto& wanted = ReadAs<fuse_read_in>(in);
          const Open* const from = file(wanted.fh);
          if (!from) return EIO;
          if (state_.hidesWritableContents && (fcntl(from->descriptor, F_GETFL) & O_ACCMODE) != O_RDONLY)
            return EPERM;
          answer_.resize(wanted.size);
          const ssize_t got =
              pread(from->descriptor, answer_.data(), wanted.size, static_cast<off_t>(wanted.offset));
          if (got < 0) return errno;
          answer_.resize(static_cast<size_t>(got));
          return 0;
        }
        case FUSE_WRITE: {
          const auto& wanted = ReadAs<fuse_write_in>(in);
          if (!file(wanted.fh)) return EIO;
          cachedStatus_.erase(GetNodePath(head.nodeid));
          pending_.push_back(
              {wanted.fh, static_cast<off_t>(wanted.offset), {in + sizeof wanted, wanted.size}});
          return AppendReply(fuse_write_out{wanted.size, 0});
        }
        case FUSE_FSYNC:
          if (state_.needsNoFlush) return ENOSYS;  // the system then never asks for a flush again
          [[fallthrough]];
        case FUSE_FLUSH:
          return file(ReadAs<uint64_t>(in)) ? 0 : EIO;
        case FUSE_RELEASE: {
          const auto closed = files_.find(ReadAs<uint64_t>(in));
          if (state_.sendsWholeFiles && ReadAs<fuse_release_in>(in).flags & O_ACCMODE)
            futimens(closed->second.descriptor, nullptr);
          close(closed->second.descriptor);
          if (state_.areNamesTaken) {
            std::ofstream(closed->second.path + ".other") << "another";
            std::filesystem::rename(closed->second.path + ".other", closed->second.path);
            ForgetPath(closed->second.path);
          }
          files_.erase(closed);
          return 0;
        }
        case FUSE_STATFS:
          return AppendReply(fuse_statfs_out{{.bsize = 4096, .namelen = 255}});  // the size is unknown
        default:
          return ENOSYS;
      }
    }

    const int device_;
    const std::string root_;
    SharedState& state_;
    int connection_ = 0;
    std::string answer_;
    std::map<uint64_t, std::string> nodes_;
    std::map<std::string, struct stat> cachedStatus_;
    uint64_t lastFile_ = 0;
    std::map<uint64_t, Open> files_;
    std::vector<Pending> pending_;
  };

  const std::string folder_;
  bool isPossible_ = false;
  SharedState* sharedState_ = nullptr;
  pid_t process_ = 0;
};

}  // namespace platform
