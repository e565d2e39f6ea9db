// Detects the type of an image file. The names of the types are also the names under which graphics filters
// are registered.
#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "handlers/types/ims_stream.h"

namespace handlers {

constexpr uint16_t kNoImageType = 0xFFFF;
// The number of bytes that are read to detect the type. Only compound files require more.
constexpr size_t kDetectedHeadSize = 2000;

// Returns the index of the first type in `candidates` that matches the data, or kNoImageType. `stream` may be
// null.
uint16_t IMSGetFileTypeInstalled(ImsStream* stream, std::span<const uint16_t> candidates);
// Returns the code of the data's type. Unknown data has the type "NAP". Only empty or unreadable data returns
// kNoImageType.
uint16_t IMSGetFileType(ImsStream* stream);

// Returns an empty string if the code has no name. This includes the codes of the suite's own formats.
std::string_view ims_GetTypeString(uint16_t code);
// Returns the name of the file's type, or an empty string.
std::string_view ims_GetFileType(std::string_view bytes);

}  // namespace handlers
