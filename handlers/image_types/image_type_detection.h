// Detects the type of an image file. The names of the types are also the names under which graphics filters
// are registered.
#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "handlers/image_types/ims_stream.h"

namespace handlers {

constexpr uint16_t kNoImageType = 0xFFFF;
// The number of bytes that are read to detect the type. Only compound files require more.
constexpr size_t kDetectedHeadSize = 2000;

// Returns the index of the first type in `candidates` that matches the data, or kNoImageType. `stream` may be
// null.
uint16_t IMSGetFileTypeInstalled(ImsStream* stream, std::span<const uint16_t> candidates);
// Returns the code for the type of the data, or the code for "NAP" if the type is unknown. Returns
// kNoImageType only if the stream is empty or can't be read.
uint16_t IMSGetFileType(ImsStream* stream);

// Returns the name for a type code. Returns an empty string if the code is unknown or stands for one of the
// suite's own formats.
std::string_view ims_GetTypeString(uint16_t code);
// Returns the type name for the file, which is "NAP" if the type is unknown. Returns an empty string if the
// file is empty or has one of the suite's own formats.
std::string_view ims_GetFileType(std::string_view bytes);

}  // namespace handlers
