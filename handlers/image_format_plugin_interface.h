// The interface of a graphics filter, which is a library that reads or writes certain types of image files. A
// filter registers each type as a subkey of "Import" or "Export" under kGraphicsFiltersKey, with the values
// "Path", "Name" and "Extensions". The functions for measuring, importing and exporting return 0 if they
// succeed, and kTooManyPixels if the picture has more pixels than `platform::kMaxPixels`.
#pragma once

#include <string>
#include <string_view>

#include "handlers/decoded_image.h"
#include "uikit/base/obj.h"

namespace handlers {

constexpr char kGraphicsFiltersKey[] = "Software\\Brixa\\Graphics Filters";
constexpr char kImport[] = "Import";
constexpr char kExport[] = "Export";
constexpr uint32_t kFilterVersion = 2;
constexpr int16_t kTooManyPixels = 2;

enum FilterKind : int16_t { kNoFilter = 0, kImportFilter = 2, kExportFilter = 4 };

// Set by Gflt_GetFilterInfo, and then passed to all other functions.
struct FilterPreferences {
  std::string type;
};

struct FileRecord {
  std::string_view input;
  std::string output;
  // The minimum size in pixels. To save time, an import may return a smaller version of the picture, but not
  // one below this size. Empty if the picture is needed in its original size.
  ZSIZE minSize;
};

struct PICTINFO {
  // Returns the picture's natural size, or kUnknownSize if the file doesn't specify a valid one.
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
  // Whether the pixels in the file must be rotated or mirrored to display the picture. `box` and `picture`
  // describe the result.
  bool isTurned = false;
};

}  // namespace handlers

extern "C" {

// `configuration` consists of the direction and the type, such as "Export PNG". Returns a FilterKind, which
// is kNoFilter if the filter doesn't support this type, direction or version.
using Gflt_GetFilterInfo_Func = int16_t(uint32_t version, const char* configuration,
                                        handlers::FilterPreferences* preferences);
using Gflt_Import_Func = int16_t(const handlers::FileRecord* file, handlers::PICTINFO* info,
                                 const handlers::FilterPreferences* preferences);
// Measures a picture: sets only `box` and `unitsPerInch`. The input may be just the beginning of the file.
// The call fails if that part doesn't contain the size.
using Gflt_Measure_Func = Gflt_Import_Func;
using Gflt_Export_Func = int16_t(handlers::FileRecord* file, const handlers::PICTINFO* info,
                                 const handlers::FilterPreferences* preferences);

OBJ_API Gflt_GetFilterInfo_Func Gflt_GetFilterInfo;
OBJ_API Gflt_Import_Func Gflt_Import;
OBJ_API Gflt_Measure_Func Gflt_Measure;
OBJ_API Gflt_Export_Func Gflt_Export;

}  // extern "C"
