// WordPerfect Graphics. Both versions are read; version 1, which every WordPerfect knows, is written.
#pragma once

#include <optional>

#include "handlers/image.h"

namespace handlers::graphics {

// A head of the file is enough.
std::optional<TwipSize> MeasureWpg(std::string_view file);
// As an SVG, or the metafile that is all it holds; empty when it cannot be read.
std::string ReadWpg(std::string_view file);
// Of opaque pixels.
std::optional<std::string> WriteWpg(const Image& image, TwipSize size);

}  // namespace handlers::graphics
