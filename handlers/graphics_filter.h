// The interface of a graphics filter, which is a library that reads or writes certain types of image files. A
// filter registers each type as a subkey of "Import" or "Export" under kGraphicsFiltersKey, with the values
// "Path", "Name" and "Extensions". Its functions return 0 if they succeed, and kTooManyPixels if the picture
// has more pixels than `platform::kMaxPixels`.
#pragma once

#include <string>
#include <string_view>

#include "handlers/image.h"
#include "uikit/base/obj.h"

namespace handlers {

constexpr char kGraphicsFiltersKey[] = "Software\\Brixa\\Graphics Filters";
constexpr char kImport[] = "Import";
constexpr char kExport[] = "Export";
constexpr uint32_t kFilterVersion = 2;
constexpr int16_t kTooManyPixels = 2;

enum FilterKind : int16_t { kNoFilter = 0, kImportFilter = 2, kExportFilter = 4 };

// Data that Gflt_GetFilterInfo stores for the following calls.
struct FilterPreferences {
  std::string type;
};

struct FileRecord {
  std::string_view input;
  std::string output;
  // If this is not empty, an import may return a smaller picture to save time, but not one smaller than this.
  ZSIZE minSize;
};

struct PICTINFO {
  // The picture's natural size, or kUnknownSize if the file doesn't state a valid one.
  TwipSize Size() const {
    if (unitsPerInch <= 0) return kUnknownSize;
    const auto twips = [&](int64_t from, int64_t to) {
      return (std::abs(to - from) * kTwipsPerInch + unitsPerInch / 2) / unitsPerInch;
    };
    const TwipSize size{twips(box.left, box.right), twips(box.top, box.bottom)};
    return size.width == 0 || size.height == 0 ? kUnknownSize : size;
  }
  void SetSize(TwipSize size) {
    const auto limited = [](int64_t twips) {
      return static_cast<int32_t>(std::min<int64_t>(twips, INT32_MAX));
    };
    box = {0, 0, limited(size.width), limited(size.height)};
    unitsPerInch = kTwipsPerInch;
  }

  Image picture;
  ZRECT box;
  int32_t unitsPerInch = 0;
};

}  // namespace handlers

extern "C" {

// `configuration` consists of the direction and the type, such as "Export PNG". Returns a FilterKind.
using Gflt_GetFilterInfo_Func = int16_t(uint32_t version, const char* configuration,
                                        handlers::FilterPreferences* preferences);
using Gflt_Import_Func = int16_t(const handlers::FileRecord* file, handlers::PICTINFO* info,
                                 const handlers::FilterPreferences* preferences);
// Sets only `box` and `unitsPerInch`. The input may be just the beginning of the file. The call fails if that
// is not enough.
using Gflt_Measure_Func = Gflt_Import_Func;
using Gflt_Export_Func = int16_t(handlers::FileRecord* file, const handlers::PICTINFO* info,
                                 const handlers::FilterPreferences* preferences);

OBJ_API Gflt_GetFilterInfo_Func Gflt_GetFilterInfo;
OBJ_API Gflt_Import_Func Gflt_Import;
OBJ_API Gflt_Measure_Func Gflt_Measure;
OBJ_API Gflt_Export_Func Gflt_Export;

}  // extern "C"
