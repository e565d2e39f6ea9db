// WordPerfect Graphics (WPG). Reads versions 1 and 2, and writes version 1, which all versions of WordPerfect
// can read.
#pragma once

#include <optional>

#include "handlers/decoded_image.h"

namespace handlers::graphics {

// `file` can be just the beginning of the file.
std::optional<TwipSize> MeasureWpg(std::string_view file);
// Returns the drawing as an SVG, or as a metafile if it contains nothing but a metafile. Returns an empty
// string if the file can't be read.
std::string ReadWpg(std::string_view file);
// The picture must be opaque.
std::optional<std::string> WriteWpg(const Image& image, TwipSize size);

}  // namespace handlers::graphics
