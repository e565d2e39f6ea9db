// For tests that check all states in which a power loss may leave the files on a disk.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "platform/file.h"

namespace storage {

// The content of all files in the test's folder, by full path.
using DiskFiles = std::map<std::string, std::string>;

// Records all changes to files for which `isOurs` returns true, until this object is destroyed.
class DiskRecorder : public platform::FileJournal {
 public:
  struct Event {
    enum Kind { kCreate, kWrite, kResize, kFlush, kFlushDirectory, kDelete } kind;
    std::string path;
    uint64_t offset = 0;  // the new size for kResize
    std::string bytes;
    bool failed = false;
  };
  explicit DiskRecorder(std::function<bool(const std::string&)> isOurs) : isOurs_(std::move(isOurs)) {
    platform::SetFileJournal(this);
  }
  ~DiskRecorder() override { platform::SetFileJournal(nullptr); }
  const std::vector<Event>& GetEvents() const { return events_; }

  // Makes the event with the index `firstEvent` and the `count` - 1 events after it fail with an I/O error.
  void FailEvents(size_t firstEvent, size_t count = 1) { failing_ = firstEvent, failures_ = count; }

 private:
  int Add(Event event) {
    event.path = std::filesystem::absolute(event.path);
    if (!isOurs_(event.path)) return 0;
    const size_t index = events_.size();
    event.failed = index >= failing_ && index - failing_ < failures_;
    events_.push_back(std::move(event));
    return events_.back().failed ? 5 : 0;
  }
  int OnCreate(const std::string& path) override { return Add({Event::kCreate, path, 0, {}, false}); }
  int OnWrite(const std::string& path, uint64_t offset, const void* bytes, size_t count) override {
    return Add({Event::kWrite, path, offset, std::string(static_cast<const char*>(bytes), count), false});
  }
  int OnResize(const std::string& path, uint64_t size) override {
    return Add({Event::kResize, path, size, {}, false});
  }
  int OnFlush(const std::string& path) override { return Add({Event::kFlush, path, 0, {}, false}); }
  int OnFlushDirectory(const std::string& path) override {
    return Add({Event::kFlushDirectory, path, 0, {}, false});
  }
  int OnDelete(const std::string& path) override { return Add({Event::kDelete, path, 0, {}, false}); }

  std::function<bool(const std::string&)> isOurs_;
  std::vector<Event> events_;
  size_t failing_ = SIZE_MAX, failures_ = 0;
};

// Computes the states in which the disk may be if the power fails after the first `count` events. Writes that
// were flushed are always complete. All other writes may be complete, missing, or partly done, sector by
// sector. Files that were created or deleted since their folder was flushed may exist or not. If a flush
// fails, the writes before it remain uncertain even if a later flush succeeds, because the operating system
// has discarded them.
class CrashedDisk {
 public:
  CrashedDisk(const DiskFiles& initialFiles, const std::vector<DiskRecorder::Event>& events, size_t count) {
    for (auto& [path, bytes] : initialFiles) {
      names_[path] = {static_cast<int>(files_.size())};
      files_.push_back({bytes, {}});
    }
    using Event = DiskRecorder::Event;
    for (size_t i = 0; i < count; ++i) {
      const Event& event = events[i];
      if (event.failed && event.kind != Event::kFlush) continue;
      std::vector<int>& name = names_.try_emplace(event.path, std::vector<int>{-1}).first->second;
      switch (event.kind) {
        case Event::kCreate:
          name.push_back(static_cast<int>(files_.size()));
          files_.push_back({});
          break;
        case Event::kWrite:
        case Event::kResize:
          if (name.back() >= 0) files_[name.back()].writes.push_back({&event, kPending});
          break;
        case Event::kFlush:
          if (name.back() >= 0) files_[name.back()].Flush(event.failed);
          break;
        case Event::kFlushDirectory:
          for (auto& [path, history] : names_) history = {history.back()};
          break;
        case Event::kDelete:
          name.push_back(-1);
          break;
      }
    }
  }

  // Calls `visit` for all states in which the disk may be. If there are more than `maxStates`, calls it for
  // that many random ones. In some of the states, writes are only partly done.
  void ForEachState(size_t maxStates, std::mt19937& random,
                    const std::function<void(const DiskFiles&)>& visit) const {
    std::vector<uint32_t> choices;
    for (auto& [path, history] : names_) choices.push_back(static_cast<uint32_t>(history.size()));
    for (const File& file : files_)
      for (const Write& write : file.writes) choices.push_back(write.state == kFlushed ? 1 : 2);
    double states = 1;
    for (uint32_t choice : choices) states *= choice;
    std::vector<uint32_t> digits(choices.size(), 0);
    if (states <= static_cast<double>(maxStates)) {
      for (size_t i = 0; i < digits.size();) {
        visit(MakeState(digits, nullptr));
        for (i = 0; i < digits.size() && ++digits[i] == choices[i]; ++i) digits[i] = 0;
      }
    }
    for (size_t n = 0; n < (states > static_cast<double>(maxStates) ? maxStates : 4); ++n) {
      for (size_t i = 0; i < digits.size(); ++i) digits[i] = random() % choices[i];
      visit(MakeState(digits, n % 2 ? &random : nullptr));
    }
  }

 private:
  enum WriteState { kPending, kForgotten, kFlushed };
  struct Write {
    const DiskRecorder::Event* event;
    WriteState state;
  };
  struct File {
    std::string flushed;
    std::vector<Write> writes;  // since the last flush

    void Flush(bool failed) {
      bool allFlushed = true;
      for (Write& write : writes) {
        if (write.state == kPending) write.state = failed ? kForgotten : kFlushed;
        allFlushed &= write.state == kFlushed;
      }
      if (!allFlushed) return;
      for (const Write& write : writes) Apply(flushed, *write.event);
      writes.clear();
    }
  };
  static void Apply(std::string& file, const DiskRecorder::Event& event, std::mt19937* tear = nullptr) {
    if (event.kind == DiskRecorder::Event::kResize) return file.resize(event.offset);
    if (file.size() < event.offset + event.bytes.size()) file.resize(event.offset + event.bytes.size());
    for (size_t at = 0; at < event.bytes.size();) {
      const size_t sector = std::min(512 - (event.offset + at) % 512, event.bytes.size() - at);
      if (!tear || (*tear)() % 2) file.replace(event.offset + at, sector, event.bytes, at, sector);
      at += sector;
    }
  }
  DiskFiles MakeState(const std::vector<uint32_t>& digits, std::mt19937* tear) const {
    std::vector<std::string> contents;
    size_t digit = names_.size();
    for (const File& file : files_) {
      contents.push_back(file.flushed);
      for (const Write& write : file.writes)
        if (digits[digit++] || write.state == kFlushed)
          Apply(contents.back(), *write.event, write.state == kFlushed ? nullptr : tear);
    }
    DiskFiles made;
    digit = 0;
    for (auto& [path, history] : names_)
      if (const int file = history[digits[digit++]]; file >= 0) made[path] = contents[file];
    return made;
  }

  // For each path, the files to which it may lead after the power loss, as indexes into `files_`. The latest
  // one is last. -1 means that the path doesn't exist.
  std::map<std::string, std::vector<int>> names_;
  std::vector<File> files_;
};

}  // namespace storage
