// Implements the API functions for highlighters, styles, fields, groups, bookmarks and destinations.
#include "language/enu/strings.h"
#include "manager/named_item_reading_and_writing.h"
#include "manager/page.h"

namespace manager {
namespace {

// Size of the buffer for one type's whole list. GetPictures passes it to the server and also caps
// the reported length with it.
constexpr uint32_t kPictureListSize = 2048;

// Adds a highlighter, a link style or a character style.
int32_t AddStyle(tagTAV* infobase, ItemKind kind, const char* name, const tagTAVCHARA* format,
                 const tagTAVID* wanted, tagTAVID* id) {
  return RunApiCall([&] {
    CInfobase& open = Get(infobase);
    // This check must come before AddItem, because the argument `*format` dereferences the
    // pointer.
    CheckArgument(format && format->size == sizeof *format, 3);
    AddItem(open, kind, name, wanted, id, *format,
            [&](const tagTAVID* requestedId, tagTAVID* newId, const tagTAVCHARA& settings) {
              // The callback uses the ID pointers that AddItem gives it, not `wanted` and `id`.
              // GetItemFamily translates the kind to the server's own number, so that one server
              // function can add all three kinds of style.
              open.CallServerMarkingErrors(&SrvTable::Srv_AddStyle, GetItemFamily(kind).serverKind, name,
                                           &settings, requestedId, newId);
            });
  });
}

// Unpacks the settings as a tagTAVCHARA, the type that AddStyle and WriteStyle use. Another type
// would misinterpret the stored bytes. `id` is dereferenced and must not be null.
int32_t ReadStyle(tagTAV* infobase, ItemKind kind, const tagTAVID* id, tagTAVCHARA* format) {
  return RunApiCall(
      [&] { CopyRecord(GetItem(Get(infobase), kind, *id).GetSettings<tagTAVCHARA>(), format, 3); });
}

// Gives WriteItem two callbacks: one sends the format to the server, the other puts it into the
// settings. A style's settings consist of this record alone, so it is replaced as a whole, unlike
// a field's settings in Tav_WriteFieldA.
int32_t WriteStyle(tagTAV* infobase, ItemKind kind, const tagTAVID* id, const tagTAVCHARA* format) {
  return RunApiCall([&] {
    CInfobase& open = Get(infobase);
    if (kind != ItemKind::kLinkStyle)
      CheckArgument(format && format->size == sizeof *format, 2);  // the server itself checks the format of
                                                                   // link styles
    WriteItem<tagTAVCHARA>(
        open, kind, id,
        [&] {
          open.CallServerMarkingErrors(&SrvTable::Srv_WriteStyle, GetItemFamily(kind).serverKind, id, format);
        },
        [&](tagTAVCHARA& settings) { settings = *format; });
  });
}

// Adds a group, bookmark or destination. NoSettings fills the place where AddItem expects
// settings, and the callback ignores it because Srv_AddItem takes none.
int32_t AddPlainItem(tagTAV* infobase, ItemKind kind, const char* name, const tagTAVID* wanted,
                     tagTAVID* id) {
  return RunApiCall([&] {
    CInfobase& open = Get(infobase);
    AddItem(open, kind, name, wanted, id, NoSettings{},
            [&](const tagTAVID* requestedId, tagTAVID* newId, NoSettings) {
              open.CallServerMarkingErrors(&SrvTable::Srv_AddItem, GetItemFamily(kind).serverKind, name,
                                           requestedId, newId);
            });
  });
}

// `kind` is one of the server's SRV_ numbers and not an ItemKind, so it isn't translated by
// GetItemFamily.
int32_t FindInPage(tagTAVPAGE* page, uint32_t kind, const tagTAVID* id, uint32_t* index, int32_t* missing) {
  return RunApiCall([&] {
    CInfobase& infobase = Get(page).infobase;
    // This call is addressed to the page, so the page's handle is the first argument. The other
    // calls here name a member of SrvTable and supply no handle.
    infobase.CallServerMarkingErrors(infobase.srv.Srv_Find, Get(page).handle, kind, id, index, missing);
  });
}

// Returns the display formats for a field type, such as "d/m/y", each followed by an example. The lists for
// the types 2 to 5 (numbers, dates and times) are cached, because they never change.
std::string GetPictures(CInfobase& infobase, uint32_t type) {
  // The lower bound is needed because `type - 2` is unsigned and would wrap around for types 0 and
  // 1. With four slots, type 5 uses slot 3, while type 6 is requested from the server each time.
  const bool isKept = type >= 2 && type < 2 + infobase.pictures.size();
  // An empty slot means that the list hasn't been fetched yet. A type whose list really is empty
  // is therefore requested again on the next call.
  if (isKept && !infobase.pictures[type - 2].empty()) return infobase.pictures[type - 2];
  std::string list(kPictureListSize, 0);
  uint32_t used = 0;
  infobase.CallServerMarkingErrors(&SrvTable::Srv_GetFieldPictures, type, list.data(), kPictureListSize,
                                   &used);
  // GetPicture takes the string's size as the end of the data, so unused zeros must be cut off or
  // they would count as empty texts. If the server reports 3000 bytes, the cap keeps the size at
  // 2048 instead of adding zeros.
  list.resize(std::min(used, kPictureListSize));
  if (isKept) infobase.pictures[type - 2] = list;
  return list;
}

// Copies one picture and its example out of the list. The texts alternate, so the pair at `index`
// starts after 2 * index texts: index 2 skips four texts and reads the fifth and sixth. No buffer
// sizes are passed, so the caller's buffers must have room for the longest text and its final
// zero.
void GetPicture(CInfobase& infobase, uint32_t type, uint32_t index, char* picture, char* example) {
  constexpr uint32_t kTextType = 1;
  // Text fields get an empty list without a call to the server, so any index ends in
  // TAV_END_OF_DATA.
  const std::string list = type == kTextType ? "" : GetPictures(infobase, type);
  size_t at = 0;
  const auto next = [&] {  // returns the next text in the list
    // If the last text has no final zero, find returns npos and the minimum ends the text with the
    // list. For the five bytes "ab\0cd", the first call returns "ab" and moves `at` to 3. The
    // second returns "cd" and leaves `at` at 5, because substr would throw an exception for a
    // start beyond the size.
    const size_t end = std::min(list.find('\0', at), list.size());
    std::string text = list.substr(at, end - at);
    at = std::min(end + 1, list.size());
    return text;
  };
  // The product is computed in 64 bits, because in 32 bits an index of 2147483648 would wrap to 0
  // and return the first picture. The second condition stops at the end of the list, so a huge
  // index doesn't cost billions of steps.
  for (uint64_t skipped = 0; skipped < 2 * uint64_t{index} && at < list.size(); ++skipped) next();
  // A caller can count up from index 0 until this error appears.
  if (at >= list.size()) common::CException::Throw(TAV_END_OF_DATA, msg::kNoMoreData);
  strcpy(picture, next().c_str());
  // If the list ends right after the picture, next returns an empty text, so the example is empty
  // and no error is reported.
  if (example) strcpy(example, next().c_str());
}

}  // namespace
}  // namespace manager

