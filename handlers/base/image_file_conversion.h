// Reads and writes image files with the registered graphics filters. All functions throw if they fail.
#pragma once

#include <optional>

#include "handlers/base/import_and_export_progress.h"
#include "handlers/image_format_plugin_interface.h"
#include "handlers/strings.enu.h"

namespace handlers {

// Returns the type of an image file, such as "JPG", or "NAP" if the type is unknown. Throws an exception with
// the message `errorMessage` if the file is empty, or if it has one of the formats that only this program
// suite uses.
std::string GetImageType(std::string_view file, uint32_t errorMessage = msg::kUnknownType);
// Returns the image type for a type name or file extension, such as "JPG" for "jpeg". Ignores case.
std::string FindExportType(std::string_view typeName);

PICTINFO ims_ImportPicture(const std::string& type, std::string_view file, ZSIZE minSize);
// Reads the size of a picture from `head`, the first bytes of its file. Returns nullopt if they don't contain
// the size.
std::optional<PICTINFO> ims_MeasurePicture(const std::string& type, std::string_view head);
// Throws if the picture has too many pixels to be displayed. Accepts pictures that can't be measured.
void CheckPixelCount(std::string_view file);
std::string ims_ExportToMemory(const std::string& type, const PICTINFO& picture);

// Converts an image file to another type. The progress is reported as steps 1 and 2 of 3. Step 3 is left to
// the caller, who stores the result. If the picture can't be read and `path` is set, the error message
// contains the path.
std::string ims_ConvertToType(std::string_view file, const std::string& type, CObjStatus& status,
                              const std::string& path = {});

}  // namespace handlers
