// Which type of picture some bytes are. Graphics filters are registered under the types' names.
#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "handlers/types/ims_stream.h"

namespace handlers {

constexpr uint16_t kNoImageType = 0xFFFF;
constexpr size_t kDetectedHeadSize = 2000;  // only compound files are looked at beyond this

// The index of the first of these types that the data has, or kNoImageType. The stream may be null.
uint16_t IMSGetFileTypeInstalled(ImsStream* stream, std::span<const uint16_t> candidates);
// The code of its type. What nothing else claims is "NAP"; only empty or unreadable data has no type.
uint16_t IMSGetFileType(ImsStream* stream);

// Empty for a code without a name, as the suite's own containers have.
std::string_view ims_GetTypeString(uint16_t code);
// The name of the type of a file's bytes, or empty.
std::string_view ims_GetFileType(std::string_view bytes);

}  // namespace handlers
