/*
 * Lets the same code handle eight kinds of items by calling the manager library through each
 * kind's table of functions. The library renames and removes items by name, but a name can change
 * or pass to another item, so callers keep the ID and get the current name with `FindName`.
 * `LockForEditing` builds on this and repeats its work until name and ID match. `ProposeItemName`
 * instead searches the names of several kinds at once. Nothing is cached between calls.
 */
#include "reader/editing/item_kinds/style_and_bookmark_kinds.h"

#include <unordered_set>
#include <utility>

#include "platform/code_page.h"
#include "reader/editing/item_kinds/style_and_bookmark_kinds.enu.h"
#include "reader/view/small_dialogs/strings.enu.h"
#include "uikit/base/for_each_name_in_infobase.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

// Shared by character, paragraph and link styles and by levels, so a change to these messages
// affects all four.
constexpr NamedItemKind::Texts kStyleTexts{.caption = msg::kStyles,
                                           .proposedName = msg::kNumberedStyle,
                                           .exists = {msg::kStyleExists, msg::kThisStyleExists},
                                           .addFailed = msg::kCannotAddStyle,
                                           .deleteQuestion = {msg::kDeleteStyle, msg::kDeleteThisStyle},
                                           .deleteFailed = msg::kCannotDeleteStyle,
                                           .renameCaption = msg::kRenameStyle,
                                           .renameFailed = msg::kCannotRenameStyle};
constexpr NamedItemKind::Texts kHighlighterTexts{
    .caption = msg::kHighlighters,
    .proposedName = msg::kNumberedHighlighter,
    .exists = {msg::kHighlighterExists, msg::kThisHighlighterExists},
    .addFailed = msg::kCannotAddHighlighter,
    .deleteQuestion = {msg::kDeleteHighlighter, msg::kDeleteThisHighlighter},
    .deleteFailed = msg::kCannotDeleteHighlighter,
    .renameCaption = msg::kRenameHighlighter,
    .renameFailed = msg::kCannotRenameHighlighter};
constexpr NamedItemKind::Texts kFieldTexts{.caption = msg::kFields,
                                           .proposedName = msg::kNumberedField,
                                           .exists = {msg::kFieldExists, msg::kThisFieldExists},
                                           .addFailed = msg::kCannotAddField,
                                           .deleteQuestion = {msg::kDeleteField, msg::kDeleteThisField},
                                           .deleteFailed = msg::kCannotDeleteField,
                                           .renameCaption = msg::kRenameField,
                                           .renameFailed = msg::kCannotRenameField};
constexpr NamedItemKind::Texts kGroupTexts{.caption = msg::kGroups,
                                           .proposedName = msg::kNumberedGroup,
                                           .exists = {msg::kGroupExists, msg::kThisGroupExists},
                                           .addFailed = msg::kCannotAddGroup,
                                           .deleteQuestion = {msg::kDeleteGroup, msg::kDeleteThisGroup},
                                           .deleteFailed = msg::kCannotDeleteGroup,
                                           .renameCaption = msg::kRenameGroup,
                                           .renameFailed = msg::kCannotRenameGroup};
constexpr NamedItemKind::Texts kBookmarkTexts{
    .caption = msg::kBookmarks,
    .proposedName = msg::kNumberedBookmark,
    .exists = {},  // unused, because the dialog accepts existing names
    .addFailed = msg::kCannotAddBookmark,
    .deleteQuestion = {msg::kDeleteBookmark, msg::kDeleteThisBookmark},
    .deleteFailed = msg::kCannotDeleteBookmark,
    .renameCaption = msg::kRenameBookmark,
    .renameFailed = msg::kCannotRenameBookmark};
// Passed as `maxRenameLength` by the four kinds that use `kStyleTexts`. The others keep the
// default, TAV_NAME_SIZE - 1, which leaves room for the terminating null.
constexpr size_t kMaxStyleNameLength = 126;

}  // namespace

// clang-format off
const NamedItemKind kCharStyles{Tav_CreateCharStyleIteratorA, Tav_GetCharStyleIDA, Tav_GetCharStyleNameA,
                           Tav_RenameCharStyleA, Tav_RemoveCharStyleA, kStyleTexts, kMaxStyleNameLength};
// The functions of all kinds have the same types, so the compiler doesn't notice if a table
// contains a function of another kind.
const NamedItemKind kParaStyles{Tav_CreateParaStyleIteratorA, Tav_GetParaStyleIDA, Tav_GetParaStyleNameA,
                           Tav_RenameParaStyleA, Tav_RemoveParaStyleA, kStyleTexts, kMaxStyleNameLength};
const NamedItemKind kLevels{Tav_CreateLevelIteratorA, Tav_GetLevelIDA, Tav_GetLevelNameA,
                       Tav_RenameLevelA, Tav_RemoveLevelA, kStyleTexts, kMaxStyleNameLength};
const NamedItemKind kLinkStyles{Tav_CreateLinkStyleIteratorA, Tav_GetLinkStyleIDA, Tav_GetLinkStyleNameA,
                           Tav_RenameLinkStyleA, Tav_RemoveLinkStyleA, kStyleTexts, kMaxStyleNameLength};