using namespace manager;

// Character styles, link styles and highlighters share the same helpers. Their functions differ
// only in the constant they pass, so a wrong constant would compile but act on another kind of
// item.
int32_t Tav_AddCharStyleA(tagTAV* infobase, const char* name, const tagTAVCHARA* format,
                          const tagTAVID* wantedId, tagTAVID* id) {
  return AddStyle(infobase, ItemKind::kCharStyle, name, format, wantedId, id);
}
int32_t Tav_RemoveCharStyleA(tagTAV* infobase, const char* name) {
  return RemoveItem(infobase, ItemKind::kCharStyle, name);
}
int32_t Tav_RenameCharStyleA(tagTAV* infobase, const char* oldName, const char* newName) {
  return RenameItem(infobase, ItemKind::kCharStyle, oldName, newName);
}
// Iterators take the server's SRV_ number instead of an ItemKind. The two constants must denote
// the same kind throughout a family of functions.
int32_t Tav_CreateCharStyleIteratorA(tagTAV* infobase, const char* mask, tagTAVITERATOR** iterator) {
  return CreateIterator(infobase, SRV_CHAR_STYLE, "", mask, iterator);
}
int32_t Tav_ReadCharStyleA(tagTAV* infobase, const tagTAVID* id, tagTAVCHARA* format) {
  return ReadStyle(infobase, ItemKind::kCharStyle, id, format);
}
int32_t Tav_WriteCharStyleA(tagTAV* infobase, const tagTAVID* id, const tagTAVCHARA* format) {
  return WriteStyle(infobase, ItemKind::kCharStyle, id, format);
}
int32_t Tav_GetCharStyleIDA(tagTAV* infobase, const char* name, tagTAVID* id) {
  return GetItemId(infobase, ItemKind::kCharStyle, name, id);
}
int32_t Tav_GetCharStyleNameA(tagTAV* infobase, const tagTAVID* id, char* name) {
  return GetItemName(infobase, ItemKind::kCharStyle, id, name);
}

