/*
 * Looks up the size and modification time of sources on background threads, so that callers
 * needn't wait for a slow disk or server. RequestInfo queues sources in a lane for files or for
 * URLs, the lane's thread stores answers by request ID, and TakeAnswers collects them after the
 * callback. The threads share ownership of the state, so they can outlive the reader.
 */
#include "infobase_builder/projects/source_file_info_reader.h"

#include <sys/stat.h>

#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <utility>

#include "filters/filter_framework_interface.h"
#include "infobase_builder/base/infobase_and_filter_session.h"

namespace infobase_builder {
namespace {

FileInfo GetUrlInfo(tagTOOLSESSION* tool, const tagSOURCEFILENODE& source) {
  constexpr int kFirstYear = 1900;
  tagTAVFLT_FILE_INFO told{};
  if (TavFlt_GetFileInfo(tool, FLTTYPE_FROM, source.filter.c_str(), source.path.c_str(),
                         source.options.c_str(), &told) != 0)
    return {FileInfo::kMissing};
  // Year 0 means that no date is known, so `modified` stays empty.
  if (told.modified.year == 0) return {FileInfo::kPresent, told.size};
  // std::tm counts months from 0 and years from 1900, so March 2024 becomes 2 and 124. timegm
  // reads the fields as UTC.
  std::tm utc{.tm_sec = told.modified.second,
              .tm_min = told.modified.minute,
              .tm_hour = told.modified.hour,
              .tm_mday = told.modified.day,
              .tm_mon = told.modified.month - 1,
              .tm_year = told.modified.year - kFirstYear};
  return {FileInfo::kPresent, told.size, timegm(&utc)};
}

FileInfo GetFileInfo(tagTOOLSESSION* tool, const tagSOURCEFILENODE& source) {
  if (source.type == kUrl) return GetUrlInfo(tool, source);
  struct stat status;
  if (stat(source.path.c_str(), &status) != 0) return {FileInfo::kMissing};
  return {FileInfo::kPresent, static_cast<uint64_t>(status.st_size), status.st_mtime};
}

}  // namespace

struct SourceFileInfoReader::Shared {
  struct Lane {
    std::deque<tagSOURCEFILENODE> waiting;
    std::thread thread;
    bool isBusy = false;  // if false, the thread has ended or is about to end
  };

  void Work(Lane& lane, tagTOOLSESSION* tool) {
    std::unique_lock lock(mutex);
    while (!lane.waiting.empty()) {
      const tagSOURCEFILENODE source = std::move(lane.waiting.front());
      lane.waiting.pop_front();
      // The lookup runs without the lock, so that new requests and TakeAnswers don't wait for it.
      lock.unlock();
      const FileInfo info = GetFileInfo(tool, source);
      lock.lock();
      answers[source.requestId] = info;
      // Only the first answer of a batch wakes the owner. The callback runs on this thread with
      // the mutex locked, so it must not call the reader's functions itself, or it would deadlock.
      if (answers.size() == 1 && wake) wake();
    }
    // The lock is held since the queue was found empty, so no request can slip in between and be
    // left without a thread.
    lane.isBusy = false;
    idle.notify_all();
  }

  std::mutex mutex;
  std::condition_variable idle;
  std::function<void()> wake;
  Lane lanes[2];  // one for files and one for URLs, indexed by FILESYSTEMTYPE
  std::map<uint64_t, FileInfo> answers;
};

SourceFileInfoReader::SourceFileInfoReader(std::function<void()> onAnswers)
    : shared_(std::make_shared<Shared>()) {
  shared_->wake = std::move(onAnswers);
}

SourceFileInfoReader::~SourceFileInfoReader() {
  constexpr std::chrono::milliseconds kPatience{200};
  std::unique_lock lock(shared_->mutex);
  shared_->wake = nullptr;
  for (Shared::Lane& lane : shared_->lanes) lane.waiting.clear();
  for (Shared::Lane& lane : shared_->lanes) {
    if (!lane.thread.joinable()) continue;
    // A lookup can't be interrupted. After 200 ms the thread is detached and finishes with its own
    // reference to the shared state.
    if (shared_->idle.wait_for(lock, kPatience, [&] { return !lane.isBusy; }))
      lane.thread.join();
    else
      lane.thread.detach();
  }
}

void SourceFileInfoReader::RequestInfo(std::vector<tagSOURCEFILENODE> sources) {
  const std::lock_guard lock(shared_->mutex);
  for (tagSOURCEFILENODE& source : sources) shared_->lanes[source.type].waiting.push_back(std::move(source));
  for (Shared::Lane& lane : shared_->lanes) {
    if (lane.waiting.empty() || std::exchange(lane.isBusy, true)) continue;
    // The old thread no longer needs the mutex, so joining can't deadlock here. Assigning to a
    // joinable std::thread would terminate the program.
    if (lane.thread.joinable()) lane.thread.join();
    lane.thread =
        std::thread([shared = shared_, &lane, tool = GetToolSession()] { shared->Work(lane, tool); });
  }
}

std::map<uint64_t, FileInfo> SourceFileInfoReader::TakeAnswers() {
  const std::lock_guard lock(shared_->mutex);
  // Leaving the map empty lets the next answer trigger the callback again.
  return std::exchange(shared_->answers, {});
}

}  // namespace infobase_builder
