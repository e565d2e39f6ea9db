// Reading and writing image files through the graphics filters that are registered. All of these throw when
// they fail.
#pragma once

#include <optional>

#include "handlers/frame/status.h"
#include "handlers/graphics_filter.h"
#include "handlers/strings.enu.h"

namespace handlers {

// The type of an image file. Fails with this message when it has none.
std::string GetImageType(std::string_view file, uint32_t errorMessage = msg::kUnknownType);
// The type that a caller means by a name or an extension, in any case: "jpeg" is "JPG".
std::string FindExportType(std::string_view typeName);

PICTINFO ims_ImportPicture(const std::string& type, std::string_view file, ZSIZE minSize);
// None when these first bytes of the file do not tell.
std::optional<PICTINFO> ims_MeasurePicture(const std::string& type, std::string_view head);
std::string ims_ExportToMemory(const std::string& type, const PICTINFO& picture);

// An image file as one of another type. That takes two of three steps; the third is for storing it. With the
// file's `path`, the message for a picture that cannot be read names it.
std::string ims_ConvertToType(std::string_view file, const std::string& type, CObjStatus& status,
                              const std::string& path = {});

}  // namespace handlers