int32_t Tav_AddLinkStyleA(tagTAV* infobase, const char* name, const tagTAVCHARA* format,
                          const tagTAVID* wantedId, tagTAVID* id) {
  return AddStyle(infobase, ItemKind::kLinkStyle, name, format, wantedId, id);
}
int32_t Tav_RemoveLinkStyleA(tagTAV* infobase, const char* name) {
  return RemoveItem(infobase, ItemKind::kLinkStyle, name);
}
int32_t Tav_RenameLinkStyleA(tagTAV* infobase, const char* oldName, const char* newName) {
  return RenameItem(infobase, ItemKind::kLinkStyle, oldName, newName);
}
int32_t Tav_CreateLinkStyleIteratorA(tagTAV* infobase, const char* mask, tagTAVITERATOR** iterator) {
  return CreateIterator(infobase, SRV_LINK_STYLE, "", mask, iterator);
}
int32_t Tav_ReadLinkStyleA(tagTAV* infobase, const tagTAVID* id, tagTAVCHARA* format) {
  return ReadStyle(infobase, ItemKind::kLinkStyle, id, format);
}
int32_t Tav_WriteLinkStyleA(tagTAV* infobase, const tagTAVID* id, const tagTAVCHARA* format) {
  return WriteStyle(infobase, ItemKind::kLinkStyle, id, format);
}
int32_t Tav_GetLinkStyleIDA(tagTAV* infobase, const char* name, tagTAVID* id) {
  return GetItemId(infobase, ItemKind::kLinkStyle, name, id);
}
int32_t Tav_GetLinkStyleNameA(tagTAV* infobase, const tagTAVID* id, char* name) {
  return GetItemName(infobase, ItemKind::kLinkStyle, id, name);
}

int32_t Tav_AddHighlighterA(tagTAV* infobase, const char* name, const tagTAVCHARA* format,
                            const tagTAVID* wantedId, tagTAVID* id) {
  return AddStyle(infobase, ItemKind::kHighlighter, name, format, wantedId, id);
}
int32_t Tav_RemoveHighlighterA(tagTAV* infobase, const char* name) {
  return RemoveItem(infobase, ItemKind::kHighlighter, name);
}
int32_t Tav_RenameHighlighterA(tagTAV* infobase, const char* oldName, const char* newName) {
  return RenameItem(infobase, ItemKind::kHighlighter, oldName, newName);
}
int32_t Tav_CreateHighlighterIteratorA(tagTAV* infobase, const char* mask, tagTAVITERATOR** iterator) {
  return CreateIterator(infobase, SRV_HIGHLIGHTER, "", mask, iterator);
}
int32_t Tav_ReadHighlighterA(tagTAV* infobase, const tagTAVID* id, tagTAVCHARA* format) {
  return ReadStyle(infobase, ItemKind::kHighlighter, id, format);
}
int32_t Tav_WriteHighlighterA(tagTAV* infobase, const tagTAVID* id, const tagTAVCHARA* format) {
  return WriteStyle(infobase, ItemKind::kHighlighter, id, format);
}
int32_t Tav_GetHighlighterIDA(tagTAV* infobase, const char* name, tagTAVID* id) {
  return GetItemId(infobase, ItemKind::kHighlighter, name, id);
}
int32_t Tav_GetHighlighterNameA(tagTAV* infobase, const tagTAVID* id, char* name) {
  return GetItemName(infobase, ItemKind::kHighlighter, id, name);
}
// This iterator is for the terms of one highlighter, so it passes on a highlighter's name in
// addition to the mask.
int32_t Tav_CreateHighlighterTermIteratorA(tagTAV* infobase, const char* name, const char* mask,
                                           tagTAVITERATOR** iterator) {
  return CreateIterator(infobase, SRV_HIGHLIGHTER_TERMS, name, mask, iterator);
}

