// Implements the codes that define, rename and remove styles, fields and groups, and the codes that set
// properties of the infobase.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "filters/framework/infobase/properties_and_name_lists.h"
#include "filters/framework/infobase_writer/embedded_object_writer.h"
#include "filters/framework/infobase_writer/heading_level_writer.h"

namespace framework::infobase {

class StyleAndMetadataWriter {
 public:
  // `areLevelsInUse` returns whether a record that isn't stored yet could contain the ID of a level. If this
  // is true, a level must not be renamed by deleting it and creating a new one, because the ID in the record
  // would become invalid.
  StyleAndMetadataWriter(const FilterErrorLogger& host, tagTAV* infobase, HeadingLevelWriter& levels,
                         const EmbeddedObjectWriter& objects, std::function<bool()> areLevelsInUse)
      : host_(host),
        infobase_(infobase),
        levels_(levels),
        objects_(objects),
        areLevelsInUse_(std::move(areLevelsInUse)),
        properties_(infobase) {}

  // Writes the definition or property that a code describes. Returns the result for the code, or an empty
  // result if this class doesn't handle such codes.
  std::optional<int32_t> Write(TFCODE code, const void* data, uintptr_t number);

  // Finds a group, or adds it if it doesn't exist. Returns 0 or an error code, which the writer returns to
  // the filter.
  int32_t DefineGroup(const char* name, const tagTAVID* requestedId, tagTAVID* id);

 private:
  struct Kind;

  int32_t DefineStyle(const Kind& kind, const char* name, const tagFLTCHARDEF& definition, uint32_t mode);
  int32_t DefineField(const char* name, const tagFLTFIELDDEF& definition);
  void WarnIfTypeDiffers(const char* name, const tagTAVID& field, uint32_t newType);
  uint32_t FindFieldFormat(uint32_t type, const char* format);
  int32_t RenameItem(TFCODE code, const void* data, const char* newName);
  int32_t Remove(TFCODE code, const void* data);

  int32_t SetTitle(const char* title, uint32_t mode);
  int32_t SetObjectProperty(const char* propertyName, const char* objectName, uint32_t mode,
                            std::string_view suffix);
  int32_t SetWallpaper(const char* objectName, flt::WallpaperSettings settings);
  int32_t SetDefaultPartition(const char* levelName, uint32_t mode);
  int32_t SetProperty(const char* name, const FLTPROPERTYDEF& definition);
  int32_t SetHitList(const FLTHITLISTCOLUMN* columns, flt::HitListSettings settings);
  int32_t SetFont(const char* name, flt::FontAttributes attributes);

  const FilterErrorLogger& host_;
  tagTAV* infobase_;
  HeadingLevelWriter& levels_;
  const EmbeddedObjectWriter& objects_;
  const std::function<bool()> areLevelsInUse_;
  Properties properties_;
  // The existing formats for each type of field, such as the formats of dates.
  std::map<uint32_t, std::vector<std::string>> fieldFormats_;
  // The names of fields, in lowercase, for which a warning about their type has been logged.
  std::set<std::string> fieldsWithOtherType_;
};

}  // namespace framework::infobase
