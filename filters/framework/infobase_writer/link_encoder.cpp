/*
 * Translates the filter codes that begin links into a link style and a `LinkData`. The main
 * distinction is whether a link stays in this infobase, in which case it needs the ID of its
 * target, or leads to another one, in which case a locator and a name or query are stored. Jump
 * destinations and named popups that don't exist yet are created at once, so that a link can
 * precede its target. If a target had to be stored with a different name, its new ID is remembered
 * and takes precedence over a search by name, so that later links reach the same item.
 */
#include "filters/framework/infobase_writer/link_encoder.h"

#include "common/infobase_locator.h"
#include "filters/framework/infobase/adding_items_with_unique_names.h"
#include "filters/framework/infobase/embedded_object_copying.h"
#include "filters/framework/infobase/object_and_property_name_constants.h"
#include "filters/framework/infobase/strings.enu.h"
#include "filters/kit/default_link_style.h"
#include "filters/kit/strings.enu.h"
#include "platform/code_page.h"
#include "platform/path.h"
#include "platform/paths_from_other_systems.h"
#include "uikit/base/link_style_lookup.h"

namespace framework::infobase {
namespace {

using common::LinkData;
using common::LinkType;

constexpr std::string_view kWebCommand = "%@ ";  // prefix of commands that open a web address

// Null gives an empty string. At most `maxLength` bytes are read, so a longer text is cut, which
// keeps the link within the limits of `WriteLinkData`.
std::string Truncate(const char* text, size_t maxLength) {
  return text ? std::string(text, strnlen(text, maxLength)) : std::string();
}

// Returns the file that a path in a link refers to, or an empty string if it doesn't exist. Relative paths
// start in the folder of the infobase. For a shadow, the folder of its master is searched first.
std::string FindLinkedFile(tagTAV* infobase, std::string_view path) {
  for (const auto getLocator : {Tav_GetMasterUILA, Tav_GetUILA}) {
    // The locator starts out empty, so if a call fails and leaves it alone, the loop can skip this
    // folder.
    char locator[TAV_PATH_SIZE] = "";
    getLocator(infobase, locator);
    const std::string folder = platform::GetDir(common::SplitUIL(locator).path);
    if (folder.empty()) continue;
    if (std::string found = platform::FindForeignPath(folder, path); !found.empty()) return found;
  }
  return {};
}

int32_t DescribeText(LinkType type, std::string_view text, LinkData* link) {
  link->type = type;
  link->text = text;
  return 0;
}

// `queries` determines for which infobase the query is converted. If the conversion fails,
// `link->query` stays unchanged.
int32_t Encode(StoredLinkQueryConverter& queries, const char* text, LinkData* link) {
  std::optional<std::string> stored = queries.EncodeQuery(text);
  if (!stored) return TFERR_NOT_MADE;
  link->query = std::move(*stored);
  return 0;
}

}  // namespace

// Tries the style that the code names, then the default style, which is created if necessary. A
// style that is named but missing is an error unless the default style applies to the code.
int32_t LinkEncoder::FindStyle(TFCODE code, const void* data, uintptr_t number, tagTAVID* style) {
  const char* const name = NullToEmpty(flt::GetLinkStyleName({code, data, number}).data());
  if (!IsEmpty(name) && Tav_GetLinkStyleIDA(infobase_, name, style) == TAV_OK) return 0;

  // The result is used without a check, so `code` must be one that has a default style.
  // `WriteLinkCode` tests this with the same function before it begins a link.
  const flt::DefaultLinkStyle& defaults = *flt::FindDefaultLinkStyle(code);
  const char* const defaultName = host_.Text(defaults.nameId);
  if (!flt::UsesDefaultLinkStyle({code, data, number}, defaultName)) {
    host_.Log(msg::kNotDefined, host_.Text(msg::kLinkStyle), name);
    return TFERR_NOT_DEFINED;
  }
  // The flags restrict the format to the underline and the text color. The other members stay
  // zero.
  tagTAVCHARA format{sizeof format, TAVCHAR_UNDERLINE | TAVCHAR_TEXTCOLOR};
  format.underline = 1;
  format.textColor = defaults.color;
  return host_.LogIfNotDefined(uikit::FindOrAddLinkStyle(infobase_, defaultName, format, style),
                               msg::kLinkStyle);
}

// The type of `data` depends on the code: a structure for some, plain text for others. `number`
// matters only for `TF_JUMP_LINK`, where it is a pointer to the requested ID or null. On an error,
// `link` may be partly filled in and must not be written.
int32_t LinkEncoder::DescribeLink(TFCODE code, const void* data, uintptr_t number, LinkData* link) {
  const auto text = static_cast<const char*>(data);
  switch (code) {
    case TF_JUMP_LINK:
      return DescribeJump(*static_cast<const FLTJUMPLINK*>(data), ToPointer<tagTAVID>(number), link);
    case TF_OBJECT_LINK:
      return DescribeObject(*static_cast<const FLTOBJECTLINK*>(data), link);
    case TF_QUERY_LINK:
      return DescribeQuery(*static_cast<const FLTQUERYLINK*>(data), link);
    case TF_ENDNOTE_LINK:
      return DescribeEndNote(*static_cast<const FLTQUERYNOTE*>(data), link);
    case TF_PROGRAM_LINK: {
      const std::string_view command = NullToEmpty(static_cast<const FLTPROGRAMLINK*>(data)->command);
      // A program link can hide a web address. For example, "%@ index.htm" becomes a web link to
      // "index.htm", while "notepad.exe" remains a program link.
      if (!command.starts_with(kWebCommand)) return DescribeText(LinkType::kProgram, command, link);
      return DescribeText(LinkType::kWeb, command.substr(kWebCommand.size()), link);
    }
    case TF_DATA_LINK:
      link->type = LinkType::kData;
      return FindObject(kDataClass, text, &link->id);
    case TF_NAMED_POPUP_LINK:
      link->type = LinkType::kNamedPopup;
      return FindNamedPopup(text, &link->id);
    case TF_SCRIPT_LINK:
      return DescribeText(LinkType::kScript, text, link);
    case TF_COMMAND_LINK:
      return DescribeText(LinkType::kCommand, text, link);
    case TF_WWW_URL_LINK:
      return DescribeText(LinkType::kWeb, text, link);
    default:
      return TFERR_NOT_HANDLED;
  }
}

// Returns the locator to store in a link to another infobase. See `SetSourceInfobase`.
std::string LinkEncoder::GetNewLocator(const std::string& locator) {
  if (!source_) return locator;
  // The map saves the result for each locator, so that the folders are searched only the first
  // time. The entry begins as the unchanged locator, which remains the answer unless a better path
  // is found.
  const auto [entry, isNew] = newLocators_.try_emplace(locator, locator);
  const common::InfobaseLocator parts = common::SplitUIL(locator);
  // Only locators without a server are looked up as files. A file that can be found from the new
  // infobase keeps its relative path, so that both can be moved together.
  if (isNew && parts.server.empty() && FindLinkedFile(infobase_, parts.path).empty()) {
    const std::string found = FindLinkedFile(source_, parts.path);
    // A full path over the limit would be cut and lead nowhere, so the original locator is kept.
    if (!found.empty() && found.size() <= common::kMaxLinkLocator) entry->second = found;
  }
  return entry->second;
}

// Returns whether the link leads to another infobase. Either an ID or a locator is enough, and an
// empty locator that isn't null counts too. The callers choose the link type by this result.
template <class Block>
bool LinkEncoder::SetOtherInfobase(const Block& block, LinkData* link) {
  if (block.infobaseId) link->infobaseId = *block.infobaseId;
  link->locator = GetNewLocator(Truncate(block.locator, common::kMaxLinkLocator));
  return block.infobaseId || block.locator;
}

int32_t LinkEncoder::FindOrAddDestination(const char* name, const tagTAVID* requestedId, tagTAVID* id) {
  // Lowercase keys make "Intro" and "INTRO" lead to the same renamed destination.
  const std::string key = platform::ToLower(name);
  // This must precede the search in the infobase, which could find the other user's destination
  // under the original name.
  if (const auto found = renamedDestinations_.find(key); found != renamedDestinations_.end()) {
    *id = found->second;
    return 0;
  }
  int32_t result = FindOrAdd([&] { return Tav_GetDestinationIDA(infobase_, name, id); },
                             [&] { return Tav_AddDestinationA(infobase_, name, requestedId, id); });
  if (result == TAV_IN_USE) {
    // Another user is adding a destination with this name. The links in this document must lead to the
    // document's own destination, so store it with a different name.
    std::string storedName = name;
    // The requested ID isn't passed on here, so the renamed destination gets a different one.
    // Links must therefore use the ID that is returned in `id`.
    result = AddWithFreeName(
        &storedName, [&](const char* tried) { return Tav_AddDestinationA(infobase_, tried, nullptr, id); });
    if (result == TAV_OK) renamedDestinations_[key] = *id;
  }
  return host_.LogIfNotDefined(result, msg::kJumpDestination);
}

// Unlike a destination, a bookmark isn't renamed if another user is adding the same name. That
// case is returned as an error.
int32_t LinkEncoder::FindOrAddBookmark(const char* name, const tagTAVID* requestedId, tagTAVID* id) {
  return host_.LogIfNotDefined(FindOrAdd([&] { return Tav_GetBookmarkIDA(infobase_, name, id); },
                                         [&] { return Tav_AddBookmarkA(infobase_, name, requestedId, id); }),
                               msg::kBookmark);
}

int32_t LinkEncoder::FindOrAddPopupField(const char* name, tagTAVID* id) {
  constexpr tagTAVCHARA kNoFormat{sizeof(tagTAVCHARA)};
  const int32_t result =
      FindOrAdd([&] { return Tav_GetFieldIDA(infobase_, name, id); },
                [&] {
                  return Tav_AddFieldA(infobase_, name, kTextField, TAVFIELD_WORDS | TAVFIELD_OUTSIDE,
                                       &kNoFormat, 0, nullptr, id);
                });
  if (result != TAV_IN_USE) return host_.LogIfNotDefined(result, msg::kField);
  // Another user is adding the field. A popup without a field is better than no popup.
  *id = {};
  // The flag is set at the first occurrence, so a document with many popups logs this once. The
  // result of the logging is ignored, because the caller should go on with the empty ID.
  if (!std::exchange(hasLoggedMissingField_, true)) host_.LogIfNotDefined(result, msg::kField);
  return 0;
}

int32_t LinkEncoder::DescribeJump(const FLTJUMPLINK& jumpLink, const tagTAVID* requestedId, LinkData* link) {
  if (!SetOtherInfobase(jumpLink, link)) {
    link->type = LinkType::kJump;
    return FindOrAddDestination(NullToEmpty(jumpLink.destination), requestedId, &link->id);
  }
  // The destination can't be looked up in the other infobase, so its name is stored instead of an
  // ID, and `requestedId` is not used.
  link->type = LinkType::kInterJump;
  link->name = Truncate(jumpLink.destination, common::kMaxLinkName);
  return 0;
}

int32_t LinkEncoder::DescribeObject(const FLTOBJECTLINK& objectLink, LinkData* link) {
  link->fitsWindow = objectLink.fitsWindow != 0;
  if (!SetOtherInfobase(objectLink, link)) {
    link->type = LinkType::kObject;
    // In this infobase, a class name other than `kOleClass`, including null, means a handler
    // object. Case doesn't matter.
    const bool isEmbedded = platform::EqualNoCase(NullToEmpty(objectLink.className), kOleClass);
    return FindObject(isEmbedded ? kOleClass : kHandlerObjectsClass, objectLink.object, &link->id);
  }
  link->type = LinkType::kInterObject;
  link->name = Truncate(objectLink.object, common::kMaxLinkName);
  // The class is stored only if it differs from `kHandlerObjectsClass`, so an empty class name in
  // the link stands for handler objects.
  if (!platform::EqualNoCase(NullToEmpty(objectLink.className), kHandlerObjectsClass))
    link->className = Truncate(objectLink.className, common::kMaxLinkName);
  return 0;
}

int32_t LinkEncoder::DescribeQuery(const FLTQUERYLINK& queryLink, LinkData* link) {
  link->showsOnlyHits = queryLink.showsOnlyHits != 0;
  // This comes first because both the link type and the converter depend on it. `otherQueries_`
  // works without an infobase, since the target isn't open here.
  const bool isOther = SetOtherInfobase(queryLink, link);
  link->type = isOther ? LinkType::kInterQuery : LinkType::kQuery;
  return Encode(isOther ? otherQueries_ : ownQueries_, queryLink.query, link);
}

int32_t LinkEncoder::DescribeEndNote(const FLTQUERYNOTE& queryNote, LinkData* link) {
  link->type = LinkType::kEndNote;
  link->width = PopupSizeOrDefault(queryNote.width);
  link->height = PopupSizeOrDefault(queryNote.height);
  // Only a null title is replaced by the default text. An empty title stays empty.
  link->text = queryNote.title ? Truncate(queryNote.title, common::kMaxLinkName) : host_.Text(msg::kEndNote);
  return Encode(ownQueries_, queryNote.query, link);
}

// Finds a named popup. If a link refers to a popup that isn't defined yet, creates an empty popup, whose text
// will follow.
int32_t LinkEncoder::FindNamedPopup(const char* name, tagTAVID* id) {
  // A popup that `BeginOtherNamedPopup` stored with another name must be found first. Otherwise,
  // the link would lead to the older popup that has the original name.
  if (const std::optional<tagTAVID> renamed = objects_.FindRenamedObject(kNamedPopupClass, name)) {
    *id = *renamed;
    return 0;
  }
  const int32_t result = FindOrAdd([&] { return Tav_GetObjectIDA(infobase_, kNamedPopupClass, name, id); },
                                   [&] { return CreateEmptyObject(infobase_, kNamedPopupClass, name, id); });
  if (result == TAV_OK) return 0;
  // Whatever the cause, the filter gets `TFERR_NOT_DEFINED`. Only the log names the popup.
  host_.Log(msg::kObjectNotDefined, kNamedPopupClass, name);
  return TFERR_NOT_DEFINED;
}

// If the object isn't found, `id` stays unchanged.
int32_t LinkEncoder::FindObject(const char* className, const char* name, tagTAVID* id) {
  const std::optional<tagTAVID> found = objects_.Find(className, name);
  if (!found) return TFERR_NOT_DEFINED;
  *id = *found;
  return 0;
}

}  // namespace framework::infobase