int32_t Tav_AddParaStyleA(tagTAV* infobase, const char* name, const tagTAVSTYLE* style,
                          const tagTAVPARA* para, const tagTAVCHARA* format, const tagTAVID* wantedId,
                          tagTAVID* id) {
  return RunApiCall([&] {
    CInfobase& open = Get(infobase);
    // All three records are dereferenced in the next statement, so they must be checked first.
    CheckParaFormats(style, para, format, 3);
    // The values follow the member order of ParaSettings, not the order of this function's
    // parameters. The depth 0 marks a paragraph style, because the ranks of levels start at 1.
    AddItem(open, ItemKind::kParaStyle, name, wantedId, id, ParaSettings{*format, 0, *para, *style},
            [&](const tagTAVID* requestedId, tagTAVID* newId, const ParaSettings&) {
              // The server takes the three records separately, so the callback ignores the
              // combined settings and sends the caller's pointers.
              open.CallServerMarkingErrors(&SrvTable::Srv_AddParaStyle, name, style, para, format,
                                           requestedId, newId);
            });
  });
}
int32_t Tav_RemoveParaStyleA(tagTAV* infobase, const char* name) {
  return RemoveItem(infobase, ItemKind::kParaStyle, name);
}
int32_t Tav_RenameParaStyleA(tagTAV* infobase, const char* oldName, const char* newName) {
  return RenameItem(infobase, ItemKind::kParaStyle, oldName, newName);
}
int32_t Tav_CreateParaStyleIteratorA(tagTAV* infobase, const char* mask, tagTAVITERATOR** iterator) {
  return CreateIterator(infobase, SRV_PARA_STYLE, "", mask, iterator);
}
int32_t Tav_ReadParaStyleA(tagTAV* infobase, const tagTAVID* id, tagTAVSTYLE* style, tagTAVPARA* para,
                           tagTAVCHARA* format) {
  return ReadParaFormats(infobase, ItemKind::kParaStyle, id, style, para, format);
}
// The server function and the kind are passed separately to WriteParaFormats and must match.
int32_t Tav_WriteParaStyleA(tagTAV* infobase, const tagTAVID* id, const tagTAVSTYLE* style,
                            const tagTAVPARA* para, const tagTAVCHARA* format) {
  return WriteParaFormats(&SrvTable::Srv_WriteParaStyle, infobase, ItemKind::kParaStyle, id, style, para,
                          format);
}
int32_t Tav_GetParaStyleIDA(tagTAV* infobase, const char* name, tagTAVID* id) {
  return GetItemId(infobase, ItemKind::kParaStyle, name, id);
}
int32_t Tav_GetParaStyleNameA(tagTAV* infobase, const tagTAVID* id, char* name) {
  return GetItemName(infobase, ItemKind::kParaStyle, id, name);
}

