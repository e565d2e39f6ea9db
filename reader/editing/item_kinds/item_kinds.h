// The kinds of item that an infobase knows by name: how the manager reaches each, and what is said about it.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "manager/tav.h"

namespace reader {

struct ItemKind {
  // A text that quotes a name, and its twin without: a message box can't show an infobase's own font.
  struct MessageVariants {
    uint32_t withName, withoutName;
  };
  struct Texts {
    uint32_t caption;
    uint32_t proposedName;  // of a name, with a number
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

  // Empty when there is no such item.
  std::string FindName(tagTAV* infobase, const tagTAVID& id) const;
  // Keeps other users off the item until the infobase is saved, and takes in what they have saved: what is
  // read of it from then on can be changed and written back. Answers the manager's code.
  int32_t LockForEditing(tagTAV* infobase, const tagTAVID& id) const;
  // Without regard to case.
  bool HasName(tagTAV* infobase, const std::string& name) const;
};

extern const ItemKind kCharStyles, kParaStyles, kLevels, kLinkStyles, kHighlighters, kFields, kGroups,
    kBookmarks;

// The first numbered name of the first kind that no item of any of these kinds has.
std::string ProposeName(tagTAV* infobase, std::span<const ItemKind* const> kinds);

// The text of notes and popups lies in fields of these names, in any case, which need not exist yet.
bool IsAnnotationField(std::string_view name);

}  // namespace reader