// This kind and the ones below omit the last value, and so get the default `maxRenameLength`.
const NamedItemKind kHighlighters{Tav_CreateHighlighterIteratorA, Tav_GetHighlighterIDA, Tav_GetHighlighterNameA,
                             Tav_RenameHighlighterA, Tav_RemoveHighlighterA, kHighlighterTexts};
const NamedItemKind kFields{Tav_CreateFieldIteratorA, Tav_GetFieldIDA, Tav_GetFieldNameA,
                       Tav_RenameFieldA, Tav_RemoveFieldA, kFieldTexts};
const NamedItemKind kGroups{Tav_CreateGroupIteratorA, Tav_GetGroupIDA, Tav_GetGroupNameA,
                       Tav_RenameGroupA, Tav_RemoveGroupA, kGroupTexts};
const NamedItemKind kBookmarks{Tav_CreateBookmarkIteratorA, Tav_GetBookmarkIDA, Tav_GetBookmarkNameA,
                          Tav_RenameBookmarkA, Tav_RemoveBookmarkA, kBookmarkTexts};
// clang-format on

std::string NamedItemKind::FindName(tagTAV* infobase, const tagTAVID& id) const {
  char name[TAV_NAME_SIZE];
  // Each error gives an empty string, not only a missing item. The buffer is read only after
  // success.
  return getName(infobase, &id, name) == TAV_OK ? name : "";
}

// Locks the item by renaming it to the name that it already has. The manager library finds the item by this
// name, which could belong to another item by now. So the function checks the name again afterwards.
int32_t NamedItemKind::LockForEditing(tagTAV* infobase, const tagTAVID& id) const {
  // Suppose the item was "A", and another user has renamed it to "B". Renaming "A" fails with
  // TAV_NOT_FOUND, the refresh loads "B", and the names differ, so the loop runs again with "B".
  // If another item is called "A" by now, the first call succeeds for that item, but the names
  // still differ, and the loop continues in the same way.
  for (std::string name = FindName(infobase, id);;) {
    const int32_t code = rename(infobase, name.c_str(), name.c_str());
    // Other errors aren't caused by an outdated name, so trying again with a new name wouldn't
    // help.
    if (code != TAV_OK && code != TAV_NOT_FOUND) return code;
    // Another user has renamed or deleted the item, so load its current name.
    if (code == TAV_NOT_FOUND) Tav_RefreshInfobase(infobase);
    const std::string oldName = std::exchange(name, FindName(infobase, id));
    // An unchanged name ends the loop with either code. After TAV_OK, the right item was renamed.
    // After TAV_NOT_FOUND, the refresh brought no new name, and another attempt would only repeat
    // the failure. This also covers an item that had no name from the start.
    if (name == oldName) return code;
    if (!name.empty()) continue;
    // The item was deleted. Call `rename` with its old name, so that this name appears in the error message.
    // If another item has the name now, the call succeeds, and `getName` provides the error code instead.
    const int32_t result = rename(infobase, oldName.c_str(), oldName.c_str());
    char unused[TAV_NAME_SIZE];
    // Only the code of `getName` matters here, but the function needs a buffer for the name.
    return result == TAV_OK ? getName(infobase, &id, unused) : result;
  }
}

bool NamedItemKind::HasName(tagTAV* infobase, const std::string& name) const {
  tagTAVID id;
  // An empty name is never looked up. A failed lookup counts as "no such item", whatever the error
  // is.
  return !name.empty() && getId(infobase, name.c_str(), &id) == TAV_OK;
}

std::string ProposeItemName(tagTAV* infobase, std::span<const NamedItemKind* const> kinds) {
  // `kinds` must not be empty. Its first element determines the wording, and the others only
  // contribute names to avoid.
  const uint32_t proposal = kinds.front()->texts.proposedName;
  // Puts an asterisk in place of the number, as in "Style *", so that only names of this pattern
  // are listed.
  const std::string mask = uikit::FormatResourceString(proposal, {"*"});
  std::unordered_set<std::string> usedNames;
  for (const NamedItemKind* kind : kinds) {
    // If the names of a kind can't be listed, they are left out, and the proposal may then match
    // one of them. Names are stored in lower case because the manager ignores case when it
    // compares them.
    if (tagTAVITERATOR* names = nullptr; kind->createIterator(infobase, mask.c_str(), &names) == TAV_OK)
      uikit::ForEachName(names, [&](const char* name) { usedNames.insert(platform::ToLower(name)); });
  }
  // Takes the first gap: if "Style 1" and "STYLE 3" exist, the result is "Style 2". The loop ends
  // because the set is finite and each number gives a new name.
  for (size_t number = 1;; ++number) {
    const std::string name = uikit::FormatResourceString(proposal, {std::to_string(number)});
    if (!usedNames.contains(platform::ToLower(name))) return name;
  }
}

bool IsAnnotationField(std::string_view name) {
  // The names are literals and not resource strings, so they don't depend on the language of the
  // user interface.
  return platform::EqualNoCase(name, "Note") || platform::EqualNoCase(name, "Popup");
}

}  // namespace reader