int32_t Tav_AddFieldA(tagTAV* infobase, const char* name, uint32_t type, uint32_t indexOptions,
                      const tagTAVCHARA* format, uint32_t flags, const tagTAVID* wantedId, tagTAVID* id) {
  return RunApiCall([&] {
    CInfobase& open = Get(infobase);
    CheckArgument(format && format->size == sizeof *format, 3);
    // A local variable receives the new ID, because the caller may pass a null `id` while the
    // removal from the cache below needs the ID in any case.
    tagTAVID added;
    // FieldSettings starts with the format, but Srv_AddField expects the type and index options
    // before it. The compiler wouldn't notice if two of the integers were swapped, as they have
    // the same type.
    AddItem(open, ItemKind::kField, name, wantedId, &added, FieldSettings{*format, type, indexOptions, flags},
            [&](const tagTAVID* requestedId, tagTAVID* newId, const FieldSettings&) {
              open.CallServerMarkingErrors(&SrvTable::Srv_AddField, name, type, indexOptions, format, flags,
                                           requestedId, newId);
            });
    if (id) *id = added;
    open.GetNameCache().Remove(ItemKind::kField, added);  // read the field again next time, because the
                                                          // server may store different index options
  });
}
int32_t Tav_RemoveFieldA(tagTAV* infobase, const char* name) {
  return RemoveItem(infobase, ItemKind::kField, name);
}
int32_t Tav_RenameFieldA(tagTAV* infobase, const char* oldName, const char* newName) {
  return RenameItem(infobase, ItemKind::kField, oldName, newName);
}
int32_t Tav_CreateFieldIteratorA(tagTAV* infobase, const char* mask, tagTAVITERATOR** iterator) {
  return CreateIterator(infobase, SRV_FIELD, "", mask, iterator);
}
int32_t Tav_ReadFieldA(tagTAV* infobase, const tagTAVID* id, tagTAVCHARA* format, uint32_t* flags) {
  return RunApiCall([&] {
    const auto settings = GetItem(Get(infobase), ItemKind::kField, *id).GetSettings<FieldSettings>();
    CopyRecord(settings.format, format, 3);
    // Callers that need only the format may pass null for `flags`.
    if (flags) *flags = settings.flags;
  });
}
int32_t Tav_WriteFieldA(tagTAV* infobase, const tagTAVID* id, const tagTAVCHARA* format, uint32_t flags) {
  return RunApiCall([&] {
    CInfobase& open = Get(infobase);
    CheckArgument(format && format->size == sizeof *format, 3);
    WriteItem<FieldSettings>(
        open, ItemKind::kField, id,
        [&] { open.CallServerMarkingErrors(&SrvTable::Srv_WriteField, id, format, flags); },
        [&](FieldSettings& settings) {
          // Only these two members are assigned, because Srv_WriteField doesn't receive the type
          // and index options. Replacing the whole record would lose the values that
          // Tav_GetFieldType and Tav_GetFieldIndexOptions return.
          settings.format = *format;
          settings.flags = flags;
        });
  });
}
// Unlike `flags` in Tav_ReadFieldA, the result pointer is not optional here.
int32_t Tav_GetFieldType(tagTAV* infobase, const tagTAVID* id, uint32_t* type) {
  return RunApiCall(
      [&] { *type = GetItem(Get(infobase), ItemKind::kField, *id).GetSettings<FieldSettings>().type; });
}
// For a new field, the result can differ from the options passed to Tav_AddFieldA, which discards
// the cached entry for this reason.
int32_t Tav_GetFieldIndexOptions(tagTAV* infobase, const tagTAVID* id, uint32_t* indexOptions) {
  return RunApiCall([&] {
    *indexOptions = GetItem(Get(infobase), ItemKind::kField, *id).GetSettings<FieldSettings>().indexOptions;
  });
}
// `type` is a field type, as returned by Tav_GetFieldType, and not a field's ID. Each call
// searches the list from its start, and `example` may be null.
int32_t Tav_GetFieldPictureA(tagTAV* infobase, uint32_t type, uint32_t index, char* picture, char* example) {
  return RunApiCall([&] { GetPicture(Get(infobase), type, index, picture, example); });
}
int32_t Tav_CreateFieldTermIteratorA(tagTAV* infobase, const char* name, const char* mask,
                                     tagTAVITERATOR** iterator) {
  return CreateIterator(infobase, SRV_FIELD_TERMS, name, mask, iterator);
}
int32_t Tav_GetFieldIDA(tagTAV* infobase, const char* name, tagTAVID* id) {
  return GetItemId(infobase, ItemKind::kField, name, id);
}
int32_t Tav_GetFieldNameA(tagTAV* infobase, const tagTAVID* id, char* name) {
  return GetItemName(infobase, ItemKind::kField, id, name);
}

