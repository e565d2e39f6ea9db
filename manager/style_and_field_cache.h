// Caches the names, IDs and settings of recently used items in an infobase.
#pragma once

#include <cstring>
#include <list>
#include <map>
#include <string>
#include <vector>

#include "common/txr.h"

namespace manager {

enum class ItemKind {
  kField,
  kHighlighter,
  kLinkStyle,
  kCharStyle,
  kLevel,
  kParaStyle,
  kGroup,
  kBookmark,
  kDestination,
  kObject,
};

// The cached settings of a field. For highlighters, link styles and character styles, a tagTAVCHARA is cached
// instead. Groups, bookmarks, destinations and objects have no settings.
struct FieldSettings {
  tagTAVCHARA format;
  uint32_t type;
  uint32_t indexOptions;
  uint32_t flags;
};

// Settings of levels and paragraph styles.
struct ParaSettings {
  tagTAVCHARA format;
  uint32_t depth;  // rank of the level, where 1 is the highest; 0 for paragraph styles
  tagTAVPARA para;
  tagTAVSTYLE style;
};

// Contains at most one entry for each item, which can be found by its ID or name. Names are found regardless
// of the case of the letters A to Z. If the cache is full, the least recently used items are removed.
class CNameIDCache {
 public:
  explicit CNameIDCache(size_t limit = 1 << 20) : limit_(limit) {}

  struct Item {
    ItemKind kind;
    tagTAVID id;
    std::string name;
    std::string className = {};  // class of an object; empty for all other items
    bool isNameExact = true;     // false if `name` is from a client's request, which may spell it differently
                                 // than the infobase
    std::vector<uint8_t> settings = {};

    template <class Settings>
    Settings GetSettings() const {
      Settings copy;
      memcpy(&copy, settings.data(), sizeof copy);
      return copy;
    }
    template <class Settings>
    void SetSettings(const Settings& newSettings) {
      const auto* bytes = reinterpret_cast<const uint8_t*>(&newSettings);
      settings.assign(bytes, bytes + sizeof newSettings);
    }
  };

  // Clears the cache if `currentVersion` differs from the value in the previous call. This value is the
  // infobase's change version, a number that changes whenever the infobase changes.
  void MoveTo(uint32_t currentVersion);

  // Return null if the item isn't in the cache. The pointer is valid until an item is added, renamed or
  // removed.
  Item* Find(ItemKind kind, const tagTAVID& id);
  Item* Find(ItemKind kind, const std::string& name, const std::string& className = {});

  const Item& Add(Item item);  // the reference is valid until the cache is changed again
  void Rename(ItemKind kind, const std::string& oldName, const std::string& newName,
              const std::string& className = {});
  void Remove(ItemKind kind, const tagTAVID& id);
  void RemoveAllOf(ItemKind kind);

  const Item* FindLevelAt(uint32_t depth) const;

  size_t SizeInBytes() const { return bytes_; }

 private:
  using Items = std::list<Item>;  // most recently used first
  using IdKey = std::pair<ItemKind, tagTAVID>;
  using NameKey = std::pair<ItemKind, std::string>;

  static size_t GetItemSize(const Item& item);
  static NameKey MakeNameKey(ItemKind kind, const std::string& name, const std::string& className);
  Item* MarkAsUsed(Items::iterator item);
  void Remove(Items::iterator item);

  size_t limit_;
  size_t bytes_ = 0;
  uint32_t version_ = 0;
  Items items_;
  std::map<IdKey, Items::iterator> byId_;
  std::map<NameKey, Items::iterator> byName_;
};

}  // namespace manager
