/*
 * Carries out the codes that define, rename and remove styles, fields, groups and levels, and
 * passes those for titles and properties on. Write selects the function and interprets the code's
 * two arguments. Most definitions first try to add the item, and then treat one that already
 * exists according to the mode. Levels go through levels_, which may hold them back until they are
 * needed, so renaming and removing must deal with pending levels before the manager is called.
 * Failures are logged where they occur, and the result is returned to the caller.
 */
#include "filters/framework/infobase_writer/style_and_metadata_writer.h"

#include <algorithm>

#include "filters/framework/infobase/adding_items_with_unique_names.h"
#include "filters/framework/infobase/object_and_property_name_constants.h"
#include "filters/framework/infobase/strings.enu.h"
#include "platform/code_page.h"

namespace framework::infobase {

// The functions for character styles, link styles or highlighters. These items consist of nothing but a
// character format.
struct StyleAndMetadataWriter::Kind {
  uint32_t text;
  // The types are taken from the character style functions, so the link style and highlighter
  // functions must have the same signatures.
  decltype(&Tav_AddCharStyleA) add;
  decltype(&Tav_GetCharStyleIDA) getId;
  decltype(&Tav_WriteCharStyleA) write;
};

namespace {

// Stands in for a missing character format. Only the size is set, and all other members are zero.
constexpr tagTAVCHARA kNoFormat{sizeof(tagTAVCHARA)};

struct ItemFunctions {
  uint32_t text;
  decltype(&Tav_RenameLevelA) rename;
  decltype(&Tav_RemoveLevelA) remove;
};
// The functions that rename and remove items, in the order of the codes TF_RENAME_* and TF_REMOVE_*. The
// codes for objects come after these codes, and need other functions.
constexpr ItemFunctions kItemFunctions[] = {
    {msg::kLevel, Tav_RenameLevelA, Tav_RemoveLevelA},
    {msg::kParagraphStyle, Tav_RenameParaStyleA, Tav_RemoveParaStyleA},
    {msg::kCharacterStyle, Tav_RenameCharStyleA, Tav_RemoveCharStyleA},
    {msg::kLinkStyle, Tav_RenameLinkStyleA, Tav_RemoveLinkStyleA},
    {msg::kField, Tav_RenameFieldA, Tav_RemoveFieldA},
    {msg::kHighlighter, Tav_RenameHighlighterA, Tav_RemoveHighlighterA},
    {msg::kGroup, Tav_RenameGroupA, Tav_RemoveGroupA}};

// The item or object that is renamed or removed, as described by the code's data.
struct RenamedItem {
  // The index is the distance of the code from TF_RENAME_LEVEL or TF_REMOVE_LEVEL, so both ranges
  // of codes must have the same order. Index 2 selects the character style functions, and indexes
  // from 7 on are objects. The item keeps pointers into the caller's data and must not outlive it.
  RenamedItem(const FilterErrorLogger& host, size_t index, const void* data)
      : name(static_cast<const char*>(data)) {
    if (index < std::size(kItemFunctions)) {
      functions = &kItemFunctions[index];
      kind = host.Text(functions->text);
    } else if (index == TF_RENAME_CLASS_OBJECT - TF_RENAME_LEVEL) {
      // For this code the data is a structure and not a string, so the name set by the initializer
      // is replaced.
      className = NullToEmpty(static_cast<const FLTOBJECTNAME*>(data)->className);
      name = NullToEmpty(static_cast<const FLTOBJECTNAME*>(data)->name);
      kind = host.Text(msg::kObject);
    } else {
      // These objects have a fixed class, whose name also serves as the kind in messages.
      kind = className = index == TF_RENAME_OLE_OBJECT - TF_RENAME_LEVEL ? kOleClass : kHandlerObjectsClass;
    }
  }

  int32_t Report(const FilterErrorLogger& host, int32_t result) const {
    if (result == TAV_NOT_FOUND) {
      host.Log(msg::kNotDefined, kind, name);
    } else if (result != TAV_OK) {
      host.LogFailure(result, msg::kCannotDefine, kind);
    }
    return result;
  }

