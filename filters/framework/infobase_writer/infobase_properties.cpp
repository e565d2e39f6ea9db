// The part of `StyleAndMetadataWriter` that sets properties of the infobase. For the stored format, see
// object_and_property_name_constants.h.
#include "common/byte_reader_and_writer.h"
#include "filters/framework/infobase/object_and_property_name_constants.h"
#include "filters/framework/infobase/strings.enu.h"
#include "filters/framework/infobase_writer/style_and_metadata_writer.h"

namespace framework::infobase {
namespace {

// The view points into the buffer of `bytes`, so it must be used before that writer is changed or
// destroyed.
std::string_view View(const common::ByteWriter& bytes) {
  return {reinterpret_cast<const char*>(bytes.Get().data()), bytes.Size()};
}

void WriteId(common::ByteWriter& bytes, const tagTAVID& id) {
  for (const uint32_t word : {id.serial, id.second, id.replicaLow, id.replicaHigh}) bytes.WriteU32(word);
}

}  // namespace

int32_t StyleAndMetadataWriter::SetTitle(const char* title, uint32_t mode) {
  // A stored title of 0 or 1 byte counts as no title, so it is overwritten even without
  // `FLTDEF_REPLACE`.
  if (mode != FLTDEF_REPLACE && properties_.Size(kTitleProperty).value_or(0) > 1) return TFERR_KEPT;
  const std::string text = flt::ToSingleLine(title);
  return host_.LogIfNotDefined(properties_.WriteText(kTitleProperty, text), msg::kTitle);
}

// The stored value is the ID of the object, which takes four 32-bit words, followed by `suffix`. A
// wallpaper with its 4 bytes of settings thus takes 16 + 4 = 20 bytes.
int32_t StyleAndMetadataWriter::SetObjectProperty(const char* propertyName, const char* objectName,
                                                  uint32_t mode, std::string_view suffix) {
  // Here an existing property is kept even if it is empty, and the filter gets 0 instead of
  // `TFERR_KEPT`.
  if (mode != FLTDEF_REPLACE && properties_.Size(propertyName)) return 0;
  const std::optional<tagTAVID> id = objects_.Find(kHandlerObjectsClass, objectName);
  if (!id) return TFERR_NOT_DEFINED;
  common::ByteWriter value;
  WriteId(value, *id);
  value.Append(suffix);
  return host_.LogIfNotDefined(properties_.Write(propertyName, View(value)), msg::kProperty);
}

int32_t StyleAndMetadataWriter::SetWallpaper(const char* objectName, flt::WallpaperSettings settings) {
  std::string property = kWallpaperProperty;
  // A pane selects its own property, whose name differs from the default one just in the last
  // character. If `pane` is 0, the default name is used.
  if (settings.pane) property.back() = settings.pane;
  common::ByteWriter value;
  value.WriteU32(settings.value);
  return SetObjectProperty(property.c_str(), objectName, settings.mode, View(value));
}

int32_t StyleAndMetadataWriter::SetDefaultPartition(const char* levelName, uint32_t mode) {
  // This must come before the search, so that levels that are still pending can be found.
  levels_.CreatePendingLevels();
  const std::optional<tagTAVID> id = levels_.Find(levelName);
  if (!id) {
    host_.Log(msg::kNoSuchLevel, levelName);
    return TFERR_NOT_DEFINED;
  }
  // The result of the next call is ignored. `current` starts out empty, so if the call fails and
  // leaves it alone, the infobase counts as having no default partition.
  tagTAVID current{};
  Tav_GetDefPartitionID(infobase_, &current);
  if (mode != FLTDEF_REPLACE && !IsNone(current)) return 0;
  return host_.LogIfNotDefined(Tav_SetDefPartitionID(infobase_, &*id), msg::kLevel);
}

int32_t StyleAndMetadataWriter::SetProperty(const char* name, const FLTPROPERTYDEF& definition) {
  uint32_t size = 0;
  const bool hasValue =
      Tav_GetPropertySizeA(infobase_, definition.item, definition.itemKind, name, &size) == TAV_OK &&
      size > 0;
  if (hasValue && definition.mode != FLTDEF_REPLACE) return TFERR_KEPT;
  // Null data is written with length 0, whatever `definition.length` says.
  return host_.LogIfNotDefined(Tav_WritePropertyA(infobase_, definition.item, definition.itemKind, name,
                                                  definition.data, definition.data ? definition.length : 0),
                               msg::kProperty);
}

int32_t StyleAndMetadataWriter::SetHitList(const FLTHITLISTCOLUMN* columns, flt::HitListSettings settings) {
  common::ByteWriter value;
  for (const FLTHITLISTCOLUMN& column : std::span(columns, settings.count)) {
    tagTAVID field{};
    // Columns of other kinds keep the empty ID. An undefined field costs only its own column, and
    // the loop goes on with the next one.
    if (column.kind == FLTHITLIST_FIELD &&
        Tav_GetFieldIDA(infobase_, NullToEmpty(column.field), &field) != TAV_OK) {
      host_.Log(msg::kNotDefined, host_.Text(msg::kField), column.field);
      continue;
    }
    // A column takes three 32-bit words and a 16-byte ID, so 28 bytes. Three columns make 84
    // bytes.
    for (const uint32_t settings : {kColumnSize, column.width, column.kind}) value.WriteU32(settings);
    WriteId(value, field);
  }
  // If no column is left, the existing hit list stays as it is, even with `FLTDEF_REPLACE`.
  if (value.Size() == 0) return 0;
  FLTPROPERTYDEF block{};
  block.mode = settings.mode;
  block.data = value.Get().data();
  block.length = static_cast<uint32_t>(value.Size());
  return SetProperty(kHitListProperty, block);
}

int32_t StyleAndMetadataWriter::SetFont(const char* name, flt::FontAttributes attributes) {
  if (attributes.mode != FLTDEF_REPLACE && properties_.Size(kFontProperty).value_or(0) > 0) return 0;
  // The name follows a 4-byte header without a terminator, so "Arial" gives 4 + 5 = 9 bytes.
  // Longer names are cut at `kMaxNameLength`.
  common::ByteWriter value;
  value.WriteU16(attributes.points);
  value.WriteU8(attributes.charSet);
  value.WriteU8(attributes.family);
  value.Append(std::string_view(name, strnlen(name, kMaxNameLength)));
  return host_.LogIfNotDefined(properties_.Write(kFontProperty, View(value)), msg::kProperty);
}

}  // namespace framework::infobase
