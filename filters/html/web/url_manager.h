// Which documents a run takes, and in which order. It knows no network.
#pragma once

#include <cstdint>
#include <deque>
#include <unordered_map>
#include <vector>

#include "filters/html/web/url.h"

namespace html {

struct NoId {};
// 16 random bytes as "8-4-4-4-12" digits. Throws `NoId` when the system has none to give.
std::string MakeId();

struct CUrl {
  Url address;  // once it has been retrieved, that after redirects
  std::string id;
  int32_t level = 0;
  bool isPending = true;
  std::vector<std::string> wantedNames;  // what links have asked for behind "#" while it was pending
};

// Pages that other runs read into the same output, by the keys of their addresses.
using OtherSources = std::unordered_map<std::string, CUrl>;

struct QueueLimits {
  enum Traversal { kBreadthFirst, kNewestInFront, kDepthFirst };

  int32_t levelsDeep = 0;
  uint32_t maxDocs = 10;
  bool anyHost = false, excludesParents = false, excludesSiblings = false;
  int32_t traversal = kBreadthFirst;
};

class CUrlManager {
 public:
  explicit CUrlManager(const QueueLimits& limits, OtherSources* sources = nullptr)
      : limits_(limits), sources_(sources) {}

  // The document of that address, known or queued now; null when it is refused. The first is the start, and
  // has the ID by which other sources know it.
  CUrl* AddUrl(const Url& address, int32_t level);
  // Null unless it is the start of a run.
  CUrl* FindSource(const Url& address) const;
  bool TakesAnyHost() const { return limits_.anyHost; }
  bool IsStart(const CUrl& document) const { return &document == &documents_.front(); }

  // Null when none is left. It counts as pending until one of the following is called.
  CUrl* NextDocument();
  void DocumentDone(CUrl& document);
  // It does not count, and a later link may queue its address again.
  void DocumentSkip(CUrl& document);
  size_t DocumentsRemaining() const { return pending_.size(); }

  // The server has sent a document on. When that is the address of another known one, that is the result,
  // and stands for this from now on.
  CUrl* Redirect(CUrl& document, const Url& address);

 private:
  bool Admits(const Url& address, int32_t level) const;

  const QueueLimits limits_;
  OtherSources* const sources_;
  std::deque<CUrl> documents_;
  std::deque<CUrl*> pending_;
  std::unordered_map<std::string, CUrl*> known_;
  std::vector<Url> starts_;  // as it was given, and after redirects
  size_t counted_ = 0;       // pending or done
};

}  // namespace html
