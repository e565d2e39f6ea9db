// Which documents a run takes, and in which order. It knows no network.
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <set>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "filters/html/web/url.h"
#include "filters/kit/session.h"

namespace html {

struct IdFailure {};
// 16 random bytes as "8-4-4-4-12" digits. Throws `NoId` when the system has none to give.
std::string MakeId();
// Stored links hold it, so it must never change. `before` is that of the text in front, if any.
constexpr uint64_t kEmptyChecksum = 0xCBF29CE484222325;
uint64_t ComputeChecksum(std::string_view text, uint64_t previous = kEmptyChecksum);
// The last part of the address and a checksum of it all, the same at any time: links from elsewhere keep
// their target. Of a file in the folder only the way from there counts, so that the folder can move.
std::string MakeDocumentId(const Url& address, const Url& folder);

struct CUrl {
  bool HasAnchor(std::string_view name) const { return anchorChecksums.contains(ComputeChecksum(name)); }

  Url address;     // once it has been retrieved, that after redirects
  std::string id;  // empty when nothing of it has come: links to it lead into the web
  int32_t level = 0;
  bool isPending = true;                              // its places are not known yet
  std::unordered_set<uint64_t> anchorChecksums = {};  // the checksums of their names
  std::set<std::string> requestedAnchors =
      {};                              // where links lead that were written meanwhile; "" is its start
  std::vector<std::string> keys = {};  // of all its addresses, that which was asked for first
};

// Those that this and other runs read into the same output, by the keys of their addresses.
using KnownDocuments = std::unordered_map<std::string, tagFLTDOCUMENT>;

struct QueueLimits {
  enum Traversal { kBreadthFirst, kNewestInFront, kDepthFirst };

  int32_t levelsDeep = 0;
  uint32_t maxDocs = 10;
  bool anyHost = false, excludesParents = false, excludesSiblings = false;
  int32_t traversal = kBreadthFirst;
};

class CUrlManager {
 public:
  using MakeIdFunction = std::function<std::string(const Url& address)>;

  explicit CUrlManager(
      const QueueLimits& limits, KnownDocuments* others = nullptr,
      MakeIdFunction name = [](const Url&) { return MakeId(); })
      : limits_(limits), otherDocuments_(others), makeId_(std::move(name)) {}

  // The document of that address; null when this run does not know it.
  CUrl* Find(const Url& address) const;
  // The same, or one that is to be retrieved now; null when it is refused. The first is the start, and has
  // the ID by which other sources know it.
  CUrl* AddUrl(const Url& address, int32_t level);
  // One that only another run has read, or starts with; else null.
  const tagFLTDOCUMENT* FindInOtherRuns(const Url& address) const;
  bool AllowsAnyHost() const { return limits_.anyHost; }
  bool IsStart(const CUrl& document) const { return &document == &documents_.front(); }

  // The next to be retrieved; null when none is left. `Arrive` or `DocumentSkip` must follow.
  CUrl* NextToRetrieve();
  size_t DocumentsToRetrieve() const { return toRetrieve_.size(); }

  struct RetrievalResult {
    CUrl* document = nullptr;     // to be read later: this one, or another that has not been retrieved
    std::string existingId = {};  // else the ID under which the output has it; empty when it must not come in
  };
  // The document has been found at this address. Servers have several addresses for a page, so that in one
  // folder the same content is the same document; `content` is its checksum, if it comes from a server.
  RetrievalResult MarkRetrieved(CUrl& document, const Url& address,
                                std::optional<uint64_t> contentChecksum = std::nullopt);

  // The next to be read; null when none is left. `DocumentDone` or `DocumentSkip` must follow.
  CUrl* NextDocument();
  void DocumentDone(CUrl& document);
  // Nothing of it has come. It does not count.
  void DocumentSkip(CUrl& document);
  size_t DocumentsRemaining() const { return pending_.size(); }
  size_t DocumentsTotal() const { return countedDocuments_; }
  // By the highest number of documents alone.
  size_t DocumentsLeftOut() const { return leftOut_.size(); }

  // Those that have not been read, after a run that was stopped.
  std::vector<CUrl*> GetPending();

 private:
  bool IsAllowed(const Url& address, int32_t level) const;
  void AddKeys(CUrl& document, std::initializer_list<std::string> keys);
  RetrievalResult MergeDocuments(CUrl& document, CUrl& other);

  const QueueLimits limits_;
  KnownDocuments* const otherDocuments_;
  const MakeIdFunction makeId_;
  std::deque<CUrl> documents_;
  std::deque<CUrl*> toRetrieve_, pending_;  // to be retrieved, and then to be read
  std::unordered_map<std::string, CUrl*> known_;
  std::unordered_map<std::string, CUrl*> contents_;  // by folder and checksum
  std::vector<Url> starts_;                          // as it was given, and after redirects
  size_t countedDocuments_ = 0;                      // asked for, pending or done
  std::unordered_set<std::string> leftOut_;
};

}  // namespace html
