// Decides which documents a run imports, and in which order. A run is the import of one source, including the
// documents that it links to. This code doesn't access the network.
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
// Returns 16 random bytes as hexadecimal digits in groups of 8-4-4-4-12. Throws `IdFailure` if the system
// can't provide random bytes.
std::string MakeId();
// Stored links contain this checksum, so the algorithm must never change. `previous` is the checksum of the
// preceding text, if any.
constexpr uint64_t kEmptyChecksum = 0xCBF29CE484222325;
uint64_t ComputeTextChecksum(std::string_view text, uint64_t previous = kEmptyChecksum);
// Returns an ID that consists of the last part of the address and a checksum of the whole address. It is
// always the same, so that links from other infobases remain valid. For a file in `folder`, only the relative
// path counts, so that the folder can be moved. If an infobase contains several copies of the document, each
// of them has another `copyNumber`, and therefore another ID.
std::string MakeDocumentId(const Url& address, const Url& folder, uint32_t copyNumber = 1);

struct CUrl {
  bool HasAnchor(std::string_view name) const { return anchorChecksums.contains(ComputeTextChecksum(name)); }

  Url address;     // after retrieval, the address that the redirects led to
  std::string id;  // empty if no part of the document was imported; links to it then lead to the web
  int32_t level = 0;
  bool isPending = true;                              // true until it is converted or left out
  std::unordered_set<uint64_t> anchorChecksums = {};  // checksums of the anchor names
  // Anchors that links have used while the document was pending. "" is the start of the document.
  std::set<std::string> requestedAnchors = {};
  // Keys of all addresses of the document, beginning with the requested address.
  std::vector<std::string> keys = {};
  // Addresses of the next page and the parent page in a manual; nullopt if the document doesn't specify them.
  std::optional<Url> next = std::nullopt, up = std::nullopt;
};

// The documents that this run and others import into the same output, by the keys of their addresses.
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

  // Returns the document with this address, or null if it isn't part of this run.
  CUrl* Find(const Url& address) const;
  // Returns the document with this address. If it is new, adds it to the queue, or returns null if the limits
  // exclude it. The first document is the start page. It gets the ID that other sources use for links to it.
  CUrl* AddUrl(const Url& address, int32_t linkDepth);
  // Returns the document with this address if other runs have added it, but not this run. Such a document has
  // already been imported, or is the start page of a later run. Otherwise, returns null.
  const tagFLTDOCUMENT* FindInOtherRuns(const Url& address) const;
  bool AllowsAnyHost() const { return limits_.anyHost; }
  bool FollowsLinksAtDepth(int32_t linkDepth) const { return linkDepth <= limits_.levelsDeep; }
  bool IsStartDocument(const CUrl& document) const { return &document == &documents_.front(); }

  // Returns the next document to retrieve, or null if none is left. The caller must then call `MarkRetrieved`
  // or `DocumentSkip`.
  CUrl* TakeNextToRetrieve();
  size_t DocumentsToRetrieve() const { return toRetrieve_.size(); }

  struct RetrievalResult {
    // The document to convert later. This is another document if the queue already contained one with the
    // same address.
    CUrl* document = nullptr;
    // Only used if `document` is null: the ID of the document with the same address or content that is
    // already part of this or another run. Empty if the retrieved document must not be imported.
    std::string existingId = {};
  };
  // Records that the document was retrieved from this address, which may differ from the requested one after
  // redirects. Servers may have several addresses for a page, so documents with the same content in the same
  // folder are treated as one. `contentChecksum` is the checksum of the content if it comes from a server.
  RetrievalResult MarkRetrieved(CUrl& document, const Url& address,
                                std::optional<uint64_t> contentChecksum = std::nullopt);

  // Returns the next retrieved document whose links must be added to the queue, or null if none is left.
  CUrl* TakeNextToScan();
  // Puts the scanned documents into the order in which they are converted (see `SortForReading`).
  void SortScanned();

  // Returns the next scanned document to convert, or null if none is left. The caller must then call
  // `DocumentDone` or `DocumentSkip`.
  CUrl* NextDocument();
  void DocumentDone(CUrl& document);
  // Records that no part of the document has been or will be imported. The document doesn't count toward the
  // maximum number of documents.
  void DocumentSkip(CUrl& document);
  size_t DocumentsRemaining() const { return pending_.size(); }
  size_t DocumentsTotal() const { return countedDocuments_; }
  // Returns how many documents were left out only because the maximum number was reached.
  size_t DocumentsLeftOut() const { return leftOut_.size(); }

  // Returns the documents that haven't been converted or left out yet, in the order in which they should be
  // converted.
  std::deque<CUrl*> GetPending();

 private:
  bool IsAddressAllowed(const Url& address, int32_t linkDepth) const;
  void AddDocumentKeys(CUrl& document, std::initializer_list<std::string> keys);
  RetrievalResult MergeDocuments(CUrl& document, CUrl& duplicate);

  const QueueLimits limits_;
  KnownDocuments* const otherDocuments_;
  const MakeIdFunction makeId_;
  std::deque<CUrl> documents_;
  std::deque<CUrl*> toRetrieve_, toScan_, pending_;  // documents to retrieve, to scan and to convert
  std::unordered_map<std::string, CUrl*> known_;
  std::unordered_map<std::string, CUrl*> contents_;  // documents by folder and checksum of their content
  std::vector<Url> starts_;      // the address of the start page as it was given, and after redirects
  size_t countedDocuments_ = 0;  // documents that are queued, retrieved or converted
  std::unordered_set<std::string> leftOut_;
};

}  // namespace html