  const char* name;
  const ItemFunctions* functions = nullptr;  // null if the item is an object
  const char* className = nullptr;
  const char* kind;
};

}  // namespace

std::optional<int32_t> StyleAndMetadataWriter::Write(TFCODE code, const void* data, uintptr_t number) {
  static constexpr Kind kCharStyle{msg::kCharacterStyle, Tav_AddCharStyleA, Tav_GetCharStyleIDA,
                                   Tav_WriteCharStyleA},
      kLinkStyle{msg::kLinkStyle, Tav_AddLinkStyleA, Tav_GetLinkStyleIDA, Tav_WriteLinkStyleA},
      kHighlighter{msg::kHighlighter, Tav_AddHighlighterA, Tav_GetHighlighterIDA, Tav_WriteHighlighterA};
  // These are computed for every code, but are valid only for some. In particular, `block` may be
  // dereferenced only in the cases where the number is a pointer to a character definition.
  const auto name = static_cast<const char*>(data);
  const tagFLTCHARDEF* const block = ToPointer<tagFLTCHARDEF>(number);
  const auto value = static_cast<uint32_t>(number);

  // The excluded code lies inside the range but has no case below either, so Write returns nullopt
  // for it, as for any code that it doesn't handle.
  if (code >= TF_RENAME_LEVEL && code <= TF_RENAME_CLASS_OBJECT && code != TF_RENAME_31_OBJECT)
    return RenameItem(code, data, ToPointer<char>(number));
  if (code >= TF_REMOVE_LEVEL && code <= TF_REMOVE_CLASS_OBJECT && code != TF_REMOVE_31_OBJECT)
    return Remove(code, data);
  switch (code) {
    case TF_ADD_LEVEL:
      return levels_.Add(name);
    case TF_DEFINE_LEVEL_STYLE:
      return levels_.DefineLevel(name, flt::Code{code, data, number}.StyleDefinition());
    case TF_DEFINE_PARA_STYLE:
      return levels_.DefineParaStyle(name, flt::Code{code, data, number}.StyleDefinition());
    case TF_DEFINE_CHAR_STYLE:
      return DefineStyle(kCharStyle, name, *block, block->mode);
    case TF_DEFINE_LINK_STYLE:
      return DefineStyle(kLinkStyle, name, *block, 0);
    case TF_DEFINE_PEN:
      return DefineStyle(kHighlighter, name, *block, block->mode);
    case TF_DEFINE_FIELD:
      return DefineField(name, flt::Code{code, data, number}.FieldDefinition());
    case TF_DEFINE_GROUP: {
      tagTAVID id;
      // The ID isn't needed here. AddRecordToGroup calls DefineGroup for the sake of this ID.
      return DefineGroup(name, ToPointer<tagTAVID>(number), &id);
    }
    case TF_TITLE:
      return SetTitle(name, value);
    case TF_TITLE_PAGE:
      return SetObjectProperty(kTitlePageProperty, name, value, {});
    case TF_WALLPAPER:
      return SetWallpaper(name, flt::WallpaperSettings::Unpack(number));
    case TF_RECONCILE_OPTION:
      // The data is a block of fixed size here, so the caller must supply at least kReconcileSize
      // bytes.
      return host_.LogIfNotDefined(properties_.Write(kReconcileProperty, {name, kReconcileSize}),
                                   msg::kProperty);
    case TF_DEFAULT_PARTITION:
      return SetDefaultPartition(name, value);
    case TF_DEFINE_PROPERTY:
      return SetProperty(name, *ToPointer<FLTPROPERTYDEF>(number));
    case TF_PROPERTY_HITLIST:
      return SetHitList(static_cast<const FLTHITLISTCOLUMN*>(data), flt::HitListSettings::Unpack(number));
    case TF_PROPERTY_TAV_FONT:
      return SetFont(NullToEmpty(name), flt::FontAttributes::Unpack(number));
    default:
      return std::nullopt;
  }
}

int32_t StyleAndMetadataWriter::DefineGroup(const char* name, const tagTAVID* requestedId, tagTAVID* id) {
  // The requested ID is passed only when the group is added, so a group that is found keeps the ID
  // it has.
  return host_.LogIfNotDefined(FindOrAdd([&] { return Tav_GetGroupIDA(infobase_, name, id); },
                                         [&] { return Tav_AddGroupA(infobase_, name, requestedId, id); }),
                               msg::kGroup);
}

int32_t StyleAndMetadataWriter::DefineStyle(const Kind& kind, const char* name,
                                            const tagFLTCHARDEF& definition, uint32_t mode) {
  const tagTAVCHARA* const format = definition.charFormat ? definition.charFormat : &kNoFormat;
  tagTAVID id;
  // Look the style up before adding it, because TAV_IN_USE alone doesn't tell whether the style
  // exists.
  const bool exists = kind.getId(infobase_, name, &id) == TAV_OK;
  int32_t result = kind.add(infobase_, name, format, definition.id, &id);
  if (exists && result == TAV_IN_USE)
    result = TAV_EXISTS;  // The style exists, but another user is changing
                          // it.
  if (result != TAV_EXISTS) return host_.LogIfNotDefined(result, kind.text);
  // Unless the mode is FLTDEF_REPLACE, an existing style keeps its format, and this counts as
  // success.
  if (mode != FLTDEF_REPLACE) return 0;
  // Get the ID again, because the add call has received the same variable, and the style may have
  // been created after the first lookup.
  result = kind.getId(infobase_, name, &id);
  if (result == TAV_OK) result = kind.write(infobase_, &id, format);
  return host_.LogIfNotChanged(result, kind.text);
}

int32_t StyleAndMetadataWriter::DefineField(const char* name, const tagFLTFIELDDEF& definition) {
  // Text fields and fields without a picture string use picture 0, and no list of formats is read
  // for them.
  const uint32_t picture = definition.type != kTextField && !IsEmpty(definition.picture)
                               ? FindFieldFormat(definition.type, definition.picture)
                               : 0;
  tagTAVID id;
  const bool exists = Tav_GetFieldIDA(infobase_, name, &id) == TAV_OK;
  // If the field was found, the add call gets no pointer for the ID, so `id` still holds the ID
  // that the type check below needs.
  int32_t result = Tav_AddFieldA(infobase_, name, definition.type, definition.indexOptions,
                                 definition.charFormat ? definition.charFormat : &kNoFormat, picture,
                                 definition.id, exists ? nullptr : &id);
  if (exists && result == TAV_IN_USE) result = TAV_EXISTS;
  // An existing field is kept, with result 0, if the mode isn't FLTDEF_REPLACE. Because of the
  // line above, this includes a field that was found but is in use.
  const bool isKept = result == TAV_EXISTS && definition.mode != FLTDEF_REPLACE;
  if (result != TAV_OK && !isKept) return host_.LogIfNotDefined(result, msg::kField);
  WarnIfTypeDiffers(name, id, definition.type);
  return 0;
}

// The type of a field never changes, because records and readers' notes may already contain values of this
// type. In a new edition, even a field that was just added has the type that it has in the master.
void StyleAndMetadataWriter::WarnIfTypeDiffers(const char* name, const tagTAVID& field, uint32_t newType) {
  uint32_t type = 0;
  // The insertion comes last in the condition, so only names with a real difference are recorded.
  // It also limits the message to one for each name regardless of case: "Price" and "PRICE" give
  // one message.
  if (Tav_GetFieldType(infobase_, &field, &type) == TAV_OK && type != newType &&
      fieldsWithOtherType_.insert(platform::ToLower(name)).second)
    host_.Log(msg::kFieldKeepsType, name);
}

uint32_t StyleAndMetadataWriter::FindFieldFormat(uint32_t type, const char* format) {
  const auto [entry, isNew] = fieldFormats_.try_emplace(type);
  std::vector<std::string>& formats = entry->second;
  char text[kMaxFieldFormatSize];
  // The formats of a type are read once, in the manager's order, until a call fails. A position in
  // the vector is therefore the picture number, and the vector must not be sorted or filtered. An
  // empty list is remembered too.
  while (isNew && Tav_GetFieldPictureA(infobase_, type, static_cast<uint32_t>(formats.size()), text,
                                       nullptr) == TAV_OK)
    formats.emplace_back(text);

  auto found = std::ranges::find(formats, format);
  if (found != formats.end()) return static_cast<uint32_t>(found - formats.begin());
  // Only dates get a second search that ignores case. If the list is "M/d/yy", "MMM d", the date
  // format "mmm d" gives 1, but is still logged with the format used instead.
  if (type == kDateField)
    found = std::ranges::find_if(formats,
                                 [&](const auto& other) { return platform::EqualNoCase(other, format); });
  // Without a match, the first format is used. If the list is empty, begin and end are equal, so
  // the result is 0 and `found` must not be dereferenced.
  if (found == formats.end()) found = formats.begin();
  host_.Log(msg::kPictureStringNotFound, format, formats.empty() ? "" : found->c_str());
  return static_cast<uint32_t>(found - formats.begin());
}

int32_t StyleAndMetadataWriter::RenameItem(TFCODE code, const void* data, const char* newName) {
  if (code == TF_RENAME_LEVEL) {
    // While levels aren't in use, levels_ may be able to handle the new name by itself, and the
    // manager's rename function isn't called. This must be tried before the pending levels are
    // created.
    if (!areLevelsInUse_() && levels_.RecreateLevel(static_cast<const char*>(data), newName)) return 0;
    levels_.CreatePendingLevels();
    // A rejected level is handled by levels_ alone. The manager is called only if this returns
    // false.
    if (levels_.ChangeRejectedLevel(static_cast<const char*>(data), newName)) return 0;
  }
  const RenamedItem item(host_, code - TF_RENAME_LEVEL, data);
  const int32_t result = item.functions ? item.functions->rename(infobase_, item.name, newName)
                                        : Tav_RenameObjectA(infobase_, item.className, item.name, newName);
  return item.Report(host_, result);
}

int32_t StyleAndMetadataWriter::Remove(TFCODE code, const void* data) {
  if (code == TF_REMOVE_LEVEL) {
    levels_.CreatePendingLevels();
    // The null name stands for removal, where RenameItem passes the new name.
    if (levels_.ChangeRejectedLevel(static_cast<const char*>(data), nullptr)) return 0;
  }
  const RenamedItem item(host_, code - TF_REMOVE_LEVEL, data);
  const int32_t result = item.functions ? item.functions->remove(infobase_, item.name)
                                        : Tav_DestroyObjectA(infobase_, item.className, item.name);
  return item.Report(host_, result);
}

}  // namespace framework::infobase