// Groups have no settings, so unlike styles and fields they have no functions for reading and
// writing them. The same applies to bookmarks and destinations.
int32_t Tav_AddGroupA(tagTAV* infobase, const char* name, const tagTAVID* wantedId, tagTAVID* id) {
  return AddPlainItem(infobase, ItemKind::kGroup, name, wantedId, id);
}
int32_t Tav_RemoveGroupA(tagTAV* infobase, const char* name) {
  return RemoveItem(infobase, ItemKind::kGroup, name);
}
int32_t Tav_RenameGroupA(tagTAV* infobase, const char* oldName, const char* newName) {
  return RenameItem(infobase, ItemKind::kGroup, oldName, newName);
}
int32_t Tav_CreateGroupIteratorA(tagTAV* infobase, const char* mask, tagTAVITERATOR** iterator) {
  return CreateIterator(infobase, SRV_GROUP, "", mask, iterator);
}
int32_t Tav_GetGroupIDA(tagTAV* infobase, const char* name, tagTAVID* id) {
  return GetItemId(infobase, ItemKind::kGroup, name, id);
}
int32_t Tav_GetGroupNameA(tagTAV* infobase, const tagTAVID* id, char* name) {
  return GetItemName(infobase, ItemKind::kGroup, id, name);
}

int32_t Tav_AddBookmarkA(tagTAV* infobase, const char* name, const tagTAVID* wantedId, tagTAVID* id) {
  return AddPlainItem(infobase, ItemKind::kBookmark, name, wantedId, id);
}
int32_t Tav_RemoveBookmarkA(tagTAV* infobase, const char* name) {
  return RemoveItem(infobase, ItemKind::kBookmark, name);
}
int32_t Tav_RenameBookmarkA(tagTAV* infobase, const char* oldName, const char* newName) {
  return RenameItem(infobase, ItemKind::kBookmark, oldName, newName);
}
int32_t Tav_CreateBookmarkIteratorA(tagTAV* infobase, const char* mask, tagTAVITERATOR** iterator) {
  return CreateIterator(infobase, SRV_BOOKMARK, "", mask, iterator);
}
int32_t Tav_GetBookmarkIDA(tagTAV* infobase, const char* name, tagTAVID* id) {
  return GetItemId(infobase, ItemKind::kBookmark, name, id);
}
int32_t Tav_GetBookmarkNameA(tagTAV* infobase, const tagTAVID* id, char* name) {
  return GetItemName(infobase, ItemKind::kBookmark, id, name);
}
// Needs a page instead of an infobase, because FindInPage gets the infobase from the page.
int32_t Tav_FindBookmark(tagTAVPAGE* page, const tagTAVID* id, uint32_t* index, int32_t* missing) {
  return FindInPage(page, SRV_BOOKMARK, id, index, missing);
}

int32_t Tav_AddDestinationA(tagTAV* infobase, const char* name, const tagTAVID* wantedId, tagTAVID* id) {
  return AddPlainItem(infobase, ItemKind::kDestination, name, wantedId, id);
}
int32_t Tav_RemoveDestinationA(tagTAV* infobase, const char* name) {
  return RemoveItem(infobase, ItemKind::kDestination, name);
}
int32_t Tav_RenameDestinationA(tagTAV* infobase, const char* oldName, const char* newName) {
  return RenameItem(infobase, ItemKind::kDestination, oldName, newName);
}
int32_t Tav_CreateDestinationIteratorA(tagTAV* infobase, const char* mask, tagTAVITERATOR** iterator) {
  return CreateIterator(infobase, SRV_DESTINATION, "", mask, iterator);
}
int32_t Tav_GetDestinationIDA(tagTAV* infobase, const char* name, tagTAVID* id) {
  return GetItemId(infobase, ItemKind::kDestination, name, id);
}
int32_t Tav_GetDestinationNameA(tagTAV* infobase, const tagTAVID* id, char* name) {
  return GetItemName(infobase, ItemKind::kDestination, id, name);
}
// Differs from Tav_FindBookmark only in the SRV_ number, which tells the server what kind of item
// `id` belongs to.
int32_t Tav_FindDestination(tagTAVPAGE* page, const tagTAVID* id, uint32_t* index, int32_t* missing) {
  return FindInPage(page, SRV_DESTINATION, id, index, missing);
}
