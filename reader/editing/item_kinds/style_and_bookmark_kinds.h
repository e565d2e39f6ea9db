// The kinds of items in an infobase that have names, such as styles and bookmarks. Each kind lists the
// manager library's functions for these items, and the messages about them.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "manager/tav.h"

namespace reader {

struct NamedItemKind {
  // Two variants of a message, with and without the name of an item. If an infobase has its own font,
  // `withoutName` is used, because message boxes can't display this font.
  struct MessageVariants {
    uint32_t withName, withoutName;
  };
  struct Texts {
    uint32_t caption;
    uint32_t proposedName;  // the default name for a new item, which contains a number
    MessageVariants exists;
    uint32_t addFailed;
    MessageVariants deleteQuestion;
    uint32_t deleteFailed;
    uint32_t renameCaption, renameFailed;
  };

  int32_t (*createIterator)(tagTAV*, const char* mask, tagTAVITERATOR**);
  int32_t (*getId)(tagTAV*, const char* name, tagTAVID*);
  int32_t (*getName)(tagTAV*, const tagTAVID*, char* name);
  int32_t (*rename)(tagTAV*, const char* oldName, const char* newName);
  int32_t (*remove)(tagTAV*, const char* name);
  Texts texts;
  size_t maxRenameLength = TAV_NAME_SIZE - 1;

  // Returns an empty string if there is no such item.
  std::string FindName(tagTAV* infobase, const tagTAVID& id) const;
  // Call this before you read an item that you want to change. It loads the changes that other users have
  // already saved, and prevents further changes by them until the infobase is saved. Returns the manager
  // library's error code.
  int32_t LockForEditing(tagTAV* infobase, const tagTAVID& id) const;
  // Reports whether the infobase contains an item with this name. Ignores case.
  bool HasName(tagTAV* infobase, const std::string& name) const;
};

extern const NamedItemKind kCharStyles, kParaStyles, kLevels, kLinkStyles, kHighlighters, kFields, kGroups,
    kBookmarks;

// Proposes a numbered name for an item of the first kind, such as "Style 1". Returns the first such name that
// isn't used yet by an item of any of these kinds.
std::string ProposeItemName(tagTAV* infobase, std::span<const NamedItemKind* const> kinds);

// Reports whether a field has one of the names that are reserved for the text of notes and popups. Ignores
// case. The infobase doesn't have to contain this field.
bool IsAnnotationField(std::string_view name);

}  // namespace reader
