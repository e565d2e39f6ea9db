/*
 * Keeps items in one list ordered by last use, with two maps that point into it, one by ID and one
 * by lowercase name. A successful Find moves the item to the front, so Add can evict from the
 * back. All removals end in the Remove that takes an iterator, which keeps the list, maps and byte
 * count in step. It recalculates the size and name key from the item, so a name must not be
 * changed in place; Rename adds a changed copy instead.
 */
#include "manager/style_and_field_cache.h"

#include "common/ascii_case.h"

namespace manager {

size_t CNameIDCache::GetItemSize(const Item& item) {
  return 84 + 2 * (item.name.size() + item.className.size()) + item.settings.size();
}

CNameIDCache::NameKey CNameIDCache::MakeNameKey(ItemKind kind, const std::string& name,
                                                const std::string& className) {
  // The zero byte keeps class "ab" with name "c" apart from class "a" with name "bc".
  return {kind, common::ToAsciiLower(className) + '\0' + common::ToAsciiLower(name)};
}

void CNameIDCache::MoveTo(uint32_t currentVersion) {
  if (currentVersion == version_) return;
  version_ = currentVersion;
  while (!items_.empty()) Remove(items_.begin());
}

CNameIDCache::Item* CNameIDCache::MarkAsUsed(Items::iterator item) {
  // Splicing moves the list node without invalidating iterators, so both maps stay correct.
  items_.splice(items_.begin(), items_, item);
  return &*item;
}

CNameIDCache::Item* CNameIDCache::Find(ItemKind kind, const tagTAVID& id) {
  const auto found = byId_.find({kind, id});
  return found == byId_.end() ? nullptr : MarkAsUsed(found->second);
}

CNameIDCache::Item* CNameIDCache::Find(ItemKind kind, const std::string& name, const std::string& className) {
  const auto found = byName_.find(MakeNameKey(kind, name, className));
  return found == byName_.end() ? nullptr : MarkAsUsed(found->second);
}

const CNameIDCache::Item& CNameIDCache::Add(Item item) {
  const NameKey name = MakeNameKey(item.kind, item.name, item.className);
  // The new item may share its ID with one old entry and its name with another, so both are
  // removed.
  Remove(item.kind, item.id);
  if (const auto old = byName_.find(name); old != byName_.end()) Remove(old->second);
  while (!items_.empty() && bytes_ >= limit_) Remove(--items_.end());

  // The limit was tested without the new item, so the total can exceed it until the next Add.
  bytes_ += GetItemSize(item);
  items_.push_front(std::move(item));
  byId_[{items_.front().kind, items_.front().id}] = items_.begin();
  byName_[name] = items_.begin();
  return items_.front();
}

// Renames an item in the cache. If the old name isn't found, the cache may still contain the item with a
// different spelling. All items of this kind are then removed, because it isn't known which of them was
// renamed.
void CNameIDCache::Rename(ItemKind kind, const std::string& oldName, const std::string& newName,
                          const std::string& className) {
  const Item* found = Find(kind, oldName, className);
  if (!found) return RemoveAllOf(kind);
  // A copy is needed because Add removes the old entry with this ID, which `found` points to.
  Item renamed = *found;
  renamed.name = newName;
  renamed.isNameExact = true;
  Add(std::move(renamed));
}

void CNameIDCache::Remove(Items::iterator item) {
  bytes_ -= GetItemSize(*item);
  byId_.erase({item->kind, item->id});
  byName_.erase(MakeNameKey(item->kind, item->name, item->className));
  items_.erase(item);
}

void CNameIDCache::Remove(ItemKind kind, const tagTAVID& id) {
  if (const auto found = byId_.find({kind, id}); found != byId_.end()) Remove(found->second);
}

void CNameIDCache::RemoveAllOf(ItemKind kind) {
  for (auto item = items_.begin(); item != items_.end();) {
    // Remove invalidates `item`, so its successor is determined first.
    const auto next = std::next(item);
    if (item->kind == kind) Remove(item);
    item = next;
  }
}

const CNameIDCache::Item* CNameIDCache::FindLevelAt(uint32_t depth) const {
  for (const Item& item : items_) {
    // The kind is tested first, because only some kinds store ParaSettings.
    if (item.kind == ItemKind::kLevel && item.GetSettings<ParaSettings>().depth == depth) return &item;
  }
  return nullptr;
}

}  // namespace manager
