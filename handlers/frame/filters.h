// Reads and writes image files with the registered graphics filters. All functions throw if they fail.
#pragma once

#include <optional>

#include "handlers/frame/status.h"
#include "handlers/graphics_filter.h"
#include "handlers/strings.enu.h"

namespace handlers {

// Returns the type of an image file, such as "JPG". If the type is unknown, throws this error message.
std::string GetImageType(std::string_view file, uint32_t errorMessage = msg::kUnknownType);
// Returns the type for a type name or file extension, which may be in upper or lower case. For example,
// "jpeg" stands for "JPG".
std::string FindExportType(std::string_view typeName);

PICTINFO ims_ImportPicture(const std::string& type, std::string_view file, ZSIZE minSize);
// Reads the size of a picture from `head`, the first bytes of its file. Returns nullopt if they don't contain
// the size.
std::optional<PICTINFO> ims_MeasurePicture(const std::string& type, std::string_view head);
// Throws if the picture has too many pixels to be displayed. Accepts pictures that can't be measured.
void CheckPixelCount(std::string_view file);
std::string ims_ExportToMemory(const std::string& type, const PICTINFO& picture);

// Converts an image file to another type. This takes the first two of three progress steps. The third step is
// for the caller, who stores the result. If `path` is set, the error message for an unreadable picture
// contains it.
std::string ims_ConvertToType(std::string_view file, const std::string& type, CObjStatus& status,
                              const std::string& path = {});

}  // namespace handlers
