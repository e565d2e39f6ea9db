#include "filters/html/web/url_manager.h"

#include <algorithm>

#include "platform/random.h"

namespace html {
namespace {

// Without its last slash. A last step without a dot is taken for a folder.
std::string_view FolderOf(const Url& url) {
  const std::string_view path = url.path;
  const size_t slash = path.rfind('/');
  return path.ends_with('/') || path.find('.', slash) != path.npos ? path.substr(0, slash) : path;
}

bool IsParent(const Url& candidate, const Url& start) {
  return FolderOf(candidate).size() < FolderOf(start).size() && start.path.starts_with(FolderOf(candidate));
}

}  // namespace

std::string MakeId() {
  uint8_t bytes[16];
  if (!platform::RandomBytes(bytes, sizeof bytes)) throw NoId{};
  std::string id;
  for (size_t i = 0; i < sizeof bytes; ++i) {
    if (i == 4 || i == 6 || i == 8 || i == 10) id += '-';
    id += {"0123456789abcdef"[bytes[i] >> 4], "0123456789abcdef"[bytes[i] & 15]};
  }
  return id;
}

CUrl* CUrlManager::AddUrl(const Url& address, int32_t level) {
  if (!address.CanBeRetrieved()) return nullptr;
  std::string key = address.Key();
  if (const auto found = known_.find(key); found != known_.end()) return found->second;
  if (!Admits(address, level)) return nullptr;

  // One that is listed twice has its places only once.
  CUrl* const source = starts_.empty() ? FindSource(address) : nullptr;
  const bool isKnown = source && std::exchange(source->isPending, false);
  CUrl& document = documents_.emplace_back(CUrl{address, isKnown ? source->id : MakeId(), level});
  document.address.fragment.reset();
  if (starts_.empty()) starts_.push_back(address);
  known_.emplace(std::move(key), &document);
  limits_.traversal == QueueLimits::kDepthFirst ? pending_.push_back(&document)
                                                : pending_.push_front(&document);
  ++counted_;
  return &document;
}

CUrl* CUrlManager::FindSource(const Url& address) const {
  if (!sources_) return nullptr;
  const auto found = sources_->find(address.Key());
  return found == sources_->end() ? nullptr : &found->second;
}

bool CUrlManager::Admits(const Url& address, int32_t level) const {
  if (counted_ >= limits_.maxDocs) return false;
  if (starts_.empty()) return true;
  if (level > limits_.levelsDeep) return false;
  if (!limits_.anyHost && !std::ranges::count(starts_, address.host, &Url::host)) return false;
  return std::ranges::none_of(starts_, [&](const Url& start) {
    return address.scheme == start.scheme && address.host == start.host &&
           ((limits_.excludesParents && IsParent(address, start)) ||
            (limits_.excludesSiblings && FolderOf(address) == FolderOf(start)));
  });
}

CUrl* CUrlManager::NextDocument() {
  if (pending_.empty()) return nullptr;
  CUrl* next = pending_.back();
  pending_.pop_back();
  return next;
}

void CUrlManager::DocumentDone(CUrl& document) {
  document.isPending = false;
  document.wantedNames = {};
}

void CUrlManager::DocumentSkip(CUrl& document) {
  DocumentDone(document);
  --counted_;
  const auto found = known_.find(document.address.Key());
  if (found != known_.end() && found->second == &document) known_.erase(found);
}

CUrl* CUrlManager::Redirect(CUrl& document, const Url& address) {
  CUrl* const known = known_.try_emplace(address.Key(), &document).first->second;
  if (known != &document) return known_[document.address.Key()] = known;
  if (IsStart(document)) starts_.push_back(address);
  document.address = address;
  document.address.fragment.reset();
  return nullptr;
}

}  // namespace html
