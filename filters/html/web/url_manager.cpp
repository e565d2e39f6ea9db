/*
 * Passes documents through a chain of queues: `AddUrl` fills `toRetrieve_`, `MarkRetrieved` fills
 * `toScan_`, `TakeNextToScan` fills `pending_`, and `NextDocument` empties it. `known_` finds a
 * document by any of its keys, so that an address isn't queued twice; documents that turn out to
 * be equal only after retrieval are merged. The queues and maps point into `documents_`, which
 * only grows at its end, so the pointers stay valid. `otherDocuments_`, if present, carries the
 * IDs from run to run.
 */
#include "filters/html/web/url_manager.h"

#include <algorithm>
#include <utility>

#include "common/message.h"
#include "filters/html/syntax/character_classes.h"
#include "filters/html/web/imported_page_order.h"
#include "platform/random_bytes.h"

namespace html {
namespace {

// Returns the path of the folder without a slash at the end. If the last segment has no dot, it is assumed to
// be a folder.
std::string_view GetFolder(const Url& url) {
  const std::string_view path = url.path;
  const size_t slash = path.rfind('/');
  // "/docs/a.html", "/docs/" and "/docs" all give "/docs".
  return path.ends_with('/') || path.find('.', slash) != path.npos ? path.substr(0, slash) : path;
}

bool IsParent(const Url& candidate, const Url& start) {
  return GetFolder(candidate).size() < GetFolder(start).size() &&
         start.path.starts_with(GetFolder(candidate));
}

}  // namespace

std::string MakeId() {
  uint8_t bytes[16];
  if (!platform::FillRandomBytes(bytes, sizeof bytes)) throw IdFailure{};
  std::string id;
  for (size_t i = 0; i < sizeof bytes; ++i) {
    if (i == 4 || i == 6 || i == 8 || i == 10) id += '-';
    id += {"0123456789abcdef"[bytes[i] >> 4], "0123456789abcdef"[bytes[i] & 15]};
  }
  return id;
}

uint64_t ComputeTextChecksum(std::string_view text, uint64_t previous) {
  // This is FNV-1a with 64 bits; the multiplication wraps around. Passing the checksum of "a" as
  // `previous` for "b" gives the checksum of "ab". Without the cast, bytes above 127 would be
  // extended with their sign and change the result.
  for (const char c : text) previous = (previous ^ static_cast<uint8_t>(c)) * 0x100000001B3;
  return previous;
}

std::string MakeDocumentId(const Url& address, const Url& folder, uint32_t copyNumber) {
  constexpr size_t kMaxName = 19;  // An ID has at most 36 characters, including 17 for the checksum.
  std::string name = address.GetLastSegment();
  std::erase_if(name, [](char c) { return !IsAsciiAlphanumeric(c) && c != '.' && c != '_'; });
  name.resize(std::min(name.size(), kMaxName));

  std::string relativeKey = address.GetKey();
  // The slash at the end prevents the folder "/docs" from matching "/docs2/a.html".
  if (const std::string start = folder.GetKey() + '/'; relativeKey.starts_with(start))
    relativeKey.erase(0, start.size());
  // The first copy gets no number, so its ID is that of a single document. A normalized address
  // encodes spaces, so the suffix can't be mistaken for a part of it.
  if (copyNumber > 1) relativeKey += ' ' + std::to_string(copyNumber);
  const uint64_t sum = ComputeTextChecksum(relativeKey);
  return name + common::FormatPrintf("-%08x%08x", {sum >> 32, sum & UINT32_MAX});
}

CUrl* CUrlManager::Find(const Url& address) const {
  // For addresses that aren't files, both keys are equal. For files, the second one also finds a
  // document through a symbolic link.
  for (const auto name : {&Url::GetKey, &Url::GetFileKey})
    if (const auto found = known_.find((address.*name)()); found != known_.end()) return found->second;
  return nullptr;
}

CUrl* CUrlManager::AddUrl(const Url& address, int32_t linkDepth) {
  if (!address.CanBeRetrieved()) return nullptr;
  // Comes before the limits, so that links to a known document work at any depth.
  if (CUrl* known = Find(address)) return known;
  if (!IsAddressAllowed(address, linkDepth)) return nullptr;
  const std::string key = address.GetKey();
  // A set counts an address once, however many links lead to it.
  if (countedDocuments_ >= limits_.maxDocs) return leftOut_.insert(key), nullptr;
  // The address may have been left out earlier, but merged and skipped documents make room again.
  leftOut_.erase(key);

  // Only the start page, for which `starts_` is still empty, can take over an ID from another run.
  const tagFLTDOCUMENT* const source = starts_.empty() ? FindInOtherRuns(address) : nullptr;
  // If the user lists the same source twice, the second copy needs a new ID, because the first copy already
  // contains the destinations with the original ID.
  std::string id = !source ? makeId_(address) : source->isRead ? MakeId() : source->name;
  CUrl& document = documents_.emplace_back(CUrl{address, std::move(id), linkDepth});
  document.address.fragment.reset();
  if (starts_.empty()) starts_.push_back(address);
  // The requested address must be the first key, because `MarkRetrieved` reads it from `keys[0]`.
  AddDocumentKeys(document, {key, address.GetFileKey()});
  toRetrieve_.push_back(&document);
  ++countedDocuments_;
  return &document;
}

const tagFLTDOCUMENT* CUrlManager::FindInOtherRuns(const Url& address) const {
  if (!otherDocuments_) return nullptr;
  for (const auto name : {&Url::GetKey, &Url::GetFileKey}) {
    const std::string key = (address.*name)();
    // `DocumentDone` also enters the documents of this run into the shared table, so they must be
    // ruled out here.
    if (known_.contains(key)) return nullptr;
    if (const auto found = otherDocuments_->find(key); found != otherDocuments_->end()) return &found->second;
  }
  return nullptr;
}

void CUrlManager::AddDocumentKeys(CUrl& document, std::initializer_list<std::string> keys) {
  for (const std::string& key : keys)
    if (known_.emplace(key, &document).second) document.keys.push_back(key);
}

bool CUrlManager::IsAddressAllowed(const Url& address, int32_t linkDepth) const {
  if (starts_.empty()) return true;
  if (!FollowsLinksAtDepth(linkDepth)) return false;
  // `starts_` holds the start address before and after redirects, so links to either host are
  // allowed.
  if (!limits_.anyHost && !std::ranges::count(starts_, address.host, &Url::host)) return false;
  return std::ranges::none_of(starts_, [&](const Url& start) {
    return address.scheme == start.scheme && address.host == start.host &&
           ((limits_.excludesParents && IsParent(address, start)) ||
            (limits_.excludesSiblings && GetFolder(address) == GetFolder(start)));
  });
}

CUrl* CUrlManager::TakeNextToRetrieve() {
  if (toRetrieve_.empty()) return nullptr;
  CUrl* next = toRetrieve_.front();
  toRetrieve_.pop_front();
  return next;
}

CUrl* CUrlManager::TakeNextToScan() {
  if (toScan_.empty()) return nullptr;
  // Always takes from the back. `MarkRetrieved` determines the order: it adds the newest document
  // at the back for depth-first traversal, and otherwise at the front, so that the oldest comes
  // first.
  CUrl* next = toScan_.back();
  toScan_.pop_back();
  pending_.push_back(next);
  return next;
}

void CUrlManager::SortScanned() {
  pending_ = SortForReading(*this, pending_);
}

CUrl* CUrlManager::NextDocument() {
  if (pending_.empty()) return nullptr;
  CUrl* next = pending_.front();
  pending_.pop_front();
  return next;
}

void CUrlManager::DocumentDone(CUrl& document) {
  document.isPending = false;
  if (!otherDocuments_) return;
  for (const std::string& key : document.keys) {
    tagFLTDOCUMENT& entry = otherDocuments_->try_emplace(key, document.id).first->second;
    // If another run has already entered a different ID for this key, that entry stays unchanged.
    if (entry.name == document.id)
      entry.isRead = true, entry.hasDestinations = !document.anchorChecksums.empty();
  }
}

void CUrlManager::DocumentSkip(CUrl& document) {
  std::erase(pending_, &document);
  // Must precede `DocumentDone`, so that new entries in the shared table get the empty ID.
  document.id.clear();
  DocumentDone(document);
  --countedDocuments_;
}

std::deque<CUrl*> CUrlManager::GetPending() {
  std::deque<CUrl*> pending;
  // Goes through all documents instead of `pending_`, so those that are still waiting for
  // retrieval or scanning are included.
  for (CUrl& document : documents_)
    if (document.isPending) pending.push_back(&document);
  return SortForReading(*this, pending);
}

CUrlManager::RetrievalResult CUrlManager::MarkRetrieved(CUrl& document, const Url& address,
                                                        std::optional<uint64_t> contentChecksum) {
  const std::string& asked = document.keys[0];
  const std::string bytes =
      contentChecksum ? address.Resolve(".")->GetKey() + '#' + std::to_string(*contentChecksum) : "";
  for (const std::string& key : {address.GetKey(), address.GetFileKey()}) {
    const auto known = known_.find(key);
    if (known != known_.end() && known->second != &document) {
      CUrl& other = *known->second;
      const RetrievalResult joined = MergeDocuments(document, other);
      // The other document was still waiting for retrieval, and its content has just arrived. It
      // leaves the queue and is recorded as retrieved instead, which saves a second request.
      if (std::erase(toRetrieve_, &other) > 0) return MarkRetrieved(other, address, contentChecksum);
      if (contentChecksum) contents_.emplace(bytes, &other);
      return joined;
    }
    const auto other = otherDocuments_ ? otherDocuments_->find(key) : KnownDocuments::iterator();
    // An entry for the requested address itself is no reason to stop: the start page may have
    // taken its ID from there.
    if (key == asked || !otherDocuments_ || other == otherDocuments_->end()) continue;
    const tagFLTDOCUMENT found = other->second;
    // Redirects led to a document of another run. The requested address now refers to it too, and
    // removing the keys from `known_` lets `FindInOtherRuns` return it for later links.
    otherDocuments_->insert_or_assign(asked, found);
    for (const std::string& name : document.keys) known_.erase(name);
    document.isPending = false;
    --countedDocuments_;
    return {nullptr, found.name};
  }
  if (const auto same = contents_.find(bytes); same != contents_.end())
    return MergeDocuments(document, *same->second);
  // Redirects may lead to an address that the limits exclude, so the final address is checked
  // again.
  if (!IsStartDocument(document) && !IsAddressAllowed(address, document.level)) return {};

  if (contentChecksum) contents_.emplace(bytes, &document);
  AddDocumentKeys(document, {address.GetKey(), address.GetFileKey()});
  if (IsStartDocument(document)) starts_.push_back(address);
  document.address = address;
  document.address.fragment.reset();
  if (limits_.traversal == QueueLimits::kDepthFirst)
    toScan_.push_back(&document);
  else
    toScan_.push_front(&document);
  return {&document};
}

// Merges `document` into `duplicate`, which has the same address or content. All addresses of `document` then
// refer to `duplicate`.
CUrlManager::RetrievalResult CUrlManager::MergeDocuments(CUrl& document, CUrl& duplicate) {
  for (const std::string& key : document.keys) known_[key] = &duplicate;
  std::ranges::move(std::exchange(document.keys, {}), std::back_inserter(duplicate.keys));
  // The shorter way from the start page counts, so that links are followed as far as the limits
  // permit.
  duplicate.level = std::min(duplicate.level, document.level);
  document.isPending = false;
  --countedDocuments_;
  // The document was recorded before it received the additional keys, so they must be entered now.
  if (!duplicate.isPending) DocumentDone(duplicate);
  return {nullptr, duplicate.id};
}

}  // namespace html
